// The controller events that pedals stand for.

#include "Score/Chunks/ControlChange.h"

#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/TempoChange.h"
#include "Score/Measure.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"

namespace vx {

namespace {

/// Returns the measures of the same bar under the same brace, this one among them.
std::vector<CMeasure*> FindBracedMeasures(const CMeasure& measure)
{
    std::vector<CMeasure*> braced;
    for (const auto& member : measure.GetSystem().GetMeasures()) {
        // The measure itself is accepted before the brace is looked at, so the result holds it
        // even when its staff is in no brace. Empty slots in the system are skipped.
        if (member.get() == &measure ||
            (member != nullptr && member->GetStaff().IsInGrandStaffWith(measure.GetStaff())))
            braced.push_back(member.get());
    }
    return braced;
}

} // namespace

std::vector<IControlChange*> CollectControlChanges(const CMeasure& measure)
{
    std::vector<IControlChange*> changes;
    for (const CMeasure* member : FindBracedMeasures(measure)) {
        for (const auto& chunk : member->GetChunks()) {
            // Pedals count from every staff under the brace, controller events only from the
            // measure's own staff. The tag is tested first, so the cast is tried only on kinds
            // that implement the interface.
            if (IsPedalTag(chunk->tag) || (member == &measure && chunk->tag == tags::ControlEvent))
                changes.push_back(dynamic_cast<IControlChange*>(chunk.get()));
        }
    }
    return changes;
}

void TellStavesOfPedal(const CMeasure& measure)
{
    // A measure outside a score has nobody to tell.
    if (measure.FindScore() == nullptr)
        return;
    for (CMeasure* member : FindBracedMeasures(measure))
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *member);
}

void IControlChange::MoveToTime(CEditTransaction& transaction, CSystem& bar, int32_t time)
{
    // The interface does not derive from the chunk classes, so this is a cross-cast. It throws
    // std::bad_cast if the object is not a measure chunk.
    MoveChunkToTime(transaction, dynamic_cast<CMeasureChunk&>(*this), bar, time);
}

// The events are grouped by voice, with the values in the given order inside each group. With four
// voices, {0, 127} gives eight events: 0 and 127 for voice 0, then the same for voice 1, and so
// on, all at the same time.
std::vector<IControlChange::Event> IControlChange::MoveDamper(int32_t time, std::initializer_list<int32_t> values)
{
    std::vector<Event> events;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        for (const int32_t value : values)
            events.push_back({voice, DamperController, value, time});
    }
    return events;
}

std::vector<IControlChange::Event> CPedalChunk::GetControlEvents() const
{
    // A press sends up before down, so a damper that is still down is lifted first and the press
    // takes effect anew.
    return kind == Press ? MoveDamper(GetTime(), {DamperUp, DamperDown}) : MoveDamper(GetTime(), {DamperUp});
}

CLongPedalChunkData* CLongPedalStepChunk::GetLine() const { return static_cast<CLongPedalChunkData*>(GetData()); }

CLongPedalStepChunk::Action CLongPedalStepChunk::GetAction() const
{
    if (GetLine() == nullptr)
        return Nothing;
    const std::vector<CLongChunkEnd*>& steps = GetLine()->GetSteps();
    // The first step is tested before the last, so the only step of a line is a press. The list
    // must not be empty here.
    return this == steps.front() ? Press : this == steps.back() ? Release : Change;
}

std::vector<IControlChange::Event> CLongPedalStepChunk::GetControlEvents() const
{
    switch (GetAction()) {
    case Press:
        return MoveDamper(GetTime(), {DamperUp, DamperDown});
    case Change:
        // For each voice this sends 0, 0, 127, all at the time of the step.
        return MoveDamper(GetTime(), {DamperUp, DamperUp, DamperDown});
    case Release:
        return MoveDamper(GetTime(), {DamperUp});
    default:
        return {};
    }
}

} // namespace vx
