/*
 * Takes frame windows from creation through activation to closing. CreateFromResource leads
 * through CreateWindow to OnCreate, which builds the view from the context; InitialUpdate then
 * chooses the current view and can show the frame. Commands and focus are offered to the current
 * view before the frame. OnClose asks the document or the application first, and DestroyWindow
 * takes the view down before the frame. Views, documents and frames can delete one another along
 * the way, so WndPointer guards tell what is still there.
 */
#include "Framework/Document/FrameWnd.h"

#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/View.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WndPointer.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int FirstPaneId = 0xE900;
constexpr int StatusBarHeight = 20;
constexpr int SizeGripWidth = 15;

std::vector<CFrameWnd*>& Frames()
{
    // Being local, the list is made on first use and so is ready for the first frame, whenever
    // that is constructed.
    static std::vector<CFrameWnd*> frames;
    return frames;
}

CView* FindViewIn(const CWnd& window, const CView* except)
{
    for (CWnd* child : window.GetChildWindows()) {
        // Nested frames are skipped with all they contain, as their views belong to them. Other
        // children are searched depth first.
        if (child == except || child->IsFrameWindow())
            continue;
        if (CView* view = child->IsView() ? static_cast<CView*>(child) : FindViewIn(*child, except))
            return view;
    }
    return nullptr;
}

} // namespace

CFrameWnd* GetMainFrame() { return DynamicDowncast<CFrameWnd>(GetMainWindow()); }

CFrameWnd::CFrameWnd() { Frames().push_back(this); }

CFrameWnd::~CFrameWnd()
{
    delete ownStatusBar;
    auto& frames = Frames();
    // The constructor has entered every frame, so the search finds it.
    frames.erase(std::find(frames.begin(), frames.end(), this));
}

const std::vector<CFrameWnd*>& CFrameWnd::GetFrames() { return Frames(); }

bool CFrameWnd::IsMainWindow() const { return GetMainWindow() == this; }

// Creating

bool CFrameWnd::CreateFromResource(uint32_t id, uint32_t style, CWnd* parentWindow, CreateContext* context)
{
    // Kept because OnActivate chooses the menu bar by it.
    resourceId = id;
    CString ownTitle;
    ExtractField(ownTitle, StringTableText(id), 0, '\n');
    return CreateWindow(ownTitle, style, DefaultRect, parentWindow, context);
}

bool CFrameWnd::CreateWindow(const char* newTitle, uint32_t style, const CRect& rect, CWnd* parentWindow,
                             CreateContext* context)
{
    // The Qt widgets must exist before this call.
    if (!widget || !outerWidget)
        return false;
    CreateRecord record;
    record.style = style;
    record.title = newTitle;
    record.rect = rect;
    record.parent = parentWindow ? parentWindow->GetWidget() : nullptr;
    record.context = context;
    if (!BeforeCreate(record))
        return false;
    // Style, rectangle and title are taken back from the record, because BeforeCreate may have
    // changed them.
    frameStyle = record.style;
    SetGeometryRect(record.rect);
    title = record.title;
    return OnCreate(record) != -1;
}

bool CFrameWnd::BeforeCreate(CreateRecord& record)
{
    if (record.style & style::AddDocumentTitle)
        record.style |= style::DocumentTitleFirst;
    return true;
}

int CFrameWnd::OnCreate(CreateRecord& record)
{
    if (CWnd::OnCreate(record) == -1 || !CreateClientView(record.context))
        return -1;
    RecalcLayout();
    return 0;
}

bool CFrameWnd::CreateClientView(CreateContext* context)
{
    // A frame without a view class is allowed and counts as success.
    if (!context || !context->viewClass)
        return true;
    auto* view = static_cast<CView*>(context->viewClass->Create());
    if (!view)
        return false;
    // A failing Create may already have deleted the view; the guard prevents a second release.
    const WndPointer alive(view);
    if (!view->Create("", style::Child | style::Visible | style::Border, CRect(), this, FirstPaneId, context)) {
        if (alive)
            view->DestroyOrRelease();
        return false;
    }
    clientView = view;
    return true;
}

void CFrameWnd::InitialUpdate(CDocument* document, bool makeVisible)
{
    // A view chosen earlier stays current.
    if (!currentView)
        currentView = clientView ? clientView : FindOtherView(nullptr);
    if (makeVisible) {
        // Sent before showing, so that the views can fill themselves first.
        SendMessageToDescendants(msg::InitialUpdate, 0, 0, true);
        ShowAndActivate(show::AsAppropriate);
    }
    // Comes before UpdateTitle, which writes the window number into the title.
    if (document)
        document->UpdateFrameTitles();
    UpdateTitle(true);
}

void CFrameWnd::ShowAndActivate(int showCommand)
{
    // A hidden frame is shown normally and a minimized one restored. Otherwise the command stays
    // AsAppropriate and ShowWindow is skipped, so a maximized frame keeps its size and is only
    // raised.
    if (showCommand == show::AsAppropriate && !IsVisible())
        showCommand = show::Normal;
    else if (showCommand == show::AsAppropriate && IsMinimized())
        showCommand = show::Restore;

    if (showCommand != show::AsAppropriate)
        ShowWindow(showCommand);
    switch (showCommand) {
    case show::Hide:
    case show::NoActivate:
    case show::Minimize:
    case show::MinimizedNoActivate:
    case show::Inactive:
        break;
    default:
        widget->raise();
    }
}

// Ending

bool CFrameWnd::DestroyWindow()
{
    if (!widget)
        return false;
    const WndPointer alive(this);
    // Cleared before the view is destroyed, so that a nested call to DestroyWindow does not find
    // it again.
    if (CView* view = std::exchange(clientView, nullptr)) {
        const WndPointer viewAlive(view);
        view->DestroyWindow();
        if (viewAlive)
            view->OnWindowGone(); // deletes it, and the document with its last view
    }
    // The last view may have taken the document and this frame along, so each step checks again.
    if (alive)
        CWnd::DestroyWindow();
    if (alive)
        OnWindowGone();
    return true;
}

void CFrameWnd::OnClose()
{
    CWinApp* application = GetApplication();
    if (IsMainWindow()) {
        // Nothing has been closed yet, so a refusal leaves the application as it was.
        if (!application->SaveModifiedDocuments())
            return;
        const WndPointer alive(this);
        application->HideApplication();
        application->CloseAllDocuments();
        // Closing the documents may have deleted the main window already.
        if (alive)
            DefaultHandler(); // lets Qt close the window
        application->ExitInstance();
        QCoreApplication::quit(); // also when other windows are still open
        return;
    }
    CDocument* document = GetActiveDocument();
    if (document && !document->CanCloseFrame(this))
        return;
    if (document && document->autoDelete) {
        const auto& views = document->GetViews();
        // No other frame shows the document, so it closes as a whole. OnCloseDocument calls
        // PreCloseFrame itself and deletes document and frame, hence the immediate return.
        if (std::all_of(views.begin(), views.end(), [this](CView* view) { return view->FindParentFrame() == this; })) {
            document->OnCloseDocument(); // closes this frame, too
            return;
        }
        document->PreCloseFrame(this);
    }
    DestroyWindow();
}

// The current view

void CFrameWnd::SetCurrentView(CView* view, bool notify)
{
    CView* former = currentView;
    if (view == former)
        return;
    // Empty while the former view is told, so that its handler can call SetCurrentView itself;
    // that choice then wins. The former view is told even when notify is false.
    currentView = nullptr;
    if (former)
        former->OnViewActivation(false, view, former);
    if (currentView)
        return; // the old view has chosen another one
    currentView = view;
    if (view && notify)
        view->OnViewActivation(true, view, former);
}

CView* CFrameWnd::FindOtherView(const CView* except) const { return FindViewIn(*this, except); }

CDocument* CFrameWnd::GetActiveDocument()
{
    const CView* view = currentView ? currentView : FindOtherView(nullptr);
    return view ? view->GetDocument() : nullptr;
}

bool CFrameWnd::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    // The view comes first, then the frame, then the application; the first to handle the command
    // ends the search.
    return (currentView && currentView->RouteCommand(id, code, extra, info)) ||
           CWnd::RouteCommand(id, code, extra, info) ||
           (GetApplication() && GetApplication()->RouteCommand(id, code, extra, info));
}

void CFrameWnd::OnActivate(uint32_t state, CWnd*, bool minimized)
{
    DefaultHandler();
    const bool activated = state != 0;
    if (activated) {
        Shell().SetMainMenuBar(GetMainWindow(), resourceId);
        if (ownStatusBar)
            Shell().InstallFrameStatusBar(GetMainWindow(), ownStatusBar);
    }
    // Without a view of its own, the frame uses that of the current frame.
    CView* view = currentView ? currentView : GetCurrentFrame()->GetCurrentView();
    if (!view)
        return;
    // OnViewActivation may destroy the view, so it is checked before the second call.
    const WndPointer alive(view);
    // A minimized frame skips this but still reports OnFrameActivation. On deactivation both views
    // are null, and currentView stays for the next time.
    if (!minimized)
        view->OnViewActivation(activated, activated ? view : nullptr, activated ? view : nullptr);
    if (alive)
        view->OnFrameActivation(state, this);
}

void CFrameWnd::OnSetFocus(CWnd*)
{
    if (currentView)
        currentView->TakeFocus();
    else
        DefaultHandler();
}

// Title

void CFrameWnd::UpdateTitle(bool addDocument)
{
    // Frames without this style keep their window title untouched.
    if (!(frameStyle & style::AddDocumentTitle))
        return;
    CDocument* document = addDocument ? GetActiveDocument() : nullptr;
    UpdateTitleText(document ? static_cast<const char*>(document->GetTitle()) : nullptr);
}

void CFrameWnd::UpdateTitleText(const char* documentTitle)
{
    CString text = title;
    if (documentTitle) {
        // With title "App", document "Plan" and number 2, this gives "Plan:2 - App" if the
        // document comes first, else "App - Plan:2". An empty frame title leaves "Plan:2".
        text = documentTitle;
        if (windowNumber > 0)
            text += (":" + std::to_string(windowNumber)).c_str();
        if (!title.IsEmpty())
            text = frameStyle & style::DocumentTitleFirst ? text + " - " + title : title + " - " + text;
    }
    widget->setWindowTitle(text.ToQString());
}

// Layout

void CFrameWnd::OnSize(uint32_t kind, int, int)
{
    constexpr uint32_t Minimized = 1;
    DefaultHandler();
    if (kind != Minimized)
        RecalcLayout();
}

void CFrameWnd::RecalcLayout()
{
    // In a document window of the main window, the sub-window's own layout places the view.
    if (inLayout || !clientView || !widget || widget->layout())
        return;
    // Placing the view can bring another OnSize before it returns; the flag stops that from
    // starting a second layout.
    inLayout = true;
    CRect rest = GetClientArea();
    // A bar shown in the main window has another parent and takes no room here. In a client area
    // of 400 by 300 the view ends at 280, and the bar starts there, 385 wide and 20 high.
    if (ownStatusBar && ownStatusBar->parentWidget() == widget) {
        rest.bottom -= StatusBarHeight;
        ownStatusBar->SetGeometry(0, rest.bottom, rest.right - SizeGripWidth, StatusBarHeight);
    }
    clientView->SetGeometryRect(rest);
    inLayout = false;
}

// Status bar

CString CFrameWnd::GetIdleText() { return QCoreApplication::translate("CFrameWnd", "Ready"); }

// Null until GetStatusBar has made one.
CStatusBarMac* CFrameWnd::FindStatusBar() const { return ownStatusBar; }

CStatusBarMac* CFrameWnd::GetStatusBar()
{
    if (ownStatusBar)
        return ownStatusBar;
    // That of a document window waits, hidden, until the main window shows it
    const bool standsAlone = widget->layout() == nullptr;
    ownStatusBar = new CStatusBarMac(*this, standsAlone ? widget.data() : nullptr);
    ownStatusBar->SetPaneText(0, GetIdleText());
    if (standsAlone) {
        ownStatusBar->show();
        // The view has to give up the strip that the new bar covers.
        RecalcLayout();
    }
    return ownStatusBar;
}

} // namespace vx
