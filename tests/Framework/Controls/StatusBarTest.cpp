/*
 * Checks that clicking a status bar pane leads to the matching field of the Go To command. A
 * handler registered for that command notes the field set on the program, and the buttons are then
 * found among the bar's children and clicked. The last steps compare size hints as one pane's
 * width changes.
 */
#include "Framework/Controls/StatusBarMac.h"

#include "Framework/AppTest.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/FrameWnd.h"
#include "Resources/Commands.h"

#include <QMenu>
#include <QToolButton>

namespace vx {

using StatusBarTest = AppTest;

TEST_F(StatusBarTest, StatusBarLeadsFromAPlaceToItsField)
{
    std::vector<int> fields;
    RegisterCommandTable<CWinApp>(CommandTarget::Application, {{commands::GoTo, [&fields](CWinApp* program) {
                                                                    fields.push_back(program->goToField);
                                                                }}});
    CFrameWnd frame;
    CStatusBarMac statusBar(frame, nullptr);
    const char* const texts[] = {"Ready", "Page 1", "Bar 2", "Staff 3"};
    for (int pane = 0; pane < 4; ++pane)
        statusBar.SetPaneText(pane, texts[pane]);
    statusBar.SetPaneText(11, "nowhere");
    statusBar.show();

    bool hasMenu = false;
    for (auto* button : statusBar.findChildren<QToolButton*>()) {
        hasMenu = hasMenu || (button->menu() && !button->menu()->isEmpty());
        // Buttons without text are left alone. The expected fields come from panes 1 to 3; Ready
        // in pane 0 adds none.
        if (!button->text().isEmpty())
            button->click();
    }
    EXPECT_EQ(fields, (std::vector<int>{1, 2, 3}));
    EXPECT_TRUE(hasMenu) << "to zoom";

    statusBar.resize(2000, statusBar.height()); // In a narrow one some panes give way.
    const int width = statusBar.sizeHint().width();
    statusBar.SetPaneWidth(3, 300);
    EXPECT_GT(statusBar.sizeHint().width(), width);
    statusBar.SetPaneWidth(3, 0);
    EXPECT_LT(statusBar.sizeHint().width(), width);
}

} // namespace vx
