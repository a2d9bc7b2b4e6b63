#pragma once

#include "MIDI/Transcription/BarSpelling.h"
#include "MIDI/Transcription/VoiceRhythm.h"
#include "Score/Chunks/Notes/StemArticulations.h"

#include <map>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CMeasureChunk;
class CMidiMeasure;
class CMidiNote;
class CMidiSystem;
class CNoteBaseChunk;
class CNoteChunk;
class CStemChunk;
class CTabulatureStemChunk;
class CVerticalEventChunk;

/// How a note was written before it is written anew.
struct OldNotation
{
    explicit OldNotation(const CNoteChunk& note);

    CVerticalEventChunk* event; ///< Null unless the event's lyrics are sung to this note.
    int key;
    int32_t position;
    uint8_t accidental;
    bool onlyReminds; ///< Without the accidental the note would sound the same.
    uint8_t headKind;
    int32_t storedVelocity;
    int32_t playedVelocity;
    int32_t stemLength;
    StemArticulations articulations;
    std::vector<int32_t> stemParams;
    bool hidden;
    CNoteChunk* successor = nullptr; ///< The head that its note has got since.
};

/// What the measures of one conversion share.
struct NotationLinks
{
    /// On a tablature these are numbers.
    struct Heads
    {
        CNoteBaseChunk* first = nullptr;
        CNoteBaseChunk* last = nullptr;
    };
    Heads FindHeads(const CMidiNote* note) const; ///< Also those that the score has kept.

    /// Notes that the score ties although the MIDI model does not, because the first has an ornament.
    std::vector<std::pair<const CMidiNote*, const CMidiNote*>> ornamentedTies;
    std::vector<const CMidiNote*> writtenNotes; ///< In the order in which they were written.
    std::unordered_map<const CMidiNote*, Heads> heads;
    std::unordered_map<int32_t, OldNotation> oldNotations;       ///< By the ids of their MIDI notes.
    std::vector<std::pair<CNoteBaseChunk*, int32_t>> velocities; ///< Of the notes that are to be as loud as this.
};

/// For when all measures are written. Ties what is tied in the MIDI model, from one note that was written to the next,
/// or to one that the score has kept, and makes the notes as loud as they are there.
void FinishNotes(CEditTransaction& transaction, const NotationLinks& links);

/// Leaves out the accidentals that ties carry over barlines. Call it when no ScoreUpdates::Pause is left.
void DropTiedAccidentals(CEditTransaction& transaction, const NotationLinks& links);

/// Writes notes of a MIDI measure into a measure of a staff, among the chords and rests that stay there.
class MeasureNotator
{
public:
    using Notes = std::vector<const CMidiNote*>;

    /// Make it before anything is deleted from the measure: the notes that stay keep the sound that they have now.
    MeasureNotator(CEditTransaction& transaction, const CMidiMeasure& source, CMeasure& measure, NotationLinks& links,
                   int transposition = 0);

    rhythm::Time GetLength() const { return length; }
    rhythm::Span SpanOf(const CMidiNote& note) const;
    double TimeOfTicks(int32_t ticks) const;
    /// Where a chunk of the measure begins and ends. Times are stale as soon as the measure is changed.
    static rhythm::Span SpanOf(const CDurationChunk& chunk);
    CVerticalEventChunk* FindNearestEvent(double time) const; ///< Null in an empty measure.

    // Call these within a ScoreUpdates::Pause.
    void Delete(CDurationChunk& chunk);
    /// Fills a stretch in which the voice has nothing.
    void WriteVoice(int voice, rhythm::Time start, rhythm::Time end, const Notes& notes,
                    const std::vector<double>& cuts = {});
    void WriteRests(); ///< Fills an empty measure, so that its bar lasts as long as it did.

    // Before and after signs are moved, octave lines among them: what then sounds in another octave is written in it.
    void RememberKeys();
    void RestoreOctaves();

    void Finish(); ///< After the pause: spells the notes, turns the stems and ties the pieces of each note.

private:
    struct NewChord
    {
        CStemChunk* stem;
        std::vector<std::pair<const CMidiNote*, CNoteChunk*>> heads;
    };

    struct NewNumber
    {
        const CMidiNote* note;
        const CTabulatureStemChunk* stem;
        int32_t id; ///< Another one may have taken its last string since.
    };

    CVerticalEventChunk* FindEvent(rhythm::Time time) const; ///< Null when none begins there.
    CVerticalEventChunk& GetOrInsertEvent(rhythm::Time time);
    CDurationChunk* WritePiece(int voice, const rhythm::Piece& piece, const Notes& notes);
    void WriteHeads(CStemChunk& stem, const Notes& notes);
    void WriteNumbers(CTabulatureStemChunk& stem, const Notes& notes);
    int KeyOf(const CMidiNote& note) const;
    OldNotation* FindOldNotation(const CMidiNote& note) const;
    BarSpelling::Notes CollectHarmony(const CMidiSystem* bar) const;
    void SpellNotes();
    void PartSemitones(const NewChord& chord);
    void LinkPiece(const CMidiNote& note, CNoteBaseChunk& written);
    void CopyNotationFromPartner(const CMidiNote& note, CNoteChunk& head, bool isFirstPiece);

    CEditTransaction& transaction;
    const CMidiMeasure& source;
    CMeasure& measure;
    NotationLinks& links;
    const int transposition;
    rhythm::Time length;
    std::map<rhythm::Time, CVerticalEventChunk*> events; ///< Without those of grace notes.
    std::map<rhythm::Time, const CMeasureChunk*> clefs;  ///< Those within the measure.
    std::vector<NewChord> newChords;
    std::vector<NewNumber> newNumbers;
    std::unordered_map<const CNoteChunk*, int> wantedKeys;
    std::unordered_map<int32_t, int> keysBeforeSigns; ///< By the ids of all notes.
};

} // namespace vx
