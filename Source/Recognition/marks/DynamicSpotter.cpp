#include "Recognition/marks/DynamicSpotter.h"

#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <cmath>
#include <string>

namespace vx {

namespace {

// In spaces
constexpr double WindowSide = 3, WindowStep = 0.2, RowStep = 0.3;
constexpr double ShortestGlyph = 0.7, TallestGlyph = 4.5, WidestGlyph = 9;
constexpr double NarrowestLetter = 0.75; // from one middle to the next of the same kind
constexpr double FarthestLetter = 2;     // from one middle to the next
constexpr double WidestGap = 0.35;       // between two letters
constexpr double ThinnestEnd = 0.25;     // of the ink in the first and last row of a letter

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

class DynamicSpotter
{
public:
    DynamicSpotter(const StaveParams& staff, const trevakin::Trevakin& engine)
        : image(*staff.image), staff(staff), engine(engine), s(staff.Space())
    {}

    struct Mark
    {
        std::string letters;
        CRect rect;
    };

    /// The mark that a glyph is a part of; without letters when there is none.
    Mark MarkAt(const CRect& glyph) const
    {
        int row = 0;
        float most = 0;
        for (double y = glyph.top + 0.3 * s; y < glyph.bottom; y += RowStep * s)
            if (const float weight = WeightOf(LettersAlong(int(y), glyph.left, glyph.right)); weight > most)
                most = weight, row = int(y);
        if (most < SureWeight)
            return {};
        const Letters letters = WholeMark(row, glyph);
        Mark mark;
        for (const Letter& letter : letters)
            mark.letters += letter.character;
        if (letters.empty())
            return mark;
        mark.rect = InkOf(letters, row);
        if (letters.size() > 1 && mark.letters.find_first_not_of(mark.letters[0]) == std::string::npos)
            mark.letters = std::string(CountLetters(mark, row), mark.letters[0]);
        return mark;
    }

private:
    /// The windows of equal letters flow into each other. But through its lower half an f has one stroke, and a p below
    /// its bowl. 0 for something else, such as a chord on ledger lines.
    int CountLetters(const Mark& mark, int row) const
    {
        const bool isP = mark.letters[0] == 'p';
        const int first = isP ? mark.rect.bottom - s / 2 : row - s / 4,
                  last = isP ? mark.rect.bottom - s / 5 : row + s / 2;
        std::vector<int> counts;
        for (int y = first; y <= last; ++y) {
            counts.push_back(0);
            image.ForEachBlackRunOfRow(y, mark.rect.left, mark.rect.right, [&](const Run&) { ++counts.back(); });
        }
        std::sort(counts.begin(), counts.end());
        const int median = counts[counts.size() / 2];
        return 3 * std::count(counts.begin(), counts.end(), median) >= 2 * int(counts.size()) ? median : 0;
    }

    char LetterAt(int x, int y, float& margin) const
    {
        const int side = int(std::lround(WindowSide * s));
        if (image.BlackCount(image.Clipped({x - s / 3, y - s / 2, x + s / 3, y + s / 2})) == 0)
            return 0;
        const trevakin::SymbolData answer = engine.RecognizeDynamicLetter({x - side / 2, y - side / 2, side, side});
        margin = answer.margin;
        return trevakin::IsLetterCode(answer.code) ? char(answer.code + 31) : 0;
    }

    /// Those that have their middles in these columns.
    Letters LettersAlong(int y, int left, int right) const
    {
        Letters letters;
        Letter current;
        const auto finish = [&] {
            if (current.weight >= PossibleWeight)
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

    /// With the letters on both sides that stand close enough.
    Letters WholeMark(int y, const CRect& glyph) const
    {
        const int reach = int(WidestGlyph * s);
        const Letters all =
            LettersAlong(y, std::max(0, glyph.left - reach), std::min(image.Width(), glyph.right + reach));
        const auto isInGlyph = [&](const Letter& letter) { return letter.x >= glyph.left && letter.x <= glyph.right; };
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
        CRect box = image.Clipped(
            {int(letters.front().x - 0.9 * s), int(y - 1.7 * s), int(letters.back().x + 0.9 * s), int(y + 1.7 * s)});
        // A stem may touch the mark, from above or from below.
        const int middle = y - box.top;
        const Span rows = image.Rows(box).Widened({middle, middle + 1}, std::max(2, int(ThinnestEnd * s)));
        box = {box.left, box.top + rows.first, box.right, box.top + rows.end};
        const Profile columns = image.Columns(box);
        int left = 0, right = columns.Size();
        while (left < right && columns[left] == 0)
            ++left;
        while (right > left && columns[right - 1] == 0)
            --right;
        return {box.left + left, box.top, box.left + right, box.bottom};
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const trevakin::Trevakin& engine;
    const int s;
};

} // namespace

void SpotDynamics(CLocMgrSet& set)
{
    std::vector<CRect> seen;
    for (const Rect16& glyph : CollectCandidates(set.Image(), set.Staves(), false)) {
        set.StopIfCancelled();
        const StaffLocData* const staff = set.NearestStaff(glyph);
        const int s = staff->context.Space();
        const auto isThere = [&](const CRect& mark) { return RectsOverlap(mark, glyph); };
        if (glyph.Height() < ShortestGlyph * s || glyph.Height() > TallestGlyph * s ||
            glyph.Width() > WidestGlyph * s || std::any_of(seen.begin(), seen.end(), isThere) ||
            set.LiesInSungWord(CRect(glyph).Center()) || set.trash.Overlaps(RectToXYWH(glyph)))
            continue;
        const DynamicSpotter::Mark mark = DynamicSpotter(staff->context, *set.engine).MarkAt(glyph);
        CDynamicSymbol* const kind = set.dynamics.Find(mark.letters);
        if (kind == nullptr || IsPartOfWord(staff->context, mark.rect))
            continue;
        for (CDynamicSymbol* const other : set.dynamics.all)
            other->RemoveIf([&](const CLocMgr::TLocMgrData& taken) { return RectsOverlap(taken.rect, mark.rect); });
        kind->Add(staff->staffIndex, mark.rect, CDynamicSymbol::ReadByLetters);
        seen.push_back(mark.rect);
    }
}

} // namespace vx
