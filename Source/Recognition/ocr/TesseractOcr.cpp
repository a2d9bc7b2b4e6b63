/*
 * Reads the text of a page, or of a single rectangle, and gathers it in one set of results. For a
 * page it first derives the regions above, between and below the staves and hides the music; each
 * region is then searched for lines, and each line is read as an image of its own. Smaller
 * requests skip the regions, and words and numbers skip the search for lines too. All of them
 * share one api object, whose borders, mode and mask last until they are set again.
 */
#include "Recognition/ocr/TesseractOcr.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/GDI/DibHeader.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

using tesseract_ocr::PageSegMode;

namespace {

constexpr int Border = 5;           // pixels
constexpr int RoomAroundLine = 3;   // pixels; with more, the next verse looks in
// At 300 pixels to the inch, lines lower than 12 pixels are skipped.
constexpr double LowestLine = 0.04; // inches; specks and hyphens are taken for lines too

} // namespace

void CTesseractOcr::RecognizePage(const OcrPageImages& page, const StaffTable& staves, CProgressInterface& progress)
{
    if (page.bitmap == nullptr)
        return;
    CollectTextRegions({page.bitmap->width, page.bitmap->height}, staves);
    api.Hide(MaskOfMusic(page, staves));
    api.dropsDoubtful = true;
    for (const CRect& region : regions)
        if (!progress.IsProgressCancelled())
            ReadBlockLines(page, region, &progress);
    // The mask and the strictness must be undone, also after cancelling, because the other methods
    // read through the same api.
    api.dropsDoubtful = false;
    api.Hide(nullptr);
    api.Clear();
}

void CTesseractOcr::RecognizeBlock(const OcrPageImages& page, const CRect& rect)
{
    const size_t before = results.symbols.size();
    ReadBlockLines(page, rect);
    if (results.symbols.size() == before) { // a digit that stands alone is not found as a line
        // The borders and the Block mode that ReadBlockLines set last still hold for this reading
        // of the whole rectangle.
        api.SetImage(page, rect);
        CollectLine();
    }
}

void CTesseractOcr::RecognizeWord(const OcrPageImages& page, const CRect& rect)
{
    ReadSymbols(page, rect, PageSegMode::Word);
}

int CTesseractOcr::RecognizeNumber(const OcrPageImages& page, const CRect& rect)
{
    // Earlier readings stay in the results, so only the symbols from here on belong to the number.
    const size_t first = results.symbols.size();
    ReadSymbols(page, rect, PageSegMode::Block);
    CString text;
    for (size_t i = first; i < results.symbols.size(); ++i)
        text += results.symbols[i].Recognized;
    return NumberOfText(text);
}

std::string CTesseractOcr::Dump()
{
    std::string text = "Rectognition rectangles[" + std::to_string(regions.size()) + "]:\n";
    for (const CRect& region : regions)
        text += "rect: " + RectText(RectToXYWH(region)) + "\n";
    return text + CTextOcr::Dump();
}

// Three staves give four regions; no staves give none, and then nothing on the page is read.
// Between slanting staves a region runs from the higher bottom end of the upper one to the lower
// top end of the next, so it takes in the whole gap.
void CTesseractOcr::CollectTextRegions(CSize page, const StaffTable& table)
{
    regions.clear();
    if (table.staves.empty())
        return;
    const auto lowestTop = [](const StaffRecord& staff) { return std::max(staff.First().Top(), staff.Last().Top()); };
    regions.push_back({0, 0, page.cx, lowestTop(table[0])});
    for (int i = 0; i + 1 < table.Count(); ++i) {
        const StaffRecord &upper = table[i], &lower = table[i + 1];
        regions.push_back({std::min(upper.First().x, lower.First().x),
                           std::min(upper.First().Bottom(), upper.Last().Bottom()),
                           std::max(upper.Last().x, lower.Last().x), lowestTop(lower)});
    }
    const StaffRecord& last = table.staves.back();
    regions.push_back({0, std::max(last.First().Bottom(), last.Last().Bottom()), page.cx, page.cy});
    for (CRect& region : regions)
        region.IntersectWith(table.PaperOf(last, {0, 0, page.cx, page.cy}));
}

void CTesseractOcr::ReadBlockLines(const OcrPageImages& page, const CRect& rect, const CProgressInterface* progress)
{
    api.SetBorders(Border, Border);
    api.SetPageSegMode(PageSegMode::SparseText);
    api.SetImage(page, rect);
    const std::vector<XYWHRect> lines = api.MergedTextLines();

    // Each is read across the whole rectangle: a letter that stands alone, such as a chord, is not found as a line.
    api.SetBorders(Border, 0);
    api.SetPageSegMode(PageSegMode::Block);
    for (const XYWHRect& line : lines) {
        if (progress != nullptr && progress->IsProgressCancelled())
            return;
        if (line.height < LowestLine * page.resolution)
            continue;
        // A line at 400 that is 30 high is read from 397 to 433. These boxes are in page
        // coordinates, so they outlast the image in which they were found.
        api.SetImage(page, {rect.left, line.y - RoomAroundLine, rect.right, line.Bottom() + RoomAroundLine});
        CollectLine();
    }
}

void CTesseractOcr::ReadSymbols(const OcrPageImages& page, const CRect& rect, PageSegMode mode)
{
    api.SetBorders(Border, Border);
    api.SetPageSegMode(mode);
    api.SetImage(page, rect);
    api.RecognizeSymbolsInto(results);
}

void CTesseractOcr::CollectLine()
{
    // Line numbers begin at 1 in each reading, so it is completed by itself before it joins the
    // others. Doubtful words are thus judged line by line too.
    OcrResults reading;
    api.RecognizeInto(reading);
    reading.CompleteLines();
    results.AppendReading(std::move(reading));
}

} // namespace vx
