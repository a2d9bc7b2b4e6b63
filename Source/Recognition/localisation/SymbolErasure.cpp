// Erases what has been located from a copy of the page, so that rests and whole notes stand alone on it.

#include "Recognition/localisation/SymbolErasure.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/page/RegionFill.h"

#include <atomic>

namespace vx {

namespace {

/// From stem to stem, with a margin that counts in lines of the beam.
void EraseBeam(const CLocMgrSet& set, CLocBeamPage beam, double margin, CPageEraser& eraser)
{
    const auto recordOf = [&](const CLocBeamPage::Stem& stem) -> const CLocStem& {
        return set.StemRecordOf(stem.staff, stem.index);
    };
    // Each band joins two neighbours, so the stems must run from left to right. The beam was
    // passed by value, and the caller's order stays as it was.
    std::sort(beam.stems.begin(), beam.stems.end(),
              [&](const auto& a, const auto& b) { return recordOf(a).stemRect.left < recordOf(b).stemRect.left; });
    for (int i = 1; i < beam.stems.Count(); ++i) {
        const CLocBeamPage::Stem &first = beam.stems[i - 1], &second = beam.stems[i];
        const std::optional<Interval> from = BeamSpan(recordOf(first), first.side, StemEnd::Right),
                                      to = BeamSpan(recordOf(second), second.side, StemEnd::Left);
        // The fraction is dropped: a mean thickness of 10 gives 10 rows on either side for a
        // margin of 1, and 3 for a third.
        const int rows = int(margin * set.StaffData(first.staff).context.beamThickness.Mean());
        // A stem without a span leaves out only the pieces that touch it; the rest of the beam is
        // still erased.
        if (from && to)
            eraser.EraseBand(recordOf(first).stemRect.right, {from->first - rows, from->last + rows},
                             recordOf(second).stemRect.left, {to->first - rows, to->last + rows});
    }
}

void EraseStems(CLocMgrSet& set)
{
    for (const auto& staff : set.EachStaff())
        for (const CLocStem& stem : staff->stems) {
            for (const CRect& rect : RectsToErase(stem, staff->context))
                set.eraser.EraseRect(rect);
            // Here mark is a bit's place and not its mask, since markRects is indexed by place.
            // The shift binds tighter than the last &, so one bit is tested at a time.
            for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
                if ((stem.marks & NoteMark::AllLikeWholeNotes) >> mark & 1)
                    set.eraser.EraseRect(stem.markRects[mark]);
        }
}

/// Those that stood too close to another symbol to be seen before.
int FindAccidentalsOnErasedPage(CLocMgrSet& set)
{
    // The page is read through the set and the staff contexts, so both must show the erased runs
    // before the search starts. These runs must have been rebuilt since the last erasing.
    const CLocMgrSet::ShownPage erased(set, set.eraser.Runs());
    std::atomic<int> count = 0;
    // Staves may be worked on at the same time. Each task gets the stems of its own staff, and the
    // count that they share is atomic.
    ShareWork(set.StaffCount(), [&](int staff) {
        for (CLocStem& stem : set.StaffData(staff).stems)
            count += AttachAccidentals(stem, set.StaffData(staff), true);
    });
    return count;
}

// Two stems may have claimed the same accidental in the search. The stems have to be listed from
// right to left: the inner loop stops at the first one that ends more than a staff height left of
// this stem. With a left side at 500 and a height of 80, it goes on while right sides are at 420
// or beyond.
void SettleOverlappingAccidentals(CLocMgrSet& set)
{
    for (const auto& staff : set.EachStaff())
        for (auto stem = staff->stems.begin(); stem != staff->stems.end(); ++stem)
            for (auto left = stem + 1;
                 left != staff->stems.end() && left->boundRect.right >= stem->boundRect.left - staff->context.height;
                 ++left)
                if (RectsOverlap(stem->boundRect, left->boundRect))
                    RemoveOverlappedAccidentals(*stem, *left, staff->context);
}

/// Where two voices meet on one line, each head first finds the accidental that is nearest to it. But these stand in
/// the order of their heads.
void OrderAccidentalsOfUnisons(CLocMgrSet& set)
{
    // Crossed are heads around 100 and 120 whose accidentals lie around 80 and 60: the right head
    // has the one farther left. After the swap the test fails, so no later visit turns the pair
    // back.
    const auto areCrossed = [](const CLocNote& right, const CLocNote& left) {
        return right.position == left.position && right.staffShift == left.staffShift && right.HasAccidental() &&
               left.HasAccidental() && left.headRect.Center().x < right.headRect.left &&
               right.accRect.Center().x < left.accRect.left;
    };
    // Every pair of stems comes up in both orders, so areCrossed needs to test only one of them. A
    // stem is never paired with itself, as the directions must differ.
    for (const auto& staff : set.EachStaff())
        for (CLocStem& stem : staff->stems)
            for (CLocStem& other : staff->stems)
                if (stem.pointsDown != other.pointsDown && RectsOverlap(stem.boundRect, other.boundRect))
                    for (CLocNote& right : stem.notes)
                        for (CLocNote& left : other.notes)
                            if (areCrossed(right, left)) {
                                std::swap(right.accidental, left.accidental);
                                std::swap(right.accRect, left.accRect);
                                // The overlap test for the next pairs reads these bounds, so they
                                // must follow the swapped rectangles.
                                stem.UpdateBoundRect(), other.UpdateBoundRect();
                            }
}

} // namespace

CLocMgrSet::ShownPage::ShownPage(CLocMgrSet& set, const CRunLengthImage& page) : set(set), before(set.Image())
{
    Show(page);
}

// The set and each staff context hold their own pointer to the page, and they must change
// together. Only the address is kept, so the page has to live as long as it is shown.
void CLocMgrSet::ShownPage::Show(const CRunLengthImage& page)
{
    set.shown = &page;
    for (const auto& staff : set.staffData)
        staff->context.image = &page;
}

CPageEraser EraseLocatedSymbols(CLocMgrSet& set)
{
    set.eraser.Attach(set.UnerasedImage());
    EraseStems(set);
    for (const CLocMgr* kind : std::initializer_list<const CLocMgr*>{
             &set.trash, &set.guitarBoxes, &set.texts, &set.beams, &set.graceNotes, &set.clefs, &set.keySignatures,
             &set.timeSignatures, &set.barlines, &set.rests, &set.trills, &set.pedalPed, &set.pedalStar,
             &set.breathMarks})
        kind->MarkOccupied(set.eraser);
    for (const CDynamicSymbol* mark : set.dynamics.all)
        mark->MarkOccupied(set.eraser);
    for (const Rect16& arpeggio : set.arpeggios.Rects())
        set.eraser.EraseRect(arpeggio);
    // Taken before the staff lines are drawn. Nothing that is erased or drawn below reaches this
    // copy, so accidentals found from here on are not erased from it.
    CPageEraser remainder = set.eraser.CopyWithoutRuns();
    set.eraser.DrawStaffLines(set.Staves());
    // The search below reads runs, which do not show the erased and drawn pixels until they are
    // rebuilt.
    set.eraser.RebuildRuns();
    if (FindAccidentalsOnErasedPage(set) > 0) {
        SettleOverlappingAccidentals(set);
        // The stems now have more accidentals to erase. This may cut into the lines just drawn, so
        // these are drawn again, and the runs are rebuilt last.
        EraseStems(set);
        set.eraser.DrawStaffLines(set.Staves());
        set.eraser.RebuildRuns();
    }
    // This needs no further erasing: two heads exchange their rectangles, and together they cover
    // the same ink as before.
    OrderAccidentalsOfUnisons(set);
    return remainder;
}

void EraseAllSymbols(const CLocMgrSet& set, CPageEraser& page)
{
    for (const auto& staff : set.EachStaff())
        EraseNotesWithMarks(*staff, page);
    for (const CLocMgr* kind : set.Managers())
        kind->MarkOccupied(page);
    // The margin is a whole beam thickness here, against the third that CLocMgrBeam::MarkOccupied
    // leaves.
    for (const CLocBeamPage& beam : set.beams.Beams())
        EraseBeam(set, beam, 1, page);
    for (int i = 0; i < set.clefs.GetCount(); ++i) { // The small ones inside a line end outside their boxes, too.
        CRect rect = set.clefs.GetAt(i).rect;
        rect.Grow(0, set.StaffData(set.clefs.GetAt(i).staff).context.Space());
        page.EraseRect(rect);
    }
    for (const Rect16& arpeggio : set.arpeggios.Rects())
        page.EraseRect(arpeggio);
    // EraseLocatedSymbols does not erase these from its page.
    set.longSymbols.MarkOccupied(page);
}

// How the kinds are erased whose ink is not just their rectangles

void CLocMgr::MarkOccupied(CPageEraser& eraser) const
{
    for (const auto& record : records)
        eraser.EraseRect(record->rect);
}

void CLocMgrClef::MarkOccupied(CPageEraser& eraser) const
{
    for (const auto& clef : records) {
        CRect rect = clef->rect;
        // A height of 120 adds 20 rows above and 20 below.
        if (ClefCode::IsGClef(clef->value)) // its thin ends lie outside its box
            rect.Grow(0, rect.Height() / 6);
        eraser.EraseRect(rect);
    }
}

void CLocMgrKeySign::MarkOccupied(CPageEraser& eraser) const
{
    // Erased sign by sign, so that ink between the accidentals stays.
    for (int i = 0; i < GetCount(); ++i)
        for (const std::vector<CRect>* rects : {&EntryAt(i).accidentals, &EntryAt(i).naturals})
            for (const CRect& rect : *rects)
                eraser.EraseRect(rect);
}

void CLocMgrTimeSign::MarkOccupied(CPageEraser& eraser) const
{
    for (int i = 0; i < GetCount(); ++i)
        for (const CRect& element : EntryAt(i).elements)
            eraser.EraseRect(element);
}

void CLocMgrBarline::MarkOccupied(CPageEraser& eraser) const
{
    CLocMgr::MarkOccupied(eraser);
    for (const TSystemBarline& barline : systemBarlines)
        eraser.EraseRect(RectFromXYWH(barline.bounds));
}

void CLocMgrBeam::MarkOccupied(CPageEraser& eraser) const
{
    // The point in 3. matters: in whole numbers, 1 / 3 would be no margin at all.
    for (const CLocBeamPage& beam : beams)
        EraseBeam(set, beam, 1 / 3., eraser);
}

void CLongSymbolRecognizer::MarkOccupied(CPageEraser& eraser) const
{
    for (const CArcheInfo& arc : arcs) {
        const int margin = set.StaffData(arc.staff).context.Space() / 3;
        // With a space of 20 the margin is 6, and the single row 100 becomes {94, 107}.
        const auto rowsOf = [=](int first, int last) { return Span{first - margin, last + margin + 1}; };
        // A hairpin is one band from its upper to its lower line, and what stands between them
        // goes with it.
        if (arc.IsHairpin()) {
            const int left = arc.apexRect.left, right = arc.apexRect.right;
            eraser.EraseBand(left, rowsOf(arc.upperLine.YAt(left), arc.lowerLine.YAt(left)), right,
                             rowsOf(arc.upperLine.YAt(right), arc.lowerLine.YAt(right)));
            continue;
        }
        const CRect& apex = arc.apexRect;
        // An arm is bent: in its middle it has come three quarters of the way up to the apex.
        const auto bendOf = [&](const CPoint& end, int innerX) {
            // An end at row 100 and an apex around row 60 give (100 + 180) / 4 = 70, which is 30
            // of the 40 rows. It holds as well for an arc that hangs down.
            return CPoint((end.x + innerX) / 2, (end.y + 3 * apex.Center().y) / 4);
        };
        const CPoint left = bendOf(arc.start, apex.left), right = bendOf(arc.end, apex.right);
        const Span top = rowsOf(apex.top, apex.bottom), atLeft = rowsOf(left.y, left.y),
                   atRight = rowsOf(right.y, right.y);
        // Five bands follow the arc from start to end. Each begins with the column and rows where
        // the last one stopped, so that no gap is left between them.
        eraser.EraseBand(arc.start.x, rowsOf(arc.start.y, arc.start.y), left.x, atLeft);
        eraser.EraseBand(left.x, atLeft, apex.left, top);
        eraser.EraseBand(apex.left, top, apex.right, top);
        eraser.EraseBand(apex.right, top, right.x, atRight);
        eraser.EraseBand(right.x, atRight, arc.end.x, rowsOf(arc.end.y, arc.end.y));
    }
    for (const CTuplet& tuplet : tuplets)
        for (const CRect& part : {tuplet.leftPart, tuplet.rightPart, tuplet.numberRect})
            eraser.EraseRect(part);
    // Of an ending, only the numbers are erased here, not its line.
    for (const CEnding& ending : endings)
        eraser.EraseRect(ending.numbersRect);
}

} // namespace vx
