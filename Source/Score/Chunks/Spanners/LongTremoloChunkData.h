#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

class CStemChunk;

/// Two chords played in turns. It has no markers: it hangs on its stems, which know it.
class CLongTremoloChunkData : public CLongChunkData
{
public:
    explicit CLongTremoloChunkData(int32_t id) : CLongChunkData(tags::Tremolo, id) {}
    ~CLongTremoloChunkData() override;

    /// Returns null while it is being made, or after its stem was removed.
    CStemChunk* GetFirstStem() const { return firstStem; }
    CStemChunk* GetSecondStem() const { return secondStem; }
    void AddStem(CStemChunk& stem);
    void RemoveStem(CStemChunk& stem);

    /// Returns null when one of the stems has a tremolo already.
    static CLongTremoloChunkData* CreateWithUndo(CEditTransaction& transaction, CStemChunk& first, CStemChunk& second);

    bool IsStemDown() const; ///< As its first stem is.
    int GetStrokes() const { return strokes; }
    static constexpr int Strokes = 2; ///< The number of its property.
    int32_t GetProperty(int which) const override { return which == Strokes ? strokes : 0; }
    void SetProperty(int which, int32_t value) override;

    bool IsHidden() const override; ///< With either stem.
    bool AssociateChunk(CChunk& stem) override;
    bool DeassociateChunk(CChunk& stem) override;
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    ScoreObjectList GetAnchors() const override;
    int GetVoice() const override;

    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void AfterLoad(ScoreObjectList& removed) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    CStemChunk* firstStem = nullptr;
    CStemChunk* secondStem = nullptr;
    uint8_t strokes = 1;
};

} // namespace vx
