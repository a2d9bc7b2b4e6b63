// Turning a staff into a tablature, a percussion staff or an ordinary one.

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/VoiceAssigner.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace vx {

namespace {

constexpr int GuitarStrings = 6;
constexpr int32_t Guitar = 9; // in the table of instruments
constexpr int32_t BassGuitar = 13;
constexpr uint8_t ProgramOfInstrument = 255;

std::vector<CMeasure*> MeasuresOf(const CStaff& staff)
{
    std::vector<CMeasure*> measures;
    for (CMeasure* measure = staff.GetMeasure(0); measure != nullptr; measure = measure->GetNextSystemMeasure())
        measures.push_back(measure);
    return measures;
}

/// Chords that are taken off a staff while it is changed, as they sound, and then written anew in its new way.
class SoundingChords
{
public:
    SoundingChords(CEditTransaction& transaction, CStaff& staff) : transaction(transaction), staff(staff) {}

    /// Takes the stems with this tag. All are looked at before the first goes, whose accidentals may count for others.
    void Take(RecordTag stemTag)
    {
        std::vector<CDurationChunk*> stems;
        for (const CMeasure* measure : MeasuresOf(staff)) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CDurationChunk* stem : event->CollectVoices()) {
                    if (stem->tag == stemTag)
                        stems.push_back(stem);
                }
            }
        }
        for (const CDurationChunk* stem : stems)
            Remember(*stem);
        for (CDurationChunk* stem : stems)
            stem->DeleteWithUndo(transaction);
    }

    bool IsEmpty() const { return chords.empty(); }
    void Raise(int semitones)
    {
        for (Chord& chord : chords) {
            for (Sound& sound : chord.sounds)
                sound.key += semitones;
        }
    }
    bool HaveLeftOctave() const { return haveLeftOctave; } ///< Some, because no string reaches where they were.

    void WriteAsFrets()
    {
        for (const Chord& chord : chords) {
            const bool hasVoice = chord.voice < CTabulatureStemChunk::VoiceCount;
            CTabulatureStemChunk* found =
                hasVoice ? GetOrInsertTabStem(transaction, *chord.event, chord.voice, chord.durationCode)
                         : FindChordToJoin(chord);
            if (found == nullptr)
                continue;
            CTabulatureStemChunk& stem = *found;
            for (const Sound& sound : chord.sounds) {
                if (CTabulatureNoteChunk* note = InsertTabNoteNearKey(transaction, stem, sound.key)) {
                    haveLeftOctave |= note->GetMidiKey() != sound.key;
                    note->SetVelocityWithUndo(transaction, sound.velocity);
                    written[sound.id] = {&stem, note->GetId()};
                }
            }
            chord.event->RelayoutTablature(transaction);
            KeepStrings(chord);
            if (hasVoice)
                Finish(stem, chord);
        }
        JoinBeams();
        TieNotes();
    }

    void WriteAsNotes()
    {
        std::vector<CStemChunk*> stems;
        for (const Chord& chord : chords) {
            CStemChunk& stem = *GetOrInsertStem(transaction, *chord.event, chord.voice, chord.durationCode);
            stems.push_back(&stem);
            for (const Sound& sound : chord.sounds) {
                CNoteChunk& note = InsertNote(transaction, stem, NotePositionAt(0));
                note.SetMidiKeyWithUndo(transaction, sound.key);
                note.SetVelocityWithUndo(transaction, sound.velocity);
                written[sound.id] = {&stem, note.GetId()};
            }
            if (chord.voice == 1)
                stem.ChangeStemHeight(transaction, -stem.GetStoredLength());
            Finish(stem, chord);
        }
        JoinBeams();
        TieNotes();
        for (CStemChunk* stem : stems) {
            if (stem->GetMeasure()->CountUsedVoices() == 1)
                stem->TurnToUsualSide(transaction);
        }
        for (CStemChunk* stem : stems)
            stem->ReplaceSlurs(transaction);
    }

private:
    struct Sound
    {
        int key;
        int32_t velocity;
        int32_t id;
        int32_t tiedTo; ///< the id of the note that it led to, or 0
        bool tieIsBelow;
        int string;     ///< -1 when it had none
        int openString; ///< the key of that
    };
    struct WrittenNote
    {
        CDurationChunk* stem;
        int32_t id;

        /// Null when there was no string left for it.
        CNoteBaseChunk* Find() const { return static_cast<CNoteBaseChunk*>(stem->FindChild(id)); }
    };
    struct Chord
    {
        CVerticalEventChunk* event;
        int voice;
        int32_t durationCode;
        int32_t dots;
        bool hidden;
        int32_t beamId; ///< 0 for none
        std::vector<Sound> sounds;
    };

    void Remember(const CDurationChunk& stem)
    {
        Chord chord = {stem.GetVerticalEvent(),
                       stem.GetVoice(),
                       stem.GetDurationCode() + (stem.IsTremoloPart() ? 1 : 0), // Each lasts half of what it shows.
                       stem.GetDots(),
                       stem.IsHidden(),
                       stem.HasBeam() ? stem.GetBeam()->GetId() : 0,
                       {}};
        for (const CNoteBaseChunk* note = stem.GetFirstNote(); note != nullptr; note = stem.GetNextNote(note)) {
            const CNoteBaseChunk* tied = note->GetNextTiedNote();
            const auto* fret = dynamic_cast<const CTabulatureNoteChunk*>(note);
            const int string = fret == nullptr ? -1 : fret->GetString();
            chord.sounds.push_back({note->GetMidiKey(), note->GetStoredVelocity(), note->GetId(),
                                    tied == nullptr ? 0 : tied->GetId(),
                                    tied != nullptr && note->GetOutgoingTie()->IsBelow(), string,
                                    string < 0 ? 0 : stem.GetMeasure()->GetTabStringPitch(string)});
        }
        chords.push_back(std::move(chord));
    }

    /// Of those that begin with it, the one that lasts most nearly as long; null when there is none.
    static CTabulatureStemChunk* FindChordToJoin(const Chord& chord)
    {
        const auto differenceOf = [&](const CTabulatureStemChunk& stem) {
            return std::abs(stem.GetLength(true) - DurationLength(chord.durationCode, chord.dots));
        };
        CTabulatureStemChunk* nearest = nullptr;
        for (CDurationChunk* voice : chord.event->CollectVoices()) {
            auto* stem = dynamic_cast<CTabulatureStemChunk*>(voice);
            if (stem != nullptr && (nearest == nullptr || differenceOf(*stem) < differenceOf(*nearest)))
                nearest = stem;
        }
        return nearest;
    }

    /// A player has chosen them for his hand, and those that are tuned as before are as good as they were.
    void KeepStrings(const Chord& chord)
    {
        const CMeasure& measure = *chord.event->GetMeasure();
        for (const Sound& sound : chord.sounds) {
            const auto found = written.find(sound.id);
            CNoteBaseChunk* note = found == written.end() ? nullptr : found->second.Find();
            if (note != nullptr && sound.string >= 0 && note->GetMidiKey() == sound.key &&
                measure.GetTabStringPitch(sound.string) == sound.openString)
                static_cast<CTabulatureNoteChunk*>(note)->MoveToString(transaction, sound.string);
        }
    }

    void Finish(CDurationChunk& stem, const Chord& chord)
    {
        stem.ChangeDots(transaction, chord.dots, false);
        if (chord.hidden)
            stem.HideWithUndo(transaction, true);
        if (chord.beamId != 0)
            beams[chord.beamId].push_back(&stem);
    }

    void TieNotes()
    {
        for (const Chord& chord : chords) {
            for (const Sound& sound : chord.sounds) {
                const auto from = written.find(sound.id);
                const auto to = written.find(sound.tiedTo);
                CNoteBaseChunk* note = from == written.end() ? nullptr : from->second.Find();
                CNoteBaseChunk* next = to == written.end() ? nullptr : to->second.Find();
                if (note == nullptr || next == nullptr)
                    continue;
                if (auto* number = dynamic_cast<CTabulatureNoteChunk*>(note))
                    number->TieToNext(transaction, static_cast<CTabulatureNoteChunk&>(*next), sound.tieIsBelow);
                else
                    note->CreateTieTo(transaction, *next, false, sound.tieIsBelow);
            }
        }
    }

    void JoinBeams()
    {
        for (const auto& [id, stems] : beams) {
            if (stems.size() < 2)
                continue;
            CBeamChunkData& beam = CreateBeam(transaction, staff);
            for (CDurationChunk* stem : stems)
                beam.AssociateWithUndo(transaction, *stem);
            beam.FitToStems(transaction);
        }
    }

    CEditTransaction& transaction;
    CStaff& staff;
    std::vector<Chord> chords;
    bool haveLeftOctave = false;
    std::map<int32_t, std::vector<CDurationChunk*>> beams; ///< the new stems, by the id of the beam that they had
    std::map<int32_t, WrittenNote> written;                ///< by the ids that the notes had
};

/// The lines stand around the middle line. To or from a tablature the staff stays as high as it is.
void SetLines(CEditTransaction& transaction, const CStaff& staff, int count, bool keepsHeight)
{
    for (CMeasure* measure : MeasuresOf(staff)) {
        if (keepsHeight && measure->GetLineCount() > 2 && count > 1)
            measure->SetParamWithUndo(transaction, CMeasure::LineSpacing,
                                      (measure->GetLineCount() - 1) * measure->GetParam(CMeasure::LineSpacing) /
                                          (count - 1));
        measure->SetParamWithUndo(transaction, CMeasure::LineCount, count);
        measure->SetParamWithUndo(transaction, CMeasure::BottomLinePosition,
                                  ReferenceStep + CMeasure::DefaultLineCount - count);
        measure->SetParamWithUndo(transaction, CMeasure::HiddenLines, 0);
    }
}

CClefChunk& SetOnlyClef(CEditTransaction& transaction, const CStaff& staff, CClefChunk::Kind kind)
{
    for (CMeasure* measure : MeasuresOf(staff))
        measure->DeleteChunksByTag(transaction, tags::Clef);
    return *CClefChunk::Insert(transaction, *staff.GetMeasure(0), 0, kind);
}

void DeleteKeySignatures(CEditTransaction& transaction, const CStaff& staff)
{
    for (const CMeasure* measure : MeasuresOf(staff)) {
        if (measure->BeginsKeySignature())
            measure->GetKeySignature()->DeleteWithUndo(transaction);
    }
}

bool HasNotesInVoice(const CMeasure& measure, int voice)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    return std::any_of(events.begin(), events.end(), [=](const CVerticalEventChunk* event) {
        const CDurationChunk* chunk = event->GetVoiceChunk(voice);
        return chunk != nullptr && chunk->HoldsNotes();
    });
}

/// A tablature has only two voices. Notes of the others take those in which nobody plays in their measure.
void UseVoicesOfTablature(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int Last = CTabulatureStemChunk::VoiceCount;
    for (const CMeasure* measure : MeasuresOf(staff)) {
        VoiceOrder order = UnchangedVoiceOrder;
        for (int voice = Last; voice < VoicesOfStaff; ++voice) {
            int free = 0;
            while (free < Last && (order[free] != free || HasNotesInVoice(*measure, free)))
                ++free;
            if (free < Last && HasNotesInVoice(*measure, voice))
                std::swap(order[free], order[voice]);
        }
        if (order == UnchangedVoiceOrder)
            continue;
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            event->ReorderVoicesWithUndo(transaction, order);
            for (CDurationChunk* chunk : event->CollectVoices())
                chunk->ClearPermanentVoice(transaction);
        }
    }
}

/// Notes of the other hand that stand on the staff cannot be read there any more.
void SendVisitorsHome(CEditTransaction& transaction, const CStaff& staff)
{
    VisitingNotes visitors(transaction);
    for (const CMeasure* measure : MeasuresOf(staff))
        visitors.SendHomeFrom(*measure);
    visitors.Settle();
}

void KeepVoicesOfTablature(CEditTransaction& transaction, const CStaff& staff)
{
    for (const CMeasure* measure : MeasuresOf(staff)) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (chunk->GetVoice() >= CTabulatureStemChunk::VoiceCount || !chunk->IsNonEmpty())
                    chunk->DeleteWithUndo(transaction);
            }
            if (!event->IsNonEmpty())
                event->DeleteWithUndo(transaction);
        }
    }
}

/// Small instruments such as the ukulele have few strings, too, but none below those of a guitar.
bool IsForBass(const CMeasure& measure)
{
    const int lowestOfGuitar = CClefChunk::DefaultTabStringPitch(GuitarStrings, 0);
    bool reachesBelowGuitar = false;
    for (int string = 0; string < measure.GetLineCount(); ++string)
        reachesBelowGuitar |= measure.GetTabStringPitch(string) < lowestOfGuitar;
    return measure.GetLineCount() != GuitarStrings && reachesBelowGuitar;
}

/// Whether the staff is a guitar's already, or a bass guitar's. Then the player keeps his instrument and its name.
bool IsPlayedOn(CStaff& staff, bool bass)
{
    constexpr int FirstGuitar = 24, FirstBass = 32, FirstAfterBasses = 40; // programs of General MIDI
    const int program = staff.GetVoiceProgram(0);
    return !staff.IsPercussion() &&
           (bass ? program >= FirstBass && program < FirstAfterBasses : program >= FirstGuitar && program < FirstBass);
}

/// A tablature has no keys. Its notes get those of a staff that transposes as it does.
void TakeKeysOfOthers(CEditTransaction& transaction, CStaff& staff)
{
    const auto pitchOf = [](CStaff& of) { return of.GetVoiceInstrument(0).GetTranspose(); };
    for (const auto& other : staff.GetManager().GetStaves()) {
        if (other.get() == &staff || other->IsOssia() || other->IsTablature() || other->IsPercussion() ||
            (pitchOf(*other) - pitchOf(staff)) % SemitonesInOctave != 0)
            continue;
        for (CMeasure* measure : MeasuresOf(*other)) {
            if (measure->BeginsKeySignature())
                staff.GetMeasure(measure->GetIndex())
                    ->SetKeySignatureWithUndo(transaction, measure->GetKeySignature()->GetKeyValue(), false);
        }
        return;
    }
}

void WriteUnderClef(CEditTransaction& transaction, CStaff& staff, CClefChunk::Kind clef)
{
    const EditLevel level(transaction, undo::InsertClef);
    SoundingChords chords(transaction, staff);
    chords.Take(tags::TabulatureStem);
    SetLines(transaction, staff, CMeasure::DefaultLineCount, staff.IsTablature());
    SetOnlyClef(transaction, staff, clef);
    TakeKeysOfOthers(transaction, staff);
    chords.WriteAsNotes();
}

} // namespace

bool CStaff::ConvertToTablatureWithUndo(CEditTransaction& transaction, int stringCount,
                                        const std::vector<uint8_t>& tuning, bool chooseFretsAnew)
{
    const EditLevel level(transaction, undo::InsertClef);
    stringCount = std::clamp(stringCount, 1, CMeasure::MostLines);
    if (IsPercussion())
        ConvertFromTablatureWithUndo(transaction);

    SendVisitorsHome(transaction, *this);
    UseVoicesOfTablature(transaction, *this);
    SoundingChords chords(transaction, *this);
    chords.Take(tags::Stem);
    // Strings have the keys that a guitarist reads, an octave above their sound. Under a clef with an 8 below, notes
    // have the keys of their sound.
    const CClefChunk* former = GetMeasure(0)->GetStartClef();
    const int octavesBelow = former == nullptr ? 0 : std::max(-GetClefKind(former->GetKind()).octaveChange, 0);
    chords.Raise(octavesBelow * SemitonesInOctave);
    // Frets cannot stay on strings that go.
    if (chooseFretsAnew || stringCount < GetMeasure(0)->GetLineCount())
        chords.Take(tags::TabulatureStem);

    SetLines(transaction, *this, stringCount, true);
    DeleteKeySignatures(transaction, *this);
    CClefChunk& clef = SetOnlyClef(transaction, *this, CClefChunk::Tablature);
    for (int fromTop = 0; fromTop < std::min(stringCount, int(tuning.size())); ++fromTop)
        clef.SetStringPitchWithUndo(transaction, stringCount - 1 - fromTop, tuning[size_t(fromTop)]);
    chords.WriteAsFrets();
    KeepVoicesOfTablature(transaction, *this);

    // Without names and programs of its own it has those of the new instrument. Its music goes on sounding as high as
    // before, although guitars are written an octave higher than they sound.
    VoiceTranspositions transpositions = GetTranspositions(*this);
    for (int& semitones : transpositions)
        semitones -= octavesBelow * SemitonesInOctave;
    if (const bool isBass = IsForBass(*GetMeasure(0)); !IsPlayedOn(*this, isBass)) {
        SetTemplateWithUndo(transaction, isBass ? BassGuitar : Guitar);
        SetNamesWithUndo(transaction, {}, {});
        for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
            SetVoiceInstrumentWithUndo(transaction, voice, ProgramOfInstrument);
    }
    if (!chords.IsEmpty())
        SetTranspositionsWithUndo(transaction, *this, transpositions);
    return !chords.HaveLeftOctave();
}

void CStaff::ConvertFromTablatureWithUndo(CEditTransaction& transaction)
{
    if (!IsTablature() && !IsPercussion()) { // Some lines of a scan may have been read with the numbers of one.
        const EditLevel level(transaction, undo::InsertClef);
        SoundingChords chords(transaction, *this);
        chords.Take(tags::TabulatureStem);
        return chords.WriteAsNotes();
    }
    const bool isBass = IsTablature() && GetMeasure(0)->GetLineCount() < GuitarStrings && IsForBass(*GetMeasure(0));
    WriteUnderClef(transaction, *this, isBass ? CClefChunk::Bass : CClefChunk::Treble);
}

void CStaff::ConvertToPercussionWithUndo(CEditTransaction& transaction)
{
    if (IsPercussion())
        return;
    const EditLevel level(transaction, undo::InsertClef);
    // It comes back under a treble clef, and should then sound as it did.
    if (IsTablature())
        WriteUnderClef(transaction, *this, CClefChunk::Treble);
    SendVisitorsHome(transaction, *this);
    DeleteKeySignatures(transaction, *this);
    SetOnlyClef(transaction, *this, CClefChunk::Percussion);
}

} // namespace vx
