/*
 * Reads the settings at the start of a bar and writes edited ones back. ApplyWithUndo reads the
 * bar anew through Of and compares, so only the groups that differ are written. Both calls need
 * the same track, or the key would be compared with that of another place.
 */
#include "MIDI/Operations/BarSettings.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"

namespace vx {

namespace {

/// Returns null when the key is meant for all tracks. The special track stands for all of them.
CMidiMeasure* FindKeyMeasure(const CMidiSystem& system, const CMidiTrack* track)
{
    return track != nullptr && !track->IsSpecial() ? system.GetTrackMeasure(*track) : nullptr;
}

} // namespace

BarSettings BarSettings::Of(const CMidiSystem& system, const CMidiTrack* track)
{
    BarSettings settings;
    const CMidiTrack& conductor = system.GetPart().GetFirstTrack();
    // Of several tempos at the start the last one counts. Without any, the search takes the latest
    // that is in force, and the limit of start + 1 includes the start itself. If that fails too,
    // 120 stays.
    if (const std::vector<CMidiTempo*> own = system.FindOpeningTempos(); !own.empty())
        settings.tempo = own.back()->GetBpm();
    else if (const auto* inForce = conductor.FindLastEventBefore(system.GetStartTime() + 1, status::Meta, meta::Tempo))
        settings.tempo = static_cast<const CMidiTempo*>(inForce)->GetBpm();
    settings.numerator = system.GetMetre().numerator;
    settings.denominator = system.GetMetre().denominator;
    const CMidiMeasure* measure = FindKeyMeasure(system, track);
    // Without a signature, key and mode stay 0.
    if (const auto* signature = measure != nullptr ? measure->GetKeySignature(true) : system.FindKeySignature()) {
        settings.key = signature->GetKey();
        settings.mode = signature->GetMode();
    }
    return settings;
}

void BarSettings::ApplyWithUndo(CEditTransaction& transaction, CMidiSystem& system, const CMidiTrack* track) const
{
    const BarSettings own = Of(system, track);
    const bool hasOtherMetre = numerator != own.numerator || denominator != own.denominator,
               hasOtherKey = key != own.key || mode != own.mode;
    // The step has one name, though it may hold several changes: the key goes before the metre,
    // and the metre before the tempo.
    const EditLevel level(transaction, hasOtherKey     ? undo::ChangeKeySignature
                                       : hasOtherMetre ? undo::ChangeTimeSignature
                                                       : undo::EditTempo);
    if (hasOtherMetre)
        system.SetTimeSignatureWithUndo(transaction, numerator, denominator);
    if (hasOtherKey) {
        // Chosen by the same function as in Of, so that the key is written where it was read.
        if (CMidiMeasure* measure = FindKeyMeasure(system, track))
            measure->SetKeySignatureWithUndo(transaction, key, mode);
        else
            system.SetKeySignatureWithUndo(transaction, key, mode);
    }
    if (tempo != own.tempo)
        system.SetTempoWithUndo(transaction, BpmToMicroseconds(tempo));
}

} // namespace vx
