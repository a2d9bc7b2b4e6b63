// Where beams lie close to their heads, little of a stem shows between them, and the search for strokes has passed over
// it. Worn print may part other stems from their beam. Needs the beams that have been traced from the rest.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/StemLocalisation.h"

namespace vx {

namespace {

// In spaces
constexpr double LeastShown = 0.3, MostShown = 2;         // of the stem, between beam and head
constexpr double LeastHeadHeight = 0.45, HeadReach = 0.6; // of the ink at its end, and to the side of the head
constexpr double LongestStem = 8;                         // with its beams and a chord: longer ones are barlines
constexpr double LongestHeadRow = 3;                      // wider ink is a line
constexpr double NearestStem = 0.5;                       // to another one
constexpr double BeyondTrace = 3;                         // the last stem of a beam whose lines have run together
constexpr double WidestGap = 1.2;                         // in a stem at the end of a beam
constexpr double EndOfBeam = 0.2;                         // to a stem: there always is one

class ShortStemSearch
{
public:
    explicit ShortStemSearch(const StaffLocData& staff)
        : staff(staff), image(staff.owner.Image()), space(staff.context.Space())
    {}

    /// All strokes between the beams of the staff and heads, also those of known stems.
    std::vector<CRect> Find() const
    {
        std::vector<CRect> strokes;
        for (const CLocStem& stem : staff.stems)
            for (const CLocStem::End end : {CLocStem::Upper, CLocStem::Lower})
                if (const BeamLine& beam = stem.segments[end]; beam.valid && beam.Length() >= 2 * space)
                    FollowBeam(beam, end == CLocStem::Upper ? 1 : -1, strokes);
        return strokes;
    }

    std::vector<CRect> WithoutKnown(const std::vector<CRect>& strokes) const
    {
        std::vector<CRect> found;
        for (const CRect& stroke : strokes)
            if (!HasStemNear(stroke, found) && staff.owner.NearestStaff(stroke) == &staff)
                found.push_back(stroke);
        return found;
    }

private:
    void FollowBeam(const BeamLine& beam, int inwards, std::vector<CRect>& strokes) const
    {
        staff.owner.StopIfCancelled();
        const int beyond = int(BeyondTrace * space);
        for (int x = std::max(beam.x1 - beyond, 0); x < std::min(beam.x2 + beyond, image.Width()); ++x) {
            const CRect stroke = StrokeIn(x, image.ColumnRunAt(x, beam.YAt(x) + beam.thickness / 2), inwards);
            if (!stroke.IsEmpty()) {
                strokes.push_back(stroke);
                x = stroke.right;
            }
        }
    }

    /// Of the ink of a column that begins with a beam: empty unless thin rows follow, and then those of a head.
    CRect StrokeIn(int x, const Run& ink, int inwards) const
    {
        if (!ink.black || ink.Length() > LongestStem * space)
            return {};
        const int widest = staff.context.stemWidth + 2;
        int thinRows = 0, headRows = 0;
        Run columns;
        for (int y = inwards > 0 ? ink.start : ink.end - 1; y >= ink.start && y < ink.end; y += inwards) {
            const Run row = image.RowRunAt(x, y);
            const bool isThin = row.Length() <= widest, isLine = row.Length() > LongestHeadRow * space;
            const int toHead = inwards > 0 ? x - row.start : row.end - 1 - x;
            if (isThin && headRows == 0)
                columns = row, ++thinRows;
            else if (!isThin && !isLine && thinRows >= LeastShown * space && toHead >= HeadReach * space)
                ++headRows;
        }
        if (thinRows < LeastShown * space || thinRows > MostShown * space || headRows < LeastHeadHeight * space)
            return {};
        return {columns.start, ink.start, columns.end, ink.end};
    }

    bool HasStemNear(const CRect& stroke, const std::vector<CRect>& found) const
    {
        CRect around = stroke;
        around.Grow(int(NearestStem * space), 0);
        const auto isNear = [&](const CLocStem& stem) { return RectsOverlap(stem.stemRect, around); };
        for (int index = 0; index < staff.owner.StaffCount(); ++index)
            if (const auto& stems = staff.owner.StaffData(index).stems; std::any_of(stems.begin(), stems.end(), isNear))
                return true;
        return std::any_of(found.begin(), found.end(), [&](const CRect& other) { return RectsOverlap(other, around); });
    }

    const StaffLocData& staff;
    const CRunLengthImage& image;
    const int space;
};

/// The row behind a beam that another stem has at this end, if it ends in line with this one, and a gap parts them.
std::optional<int> EndBehindGap(const CLocStem& stem, CLocStem::End end, const StaffLocData& staff)
{
    const CRunLengthImage& image = staff.owner.Image();
    const int space = staff.context.Space(), x = stem.stemRect.Center().x;
    for (const CLocStem& other : staff.stems) {
        const BeamLine& beam = other.segments[end];
        if (!beam.valid || beam.Length() < 2 * space)
            continue;
        const int top = beam.YAt(x), bottom = top + beam.thickness, middle = (top + bottom) / 2;
        const int gap = end == CLocStem::Upper ? stem.stemRect.top - bottom : top - stem.stemRect.bottom;
        const Run ink = image.RowRunAt(x, middle);
        const int toEnd = std::min(stem.stemRect.left - ink.start, ink.end - stem.stemRect.right);
        if (gap > 0 && gap <= WidestGap * space && ink.black && toEnd <= EndOfBeam * space && ink.start <= beam.x2 &&
            ink.end >= beam.x1)
            return end == CLocStem::Upper ? top : bottom;
    }
    return std::nullopt;
}

void LeadStemsToBeams(StaffLocData& staff)
{
    for (CLocStem& stem : staff.stems)
        for (const CLocStem::End end : {CLocStem::Upper, CLocStem::Lower})
            if (const std::optional<int> row = EndBehindGap(stem, end, staff); row && !stem.segments[end].valid)
                (end == CLocStem::Upper ? stem.stemRect.top : stem.stemRect.bottom) = *row;
}

} // namespace

void FindShortStems(CLocMgrSet& page)
{
    ShareWork(page.StaffCount(), [&](int index) { LeadStemsToBeams(page.StaffData(index)); });
    std::vector<std::vector<CRect>> strokes(page.StaffCount());
    ShareWork(page.StaffCount(), [&](int index) { strokes[index] = ShortStemSearch(page.StaffData(index)).Find(); });
    for (int index = 0; index < page.StaffCount(); ++index)
        for (const CRect& stroke : ShortStemSearch(page.StaffData(index)).WithoutKnown(strokes[index]))
            page.InsertStemRecord(index, CLocStem::At(stroke));
}

} // namespace vx
