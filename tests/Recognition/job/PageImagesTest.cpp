#include "Recognition/job/PageImages.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageReduction.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

std::string NotesOf(PageImages images)
{
    CPageRecognizer recognizer;
    CProgressInterface progress;
    RecogPageRequest request;
    std::string notes;
    recognizer.onPassDone = [&](const char*) { notes = PageReading::Of(recognizer).NotesText(); };
    EXPECT_EQ(images.Recognize(recognizer, request, progress), PageOutcome::Recognized);
    return notes;
}

TEST(PageImages, ACoarsePictureIsReadLikeAFineScan)
{
    constexpr int Dpi = 150;
    ToolkitImage ink = TestPage("ensemble"), grey, bilevel;
    InvertImage(ink);
    ASSERT_EQ(ReduceToGrey(grey, ink, ImageWidth(ink) * Dpi / 300, ImageHeight(ink) * Dpi / 300), ImageOk);
    SetImageResolutionFromFile(grey, Dpi, Dpi);
    ASSERT_EQ(ThresholdImage(bilevel, grey, FindAutoThreshold(grey)), ImageOk);
    EXPECT_EQ(NotesOf({std::move(bilevel), std::move(grey)}), NotesOf({TestPage("ensemble"), {}}));
}

} // namespace
} // namespace vx
