#include "Recognition/marks/TaperedMarks.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/Words.h"
#include "Recognition/notes/StemAttachments.h"

#include <algorithm>

namespace vx {

namespace {

// In spaces
constexpr double LowestWedge = 0.7, HighestWedge = 1.6, WidestWedge = 0.8;
constexpr double NarrowestBroadEnd = 0.28;   // a worn 3 is a thin stroke
constexpr double FarthestPointOfWedge = 0.2; // from its middle
constexpr double LowestComma = 0.8, WidestComma = 0.75, NarrowestKnob = 0.28;
constexpr double LeastBendOfComma = 0.12;                    // to the left, from its knob to its tip
constexpr double HighestAboveStaff = 3, LowestInStaff = 0.4; // of the top of a comma
constexpr double FarthestAboveStaff = 1.3;                   // of its tail
constexpr int RaggedPart = 10;                               // of a space, at the sides of a wedge
constexpr int PartsToTip = 8;                                // of the height of a comma
constexpr int LongestCrossedRun = 2;                         // a longer one is a line of the staff

constexpr double MostPointOfWedge = 0.7;   // of the width of its broad end
constexpr double LeastKnobOfComma = 0.6;   // of its broadest third: both thirds above the tail
constexpr double MostTailOfComma = 0.85;   // of its broadest third
constexpr double MostTipOfComma = 0.7;     // of its broadest third
constexpr double LeastMiddleOfWedge = 0.4; // of both ends together; a 1 is thinner between its flag and its foot

/// A piece of ink that has one run in each row.
class Stroke
{
public:
    /// Empty for what branches, or is larger than such a sign.
    static std::optional<Stroke> At(const StaveParams& staff, CPoint point)
    {
        Stroke stroke;
        const Run seed = staff.image->RowRunAt(point.x, point.y);
        const int s = staff.Space(), highest = int(HighestWedge * s);
        if (!seed.black || seed.Length() > WidestWedge * s)
            return std::nullopt;
        std::vector<Run> above, below;
        if (!Follow(staff, seed, point.y, -1, highest, above) || !Follow(staff, seed, point.y, +1, highest, below))
            return std::nullopt;
        stroke.rows.assign(above.rbegin(), above.rend());
        stroke.rows.push_back(seed);
        stroke.rows.insert(stroke.rows.end(), below.begin(), below.end());
        stroke.top = point.y - int(above.size());
        return stroke;
    }

    int Height() const { return int(rows.size()); }
    Rect16 Box() const
    {
        int left = rows[0].start, right = rows[0].end;
        for (const Run& row : rows)
            left = std::min(left, row.start), right = std::max(right, row.end);
        return Rect16(left, top, right, top + Height());
    }
    /// Of a third of the rows, 0 for the highest one.
    double MeanWidth(int third) const { return Mean(third, 3, WidthOf); }
    double Middle(int third) const { return Mean(third, 3, MiddleOf); }
    /// Of the lowest rows
    double WidthOfTip() const { return Mean(PartsToTip - 1, PartsToTip, WidthOf); }
    double MiddleOfTip() const { return Mean(PartsToTip - 1, PartsToTip, MiddleOf); }

    /// Whether each row lies within the one before it, from the widest one up (-1) or down (+1), but for so many
    /// pixels: its edges are ragged, and on a scan it leans.
    bool Narrows(int step, int ragged) const
    {
        const auto isNarrower = [](const Run& a, const Run& b) { return a.Length() < b.Length(); };
        const int widest = int(std::max_element(rows.begin(), rows.end(), isNarrower) - rows.begin());
        Run outer = rows[widest];
        for (int i = widest; i >= 0 && i < Height(); i += step) {
            if (rows[i].start < outer.start - ragged || rows[i].end > outer.end + ragged)
                return false;
            outer.start = std::max(outer.start, rows[i].start);
            outer.end = std::min(outer.end, rows[i].end);
        }
        return true;
    }

private:
    static double WidthOf(const Run& row) { return row.Length(); }
    static double MiddleOf(const Run& row) { return (row.start + row.end) / 2.; }

    double Mean(int part, int parts, double (*value)(const Run&)) const
    {
        const int first = part * Height() / parts, end = (part + 1) * Height() / parts;
        double sum = 0;
        for (int i = first; i < end; ++i)
            sum += value(rows[i]);
        return sum / std::max(end - first, 1);
    }

    /// Where a page was turned or is worn, a line of the staff comes in pieces.
    static bool LiesOnLine(const StaveParams& staff, CPoint point)
    {
        const StaffSegment lines = staff.LinesAt(point.x);
        return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int line) { return std::abs(point.y - line) <= staff.thickestLine; });
    }

    /// Across a line of the staff it goes on as it was. False when it does not end.
    static bool Follow(const StaveParams& staff, Run run, int y, int step, int highest, std::vector<Run>& rows)
    {
        const int s = staff.Space();
        for (int hidden = 0; int(rows.size()) <= highest;) {
            y += step;
            int count = 0;
            Run next;
            staff.image->ForEachBlackRunOfRow(y, run.start - 1, run.end + 1, [&](const Run& part) {
                next = staff.image->RowRunAt(part.start, y);
                ++count;
            });
            if (count == 0) { // it ended at the line, or before it
                rows.resize(rows.size() - hidden);
                return true;
            }
            const bool isRagged = next.start < run.start - s / 5 || next.end > run.end + s / 5;
            const bool isLine = next.Length() > LongestCrossedRun * s ||
                                ((count > 1 || isRagged) && LiesOnLine(staff, {run.Middle(), y}));
            if ((!isLine && (count > 1 || next.Length() > WidestWedge * s)) || hidden > s / 2)
                return false;
            hidden = isLine ? hidden + 1 : 0;
            run = isLine ? run : next;
            rows.push_back(run);
        }
        return false;
    }

    std::vector<Run> rows;
    int top = 0;
};

bool IsComma(const Stroke& stroke, int s)
{
    const Rect16 box = stroke.Box();
    const double top = stroke.MeanWidth(0), middle = stroke.MeanWidth(1), knob = std::max(top, middle);
    return stroke.Height() >= LowestComma * s && box.Width() <= WidestComma * s && knob >= NarrowestKnob * s &&
           std::min(top, middle) >= LeastKnobOfComma * knob && stroke.MeanWidth(2) <= MostTailOfComma * knob &&
           stroke.WidthOfTip() <= MostTipOfComma * knob &&
           stroke.Middle(1) - stroke.MiddleOfTip() >= LeastBendOfComma * s && stroke.Middle(1) >= stroke.Middle(0);
}

} // namespace

std::optional<Rect16> FindWedgeAt(const StaveParams& staff, CPoint point, int direction)
{
    const std::optional<Stroke> stroke = Stroke::At(staff, point);
    const int s = staff.Space();
    if (!stroke || stroke->Height() < LowestWedge * s || stroke->Height() > HighestWedge * s)
        return std::nullopt;
    const int nearest = direction > 0 ? 0 : 2, farthest = 2 - nearest;
    const double tip = stroke->MeanWidth(nearest), middle = stroke->MeanWidth(1), end = stroke->MeanWidth(farthest);
    const Rect16 box = stroke->Box();
    const bool isWedge = end >= NarrowestBroadEnd * s && box.Width() <= WidestWedge * s && IsWedge(box) &&
                         stroke->Narrows(-direction, std::max(1, s / RaggedPart)) && tip <= MostPointOfWedge * end &&
                         middle >= LeastMiddleOfWedge * (tip + end) &&
                         std::abs(stroke->Middle(nearest) - stroke->Middle(farthest)) <= FarthestPointOfWedge * s;
    return isWedge && !IsPartOfWord(staff, box) ? std::optional(box) : std::nullopt;
}

bool LiesOnWedge(const CLocMgrSet& set, const CRect& glyph)
{
    const auto hasWedge = [&](const CLocStem& stem) {
        for (const std::uint32_t staccato : {NoteMark::StaccatoAbove, NoteMark::StaccatoBelow})
            if (const CRect& mark = stem.markRects[MarkIndex(staccato)];
                stem.marks & staccato && IsWedge(mark) && RectsOverlap(mark, glyph))
                return true;
        return false;
    };
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        if (const auto& stems = set.StaffData(staff).stems; std::any_of(stems.begin(), stems.end(), hasWedge))
            return true;
    return false;
}

void FindBreathMarks(CLocMgrSet& set)
{
    for (int index = 0; index < set.StaffCount(); ++index) {
        StaffLocData& data = set.StaffData(index);
        const StaveParams& staff = data.context;
        const StaffRecord& record = set.Staves()[index];
        const int s = staff.Space();
        const auto standsAtTop = [&](const CRect& rect) {
            const int top = staff.LinesAt(rect.Center().x).Top();
            return top - rect.top <= HighestAboveStaff * s && rect.top - top <= LowestInStaff * s &&
                   top - rect.bottom <= FarthestAboveStaff * s;
        };
        const auto standsAtNote = [&](const CRect& rect) { // and not between two of them
            const auto isAccidental = [&](const CLocNote& note) {
                return note.HasAccidental() && RectsOverlap(note.accRect, rect);
            };
            return std::any_of(data.stems.begin(), data.stems.end(), [&](const CLocStem& stem) {
                return (rect.Center().x >= stem.notesRect.left && rect.Center().x < stem.notesRect.right) ||
                       std::any_of(stem.notes.begin(), stem.notes.end(), isAccidental);
            });
        };
        const auto isBreathMark = [&](const CRect& rect) {
            return standsAtTop(rect) && !standsAtNote(rect) && !set.breathMarks.Overlaps(RectToXYWH(rect)) &&
                   !set.graceNotes.Overlaps(RectToXYWH(rect)) && !set.keySignatures.Overlaps(RectToXYWH(rect)) &&
                   !set.timeSignatures.Overlaps(RectToXYWH(rect)) && !LiesInTextBesideStaff(set, rect) &&
                   !IsPartOfWord(staff, rect) && !StandsBeforeMusic(set, index, rect);
        };
        const int first = std::min(record.First().Top(), record.Last().Top()) - int(HighestAboveStaff * s),
                  last = std::max(record.First().Top(), record.Last().Top()) + s;
        for (int y = std::max(first, 0); y <= last; y += std::max(s / 4, 1))
            set.Image().ForEachBlackRunOfRow(y, record.xStart, record.xEnd, [&](const Run& run) {
                const std::optional<Stroke> stroke = Stroke::At(staff, {run.start, y});
                if (!stroke || !IsComma(*stroke, s) || !isBreathMark(stroke->Box()))
                    return;
                set.breathMarks.AddRect(index, stroke->Box());
                for (CLocStem& stem : data.stems)
                    RemoveOverlappedDots(stem, stroke->Box());
            });
    }
}

} // namespace vx
