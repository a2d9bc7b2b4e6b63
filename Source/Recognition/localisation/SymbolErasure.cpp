// Erases what has been located from a copy of the page, so that rests and whole notes stand alone on it.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/FingersInUse.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/page/RegionFill.h"

#include <atomic>
#include <cmath>

namespace vx {

namespace {

/// Unlike other marks, they would pass for whole notes.
constexpr std::uint32_t Mordents[] = {NoteMark::MordentAbove, NoteMark::MordentBelow, NoteMark::InvertedMordentAbove,
                                      NoteMark::InvertedMordentBelow};

// Of the digit of a fingering, in spaces. The 6 of a sextuplet is larger, the 2 of "a 2" smaller.
constexpr double ShortestFinger = 0.95, TallestFinger = 1.3;
constexpr double FarthestFromHead = 0.5, FarthestFromStem = 2.6, FarthestFromStaff = 1;

/// Close above or below the note, or the staff around it, in the middle of its head.
bool StandsLikeFingering(const CRect& digit, const CLocStem& stem, const StaveParams& staff)
{
    const double space = staff.Space();
    const StaffSegment lines = staff.LinesAt(digit.Center().x);
    const int toNote = std::max(digit.top - stem.boundRect.bottom, stem.boundRect.top - digit.bottom);
    const int toStaff = std::max(digit.top - lines.Bottom(), lines.Top() - digit.bottom);
    const bool isClose = toNote <= FarthestFromStem * space || (toStaff >= 0 && toStaff <= FarthestFromStaff * space);
    return digit.Height() >= ShortestFinger * space && digit.Height() <= TallestFinger * space &&
           std::abs(digit.Center().x - stem.notesRect.Center().x) <= FarthestFromHead * space && isClose;
}

/// From stem to stem, with a margin that counts in lines of the beam.
void EraseBeam(const CLocMgrSet& set, CLocBeamPage beam, double margin, CPageEraser& eraser)
{
    const auto recordOf = [&](const CLocBeamPage::Stem& stem) -> const CLocStem& {
        return set.StemRecordOf(stem.staff, stem.index);
    };
    std::sort(beam.stems.begin(), beam.stems.end(),
              [&](const auto& a, const auto& b) { return recordOf(a).stemRect.left < recordOf(b).stemRect.left; });
    for (int i = 1; i < beam.stems.Count(); ++i) {
        const CLocBeamPage::Stem &first = beam.stems[i - 1], &second = beam.stems[i];
        const std::optional<Interval> from = BeamSpan(recordOf(first), first.side, StemEnd::Right),
                                      to = BeamSpan(recordOf(second), second.side, StemEnd::Left);
        const int rows = int(margin * set.StaffData(first.staff).context.beamThickness.Mean());
        if (from && to)
            eraser.EraseBand(recordOf(first).stemRect.right, {from->first - rows, from->last + rows},
                             recordOf(second).stemRect.left, {to->first - rows, to->last + rows});
    }
}

} // namespace

CLocMgrSet::ShownPage::ShownPage(CLocMgrSet& set, const CRunLengthImage& page) : set(set), before(set.Image())
{
    Show(page);
}

void CLocMgrSet::ShownPage::Show(const CRunLengthImage& page)
{
    set.shown = &page;
    for (const auto& staff : set.staffData)
        staff->context.image = &page;
}

CPageEraser CLocMgrSet::EraseLocatedSymbols()
{
    eraser.Attach(image);
    EraseStems();
    for (const CLocMgr* kind : std::initializer_list<const CLocMgr*>{
             &trash, &guitarBoxes, &texts, &beams, &graceNotes, &clefs, &keySignatures, &timeSignatures, &barlines,
             &rests, &trills, &pedalPed, &pedalStar, &breathMarks})
        kind->MarkOccupied(eraser);
    for (const CDynamicSymbol* mark : dynamics.all)
        mark->MarkOccupied(eraser);
    for (const Rect16& arpeggio : arpeggios.Rects())
        eraser.EraseRect(arpeggio);
    CPageEraser remainder = eraser.CopyWithoutRuns();
    eraser.DrawStaffLines(staves);
    eraser.RebuildRuns();
    if (FindAccidentalsOnErasedPage() > 0) {
        SettleOverlappingAccidentals();
        EraseStems();
        eraser.DrawStaffLines(staves);
        eraser.RebuildRuns();
    }
    return remainder;
}

void CLocMgrSet::EraseStems()
{
    for (const auto& staff : staffData)
        for (const CLocStem& stem : staff->stems) {
            for (const CRect& rect : RectsToErase(stem, staff->context))
                eraser.EraseRect(rect);
            for (const std::uint32_t mordent : Mordents)
                if (stem.marks & mordent)
                    eraser.EraseRect(stem.markRects[MarkIndex(mordent)]);
        }
}

void CLocMgrSet::EraseAllSymbols(CPageEraser& page) const
{
    for (const auto& staff : staffData)
        EraseNotesWithMarks(*staff, page);
    for (const CLocMgr* kind : managers)
        kind->MarkOccupied(page);
    for (const CLocBeamPage& beam : beams.Beams())
        EraseBeam(*this, beam, 1, page);
    for (int i = 0; i < clefs.GetCount(); ++i) { // The small ones inside a line end outside their boxes, too.
        CRect rect = clefs.GetAt(i).rect;
        rect.Grow(0, StaffData(clefs.GetAt(i).staff).context.Space());
        page.EraseRect(rect);
    }
    for (const Rect16& arpeggio : arpeggios.Rects())
        page.EraseRect(arpeggio);
    longSymbols.MarkOccupied(page);
}

/// Those that stood too close to another symbol to be seen before.
int CLocMgrSet::FindAccidentalsOnErasedPage()
{
    const ShownPage erased(*this, eraser.Runs());
    std::atomic<int> count = 0;
    ShareWork(StaffCount(), [&](int staff) {
        for (CLocStem& stem : StaffData(staff).stems)
            count += AttachAccidentals(stem, StaffData(staff), true);
    });
    return count;
}

void CLocMgrSet::SettleOverlappingAccidentals()
{
    for (const auto& staff : staffData)
        for (auto stem = staff->stems.begin(); stem != staff->stems.end(); ++stem)
            for (auto left = stem + 1;
                 left != staff->stems.end() && left->boundRect.right >= stem->boundRect.left - staff->context.height;
                 ++left)
                if (RectsOverlap(stem->boundRect, left->boundRect))
                    RemoveOverlappedAccidentals(*stem, *left, staff->context);
}

void CLocMgrSet::AddFingerings()
{
    if (options.suppressFingerings)
        return;
    const auto belongsToDiagram = [&](const CRect& digit) { // its fingers stand right below its strings
        CRect above = digit.Moved({0, -digit.Height()});
        return GuitarSymbolAt(above) && digit.top >= above.bottom;
    };
    const auto isOfEnding = [&](const CRect& digit) {
        const std::vector<CEnding>& endings = longSymbols.Endings();
        return std::any_of(endings.begin(), endings.end(),
                           [&](const CEnding& ending) { return RectsOverlap(ending.numbersRect, digit); });
    };
    const auto isInTitle = [&](const CRect& digit) { // the letter of "Waltz in A Minor"
        return std::any_of(TextLines().begin(), TextLines().end(), [&](const LineResult& line) {
            const auto isThere = [&](const SymbolResult& word) { return RectsOverlap(word.rect, digit); };
            return std::any_of(line.begin(), line.end(), isThere) && IsLineOfTitle(*this, line, true);
        });
    };
    for (const SingleDigitList::Digit& digit : singleDigits.Digits()) {
        const CRect rect = RectFromXYWH(digit.box);
        if (belongsToDiagram(rect) || isOfEnding(rect) || StandsInBracket(*this, rect) || isInTitle(rect) ||
            longPedals.HasHookAt(rect))
            continue;
        const CTuplet* const tuplet = longSymbols.FindUsableTupletAt(rect);
        const bool isNoFinger = tuplet != nullptr && tuplet->number > LargestFinger; // as a 6 that looks like a 5
        if (!isNoFinger && (!tuplet || tuplet->kind == CTuplet::OverBeam || !longSymbols.HasSureTupletAt(rect)))
            fingerings.Add(StaffOfWord(*this, rect)->staffIndex, rect, digit.value);
    }
}

/// A tuplet has one number for its beam. Where there are several, they are fingers.
void CLocMgrSet::DropFingeringsOnArcs()
{
    const auto nearestStem = [&](CPoint point) {
        std::pair<int, int> nearest(-1, -1); // its staff and its index
        double least = HUGE_VAL;
        for (const auto& staff : staffData)
            for (int index = 0; index < staff->StemCount(); ++index)
                for (const CLocNote& note : staff->stems[index].notes)
                    if (const CPoint head = note.headRect.Center();
                        std::hypot(head.x - point.x, head.y - point.y) < least)
                        nearest = {staff->staffIndex, index}, least = std::hypot(head.x - point.x, head.y - point.y);
        return nearest;
    };
    std::vector<std::pair<int, int>> stems;
    for (int i = 0; i < fingerings.GetCount(); ++i)
        stems.push_back(nearestStem(fingerings.GetAt(i).rect.Center()));

    for (const CLocBeamPage& beam : beams.Beams()) {
        std::vector<CRect> digits;
        for (int i = 0; i < fingerings.GetCount(); ++i)
            if (beam.HasStem(stems[i].first, stems[i].second))
                digits.push_back(fingerings.GetAt(i).rect);
        if (digits.size() >= 2)
            for (const CRect& digit : digits)
                longSymbols.RemoveBeamGroupTupletAt(digit);
    }
    fingerings.RemoveIf( // A doubtful number stays in both until its measure tells which one it is.
        [&](const CLocMgr::TLocMgrData& finger) { return longSymbols.HasSureTupletAt(finger.rect); });
    fingerings.DropOtherDigits([&](const CRect& digit) {
        // Over the stem of a low note, the head of a neighbour may be nearer.
        return std::any_of(staffData.begin(), staffData.end(), [&](const auto& staff) {
            return std::any_of(staff->stems.begin(), staff->stems.end(), [&](const CLocStem& stem) {
                return !stem.notes.IsEmpty() && StandsLikeFingering(digit, stem, staff->context);
            });
        });
    });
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
        if (ClefCode::IsGClef(clef->value)) // its thin ends lie outside its box
            rect.Grow(0, rect.Height() / 6);
        eraser.EraseRect(rect);
    }
}

void CLocMgrKeySign::MarkOccupied(CPageEraser& eraser) const
{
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
    for (const CLocBeamPage& beam : beams)
        EraseBeam(set, beam, 1 / 3., eraser);
}

void CLongSymbolRecognizer::MarkOccupied(CPageEraser& eraser) const
{
    for (const CArcheInfo& arc : arcs) {
        const int margin = set.StaffData(arc.staff).context.Space() / 3;
        const auto rowsOf = [=](int first, int last) { return Span{first - margin, last + margin + 1}; };
        if (arc.IsHairpin()) {
            const int left = arc.apexRect.left, right = arc.apexRect.right;
            eraser.EraseBand(left, rowsOf(arc.upperLine.YAt(left), arc.lowerLine.YAt(left)), right,
                             rowsOf(arc.upperLine.YAt(right), arc.lowerLine.YAt(right)));
            continue;
        }
        const CRect& apex = arc.apexRect;
        // An arm is bent: in its middle it has come three quarters of the way up to the apex.
        const auto bendOf = [&](const CPoint& end, int innerX) {
            return CPoint((end.x + innerX) / 2, (end.y + 3 * apex.Center().y) / 4);
        };
        const CPoint left = bendOf(arc.start, apex.left), right = bendOf(arc.end, apex.right);
        const Span top = rowsOf(apex.top, apex.bottom), atLeft = rowsOf(left.y, left.y),
                   atRight = rowsOf(right.y, right.y);
        eraser.EraseBand(arc.start.x, rowsOf(arc.start.y, arc.start.y), left.x, atLeft);
        eraser.EraseBand(left.x, atLeft, apex.left, top);
        eraser.EraseBand(apex.left, top, apex.right, top);
        eraser.EraseBand(apex.right, top, right.x, atRight);
        eraser.EraseBand(right.x, atRight, arc.end.x, rowsOf(arc.end.y, arc.end.y));
    }
    for (const CTuplet& tuplet : tuplets)
        for (const CRect& part : {tuplet.leftPart, tuplet.rightPart, tuplet.numberRect})
            eraser.EraseRect(part);
    for (const CEnding& ending : endings)
        eraser.EraseRect(ending.numbersRect);
}

void CLocMgrSet::DropFingeringsOnTabNumbers()
{
    fingerings.RemoveIf([&](const CLocMgr::TLocMgrData& finger) { return tabNumbers.IsNumber(finger.rect); });
}

} // namespace vx
