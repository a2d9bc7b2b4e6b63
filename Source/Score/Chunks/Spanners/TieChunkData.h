#pragma once

#include "Score/Chunks/Spanners/ArcChunkData.h"

#include <atomic>

namespace vx {

class CNoteBaseChunk;

/// Two notes of the same pitch that sound as one, on a tablature two equal numbers on one string. It has no markers: it
/// hangs on its notes, which know it.
class CTieChunkData : public CArcChunkData
{
public:
    explicit CTieChunkData(int32_t id) : CArcChunkData(tags::Tie, id) {}
    ~CTieChunkData() override;

    /// Returns null while it is being made, or after its note was removed.
    CNoteBaseChunk* GetStartNote() const { return startNote; }
    CNoteBaseChunk* GetEndNote() const { return endNote; }
    /// Returns the note where its chain of ties begins, without walking the whole chain each time. The tie must have
    /// its start note.
    const CNoteBaseChunk& GetFirstOfChain() const;
    int32_t GetStartPosition() const; ///< the note position of its first note, which must be there
    int32_t GetEndPosition() const;
    void AddNote(CNoteBaseChunk& note);    ///< The first note begins the tie, the next one ends it.
    void SetEndNote(CNoteBaseChunk& note); ///< Also without a start, as for a tie that comes from the page before.
    void RemoveNote(CNoteBaseChunk& note);
    bool IsBelow() const { return below; }
    bool IsSamePitch() const; ///< Whether both notes are there, on the same position.
    /// Returns how far the control points of an arc of this length lie from its ends, as a height: below 0 downwards.
    int32_t ArcHeight(int32_t staffSpace, int32_t length) const;
    bool IsHidden() const override; ///< Also with one of its notes, and between numbers that no longer sound alike.

    enum Property
    {
        Below = 1
    };
    int32_t GetProperty(int which) const override { return which == Below && below; }
    void SetProperty(int which, int32_t value) override;
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    /// Deletes it as somebody does who finds it wrong. The note that it held may have been why its measure was in
    /// doubt.
    void EraseWithUndo(CEditTransaction& transaction);
    bool AssociateChunk(CChunk& note) override;
    bool DeassociateChunk(CChunk& note) override;

    ScoreObjectList GetAnchors() const override;
    bool JoinsNeighbours() const override { return true; }
    int GetVoice() const override;

    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void AfterLoad(ScoreObjectList& removed) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override; ///< See Drawing/ArcDrawing.cpp.
    void WriteBody(CEnfOutStream& stream) const override;

private:
    void ForgetFirstOfChain();

    CNoteBaseChunk* startNote = nullptr;
    CNoteBaseChunk* endNote = nullptr;
    /// Null until somebody asks, which pages that are drawn side by side may do at once. When a tie knows it, so do all
    /// earlier ties of the chain.
    mutable std::atomic<const CNoteBaseChunk*> firstOfChain = nullptr;
    bool below = true;
};

} // namespace vx
