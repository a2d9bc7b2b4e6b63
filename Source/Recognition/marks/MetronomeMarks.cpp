#include "Recognition/marks/MetronomeMarks.h"

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/page/RegionFill.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double ShortestStem = 0.9;
constexpr double SmallestDot = 0.15;
constexpr double NarrowestFlag = 0.3;
constexpr int WidestGapBetweenWords = 3; // with the bracket before the note

constexpr int ShortestWord = 3; // letters

constexpr double WidestDigit = 0.8;                    // of its height
constexpr double UsualDigit = 0.74, RoomOfDigit = 0.2; // the same with the room around it, and of that

constexpr int SlowestTempo = 20, FastestTempo = 400;

/// -1 for a character that is none, nor what the engine takes a lone one for.
int DigitOf(char character)
{
    constexpr std::pair<char, int> Misreadings[] = {{'I', 1}, {'l', 1}, {'O', 0}, {'o', 0}, {'S', 5}, {'B', 8}};
    for (const auto& [letter, digit] : Misreadings)
        if (character == letter)
            return digit;
    return character >= '0' && character <= '9' ? character - '0' : -1;
}

/// A beat of a metronome mark.
struct Beat
{
    int unit = 0; ///< a duration code
    int dots = 0;
    int left = 0; ///< of its head
};

/// The part of a profile from the first to the last count that reaches the threshold.
Span InkOf(const Profile& profile, int threshold)
{
    const std::vector<Span> stretches = profile.StretchesAtLeast(threshold);
    return stretches.empty() ? Span{} : Span{stretches.front().first, stretches.back().end};
}

/// Beside the head, and no dirt.
bool IsDotOfBeat(const CRunLengthImage& image, const CRect& columns, int space)
{
    const Span rows = InkOf(image.Rows(columns), 1);
    const double smallest = SmallestDot * space;
    return image.BlackCount(columns) > std::max<double>(space / sizes::MostSpecksPerSpace, smallest * smallest) &&
           rows.first + rows.end > columns.Height();
}

/// The longest runs of neighbouring columns, each with those beside it that go on where it ends: so does a thin stem
/// that leans.
std::vector<Run> JoinedAcrossColumns(const std::vector<Run>& runs)
{
    std::vector<Run> joined = runs;
    for (size_t i = 0; i + 1 < runs.size(); ++i)
        if (const Run& a = runs[i], &b = runs[i + 1]; a.start <= b.end && b.start <= a.end)
            for (Run* run : {&joined[i], &joined[i + 1]})
                *run = {std::min({run->start, a.start, b.start}), std::max({run->end, a.end, b.end}), true};
    return joined;
}

/// Half, quarter, eighth or sixteenth, each with its stem on the right of its head.
std::optional<Beat> BeatOf(const CRunLengthImage& image, const CRect& note, int space)
{
    Beat beat;
    std::vector<Span> parts = image.Columns(note).StretchesAtLeast(1);
    for (; parts.size() > 1 && parts.back().Length() <= sizes::WidestDotInText * space; parts.pop_back()) {
        const CRect dot(note.left + parts.back().first, note.top, note.left + parts.back().end, note.bottom);
        beat.dots += IsDotOfBeat(image, dot, space);
    }
    if (parts.empty())
        return {};

    const int left = note.left + parts.back().first, right = note.left + parts.back().end;
    const auto longestAt = [&](int x) {
        Run longest;
        for (int y = note.top; y < note.bottom; ++y)
            if (const Run run = image.ColumnRunAt(x, y); run.black) {
                longest = run.Length() > longest.Length() ? run : longest;
                y = run.end;
            }
        return longest;
    };
    const auto isLonger = [](const Run& a, const Run& b) { return a.Length() < b.Length(); };
    std::vector<Run> inColumns(right - left);
    for (int x = left; x < right; ++x)
        inColumns[x - left] = longestAt(x);
    const auto tallestOf = [&](const std::vector<Run>& all) {
        return std::max_element(all.begin(), all.end(), isLonger)->Length();
    };
    const std::vector<Run> runs =
        tallestOf(inColumns) < ShortestStem * space ? JoinedAcrossColumns(inColumns) : inColumns;
    const int tallest = tallestOf(runs);
    if (tallest < ShortestStem * space)
        return {};
    // The last of the tall strokes: a bracket may stand close before the head.
    const auto isOfStem = [&](const Run& run) { return run.Length() > tallest * 2 / 3; };
    const auto stemEnd = std::find_if(runs.rbegin(), runs.rend(), isOfStem);
    const auto stemStart = std::find_if_not(stemEnd, runs.rend(), isOfStem).base();
    const Run stem = *stemStart;
    const int stemLeft = left + int(stemStart - runs.begin()), stemRight = left + int(stemEnd.base() - runs.begin());

    // Below the head may end the bracket that stands before it, and the edge of an old stem is ragged.
    const trevakin::Image ink = MakeInkImage(image, note);
    const XYWHRect glyph = RegionFill(ink).Fill({stemLeft - note.left, inColumns[stemLeft - left].start - note.top});
    const int headLeft = beat.left = note.left + glyph.x;
    const int besideStem = stemLeft - (stemLeft - headLeft) / 4; // which leans over the head where the page lies askew
    const Span headRows = InkOf(image.Rows({headLeft, note.top, besideStem, note.bottom}),
                                std::max(2, space / sizes::MostSpecksPerSpace));
    const CRect head(headLeft, note.top + headRows.first, stemLeft, note.top + headRows.end);
    CRect core = head;
    core.Shrink(head.Width() * 3 / 8, head.Height() * 3 / 8);
    if (head.Width() < space / 3 || core.IsEmpty())
        return {};
    const bool isHollow = 2 * image.BlackCount(core) < core.Width() * core.Height();
    if (right - stemRight < NarrowestFlag * space) {
        beat.unit = isHollow ? duration::Half : duration::Quarter;
        return beat;
    }
    const int beside = stemRight + (right - stemRight) / 3;
    const size_t flags = image.Rows({beside, stem.start, beside + 1, head.top}).StretchesAtLeast(1).size();
    beat.unit = flags > 1 ? duration::Sixteenth : duration::Eighth;
    return isHollow ? std::nullopt : std::optional(beat);
}

/// Digits that touch each other. All are equally wide, with the room around them, and meet where the ink is least.
std::vector<CRect> CutIntoDigits(const CRunLengthImage& image, const CRect& box)
{
    const int count = int(std::ceil(box.Width() / (UsualDigit * box.Height()) - RoomOfDigit));
    std::vector<CRect> digits{box};
    for (int i = 1; i < count; ++i) {
        const int middle = box.left + i * box.Width() / count, reach = box.Width() / count / 4;
        int cut = middle, least = INT_MAX;
        for (int x = middle - reach; x <= middle + reach; ++x)
            if (const int ink = image.BlackCount(CRect(x, box.top, x + 1, box.bottom)); ink < least)
                cut = x, least = ink;
        digits.back().right = cut;
        digits.emplace_back(cut, box.top, box.right, box.bottom);
    }
    return digits;
}

/// What the engine has read. In heavy print, it may have cut a 1 in two at its flag, or taken "11" for an n.
SymbolList ReadDigits(CLocMgrSet& set, const CRect& box)
{
    CTextOcr& reader = set.ShortReader();
    reader.RecognizeBlock(set.pageImages, box);
    const SymbolList pieces = reader.SymbolResults();
    SymbolList digits;
    const auto add = [&](const CRect& digit) {
        digits.emplace_back().rect = digit;
        if (const int number = reader.RecognizeNumber(set.pageImages, digit); number >= 0)
            digits.back().Recognized.Format("%d", number);
    };
    for (const SymbolResult& piece : pieces) {
        const CRect whole = digits.empty() ? piece.rect : BoundsOf(digits.back().rect, piece.rect);
        const bool isDigit = whole.Width() <= WidestDigit * whole.Height();
        if (!digits.empty() && isDigit && piece.rect.left - digits.back().rect.right <= 1) {
            digits.pop_back();
            add(whole);
        }
        else if (piece.rect.Width() > WidestDigit * piece.rect.Height() && 2 * piece.rect.Height() > box.Height())
            for (const CRect& digit : CutIntoDigits(set.Image(), piece.rect))
                add(digit);
        else
            digits.push_back(piece);
    }
    return digits;
}

int NumberIn(CLocMgrSet& set, const CRect& box)
{
    int number = 0;
    for (const SymbolResult& symbol : ReadDigits(set, box)) {
        const int read = DigitOf(symbol.Recognized[0]), digit = read >= 0 ? read : DigitOf(symbol.Alternative[0]);
        if (number == 0 && 3 * symbol.rect.Height() < box.Height()) // dirt
            continue;
        if (digit < 0 || number > FastestTempo)
            break; // a bracket, or the dash before the faster of two tempos
        number = 10 * number + digit;
    }
    return number;
}

/// The box of the words right before the mark, such as "Tempo di valse"; empty without any.
CRect WordsBefore(const CLocMgrSet& set, const CRect& note, int space)
{
    for (const LineResult& line : set.TextLines()) {
        CRect words;
        int start = note.left;
        for (auto word = line.rbegin(); word != line.rend(); ++word) {
            const CRect& box = word->rect;
            if (box.left >= start || box.bottom <= note.top || box.top >= note.bottom ||
                set.trash.IsCovered(RectToXYWH(box), LeastPartOfOtherSign)) // a letter in its frame
                continue;
            if (start - box.right > WidestGapBetweenWords * space)
                break;
            start = box.left;
            if (CountLetters(word->Recognized) >= ShortestWord || !words.IsEmpty())
                words = words.IsEmpty() ? box : BoundsOf(words, box);
        }
        if (!words.IsEmpty())
            return words;
    }
    return {};
}

/// A bracket may stand before the note, and where a word touches it, its head has been read as a full stop or the like.
void TakeMarkFromWords(CLocMgrSet& set, const MetronomeSigns& signs, int space)
{
    const CRect& note = signs.note;
    const auto isOfNote = [&](const SymbolResult& word) {
        const int last = word.Recognized.GetLength() - 1, reach = word.rect.right - note.left;
        return last >= 0 && std::ispunct(static_cast<unsigned char>(word.Recognized[last])) &&
               word.rect.left < note.left && word.rect.top < note.bottom && word.rect.bottom > note.top &&
               reach > (word.Recognized[last] == '(' ? -space : space / 4);
    };
    for (LineResult& line : set.textEngine->LineResults()) {
        for (SymbolResult& word : line) {
            if (word.rect.left < note.left && word.rect.right > signs.number.left && word.rect.top < note.bottom &&
                word.rect.bottom > note.top && word.Recognized.Left(1) == "(" && CountLetters(word.Recognized) == 0)
                word.Recognized.Clear(); // all of the mark, in its brackets
            while (isOfNote(word)) {
                const int last = word.Recognized.GetLength() - 1;
                word.Recognized = word.Recognized.Left(last);
                word.SureLetters = word.SureLetters.Left(last);
                word.rect.right = std::min(word.rect.right, note.left);
            }
        }
        line.erase(std::remove_if(line.begin(), line.end(),
                                  [](const SymbolResult& word) { return word.Recognized.IsEmpty(); }),
                   line.end());
    }
}

/// Above the words, and above the letter in its frame that may stand there.
CRect PlaceAbove(const CLocMgrSet& set, const CRect& words, int space)
{
    CRect place(words.left + 1, words.top - 3 * space, words.right, words.top - space);
    for (int i = 0; i < set.rehearsalMarks.GetCount(); ++i)
        if (const CRect& frame = set.rehearsalMarks.GetAt(i).rect; RectsOverlap(frame, place))
            place.Offset(0, frame.top - space - place.bottom);
    return place;
}

} // namespace

bool ReadMetronomeMark(CLocMgrSet& set, int staff, MetronomeSigns& signs)
{
    if (!set.options.text || set.SystemOfStaff(staff).first != staff)
        return false;
    const int space = set.StaffData(staff).context.Space();
    CRect& note = signs.note;
    note.bottom = std::min(note.bottom, signs.number.bottom + space / 3); // close below it may stand another
    const std::optional<Beat> beat = BeatOf(set.Image(), note, space);
    note.left = beat ? beat->left : note.left;
    const int number = beat ? NumberIn(set, signs.number) : 0;
    if (number < SlowestTempo || number > FastestTempo)
        return false;

    TakeMarkFromWords(set, signs, space);
    // Behind words it would begin a few notes too late, so it goes above them.
    const CRect words = WordsBefore(set, note, space);
    const CRect place = words.IsEmpty() ? BoundsOf(note, signs.number) : PlaceAbove(set, words, space);
    set.metronomeMarks.AddMark(staff, place, {beat->unit, beat->dots, number});
    return true;
}

} // namespace vx
