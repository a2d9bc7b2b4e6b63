// The slur from a small note to its main note may be as short as a head, and end in the middle of its curve.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <climits>

namespace vx {

namespace {

// In spaces
constexpr double WidestGap = 0.9; // below the small head
constexpr double FarthestNote = 3.5, FarthestFromNote = 1;
constexpr double ShortestSlur = 0.7, LeastDrop = 0.2, LeastRise = 0.5;
constexpr double ShortestPiece = 0.35, WidestHidden = 0.4; // of one that ends behind something
constexpr double LeastBulge = 0.07;

/// The left edges of what follows a small note.
struct NotesBehind
{
    int next = INT_MAX; ///< which may be small too
    int chord = INT_MAX;
};

NotesBehind FindNotesBehind(const StaffGauge& staff, const CRect& grace)
{
    NotesBehind notes;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
        if (!stem.notes.IsEmpty() && stem.notesRect.left >= grace.right - staff.space / 4)
            notes.chord = std::min<int>(notes.chord, stem.notesRect.left);
    notes.next = notes.chord;
    for (int i = 0; i < staff.set.graceNotes.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& other = staff.set.graceNotes.GetAt(i);
            other.staff == staff.index && other.rect.left > grace.left)
            notes.next = std::min<int>(notes.next, other.rect.left);
    return notes;
}

/// A whole small arc below the head, which leads at least to the next one.
std::optional<CArcheInfo> SmallArcBelow(const StaffGauge& staff, const CRect& grace, const NotesBehind& notes)
{
    const int s = staff.space, lowest = grace.bottom + int(WidestGap * s);
    for (const ThinStroke& stroke : FindThinStrokes(staff, {grace.left, grace.bottom, notes.next, lowest})) {
        const auto [from, to] = stroke.Chord();
        const double bulge = stroke.Bulge();
        if (std::abs(from.x - grace.left - s / 2) > s || from.y < grace.bottom - s / 4 || from.y > lowest ||
            to.x < notes.next - FarthestFromNote * s || to.x > notes.chord + s || bulge < LeastBulge * s ||
            stroke.Dent() > bulge / 2)
            continue;
        CArcheInfo slur;
        slur.convexDown = true;
        slur.start = from;
        slur.end = {std::max(to.x, notes.next + s / 4), to.y};
        const int middle = (from.x + to.x) / 2, apex = std::max(from.y, to.y);
        slur.apexRect = {middle - 1, apex - 1, middle, apex + 1};
        slur.UpdateInnerRect();
        slur.staff = staff.index;
        return slur;
    }
    return std::nullopt;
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
        // It may vanish in a line of the staff, or behind the stem of the main note.
        const bool isCovered = run.black || mainNote - end <= WidestHidden * s;
        const auto lowest = std::max_element(rows.begin(), rows.end());
        const int drop = width > 0 ? *lowest - rows.front() : 0, rise = width > 0 ? *lowest - rows.back() : 0;
        // Up to a higher head it may only rise.
        const bool bends =
            drop >= LeastDrop * s ? isCovered || 2 * (rows[width / 2] - rows.front()) >= drop : rise >= LeastRise * s;
        if (width < (isCovered ? ShortestPiece : ShortestSlur) * s || end < mainNote - FarthestFromNote * s || !bends)
            continue;
        CArcheInfo slur;
        slur.convexDown = true;
        slur.start = {x, rows.front()};
        slur.end = {std::max(end, mainNote + s / (isCovered ? 2 : 4)), rows.back()};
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
        const NotesBehind notes = FindNotesBehind(staff, grace.rect);
        if (notes.next - grace.rect.right > FarthestNote * staff.space)
            continue;
        std::optional<CArcheInfo> slur = SmallArcBelow(staff, grace.rect, notes);
        if (!slur && notes.next == notes.chord)
            slur = SlurBelow(staff, grace.rect, notes.chord);
        if (slur)
            AddArc(*slur);
    }
}

} // namespace vx
