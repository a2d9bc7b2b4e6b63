#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"
#include "Framework/Windows/WindowConstants.h"
#include "Framework/Windows/WndHandlers.h"
#include "Framework/Windows/WndPointer.h"

#include <QByteArray>
#include <QEvent>
#include <QPointer>
#include <QWidget>

#include <initializer_list>
#include <map>
#include <memory>
#include <vector>

namespace vx {

class CCursor;
class CFont;
class CFrameWnd;
class CScrollBar;
class CWndTimer;
class Qt2MfcEventFilter;
enum class WindowRelation;
struct CreateContext;
struct ScrollInfo;

/// What a window is created from. CWnd::BeforeCreate may change it.
struct CreateRecord
{
    uint32_t style = 0;
    CString title;
    CRect rect;
    QWidget* parent = nullptr;
    int id = 0;
    CreateContext* context = nullptr; ///< for frames and views
};

/// A window, view, dialog or control: a QWidget with control ids, message maps and handlers. Not a Qt object itself;
/// for the GUI thread only.
///
/// For those who know Qt: a CWnd wraps exactly one QWidget, GetWidget() returns it, and whatever Qt offers may be
/// called on that. Derive from CWnd, or its classes, what others reach by an id or a command: dialogs, views, frames. A
/// widget that only draws, or serves one dialog, is better a plain QWidget.
///
/// Who deletes what: a window deletes (later, from the event loop) the widget it created, never one it was attached to;
/// it owns its timers, and the wrappers that GetDialogItem made. Whoever made a CWnd deletes it; frames and views
/// delete themselves in AfterDestroy. When Qt deletes the widget first, the window just has none any more. Any handler
/// may end the window: keep a WndPointer to see whether it still lives.
///
/// What a window may override stands in WndHandlers.h, and at the end of this class.
class CWnd : public WndHandlers
{
    VX_CREATABLE_CLASS(CWnd, CCmdTarget)

public:
    CWnd();
    ~CWnd() override;
    CWnd(const CWnd&) = delete;
    CWnd& operator=(const CWnd&) = delete;

    // Its widget, and how it comes and goes: Wnd.cpp

    QWidget* GetWidget() const { return widget; } ///< null before creation and after destruction
    /// What carries the window in its container: a document frame's sub-window, a control's dialog, else the widget.
    QWidget* GetOuterWidget() const { return outerWidget; }
    static CWnd* FromWidget(const QObject* object); ///< the window that wraps it, or null

    // These return false when that failed; the window then has no widget.
    /// A child of the parent, in its coordinates.
    virtual bool Create(const char* title, uint32_t style, const CRect& rect, CWnd* parent, int id,
                        CreateContext* context = nullptr);
    /// A child or a window of its own, as the record says.
    virtual bool CreateWindowWidget(CreateRecord record);
    /// Takes a widget that exists and stays its owner's.
    bool AttachWidget(QWidget* existing);
    /// Takes the control with this id below the parent.
    bool AttachDialogItem(int id, CWnd* parent);

    virtual bool DestroyWindow(); ///< false: there was no widget
    virtual void DestroyOrRelease();
    QWidget* DetachWidget(); ///< lets go of the widget, which lives on
    void DetachChildren();

    /// From now on these events of the object (the own widget when null) call the handlers.
    void RouteQtEvents(std::initializer_list<QEvent::Type> types, QObject* object = nullptr);
    void SetEventHandled(bool handled) override;

    // Its controls, by their ids: WndChildren.cpp

    /// The control with this id in the dialog; makes a wrapper of the right class when there is none yet. Null when
    /// there is no such control, or no class for its kind.
    CWnd* GetDialogItem(int id);
    QWidget* GetDialogItemWidget(int id);
    CWnd* FindChildById(int id) const;          ///< only among the registered children
    std::vector<CWnd*> GetChildWindows() const; ///< the registered ones, in the order of their ids
    int FindChildId(const CWnd* child) const;   ///< 0 when it is not registered
    void AddChild(int id, CWnd* child);         ///< becomes its parent; an id belongs to one child
    void RemoveChild(const CWnd* child);
    static CWnd* FindDescendantById(const QObject* object, int id); ///< only controls that have a wrapper
    int GetControlId() const;
    uint32_t GetTypeTag() const; ///< of tag::, what kind of control it is; 0 for windows
    int SetControlId(int id);    ///< answers the id before

    // What follows, up to the scroll bars, is in WndServices.cpp.

    // Texts and buttons

    CString GetText() const;        ///< empty for controls without a text of their own
    void SetText(const char* text); ///< controls don't report changes made here
    CString GetDialogItemText(int id);
    int GetDialogItemNumber(int id);
    void SetDialogItemText(int id, const char* text);
    void SetDialogItemNumber(int id, int number);

    static constexpr int NoButton = 2;
    void SetButtonChecked(int id, int state); ///< 0 or 1
    int IsButtonChecked(int id) const;        ///< 0, 1, or NoButton
    void CheckRadioInRange(int firstId, int lastId, int checkedId);
    int GetCheckedRadioButton(int firstId, int lastId) const; ///< its id, 0: none

    /// Moves the controls' values into the members (true) or back. False: a value was refused, the user was told.
    bool ExchangeDialogData(bool save);
    int ShowMessageBox(const char* text, const char* caption = nullptr, uint32_t style = 0);

    // State

    bool SetEnabled(bool enable); ///< answers whether it was disabled before
    bool IsEnabled() const;
    bool IsVisible() const;
    bool IsMinimized() const;
    bool IsMaximized() const;
    bool ShowWindow(int command); ///< of show::
    bool BringToTop();
    CWnd* TakeFocus(); ///< answers who had it
    uint32_t GetStyle() const;
    bool ModifyStyle(uint32_t remove, uint32_t add); ///< of style::, only for controls; false: nothing changed
    void SetWindowFont(CFont* newFont);              ///< only looks at the font
    CFont* GetWindowFont() const { return font; }

    // Place

    virtual CRect GetClientArea() const; ///< begins at (0, 0)
    CRect GetScreenRect() const;         ///< with the frame
    CPoint MapPointToScreen(CPoint point) const;
    CRect MapRectToScreen(const CRect& rect) const;
    CPoint MapPointFromScreen(CPoint point) const;
    CRect MapRectFromScreen(const CRect& rect) const;
    void SetGeometry(int x, int y, int width, int height); ///< the size includes the frame
    void SetGeometryRect(const CRect& rect);
    /// Places above another window; the last argument is made of place:: bits.
    bool SetWindowPos(const CWnd* insertAfter, int x, int y, int width, int height, uint32_t flags);
    static const CWnd* AtTop(); ///< not a window but a place, for insertAfter: above all others

    QByteArray SaveGeometry() const;
    bool RestoreGeometry(const QByteArray& saved);

    // Relatives

    CWnd* GetParentWnd() const { return parent.Get(); }
    CWnd* GetOwner() const; ///< the parent when no owner was set
    void SetOwner(QObject* object) { owner = object; }
    CWnd* GetTopLevelParent() const; ///< the outermost parent; null without a parent
    CFrameWnd* FindParentFrame() const;
    CFrameWnd* GetTopLevelFrame();
    CWnd* GetRelatedWindow(WindowRelation relation) const; ///< see GetWindow in WinApi/Windows.h
    bool IsInActiveTopLevel() const;
    static CWnd* GetActiveWnd();
    static CWnd* GetFocusWnd();

    // Painting: asks for it, or does it at once

    virtual void UpdateRect(const CRect& rect);
    virtual void UpdateWhole();
    void Invalidate();
    void InvalidateArea(const CRect* rect); ///< null: everything
    void Redraw(const CRect* rect, bool atOnce);

    /// A context to measure with outside painting; shared until everybody has released it.
    CDC* GetDrawingContext();
    void ReleaseDrawingContext(CDC* context);

    // Timers: each expiry calls OnTimer

    bool StartTimer(int id, int milliseconds); ///< replaces the timer that has the id
    bool StopTimer(int id);                    ///< false: there was none

    // Scroll bars, 0 horizontal and 1 vertical: WndScrolling.cpp

    virtual CScrollBar* GetScrollBarControl(int) { return nullptr; }
    static constexpr int BothScrollBars = 3;
    virtual void ShowScrollBar(int bar, bool shown);
    int GetScrollLimit(int bar);
    int GetScrollPos(int bar);
    bool SetScrollInfo(int bar, const ScrollInfo& info); ///< false: there is no such scroll bar
    void SetScrollPos(int bar, int position);
    void SetScrollRange(int bar, int minimum, int maximum);

    // Messages and commands: WndMessages.cpp

    /// Calls the handler at once; answers its result.
    virtual intptr_t HandleMessage(uint32_t message, uintptr_t w, intptr_t l);
    /// The same, but tells whether there was a handler.
    virtual bool DispatchMessage(uint32_t message, uintptr_t w, intptr_t l, intptr_t* result);
    /// Delivers the message later, if the window still lives. msg::Command posts the command w to the program.
    void PostMessage(uint32_t message, uintptr_t w = 0, intptr_t l = 0);
    void SendMessageToDescendants(uint32_t message, uintptr_t w, intptr_t l, bool deep);
    const MessageMap& GetClassMessageMap() const override;
    /// Asks the window of each widget, from the message's own up to the top-level one, whether it takes the message.
    static bool WalkPreTranslateTree(const MessageRecord& message);

    // Handlers that do something when nobody overrides them: call the base class's. Wnd.cpp and WndMessages.cpp

    /// Makes the widget and stores it as controlWidget or, for a window, outerWidget. False: the class makes none.
    virtual bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record);
    virtual void MarkSubclassed();              ///< a control's widget has just been taken
    virtual int OnCreate(CreateRecord& record); ///< -1: give up
    virtual void OnClose();
    virtual void OnDestroy();
    virtual void OnWindowGone();
    virtual bool OnCursorRequest(CWnd* window, int hitTest, uint32_t message);
    virtual bool ApplyCursor(CCursor* cursor);
    // What controls tell. A control is asked first, through ReflectChildNotification.
    virtual bool OnCommand(uintptr_t w, QObject* sender); ///< w: the id, above it the control's code
    virtual bool OnNotify(uintptr_t w, NotifyHeader* header, intptr_t* result);
    virtual bool ReflectChildNotification(uint32_t message, uintptr_t w, intptr_t l, intptr_t* result);
    virtual intptr_t DefaultProcessing(uint32_t, uintptr_t, intptr_t) { return 0; }
    virtual bool IsFrameWindow() const { return false; }

protected:
    /// What the window draws on; its client area. Null without a widget.
    virtual QWidget* GetCanvas() const { return widget; }

    /// Makes the widget this window's own, or lets go of it.
    void SetWidgetBackLink();
    void ClearWidgetBackLink();

    QPointer<QWidget> widget;
    QPointer<QWidget> controlWidget;
    QPointer<QWidget> outerWidget;
    WndPointer parent;
    uint32_t typeTag = 0; ///< of tag::, 0 for plain windows
    bool ownsWidget = false;

private:
    friend class Qt2MfcEventFilter;
    friend class WndPointer;

    struct Child
    {
        WndPointer window;
        std::unique_ptr<CWnd> wrapper; ///< made by GetDialogItem, and goes with its entry
    };

    bool FinishCreation(CreateRecord& record, QWidget* container);
    void ReleaseEventFilters();

    std::map<int, Child> children; ///< by control id
    QPointer<QObject> owner;
    CFont* font = nullptr;
    std::unique_ptr<CDC> drawingContext;
    int drawingContextUsers = 0;

    std::map<int, std::unique_ptr<CWndTimer>> timers;
    std::vector<QPointer<Qt2MfcEventFilter>> eventFilters;
    bool* eventHandled = nullptr; ///< the verdict on the event that is being delivered
    std::shared_ptr<CWnd*> self;  ///< what WndPointers look at
};

/// Makes the widget a control with this id, which reports to the message map of its window. A tag of 0 is found from
/// the widget's class.
void AssignControlId(QWidget* widget, int id, uint32_t typeTag = 0);

// The window that asked for the mouse, or null. Only remembered: Qt already sends all moves to the pressed widget.
CWnd* SetMouseCapture(CWnd* window); ///< answers the one before
CWnd* GetMouseCapture();
void ReleaseMouseCapture();

} // namespace vx
