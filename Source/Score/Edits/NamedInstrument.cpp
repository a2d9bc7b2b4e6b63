#include "Score/Edits/NamedInstrument.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/StaffOperations.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

// Programs of General MIDI
bool IsPlucked(int program) { return (program >= 24 && program < 40) || (program >= 104 && program < 108); }
bool HasNoPitch(int program) { return program >= 112; }

/// Only the name of an instrument that needs another kind of staff makes one: "Drums" or "Guitar 2" correct a name.
void SuitKindToName(CEditTransaction& transaction, CStaff& staff, const CString& name)
{
    constexpr int32_t SmallStaffSpace = 457; // in layout units
    const InstrumentTable& instruments = staff.GetInstrumentTable();
    const int index = instruments.FindByPrintedName(name);
    const int program = instruments.GetEntry(index).program;
    const bool wasTablature = staff.IsTablature();
    if (name == "Drum" || name == "Schlagzeug")
        staff.ConvertToPercussionWithUndo(transaction);
    else if (index >= 0 && (wasTablature ? !IsPlucked(program) : staff.IsPercussion() && !HasNoPitch(program)))
        staff.ConvertFromTablatureWithUndo(transaction);
    if (wasTablature && !staff.IsTablature())
        staff.SetLineSpacingRange(transaction, SmallStaffSpace, 0, staff.GetManager().GetSystemCount() - 1);
}

/// The bass of a MIDI file is written as it sounds. Who chooses an instrument of the list by its own name gets its
/// octave, unless the clef has one.
bool GetsOctave(CStaff& staff, const CString& newName, int32_t newIndex)
{
    const InstrumentEntry& chosen = staff.GetInstrumentTable().GetEntry(newIndex);
    const CClefChunk* clef = staff.GetMeasure(0)->GetStartClef();
    return chosen.name == newName && chosen.transposition % SemitonesInOctave == 0 &&
           GetTranspositions(staff) == VoiceTranspositions() &&
           (clef == nullptr || GetClefKind(clef->GetKind()).octaveChange == 0);
}

/// "Solo Clarinet" is no other instrument than "Clarinet in A", and sounds as before, also in a score in C. But a plain
/// "Trumpet" may sound as it is written: only "Trumpet in B flat" says that it doesn't.
bool IsSamePlayer(CStaff& staff, const CString& newName, int32_t newIndex)
{
    if (staff.GetName() == newName) // An instrument may have got the name of the staff, which didn't play it yet.
        return newIndex == staff.GetInstrumentIndex();
    const InstrumentTable& instruments = staff.GetInstrumentTable();
    const PrintedPlayer before = instruments.FindPlayer(staff.GetName());
    const PrintedPlayer now = instruments.FindPlayer(newName);
    if (now.instrument < 0)
        return newIndex == staff.GetInstrumentIndex();
    if (before.instrument < 0)
        return !now.NamesPitch() && staff.GetVoiceProgram(0) == instruments.GetEntry(now.instrument).program;
    return instruments.DifferOnlyInPitch(before.instrument, now.instrument) &&
           (!now.NamesPitch() || (before.NamesPitch() && now.transposition == before.transposition));
}

/// Where the first two trumpets sound as they are written, so does a staff that becomes the third one. One that only
/// has the name, and plays something else, says nothing.
CStaff* FindOtherOfItsKind(CStaff& staff, const PrintedPlayer& player)
{
    const InstrumentTable& instruments = staff.GetInstrumentTable();
    for (const auto& other : staff.GetManager().GetStaves()) {
        const int instrument = instruments.FindPlayer(other->GetName()).instrument;
        if (other.get() != &staff && instrument >= 0 && instruments.DifferOnlyInPitch(instrument, player.instrument) &&
            other->GetVoiceProgram(0) == instruments.GetEntry(instrument).program)
            return other.get();
    }
    return nullptr;
}

VoiceTranspositions FindTranspositions(CStaff& staff, const CString& newName, int32_t newIndex)
{
    if (IsSamePlayer(staff, newName, newIndex) && !GetsOctave(staff, newName, newIndex))
        return GetTranspositions(staff);
    const InstrumentTable& instruments = staff.GetInstrumentTable();
    const PrintedPlayer player = instruments.FindPlayer(newName);
    VoiceTranspositions all;
    all.fill(player.NamesPitch() ? player.transposition : instruments.GetEntry(newIndex).transposition);
    if (player.instrument < 0 || player.NamesPitch() || newIndex != player.instrument)
        return all;
    CStaff* other = FindOtherOfItsKind(staff, player);
    return other != nullptr ? GetTranspositions(*other) : all;
}

} // namespace

void ChangeInstrumentWithUndo(CEditTransaction& transaction, CStaff& staff, const CString& newName, int32_t newIndex)
{
    const VoiceTranspositions wanted = FindTranspositions(staff, newName, newIndex);
    // First its own transpositions: Undo must find the old instrument when it gives them back.
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        if (staff.GetVoiceInstrument(voice).HasTranspose())
            transaction.Run<COpStaffVoiceTransposition>(staff, voice, CMidiInstrument::StaffTransposition);
    }
    staff.SetTemplateWithUndo(transaction, newIndex);
    const auto transpose = [&] {
        if (!staff.IsPercussion())
            SetTranspositionsWithUndo(transaction, staff, wanted);
    };
    transpose();
    SuitKindToName(transaction, staff, newName);
    transpose(); // It may have been one of percussion until now.
}

} // namespace vx
