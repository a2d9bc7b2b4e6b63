/*
 * Answers window questions about Qt widgets: ids, styles, neighbours, focus and frames, and also
 * keys, cursors and colours. What a widget counts as hangs on a ControlID kept in a dynamic
 * property: without one, or with the tag View, it is a window, otherwise a control, and the
 * functions for style, parent, raising and focus branch on that. Searches by id walk the tree
 * below a parent and leave out nested top-level windows. A window's style is worked out from Qt's
 * state at each call, a control's is a stored word. As Qt asks of all widget code, callers belong
 * on the GUI thread.
 */
#include "Framework/WinApi/Windows.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Platform/CapsLock.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Framework/Windows/Wnd.h"

#include <QApplication>
#include <QCursor>
#include <QMdiSubWindow>

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

constexpr char ControlIdProperty[] = "WPID";
constexpr char StyleProperty[] = "CPWS";

/// Which control an id stands for when several have it: the earlier kind.
constexpr uint32_t LookupOrder[] = {
    tag::Edit,        tag::ComboBox,      tag::EditComboBox, tag::CheckBox,    tag::Static,
    tag::StaticColor, tag::GroupBox,      tag::PushButton,   tag::TreeWidget,  tag::ListBox,
    tag::SpinBox,     tag::DoubleSpinBox, tag::ScrollBar,    tag::Slider,      tag::TabWidget,
    tag::RadioButton, tag::RadioButtonG,  tag::Widget,       tag::ProgressBar, tag::TableWidget,
};

/// Visits the widgets below the parent, each before its own children, until the visitor answers true.
template <class Visitor>
bool VisitWidgets(const QObject* parent, Visitor visit)
{
    if (parent == nullptr)
        return false;
    // This runs over Qt's live child list, so a visitor must not add, delete or raise widgets.
    // Skipping a top-level child skips its whole subtree; children that are no widgets, such as
    // layouts, are passed over.
    for (QObject* child : parent->children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        if (widget != nullptr && !widget->isWindow() && (visit(widget) || VisitWidgets(widget, visit)))
            return true;
    }
    return false;
}

uint32_t StyleOfWindow(const QWidget& widget)
{
    const Qt::WindowFlags flags = widget.windowFlags();
    const Qt::WindowStates state = widget.windowState();
    // Every frame that is not switched off counts as sizeable, even when the window has a fixed
    // size.
    uint32_t result = flags.testFlag(Qt::FramelessWindowHint) ? 0 : style::SizeFrame;
    const auto add = [&](bool on, uint32_t bits) { result |= on ? bits : 0; };
    add(flags.testFlag(Qt::WindowTitleHint), style::Caption);
    add(flags.testFlag(Qt::WindowMinimizeButtonHint), style::MinimizeBox);
    add(flags.testFlag(Qt::WindowMaximizeButtonHint), style::MaximizeBox);
    add(state.testFlag(Qt::WindowMinimized), style::Minimized);
    add(state.testFlag(Qt::WindowMaximized), style::Maximized);
    add(widget.testAttribute(Qt::WA_Disabled), style::Disabled);
    add(widget.isVisible(), style::Visible);
    return result;
}

/// Before a window has first been shown, Qt answers less than the window itself.
QSize FrameSize(const QWidget& widget) { return widget.frameGeometry().size().expandedTo(widget.size()); }

// Steps before it looks, so the widget at the starting index is never the answer; -1 with step 1
// therefore begins at child 0. Running off either end gives null.
QWidget* NextWidget(const QObjectList& siblings, int index, int step)
{
    for (index += step; index >= 0 && index < siblings.size(); index += step)
        if (auto* widget = qobject_cast<QWidget*>(siblings[index]))
            return widget;
    return nullptr;
}

} // namespace

std::optional<ControlID> ReadControlId(const QWidget* widget)
{
    if (widget == nullptr)
        return {};
    const QVariant value = widget->property(ControlIdProperty);
    // A property that was never set yields an invalid QVariant, whose type differs from
    // ControlID's. That is how plain widgets come out as having no id, rather than as having id 0.
    if (value.userType() != qMetaTypeId<ControlID>())
        return {};
    return value.value<ControlID>();
}

void SetControlIdProperty(QWidget* widget, ControlID control)
{
    widget->setProperty(ControlIdProperty, QVariant::fromValue(control));
}

bool IsWindowWidget(const QWidget* widget)
{
    const auto control = ReadControlId(widget);
    // Null has no control id either, so without the null test it would pass for a window.
    return widget != nullptr && (!control || control->typeTag == tag::View);
}

QWidget* FindChildByControlId(const QObject* parent, ControlID control)
{
    QWidget* found = nullptr;
    VisitWidgets(parent, [&](QWidget* widget) {
        // An empty optional never equals a ControlID, so widgets without an id cannot match.
        if (ReadControlId(widget) != control)
            return false;
        found = widget;
        return true;
    });
    return found;
}

QWidget* FindDialogControl(const QObject* dialog, int id)
{
    QWidget* found = nullptr;
    const uint32_t* bestRank = std::end(LookupOrder);
    VisitWidgets(dialog, [&](QWidget* widget) {
        const auto control = ReadControlId(widget);
        if (!control || control->id != id)
            return false;
        // Only the part of the order before the best rank so far is searched, so a later widget
        // wins only with a strictly earlier kind; among equals the first in the tree stays. With a
        // Static found first (rank 4), an Edit of the same id (rank 0) replaces it, but a GroupBox
        // (rank 6) does not. Kinds that are not in the list are never found.
        const uint32_t* rank = std::find(std::begin(LookupOrder), bestRank, control->typeTag);
        if (rank != bestRank) {
            found = widget;
            bestRank = rank;
        }
        // Nothing can beat the first kind, so the walk ends there.
        return bestRank == std::begin(LookupOrder);
    });
    return found;
}

uint32_t GetWindowLongValue(const QWidget* widget, int index)
{
    const auto control = ReadControlId(widget);
    if (widget == nullptr || (index != StyleIndex && index != IdIndex))
        return 0;
    // The id comes back unsigned: a control with id -1 answers 0xFFFFFFFF, and a window without an
    // id answers 0.
    if (index == IdIndex)
        return control ? control->id : 0;
    if (IsWindowWidget(widget))
        return StyleOfWindow(*widget);
    // A control whose style was never set answers the plain child style, so 0 is returned here
    // only if it was stored.
    const QVariant stored = widget->property(StyleProperty);
    return stored.isValid() ? stored.toUInt() : style::Child;
}

uint32_t SetWindowLongA(QWidget* widget, int index, uint32_t value)
{
    // Has to be read before the write below, or the caller would get its own new value back.
    const uint32_t previous = GetWindowLongValue(widget, index);
    const auto control = ReadControlId(widget);
    // The type tag is carried over, because lookups compare or rank it along with the id. Without
    // a control id, and for any other index, nothing is written.
    if (control && index == IdIndex)
        SetControlIdProperty(widget, {static_cast<int32_t>(value), control->typeTag});
    else if (control && index == StyleIndex)
        widget->setProperty(StyleProperty, value);
    return previous;
}

QWidget* GetWindow(const QWidget* widget, WindowRelation relation)
{
    if (!IsWindowWidget(widget))
        return nullptr;
    if (relation == WindowRelation::FirstChild)
        return NextWidget(widget->children(), -1, 1);
    if (widget->parentWidget() == nullptr)
        return nullptr;
    const QObjectList& siblings = widget->parentWidget()->children();
    // The cast only satisfies the list's element type; the widget is not changed. Qt moves a
    // raised child to the end of this list, so Next leads towards the widgets drawn on top.
    const int own = siblings.indexOf(const_cast<QWidget*>(widget));
    return NextWidget(siblings, own, relation == WindowRelation::Next ? 1 : -1);
}

QWidget* GetParentWindow(const QWidget* widget)
{
    if (widget == nullptr)
        return nullptr;
    if (!IsWindowWidget(widget))
        return widget->parentWidget();
    // The main window's own widget gets itself as the answer, so a loop that climbs until null has
    // to stop there by itself.
    const CWnd* mainWindow = GetMainWindow();
    return mainWindow != nullptr ? mainWindow->GetWidget() : nullptr;
}

QWidget* FindEnclosingMdiSubWindow(QWidget* widget)
{
    // The search begins with the widget itself, so a sub-window is its own answer; null goes
    // straight through.
    while (widget != nullptr && qobject_cast<QMdiSubWindow*>(widget) == nullptr)
        widget = widget->parentWidget();
    return widget;
}

bool BringWindowToTop(QWidget* widget)
{
    // A control outside any document window, like null, ends with null here and the answer false.
    QWidget* window = IsWindowWidget(widget) ? widget : FindEnclosingMdiSubWindow(widget);
    if (window == nullptr)
        return false;
    window->activateWindow();
    window->raise();
    return true;
}

QWidget* SetFocusWindow(QWidget* widget)
{
    if (widget == nullptr)
        return nullptr;
    // Must be asked before setFocus changes it. For a control the answer comes from its own
    // window, which remembers a focus widget even while another window is active.
    QWidget* previous = IsWindowWidget(widget) ? QApplication::activeWindow() : widget->window()->focusWidget();
    widget->setFocus();
    return previous;
}

CRect GetWindowScreenRect(const QWidget* widget)
{
    // For a top-level window pos() is the corner of the frame; for a child it is relative to the
    // parent and has to be mapped to the screen.
    const QPoint corner = widget->isWindow() ? widget->pos() : widget->mapToGlobal(QPoint(0, 0));
    return {CPoint::FromQPoint(corner), CSize::FromQSize(FrameSize(*widget))};
}

void SetWindowFrameRect(QWidget* widget, const CRect& rect)
{
    // Qt moves by the outer corner but resizes the inside, so the frame's share is taken off. If
    // the frame measures 316 x 339 around 300 x 300, the share is 16 x 39, and a rectangle of 400
    // x 300 leaves 384 x 261 inside. Before the first showing the share may be 0, but never
    // negative.
    const QSize frame = FrameSize(*widget) - widget->size();
    widget->move(rect.left, rect.top);
    widget->resize(rect.GetSize().ToQSize() - frame);
}

uint16_t GetVirtualKeyState(uint32_t virtualKey)
{
    // Asks for the keys held at this moment; keyboardModifiers() would give the state as of the
    // last event.
    const Qt::KeyboardModifiers held = QGuiApplication::queryKeyboardModifiers();
    switch (virtualKey) {
    case VirtualKeyShift:
        return held.testFlag(Qt::ShiftModifier) ? KeyDownBit : 0;
    case VirtualKeyControl:
        return held.testFlag(Qt::ControlModifier) ? KeyDownBit : 0;
    case VirtualKeyCapsLock:
        return IsCapsLockOn() ? 1 : 0;
    default:
        return 0;
    }
}

CPoint GetCursorScreenPos() { return CPoint::FromQPoint(QCursor::pos()); }

CCursor* LoadCursorById(int32_t id)
{
    // Both loaders put what they find into the cache, so they run once per id that exists. An id
    // with no cursor is not remembered and is searched for again each time.
    CCursor* cursor = FindCachedCursor(id);
    if (cursor == nullptr)
        cursor = LoadThemeCursor(id);
    return cursor != nullptr ? cursor : LoadNamedCursor(id);
}

uint32_t GetSystemColor(int index)
{
    // Red is in the lowest byte: 0x96C6FB means red 0xFB, green 0xC6, blue 0x96. An index not
    // listed gives 0, which is black.
    switch (index) {
    case 5: // window background
        return 0xFFFFFF;
    case 12: // behind document windows
        return 0xEBEBEB;
    case 13: // highlight
        return 0x96C6FB;
    case 15: // button
        return 0xEFEFEF;
    case 16: // its shadow
        return 0xDCDCDC;
    case 17: // text that cannot be used
        return 0xC0C0C0;
    case 18: // text on buttons
        return 0x00FF7F;
    case 22: // light edge of raised things
        return 0xE1E1E1;
    default:
        return 0;
    }
}

} // namespace vx
