#include "Recognition/marks/DynamicSpotter.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <climits>
#include <cmath>
#include <cstring>
#include <string>

namespace vx {

namespace {

// In spaces
constexpr double WindowSide = 3;                                  // what the network sees at once
constexpr double WindowStep = 0.2, RowStep = 0.3, GridStep = 0.4; // from one of its places to the next
constexpr double ShortestGlyph = 0.7, TallestGlyph = 4.5, WidestGlyph = 9, TallestStem = 6, ShortestF = 1.65;
constexpr int LeastInkOfStem = 85;                  // per cent
constexpr double NarrowestLetter = 0.75;            // from one middle to the next of the same kind
constexpr double NarrowestGap = 0.5;                // from one middle to the next of another kind
constexpr double FarthestLetter = 2;                // from one middle to the next
constexpr double WidestGap = 0.5;                   // between two letters
constexpr double ReachOfNeighbour = 0.4;            // into the mark beside one
constexpr double HalfLetter = 0.9, WidestEnd = 1.2; // from the middle of the first or last letter
constexpr double LongestTailOfF = 1.4;              // likewise, on either side
constexpr double BaselineOfF = 0.65;                // from its top, in its height
constexpr double ThinnestEnd = 0.25;                // of the ink in the first and last row of a letter
constexpr double ShortestFreeStem = 1.5;            // outside the heads of a chord
constexpr double ShortestStem = 2.5;                // of a single note
constexpr double WidestStem = 0.4;                  // likewise; the strokes of letters are thicker
constexpr double LeastDepthOfStem = 0.4;            // of the height of its heads
constexpr double TopOfArm = 0.28, TopOfFoot = 0.48, BottomOfFoot = 0.68; // of an r, in the height of the f behind it
constexpr double ThinnestFoot = 0.15, WidestFoot = 0.5;                  // of that r
constexpr double LeastGapBeforeF = 0.3, RoomBeforeR = 0.5;               // on both of its sides
constexpr double LeastSlopeOfS = 0.4;                                    // an s leans where an r stands upright
constexpr double WidestStroke = 0.7; // in a row of a slur's end; the bar of an f is wider
constexpr int LeastRowsOfFoot = 80;  // per cent
constexpr int FarthestMark = 10;     // from the staff; letters beyond are those of a title

constexpr float SureWeight = 1.6F, PossibleWeight = 0.8F; // about 1 for each window in which a letter was plain

struct Letter
{
    char character = 0;
    double x = 0; ///< of its middle
    float weight = 0;
};
using Letters = std::vector<Letter>;

float WeightOf(const Letters& letters)
{
    float sum = 0;
    for (const Letter& letter : letters)
        sum += letter.weight;
    return sum;
}

std::string TextOf(const Letters& letters)
{
    std::string text;
    for (const Letter& letter : letters)
        text += letter.character;
    return text;
}

std::string WithoutDoubles(std::string letters)
{
    letters.erase(std::unique(letters.begin(), letters.end()), letters.end());
    return letters;
}

/// Whether it is ppp or the like.
bool IsRow(const std::string& letters) { return !letters.empty() && WithoutDoubles(letters).size() == 1; }

class DynamicSpotter
{
public:
    DynamicSpotter(const StaveParams& staff, const trevakin::Trevakin& engine, const DynamicSymbols& kinds)
        : image(*staff.image), staff(staff), engine(engine), kinds(kinds), s(staff.Space())
    {}

    /// The mark that a glyph is a part of.
    SpottedDynamic MarkAt(const CRect& glyph) const
    {
        SpottedDynamic mark{glyph};
        if (!MayHoldLetter(glyph))
            return mark;
        int row = 0;
        float most = 0;
        for (double y = glyph.top + 0.3 * s; y < glyph.bottom; y += RowStep * s)
            if (const float weight = WeightOf(LettersAlong(int(y), glyph.left, glyph.right)); weight > most)
                most = weight, row = int(y);
        if (most < SureWeight)
            return mark;
        Letters letters = WholeMark(row, glyph);
        ReadLetterBeforeF(letters, row);
        ReadHiddenP(letters, row);
        const Span columns = KeepMarkAt(glyph, letters);
        mark.letters = TextOf(letters);
        if (letters.empty())
            return mark;
        const Span edge{int(letters.front().x - FarthestLetter * s), int(letters.front().x)};
        mark.isOnBarline = CountBarlines(edge, row) > 0;
        mark.rect = InkOf(letters, row);
        mark.rect.left = std::max(mark.rect.left, columns.first);
        mark.rect.right = std::min(mark.rect.right, columns.end);
        if (letters.size() > 1 && IsRow(mark.letters))
            mark.letters = std::string(CountLetters(letters, row, mark.rect.bottom), mark.letters[0]);
        else if (mark.isOnBarline && mark.letters == "fz" && HasHiddenS(letters[0], row))
            mark.letters = "sfz";
        return mark;
    }

    /// The one whose middle is there; 0 for none. The margin says how plain it is.
    char LetterAt(int x, int y, float& margin) const
    {
        const int side = int(std::lround(WindowSide * s));
        if (image.BlackCount(image.Clipped({x - s / 3, y - s / 2, x + s / 3, y + s / 2})) == 0)
            return 0;
        const trevakin::SymbolData answer = engine.RecognizeDynamicLetter({x - side / 2, y - side / 2, side, side});
        margin = answer.margin;
        return trevakin::IsLetterCode(answer.code) ? char(answer.code + 31) : 0;
    }

    /// A first look at few places: most glyphs are something else.
    bool MayHoldLetter(const CRect& glyph) const
    {
        const int step = std::max(1, int(GridStep * s));
        for (int y = glyph.top + s / 3; y < glyph.bottom; y += step)
            for (int x = glyph.left + std::min(s / 2, glyph.Width() / 2); x <= glyph.right; x += step)
                if (float margin = 0; LetterAt(x, y, margin) != 0)
                    return true;
        return false;
    }

private:
    /// The windows of equal letters flow into each other. But through its lower half an f has one stroke, and a p below
    /// its bowl. 0 for something else, such as a chord on ledger lines. A barline may have hidden the first one.
    int CountLetters(const Letters& letters, int row, int bottom) const
    {
        const bool isP = letters[0].character == 'p';
        const int left = int(letters.front().x - (IsCrossed(letters.front(), row) ? FarthestLetter : HalfLetter) * s),
                  right = int(letters.back().x + HalfLetter * s);
        const int first = isP ? bottom - s / 2 : row - s / 4, last = isP ? bottom - s / 5 : row + s / 2;
        std::vector<int> counts;
        for (int y = first; y <= last; ++y) {
            std::vector<int> strokes;
            image.ForEachBlackRunOfRow(y, left, right, [&](const Run& run) {
                if (!IsBarline(run, y))
                    strokes.push_back(run.Length());
            });
            const int widest = strokes.empty() ? 0 : *std::max_element(strokes.begin(), strokes.end());
            // A slur that passes through the mark is thinner.
            counts.push_back(
                int(std::count_if(strokes.begin(), strokes.end(), [&](int width) { return 2 * width > widest; })));
        }
        std::sort(counts.begin(), counts.end());
        const int median = counts[counts.size() / 2];
        return 2 * std::count(counts.begin(), counts.end(), median) >= int(counts.size()) ? median : 0;
    }

    /// The wide marks of two close notes may touch. Then only the letters of the one that holds the glyph stay. Returns
    /// the columns that are left to it.
    Span KeepMarkAt(const CRect& glyph, Letters& letters) const
    {
        const Span all{0, image.Width()};
        const auto isMark = [&](const std::string& text) {
            return kinds.Find(IsRow(text) ? text.substr(0, 1) : text) != nullptr;
        };
        const std::string text = TextOf(letters);
        if (isMark(text) || (text.size() <= WithoutDoubles(text).size() + 1 && isMark(WithoutDoubles(text))))
            return all;
        for (size_t i = 1; i < text.size(); ++i)
            if (isMark(text.substr(0, i)) && isMark(text.substr(i))) {
                const int border = int(letters[i - 1].x + letters[i].x) / 2;
                const bool isFirst = glyph.Center().x < border;
                letters = isFirst ? Letters(letters.begin(), letters.begin() + i)
                                  : Letters(letters.begin() + i, letters.end());
                return isFirst ? Span{0, border} : Span{border, image.Width()};
            }
        return all;
    }

    /// Between joined staves, a barline may pass through the mark.
    bool IsInBarline(int x, int y) const
    {
        const Run run = image.ColumnRunAt(x, y);
        return run.black && run.Length() > TallestGlyph * s;
    }

    bool IsBarline(const Run& stroke, int y) const
    {
        return stroke.Length() <= sizes::WidestBarline * s && IsInBarline(stroke.Middle(), y);
    }

    /// Whether a barline passes through the first letter, or through one before it, and leaves ink on its other side.
    bool IsCrossed(const Letter& first, int row) const
    {
        int barline = int(first.x - FarthestLetter * s);
        if (IsInBarline(barline, row)) // behind a thick one there is room
            return false;
        while (barline < first.x && !IsInBarline(barline, row))
            ++barline;
        int rows = 0;
        for (int y = row - s; barline < first.x && y < row + s; ++y)
            rows += barline - image.RowRunAt(barline, y).start > s / 5;
        return rows >= std::max(2, s / 8);
    }

    /// Whether there is ink beside a barline where an s before that f would have its middle.
    bool HasHiddenS(const Letter& f, int row) const
    {
        const CRect place = image.Clipped({int(f.x - 1.5 * s), row - s / 3, int(f.x - 0.7 * s), row + s / 3});
        int ink = 0;
        for (int x = place.left; x < place.right; ++x)
            ink += IsInBarline(x, row) ? 0 : image.ColumnBlackCount(x, place.top, place.bottom);
        return ink > 0;
    }

    /// How many columns belong to one.
    int CountBarlines(Span columns, int y) const
    {
        int count = 0;
        for (int x = columns.first; x < columns.end; ++x)
            count += IsInBarline(x, y);
        return count;
    }

    /// Those that have their middles in these columns.
    Letters LettersAlong(int y, int left, int right) const
    {
        Letters letters;
        Letter current;
        const auto finish = [&] {
            const bool isClose = !letters.empty() && current.x - letters.back().x < NarrowestGap * s;
            if (isClose && current.character == letters.back().character) { // a slanted one shows twice
                letters.back().weight += current.weight;
                current = {};
                return;
            }
            // Where two letters meet, a third may seem to stand.
            const bool isBetween = isClose && 2 * current.weight < letters.back().weight;
            if (current.weight >= PossibleWeight && !isBetween)
                letters.push_back(current);
            current = {};
        };
        for (double place = left; place <= right; place += std::max(WindowStep * s, 1.0)) {
            float margin = 0;
            const char character = LetterAt(int(place), y, margin);
            if (character != current.character || (current.weight > 0 && place - current.x > NarrowestLetter * s))
                finish();
            if (character == 0)
                continue;
            current.character = character;
            current.x = (current.x * current.weight + place * margin) / (current.weight + margin);
            current.weight += margin;
        }
        finish();
        return letters;
    }

    bool AreOfOneMark(const Letter& left, const Letter& right, int y) const
    {
        if (right.x - left.x > FarthestLetter * s)
            return false;
        const Profile ink = image.Columns({int(left.x), y - s / 2, int(right.x) + 1, y + s / 2});
        int gap = 0, widest = 0;
        for (int x = 0; x < ink.Size(); ++x)
            widest = std::max(widest, gap = ink[x] == 0 ? gap + 1 : 0);
        return widest <= WidestGap * s;
    }

    /// The last inked column before a gap that no mark has.
    int EndOfInk(int x, int y, int direction) const
    {
        const int limit = x + int(direction * WidestGlyph * s);
        int end = x;
        for (int gap = 0; gap <= WidestGap * s && x != limit; ++gap)
            if (x += direction; image.ColumnBlackCount(x, y - s / 2, y + s / 2) > 0)
                end = x, gap = 0;
        return end;
    }

    /// The network takes the r of "rf" for another small letter, or for none, and does not know the s of old fonts.
    void ReadLetterBeforeF(Letters& letters, int row) const
    {
        const size_t f = !letters.empty() && std::strchr("sm", letters[0].character) != nullptr ? 1 : 0;
        if (letters.size() <= f || letters[f].character != 'f')
            return;
        const CRect body = InkOf({letters[f]}, row);
        const Span rows{body.top + int(TopOfFoot * body.Height()), body.top + int(BottomOfFoot * body.Height())};
        const Foot foot = FootBefore(int(letters[f].x), rows);
        const int middle = (foot.last.first + foot.last.end) / 2;
        float margin = 0;
        if (foot.last.IsEmpty() || LetterAt(middle, row, margin) == 'f') // of another mark close before this one
            return;
        if (foot.Slope() >= LeastSlopeOfS) {
            if (f == 0)
                letters.insert(letters.begin(), {'s', double(middle), SureWeight});
            return;
        }
        int armEnd = 0;
        for (int y = body.top + int(TopOfArm * body.Height()); y < rows.first; ++y)
            if (const Run arm = image.RowRunAt(middle + s / 5, y); arm.black)
                armEnd = std::max(armEnd, arm.end);
        if (foot.Slope() > 0 || foot.gap < LeastGapBeforeF * s || armEnd < foot.last.end + s / 3)
            return;
        if (f == 0)
            letters.insert(letters.begin(), Letter());
        letters[0] = {'r', double(middle), SureWeight};
    }

    /// The end of a barline close above hides the first p of "ppp" from the network. Its stem shows below the bowls.
    void ReadHiddenP(Letters& letters, int row) const
    {
        if (letters.size() < 2 || letters[0].character != 'p' || letters[1].character != 'p')
            return;
        const int pitch = int(letters[1].x - letters[0].x), bottom = InkOf(letters, row).bottom;
        const auto stemLeftOf = [&](double x, int y) {
            Run stem;
            image.ForEachBlackRunOfRow(y, int(x) - s, int(x), [&](const Run& run) {
                if (run.Length() <= WidestFoot * s && run.Length() > stem.Length())
                    stem = run;
            });
            return stem;
        };
        int rows = 0, alike = 0;
        for (int y = bottom - s / 2; y <= bottom - s / 5; ++y, ++rows) {
            const Run own = stemLeftOf(letters[0].x, y), hidden = stemLeftOf(letters[0].x - pitch, y);
            alike += own.black && hidden.black && 3 * hidden.Length() >= 2 * own.Length() &&
                     std::abs(own.start - hidden.start - pitch) <= s / 5;
        }
        if (100 * alike >= LeastRowsOfFoot * rows)
            letters.insert(letters.begin(), {'p', letters[0].x - pitch, SureWeight});
    }

    /// The columns of a stroke in the first and the last of some rows.
    struct Foot
    {
        Span first, last;
        int rows = 0;
        int gap = INT_MAX; ///< before the f, where it is narrowest

        double Slope() const
        {
            return double(last.first - first.first) / std::max(1, rows - 1);
        } ///< above 0 to the right
    };

    /// Below its arm, an r is a single stroke. So is the middle of an s, which runs to the right.
    Foot FootBefore(int f, Span rows) const
    {
        Foot foot;
        for (int y = rows.first; y < rows.end; ++y) {
            Run stem = image.RowRunAt(f, y);
            if (!stem.black) // it leans
                stem = image.RowRunAt(f - stem.start < stem.end - f ? stem.start - 1 : stem.end, y);
            const Run gap = image.RowRunAt(stem.start - 1, y), stroke = image.RowRunAt(gap.start - 1, y),
                      before = image.RowRunAt(stroke.start - 1, y);
            if (stroke.black && gap.Length() <= FarthestLetter * s && stroke.Length() >= ThinnestFoot * s &&
                stroke.Length() <= WidestFoot * s && before.Length() >= RoomBeforeR * s && !IsBarline(stroke, y) &&
                (foot.rows == 0 || (stroke.start <= foot.last.end && stroke.end >= foot.last.first))) {
                foot.last = {stroke.start, stroke.end};
                foot.gap = std::min(foot.gap, gap.Length());
                foot.first = foot.rows++ == 0 ? foot.last : foot.first;
            }
        }
        return 100 * foot.rows >= LeastRowsOfFoot * rows.Length() ? foot : Foot();
    }

    /// With the letters on both sides that stand close enough.
    Letters WholeMark(int y, const CRect& glyph) const
    {
        const Letters all = LettersAlong(y, EndOfInk(glyph.left, y, -1), EndOfInk(glyph.right, y, +1));
        const auto isInGlyph = [&](const Letter& letter) {
            return letter.x >= glyph.left - s / 4 && letter.x <= glyph.right + s / 4;
        };
        auto first = std::find_if(all.begin(), all.end(), isInGlyph), end = first;
        if (first == all.end())
            return {};
        while (first != all.begin() && AreOfOneMark(*(first - 1), *first, y))
            --first;
        do
            ++end;
        while (end != all.end() && AreOfOneMark(*(end - 1), *end, y));
        return {first, end};
    }

    CRect InkOf(const Letters& letters, int y) const
    {
        const auto reachOf = [&](const Letter& end) {
            return int((end.character == 'f' ? LongestTailOfF : WidestEnd) * s);
        };
        const int first = int(letters.front().x), last = int(letters.back().x);
        CRect box = image.Clipped(
            {first - reachOf(letters.front()), int(y - 1.7 * s), last + reachOf(letters.back()), int(y + 1.7 * s)});
        // A stem may touch the mark, from above or from below.
        const int middle = y - box.top;
        const Span core{first - 2 * s / 3, last + 2 * s / 3};
        const Span rows =
            image.Rows({core.first, box.top, core.end, box.bottom})
                .Widened({middle, middle + 1}, std::max(2, int(ThinnestEnd * s)) + CountBarlines(core, y));
        box = {box.left, box.top + rows.first, box.right, box.top + rows.end};
        // The bowl of a worn p has come loose from its stem. The arm of an f is thin where it turns down.
        const int arm = int(ThinnestEnd * s);
        const Profile ink = image.Columns(image.Clipped({box.left, box.top - arm, box.right, box.bottom}));
        Span columns = ink.Widened({first - s / 3 - box.left, last + 1 + s / 3 - box.left}, 1);
        while (!columns.IsEmpty() && ink[columns.first] == 0)
            ++columns.first;
        while (!columns.IsEmpty() && ink[columns.end - 1] == 0)
            --columns.end;
        return {box.left + columns.first, box.top, box.left + columns.end, box.bottom};
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const trevakin::Trevakin& engine;
    const DynamicSymbols& kinds;
    const int s;
};

/// The steep end of a slur looks like an f, but no bar crosses it.
bool IsPlainStroke(const CRunLengthImage& image, const CRect& mark, int s)
{
    return image.Rows(mark).max < WidestStroke * s;
}

/// The flag of a note looks like an f, but hangs on a stem. Barlines are longer.
bool HangsOnStem(const CRunLengthImage& image, const CRect& mark, int s)
{
    const int top = mark.top - s, bottom = mark.Center().y;
    for (int x = mark.left; x < mark.right; ++x)
        if (100 * image.ColumnBlackCount(x, top, bottom) >= LeastInkOfStem * (bottom - top) &&
            image.ColumnRunAt(x, mark.top - s / 2).Length() <= TallestStem * s)
            return true;
    return false;
}

/// Close heads on ledger lines look like letters. Their stem ends deep among them, and not where a letter begins. So
/// may a worn barline between the staves.
bool HoldsEndOfStem(const CLocMgrSet& set, const CRect& mark, int s)
{
    const int depth = int(LeastDepthOfStem * mark.Height()), freeEnd = int(ShortestFreeStem * s);
    const auto endsInside = [&](int x, int y) {
        const Run run = set.Image().ColumnRunAt(x, y);
        const bool fromAbove = run.start <= mark.top - freeEnd && run.end <= mark.bottom + 1,
                   fromBelow = run.end >= mark.bottom + freeEnd && run.start >= mark.top - 1;
        return run.black && (fromAbove || fromBelow) && !set.barlines.Overlaps({x - 1, run.start, 3, run.Length()});
    };
    for (int x = mark.left; x < mark.right; ++x)
        if (endsInside(x, mark.top + depth) || endsInside(x, mark.bottom - 1 - depth))
            return true;
    return false;
}

/// A half note above the staff, with its ledger line and its dot, looks like "mf". But its stem is upright, and thin
/// where it ends.
bool HoldsWholeStem(const CRunLengthImage& image, const CRect& mark, int s)
{
    const auto isThin = [&](int x, int from, int to) {
        for (int y = from; y < to; ++y)
            if (image.RowRunAt(x, y).Length() > WidestStem * s)
                return false;
        return true;
    };
    for (int x = mark.left; x < mark.right; ++x)
        if (const Run run = image.ColumnRunAt(x, mark.Center().y);
            run.black && run.Length() >= ShortestStem * s && run.start >= mark.top - 1 && run.end <= mark.bottom + 1 &&
            (isThin(x, run.start, run.start + s) || isThin(x, run.end - s, run.end)))
            return true;
    return false;
}

/// Where the other letters of its word would be. Below stand fingers, too.
CRect AboveBaseline(const SpottedDynamic& mark)
{
    CRect rect = mark.rect;
    if (mark.letters.find('f') != std::string::npos)
        rect.bottom = rect.top + int(BaselineOfF * rect.Height());
    return rect;
}

/// The end of an f that reaches far to the left is no letter before it.
CRect WithoutTail(const SpottedDynamic& mark) { return mark.letters[0] == 'f' ? AboveBaseline(mark) : mark.rect; }

bool StandsFarFromStaff(const StaveParams& staff, const CRect& glyph)
{
    const StaffSegment lines = staff.LinesAt(glyph.Center().x);
    return std::max(lines.Top() - glyph.bottom, glyph.top - lines.Bottom()) > FarthestMark * staff.Space();
}

/// The dynamics of a page that the letters have shown. Some are no such marks.
class SpottedMarks
{
public:
    SpottedMarks(CLocMgrSet& set, std::vector<SpottedDynamic> spotted)
        : set(set), marks(std::move(spotted)), trillTest(set)
    {
        // Each letter of a mark may be a glyph. From the last one, a first one that stands on a barline is hard to see.
        std::stable_sort(marks.begin(), marks.end(), [&](const SpottedDynamic& a, const SpottedDynamic& b) {
            return CountLetters(a) > CountLetters(b);
        });
    }

    void TakeAll()
    {
        std::vector<CRect> taken;
        for (const SpottedDynamic& mark : marks) {
            const auto holdsGlyph = [&](const CRect& other) { return RectsOverlap(other, mark.glyph); };
            CDynamicSymbol* kind = set.dynamics.Find(mark.letters);
            if (kind == nullptr) // a slanted letter may show twice
                kind = set.dynamics.Find(WithoutDoubles(mark.letters));
            if (kind == nullptr || std::any_of(taken.begin(), taken.end(), holdsGlyph) || IsPieceOfNoteOrSlur(mark) ||
                IsPartOfWord(mark) || TakeAsTrill(mark.rect))
                continue;
            for (CDynamicSymbol* const other : set.dynamics.all)
                other->RemoveIf([&](const CLocMgr::TLocMgrData& before) {
                    return before.value == CDynamicSymbol::ReadByLetters ? MostlyOverlaps(before.rect, mark.rect)
                                                                         : RectsOverlap(before.rect, mark.rect);
                });
            kind->Add(set.NearestStaff(mark.glyph)->staffIndex, mark.rect, CDynamicSymbol::ReadByLetters);
            taken.push_back(mark.rect);
        }
        DropTrillsAndStems();
    }

private:
    size_t CountLetters(const SpottedDynamic& mark) const
    {
        return set.dynamics.Find(mark.letters) != nullptr ? mark.letters.size() : 0;
    }

    bool IsPieceOfNoteOrSlur(const SpottedDynamic& mark) const
    {
        const int s = set.NearestStaff(mark.glyph)->context.Space();
        const bool isStunted = mark.letters.find('f') != std::string::npos && mark.rect.Height() < ShortestF * s;
        return isStunted || (mark.letters == "f" &&
                             (HangsOnStem(set.Image(), mark.rect, s) || IsPlainStroke(set.Image(), mark.rect, s)));
    }

    bool IsPartOfWord(const SpottedDynamic& mark) const
    {
        StaveParams printed = set.NearestStaff(mark.glyph)->context;
        printed.image = &set.UnerasedImage(); // Other letters of its word may have been taken for notes, and erased.
        const int reach = int(ReachOfNeighbour * printed.Space());
        return (!mark.isOnBarline && HasLetterBefore(printed, WithoutTail(mark)) &&
                !IsOfOtherMark(mark.rect.left - reach, mark)) ||
               (HasLetterBehind(printed, AboveBaseline(mark)) && !IsOfOtherMark(mark.rect.right + reach, mark));
    }

    /// Whether the letter at x, beside the mark, belongs to another one.
    bool IsOfOtherMark(int x, const SpottedDynamic& mark) const
    {
        return std::any_of(marks.begin(), marks.end(), [&](const SpottedDynamic& other) {
            return CountLetters(other) > 0 && !other.rect.Contains(mark.rect.Center()) &&
                   !mark.rect.Contains(other.rect.Center()) && other.rect.left <= x && x < other.rect.right &&
                   other.rect.top < mark.rect.bottom && mark.rect.top < other.rect.bottom;
        });
    }

    /// In old print the letters tr are joined, and look like an f and a p. But a trill stands above its staff.
    bool TakeAsTrill(const CRect& mark)
    {
        const StaveParams& staff = StaffOfTrill(set, mark)->context;
        if (staff.LinesAt(mark.Center().x).Top() < mark.top)
            return false;
        const XYWHRect trill = trillTest.Run(RectToXYWH(mark));
        if (!trill.IsEmpty() && !set.trills.Overlaps(trill))
            set.trills.AddRect(StaffOfTrill(set, RectFromXYWH(trill))->staffIndex, trillTest.WithWave(trill));
        return !trill.IsEmpty();
    }

    void DropTrillsAndStems()
    {
        set.dynamics.fp.RemoveIf([&](const CLocMgr::TLocMgrData& mark) {
            return mark.value != CDynamicSymbol::ReadByLetters && TakeAsTrill(mark.rect);
        });
        for (CDynamicSymbol* const kind : set.dynamics.all)
            kind->RemoveIf([&](const CLocMgr::TLocMgrData& mark) {
                const int s = set.StaffData(mark.staff).context.Space();
                return HoldsEndOfStem(set, mark.rect, s) || HoldsWholeStem(set.Image(), mark.rect, s);
            });
    }

    CLocMgrSet& set;
    std::vector<SpottedDynamic> marks;
    const TrillTest trillTest;
};

} // namespace

std::vector<SpottedDynamic> SpotDynamics(const CLocMgrSet& set)
{
    std::vector<Rect16> glyphs = CollectCandidates(set.Image(), set.Staves(), false);
    const auto isTooTall = [&](const Rect16& glyph) {
        return glyph.Height() > TallestGlyph * set.NearestStaff(glyph)->context.Space();
    };
    glyphs.erase(std::remove_if(glyphs.begin(), glyphs.end(), isTooTall), glyphs.end());
    return SpotDynamics(set, std::move(glyphs));
}

std::vector<SpottedDynamic> SpotDynamics(const CLocMgrSet& set, std::vector<Rect16> glyphs)
{
    const auto isNone = [&](const Rect16& glyph) {
        const StaveParams& staff = set.NearestStaff(glyph)->context;
        const int s = staff.Space();
        return glyph.Height() < ShortestGlyph * s || glyph.Width() > WidestGlyph * s ||
               StandsFarFromStaff(staff, glyph) || LiesInSungWord(set, CRect(glyph).Center()) ||
               set.trash.Overlaps(RectToXYWH(glyph));
    };
    glyphs.erase(std::remove_if(glyphs.begin(), glyphs.end(), isNone), glyphs.end());
    return ShareResults(int(glyphs.size()), [&](int i) {
        set.StopIfCancelled();
        return DynamicSpotter(set.NearestStaff(glyphs[i])->context, *set.engine, set.dynamics).MarkAt(glyphs[i]);
    });
}

bool IsLetterOfDynamic(const CLocMgrSet& set, const CRect& letter)
{
    if (set.engine == nullptr)
        return false;
    float margin = 0;
    const CPoint middle = letter.Center();
    return DynamicSpotter(set.NearestStaff(letter)->context, *set.engine, set.dynamics)
               .LetterAt(middle.x, middle.y, margin) != 0;
}

bool HoldsLetterOfDynamic(const CLocMgrSet& set, const CRect& mark)
{
    return DynamicSpotter(set.NearestStaff(mark)->context, *set.engine, set.dynamics).MayHoldLetter(mark);
}

void TakeDynamics(CLocMgrSet& set, std::vector<SpottedDynamic> spotted)
{
    SpottedMarks(set, std::move(spotted)).TakeAll();
}

} // namespace vx
