#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/RecogRect.h"

#include <optional>

namespace vx {

class CDurationChunk;
class CMeasure;
class CTieChunkData;
class CVerticalEventChunk;

/// One end of a tie or slur that was recognised on a page image.
struct ArcEnd
{
    CPoint point;
    bool isStart = false;
    bool belowNotes = false;
};

/// A note of a chord: a head on the staff, or a fret number. Its stem owns it.
class CNoteBaseChunk : public CChunk
{
public:
    static constexpr int32_t DefaultVelocity = 85;

    using CChunk::CChunk;
    ~CNoteBaseChunk() override;

    // Where it stands; null while it is at no stem
    CDurationChunk* GetStem() const { return stem; }
    void SetStem(CDurationChunk* newStem) { stem = newStem; } ///< Only the stem calls this.
    CVerticalEventChunk* GetVerticalEvent() const;
    CMeasure* GetMeasure() const;
    bool IsGrace() const;

    // How it sounds
    virtual int GetMidiKey() const { return storedKey; }
    int GetStoredKey() const { return storedKey; } ///< As its record had it: a copy lacks the notes around it.
    virtual void StorePitch() { storedKey = uint8_t(GetMidiKey()); } ///< Before it is copied within its own score.
    int32_t GetVelocity() const; ///< As it is played, under the dynamic mark in force.
    int32_t GetStoredVelocity() const { return velocity; }
    void SetStoredVelocity(int32_t value);

    // Ties. Only they call the setters.
    CTieChunkData* GetIncomingTie() const { return incomingTie; }
    CTieChunkData* GetOutgoingTie() const { return outgoingTie; }
    void SetIncomingTie(CTieChunkData* tie) { incomingTie = tie; }
    void SetOutgoingTie(CTieChunkData* tie) { outgoingTie = tie; }
    virtual CNoteBaseChunk* GetNextTiedNote() const; ///< that sounds as one with it
    virtual CNoteBaseChunk* GetPrevTiedNote() const;

    /// Numbered values, for operations. One that a kind of note lacks reads as 0.
    enum Param
    {
        AccidentalParam = 0,
        PositionParam = 2,
        VelocityParam = 3, ///< The stored one.
        HeadKindParam = 4,
        FretParam = 5,
        StringParam = 6
    };
    virtual int32_t GetParam(Param param) const;
    virtual void SetParam(Param param, int32_t value);

    const RecogRect& GetRecogRect() const { return recogRect; }
    void SetRecogRect(const RecogRect& place) { recogRect = place; }
    /// Returns the squared distance from the head when the arc may begin or end at it, and nothing otherwise.
    std::optional<int64_t> IsNearRecognisedPoint(const ArcEnd& end) const;

    // Edits: Edits/NoteEdits.cpp
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    void SetVelocityWithUndo(CEditTransaction& transaction, int32_t value);
    /// Stores the velocity that is played as the given one under the dynamic mark in force.
    void SetRelativeVelocityWithUndo(CEditTransaction& transaction, int32_t played);
    virtual void SetMidiKeyWithUndo(CEditTransaction&, int /*key*/) {}
    /// Returns null when one of the notes is tied on that side already, or when the target is no later note.
    CTieChunkData* CreateTieTo(CEditTransaction& transaction, CNoteBaseChunk& target, bool hidden, bool below);

    bool IsHighlighted() const override;
    bool IsHidden() const override; ///< A note is hidden with its stem.
    int GetVoice() const override;

protected:
    uint8_t velocity = DefaultVelocity;
    uint8_t storedKey = 0;
    RecogRect recogRect;

private:
    int32_t GetDynamicVelocity() const;

    CDurationChunk* stem = nullptr;
    CTieChunkData* incomingTie = nullptr;
    CTieChunkData* outgoingTie = nullptr;
};

} // namespace vx
