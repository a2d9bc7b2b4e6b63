#include "Recognition/localisation/SignsInWords.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

namespace vx {

namespace {

// Per mille
constexpr int LeastCoverOfTrill = 700; // of a word that is one
constexpr int LeastInkOfWord = 150;    // that no other sign explains

// Letters
constexpr int SpareLetters = 1; // the engines read a heavy, slanted letter as two
constexpr int LongestMisreadTrill = 3;
constexpr int ShortestKnownWord = 4; // in these, the p of "poco" is no mark
constexpr int ShortestNameWithLetter = 7;
constexpr const char* NeverReadFromTrill = "abcdeghjkmopqsuwxyz";
constexpr std::string_view WordsBehindKey[] = {"major", "minor", "sharp", "flat", "dur", "moll"};
constexpr const char* Vowels = "aeiou"; // as in "troppo"; a wavy line behind a trill is read as other letters

bool HasChords(const CLocMgrSet& page)
{
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), AreSurelyChords);
}

bool IsOneOf(int mark, std::initializer_list<std::uint32_t> kinds)
{
    return std::any_of(kinds.begin(), kinds.end(), [&](std::uint32_t kind) { return MarkIndex(kind) == mark; });
}

// Marks at notes that are parts of a text

/// A letter and a digit, such as the chord of two notes that has no form here.
bool IsLikeChordName(const CString& word)
{
    return word.FindAnyOf("ABCDEFGH") == 0 && word.FindAnyOf("0123456789") == 1;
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

/// Tells which marks at notes are pieces of other things on the page.
class PiecesOfText
{
public:
    explicit PiecesOfText(const CLocMgrSet& page) : page(page)
    {
        CollectSigns();
        CollectWords();
    }

    /// @param mark its index
    bool Hold(const CLocStem& stem, int mark, int staff) const
    {
        const CRect& rect = stem.markRects[mark];
        return (IsIn(texts, rect) && !IsBowUnderLetter(rect, mark)) ||
               (IsIn(letters, rect) && !IsFreeDot(rect, mark)) || IsDotInMordent(stem, mark) ||
               IsHyphen(staff, rect, mark);
    }

private:
    void CollectSigns()
    {
        const auto collect = [](const CLocMgr& kind, std::vector<CRect>& rects) {
            for (int i = 0; i < kind.GetCount(); ++i)
                rects.push_back(kind.GetAt(i).rect);
        };
        for (const CLocMgr* const kind : std::initializer_list<const CLocMgr*>{
                 &page.fingerings, &page.tabNumbers, &page.trills, &page.octaveLines,
                 &page.rests}) // the knob of one below a note of the upper voice has passed for its dot or its line
            collect(*kind, texts);
        for (const CEnding& ending : page.longSymbols.Endings())
            texts.push_back(ending.numbersRect);

        collect(page.trash, letters); // a metronome mark may reach to the dot of the next note
        for (const CDynamicSymbol* const kind : page.dynamics.all)
            collect(*kind, letters);
    }

    void CollectWords()
    {
        const bool hasChords = HasChords(page);
        for (const LineResult& line : page.TextLines()) {
            AddPhrases(line);
            const bool areChords = AreSurelyChords(line), areButtons = NamesBassButtons(page, line);
            const auto isChord = [&](const CString& word) {
                // Among chords, a single letter is one too, but an A may still be a strong accent.
                return IsLikeChordName(word) || ((areChords || (hasChords && word != "A")) && IsChordName(word));
            };
            for (const SymbolResult& word : line)
                if (areButtons || isChord(word.Recognized) || IsRomanNumberWithPoint(word.Recognized))
                    texts.push_back(word.rect);
        }
    }

    /// Words, and what stands close beside them, as the "D.C." of "D.C. al Fine".
    void AddPhrases(const LineResult& line)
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

    static bool IsIn(const std::vector<CRect>& rects, const CRect& mark)
    {
        return std::any_of(rects.begin(), rects.end(), [&](const CRect& rect) { return MostlyLiesIn(mark, rect); });
    }

    /// No ink is around it.
    bool IsFreeDot(const CRect& rect, int mark) const
    {
        CRect around = rect;
        around.Grow(1, 1);
        return IsOneOf(mark, {NoteMark::StaccatoAbove, NoteMark::StaccatoBelow}) &&
               page.UnerasedImage().BlackCount(around) == page.UnerasedImage().BlackCount(rect);
    }

    /// Close below a tempo word, the bow of the first notes has been read as the tail of a letter.
    bool IsBowUnderLetter(const CRect& rect, int mark) const
    {
        const CRunLengthImage& image = page.UnerasedImage();
        const auto isBelowLetterOf = [&](const CRect& text) {
            const CRect above(rect.left, text.top, rect.right, rect.top - 1);
            const bool isUnderLetter = above.Height() > rect.Height() && image.BlackCount(above) > 0;
            // An n among other letters is no bow.
            const CRect row(text.left, rect.top, text.right, rect.bottom);
            const bool standsAlone = image.BlackCount(row) < 2 * image.BlackCount(rect);
            return MostlyLiesIn(rect, text) && isUnderLetter && text.Width() > 3 * rect.Width() && standsAlone;
        };
        return IsOneOf(mark, {NoteMark::DownBow, NoteMark::UpBow}) &&
               std::any_of(texts.begin(), texts.end(), isBelowLetterOf);
    }

    bool IsHyphen(int staff, const CRect& rect, int mark) const
    {
        const bool isAbove = IsOneOf(mark, {NoteMark::TenutoAbove});
        const int upper = isAbove ? staff - 1 : staff;
        return (isAbove || IsOneOf(mark, {NoteMark::TenutoBelow})) &&
               (LiesInRowOfVerse(page, rect.Center()) || (upper >= 0 && IsOneOfHyphens(page, upper, rect)));
    }

    /// Who sees only the middle of a mordent takes it for a dot.
    static bool IsDotInMordent(const CLocStem& stem, int mark)
    {
        constexpr std::uint32_t Mordents[] = {NoteMark::MordentAbove, NoteMark::MordentBelow,
                                              NoteMark::InvertedMordentAbove, NoteMark::InvertedMordentBelow};
        return std::any_of(std::begin(Mordents), std::end(Mordents), [&](std::uint32_t mordent) {
            return stem.marks & mordent && MarkIndex(mordent) != mark &&
                   MostlyLiesIn(stem.markRects[mark], stem.markRects[MarkIndex(mordent)]);
        });
    }

    const CLocMgrSet& page;
    std::vector<CRect> texts;
    std::vector<CRect> letters; ///< of dynamics, which have no dots, and whose "m" looks like a mordent
};

// Dynamics and trills that are letters of a word

/// Such as "ge" at the end of a verse. An engine makes "cp" of an old trill, but no vowel.
bool IsSyllableWithoutTrill(const CString& word)
{
    const std::string text = word.ToStdString();
    return text.find_first_of(Vowels) != std::string::npos && text.size() > 1 &&
           text.find_first_not_of(NeverReadFromTrill) == std::string::npos;
}

/// Whether it is what an engine makes of a trill, or of several in a row.
bool IsMisreadTrill(const SymbolResult& word, const CLocMgr& trills)
{
    if (IsSyllableWithoutTrill(word.Recognized))
        return false;
    int covered = 0, count = 0;
    for (int i = 0; i < trills.GetCount(); ++i)
        if (CRect common = trills.GetAt(i).rect;
            common.IntersectWith(word.rect) && 2 * common.Height() >= word.rect.Height())
            covered += common.Width(), ++count;
    return CountLetters(word.Recognized) <= LongestMisreadTrill * count &&
           PerMille(covered, word.rect.Width()) >= LeastCoverOfTrill;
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

bool StandsAboveStaff(const CLocMgrSet& page, const CRect& word)
{
    const StaffLocData* const staff = page.NearestStaff(word);
    return staff != nullptr && word.bottom <= staff->context.LinesAt(word.Center().x).OuterTop();
}

/// As in "F sharp major" over an exercise. No dynamic is followed by these.
bool BeginsNameOfKey(const LineResult& line, size_t index)
{
    if (CountLetters(line[index].Recognized) != 1 || index + 1 == line.size())
        return false;
    const std::string next = line[index + 1].Recognized.ToStdString();
    return std::any_of(std::begin(WordsBehindKey), std::end(WordsBehindKey),
                       [&](std::string_view word) { return next.size() > 1 && next.substr(1) == word.substr(1); });
}

/// What its line says of a word.
struct KindOfLine
{
    KindOfLine(const CLocMgrSet& page, const LineResult& line)
        : isOfTitle(IsLineOfTitle(page, line)), areButtons(NamesBassButtons(page, line))
    {
        const auto misread = std::count_if(line.begin(), line.end(),
                                           [&](const SymbolResult& word) { return IsMisreadTrill(word, page.trills); });
        isSung = ReadsLikeVerse(line) && 2 * misread <= int(line.size()); // a row of trills reads like one, too
        isText = isSung || AreSurelyChords(line);
    }

    const bool isOfTitle, areButtons;
    bool isSung, isText;
};

/// How well a word is known to be one, where a dynamic or a trill has been found as well.
struct WordOrDynamic
{
    WordOrDynamic(const CLocMgrSet& page, const LineResult& line, size_t index, const KindOfLine& kind, bool hasChords)
        : word(line[index]), letters(CountLettersWithAccented(word.Recognized))
    {
        const CString& text = word.Recognized;
        isChord = hasChords && text.FindAnyOf(ChordRootsAsRead) == 0 && IsChordName(text) &&
                  StandsAboveStaff(page, word.rect);
        const bool isTextHere =
            isChord || kind.isOfTitle || kind.areButtons || IsInitial(line, index) || BeginsNameOfKey(line, index);
        isSure = isTextHere || (kind.isText && (letters > 1 || IsChordName(text)) && LookupExpression(text) == nullptr);

        const bool hasVowel = text.FindAnyOf(Vowels) >= 0;
        const bool isSpelt = letters > 1 && hasVowel && !word.SureLetters.IsEmpty() && // "of"
                             word.SureLetters.FindAnyOf(" ") < 0;
        const bool isLongEnough = IsLong() || (letters == ShortestKnownWord - 1 && hasVowel); // "più"
        isKnown = isTextHere || ((isLongEnough || isSpelt) && IsInAnyWordList(text.ToStdString()));
        isSpeltAndKnown = isSpelt && isKnown;
    }

    bool IsLong() const { return letters >= ShortestKnownWord; }

    bool IsNone(const CDynamicSymbol& mark, const CDynamicSymbol& fp) const
    {
        return &mark == &fp ? isChord : isSure || isSpeltAndKnown || letters > mark.Letters() + SpareLetters;
    }

    /// One that was read letter by letter is surer than one that only has its shape.
    bool HasLetter(const CLocMgr::TLocMgrData& found) const
    {
        return found.value != CDynamicSymbol::ReadByLetters
                   ? RectsOverlap(found.rect, word.rect)
                   : (isKnown || (IsLong() && IsLetterOf(word, found.rect))) && MostlyLiesIn(found.rect, word.rect);
    }

    const SymbolResult& word;
    const int letters;
    bool isChord;         ///< above a staff, and the page has others
    bool isSure;          ///< by its place, or by its line
    bool isKnown;         ///< by its place, or by a dictionary
    bool isSpeltAndKnown; ///< The networks are sure of its letters, too.
};

void DropTrillsOn(const SymbolResult& word, CLocMgr& trills)
{
    trills.RemoveIf([&](const CLocMgr::TLocMgrData& trill) { // Fingers close above it are no part of it.
        const int shared = VerticalOverlap(RectToXYWH(trill.rect), RectToXYWH(word.rect));
        return RectsOverlap(trill.rect, word.rect) && 2 * shared >= std::min(trill.rect.Height(), word.rect.Height());
    });
}

// Words that are signs

/// Which the eraser still has.
int InkOfLaterSignsIn(const CLocMgrSet& page, const CRect& word)
{
    // The engine reads a dynamic and the hairpin behind it as one word.
    const bool hasDynamic = std::any_of(page.dynamics.all.begin(), page.dynamics.all.end(),
                                        [&](const CDynamicSymbol* kind) { return kind->Overlaps(RectToXYWH(word)); });
    const CRunLengthImage& erased = page.eraser.Runs();
    int ink = 0;
    for (int i = 0; i < page.trills.GetCount(); ++i)
        if (CRect common = page.trills.GetAt(i).rect; common.IntersectWith(word))
            ink += erased.BlackCount(common);
    std::vector<bool> isAtArc(word.Width());
    for (const CArcheInfo& arc : page.longSymbols.Arcs()) {
        CRect common = arc.innerRect;
        if (!common.IntersectWith(word))
            continue;
        if (!arc.IsHairpin())
            std::fill_n(isAtArc.begin() + common.left - word.left, common.Width(), true);
        else if (hasDynamic)
            ink += erased.BlackCount(common);
    }
    // Unlike letters, an arc has one thin piece in each column.
    const int thickest = page.NearestStaff(word)->context.Space() / 2;
    for (int x = word.left; x < word.right; ++x) {
        int pieces = 0, inkOfColumn = 0;
        if (isAtArc[x - word.left])
            erased.ForEachBlackRunOfColumn(x, word.top, word.bottom,
                                           [&](const Run& run) { ++pieces, inkOfColumn += run.Length(); });
        ink += pieces == 1 && inkOfColumn <= thickest ? inkOfColumn : 0;
    }
    return ink;
}

} // namespace

void DropMarksInText(CLocMgrSet& page)
{
    const PiecesOfText pieces(page);
    for (const auto& staff : page.EachStaff())
        for (CLocStem& stem : staff->stems)
            for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
                if (stem.marks >> mark & 1 && pieces.Hold(stem, mark, staff->staffIndex))
                    stem.marks &= ~(1U << mark), stem.UpdateBoundRect();
}

void DropDynamicsInWords(CLocMgrSet& page)
{
    bool isChanged = false; // the erased page
    const bool hasChords = HasChords(page);
    for (const LineResult& line : page.TextLines()) {
        const KindOfLine kind(page, line);
        for (size_t i = 0; i < line.size(); ++i) {
            const WordOrDynamic word(page, line, i, kind, hasChords);
            const auto isLetter = [&](const CLocMgr::TLocMgrData& found) {
                if (!word.HasLetter(found))
                    return false;
                page.eraser.RestoreRect(found.rect);
                return isChanged = true;
            };
            for (CDynamicSymbol* const mark : page.dynamics.all)
                if (word.IsNone(*mark, page.dynamics.fp))
                    mark->RemoveIf(isLetter);
            if (!MayBeTrill(line[i], page.trills) ||
                (word.isSure && kind.isSung)) // a row of trills reads like chords in C
                DropTrillsOn(line[i], page.trills);
        }
    }
    page.trills.RemoveIf([&](const CLocMgr::TLocMgrData& trill) { // the letters of "8va"
        return page.octaveLines.Overlaps(RectToXYWH(trill.rect));
    });
    for (const CEnding& ending : page.longSymbols.Endings()) // a 2 and the letter behind it look like an f
        for (CDynamicSymbol* const mark : page.dynamics.all)
            mark->RemoveIf([&](const CLocMgr::TLocMgrData& found) {
                return found.value != CDynamicSymbol::ReadByLetters && RectsOverlap(found.rect, ending.numbersRect);
            });
    if (isChanged)
        page.eraser.RebuildRuns();
}

bool IsWordOfSigns(const CLocMgrSet& page, const CRect& word)
{
    const int ownInk = page.eraser.Runs().BlackCount(word) - InkOfLaterSignsIn(page, word);
    return page.trills.IsCovered(RectToXYWH(word), LeastCoverOfTrill) ||
           PerMille(ownInk, page.UnerasedImage().BlackCount(word)) < LeastInkOfWord;
}

void DropWordsOfSigns(CLocMgrSet& page)
{
    if (page.textEngine == nullptr)
        return;
    // Whole notes, dots and staccatos have been found since the others were erased.
    for (const auto& staff : page.EachStaff())
        EraseNotesWithMarks(*staff, page.eraser);
    page.eraser.RebuildRuns();
    std::vector<LineResult>& lines = page.textEngine->LineResults();
    for (LineResult& line : lines) {
        const bool areChords = AreSurelyChords(line);
        const auto isHook = [&](const CRect& word) { // which reads like a 1
            return word.Width() < word.Height() && page.longPedals.HasHookAt(word);
        };
        const auto isSign = [&](const SymbolResult& word) {
            return !(areChords && IsAltered(word) && IsChordName(word.Recognized)) &&
                   (IsMisreadTrill(word, page.trills) || isHook(word.rect) || IsWordOfSigns(page, word.rect));
        };
        const auto signs = std::stable_partition(line.begin(), line.end(), std::not_fn(isSign));
        for (auto word = signs; word != line.end(); ++word)
            page.trash.AddRect(page.NearestStaff(word->rect)->staffIndex, word->rect);
        // Otherwise they could come back from the second reading, joined to what stands beside them.
        line.erase(signs, line.end());
    }
    lines.erase(std::remove_if(lines.begin(), lines.end(), [](const LineResult& line) { return line.empty(); }),
                lines.end());
}

} // namespace vx
