#include "Recognition/notes/FlagCounting.h"

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

constexpr double UsualFlagMiddles[] = {1.1, 1.5, 1.9, 2.3}; // spaces from the free end
constexpr float WeightOfNone = 0.3f;           // the network says so whenever a window misses the middle of the flags
constexpr float WeightOfNoneAtOutline = 0.24f; // where the outline of the stem has shown a flag
constexpr int MostUsualFlags = 3;
constexpr float WeightOfMany = 0.4f; // notes with more than that are rare outside of beams
constexpr int Untrusted = -1;        // a row of the profile in which a line or a head meets the stem
constexpr int LargestStep = 5;       // columns between two rows of a flag's outline

/// Replaces what is too long or too sudden for a flag by a straight line.
void CleanExtentProfile(Profile& profile, int longest)
{
    std::vector<int>& v = profile.counts;
    const int n = profile.Size();
    for (int i = 0; i < n; ++i) {
        if (v[i] > longest)
            v[i] = Untrusted;
        if (i + 1 < n && std::abs(v[i + 1] - v[i]) > LargestStep)
            v[++i] = Untrusted;
    }
    const auto dropEdgeOfLine = [&](int i, int step) {
        if (v[i - step] == Untrusted && 3 * v[i + step] < 2 * v[i])
            v[i] = Untrusted;
    };
    for (int i = 1; i + 1 < n; ++i)
        dropEdgeOfLine(i, +1);
    for (int i = n - 2; i > 0; --i)
        dropEdgeOfLine(i, -1);
    for (int first = 0, end; first < n; first = end + 1) {
        for (end = first; end < n && v[end] == Untrusted;)
            ++end;
        const int before = profile[first - 1], after = profile[end];
        for (int i = first; i < end; ++i)
            v[i] = before + (after - before) * (i - first + 1) / (end - first + 1);
    }
}

class FlagFinder
{
public:
    FlagFinder(const CRect& stem, bool isUp, const StaveParams& staff)
        : image(*staff.image), staff(staff), stem(stem), toHead(isUp ? 1 : -1), space(staff.Space())
    {}

    /// Flags that grow out of the stem show as humps of its right edge.
    CRect FindFlagsInProfile()
    {
        MeasureExtents();
        CRect area;
        for (int start = 0, count = 0; start + 1 < extents.Size() && count <= sizes::MostFlags;) {
            int peak = start + 1;
            while (peak + 1 < extents.Size() && extents[peak + 1] >= extents[peak])
                ++peak;
            int valley = peak + 1;
            for (; valley + 1 < extents.Size(); ++valley) {
                if (extents[valley] > extents[peak])
                    peak = valley;
                if (extents[valley + 1] > extents[valley] && extents[valley] <= extents[peak] / 3 + 1)
                    break;
            }
            if (const CRect flag = HasGentleFlank(peak) ? TraceFlag(peak) : CRect(); !flag.IsEmpty())
                area.UnionWith(flag), ++count;
            start = valley;
        }
        return area;
    }

    /// Any thin stroke beside the free end.
    CRect FindFlagRegion() const
    {
        const int right = stem.right + (5 * space + 2) / 4, freeEnd = toHead > 0 ? stem.top : stem.bottom - 1;
        if (!image.IsOnPage({stem.right, stem.top, right, stem.bottom}))
            return {};
        const auto widthAt = [&](int row) { // counted from the free end
            return row < stem.Height() ? RunBeside(freeEnd + toHead * row, right).Length() : 0;
        };
        for (int attempt = 0; attempt < 3; ++attempt) {
            const int first = attempt * (space / 2);
            int end = first, thinRows = 0;
            for (; end < first + 2 * space; ++end)
                thinRows += widthAt(end) > 0 && widthAt(end) < space;
            if (thinRows < 2 * space / 3)
                continue;
            while (end - first < 3 * space && (widthAt(end) > 0 || widthAt(end + 1) > 0))
                ++end;
            return toHead > 0 ? CRect(stem.right, stem.top + first, right, stem.top + end)
                              : CRect(stem.right, stem.bottom - end, right, stem.bottom - first);
        }
        return {};
    }

    /// A flag grows out of the free end of the stem. A slur beside it comes from the other side, over the stem, or it
    /// begins there and leads away from the stem.
    bool IsSlurBesideStem() const
    {
        const int freeEnd = toHead > 0 ? stem.top : stem.bottom - 1, right = stem.right + (5 * space + 2) / 4;
        int y = freeEnd + toHead * space / 2;
        Run stroke = RunBeside(y, right);
        const auto isStroke = [&] { // and no speck at a ragged line
            return stroke.start >= stem.right && stroke.start < right - space / 4 && stroke.Length() > space / 6 &&
                   stroke.Length() < space;
        };
        for (int i = 0; i < 2 * space && !isStroke(); ++i)
            stroke = RunBeside(y += toHead, right);
        for (int rowsOnLine = 0; rowsOnLine <= space / 3; y -= toHead) {
            const int drift = 2 * rowsOnLine; // of a stroke that a line hides
            const Run next = RunNear(stroke.Middle(), y, stroke.start - 1 - drift, stroke.end + drift);
            if (!next.black)
                return false;
            if (next.Length() > 3 * space || IsOnStaffLine(y)) {
                ++rowsOnLine;
                continue;
            }
            if (image.ColumnRunAt(next.Middle(), y).Length() > 3 * space) // the barline behind a flag
                return false;
            stroke = next, rowsOnLine = 0;
            const int beyond = (freeEnd - y) * toHead;
            if (beyond < -space / 4 && stroke.start < stem.right)
                return false;
            if ((beyond > 0 && stroke.start < stem.left - space) || stroke.start > stem.right + (5 * space + 2) / 4)
                return true;
        }
        return false;
    }

private:
    bool IsOnStaffLine(int y) const
    {
        const StaffSegment lines = staff.LinesAt(stem.right);
        return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int line) { return std::abs(line - y) <= space / 6; });
    }

    void MeasureExtents()
    {
        extents.counts.clear();
        for (int y = stem.top; y < stem.bottom; ++y) {
            const Run run = image.RowRunAt(stem.right - 1, y);
            extents.counts.push_back(run.black ? run.end - stem.right + 1 : 0);
        }
        CleanExtentProfile(extents, (staff.LineCount() == 5 ? staff.height : 4 * space) / 5);
    }

    bool HasGentleFlank(int peak) const
    {
        for (int i = peak; extents[i] > std::max(1, extents[peak] / 2) && extents[i - toHead] <= extents[i];
             i -= toHead)
            if (extents[i] - extents[i - toHead] > std::max(1, extents[i] / 2))
                return false;
        return true;
    }

    /// The black run at a column; or else a neighbour that lies between two columns.
    Run RunNear(int x, int y, int left, int right) const
    {
        const Run run = image.RowRunAt(x, y);
        if (run.black)
            return run;
        return run.end <= right   ? image.RowRunAt(run.end, y)
               : run.start > left ? image.RowRunAt(run.start - 1, y)
                                  : Run();
    }

    Run RunBeside(int y, int right) const
    {
        return RunNear(stem.right + (space + 2) / 4, y, stem.right + stem.Width() / 2 + 1, right);
    }

    /// Follows the tail of a flag from where it leaves the stem; empty when there is none.
    CRect TraceFlag(int peak) const
    {
        const int peakY = stem.top + peak, firstWidth = extents[peak], leastLeft = stem.right + stem.Width() / 2;
        int left = stem.right, width = firstWidth, drift = 1, right = stem.right;
        int length = 0, misses = 0, missesInARow = 0;
        for (int y = peakY + toHead; misses + missesInARow <= staff.LineSum(); y += toHead) {
            Run run;
            for (const int x : {left + width / 2, left + width, left})
                if (!run.black)
                    run = RunNear(x, y, left, left + width);
            if (!run.black)
                break;
            if (run.start < leastLeft || run.Length() > width + 1 || 2 * run.Length() > 3 * firstWidth) {
                (++missesInARow % 3 == 0 ? width : left) += missesInARow % 3 == 0 ? 1 : drift;
                continue;
            }
            const int moved = run.Middle() - (left + width / 2);
            drift = (moved > 0) - (moved < 0);
            left = (left + 3 * run.start) / 4;
            width = (width + 3 * run.Length()) / 4;
            right = std::max(right, run.end);
            length += 1 + missesInARow, misses += missesInARow, missesInARow = 0;
        }
        CRect flag(stem.right, peakY, right, peakY + toHead * length);
        flag.Normalize();
        const bool isFlag = length > 4 * space / 5 && flag.top >= stem.top - space &&
                            flag.bottom <= stem.bottom + space && misses <= length / 2 && flag.Width() >= space / 2;
        return isFlag ? flag : CRect();
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const CRect stem;
    const int toHead, space;
    static inline thread_local Profile extents; // how far the ink reaches right of the stem in each of its rows
};

} // namespace

StemFlags CountStemFlags(const CRect& stem, bool isUp, const StaffLocData& staff)
{
    FlagFinder finder(stem, isUp, staff.context);
    CRect area = finder.FindFlagsInProfile();
    const float weightOfNone = area.IsEmpty() ? WeightOfNone : WeightOfNoneAtOutline;
    if (area.IsEmpty())
        area = finder.FindFlagRegion();
    if (area.IsEmpty())
        return {};

    // On worn print the area is often a poor guide, so windows where flags usually are have a vote too.
    const int toHead = (isUp ? 1 : -1) * staff.context.Space(), freeEnd = isUp ? stem.top : stem.bottom;
    std::array<float, sizes::MostFlags + 1> votes{};
    const auto vote = [&](int y) {
        const XYWHRect window = SquareAround({stem.left, y, stem.right, y + 1}, staff.context.height);
        const trevakin::SymbolData answer = staff.owner.engine->RecognizeFlag(window);
        const int flags = std::clamp(answer.code - trevakin::SymbolCode::Flags1 + 1, 0, sizes::MostFlags);
        votes[flags] += answer.margin * (flags == 0 ? weightOfNone : flags > MostUsualFlags ? WeightOfMany : 1);
    };
    vote(area.Center().y);
    for (const double distance : UsualFlagMiddles)
        vote(freeEnd + int(distance * toHead));
    const int count = int(std::max_element(votes.begin(), votes.end()) - votes.begin());
    return count > 0 && !finder.IsSlurBesideStem() ? StemFlags{count, area} : StemFlags();
}

StemFlags CountStemFlagBands(const CRect& stem, bool isUp, const StaveParams& staff)
{
    const int width = staff.Space(), flagDistance = std::max(1, staff.height / 4);
    CRect strip(stem.right, stem.top, stem.right + width, stem.bottom);
    strip.Shrink(0, isUp ? 0 : flagDistance, 0, isUp ? flagDistance : 0);
    const Profile rows = staff.image->Rows(strip);
    StemFlags flags;
    for (const Span band : rows.StretchesAtLeast(width / 3))
        if (band.Length() > staff.height / 8 && rows.Sum(band) <= band.Length() * width * 3 / 4) {
            flags.count += (band.Length() + staff.height / 8) / flagDistance;
            flags.area.UnionWith({strip.left, strip.top + band.first, strip.right, strip.top + band.end});
        }
    flags.count = std::min(flags.count, sizes::MostFlags);
    return flags;
}

} // namespace vx
