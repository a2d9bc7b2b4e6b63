// The stems of a tablature begin a little above or below the numbers of their chord, and cross the strings.

#include "Recognition/notes/TabStems.h"

#include "Recognition/SignSizes.h"
#include "Recognition/detection/ConvexBlob.h"
#include "Score/ScoreUnits.h"

namespace vx {

namespace {

// In spaces between two strings
constexpr double WayToStem = 0.55;   // from a number
constexpr double ShortestStem = 1.2; // which no digit of another chord is
constexpr double WidestStem = 0.3;
constexpr double BeamReach = 2.2;       // from the tip of a stem to its last beam
constexpr double FlagReach = 1;         // from the tip of a stem to the thick part of its flag
constexpr double BesideStem = 0.3;      // where beams and flags are counted
constexpr double WidthOfHalfNote = 0.5; // the two stems of one

class TabStemReader
{
public:
    TabStemReader(const CRunLengthImage& image, const StaffRecord& staff, const CRect& numbers, int nextNumber)
        : image(image), numbers(numbers), nextNumber(nextNumber), s(staff.space),
          line(staff.lineSum / std::max(staff.LineCount(), 1))
    {}

    std::optional<TabDuration> Read() const
    {
        const Stem up = FindStem(-1), down = FindStem(+1);
        const Stem& stem = up.length >= down.length ? up : down;
        if (stem.length == 0)
            return std::nullopt;
        const int beams = std::min(std::max(CountBeams(stem, -1), CountBeams(stem, +1)), MostBeams);
        return TabDuration{IsDouble(stem) ? duration::Half : duration::Quarter + beams, HasDot()};
    }

private:
    static constexpr int MostBeams = 4;

    struct Stem
    {
        Span columns;
        int tip = 0;
        int direction = 0; ///< -1 when it points up
        int length = 0;
    };

    Stem FindStem(int direction) const
    {
        const int edge = direction < 0 ? numbers.top : numbers.bottom - 1, row = edge + direction * int(WayToStem * s);
        Stem longest;
        for (int x = numbers.Center().x - s / 3; x <= numbers.Center().x + s / 3; ++x) {
            const Run run = image.ColumnRunAt(x, row);
            const int length = direction < 0 ? row - run.start : run.end - row;
            if (!run.black || run.Length() < ShortestStem * s || length <= longest.length)
                continue;
            // Between two strings, where nothing but the stem is black
            const Run across = ThinnestRow(x, run);
            if (across.Length() <= WidestStem * s)
                longest = {{across.start, across.end}, direction < 0 ? run.start : run.end - 1, direction, length};
        }
        return longest;
    }

    Run ThinnestRow(int x, const Run& stem) const
    {
        Run thinnest = image.RowRunAt(x, stem.Middle());
        for (int y = stem.start; y < stem.end; ++y)
            if (const Run row = image.RowRunAt(x, y); row.Length() < thinnest.Length())
                thinnest = row;
        return thinnest;
    }

    /// As half notes have it, which would else look like quarters.
    bool IsDouble(const Stem& stem) const
    {
        const int row = stem.tip - stem.direction * stem.length / 2, reach = int(WidthOfHalfNote * s);
        for (const int side : {-1, +1}) {
            int x = side < 0 ? stem.columns.first : stem.columns.end - 1;
            const int end = x + side * reach;
            while (image.ColumnRunAt(x, row).Length() >= ShortestStem * s && image.IsBlack(x, row))
                x += side;
            for (; side * x < side * end; x += side)
                if (const Run run = image.ColumnRunAt(x, row); run.black && run.Length() >= ShortestStem * s)
                    return true;
        }
        return false;
    }

    /// It stands between two strings, a little behind the numbers.
    bool HasDot() const
    {
        const Rect16 behind(numbers.right + 1, numbers.top - s / 2, std::min(numbers.right + s, nextNumber),
                            numbers.bottom + s / 2);
        return !behind.IsEmpty() && FindConvexBlob(image, behind, {std::max(2, s / 6), s / 2}).has_value();
    }

    /// At one side of the stem: strings are too thin to be one.
    int CountBeams(const Stem& stem, int side) const
    {
        const int away = std::max(2, int(BesideStem * s)), reach = std::min(int(BeamReach * s), stem.length);
        const int x = side < 0 ? stem.columns.first - away : stem.columns.end + away;
        const int inner = stem.tip - stem.direction * reach, outer = stem.tip + stem.direction * s / 3;
        const auto isThick = [&](const Run& run) {
            return run.black && run.Length() >= std::max(int(sizes::ThinnestBeam * s), 2 * line);
        };
        const auto reachesStem = [&](Run run) { // also aslant, and where it meets a string
            for (int column = x; column < stem.columns.first || column >= stem.columns.end; column -= side)
                if (run = image.ColumnRunAt(column, run.Middle()); !isThick(run))
                    return false;
            return true;
        };
        int beams = 0;
        image.ForEachBlackRunOfColumn(x, std::min(inner, outer), std::max(inner, outer), [&](const Run& run) {
            const int toTip = std::min(std::abs(run.start - stem.tip), std::abs(run.end - stem.tip));
            beams += isThick(run) && (reachesStem(run) || (side > 0 && toTip <= FlagReach * s)); // a flag hangs down
        });
        return beams;
    }

    const CRunLengthImage& image;
    const CRect numbers;
    const int nextNumber; ///< the column where one begins whose knobs look like dots
    const int s;
    const int line; ///< the thickness of a string
};

} // namespace

std::optional<TabDuration> ReadTabDuration(const CRunLengthImage& image, const StaffRecord& staff, const CRect& numbers,
                                           int nextNumber)
{
    return TabStemReader(image, staff, numbers, nextNumber).Read();
}

} // namespace vx
