/*
 * Checks selecting, undoing and clearing the undo history of a CEdit that wraps a QLineEdit,
 * comparing each step with the state of the Qt widget.
 */
#include "Framework/Controls/Edit.h"

#include "Framework/Form.h"

#include <QLineEdit>
#include <QTest>

namespace {

using namespace vx;

TEST_F(FormTest, PartsOfAnEditAreSelected)
{
    auto& line = Add<QLineEdit>(1);
    auto& edit = static_cast<CEdit&>(*form.GetDialogItem(1));
    edit.SetText("Fermate");
    const struct
    {
        int start, end;
        // An end of -1 reaches to the end of the text, a start of -1 selects nothing. The end is
        // exclusive: 2 to 5 in "Fermate" gives "rma".
        const char* selected;
    } cases[] = {{0, -1, "Fermate"}, {-1, 5, ""}, {2, 5, "rma"}, {0, 0, ""}};
    for (const auto& each : cases) {
        edit.SetSelection(each.start, each.end);
        EXPECT_EQ(line.selectedText(), QLatin1String(each.selected)) << each.start << ' ' << each.end;
    }
}

TEST_F(FormTest, AnEditForgetsEarlierTextsAndKeepsItsCursor)
{
    auto& line = Add<QLineEdit>(1);
    auto& edit = static_cast<CEdit&>(*form.GetDialogItem(1));
    QTest::keyClicks(&line, QStringLiteral("12"));
    // Moving the cursor separates the two inputs, so the first Undo takes back only the "x".
    // ClearUndo must then leave nothing for the second one, and the cursor stays at 0.
    QTest::keyClick(&line, Qt::Key_Home);
    QTest::keyClicks(&line, QStringLiteral("x"));
    edit.Undo();
    EXPECT_EQ(edit.GetText(), "12");
    edit.ClearUndo();
    edit.Undo();
    EXPECT_EQ(edit.GetText(), "12");
    EXPECT_EQ(line.cursorPosition(), 0);
}

} // namespace
