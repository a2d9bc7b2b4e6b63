/*
 * Takes hand-drawn bitmaps through the steps that name a glyph: a picture adapter scales the ink
 * to a raster of 64 by 64, the extractor turns the raster into 183 whole numbers, and a linear
 * classifier weighs these into one score per label. The extractor needs SetPicture, Compute and
 * BuildFeatureVector in this order. The expected numbers follow from the geometry of the drawn
 * rectangles, and the last test measures two classifiers with their own tables on sheets of real
 * glyphs.
 */
#include "Recognition/detection/GlyphFeatureExtractor.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/detection/NormalizedPictureInterface.h"
#include "Recognition/detection/NormalizedPictureInterfaceOld.h"
#include "Recognition/detection/RoundFeature.h"

#include <QImage>

#include <gtest/gtest.h>

#include <numeric>

namespace vx {

// The rectangle is half open: its right column and bottom row stay white, so {10, 20, 11, 21} is
// the single pixel (10, 20), and {} draws nothing.
static CImage ImageWithInk(int width, int height, const CRect& ink)
{
    CImage image(width, height);
    for (int y = ink.top; y < ink.bottom; ++y)
        for (int x = ink.left; x < ink.right; ++x)
            image.SetPixel(x, y, 1);
    return image;
}

// Compares with 1 instead of adding the pixels up, because GetPixel can also give -1.
static int InkIn(const CPictureInterface& picture)
{
    int ink = 0;
    for (int x = 0; x < picture.Width(); ++x)
        for (int y = 0; y < picture.Height(); ++y)
            ink += picture.GetPixel(x, y) == 1;
    return ink;
}

TEST(RoundFeature, RoundsHalfDownAtTwoPlacesAndCutsNegatives)
{
    // The values fit two roundings in a row that both take a half down: 2.55 becomes 2.5 and then
    // 2, while 2.56 becomes 2.6 and then 3. Below zero the fraction is dropped, so -1.9 gives -1.
    const std::pair<double, int> cases[] = {{2.5, 2}, {2.55, 2}, {2.56, 3}, {2.6, 3}, {7, 7}, {-1.9, -1}, {0, 0}};
    for (const auto& [value, rounded] : cases)
        EXPECT_EQ(RoundFeature(value), rounded) << value;
}

TEST(NormalizedPictureInterface, CentresAGlyphOnItsMass)
{
    const CImage image = ImageWithInk(40, 40, {10, 20, 11, 21});
    CNormalizedPictureInterface picture;
    picture.Attach(&image, {0, 0, 6, 12}, 8, 14); // a single pixel, trimmed to its row
    EXPECT_EQ(picture.Top(), 20);
    EXPECT_EQ(picture.Bottom(), 20);
    // The one pixel is blown up to a square over columns 1 to 49 of the raster, as the four probes
    // below confirm at its edges.
    EXPECT_EQ(InkIn(picture), 49 * 49);
    EXPECT_EQ(picture.GetPixel(1, 1), 1);
    EXPECT_EQ(picture.GetPixel(49, 49), 1);
    EXPECT_EQ(picture.GetPixel(0, 32), 0);
    EXPECT_EQ(picture.GetPixel(50, 32), 0);
    // Coordinates outside the raster give -1, which is neither ink nor white.
    EXPECT_EQ(picture.GetPixel(64, 0), -1);
    EXPECT_EQ(picture.GetPixel(-1, 5), -1);
}

TEST(NormalizedPictureInterface, ABoxWithoutInkOrPartlyOffTheImageIsWhite)
{
    const CImage image = ImageWithInk(20, 20, {});
    CNormalizedPictureInterface picture;
    // In turn the box lies inside the image, overhangs it at the lower right, overhangs it at the
    // upper left, and misses it altogether.
    for (const CPoint place : {CPoint(2, 2), CPoint(15, 15), CPoint(-5, -5), CPoint(100, 100)}) {
        picture.Attach(&image, {0, 0, 10, 10}, place.x, place.y);
        EXPECT_EQ(InkIn(picture), 0);
        EXPECT_EQ(picture.InkDensity(), 0);
    }
}

/// The features of a picture that shows the image one to one. (The last row and column are stretched from inside.)
static std::vector<int> FeaturesOf(const CImage& image, int limit = 183)
{
    CNormalizedPictureInterfaceOld picture;
    picture.Attach(&image);
    GlyphFeatureExtractor extractor;
    extractor.SetPicture(&picture);
    extractor.Compute();
    // The vector has its full length whatever the limit is, since the loop below reads all of it.
    CVector features(183);
    int width = 0, height = 0;
    extractor.BuildFeatureVector(limit, features, width, height);
    // The size is last minus first pixel, so an image of 65 pixels counts as 64.
    EXPECT_EQ(width, 64);
    EXPECT_EQ(height, 64);
    std::vector<int> values;
    for (int i = 0; i < features.Size(); ++i)
        values.push_back(int(features.GetAt(i)));
    return values;
}

TEST(GlyphFeatureExtractor, DescribesWhiteAndBlack)
{
    const std::vector<int> white = FeaturesOf(ImageWithInk(65, 65, {}));
    // Ten times height over width: 10 for a square, and 43 for the 9 by 39 glyph further down.
    EXPECT_EQ(white[0], 10);
    EXPECT_EQ(std::accumulate(white.begin() + 1, white.begin() + 119, 0), 0);
    // Distances from the four sides to the nearest ink, eight bands a side. Without ink each is
    // the full 64.
    EXPECT_EQ(std::accumulate(white.begin() + 119, white.begin() + 151, 0), 32 * 64);
    EXPECT_EQ(std::accumulate(white.begin() + 151, white.end(), 0), 0);

    const std::vector<int> black = FeaturesOf(ImageWithInk(65, 65, {0, 0, 65, 65}));
    EXPECT_EQ((std::vector<int>(black.begin() + 1, black.begin() + 5)), (std::vector<int>{64, 64, 64, 64}));
    // Shares of the four directions in a band. Vertical and horizontal runs are equally long here,
    // and the vertical one takes it all.
    EXPECT_EQ((std::vector<int>(black.begin() + 69, black.begin() + 73)), (std::vector<int>{100, 0, 0, 0}));
    EXPECT_EQ(black[101], 100);
    EXPECT_EQ(black[117], 64);
    EXPECT_EQ(black[118], 64);
    EXPECT_EQ(black[119], 0);
    EXPECT_EQ(black[182], 64);
}

TEST(GlyphFeatureExtractor, FindsWhereAStrokeIs)
{
    // An upright stroke, two columns wide, in the second zone from the left
    const std::vector<int> stroke = FeaturesOf(ImageWithInk(65, 65, {24, 8, 26, 40}));
    // The ink covers columns 24 and 25 and rows 8 to 39, which is 32 rows. The numbers below
    // follow from that.
    EXPECT_EQ(stroke[1], 32); // longest runs
    EXPECT_EQ(stroke[2], 2);
    EXPECT_EQ(stroke[3], 2);
    // From 5 on there are four directions for each of 4 by 4 zones, so row 1, column 1, direction
    // 0 is 5 + 4 * 4 + 4.
    EXPECT_EQ(stroke[5 + 4 * 4 + 4], 4); // the average vertical run of its second zone from the top: 2 * 16 * 32 / 256
    EXPECT_EQ(stroke[85 + 4], 100);      // the second column band is all vertical
    // Rows 8 to 15 of two columns are 16 of the zone's 256 pixels, 6.25 per cent.
    EXPECT_EQ(stroke[102], 6);           // ink of the zone at the top, in per cent
    EXPECT_EQ(stroke[117], 32);          // strokes along the rows
    EXPECT_EQ(stroke[118], 2);
    // Column 24 is in band 24 / 8 = 3. Its blank columns do not matter, as the nearest ink counts.
    EXPECT_EQ(stroke[119 + 3], 8);  // from the top
    EXPECT_EQ(stroke[127 + 3], 24); // from the bottom
    EXPECT_EQ(stroke[135 + 1], 24); // from the left
    EXPECT_EQ(stroke[143 + 1], 38); // from the right
    EXPECT_EQ(stroke[151 + 6], 16); // the column projection, 2 * 32 / 4
    // Row band 2 holds rows 8 to 11: 2 * 4 / 4.
    EXPECT_EQ(stroke[167 + 2], 2);
}

TEST(GlyphFeatureExtractor, FollowsSlantedStrokes)
{
    for (const bool rises : {false, true}) {
        CImage image(65, 65);
        for (int i = 0; i < 30; ++i)
            image.SetPixel(2 + i, rises ? 61 - i : 32 + i, 1);
        const std::vector<int> stroke = FeaturesOf(image);
        const std::vector<int> longest(stroke.begin() + 1, stroke.begin() + 5);
        // The third direction falls to the right and the fourth rises, with y growing downwards.
        EXPECT_EQ(longest, (rises ? std::vector{1, 1, 1, 30} : std::vector{1, 1, 30, 1}));
        EXPECT_EQ(stroke[85 + (rises ? 3 : 2)], 100); // all of the first column band has this direction
    }
}

TEST(GlyphFeatureExtractor, ReportsTheGlyphsOwnSizeAndKeepsToTheLimit)
{
    const CImage image = ImageWithInk(60, 60, {0, 0, 60, 60});
    CNormalizedPictureInterface picture;
    picture.Attach(&image, {0, 0, 10, 40}, 5, 5);
    GlyphFeatureExtractor extractor;
    extractor.SetPicture(&picture);
    extractor.Compute();
    CVector features(183);
    int width = 0, height = 0;
    // The limit is the last index that is filled, not a count: entry 3 is set and entry 4 stays 0.
    extractor.BuildFeatureVector(3, features, width, height);
    EXPECT_EQ(width, 9);
    EXPECT_EQ(height, 39);
    EXPECT_EQ(features.GetAt(0), 43);
    EXPECT_GT(features.GetAt(3), 0);
    EXPECT_EQ(features.GetAt(4), 0);
    EXPECT_EQ(picture.Width(), 64);
}

TEST(LinearGlyphClassifier, TheFirstOfTheBestClassesAboveZeroWins)
{
    struct Case
    {
        double scores[3];
        char label;
        double best;
        int second;
    };
    const CImage image = ImageWithInk(9, 9, {});
    // A score of 0 is not enough for a label, a tie goes to the earlier class, and the second
    // class is -1 if no other score is above zero.
    for (const Case& c : {Case{{-1, 0, -2}, ' ', 0, -1}, Case{{2, 3, 1}, 'b', 3, 0}, Case{{2, 2, 1}, 'a', 2, 1},
                          Case{{-1, -1, 4}, 'c', 4, -1}}) {
        LinearGlyphClassifier::Table table{};
        for (int kind = 0; kind < 3; ++kind) { // half from the bias, half from the first feature, which is 10
            table.biases[kind] = -c.scores[kind] / 2;
            table.weights[0][kind] = c.scores[kind];
        }
        // Scaled, the first feature is 10 * 0.1 - 0.5 = 0.5. With the bias subtracted, a score of
        // 3 comes out as 1.5 + 1.5.
        table.scales[0] = 0.1;
        table.offsets[0] = -0.5;
        LinearGlyphClassifier classifier(table, "abc", ' ');
        EXPECT_EQ(classifier.Classify(image), c.label);
        EXPECT_DOUBLE_EQ(classifier.BestScore(), c.best);
        EXPECT_EQ(classifier.SecondClass(), c.second);
    }
}

/// Each picture holds a row of glyphs for every label, 64 x 64 pixels each, from a music font that no training saw.
TEST(LinearGlyphClassifier, KnowsGlyphsOfUnknownPrint)
{
    auto shareOfRight = [](LinearGlyphClassifier& classifier, const QString& file, const std::string& labels) {
        const QImage sheet =
            QImage(QStringLiteral(TEST_DATA "/recognition/") + file).convertToFormat(QImage::Format_Grayscale8);
        int right = 0, all = 0;
        for (int top = 0; top < sheet.height(); top += 64)
            for (int left = 0; left < sheet.width(); left += 64, ++all) {
                CImage glyph(64, 64);
                for (int y = 0; y < 64; ++y)
                    for (int x = 0; x < 64; ++x)
                        if (sheet.constScanLine(top + y)[left + x] < 128)
                            glyph.SetPixel(x, y, 1);
                // The row of the sheet gives the expected label: top 64 is row 1, hence the second
                // letter.
                right += classifier.Classify(glyph) == labels[top / 64];
            }
        // A sheet that fails to load has no size, so the share is 0 and the expectation fails
        // instead of dividing by zero.
        return double(right) / std::max(1, all);
    };
    GraceNoteGlyphClassifier graceNotes;
    EXPECT_GT(shareOfRight(graceNotes, QStringLiteral("graceNotes.png"), "012"), 0.95);
    CodaSegnoGlyphClassifier jumpSigns;
    EXPECT_GT(shareOfRight(jumpSigns, QStringLiteral("codaSegno.png"), "CS0"), 0.95);
}

} // namespace vx
