/*
 * Draws through a device context onto a small in-memory image and inspects the pixels: shapes,
 * smoothing, clipping, text placement and fonts. Small pictures are compared as rows of colour
 * letters, text by the box around its ink. The base fixture owns the sheet and a context that
 * paints on it, and the text fixture enlarges the sheet and adds a font. Tests that draw several
 * times have to whiten the sheet in between, since drawings add up. Other tests lend a painter to
 * a context, measure from several threads, and convert fonts to Qt and back.
 */
#include "Framework/GDI/DC.h"

#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/Brush.h"
#include "Framework/GDI/Font.h"
#include "Framework/GDI/Pen.h"
#include "Framework/GuiTest.h"

#include <QPainter>

#include <algorithm>
#include <atomic>
#include <thread>

namespace vx {

using Picture = std::vector<std::string>;

/// A white sheet to draw on, and what stands on it.
class DCTest : public GuiTest
{
protected:
    DCTest() : DCTest(16, 12) {}
    DCTest(int width, int height) : sheet(width, height, QImage::Format_RGB32)
    {
        sheet.fill(Qt::white);
        // The context takes over this painter, unlike the one that is lent to it by reference in a
        // later test.
        dc = std::make_unique<CDC>(nullptr, std::make_unique<QPainter>(&sheet));
    }

    /// Each pixel by the letter of the strong colour that it is nearest to.
    Picture GetPicture() const
    {
        Picture picture;
        for (int y = 0; y < sheet.height(); ++y) {
            picture.emplace_back();
            for (int x = 0; x < sheet.width(); ++x) {
                const QRgb pixel = sheet.pixel(x, y);
                // Red counts 4, green 2 and blue 1, so black is 0 (#), red is 4 (r) and white is 7
                // (.).
                picture.back() +=
                    "#bgcrmy."[(qRed(pixel) > 127) * 4 + (qGreen(pixel) > 127) * 2 + (qBlue(pixel) > 127)];
            }
        }
        return picture;
    }

    /// Around everything that is not white.
    QRect GetInkBox() const
    {
        // Stays a null rectangle if the sheet is blank, since uniting with a null rectangle gives
        // the other one.
        QRect box;
        for (int y = 0; y < sheet.height(); ++y)
            for (int x = 0; x < sheet.width(); ++x)
                if (sheet.pixel(x, y) != 0xFFFFFFFF)
                    box |= QRect(x, y, 1, 1);
        return box;
    }

    // Declared before dc, so that the painter is destroyed before the image it paints on.
    QImage sheet;
    std::unique_ptr<CDC> dc;
};

// Red is in the lowest byte, the other way round from QRgb.
static constexpr ColorRef Red = 0x0000FF;
static constexpr ColorRef Green = 0x00FF00;
static constexpr ColorRef Blue = 0xFF0000;

TEST_F(DCTest, ShapesLandOnTheirPixels)
{
    CPen pen(PenSolid, 0, Red);
    CBrush brush(Green);
    dc->SetOrigin(1, 1);
    dc->SelectPen(&pen);
    dc->MoveTo(0, 0);
    // The end point is drawn too: 0 to 5 gives six pixels.
    dc->LineTo(5, 0);
    dc->SelectBrush(&brush);
    // The corners are given in reverse and must be put in order. The right and bottom edges are
    // left out, so 0 to 6 and 2 to 8 cover columns 1 to 6 and rows 3 to 8 with the origin at 1.
    dc->DrawRectangle(6, 8, 0, 2);
    CBitmap bitmap;
    const uint8_t bits[] = {0x40, 0, 0, 0, 0x80, 0, 0, 0};
    ASSERT_TRUE(bitmap.CreateFromBits1(2, 2, 2, 2, bits, sizeof bits, false, false));
    // Each bit becomes a square of 2 x 2 pixels. The picture expects the left edge 9 in column 9.
    dc->DrawBitmap({9, 1, 13, 5}, bitmap);
    dc->FillRect({8, 6, 10, 9}, &brush);
    // Expected one pixel further right and down than FillRect: the left edge 11 lands in column
    // 13, while the 8 of FillRect lands in column 9.
    dc->FillRectColor({11, 6, 13, 9}, Blue);
    EXPECT_EQ(GetPicture(), Picture({
                                "................", //
                                ".rrrrrr..##.....", //
                                ".........##.....", //
                                ".rrrrrr....##...", //
                                ".rggggr....##...", //
                                ".rggggr.........", //
                                ".rggggr.........", //
                                ".rggggr..gg.....", //
                                ".rrrrrr..gg..bb.", //
                                ".........gg..bb.", //
                                ".............bb.", //
                                "................", //
                            }));
}

TEST_F(DCTest, OnlyWhatIsCurvedOrSlantedIsSmoothed)
{
    const auto countGreys = [this](const QRect& area) {
        int count = 0;
        // Nearly black and nearly white do not count as grey.
        for (int y = area.top(); y <= area.bottom(); ++y)
            for (int x = area.left(); x <= area.right(); ++x)
                count += qGray(sheet.pixel(x, y)) > 32 && qGray(sheet.pixel(x, y)) < 247;
        return count;
    };
    const auto line = [this](CPoint from, CPoint to) {
        dc->MoveToPoint(from);
        dc->LineToPoint(to);
    };
    const CPoint beam[] = {{2, 1}, {13, 3}, {13, 10}, {2, 10}};
    const CPoint slur[] = {{1, 9}, {4, 1}, {11, 1}, {14, 9}};
    struct Case
    {
        const char* name;
        std::function<void()> draw;
        bool smooth;
    };
    const Case cases[] = {
        {"hairpin", [&] { line({1, 2}, {14, 5}); }, true},     {"slur", [&] { dc->DrawBezier(slur, 4); }, true},
        {"dot", [&] { dc->DrawEllipse(2, 2, 11, 11); }, true}, {"staff line", [&] { line({1, 5}, {14, 5}); }, false},
        {"stem", [&] { line({5, 1}, {5, 10}); }, false},       {"beam", [&] { dc->DrawPolygon(beam, 4); }, true},
    };
    CBrush brush(0);
    dc->SelectBrush(&brush);
    for (const int width : {0, 2}) {
        CPen pen(PenSolid, width, 0);
        dc->SelectPen(&pen);
        for (const Case& test : cases) {
            sheet.fill(Qt::white);
            test.draw();
            // Up to four grey pixels still pass as not smoothed.
            EXPECT_EQ(countGreys(sheet.rect()) > 4, test.smooth) << test.name << ", width " << width;
        }
        // The sheet still shows the last case, so the beam has to stay at the end of the list.
        // Rows 5 to 8 lie below its slanted edge, where only the upright ends could turn grey.
        EXPECT_EQ(countGreys({0, 5, 16, 4}), 0) << "the upright ends of the beam, width " << width;
        EXPECT_EQ(countGreys({4, 8, 8, 4}), 0) << "its level edge, width " << width;
        // The pen is destroyed at the end of this round, so the context must let go of it first.
        dc->SelectPen(nullptr);
    }
}

TEST_F(DCTest, ClippingHoldsUntilItIsTakenBack)
{
    // Starts at -1 because FillRectColor paints one pixel further right and down; from 0 it would
    // miss the first row and column.
    const auto fillAll = [this](ColorRef color) { dc->FillRectColor({-1, -1, sheet.width(), sheet.height()}, color); };
    CRgn left;
    left.SetRectangle(0, 0, 2, 12);
    CRgn corners;
    CRgn right;
    // Reversed corners again: columns 14 and 15, rows 0 and 1.
    right.SetRectangle(16, 2, 14, 0);
    corners.CombineOr(left, right, CRgn::CombineModeOr);
    dc->SelectClipRegion(&corners);
    dc->IntersectClipRect(0, 0, 15, 3);
    fillAll(Red);
    // The second clip narrows the first instead of replacing it: of the right corner only column
    // 14 is left, and from row 2 on only the left strip.
    EXPECT_EQ(GetPicture()[0], "rr............r.");
    EXPECT_EQ(GetPicture()[2], "rr..............");
    EXPECT_EQ(GetPicture()[3], "................");
    CRect bounds;
    // Two separate pieces make the region complex, and the bounds span the gap between them.
    EXPECT_EQ(dc->GetClipBounds(bounds), RegionKind::Complex);
    EXPECT_EQ(bounds, CRect(0, 0, 15, 3));
    dc->SelectClipRegion(nullptr);
    fillAll(Green);
    EXPECT_EQ(GetPicture()[11], "gggggggggggggggg");
}

/// Printing draws with one painter through a new context for each page.
TEST_F(DCTest, LeavesALentPainterAsItWas)
{
    QImage page(4, 4, QImage::Format_RGB32);
    QPainter painter(&page);
    {
        // The context can be found by its painter only while it lives.
        CDC context(nullptr, painter);
        EXPECT_EQ(FindDCForPainter(&painter), &context);
        context.IntersectClipRect(0, 0, 1, 1);
    }
    EXPECT_EQ(FindDCForPainter(&painter), nullptr);
    EXPECT_TRUE(painter.isActive());
    // A clip left behind would cut off what the next context draws with this painter.
    EXPECT_FALSE(painter.hasClipping());
}

class TextTest : public DCTest
{
protected:
    TextTest() : DCTest(400, 400) {}

    void SelectFont(int height, int width, int orientation)
    {
        font.CreateFromAttributes(height, width, 0, orientation, 400, 0, 0, 0, 0, 0, 0, 0, 0, "Liberation Sans");
        dc->SelectFont(&font);
    }

    QRect DrawAlone(const char* text, uint32_t alignment)
    {
        // Wipes earlier text, so that the ink box belongs to this text alone. The point is the
        // middle of the sheet, which leaves room in each direction.
        sheet.fill(Qt::white);
        dc->SetTextAlignment(alignment);
        dc->DrawStringAt(200, 200, text);
        return GetInkBox();
    }

    CFont font;
};

TEST_F(TextTest, StandsAtItsPoint)
{
    constexpr int Height = 40;
    constexpr const char* Text = "HHHH";
    SelectFont(Height, 0, 0);
    // Measured while the font is level, and used for the turned text as well.
    const int width = dc->MeasureString(Text).cx;
    // H stands on the baseline with nothing below it, so the ink is as high as the letter.
    const int letterHeight = DrawAlone(Text, AlignBaseline).height();
    constexpr int Bearing = 5; // of the font's letters, at most

    struct Case
    {
        const char* name;
        int orientation;
        uint32_t alignment;
        QPoint corner; // of the text's start on its baseline
    };
    // The corners take the ascent as the whole Height and the descent as a quarter of it: aligned
    // to the top, the baseline is 40 below the point, and aligned to the bottom, 10 above it. An
    // orientation of 900 is a quarter turn, in tenths of a degree.
    for (const Case& test : {
             Case{"baseline", 0, AlignBaseline, {200, 200}},
             Case{"centre", 0, AlignBaseline | AlignCenter, {200 - width / 2, 200}},
             Case{"right", 0, AlignBaseline | AlignRight, {200 - width, 200}},
             Case{"top", 0, AlignTop, {200, 200 + Height}},
             Case{"bottom", 0, AlignBottom, {200, 200 - Height / 4}},
             Case{"upwards", 900, AlignBaseline, {200, 200}},
             Case{"upwards, centre", 900, AlignBaseline | AlignCenter, {200, 200 + width / 2}},
             Case{"upwards, top", 900, AlignTop, {200 + Height, 200}},
         }) {
        SCOPED_TRACE(test.name);
        SelectFont(Height, 0, test.orientation);
        const QRect box = DrawAlone(Text, test.alignment);
        // Upward text has the tops of its letters to the left, so its box lies left of the
        // baseline and above the start.
        const QRect whole = test.orientation == 0
                                ? QRect(test.corner.x(), test.corner.y() - letterHeight, width, letterHeight)
                                : QRect(test.corner.x() - letterHeight, test.corner.y() - width, letterHeight, width);
        // Checked both ways: the ink may not leave the expected box, nor be much smaller than it.
        // The blank margins beside the letters count in the width but leave no ink.
        EXPECT_TRUE(whole.adjusted(-1, -1, 1, 1).contains(box)) << box.x() << " " << box.y();
        EXPECT_TRUE(box.adjusted(-Bearing, -Bearing, Bearing, Bearing).contains(whole));
    }
}

TEST_F(TextTest, StretchesToTheFontsWidth)
{
    SelectFont(30, 0, 0);
    const QRect natural = DrawAlone("HHHH", AlignBaseline);
    // The argument is measured with the natural font, before SelectFont replaces it. Dividing
    // first cuts off a fraction of the letter's width, one reason for the tolerance below.
    SelectFont(30, dc->MeasureString("HHHH").cx / 4 * 2, 0);
    const QRect wide = DrawAlone("HHHH", AlignBaseline);
    EXPECT_NEAR(wide.width(), 2 * natural.width(), 6);
    EXPECT_NEAR(wide.height(), natural.height(), 1);
}

TEST_F(TextTest, EllipsisCutsBetweenCharacters)
{
    SelectFont(20, 0, 0);
    // Two-byte letters, an accent of its own, a letter outside the first plane.
    const std::string text = "\u00e4\u00f6e\u0301x\U0001d11ez";
    // Byte offsets in UTF-8 where a cut is allowed. The e and its accent take 1 + 2 bytes and stay
    // together, so 5 is missing; the letter outside the first plane takes the four bytes from 8 to
    // 12.
    const std::vector<int> ends = {0, 2, 4, 7, 8, 12, 13};
    const QPainter& painter = *dc->GetPainter();
    for (int room = -5; room < 100; ++room) {
        const int fitting = font.FitChars(painter, text.c_str(), int(text.size()), room);
        const auto end = std::find(ends.begin(), ends.end(), fitting);
        ASSERT_NE(end, ends.end()) << fitting;
        // No characters is the answer even if the room is negative, so the width is not compared
        // then. The next line checks that one more character would be too wide.
        EXPECT_TRUE(fitting == 0 || font.MeasureText(painter, text.c_str(), fitting) <= room);
        EXPECT_TRUE(end + 1 == ends.end() || font.MeasureText(painter, text.c_str(), end[1]) > room);
    }

    const CRect field(100, 100, 180, 130);
    // Clipping is off, so only the shortening can keep the text inside the field.
    dc->DrawTextInRectString("A name that is far too long", field, TextEndEllipsis | TextNoClip | TextMiddle);
    const QRect box = GetInkBox();
    EXPECT_TRUE(field.ToQRect().contains(box));
    EXPECT_GT(box.width(), 60);
}

TEST_F(TextTest, WorkersMeasureWithTheSameFont)
{
    SelectFont(20, 0, 0);
    const CSize expected = dc->MeasureString("Allegro");
    std::vector<std::thread> workers;
    // The workers only count mismatches; the check waits until all have been joined.
    std::atomic<int> wrong = 0;
    for (int worker = 0; worker < 8; ++worker)
        workers.emplace_back([&] {
            for (int round = 0; round < 50; ++round) {
                // Each round has a context of its own, while the font is shared by all threads.
                const std::unique_ptr<CDC> context = CDC::CreateForMeasuring();
                context->SelectFont(&font);
                wrong += context->MeasureString("Allegro") != expected;
            }
        });
    // The workers refer to local variables here, so they must end before the test returns.
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_EQ(wrong, 0);
}

TEST_F(TextTest, FontsKeepTheirSizeAndWeightOnTheWayThroughQt)
{
    // Many heights are tried because a conversion that rounds may lose a pixel at some sizes only.
    // The weight alternates, so that both normal and bold make the trip.
    for (int height = 1; height < 200; ++height) {
        FontDescription description;
        description.height = -height;
        description.weight = height % 2 != 0 ? 400 : 700;
        description.SetFaceName("Liberation Sans");
        const QFont qtFont = CFont::ToQFont(description, &sheet);
        const FontDescription back = CFont::FromQFont(qtFont, &sheet);
        ASSERT_EQ(back.height, -height);
        ASSERT_EQ(back.weight, description.weight);
        ASSERT_STREQ(back.faceName, "Liberation Sans");
    }
    EXPECT_STREQ(CFont::StyledFaceName("Arial", true, true), "Arial Bold Italic");
}

} // namespace vx
