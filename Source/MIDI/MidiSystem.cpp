/*
 * Computes how long a bar lasts, converts durations to bars and beats, and finds or changes its
 * metre and key. The bar holds no events itself: it reaches its measures and neighbours through
 * the part, by its own index. Lengths come from the score length when there is one, otherwise from
 * the metre, and a repeat count multiplies them. A new metre goes through CMidiPart::MoveBarlines,
 * which keeps events and start times in step.
 */
#include "MIDI/MidiSystem.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Score/ScoreUnits.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// No bar lasts longer, so that its end is a time even when it starts at MostTicks.
constexpr int64_t LongestBar = MostTicks / 8;

/// Behind the last bar its metre goes on.
const CMidiSystem* NextOrSame(const CMidiSystem* system)
{
    return system->GetNext() != nullptr ? system->GetNext() : system;
}

} // namespace

CSystem* CMidiSystem::GetScoreSystem() const { return static_cast<CSystem*>(GetPartner()); }

CMidiSystem* CMidiSystem::GetNext() const { return part.GetSystem(index + 1); }

CMidiSystem* CMidiSystem::GetPrevious() const { return part.GetSystem(index - 1); }

// Measures

CMidiMeasure* CMidiSystem::GetMeasure(int trackIndex) const
{
    const CMidiTrack* track = part.GetTrack(trackIndex);
    return track == nullptr ? nullptr : track->GetMeasure(index);
}

CMidiMeasure& CMidiSystem::GetFirstMeasure() const { return *GetMeasure(0); }

CMidiMeasure* CMidiSystem::GetTrackMeasure(const CMidiTrack& track) const
{
    return &track.GetPart() == &part ? track.GetMeasure(index) : nullptr;
}

// Times and lengths

int32_t CMidiSystem::GetLength() const
{
    // At least one tick, because times are divided by this length.
    if (scoreLength)
        return std::max(ScoreLengthToTicks(*scoreLength), 1);
    return metre.GetBarTicks(part.GetMidi().GetDivision());
}

int32_t CMidiSystem::GetDuration() const
{
    // Multiplied in 64 bits, since many repeats could overflow before the limit applies.
    return static_cast<int32_t>(std::min(int64_t{GetLength()} * repeatCount, LongestBar));
}

int32_t CMidiSystem::GetBeatTicks() const
{
    // A beat is a bar of one note of the denominator, so 6/8 counts in eighths.
    return MidiMetre{1, metre.denominator}.GetBarTicks(part.GetMidi().GetDivision());
}

int32_t CMidiSystem::ScoreLengthToTicks(int32_t length) const
{
    return static_cast<int32_t>(std::min(int64_t{length} * part.GetMidi().GetDivision() / QuarterNote, LongestBar));
}

// Rounded up, so that the length gives the same ticks again.
int32_t CMidiSystem::TicksToScoreLength(int32_t ticks) const
{
    const int64_t division = part.GetMidi().GetDivision();
    return static_cast<int32_t>(std::min<int64_t>((int64_t{ticks} * QuarterNote + division - 1) / division, INT32_MAX));
}

BarBeatTick CMidiSystem::SplitDuration(int32_t duration) const
{
    const CMidiSystem* system = this;
    int32_t bars = 0;
    // Each bar passed takes off its own duration, and the last one is used again for what remains.
    // With bars of 1920 and then 1440 ticks and beats of 480, 3500 leaves 1580, which gives 2
    // bars, 0 beats and 140 ticks.
    for (; system->GetNext() != nullptr && duration >= system->GetDuration(); system = system->GetNext(), ++bars)
        duration -= system->GetDuration();
    const int32_t rest = duration % system->GetDuration();
    return {bars + duration / system->GetDuration(), rest / system->GetBeatTicks(), rest % system->GetBeatTicks()};
}

// The inverse of SplitDuration: for the same bars, 2 bars and 140 ticks give 1920 + 1440 + 140 =
// 3500. Beats are those of the bar where the counting stops.
int32_t CMidiSystem::JoinDuration(const BarBeatTick& duration) const
{
    const CMidiSystem* system = this;
    int64_t ticks = 0;
    int64_t bars = duration.bar;
    for (; bars > 0 && NextOrSame(system) != system; system = NextOrSame(system), --bars)
        ticks += system->GetDuration();
    ticks += bars * system->GetDuration() + int64_t{duration.beat} * system->GetBeatTicks() + duration.tick;
    return static_cast<int32_t>(std::min<int64_t>(ticks, MostTicks));
}

// Metre and key

CMidiTimeSignature* CMidiSystem::GetTimeSignatureEvent() const
{
    // Null in a bar that merely continues the metre before it.
    return static_cast<CMidiTimeSignature*>(
        GetFirstMeasure().FindEventOfKindFrom(0, status::Meta, meta::TimeSignature));
}

int CMidiSystem::CountBarsOfMetre() const
{
    int count = 1;
    for (const CMidiSystem* next = GetNext(); next != nullptr && next->GetTimeSignatureEvent() == nullptr;
         next = next->GetNext())
        ++count;
    return count;
}

void CMidiSystem::SetMetre(const MidiMetre& newMetre)
{
    // The new metre reaches up to the next bar with its own time signature.
    const int end = index + CountBarsOfMetre();
    part.MoveBarlines(index, [&] {
        for (int bar = index; bar < end; ++bar)
            part.GetSystem(bar)->StoreMetre(newMetre);
    });
    // Runs after the change, so the new metre is compared. An event is added only where the metre
    // differs from the previous bar; the first bar has none before it and gets one regardless.
    if (GetTimeSignatureEvent() == nullptr && (index == 0 || GetPrevious()->metre != metre))
        GetFirstMeasure().AddEvent(std::make_unique<CMidiTimeSignature>(part.GetMidi().NextObjectId()));
}

std::vector<CMidiTempo*> CMidiSystem::FindOpeningTempos() const
{
    constexpr int32_t PartOfQuarter = 32; // a hundredth of a second or two
    // 15 ticks at a division of 480, and at least 1 for very small divisions.
    const int32_t latest = std::max(part.GetMidi().GetDivision() / PartOfQuarter, 1);
    std::vector<CMidiTempo*> tempos;
    CMidiTrackEvent* event = nullptr;
    while ((event = GetFirstMeasure().FindNextEventOfKind(event, status::Meta, meta::Tempo)) != nullptr &&
           event->GetTimeOffset() <= latest) {
        // Tempos that a group generates are passed over, but the search goes on behind them.
        if (event->GetGeneratingGroup() == nullptr)
            tempos.push_back(static_cast<CMidiTempo*>(event));
    }
    return tempos;
}

CMidiMetaKeySignature* CMidiSystem::GetKeySignature(int trackIndex) const
{
    const CMidiTrack* track = part.GetTrack(trackIndex);
    if (track == nullptr)
        return nullptr;
    // Searches back from the end of this bar, so the key may stand in it or in an earlier one.
    return static_cast<CMidiMetaKeySignature*>(
        track->FindLastEventBefore(GetEndTime(), status::Meta, meta::KeySignature));
}

CMidiMetaKeySignature* CMidiSystem::FindKeySignature() const
{
    // The first track that has a key decides.
    for (int trackIndex = 0; trackIndex < part.GetTrackCount(); ++trackIndex) {
        if (CMidiMetaKeySignature* key = GetKeySignature(trackIndex))
            return key;
    }
    return nullptr;
}

} // namespace vx
