/*
 * Gives a plug-in's editor a native X11 window to draw in. AttachEditor makes the form, passes its
 * window id to the plug-in and fits its size; from then on a timer gives the editor its idle calls
 * while the window is shown. Destroying the window closes the editor.
 */
#include "MIDI/NativeSounds/Vst/VstEditorWnd.h"

#include "MIDI/NativeSounds/Vst/VstPlugin.h"

#include <QGuiApplication>

namespace vx {

namespace {

constexpr int EditorIdleTimer = 24;
constexpr int EditorIdlePeriod = 20; // milliseconds
constexpr QSize UsualEditorSize(800, 400);
constexpr QPoint FirstEditorPlace(100, 100);

bool HasX11Windows() { return !QGuiApplication::platformName().startsWith(QLatin1String("wayland")); }

} // namespace

CVstEditorWnd::CVstEditorWnd(CVstEffect& effect) : effect(effect)
{
    SetFormFactory([](QWidget* over) {
        auto window = std::make_unique<VXQtDialog>(over);
        window->setObjectName(QStringLiteral("CVstEditorWnd"));
        window->setWindowFlag(Qt::Tool);
        return window;
    });
}

CVstEditorWnd::~CVstEditorWnd() { effect.GetEditor().Close(); }

bool CVstEditorWnd::AttachEditor()
{
    const std::optional<QRect> rect = effect.GetEditor().GetRect();
    if (!rect || !HasX11Windows() || !CreateForm())
        return false;
    RouteQtEvents({QEvent::Show, QEvent::Hide});
    widget->setWindowTitle(QString::fromStdString(effect.GetEffectName()));
    widget->move(FirstEditorPlace);
    ResizeClient(rect->size());

    const WId window = widget->winId();
    QGuiApplication::sync(); // the plug-in has a connection of its own to the display, which must know the window
    // The plug-in may ask for a new size from within one of its own calls or on another thread.
    // The request is therefore queued to the thread of this window, and is dropped if the window
    // is gone by then.
    effect.GetEditor().Open(window, [this](QSize wanted) {
        QMetaObject::invokeMethod(
            this, [this, wanted] { ResizeClient(wanted); }, Qt::QueuedConnection);
    });
    ResizeClient(effect.GetEditor().GetRect().value_or(*rect).size()); // many know it only now
    return true;
}

void CVstEditorWnd::ResizeClient(QSize size)
{
    // Each side falls back by itself: 0 by 300 becomes 800 by 300.
    if (widget)
        widget->setFixedSize(size.width() > 0 ? size.width() : UsualEditorSize.width(),
                             size.height() > 0 ? size.height() : UsualEditorSize.height());
}

void CVstEditorWnd::OnShowWindow(bool shown, uint32_t reason)
{
    CDialog::OnShowWindow(shown, reason);
    if (shown)
        StartTimer(EditorIdleTimer, EditorIdlePeriod);
    else
        StopTimer(EditorIdleTimer);
}

void CVstEditorWnd::OnTimer(uint32_t) { effect.GetEditor().Idle(); }

// The form and the plug-in's editor stay attached, so the window can be shown again without
// another AttachEditor.
void CVstEditorWnd::OnClose() { ShowWindow(show::Hide); }

} // namespace vx
