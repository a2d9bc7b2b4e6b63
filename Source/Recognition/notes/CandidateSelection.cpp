/*
 * Chooses among places that compete for heads, and finds the columns where heads side by side
 * part. The choice is an exhaustive search over small subsets: a table of the pairs that hardly
 * overlap limits how a subset may grow, and a bound on the scores still to come cuts off branches
 * that cannot win. The functions on profiles share one sliding window, which looks for the most
 * ink or, with the sign reversed, the least.
 */
#include "Recognition/notes/CandidateSelection.h"

#include <bitset>
#include <climits>

namespace vx {

namespace {

constexpr int MostCandidates = 100; // further ones are not looked at
constexpr int MostSelected = 4;
constexpr int LargestOverlap = 149;                    // per mille of the earlier candidate
constexpr int ClearLead = 100;                         // in scores
constexpr int LeastSideInk = 500, LeastContrast = 250; // per mille

// Sum, least and greatest score are carried along, so that comparing two selections needs no look
// at their members.
struct Selection
{
    int members[MostSelected] = {};
    int count = 0;
    int sum = 0;
    int min = INT_MAX;
    int max = INT_MIN;

    Selection With(int index, int score) const
    {
        Selection more = *this;
        more.members[more.count++] = index;
        more.sum += score, more.min = std::min(min, score), more.max = std::max(max, score);
        return more;
    }
    int MeanScore() const { return sum / count; }
    bool IsEven() const { return max - min < ClearLead; }

    // Three rules in turn: a highest score that leads by more than 100 wins; else the larger
    // selection wins if its own scores lie less than 100 apart; else the better mean does. Against
    // {900}, {880, 820} wins by its size, but {880, 700} is uneven and loses with a mean of 790.
    bool IsBetter(const Selection& best) const
    {
        if (best.count == 0)
            return true;
        if (std::abs(max - best.max) > ClearLead)
            return max > best.max;
        if (count != best.count && (count > best.count ? *this : best).IsEven())
            return count > best.count;
        return MeanScore() > best.MeanScore();
    }
};

class SubsetSearch
{
public:
    explicit SubsetSearch(const std::vector<ScoredCandidate>& candidates)
        : candidates(candidates), count(std::min(int(candidates.size()), MostCandidates))
    {
        // The extra last element stays 0, so the place after the last candidate can be asked for,
        // too.
        for (int i = count - 1; i >= 0; --i)
            highestFrom[i] = std::max(candidates[i].score, highestFrom[i + 1]);
        for (int i = 0; i < count; ++i) {
            const XYWHRect box = RectToXYWH(candidates[i].rect);
            // Only later candidates are entered, as subsets grow in ascending order. The share is
            // that of the earlier box: of 200 pixels, 29 in common are allowed and 30 are not.
            for (int j = i + 1; j < count; ++j)
                mayFollow[i][j] =
                    PerMille(RectIntersectionArea(box, RectToXYWH(candidates[j].rect)), box.Area()) <= LargestOverlap;
        }
    }

    /// The largest size that is possible competes with the next smaller one.
    Selection Best()
    {
        // Five or more candidates start at size 4, three at size 2. If a size yields nothing, the
        // next smaller one is tried; after the first that yields something, just one more is.
        for (int size = std::clamp(count - 1, 1, MostSelected); size >= 1; --size) {
            const bool hadOne = best.count > 0;
            Extend({}, Set().set(), size);
            if (hadOne)
                break;
        }
        return best;
    }

private:
    using Set = std::bitset<MostCandidates>;

    void Extend(const Selection& start, const Set& allowed, int size)
    {
        // Going on behind the last member visits each subset once. Intersecting the allowed sets
        // keeps a newcomer clear of every member, not just of the last.
        for (int i = start.count > 0 ? start.members[start.count - 1] + 1 : 0; i < count; ++i) {
            if (!allowed[i])
                continue;
            const Selection more = start.With(i, candidates[i].score);
            if (more.count == size && more.IsBetter(best))
                best = more;
            if (more.count < size && !IsHopeless(more, i + 1, size))
                Extend(more, allowed & mayFollow[i], size);
        }
    }

    /// Whether nothing that begins so, and goes on with the candidates from a place on, can be better than the best.
    bool IsHopeless(const Selection& start, int from, int size) const
    {
        const int highest = highestFrom[from];
        // The bound holds only against a best of the same size, where sums compare like means.
        // With 1500 from two members, two to go and 850 as the highest left, 3200 is the most that
        // can be reached.
        return best.count == size && std::max(start.max, highest) <= best.max + ClearLead &&
               start.sum + (size - start.count) * highest <= best.sum;
    }

    const std::vector<ScoredCandidate>& candidates;
    const int count;
    Set mayFollow[MostCandidates];
    int highestFrom[MostCandidates + 1] = {}; // the highest score of a candidate and all after it
    Selection best;
};

/// The first stretch of a width within a span whose ink, times the sign, is greatest.
Span ExtremeWindow(const Profile& columns, Span within, int width, int sign)
{
    Span best;
    for (Span span{within.first, within.first + width}; span.end <= within.end; ++span.first, ++span.end)
        if (best.IsEmpty() || sign * columns.Sum(span) > sign * columns.Sum(best))
            best = span;
    return best;
}

} // namespace

std::vector<int> SelectCandidates(const std::vector<ScoredCandidate>& candidates)
{
    const Selection best = SubsetSearch(candidates).Best();
    return {best.members, best.members + best.count};
}

Span DensestWindow(const Profile& columns, int width) { return ExtremeWindow(columns, {0, columns.Size()}, width, +1); }

std::optional<int> FindProfileGap(const Profile& columns, Span window, int height, bool isLeftOfStem)
{
    // A seventh of the window, rounded: 24 columns give 3.
    const int width = (2 * window.Length() + 7) / 14;
    const Span gap = ExtremeWindow(columns, window, width, -1);
    const int middle = gap.first + width / 2;
    const auto density = [&](Span span) { return PerMille(columns.Sum(span), width * height); };
    const int before = density(ExtremeWindow(columns, {window.first, middle}, width, +1));
    const int after = density(ExtremeWindow(columns, {middle + 1, window.end}, width, +1));
    // With 700 before, 400 in the gap and 600 after, heads left of the stem part here, as 300 is
    // enough contrast. Right of it the far side is the one after, and its 200 is too little.
    if (std::min(before, after) < LeastSideInk || (isLeftOfStem ? before : after) - density(gap) < LeastContrast)
        return std::nullopt;
    return middle;
}

} // namespace vx
