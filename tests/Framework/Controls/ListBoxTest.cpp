/*
 * Checks list boxes from plain rows up to rows that are drawn by code, set in columns, styled or
 * given check boxes. Most tests attach a list object to a QListWidget by its dialog id, change it
 * through the wrapper and then read the widget, a picture of it, or the reports that arrive.
 * Painting is judged by single pixels or by comparing two pictures, so the sizes and texts in
 * those tests belong together. One test plays the user with keys and mouse and looks at what the
 * dialog is told.
 */
#include "Framework/Controls/ListBox.h"

#include "Framework/Controls/CheckScrollListBox.h"
#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Form.h"
#include "Framework/GDI/DC.h"
#include "Framework/Windows/MessageMap.h"

#include <QListWidget>
#include <QTest>

namespace {

using namespace vx;

class ListBox : public FormTest
{
protected:
    // Joins all rows, each followed by a space, so that one comparison covers the texts, their
    // order and their number.
    std::string Texts() const
    {
        std::string all;
        for (int row = 0; row < list.ItemCount(); ++row)
            all += list.GetItemText(row).ToStdString() + ' ';
        return all;
    }

    QListWidget& widget = Add<QListWidget>(1);
    CListBox& list = static_cast<CListBox&>(*form.GetDialogItem(1));
};

TEST_F(ListBox, RowsAreInsertedWhereTheyBelong)
{
    // The list is empty, so row 1 would leave a gap and is refused. Row -1 means the end, which is
    // row 0 here.
    EXPECT_EQ(list.InsertItem(1, "x"), -1);
    EXPECT_EQ(list.InsertItem(-1, "b"), 0);
    EXPECT_EQ(list.InsertItem(0, "a"), 0);
    EXPECT_EQ(list.AddItem("c"), 2);
    EXPECT_EQ(Texts(), "a b c ");
    EXPECT_FALSE(list.DeleteItem(-1));
    EXPECT_FALSE(list.DeleteItem(3));
    EXPECT_TRUE(list.DeleteItem(1));
    EXPECT_EQ(Texts(), "a c ");
}

TEST_F(ListBox, ASortedListKeepsEqualTextsInTheirOrder)
{
    // The first argument names the styles to remove, the second those to add.
    list.ModifyStyle(0, CListBox::Sorted);
    int number = 0;
    for (const char* text : {"b", "abc", "a", "b", "ä", "c", "ab"})
        list.SetItemNumber(list.AddItem(text), number++);
    // "ä" stands behind "c" and not beside "a": the order follows character codes, not a
    // dictionary.
    EXPECT_EQ(Texts(), "a ab abc b b c ä ");
    EXPECT_LT(list.GetItemNumber(3), list.GetItemNumber(4));
}

TEST_F(ListBox, SeveralRowsCanBeSelected)
{
    widget.setSelectionMode(QAbstractItemView::ExtendedSelection);
    for (int i = 0; i < 10; ++i)
        list.AddItem(std::to_string(i).c_str());
    EXPECT_EQ(list.GetSelectedIndex(), -1);
    // The start is cut to the first row, so -3 to 1 selects rows 0 and 1.
    list.SelectItemRange(true, -3, 1);
    EXPECT_EQ(list.GetSelectedIndices(), (std::vector<int>{0, 1}));
    // A single selected index exists only when exactly one row is selected; with none or several
    // the answer is -1.
    EXPECT_EQ(list.GetSelectedIndex(), -1) << "there are two";
    list.SelectItems(0, false);
    EXPECT_EQ(list.GetSelectedIndex(), 1);
    // A range whose start lies behind its end selects nothing, and row 12 does not exist. Row 1
    // therefore remains the only one selected.
    list.SelectItemRange(true, 5, 2);
    list.SelectItems(12, true);
    EXPECT_EQ(list.SelectedCount(), 1);
    // Row -1 stands for all rows.
    list.SelectItems(-1, true);
    EXPECT_EQ(list.SelectedCount(), 10);

    EXPECT_EQ(list.FindExactText(2, "2"), 2);
    EXPECT_EQ(list.FindExactText(3, "2"), -1);
    list.SetCurrentRow(4);
    EXPECT_EQ(list.GetCaretItem(), 4);
    list.SetCaretItem(3);
    EXPECT_EQ(list.GetCaretItem(), 3);
}

/// Paints its rows black as far as the pointer says, and remembers what happened to them.
class PaintedList : public CListBox
{
public:
    void DrawItem(DrawItemRecord& record) override
    {
        // The item data is a pointer to the width of the bar, not the width itself, so the int
        // must still exist whenever the row is painted.
        CRect bar = record.itemRect;
        bar.right = bar.left + *static_cast<int*>(record.itemData);
        record.context->FillRectColor(bar, 0);
    }
    // Rows of 30 pixels put the middle of row 0 at 15 and that of row 1 at 45, the heights at
    // which the test looks at its pixels.
    void MeasureItem(MeasureItemRecord& record) override { record.itemHeight = 30; }

    std::string events;

protected:
    void OnInsertString(int row) override { events += "+" + std::to_string(row); }
    void OnDeleteString(int row) override { events += "-" + std::to_string(row); }
    // Writes down how many rows are still there, which shows that this is called before the rows
    // are removed.
    void OnResetContent() override { events += "clear " + std::to_string(ItemCount()); }
};

TEST_F(FormTest, AListMayPaintItsRowsItself)
{
    auto& widget = Add<QListWidget>(1);
    PaintedList list;
    ASSERT_TRUE(list.AttachDialogItem(1, &form));
    list.InstallItemDelegate();
    // The list keeps only the addresses. Each bar is checked 5 pixels before and 5 behind its end:
    // 15 and 25 for width 20, 55 and 65 for width 60.
    int widths[] = {20, 60};
    list.AddItem(&widths[0]);
    list.AddItem(&widths[1]);
    widget.resize(100, 100);
    window.show();
    const QImage shown = widget.viewport()->grab().toImage();
    EXPECT_EQ(list.GetItemHeight(0), 30);
    const auto isBlack = [&](int x, int y) { return shown.pixelColor(x, y) == QColor(Qt::black); };
    EXPECT_TRUE(isBlack(15, 15));
    EXPECT_FALSE(isBlack(25, 15));
    EXPECT_TRUE(isBlack(55, 45));
    EXPECT_FALSE(isBlack(65, 45));

    // After this one row is left, and the "clear 1" below counts exactly that row.
    list.DeleteItem(0);
    list.Clear();
    EXPECT_EQ(list.events, "+0+1-0clear 1");
}

TEST_F(FormTest, RowsWithTabsStandInColumns)
{
    auto& widget = Add<QListWidget>(1);
    // Fixes the font, because the pixel positions below depend on the width of the characters.
    widget.setFont(QFont(QStringLiteral("Liberation Sans"), 10));
    widget.resize(300, 100);
    CScrollListBox list;
    ASSERT_TRUE(list.AttachDialogItem(1, &form));
    // The two tabs in a row leave the column from 100 to 200 empty, and the next block begins at
    // 200.
    list.SetColumnStops({100, 200});
    list.SetListStyle(CScrollListBox::Shorten);
    // A shortened text has to end this far before the next stop: 100 - 30 = 70, which is where the
    // ink of row 1 stops.
    list.SetColumnGap(30);
    list.excludedRect = {0, 0, 40, 100};
    list.AddItem("█\t\t█\t█");
    list.AddItem("████████████████████████");
    window.show();
    const QImage shown = widget.viewport()->grab().toImage();
    // Looks along one line of pixels through the middle of the row, from left up to but not
    // including right. The texts consist of full blocks, so this line cannot slip between strokes.
    const auto hasInk = [&](int row, int left, int right) {
        const CRect rect = list.GetItemRect(row);
        for (int x = left; x < right; ++x)
            if (shown.pixelColor(x, (rect.top + rect.bottom) / 2).lightness() < 100)
                return true;
        return false;
    };
    EXPECT_FALSE(hasInk(1, 0, 40)) << "under an editor";
    EXPECT_FALSE(hasInk(0, 100, 200));
    EXPECT_TRUE(hasInk(0, 200, 250));
    EXPECT_TRUE(hasInk(1, 40, 70));
    EXPECT_FALSE(hasInk(1, 70, 290)) << "shortened";

    // The disabled state belongs to the row and must survive a new text. Row 2 does not exist, so
    // setting its text fails.
    EXPECT_TRUE(list.SetItemEnabled(0, false));
    EXPECT_FALSE(list.GetItemEnabled(0));
    EXPECT_TRUE(list.SetItemText(0, "new"));
    EXPECT_FALSE(list.GetItemEnabled(0));
    EXPECT_FALSE(list.SetItemText(2, "new"));
}

TEST_F(FormTest, EachStyleOfAListShowsInTheRowsThatItIsMeantFor)
{
    auto& widget = Add<QListWidget>(1);
    widget.resize(300, 100);
    CScrollListBox list;
    ASSERT_TRUE(list.AttachDialogItem(1, &form));
    widget.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // a long row would change the picture's size
    list.SetColumnStops({100});
    list.AddItem("Viola");
    // The row has to be selected, since styles that concern the highlight would otherwise have
    // nothing to change.
    list.SetCurrentRow(0);
    window.show();

    // Each style comes once with a row that it must alter and once with a row that it must leave
    // alone. Shorten, for example, shows in a name wider than the 100 pixels of its column, but
    // not in "Viola".
    const struct
    {
        uint32_t style;
        const char* text;
        bool enabled;
        bool shows;
    } cases[] = {
        {CScrollListBox::Shorten, "A name that is too long for its column", true, true},
        {CScrollListBox::Shorten, "Viola", true, false},
        {CScrollListBox::NoDisabledHighlight, "Viola", false, true},
        {CScrollListBox::NoDisabledHighlight, "Viola", true, false},
        {CScrollListBox::EitherEnables, "Viola", false, true},
        {CScrollListBox::EitherEnables, "Viola", true, false},
        {CScrollListBox::KeepTextColor, "Viola", true, true},
        {CScrollListBox::KeepTextColor, "Viola", false, false},
    };
    for (const auto& [style, text, enabled, shows] : cases) {
        // Text and state are set before the first picture, so the two pictures differ by the style
        // alone.
        list.SetItemText(0, text);
        list.SetItemEnabled(0, enabled);
        list.SetListStyle(0);
        const QImage plain = widget.viewport()->grab().toImage();
        list.SetListStyle(style);
        EXPECT_EQ(widget.viewport()->grab().toImage() != plain, shows) << style << ' ' << text << ' ' << enabled;
    }
}

TEST_F(GuiTest, AListHandsKeysAndPressesOnToItsDialog)
{
    struct Listener : CWnd
    {
        void OnVerticalScroll(uint32_t code, int, CWnd* from) override { scrolls.emplace_back(code, from); }
        void OnLeftButtonDown(uint32_t, CPoint point) override { presses.push_back(point.ToQPoint()); }
        const MessageMap& GetClassMessageMap() const override
        {
            // Adds the mouse press to the messages that CWnd already maps. The entry names the
            // method of CWnd, but as that is virtual the override above is called.
            static constexpr MessageMapEntry Entries[] = {on::Message<msg::LeftButtonDown, &CWnd::OnLeftButtonDown>};
            static const MessageMap map(CWnd::GetClassMessageMap(), Entries);
            return map;
        }
        std::vector<std::pair<uint32_t, CWnd*>> scrolls;
        std::vector<QPoint> presses;
    } dialog;
    QWidget window;
    dialog.AttachWidget(&window);
    QListWidget widget(&window);
    // Moves the list away from the corner, so that a press passed on without converting its
    // coordinates to those of the window would be noticed.
    widget.move(40, 30);
    AssignControlId(&widget, 1);
    CScrollListBox list;
    ASSERT_TRUE(list.AttachDialogItem(1, &dialog));
    for (const char* text : {"a", "b", "c"})
        list.AddItem(text);
    list.SetCurrentRow(0);
    window.show();
    // Delivers whatever is still waiting in the event queue, so that filling the list and choosing
    // a row are proved silent and nothing late mixes with the reports below.
    QCoreApplication::processEvents();
    EXPECT_TRUE(dialog.scrolls.empty()) << "the user has done nothing";

    QTest::keyClick(&widget, Qt::Key_End);
    QCoreApplication::processEvents();
    EXPECT_EQ(list.GetSelectedIndex(), 2);
    // One key press gives two reports in this order: first the key, then the selection that it
    // changed.
    const decltype(dialog.scrolls) keyAndSelection = {{scroll::Bottom, &list}, {scroll::LineUp, &list}};
    EXPECT_EQ(dialog.scrolls, keyAndSelection);

    QTest::mouseClick(widget.viewport(), Qt::LeftButton, {}, {10, 3});
    QCoreApplication::processEvents();
    EXPECT_EQ(list.GetSelectedIndex(), 0);
    EXPECT_EQ(dialog.presses, std::vector{widget.viewport()->mapTo(&window, {10, 3})});
}

TEST_F(FormTest, RowsCanBeChecked)
{
    auto& widget = Add<QListWidget>(1);
    CCheckScrollListBox list;
    ASSERT_TRUE(list.AttachDialogItem(1, &form));
    std::vector<int> clicked;
    QObject::connect(&list, &CCheckScrollListBox::checkBoxClicked, [&](int row) { clicked.push_back(row); });
    for (const char* text : {"a", "b", "c"})
        list.AddItem(text);
    list.SetItemChecked(0, true);
    // Row 1 loses its check box. The click on it further down must neither change it nor be
    // reported.
    list.SetItemCheckable(1, false);
    EXPECT_EQ(list.CheckedCount(), 1);
    EXPECT_TRUE(clicked.empty());

    window.show();
    for (int row = 0; row < 3; ++row) {
        const QRect place = widget.visualItemRect(widget.item(row));
        // 8 pixels from the left edge of the row the click meets the check box instead of the
        // text. Row 0 was checked and is cleared, row 2 becomes checked.
        QTest::mouseClick(widget.viewport(), Qt::LeftButton, {}, {place.left() + 8, place.center().y()});
    }
    EXPECT_EQ(clicked, (std::vector<int>{0, 2}));
    EXPECT_FALSE(list.IsItemChecked(0));
    EXPECT_TRUE(list.IsItemChecked(2));
}

} // namespace
