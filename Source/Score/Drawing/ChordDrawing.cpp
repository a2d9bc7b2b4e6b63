// Events, chords, notes and rests on the page: their hit items, their handles and their drawing.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Drawing/TablatureRhythm.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

// An item of these areas only catches clicks; the marks are painted with the element's main item.
constexpr uint32_t MarkAreas = HitItem::MarksAbove | HitItem::MarksBelow;

int32_t MiddleX(const HitItem& item) { return (item.left + item.right) / 2; }

// What got no hit item is not painted, such as a voice that AddHandleRects left out, so the hit
// items must be built before drawing.
void DrawChild(ScoreDrawContext& context, const CChunk& child, uint32_t drawFlags)
{
    if (const HitItem* item = child.GetFirstHandleItem())
        item->Draw(context, drawFlags, nullptr, true);
}

/// Adds the area in which a click means the marks over or under an element, with its fermata.
void AddMarkArea(HitItemList& items, const CDurationChunk& chunk, const HitItem& element, uint32_t area)
{
    const bool below = area == HitItem::MarksBelow;
    const auto* stem = chunk.tag == tags::Stem ? static_cast<const CStemChunk*>(&chunk) : nullptr;
    const MarkEnds ends =
        FindEndsOfMarks(FindStartOfMarks(chunk), ExtentOfLines(*chunk.GetMeasure()).top / HeightOfStep,
                        stem == nullptr ? nullptr : &stem->GetArticulations(), {});
    // The area begins a step outside the element. If the marks end nearer than that, the
    // comparison below keeps it from turning inside out: with the inner edge at step 11, marks up
    // to 15 give 11 to 15, marks up to 9 a height of 0.
    const int32_t inner = below ? chunk.GetBottom() - Steps(1) : chunk.GetTop() + Steps(1);
    Extent marks = {below ? inner : std::max(inner, Steps(ends.above)),
                    below ? std::min(inner, Steps(ends.below)) : inner};
    // Positive is a fermata below, negative one above, 0 none.
    if (below ? chunk.GetFermata() > 0 : chunk.GetFermata() < 0)
        marks.Unite(ExtentOfFermata(chunk));
    items.Add(element.GetChunk(), element.left, marks.bottom, element.right, marks.top, element.anchor, area);
}

/// Returns the notes that the other voices have in the event of a chord.
std::vector<const CNoteChunk*> NotesBeside(const CStemChunk& chord)
{
    // The pointers stay owned by their chords. Hidden chords are left out, so they move no dots.
    std::vector<const CNoteChunk*> others;
    for (const CStemChunk* stem : chord.GetVerticalEvent()->CollectStems()) {
        if (stem == &chord || stem->IsHidden())
            continue;
        for (const auto& note : stem->GetNotes())
            others.push_back(note.get());
    }
    return others;
}

} // namespace

// Events

void CVerticalEventChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    // The event is hit anywhere in its column, from the staff below to the staff above.
    constexpr int32_t Lowest = HeightFromStaffBelow;
    constexpr int32_t Highest = HeightFromStaffAbove + Steps(0xFFFF);
    const int32_t eventX = x + GetLinearX();
    // Starts a unit wide; the voices widen it through Include. The reference is used after they
    // have added items of their own, so the list must not move its items as it grows.
    HitItem& item = items.Add(*this, eventX, Lowest, eventX + 1, Highest, eventX);
    for (const auto& voice : voices) {
        if (voice != nullptr && items.Shows(*voice))
            voice->AddHandleRects(items, item, x, unit);
    }
    if (arpeggio != nullptr && items.Shows(*arpeggio))
        arpeggio->AddHandleRects(items, eventX, unit);
    // A unit of margin on both sides, and at least the width of a head, so that an event whose
    // voices are not shown can still be hit: from x 100 it starts at 99.
    --item.left;
    item.right = std::max(item.right + 1, item.left + HeadWidth(unit, IsGrace()));
}

void CVerticalEventChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    const auto add = [&](int32_t height) -> PaintItem& {
        return handles.Add(item.anchor, height, PaintItem::Horizontally, *this, PaintItem::PositionHandle);
    };
    // Two handles at one x stand for the same position, so they are linked as partners.
    PaintItem& above = add(HeightAt(19));
    above.LinkPartner(add(HeightAt(-10)));
}

void CVerticalEventChunk::Draw(ScoreDrawContext& context, const HitItem&, uint32_t drawFlags, bool withChildren) const
{
    // The event has no ink of its own, so without children there is nothing to do.
    if (!withChildren)
        return;
    if ((drawFlags & DrawHighlighted) != 0)
        drawFlags |= DrawHighlightedEvent;
    for (const CDurationChunk* chunk : CollectVoices())
        DrawChild(context, *chunk, drawFlags);
}

// Chords

void CStemChunk::AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit)
{
    // Without notes there is no item, and so DrawChild passes the chord over.
    if (notes.empty())
        return;
    const int32_t stemX = x + GetX(unit);
    const int32_t besideLine =
        GetHeadWidth(unit) / 4; // the stem is only a line, and the pointer may miss it by a little
    // Reaches out by a head on a side that has heads or a flag, else by a quarter of a head.
    const int32_t left = stemX - (hasLeftColumn ? GetHeadWidth(unit) : besideLine);
    const int32_t right = stemX + (hasRightColumn || ShowsFlag() ? GetHeadWidth(unit) : besideLine);
    // The heads belong to it as a whole, also those of a whole note, which has nothing else.
    const int32_t bottom = std::min(GetBottom(), lowestNote * HeightOfStep - Steps(1));
    const int32_t top = std::max(GetTop(), highestNote * HeightOfStep + Steps(1));
    const HitItem& item = items.Add(*this, left, bottom, right, top, stemX);
    for (const auto& note : notes)
        note->AddHandleRects(items, x, unit);
    eventItem.Include(item);
    if (GetFermata() < 0 || articulations->HasMarkAbove())
        AddMarkArea(items, *this, item, HitItem::MarksAbove);
    if (GetFermata() > 0 || articulations->HasMarkBelow())
        AddMarkArea(items, *this, item, HitItem::MarksBelow);
}

void CStemChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    // Only a stem of its own can be pulled: the beam decides for the chords it joins, and codes
    // below a half have no stem.
    if (!item.Has(MarkAreas) && !HasBeam() && GetDurationCode() >= duration::Half)
        handles.Add(item.anchor, GetStemEnd(), PaintItem::Vertically, *this, EndHandle);
}

void CStemChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const
{
    if (item.Has(MarkAreas))
        return;
    const ChunkColour colour(context, drawFlags, GetVoice());
    // A chord that is the beam's only one in this line of music shows its own flags instead.
    const bool beamed = HasBeam() && GetBeam()->IsValid() && !GetBeam()->IsAloneInLine(*this);
    // Capping the code at a quarter keeps the stem but drops the flags, which the beam replaces; a
    // half stays a half.
    const int32_t code = beamed ? std::min(GetDurationCode(), duration::Quarter) : GetDurationCode();
    const int32_t halfHead = GetHeadWidth(item.GetStaffSpace()) / 2;
    // The heads lie right of a stem that points down and left of one that points up.
    const int32_t middleOfHead = item.anchor + (IsStemDown() ? halfHead : -halfHead);
    // A whole note has no stem, but may have the strokes of a tremolo.
    DrawStem(context, code < duration::Half ? middleOfHead : item.anchor, code, lowestNote, highestNote,
             GetStemLength(), GetGraceKind(), articulations->tremoloStrokes);

    DrawArticulations(context, middleOfHead, FindStartOfMarks(*this), articulations.get(), FindFermata(*this));

    if (withChildren) {
        for (const auto& note : notes)
            DrawChild(context, *note, drawFlags);
    }
    if (GetDots() > 0) {
        const DotPlaces places = FindDotPlaces(item.GetStaffSpace());
        DrawDots(context, item.anchor + places.x, GetDots(), places.positions);
    }
    // Beamed chords are left out, as the beam already ties them to their neighbours.
    if (!HasBeam() && (IsAllOnStaffAbove() || IsAllOnStaffBelow()))
        DrawVoiceLines(context, item, drawFlags);
}

/// Dots stand in the spaces of the staff: that of a note on a line goes up, or down under another voice and when that
/// space is taken.
/// They keep to the right of a flag that hangs down to them, and of the heads of other voices.
CStemChunk::DotPlaces CStemChunk::FindDotPlaces(int32_t staffSpace) const
{
    std::vector<int> spaces;
    const auto isTaken = [&](int space) { return std::find(spaces.begin(), spaces.end(), space) != spaces.end(); };
    const std::vector<const CNoteChunk*> others = NotesBeside(*this);
    const auto isOthers = [&](int space) {
        return std::any_of(others.begin(), others.end(), [&](auto* other) { return other->GetPosition() == space; });
    };
    // This voice is the lower one: its stem points down, and a chord with its stem up has a note
    // above its highest. Its dots then go down where that space is free, leaving the upper one to
    // the other voice.
    const bool isUnderOther = IsStemDown() && std::any_of(others.begin(), others.end(), [&](const CNoteChunk* other) {
                                  return other->GetPosition() > highestNote && !other->GetStem()->IsStemDown();
                              });
    const auto isFree = [&](int space) { return FindNoteAt(space) == nullptr && !isOthers(space); };
    // Runs from the last note to the first. With the bottom line at 0 and notes stored as 3, 4 and
    // 5, the dot of 5 stays at 5, that of 4 finds 5 taken and goes down to 3, and the note at 3
    // then shares that dot.
    for (size_t i = notes.size(); i-- > 0;) {
        const int32_t position = notes[i]->GetPosition();
        // A chord may spread over two staves, so the line test uses the bar of the staff on which
        // the note stands.
        const int32_t bottomLine = GetVerticalEvent()->GetMeasureForStaff(position)->GetBottomLinePosition();
        const bool onLine = (position - bottomLine) % 2 == 0;
        const bool goesDown = isTaken(position + 1) || isOthers(position + 1) || (isUnderOther && isFree(position - 1));
        const int space = !onLine ? position : goesDown ? position - 1 : position + 1;
        if (!isTaken(space))
            spaces.push_back(space);
    }

    const int32_t unit = GetGraceKind() == 0 ? staffSpace : staffSpace / 2;
    // The flag of a stem that points up hangs down on the side of the dots; it is in the way when
    // a dot's space is not below the flag's lower end.
    const bool meetsFlag = ShowsFlag() && !IsStemDown() && std::any_of(spaces.begin(), spaces.end(), [&](int space) {
                               return Steps(space) >= GetFlagBottom();
                           });
    int32_t taken = hasRightColumn || meetsFlag ? unit : 0; // from the stem
    // A head within two steps of a dot pushes all dots right, since they share one x. With a unit
    // of 100, another stem 30 further right and its head right of that take 130, so the dots start
    // at 130 + 75 = 205 from this chord's stem.
    for (const CNoteChunk* other : others) {
        const auto meetsHead = [&](int space) { return std::abs(space - other->GetPosition()) <= 2; };
        const int32_t otherStem = other->GetStem()->GetX(staffSpace) - GetX(staffSpace);
        if (std::any_of(spaces.begin(), spaces.end(), meetsHead))
            taken = std::max(taken, otherStem + (other->IsLeftOfStem() ? 0 : unit));
    }
    return {taken + unit * 3 / 4, spaces};
}

// Looks for one slur that covers both chords, whatever lies between them.
bool CStemChunk::IsSlurredTo(const CDurationChunk& chord) const
{
    const auto slurs = GetSpanners(tags::Slur);
    return std::any_of(slurs.begin(), slurs.end(), [&](const CLongChunkData* slur) {
        const auto& covered = static_cast<const CSlurChunkData&>(*slur).GetCovered();
        return std::find(covered.begin(), covered.end(), &chord) != covered.end();
    });
}

/// A chord that has left its staff altogether is joined to its neighbours in the voice that have stayed: to those of
/// its bar, unless a slur does so already.
void CStemChunk::DrawVoiceLines(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags) const
{
    const bool above = IsAllOnStaffAbove();
    // A point two steps outside the chord, beyond its upper or lower edge, so that the line does
    // not touch it.
    const auto nearEdge = [](const CDurationChunk& of, bool upper) {
        return upper ? of.GetTop() + Steps(2) : of.GetBottom() - Steps(2);
    };
    const bool dashed =
        GetMeasure()->GetScore().GetDocument().GetPageInt(setting::CrossStaffLine) != setting::SolidLine;
    for (const bool forward : {false, true}) {
        const CDurationChunk* neighbour = FindVoiceNeighbour(*this, GetVoice(), forward);
        const HitItem* other = neighbour == nullptr ? nullptr : neighbour->FindHandleItem(&item.GetStaffLine());
        if (other == nullptr || !neighbour->HoldsNotes() || !neighbour->IsAllOnOwnStaff() ||
            neighbour->GetMeasure() != GetMeasure() || IsSlurredTo(*neighbour))
            continue;
        const CPoint here(item.anchor, nearEdge(*this, !above));
        const CPoint there(other->anchor, nearEdge(*neighbour, above));
        // Where one ends at the height at which the other begins, a stroke between them would look like another sign.
        const double rise = context.InkYOfHeight(there.y) - context.InkYOfHeight(here.y);
        // Rows count downward, so from a chord on the staff above, the neighbour's point must lie
        // at least a line spacing lower: with a spacing of 10, 100 to 106 is skipped and 100 to
        // 110 drawn. For the staff below, the sign turns.
        if ((above ? rise : -rise) < context.GetLineSpacing())
            continue;
        const CPoint from = forward ? here : there;
        const CPoint to = forward ? there : here;
        DrawVoiceLine(context, from.x, from.y, to.x, to.y, dashed, GetVoice(), drawFlags);
    }
}

void CStemChunk::DrawLedgerLines(ScoreDrawContext& context) const
{
    // A chord that has no hit item is not painted, and so gets no ledger lines either.
    const HitItem* item = GetFirstHandleItem();
    if (item == nullptr)
        return;
    const LedgerHead head = GetGraceKind() != 0                  ? SmallLedgerHead
                            : GetDurationCode() < duration::Half ? WideLedgerHead
                                                                 : NormalLedgerHead;
    // The inner loop does the advancing: it takes the run of notes on one staff, and the first one
    // fits by definition, so the outer loop ends. Notes of one staff must stand together in the
    // list, or that staff gets its lines in several runs.
    for (auto note = notes.begin(); note != notes.end();) {
        const int32_t staff = StaffFlagOf((*note)->GetPosition());
        const CMeasure& shownIn = *GetVerticalEvent()->GetMeasureForStaff(staff);
        const int32_t bottomLine = staff + StepOf(shownIn.GetBottomLinePosition());
        // Lines are two steps apart: five lines put the top one 8 above the bottom one.
        const int32_t topLine = bottomLine + 2 * (shownIn.GetLineCount() - 1);
        struct Column
        {
            int32_t lowest;
            int32_t highest;
        };
        // Both columns start at the staff's own lines and only grow beyond them, so a column
        // within the staff asks for no ledger lines.
        Column left = {bottomLine, topLine};
        Column right = left;
        for (; note != notes.end() && StaffFlagOf((*note)->GetPosition()) == staff; ++note) {
            Column& column = (*note)->IsLeftOfStem() ? left : right;
            column = {std::min(column.lowest, (*note)->GetPosition()),
                      std::max(column.highest, (*note)->GetPosition())};
        }
        // Qualified, because the method of the same name hides the free function.
        vx::DrawLedgerLines(context, item->anchor, left.lowest, left.highest, right.lowest, right.highest, head,
                            bottomLine, topLine);
    }
}

void CMeasure::DrawLedgerLines(ScoreDrawContext& context) const
{
    for (const CVerticalEventChunk* event : CollectVerticalEvents()) {
        for (const CStemChunk* stem : event->CollectStems())
            stem->DrawLedgerLines(context);
    }
}

// Notes

/// Returns the right edge of the accidental, from the stem.
int32_t CNoteChunk::GetAccidentalRight(int32_t unit) const
{
    // accidentalX counts in parts of a head from the event's x. With the event at 500, the stem at
    // 600, a head of 100 and an accidentalX of -HeadQuarters, the edge lies at 500 - 100 - 600 =
    // -200, left of the stem.
    const CStemChunk& chord = *GetStem();
    return GetVerticalEvent()->GetLinearX() + chord.GetHeadWidth(unit) * accidentalX / HeadQuarters - chord.GetX(unit);
}

void CNoteChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit)
{
    const int32_t stemX = x + GetStem()->GetX(unit);
    const int32_t width = GetStem()->GetHeadWidth(unit);
    const int32_t height = position * HeightOfStep;
    // For a head left of the stem the second edge is the smaller one; MiddleX finds the middle
    // either way.
    items.Add(*this, stemX, height - Steps(1), leftOfStem ? stemX - width : stemX + width, height + Steps(1), stemX);
    if (const AccidentalExtents sign = GetAccidentalExtents(); sign.width != 0) {
        const int32_t right = stemX + GetAccidentalRight(unit);
        // A narrow sign still gets an area of a head's width, so that it can be hit.
        items.Add(*this, right - width * std::max<int>(sign.width, HeadQuarters) / HeadQuarters,
                  height - Steps(sign.below), right, height + Steps(sign.above), right, HitItem::AccidentalArea);
    }
}

void CNoteChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    if (!item.Has(HitItem::AccidentalArea))
        handles.Add(MiddleX(item), position * HeightOfStep, PaintItem::Vertically, *this, HeadHandle);
}

void CNoteChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    // The accidental is painted with the head below, so its own item must not paint it again.
    if (item.Has(HitItem::AccidentalArea))
        return;
    const ChunkColour colour(context, drawFlags, GetVoice());
    if (IsGrace())
        DrawSmallNoteHead(context, item.anchor, position, leftOfStem);
    else
        DrawNoteHead(context, item.anchor, GetStem()->GetDurationCode(), position, leftOfStem, headKind);
    if (accidental != NoAccidental) {
        const auto draw = IsGrace() ? DrawSmallNoteAccidental : DrawNoteAccidental;
        draw(context, item.anchor + GetAccidentalRight(item.GetStaffSpace()), position, accidental);
    }
}

// Rests

void CRestChunk::AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit)
{
    const CMeasure& measure = *GetMeasure();
    const int32_t eventX = x + GetVerticalEvent()->GetLinearX();
    const int32_t head = HeadWidth(unit, false);
    if (measure.GetStaff().IsTablature()) {
        // Over the strings, too: there are no frets to click.
        const Extent lines = ExtentOfLines(measure);
        Extent area = RhythmBeside(lines, GetVoice() == 0);
        area.Unite(lines);
        return eventItem.Include(items.Add(*this, eventX - head / 2, area.bottom, eventX + head / 2, area.top, eventX));
    }

    // Alone in its event, a whole rest moves a full head to the left.
    const bool centred = GetDurationCode() == duration::Whole && GetVerticalEvent()->CountVoices() == 1;
    const int32_t left = eventX + head * GetShift() / HeadQuarters - (centred ? head : 0);
    const HitItem& item =
        items.Add(*this, left, GetBottom(), left + head * GetWidthClass() / HeadQuarters, GetTop(), left);
    eventItem.Include(item);
    if (GetFermata() < 0)
        AddMarkArea(items, *this, item, HitItem::MarksAbove);
    if (GetFermata() > 0)
        AddMarkArea(items, *this, item, HitItem::MarksBelow);
}

void CRestChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    if (!item.Has(MarkAreas) && !GetMeasure()->GetStaff().IsTablature())
        handles.Add(MiddleX(item), notePosition * HeightOfStep, PaintItem::Vertically, *this, RestHandle);
}

void CRestChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const bool onTablature = GetMeasure()->GetStaff().IsTablature();
    if (item.Has(MarkAreas) || (onTablature && !ShowsTablatureRhythm(context, drawFlags)))
        return;
    const ChunkColour colour(context, drawFlags, GetVoice());
    const int32_t code = GetDurationCode();
    // On tablature the rest stands with the rhythm beside the lines, voice 0 on one side and the
    // others on the other, so notePosition is not used.
    if (onTablature)
        return DrawTabRest(context, item.left, code, GetDots(), GetVoice() == 0);

    DrawRest(context, item.left, code, notePosition);
    if (GetDots() > 0) {
        // The dot stands a step above notePosition, or three steps from the thirty-second rest on.
        DrawDots(context, item.right + GetDotGap(item.GetStaffSpace()), GetDots(),
                 {notePosition + (code < duration::ThirtySecond ? 1 : 3)});
    }
    if (GetFermata() != 0)
        DrawArticulations(context, MiddleX(item), FindStartOfMarks(*this), nullptr, FindFermata(*this));
}

} // namespace vx
