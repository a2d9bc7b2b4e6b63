// What the passes ask about the text of the page.

#include "Recognition/localisation/TextQueries.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/page/RunLengthImage.h"

#include <algorithm>
#include <string>

namespace vx {

namespace {

// Per mille
constexpr int LeastShareWithinStaff = 600; // of the height of a glyph that is music, whatever was read there
// LiesInWord and its neighbours measure the share of the sign instead, because a sign is small
// beside the word that holds it.
constexpr int LeastOverlapWithLine = 400;  // of the smaller one
constexpr int LeastPartInText = 700;       // of a sign

constexpr size_t FewestSureChords = 3;
constexpr int ShortestSureChords = 4;  // characters of the longer names in a line
constexpr int ShortestWordOfTitle = 4; // letters

/// Such as the "IX" of a title. A single letter may be any sign.
bool IsRomanNumberAmongWords(const CString& text, const LineResult& line)
{
    // "IX" passes if some word of its line has a real word in it; "IX2" fails, since each
    // character has to be one of the capitals listed.
    return text.GetLength() > 1 && text.ToStdString().find_first_not_of("IVXLC") == std::string::npos &&
           std::any_of(line.begin(), line.end(), [](const SymbolResult& word) { return HasWord(word.Recognized); });
}

bool IsRowOfBassButtons(const CLocMgrSet& set, const LineResult& line)
{
    const auto standsBelowStaff = [&](const SymbolResult& word) {
        const StaffLocData* const staff = set.NearestStaff(word.rect);
        // Rows count downwards, so a word below the staff has the greater top. The staff is
        // measured at the column of the word, and one word that stands elsewhere rules out the
        // whole line.
        return staff != nullptr && word.rect.top >= staff->context.LinesAt(word.rect.Center().x).OuterBottom();
    };
    return ReadsLikeBassButtons(line) && std::all_of(line.begin(), line.end(), standsBelowStaff);
}

/// The lines of both pages of an open book would be read as one.
std::vector<uint8_t> WithoutOtherPage(const DibHeader& dib, int spine, bool right)
{
    const PageBitmapInfo page = PageBitmapInfo::OfDib(dib);
    const auto* const start = reinterpret_cast<const uint8_t*>(&dib);
    // The copy keeps the header and the pixels at their old distance, so that its first byte can
    // be used as a DibHeader again. This needs a bitmap whose pixels follow its header in one
    // block.
    const ptrdiff_t bits = page.pixels - start;
    std::vector<uint8_t> copy(start, page.pixels + page.height * page.stride);
    for (int y = 0; y < page.height; ++y) {
        uint8_t* const row = copy.data() + bits + y * page.stride;
        // A byte holds eight columns, so the cut falls on a whole byte. For a spine at column 1003
        // it is byte 125: the left page loses the columns from 1000 on, the right page those up to
        // 999.
        std::fill(right ? row : row + spine / 8, right ? row + spine / 8 : row + page.stride, uint8_t(0xFF));
    }
    return copy;
}

} // namespace

void ReadText(CLocMgrSet& set)
{
    if (!set.options.text)
        return;
    // A spine of 0 stands for a page that is not an open book, and it is read in one go without a
    // copy.
    if (set.Staves().spine == 0)
        return set.textEngine->RecognizePage(set.pageImages, set.Staves(), *set.progress);
    OcrResults pages;
    for (const bool isRight : {false, true}) {
        const StaffTable page = set.Staves().PageOfBook(isRight);
        if (page.Count() == 0)
            continue;
        // The images handed to the engine point into this copy, which lives for one turn of the
        // loop. Whatever needs the pixels has to be done before the turn ends.
        const std::vector<uint8_t> bitmap = WithoutOtherPage(*set.pageImages.bitmap, set.Staves().spine, isRight);
        const OcrPageImages images{reinterpret_cast<const DibHeader*>(bitmap.data()), set.pageImages.grey,
                                   set.pageImages.resolution};
        set.textEngine->RecognizePage(images, page, *set.progress);
        set.textEngine->CompleteLines(); // while its images are there
        // Each page's results are taken out of the engine before the next page is read; both go
        // back together after the loop.
        pages.AppendReading(set.textEngine->TakeResults());
    }
    set.textEngine->AddResults(std::move(pages));
}

const std::vector<LineResult>& CLocMgrSet::TextLines() const
{
    // The function returns a reference, so the empty list has to outlive the call.
    static const std::vector<LineResult> none;
    return textEngine != nullptr ? textEngine->LineResults() : none;
}

bool CLocMgrSet::OverlapsText(const XYWHRect& box) const
{
    const CRect rect = RectFromXYWH(box);
    // A box that lies mostly within the staff is ruled out before any text is looked at. Of a
    // height of 50, 30 rows between the lines are enough for that.
    if (const StaffLocData* const staff = NearestStaff(rect)) {
        const StaffSegment lines = staff->context.LinesAt(box.CentreX());
        if (PerMille(VerticalOverlap(box, {box.x, lines.Top(), 1, lines.Height()}), box.height) >=
            LeastShareWithinStaff)
            return false;
    }
    return std::any_of(TextLines().begin(), TextLines().end(), [&](const LineResult& line) {
        return OverlapOfSmaller(BoundsOfLine(line), rect) >= LeastOverlapWithLine;
    });
}

CTextOcr& CLocMgrSet::ShortReader() const
{
    CTextOcr* reader = nullptr;
    {
        // The lock guards the map alone. Each thread gets a reader of its own, so clearing and
        // using it need no lock, and the map keeps the ownership. A second call on the same thread
        // clears what the first one's reader had found.
        const std::lock_guard guard(shortReadersLock);
        std::unique_ptr<CTextOcr>& ofThread = shortReaders[std::this_thread::get_id()];
        if (ofThread == nullptr)
            ofThread = CreateTextOcr(engine);
        reader = ofThread.get();
    }
    reader->ClearResults();
    return *reader;
}

bool MostlyLiesIn(const CRect& sign, const CRect& text)
{
    // The order of the arguments matters: the share is taken of the sign. A sign of 10 by 10 needs
    // 70 of its pixels inside the text, however large the text is.
    return PerMille(RectIntersectionArea(sign, text), sign.Width() * sign.Height()) >= LeastPartInText;
}

bool IsAltered(const SymbolResult& chord) { return chord.Recognized.FindAnyOf("%#") >= 0; }

bool AreSurelyChords(const LineResult& line)
{
    const auto isSame = [&](const SymbolResult& word) { return word.Recognized == line[0].Recognized; };
    if (!ReadsLikeChords(line))
        return false;
    // Names of one letter add nothing to the length, and an altered name counts one more. "Am" and
    // "G7" make 4 and are sure, as is "F#m" alone with 3 + 1, while "Am" alone is not.
    int length = 0;
    for (const SymbolResult& word : line)
        if (word.Recognized.GetLength() > 1 && IsChordName(word.Recognized))
            length += word.Recognized.GetLength() + IsAltered(word);
    // Short names can still be sure by their number: "C G C" passes, but "A A A" does not, as all
    // its words are the same.
    return length >= ShortestSureChords ||
           (line.size() >= FewestSureChords && !std::all_of(line.begin(), line.end(), isSame));
}

bool LiesInWord(const CLocMgrSet& page, const CRect& glyph)
{
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), [&](const SymbolResult& word) {
            // The place is tested first, then the reading. A chord name of one letter does not
            // count here, even in a line that is surely chords.
            return MostlyLiesIn(glyph, word.rect) &&
                   (HasWord(word.Recognized) || IsRomanNumberAmongWords(word.Recognized, line) ||
                    (word.Recognized.GetLength() > 1 && IsChordName(word.Recognized) && AreSurelyChords(line)));
        });
    });
}

bool LiesInChordName(const CLocMgrSet& page, const CRect& glyph)
{
    const auto isPartOf = [&](const SymbolResult& word) { // a single letter may be the glyph itself, misread
        // In a word of one letter, the glyph has to be clearly lower than the word to be a part of
        // it: for a word 40 high, up to 30 pass.
        return MostlyLiesIn(glyph, word.rect) &&
               (word.Recognized.GetLength() > 1 || 4 * glyph.Height() <= 3 * word.rect.Height());
    };
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), [&](const SymbolResult& word) {
            return isPartOf(word) && IsChordName(word.Recognized) && AreSurelyChords(line);
        });
    });
}

bool LiesInTextBesideStaff(const CLocMgrSet& page, const CRect& glyph)
{
    const StaffLocData* const staff = page.NearestStaff(glyph);
    const CPoint middle = glyph.Center();
    // The outer lines themselves still belong to the staff. Without any staff there is nothing to
    // be beside, and the answer is no.
    if (staff == nullptr || (middle.y >= staff->context.LinesAt(middle.x).OuterTop() &&
                             middle.y <= staff->context.LinesAt(middle.x).OuterBottom()))
        return false;
    const auto isInNumber = [&](const SymbolResult& word) {
        const CString& text = word.Recognized;
        // The difference is the number of digits. Two are needed, so "12" counts, but a lone "3"
        // does not, as it may be a sign that was read as a digit.
        return CountLettersAndDigits(text) - CountLetters(text) > 1 && MostlyLiesIn(glyph, word.rect);
    };
    return LiesInWord(page, glyph) || LiesInSungWord(page, middle) ||
           std::any_of(page.TextLines().begin(), page.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isInNumber); });
}

bool LiesInSungWord(const CLocMgrSet& page, CPoint point)
{
    const auto holdsPoint = [&](const SymbolResult& word) { return word.rect.Contains(point); };
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), holdsPoint) && ReadsLikeVerse(line);
    });
}

bool LiesInRowOfVerse(const CLocMgrSet& page, CPoint point)
{
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        // The distance is measured along the row and is 0 within the word: for a word from 100 to
        // 140, a point at 150 is 10 away.
        const auto distance = [&](const SymbolResult& word) {
            return std::max({word.rect.left - point.x, point.x - word.rect.right, 0});
        };
        const auto nearest = std::min_element(line.begin(), line.end(),
                                              [&](const auto& a, const auto& b) { return distance(a) < distance(b); });
        // An empty line has no nearest word, so this is checked before the pointer is used. The
        // height is that of the nearest word and not of the line.
        return nearest != line.end() && point.y >= nearest->rect.top && point.y < nearest->rect.bottom &&
               ReadsLikeVerse(line);
    });
}

/// A page names several kinds of chords. The numbers of septuplets and what is read from mordents are of one kind.
bool NamesBassButtons(const CLocMgrSet& page, const LineResult& line)
{
    if (!IsRowOfBassButtons(page, line))
        return false;
    // The counts run over all such rows of the page, so a row with one kind of chord is confirmed
    // by the others. One word may count for several kinds, as "m7" does.
    int majors = 0, minors = 0, sevenths = 0;
    for (const LineResult& row : page.TextLines()) {
        if (!IsRowOfBassButtons(page, row))
            continue;
        for (const SymbolResult& word : row) {
            majors += word.Recognized.FindAnyOf("M") >= 0;
            minors += word.Recognized.FindAnyOf("m") >= 0;
            sevenths += word.Recognized.FindAnyOf("7") >= 0;
        }
    }
    // Two of the three kinds must each occur in at least two words. Two "M" and two "m" are
    // enough; ten words with a 7 and nothing else are not.
    return (majors > 1) + (minors > 1) + (sevenths > 1) > 1;
}

bool IsLineOfTitle(const CLocMgrSet& page, const LineResult& line, bool countsSmallWords)
{
    constexpr int LeastDistance = 5; // spaces
    if (page.StaffCount() == 0)
        return false;
    const StaveParams& first = page.StaffData(0).context;
    const CRect box = BoundsOfLine(line);
    // The distance is negative for a line that ends below the top of the first staff, which fails
    // both tests at the end.
    const int distance = first.LinesAt(box.Center().x).Top() - box.bottom;
    const auto isWord = [](const SymbolResult& word) {
        return CountLettersWithAccented(word.Recognized) >= ShortestWordOfTitle;
    };
    const auto isSmallWord = [](const SymbolResult& word) { // as in "Minuet in G"
        return CountLettersWithAccented(word.Recognized) == 2 && IsKnownWord(word.Recognized) &&
               LookupExpression(word.Recognized) == nullptr;
    };
    const auto words = std::count_if(line.begin(), line.end(), isWord);
    // "Minuet in G" has one long word, and "in" makes up for the missing second one if the caller
    // allows it.
    const bool areWords =
        words > 1 || (countsSmallWords && words == 1 && std::any_of(line.begin(), line.end(), isSmallWord));
    CString text;
    // A number of a work may have been read as several words, so they are joined before it is
    // tested.
    for (const SymbolResult& word : line)
        text += (text.IsEmpty() ? "" : " ") + word.Recognized;
    // With a space of 20 pixels, words must stand more than 100 above the staff, but the number of
    // a work may come as near as 21.
    return (distance > LeastDistance * first.Space() && areWords) || (distance > first.Space() && IsNumberOfWork(text));
}

} // namespace vx
