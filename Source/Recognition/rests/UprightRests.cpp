#include "Recognition/rests/UprightRests.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/LocMgrRest.h"

namespace vx {

namespace {

constexpr size_t LeastOnPage = 4; // a single one may be what is left of a note

// In spaces
constexpr double ShortestStroke = 1.6, LongestStroke = 2.7; // with one hook; each further one adds a space
constexpr double WidestStroke = 0.3;                        // to each side
constexpr double ShortestHook = 0.7, LongestHook = 1.7;
constexpr double RoomBelowHook = 0.1;
constexpr int LeastBarePercent = 90; // of the rows below the hooks

struct UprightRest
{
    int staff;
    int kind;
    CRect rect;
};

/// How far the ink of a row reaches to both sides of a stroke.
struct Reach
{
    int left = 0;
    int right = 0;
};

class UprightRestTest
{
public:
    UprightRestTest(const CLocStem& stem, const StaffLocData& staff)
        : rect(stem.stemRect), image(staff.owner.Image()), stroke(stem.stemRect), s(staff.context.Space()),
          halfLine(staff.context.LineSum() / staff.context.LineCount() / 2 + 1),
          lines(staff.context.LinesAt(stroke.Center().x))
    {}

    int Kind()
    {
        if (lines.lineCount != 5 || stroke.top < lines.Top() - s / 2 || stroke.bottom > lines.Bottom() + s / 2)
            return RestKind::None;
        const int leftHooks = CountHooks(&Reach::left), rightHooks = CountHooks(&Reach::right);
        const int hooks = std::max(leftHooks, rightHooks);
        if (std::min(leftHooks, rightHooks) > 0 || hooks == 0 || rightHooks > 1 ||
            stroke.Height() < (ShortestStroke + hooks - 1) * s || stroke.Height() > (LongestStroke + hooks - 1) * s ||
            !IsBareBelow(stroke.top + int((hooks + RoomBelowHook) * s)))
            return RestKind::None;
        return rightHooks > 0 ? RestKind::Quarter : RestKind::Eighth + leftHooks - 1;
    }

    CRect rect; ///< of its hooks and stroke

private:
    /// From the top of the stroke down, a space apart from each other.
    int CountHooks(int Reach::*side)
    {
        for (int hooks = 0;; ++hooks) {
            int rows = 0;
            for (int y = stroke.top + hooks * s; y < std::min(stroke.top + (hooks + 1) * s, stroke.bottom); ++y)
                if (const Reach reach = ReachAt(y); reach.*side >= ShortestHook * s && reach.*side <= LongestHook * s) {
                    ++rows;
                    rect.UnionWith({stroke.left - reach.left, y, stroke.right + reach.right, y + 1});
                }
            if (rows < std::max(s / 5, 1))
                return hooks;
        }
    }

    bool IsBareBelow(int top) const
    {
        int rows = 0, bareRows = 0;
        for (int y = top; y < stroke.bottom; ++y)
            if (!IsOnLine(y)) {
                const Reach reach = ReachAt(y);
                ++rows, bareRows += std::max(reach.left, reach.right) <= WidestStroke * s;
            }
        return 100 * bareRows >= LeastBarePercent * rows;
    }

    bool IsOnLine(int y) const
    {
        return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int line) { return std::abs(y - line) <= halfLine; });
    }

    Reach ReachAt(int y) const
    {
        const Run run = image.RowRunAt(stroke.Center().x, y);
        if (!run.black || IsOnLine(y))
            return {};
        return {std::max(stroke.left - run.start, 0), std::max(run.end - stroke.right, 0)};
    }

    const CRunLengthImage& image;
    const CRect stroke;
    const int s, halfLine;
    const StaffSegment lines;
};

/// A flag that ends close below its head looks like such a rest, too. But its stem is longer.
bool IsFlag(const CRect& stroke, const StaffLocData& staff)
{
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        return stem.flags > 0 && !stem.notes.IsEmpty() &&
               stem.stemRect.Height() > LongestStroke * staff.context.Space() && RectsOverlap(stem.flagRect, stroke) &&
               RectsOverlap(stem.notesRect, stroke);
    });
}

} // namespace

/// Where a page has such rests, the hook of some is taken for a head. But no note without a beam has so short a stem.
static void TakeNotesForRests(CLocMgrSet& set, std::vector<UprightRest>& rests)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (int index = set.StaffData(staff).StemCount(); --index >= 0;) {
            const CLocStem& stem = set.StaffData(staff).stems[index];
            if (stem.notes.Count() != 1 || stem.HasBeams() || stem.notes[0].HasAccidental())
                continue;
            UprightRestTest test(stem, set.StaffData(staff));
            if (const int kind = test.Kind()) {
                rests.push_back({staff, kind, test.rect});
                set.RemoveStemRecord(staff, index);
            }
        }
}

void FindUprightRests(CLocMgrSet& set)
{
    std::vector<UprightRest> rests;
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems)
            if (stem.notes.IsEmpty() && !IsFlag(stem.stemRect, set.StaffData(staff))) {
                UprightRestTest test(stem, set.StaffData(staff));
                if (const int kind = test.Kind())
                    rests.push_back({staff, kind, test.rect});
            }
    if (rests.size() < LeastOnPage)
        return;
    TakeNotesForRests(set, rests);
    for (const UprightRest& rest : rests)
        set.rests.AddRest(rest.staff, rest.rect, rest.kind);
}

} // namespace vx
