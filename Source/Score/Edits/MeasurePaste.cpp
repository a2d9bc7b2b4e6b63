// A measure of a copy, and all its elements, are made anew in a measure of the score.

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/HeldChords.h"
#include "Score/Edits/MergePlan.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Layout/ArpeggioEnds.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <unordered_set>

namespace vx {

namespace {

/// The words of each verse in a bar, by the times at which they are sung.
std::vector<std::map<int32_t, CString>> ListWords(const CMeasure& measure)
{
    std::vector<std::map<int32_t, CString>> verses;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        // Grows to the event with the most verses. A verse without words here keeps an empty map,
        // which FindFreeVerse takes as a free line.
        verses.resize(std::max(verses.size(), event->GetLyrics().size()));
        for (size_t verse = 0; verse < event->GetLyrics().size(); ++verse) {
            if (!event->GetLyrics()[verse].IsEmpty())
                verses[verse][event->GetTime()] = event->GetLyrics()[verse].text;
        }
    }
    return verses;
}

/// Returns the first verse from which on a copied staff has room for its words in all bars. Those of two singers would
/// not be told apart in one line, even where each sings them to notes of his own.
int FindFreeVerse(const CStaff& copied, const CStaff& target, int barsBetween)
{
    // Tries the copied verses as one block from a given line on. A line has room when it is empty,
    // or when it already has each copied word at the same time.
    const auto hasRoomFrom = [&](size_t first) {
        for (const CMeasure* from : copied.GetMeasures()) {
            const CMeasure* to = target.GetMeasure(from->GetIndex() + barsBetween);
            if (to == nullptr)
                continue;
            const auto sung = ListWords(*to), words = ListWords(*from);
            for (size_t verse = 0; verse < words.size() && first + verse < sung.size(); ++verse) {
                const auto& there = sung[first + verse];
                const auto isThere = [&](const auto& word) {
                    const auto same = there.find(word.first);
                    return same != there.end() && same->second == word.second;
                };
                if (!there.empty() && !std::all_of(words[verse].begin(), words[verse].end(), isThere))
                    return false;
            }
        }
        return true;
    };
    int first = 0;
    while (!hasRoomFrom(static_cast<size_t>(first)))
        ++first;
    return first;
}

// Makes a copied event anew in one measure, chord by chord, and tells the context which copy
// belongs to which source. Later steps, such as arpeggios, turned stems and held chords, find the
// copies by these associations. The paster itself holds only references, so what has to last from
// one event to the next is kept in the context.
class EventPaster
{
public:
    EventPaster(CEditTransaction& transaction, PasteContext& context, CMeasure& measure)
        : transaction(transaction), context(context), measure(measure)
    {}

    /// Into an event that is there already, when the copy is merged with other music.
    void Paste(const CVerticalEventChunk& source, int32_t position)
    {
        if (measure.RepeatsLast())
            DeleteRepeatSign(transaction, measure);
        // Only a planned event looks for one that is there already. Without a plan a new event is
        // inserted, even if another has the same position.
        const CPasteAssociationsMap::PlannedEvent* planned = context.FindPlanned(source);
        CVerticalEventChunk* present = planned == nullptr ? nullptr : FindEvent(position, source.IsGrace());
        CVerticalEventChunk& event =
            present == nullptr ? InsertVerticalEvent(transaction, measure, position) : *present;
        if (source.IsGrace() && !event.IsGrace())
            transaction.Run<COpVeGrace>(event, source.GetGraceKind());
        for (const CDurationChunk* voice : source.CollectVoices()) {
            // The plan maps the voice numbers of the copy to those of the target, or to LeftOut
            // for a voice that is not pasted.
            const int newVoice = planned == nullptr ? voice->GetVoice() : planned->voices[voice->GetVoice()];
            if (newVoice != CPasteAssociationsMap::LeftOut)
                PasteVoice(*voice, event, newVoice);
        }
        // Nothing may have come in, as when the plan leaves out all voices. The event then goes
        // again, and no association is made that would lead to it.
        if (!event.IsNonEmpty()) {
            event.DeleteWithUndo(transaction);
            return;
        }
        context.AddAssociation(source.GetId(), event);
        PasteLyrics(source, event);
        // Comes after the voices, when the context already knows the copies of the notes. An
        // arpeggio that the event has already is kept.
        if (source.GetArpeggio() != nullptr && event.GetArpeggio() == nullptr)
            source.GetArpeggio()->PasteOnto(transaction, event, context);
    }

    /// Only one chord of an event, among others.
    void PasteInto(CVerticalEventChunk& event, const CDurationChunk& chord, int voice)
    {
        // The event's words, its arpeggio and its own association are left to the caller. The
        // chord and its notes are associated as in Paste.
        PasteVoice(chord, event, voice);
    }

private:
    CVerticalEventChunk* FindEvent(int32_t position, bool isGrace) const
    {
        const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
        const auto found = std::find_if(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
            // A grace event and a main one can share a position, so the position alone would not
            // tell them apart.
            return event->GetPosition() == position && event->IsGrace() == isGrace;
        });
        return found == events.end() ? nullptr : *found;
    }

    /// Other words that are sung there already stay above the new ones.
    void PasteLyrics(const CVerticalEventChunk& source, CVerticalEventChunk& event)
    {
        if (source.GetLyrics().empty())
            return;
        const CMeasure& copied = *source.GetMeasure();
        // The entry is made once for each copied staff, so its bars use the same lines throughout.
        // A search repeated for later events would meet the words that were just pasted.
        const auto [known, isFirst] = context.freeVerses.emplace(&copied.GetStaff(), 0);
        if (isFirst && context.options.barPaste && !context.options.insertBars && !context.options.replaceContent)
            known->second =
                FindFreeVerse(copied.GetStaff(), measure.GetStaff(), measure.GetIndex() - copied.GetIndex());
        for (int verse = 0; verse < static_cast<int>(source.GetLyrics().size()); ++verse) {
            const LyricSyllable& syllable = source.GetLyrics()[verse];
            int free = known->second + verse;
            while (!event.GetLyric(free).IsEmpty() && event.GetLyric(free).text != syllable.text)
                ++free;
            if (!syllable.IsEmpty())
                event.SetLyricWithUndo(transaction, free, syllable);
        }
    }

    void PasteVoice(const CDurationChunk& source, CVerticalEventChunk& event, int voice)
    {
        const CDurationChunk* present = event.GetVoiceChunk(voice);
        // Has to be settled before the notes are pasted, since afterwards a new chord would look
        // like one that was there.
        const bool joinsChord = present != nullptr && present->IsNonEmpty() && present->HoldsNotes();
        CDurationChunk* copy = nullptr;
        // Rests keep their kind on any staff. For notes the target decides: a tablature gets
        // frets, whatever the source was, and another staff gets heads.
        if (const auto* rest = dynamic_cast<const CRestChunk*>(&source))
            copy = PasteRest(*rest, event, voice);
        else if (measure.GetStaff().IsTablature())
            copy = PasteAsFrets(source, event, voice);
        else
            copy = PasteAsChord(source, event, voice);
        if (copy == nullptr)
            return;

        context.AddAssociation(source.GetId(), *copy);
        // The chord that was there keeps its own dots, fermata, playback value and voice. Of the
        // source's tuplets just the ids are noted in the context.
        if (joinsChord) {
            for (const CLongChunkData* tuplet : source.GetSpanners(tags::Tuplet))
                context.tupletsOfJoinedChords.insert(tuplet->GetId());
            return;
        }
        for (const int param : {CDurationChunk::Dots, CDurationChunk::LayoutOrder, CDurationChunk::Fermata,
                                CDurationChunk::PlaybackValue, CDurationChunk::HookDirection}) {
            // The layout order belongs to a voice's place among the others, so it is not taken
            // along into another voice.
            if (copy->GetParam(param) != source.GetParam(param) &&
                !(param == CDurationChunk::LayoutOrder && voice != source.GetVoice()))
                copy->SetParamWithUndo(transaction, param, source.GetParam(param));
        }
        // A permanent voice follows the chord into its new voice. Permanent voice 2 stays 2 when
        // the voice is unchanged, but a chord that moves from voice 0 to voice 1 gets 1.
        if (source.GetPermanentVoice() != CDurationChunk::NoVoice)
            copy->ChangePermanentVoice(transaction, voice == source.GetVoice() ? source.GetPermanentVoice() : voice);
        if (source.IsHidden())
            copy->HideWithUndo(transaction, true);
    }

    CDurationChunk* PasteRest(const CRestChunk& source, CVerticalEventChunk& event, int voice)
    {
        CRestChunk* rest = InsertRest(transaction, event, voice, source.GetDurationCode());
        // A rest's pitch has staff flags like a note's position, so a rest on a neighbouring staff
        // that is missing here comes to the own staff too.
        if (rest != nullptr && rest->GetPitch() != source.GetPitch())
            transaction.Run<COpRestBasePitch>(*rest, OnExistingStaff(source.GetPitch(), source));
        return rest;
    }

    /// Another instrument may be tuned otherwise. New bars bring their tuning, which they get at the end.
    bool IsOnSameString(const CTabulatureNoteChunk& fret, int key) const
    {
        // The string must exist here before its pitch is asked. Fret 3 on a string tuned to 40
        // plays key 43; if that string is tuned to 38 here it gives 41, so the note has to go
        // elsewhere.
        return fret.GetString() < measure.GetLineCount() &&
               (context.options.CarriesSignatures() ||
                measure.GetTabStringPitch(fret.GetString()) + fret.GetFret() == key);
    }

    CDurationChunk* PasteAsFrets(const CDurationChunk& source, CVerticalEventChunk& event, int voice)
    {
        // A tablature has fewer voices than the copy may bring. The caller takes null as a chord
        // that is left out.
        if (voice >= CTabulatureStemChunk::VoiceCount)
            return nullptr;
        CTabulatureStemChunk& stem = *GetOrInsertTabStem(transaction, event, voice, source.GetDurationCode());
        const int shift = FindWrittenShift(source.GetMeasure()->GetStaff(), measure.GetStaff(), voice, context);
        bool keepsStrings = true;
        // Ids and not pointers are kept, because RelayoutTablature and the insertion of further
        // notes may move or remove notes before the associations are made.
        std::vector<std::pair<int32_t, int32_t>> ids; // of the notes and their copies
        for (const CNoteBaseChunk* note = source.GetFirstNote(); note != nullptr; note = source.GetNextNote(note)) {
            const auto* fret = dynamic_cast<const CTabulatureNoteChunk*>(note);
            const int key = note->GetStoredKey() + shift;
            const auto isSame = [=](const auto& present) { return present->GetMidiKey() == key; };
            const auto same = std::find_if(stem.GetNotes().begin(), stem.GetNotes().end(), isSame);
            // A key that the chord already has is not doubled. The source note is associated with
            // the present one, so what refers to it still finds a note.
            if (same != stem.GetNotes().end()) {
                ids.emplace_back(note->GetId(), (*same)->GetId());
                continue;
            }
            // Three things are needed to keep the string: the source is a tablature note, the
            // string gives the same key here, and no note of this chord is on it yet.
            const bool keepsString =
                fret != nullptr && IsOnSameString(*fret, key) && !stem.HasNoteOnString(fret->GetString());
            keepsStrings &= keepsString;
            CTabulatureNoteChunk* copy = keepsString ? &InsertTabNote(transaction, stem, fret->GetString())
                                                     : InsertTabNoteNearKey(transaction, stem, key);
            // No string is left for this key. The note is dropped and the rest of the chord goes
            // on.
            if (copy == nullptr)
                continue;
            if (keepsString)
                copy->PlaceWithUndo(transaction, fret->GetString(), fret->GetFret());
            else
                context.compromises.otherOctave |= copy->GetMidiKey() != key;
            ids.emplace_back(note->GetId(), copy->GetId());
            PasteVelocity(*note, *copy);
        }
        // A single note that lost its string is enough to lay out the event again. When all keep
        // theirs, the copied fingering stays as it was.
        if (!keepsStrings)
            event.RelayoutTablature(transaction);
        for (const auto& [copied, pasted] : ids) {
            if (CScoreObject* left = stem.FindChild(pasted)) // There may be no string left for it.
                context.AddAssociation(copied, *left);
        }
        // Removes the stem if no note found a string. The voice is therefore asked of the event
        // again, as the reference to the stem may no longer hold.
        event.DeleteEmptyVoices(transaction);
        return event.GetVoiceChunk(voice);
    }

    CDurationChunk* PasteAsChord(const CDurationChunk& source, CVerticalEventChunk& event, int voice)
    {
        CStemChunk* stem = GetOrInsertStem(transaction, event, voice, source.GetDurationCode());
        if (stem == nullptr)
            return nullptr;
        // Read before the first note goes in, for the same reason as in PasteVoice: afterwards
        // each stem has notes.
        const bool joinsChord = stem->IsNonEmpty();
        for (const CNoteBaseChunk* note = source.GetFirstNote(); note != nullptr; note = source.GetNextNote(note)) {
            const auto* head = dynamic_cast<const CNoteChunk*>(note);
            // A tablature note has no place on a staff. It is inserted at a provisional one, and
            // the key that is set next, moved by the written shift of the two staves, decides
            // where it stands.
            CNoteChunk& copy =
                head != nullptr ? PasteHead(*head, *stem) : InsertNote(transaction, *stem, NotePositionAt(4));
            if (head == nullptr)
                copy.SetMidiKeyWithUndo(transaction,
                                        note->GetStoredKey() + FindWrittenShift(source.GetMeasure()->GetStaff(),
                                                                                measure.GetStaff(), voice, context));
            context.AddAssociation(note->GetId(), copy);
            PasteVelocity(*note, copy);
        }
        if (const auto* chord = dynamic_cast<const CStemChunk*>(&source); chord != nullptr && joinsChord) {
            // The marks of both chords are united, while the length and side of the stem that was
            // there stay.
            transaction.Run<COpStemArticulationChg>(*stem, stem->GetArticulations().Joined(chord->GetArticulations()));
        }
        else if (chord != nullptr) {
            // The sign of the stored length holds the side of the stem, so this takes over the
            // direction as well.
            transaction.Run<COpStemHeight>(*stem, chord->GetStoredLength());
            transaction.Run<COpStemArticulationChg>(*stem, chord->GetArticulations());
        }
        else if (joinsChord) {
            return stem;
        }
        else if (source.GetMeasure()->CountUsedVoices() == 1) {
            // A chord from a tablature has no stem height to hand on. Alone in its bar it follows
            // its notes; among several voices, voice 1 gets the opposite side from that of the new
            // stem.
            stem->TurnToUsualSide(transaction);
        }
        else if (source.GetVoice() == 1) {
            stem->ChangeStemHeight(transaction, -stem->GetStoredLength());
        }
        return stem;
    }

    /// A new bar brings its clefs and its key, so its notes keep their places. Everywhere else a note keeps its sound,
    /// whatever the clef and the key are there; so it does in a whole staff, which may have lost the voice that had its
    /// accidental.
    CNoteChunk& PasteHead(const CNoteChunk& source, CStemChunk& stem)
    {
        // The position holds the place and, in its flag bits, the staff. If the staff is missing
        // here, only the flags change, and the comparison below notices that.
        int32_t position = OnExistingStaff(source.GetPosition(), *source.GetStem());
        const bool hasOtherHost = position != source.GetPosition() || !HostIsCopied(source);
        // The clefs of the neighbours may not be there yet.
        const bool isVisitor = context.options.structureCopy && (position & PositionFlags) != PositionOnOwnStaff;
        const bool isNewBar = context.options.barPaste && context.options.insertBars;
        // Both clefs are needed: the one here turns the sound into a place, and the one at the
        // source tells whether the place had a pitch at all. Under a percussion clef it has none
        // to keep, so the place is copied.
        const CClefChunk& clef = FindClefInForce(*stem.GetVerticalEvent(), position);
        const CClefChunk& clefThere = source.GetVerticalEvent()->GetClefForStaff(source.GetPosition());
        const bool keepsSound = (!isNewBar || hasOtherHost) && !isVisitor && clef.GetKind() != CClefChunk::Percussion &&
                                clefThere.GetKind() != CClefChunk::Percussion;
        if (keepsSound) {
            // Moves the note by the difference between its own step and the step that the clef
            // here reads at the copied place. A note of step 30 where this clef reads step 18 gets
            // 12 added.
            position += source.GetStoredDiatonicStep() - clef.PositionToStep(position & ~PositionFlags);
        }
        CNoteChunk& note = InsertNote(transaction, stem, position);
        if (source.GetAccidental() != CNoteChunk::NoAccidental)
            note.SetParamWithUndo(transaction, CNoteBaseChunk::AccidentalParam, source.GetAccidental());
        if (source.GetHeadKind() != 0)
            note.SetHeadKindWithUndo(transaction, source.GetHeadKind());
        // Keys and accidentals around the note may still change while the paste goes on, so the
        // wanted alteration is noted in the context and not enforced here.
        if (keepsSound && !context.options.structureCopy)
            context.pitches.Expect(note, source.GetStoredAlteration());
        else if (keepsSound && source.GetIncomingTie() == nullptr &&
                 note.ComputeAlteration() != source.GetStoredAlteration())
            note.SetMidiKeyWithUndo(transaction, WrittenKeyOf(source) + SemitonesInOctave * stem.GetOctaveShift());
        return note;
    }

    /// A new bar gets its clefs at the end, but those of a staff that the copy lacks are already known before it.
    static const CClefChunk& FindClefInForce(const CVerticalEventChunk& event, int32_t notePosition)
    {
        const CMeasure* shownIn = event.GetMeasureForStaff(notePosition);
        // A clef known in the measure itself goes first. Otherwise the nearest earlier measure
        // that has an end clef decides, and the event's own answer is the last resort.
        if (shownIn->GetClefAt(event.GetPosition()) != nullptr)
            return event.GetClefForStaff(notePosition);
        for (const CMeasure* before = shownIn->GetPrevSystemMeasure(); before != nullptr;
             before = before->GetPrevSystemMeasure()) {
            if (before->GetEndClef() != nullptr)
                return *before->GetEndClef();
        }
        return event.GetClefForStaff(notePosition);
    }

    /// Whether the copy has the staff on which the note stands.
    static bool HostIsCopied(const CNoteChunk& source)
    {
        // For a staff that the copy lacks, GetMeasureForStaff gives back the source's own measure,
        // which is how the lack shows.
        return StaffFlagOf(source.GetPosition()) == PositionOnOwnStaff ||
               source.GetVerticalEvent()->GetMeasureForStaff(source.GetPosition()) != source.GetMeasure();
    }

    void PasteVelocity(const CNoteBaseChunk& source, CNoteBaseChunk& copy)
    {
        if (copy.GetStoredVelocity() != source.GetStoredVelocity())
            copy.SetVelocityWithUndo(transaction, source.GetStoredVelocity());
    }

    /// A note on a neighbouring staff that the target does not have comes to the own staff.
    int32_t OnExistingStaff(int32_t notePosition, const CDurationChunk& source) const
    {
        const int32_t staff = notePosition & PositionFlags;
        const PasteOptions& options = context.options;
        const bool isMissing = (staff == PositionOnStaffAbove &&
                                (options.lacksStaffAbove || !HasHost(source, &CMeasure::GetPrevStaffMeasure))) ||
                               (staff == PositionOnStaffBelow &&
                                (options.lacksStaffBelow || !HasHost(source, &CMeasure::GetNextStaffMeasure)));
        // The place on the staff is kept and only the staff flag is exchanged. PasteHead then sees
        // that the position differs and works out the place anew for the own staff's clef.
        return isMissing ? (notePosition & ~PositionFlags) | PositionOnOwnStaff : notePosition;
    }

    /// One hand of a piano may have been copied without the other. Its notes only go to the staff of the same player.
    bool HasHost(const CDurationChunk& source, CMeasure* (CMeasure::*step)() const) const
    {
        const CMeasure* host = FindNeighbourForNotes(measure, step);
        // If the copy had a neighbour on that side too, or the whole structure is copied, any host
        // will do. The test below is for a staff that was copied without its neighbour.
        if (host == nullptr || context.options.structureCopy ||
            FindNeighbourForNotes(*source.GetMeasure(), step) != nullptr)
            return host != nullptr;
        const CStaff& own = measure.GetStaff();
        // Staves without a name must not match each other, or any two unnamed ones would pass for
        // those of one player.
        return own.IsInGrandStaffWith(host->GetStaff()) ||
               (!own.GetName().IsEmpty() && own.GetName() == host->GetStaff().GetName());
    }

    CEditTransaction& transaction;
    PasteContext& context;
    CMeasure& measure;
};

/// Returns the style that a text gets. All songs of a book have titles and composers like those of its first one.
int FindStyleForCopy(const CTextChunk& source, const PasteContext& context)
{
    const int own = source.GetTextData().styleIndex;
    const bool comesWithPiece = context.options.structureCopy || context.titlesOfPieces.count(source.GetId()) != 0;
    const int ofHeadings = source.GetMeasure()->GetScore().textStyles.FindStyleOfHeadings(own);
    // A text of a piece's heading takes the heading style if there is one. Otherwise, and when the
    // search gives a negative index, the style goes through the context's map.
    return comesWithPiece && ofHeadings >= 0 && source.StandsInHeader() ? ofHeadings
                                                                        : MapIndex(context.textStyleMap, own);
}

CMeasureChunk* PasteText(CEditTransaction& transaction, const CTextChunk& source, MeasurePosition place,
                         PasteContext& context)
{
    auto* copy = static_cast<CTextChunk*>(InsertCopyOfChunk(transaction, *place.measure, source, place.position));
    const int style = FindStyleForCopy(source, context);
    // Noted so that the context knows which of the target's styles the pasted texts really use.
    context.usedTextStyles.insert(style);
    copy->SetStyleWithUndo(transaction, style);
    return copy;
}

/// An event plays at its own time, wherever it stands. That time moves by the offset, into the next bar if need be.
CMeasureChunk* PasteMidiEvent(CEditTransaction& transaction, const CMidiChunk& source, MeasurePosition place,
                              int32_t offset, const PasteContext& context)
{
    // The name of a track belongs to the staff it came from, so it is not put into other music.
    if (source.tag == tags::MetaEvent && source.GetSubkind() == CMetaEvChunk::TrackName)
        return nullptr;
    // A time from the merge plan goes before the offset, since the plan may have moved the music
    // by more than a constant distance.
    if (const auto planned = context.FindPastedTime(*source.GetMeasure(), source.GetTime())) {
        MidiChunkData data = source.GetEventData();
        data.time = planned->time;
        return CMidiChunk::Insert(transaction, *planned->measure, source.tag, data);
    }
    if (offset == 0)
        return InsertCopyOfChunk(transaction, *place.measure, source, place.position);

    // At least 1, so that a measure without length does not lead to a division by zero. The time
    // is then held within the measure, so its position cannot pass MeasureWidth.
    const int64_t sourceLength = std::max(source.GetMeasure()->GetMeasureLength(), 1);
    const int64_t time = std::clamp<int64_t>(source.GetTime(), 0, sourceLength);
    // One more, so that an event which lands on a barline goes behind it.
    const auto heard =
        context.FindPastedPlace(*source.GetMeasure(), static_cast<int32_t>(time * MeasureWidth / sourceLength) + 1);
    // The moved time lies behind the last bar or has no place in the paste, so the event is left
    // out.
    if (!heard.has_value())
        return nullptr;
    MidiChunkData data = source.GetEventData();
    // Takes off the one that was added for the lookup. An event in the middle of a bar, moved by
    // half a bar, is looked up one unit behind the barline and ends at time 0 of the next bar.
    data.time = static_cast<int32_t>(int64_t{heard->measure->GetMeasureLength()} * std::max(heard->position - 1, 0) /
                                     MeasureWidth);
    return CMidiChunk::Insert(transaction, *heard->measure, source.tag, data);
}

CMeasureChunk* PasteClef(CEditTransaction& transaction, const CClefChunk& source, MeasurePosition place)
{
    // A clef that the measure itself has at its start gives way, as otherwise two would stand at
    // position 0.
    if (CClefChunk* old = place.position == 0 ? place.measure->FindClefAtStart() : nullptr)
        old->DeleteWithUndo(transaction);
    return InsertCopyOfChunk(transaction, *place.measure, source, place.position);
}

/// A chord symbol that shows only its name does so in a score of diagrams, too.
CMeasureChunk* PasteChordSymbol(CEditTransaction& transaction, const CGuitarChordChunk& source, MeasurePosition place,
                                PasteContext& context)
{
    auto* copy =
        static_cast<CGuitarChordChunk*>(source.PasteInto(transaction, *place.measure, place.position, context));
    const int32_t shown = source.GetAppearanceInForce();
    // What is compared is the appearance in force, not the stored one, so a copy that already
    // looks the same needs no setting of its own. ChangeWithUndo takes the value one higher than
    // GetAppearanceInForce gives it.
    if (copy != nullptr && !context.options.structureCopy && copy->GetAppearanceInForce() != shown)
        copy->ChangeWithUndo(transaction, copy->GetChord(), 1 + shown);
    return copy;
}

/// How far apart two signs stand at most that belong to the same note.
constexpr int32_t SamePlace = MeasureWidth / 32;

/// Music that joins that of a bar often says the same as it. Of several dynamics at one note the last one counts.
bool HasSameDynamic(const MeasurePosition& place, const CDynaSymbolChunk& dynamic)
{
    const auto& chunks = place.measure->GetChunks();
    // Searches from the back, so just the last dynamic near the place is compared. If f and then p
    // stand there, a copied f is pasted, as p is what counts.
    const auto last = std::find_if(chunks.rbegin(), chunks.rend(), [&](const auto& chunk) {
        return chunk->tag == tags::Dynamic && std::abs(chunk->GetPosition() - place.position) < SamePlace;
    });
    if (last == chunks.rend())
        return false;
    const auto& own = static_cast<const CDynaSymbolChunk&>(**last);
    return own.GetKind() == dynamic.GetKind() && own.GetName() == dynamic.GetName() &&
           own.IsHidden() == dynamic.IsHidden();
}

/// Returns the next chord symbol on that side, or null where a note or a rest comes before it.
const CGuitarChordChunk* FindSymbolBeside(const CGuitarChordChunk& symbol, bool next)
{
    const auto& chunks = symbol.GetMeasure()->GetChunks();
    const auto own =
        std::find_if(chunks.begin(), chunks.end(), [&](const auto& chunk) { return chunk.get() == &symbol; });
    // The search stops at the first chord symbol or event, whichever comes first.
    const auto endsSearch = [](const auto& chunk) {
        return chunk->tag == tags::GuitarChord || chunk->tag == tags::VerticalEvent;
    };
    const CMeasureChunk* found = nullptr;
    if (next) {
        const auto behind = std::find_if(own + 1, chunks.end(), endsSearch);
        found = behind == chunks.end() ? nullptr : behind->get();
    }
    else {
        // A reverse iterator made from own starts at the chunk before it, so the symbol does not
        // find itself.
        const auto before = std::find_if(std::make_reverse_iterator(own), chunks.rend(), endsSearch);
        found = before == chunks.rend() ? nullptr : before->get();
    }
    // The cast also gives null when the search ended at a note or a rest, so the callers need no
    // test of their own for that.
    return dynamic_cast<const CGuitarChordChunk*>(found);
}

/// Between two notes the name that stood there may have another place than in the copy: its bar has been spaced.
bool HasTwin(const CGuitarChordChunk& symbol, const std::set<const CGuitarChordChunk*>& pasted)
{
    const CGuitarChordChunk* const beside[] = {FindSymbolBeside(symbol, false), FindSymbolBeside(symbol, true)};
    const auto& chunks = symbol.GetMeasure()->GetChunks();
    return std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
        const auto* other = dynamic_cast<const CGuitarChordChunk*>(chunk.get());
        if (other == nullptr || other == &symbol || !other->GetChord().HasSameName(symbol.GetChord()) ||
            other->IsHidden() != symbol.IsHidden())
            return false;
        const bool isBeside = std::find(std::begin(beside), std::end(beside), other) != std::end(beside);
        // Near the same place any equal name is a twin, pasted or not. Farther off it must be the
        // direct neighbour and must not come from the paste, so a name that the copy itself
        // repeats is kept.
        return std::abs(other->GetPosition() - symbol.GetPosition()) < SamePlace ||
               (isBeside && pasted.count(other) == 0);
    });
}

bool IsTempoFigure(const CMeasureChunk& chunk)
{
    return chunk.tag == tags::TempoMark || chunk.tag == tags::TempoRubato;
}

/// Returns the copy; null for an element that is not pasted, or not by itself as markers are.
CMeasureChunk* PasteElement(CEditTransaction& transaction, const CMeasureChunk& source, MeasurePosition place,
                            int32_t offset, PasteContext& context)
{
    if (const auto* text = dynamic_cast<const CTextChunk*>(&source)) {
        // Texts that belong to their page stay out when bars are pasted into a score, but a copied
        // structure takes them along.
        const bool staysBehind =
            context.options.barPaste && !context.options.structureCopy && context.StaysOnItsPage(text->GetId());
        return staysBehind ? nullptr : PasteText(transaction, *text, place, context);
    }
    if (const auto* symbol = dynamic_cast<const CGuitarChordChunk*>(&source))
        return PasteChordSymbol(transaction, *symbol, place, context);
    if (const auto* dynamic = dynamic_cast<const CDynaSymbolChunk*>(&source);
        dynamic != nullptr && HasSameDynamic(place, *dynamic))
        return nullptr;
    // MIDI events need the offset as well as the place, as their time is moved apart from the
    // position at which they stand.
    if (const auto* event = dynamic_cast<const CMidiChunk*>(&source))
        return PasteMidiEvent(transaction, *event, place, offset, context);
    // Without signatures the clefs of the target stay in force, and PasteHead has already placed
    // the notes by them.
    if (const auto* clef = dynamic_cast<const CClefChunk*>(&source))
        return context.options.CarriesSignatures() ? PasteClef(transaction, *clef, place) : nullptr;
    if (source.tag == tags::TempoSymbol || IsTempoFigure(source))
        return InsertCopyOfChunk(transaction, *place.measure, source, place.position);
    // The remaining elements know themselves how they are pasted. Null from here means that there
    // is no copy to associate.
    return source.PasteInto(transaction, *place.measure, place.position, context);
}

/// What stood at the heads of the chord, and not at the end of its stem, stands there again.
void FollowTurnedStem(CEditTransaction& transaction, const CStemChunk& source, CStemChunk& copy)
{
    const StemArticulations& marks = source.GetArticulations();
    // The stem's end is below when the stem points down. A mark on that side stood at the stem and
    // keeps its side; with none there, the marks were at the heads and are turned to follow them.
    if (source.IsStemDown() ? !marks.HasMarkBelow() : !marks.HasMarkAbove())
        copy.ChangeStemArticulations(transaction, marks.Turned(copy.IsStemDown()));
    for (const auto& note : copy.GetNotes()) {
        CTieChunkData* tie = note->GetOutgoingTie();
        // Sets the tie to the side that the present stems call for, and leaves it alone if it lies
        // there already.
        if (tie != nullptr && tie->IsBelow() != TieLiesBelow(*note))
            tie->ChangeProperty(transaction, CTieChunkData::Below, !tie->IsBelow());
    }
    // Comes last, so that the slurs are placed by the turned stem and its marks.
    copy.ReplaceSlurs(transaction);
}

} // namespace

// Must run after the notes are pasted, since it finds stems and arpeggio ends through the
// context's associations.
void TurnMovedStems(CEditTransaction& transaction, const CMeasure& source, const PasteContext& context)
{
    std::vector<std::pair<const CStemChunk*, CStemChunk*>> moved;
    for (const CVerticalEventChunk* event : source.CollectVerticalEvents()) {
        const CArpeggioChunk* arpeggio = event->GetArpeggio();
        if (auto* copy = arpeggio == nullptr ? nullptr : context.Find<CArpeggioChunk>(arpeggio->GetId())) {
            // The ends are worked out again from the copies of the notes, as these may stand in
            // another order or place than in the source.
            const auto [top, bottom] =
                ArpeggioEnds(*arpeggio).FindRange([&](int32_t id) { return context.Find<CNoteChunk>(id); });
            if (top != copy->GetTop() || bottom != copy->GetBottom())
                copy->SetRangeWithUndo(transaction, top, bottom);
        }
        for (const CStemChunk* stem : event->CollectStems()) {
            auto* copy = context.Find<CStemChunk>(stem->GetId());
            // A stem is turned only if its lowest note changed its position and its bar has a
            // single voice. With several voices the sides tell the voices apart.
            if (copy != nullptr && copy->GetBottomNotePosition() != stem->GetBottomNotePosition() &&
                copy->GetMeasure()->CountUsedVoices() == 1)
                moved.emplace_back(stem, copy);
        }
    }
    for (const auto& [stem, copy] : moved)
        copy->TurnToUsualSide(transaction);
    // A second loop, begun when the last stem has been turned: ties and slurs reach to other
    // chords, whose sides must be settled by then.
    for (const auto& [stem, copy] : moved) {
        if (copy->IsStemDown() != stem->IsStemDown())
            FollowTurnedStem(transaction, *stem, *copy);
    }
}

// Runs over a whole pasted staff at once, because whether a neighbouring name is a twin depends on
// knowing which symbols are copies.
void DropDoubledChordNames(CEditTransaction& transaction, const CStaff& source, PasteContext& context)
{
    std::vector<std::pair<int32_t, CGuitarChordChunk*>> copies; // with the ids of what they are copied from
    std::set<const CGuitarChordChunk*> pasted;
    for (const CMeasure* measure : source.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            auto* copy = chunk->tag == tags::GuitarChord ? context.Find<CGuitarChordChunk>(chunk->GetId()) : nullptr;
            // Several source symbols may lead to one copy. The result of the insertion keeps it
            // from being listed, and so deleted, twice.
            if (copy != nullptr && pasted.insert(copy).second)
                copies.emplace_back(chunk->GetId(), copy);
        }
    }
    for (const auto& [id, copy] : copies) {
        if (!HasTwin(*copy, pasted))
            continue;
        // The association and the entry in the set go before the chunk does, so that neither still
        // points to it. Of two equal copies at one place, the first goes and the second then has
        // no twin.
        context.EraseAssociation(id);
        pasted.erase(copy);
        copy->DeleteWithUndo(transaction);
    }
}

/// Words and tempos also hold for the music behind them, and so stand only once.
static bool IsToldOnce(const CMeasureChunk& chunk)
{
    // PasteMusicInto skips these kinds, since the music it repeats elsewhere would otherwise state
    // them a second time.
    static constexpr RecordTag ToldOnce[] = {tags::Clef,      tags::MetaEvent,   tags::Text,       tags::Rehearsal,
                                             tags::TempoMark, tags::TempoRubato, tags::TempoSymbol};
    return std::find(std::begin(ToldOnce), std::end(ToldOnce), chunk.tag) != std::end(ToldOnce);
}

// Pastes at unchanged positions and leaves the target's settings, key and signs as they are,
// unlike PasteInto.
void CMeasure::PasteMusicInto(CEditTransaction& transaction, CMeasure& target, PasteContext& context) const
{
    context.AddMeasureAssociation(GetId(), {&target, 0});
    // Settled before the loop. Asked later, the first pasted chord symbol would keep out the ones
    // after it.
    const bool hasOwnChords = target.FindChunkByTag(tags::GuitarChord) != nullptr;
    for (const auto& chunk : chunks) {
        if (auto* event = dynamic_cast<CVerticalEventChunk*>(chunk.get())) {
            // The paster reads the stored keys, steps and alterations, so these must be up to date
            // before the event is pasted.
            for (CNoteBaseChunk* note : event->CollectNotes())
                note->StorePitch();
            EventPaster(transaction, context, target).Paste(*event, event->GetPosition());
        }
        else if (!IsToldOnce(*chunk) && !(hasOwnChords && chunk->tag == tags::GuitarChord)) {
            if (CMeasureChunk* copy = PasteElement(transaction, *chunk, {&target, chunk->GetPosition()}, 0, context))
                context.AddAssociation(chunk->GetId(), *copy);
        }
    }
}

static bool IsTempoWord(const CMeasureChunk& chunk)
{
    return chunk.tag == tags::TempoSymbol ||
           (chunk.tag == tags::Text && BeginsPassage(static_cast<const CTextChunk&>(chunk).GetTextData(), false));
}

// Texts are compared by their words, so a different style makes no difference. Other signs need
// the same tag, subkind and name.
static bool SaysTheSame(const CMeasureChunk& one, const CMeasureChunk& other)
{
    if (one.tag != other.tag)
        return false;
    if (one.tag == tags::Text)
        return HaveSameWords(static_cast<const CTextChunk&>(one).GetTextData(),
                             static_cast<const CTextChunk&>(other).GetTextData());
    return one.GetSubkind() == other.GetSubkind() && one.GetName() == other.GetName();
}

/// By whichever staff shows it.
static bool IsSaidIn(const CSystem& bar, const CMeasureChunk& sign)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
        const auto& there = measure->GetChunks();
        // A sign on a hidden staff is read by nobody, so it does not count as said.
        return measure->IsVisible() &&
               std::any_of(there.begin(), there.end(), [&](const auto& other) { return SaysTheSame(sign, *other); });
    });
}

/// Whether the music before the bar has left this tempo, and no other one since.
static bool IsInForce(const CSystem& bar, const CMeasureChunk& tempo)
{
    const auto isAnyIn = [](const CSystem& where, auto test) {
        return std::any_of(where.GetMeasures().begin(), where.GetMeasures().end(), [&](const auto& measure) {
            return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(), test);
        });
    };
    const auto isGradual = [](const auto& sign) { return sign->tag == StartMarkerTag(tags::Accelerando); };
    // Rehearsal marks and texts of the page say nothing about the tempo, so the search goes on
    // past them. Other signs that concern all end it.
    const auto isOther = [](const auto& sign) {
        const auto* text = dynamic_cast<const CTextChunk*>(sign.get());
        return ConcernsAll(*sign) && sign->tag != tags::Rehearsal && (text == nullptr || !BelongsToPage(*text));
    };
    // Goes back from the bar itself, and the order of the tests matters: a gradual change in a bar
    // ends the search before the tempo in that bar is looked for. After a tempo in bar 1 and
    // nothing since, bar 8 is still in it; with an accelerando in bar 5 it is not.
    for (const CSystem* earlier = &bar; earlier != nullptr; earlier = earlier->GetPrevSystem()) {
        if (isAnyIn(*earlier, isGradual))
            return false;
        if (IsSaidIn(*earlier, tempo))
            return true;
        if (isAnyIn(*earlier, isOther))
            return false;
    }
    // The beginning was reached without finding the tempo, so it is new to this bar.
    return false;
}

/// As "a tempo" and "tempo" do. In a bar that states its own they would say nothing.
static bool OnlyReturnsToTempo(const CMeasureChunk& sign)
{
    if (const auto* word = dynamic_cast<const CTempoSymbolChunk*>(&sign))
        return word->GetKind() == CTempoSymbolChunk::ATempo;
    return sign.tag == tags::Text && IsATempo(static_cast<const CTextChunk&>(sign).GetTextData());
}

static bool StatesTempo(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        const auto& signs = measure->GetChunks();
        // A bar that merely returns to the tempo does not state one, so two such signs do not keep
        // each other out.
        return std::any_of(signs.begin(), signs.end(),
                           [](const auto& sign) { return IsTempoWord(*sign) && !OnlyReturnsToTempo(*sign); });
    });
}

/// Replacing leaves what is said to all who play, unless the copy says something else to them. A tempo only gives way
/// to another one. Returns the ids of the copy's signs that stay out: those that are there, and metronome marks that
/// would change the tempo of other music.
static std::unordered_set<int32_t> SettleSharedSigns(CEditTransaction& transaction, const CMeasure& copy,
                                                     CMeasure& target, const PasteContext& context)
{
    std::unordered_set<int32_t> staysOut;
    bool bringsWords = false, bringsTempoWords = false;
    for (const auto& sign : copy.GetChunks()) {
        if (!ConcernsAll(*sign) || IsTempoFigure(*sign) || context.StaysOnItsPage(sign->GetId()))
            continue;
        // Three reasons to stay out: the bar says it already, the tempo is still in force from
        // before, or the sign returns to a tempo in a bar that states its own.
        if (IsSaidIn(target.GetSystem(), *sign) || (IsTempoWord(*sign) && IsInForce(target.GetSystem(), *sign)) ||
            (OnlyReturnsToTempo(*sign) && StatesTempo(target.GetSystem()))) {
            staysOut.insert(sign->GetId());
            continue;
        }
        // Reached only by signs that will be pasted. What stays out must not make the target's own
        // signs give way below.
        bringsWords = true;
        bringsTempoWords |= IsTempoWord(*sign);
    }
    const bool replaces = context.options.replaceContent;
    auto* ownMark = static_cast<CTempoMarkChunk*>(target.FindChunkByTag(tags::TempoMark));
    const auto* mark = static_cast<const CTempoMarkChunk*>(copy.FindChunkByTag(tags::TempoMark));
    // With a mark on both sides the target's mark takes the new values and the copy's own stays
    // out, so there is never a second one.
    const bool changesMark = replaces && ownMark != nullptr && mark != nullptr;
    if (changesMark) // It has its place among the signs there.
        ownMark->ChangeWithUndo(transaction, mark->GetBeatUnit(), mark->GetBeatDots(), mark->GetBeatsPerMinute());
    for (const auto& sign : copy.GetChunks()) {
        // When merging, the copy's figures come only into an empty score. When replacing, they
        // come only with new words, and not if the present mark was changed.
        if (IsTempoFigure(*sign) && !context.fillsEmptyScore && (!replaces || !bringsWords || changesMark))
            staysOut.insert(sign->GetId());
    }
    // Happens before the paste, so the copy's signs are not caught by it. A rehearsal mark alone
    // removes words but leaves a tempo word standing; texts of the page stay in any case.
    if (replaces)
        target.DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) {
            if (IsTempoFigure(chunk))
                return bringsTempoWords && !changesMark;
            return ConcernsAll(chunk) && (IsTempoWord(chunk) ? bringsTempoWords : bringsWords) &&
                   (chunk.tag != tags::Text || !BelongsToPage(static_cast<const CTextChunk&>(chunk)));
        });
    return staysOut;
}

/// Whether a new first bar stands before a key, which it would take over if it had none.
static bool IsFollowedByKey(const CMeasure& measure)
{
    // For any bar but the first there is no next to look at and the answer is false. Otherwise the
    // search runs on to the first measure with a key.
    const CMeasure* next = measure.GetIndex() == 0 ? measure.GetNextSystemMeasure() : nullptr;
    while (next != nullptr && next->GetKeySignature() == nullptr)
        next = next->GetNextSystemMeasure();
    return next != nullptr;
}

// Pastes one copied measure in a fixed order: shared signs, merge plan, settings and key, then the
// elements, then the gaps. The elements rely on the earlier steps for their place, voice and clef.
void CMeasure::PasteInto(CEditTransaction& transaction, CMeasure& firstTarget, int32_t offset, PasteContext& context)
{
    CMeasure* target = &firstTarget;
    // Whole bars of the offset become steps to later measures. An offset of two and a half bars
    // goes two measures on and leaves half of MeasureWidth; past the last measure nothing is
    // pasted.
    for (; offset >= MeasureWidth && target != nullptr; offset -= MeasureWidth)
        target = target->GetNextSystemMeasure();
    if (target == nullptr)
        return;
    // Comes before the elements, whose places are looked up from the measure and offset given
    // here.
    context.AddMeasureAssociation(GetId(), {target, offset});
    std::unordered_set<int32_t> staysOut;
    // A paste that carries signatures brings its own signs, so there is nothing to settle with the
    // target.
    if (!context.options.CarriesSignatures())
        staysOut = SettleSharedSigns(transaction, *this, *target, context);
    MergePlan plan(context);
    // A plan is needed only where both sides have music at the same place. A shifted measure, or
    // one that is in a plan already, gets none here.
    if (offset == 0 && !context.IsPlanned(*this) && CountVerticalEvents() > 0 && target->CountVerticalEvents() > 0) {
        plan.Add(*this, *target);
        plan.Settle();
    }

    {
        // Holds back the score's updates while the measure is half filled. The block ends the
        // pause, so that the test behind it sees only pauses of the callers.
        const ScoreUpdates::Pause pause(target->FindScore());
        plan.MakeRoom(transaction);
        // A visible copy shows a hidden target, but a hidden one hides it only when the whole
        // structure is copied, so that pasting does not make music vanish.
        if (visible != target->visible && (visible || context.options.structureCopy))
            target->SetVisibleWithUndo(transaction, visible);
        // A repeat sign goes only into a bar without events, as it would stand in for the music
        // there.
        if (offset == 0 && repeatLast && !target->repeatLast && target->CountVerticalEvents() == 0)
            target->SetRepeatLastWithUndo(transaction, true);
        if (context.options.CarriesSignatures()) {
            CopySettingsTo(transaction, *target, false, false);
            const int semitones = FindWrittenShift(*staff, target->GetStaff(), 0, context);
            // A copy without any key, as from a page that was read, must not get that of its new place.
            const bool endsKey = !context.options.structureCopy && GetIndex() == 0 && keySignature == nullptr &&
                                 (target->GetKeySignature() != nullptr || IsFollowedByKey(*target));
            if (endsKey) {
                // Writes a key of no accidentals, moved for the target's instrument, so that
                // neither an earlier nor a later key takes hold of these notes.
                target->SetKeySignatureWithUndo(transaction, KeyForInstrument(0, semitones), false);
            }
            else if (BeginsKeySignature()) {
                // The signature is copied as it is first, and the key is then set to what the
                // target's instrument reads.
                keySignature->CopyToMeasure(transaction, *target);
                target->SetKeySignatureWithUndo(transaction, KeyForInstrument(keySignature->GetKeyValue(), semitones),
                                                false);
            }
        }

        // Done before the notes, whose places depend on it. The map is handed to MoveDrums once
        // the copies exist.
        const std::map<int32_t, int32_t> movedDrums = BringDrumsAlong(transaction, *this, *target, context);
        for (const auto& chunk : chunks) {
            const CPasteAssociationsMap::PlannedEvent* planned = context.FindPlanned(*chunk);
            // A planned event has its own place, and the others follow the measure's offset. An
            // element without a place is skipped.
            std::optional<MeasurePosition> place =
                planned != nullptr ? planned->place : context.FindPastedPlace(*this, chunk->GetPosition());
            if (!place.has_value() || place->measure == nullptr)
                continue;
            // Elements of this class may stand outside their bar, so their position is left as it
            // is. The others are held between 0 and MeasureWidth.
            if (dynamic_cast<const CMeasureSimplePosChunk*>(chunk.get()) == nullptr)
                place->position = std::clamp(place->position, 0, MeasureWidth);
            if (const auto* event = dynamic_cast<const CVerticalEventChunk*>(chunk.get()))
                EventPaster(transaction, context, *place->measure).Paste(*event, place->position);
            else if (CMeasureChunk* copy = staysOut.count(chunk->GetId()) != 0
                                               ? nullptr
                                               : PasteElement(transaction, *chunk, *place, offset, context))
                context.AddAssociation(chunk->GetId(), *copy);
        }
        MoveDrums(transaction, *this, movedDrums, context);
        // Has to wait for the events, since before them it cannot be seen which times stay empty.
        plan.FillGaps(transaction);
    }
    // If a caller still pauses the updates, the voices are left to it and not worked out for each
    // measure.
    if (!target->GetScore().GetUpdates().IsPaused())
        target->UpdateVoices(transaction);
}

void HoldOverBarlines(CEditTransaction& transaction, PasteContext& context)
{
    // Each entry names a chord and, in order, the rests that it is to sound through. Each of these
    // rests becomes a chord tied to the one before it.
    for (const auto& [id, rests] : context.heldOver) {
        auto* held = context.Find<CStemChunk>(id);
        for (const ScoreIdPath& path : rests) {
            const auto* rest = held == nullptr ? nullptr : path.Find<CRestChunk>(held->GetMeasure()->GetScore());
            // A tie cannot leap over a gap, so the chain ends at the first rest that is not found,
            // and at once if the chord has no copy.
            if (rest == nullptr)
                break;
            // Copied out first, because the rest may be gone once the stem takes its place in the
            // voice.
            const TimedValue value = {0, rest->GetDurationCode(), rest->GetDots()};
            CStemChunk& next =
                *GetOrInsertStem(transaction, *rest->GetVerticalEvent(), rest->GetVoice(), value.durationCode);
            TieOverWithUndo(transaction, *held, next);
            SetValueWithUndo(transaction, next, value);
            // The next tie starts from the chord just made, so that a long note runs on through
            // several bars.
            held = &next;
        }
    }
    // The entries are used up. A second call would otherwise look for rests that have become
    // chords.
    context.heldOver.clear();
}

// Gives other files the paster's way of copying a chord, with the same associations and the same
// rules for strings, clefs and staves.
void PasteChordInto(CEditTransaction& transaction, PasteContext& context, CVerticalEventChunk& event,
                    const CDurationChunk& chord, int voice)
{
    EventPaster(transaction, context, *event.GetMeasure()).PasteInto(event, chord, voice);
}

} // namespace vx
