// The diamonds of harmonics, alone or above the head of the stopped note. The tests for heads know only round ones.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/StemLocalisation.h"

namespace vx {

namespace {

// In spaces
constexpr double LeastHalfWidth = 0.4, MostHalfWidth = 0.75, LeastHalfHeight = 0.5, MostHalfHeight = 0.8;
constexpr double MostDeviation = 0.07, MostOfLoneOne = 0.1; // of the outline from straight edges, on average
constexpr double ShortestBareStem = 2;
constexpr double LongestRun = 1.75; // longer ones are lines
constexpr double LeastKnownRows = 0.5;
constexpr size_t LeastForLoneOnes = 4;       // diamonds on a page: a single one may be part of any sign
constexpr int LeastInk = 350, MostInk = 900; // per mille of its middle, which is hollow

/// What stands on one side of a stem, as its distances from it in each row.
class Outline
{
public:
    Outline(const CRect& stem, bool rightOfStem, const StaveParams& staff)
        : top(stem.top - staff.Space()),
          rows(std::max(stem.Height(), 0) + 2 * staff.Space()), // coarse pages leave nothing of some stems
          space(staff.Space())
    {
        const int edge = rightOfStem ? stem.right : stem.left, reach = int(2 * MostHalfWidth * space) + 1;
        for (int i = 0; i < int(rows.size()); ++i)
            staff.image->ForEachBlackRunOfRow(
                top + i, rightOfStem ? edge : edge - reach, rightOfStem ? edge + reach : edge, [&](const Run& run) {
                    rows[i].isLine |= run.Length() > LongestRun * space;
                    const Interval ink = rightOfStem ? Interval{run.start - edge, run.end - edge}
                                                     : Interval{edge - run.end, edge - run.start};
                    rows[i].ink.Add({std::max(ink.first, 0), ink.last});
                    if (ink.last <= 2 * MostHalfWidth * space)
                        rows[i].width = std::max(rows[i].width, ink.last);
                });
    }

    struct Diamond
    {
        int middle = 0; ///< row
        double halfWidth = 0;
        int halfHeight = 0;
        double deviation = 0;
    };

    /// Where the outline has straight edges that meet in points. Rows in which none may stand are only looked at when
    /// one has been found elsewhere: theirs may be more like it.
    template <class MayStand>
    std::optional<Diamond> FindDiamond(double mostDeviation, MayStand mayStandInRow) const
    {
        std::vector<std::pair<int, double>> middles; // with half of their widths
        const int least = int(LeastHalfHeight * space), most = int(MostHalfHeight * space + 1);
        for (int middle = least; middle < int(rows.size()) - least; ++middle)
            if (const double widest = WidthAt(middle, space / 6) / 2.0;
                widest >= LeastHalfWidth * space && widest <= MostHalfWidth * space)
                middles.emplace_back(middle, widest);
        const auto others = std::stable_partition(
            middles.begin(), middles.end(), [&](const auto& middle) { return mayStandInRow(top + middle.first); });
        std::optional<Diamond> best;
        for (auto place = middles.begin(); place != (best ? middles.end() : others); ++place)
            for (double halfWidth = place->second; halfWidth <= place->second + 1; halfWidth += 0.5)
                for (int halfHeight = least; halfHeight <= most; ++halfHeight) {
                    const double limit = best ? best->deviation : mostDeviation;
                    if (const double deviation = Deviation(place->first, halfWidth, halfHeight, limit * space) / space;
                        deviation < limit)
                        best = Diamond{top + place->first, halfWidth, halfHeight, deviation};
                }
        return best;
    }

private:
    struct Row
    {
        FixedList<Interval, 8> ink;
        int width = 0; ///< of what is no longer than a diamond
        bool isLine = false;
    };

    /// Of the middle, or of the rows next to the line that crosses it. An accidental may stand close behind.
    int WidthAt(int middle, int reach) const
    {
        int width = 0;
        for (int i = std::max(middle - reach, 0); i <= std::min(middle + reach, int(rows.size()) - 1); ++i)
            if (!rows[i].isLine)
                width = std::max(width, rows[i].width);
        return width;
    }

    /// Of the edges, on average. One that exceeds the most is not exact.
    double Deviation(int middle, double halfWidth, int halfHeight, double most) const
    {
        const double mostSum = most * (2 * halfHeight - 1);
        double sum = 0;
        int known = 0;
        for (int distance = -halfHeight + 1; distance < halfHeight && sum <= mostSum; ++distance) {
            const int i = middle + distance;
            if (i < 0 || i >= int(rows.size()) || rows[i].isLine)
                continue;
            const double edge = halfWidth * std::abs(distance) / halfHeight, farEdge = 2 * halfWidth - edge;
            int nearest = int(2 * halfWidth), farthest = 0;
            for (const Interval& ink : rows[i].ink)
                if (ink.first < farEdge)
                    nearest = std::min(nearest, ink.first), farthest = std::max(farthest, ink.last);
            sum += (std::abs(nearest - edge) + std::abs(farthest - farEdge)) / 2;
            ++known;
        }
        return known < LeastKnownRows * 2 * halfHeight ? halfHeight : sum / known;
    }

    int top;
    std::vector<Row> rows;
    int space;
};

/// The other notes of the chord stand on the same side, and far enough away for both to be seen.
bool SuitsChord(int position, bool leftOfStem, const CLocStem& chord)
{
    return std::all_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& note) {
        return std::abs(note.position - position) >= (note.leftOfStem == leftOfStem ? 2 : 1);
    });
}

bool IsAtEndOfStem(int row, bool leftOfStem, const CLocStem& stem, int space)
{
    const int end = leftOfStem ? stem.stemRect.bottom : stem.stemRect.top;
    return std::abs(row - end) <= space / 2 && stem.stemRect.Height() >= ShortestBareStem * space;
}

std::optional<CLocNote> FindDiamondBeside(const CLocStem& stem, bool rightOfStem, const StaffLocData& staff)
{
    const auto mayStandInRow = [&](int row) {
        const CRect place(stem.stemRect.left, row, stem.stemRect.right, row);
        return stem.notes.IsEmpty() ? IsAtEndOfStem(row, !rightOfStem, stem, staff.context.Space())
                                    : SuitsChord(StaffPositionOf(staff.context, place), !rightOfStem, stem);
    };
    const auto diamond = Outline(stem.stemRect, rightOfStem, staff.context)
                             .FindDiamond(stem.notes.IsEmpty() ? MostOfLoneOne : MostDeviation, mayStandInRow);
    if (!diamond || !mayStandInRow(diamond->middle))
        return std::nullopt;
    const int width = int(2 * diamond->halfWidth), height = diamond->halfHeight;
    const int left = rightOfStem ? stem.stemRect.right : stem.stemRect.left - width;
    CLocNote note;
    note.headRect = {left, diamond->middle - height, left + width, diamond->middle + height};
    note.position = StaffPositionOf(staff.context, note.headRect);
    note.leftOfStem = !rightOfStem;
    note.filled = stem.notes.IsEmpty() || stem.filledHeads;
    CRect inside = note.headRect;
    inside.Grow(-width / 4, -height / 2);
    const int ink = staff.owner.Image().BlackPerMille(RectToXYWH(inside));
    note.isDiamond = true;
    return ink >= LeastInk && ink <= MostInk ? std::optional(note) : std::nullopt;
}

/// Alone it is a half note, unless a flag or a beam says that it isn't.
void SettleLengthOfLoneDiamond(CLocStem& stem)
{
    if (stem.notes.Count() == 1 && stem.flags == 0 && !stem.HasBeams())
        stem.filledHeads = stem.notes[0].filled = false;
}

} // namespace

void FindDiamondHeads(const CLocMgrSet& page)
{
    struct Found
    {
        CLocStem* stem;
        CLocNote diamond;
    };
    const auto onStaves = ShareResults(page.StaffCount(), [&](int index) {
        std::vector<Found> found;
        StaffLocData& staff = page.StaffData(index);
        for (CLocStem& stem : staff.stems)
            for (const bool rightOfStem : {false, true})
                if (const auto diamond = FindDiamondBeside(stem, rightOfStem, staff))
                    found.push_back({&stem, *diamond});
        return found;
    });
    size_t count = 0;
    for (const std::vector<Found>& found : onStaves)
        count += found.size();
    for (int index = 0; index < page.StaffCount(); ++index)
        for (const auto& [stem, diamond] : onStaves[index]) {
            const bool isAlone = stem->notes.IsEmpty();
            if (isAlone && count < LeastForLoneOnes)
                continue;
            CompleteWithHead(*stem, diamond, page.StaffData(index));
            if (isAlone)
                SettleLengthOfLoneDiamond(*stem);
        }
}

} // namespace vx
