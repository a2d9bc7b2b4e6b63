/*
 * Lets callers use the tesseract library in page coordinates. SetImage crops the page around a
 * rectangle, fetches the thread's recogniser and notes where the crop lies; the reading methods
 * then turn the library's boxes back into page boxes and append words and symbols to the caller's
 * results. Recognisers are kept in thread-local maps and pass between threads as futures, so that
 * one can be loaded or used elsewhere while this thread works on. A null pApi means that there is
 * nothing to read, and the results then stay as they were.
 */
#include "Recognition/ocr/TesseractApi.h"

#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Framework/Platform/MachineMemory.h"
#include "Recognition/page/RectGeometry.h"
#include "Score/ProgramSettings.h"

#include <tesseract/baseapi.h>
#include <tesseract/resultiterator.h>

#include <algorithm>
#include <cstring>
#include <future>
#include <map>
#include <tuple>

extern "C" void omp_set_max_active_levels(int levels);

namespace vx {

CString TesseractDataPath() { return ResourcesFolderPath() + "/tesseract"; }

namespace tesseract_ocr {

namespace {

using tesseract::RIL_SYMBOL;
using tesseract::RIL_TEXTLINE;
using tesseract::RIL_WORD;
using tesseract::TessBaseAPI;

// The value of a Language is the index, so the order must follow the enumerators: Either is 2 and
// loads both.
constexpr const char* LanguageData[] = {"eng", "deu", "eng+deu"}; // by Language
constexpr int WhiteFrame = 5; // pixels; the library overlooks what touches the edge of its image

// Per cent. Scraps of music are read as letters too, but with less.
constexpr double LeastMeanConfidence = 58, LeastLoneConfidence = 75;
constexpr double LeastSureConfidence = 90; // of a word that needs no dictionary

std::unique_ptr<TessBaseAPI> LoadRecogniser(const CString& dataPath, tesseract::OcrEngineMode mode, Language language)
{
    auto api = std::make_unique<TessBaseAPI>();
    if (api->Init(dataPath, LanguageData[int(language)], mode) != 0)
        return nullptr;
    api->SetVariable("tessedit_do_invert", "0"); // or it reads all that is doubtful again, as white on black
    return api;
}

// Without data for the older recogniser a request for it falls back to the default engine, so null
// means that neither could be loaded. The static is initialised once, even when several threads
// arrive together.
std::unique_ptr<TessBaseAPI> StartLibrary(const CString& dataPath, bool combined, Language language)
{
    // Its remarks on every speck go to the terminal unless it has a file for them, which is one for the whole process.
    [[maybe_unused]] static const bool silenced = TessBaseAPI().SetVariable("debug_file", "/dev/null");

    if (!combined) {
        if (auto legacy = LoadRecogniser(dataPath, tesseract::OEM_TESSERACT_ONLY, language))
            return legacy;
        VX_LOG(Info) << "There is no data for tesseract's older recogniser; the newer one is used.";
    }
    auto api = LoadRecogniser(dataPath, tesseract::OEM_DEFAULT, language);
    if (api == nullptr)
        VX_LOG(Warning) << "There is no language data for tesseract in " << dataPath.ToStdString();
    return api;
}

// Testing both ways lets a small box match a tall one, whichever comes first. Rows 10 to 30 hold
// the middle of a box at 18 that is 20 high, since that is 28.
bool StandSideBySide(const XYWHRect& a, const XYWHRect& b)
{
    const auto holdsMiddle = [](const XYWHRect& rows, const XYWHRect& box) {
        return rows.y <= box.CentreY() && box.CentreY() < rows.Bottom();
    };
    return holdsMiddle(a, b) || holdsMiddle(b, a);
}

XYWHRect BoxAround(const XYWHRect& a, const XYWHRect& b)
{
    return RectToXYWH(BoundsOf(RectFromXYWH(a), RectFromXYWH(b)));
}

/// Of all words from there on, each by its length.
double MeanConfidence(tesseract::ResultIterator word)
{
    // The iterator came by value, so the caller's own still stands at the first word. Four letters
    // at 90 and one at 40 give 400 / 5 = 80. Lengths are bytes of UTF-8, so an umlaut weighs
    // double.
    double sum = 0;
    size_t letters = 0;
    for (bool more = !word.Empty(RIL_WORD); more; more = word.Next(RIL_WORD)) {
        const std::unique_ptr<const char[]> text(word.GetUTF8Text(RIL_WORD));
        const size_t length = text != nullptr ? std::strlen(text.get()) : 0;
        sum += length * word.Confidence(RIL_WORD);
        letters += length;
    }
    return sum / std::max<size_t>(letters, 1);
}

/// Only the older recogniser knows.
bool IsItalicWord(const tesseract::ResultIterator& word)
{
    bool bold, italic = false, underlined, monospace, serif, smallCaps;
    int pointSize, fontId;
    return word.WordFontAttributes(&bold, &italic, &underlined, &monospace, &serif, &smallCaps, &pointSize, &fontId) &&
           italic;
}

using Recogniser = std::unique_ptr<TessBaseAPI>;
// A null entry records a load that failed, so ApiOfThread does not try that key again.
thread_local std::map<std::tuple<CString, bool, Language>, Recogniser> started; // by folder, kind and language
thread_local std::map<Language, std::future<Recogniser>> loadedAhead;           // come from other threads

/// The combined recogniser of this thread, which has none afterwards.
std::future<Recogniser> TakeRecogniser(Language language)
{
    const auto entry = started.find({TesseractDataPath(), true, language});
    // Nothing has been started, so what is still loading is handed on. If nothing is, the future
    // is invalid, and the receiver has to test for that.
    if (entry == started.end())
        return std::move(loadedAhead[language]);
    std::promise<Recogniser> taken;
    taken.set_value(std::move(entry->second));
    // If the emptied entry stayed, ApiOfThread would return its null instead of turning to
    // loadedAhead.
    started.erase(entry);
    return taken.get_future();
}

} // namespace

Language LanguageOfDictionary()
{
    constexpr int German = 1;
    return ProgramSettings().GetInt(app_setting::Dictionary) == German ? Language::German : Language::English;
}

void LoadAhead(Language language)
{
    loadedAhead[language] = std::async([language] {
        PrepareHeapOfThread();
        return StartLibrary(TesseractDataPath(), true, language);
    });
}

// The recogniser makes a round trip. TakeRecogniser takes it from this thread, and the worker puts
// it into its own loadedAhead, where ApiOfThread finds it when read needs it. Then the worker
// takes it out again and returns it, and that result waits in this thread's loadedAhead for the
// next ApiOfThread here.
std::future<void> ReadAside(Language language, std::function<void()> read)
{
    std::promise<void> done;
    std::future<void> isDone = done.get_future();
    loadedAhead[language] = std::async(
        std::launch::async,
        [language, read = std::move(read)](std::future<Recogniser> recogniser, std::promise<void> done) {
            PrepareHeapOfThread();
            loadedAhead[language] = std::move(recogniser);
            read();
            recogniser = TakeRecogniser(language);
            // Signalled before the return, so that the caller does not also wait for a load when
            // neither thread had a recogniser.
            done.set_value();
            return recogniser.valid() ? recogniser.get() : StartLibrary(TesseractDataPath(), true, language);
        },
        TakeRecogniser(language), std::move(done));
    return isDone;
}

TessBaseAPI* BaseAPI::ApiOfThread() const
{
    const auto [entry, isNew] = started.try_emplace({dataPath, combined, language});
    if (isNew) {
        // Pages are read side by side already; the library would start four more threads for each.
        omp_set_max_active_levels(0);
        std::future<Recogniser>& ahead = loadedAhead[language];
        // What waits in loadedAhead is the combined kind from the standard folder, so it must not
        // serve other requests. Taking it with get() leaves the future invalid.
        const bool isLoading = ahead.valid() && combined && dataPath == TesseractDataPath();
        entry->second = isLoading ? ahead.get() : StartLibrary(dataPath, combined, language);
    }
    return entry->second.get();
}

void BaseAPI::Clear()
{
    if (pApi != nullptr)
        pApi->Clear();
    pApi = nullptr;
}

void LayoutAnalysisAPI::SetImage(const OcrPageImages& page, const CRect& rect)
{
    XYWHRect shown = RectToXYWH(rect);
    shown.Inflate(borderX + WhiteFrame, borderY + WhiteFrame);
    VXPix crop = rect.IsEmpty() ? nullptr : CropWithMargin(page, shown, WhiteFrame, hidden.get());
    if (crop != nullptr && roomAbove + roomBelow > 0)
        crop = WithBlankRows(*crop, roomAbove, roomBelow);
    // An empty rectangle, no crop or no language data leaves null here, so that an earlier image
    // is not read in place of this one.
    pApi = crop != nullptr ? ApiOfThread() : nullptr;
    if (pApi == nullptr)
        return;
    region = rect;
    // The library counts from the corner of its image, blank rows included. For a rectangle at
    // (100, 200), borders of 5 and 20 rows above, the origin is (90, 170), and (15, 40) in the
    // image is (105, 210) on the page.
    origin = {shown.x, shown.y - roomAbove};
    pApi->SetPageSegMode(tesseract::PageSegMode(mode));
    pApi->SetImage(crop.get());
}

CRect LayoutAnalysisAPI::BoxOnPage(const tesseract::PageIterator& iterator, int level) const
{
    CRect box;
    if (!iterator.BoundingBox(tesseract::PageIteratorLevel(level), &box.left, &box.top, &box.right, &box.bottom))
        box.Clear();
    return box.Moved(origin);
}

// Only the layout is analysed, no letters are read. The crop shows more than the rectangle, so
// lines that reach into the border are left out.
std::vector<XYWHRect> LayoutAnalysisAPI::TextLineBoxes()
{
    std::vector<XYWHRect> boxes;
    const std::unique_ptr<tesseract::PageIterator> line(pApi != nullptr ? pApi->AnalyseLayout() : nullptr);
    for (bool more = line != nullptr && !line->Empty(RIL_TEXTLINE); more; more = line->Next(RIL_TEXTLINE))
        if (const CRect box = BoxOnPage(*line, RIL_TEXTLINE); !box.IsEmpty() && Encloses(region, box))
            boxes.push_back(RectToXYWH(box));
    return boxes;
}

std::vector<XYWHRect> LayoutAnalysisAPI::MergedTextLines()
{
    std::vector<XYWHRect> boxes = TextLineBoxes(), lines;
    // In this order each box needs comparing only with the last merged line. Boxes at 100 and 105,
    // 20 and 10 high, join because 110 lies in 100 to 120; one at 130, 20 high, starts another.
    std::stable_sort(boxes.begin(), boxes.end(), [](const XYWHRect& a, const XYWHRect& b) { return a.y < b.y; });
    for (const XYWHRect& box : boxes)
        if (!lines.empty() && StandSideBySide(lines.back(), box))
            lines.back() = BoxAround(lines.back(), box);
        else
            lines.push_back(box);
    return lines;
}

void RecognitionAPI::RecognizeInto(OcrResults& target)
{
    if (pApi != nullptr && pApi->Recognize(nullptr) == 0)
        if (const std::unique_ptr<tesseract::ResultIterator> word{pApi->GetIterator()})
            CollectWordsAndSymbols(target, *word);
}

void RecognitionAPI::RecognizeSymbolsInto(OcrResults& target)
{
    if (pApi != nullptr && pApi->Recognize(nullptr) == 0)
        if (const std::unique_ptr<tesseract::ResultIterator> word{pApi->GetIterator()})
            CollectSymbols(target, *word);
}

void RecognitionAPI::CollectWordsAndSymbols(OcrResults& target, tesseract::ResultIterator& word) const
{
    // Judged once for the whole image: at a mean of 50 only words of at least 75 stay, while at 60
    // a word of 40 stays too.
    const bool keepsAll = !dropsDoubtful || MeanConfidence(word) >= LeastMeanConfidence;
    int line = 0;
    XYWHRect lineBox;
    for (bool more = !word.Empty(RIL_WORD); more; more = word.Next(RIL_WORD)) {
        // The box of a word takes in whatever reaches towards it from the next line, so only its middle can tell.
        SymbolResult result = ResultAt(word, RIL_WORD, 0);
        if (!region.Contains(result.rect.Center()) || (!keepsAll && word.Confidence(RIL_WORD) < LeastLoneConfidence))
            continue;
        result.rect.IntersectWith(region);
        const XYWHRect box = RectToXYWH(result.rect);
        // Lines are told by position, not by the library's own division: a word beside the box
        // gathered so far continues it, any other starts the next number.
        const bool goesOn = line > 0 && StandSideBySide(lineBox, box);
        lineBox = goesOn ? BoxAround(lineBox, box) : box;
        line += !goesOn;

        result.Line = line;
        // Weights the italic flag by the length of the text, blanks at the ends included, as the
        // trimming comes later.
        result.iItalic *= result.Recognized.GetLength();
        result.Recognized.TrimStart();
        result.Recognized.TrimEnd();
        if (word.Confidence(RIL_WORD) >= LeastSureConfidence)
            result.SureLetters = CString('!', result.Recognized.GetLength());
        if (!result.Recognized.IsEmpty())
            target.words.push_back(result);
        AppendWordSymbols(target, line, word);
    }
}

// Here the library's own text lines count, and the first word begins one, so numbers start at 1.
void RecognitionAPI::CollectSymbols(OcrResults& target, tesseract::ResultIterator& word) const
{
    int line = 0;
    for (bool more = !word.Empty(RIL_WORD); more; more = word.Next(RIL_WORD)) {
        line += word.IsAtBeginningOf(RIL_TEXTLINE);
        AppendWordSymbols(target, line, word);
    }
}

SymbolResult RecognitionAPI::ResultAt(const tesseract::ResultIterator& iterator, int level, int line) const
{
    const std::unique_ptr<const char[]> text(iterator.GetUTF8Text(tesseract::PageIteratorLevel(level)));
    SymbolResult result;
    result.rect = BoxOnPage(iterator, level);
    result.Recognized = text.get();
    result.Group = SymbolGroup::Recognized;
    result.Line = line;
    result.iItalic = IsItalicWord(iterator);
    result.countBlack = 0;
    return result;
}

void RecognitionAPI::AppendWordSymbols(OcrResults& target, int line, const tesseract::ResultIterator& word) const
{
    // Works on a copy, so that the caller's loop over words keeps its place. It stops at the first
    // symbol of the next word or at the end of the text.
    tesseract::ResultIterator symbol = word;
    do
        target.symbols.push_back(ResultAt(symbol, RIL_SYMBOL, line));
    while (symbol.Next(RIL_SYMBOL) && !symbol.IsAtBeginningOf(RIL_WORD));
}

} // namespace tesseract_ocr

} // namespace vx
