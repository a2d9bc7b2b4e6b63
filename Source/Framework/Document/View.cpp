/*
 * Ties a view to its document and its frame. OnCreate() adds it to the document named in the
 * creation context, OnDestroy() withdraws it from the frame if it is the current view, and
 * AfterDestroy() deletes it, whereupon the destructor takes it off the document's list. A mouse
 * click makes it the frame's current view. Commands go to the window first, and to the document
 * only if the window has not handled them.
 */
#include "Framework/Document/View.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/PrintJobInfo.h"

namespace vx {

namespace {

void RefreshCommands()
{
    if (GetMainWindow())
        GetAcceleratorManager().ScheduleUpdate();
}

} // namespace

CView::~CView()
{
    if (document)
        document->RemoveView(this);
}

const MessageMap& CView::GetClassMessageMap() const
{
    static constexpr MessageMapEntry Entries[] = {on::Message<msg::InitialUpdate, &CView::OnFirstUpdate>};
    static const MessageMap map(CWnd::GetClassMessageMap(), Entries);
    return map;
}

int CView::OnCreate(CreateRecord& record)
{
    if (CWnd::OnCreate(record) == -1)
        return -1;
    if (record.context && record.context->document)
        record.context->document->AddView(this);
    return 0;
}

void CView::OnDestroy()
{
    CFrameWnd* frame = FindParentFrame();
    if (frame && frame->GetCurrentView() == this)
        frame->SetCurrentView(nullptr, true);
    CWnd::OnDestroy();
}

void CView::AfterDestroy()
{
    RefreshCommands();
    // The view must have been allocated with new, and nothing may touch it after this.
    delete this;
}

void CView::OnFirstUpdate() { OnDocumentUpdate(nullptr, 0, nullptr); }

// Becoming the one that takes keys and commands

int CView::OnMouseActivate(CWnd* frame, int hitTest, uint32_t message)
{
    const int answer = CWnd::OnMouseActivate(frame, hitTest, message);
    if (CFrameWnd* parentFrame = FindParentFrame())
        parentFrame->SetCurrentView(this, true);
    return answer;
}

void CView::OnViewActivation(bool activate, CView*, CView*)
{
    if (activate && IsInActiveTopLevel())
        TakeFocus();
    RefreshCommands();
}

bool CView::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    return CWnd::RouteCommand(id, code, extra, info) || (document && document->RouteCommand(id, code, extra, info));
}

// Drawing

void CView::PrepareContext(CDC&, PrintJobInfo* job)
{
    // With an unknown page count this lets only page 1 through; a view that finds its end while
    // printing has to set continuePrinting itself.
    if (job)
        job->continuePrinting = job->pageCount != PrintJobInfo::UnknownPageCount || job->currentPage == 1;
}

} // namespace vx
