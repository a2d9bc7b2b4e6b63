/*
 * Tests the editing of a document's pages, with pictures written as rows of text. An edit runs on
 * a bilevel and on a grey copy of the same page and must look the same in both, after which undo
 * has to restore the page's bytes and redo the result. Other tests cover deskewing, selections
 * carried to another page, deleted pages and the choice of a black and white level. The last one
 * compares the pasting of packed bits with a plain loop over pixels.
 */
#include "ImageEditor/Editor/ImageDoc.h"

#include "Framework/AppTest.h"
#include "Framework/ModalWindows.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QSlider>

#include <gmock/gmock.h>

namespace vx {
namespace {

const Rows Page = {
    "#..........", //
    ".##....#...", //
    ".#.....#...", //
    "..........#",
};

ToolkitImage InDepth(const Rows& rows, bool isGrey)
{
    ToolkitImage image = BilevelPicture(rows);
    if (isGrey)
        ConvertToGrey(image);
    return image;
}

// Works on a copy because ConvertToBilevel changes the image it is given, and a grey document has
// to stay grey. A floating selection does not show in these rows until it is dropped.
Rows Seen(const CImageDoc& document)
{
    ToolkitImage copy;
    CopyImage(copy, *document.GetCurrentPageImage());
    ConvertToBilevel(copy, 128);
    return RowsOf(copy);
}

// One dark pixel on a clear ground. The clear pixels arrive as white paper and cover what lies
// below: pasted at (5, 0), they wipe out the ink at (7, 1).
void PutOnClipboard()
{
    QImage picture(3, 2, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    picture.setPixelColor(0, 0, QColor(40, 0, 20));
    QGuiApplication::clipboard()->setImage(picture);
}

using ImageDoc = AppTest;

TEST_F(ImageDoc, EachEditDoesItsWorkAndIsUndoneBitForBit)
{
    using Doc = CImageDoc;
    // Right and bottom are exclusive, so this takes two by two pixels, "##" above "#.".
    const CRect corner(1, 1, 3, 3);
    const struct
    {
        const char* name;
        std::function<void(Doc&)> edit;
        Rows expected;
    } cases[] = {
        {"line",
         [](Doc& doc) {
             // The stroke runs on to column 30 of a page with 11 columns, and what lies outside is
             // cut off.
             doc.DrawStroke({{{2, 0}, {30, 0}}, 1, BlackInk});
         },
         {"#.#########", ".##....#...", ".#.....#...", "..........#"}},
        {"white brush",
         [](Doc& doc) {
             doc.DrawStroke({{{0, 0}, {2, 2}, {9, 2}}, 1, WhiteInk});
         },
         {"...........", "..#....#...", ".#.........", "..........#"}},
        {"dot",
         [](Doc& doc) {
             doc.DrawStroke({{{5, 3}}, 1, BlackInk});
         },
         {"#..........", ".##....#...", ".#.....#...", ".....#....#"}},
        {"erase",
         [](Doc& doc) {
             doc.EraseRect({7, 2, 11, 4});
         },
         {"#..........", ".##....#...", ".#.........", "..........."}},
        {"lift",
         [&](Doc& doc) { doc.LiftSelection(corner, true); },
         {"#..........", ".......#...", ".......#...", "..........#"}},
        {"move across a byte",
         [&](Doc& doc) {
             doc.LiftSelection(corner, true);
             // The position is the new top left corner, not a distance. Columns 7 and 8 lie in
             // different bytes of a bilevel row.
             doc.MoveSelection({7, 0});
             doc.DropSelection();
         },
         {"#......##..", ".......#...", ".......#...", "..........#"}},
        {"copy over the edge",
         [&](Doc& doc) {
             doc.LiftSelection(corner, false);
             // Only the lower right pixel of the piece stays on the page. It is white and still
             // replaces the ink at (0, 0), as a drop is opaque.
             doc.MoveSelection({-1, -1});
             doc.DropSelection();
         },
         {"...........", ".##....#...", ".#.....#...", "..........#"}},
        {"paste",
         [](Doc& doc) {
             PutOnClipboard();
             doc.PasteFromClipboard({5, 0});
             doc.DropSelection();
         },
         {"#....#.....", ".##........", ".#.....#...", "..........#"}},
        {"crop",
         [](Doc& doc) {
             doc.Crop({7, 2, 11, 4});
         },
         {"#...", "...#"}},
        {"crop to what floats",
         [&](Doc& doc) {
             doc.LiftSelection(corner, true);
             doc.MoveSelection({4, 0});
             // With an empty rectangle, the floating piece itself sets what is kept.
             doc.Crop({});
         },
         {"##", "#."}},
        {"turn left",
         [](Doc& doc) { doc.Rotate(90, true); },
         {"...#", "....", "....", ".##.", "....", "....", "....", "....", ".#..", ".##.", "#..."}},
        {"turn within the size",
         [](Doc& doc) { doc.Rotate(180, false); },
         {"#..........", "...#.....#.", "...#....##.", "..........#"}},
        {"invert", [](Doc& doc) { doc.OnInvert(); }, {".##########", "#..####.###", "#.#####.###", "##########."}},
    };
    for (const bool isGrey : {false, true})
        for (const auto& [name, edit, expected] : cases) {
            SCOPED_TRACE(testing::Message() << name << (isGrey ? " in grey" : ""));
            CImageDoc document;
            document.AppendPage(InDepth(Page, isGrey));
            // Taken as a copy before the edit, to compare the bytes and not just the look.
            const std::vector<uint8_t> before = document.GetPage(0)->dib;
            edit(document);
            EXPECT_EQ(Seen(document), expected);
            EXPECT_EQ(document.IsCurrentPageBilevel(), !isGrey);
            EXPECT_TRUE(document.IsModified());

            // A single step takes back the whole edit, even where a piece was lifted, moved and
            // dropped, and no piece may be left floating.
            document.OnUndo();
            EXPECT_EQ(document.GetPage(0)->dib, before);
            EXPECT_FALSE(document.HasFloatingSelection());
            document.OnRedo();
            EXPECT_EQ(Seen(document), expected);
        }
}

TEST_F(ImageDoc, DeskewingLevelsTheLineAndKeepsTheSize)
{
    for (const bool isGrey : {false, true}) {
        CImageDoc document;
        document.AppendPage(InDepth(Rows(101, std::string(301, '.')), isGrey));
        // The middle of the line is (150, 50), the centre of the page, so once level it lies in
        // row 50. It is 201 long and reaches from about column 50 to 250, and the columns looked
        // at keep clear of its ends.
        document.DrawStroke({{{50, 40}, {250, 60}}, 3, BlackInk});
        const std::vector<uint8_t> before = document.GetPage(0)->dib;

        // A line that is level already gives nothing to do and returns false.
        EXPECT_FALSE(document.DeskewByLine({50, 40}, {250, 40}));
        // Drawn from right to left, the line must not turn the page upside down.
        EXPECT_TRUE(document.DeskewByLine({250, 60}, {50, 40}));
        const Rows rows = Seen(document);
        ASSERT_EQ(rows.size(), 101u);
        EXPECT_EQ(rows[50].substr(55, 190), std::string(190, '#'));
        EXPECT_EQ(rows[0], std::string(301, '.'));
        document.OnUndo();
        EXPECT_EQ(document.GetPage(0)->dib, before);
    }
}

TEST_F(ImageDoc, ASelectionGoesOnToAPageOfAnotherDepthWhereItsDropCanBeUndone)
{
    for (const bool startsGrey : {false, true}) {
        CImageDoc document;
        document.AppendPage(InDepth(Page, startsGrey));
        document.AppendPage(InDepth({"####", "####", "####"}, !startsGrey));
        // The piece leaves a page of one depth and has to be converted for the other. It keeps its
        // place, so its white corner lands at (2, 2).
        document.LiftSelection({1, 1, 3, 3}, true);
        document.SetCurrentPage(1);
        document.DropSelection();
        EXPECT_EQ(Seen(document), Rows({"####", "####", "##.#"}));
        document.OnUndo();
        EXPECT_EQ(Seen(document), Rows({"####", "####", "####"}));
    }
}

TEST_F(ImageDoc, ADeletedPageComesBackAndGoesAgain)
{
    const Rows pages[] = {{"#..."}, {".#.."}, {"..#."}};
    for (const int page : {0, 1, 2}) {
        CImageDoc document;
        for (const Rows& rows : pages)
            document.AppendPage(BilevelPicture(rows));
        document.SetCurrentPage(page);
        document.OnDeletePage();
        // Which page follows a deleted one is not laid down here, only that redo shows the same
        // one again.
        const Rows next = Seen(document);
        for (int time = 0; time < 2; ++time) {
            document.OnUndo();
            document.OnUndo(); // There is nothing more.
            EXPECT_EQ(document.GetPageCount(), 3);
            EXPECT_EQ(Seen(document), pages[page]);
            document.OnRedo();
            document.OnRedo();
            EXPECT_EQ(document.GetPageCount(), 2);
            EXPECT_EQ(Seen(document), next);
        }
        document.OnUndo();
        document.SetCurrentPage((page + 1) % 3); // That ends what can be taken back, as with all other changes.
        document.OnRedo();
        EXPECT_EQ(document.GetPageCount(), 3);
    }
}

/// A shadow lies on the second page: its paper is darker than the first one's faint ink.
TEST_F(ImageDoc, EachPageBecomesBlackAndWhiteAtALevelOfItsOwn)
{
    const auto makePage = [](int shadow) {
        Levels levels(6, std::vector<int>(6, 230 - shadow));
        // Without a shadow the paper is 230, the ink 100 and the faint ink 180; with a shadow of
        // 70 they are 160, 30 and 110. To catch the faint ink, the first page needs a level above
        // 180 and the second one below 160, so no common level serves both.
        levels[1] = {230 - shadow, 100 - shadow, 100 - shadow, 100 - shadow, 180 - shadow, 230 - shadow};
        levels[4] = levels[1];
        levels[4][4] = 100 - shadow;
        return GreyPicture(levels);
    };
    const Rows ink = {"......", ".###..", "......", "......", ".####.", "......"};
    const Rows faintInkToo = {"......", ".####.", "......", "......", ".####.", "......"};
    for (const int darker : {0, 70}) {
        CImageDoc document;
        document.AppendPage(makePage(0));
        document.AppendPage(makePage(70));
        const WhenModal user([&](QWidget& window) {
            auto* slider = window.findChild<QSlider*>();
            // The slider starts at the suggested level, and moving it by 70 must shift the level
            // of the other page as well.
            slider->setValue(slider->value() + darker);
            window.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
        });
        document.OfferConversionOfNewPage();
        // Taking the suggested level does not count as a change, though the pages do become
        // bilevel.
        EXPECT_EQ(document.IsModified(), darker != 0);
        for (const int page : {0, 1}) {
            document.SetCurrentPage(page);
            ASSERT_TRUE(document.IsCurrentPageBilevel());
            EXPECT_EQ(Seen(document), darker == 0 ? ink : faintInkToo) << page;
        }
    }
}

TEST(PagePixels, PastingBitsAgreesWithPastingPixelsAtEveryOffset)
{
    const Rows piece = {"#.##...#####.#..#.#"}, page = {"##..#.#.###...#.##.####..#.#.#"};
    // The piece has 19 columns and the page 30, so the offsets run from wholly outside on the left
    // to wholly outside on the right, through every shift within a byte.
    for (const bool isTransparent : {false, true})
        for (int x = -20; x < 32; ++x) {
            ToolkitImage image = BilevelPicture(page);
            PasteImage(image, BilevelPicture(piece), {x, 0}, isTransparent);
            std::string expected = page[0];
            // Goes only over the columns that piece and page share. A transparent paste brings ink
            // alone, an opaque one also its white.
            for (int to = std::max(x, 0); to < std::min(x + 19, 30); ++to)
                if (!isTransparent || piece[0][to - x] == '#')
                    expected[to] = piece[0][to - x];
            EXPECT_EQ(RowsOf(image)[0], expected) << x;
        }
}

} // namespace
} // namespace vx
