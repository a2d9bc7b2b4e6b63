#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

class CDurationChunk;

/// A beam. It has no markers: it hangs on its stems, which know it.
class CBeamChunkData : public CLongChunkData
{
public:
    static constexpr int32_t NewHeight = HeightAt(16);

    explicit CBeamChunkData(int32_t id) : CLongChunkData(tags::Beam, id) {}
    ~CBeamChunkData() override;

    const std::vector<CDurationChunk*>& GetStems() const { return stems; } ///< in their order
    void AddStem(CDurationChunk& stem);                                    ///< it leaves the beam that it had
    void RemoveStem(CDurationChunk& stem);

    // Heights of its ends, on the same staff
    int32_t GetStartPitch() const { return startHeight; }
    int32_t GetEndPitch() const { return endHeight; }
    void SetPitches(int32_t start, int32_t end);

    ScoreObjectList GetAnchors() const override;
    int GetVoice() const override;

    bool UpdateMarked() override; ///< with two marked stems
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

private:
    std::vector<CDurationChunk*> stems;
    int32_t startHeight = NewHeight;
    int32_t endHeight = NewHeight;
};

} // namespace vx
