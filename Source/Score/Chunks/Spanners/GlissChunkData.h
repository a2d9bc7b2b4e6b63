#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

class CNoteChunk;

/// A slide from one note to another. It has no markers: it hangs on its notes, which know it.
class CGlissChunkData : public CLongChunkData
{
public:
    explicit CGlissChunkData(int32_t id) : CLongChunkData(tags::Glissando, id) {}
    ~CGlissChunkData() override;

    /// Returns null while it is being made, or after its note was removed.
    CNoteChunk* GetStartNote() const { return startNote; }
    CNoteChunk* GetEndNote() const { return endNote; }
    void AddNote(CNoteChunk& note); ///< The first note begins the slide, the next one ends it.
    void RemoveNote(CNoteChunk& note);

    ScoreObjectList GetAnchors() const override;
    bool JoinsNeighbours() const override { return true; }
    bool AssociateChunk(CChunk& note) override;
    bool DeassociateChunk(CChunk& note) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void AfterLoad(ScoreObjectList& removed) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    CNoteChunk* startNote = nullptr;
    CNoteChunk* endNote = nullptr;
};

} // namespace vx
