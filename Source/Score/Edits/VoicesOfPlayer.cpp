/*
 * Reduces a staff that several voices share to some of them, and mends what those had owed to the
 * others. LeaveOnlyVoices leads: it first gives the voices that stay their rests, fermatas and
 * words while the others still stand beside them, then deletes the others, and last writes the
 * accidentals from the pitches it remembered. The functions behind it serve the same split but run
 * on their own: one gives a short bar its former length, two carry instrument settings and MIDI
 * events over to voice 0. Score changes go through the transaction, whereas the instrument
 * settings are written directly.
 */
#include "Score/Edits/VoicesOfPlayer.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SharedWords.h"
#include "Score/Edits/SungNotes.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cmath>

namespace vx {

static bool IsIn(const std::vector<int>& voices, int voice)
{
    return std::find(voices.begin(), voices.end(), voice) != voices.end();
}

// With voices 0 and 1 in the list, a staff that also has voice 2 gives true. An empty list gives
// true as soon as the staff has any voice.
bool HasOtherVoices(const CStaff& staff, const std::vector<int>& voices)
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        if (staff.HasVoice(voice) && !IsIn(voices, voice))
            return true;
    }
    return false;
}

static void TakeFermatasAlong(CEditTransaction& transaction, const CMeasure& measure, const std::vector<int>& voices)
{
    if (!measure.HasFermatas())
        return;
    // Own notes and rests are collected with or without a fermata, since each may receive one. Of
    // the others only those with a fermata matter. Grace notes are left out on both sides.
    std::vector<CDurationChunk*> own, held;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->CollectVoices()) {
            if (event->IsGrace())
                continue;
            if (IsIn(voices, chunk->GetVoice()))
                own.push_back(chunk);
            else if (chunk->GetFermata() != 0)
                held.push_back(chunk);
        }
    }
    for (const CDurationChunk* chunk : held)
        HoldWithOther(transaction, own, *chunk);
}

/// A voice needs no rest in a bar that it leaves to others.
static void RestWhereOnlyOthersPlay(CEditTransaction& transaction, CMeasure& measure, const std::vector<int>& voices)
{
    // A bar without any events stays as it is. The test for an empty list has to come before
    // none_of, which is true for an empty list and would let front() read from nothing.
    if (measure.CountVerticalEvents() > 0 && !voices.empty() &&
        std::none_of(voices.begin(), voices.end(), [&](int voice) { return measure.HasVoice(voice); }))
        InsertRest(transaction, InsertVerticalEvent(transaction, measure, MeasureWidth / 2), voices.front(),
                   duration::Whole);
}

static void TakeOutWordsOfOthers(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                                 const std::vector<int>& voices)
{
    // Collected first and cleared afterwards, so that every verse is judged by the words as they
    // stood. A word stays as soon as one of the voices sings it.
    std::vector<std::pair<CVerticalEventChunk*, int>> words; // with their verses
    for (const CMeasure* measure : measures) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (int verse = 0; verse < int(event->GetLyrics().size()); ++verse) {
                const auto leavesOut = [&](int voice) { return IsSungByOthers(*event, verse, voice); };
                if (std::all_of(voices.begin(), voices.end(), leavesOut))
                    words.emplace_back(event, verse);
            }
        }
    }
    for (const auto& [event, verse] : words)
        event->SetLyricWithUndo(transaction, verse, LyricSyllable());
}

/// The notes that are left under them would take on the slurs of the others.
static void DeleteSpannersOfOthers(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                                   const std::vector<int>& voices)
{
    std::vector<CLongChunkData*> ofOthers;
    for (const CMeasure* measure : measures) {
        for (const auto& chunk : measure->GetChunks()) {
            const auto* marker = dynamic_cast<const CLongChunkEnd*>(chunk.get());
            CLongChunkData* spanner = marker == nullptr ? nullptr : marker->GetData();
            // A spanner counts only at its start marker, so it is listed once however many bars it
            // crosses, and one that begins before these measures is left alone. It stays if it
            // concerns even one of the voices.
            if (spanner != nullptr && spanner->GetStartMarker() == marker && !voices.empty() &&
                std::none_of(voices.begin(), voices.end(), [&](int voice) { return spanner->ConcernsVoice(voice); }))
                ofOthers.push_back(spanner);
        }
    }
    for (CLongChunkData* spanner : ofOthers)
        spanner->DeleteWithUndo(transaction);
}

void LeaveOnlyVoices(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                     const std::vector<int>& voices)
{
    KeptPitches pitches;
    for (CMeasure* measure : measures) {
        for (const int voice : voices)
            FillPausesOfVoice(transaction, *measure, voice);
        // Must come before the fermatas: where the voices had nothing in the bar, this rest is
        // what a fermata of the others can be put over.
        RestWhereOnlyOthersPlay(transaction, *measure, voices);
        TakeFermatasAlong(transaction, *measure, voices);
        // The pitches have to be remembered while the others are still there, because an
        // accidental that goes with them may have held for the notes that stay.
        pitches.Remember(measure->GetSystem());
    }
    TakeOutWordsOfOthers(transaction, measures, voices);
    TakeOverWordsOfOthers(transaction, measures, voices);
    DeleteSpannersOfOthers(transaction, measures, voices);
    for (CMeasure* measure : measures) {
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            if (!IsIn(voices, voice))
                measure->DeleteVoiceWithUndo(transaction, voice);
        }
    }
    // Comes last, since only now is it settled which notes are left to carry accidentals.
    pitches.WriteAccidentals(transaction);
}

/// In duration units, as far as the bar lasts.
static double FindTime(const CDurationChunk& chunk)
{
    const int32_t start = chunk.GetStartTime();
    // A note that starts at 960 and lasts 960 in a bar of 1440 gets 480. The result is at least 1,
    // as FindPlaybackValue divides by it.
    return std::max(std::min(start + chunk.GetLength(true), chunk.GetMeasure()->GetMeasureLength()) - start, 1);
}

/// Returns the percentage of the tempo at which a fermata over this note takes as much more time as the held one.
static int32_t FindPlaybackValue(const CDurationChunk& chunk, const CDurationChunk& held)
{
    constexpr double Slowest = 5, Fastest = 99;
    const auto percent = static_cast<int8_t>(held.GetPlaybackValue());
    if (percent <= 0) // It is only seen.
        return held.GetPlaybackValue();
    // The extra time is kept, not the percentage. A held note of 960 at 50 percent takes 960 more;
    // for an own note of 480 that is twice its time, so added is 2 and the result 100 / 3, rounded
    // to 33.
    const double added = (100.0 / percent - 1) * FindTime(held) / FindTime(chunk);
    return static_cast<int32_t>(std::lround(std::clamp(100 / (1 + added), Slowest, Fastest)));
}

/// Where it is written. Small notes before it may delay it.
static int32_t WrittenStartOf(const CDurationChunk& chunk)
{
    return chunk.GetStartTime() - chunk.GetVerticalEvent()->GetTimeShift();
}

void HoldWithOther(CEditTransaction& transaction, const std::vector<CDurationChunk*>& own, const CDurationChunk& held)
{
    // Notes that merely touch must not count as sounding together when their times are slightly
    // off. For a held note from 480 to 960 the window is 488 to 952, so one that ends at 483 is
    // passed over, and so is one that begins at 955.
    constexpr int32_t Rounding = 8; // of tuplets
    const int32_t start = WrittenStartOf(held) + Rounding;
    const int32_t end = WrittenStartOf(held) + held.GetLength(true) - Rounding;
    CDurationChunk* last = nullptr;
    for (CDurationChunk* chunk : own) {
        if (WrittenStartOf(*chunk) >= end || WrittenStartOf(*chunk) + chunk->GetLength(true) <= start)
            continue;
        // The latest start wins, and of equal starts the first in the list. A note with its own
        // fermata is taken at once, even if later ones follow, and ends the search.
        if (last == nullptr || chunk->GetStartTime() > last->GetStartTime() || chunk->GetFermata() != 0)
            last = chunk;
        if (chunk->GetFermata() != 0)
            break;
    }
    if (last == nullptr)
        return;
    // All go on together, however long the note of each is.
    const int32_t value = FindPlaybackValue(*last, held);
    // Read before the fermata is set, because afterwards the answer would be yes in either case.
    const bool hasOwn = last->GetFermata() != 0;
    if (!hasOwn)
        last->SetFermataWithUndo(transaction, held.GetFermata());
    // A fermata that was there before keeps its value unless the new one is lower: 60 gives way to
    // 33, but 25 stays. A value above 100 is not touched.
    if (!hasOwn || (last->GetPlaybackValue() <= 100 && value < last->GetPlaybackValue()))
        last->SetParamWithUndo(transaction, CDurationChunk::PlaybackValue, value);
}

void KeepLengthOfShortBar(CEditTransaction& transaction, CMeasure& measure, int32_t length)
{
    const CSystem& bar = measure.GetSystem();
    if (bar.FollowsMetre() || bar.GetMultiRestCount() > 0 || length == 0 || bar.GetContentLength() == length)
        return;
    WriteOutRepeat(transaction, measure);
    // An empty bar needs a rest that can be written out to the length below.
    if (measure.CountVerticalEvents() == 0)
        measure.InsertWholeRest(transaction);
    // Writing out the rest can shift what stands in the bar, so the times are noted here and
    // restored at the end. Notes and spanners are not among these signs.
    std::vector<std::pair<CMeasureChunk*, int32_t>> signs; // with their times
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->CountsWithNotes() && chunk->tag != tags::VerticalEvent && !chunk->IsLongChunk())
            signs.emplace_back(chunk.get(), chunk->GetTime());
    }
    // The fermata is read before the whole rest is written out and the pointer is not used after
    // that. It then goes over the last event of the bar, so that it still holds at the end.
    const CRestChunk* whole = measure.GetWholeMeasureRest();
    const int fermata = whole == nullptr ? 0 : whole->GetFermata();
    measure.WriteOutWholeRest(transaction, length);
    if (fermata != 0)
        measure.CollectVerticalEvents().back()->CollectVoices().front()->SetFermataWithUndo(transaction, fermata);
    for (const auto& [sign, time] : signs) {
        if (sign->GetTime() != time)
            sign->MoveToTime(transaction, measure, time);
    }
}

void LetFirstVoiceSoundLike(CStaff& staff, int voice)
{
    const CMidiInstrument& from = staff.GetVoiceInstrument(voice);
    CMidiInstrument& first = staff.GetVoiceInstrument(0);
    if (voice == 0)
        return;
    first.CopySettings(from);
    first.SetVolume(from.GetVolume());
    first.SetPan(from.GetPan());
    // Setting volume and pan above makes them count as set. Where neither was set for the old
    // voice, the first one is released from them again.
    if (!from.IsVolumeSet() && !from.IsPanSet())
        first.ReleaseLevels();
}

void MoveMidiEventsToFirstVoice(CEditTransaction& transaction, const CStaff& staff, int voice, int firstBar,
                                int barCount)
{
    // The last bar is not included: from bar 4 with a count of 3 this covers 4, 5 and 6. Events of
    // other voices keep their voice.
    for (int bar = firstBar; bar < firstBar + barCount; ++bar) {
        for (const auto& chunk : staff.GetMeasure(bar)->GetChunks()) {
            auto* event = dynamic_cast<CMidiChunk*>(chunk.get());
            if (event != nullptr && event->GetVoice() == voice)
                event->ChangeVoice(transaction, 0);
        }
    }
}

} // namespace vx
