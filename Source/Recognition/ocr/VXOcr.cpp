/*
 * Reads text with our own recognizer, helped by the neural network and, for doubtful umlauts and
 * words, by a second engine. Each reading starts with CutOutReference, which copies the wanted
 * part of the page into the shared reference image and points the recognizer at it. For a whole
 * page, blobs are found and read line by line while the network looks at the same regions; its
 * symbols are then merged with ours. Corrections of single characters follow, then the joining to
 * lines, then corrections of whole words. The order matters, since each step works on the lists
 * that the one before it has left.
 */
#include "Recognition/ocr/VXOcr.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/SharedWork.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/ocr/BlobLineFinder.h"
#include "Recognition/ocr/ChordCompletion.h"
#include "Recognition/ocr/CrossingBarlines.h"
#include "Recognition/ocr/JumpInitials.h"
#include "Recognition/ocr/NeuralOverlay.h"
#include "Recognition/ocr/OcrLineAssembler.h"
#include "Recognition/ocr/TesseractApi.h"
#include "Recognition/ocr/Umlauts.h"
#include "Recognition/page/RectGeometry.h"
#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <QScopeGuard>

#include <algorithm>
#include <numeric>
#include <sstream>
#include <tuple>

namespace vx {

namespace {

constexpr int RankingLength = 4;        // candidates for each symbol of the network
constexpr float SureDigitMargin = 0.9F; // with it the network's digit replaces what we have read

/// The letters that are shown to the tesseract library.
constexpr const char* DoubtedLetters = "\x8A\x9A\x9F\xA7";

/// It is shown an umlaut without the dots, and answers these.
constexpr struct
{
    // What the library answers, and the letter in UTF-8 that this confirms.
    const char *answer, *letter;
} Confirmations[] = {
    {"a", "ä"}, {"&", "ä"}, {"o", "ö"}, {"0", "ö"}, {"O", "ö"}, {"Q", "ö"},
    {"U", "ü"}, {"u", "ü"}, {"m", "ü"}, {"£", "ü"}, {"B", "ß"},
};

/// Above, between and below the staves.
std::vector<CRect> CollectTextRegions(const CRect& page, const StaffTable& table)
{
    // The table must not be empty; RecognizePage sees to that.
    const StaffRecord &first = table.staves.front(), &last = table.staves.back();
    // The staff may be tilted, so the region goes down to the lower of its two ends. The region
    // below the last staff likewise starts at the higher or lower end by the same max.
    std::vector<CRect> regions{{0, 0, page.right, std::max(first.First().Top(), first.Last().Top())}};
    for (int i = 0; i + 1 < table.Count(); ++i) {
        const StaffRecord &upper = table[i], &lower = table[i + 1];
        regions.emplace_back(std::min(upper.First().x, lower.First().x),
                             std::min(upper.First().Bottom(), upper.Last().Bottom()),
                             std::max(upper.Last().x, lower.Last().x), lower.First().Top());
    }
    regions.emplace_back(0, std::max(last.First().Bottom(), last.Last().Bottom()), page.right, page.bottom);
    const CRect paper = table.PaperOf(first, page);
    std::vector<CRect> onPage; // between staves that stand side by side there is none
    // The test for empty comes first, as neighbours side by side can give a box whose bottom is
    // above its top.
    for (CRect region : regions)
        if (!region.IsEmpty() && region.IntersectWith(paper))
            onPage.push_back(region);
    return onPage;
}

BlobLineFinder FindBlobs(const CImage& image, std::vector<CRect> regions)
{
    BlobLineFinder finder;
    finder.SetRegions(std::move(regions));
    finder.SetImage(image.GetSubImage({}));
    finder.Run();
    return finder;
}

} // namespace

void CVXOcr::RecognizePage(const OcrPageImages& page, const StaffTable& staves, CProgressInterface& progress)
{
    // The large square is clipped to the bitmap, so the reference is the page from its corner at
    // 0, 0, and its coordinates are those of the page.
    if (staves.Count() == 0 || !CutOutReference(page, {0, 0, MaxImageSide, MaxImageSide}))
        return;
    // Must happen before the blobs are looked for, or a barline would join the letters it crosses.
    // The boxes are kept, because the network's symbols and the second reading of words need them
    // later.
    const std::vector<CRect> barlines = EraseCrossingBarlines(reference, staves);
    const std::vector<CRect> regions = CollectTextRegions(ReferenceFrame(), staves);
    progress.PushProgressRange(4); // blobs, characters, what the network saw, words
    // Also takes the range back when the reading is cancelled halfway.
    const auto closeRange = qScopeGuard([&] { progress.PopProgressRange(); });

    // One finds the blobs while the others show the regions to the network.
    std::vector<BlobLine> lines;
    std::vector<NeuralSymbols> seen(regions.size());
    // Part 0 is the search for blobs and part n the region n - 1, so three regions make four
    // parts. Each part writes to its own variable or element, which is why no lock is needed.
    ShareWork(int(regions.size()) + 1, [&](int part) {
        if (part == 0)
            lines = FindBlobs(reference, regions).Lines();
        else if (pNeural != nullptr && !progress.IsProgressCancelled())
            pNeural->RecognizeTextSymbols(RectToXYWH(regions[part - 1]), seen[part - 1], RankingLength);
    });
    progress.AdvanceProgress(1);
    ReadLines(lines, progress);
    progress.AdvanceProgress(1);
    TakeNeuralSymbols(seen, barlines);
    progress.AdvanceProgress(1);
    // A cancelled reading leaves loose symbols and no new lines.
    if (progress.IsProgressCancelled())
        return;
    RemoveStrayPunctuation(SymbolResults());
    // Has to run before the assembler, since it knows the doubtful letters by their single bytes.
    UmlautSecondOpinion(page);
    COcrLineAssembler(recognizer).Run(&progress);
    CompleteChordNames(recognizer);
    // Comes last because it works on finished lines. The mask is made from the page, the reference
    // and the erased barlines.
    doubtfulWords.ReadAgain(page, MaskOfErased(page, reference, barlines), LineResults(), Results().unreadWords);
    progress.AdvanceProgress(1);
}

void CVXOcr::RecognizeBlock(const OcrPageImages& page, const CRect& rect)
{
    if (!CutOutReference(page, rect))
        return;
    // The whole cutting is one region here, without staves to keep clear of.
    const BlobLineFinder finder = FindBlobs(reference, {ReferenceFrame()});
    SymbolResult result;
    for (const BlobLine& line : finder.Lines())
        for (const CBlob& blob : line) {
            result.countBlack = blob.pixelCount;
            recognizer.RecognizeGroup(*blob.image, blob.Box(), result, true);
        }
    COcrLineAssembler(recognizer).Run();
}

void CVXOcr::RecognizeWord(const OcrPageImages& page, const CRect& rect)
{
    if (!CutOutReference(page, rect))
        return;
    SymbolResult result;
    // The whole cutting is given to the recognizer as one group, without a search for blobs.
    recognizer.RecognizeGroup(reference, ReferenceFrame(), result, false);
    if (pNeural == nullptr)
        return;
    const std::shared_ptr<trevakin::SymbolData> neural = pNeural->RecognizeCharacter(RectToXYWH(rect));
    SymbolResult& first = SymbolResults().front();
    // The network is believed only about digits, and only where our own reading failed to
    // recognise the character or the margin is above 0.9.
    if (trevakin::IsDigitCode(neural->code) &&
        (first.Group != SymbolGroup::Recognized || neural->margin > SureDigitMargin))
        first.Recognized = NeuralClassText(neural->code);
}

int CVXOcr::RecognizeNumber(const OcrPageImages& page, const CRect& rect)
{
    SymbolResult result;
    if (CutOutReference(page, rect))
        recognizer.RecognizeDigit(reference, ReferenceFrame(), result);
    // If nothing could be cut out, the result is still untouched and the answer is -1.
    return NumberOfText(result.Recognized);
}

/// False when nothing of the rectangle lies on the page.
bool CVXOcr::CutOutReference(const OcrPageImages& page, CRect rect)
{
    if (page.bitmap == nullptr || rect.IsEmpty())
        return false;
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    // After this the rectangle lies within the bitmap, so no row or byte outside it is addressed
    // below.
    if (!rect.IntersectWith({0, 0, bitmap.width, bitmap.height}) || rect.IsEmpty())
        return false;
    reference = CImage(rect.Width(), rect.Height());
    if (reference.IsEmpty())
        return false;

    // With left 11 and right 30, the shift is 3, the 19 columns need 3 bytes, and the last byte to
    // read is 29 / 8 - 11 / 8 = 2.
    const int shift = rect.left % 8, bytes = (rect.Width() + 7) / 8, lastByte = (rect.right - 1) / 8 - rect.left / 8;
    for (int y = rect.top; y < rect.bottom; ++y) {
        const uint8_t* const paper = bitmap.Row(y) + rect.left / 8;
        uint8_t* const ink = reference.RowPointer(y - rect.top);
        // Two neighbouring bytes are joined and shifted so that the rectangle's first column
        // becomes the top bit. For the last byte the neighbour is limited to lastByte, so nothing
        // behind the rectangle's bytes is read. The bits are inverted, because ink is 0 in the
        // bitmap and 1 in the reference.
        for (int i = 0; i < bytes; ++i)
            ink[i] = uint8_t(~((paper[i] << 8 | paper[std::min(i + 1, lastByte)]) >> (8 - shift)));
    }
    // The recognizer gets the address of the member, not of a local image, and the place of the
    // cutting on the page.
    recognizer.SetReferenceImage(&reference, rect.left, rect.top);
    return true;
}

void CVXOcr::ReadLines(const std::vector<BlobLine>& lines, CProgressInterface& progress)
{
    // The longest line goes first, so that nobody waits for it in the end.
    std::vector<int> order(lines.size());
    std::iota(order.begin(), order.end(), 0);
    const auto areaOf = [&](int line) {
        return std::accumulate(lines[line].begin(), lines[line].end(), 0,
                               [](int area, const CBlob& blob) { return area + blob.width * blob.height; });
    };
    // Length is judged by the summed area of the blobs' boxes.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return areaOf(a) > areaOf(b); });
    std::vector<SymbolList> symbols(lines.size());
    ShareWork(int(lines.size()), [&](int number) {
        // The results go to the line's own index and not to its place in the queue, so they don't
        // depend on which thread finishes first.
        const int i = order[number];
        // Each line has its own recognizer, since a recognizer collects results; only the
        // reference image is shared.
        CCharRecognizer lineRecognizer;
        lineRecognizer.SetReferenceImage(&reference, 0, 0);
        SymbolResult result;
        for (const CBlob& blob : lines[i]) {
            // The symbols of a line that is broken off are dropped, because they are moved out
            // only at its end.
            if (progress.IsProgressCancelled())
                return;
            result.countBlack = blob.pixelCount;
            result.Umlaut = blob.umlautOffset;
            // A blob of half the page's width or more is no character. On a page 2000 wide, one of
            // 999 is still read.
            if (blob.width < reference.Width() / 2)
                lineRecognizer.RecognizeGroup(*blob.image, blob.Box(), result, true);
        }
        symbols[i] = std::move(lineRecognizer.results.symbols);
    });
    for (const SymbolList& ofLine : symbols)
        SymbolResults().insert(SymbolResults().end(), ofLine.begin(), ofLine.end());
    // Symbols with the same left edge keep the order of their lines.
    std::stable_sort(SymbolResults().begin(), SymbolResults().end(),
                     [](const SymbolResult& a, const SymbolResult& b) { return a.rect.left < b.rect.left; });
}

/// Those that the network has seen in each region. It also sees the barlines.
void CVXOcr::TakeNeuralSymbols(const std::vector<NeuralSymbols>& seen, const std::vector<CRect>& barlines)
{
    // The barlines were erased from our reference only, so what the network made of them is
    // dropped by its place.
    const auto isCrossed = [&](const auto& symbol) {
        return std::any_of(barlines.begin(), barlines.end(),
                           [&](const CRect& barline) { return RectsMeet(RectFromXYWH(*symbol), barline); });
    };
    NeuralSymbols textSymbols;
    for (const NeuralSymbols& ofRegion : seen)
        std::remove_copy_if(ofRegion.begin(), ofRegion.end(), std::back_inserter(textSymbols), isCrossed);
    // From left to right like our own symbols, and from top to bottom where x is equal.
    std::stable_sort(textSymbols.begin(), textSymbols.end(),
                     [](const auto& a, const auto& b) { return std::tie(a->x, a->y) < std::tie(b->x, b->y); });
    // A copy from before the merge, so that Dump can show both readings side by side.
    seenByUs = SymbolResults();
    MergeNeuralSymbols(SymbolResults(), textSymbols);
    ReadJumpInitials(SymbolResults(), textSymbols);
    // Moved only now, as both calls above still read the list.
    seenByNetworks = std::move(textSymbols);
}

std::string CVXOcr::Dump()
{
    std::ostringstream out;
    out.precision(2);
    out << "Seen by us[" << seenByUs.size() << "]:\n";
    for (const SymbolResult& symbol : seenByUs)
        out << "  ours: " << RectText(RectToXYWH(symbol.rect)) << ' ' << symbol.Recognized.ToStdString() << '\n';
    out << "Seen by the networks[" << seenByNetworks.size() << "]:\n";
    for (const auto& symbol : seenByNetworks) {
        out << "  theirs: " << RectText(*symbol);
        // Candidates without a text, which are no characters for us, are left out.
        for (const trevakin::RankedSymbol& candidate : symbol->ranking)
            if (const CString text = NeuralClassText(candidate.code); !text.IsEmpty())
                out << ' ' << text.ToStdString() << ' ' << candidate.probability;
        out << '\n';
    }
    return out.str() + CTextOcr::Dump();
}

/// Two specks above a letter make an umlaut, and a worn "B" a sharp s, even in an English text.
void CVXOcr::UmlautSecondOpinion(const OcrPageImages& page)
{
    tesseract_ocr::RecognitionAPI api(TesseractDataPath(), true, tesseract_ocr::LanguageOfDictionary());
    api.SetBorders(0, 0);
    api.SetPageSegMode(tesseract_ocr::PageSegMode::Character);
    for (SymbolResult& symbol : SymbolResults()) {
        // Capital umlauts are not in the set and stay as they were read.
        if (symbol.Recognized.GetLength() != 1 || symbol.Recognized.FindAnyOf(DoubtedLetters) < 0)
            continue;
        OcrResults opinion;
        api.SetImage(page, symbol.rect);
        api.RecognizeInto(opinion);
        // No answer or several say nothing about a single letter, so our reading stands.
        if (opinion.symbols.size() != 1)
            continue;
        const CString& answer = opinion.symbols[0].Recognized;
        const bool isSharpS = symbol.Recognized[0] == SharpSByte; // which has no letter without dots
        // The answer decides which umlaut it becomes: our "ö" answered with "a" turns into "ä".
        // "B" confirms only a sharp s, and no other answer does.
        const auto confirmed = std::find_if(std::begin(Confirmations), std::end(Confirmations), [&](const auto& each) {
            return answer == each.answer && isSharpS == (std::string_view(each.letter) == "ß");
        });
        // Without confirmation a sure letter stays, while an unsure one is replaced by the plain
        // answer, for example "n".
        if (confirmed == std::end(Confirmations) && symbol.isSure)
            continue;
        symbol.Recognized = confirmed != std::end(Confirmations) ? CString(confirmed->letter) : answer;
        symbol.Group = SymbolGroup::Recognized;
        // The alternative belonged to the reading that has just been replaced.
        symbol.Alternative.Clear();
    }
    api.Clear();
}

} // namespace vx
