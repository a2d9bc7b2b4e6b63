#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/ShortList.h"
#include "Score/Chunks/Notes/VoiceList.h"
#include "Score/ScoreUnits.h"

#include <memory>
#include <optional>
#include <vector>

namespace vx {

class CLongTremoloChunkData;
class CNoteChunk;
enum class ArticulationKind;
struct ArcEnd;
struct NearestNote;
struct StemArticulations;

/// A chord: notes on one stem, with one duration. It owns its notes and has them from the lowest to the highest.
///
/// Its duration, dots, voice and beam, and all else that it shares with rests and tablatures, stand in DurationChunk.h.
class CStemChunk : public CDurationChunk
{
public:
    explicit CStemChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0);
    ~CStemChunk() override;

    // Notes: StemChunk.cpp. Those that look for one return null when there is none.

    const ShortList<CNoteChunk>& GetNotes() const { return notes; }
    CNoteChunk& AddNote(std::unique_ptr<CNoteChunk> note);
    std::unique_ptr<CNoteChunk> RemoveNote(CNoteChunk& note);
    void ResortNotes(); ///< A note calls this when its position or its accidental has changed.
    CNoteChunk* GetNote(size_t index) const;
    int IndexOfNote(const CNoteChunk& note) const; ///< Returns -1 for a note of another stem.
    CNoteChunk* FindNoteAt(int32_t notePosition) const;
    CNoteChunk* FindNoteByKey(int key) const;
    NearestNote FindNoteNear(const ArcEnd& end) const;
    bool HasTieOut() const;
    int GetOctaveShift() const; ///< By the octave lines over and under it.
    bool HasAccidentals() const { return hasAccidentals; }

    // Where the heads stand: left of a stem that points up and right of one that points down, unless a second pushes
    // them over.
    void SpreadHeads();
    static void SpreadHeads(const VoiceList<CStemChunk>& chords); ///< The stems of several voices are one line.
    bool HasLeftColumn() const { return hasLeftColumn; }
    int32_t GetHeadWidth(int32_t glyphUnit) const;
    /// Whether it is drawn close to the heads of another voice, a second above or on the same line. Its shift leaves a
    /// gap there. The placement of the voices sets this.
    void SetTouchesHeads(bool on) { touchesHeads = on; }
    /// Whether two chords with opposite stems overlap and look alike, so that one head may serve both.
    bool SharesHeadsWith(const CStemChunk& other) const;
    bool CanShareHeadWith(const CStemChunk& other) const;

    // The stem. Its lengths are heights: above 0 it goes up from the highest note, else down from the lowest one.

    int32_t GetStemLength() const; ///< As it is drawn: up to its beam, and 0 for whole notes.
    int32_t GetStoredLength() const { return stemLength; }
    /// Returns the length for a chord without a beam, above 0. Its flags stay clear of its heads.
    int32_t GetUsualLength() const;
    void SetStemLength(int32_t length);
    bool ShowsFlag() const { return GetDurationCode() >= duration::Eighth && !HasBeam(); }
    int32_t GetFlagTop() const; ///< The heights between which flags hang; 0 for values without flags.
    int32_t GetFlagBottom() const;
    int32_t GetMiddle() const { return (lowestNote + highestNote) / 2; } ///< A note position.

    // Marks, and the tremolo to the next chord

    const StemArticulations& GetArticulations() const { return *articulations; }
    void SetArticulations(const StemArticulations& marks);
    enum StemParam
    {
        StaccatoPercent = BaseParamCount,
        TenutoPercent,
        AccentPercent
    };

    CLongTremoloChunkData* GetTremoloData() const { return tremolo; }
    void SetTremoloData(CLongTremoloChunkData* data) { tremolo = data; } ///< Only the tremolo calls this.
    /// Returns the next chord of the voice when the two can be joined by a tremolo.
    CStemChunk* FindTremoloPartnerCandidate() const;

    // Edits: Edits/StemEdits.cpp

    void ChangeStemHeight(CEditTransaction& transaction, int32_t length);
    void FlipStem(CEditTransaction& transaction, bool force = false) override;
    /// Turns the stem round when its note has crossed the middle line.
    void FollowNoteAcrossMiddle(CEditTransaction& transaction, int32_t oldPosition, int32_t newPosition);
    /// Stems point down when their notes, or those of the whole beam, lie on or above the middle line on average. Only
    /// the first stem of a beam turns it.
    void TurnToUsualSide(CEditTransaction& transaction);
    /// Staves above 0 take the notes to the staff below, staves below 0 to the staff above.
    void TransposeWithUndo(CEditTransaction& transaction, int32_t steps, int staves = 0) override;
    /// Gives the lower half of an even number of notes a stem of its own, in a free voice.
    void SplitChord(CEditTransaction& transaction);
    /// Gives the kind to all heads, or to those that are written and sound like the model.
    void SetHeadKindOfMatching(CEditTransaction& transaction, const CNoteChunk* model, uint8_t kind);

    void ChangeStemArticulations(CEditTransaction& transaction, const StemArticulations& marks);
    void ApplyArticulationCommand(CEditTransaction& transaction, ArticulationKind kind, bool above);

    void JoinBeamNext(CEditTransaction& transaction);     ///< The stem begins a beam.
    void JoinBeamPrevious(CEditTransaction& transaction); ///< The stem ends a beam.
    void JoinBeamBoth(CEditTransaction& transaction);     ///< The beams of both neighbours become one.
    void ToggleHalfBeamDirection(CEditTransaction& transaction);

    void TieAllNotes(CEditTransaction& transaction, bool flip);
    void DeleteTies(CEditTransaction& transaction); ///< Those that begin at it.
    /// After chords came, went or moved beside it: its ties lead to its neighbours again, or go.
    void RelinkTies(CEditTransaction& transaction);
    void ReplaceSlurs(CEditTransaction& transaction); ///< Puts its slurs on the side of the heads.

    bool DeleteWithUndo(CEditTransaction& transaction) override;
    bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;

    // On the page: Drawing/ChordDrawing.cpp

    void AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit) override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    void DrawLedgerLines(ScoreDrawContext& context) const;
    struct DotPlaces
    {
        int32_t x; ///< of the first column, from the stem
        std::vector<int> positions;
    };
    DotPlaces FindDotPlaces(int32_t staffSpace) const;

    // The buttons of the palettes that show or change it: ChordCommands.cpp

    uint32_t GetCommandId() const override;
    uint32_t GetCommandIdAt(const HitItem& item) const override;
    uint32_t GetBeamCommandId(const HitItem& item) const override;
    uint32_t GetStemCommandId(const HitItem& item) const override;
    uint32_t GetDotsCommandId(const HitItem& item) const override;
    uint32_t GetNoteHeadCommandId(const HitItem& item) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    // What a chord answers for all kinds of durations, chunks and score objects: StemChunk.cpp

    uint8_t GetGraceKind() const override;
    int32_t GetParam(int param) const override;
    void SetParam(int param, int32_t value) override;
    bool HoldsNotes() const override { return true; }
    CNoteBaseChunk* GetFirstNote() const override;
    CNoteBaseChunk* GetLastNote() const override;
    CNoteBaseChunk* GetNextNote(const CNoteBaseChunk* after) const override;
    CDurationChunk* GetTiedStem(bool outgoing) const override;
    void RecalculateLayout() override;
    int32_t GetTopNotePosition() const override { return highestNote; }
    int32_t GetBottomNotePosition() const override { return lowestNote; }
    int32_t GetTop(bool withoutBeam = false) const override;
    int32_t GetBottom(bool withoutBeam = false) const override;
    int32_t GetNoteOverhang() const override;
    int32_t GetHeadOffset() const override;
    int32_t GetX(int32_t glyphUnit = -1) const override;
    bool IsStemDown() const override { return GetLengthToBeam() <= 0; }
    int32_t GetSignedLength() const override;
    int32_t GetStemEnd() const override { return EndOfLength(GetSignedLength()); }
    bool SetStemEnd(int32_t height) override;
    void SetBeam(CBeamChunkData* newBeam) override;
    CLongTremoloChunkData* GetTwoStemData() const override { return tremolo; }
    RecogRect GetRecogRect() const override;
    void ClearHighlight() override;

    bool IsNonEmpty() const override { return !notes.empty(); }
    CChunk* FindChild(int32_t id) const override;

    void Select() override;
    void Deselect() override;
    void SetMarked(bool on) override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override { RecalculateLayout(); }
    void CollectInto(ScoreObjectList& list) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
    void WriteTrailer(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        NoteIds = 1
    };
    static constexpr int32_t EndHandle = 5;
    static constexpr int32_t NoHeight = -1;

    void SortNotes();
    void FindColumns();
    int32_t GetLengthToBeam() const;
    int32_t EndOfLength(int32_t length) const;
    bool IsSlurredTo(const CDurationChunk& chord) const;
    void DrawVoiceLines(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags) const;

    // The small ones come first, so that they fill the room behind those of the base.
    bool hasAccidentals = false;
    bool hasLeftColumn = false;
    bool hasRightColumn = false;
    bool touchesHeads = false;
    const std::unique_ptr<StemArticulations>
        articulations; ///< Apart, so that a new mark rebuilds only who knows marks.
    ShortList<CNoteChunk> notes;
    int32_t lowestNote = NotePositionAt(4);
    int32_t highestNote = NotePositionAt(4);
    int32_t stemLength;
    int32_t beamHeight = NoHeight; ///< Where it meets its beam, once the beam has said so.
    CLongTremoloChunkData* tremolo = nullptr;
};

/// Returns the chord in the slot, or a new stem without notes in place of a rest or of nothing. Voice -1 stands for the
/// first free slot. Returns null when there is none, or when the slot holds the stem of a tablature.
CStemChunk* GetOrInsertStem(CEditTransaction& transaction, CVerticalEventChunk& event, int voice, int32_t durationCode);

/// Returns the chunk before or after this one in a voice, through all measures of the staff; null when there is none.
CDurationChunk* FindVoiceNeighbour(const CDurationChunk& chunk, int voice, bool forward);
/// Returns what begins in a voice at the moment at which the chunk ends, also in the next measure; null for nothing.
CDurationChunk* FindVoiceSuccessor(const CDurationChunk& chunk, int voice);

} // namespace vx
