/*
 * Holds what the program's synthesisers share: the shaping of note velocities and the care of
 * editor windows. SendShortMessage adapts each note-on and hands everything to the device's own
 * SendEvent. Editor windows are made on first use, kept by key and merely hidden until
 * CloseEditors destroys them.
 */
#include "MIDI/NativeSounds/NativeSoundsDevice.h"

#include "Framework/Windows/Wnd.h"
#include "MIDI/MidiTypes.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace vx {

namespace {

constexpr int32_t LoudestSoftVelocity = 90;
constexpr int32_t SoftenedTo = 70; // what that one becomes

} // namespace

CNativeSoundsDevice::CNativeSoundsDevice(int index) : index(index) {}

CNativeSoundsDevice::~CNativeSoundsDevice() = default;

bool CNativeSoundsDevice::SendShortMessage(uint32_t message)
{
    if (MessageKind(message) != status::NoteOn)
        return SendEvent(message);
    const int32_t velocity = SecondData(message);
    // Velocity 45 becomes 45 * 70 / 90 = 35 and 90 becomes 70, while 91 and above stay as they
    // are.
    const int32_t softened = velocity <= LoudestSoftVelocity ? velocity * SoftenedTo / LoudestSoftVelocity : velocity;
    // The expression goes first, so that the note already begins with it. If it is refused, the
    // note is not sent.
    return SendEvent(PackMessage(status::ControlChange | MessageChannel(message), controller::Expression, velocity)) &&
           SendEvent(PackMessage(message & 0xFF, FirstData(message), softened));
}

std::unique_ptr<CWnd> CNativeSoundsDevice::CreateEditorWindow(uint32_t) { return nullptr; }

bool CNativeSoundsDevice::ShowEditor(uint32_t key, std::optional<int> top)
{
    if (editors.count(key) == 0) {
        std::unique_ptr<CWnd> made = CreateEditorWindow(key);
        // Only windows with a widget enter the map, which is why the other methods use GetWidget
        // without a check.
        if (made == nullptr || made->GetWidget() == nullptr)
            return false;
        editors[key] = std::move(made);
    }
    QWidget& window = *editors[key]->GetWidget();
    // QRect::right() is the last column inside, hence the + 1: with columns 0 to 1919 and a window
    // 400 wide, x is 1520.
    if (const QScreen* screen = QGuiApplication::primaryScreen(); top && screen != nullptr)
        window.move(screen->availableGeometry().right() + 1 - window.frameGeometry().width(), *top);
    window.show();
    return true;
}

bool CNativeSoundsDevice::HideEditor(uint32_t key)
{
    const auto found = editors.find(key);
    if (found == editors.end())
        return false;
    found->second->GetWidget()->hide();
    return true;
}

bool CNativeSoundsDevice::IsEditorVisible(uint32_t key) const
{
    const auto found = editors.find(key);
    return found != editors.end() && found->second->GetWidget()->isVisible();
}

void CNativeSoundsDevice::CloseEditors()
{
    for (const auto& [key, editor] : editors)
        editor->GetWidget()->close();
    editors.clear();
}

} // namespace vx
