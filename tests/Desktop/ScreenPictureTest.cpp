/*
 * Draws lines, rectangles, a bitmap and text that runs upwards into a window, and checks what the
 * screen then shows. The shapes must equal a stored picture pixel by pixel. The text, whose
 * letters may be rendered a little differently elsewhere, is judged only by the box around its
 * ink. The grab is repeated until the shapes match or the wait runs out.
 */
#include "Framework/Document/ScrView.h"
#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"
#include "Framework/GDI/Pen.h"
#include "Framework/GuiTest.h"

#include <QScreen>
#include <QTest>

using namespace vx;

namespace {

constexpr QRect Shapes(0, 0, 120, 80);
constexpr QRect Text(120, 0, 60, 80);
// The baseline starts here and runs up the screen, with the letters to its left.
constexpr CPoint TextStart(160, 70);

class SampleView : public CScrView
{
public:
    SampleView()
    {
        font.CreateFromAttributes(20, 0, 0, CFont::Upwards, 400, 0, 0, 0, 0, 0, 0, 0, 0, "Liberation Sans");
        const uint8_t checks[] = {0xA0, 0, 0, 0, 0x50, 0, 0, 0, 0xA0, 0, 0, 0, 0x50, 0, 0, 0};
        bitmap.CreateFromBits1(4, 4, 4, 4, checks, sizeof checks, false, false);
    }

    void OnDraw(CDC& context) override
    {
        const CBrush paper(0xFFFFFF);
        context.FillRect(GetClientArea(), &paper);

        // Colours have blue in the highest byte and red in the lowest, as in a Windows COLORREF.
        CPen blue(PenSolid, 1, 0xFF0000);
        CPen wide(PenSolid, 5, 0x0000FF);
        CBrush green(0x00C000);
        context.SelectPen(&blue);
        context.MoveTo(5, 5);
        context.LineTo(55, 5);
        context.LineTo(55, 35);
        context.LineTo(5, 5);
        context.SelectBrush(&green);
        context.DrawRectangle(65, 5, 110, 35);
        context.SelectPen(&wide);
        // The green brush is still selected, so this rectangle is filled as well.
        context.DrawRectangle(10, 45, 50, 70);
        context.DrawBitmap({70, 45, 86, 61}, bitmap);

        context.SelectFont(&font);
        context.SetTextAlignment(AlignBaseline);
        context.DrawStringAt(TextStart.x, TextStart.y, "HHH");
        // The length is measured along the baseline. As the text runs upwards, the test compares
        // it with the height of the ink, not its width.
        textWidth = context.MeasureString("HHH").cx;
    }

    int textWidth = 0;

private:
    CFont font;
    CBitmap bitmap;
};

// The smallest rectangle around the pixels that are not opaque white, or a null one when there are
// none. Uniting with a null QRect gives the other rectangle, so the first pixel found starts the
// box.
QRect InkBox(const QImage& picture)
{
    QRect box;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) != 0xFFFFFFFF)
                box |= QRect(x, y, 1, 1);
    return box;
}

// Tells the first difference, row by row, or "" when there is none. Sizes are compared first, so
// pixel() is not asked for places outside either picture.
std::string DescribeDifference(const QImage& shown, const QImage& stored)
{
    if (shown.size() != stored.size())
        return "another size";
    for (int y = 0; y < stored.height(); ++y)
        for (int x = 0; x < stored.width(); ++x)
            if (shown.pixel(x, y) != stored.pixel(x, y))
                return "at " + std::to_string(x) + ", " + std::to_string(y) + ": " +
                       shown.pixelColor(x, y).name().toStdString() + ", not " +
                       stored.pixelColor(x, y).name().toStdString();
    return "";
}

} // namespace

using ScreenPicture = GuiTest;

TEST_F(ScreenPicture, IsWhatAWindowDraws)
{
    QWidget window;
    window.resize(180, 80);
    CWnd frame;
    frame.AttachWidget(&window);
    SampleView view;
    ASSERT_TRUE(view.Create("", style::Visible, CRect(0, 0, 180, 80), &frame, 1));
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));

    // The X server paints when it likes
    const auto grab = [&] {
        return window.screen()->grabWindow(window.winId()).toImage().convertToFormat(QImage::Format_RGB32);
    };
    const QString path = QStringLiteral(TEST_DATA "/ScreenPicture.png");
    const QImage stored = QImage(path).convertToFormat(QImage::Format_RGB32);
    const bool same = QTest::qWaitFor([&] { return grab().copy(Shapes) == stored; });
    const QImage picture = grab();
    EXPECT_TRUE(same) << DescribeDifference(picture.copy(Shapes), stored);
    if (!same)
        picture.copy(Shapes).save(QStringLiteral("ScreenPicture.new.png")); // to look at, and to store if it is right

    // The box is moved back to window coordinates to compare with TextStart. QRect's bottom() and
    // right() are the last row and column inside, hence the + 1: a last row of 69 gives the edge
    // 70.
    const QRect text = InkBox(picture.copy(Text)).translated(Text.topLeft());
    EXPECT_NEAR(text.bottom() + 1, TextStart.y, 3);
    EXPECT_NEAR(text.height(), view.textWidth, 5);
    EXPECT_NEAR(text.right() + 1, TextStart.x, 1) << "it stands on its baseline";
    EXPECT_NEAR(text.width(), 13, 2) << "the height of its letters";
}
