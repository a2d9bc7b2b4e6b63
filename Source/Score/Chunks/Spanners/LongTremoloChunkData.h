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

    CStemChunk* GetFirstStem() const { return firstStem; } ///< null only while it is being made
    CStemChunk* GetSecondStem() const { return secondStem; }
    void AddStem(CStemChunk& stem);
    void RemoveStem(CStemChunk& stem);

    int GetStrokes() const { return strokes; }
    ScoreObjectList GetAnchors() const override;
    int GetVoice() const override;

    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void AfterLoad(ScoreObjectList& removed) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

private:
    CStemChunk* firstStem = nullptr;
    CStemChunk* secondStem = nullptr;
    uint8_t strokes = 1;
};

} // namespace vx
