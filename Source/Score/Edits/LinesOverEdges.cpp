/*
 * Carries lines such as slurs, hairpins and pedals over the edges of a paste. CutLinesToCopy works
 * in the copy: it notes the ids of the spanners that stick out of its music and trims them. A
 * LinesOverEdges object is made from the target while its old bars are still there, and remembers
 * lines by paths and plain values, so that it outlives the objects that the paste deletes.
 * Afterwards Renew looks up which remembered lines have lost one end, finds the pasted
 * counterparts through the ids in CutLines and the PasteContext, and joins the two or draws a slur
 * anew.
 */
#include "Score/Edits/LinesOverEdges.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace vx {

namespace {

bool IsLine(const CLongChunkData& spanner)
{
    static constexpr RecordTag Kinds[] = {tags::Slur,  tags::Hairpin,   tags::Crescendo, tags::Accelerando,
                                          tags::Trill, tags::PedalLine, tags::OctaveLine};
    // At least two anchors are needed because OuterMarker takes the first and the last as the two
    // ends.
    return std::find(std::begin(Kinds), std::end(Kinds), spanner.tag) != std::end(Kinds) &&
           spanner.GetAnchors().size() >= 2;
}

CLongChunkEnd& OuterMarker(const CLongChunkData& line, bool start)
{
    const ScoreObjectList markers = line.GetAnchors();
    return static_cast<CLongChunkEnd&>(*(start ? markers.front() : markers.back()));
}

/// Returns the first event behind a start, or the last one before an end. A line beside all events of its measure has
/// the nearest one. Null when there is none.
const CVerticalEventChunk* FindOuterEvent(const CLongChunkEnd& marker, bool start)
{
    const std::vector<CVerticalEventChunk*> events = marker.GetMeasure()->CollectVerticalEvents();
    if (events.empty())
        return nullptr;
    // An event right at the marker counts as covered on both sides. With events at 0, 100 and 200,
    // a start at 150 gives 200 and an end at 150 gives 100, while an end at 100 gives 100 itself.
    // A start at 250 has nothing behind it and falls back to 200.
    const auto behind = std::find_if(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        return start ? event->GetPosition() >= marker.GetPosition() : event->GetPosition() > marker.GetPosition();
    });
    if (start)
        return behind == events.end() ? events.back() : *behind;
    return behind == events.begin() ? events.front() : *std::prev(behind);
}

/// A pedal line keeps the steps that stand in the music. Its ends come to the edges of that.
void CutPedal(CEditTransaction& transaction, const CLongPedalChunkData& line, const CMeasure& first,
              const CMeasure& last)
{
    const auto barOf = [&](size_t step) { return line.GetSteps().at(step)->GetMeasure()->GetIndex(); };
    // A step goes only if the next one is before the music as well, so the last step before the
    // edge remains and becomes the new start. Steps in bars 1, 2 and 5 with music from bar 3 lose
    // the first; the one of bar 2 then moves to the beginning of bar 3. Two steps are always left.
    while (line.GetSteps().size() > 2 && barOf(1) < first.GetIndex())
        line.GetSteps().front()->DeleteWithUndo(transaction);
    while (line.GetSteps().size() > 2 && barOf(line.GetSteps().size() - 2) > last.GetIndex())
        line.GetSteps().back()->DeleteWithUndo(transaction);
    if (barOf(0) < first.GetIndex())
        line.GetSteps().front()->MoveToMeasure(transaction, const_cast<CMeasure&>(first), 0);
    if (barOf(line.GetSteps().size() - 1) > last.GetIndex())
        line.GetSteps().back()->MoveToMeasure(transaction, const_cast<CMeasure&>(last), MeasureWidth);
}

/// Takes in the part of another pedal line that leads to this one's first step, or on from its last one.
void JoinPedal(CEditTransaction& transaction, CLongPedalChunkData& line, const CLongPedalChunkData& other, bool atStart)
{
    CLongChunkEnd* seam = atStart ? line.GetSteps().front() : line.GetSteps().back();
    const CLongChunkEnd* otherSeam = atStart ? other.GetSteps().back() : other.GetSteps().front();
    // The steps on both sides of the seam are only ends made by cutting, so neither stays. If the
    // other line has the steps A, B, C and leads to D, E, the result is A, B, E. The seam is
    // deleted last, as a line of two steps would otherwise be down to one in between.
    for (const CLongChunkEnd* step : other.GetSteps()) {
        if (step != otherSeam)
            line.InsertStepWithUndo(transaction, {step->GetMeasure(), step->GetPosition()});
    }
    seam->DeleteWithUndo(transaction);
}

/// Returns the chord of a voice, or of any, that begins at that time. Null when none does.
const CDurationChunk* FindChordAt(const CMeasure& measure, int32_t time, int voice)
{
    for (const TimedVoice& timed : TimeVoices(measure)) {
        // The times may differ by the tolerance, and rests are passed over, since a slur needs
        // notes to end on.
        if (std::abs(timed.start - time) <= TimedVoice::Tolerance && timed.chunk->HoldsNotes() &&
            (voice == CLongChunkData::AllVoices || voice == timed.chunk->GetVoice()))
            return timed.chunk;
    }
    return nullptr;
}

/// Where one slur begins another one may end.
bool IsUnderOtherSlur(const CDurationChunk& chord, bool newOneBegins)
{
    const std::vector<CLongChunkData*> slurs = chord.GetSpanners(tags::Slur);
    return std::any_of(slurs.begin(), slurs.end(), [&](const CLongChunkData* slur) {
        // With a slur over four chords, a new one may begin at the fourth or end at the first, but
        // not at the second. Vertical events are compared instead of chords, so that chords of
        // different voices at the same time count as one place.
        const CDurationChunk& seam = newOneBegins ? *slur->GetCovered().back() : *slur->GetCovered().front();
        return seam.GetVerticalEvent() != chord.GetVerticalEvent();
    });
}

} // namespace

CutLines CutLinesToCopy(CEditTransaction& transaction, const CPart& copy)
{
    CutLines cuts;
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        const auto hasEvents = [](const CMeasure* measure) { return measure->CountVerticalEvents() > 0; };
        const auto& measures = staff->GetMeasures();
        // The first and the last measure with events bound the music. Empty measures outside them
        // don't count, and a staff without events has no bounds, so its spanners are skipped
        // below.
        const auto first = std::find_if(measures.begin(), measures.end(), hasEvents);
        const auto last = std::find_if(measures.rbegin(), measures.rend(), hasEvents);
        std::vector<CLongPedalChunkData*> pedals;
        for (const auto& spanner : staff->GetSpanners()) {
            if (first == measures.end() || !IsLine(*spanner))
                continue;
            // The ids are noted before CutPedal and FixEdgeSpanners run, because afterwards the
            // markers may no longer stand outside the music. A line that sticks out on both sides
            // gets into both sets.
            if (OuterMarker(*spanner, true).GetMeasure()->GetIndex() < (*first)->GetIndex())
                cuts.atStart.insert(spanner->GetId());
            if (OuterMarker(*spanner, false).GetMeasure()->GetIndex() > (*last)->GetIndex())
                cuts.atEnd.insert(spanner->GetId());
            if (spanner->tag == tags::PedalLine)
                pedals.push_back(static_cast<CLongPedalChunkData*>(spanner.get()));
        }
        // Pedals are trimmed first, so that FixEdgeSpanners meets them with their ends already at
        // the edges.
        for (const CLongPedalChunkData* pedal : pedals)
            CutPedal(transaction, *pedal, **first, **last);
        staff->FixEdgeSpanners(transaction);
    }
    return cuts;
}

void DropEndsOfHairpins(CEditTransaction& transaction, CScore& score, const CutLines& cuts, const PasteContext& context)
{
    for (const int32_t id : cuts.atStart) {
        // The ids are those of the copy, so the context has to translate them. A spanner that was
        // not pasted, or that is gone again, gives null and is skipped.
        const auto pasted = context.pastedSpanners.find(id);
        auto* rest = pasted == context.pastedSpanners.end() ? nullptr : pasted->second.Find<CLongChunkData>(score);
        if (rest != nullptr && OnlyLedToNote(*rest))
            rest->DeleteWithUndo(transaction);
    }
}

LinesOverEdges::LinesOverEdges(const CSystemManager& bars, int first, int end) : score(*bars.GetPart().GetScore())
{
    for (const auto& staff : bars.GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            if (!IsLine(*spanner))
                continue;
            const int firstBar = OuterMarker(*spanner, true).GetMeasure()->GetIndex();
            const int lastBar = OuterMarker(*spanner, false).GetMeasure()->GetIndex();
            // The end is exclusive: 4 and 6 mean bars 4 and 5. A line from bar 3 to bar 8 is not
            // remembered, as it has no end there to lose.
            const auto isLookedInto = [&](int bar) { return bar >= first && bar < end; };
            if (isLookedInto(firstBar) || isLookedInto(lastBar))
                Remember(*spanner);
        }
    }
}

void LinesOverEdges::Remember(const CLongChunkData& spanner)
{
    const auto describe = [&](bool start) {
        const CLongChunkEnd& marker = OuterMarker(spanner, start);
        const CVerticalEventChunk* event = FindOuterEvent(marker, start);
        // Without an event the path stays empty, and Renew then takes this end as not lost.
        return End{ScoreIdPath::To(*marker.GetMeasure()), marker.GetPosition(),
                   event == nullptr ? ScoreIdPath() : ScoreIdPath::To(*event), event == nullptr ? 0 : event->GetTime()};
    };
    // The cast holds for slurs only, so the tag has to be tested first.
    const bool below = spanner.tag == tags::Slur && static_cast<const CSlurChunkData&>(spanner).IsBelow();
    lines.push_back({ScoreIdPath::To(spanner), spanner.tag, spanner.GetKind(), spanner.GetVoice(), spanner.IsHidden(),
                     below, describe(true), describe(false)});
}

void LinesOverEdges::Renew(CEditTransaction& transaction, const CutLines& cuts, const PasteContext& context) const
{
    std::set<int32_t> joined;
    const auto isLost = [&](const End& end) {
        return !(end.event == ScoreIdPath()) && end.event.Find<CVerticalEventChunk>(score) == nullptr;
    };
    for (const Line& line : lines) {
        const bool lostStart = isLost(line.start);
        const bool lostEnd = isLost(line.end);
        // With both ends lost there is nothing left to lead on from, and with none lost the line
        // was not cut.
        if (lostStart == lostEnd)
            continue;
        CLongChunkData* rest = nullptr;
        // A line that has lost its start goes on behind the paste, so its other part is one that
        // sticks out at the end of the copy, and the other way round.
        for (const int32_t id : lostStart ? cuts.atEnd : cuts.atStart) {
            const auto pasted = context.pastedSpanners.find(id);
            auto* found = pasted == context.pastedSpanners.end() ? nullptr : pasted->second.Find<CLongChunkData>(score);
            // The insertion comes last in the condition, so an id is claimed only when all else
            // fits and no rest has been found yet. That way two similar lines can't both join the
            // same pasted one; the first takes the lowest id.
            if (rest == nullptr && found != nullptr && found->GetStaff()->GetId() == line.path.staff &&
                found->tag == line.tag && found->GetKind() == line.kind && found->GetVoice() == line.voice &&
                joined.insert(id).second)
                rest = found;
        }
        if (rest != nullptr)
            JoinWithRest(transaction, line, lostStart, *rest);
        else if (line.tag == tags::Slur)
            LeadToChord(transaction, line, lostStart);
    }
}

void LinesOverEdges::JoinWithRest(CEditTransaction& transaction, const Line& line, bool lostStart,
                                  CLongChunkData& rest) const
{
    const End& outer = lostStart ? line.end : line.start;
    // The pasted part survives and the remainder goes. Most lines need only the remembered place
    // of the outer end, even if the cut has left no remainder. A pedal also needs the steps of the
    // remainder, so without one it stays as pasted, and the remainder may be deleted only after
    // JoinPedal has read them.
    auto* remainder = line.path.Find<CLongChunkData>(score);
    if (rest.tag != tags::PedalLine)
        OuterMarker(rest, !lostStart).MoveToMeasure(transaction, *outer.measure.Find<CMeasure>(score), outer.position);
    else if (remainder != nullptr)
        JoinPedal(transaction, static_cast<CLongPedalChunkData&>(rest),
                  static_cast<const CLongPedalChunkData&>(*remainder), !lostStart);
    if (remainder != nullptr)
        remainder->DeleteWithUndo(transaction);
    // One end has moved, so the slur is placed anew, on the side that the pasted part had.
    if (rest.tag == tags::Slur)
        static_cast<CSlurChunkData&>(rest).PlaceSlur(transaction, static_cast<CSlurChunkData&>(rest).IsBelow());
}

void LinesOverEdges::LeadToChord(CEditTransaction& transaction, const Line& line, bool lostStart) const
{
    const End& lost = lostStart ? line.start : line.end;
    const End& outer = lostStart ? line.end : line.start;
    CMeasure* measure = lost.measure.Find<CMeasure>(score);
    const CDurationChunk* chord = measure == nullptr ? nullptr : FindChordAt(*measure, lost.time, line.voice);
    // This comes before anything is deleted: without a fitting chord, what the cut has left of the
    // slur stays.
    if (chord == nullptr || IsUnderOtherSlur(*chord, lostStart))
        return;
    if (auto* remainder = line.path.Find<CLongChunkData>(score))
        remainder->DeleteWithUndo(transaction);
    // The new end stands one unit outside the chord, so that the slur covers it. For a chord at
    // 120 a start goes to 119 and an end to 121.
    const MeasurePosition inner = {measure, chord->GetPosition() + (lostStart ? -1 : 1)};
    const MeasurePosition kept = {outer.measure.Find<CMeasure>(score), outer.position};
    CSlurChunkData& slur = CreateSlur(transaction, lostStart ? inner : kept, lostStart ? kept : inner);
    // Voice, hiding and side come from the remembered line, as the old slur may be deleted by now.
    slur.ChangeVoice(transaction, line.voice);
    if (line.hidden)
        slur.HideWithUndo(transaction, true);
    slur.PlaceSlur(transaction, line.below);
}

} // namespace vx
