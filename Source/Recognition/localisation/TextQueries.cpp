// What the passes ask about the text of the page.

#include "Recognition/localisation/LocMgrSet.h"

#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"

#include <functional>
#include <string>

namespace vx {

namespace {

// Per mille
constexpr int LeastShareWithinStaff = 600; // of the height of a glyph that is music, whatever was read there
constexpr int LeastOverlapWithLine = 400;  // of the smaller one
constexpr int LeastPartInText = 700;       // of a mark
constexpr int LeastInkOfWord = 150;        // that no other sign explains

constexpr size_t FewestSureChords = 3;
constexpr int ShortestSureChords = 4;  // characters of the longer names in a line
constexpr int SpareLetters = 1;        // the engines read a heavy, slanted letter as two
constexpr int LongestMisreadTrill = 3; // letters
constexpr int ShortestKnownWord = 4;   // letters; in these, the p of "poco" is no mark
constexpr int ShortestNameWithLetter = 7;
constexpr const char* NeverReadFromTrill = "abcdeghjkmopqsuwxyz";
constexpr const char* Vowels = "aeiou"; // as in "troppo"; a wavy line behind a trill is read as other letters

int CountLettersWithAccented(const CString& word)
{
    int letters = CountLetters(word);
    for (int i = 0; i < word.GetLength(); ++i)
        letters += (word[i] & 0xC0) == 0xC0; // the first byte of a character
    return letters;
}

/// A letter and a digit, such as the chord of two notes that has no form here.
bool IsLikeChordName(const CString& word)
{
    return word.FindAnyOf("ABCDEFGH") == 0 && word.FindAnyOf("0123456789") == 1;
}

/// In per mille.
int PartInside(const CRect& glyph, const CRect& text)
{
    return PerMille(RectIntersectionArea(glyph, text), glyph.Width() * glyph.Height());
}

/// Whether a chord's name has a sharp or a flat.
bool IsAltered(const SymbolResult& chord) { return chord.Recognized.FindAnyOf("%#") >= 0; }

/// Not a row of strong accents that have been read as A. Fewer chords are sure when their names are longer or altered.
bool AreSurelyChords(const LineResult& line)
{
    const auto isSame = [&](const SymbolResult& word) { return word.Recognized == line[0].Recognized; };
    if (!ReadsLikeChords(line))
        return false;
    int length = 0;
    for (const SymbolResult& word : line)
        if (word.Recognized.GetLength() > 1 && IsChordName(word.Recognized))
            length += word.Recognized.GetLength() + IsAltered(word);
    return length >= ShortestSureChords ||
           (line.size() >= FewestSureChords && !std::all_of(line.begin(), line.end(), isSame));
}

/// Whether it is what an engine makes of a trill, or of several in a row.
bool IsMisreadTrill(const SymbolResult& word, const CLocMgr& trills)
{
    int covered = 0, count = 0;
    for (int i = 0; i < trills.GetCount(); ++i)
        if (CRect common = trills.GetAt(i).rect;
            common.IntersectWith(word.rect) && 2 * common.Height() >= word.rect.Height())
            covered += common.Width(), ++count;
    return CountLetters(word.Recognized) <= LongestMisreadTrill * count &&
           PerMille(covered, word.rect.Width()) >= LeastPartInText;
}

/// Whether a trill that was found there is no letters of a longer word.
bool MayBeTrill(const SymbolResult& word, const CLocMgr& trills)
{
    const CString& text = word.Recognized;
    if (text.Find("tr") == 0 || text.Find("Tr") == 0)
        return text.FindAnyOf(Vowels) < 0;
    return (CountLetters(text) <= LongestMisreadTrill && text.FindAnyOf(NeverReadFromTrill) < 0) ||
           IsMisreadTrill(word, trills);
}

/// Whether a mark is a letter of the word, as the "mp" of "tempo" and the last one of "Eichendorff" are. One that
/// begins a word may stand close before it.
bool IsLetterOf(const SymbolResult& word, const CRect& mark)
{
    const CString& text = word.Recognized;
    const int width = word.rect.Width() / std::max(CountCharacters(text), 1);
    const bool isLast = word.rect.right - mark.right <= width / 2;
    return text.FindAnyOf(Vowels) >= 0 && mark.left - word.rect.left > width / 2 &&
           (!isLast || (CountLetters(text) >= ShortestNameWithLetter && text.FindAnyOf(".") < 0));
}

/// Adds the boxes of words, and of what stands close beside them, as the "D.C." of "D.C. al Fine".
void AddPhrases(const LineResult& line, std::vector<CRect>& texts)
{
    const auto standApart = [](const SymbolResult& left, const SymbolResult& right) {
        return right.rect.left - left.rect.right > std::max(left.rect.Height(), right.rect.Height());
    };
    for (auto first = line.begin(), end = first; first != line.end(); first = end) {
        end = std::adjacent_find(first, line.end(), standApart);
        end += end != line.end();
        if (std::any_of(first, end, [](const SymbolResult& word) { return HasWord(word.Recognized); }))
            for (auto word = first; word != end; ++word)
                if (word->Recognized.GetLength() > 1)
                    texts.push_back(word->rect);
    }
}

/// In one of its words, or as high as the one beside it.
bool LiesInRowOfVerse(const CLocMgrSet& set, CPoint point)
{
    return std::any_of(set.TextLines().begin(), set.TextLines().end(), [&](const LineResult& line) {
        const auto distance = [&](const SymbolResult& word) {
            return std::max({word.rect.left - point.x, point.x - word.rect.right, 0});
        };
        const auto nearest = std::min_element(line.begin(), line.end(),
                                              [&](const auto& a, const auto& b) { return distance(a) < distance(b); });
        return nearest != line.end() && point.y >= nearest->rect.top && point.y < nearest->rect.bottom &&
               ReadsLikeVerse(line);
    });
}

/// A row of hyphens under one long syllable, or between the words of a verse that could not be read: others like them
/// stand as far below the staff, but at no note of it or of the next one.
bool IsOneOfHyphens(const CLocMgrSet& set, int staff, const CRect& line)
{
    constexpr int FewestOthers = 2;
    const CRunLengthImage& page = set.UnerasedImage();
    const StaveParams& lines = set.StaffData(staff).context;
    const int toStaff = line.Center().y - lines.LinesAt(line.Center().x).Bottom();
    const auto standsAtNote = [&](int x) {
        const auto isAt = [&](const CLocStem& stem) { return x >= stem.notesRect.left && x < stem.notesRect.right; };
        for (int each = staff; each <= std::min(staff + 1, set.StaffCount() - 1); ++each)
            if (const auto& stems = set.StaffData(each).stems; std::any_of(stems.begin(), stems.end(), isAt))
                return true;
        return false;
    };
    const auto isSuch = [&](const Run& row, int y) {
        const Run column = page.ColumnRunAt(row.Middle(), y);
        CRect around(row.start, column.start, row.end, column.end);
        around.Grow(2, 2);
        return row.black && 4 * std::abs(row.Length() - line.Width()) <= line.Width() &&
               2 * column.Length() <= 3 * line.Height() + 2 &&
               page.BlackCount(around) <= row.Length() * column.Length();
    };
    int others = 0;
    const StaffRecord& record = set.Staves()[staff];
    for (int x = record.xStart; x < record.xEnd && toStaff > 0; x += std::max(lines.Space() / 3, 1)) {
        const int y = lines.LinesAt(x).Bottom() + toStaff;
        if (const Run row = page.RowRunAt(x, y); isSuch(row, y)) {
            others += !standsAtNote(row.Middle());
            x = row.end;
        }
    }
    return others >= FewestOthers;
}

bool StandsAboveStaff(const CLocMgrSet& set, const CRect& word)
{
    const StaffLocData* const staff = set.NearestStaff(word);
    return staff != nullptr && word.bottom <= staff->context.LinesAt(word.Center().x).OuterTop();
}

bool IsRowOfBassButtons(const CLocMgrSet& set, const LineResult& line)
{
    const auto standsBelowStaff = [&](const SymbolResult& word) {
        const StaffLocData* const staff = set.NearestStaff(word.rect);
        return staff != nullptr && word.rect.top >= staff->context.LinesAt(word.rect.Center().x).OuterBottom();
    };
    return ReadsLikeBassButtons(line) && std::all_of(line.begin(), line.end(), standsBelowStaff);
}

} // namespace

void CLocMgrSet::ReadText()
{
    if (options.text)
        textEngine->RecognizePage(pageImages, staves, *progress);
}

const std::vector<LineResult>& CLocMgrSet::TextLines() const
{
    static const std::vector<LineResult> none;
    return textEngine != nullptr ? textEngine->LineResults() : none;
}

bool CLocMgrSet::OverlapsText(const XYWHRect& box) const
{
    const CRect rect = RectFromXYWH(box);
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

/// Such as the "IX" of a title. A single letter may be any sign.
static bool IsRomanNumberAmongWords(const CString& text, const LineResult& line)
{
    return text.GetLength() > 1 && text.ToStdString().find_first_not_of("IVXLC") == std::string::npos &&
           std::any_of(line.begin(), line.end(), [](const SymbolResult& word) { return HasWord(word.Recognized); });
}

bool CLocMgrSet::LiesInWord(const CRect& glyph) const
{
    return std::any_of(TextLines().begin(), TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), [&](const SymbolResult& word) {
            return PartInside(glyph, word.rect) >= LeastPartInText &&
                   (HasWord(word.Recognized) || IsRomanNumberAmongWords(word.Recognized, line) ||
                    (word.Recognized.GetLength() > 1 && IsChordName(word.Recognized) && AreSurelyChords(line)));
        });
    });
}

bool CLocMgrSet::LiesInChordName(const CRect& glyph) const
{
    const auto isPartOf = [&](const SymbolResult& word) { // a single letter may be the glyph itself, misread
        return PartInside(glyph, word.rect) >= LeastPartInText &&
               (word.Recognized.GetLength() > 1 || 4 * glyph.Height() <= 3 * word.rect.Height());
    };
    return std::any_of(TextLines().begin(), TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), [&](const SymbolResult& word) {
            return isPartOf(word) && IsChordName(word.Recognized) && AreSurelyChords(line);
        });
    });
}

bool CLocMgrSet::LiesInTextBesideStaff(const CRect& glyph) const
{
    const StaffLocData* const staff = NearestStaff(glyph);
    const CPoint middle = glyph.Center();
    if (staff == nullptr || (middle.y >= staff->context.LinesAt(middle.x).OuterTop() &&
                             middle.y <= staff->context.LinesAt(middle.x).OuterBottom()))
        return false;
    const auto isInNumber = [&](const SymbolResult& word) {
        const CString& text = word.Recognized;
        return CountLettersAndDigits(text) - CountLetters(text) > 1 && PartInside(glyph, word.rect) >= LeastPartInText;
    };
    return LiesInWord(glyph) || LiesInSungWord(middle) ||
           std::any_of(TextLines().begin(), TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isInNumber); });
}

bool CLocMgrSet::LiesInSungWord(CPoint point) const
{
    const auto holdsPoint = [&](const SymbolResult& word) { return word.rect.Contains(point); };
    return std::any_of(TextLines().begin(), TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), holdsPoint) && ReadsLikeVerse(line);
    });
}

/// A page names several kinds of chords. The numbers of septuplets and what is read from mordents are of one kind.
bool CLocMgrSet::NamesBassButtons(const LineResult& line) const
{
    if (!IsRowOfBassButtons(*this, line))
        return false;
    int majors = 0, minors = 0, sevenths = 0;
    for (const LineResult& row : TextLines()) {
        if (!IsRowOfBassButtons(*this, row))
            continue;
        for (const SymbolResult& word : row) {
            majors += word.Recognized.FindAnyOf("M") >= 0;
            minors += word.Recognized.FindAnyOf("m") >= 0;
            sevenths += word.Recognized.FindAnyOf("7") >= 0;
        }
    }
    return (majors > 1) + (minors > 1) + (sevenths > 1) > 1;
}

void CLocMgrSet::DropMarksInText()
{
    std::vector<CRect> texts, letters; // the letters of dynamics have no dots, and their "m" looks like a mordent
    const auto collect = [](const CLocMgr& kind, std::vector<CRect>& rects) {
        for (int i = 0; i < kind.GetCount(); ++i)
            rects.push_back(kind.GetAt(i).rect);
    };
    for (const CLocMgr* const kind :
         std::initializer_list<const CLocMgr*>{&fingerings, &tabNumbers, &trills, &octaveLines})
        collect(*kind, texts);
    collect(trash, letters); // a metronome mark may reach to the dot of the next note
    for (const CDynamicSymbol* const kind : dynamics.all)
        collect(*kind, letters);
    for (const CEnding& ending : longSymbols.Endings())
        texts.push_back(ending.numbersRect);
    collect(rests, texts); // the knob of one below a note of the upper voice has passed for its dot or its line
    // Among chords, a single letter is one too, but an A may still be a strong accent.
    const bool hasChords = std::any_of(TextLines().begin(), TextLines().end(), AreSurelyChords);
    for (const LineResult& line : TextLines()) {
        AddPhrases(line, texts);
        const bool areChords = AreSurelyChords(line);
        const bool areButtons = NamesBassButtons(line);
        for (const SymbolResult& word : line)
            if (areButtons || IsLikeChordName(word.Recognized) || IsRomanNumberWithPoint(word.Recognized) ||
                ((areChords || (hasChords && word.Recognized != "A")) && IsChordName(word.Recognized)))
                texts.push_back(word.rect);
    }
    const auto liesIn = [](const CRect& mark, const std::vector<CRect>& rects) {
        return std::any_of(rects.begin(), rects.end(),
                           [&](const CRect& rect) { return PartInside(mark, rect) >= LeastPartInText; });
    };
    const auto isFreeDot = [&](const CRect& rect, int mark) {
        const bool isDot = mark == MarkIndex(NoteMark::StaccatoAbove) || mark == MarkIndex(NoteMark::StaccatoBelow);
        CRect around = rect;
        around.Grow(1, 1);
        return isDot && UnerasedImage().BlackCount(around) == UnerasedImage().BlackCount(rect);
    };
    // Close below a tempo word, the bow of the first notes has been read as the tail of a letter. No others stand
    // beside it: an n among them is none.
    const auto isBowUnderLetter = [&](const CRect& rect, int mark) {
        const bool isBow = mark == MarkIndex(NoteMark::DownBow) || mark == MarkIndex(NoteMark::UpBow);
        return isBow && std::any_of(texts.begin(), texts.end(), [&](const CRect& text) {
                   const CRect above(rect.left, text.top, rect.right, rect.top - 1);
                   const CRect line(text.left, rect.top, text.right, rect.bottom);
                   return PartInside(rect, text) >= LeastPartInText && above.Height() > rect.Height() &&
                          text.Width() > 3 * rect.Width() && UnerasedImage().BlackCount(above) > 0 &&
                          UnerasedImage().BlackCount(line) < 2 * UnerasedImage().BlackCount(rect);
               });
    };
    const auto isHyphen = [&](int staff, const CRect& rect, int mark) {
        const bool isAbove = mark == MarkIndex(NoteMark::TenutoAbove);
        const int upper = isAbove ? staff - 1 : staff;
        return (isAbove || mark == MarkIndex(NoteMark::TenutoBelow)) &&
               (LiesInRowOfVerse(*this, rect.Center()) || (upper >= 0 && IsOneOfHyphens(*this, upper, rect)));
    };
    const auto liesInText = [&](const CRect& rect, int mark) {
        return (liesIn(rect, texts) && !isBowUnderLetter(rect, mark)) ||
               (liesIn(rect, letters) && !isFreeDot(rect, mark));
    };
    const auto liesInMordent = [](const CLocStem& stem, int mark) { // which has a dot for whoever sees only its middle
        constexpr std::uint32_t Mordents[] = {NoteMark::MordentAbove, NoteMark::MordentBelow,
                                              NoteMark::InvertedMordentAbove, NoteMark::InvertedMordentBelow};
        return std::any_of(std::begin(Mordents), std::end(Mordents), [&](std::uint32_t mordent) {
            return stem.marks & mordent && MarkIndex(mordent) != mark &&
                   PartInside(stem.markRects[mark], stem.markRects[MarkIndex(mordent)]) >= LeastPartInText;
        });
    };
    for (const auto& staff : staffData)
        for (CLocStem& stem : staff->stems)
            for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
                if (stem.marks >> mark & 1 && (liesInText(stem.markRects[mark], mark) || liesInMordent(stem, mark) ||
                                               isHyphen(staff->staffIndex, stem.markRects[mark], mark)))
                    stem.marks &= ~(1U << mark), stem.UpdateBoundRect();
}

bool CLocMgrSet::IsLineOfTitle(const LineResult& line, bool countsSmallWords) const
{
    constexpr int LeastDistance = 5; // spaces
    if (StaffCount() == 0)
        return false;
    const StaveParams& first = StaffData(0).context;
    const CRect box = BoundsOfLine(line);
    const int distance = first.LinesAt(box.Center().x).Top() - box.bottom;
    const auto isWord = [](const SymbolResult& word) {
        return CountLettersWithAccented(word.Recognized) >= ShortestKnownWord;
    };
    const auto isSmallWord = [](const SymbolResult& word) { // as in "Minuet in G"
        return CountLettersWithAccented(word.Recognized) == 2 && IsKnownWord(word.Recognized) &&
               LookupExpression(word.Recognized) == nullptr;
    };
    const auto words = std::count_if(line.begin(), line.end(), isWord);
    const bool areWords =
        words > 1 || (countsSmallWords && words == 1 && std::any_of(line.begin(), line.end(), isSmallWord));
    CString text;
    for (const SymbolResult& word : line)
        text += (text.IsEmpty() ? "" : " ") + word.Recognized;
    return (distance > LeastDistance * first.Space() && areWords) || (distance > first.Space() && IsNumberOfWork(text));
}

void CLocMgrSet::DropDynamicsInWords()
{
    bool isChanged = false; // the erased page
    const bool hasChords = std::any_of(TextLines().begin(), TextLines().end(), AreSurelyChords);
    for (const LineResult& line : TextLines()) {
        const int misread = int(std::count_if(line.begin(), line.end(),
                                              [&](const SymbolResult& word) { return IsMisreadTrill(word, trills); }));
        const bool isSung = ReadsLikeVerse(line) && 2 * misread <= int(line.size());
        const bool isSurelyText = isSung || AreSurelyChords(line);
        const bool isOfTitle = IsLineOfTitle(line);
        const bool areButtons = NamesBassButtons(line);
        for (size_t i = 0; i < line.size(); ++i) {
            const SymbolResult& word = line[i];
            const int letters = CountLettersWithAccented(word.Recognized);
            const bool isChord = hasChords && word.Recognized.FindAnyOf("ABCDEFGc") == 0 &&
                                 IsChordName(word.Recognized) && StandsAboveStaff(*this, word.rect);
            const bool isSign = isChord || isOfTitle || areButtons || IsInitial(line, i);
            const bool isSureWord = isSign || (isSurelyText && (letters > 1 || IsChordName(word.Recognized)) &&
                                               LookupExpression(word.Recognized) == nullptr);
            const bool isLong = letters >= ShortestKnownWord;
            const bool hasVowel = word.Recognized.FindAnyOf(Vowels) >= 0;
            const bool isPronounced = letters == ShortestKnownWord - 1 && hasVowel;        // "più"
            const bool isSpelt = letters > 1 && hasVowel && !word.SureLetters.IsEmpty() && // "of"
                                 word.SureLetters.FindAnyOf(" ") < 0;
            const bool isKnown =
                isSign || ((isLong || isPronounced || isSpelt) && IsInAnyWordList(word.Recognized.ToStdString()));
            for (CDynamicSymbol* const mark : dynamics.all)
                if (mark == &dynamics.fp
                        ? isChord
                        : isSureWord || (isSpelt && isKnown) || letters > mark->Letters() + SpareLetters)
                    mark->RemoveIf([&](const CLocMgr::TLocMgrData& found) {
                        const bool isLetter = found.value != CDynamicSymbol::ReadByLetters
                                                  ? RectsOverlap(found.rect, word.rect)
                                                  : (isKnown || (isLong && IsLetterOf(word, found.rect))) &&
                                                        PartInside(found.rect, word.rect) >= LeastPartInText;
                        if (isLetter)
                            eraser.RestoreRect(found.rect), isChanged = true;
                        return isLetter;
                    });
            if (!MayBeTrill(word, trills) || (isSureWord && isSung))     // a row of trills reads like chords in C
                trills.RemoveIf([&](const CLocMgr::TLocMgrData& trill) { // Fingers close above it are no part of it.
                    const int shared = VerticalOverlap(RectToXYWH(trill.rect), RectToXYWH(word.rect));
                    return RectsOverlap(trill.rect, word.rect) &&
                           2 * shared >= std::min(trill.rect.Height(), word.rect.Height());
                });
        }
    }
    trills.RemoveIf([&](const CLocMgr::TLocMgrData& trill) { // the letters of "8va"
        return octaveLines.Overlaps(RectToXYWH(trill.rect));
    });
    for (const CEnding& ending : longSymbols.Endings()) // a 2 and the letter behind it look like an f
        for (CDynamicSymbol* const mark : dynamics.all)
            mark->RemoveIf([&](const CLocMgr::TLocMgrData& found) {
                return found.value != CDynamicSymbol::ReadByLetters && RectsOverlap(found.rect, ending.numbersRect);
            });
    if (isChanged)
        eraser.RebuildRuns();
}

int CLocMgrSet::InkOfLaterSignsIn(const CRect& word) const
{
    // The engine reads a dynamic and the hairpin behind it as one word.
    const bool hasDynamic = std::any_of(dynamics.all.begin(), dynamics.all.end(),
                                        [&](const CDynamicSymbol* kind) { return kind->Overlaps(RectToXYWH(word)); });
    int ink = 0;
    for (int i = 0; i < trills.GetCount(); ++i)
        if (CRect common = trills.GetAt(i).rect; common.IntersectWith(word))
            ink += eraser.Runs().BlackCount(common);
    std::vector<bool> isAtArc(word.Width());
    for (const CArcheInfo& arc : longSymbols.Arcs()) {
        CRect common = arc.innerRect;
        if (!common.IntersectWith(word))
            continue;
        if (!arc.IsHairpin())
            std::fill_n(isAtArc.begin() + common.left - word.left, common.Width(), true);
        else if (hasDynamic)
            ink += eraser.Runs().BlackCount(common);
    }
    // Unlike letters, an arc has one thin piece in each column.
    const int thickest = NearestStaff(word)->context.Space() / 2;
    for (int x = word.left; x < word.right; ++x) {
        int pieces = 0, inkOfColumn = 0;
        if (isAtArc[x - word.left])
            eraser.Runs().ForEachBlackRunOfColumn(x, word.top, word.bottom,
                                                  [&](const Run& run) { ++pieces, inkOfColumn += run.Length(); });
        ink += pieces == 1 && inkOfColumn <= thickest ? inkOfColumn : 0;
    }
    return ink;
}

bool CLocMgrSet::IsWordOfSigns(const CRect& word) const
{
    return trills.IsCovered(RectToXYWH(word), LeastPartInText) ||
           PerMille(eraser.Runs().BlackCount(word) - InkOfLaterSignsIn(word), UnerasedImage().BlackCount(word)) <
               LeastInkOfWord;
}

void CLocMgrSet::DropWordsOfSigns()
{
    if (textEngine == nullptr)
        return;
    // Whole notes, dots and staccatos have been found since the others were erased.
    for (const auto& staff : staffData)
        EraseNotesWithMarks(*staff, eraser);
    eraser.RebuildRuns();
    std::vector<LineResult>& lines = textEngine->LineResults();
    for (LineResult& line : lines) {
        const bool areChords = AreSurelyChords(line);
        const auto isSign = [&](const SymbolResult& word) {
            return !(areChords && IsAltered(word) && IsChordName(word.Recognized)) &&
                   (IsMisreadTrill(word, trills) || IsWordOfSigns(word.rect));
        };
        const auto signs = std::stable_partition(line.begin(), line.end(), std::not_fn(isSign));
        for (auto word = signs; word != line.end(); ++word)
            trash.AddRect(NearestStaff(word->rect)->staffIndex, word->rect);
        // Otherwise they could come back from the second reading, joined to what stands beside them.
        line.erase(signs, line.end());
    }
    lines.erase(std::remove_if(lines.begin(), lines.end(), [](const LineResult& line) { return line.empty(); }),
                lines.end());
}

CTextOcr& CLocMgrSet::ShortReader() const
{
    CTextOcr* reader = nullptr;
    {
        const std::lock_guard guard(shortReadersLock);
        std::unique_ptr<CTextOcr>& ofThread = shortReaders[std::this_thread::get_id()];
        if (ofThread == nullptr)
            ofThread = CreateTextOcr(engine);
        reader = ofThread.get();
    }
    reader->ClearResults();
    return *reader;
}

} // namespace vx
