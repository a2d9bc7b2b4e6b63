/*
 * Puts a waiting text into the status bar of the main frame's current frame while a PleaseWait
 * lives, and empties that pane when it ends.
 */
#include "ImageEditor/Editor/PleaseWait.h"

#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/FrameWnd.h"
#include "Resources/ResourceTables.h"

namespace vx {

namespace {

constexpr TextId PleaseWaitText = 63056;
constexpr int MessagePane = 0;

void ShowInStatusBar(const CString& text)
{
    // Without a main frame or a status bar nothing is shown.
    CFrameWnd* mainFrame = GetMainFrame();
    if (CStatusBarMac* bar = mainFrame != nullptr ? mainFrame->GetCurrentFrame()->FindStatusBar() : nullptr)
        bar->SetPaneText(MessagePane, text, !text.IsEmpty());
}

} // namespace

PleaseWait::PleaseWait() { ShowInStatusBar(StringTableText(PleaseWaitText)); }

PleaseWait::~PleaseWait() { ShowInStatusBar({}); }

} // namespace vx
