// The slur from a small note to its main note may be as short as a head, and end in the middle of its curve.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

namespace {

// In spaces
constexpr double WidestGap = 0.9; // below the small head
constexpr double FarthestNote = 3.5, FarthestFromNote = 1;
constexpr double ShortestSlur = 0.7, LeastDrop = 0.25, LeastRise = 0.5;

/// The left edge of the chord behind a small note; nothing when another small note stands between them.
std::optional<int> MainNoteBehind(const StaffGauge& staff, const CRect& grace)
{
    std::optional<int> nearest;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
        if (const int left = stem.notesRect.left;
            !stem.notes.IsEmpty() && left >= grace.right - staff.space / 4 && (!nearest || left < *nearest))
            nearest = left;
    if (!nearest || *nearest - grace.right > FarthestNote * staff.space)
        return std::nullopt;
    for (int i = 0; i < staff.set.graceNotes.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& other = staff.set.graceNotes.GetAt(i);
            other.staff == staff.index && other.rect.left > grace.left && other.rect.left < *nearest)
            return std::nullopt;
    return nearest;
}

/// A thin stroke that leaves the head downwards and bends towards the main note.
std::optional<CArcheInfo> SlurBelow(const StaffGauge& staff, const CRect& grace, int mainNote)
{
    const CRunLengthImage& image = staff.image;
    const int s = staff.space, thickest = std::max(3, s / 3);
    const auto isFreeStroke = [&](int x, const Run& run) {
        return run.black && run.Length() <= thickest && staff.TouchesStaffLine({run.start, run.end - 1}, x) < 0;
    };
    const auto liesOnLine = [&](int x, const Run& run) {
        const int line = staff.TouchesStaffLine({run.start, run.end - 1}, x);
        return run.black && run.Length() <= thickest + staff.line && run.start + 1 < line;
    };
    for (int x = grace.left; x < grace.right; ++x) {
        Run run; // below it there may be a line of the staff first
        image.ForEachBlackRunOfColumn(x, grace.bottom + 1, grace.bottom + int(WidestGap * s), [&](const Run& met) {
            if (!run.black && met.start > grace.bottom && isFreeStroke(x, met))
                run = met;
        });
        if (!run.black)
            continue;
        std::vector<int> rows;
        for (int column = x; (isFreeStroke(column, run) || liesOnLine(column, run)) && column < mainNote; ++column) {
            rows.push_back(run.start);
            const Run last = std::exchange(run, {});
            image.ForEachBlackRunOfColumn(column + 1, last.start - 1, last.end + 1, [&](const Run& met) { run = met; });
        }
        const int width = int(rows.size()), end = x + width;
        const auto lowest = std::max_element(rows.begin(), rows.end());
        const int drop = width > 0 ? *lowest - rows.front() : 0, rise = width > 0 ? *lowest - rows.back() : 0;
        // Up to a higher head it may only rise.
        const bool bends = drop >= LeastDrop * s ? 2 * (rows[width / 2] - rows.front()) >= drop : rise >= LeastRise * s;
        if (width < ShortestSlur * s || end < mainNote - FarthestFromNote * s || !bends)
            continue;
        CArcheInfo slur;
        slur.convexDown = true;
        slur.start = {x, rows.front()};
        slur.end = {std::max(end, mainNote + s / 4), rows.back()};
        const int apex = x + int(lowest - rows.begin());
        slur.apexRect = {apex - 1, *lowest - 1, apex, *lowest + 1};
        slur.UpdateInnerRect();
        slur.staff = staff.index;
        return slur;
    }
    return std::nullopt;
}

} // namespace

void CLongSymbolRecognizer::FindSlursOfGraceNotes(const StaffGauge& staff)
{
    for (int i = 0; i < set.graceNotes.GetCount(); ++i) {
        const CLocMgr::TLocMgrData& grace = set.graceNotes.GetAt(i);
        const auto beginsThere = [&](const CArcheInfo& arc) {
            return !arc.IsHairpin() && std::abs(arc.start.x - grace.rect.left) <= staff.space &&
                   arc.start.y >= grace.rect.top - staff.space && arc.start.y <= grace.rect.bottom + 2 * staff.space;
        };
        if (grace.staff != staff.index || std::any_of(arcs.begin(), arcs.end(), beginsThere))
            continue;
        if (const std::optional<int> mainNote = MainNoteBehind(staff, grace.rect))
            if (const std::optional<CArcheInfo> slur = SlurBelow(staff, grace.rect, *mainNote))
                AddArc(*slur);
    }
}

} // namespace vx
