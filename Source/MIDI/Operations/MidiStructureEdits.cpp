// Undoable edits of bars and tracks. In a model of a score they change the score, and the model follows.

#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiEventOperations.h"
#include "MIDI/Operations/MidiStructureOperations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

// Writes the metre into a time signature event and reads it back; it fits when it comes back
// unchanged. The event has one byte for each value and keeps the denominator as a power of two.
bool FitsFile(const MidiMetre& metre)
{
    CMidiTimeSignature probe(CMidiObject::NoId);
    int exponent = 0;
    // Finds the first power of two that is not below the denominator: 8 gives exponent 3. So does
    // 6, but it reads back as 8 and is refused. The limit of 8 ends the search for huge values.
    while (1 << exponent < metre.denominator && exponent < 8)
        ++exponent;
    return probe.SetData({static_cast<uint8_t>(metre.numerator), static_cast<uint8_t>(exponent),
                          static_cast<uint8_t>(metre.clocks), static_cast<uint8_t>(metre.thirtySeconds)}) &&
           probe.GetSignature() == metre;
}

/// Returns how many bars a part needs at its end so that it still holds its events when its bars have other lengths.
/// Returns nothing when the time line would grow too long.
template <class NewLength>
std::optional<int> CountMissingBars(const CMidiPart& part, NewLength newLength)
{
    // Without bars there is no last one to measure by.
    if (part.GetSystemCount() == 0)
        return 0;
    int64_t end = 0;
    for (const auto& system : part.GetSystems())
        end += newLength(*system);
    const int64_t lastLength = newLength(*part.GetLastSystem());
    // Rounds up to whole bars of the new last length. Four bars of 1920 that become 1440 end at
    // 5760; contents up to 7680 then need (1920 + 1439) / 1440 = 2 more.
    const int64_t missing = std::max<int64_t>(part.GetContentsEnd() - end + lastLength - 1, 0) / lastLength;
    // The caller adds the bars before it changes the metre, so the time line must also fit in
    // between, when the new bars still have the old length. In that example it is 7680 + 2 * 1920
    // = 11520 for a while.
    const int64_t longerEnd =
        std::max(end + missing * lastLength, part.GetEndTime() + missing * part.GetLastSystem()->GetDuration());
    if (longerEnd > MostTicks || part.GetSystemCount() + missing > MostBars)
        return std::nullopt;
    return static_cast<int>(missing);
}

/// Shorter bars have brought others to the end. When they are as long as before, those are empty.
void DeleteEmptyBarsFrom(CEditTransaction& transaction, CMidiPart& part, int32_t time)
{
    // A bar is empty when its measures in all tracks are.
    const auto isEmpty = [&](const CMidiSystem& bar) {
        return std::all_of(part.GetTracks().begin(), part.GetTracks().end(),
                           [&](const auto& track) { return track->GetMeasure(bar.GetIndex())->GetEvents().empty(); });
    };
    // Goes backwards and stops at the first bar that holds an event or starts before the time. The
    // last remaining bar is kept.
    while (part.GetSystemCount() > 1 && part.GetLastSystem()->GetStartTime() >= time && isEmpty(*part.GetLastSystem()))
        transaction.Run<COpMidiSystemDel>(MidiSystemPlace{MidiIdPath::To(*part.GetLastSystem())});
}

/// Cuts a rest of several bars in two, behind so many bars.
bool SplitRest(CEditTransaction& transaction, CMidiSystem& system, int32_t firstCount)
{
    // A rest of one bar is an ordinary bar, which is written as 0.
    const auto asMultiRest = [](int32_t count) { return count > 1 ? count : 0; };
    // Must be taken before the first part is shortened, as that changes the repeat count. A rest
    // of 5 cut behind 2 leaves 2 and 3.
    const int32_t secondCount = system.GetRepeatCount() - firstCount;
    system.GetScoreSystem()->SetMultiRestWithUndo(transaction, asMultiRest(firstCount));
    const CMidiSystem* second = InsertMidiSystemOp(transaction, system.GetPart(), system.GetIndex() + 1);
    if (second == nullptr)
        return false;
    // The inserted bar already stands for one, so it needs a count only when there are more.
    if (secondCount > 1)
        second->GetScoreSystem()->SetMultiRestWithUndo(transaction, secondCount);
    // The model must know both parts before the caller walks on to the next bar.
    system.GetPart().GetMidi().FlushChanges();
    return true;
}

} // namespace

// Bars

CMidiSystem* InsertMidiSystemOp(CEditTransaction& transaction, CMidiPart& part, int index)
{
    // Returns null, with nothing changed, when the part has reached its limit of bars or ticks.
    if (part.GetSystemCount() >= MostBars || part.GetEndTime() >= MostTicks)
        return nullptr;
    index = std::clamp(index, 0, part.GetSystemCount());
    if (const CPart* scorePart = part.GetScorePart()) {
        const EditLevel level(transaction, undo::InsertBarline);
        // The score gets the bar, and the model learns of it in the flush. Only then can the bar
        // of the score be asked for its partner.
        const CSystem* bar = scorePart->GetSystemManager().InsertSystemWithUndo(transaction, index, index > 0);
        part.GetMidi().FlushChanges();
        return bar == nullptr ? nullptr : static_cast<CMidiSystem*>(bar->GetPartner());
    }
    const EditLevel level(transaction, undo::AddMidiBar);
    MidiIdPath path = MidiIdPath::To(part);
    // The id is drawn here and kept in the operation, so that redo brings the bar back under the
    // same id and later operations still find it.
    path.system = transaction.NextObjectId();
    path.systemIndex = index;
    transaction.Run<COpMidiSystemIns>(MidiSystemPlace{path});
    // The new bar may have come between the end of a track and an event on the same barline.
    if (index + 1 < part.GetSystemCount()) {
        for (const auto& track : part.GetTracks())
            track->UpdateEndOfTrack(transaction);
    }
    return part.GetSystem(index);
}

/// Whether the barline within the music has only signs for the bars before it, such as the end of their repeat. These
/// stay there when others come behind them.
static bool EndsMusicBefore(const CPart& part, int index)
{
    // The barline in question is the start barline of the bar at the index. Before the first bar
    // and behind the last one there is none within the music.
    const CSystem* next = part.GetSystemManager().GetSystem(index);
    const CBarlineChunk* barline = next == nullptr || index == 0 ? nullptr : next->GetStartBarline().get();
    // A barline that opens a repeat or an ending belongs to what follows. A single one without
    // jumps has nothing to keep in place, so it does not count either.
    return barline != nullptr && !barline->OpensRepeat() && barline->GetStartingEndings() == 0 &&
           (barline->GetKind() > CBarlineChunk::Single || !barline->GetJumps().empty()) &&
           std::all_of(barline->GetJumps().begin(), barline->GetJumps().end(),
                       [](const auto& jump) { return jump->IsInstruction(); });
}

/// New bars before the first one of a score get its clefs, its keys and its metre. If it was repeated from the start of
/// the piece, it now needs a sign for that.
static void HandOverStart(CEditTransaction& transaction, CSystem& formerFirst, bool wasRepeated)
{
    // Runs after the insertion, when the first system of the score is already a new one and no
    // longer this one.
    formerFirst.HandOverSignatures(transaction, *formerFirst.GetManager().GetFirstSystem());
    if (!wasRepeated)
        return;
    // Starts from the signs that the barline has, so that they survive when the repeat is added.
    BarlineSigns signs(*formerFirst.GetStartBarline());
    signs.StartRepeat(true);
    signs.WriteTo(transaction, *formerFirst.GetStartBarline());
}

void InsertMidiSystemsOp(CEditTransaction& transaction, CMidiPart& part, int index, int count)
{
    const EditLevel level(transaction, undo::AddMidiBar);
    const CPart* scorePart = part.GetScorePart();
    // All of this is asked before the loop: once bars have come in, another bar stands at the
    // index and another one is first.
    const bool staysBefore = scorePart != nullptr && EndsMusicBefore(*scorePart, index);
    CSystem* first = scorePart != nullptr && index == 0 ? scorePart->GetSystemManager().GetFirstSystem() : nullptr;
    const bool isRepeated = first != nullptr && IsRepeatedFrom(*first);
    // The bars go in from left to right, each behind the one before. With signs that stay, index 4
    // and count 3, bar 4 passes false to the score, and bars 5 and 6 pass true.
    for (int bar = index; bar < index + count; ++bar) {
        if (scorePart == nullptr)
            InsertMidiSystemOp(transaction, part, bar);
        else
            scorePart->GetSystemManager().InsertSystemWithUndo(transaction, bar,
                                                               bar > 0 && !(staysBefore && bar == index));
    }
    if (first != nullptr && count > 0)
        HandOverStart(transaction, *first, isRepeated);
    part.GetMidi().FlushChanges(); // once: it compares all bars with those of the score
}

// Cuts rests of several bars so that the bars from the time on, for the given length, stand alone.
// Returns the bar at the time, or null if a cut fails or the time is out of reach.
CMidiSystem* CMidiPart::SplitRepeatedSystems(CEditTransaction& transaction, int32_t time, int32_t length)
{
    const EditLevel level(transaction, undo::InsertBarline);
    CMidiSystem* system = EnsureSystemAt(transaction, time);
    for (; system != nullptr && system->GetStartTime() < time + std::max(length, 1); system = system->GetNext()) {
        // Counts the whole bars of the rest before the time. With a rest of four bars of 1920 from
        // 0, time 3840 and length 1920, the first cut leaves 2 and 2. The next round starts at
        // 3840, counts 0 and cuts off one bar, and the third starts at 5760 and ends the loop.
        const int32_t barsBefore = std::max(time - system->GetStartTime(), 0) / system->GetLength();
        if (system->GetRepeatCount() > 1 && !SplitRest(transaction, *system, std::max(barsBefore, 1)))
            return nullptr;
    }
    // Searched anew, because the bar found at first may now end before the time.
    return CanReach(time) ? FindSystemAt(time) : nullptr;
}

CMidiTimeSignature* CMidiSystem::SetMetreWithUndo(CEditTransaction& transaction, const MidiMetre& newMetre)
{
    // The same metre is no reason to stop when the bar merely carries it on from an earlier one:
    // it then still gets a time signature of its own.
    if (newMetre == metre && GetTimeSignatureEvent() != nullptr)
        return GetTimeSignatureEvent();
    const EditLevel level(transaction, undo::ChangeTimeSignature);
    if (CSystem* bar = GetScoreSystem()) {
        // The score takes just the fraction; the clicks of the new metre are not passed on. The
        // event is fetched after the flush, when the model has followed.
        bar->SetTimeSignatureWithUndo(transaction, newMetre.numerator, newMetre.denominator);
        part.GetMidi().FlushChanges();
        return GetTimeSignatureEvent();
    }

    // The new metre holds up to the next time signature; bars from there on keep their lengths in
    // the count.
    const int end = index + CountBarsOfMetre();
    const std::optional<int> missing = CountMissingBars(part, [&](const CMidiSystem& system) {
        const bool changes = system.GetIndex() >= index && system.GetIndex() < end;
        return changes ? newMetre.GetBarTicks(part.GetMidi().GetDivision()) : system.GetDuration();
    });
    // Both tests come before the first change, so a refusal leaves the part as it was.
    if (!FitsFile(newMetre) || !missing)
        return nullptr;
    // The bars come first, so that no event is left behind the end when the others get shorter. If
    // the metre runs to the end of the part, the operation then counts the new bars too.
    InsertMidiSystemsOp(transaction, part, part.GetSystemCount(), *missing);
    transaction.Run<COpMidiTimeSignatureChg>(*this, newMetre);
    // A bar that had carried on the metre before it has no event yet. It goes to the first track,
    // whose end may have to follow.
    if (GetTimeSignatureEvent() == nullptr)
        GetFirstMeasure().InsertCopyWithUndo(transaction, CMidiTimeSignature(NoId), 0);
    part.GetFirstTrack().UpdateEndOfTrack(transaction);
    return GetTimeSignatureEvent();
}

// Changes the metre and then, in a free model, removes empty bars that are no longer needed at the
// end.
void CMidiSystem::EditMetreWithUndo(CEditTransaction& transaction, const MidiMetre& newMetre)
{
    const EditLevel level(transaction, undo::ChangeTimeSignature);
    const int32_t contentsEnd = part.GetContentsEnd();
    const bool endsWithMusic = part.GetLastSystem()->GetStartTime() < contentsEnd;
    // Measured before the change. If the last bar holds music, the contents must fit; otherwise
    // the empty bars behind them keep their time as well. Six bars of 1440 with contents up to
    // 7680 that become 1920 long reach 11520. The bars at 7680 and 9600 can go if they are empty,
    // which leaves four.
    const int32_t neededEnd = endsWithMusic ? contentsEnd : part.GetEndTime();
    if (SetMetreWithUndo(transaction, newMetre) != nullptr && GetScoreSystem() == nullptr)
        DeleteEmptyBarsFrom(transaction, part, neededEnd);
}

void CMidiSystem::SetTimeSignatureWithUndo(CEditTransaction& transaction, int32_t numerator, int32_t denominator)
{
    // The same fraction keeps its own clicks. Only another one gets clicks to match its beats.
    const bool isSame = numerator == metre.numerator && denominator == metre.denominator;
    const MidiMetre changed = {numerator, denominator, metre.clocks, metre.thirtySeconds};
    EditMetreWithUndo(transaction, isSame ? metre : changed.WithClicksOnBeats());
}

void CMidiSystem::SetTempoWithUndo(CEditTransaction& transaction, int32_t microseconds)
{
    const EditLevel level(transaction, undo::TempoProperties);
    const std::vector<CMidiTempo*> own = FindOpeningTempos();
    // All tempos at the opening of the bar are changed, since one left as it was could still
    // override the others. A new one is inserted only if there is none.
    for (CMidiTempo* tempo : own)
        tempo->SetTempoWithUndo(transaction, microseconds);
    if (own.empty())
        CMidiTempo::InsertWithUndo(transaction, GetFirstMeasure(), 0, microseconds);
}

void CMidiSystem::SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, int mode)
{
    const EditLevel level(transaction, undo::ChangeKeySignature);
    // Each track has its own key signature, so the change goes to its measure in this bar.
    for (int track = 0; track < part.GetTrackCount(); ++track)
        GetMeasure(track)->SetKeySignatureWithUndo(transaction, sharps, mode);
}

void CMidi::ChangeDivisionWithUndo(CEditTransaction& transaction, int32_t newDivision)
{
    // The end in new ticks, in 64 bits because the product can be large: 1,000,000 ticks at 480
    // become 2,000,000 at 960. A division that would take the end past the limit is refused.
    const int64_t newEnd = int64_t{GetEndTime()} * newDivision / division;
    if (newDivision == division || newDivision < 1 || newDivision > MostDivision || newEnd > MostTicks)
        return;
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    transaction.Run<COpMidiDivisionChg>(*this, newDivision);
    for (const auto& part : parts) {
        // Rounding can shift events against the end of their track, so the ends are checked once
        // all has been converted.
        for (const auto& track : part->GetTracks())
            track->UpdateEndOfTrack(transaction);
    }
}

// Tracks

CMidiTrack* InsertMidiTrackOp(CEditTransaction& transaction, CMidiPart& part, int index, const CString& name)
{
    // Index 0 is not available: the first track keeps its place.
    index = std::clamp(index, 1, part.GetTrackCount());
    if (CPart* scorePart = part.GetScorePart()) {
        const EditLevel level(transaction, undo::CreateStaff);
        const CSystemManager& manager = scorePart->GetSystemManager();
        const CStaff* next = manager.GetNormalStaff(index - 1);
        // The new staff goes above the ossias of the next one, so that these stay with their
        // staff: next at 5 with two ossias gives 3. Without a next staff it goes to the end and
        // takes the last normal one as its model.
        const int position = next == nullptr ? manager.GetStaffCount() : next->GetIndex() - next->CountOssiasAbove();
        const CStaff* model = next != nullptr ? next : manager.GetNormalStaff(manager.GetNormalStaffCount() - 1);
        CStaff* staff = scorePart->InsertStaffWithUndo(transaction, position, CStaff::Normal, model);
        staff->SetNamesWithUndo(transaction, name, name);
        part.GetMidi().FlushChanges();
        return static_cast<CMidiTrack*>(staff->GetPartner());
    }
    const EditLevel level(transaction, undo::AddMidiTrack);
    MidiIdPath path = MidiIdPath::To(part);
    path.track = transaction.NextObjectId();
    transaction.Run<COpMidiTrackIns>(MidiTrackPlace{path, index, name});
    // The track comes without events, so this gives it its end of track.
    part.GetTrack(index)->UpdateEndOfTrack(transaction);
    return part.GetTrack(index);
}

void CMidiTrack::DeleteWithUndo(CEditTransaction& transaction)
{
    if (!part.CanDeleteTrack(*this))
        return;
    // In a score the track goes with its staff, so the staff is what gets deleted.
    if (GetStaff() != nullptr) {
        GetStaff()->DeleteWithUndo(transaction);
        return;
    }
    const EditLevel level(transaction, undo::RemoveMidiTrack);
    // Collected beforehand, because deleting changes the measures. Dependent events are taken out
    // of the list and get no operation of their own.
    std::vector<CMidiTrackEvent*> events = CollectEvents();
    events.erase(std::remove_if(events.begin(), events.end(), std::mem_fn(&CMidiTrackEvent::IsDependent)),
                 events.end());
    // Goes from last to first, so that undo, which runs backwards, puts them back from first to
    // last. The track itself is deleted last, as its operation brings back an empty one.
    for (auto event = events.rbegin(); event != events.rend(); ++event)
        transaction.Run<COpMidiEventDel>(**event);
    transaction.Run<COpMidiTrackDel>(MidiTrackPlace{MidiIdPath::To(*this), index, ownName});
}

void CMidiTrack::SetNameWithUndo(CEditTransaction& transaction, const CString& name)
{
    const EditLevel level(transaction, undo::ChangeText);
    // The name goes to the staff if there is one, else into the present name event, else into a
    // new event at the start. If no measure can be had there, nothing is written.
    if (GetStaff() != nullptr)
        GetStaff()->SetNamesWithUndo(transaction, name, name);
    else if (nameEvent != nullptr)
        nameEvent->SetStringWithUndo(transaction, name);
    else if (CMidiMeasure* first = FindMeasureAt(transaction, 0))
        CMidiMetaText::InsertWithUndo(transaction, meta::TrackName, *first, 0, name);
}

void CMidiTrack::TransposeNotesWithUndo(CEditTransaction& transaction, int semitones, bool selectedOnly)
{
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    for (const auto& measure : measures)
        measure->TransposeNotes(transaction, semitones, selectedOnly);
}

void CMidiTrack::UpdateEndOfTrack(CEditTransaction& transaction, bool atSystemEnd)
{
    // In a score, the ends of tracks are not edited here.
    if (part.GetScorePart() != nullptr || measures.empty())
        return;
    const CMidiTrackEvent* last = GetPreviousEvent(nullptr);
    int32_t time = last == nullptr ? 0 : last->GetAbsoluteTime();
    // An event right on a barline counts to the bar before, so the end of track can share that
    // barline without needing another bar.
    const CMidiSystem& system = *part.FindSystemAt(time, AtBarline::Earlier);
    if (atSystemEnd)
        time = system.GetEndTime();
    // A missing end is inserted. One that is there moves if it lies before the time or in another
    // bar, which can also take it back. Within the same bar, a later end stays: with bars of 1920
    // and a last event at 1000, an end at 1920 is kept.
    if (endOfTrack == nullptr)
        GetMeasure(system.GetIndex())
            ->InsertCopyWithUndo(transaction, CMidiMetaEOT(NoId), time - system.GetStartTime());
    else if (endOfTrack->GetAbsoluteTime() < time || &endOfTrack->GetMeasure()->GetSystem() != &system)
        transaction.Run<COpMidiEventTimeChg>(*endOfTrack, system, time);
}

} // namespace vx
