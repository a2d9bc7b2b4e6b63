#include "Recognition/rests/RestBlocks.h"

#include <utility>

namespace vx {

namespace {

// In spaces
constexpr double NarrowestLongBlock = 0.35, WidestLongBlock = 1.2; // of two or four bars
constexpr double NarrowestWholeRest = 0.8, WidestWholeRest = 2.2;

/// What a column of the staff holds.
constexpr int OnlyLines = 0, SomethingElse = -1, Stroke = -2; // or a block of so many bars

class BlockColumns
{
public:
    BlockColumns(const CRunLengthImage& image, const StaffRecord& staff)
        : image(image), staff(staff), s(staff.space), thickness(staff.lineSum / std::max(staff.LineCount(), 1)),
          slack(thickness + s / 8)
    {}

    int KindOf(int x) const
    {
        const StaffSegment lines = StaffLinesAt(staff, x);
        int kind = OnlyLines;
        image.ForEachBlackRunOfColumn(x, lines.Top(), lines.Bottom(), [&](const Run& run) {
            if (kind == Stroke || run.Length() <= s / 8 || IsLine(lines, run))
                return;
            const int bars = BarsOf(lines, run);
            kind = kind == OnlyLines || bars == Stroke ? bars : SomethingElse;
        });
        return kind;
    }

    bool HasWidthOf(int bars, int columns) const
    {
        const bool isWhole = bars == 1;
        return columns >= (isWhole ? NarrowestWholeRest : NarrowestLongBlock) * s &&
               columns <= (isWhole ? WidestWholeRest : WidestLongBlock) * s;
    }

private:
    bool AreClose(int a, int b) const { return std::abs(a - b) <= slack; }

    bool IsLine(const StaffSegment& lines, const Run& run) const
    {
        return run.Length() <= 2 * thickness + 1 &&
               std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int y) { return AreClose(run.Middle(), y); });
    }

    int BarsOf(const StaffSegment& lines, const Run& run) const
    {
        const int second = lines.lineY[1], middle = lines.lineY[2], fourth = lines.lineY[3];
        if (run.start < second - slack || run.end > fourth + slack)
            return run.Length() > s ? Stroke : SomethingElse; // that of a stem, say, or a speck
        if (!AreClose(run.start, second))
            return SomethingElse;
        if (AreClose(run.end, fourth))
            return 4;
        // Fat print makes a whole rest nearly as long as the block of two bars, but only that one touches the middle
        // line.
        if (run.end >= middle - thickness)
            return AreClose(run.end, middle) ? 2 : SomethingElse;
        return run.end >= (second + middle) / 2 - slack ? 1 : SomethingElse;
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const int s, thickness;
    const int slack; ///< rows by which a block may miss its line
};

struct Stretch
{
    int kind;
    Span columns;
};

/// A column or two of something else are a ragged edge, and count to what stands before them.
std::vector<Stretch> StretchesOf(const BlockColumns& columns, const CRect& measure, int ragged)
{
    std::vector<Stretch> stretches;
    for (int x = measure.left; x < measure.right;) {
        const int kind = columns.KindOf(x), first = x;
        while (x < measure.right && columns.KindOf(x) == kind)
            ++x;
        if (!stretches.empty() && (stretches.back().kind == kind || (kind != Stroke && x - first <= ragged)))
            stretches.back().columns.end = x;
        else
            stretches.push_back({kind, {first, x}});
    }
    return stretches;
}

} // namespace

std::optional<RestBlocks> FindRestBlocks(const CRunLengthImage& image, const StaffRecord& staff, const CRect& measure)
{
    const BlockColumns columns(image, staff);
    RestBlocks found;
    int last = 4, before = OnlyLines;
    for (const auto& [kind, place] : StretchesOf(columns, measure, staff.space / 8 + 1)) {
        const bool standsFree = std::exchange(before, kind) == OnlyLines; // unlike a head beside its stem
        if (kind == OnlyLines)
            continue;
        // Each block is the largest that fits what is left: two equal small ones are the sides of a whole note.
        const bool fitsLast = kind < last || kind == 4;
        last = kind < 0 ? 4 : kind;
        if (kind < 0 || !fitsLast || !standsFree || !columns.HasWidthOf(kind, place.Length())) {
            found = {};
            found.isAlone = false;
            continue;
        }
        const StaffSegment lines = StaffLinesAt(staff, place.first);
        found.box.UnionWith({place.first, lines.lineY[1], place.end, lines.lineY[3]});
        found.bars += kind;
        ++found.blocks;
    }
    return found.bars > 0 ? std::optional(found) : std::nullopt;
}

} // namespace vx
