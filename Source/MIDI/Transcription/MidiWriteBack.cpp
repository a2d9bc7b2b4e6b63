/*
 * Puts edited MIDI notes back into the notation of their measures, replacing just the stretches of
 * a voice that an edit touches. The conversion widens the given measures along ties, looks at all
 * of them through one rewriter per measure, and then runs its phases one after another, each over
 * all the rewriters. Looking decides which chunks go; rewriting deletes them and writes the new
 * ones; later phases bring back grace notes, beams, signs, octaves, slurs and accidentals. The
 * rewriters share one set of links, through which later phases find the old and new heads of a
 * note. The edited notes themselves are deleted near the end, because the phases before still read
 * them.
 */
#include "MIDI/Transcription/MidiWriteBack.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiAtomOperation.h"
#include "MIDI/Transcription/CopiedNotation.h"
#include "MIDI/Transcription/KeptSigns.h"
#include "MIDI/Transcription/MeasureNotator.h"
#include "MIDI/Transcription/SlursOfNotes.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <set>
#include <utility>

namespace vx {

namespace {

using rhythm::Span;

constexpr double Slack = rhythm::ShortestTime / 2.0; // what overlaps by less does so only by rounding

// Spans that merely touch do not overlap. With ShortestTime as the unit, 0 to 4 and 3.5 to 8 stay
// apart, since 3.5 + 0.5 is not below 4, while 0 to 4 and 3 to 8 do overlap.
bool Overlap(Span a, Span b) { return a.start + Slack < b.end && b.start + Slack < a.end; }

rhythm::Time RoundToShortest(double time)
{
    // Goes to the nearest multiple, with halves away from zero: 2.4 units become 2, and 2.5 become
    // 3.
    return static_cast<rhythm::Time>(std::lround(time / rhythm::ShortestTime)) * rhythm::ShortestTime;
}

// True for a note that is neither derived from the notation nor made by a generating group. Just
// these are written into the score here, and deleted once that is done.
bool IsFree(const CMidiNote& note) { return !note.IsDerived() && note.GetGeneratingGroup() == nullptr; }

/// Takes notes that the score no longer has off their track's list of released ones. Its undo puts them there again,
/// which matters when the track has been deleted and made anew meanwhile.
class COpMidiReleaseEnd : public CMidiAtomOperation
{
public:
    // With ends set the ids are erased from the track's list, otherwise they are inserted.
    COpMidiReleaseEnd(const MidiIdPath& path, std::vector<int32_t> noteIds, bool ends = true)
        : path(path), noteIds(std::move(noteIds)), ends(ends)
    {}

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        // The same ids with the flag turned round, so undo and redo differ in nothing else.
        return std::make_unique<COpMidiReleaseEnd>(path, noteIds, !ends);
    }

private:
    bool ApplyTo(CMidi& midi) override
    {
        // The track is looked up anew at each run, so no pointer to one that has been replaced is
        // kept. Without a track nothing is changed and the result is false.
        CMidiTrack* track = path.FindTrack(midi);
        if (track == nullptr)
            return false;
        for (const int32_t id : noteIds) {
            if (ends)
                track->releasedNotes.erase(id);
            else
                track->releasedNotes.insert(id);
        }
        return true;
    }

    const MidiIdPath path;
    const std::vector<int32_t> noteIds;
    const bool ends;
};

/// One measure of the score, and what has become of its notes in the MIDI model.
class MeasureRewriter
{
public:
    /// It only looks: all measures are looked at before the first is changed, because a note may have gone to another.
    MeasureRewriter(CEditTransaction& transaction, CMidiMeasure& source, NotationLinks& links)
        : transaction(transaction), source(source), measure(*source.GetScoreMeasure()), links(links),
          notator(transaction, source, measure, links), signs(measure)
    {
        // This needs the notator, which the initialisers have already built, for the length of the
        // bar and the spans of the notes.
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
            FindStretches(voice);
        eventIds = ListEvents();
    }

    // Settled by the constructor and unchanged by the later phases, so a rewriter takes part in
    // all of them or is passed over in each that asks.
    bool HasWork() const { return !stretches.empty(); }

    void Rewrite()
    {
        if (!HasWork())
            return;
        if (measure.RepeatsLast())
            DeleteRepeatSign(transaction, measure);
        std::vector<std::pair<int, Span>> invisible; // tuplets, by their voices
        // Ids of the pieces that stood here before, by which the tuplets that the notator adds can
        // be told apart below.
        std::set<int32_t> staying;
        // The pointers in goingTuplets date from the first look at all measures, and an earlier
        // Rewrite may have deleted some. They are therefore compared with those still present
        // before one is followed.
        std::set<const CLongChunkData*> present;
        for (const CLongChunk* piece : measure.GetPieces()) {
            staying.insert(piece->GetData().GetId());
            present.insert(&piece->GetData());
        }
        // One that stands over a barline has gone with the bar before.
        goingTuplets.erase(std::remove_if(goingTuplets.begin(), goingTuplets.end(),
                                          [&](const CLongChunkData* tuplet) { return present.count(tuplet) == 0; }),
                           goingTuplets.end());
        // Voice and time are noted now, because both are read from the covered chunks, which are
        // about to go.
        for (const CLongChunkData* tuplet : goingTuplets) {
            if (tuplet->IsHidden())
                invisible.emplace_back(tuplet->GetCovered().front()->GetVoice(), SpanOf(*tuplet));
        }
        {
            const CSystemManager::UpdatePause pause(measure.GetSystemManager());
            // Tuplets go before the chunks they cover, and everything old before the new notes are
            // written into the same time.
            for (CLongChunkData* tuplet : goingTuplets)
                tuplet->DeleteWithUndo(transaction);
            for (CDurationChunk* chunk : going)
                notator.Delete(*chunk);
            for (const Stretch& stretch : stretches) {
                // A voice that has lost all its notes over the whole bar is left empty instead of
                // being filled. Should no voice remain at all, Tidy writes the rests.
                if (!stretch.notes.empty() || stretch.start != 0 || stretch.end != notator.GetLength())
                    notator.WriteVoice(stretch.voice, stretch.start, stretch.end, stretch.notes);
            }
        }
        // What was printed without a number stays so.
        const std::vector<CLongChunk*> pieces = measure.GetPieces();
        for (const CLongChunk* piece : pieces) {
            CLongChunkData& tuplet = piece->GetData();
            if (tuplet.tag != tags::Tuplet || staying.count(tuplet.GetId()) != 0 || tuplet.GetCovered().empty())
                continue;
            // The new tuplet is another object than the old one, so they are matched by voice and
            // by time.
            const auto standsThere = [&](const std::pair<int, Span>& old) {
                return old.first == tuplet.GetCovered().front()->GetVoice() && Overlap(old.second, SpanOf(tuplet));
            };
            if (std::any_of(invisible.begin(), invisible.end(), standsThere))
                tuplet.HideWithUndo(transaction, true);
        }
        notator.Finish();
    }

    /// When all measures are rewritten: grace notes stay before their chord, go where it has gone, or go with it.
    void PlaceGraceNotes()
    {
        for (const GracedChord& chord : gracedChords) {
            const CDurationChunk* target = FindSuccessor(chord);
            if (target == nullptr)
                DeleteGraceNotes(transaction, chord.graceNotes);
            else if (target->GetVerticalEvent() != chord.event)
                MoveGraceNotes(transaction, chord.graceNotes, *target);
        }
    }

    /// After that: lyrics may have left its events until then. Pasted chords are beamed as they were.
    void Tidy(const std::set<const CDurationChunk*>& beamedToNext)
    {
        if (!HasWork())
            return;
        if (measure.CountUsedVoices() == 0) {
            const CSystemManager::UpdatePause pause(measure.GetSystemManager());
            notator.WriteRests();
        }
        measure.DeleteEmptyVerticalEvents(transaction);
        measure.SetVisibleWithUndo(transaction, true);
        // Old beams come first, so that the copied ones can join a beam that is already there.
        for (const BeamedStretch& beam : beams)
            RestoreBeam(beam);
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
            WriteCopiedBeams(voice, beamedToNext);
        // Spacing is redone just when events were added, removed or reordered. A bar whose list of
        // event ids is the same keeps its spacing.
        if (ListEvents() != eventIds)
            RespaceAround(transaction, measure);
    }

    void PutSignsBack()
    {
        if (HasWork())
            signs.PutBack(transaction);
    }

    MeasureNotator& GetNotator() { return notator; }

    /// Last of all: the edited notes make way for those that are derived from the new notation.
    void DropFreeNotes()
    {
        std::deque<MidiEventWatch> edited; // each deletion lets the model follow the score, and takes a whole tie chain
        for (CMidiNote* note : source.CollectNotes()) {
            if (IsFree(*note))
                edited.emplace_back(*note);
        }
        for (const MidiEventWatch& note : edited) {
            // Deleting an earlier note may have taken this one along with its tie chain; the watch
            // then gives null.
            if (note.GetEvent() != nullptr)
                note.GetEvent()->DeleteWithUndo(transaction);
        }
        if (!releasedIds.empty())
            transaction.Run<COpMidiReleaseEnd>(MidiIdPath::To(source.GetTrack()), releasedIds);
    }

    /// Pasted words are sung on the notes that have been written meanwhile.
    void WriteFreeLyrics()
    {
        // Paths are gathered first, because the loop below deletes and inserts events in the very
        // list that is walked here.
        std::vector<MidiIdPath> pasted;
        for (const auto& event : source.GetEvents()) {
            if (event->IsMeta(meta::Lyric) && !event->IsDerived())
                pasted.push_back(MidiIdPath::To(*event));
        }
        for (const MidiIdPath& path : pasted) {
            auto& lyric = static_cast<CMidiLyricText&>(*path.FindEvent(source.GetMidi()));
            // Offset and text are read before the deletion, after which the lyric must not be
            // touched.
            const int32_t offset = lyric.GetTimeOffset(ValueMode::Original);
            const CString text = lyric.GetString();
            lyric.DeleteWithUndo(transaction);
            CMidiLyricText::InsertLyricWithUndo(transaction, source, offset, text);
        }
    }

private:
    // A piece of one voice, in the time of the bar, that is to be written anew. It may have no
    // notes, namely where old chunks go and nothing takes their place.
    struct Stretch
    {
        int voice;
        rhythm::Time start;
        rhythm::Time end;
        MeasureNotator::Notes notes = {};
    };
    // A former beam, kept as a time and a voice because its stems may be deleted before it is
    // restored.
    struct BeamedStretch
    {
        int voice;
        Span span;
    };
    // A chunk of one voice as it stands in the score. The mark says that it must be deleted and
    // written again.
    struct Written
    {
        CDurationChunk* chunk;
        Span span;
        bool goes;
    };
    // Notes are kept by id, since their heads are gone when the successor is looked for. The event
    // is still followed then, so it must outlast Rewrite; empty events are removed in Tidy, which
    // runs later.
    struct GracedChord
    {
        GraceNotes graceNotes;
        const CVerticalEventChunk* event;
        int voice;
        std::vector<int32_t> noteIds;
    };

    // From the start of the first covered chunk to the end of the last. The tuplet must cover at
    // least one.
    static Span SpanOf(const CLongChunkData& tuplet)
    {
        return {MeasureNotator::SpanOf(*tuplet.GetCovered().front()).start,
                MeasureNotator::SpanOf(*tuplet.GetCovered().back()).end};
    }

    std::vector<int32_t> ListEvents() const
    {
        std::vector<int32_t> ids;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
            ids.push_back(event->GetId());
        return ids;
    }

    /// What has become of most of a chord: the notes that have stayed, or else the first of those that have left.
    const CDurationChunk* FindSuccessor(const GracedChord& chord) const
    {
        const CDurationChunk* there = chord.event->GetVoiceChunk(chord.voice);
        // Tablature heads have no entry among the old notations, so here the chunk in the same
        // voice of the same event is the one candidate.
        if (measure.GetStaff().IsTablature())
            return there != nullptr && there->HoldsNotes() ? there : nullptr;
        const CDurationChunk* found = nullptr;
        for (const int32_t id : chord.noteIds) {
            const auto old = links.oldNotations.find(id);
            const CNoteChunk* head = old != links.oldNotations.end() ? old->second.successor : nullptr;
            // The first successor stands in until one on the chord's own event replaces it. If the
            // first note moved to another beat and the second stayed, the grace notes stay with
            // the second.
            if (head != nullptr && (found == nullptr || head->GetVerticalEvent() == chord.event))
                found = head->GetStem();
        }
        return found;
    }

    int VoiceOf(const CMidiNote& note) const
    {
        const int ofInstrument = note.GetInstrument() == nullptr ? 0 : note.GetInstrument()->GetVoice();
        // A voice of the note's own wins over that of its instrument, and a negative result counts
        // as 0: a note with -1 and an instrument with 2 give voice 2.
        const int voice = std::max(note.GetVoice() >= 0 ? note.GetVoice() : ofInstrument, 0);
        // The remainder folds high numbers into the voices the staff has, so that a voice equal to
        // the count becomes 0.
        return voice % (measure.GetStaff().IsTablature() ? CTabulatureStemChunk::VoiceCount : CStaff::VoiceCount);
    }

    // One released note is enough for the whole chunk to be written again; LetGo then hands on its
    // other notes that still sound.
    bool HasReleasedNote(const CDurationChunk& chunk) const
    {
        for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note)) {
            if (source.GetTrack().releasedNotes.count(note->GetId()) != 0)
                return true;
        }
        return false;
    }

    std::vector<Written> CollectVoice(int voice) const
    {
        std::vector<Written> written;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            // Grace notes are left out, since they take no part in the stretches and are handled
            // with their chord.
            if (CDurationChunk* chunk = event->IsGrace() ? nullptr : event->GetVoiceChunk(voice))
                written.push_back({chunk, MeasureNotator::SpanOf(*chunk), HasReleasedNote(*chunk)});
        }
        return written;
    }

    /// A tuplet or a tremolo is written anew as a whole, and a rest together with the silence beside it.
    static void WidenChange(std::vector<Written>& written)
    {
        // Tells whether a chunk must go because its neighbour does. It does so if it is a plain
        // rest without tuplet or fermata, the neighbour's partner, in a common tuplet, or if the
        // border between them lies off the grid. A border at 10.2 units is 0.2 from the grid, more
        // than the allowed 1/16, and new notation could not meet it there.
        const auto follows = [](const Written& neighbour, const Written& changed, double between) {
            const CDurationChunk& chunk = *neighbour.chunk;
            const std::vector<CLongChunkData*> tuplets = changed.chunk->GetSpanners(tags::Tuplet);
            const auto isShared = [&](const CLongChunkData* spanner) {
                return std::count(tuplets.begin(), tuplets.end(), spanner) != 0;
            };
            return (chunk.tag == tags::Rest && chunk.GetTuplet(0) == nullptr && chunk.GetFermata() == 0) ||
                   chunk.GetPartner() == changed.chunk || std::abs(between - RoundToShortest(between)) > Slack / 8 ||
                   std::any_of(chunk.GetSpanners().begin(), chunk.GetSpanners().end(), isShared);
        };
        // The mark runs on through a whole row of neighbours, as each step sees the result of the
        // one before. The second loop carries it towards the start of the bar.
        for (size_t i = 1; i < written.size(); ++i)
            written[i].goes |= written[i - 1].goes && follows(written[i], written[i - 1], written[i].span.start);
        // With three chunks i is 2 and then 1; with one or none the body is not entered.
        for (size_t i = written.size(); i-- > 1;)
            written[i - 1].goes |= written[i].goes && follows(written[i - 1], written[i], written[i].span.start);
    }

    void FindStretches(int voice)
    {
        MeasureNotator::Notes notes;
        std::vector<Written> written = CollectVoice(voice);
        for (const CMidiNote* note : source.CollectNotes()) {
            if (!IsFree(*note) || VoiceOf(*note) != voice)
                continue;
            notes.push_back(note);
            // Marks all chunks that an edited note touches. No chunk that stays can then lie under
            // one.
            for (Written& one : written)
                one.goes |= Overlap(one.span, RoomOf(*note));
        }
        // Must wait until all notes have set their marks, since it spreads these to the
        // neighbours.
        WidenChange(written);

        // Each stretch reaches from a chunk that stays to the next one.
        Stretch stretch = {voice, 0, 0};
        bool isChanged = false;
        const auto close = [&](double end) {
            stretch.end = std::min(RoundToShortest(end), notator.GetLength());
            for (const CMidiNote* note : notes) {
                if (Overlap(RoomOf(*note), {static_cast<double>(stretch.start), static_cast<double>(stretch.end)}))
                    stretch.notes.push_back(note);
            }
            // The exchange stands first so that the flag is reset even when there are notes.
            // Otherwise the next stretch, though untouched, would count as changed.
            if (std::exchange(isChanged, false) || !stretch.notes.empty())
                stretches.push_back(stretch);
        };
        // Take four quarters of which the second goes. The first closes an empty stretch at 0,
        // which is dropped, and opens one at 1; the second marks it; the third closes it at 2. The
        // stretches opened at 3 and 4 are empty and unchanged, so just 1 to 2 is written.
        for (const Written& one : written) {
            if (one.goes) {
                isChanged = true;
                LetGo(one, stretch.notes);
                continue;
            }
            close(one.span.start);
            stretch = {voice, RoundToShortest(one.span.end), 0};
        }
        close(notator.GetLength());
    }

    /// However short a note is, it will be written.
    Span RoomOf(const CMidiNote& note) const
    {
        const Span span = notator.SpanOf(note);
        // With ShortestTime as the unit and a bar of 64, a note without length at 63.8 gets the
        // room from 63 to 64.1. It thus overlaps the last unit of the bar by more than the slack
        // and is not lost.
        const double start = std::min<double>(span.start, notator.GetLength() - rhythm::ShortestTime);
        return {start, std::max(span.end, start + 1.1 * rhythm::ShortestTime)};
    }

    /// Notes what the chunk carries, and adds those of its notes that still sound as it says.
    void LetGo(const Written& one, MeasureNotator::Notes& notes)
    {
        CDurationChunk& chunk = *one.chunk;
        going.push_back(&chunk);
        // Several chunks may share a tuplet, which must be listed once because Rewrite deletes
        // each entry.
        for (CLongChunkData* tuplet : chunk.GetSpanners(tags::Tuplet)) {
            if (std::count(goingTuplets.begin(), goingTuplets.end(), tuplet) == 0)
                goingTuplets.push_back(tuplet);
        }
        if (const CBeamChunkData* beam = chunk.GetBeam()) {
            Span span = one.span;
            for (const CDurationChunk* stem : beam->GetStems()) {
                // Stems in another bar have times of their own bar, so they are passed over by
                // putting in the span found so far.
                const Span other = stem->GetMeasure() == &measure ? MeasureNotator::SpanOf(*stem) : span;
                span = {std::min(span.start, other.start), std::max(span.end, other.end)};
            }
            beams.push_back({chunk.GetVoice(), span});
        }
        GracedChord chord = {
            chunk.HoldsNotes() ? FindGraceNotes(chunk) : GraceNotes(), chunk.GetVerticalEvent(), chunk.GetVoice(), {}};
        for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note)) {
            chord.noteIds.push_back(note->GetId());
            // What the old head looked like is recorded while it still exists; after Rewrite the
            // links are the one place to find it.
            if (const auto* head = dynamic_cast<const CNoteChunk*>(note))
                links.oldNotations.emplace(head->GetId(), OldNotation(*head));
            if (source.GetTrack().releasedNotes.count(note->GetId()) != 0)
                releasedIds.push_back(note->GetId());
            // A head with a partner still sounds, so its MIDI note is written again together with
            // the edited ones of this stretch.
            if (note->GetPartner() != nullptr)
                notes.push_back(static_cast<const CMidiNote*>(note->GetPartner()));
            KeepOrnamentedTie(note->GetPrevTiedNote(), note);
            KeepOrnamentedTie(note, note->GetNextTiedNote());
        }
        // A note that only went on here may be written in one piece now.
        for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note)) {
            const CNoteBaseChunk* whole = note;
            while (whole->GetPrevTiedNote() != nullptr)
                whole = whole->GetPrevTiedNote();
            // These ids follow the chord's own, so FindSuccessor falls back on them when the
            // chord's own heads have no successor.
            chord.noteIds.push_back(whole->GetId());
        }
        if (!chord.graceNotes.IsEmpty())
            gracedChords.push_back(std::move(chord));
    }

    // Records two notes whose heads are tied in the score while the first leads into ornament
    // notes and is not tied directly to the second. The pair is read from the heads, so this must
    // happen before they are deleted. A missing head or partner means that there is nothing to
    // keep.
    void KeepOrnamentedTie(const CNoteBaseChunk* from, const CNoteBaseChunk* to)
    {
        const CMidiNote* first = from == nullptr ? nullptr : static_cast<const CMidiNote*>(from->GetPartner());
        const CMidiNote* next = to == nullptr ? nullptr : static_cast<const CMidiNote*>(to->GetPartner());
        if (first != nullptr && next != nullptr && first->GetNextTiedNote() != next &&
            first->GetNextOrnamentNote() != nullptr)
            links.ornamentedTies.emplace_back(first, next);
    }

    /// The stems with flags that begin in the old beam's time are joined, as far as no longer one stands between.
    void RestoreBeam(const BeamedStretch& old)
    {
        std::vector<std::vector<CDurationChunk*>> runs(1);
        for (const Written& one : CollectVoice(old.voice)) {
            // Just the beginning of a stem counts, not its length. For an old beam from 8 to 16
            // units, a stem at 8 or 15 belongs to it, while one at 7 or 16 does not. Rests are
            // skipped without ending the run, so a beam may pass over them.
            if (!one.chunk->HoldsNotes() || !Overlap({one.span.start, one.span.start + 3 * Slack}, old.span))
                continue;
            if (one.chunk->GetDurationCode() >= duration::Eighth)
                runs.back().push_back(one.chunk);
            else
                runs.emplace_back();
        }
        for (const std::vector<CDurationChunk*>& run : runs)
            Beam(run);
    }

    void WriteCopiedBeams(int voice, const std::set<const CDurationChunk*>& beamedToNext)
    {
        std::vector<CDurationChunk*> run;
        for (const Written& one : CollectVoice(voice)) {
            // The run goes on just while its last chord was beamed to the next. If A and B are
            // marked but C is not, A, B and C are joined and the following chord begins a new run.
            // Unlike in RestoreBeam, a rest ends the run.
            if (run.empty() || beamedToNext.count(run.back()) == 0) {
                Beam(run);
                run.clear();
            }
            if (one.chunk->HoldsNotes() && one.chunk->GetDurationCode() >= duration::Eighth) {
                run.push_back(one.chunk);
                continue;
            }
            Beam(run);
            run.clear();
        }
        Beam(run);
    }

    /// Joins stems that follow each other, with a beam that some of them may have.
    void Beam(const std::vector<CDurationChunk*>& stems)
    {
        // Stems that already share a beam are left alone, so the same run may be offered twice.
        if (stems.size() < 2 || CommonBeam(stems, 0, stems.size()) != nullptr)
            return;
        const auto beamed = std::find_if(stems.begin(), stems.end(), std::mem_fn(&CDurationChunk::HasBeam));
        CBeamChunkData& beam =
            beamed != stems.end() ? *(*beamed)->GetBeam() : CreateBeam(transaction, measure.GetStaff());
        for (CDurationChunk* stem : stems) {
            // A stem that already has another beam keeps it; those without one are added, and the
            // beam is fitted once all are in.
            if (!stem->HasBeam())
                beam.AssociateWithUndo(transaction, *stem);
        }
        beam.FitToStems(transaction);
    }

    CEditTransaction& transaction;
    CMidiMeasure& source;
    // The constructor follows the pointer without a check, so the MIDI measure must have a score
    // measure. CompleteWorkList leaves out those that have none.
    CMeasure& measure;
    // Shared by all rewriters of a conversion, because a note may leave one bar and be written in
    // another.
    NotationLinks& links;
    MeasureNotator notator;
    KeptSigns signs;
    std::vector<Stretch> stretches;
    // Filled by the constructor and deleted by Rewrite, after which these pointers must not be
    // followed.
    std::vector<CDurationChunk*> going;
    std::vector<CLongChunkData*> goingTuplets;
    std::vector<BeamedStretch> beams;
    std::vector<int32_t> releasedIds; ///< Of the notes that go.
    std::vector<GracedChord> gracedChords;
    std::vector<int32_t> eventIds; ///< Before the first change.
};

// By time first and then by track, so that a bar is rewritten before the one that follows it.
// Rewrite counts on this for tuplets that stand over a barline.
bool ComesBefore(const CMidiMeasure* a, const CMidiMeasure* b)
{
    return std::pair(a->GetSystem().GetStartTime(), a->GetTrack().GetNumber()) <
           std::pair(b->GetSystem().GetStartTime(), b->GetTrack().GetNumber());
}

/// With all measures into which their edited notes are tied, now or as the score still has them.
std::vector<CMidiMeasure*> CompleteWorkList(std::vector<CMidiMeasure*> waiting)
{
    std::set<CMidiMeasure*> found;
    while (!waiting.empty()) {
        CMidiMeasure* measure = waiting.back();
        waiting.pop_back();
        // Measures without notation and those in a repeated system are left out. The insertion
        // into the set also ends the search where ties lead back to a measure already seen.
        if (measure->GetScoreMeasure() == nullptr || measure->GetSystem().GetRepeatCount() > 1 ||
            !found.insert(measure).second)
            continue;
        for (const CMidiNote* note : measure->CollectNotes()) {
            if (IsFree(*note))
                CollectTieChainMeasures(*note, waiting);
        }
        for (const CVerticalEventChunk* event : measure->GetScoreMeasure()->CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes()) {
                // A released note has lost its MIDI partner, so the tie that the score still shows
                // is the way to the neighbouring bar that holds the rest of it.
                for (const CNoteBaseChunk* tied : {note->GetPrevTiedNote(), note->GetNextTiedNote()}) {
                    if (tied != nullptr && measure->GetTrack().releasedNotes.count(tied->GetId()) != 0)
                        waiting.push_back(measure->GetTrack().GetMeasure(tied->GetMeasure()->GetIndex()));
                }
            }
        }
    }
    std::vector<CMidiMeasure*> work(found.begin(), found.end());
    // The set is ordered by address, which says nothing about time.
    std::sort(work.begin(), work.end(), ComesBefore);
    return work;
}

/// Returns those that were written for a pasted note.
CopiedChords FindCopiedChords(const CMidiNote& note, const NotationLinks& links)
{
    // The note must have an entry among the heads, since at() throws otherwise. A chain that was
    // not pasted gives an empty list.
    CopiedChords chords;
    const CMidiNote& whole = note.GetFirstTiedNote();
    const auto [first, last] = links.heads.at(&note);
    if (whole.GetCopiedNotation() == nullptr)
        return chords;
    const double start = MeasureNotator::SpanOf(*first->GetStem()).start;
    const int32_t before = note.GetOriginalAbsoluteTime() - whole.GetOriginalAbsoluteTime();
    // The copy is measured in quarters from the start of the whole chain. With 480 ticks to the
    // quarter, a piece 960 ticks in has 2 quarters before it, and a head an eighth later is looked
    // up at 2.5.
    const double quartersBefore = static_cast<double>(before) / note.GetMidi()->GetDivision();
    const CNoteBaseChunk* head = first;
    // The comparison looks at the head just handled and then steps on, so the last one is
    // included; a chain that ends early stops at null.
    do {
        const double time = MeasureNotator::SpanOf(*head->GetStem()).start - start;
        if (const auto* copy = whole.GetCopiedNotation()->FindPieceAt(quartersBefore + time * 4 / rhythm::WholeTime))
            chords.emplace_back(head->GetStem(), copy);
    } while (std::exchange(head, head->GetNextTiedNote()) != last && head != nullptr);
    return chords;
}

/// Pasted notes have brought the grace notes of their chord, each the same ones.
void WriteCopiedGraceNotes(CEditTransaction& transaction, const NotationLinks& links)
{
    for (const CMidiNote* note : links.writtenNotes) {
        if (links.heads.at(note).first->tag != tags::Note) // A tablature has no grace notes.
            continue;
        // All are looked for before the first is written, which changes the times of the bar.
        for (const auto& [chord, copy] : FindCopiedChords(*note, links)) {
            // The first note of a chord to get here writes the grace notes, and the others then
            // find them present. Grace notes that the chord already has are kept too.
            if (copy->graceNotes != nullptr && FindGraceNotes(*chord).IsEmpty())
                WriteGraceNotes(transaction, *copy->graceNotes, *chord);
        }
    }
}

std::set<const CDurationChunk*> FindChordsBeamedToNext(const NotationLinks& links)
{
    std::set<const CDurationChunk*> beamed;
    for (const CMidiNote* note : links.writtenNotes) {
        for (const auto& [chord, copy] : FindCopiedChords(*note, links)) {
            if (copy->isBeamedToNext)
                beamed.insert(chord);
        }
    }
    return beamed;
}

CopiedChords CollectCopiedChords(const NotationLinks& links)
{
    CopiedChords all;
    for (const CMidiNote* note : links.writtenNotes) {
        const CopiedChords chords = FindCopiedChords(*note, links);
        all.insert(all.end(), chords.begin(), chords.end());
    }
    return all;
}

} // namespace

// Each loop finishes for all measures before the next begins, since notes, ties and accidentals
// reach across bars. Keep the order of the phases when adding one.
void ConvertMidiMeasuresToScore(const std::vector<CMidiMeasure*>& measures, CEditTransaction& transaction)
{
    // The first measure is needed below to reach the model.
    if (measures.empty())
        return;
    // The model follows the score only when the step ends, so all its notes stay until then.
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    measures.front()->GetMidi().FlushChanges();
    const std::vector<CMidiMeasure*> work = CompleteWorkList(measures);

    NotationLinks links;
    KeptPitches pitches; // Accidentals that come and go also reach notes of the other staves.
    SlursOfNotes slurs;
    // A deque leaves its elements where they are as it grows, so no rewriter has to be moved.
    std::deque<MeasureRewriter> rewriters;
    std::vector<CSystem*> rewritten;
    for (CMidiMeasure* measure : work) {
        slurs.Remember(*measure->GetScoreMeasure());
        rewriters.emplace_back(transaction, *measure, links);
        if (rewriters.back().HasWork()) {
            CSystem& bar = measure->GetScoreMeasure()->GetSystem();
            // Pitches are remembered before the first change, and for the whole system, but just
            // where something will be rewritten.
            pitches.Remember(bar);
            if (std::find(rewritten.begin(), rewritten.end(), &bar) == rewritten.end())
                rewritten.push_back(&bar);
        }
    }
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.Rewrite();
    // By now every bar has its new heads. The alteration that each first head should have is noted
    // here, and WriteAccidentals later works from it; tablature heads are passed over by the cast.
    for (const auto& [note, heads] : links.heads) {
        if (const auto* head = dynamic_cast<const CNoteChunk*>(heads.first))
            pitches.Expect(*head, head->ComputeAlteration());
    }
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.PlaceGraceNotes();
    // Found before grace notes are written, because these change the times by which chords and
    // copies are matched.
    const std::set<const CDurationChunk*> beamedToNext = FindChordsBeamedToNext(links);
    WriteCopiedGraceNotes(transaction, links);
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.GetNotator().RememberKeys();
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.Tidy(beamedToNext);
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.PutSignsBack();
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.GetNotator().RestoreOctaves();
    FinishNotes(transaction, links);
    slurs.Follow(transaction, links);
    WriteCopiedSlurs(transaction, CollectCopiedChords(links));
    DropTiedAccidentals(transaction, links);
    pitches.WriteAccidentals(transaction);
    SpaceCoveredBars(transaction, rewritten);

    // The links hold pointers to the edited notes, so the notes may go only after the last step
    // that uses the links.
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.DropFreeNotes();
    for (MeasureRewriter& rewriter : rewriters)
        rewriter.WriteFreeLyrics();
}

void ConvertTrackMeasuresToScore(CMidiTrack& track, CEditTransaction& transaction)
{
    std::vector<CMidiMeasure*> measures;
    // Measures without edits may be passed as well; their rewriters find no stretch and change
    // nothing.
    for (const auto& measure : track.GetMeasures())
        measures.push_back(measure.get());
    ConvertMidiMeasuresToScore(measures, transaction);
}

void ConvertPartMeasuresToScore(CMidiPart& part, CEditTransaction& transaction)
{
    // Opened around all tracks, because the conversion of each track opens a level of its own.
    const EditLevel level(transaction, undo::ChangeMidiEvent);
    for (const auto& track : part.GetTracks())
        ConvertTrackMeasuresToScore(*track, transaction);
}

void CollectTieChainMeasures(const CMidiNote& note, std::vector<CMidiMeasure*>& measures)
{
    // Starts at the head of the chain wherever the given note stands in it. An ornament note is
    // followed just where no tie leads on.
    for (const CMidiNote* piece = &note.GetFirstTiedNote(); piece != nullptr;
         piece = piece->GetNextTiedNote() != nullptr ? piece->GetNextTiedNote() : piece->GetNextOrnamentNote()) {
        if (std::count(measures.begin(), measures.end(), piece->GetMeasure()) == 0)
            measures.push_back(piece->GetMeasure());
    }
    // Sorts the whole list, including what the caller had put in, so positions in it do not
    // survive the call.
    std::sort(measures.begin(), measures.end(), ComesBefore);
}

} // namespace vx
