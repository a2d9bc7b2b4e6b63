// Undoable edits of staves.

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/StaffOperations.h"
#include "Score/Part.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <utility>
#include <vector>

namespace vx {

// What equals the instrument's is not kept, so that the staff follows its instrument.

void CStaff::SetNamesWithUndo(CEditTransaction& transaction, const CString& newName, const CString& newShortName)
{
    // The two names are compared separately, so a staff can keep a full name of its own and still
    // follow its instrument's abbreviation, or the other way round.
    const InstrumentEntry& instrument = GetInstrumentEntry();
    const CString noName;
    transaction.Run<COpStaffNameAbbr>(
        *this, StaffNamesSetting::Value{newName == instrument.name ? noName : newName,
                                        newShortName == instrument.abbreviation ? noName : newShortName});
}

// A program equal to the one of the staff's instrument is stored as StaffProgram instead of its
// number. The voice is then tied to the staff and not to a fixed sound.
void CStaff::SetVoiceInstrumentWithUndo(CEditTransaction& transaction, int voice, uint8_t program)
{
    const bool asInstrument = program == static_cast<uint8_t>(GetInstrumentEntry().program);
    transaction.Run<COpStaffVoiceInstr>(*this, voice, asInstrument ? CMidiInstrument::StaffProgram : program);
}

void CStaff::SetTemplateWithUndo(CEditTransaction& transaction, int32_t newIndex)
{
    transaction.Run<COpStaffTemplate>(*this, newIndex);
}

void CStaff::SetDrumSetWithUndo(CEditTransaction& transaction, const DrumSetMap& map)
{
    const EditLevel level(transaction, undo::ChangeDrumSet);
    transaction.Run<COpStaffDrumSet>(*this, map);
}

/// A voice that sounds as its staff says has no transposition of its own.
static int32_t FindOwnTransposition(const CStaff& staff, int32_t semitones)
{
    return staff.GetInstrumentEntry().transposition == semitones ? CMidiInstrument::StaffTransposition : semitones;
}

// The template goes first because the later steps read the target again: the comparisons of
// programs and transpositions, and FindOwnTransposition through the target's instrument entry,
// have to meet the new instrument. A voice that already agrees with the source gets no operation.
void CopyInstrumentWithUndo(CEditTransaction& transaction, const CStaff& source, CStaff& target, int32_t targetIndex)
{
    target.SetTemplateWithUndo(transaction, targetIndex);
    target.SetDrumSetWithUndo(transaction, source.GetDrumSetMap());
    StaffProgramSetting program;
    StaffTranspositionSetting transposition;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        program.which = transposition.which = voice;
        if (program.Get(source) != program.Get(target))
            transaction.Run<COpStaffVoiceInstr>(target, voice, program.Get(source));
        if (transposition.Get(source) != transposition.Get(target))
            transaction.Run<COpStaffVoiceTransposition>(target, voice,
                                                        FindOwnTransposition(target, transposition.Get(source)));
    }
}

VoiceTranspositions GetTranspositions(CStaff& staff)
{
    VoiceTranspositions semitones;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        semitones[size_t(voice)] = staff.GetVoiceInstrument(voice).GetTranspose();
    return semitones;
}

// Takes what GetTranspositions returned, one value per voice, so the two can enclose an edit that
// changes the instrument. With -2 wanted, a voice already at -2 is left alone. Any other voice
// gets StaffTransposition if the instrument itself has -2, or else the plain -2.
void SetTranspositionsWithUndo(CEditTransaction& transaction, CStaff& staff, const VoiceTranspositions& semitones)
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        const int wanted = semitones[size_t(voice)];
        if (staff.GetVoiceInstrument(voice).GetTranspose() != wanted)
            transaction.Run<COpStaffVoiceTransposition>(staff, voice, FindOwnTransposition(staff, wanted));
    }
}

void CStaff::SetBracketingWithUndo(CEditTransaction& transaction, int32_t flags)
{
    transaction.Run<COpStaffBracketing>(*this, flags);
}

void CStaff::DeleteSpannersWithUndo(CEditTransaction& transaction)
{
    // The list is asked anew after each deletion instead of being iterated, because deleting a
    // spanner changes it. The loop ends only because each deletion takes the last one out.
    while (!spanners.empty())
        spanners.back()->DeleteWithUndo(transaction);
}

bool CStaff::DeleteWithUndo(CEditTransaction& transaction)
{
    // The last normal staff of a part stays, and false is returned before anything has changed. An
    // ossia may always go.
    if (!IsOssia() && manager->GetNormalStaffCount() == 1)
        return false;
    const EditLevel level(transaction, undo::DeleteStaff);
    // Ossias go before the staff they belong to. Index 0 is asked for again each time, as the
    // remaining ones move up after a deletion.
    while (CountOssiasAbove() > 0)
        GetOssiaAbove(0)->DeleteWithUndo(transaction);
    while (CountOssiasBelow() > 0)
        GetOssiaBelow(0)->DeleteWithUndo(transaction);

    std::vector<std::pair<const CSystem*, int32_t>> shortBars; // They last as long as their notes, which may go now.
    // The lengths are read before any note moves. Asked later, a bar would tell only the length of
    // what is left in it.
    for (const auto& bar : manager->GetSystems()) {
        if (!IsOssia() && !bar->FollowsMetre())
            shortBars.emplace_back(bar.get(), bar->GetContentLength());
    }
    // Dynamics and signs that other staves share are handed over while this staff still has its
    // measures. After TakeOutWithUndo there would be nothing to take them from.
    for (const CMeasure* measure : measures) {
        HandOverSharedDynamics(transaction, *measure);
        HandOverSharedSigns(transaction, *measure);
    }
    LeaveNotesInGaps(transaction, measures);
    // This object spans the removal: SendHomeFrom needs the measures in place, and Settle finishes
    // the work once the staff is gone.
    VisitingNotes visitors(transaction);
    for (const CMeasure* measure : measures)
        visitors.SendHomeFrom(*measure);
    TakeOutWithUndo(transaction);
    visitors.Settle();
    for (const auto& [bar, length] : shortBars) {
        for (const auto& measure : bar->GetMeasures()) {
            if (measure->IsVisible())
                KeepLengthOfShortBar(transaction, *measure, length);
        }
    }
    return true;
}

void CStaff::TakeOutWithUndo(CEditTransaction& transaction)
{
    CPart& part = GetPart();
    CStaffBracketing groups(part);
    // A copy without this staff's entry. It has the numbering that the part will have after the
    // deletion, so it can be compared with the bracketing that is read then. Of staves 0 to 3
    // without 1, both hold three entries, for the former 0, 2 and 3.
    CStaffBracketing ofOthers = groups;
    ofOthers.entries.erase(ofOthers.entries.begin() + GetIndex());
    // Only a staff between two others leaves a new pair of neighbours behind. At the top or the
    // bottom there is no pair to join.
    if (GetPrevStaff() != nullptr && GetNextStaff() != nullptr) {
        groups.JoinAsBefore(*GetPrevStaff(), *GetNextStaff(), *GetPrevStaff(), *GetNextStaff());
        groups.Apply(transaction);
    }
    // Everything in the measures and the staff itself is gathered, and its links are cut, while
    // the objects still exist. The deletion comes after that.
    ScoreObjectList contents;
    for (CMeasure* measure : measures)
        measure->CollectInto(contents);
    CollectInto(contents);
    CutLinksWithUndo(transaction, contents);
    transaction.Run<COpStaffDel>(*this);
    // The bracketing is read again from the part, since the groups from before the deletion still
    // count this staff.
    CStaffBracketing left(part);
    left.CloseGroups(ofOthers);
    left.Apply(transaction);
}

void CStaff::ClearWithUndo(CEditTransaction& transaction)
{
    // The same preparations as in DeleteWithUndo, but the staff and its ossias stay in the part
    // with empty, hidden measures.
    for (const CMeasure* measure : measures) {
        HandOverSharedDynamics(transaction, *measure);
        HandOverSharedSigns(transaction, *measure);
    }
    LeaveNotesInGaps(transaction, measures);
    VisitingNotes visitors(transaction);
    for (const CMeasure* measure : measures)
        visitors.SendHomeFrom(*measure);
    {
        // The pause has a block of its own so that it ends before the visiting notes are settled.
        const CSystemManager::UpdatePause pause(*manager);
        for (CStaff* staff : CollectWithOssias()) {
            staff->DeleteSpannersWithUndo(transaction);
            for (CMeasure* measure : staff->measures)
                measure->ClearAndHideWithUndo(transaction);
        }
    }
    visitors.Settle();
}

CStaff* CStaff::GetOrCreateOssia(CEditTransaction& transaction, Kind ossiaKind, int number, const CStaff& model)
{
    const bool above = ossiaKind == OssiaAbove;
    const int count = above ? CountOssiasAbove() : CountOssiasBelow();
    // Only a number equal to the count makes a new ossia. With staff index 3 and two ossias below,
    // numbers 0 and 1 return those, while 2 inserts one at 3 + 2 + 1 = 6, under them. A new one
    // above takes the index of this staff, which puts it directly over it.
    if (number != count)
        return above ? GetOssiaAbove(number) : GetOssiaBelow(number);

    CStaff* ossia = manager->InsertStaffWithUndo(transaction, ossiaKind, above ? index : index + count + 1);
    // Every measure takes its settings from the first measure of the model, not from the bar at
    // the same place.
    for (CMeasure* measure : ossia->measures)
        model.measures.front()->CopySettingsTo(transaction, *measure, false, true);
    CStaffBracketing groups(GetPart());
    groups.JoinNewStaff(ossia->index, !above);
    groups.Apply(transaction);
    return ossia;
}

void CStaff::SetPanWithUndo(CEditTransaction& transaction, int pan)
{
    constexpr int32_t PanController = 10;
    const EditLevel level(transaction, undo::ChangeControllerValue);
    for (int voice = 0; voice < VoiceCount; ++voice) {
        MidiChunkData data;
        data.voice = voice;
        data.value2 = PanController;
        // The seven bits of the pan become the upper half of the value: 64 is stored as 8192 and
        // 127 as 16256. The mask drops higher bits, so 128 would count as 0.
        data.value3 = (pan & 0x7F) << 7; // Controllers have 14 bits.
        CControlEvChunk event(0);
        event.SetEventData(data);
        InsertCopyOfChunk(transaction, *measures.front(), event, 0);
    }
}

} // namespace vx
