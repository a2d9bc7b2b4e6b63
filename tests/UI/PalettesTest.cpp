/*
 * Drives the choosing of symbols from three sides: as bare state in a PaletteManager, as bytes in
 * a RecentSymbolList, and through the toolbars, keys and windows of a running editor. The first
 * two tests build their own objects, while those on the Palettes fixture share the editor's single
 * palette, read back through Palette(). Input goes in as a command, a mouse click on a visible
 * button or a key press, and the outcome is read as a list of active command ids, a mode, a cursor
 * or the visibility of a window. Within a test each step builds on the state left by the one
 * before, so the order of rows and calls matters.
 */
#include "Framework/Windows/Cursor.h"
#include "Resources/Commands.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/EditorTest.h"
#include "UI/Palettes/PaletteWindows.h"

#include <QListWidget>
#include <QSpinBox>
#include <QStackedWidget>
#include <QToolBar>

namespace vx {

namespace {

using Symbols = std::vector<CommandId>;

// The result is in ascending order of command ids, whatever the order of the clicks. Expected
// lists have to be written in that order too, because the vectors are compared element by element:
// a flat chosen after a parenthesis is still listed before it.
Symbols ActiveSymbols(const PaletteManager& palette)
{
    Symbols active;
    // Both ends belong to the range, hence the <=.
    for (CommandId command = symbols::All.first; command <= symbols::All.last; ++command)
        if (palette.IsActive(command))
            active.push_back(command);
    return active;
}

class Palettes : public EditorTest
{
protected:
    static CPaletteSelectorDlg& Selector() { return PaletteWindows::Instance().GetSelector(); }

    // Clicks the first visible button that carries the command and stops there. Hidden buttons are
    // passed over, since a page that is not in front can hold buttons too. A missing button is
    // recorded as a failure but does not end the test.
    static void ClickButton(QWidget& window, CommandId command)
    {
        // The states are brought up to date before the click, because Qt lets a disabled button
        // ignore the mouse.
        GetAcceleratorManager().UpdateCommandStates();
        for (CVXToolBtn* button : window.findChildren<CVXToolBtn*>())
            if (button->GetCommand() == int(command) && button->isVisible())
                return QTest::mouseClick(button, Qt::LeftButton);
        ADD_FAILURE() << "no button for " << command;
    }

    // Reads the symbols from the buttons themselves, so it checks what the bar offers and not what
    // the list behind it holds. Buttons with a command outside the range of symbols are skipped.
    Symbols RecentButtons() const
    {
        Symbols shown;
        for (const CVXToolBtn* button : Find<QToolBar>(*app->GetFrame(), "recentBar").findChildren<CVXToolBtn*>())
            if (symbols::All.Contains(button->GetCommand()))
                shown.push_back(button->GetCommand());
        return shown;
    }
};

} // namespace

TEST(PaletteManager, SymbolsReplaceOrJoinEachOther)
{
    using namespace commands;
    // Each row gives the clicks and what is active after the last of them. A second click puts a
    // note away but leaves a sharp or a text chosen. Half, dot, half ends with the dot alone,
    // since the repeated half goes and the dot stays, whereas quarter, dot, half drops the dot
    // along with the quarter. Undo lies outside the symbols and leaves the tie as it was.
    const std::pair<Symbols, Symbols> clickedAndActive[] = {
        {{PaletteNoteQuarter, PaletteNoteQuarter}, {}},
        {{PaletteSharp, PaletteSharp}, {PaletteSharp}},
        {{PaletteText, PaletteText}, {PaletteText}},
        {{PaletteSharp, PaletteParenthesis, PaletteFlat}, {PaletteFlat, PaletteParenthesis}},
        {{PaletteNote8th, PaletteBeamRight, PaletteBeamLeft}, {PaletteNote8th, PaletteBeamLeft}},
        {{PaletteNote8th, PaletteBeamRight, PaletteAcciaccatura, PaletteNoteQuarter}, {PaletteNoteQuarter}},
        {{PaletteNote8th, PaletteAppoggiatura, PaletteNote64th}, {PaletteNote64th}},
        {{PaletteAppoggiatura, PaletteBeamRight, PaletteNote64th},
         {PaletteNote64th, PaletteBeamRight, PaletteAppoggiatura}},
        {{PaletteRestHalf, PaletteDot, PaletteDoubleDot}, {PaletteRestHalf, PaletteDoubleDot}},
        {{PaletteNoteQuarter, PaletteDot, PaletteNoteHalf}, {PaletteNoteHalf}},
        {{PaletteNoteHalf, PaletteDot, PaletteNoteHalf}, {PaletteDot}},
        {{PaletteNoteBreve, PaletteDot}, {PaletteDot}},
        {{PaletteTie, Undo}, {PaletteTie}},
    };
    for (const auto& [clicked, active] : clickedAndActive) {
        // A fresh manager for each row keeps the choice of one row out of the next.
        PaletteManager palette;
        for (const CommandId command : clicked)
            palette.SelectCommand(command);
        EXPECT_EQ(ActiveSymbols(palette), active) << testing::PrintToString(clicked);
    }
}

TEST(PaletteManager, ADamagedListOfRecentSymbolsLosesOnlyWhatIsDamaged)
{
    // A list that nothing was added to serves as the yardstick: input without a usable entry has
    // to decode to just this.
    const std::vector<uint8_t> usual = RecentSymbolList().Encode();
    EXPECT_EQ(RecentSymbolList::Decode(std::vector<uint8_t>(12, 0x40)).Encode(), usual);
    EXPECT_EQ(RecentSymbolList::Decode(std::vector<uint8_t>(16, 0xFF)).Encode(), usual);
    std::vector<uint8_t> damaged = usual;
    damaged[1] = 0x7F;  // the first symbol
    damaged[11] = 0x7F; // the beam of the second
    // An entry takes 8 bytes, so byte 1 lies in the first and byte 11 is byte 3 of the second. The
    // first entry is dropped whole, and the list gets shorter by it. The second stays and gets its
    // usual beam back, which is why the expected bytes are the undamaged ones from offset 8 on.
    EXPECT_EQ(RecentSymbolList::Decode(damaged).Encode(), std::vector<uint8_t>(usual.begin() + 8, usual.end()));
}

TEST_F(Palettes, EverySymbolHasACursorForInsertingAndOneForDeleting)
{
    // Taken before the loop chooses anything, so that a symbol without a picture of its own would
    // show up as equal to it.
    const QCursor withoutSymbol = Palette().GetCursor(false, false)->GetQCursor();
    for (CommandId symbol = symbols::All.first; symbol <= symbols::All.last; ++symbol) {
        // Without this, a symbol could join the one from the pass before and the cursor would show
        // both.
        Palette().ClearSelection(true);
        Palette().SelectCommand(symbol);
        for (const uint32_t tool : {editmode::Insert, editmode::Delete}) {
            Palette().SetTool(tool);
            // Some combinations of symbol and tool may leave no current tool; there is no symbol
            // cursor to compare then.
            if (Palette().GetCurrentTool() != 0) {
                const QCursor cursor = Palette().GetCursor(false, false)->GetQCursor();
                EXPECT_EQ(cursor.shape(), Qt::BitmapCursor) << symbol;
                EXPECT_NE(cursor, withoutSymbol) << symbol;
            }
        }
    }
    Run(commands::PaletteNote8th);
    Run(commands::PaletteBeamMiddle);
    MoveMouse(PointOf({0, 0, 1, 6}));
    EXPECT_EQ(Palette().GetCursorId(false, false), 19284U);
}

TEST_F(Palettes, KeysStepThroughTheTools)
{
    using namespace commands;
    struct Row
    {
        CommandId key;
        uint32_t tool;
        Symbols active;
    };
    // The rows run on one palette, each from the state of the row above. KeyCluster swaps the
    // chosen symbols for the cluster and, pressed again, brings them back, even a quarter with its
    // dot. KeyDeleteTool pressed again hides the symbols, and a third time restores them.
    // SelectTool pressed twice returns to Delete, passing over PasteReplace. KeyDot stands alone,
    // while PaletteDot joins the quarter.
    const Row rows[] = {
        {PaletteNote8th, editmode::Insert, {PaletteNote8th}},
        {KeyCluster, editmode::Insert, {PaletteCluster}},
        {KeyCluster, editmode::Insert, {PaletteNote8th}},
        {KeyNextBeam, editmode::Insert, {PaletteNote8th, PaletteBeamRight}},
        {KeyNextBeam, editmode::Insert, {PaletteNote8th, PaletteBeamMiddle}},
        {KeyDeleteTool, editmode::Delete, {PaletteNote8th, PaletteBeamMiddle}},
        {KeyDeleteTool, editmode::Delete, {}},
        {KeyDeleteTool, editmode::Delete, {PaletteNote8th, PaletteBeamMiddle}},
        {SelectTool, editmode::Select, {PaletteNote8th, PaletteBeamMiddle}},
        {PasteReplace, editmode::PasteReplace, {PaletteNote8th, PaletteBeamMiddle}},
        {SelectTool, editmode::Select, {PaletteNote8th, PaletteBeamMiddle}},
        {SelectTool, editmode::Delete, {PaletteNote8th, PaletteBeamMiddle}},
        {PaletteNote8th, editmode::Insert, {PaletteNote8th, PaletteBeamMiddle}},
        {KeyDot, editmode::Insert, {PaletteDot}},
        {KeyDot, editmode::Delete, {PaletteDot}},
        {ChoosePropertiesTool, editmode::Properties, {}},
        {KeyCluster, editmode::Insert, {PaletteCluster}},
        {PaletteNoteQuarter, editmode::Insert, {PaletteNoteQuarter}},
        {PaletteDot, editmode::Insert, {PaletteNoteQuarter, PaletteDot}},
        {KeyCluster, editmode::Insert, {PaletteCluster}},
        {KeyCluster, editmode::Insert, {PaletteNoteQuarter, PaletteDot}},
        {PaletteNote8th, editmode::Insert, {PaletteNote8th}},
        {KeyCluster, editmode::Insert, {PaletteCluster}},
        {KeyCluster, editmode::Insert, {PaletteNote8th}},
    };
    for (const Row& row : rows) {
        ActionOf(row.key);
        Run(row.key);
        // Shift held for a moment changes nothing.
        QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier);
        // Shapes is on while Shift is down; the checks after the release show that tool and
        // symbols have come back.
        EXPECT_TRUE(Palette().HasMode(editmode::Shapes));
        QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
        EXPECT_EQ(Palette().GetModeWord() & editmode::Tools, row.tool) << &row - rows;
        EXPECT_EQ(ActiveSymbols(Palette()), row.active) << &row - rows;
    }
}

TEST_F(Palettes, TheFirstOpeningShowsAllKindsOfSymbols)
{
    // The page is set while the window is still hidden, so scrolling to its row must not leave the
    // list shifted once the window is laid out.
    Selector().SetCurrentPage(9); // before it has its size
    Selector().Show(true);
    const auto& list = Find<QListWidget>(*Selector().GetWidget(), "listWidget");
    const auto isShown = [&](int row) {
        return list.viewport()->rect().contains(list.visualItemRect(list.item(row)).center());
    };
    // The layout settles only as events are handled, so the condition is polled until it holds or
    // the time limit passes. A row counts as shown when its centre lies in the viewport.
    EXPECT_TRUE(QTest::qWaitFor([&] {
        for (int row = 0; row < list.count(); ++row)
            if (!isShown(row))
                return false;
        return true;
    }));
}

TEST_F(Palettes, WhatWasChosenComesOntoTheBarAndIsThereAfterARestart)
{
    using namespace commands;
    // With this setting off, a click on a note button opens the selector by itself.
    app->SetPageBool(app_setting::NoAutomaticSymbolSelector, false);
    ClickButton(Find<QToolBar>(*app->GetFrame(), "notesBar"), PaletteNote8th);
    ASSERT_TRUE(Selector().IsVisible());
    ClickButton(*Selector().GetWidget(), PaletteDot);
    // The selector is already open on another page, so this turns the page; the same command
    // further down finds its own page in front and closes the window.
    Run(SymbolsClefs);
    ClickButton(*Selector().GetWidget(), PaletteAltoClef);
    // The latest choice stands first, so the clef precedes the eighth note. The dot was clicked
    // after the note but stays behind it, as it joined it. The last three were not chosen here and
    // were on the bar before.
    const Symbols recent = {PaletteAltoClef,      PaletteNote8th, PaletteDot,
                            PaletteMetronomeMark, PaletteSlur,    PaletteAcciaccatura};
    EXPECT_EQ(RecentButtons(), recent);
    Run(SymbolsClefs);
    EXPECT_FALSE(Selector().IsVisible());

    Start({MakeScore("other.enf")});
    EXPECT_EQ(RecentButtons(), recent);
    // The reply has to be queued before the command, because the hint appears while the command
    // runs.
    replies.push_back([](QWidget& hint) { QTest::keyClick(&hint, Qt::Key_Return); });
    Run(LastUsedSymbols); // locks them, after an explanation
    Run(PaletteTie);
    EXPECT_EQ(RecentButtons(), recent);
}

TEST_F(Palettes, AllSymbolsComeByThemselvesOnlyOnce)
{
    app->SetPageBool(app_setting::NoAutomaticSymbolSelector, false);
    auto& bar = Find<QToolBar>(*app->GetFrame(), "notesBar");
    ClickButton(bar, commands::PaletteNote8th);
    ASSERT_TRUE(Selector().IsVisible());
    // Closing counts as the user's wish: the next click on a note must leave the window closed,
    // though the setting was not changed again.
    Selector().Show(false);
    ClickButton(bar, commands::PaletteNoteQuarter);
    EXPECT_FALSE(Selector().IsVisible()) << "the user has closed it";
}

TEST_F(Palettes, EachPageOfAllSymbolsShowsItsButtonsWhole)
{
    Selector().Show(true);
    for (int page = 0; page < Find<QListWidget>(*Selector().GetWidget(), "listWidget").count(); ++page) {
        Selector().SetCurrentPage(page);
        // Geometry is valid only after the new page has been laid out.
        Settle();
        const QWidget& shown = *Find<QStackedWidget>(*Selector().GetWidget(), "stackedWidget").currentWidget();
        const QList<CVXToolBtn*> buttons = shown.findChildren<CVXToolBtn*>();
        EXPECT_FALSE(buttons.isEmpty());
        // Qt gives geometry() in the coordinates of the parent, which fits the page's rect() for
        // buttons placed directly on it.
        for (const CVXToolBtn* button : buttons)
            EXPECT_TRUE(shown.rect().contains(button->geometry())) << button->toolTip().toStdString();
    }
}

TEST_F(Palettes, ASymbolWithNumbersShowsItsWindow)
{
    QWidget& window = Find<QWidget>(*app->GetFrame(), "CPalCustomTimeSignatureDlg");
    Run(commands::PaletteCustomTime);
    ASSERT_TRUE(window.isVisible());
    auto& denominator = Find<QSpinBox>(window, "scrollBar2");
    // A step goes to the next permitted value and not to the next number: down from 6 come 4, 2
    // and 1, and six steps up from 1 end at 8.
    for (const auto& [steps, wanted] : {std::pair(1, 6), {-1, 4}, {-1, 2}, {-1, 1}, {6, 8}}) {
        denominator.stepBy(steps);
        EXPECT_EQ(Palette().customValues.denominator, wanted);
    }
    Run(commands::PaletteCustomTuplet);
    EXPECT_FALSE(window.isVisible());
}

TEST_F(Palettes, TheNumberOfAChosenSymbolIsTypedAtOnce)
{
    // The key goes to whichever widget has the focus, so a digit arrives in the number field only
    // if choosing the symbol put the focus there.
    const auto type = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    Run(commands::PaletteMultiMeasureRest);
    type(Qt::Key_8);
    EXPECT_EQ(Palette().customValues.measureCount, 8);
    EXPECT_TRUE(Palette().IsSelected(commands::PaletteMultiMeasureRest));

    // Imitates the pointer entering the area around the score. If that took the focus away, the 2
    // would not be appended to the 8 to make 82.
    QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
    QCoreApplication::sendEvent(app->GetActiveView()->GetWidget()->parentWidget(), &enter);
    Settle();
    type(Qt::Key_2);
    EXPECT_EQ(Palette().customValues.measureCount, 82) << "the pointer only crosses the score";

    type(Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitForWindowActive(app->GetFrame())) << "the keys go to the score again";

    Run(commands::PaletteMultiMeasureRest);
    Run(commands::DeleteTool);
    // Choosing the symbol again after another tool starts the number afresh: the 5 replaces the 82
    // and is not appended to it.
    Run(commands::PaletteMultiMeasureRest);
    type(Qt::Key_5);
    EXPECT_EQ(Palette().customValues.measureCount, 5) << "it was chosen once more";
}

} // namespace vx
