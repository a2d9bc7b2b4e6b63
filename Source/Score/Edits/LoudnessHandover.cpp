#include "Score/Edits/LoudnessHandover.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/SignsOffNotes.h"
#include "Score/Layout/Movements.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

using Kind = CDynaSymbolChunk::Kind;

bool ChangesLoudness(const CLongChunkData& line)
{
    return (line.tag == tags::Hairpin || line.tag == tags::Crescendo) && line.IsComplete();
}

/// Chords under a hairpin that began earlier follow that.
bool FollowsLineFrom(const CVerticalEventChunk& chord, int firstBar)
{
    for (const CDurationChunk* chunk : chord.CollectVoices()) {
        for (const CLongChunkData* line : chunk->GetSpanners()) {
            if (ChangesLoudness(*line) && line->GetStartMarker()->GetMeasure()->GetIndex() < firstBar)
                return true;
        }
    }
    return false;
}

CVerticalEventChunk* FindFirstChord(const CMeasure& from)
{
    for (const CMeasure* measure = &from; measure != nullptr; measure = measure->GetNextSystemMeasure()) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (!event->CollectNotes().empty() && !FollowsLineFrom(*event, from.GetIndex()))
                return event;
        }
    }
    return nullptr;
}

/// Whether a hairpin has left open how loud the music is now. Its players go on as they are; only the program returns
/// to the mark before it.
bool IsLeftOpen(const CDynaSymbolChunk& mark, const CMeasure& measure)
{
    const auto placeOf = [](const CMeasureChunk& chunk) {
        return std::pair(chunk.GetMeasure()->GetIndex(), chunk.GetPosition());
    };
    const auto& lines = measure.GetStaff().GetSpanners();
    return std::any_of(lines.begin(), lines.end(), [&](const auto& line) {
        return ChangesLoudness(*line) && placeOf(*line->GetEndMarker()) > placeOf(mark) &&
               line->GetStartMarker()->GetMeasure()->GetIndex() < measure.GetIndex();
    });
}

/// Returns the dynamic that holds until this one, or null.
const CDynaSymbolChunk* FindBefore(const CDynaSymbolChunk& mark)
{
    const CMeasure& measure = *mark.GetMeasure();
    const CDynaSymbolChunk* before = measure.GetStartDynamic();
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk.get() == &mark)
            break;
        if (chunk->tag == tags::Dynamic)
            before = static_cast<const CDynaSymbolChunk*>(chunk.get());
    }
    return before;
}

/// An accent belongs to its own chord. Returns the sign that holds on behind it, or null.
const CDynaSymbolChunk* FindLasting(const CDynaSymbolChunk* mark)
{
    while (mark != nullptr && mark->IsSforzato())
        mark = FindBefore(*mark);
    return mark;
}

int32_t VolumeOf(const CDynaSymbolChunk* mark)
{
    return mark == nullptr ? CNoteBaseChunk::DefaultVelocity : mark->GetVolume();
}

/// Returns the accent with which the music goes on from a measure, or null.
const CDynaSymbolChunk* FindFirstAccent(const CMeasure& from)
{
    const CVerticalEventChunk* chord = FindFirstChord(from);
    const CDynaSymbolChunk* mark = chord == nullptr ? nullptr : chord->GetMeasure()->GetDynamicAt(*chord);
    const bool isItsOwn = mark != nullptr && mark->GetMeasure()->GetIndex() >= from.GetIndex();
    return isItsOwn && mark->IsSforzato() ? mark : nullptr;
}

/// An accent makes its chord louder than the music before it, unless its own volume is above that anyway. So it has to
/// follow what it has followed until now.
void KeepAccent(CEditTransaction& transaction, const CDynaSymbolChunk& accent, int32_t volumeBefore)
{
    if ((accent.GetVolume() > volumeBefore) == (accent.GetVolume() > VolumeOf(FindBefore(accent))))
        return;
    CDynaSymbolChunk& mark =
        InsertDynamic(transaction, *accent.GetMeasure(), Kind::Mf, std::max(accent.GetPosition() - 1, 0));
    mark.SetVolumeWithUndo(transaction, volumeBefore);
    mark.SetHiddenWithUndo(transaction, true);
}

/// The hidden one of two marks knows the one that the other hand shows by its height, and counts from the note there.
/// Where the hands do not begin together each has a mark of its own.
void ShareAmongHands(CEditTransaction& transaction, const std::vector<CDynaSymbolChunk*>& marks)
{
    for (const CDynaSymbolChunk* shown : marks) {
        const CMeasure* otherHand = shown->IsHidden() ? nullptr : FindOtherHandOf(*shown);
        for (CDynaSymbolChunk* hidden : marks) {
            if (!hidden->IsHidden() || hidden->GetMeasure() != otherHand || hidden->GetKind() != shown->GetKind())
                continue;
            const bool beginTogether = std::abs(hidden->GetPosition() - shown->GetPosition()) <=
                                       shown->GetMeasure()->GetNominalClearance() / 2;
            hidden->SetPitchWithUndo(transaction, shown->GetPitch() - (beginTogether ? 0 : 1));
        }
    }
}

} // namespace

LoudnessBehind::LoudnessBehind(const std::vector<const CMeasure*>& measures)
{
    for (const CMeasure* measure : measures) {
        score = &measure->GetScore();
        dynamics.emplace_back(ScoreIdPath::To(*measure), Describe(*measure));
    }
}

/// Music without any dynamic is as loud as by an "mf", but nobody has written one. No piece begins with the sign of the
/// one before it.
LoudnessBehind::Dynamic LoudnessBehind::Describe(const CMeasure& measure)
{
    const CDynaSymbolChunk* mark = measure.GetStartDynamic();
    const int32_t volume = VolumeOf(mark);
    const CDynaSymbolChunk* accent = FindFirstAccent(measure);
    const int32_t beforeAccent = VolumeOf(accent == nullptr ? mark : FindBefore(*accent));
    const CDynaSymbolChunk* shown = FindLasting(mark);
    if (shown == nullptr)
        return {volume, beforeAccent, Kind::Mf, {}, HeightAt(12), true};
    return {volume,
            beforeAccent,
            shown->GetKind() == Kind::Fp ? Kind::P : shown->GetKind(),
            shown->GetName(),
            shown->GetPitch(),
            shown->IsHidden() || BeginsMovement(measure.GetSystem()) || IsLeftOpen(*shown, measure)};
}

void LoudnessBehind::Restore(CEditTransaction& transaction, bool showsHidden) const
{
    std::vector<CDynaSymbolChunk*> added;
    for (const auto& [path, wanted] : dynamics) {
        const auto* firstBehind = path.Find<CMeasure>(*score);
        const CVerticalEventChunk* chord = firstBehind == nullptr ? nullptr : FindFirstChord(*firstBehind);
        if (chord == nullptr)
            continue;
        CMeasure& measure = *chord->GetMeasure();
        const CDynaSymbolChunk* now = measure.GetDynamicAt(*chord);
        const bool isItsOwn = now != nullptr && now->GetMeasure()->GetIndex() >= firstBehind->GetIndex();
        if (isItsOwn && now->IsSforzato())
            KeepAccent(transaction, *now, wanted.volumeBeforeAccent);
        if (isItsOwn || VolumeOf(now) == wanted.volume)
            continue;
        CDynaSymbolChunk& mark = InsertDynamic(transaction, measure, wanted.kind, chord->GetPosition());
        if (!wanted.text.IsEmpty())
            mark.SetNameWithUndo(transaction, wanted.text);
        mark.SetVolumeWithUndo(transaction, wanted.volume);
        mark.SetPitchWithUndo(transaction, wanted.height);
        if (wanted.isHidden && !showsHidden)
            mark.SetHiddenWithUndo(transaction, true);
        else
            KeepOffNotes(transaction, mark);
        added.push_back(&mark);
    }
    ShareAmongHands(transaction, added);
}

} // namespace vx
