#pragma once

#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/ScoreUnits.h"

#include <optional>
#include <vector>

namespace vx {

class CGlissChunkData;
class CStemChunk;
class CTieChunkData;
class HitItemList;

/// A note head. Only its place and its accidental are its own: what it sounds follows from clef, key, the accidentals
/// before it, ties and octave lines, and is worked out whenever somebody asks.
class CNoteChunk : public CNoteBaseChunk
{
public:
    enum Accidental : uint8_t
    {
        NoAccidental = 0,
        Editorial = 0x02,     ///< Added to one that an editor has put in parentheses, but which changes the note.
        InParentheses = 0x04, ///< Added to another one, which then does not change the note.
        Natural = 0x08,
        Flat = 0x20,
        DoubleFlat = 0x30,
        Sharp = 0x80,
        DoubleSharp = 0xC0
    };
    static constexpr uint8_t LastHeadKind = 5;

    explicit CNoteChunk(int32_t id, int32_t position = NotePositionAt(4), uint8_t accidental = NoAccidental)
        : CNoteBaseChunk(tags::Note, id), position(LimitNotePosition(position)), accidental(accidental)
    {}
    ~CNoteChunk() override;

    CStemChunk* GetStem() const;
    int32_t GetPosition() const { return position; } ///< A note position, see ScoreUnits.h.
    uint8_t GetAccidental() const { return accidental; }
    uint8_t GetHeadKind() const { return headKind; } ///< 0 is the usual head.
    bool IsInArpeggio() const;

    // Its pitch: NotePitch.cpp

    int GetMidiKey() const override; ///< That of the first note of its chain of ties.
    /// Returns the key that a note would have in its place at another position, with another accidental.
    int ComputeMidiKey(int32_t otherPosition, uint8_t otherAccidental) const;
    int32_t ComputeDiatonicStep() const; ///< Middle C is 35.
    int ComputeAlteration() const;       ///< In semitones.
    /// Whether a tie leads here on the same step. Then its alteration holds here too, which no key changes. A D sharp
    /// may also go on as an E flat, and that one has an alteration of its own.
    bool KeepsNameOfTie() const;
    /// False where the next one has an accidental that makes another pitch of it: then no tie joins them.
    bool KeepsPitchInto(const CNoteChunk& next) const;
    /// Returns the semitones that an accidental stands for; nothing for one that leaves the note as it is.
    static std::optional<int> AlterationOf(uint8_t code);
    static uint8_t AccidentalOf(int alteration); ///< Of -2 to 2 semitones.
    /// Returns an accidental without the parentheses that it may have.
    static constexpr uint8_t SignOf(int code) { return static_cast<uint8_t>(code & ~(Editorial | InParentheses)); }
    // As its record had them: a copy lacks the notes around it.
    int32_t GetStoredDiatonicStep() const { return storedStep; }
    int GetStoredAlteration() const { return storedAlteration; }
    void StorePitch() override;

    // Its place in the chord, in quarters of a head's width from the event. The stem and the event set it.

    bool IsLeftOfStem() const { return leftOfStem; }
    void SetLeftOfStem(bool left) { leftOfStem = left; }
    int32_t GetColumn() const;                             ///< The left edge of the head.
    int32_t GetAccidentalX() const { return accidentalX; } ///< The right edge of the accidental.
    void SetAccidentalX(int32_t x) { accidentalX = x; }
    struct AccidentalExtents
    {
        int above = 0; ///< In steps from the note.
        int below = 0;
        int width = 0; ///< 0 when no accidental is shown.
    };
    AccidentalExtents GetAccidentalExtents() const;

    // What ends at the note and what begins there. Only glissandi call the setters.

    CGlissChunkData* GetIncomingGlissando() const { return incomingGlissando; }
    CGlissChunkData* GetOutgoingGlissando() const { return outgoingGlissando; }
    void SetIncomingGlissando(CGlissChunkData* glissando) { incomingGlissando = glissando; }
    void SetOutgoingGlissando(CGlissChunkData* glissando) { outgoingGlissando = glissando; }
    CNoteChunk* GetNextTiedNote() const override;
    CNoteChunk* GetPrevTiedNote() const override;
    std::vector<CNoteChunk*> CollectTiedChain(); ///< From its first note to its last; at least this one.

    // The notes that a new tie or glissando could join it with; null when there is none
    CNoteChunk* FindTieTarget() const;
    CNoteChunk* FindTieSource() const;
    CNoteChunk* FindGlissTarget() const;
    bool CanTie() const; ///< to a note that sounds the same

    // Edits: Edits/NoteEdits.cpp

    /// The end of a beam at the note moves with it, and so do the notes tied to it unless it goes alone.
    void SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition, bool alone = false);
    void SetAccidentalWithUndo(CEditTransaction& transaction, uint8_t code);
    /// Writes the accidental that makes it sound so many semitones, -2 to 2, above the note without accidentals, or
    /// none when that is in force already.
    void SetAlterationWithUndo(CEditTransaction& transaction, int alteration);
    void SetHeadKindWithUndo(CEditTransaction& transaction, uint8_t kind);
    /// Writes the key as the key signature suggests. Other notes of the measure keep their sound, by new accidentals.
    void SetMidiKeyWithUndo(CEditTransaction& transaction, int key) override;
    /// The same without regard to other notes, or with the name that is given.
    void SpellFromMidiKey(CEditTransaction& transaction, int key, std::optional<SpelledPitch> name = std::nullopt);
    void ChangeStemWithUndo(CEditTransaction& transaction, CStemChunk& target);

    // These return null when one of the notes is tied on that side already, or when there is no later note to tie to.
    CTieChunkData* TieToNext(CEditTransaction& transaction, CNoteChunk& target, bool hidden); ///< Chooses the side.
    CTieChunkData* TieToNextWithUndo(CEditTransaction& transaction, bool hidden);
    bool TiesBelow() const; ///< The side that it chooses: in a chord away from the other notes, or else from the staff.
    CTieChunkData* TieToTargetWithUndo(CEditTransaction& transaction, bool hidden, bool below);
    CGlissChunkData* AddGlissando(CEditTransaction& transaction);
    /// The target must be a later note of the staff.
    CGlissChunkData* AddGlissandoTo(CEditTransaction& transaction, CNoteChunk& target);

    /// Its ties and glissandi go with it. The stem stays, even without notes.
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;

    // On the page: Drawing/ChordDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit); ///< x is the left edge of the bar.
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;

    // The palettes: ChordCommands.cpp
    uint32_t GetCommandId() const override;
    uint32_t GetCommandIdAt(const HitItem& item) const override;
    uint32_t GetBeamCommandId(const HitItem& item) const override;
    uint32_t GetStemCommandId(const HitItem& item) const override;
    uint32_t GetDotsCommandId(const HitItem& item) const override;
    uint32_t GetNoteHeadCommandId(const HitItem& item) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    int32_t GetParam(Param param) const override;
    void SetParam(Param param, int32_t value) override;
    bool GetSelectionState() const override { return false; } ///< Dragging a selected note moves the others itself.
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    static constexpr int32_t HeadHandle = 6;

    const CNoteChunk& GetFirstOfChain() const;
    int GetMidiKeyWith(int alteration) const; ///< The same as GetMidiKey, where the alteration is known.
    /// Without an alteration it finds the one in force.
    int FindMidiKey(int32_t otherPosition, std::optional<int> alteration) const;
    int32_t GetAccidentalRight(int32_t unit) const;

    int32_t position;
    uint8_t accidental;
    uint8_t headKind = 0;
    int8_t storedStep = 0;
    int8_t storedAlteration = 0;
    bool leftOfStem = true;
    int32_t accidentalX = 0;
    CGlissChunkData* incomingGlissando = nullptr;
    CGlissChunkData* outgoingGlissando = nullptr;
};

CNoteChunk& InsertNote(CEditTransaction& transaction, CStemChunk& stem, int32_t notePosition);

} // namespace vx
