/*
 * Describes the player of some copied notes and later makes a staff fit that description.
 * CopyPlayer reads it from the staff if the track has one, and otherwise works it out from the
 * MIDI instrument, the track's name and the keys. GiveStaffToPlayer first converts the kind of
 * staff and then chooses the instrument, with each change going through the transaction.
 */
#include "MIDI/Transcription/CopiedPlayer.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <bitset>

namespace vx {

namespace {

constexpr int LowestOfTreble = 60; // the average key

CopiedPlayer CopyPlayerOf(CStaff& staff, const CMeasure& measure)
{
    CopiedPlayer player;
    player.instrument = staff.GetInstrumentEntry();
    player.name = staff.GetName();
    player.shortName = staff.GetShortName();
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        player.programs[size_t(voice)] = staff.GetVoiceProgram(voice);
    player.transpositions = GetTranspositions(staff);
    player.drumSet = staff.GetDrumSetMap();
    player.lineCount = measure.GetVisibleLineCount();
    // Without a clef the kind and the tuning keep their defaults. The tuning holds the strings in
    // the reverse of the clef's order.
    if (const CClefChunk* clef = measure.GetStartClef()) {
        player.clef = clef->GetKind();
        player.tuning.assign(clef->GetStringPitches().rbegin(), clef->GetStringPitches().rend());
    }
    return player;
}

void ArrangeDrums(CopiedPlayer& player, const std::vector<const CMidiNote*>& notes)
{
    // Setting a key of 256 or above would throw.
    std::bitset<256> usedKeys;
    for (const CMidiNote* note : notes)
        usedKeys.set(size_t(note->GetPitch()));
    player.lineCount = player.drumSet.AssignUsedKeys(usedKeys);
    player.clef = CClefChunk::Percussion;
}

/// Returns the place of the instrument in the score's table, which gets it if need be.
int32_t BringInstrument(CEditTransaction& transaction, CScore& score, const InstrumentEntry& instrument)
{
    // The search works on a copy, since it may add an entry. The score's own table changes only
    // through the operation, and only if the copy has grown.
    InstrumentTable table = score.instrumentTable;
    const int index = table.FindOrAdd(instrument);
    if (table.GetCount() != score.instrumentTable.GetCount())
        transaction.Run<COpScoreVoicesChange>(score, table);
    return index;
}

void ChooseInstrument(CEditTransaction& transaction, CStaff& staff, const CopiedPlayer& player)
{
    const int index = player.instrument
                          ? BringInstrument(transaction, *staff.GetPart().GetScore(), *player.instrument)
                          : staff.GetInstrumentTable().FindByProgramAndName(player.name, player.programs.front());
    // A negative index leaves the staff's template as it is.
    if (index >= 0)
        staff.SetTemplateWithUndo(transaction, index);
    // These follow the template, so that the player's own names, drum set and programs have the
    // last word.
    staff.SetNamesWithUndo(transaction, player.name, player.shortName);
    staff.SetDrumSetWithUndo(transaction, player.drumSet);
    // A percussion staff gets neither programs nor transpositions, so the staff must have been
    // converted before this is called.
    if (staff.IsPercussion())
        return;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        staff.SetVoiceInstrumentWithUndo(transaction, voice, static_cast<uint8_t>(player.programs[size_t(voice)]));
    SetTranspositionsWithUndo(transaction, staff, player.transpositions);
}

void WriteKeysHigher(CEditTransaction& transaction, const CStaff& staff, int semitones)
{
    for (CMeasure* measure : staff.GetMeasures()) {
        // Only measures where a key signature begins are rewritten; the others have none of their
        // own to change.
        if (semitones != 0 && measure->BeginsKeySignature())
            measure->SetKeySignatureWithUndo(
                transaction, KeyForInstrument(measure->GetKeySignature()->GetKeyValue(), semitones), false);
    }
}

/// As CMeasure::SetStaffLineCount does it while a score is made.
void SetLineCount(CEditTransaction& transaction, CStaff& staff, int count)
{
    // A temporary measure turns the count into the line count, bottom position and hidden lines,
    // which then go to the staff in every system.
    CMeasure model(0);
    model.SetStaffLineCount(count);
    staff.SetLineLayoutRange(transaction, 0, staff.GetManager().GetSystemCount() - 1, model.GetLineCount(),
                             model.GetBottomLinePosition(), uint32_t(model.GetParam(CMeasure::HiddenLines)));
}

} // namespace

CopiedPlayer CopyPlayer(const CMidiTrack& track, const std::vector<const CMidiNote*>& notes)
{
    // There must be at least one note. Its measure also decides which clef and line count are
    // copied from a staff.
    const CMidiNote& first = *notes.front();
    if (CStaff* staff = track.GetStaff())
        return CopyPlayerOf(*staff, *first.GetMeasure()->GetScoreMeasure());
    CopiedPlayer player;
    const CMidiInstrument* instrument = first.GetInstrument();
    // A note without an instrument counts as program 0 and not as a drum.
    const int program = instrument == nullptr ? 0 : instrument->GetProgram();
    const bool isDrum = instrument != nullptr && instrument->IsDrum();
    player.programs.fill(program);
    player.name = DecodeMidiText(track.GetName()).trimmed();
    if (player.name.IsEmpty())
        player.name = isDrum ? StringTableText(DrumInstrumentName) : GetInstrumentName(program, GeneralMidiNames);
    player.shortName = player.name;
    // Drums leave before the average is taken, as their clef does not depend on how high the keys
    // are.
    if (isDrum) {
        ArrangeDrums(player, notes);
        return player;
    }
    int64_t sum = 0;
    for (const CMidiNote* note : notes)
        sum += note->GetPitch();
    // Comparing sums avoids a rounded average: keys 59 and 60 give 119, less than 120, and so the
    // bass clef, while twice 60 gives the treble.
    player.clef = sum < static_cast<int64_t>(notes.size()) * LowestOfTreble ? CClefChunk::Bass : CClefChunk::Treble;
    return player;
}

void GiveStaffToPlayer(CEditTransaction& transaction, CStaff& staff, const CopiedPlayer& player)
{
    // A percussion staff is converted back even for another percussion player; a tablature staff
    // stays as it is only for tablature.
    if (player.clef != CClefChunk::Tablature && (staff.IsTablature() || staff.IsPercussion()))
        staff.ConvertFromTablatureWithUndo(transaction);
    if (player.clef == CClefChunk::Tablature) {
        staff.ConvertToTablatureWithUndo(transaction, player.lineCount, player.tuning, true);
    }
    else if (player.clef == CClefChunk::Percussion) {
        staff.ConvertToPercussionWithUndo(transaction);
        SetLineCount(transaction, staff, player.lineCount);
    }
    else {
        staff.GetMeasure(0)->SetStartClefWithUndo(transaction, player.clef);
        CStaff* above = staff.GetManager().GetNormalStaff(staff.GetNormalIndex() - 1);
        // The keys shift by the transposition of the staff above less the player's: 0 above and -2
        // here give 2. With no staff above they stay.
        if (above != nullptr)
            WriteKeysHigher(transaction, staff,
                            above->GetVoiceInstrument(0).GetTranspose() - player.transpositions.front());
    }
    // This comes last because it asks whether the staff is now percussion.
    ChooseInstrument(transaction, staff, player);
}

} // namespace vx
