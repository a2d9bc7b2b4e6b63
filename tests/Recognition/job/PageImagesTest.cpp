/*
 * Checks what happens to the pictures of a page before and while it is read. One test reads the
 * same drawn page as a coarse grey scan and as the original bitmap, and compares the notes of
 * both. The other one darkens the page as a book's gutter would, sends it through a file and
 * LoadImages, and expects the original black and white rows back.
 */
#include "Recognition/job/PageImages.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageReduction.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/job/RecogList.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

namespace vx {
namespace {

std::string NotesOf(PageImages images)
{
    CPageRecognizer recognizer;
    CProgressInterface progress;
    RecogPageRequest request;
    std::string notes;
    // Each finished pass overwrites the text, so the notes of the last pass are returned.
    recognizer.onPassDone = [&](const char*) { notes = PageReading::Of(recognizer).NotesText(); };
    EXPECT_EQ(images.Recognize(recognizer, request, progress), PageOutcome::Recognized);
    return notes;
}

TEST(PageImages, ACoarsePictureIsReadLikeAFineScan)
{
    constexpr int Dpi = 150;
    ToolkitImage ink = TestPage("ensemble"), grey, bilevel;
    // A set bit of a drawn page is paper, as InABook reads it. The reduction gets the ink as the
    // set bits.
    InvertImage(ink);
    ASSERT_EQ(ReduceToGrey(grey, ink, ImageWidth(ink) * Dpi / 300, ImageHeight(ink) * Dpi / 300), ImageOk);
    SetImageResolutionFromFile(grey, Dpi, Dpi);
    ASSERT_EQ(ThresholdImage(bilevel, grey, FindAutoThreshold(grey)), ImageOk);
    EXPECT_EQ(NotesOf({std::move(bilevel), std::move(grey)}), NotesOf({TestPage("ensemble"), {}}));
}

/// The page of a thick book on a scanner: its gutter lies in the dark, and beside it nothing is seen.
ToolkitImage InABook(const ToolkitImage& paper)
{
    constexpr int PaperLevel = 220, InkLevel = 60, RimLevel = 20;
    const int width = ImageWidth(paper), height = ImageHeight(paper);
    ToolkitImage grey;
    EXPECT_EQ(CreateImage(grey, height, width, PixelType::Grey), ImageOk);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int level = GetBit(ImageRow(paper, y), x) ? PaperLevel : InkLevel;
            const bool isRim = x >= width - 40 - y / 200;
            // At the right edge the light falls to 1 - 0.7 = 0.3. A tenth of the width further in
            // it is already 1 - 0.7 / e, about 0.74.
            const double light = 1 - 0.7 * std::exp(-10.0 * (width - x) / width);
            ImageRow(grey, y)[x] = uint8_t(isRim ? RimLevel : level * light);
        }
    return grey;
}

TEST(PageImages, TheGutterOfABookIsNoInk)
{
    const QTemporaryDir folder;
    const CString path = folder.filePath(QStringLiteral("book.tif"));
    const ToolkitImage paper = TestPage("ensemble");
    ASSERT_EQ(WriteTiffImage(path, InABook(paper), TiffLzw, false), ImageOk);
    PageImages images;
    ASSERT_TRUE(images.LoadImages({path}));
    // Row for row the same, so neither the rim nor the shadow may leave a single pixel of ink.
    EXPECT_TRUE(RowsOf(images.bilevel) == RowsOf(paper));
}

} // namespace
} // namespace vx
