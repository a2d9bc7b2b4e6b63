/*
 * Writes the MIDI notes of one bar and track into a score measure, as chords, rests, ties and
 * tuplets. WriteVoice has the rhythm module divide a voice into pieces and writes them one by one,
 * while events at the same time are shared between voices. The new heads stay unspelled and
 * unlinked until Finish goes over them from left to right, when every voice is in place. What
 * reaches beyond the bar is gathered in NotationLinks, from which FinishNotes makes the ties and
 * sets velocities; DropTiedAccidentals relies on those ties and so comes after it. RememberKeys
 * and RestoreOctaves are a pair, for a change that may shift notes by octaves in between.
 */
#include "MIDI/Transcription/MeasureNotator.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcription/CopiedNotation.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

namespace {

constexpr double TimePerDurationUnit = static_cast<double>(rhythm::WholeTime) / WholeNote;
constexpr rhythm::Time SameTime = 8;  // lengths in tuplets are rounded
constexpr int32_t FirstPosition = 64; // of what begins with the bar, right of its barline

// OldNotation stores one value for each of these in this order, and CopyNotationFromPartner
// matches them by index.
constexpr int CopiedStemParams[] = {CDurationChunk::LayoutOrder, CDurationChunk::Fermata,
                                    CDurationChunk::PlaybackValue};

/// Gives the note the accidental that makes it sound as the key, or else another place.
void RestoreKey(CEditTransaction& transaction, CNoteChunk& note, int key)
{
    // A note that sounds as 65 without alteration and should sound as 66 gets 0 + 66 - 65 = 1, a
    // sharp. If it should sound as 68, the result would be 3, for which there is no accidental,
    // and so it is spelled anew on another step.
    const int alteration = note.ComputeAlteration() + key - note.GetMidiKey();
    if (std::abs(alteration) <= 2 && note.ComputeDiatonicStep() != 0)
        note.SetAccidentalWithUndo(transaction, CNoteChunk::AccidentalOf(alteration));
    else
        note.SpellFromMidiKey(transaction, key);
}

// Rounds to the nearest multiple of the shortest time, so that lengths from the score can be
// compared exactly with each other.
rhythm::Time TimeOfUnits(int32_t units)
{
    return static_cast<rhythm::Time>(std::lround(units * TimePerDurationUnit / rhythm::ShortestTime)) *
           rhythm::ShortestTime;
}

// Does nothing when the target already has lyrics, so that those of another note are not
// overwritten.
void MoveLyrics(CEditTransaction& transaction, CVerticalEventChunk& from, CVerticalEventChunk& to)
{
    if (&from == &to || !to.GetLyrics().empty())
        return;
    // Going down keeps the indices still to come valid, even if clearing the last verse shortens
    // the list.
    for (int verse = static_cast<int>(from.GetLyrics().size()); verse-- > 0;) {
        to.SetLyricWithUndo(transaction, verse, from.GetLyric(verse));
        from.SetLyricWithUndo(transaction, verse, {});
    }
}

// Both notes must be of the same kind, because the second one is cast without a test. FinishNotes
// compares their tags first, and LinkPiece ties pieces within one staff.
void Tie(CEditTransaction& transaction, CNoteBaseChunk& from, CNoteBaseChunk& to)
{
    if (auto* number = dynamic_cast<CTabulatureNoteChunk*>(&from))
        number->TieToNext(transaction, static_cast<CTabulatureNoteChunk&>(to), number->GetVoice() != 0);
    else
        static_cast<CNoteChunk&>(from).TieToNext(transaction, static_cast<CNoteChunk&>(to), false);
}

} // namespace

// To be built while the old note still stands in its event. Lyrics belong to the whole event, so
// just the notes of its first stem remember it, and the lyrics are not claimed by every voice. An
// accidental only reminds if the alteration in force at that place is the note's own anyway.
OldNotation::OldNotation(const CNoteChunk& note)
    : event(note.GetVerticalEvent()->CollectStems().front() == note.GetStem() ? note.GetVerticalEvent() : nullptr),
      key(note.GetMidiKey()), position(note.GetPosition()), accidental(note.GetAccidental()),
      onlyReminds(note.GetVerticalEvent()->GetAlterationAt(note.GetPosition(), &note) == note.ComputeAlteration()),
      headKind(note.GetHeadKind()), storedVelocity(note.GetStoredVelocity()), playedVelocity(note.GetVelocity()),
      stemLength(note.GetStem()->GetSignedLength()), articulations(note.GetStem()->GetArticulations()),
      hidden(note.IsHidden())
{
    for (const int param : CopiedStemParams)
        stemParams.push_back(note.GetStem()->GetParam(param));
}

// A note that was written anew has the heads recorded for it, from its first piece to its last.
// Any other note still has its one chunk in the score, which is then both first and last. For
// null, or a note without a chunk, both are null.
NotationLinks::Heads NotationLinks::FindHeads(const CMidiNote* note) const
{
    const auto written = heads.find(note);
    CNoteBaseChunk* kept = note == nullptr ? nullptr : note->GetNoteChunk();
    return written != heads.end() ? written->second : Heads{kept, kept};
}

// To be called when all bars concerned are written, since a tie can lead to a head in another bar.
void FinishNotes(CEditTransaction& transaction, const NotationLinks& links)
{
    // Where one side has no head, or one is a tablature number and the other is not, no tie is
    // made.
    const auto tie = [&](const CMidiNote* from, const CMidiNote* to) {
        CNoteBaseChunk* last = links.FindHeads(from).last;
        CNoteBaseChunk* first = links.FindHeads(to).first;
        if (last != nullptr && first != nullptr && last->tag == first->tag)
            Tie(transaction, *last, *first);
    };
    // Both directions are needed, because the neighbour may be a note that was kept and is not in
    // this list itself.
    for (const CMidiNote* note : links.writtenNotes) {
        tie(note->GetPrevTiedNote(), note);
        tie(note, note->GetNextTiedNote());
    }
    for (const auto& [from, to] : links.ornamentedTies)
        tie(from, to);
    // What a score stores depends on the dynamic mark in force.
    for (const auto& [head, velocity] : links.velocities)
        head->SetRelativeVelocityWithUndo(transaction, velocity);
}

// Needs the ties of FinishNotes, because a head without an incoming tie is passed over. The
// pitches of a bar are remembered before any accidental goes, and all accidentals are dropped
// before new ones are written; otherwise the pitches compared would already be changed ones.
void DropTiedAccidentals(CEditTransaction& transaction, const NotationLinks& links)
{
    KeptPitches pitches; // The next note on the same line then needs its own accidental.
    std::vector<CNoteChunk*> tied;
    for (const CMidiNote* note : links.writtenNotes) {
        auto* head = dynamic_cast<CNoteChunk*>(links.FindHeads(note).first);
        if (head == nullptr)
            continue;
        const auto old = links.oldNotations.find(note->GetId());
        // An accidental that the old note had too is left alone, even at the end of a tie.
        const bool stoodThere = old != links.oldNotations.end() && old->second.accidental == head->GetAccidental();
        if (head->GetIncomingTie() == nullptr || head->GetAccidental() == CNoteChunk::NoAccidental || stoodThere)
            continue;
        pitches.Remember(head->GetMeasure()->GetSystem());
        tied.push_back(head);
    }
    for (CNoteChunk* head : tied)
        head->SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
    pitches.WriteAccidentals(transaction);
}

// Takes stock of what the measure holds before anything is written: its events by time, the keys
// its notes must go on sounding, and its clefs.
MeasureNotator::MeasureNotator(CEditTransaction& transaction, const CMidiMeasure& source, CMeasure& measure,
                               NotationLinks& links, int transposition)
    : transaction(transaction), source(source), measure(measure), links(links), transposition(transposition)
{
    const CSystem& bar = measure.GetSystem();
    // A bar that does not follow the metre lasts as long as its content, for instance an upbeat of
    // one quarter in 4/4. An empty one falls back on the length from the metre.
    const bool lastsAsWritten =
        !bar.FollowsMetre() && bar.GetContentLength() > 0 && source.GetScoreMeasure() != nullptr;
    length = TimeOfUnits(lastsAsWritten ? bar.GetContentLength() : measure.GetMeasureLength());

    for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        // Grace notes have no time of their own here and are left out, so that no new note is put
        // into their event. Where two events round to the same time, the first one stays.
        if (!event->IsGrace() && event->IsNonEmpty())
            events.emplace(std::lround(SpanOf(*event->NextVoiceChunk(nullptr)).start), event);
        // This takes in the heads of grace notes too, as a new accidental before them can change
        // their pitch as well.
        for (const CStemChunk* stem : event->CollectStems()) {
            for (const auto& note : stem->GetNotes())
                wantedKeys[note.get()] = note->GetMidiKey();
        }
    }
    // A clef is entered under the time of the first event to the right of it. One that has no
    // event behind it is left out, and of several before the same event the last one found
    // remains.
    for (const CMeasureChunk* clef = nullptr; (clef = measure.FindNextChunkByTag(clef, tags::Clef)) != nullptr;) {
        const auto behind = std::find_if(events.begin(), events.end(), [&](const auto& event) {
            return event.second->GetPosition() > clef->GetPosition();
        });
        if (behind != events.end())
            clefs[behind->first] = clef;
    }
}

// Times

double MeasureNotator::TimeOfTicks(int32_t ticks) const
{
    // Whatever reaches the end of the MIDI bar or goes beyond it ends exactly with the written
    // bar, also when the two lengths differ by rounding.
    if (ticks >= source.GetDuration())
        return length;
    // The division is the number of ticks in a quarter: at 480, a note offset of 240 ticks becomes
    // an eighth of WholeTime.
    return static_cast<double>(ticks) * rhythm::WholeTime / 4 / source.GetMidi().GetDivision();
}

rhythm::Span MeasureNotator::SpanOf(const CMidiNote& note) const
{
    const int32_t start = note.GetTimeOffset(ValueMode::Original);
    return {TimeOfTicks(start), TimeOfTicks(start + note.GetDuration(ValueMode::Original))};
}

// The time shift is taken off, because the rhythm goes by the written time. A rest that fills the
// bar lasts as long as the bar, whatever its own duration says.
rhythm::Span MeasureNotator::SpanOf(const CDurationChunk& chunk)
{
    const double start = chunk.GetStartTime() - chunk.GetVerticalEvent()->GetTimeShift();
    const bool fillsBar = chunk.GetMeasure()->GetWholeMeasureRest() == &chunk;
    const int32_t units = fillsBar ? chunk.GetMeasure()->GetMeasureLength() : chunk.GetLength(true);
    return {start * TimePerDurationUnit, (start + units) * TimePerDurationUnit};
}

CVerticalEventChunk* MeasureNotator::FindNearestEvent(double time) const
{
    // Of two events equally far away, the earlier one is taken. The result is null when the bar
    // has no events.
    const auto nearest = std::min_element(events.begin(), events.end(), [&](const auto& a, const auto& b) {
        return std::abs(a.first - time) < std::abs(b.first - time);
    });
    return nearest == events.end() ? nullptr : nearest->second;
}

// Finds the earliest event within the tolerance, not the nearest: for time 100, that is the first
// one from 92 to 108.
CVerticalEventChunk* MeasureNotator::FindEvent(rhythm::Time time) const
{
    const auto found = events.lower_bound(time - SameTime);
    return found != events.end() && found->first <= time + SameTime ? found->second : nullptr;
}

/// A new event stands between its neighbours as its time does, and before the next one's clef and grace notes.
CVerticalEventChunk& MeasureNotator::GetOrInsertEvent(rhythm::Time time)
{
    if (CVerticalEventChunk* event = FindEvent(time))
        return *event;
    const auto next = events.lower_bound(time);
    const CVerticalEventChunk* before = next == events.begin() ? nullptr : std::prev(next)->second;
    // This asks the measure and not the map, because the next event may be one of the grace notes,
    // which the map does not contain.
    const CVerticalEventChunk* after = measure.GetNextVerticalEvent(before);
    const auto clef = clefs.upper_bound(time);
    const int32_t right = std::min(after == nullptr ? MeasureWidth : after->GetPosition(),
                                   clef == clefs.end() ? MeasureWidth : clef->second->GetPosition());
    // Before the first event, the usual distance from the barline is kept unless space is short:
    // if the next thing stands at 100, the left edge is 50 and not 64.
    const int32_t left = before == nullptr ? std::min(FirstPosition, right / 2) : before->GetPosition();
    const rhythm::Time from = before == nullptr ? 0 : std::prev(next)->first;
    const rhythm::Time to = next == events.end() ? length : next->first;
    // With events at position 200 for time 0 and at 600 for time 1000, time 250 lands on 200 + 400
    // * 250 / 1000 = 300. The lower limit of 1 prevents a division by zero.
    const auto position = static_cast<int32_t>(left + int64_t{right - left} * (time - from) / std::max(to - from, 1));
    // Entered under its time, so that the next voice with something at this time finds the event
    // instead of inserting a second one.
    return *(events[time] = &InsertVerticalEvent(transaction, measure, position));
}

// Writing

void MeasureNotator::Delete(CDurationChunk& chunk)
{
    // The map has pointers to the heads as keys, so they must leave it while the chunk still has
    // its notes. A tablature number gives null here, which is never in the map.
    for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note))
        wantedKeys.erase(dynamic_cast<const CNoteChunk*>(note));
    chunk.DeleteWithUndo(transaction);
}

// A whole rest lasts as long as the metre says.
void MeasureNotator::WriteRests()
{
    // A clef at time 0 does no harm, but one later in the bar needs rests on both sides of it.
    // WriteVoice without notes writes rests of the right lengths and divides them at the clefs.
    if (length != TimeOfUnits(measure.GetMeasureLength()) || clefs.upper_bound(0) != clefs.end())
        return WriteVoice(0, 0, length, {});
    CVerticalEventChunk* event = FindEvent(0);
    // The rest stands in the middle of the bar, but its event is entered as the one at time 0.
    if (event == nullptr)
        event = events[0] = &InsertVerticalEvent(transaction, measure, MeasureWidth / 2);
    InsertRest(transaction, *event, 0, duration::Whole);
}

// Writes what one voice has between the two times. The cuts are further times at which notes and
// rests are to be divided.
void MeasureNotator::WriteVoice(int voice, rhythm::Time start, rhythm::Time end, const Notes& notes,
                                const std::vector<double>& cuts)
{
    // The two lengths given are those of the lower figure of the metre, an eighth in 6/8, and of
    // one MIDI tick.
    rhythm::Passage passage = {start,
                               end,
                               rhythm::WholeTime / source.GetSystem().GetMetre().denominator,
                               rhythm::WholeTime / 4.0 / source.GetMidi().GetDivision(),
                               {},
                               cuts};
    for (const CMidiNote* note : notes) {
        // Exactly one span for each note, in the same order, as the pieces refer to the notes by
        // their index.
        passage.notes.push_back(SpanOf(*note));
        // The ties to keep are counted in quarters from the beginning of the whole tied note,
        // which may lie in an earlier bar. If it began one quarter before this bar and has a tie
        // after three quarters, the cut falls two quarters into the bar.
        const CMidiNote& whole = note->GetFirstTiedNote();
        const int32_t start = whole.GetOriginalAbsoluteTime() - source.GetSystem().GetStartTime();
        for (const double tie : FindTiesToKeep(whole))
            passage.cuts.push_back(TimeOfTicks(start) + tie * rhythm::WholeTime / 4);
    }
    // A clef comes before what begins at its time, and would be read earlier or later without that.
    for (const auto& [time, clef] : clefs) {
        // A note that sounds across the clef is not cut there, as it would fall into two tied
        // pieces. The time is captured under a new name because before C++20 a lambda cannot
        // capture a structured binding.
        const auto soundsOver = [at = time](const rhythm::Span& note) { return note.start < at && note.end > at; };
        if (std::none_of(passage.notes.begin(), passage.notes.end(), soundsOver))
            passage.cuts.push_back(time);
    }
    const rhythm::Notation notation = rhythm::PlaceVoiceEvents(passage);

    std::map<rhythm::Time, const CDurationChunk*> written;
    for (const rhythm::Piece& piece : notation.pieces) {
        Notes sounding;
        for (const size_t index : piece.notes)
            sounding.push_back(notes[index]);
        if (const CDurationChunk* chunk = WritePiece(voice, piece, sounding))
            written[piece.start] = chunk;
    }
    for (const rhythm::Tuplet& group : notation.tuplets) {
        // Pieces for which nothing was written are missing here, so the bracket goes from the
        // first to the last chord or rest that really stands within the group. If there is none,
        // the group gets no bracket.
        const auto first = written.lower_bound(group.start);
        const auto behind = written.lower_bound(group.end);
        if (first == behind)
            continue;
        // The ends stand one position outside: for chords at 200 and 400, at 199 and 401.
        CTupletChunkData& tuplet = CreateTuplet(transaction, {&measure, first->second->GetPosition() - 1},
                                                {&measure, std::prev(behind)->second->GetPosition() + 1});
        tuplet.ChangeVoice(transaction, voice);
        tuplet.SetTupletRatioWithText(transaction, group.actual, group.normal);
    }
}

/// A chord of which nothing can be written on this staff becomes a rest.
CDurationChunk* MeasureNotator::WritePiece(int voice, const rhythm::Piece& piece, const Notes& notes)
{
    CVerticalEventChunk& event = GetOrInsertEvent(piece.start);
    // What already stands in this voice is not overwritten. The caller gets null and leaves the
    // piece out of its tuplets.
    if (!event.IsVoiceFree(voice))
        return nullptr;
    if (!notes.empty() && measure.GetStaff().IsTablature()) {
        if (CTabulatureStemChunk* stem = GetOrInsertTabStem(transaction, event, voice, piece.durationCode))
            WriteNumbers(*stem, notes);
    }
    else if (!notes.empty()) {
        WriteHeads(*GetOrInsertStem(transaction, event, voice, piece.durationCode), notes);
    }

    // What the voice now holds decides. A stem that has received no heads or numbers is deleted
    // and replaced by a rest of the same duration, so that the rhythm of the voice still adds up.
    CDurationChunk* chunk = event.GetVoiceChunk(voice);
    if (chunk == nullptr || !chunk->IsNonEmpty()) {
        if (chunk != nullptr)
            chunk->DeleteWithUndo(transaction);
        chunk = InsertRest(transaction, event, voice, piece.durationCode);
    }
    if (piece.dots != 0)
        chunk->SetParamWithUndo(transaction, CDurationChunk::Dots, piece.dots);
    return chunk;
}

void MeasureNotator::WriteNumbers(CTabulatureStemChunk& stem, const Notes& notes)
{
    for (const CMidiNote* note : notes) {
        // The number is remembered by its id and not by a pointer, and Finish looks it up again in
        // its stem. A note for which no number can be inserted is left out.
        if (const CTabulatureNoteChunk* number = InsertTabNoteForKey(transaction, stem, KeyOf(*note)))
            newNumbers.push_back({note, &stem, number->GetId()});
    }
    stem.GetVerticalEvent()->RelayoutTablature(transaction);
}

/// New heads stand on the middle line until they are spelled.
void MeasureNotator::WriteHeads(CStemChunk& stem, const Notes& notes)
{
    const CStaff& staff = measure.GetStaff();
    NewChord chord = {&stem, {}};
    std::map<int, std::pair<const CMidiNote*, CNoteChunk*>> headsOfKeys;
    for (const CMidiNote* note : notes) {
        const int key = KeyOf(*note);
        // On a percussion staff, a key without a place in the drum map is not written.
        const bool hasPlace =
            !staff.IsPercussion() || staff.GetDrumSetMap().PositionForKey(measure.GetVisibleLineCount(), key) >= 0;
        if (!hasPlace)
            continue;
        const OldNotation* old = FindOldNotation(*note);
        // The second note goes to the front of the list, because Finish and the velocities follow
        // its order and the last one to be applied prevails. So the look and the velocity of the
        // first note remain. A note with an old notation of its own still gets its own head.
        if (const auto same = headsOfKeys.find(key); same != headsOfKeys.end() && old == nullptr) {
            // One head stands for both, and both may be tied to others. It looks and sounds as the first one does.
            if (same->second.first->GetTimeOffset(ValueMode::Original) == note->GetTimeOffset(ValueMode::Original))
                chord.heads.insert(chord.heads.begin(), {note, same->second.second});
            continue;
        }
        // A note that stood in the score before returns to its old line. SpellNotes relies on that
        // when it restores just the accidental.
        CNoteChunk& head = InsertNote(transaction, stem, old != nullptr ? old->position : NotePositionAt(4));
        chord.heads.emplace_back(note, &head);
        headsOfKeys[key] = {note, &head};
        wantedKeys[&head] = key;
    }
    // A stem without heads is not recorded here, since WritePiece deletes it.
    if (!chord.heads.empty())
        newChords.push_back(std::move(chord));
}

// The key as written on this staff, kept within the MIDI range: with a transposition of -2, a
// sounding 60 is written as 62.
int MeasureNotator::KeyOf(const CMidiNote& note) const { return ClampMidiData(note.GetPitch() - transposition); }

// The result can be changed although the method is const, which CopyNotationFromPartner uses to
// record the successor.
OldNotation* MeasureNotator::FindOldNotation(const CMidiNote& note) const
{
    const auto found = links.oldNotations.find(note.GetId());
    return found == links.oldNotations.end() ? nullptr : &found->second;
}

// Finishing

void MeasureNotator::Finish()
{
    // To be called once, after all voices are written. The order of the steps counts: the spelling
    // sets the positions of the heads, the positions decide the direction of the stems, and the
    // old notation comes last because it may bring another stem length.
    const bool hasSeveralVoices = measure.CountUsedVoices() > 1;
    const CSystemManager::UpdatePause pause(measure.GetSystemManager());
    // The chords were collected voice by voice. From here on, accidentals and ties need them from
    // left to right, and the stable sort keeps the order of those at the same position.
    std::stable_sort(newChords.begin(), newChords.end(), [](const NewChord& a, const NewChord& b) {
        return a.stem->GetPosition() < b.stem->GetPosition();
    });
    SpellNotes();

    for (const NewChord& chord : newChords) {
        CStemChunk& stem = *chord.stem;
        // With several voices, the odd ones have their stems down. A single voice goes by the
        // middle of its heads, except on a percussion staff, where its stems stay up.
        const bool down = hasSeveralVoices ? stem.GetVoice() % 2 == 1
                                           : CallsForStemDown(stem.GetMiddle()) && !measure.GetStaff().IsPercussion();
        if (stem.GetDurationCode() >= duration::Half && down != stem.IsStemDown())
            stem.ChangeStemHeight(transaction, -stem.GetStoredLength());
        for (const auto& [note, head] : chord.heads) {
            // Whether this is the first piece must be asked before LinkPiece, which records the
            // head.
            CopyNotationFromPartner(*note, *head, links.heads[note].first == nullptr);
            LinkPiece(*note, *head);
        }
    }

    std::stable_sort(newNumbers.begin(), newNumbers.end(), [](const NewNumber& a, const NewNumber& b) {
        return a.stem->GetPosition() < b.stem->GetPosition();
    });
    for (const NewNumber& one : newNumbers) {
        // A number that is no longer in its stem is passed over.
        if (auto* number = static_cast<CTabulatureNoteChunk*>(one.stem->FindChild(one.id))) {
            links.velocities.emplace_back(number, one.note->GetVelocity(ValueMode::Original));
            LinkPiece(*one.note, *number);
        }
    }
}

/// The pieces of a note come in their order.
void MeasureNotator::LinkPiece(const CMidiNote& note, CNoteBaseChunk& written)
{
    // Records the first and the last piece of a note and ties each piece to the one before it. A
    // note enters the list of written notes with its first piece only, however many follow.
    NotationLinks::Heads& heads = links.heads[&note];
    if (heads.first == nullptr) {
        heads.first = &written;
        links.writtenNotes.push_back(&note);
    }
    else {
        Tie(transaction, *heads.last, written);
    }
    heads.last = &written;
}

/// The notes of all staves but those of drums; null stands for no bar.
BarSpelling::Notes MeasureNotator::CollectHarmony(const CMidiSystem* bar) const
{
    BarSpelling::Notes notes;
    // The condition on the bar lets the loop end at once when there is no previous or next bar.
    for (int track = 0; bar != nullptr && track < bar->GetPart().GetTrackCount(); ++track) {
        const CMidiMeasure& other = *bar->GetMeasure(track);
        const bool isOwn = &other.GetTrack() == &source.GetTrack();
        for (const CMidiNote* note : other.CollectNotes()) {
            const int32_t start = note->GetOriginalAbsoluteTime();
            // The notes of other staves are also converted with the transposition of this one, so
            // that all keys can be compared as they would be written here. The own track always
            // counts, whatever its instrument.
            if (isOwn || note->GetInstrument() == nullptr || !note->GetInstrument()->IsDrum())
                notes.push_back({start, start + note->GetDuration(ValueMode::Original), KeyOf(*note), isOwn});
        }
    }
    return notes;
}

/// From left to right, because an accidental holds for the notes behind it.
void MeasureNotator::SpellNotes()
{
    const CKeySignatureChunk* signature = measure.GetKeySignature().get();
    const BarSpelling spelling(signature == nullptr ? 0 : signature->GetKeyValue(), source.GetMidi().GetDivision(),
                               CollectHarmony(&source.GetSystem()), CollectHarmony(source.GetSystem().GetPrevious()),
                               CollectHarmony(source.GetSystem().GetNext()));

    // Holds the latest head of each note in this bar. The links cannot serve for that yet, because
    // Finish fills them in after the spelling.
    std::unordered_map<const CMidiNote*, const CNoteChunk*> spelled;
    const auto nameOf = [&](const CMidiNote& note) {
        const CMidiNote* tied = note.GetPrevTiedNote();
        const auto inBar = spelled.find(tied);
        const auto* head =
            inBar != spelled.end() ? inBar->second : dynamic_cast<const CNoteChunk*>(links.FindHeads(tied).last);
        // A tied note takes the letter of the note before it, so that a G sharp is not tied to an
        // A flat. If the keys differ, or nothing precedes it, the harmony decides.
        return head != nullptr && KeyOf(*tied) == KeyOf(note)
                   ? SpellWithLetter(KeyOf(note), head->ComputeDiatonicStep() % StepsInOctave)
                   : spelling.Spell(note.GetOriginalAbsoluteTime(), KeyOf(note));
    };
    for (const NewChord& chord : newChords) {
        for (const auto& [note, head] : chord.heads) {
            // A new or changed note is spelled afresh. One that kept its key gets its old
            // accidental back if it would sound wrong without it, or if it was only a reminder,
            // and then just on its first piece. Any other note that still sounds wrong is left to
            // the pass over all events below.
            const OldNotation* old = FindOldNotation(*note);
            if (old == nullptr || old->key != KeyOf(*note))
                head->SpellFromMidiKey(transaction, KeyOf(*note), nameOf(*note));
            else if (old->accidental != CNoteChunk::NoAccidental && head->GetMidiKey() != old->key)
                head->SetAccidentalWithUndo(transaction, old->accidental);
            else if (old->accidental != CNoteChunk::NoAccidental && old->onlyReminds && spelled.count(note) == 0)
                head->SetAccidentalWithUndo(transaction, old->accidental);
            spelled[note] = head;
        }
        // Only now are all heads of the chord spelled and can be compared with each other.
        PartSemitones(chord);
    }

    // Accidentals have come and gone around all notes. One also changes those on its step in the same event.
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        // There are at most two passes. The second one catches heads that were right until a later
        // one on the same step received its accidental. More passes could go on forever, if two
        // heads on one step want different keys.
        for (bool again = true, isFirstPass = true; std::exchange(again, false); isFirstPass = false) {
            for (CNoteBaseChunk* note : event->CollectNotes()) {
                auto* head = dynamic_cast<CNoteChunk*>(note);
                const auto wanted = wantedKeys.find(head);
                // Heads at the end of a tie are passed over, as are those without a wanted key,
                // which includes tablature numbers.
                if (wanted == wantedKeys.end() || head->GetIncomingTie() != nullptr ||
                    head->GetMidiKey() == wanted->second)
                    continue;
                RestoreKey(transaction, *head, wanted->second);
                again = isFirstPass;
            }
        }
    }
}

/// Two notes of a chord that are a semitone apart would stand on one line as B flat and B natural: the one with an
/// accidental goes to the next line. Where both were written so before, they stay.
void MeasureNotator::PartSemitones(const NewChord& chord)
{
    if (measure.GetStaff().IsPercussion())
        return;
    struct Named
    {
        CNoteChunk* head;
        int key;
        int letter;
        bool isNew;
        bool isTied;

        SpelledPitch GetName() const { return SpellWithLetter(key, letter); }
    };
    std::vector<Named> notes;
    for (const auto& [note, head] : chord.heads) {
        const OldNotation* old = FindOldNotation(*note);
        // A note whose old notation is still valid does not count as new. Two such notes may share
        // a line, as they did before.
        notes.push_back({head, KeyOf(*note), head->ComputeDiatonicStep() % StepsInOctave,
                         old == nullptr || old->key != KeyOf(*note), note->GetPrevTiedNote() != nullptr});
    }
    // The notes with the larger alterations come first, so it is these that move, and a natural
    // note keeps its line.
    std::stable_sort(notes.begin(), notes.end(), [](const Named& a, const Named& b) {
        return std::abs(a.GetName().alteration) > std::abs(b.GetName().alteration);
    });
    const auto sharesLine = [&](const Named& one) {
        return std::any_of(notes.begin(), notes.end(), [&](const Named& other) {
            return std::abs(other.key - one.key) == 1 && other.letter == one.letter && (one.isNew || other.isNew);
        });
    };
    for (Named& one : notes) {
        if (one.isTied || !sharesLine(one))
            continue;
        const int letter = one.letter;
        // Tries the next letter up, then the next one down, which is a step of one octave less
        // one. For B flat below B natural, C would need a double flat and is refused, while A
        // sharp fits. If neither letter will do, the old one is put back.
        for (const int steps : {1, StepsInOctave - 1}) {
            one.letter = (letter + steps) % StepsInOctave;
            if (std::abs(one.GetName().alteration) <= 1 && !sharesLine(one))
                break;
            one.letter = letter;
        }
        if (one.letter != letter)
            one.head->SpellFromMidiKey(transaction, one.key, one.GetName());
    }
}

// Call it before the change, and RestoreOctaves after it. The new heads come second, so that their
// intended keys replace what they happen to sound at the moment.
void MeasureNotator::RememberKeys()
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CNoteBaseChunk* note : event->CollectNotes())
            keysBeforeSigns[note->GetId()] = note->GetMidiKey();
    }
    for (const NewChord& chord : newChords) {
        for (const auto& [note, head] : chord.heads)
            keysBeforeSigns[head->GetId()] = KeyOf(*note);
    }
}

void MeasureNotator::RestoreOctaves()
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CNoteBaseChunk* note : event->CollectNotes()) {
            const auto before = keysBeforeSigns.find(note->GetId());
            // A note that was not there before has nothing missing. From 60 back to 72 is one
            // octave and moves the head up by an octave of steps; a difference of 13 or 11 also
            // rounds to one octave, and one of 5 to none.
            const int missing = before == keysBeforeSigns.end() ? 0 : before->second - note->GetMidiKey();
            // In the wrong octave, it may have the accidental of another note, too.
            const auto octaves = static_cast<int32_t>(std::lround(double(missing) / SemitonesInOctave));
            auto* head = dynamic_cast<CNoteChunk*>(note);
            if (head != nullptr && octaves != 0)
                head->SetPositionWithUndo(transaction, head->GetPosition() + octaves * StepsInOctave);
        }
    }
}

// Gives a new head the look and sound of the note that it replaces. It is called for each piece of
// a tied note, and the first one gets more than the others.
void MeasureNotator::CopyNotationFromPartner(const CMidiNote& note, CNoteChunk& head, bool isFirstPiece)
{
    OldNotation* old = FindOldNotation(note);
    const int32_t velocity = note.GetVelocity(ValueMode::Original);
    // A velocity that differs from the one played before was changed in the MIDI and must be
    // converted later, when the dynamics are in place. Otherwise the stored value is taken over as
    // it was, without any rounding.
    if (old == nullptr || (!note.IsDerived() && velocity != ClampMidiData(old->playedVelocity)))
        links.velocities.emplace_back(&head, velocity);
    else
        head.SetVelocityWithUndo(transaction, old->storedVelocity);
    if (old == nullptr)
        return;

    CStemChunk& stem = *head.GetStem();
    head.SetParamWithUndo(transaction, CNoteChunk::HeadKindParam, old->headKind);
    if (old->stemLength != 0 && stem.GetDurationCode() >= duration::Half)
        stem.ChangeStemHeight(transaction, old->stemLength);
    if (old->hidden)
        stem.HideWithUndo(transaction, true);
    // Fermatas, lyrics and most marks belong to the beginning of a note, and would otherwise be
    // repeated at every tied piece.
    if (!isFirstPiece) {
        StemArticulations marks = stem.GetArticulations();
        if (std::exchange(marks.tremoloStrokes, old->articulations.tremoloStrokes) != marks.tremoloStrokes)
            stem.ChangeStemArticulations(transaction, marks);
        return;
    }
    old->successor = &head;
    // A chord keeps the marks that one of its notes has brought.
    const StemArticulations& marks = stem.GetArticulations();
    if (!marks.HasMarks())
        stem.ChangeStemArticulations(transaction, old->articulations);
    // Zeros are not copied, so that a note without a fermata does not take away the one that
    // another note has brought to this chord.
    for (size_t i = 0; i < std::size(CopiedStemParams); ++i) {
        if (old->stemParams[i] != 0 && old->stemParams[i] != stem.GetParam(CopiedStemParams[i]))
            stem.SetParamWithUndo(transaction, CopiedStemParams[i], old->stemParams[i]);
    }
    // Null for notes outside the first stem of their old event, which leave its lyrics alone.
    if (old->event != nullptr)
        MoveLyrics(transaction, *old->event, *stem.GetVerticalEvent());
}

} // namespace vx
