// What the program does with windows: texts, state, place, painting, timers.

#include "Framework/Controls/Button.h"
#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/ProductTitle.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchangeContext.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"
#include "Framework/Threads/WndTimer.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/WidgetSignalBlocker.h"
#include "Framework/Windows/Wnd.h"
#include "Resources/ResourceTables.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

#include <cstdio>
#include <cstdlib>

namespace vx {

namespace {

// Carries out what callers ask of a window by translating it into calls on the Qt widget behind
// it. Text functions choose the Qt class by the control's type tag, and the dialog functions find
// a control by id before using the same paths. Many functions accept a window without a widget and
// then do nothing or return a neutral value. Measuring contexts are counted and timers are kept by
// id, both in the window itself, while the mouse capture is one pointer shared by all windows.
constexpr TextId DataExchangeFailed = 61704;

// Held as a WndPointer, so the capture reads as null once its window has died.
WndPointer captureWindow;

QAbstractButton* FindButton(const QWidget* dialog, int id)
{
    // The id alone is not enough for the lookup, so each tag is tried in turn, and a check box
    // wins over a radio button with the same id.
    for (const uint32_t typeTag : {tag::CheckBox, tag::RadioButton, tag::PushButton})
        if (QWidget* button = dialog != nullptr ? FindChildByControlId(dialog, {id, typeTag}) : nullptr)
            return qobject_cast<QAbstractButton*>(button);
    return nullptr;
}

template <class Widget>
QString Read(const QWidget* widget, QString (Widget::*text)() const)
{
    // A widget of another class gives an empty text. Tag Static needs this, because it stands for
    // plain QFrame widgets as well as for QLabel.
    const auto* typed = qobject_cast<const Widget*>(widget);
    return typed != nullptr ? (typed->*text)() : QString();
}

template <class Widget>
void Write(QWidget* widget, void (Widget::*setText)(const QString&), const QString& text)
{
    // A widget of another class is left as it is.
    if (auto* typed = qobject_cast<Widget*>(widget))
        (typed->*setText)(text);
}

} // namespace

// Texts

CString CWnd::GetText() const
{
    // Top-level windows are told apart first, since their text is the title and has nothing to do
    // with the type tag.
    if (IsWindowWidget(widget))
        return widget->windowTitle();
    switch (GetTypeTag()) {
    // QToolButton carries this tag too, so the text is read through the common base class.
    case tag::PushButton:
        return Read(widget, &QAbstractButton::text);
    case tag::ComboBox:
    case tag::EditComboBox:
        return Read(widget, &QComboBox::currentText);
    case tag::Edit:
        return Read(widget, &QLineEdit::text);
    case tag::GroupBox:
        return Read(widget, &QGroupBox::title);
    case tag::Static:
        return Read(widget, &QLabel::text);
    default:
        return {};
    }
}

void CWnd::SetText(const char* newText)
{
    if (!widget)
        return;
    // Text set by the program must not raise the signals that a user's typing would.
    const WidgetSignalBlocker silent{widget};
    const QString text = QString::fromUtf8(newText);
    if (IsWindowWidget(widget)) {
        widget->setWindowTitle(text);
        return;
    }
    switch (GetTypeTag()) {
    case tag::PushButton:
    case tag::CheckBox:
        return Write(widget, &QAbstractButton::setText, text);
    case tag::EditComboBox: {
        // The line edit inside the combo box sends signals of its own, which blocking the combo
        // box alone would not stop.
        const WidgetSignalBlocker itsFieldToo{widget->findChild<QLineEdit*>()};
        return Write(widget, &QComboBox::setCurrentText, text);
    }
    case tag::Edit:
        // An edit that sits in a spin box is set through the spin box, not directly.
        if (auto* spinBox = qobject_cast<VXQtSpinBox*>(widget->parentWidget()))
            return spinBox->SetTextSilently(text);
        return Write(widget, &QLineEdit::setText, text);
    case tag::GroupBox:
        return Write(widget, &QGroupBox::setTitle, text);
    case tag::Static:
        return Write(widget, &QLabel::setText, text);
    }
}

CString CWnd::GetDialogItemText(int id)
{
    const CWnd* item = GetDialogItem(id);
    return item != nullptr ? item->GetText() : CString();
}

// Reads leading digits only: "12 mm" gives 12, while an empty text, a missing control or "abc"
// gives 0.
int CWnd::GetDialogItemNumber(int id) { return std::atoi(GetDialogItemText(id)); }

void CWnd::SetDialogItemText(int id, const char* text)
{
    CString lines = text;
    // Turns Windows line ends into the single line feed before the text reaches the widget.
    lines.ReplaceAll("\r\n", "\n");
    if (CWnd* item = GetDialogItem(id))
        item->SetText(lines);
}

void CWnd::SetDialogItemNumber(int id, int number) { SetDialogItemText(id, std::to_string(number).c_str()); }

// Buttons of a dialog

void CWnd::SetButtonChecked(int id, int state)
{
    QAbstractButton* button = FindButton(widget, id);
    // States other than 0 and 1 are ignored, so a call with 2 leaves the button as it was.
    if (button != nullptr && (state == 0 || state == 1))
        SetCheckedSilently(*button, state == 1);
}

int CWnd::IsButtonChecked(int id) const
{
    const QAbstractButton* button = FindButton(widget, id);
    // Gives 0 or 1 for a button and NoButton if there is none, which is why GetCheckedRadioButton
    // compares with 1.
    return button != nullptr ? button->isChecked() : NoButton;
}

void CWnd::CheckRadioInRange(int firstId, int lastId, int checkedId)
{
    // The widget is tested on every round, because setChecked can run slots that destroy the
    // dialog. Unlike SetButtonChecked, this sends the buttons' signals.
    for (int id = firstId; widget && id <= lastId; ++id)
        if (auto* button = qobject_cast<QAbstractButton*>(FindChildByControlId(widget, {id, tag::RadioButton})))
            button->setChecked(id == checkedId);
}

int CWnd::GetCheckedRadioButton(int firstId, int lastId) const
{
    // Both ends belong to the range. The first checked button wins, and 0 means that none is
    // checked.
    for (int id = firstId; id <= lastId; ++id)
        if (IsButtonChecked(id) == 1)
            return id;
    return 0;
}

// State

bool CWnd::SetEnabled(bool enable)
{
    // Has to be read before the change, since the result describes the former state. A window
    // without a widget counts as disabled and gives true.
    const bool wasDisabled = !IsEnabled();
    if (widget)
        widget->setEnabled(enable);
    return wasDisabled;
}

bool CWnd::IsEnabled() const { return widget && widget->isEnabled(); }
bool CWnd::IsVisible() const { return widget && widget->isVisible(); }
bool CWnd::IsMinimized() const { return widget && widget->isMinimized(); }
bool CWnd::IsMaximized() const { return widget && widget->isMaximized(); }

bool CWnd::ShowWindow(int command)
{
    if (!widget) {
        std::fputs("CWnd::ShowWindow() : not a window\n", stdout);
        return false;
    }
    const bool isWindow = IsWindowWidget(widget);
    switch (command) {
    case show::Hide:
        widget->hide();
        return true;
    case show::Normal:
    case show::Show:
        widget->show();
        return true;
    case show::NoActivate:
    case show::Inactive:
        widget->show();
        isWindow ? widget->activateWindow() : widget->clearFocus();
        return true;
    case show::MinimizedNoActivate:
        isWindow ? widget->activateWindow() : widget->clearFocus();
        return true;
    case show::Restore:
        // A control can't be restored like a window, so it takes the focus instead.
        if (isWindow) {
            widget->showNormal();
            widget->activateWindow();
        }
        else
            widget->setFocus();
        return true;
    case show::Minimized:
    case show::Minimize:
        if (isWindow)
            widget->showMinimized();
        // The result says whether the command applied: a control can't be minimized and gives
        // false.
        return isWindow;
    case show::Maximized:
        if (isWindow)
            widget->showMaximized();
        return isWindow;
    default:
        return false;
    }
}

bool CWnd::BringToTop() { return widget && BringWindowToTop(widget); }
CWnd* CWnd::TakeFocus() { return FromWidget(SetFocusWindow(widget)); }

uint32_t CWnd::GetStyle() const { return GetWindowLongValue(widget, StyleIndex); }

bool CWnd::ModifyStyle(uint32_t remove, uint32_t add)
{
    const uint32_t previous = GetStyle();
    // Removing comes before adding, so a bit named in both ends up set: 5 with 1 removed and 2
    // added becomes 6.
    const uint32_t changed = (previous & ~remove) | add;
    if (changed == previous)
        return false;
    SetWindowLongA(widget, StyleIndex, changed);
    return true;
}

void CWnd::SetWindowFont(CFont* newFont)
{
    // The font is remembered even without a widget. Null clears the memory but leaves the widget's
    // current font in place.
    font = newFont;
    if (font != nullptr && widget)
        widget->setFont(font->GetQFont(widget));
}

// Place

CRect CWnd::GetClientArea() const
{
    const QWidget* canvas = GetCanvas();
    return canvas != nullptr ? CRect(CPoint(), CSize::FromQSize(canvas->size())) : CRect();
}

CRect CWnd::GetScreenRect() const { return widget ? GetWindowScreenRect(widget) : CRect(); }

CPoint CWnd::MapPointToScreen(CPoint point) const
{
    // Without a widget the point comes back unchanged.
    return widget ? CPoint::FromQPoint(widget->mapToGlobal(point.ToQPoint())) : point;
}

CPoint CWnd::MapPointFromScreen(CPoint point) const
{
    return widget ? CPoint::FromQPoint(widget->mapFromGlobal(point.ToQPoint())) : point;
}

// Only the corner is mapped; the size is carried over as it is.
CRect CWnd::MapRectToScreen(const CRect& rect) const { return {MapPointToScreen(rect.TopLeft()), rect.GetSize()}; }
CRect CWnd::MapRectFromScreen(const CRect& rect) const { return {MapPointFromScreen(rect.TopLeft()), rect.GetSize()}; }

void CWnd::SetGeometry(int x, int y, int width, int height)
{
    if (widget)
        SetWindowFrameRect(widget, {CPoint(x, y), CSize(width, height)});
}

void CWnd::SetGeometryRect(const CRect& rect) { SetGeometry(rect.left, rect.top, rect.Width(), rect.Height()); }

const CWnd* CWnd::AtTop()
{
    // This window serves only as a marker: SetWindowPos compares its address and never uses it as
    // a window.
    static const CWnd place;
    return &place;
}

bool CWnd::SetWindowPos(const CWnd* insertAfter, int x, int y, int width, int height, uint32_t flags)
{
    const bool isWindow = IsWindowWidget(widget);
    // A top-level window is moved by its outer widget, a control by its own. The guarded pointer
    // is tested again after each step, since move, show and hide events may destroy the widget.
    const QPointer<QWidget> moved = isWindow ? outerWidget : widget;
    if (!moved)
        return false;
    // Starting from the present frame lets each flag keep its half: with KeepPosition alone, x and
    // y are ignored and only width and height are applied.
    CRect rect = CRect::FromQRect(moved->frameGeometry());
    if ((flags & place::KeepPosition) == 0)
        rect.PlaceAt(x, y);
    if ((flags & place::KeepSize) == 0)
        rect = {rect.TopLeft(), CSize(width, height)};
    SetWindowFrameRect(moved, rect);
    // For a control the call ends with its place; the flags for showing, hiding and order apply to
    // windows only.
    if (!isWindow)
        return true;
    if (moved && (flags & place::Show) != 0)
        moved->show();
    if (moved && (flags & place::Hide) != 0)
        moved->hide();
    // AtTop is the only place in the order that is acted on; for any other insertAfter the order
    // stays.
    if (moved && (flags & place::KeepOrder) == 0 && insertAfter == AtTop())
        moved->raise();
    return true;
}

QByteArray CWnd::SaveGeometry() const { return widget ? widget->saveGeometry() : QByteArray(); }
bool CWnd::RestoreGeometry(const QByteArray& saved) { return widget && widget->restoreGeometry(saved); }

// Relations

CWnd* CWnd::GetOwner() const
{
    CWnd* ownerWindow = FromWidget(owner);
    // A window with no owner, or whose owner has no wrapper, falls back on its parent.
    return ownerWindow != nullptr ? ownerWindow : GetParentWnd();
}

CWnd* CWnd::GetTopLevelParent() const
{
    CWnd* top = GetParentWnd();
    while (top != nullptr && top->GetParentWnd() != nullptr)
        top = top->GetParentWnd();
    // Null for a window that has no parent: it doesn't count as its own top-level parent.
    return top;
}

CFrameWnd* CWnd::FindParentFrame() const
{
    CWnd* ancestor = GetParentWnd();
    while (ancestor != nullptr && !ancestor->IsFrameWindow())
        ancestor = ancestor->GetParentWnd();
    // The loop ends at null or at a window that calls itself a frame, and the cast relies on that.
    return static_cast<CFrameWnd*>(ancestor);
}

CFrameWnd* CWnd::GetTopLevelFrame()
{
    // The search starts with this window itself, then climbs from frame to frame until no further
    // frame encloses the last one.
    CFrameWnd* frame = IsFrameWindow() ? static_cast<CFrameWnd*>(this) : FindParentFrame();
    while (frame != nullptr && frame->FindParentFrame() != nullptr)
        frame = frame->FindParentFrame();
    return frame;
}

CWnd* CWnd::GetRelatedWindow(WindowRelation relation) const { return FromWidget(GetWindow(widget, relation)); }

CWnd* CWnd::GetActiveWnd() { return FromWidget(QApplication::activeWindow()); }
CWnd* CWnd::GetFocusWnd() { return FromWidget(QApplication::focusWidget()); }

bool CWnd::IsInActiveTopLevel() const
{
    const QWidget* active = QApplication::activeWindow();
    const CWnd* top = GetTopLevelParent();
    // While no window of ours is active the next one may be, and it must find its focus where it belongs
    return FromWidget(active) == nullptr || (top != nullptr && top->widget == active);
}

// Painting

void CWnd::UpdateRect(const CRect& rect)
{
    if (QWidget* canvas = GetCanvas())
        canvas->update(rect.ToQRect());
}

void CWnd::UpdateWhole()
{
    if (QWidget* canvas = GetCanvas())
        canvas->update();
}

void CWnd::Invalidate() { UpdateWhole(); }

void CWnd::InvalidateArea(const CRect* rect)
{
    if (rect != nullptr)
        UpdateRect(*rect);
    else
        UpdateWhole();
}

void CWnd::Redraw(const CRect* rect, bool atOnce)
{
    // A deferred update is merged with others and painted from the event loop, whereas repaint
    // paints before it returns.
    if (!atOnce)
        InvalidateArea(rect);
    else if (QWidget* canvas = GetCanvas())
        rect != nullptr ? canvas->repaint(rect->ToQRect()) : canvas->repaint();
}

CDC* CWnd::GetDrawingContext()
{
    // The first user creates the context and later ones share it. After two calls, one release
    // leaves it alive and the second destroys it.
    if (drawingContextUsers++ == 0)
        drawingContext = CDC::CreateForMeasuring(this);
    return drawingContext.get();
}

void CWnd::ReleaseDrawingContext(CDC* context)
{
    // A null or foreign context doesn't touch the count, so each caller must release the pointer
    // that it was given.
    if (context != nullptr && context == drawingContext.get() && --drawingContextUsers == 0)
        drawingContext.reset();
}

// Timers

bool CWnd::StartTimer(int id, int milliseconds)
{
    auto& timer = timers[id];
    // Starting an id that is already in use replaces its timer, so one id never has two.
    timer = std::make_unique<CWndTimer>(*this, id);
    return timer->Start(milliseconds);
}

// Erasing the entry destroys the timer; false means that the id had none.
bool CWnd::StopTimer(int id) { return timers.erase(id) != 0; }

// The user

int CWnd::ShowMessageBox(const char* text, const char* caption, uint32_t style)
{
    // The prefix is needed, because inside the class the plain name would find this method and not
    // the free function.
    return vx::ShowMessageBox(widget, text, caption != nullptr ? caption : ProductTitle, style);
}

bool CWnd::ExchangeDialogData(bool save)
{
    DataExchangeContext context{*this, save};
    try {
        ExchangeData(context);
        return true;
    }
    catch (CException* exception) {
        // A CUserException ends the exchange without a message; any other CException is shown,
        // with a general text if it has none of its own.
        if (DynamicDowncast<CUserException>(exception) == nullptr) {
            CString text;
            MessageBoxText(exception->ErrorText(text) ? text : StringTableText(DataExchangeFailed), box::Warning);
        }
        // The exception was thrown as a pointer, so it has to be disposed of here, after its text
        // has been read.
        exception->Discard();
        return false;
    }
}

// Mouse capture

CWnd* SetMouseCapture(CWnd* window) { return std::exchange(captureWindow, window).Get(); }
CWnd* GetMouseCapture() { return captureWindow.Get(); }
void ReleaseMouseCapture() { captureWindow = {}; }

} // namespace vx
