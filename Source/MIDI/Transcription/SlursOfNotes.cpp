/*
 * Keeps slurs attached to their notes while measures are rewritten, and draws slurs between pasted
 * chords. For existing slurs, Remember records the covered chords by note ids along with the
 * moments of both ends. Follow later looks those ids up in the links between old and new notation,
 * then leaves, replaces or deletes each slur. Pasted chords need no such record, since their
 * copies carry numbered slur ends that are paired in score order. Both ways draw new slurs through
 * JoinBySlur.
 */
#include "MIDI/Transcription/SlursOfNotes.h"

#include "MIDI/Transcription/MeasureNotator.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

bool ComesBefore(const CDurationChunk* a, const CDurationChunk* b)
{
    return a->GetVerticalEvent()->GetBarPositionKey() < b->GetVerticalEvent()->GetBarPositionKey();
}

// The ends lie one position before the first chord and one after the last, so that both fall
// within the slur. It gets a voice only if both ends share one.
CSlurChunkData& JoinBySlur(CEditTransaction& transaction, const CDurationChunk& first, const CDurationChunk& last)
{
    CSlurChunkData& slur = CreateSlur(transaction, {first.GetMeasure(), first.GetPosition() - 1},
                                      {last.GetMeasure(), last.GetPosition() + 1});
    if (first.GetVoice() == last.GetVoice())
        slur.ChangeVoice(transaction, first.GetVoice());
    return slur;
}

/// Whether no other note of the voice begins between them.
bool AreNeighbours(const CDurationChunk& chord, const CDurationChunk& later)
{
    // Rests, grace notes and chords whose first note is tied from before don't break a run. Rests
    // are tested first, as the tie test needs a first note.
    const auto isPassed = [](const CDurationChunk& between) {
        return !between.HoldsNotes() || between.GetGraceKind() != CVerticalEventChunk::NoGrace ||
               between.GetFirstNote()->GetIncomingTie() != nullptr;
    };
    const CDurationChunk* next = FindVoiceNeighbour(chord, chord.GetVoice(), true);
    while (next != nullptr && next != &later && isPassed(*next))
        next = FindVoiceNeighbour(*next, chord.GetVoice(), true);
    // Chords of different voices always count as neighbours, whatever the walk has found.
    return next == &later || chord.GetVoice() != later.GetVoice();
}

/// Of chords in their order, returns the most that follow each other.
std::vector<const CDurationChunk*> FindLongestRun(const std::vector<const CDurationChunk*>& chords)
{
    std::vector<const CDurationChunk*> longest, run;
    for (const CDurationChunk* chord : chords) {
        // A gap starts a new run. With A B, a gap, then C D E, the run A B is kept until E makes
        // the second one longer; of equal runs the earlier stays.
        if (!run.empty() && !AreNeighbours(*run.back(), *chord))
            run.clear();
        run.push_back(chord);
        if (run.size() > longest.size())
            longest = run;
    }
    return longest;
}

} // namespace

// The event's time shift is taken off, so that the shift by itself does not make Follow see a
// move.
SlursOfNotes::Moment SlursOfNotes::MomentOf(const CDurationChunk& chunk)
{
    return {chunk.GetMeasure()->GetIndex(), chunk.GetStartTime() - chunk.GetVerticalEvent()->GetTimeShift()};
}

void SlursOfNotes::Remember(const CMeasure& measure)
{
    for (const CLongChunk* piece : measure.GetPieces()) {
        CLongChunkData& spanner = piece->GetData();
        // A slur can have pieces in several measures, and its id keeps it from being recorded
        // twice.
        const auto isKnown = [&](const Slur& slur) { return slur.id == spanner.GetId(); };
        if (spanner.tag != tags::Slur || std::any_of(slurs.begin(), slurs.end(), isKnown))
            continue;
        Slur slur = {spanner.GetStaff(), spanner.GetId(), {}, {}, {}};
        for (CDurationChunk* chunk : spanner.GetCovered()) {
            if (chunk->GetGraceKind() !=
                CVerticalEventChunk::NoGrace) { // Those between them and their chord go with it.
                slur.chords.clear();
                break;
            }
            Chord chord = {chunk, {}};
            for (const CNoteBaseChunk* note = chunk->GetFirstNote(); note != nullptr; note = chunk->GetNextNote(note))
                chord.noteIds.push_back(note->GetId());
            // A second loop, so that the chords' own ids all come before those of the tie chains:
            // FindNow takes the first id that gives an answer.
            for (const CNoteBaseChunk* note = chunk->GetFirstNote(); note != nullptr; note = chunk->GetNextNote(note)) {
                if (const CTieChunkData* tie = note->GetIncomingTie())
                    chord.noteIds.push_back(tie->GetFirstOfChain().GetId());
            }
            slur.chords.push_back(std::move(chord));
        }
        // Also drops the slurs whose chords were cleared above, and ensures that front and back
        // are different entries.
        if (slur.chords.size() < 2)
            continue;
        slur.start = MomentOf(*slur.chords.front().chunk);
        slur.end = MomentOf(*slur.chords.back().chunk);
        slurs.push_back(std::move(slur));
    }
}

/// Returns null when nothing is left of it.
CDurationChunk* SlursOfNotes::FindNow(const Chord& chord, const NotationLinks& links)
{
    // An id without an entry was not rewritten, so the remembered chunk still counts. An entry
    // without a successor passes the question on to the next id. A chunk without notes has no ids
    // and yields null.
    for (const int32_t id : chord.noteIds) {
        const auto old = links.oldNotations.find(id);
        if (old == links.oldNotations.end())
            return chord.chunk;
        if (old->second.successor != nullptr)
            return old->second.successor->GetStem();
    }
    return nullptr;
}

void SlursOfNotes::Follow(CEditTransaction& transaction, const NotationLinks& links) const
{
    for (const Slur& slur : slurs) {
        const auto& spanners = slur.staff->GetSpanners();
        // Looked up by id, because the slur may have gone since it was remembered.
        const auto found = std::find_if(spanners.begin(), spanners.end(),
                                        [&](const auto& other) { return other->GetId() == slur.id; });
        if (found == spanners.end())
            continue;
        std::vector<const CDurationChunk*> now;
        for (const Chord& chord : slur.chords) {
            if (const CDurationChunk* chunk = FindNow(chord, links))
                now.push_back(chunk);
        }
        auto& old = static_cast<CSlurChunkData&>(**found);
        if (now.empty()) {
            old.DeleteWithUndo(transaction);
            continue;
        }
        // Several old chords can end up in one new chord, which must count once; sorting brings
        // its duplicates together.
        std::sort(now.begin(), now.end(), &ComesBefore);
        now.erase(std::unique(now.begin(), now.end()), now.end());
        now = FindLongestRun(now);
        const CDurationChunk &first = *now.front(), &last = *now.back();
        const CStaff* staff = &first.GetMeasure()->GetStaff();
        // Only the ends matter: from {2, 0} to {3, 480}, a last chord now at {3, 960} calls for a
        // new slur, while a moved middle chord leaves the old one in place.
        const bool hasMoved = staff != slur.staff || MomentOf(first) != slur.start || MomentOf(last) != slur.end;
        if (!hasMoved || now.size() < 2 || staff != &last.GetMeasure()->GetStaff())
            continue;
        // The old slur is deleted last, since the new one takes its attributes and its side from
        // it.
        CSlurChunkData& moved = JoinBySlur(transaction, first, last);
        moved.CopyAttributesWithUndo(transaction, old);
        moved.PlaceSlur(transaction, old.IsBelow());
        old.DeleteWithUndo(transaction);
    }
}

void WriteCopiedSlurs(CEditTransaction& transaction, CopiedChords chords)
{
    std::sort(chords.begin(), chords.end(), [](const auto& a, const auto& b) { return ComesBefore(a.first, b.first); });
    // Slur numbers are told apart by staff, so equal numbers on two staves don't get joined.
    std::map<std::pair<const CStaff*, int32_t>, const CDurationChunk*> open;
    for (const auto& [chord, copy] : chords) {
        for (const CopiedNotation::SlurEnd& end : copy->slurEnds) {
            const CDurationChunk*& first = open[{&chord->GetMeasure()->GetStaff(), end.slur}];
            // An end takes the open chord and clears the entry, so a number can be used again
            // later on the same staff. An end without a beginning finds null and draws nothing, as
            // does one that doesn't come after its beginning.
            if (end.begins)
                first = chord;
            else if (const CDurationChunk* from = std::exchange(first, nullptr);
                     from != nullptr && ComesBefore(from, chord))
                JoinBySlur(transaction, *from, *chord).PlaceSlur(transaction, end.isBelow);
        }
    }
}

} // namespace vx
