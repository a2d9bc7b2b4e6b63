/*
 * Walks through the bars of each staff in steps of half a head's width and looks for fermatas
 * around the staff lines there. A find counts if this staff is the nearest, no mark holds it yet
 * and it does not pass for another sign; it then goes to whatever began last before it in its bar.
 * Stems, rests, beams and text have to be on the page before this runs.
 */
#include "Recognition/marks/LateFermatas.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/StemAttachments.h"

#include <algorithm>
#include <climits>

namespace vx {

namespace {

constexpr int ReachOverDynamics = 9; // spaces

/// A beam over a speck has its shape, too, and so have a tie beside a head, and letters below the staff, as in "Ped.".
bool IsOtherSign(const CLocMgrSet& page, std::uint32_t mark, CRect fermata, int space)
{
    constexpr int Highest = 2; // spaces
    // Half a space of margin, so that a head close by counts even if it does not touch the box.
    CRect around = fermata;
    around.Grow(space / 2, space / 2);
    const auto isBesideHead = [&](const auto& staff) {
        return std::any_of(staff->stems.begin(), staff->stems.end(), [&](const CLocStem& stem) {
            return !stem.notes.IsEmpty() && RectsOverlap(stem.notesRect, around);
        });
    };
    // With a space of 10 pixels, a box 21 high is too tall.
    return fermata.Height() > Highest * space || page.HasDynamicOrPedalAt(fermata) || page.BeamAt(fermata, 0) ||
           std::any_of(page.EachStaff().begin(), page.EachStaff().end(), isBesideHead) ||
           (mark == NoteMark::FermataBelow && page.OverlapsText(RectToXYWH(fermata)));
}

/// Whether a note or a rest has it already.
bool IsTaken(const CLocMgrSet& page, const CRect& fermata)
{
    const CPoint middle = fermata.Center();
    return std::any_of(page.EachStaff().begin(), page.EachStaff().end(),
                       [&](const auto& staff) { return StaffMarksContainPoints(*staff, middle, middle); });
}

/// Gives it to the note or the rest of its bar that began last before it.
void HoldLastBefore(CLocMgrSet& page, StaffLocData& staff, std::uint32_t mark, const CRect& fermata)
{
    const int x = fermata.Center().x;
    const std::vector<Span> bars = staff.Bars();
    const auto bar = std::find_if(bars.begin(), bars.end(), [&](const Span& each) { return x < each.end; });
    // Starting from the bar's left edge keeps out notes of earlier bars; without a bar, INT_MAX
    // lets nothing qualify.
    int latest = bar != bars.end() ? bar->first : INT_MAX;
    CLocStem* held = nullptr;
    for (CLocStem& stem : staff.stems)
        if (!stem.notes.IsEmpty() && stem.notesRect.left < x && stem.notesRect.left > latest)
            held = &stem, latest = stem.notesRect.left;
    // A rest wins only if it begins later than the stem: with stems at 120 and 180, a rest at 200
    // and the fermata at 220, held becomes null and latest 200.
    for (int i = 0; i < page.rests.GetCount(); ++i)
        if (CLocMgrRest::Record& rest = page.rests.RestAt(i);
            rest.staff == staff.staffIndex && rest.rect.left < x && rest.rect.left > latest)
            held = nullptr, latest = rest.rect.left;
    // Rests of several voices may begin in the same column, and each of them gets the fermata.
    for (int i = 0; i < page.rests.GetCount() && held == nullptr; ++i)
        if (CLocMgrRest::Record& rest = page.rests.RestAt(i);
            rest.staff == staff.staffIndex && rest.rect.left == latest)
            rest.fermataRect = fermata;
    if (held != nullptr)
        held->marks |= mark, held->markRects[MarkIndex(mark)] = fermata;
}

} // namespace

void FindLateFermatas(CLocMgrSet& page)
{
    for (const auto& staff : page.EachStaff()) {
        // At least 1, or the loop over x would not advance.
        const int half = std::max(staff->context.filledHeadWidth.Mean() / 2, 1);
        for (const Span& bar : staff->Bars())
            for (int x = bar.first + half; x < bar.end - half; x += half) {
                // Neighbouring windows overlap by half, so a sign cut by one edge can lie whole in
                // the next; IsTaken stops a second entry.
                const StaffSegment lines = staff->context.LinesAt(x);
                MarkRects rects;
                const std::uint32_t marks = FindFermatas(
                    staff->context, {x - half, lines.Top(), x + half, lines.Bottom()}, rects, ReachOverDynamics);
                for (const std::uint32_t mark : {NoteMark::FermataAbove, NoteMark::FermataBelow})
                    if (const CRect fermata = rects[MarkIndex(mark)];
                        marks & mark && page.NearestStaff(fermata) == staff.get() && !IsTaken(page, fermata) &&
                        !IsOtherSign(page, mark, fermata, staff->context.Space()))
                        HoldLastBefore(page, *staff, mark, fermata);
            }
    }
}

} // namespace vx
