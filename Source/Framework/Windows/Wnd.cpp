/*
 * Ties a window object to one Qt widget and takes both through creation, attachment and
 * destruction. When a window is created, a derived class makes the widget in CreateQtWidget, then
 * FinishCreation links, registers and sizes it and runs OnCreate; AttachWidget instead adopts a
 * widget that exists. DestroyWindow, OnWindowGone and the destructor part from the widget through
 * DetachWidget, which ends the event routing and empties the widget pointers. Because handlers may
 * delete the window midway, creation and destruction hold a WndPointer and test it before touching
 * members again.
 */
#include "Framework/Windows/Wnd.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/GDI/DC.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/WndTimer.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/ControlReports.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Framework/Windows/Qt2MfcEventFilter.h"

#include <QVariant>

#include <algorithm>

namespace vx {

namespace {

constexpr char BackLinkProperty[] = "CWnd";

void ForgetMainWindow(const CWnd* window)
{
    if (GetMainWindow() == window)
        GetModuleState().mainWindow = nullptr;
}

/// It still gets events until Qt deletes it, which may be after a dialog has closed. Its functions belong to a window
/// that has gone.
void DeleteLaterWithoutHandlers(QWidget& widget)
{
    for (QObject* child : widget.findChildren<QObject*>()) {
        if (auto* handlers = dynamic_cast<LambdaEventFilter*>(child))
            delete handlers;
    }
    widget.deleteLater();
}

} // namespace

WndPointer::WndPointer(CWnd* window)
{
    if (window == nullptr)
        return;
    // The WndPointers to a window share one cell, made for the first of them; ~CWnd writes null
    // into it, and they all see that.
    if (!window->self)
        window->self = std::make_shared<CWnd*>(window);
    cell = window->self;
}

CWnd::CWnd() = default;

CWnd::~CWnd()
{
    if (GetMouseCapture() == this)
        ReleaseMouseCapture();
    ForgetMainWindow(this);
    DetachChildren();
    if (QWidget* former = DetachWidget(); former != nullptr && ownsWidget)
        DeleteLaterWithoutHandlers(*former);
    if (parent)
        parent->RemoveChild(this);
    ReleaseEventFilters();
    // Comes last, so that WndPointers to this window still reach it while its children are told to
    // go.
    if (self)
        *self = nullptr;
}

CWnd* CWnd::FromWidget(const QObject* object)
{
    return object != nullptr ? static_cast<CWnd*>(object->property(BackLinkProperty).value<void*>()) : nullptr;
}

void CWnd::SetWidgetBackLink() { widget->setProperty(BackLinkProperty, QVariant::fromValue(static_cast<void*>(this))); }

void CWnd::ClearWidgetBackLink()
{
    // Another window may have attached itself to the widget since and overwritten the link, which
    // must then stay.
    if (FromWidget(widget) == this)
        widget->setProperty(BackLinkProperty, QVariant());
}

// Creating

bool CWnd::Create(const char* title, uint32_t style, const CRect& rect, CWnd* parentWindow, int id,
                  CreateContext* context)
{
    QWidget* parentWidget = parentWindow != nullptr ? parentWindow->GetWidget() : nullptr;
    return CreateWindowWidget({style | style::Child, title, rect, parentWidget, id, context});
}

bool CWnd::CreateWindowWidget(CreateRecord record)
{
    const WndPointer alive(this);
    if (!BeforeCreate(record)) {
        if (alive)
            AfterDestroy();
        return false;
    }
    // Inside a control, a new widget belongs to the document window around it
    QWidget* container = record.parent;
    if (container != nullptr && !IsWindowWidget(container))
        if (QWidget* subWindow = FindEnclosingMdiSubWindow(container))
            container = subWindow;

    if (!CreateQtWidget(container, record))
        return false;
    // Kept apart from the members, because a handler may empty those or delete this object before
    // the failure path needs the widget.
    const QPointer<QWidget> made = controlWidget ? controlWidget : outerWidget;
    if (!made)
        return false;
    try {
        if (FinishCreation(record, container))
            return true;
    }
    catch (CException* exception) {
        CString text;
        exception->ErrorText(text);
        VX_LOG(Error) << "A window could not be created: " << text;
        exception->Discard();
    }
    catch (const std::exception& exception) {
        VX_LOG(Error) << "A window could not be created: " << exception.what();
    }
    catch (...) {
        VX_LOG(Error) << "A window could not be created";
    }
    if (alive) {
        DetachWidget();
        if (parent)
            parent->RemoveChild(this);
        parent = {};
    }
    if (made)
        DeleteLaterWithoutHandlers(*made);
    return false;
}

bool CWnd::FinishCreation(CreateRecord& record, QWidget* container)
{
    const WndPointer alive(this);
    widget = controlWidget ? controlWidget : outerWidget;
    ownsWidget = true;
    if (controlWidget) {
        SetControlIdProperty(widget, {record.id, typeTag});
        outerWidget = container;
        ReportUserActions(*widget);
    }
    SetWidgetBackLink();
    SetWindowLongA(widget, StyleIndex, record.style);
    if (!record.rect.IsEmpty())
        SetWindowFrameRect(widget, record.rect);
    if (CWnd* parentWindow = FromWidget(record.parent))
        parentWindow->AddChild(record.id, this);
    if (controlWidget)
        MarkSubclassed();

    // The order of the tests matters: if OnCreate has deleted this object, alive is null and the
    // member widget must not be read.
    if (OnCreate(record) != 0 || !alive || !widget)
        return false;
    const CRect client = GetClientArea();
    OnSize(0, client.Width(), client.Height());
    if (!alive || !widget)
        return false;
    widget->setVisible((record.style & style::Visible) != 0);
    return true;
}

bool CWnd::CreateQtWidget(QWidget*, CreateRecord&) { return false; }

int CWnd::OnCreate(CreateRecord&)
{
    OnWidgetAttached();
    DefaultHandler();
    return 0;
}

bool CWnd::AttachWidget(QWidget* existing)
{
    if (existing == nullptr)
        return false;
    if (widget)
        DetachWidget();
    widget = outerWidget = existing;
    controlWidget = IsWindowWidget(existing) ? nullptr : existing;
    ownsWidget = false;
    SetWidgetBackLink();
    parent = FromWidget(GetParentWindow(existing));
    return true;
}

bool CWnd::AttachDialogItem(int id, CWnd* parentWindow)
{
    QWidget* control = FindDialogControl(parentWindow->GetWidget(), id);
    if (!AttachWidget(control))
        return false;
    parentWindow->AddChild(id, this);
    MarkSubclassed();
    OnWidgetAttached();
    return true;
}

// Destroying

bool CWnd::DestroyWindow()
{
    if (!widget)
        return false;
    const WndPointer alive(this);
    // Stays null for a widget that was only attached: that one is let go below but not deleted.
    const QPointer<QWidget> doomed = ownsWidget ? widget : nullptr;
    OnDestroy();
    if (alive)
        DetachChildren();
    if (alive)
        DetachWidget();
    if (doomed)
        DeleteLaterWithoutHandlers(*doomed);
    return true;
}

void CWnd::OnDestroy() { DefaultHandler(); }

void CWnd::DestroyOrRelease()
{
    // Without a widget DestroyWindow would do nothing, so AfterDestroy is called directly and
    // classes that delete themselves there still go.
    if (widget)
        DestroyWindow();
    else
        AfterDestroy();
}

QWidget* CWnd::DetachWidget()
{
    QWidget* former = widget;
    // Null also when Qt has already deleted the widget: OnBeforeDestroy is then left out, but the
    // filters are still released.
    if (former != nullptr) {
        OnBeforeDestroy();
        ClearWidgetBackLink();
    }
    ReleaseEventFilters();
    widget = controlWidget = outerWidget = nullptr;
    return former;
}

void CWnd::DetachChildren()
{
    while (!children.empty()) {
        // Taking the entry out first keeps the loop valid when a handler adds or removes children.
        // The entry also holds the wrapper, if there is one, which dies at the end of this pass;
        // by then its parent is cleared, so its destructor does not call RemoveChild.
        const auto entry = children.extract(children.begin());
        const WndPointer& child = entry.mapped().window;
        if (child)
            child->OnDestroy();
        if (child)
            child->DetachWidget();
        if (child)
            child->parent = {};
    }
}

void CWnd::OnWindowGone()
{
    ForgetMainWindow(this);
    DetachWidget();
    // Must stay last, since an override may delete this object.
    AfterDestroy();
}

// Events

void CWnd::RouteQtEvents(std::initializer_list<QEvent::Type> types, QObject* object)
{
    if (object == nullptr)
        object = widget;
    if (object == nullptr)
        return;
    // Each object gets one filter, and a second call for it only adds event types. Entries whose
    // filter has been deleted are null and are passed over.
    auto filter = std::find_if(eventFilters.begin(), eventFilters.end(),
                               [object](const auto& known) { return known && known->parent() == object; });
    if (filter == eventFilters.end())
        filter = eventFilters.insert(filter, new Qt2MfcEventFilter(*this, *object));
    (*filter)->AddEventTypes(types);
}

void CWnd::ReleaseEventFilters()
{
    // The member is emptied before the first Release, so nothing that Release sets off can change
    // the list being walked.
    for (const QPointer<Qt2MfcEventFilter>& filter : std::exchange(eventFilters, {}))
        if (filter)
            filter->Release();
}

void CWnd::SetEventHandled(bool handled)
{
    // Null while no event is being delivered; the verdict is then dropped.
    if (eventHandled != nullptr)
        *eventHandled = handled;
}

} // namespace vx
