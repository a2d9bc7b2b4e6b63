#pragma once

#include "Score/Chords/ChordDiagrams.h"
#include "Score/Edits/OrnamentNotes.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CGuitarChordChunk;
class CMeasure;
class CNoteChunk;
class CStaff;
class CStemChunk;
class CSystem;
class CTabulatureStemChunk;
class CTextChunk;

struct TransposeOptions
{
    enum ChangeKind : int32_t
    {
        Clef,
        Key,
        Pitch,
        Instrument
    };
    static constexpr int AllVoices = -1;

    ChangeKind changeKind = Key;
    int clef = 1; ///< A CClefChunk::Kind. The notes keep their sound, but for the octaves.
    int octaves = 0;
    int keyChange = 0; ///< So many sharps more, in every key of the range.
    MoveNotes moveNotes = MoveNotes::Closest;
    /// For a pitch, whose key stays, and for an instrument on which the music is written so much higher.
    int semitones = 0;

    int voice = AllVoices;
    SpellingStrategy strategy = SpellingStrategy::KeepLineSpace;
    bool adjustStems = true;
    bool moveRests = false;
    bool transposeSymbols = true; ///< The names of chord symbols follow a change of key or pitch.
};

/// Returns the key of a measure; for a tablature or percussion, which have none, that of the nearest staff with one.
int FindKeyOfMusic(const CMeasure& measure);

/// Changes the clef, the key or the pitch of some measures of a part. Percussion stays as it is.
///
/// It first works out how every note of their bars is to be written, because what a note sounds depends on all that
/// stands before it. Tied notes follow the first of their chain, also beyond the range; other notes keep their sound.
class TransposeJob
{
public:
    TransposeJob(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                 const TransposeOptions& options);

    bool ChangesAnything() const; ///< Ask before the first stage.
    /// To be run in their order, within one step. The job must outlive them.
    std::vector<std::function<void()>> GetStages();
    void RunBeforeLayout(); ///< All at once, in a score that is still to be laid out.

    bool HasFailed() const { return failed; }          ///< Some notes were too high or too low, and have stayed.
    bool LeavesOctave() const { return leavesOctave; } ///< Some sound in another one, where strings can't reach theirs.
    const std::vector<CGuitarChordChunk*>& GetRenamedChords() const { return renamedChords; } ///< They need diagrams.

private:
    struct NoteChange
    {
        CNoteChunk* note;
        int32_t position;
        uint8_t accidental;
        int alteration; ///< Of no meaning for a note that a tie leads to.
    };
    struct BarPlan
    {
        const CSystem* bar;
        std::vector<NoteChange> notes;
    };

    /// Numbers of a tablature that slurs and ties join on one string, by their ids in their chords.
    using StringLine = std::vector<std::pair<CTabulatureStemChunk*, int32_t>>;

    bool Covers(const CMeasure& measure) const { return covered.count(&measure) != 0; }
    bool CoversVoice(int voice) const { return options.voice == TransposeOptions::AllVoices || options.voice == voice; }
    int GetNewKey(const CMeasure& measure) const;
    bool FollowsOtherInstrument(const CMeasure& measure) const;
    const CMeasure* FindFirstWithKey() const;
    TransposeInterval GetInterval(const CMeasure& measure) const;
    TransposeInterval GetIntervalOfKeyChange(int fromKey, int toKey) const;
    int32_t GetNewPosition(const CMeasure& shownIn, int32_t eventPosition, int32_t position, int steps) const;

    BarPlan PlanBar(const CSystem& bar);
    NoteChange PlanNote(CNoteChunk& note, const CMeasure& shownIn, PitchState& state);
    static void ShieldFromAccidental(std::vector<NoteChange>& earlier, const NoteChange& added);

    void ChangeBar(const BarPlan& plan);
    void ChangeOtherChunks(CMeasure& measure);
    void ChangeChordSymbol(CGuitarChordChunk& symbol, const CMeasure& measure);
    const ChordDiagrams& GetDiagrams(); ///< which are read when the first symbol needs them
    void ChangeChordInWords(CTextChunk& text, const CMeasure& measure);
    void ChangeKeys();
    void ChangeClefs();
    void CollectOrnaments(const CMeasure& measure);
    void CollectStringLines(const CStaff& staff);
    void KeepLinesOnStrings();
    void AdjustStems(const CMeasure& measure);
    std::vector<CSystem*> CollectBarsBehindRange() const;
    void SpaceAnew();

    CEditTransaction& transaction;
    const TransposeOptions options;
    std::vector<CMeasure*> measures; ///< Bar by bar.
    std::unordered_set<const CMeasure*> covered;
    bool isLaidOut = true;
    std::vector<BarPlan> plans;
    struct NoteBeforeTie
    {
        int formerStep;
        int step;
    };
    std::unordered_map<const CNoteChunk*, NoteBeforeTie> stepsOfTiedNotes; ///< For those that are not planned yet.
    OrnamentNotes ornaments;
    std::vector<StringLine> stringLines;
    std::vector<CGuitarChordChunk*> renamedChords;
    std::optional<ChordDiagrams> diagrams;
    std::optional<PageRefill> pages; ///< from the first stage on
    bool failed = false;
    bool leavesOctave = false;
};

} // namespace vx
