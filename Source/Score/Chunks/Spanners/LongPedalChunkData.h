#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

class CLongPedalStepChunk;

/// How long the damper pedal is held. Its markers are pedal steps: the first one presses the pedal, those between
/// change it, the last one lets it go.
class CLongPedalChunkData : public CLongChunkData
{
public:
    enum Kind : int32_t
    {
        Ramp = 7,
        Bracket = 8
    };

    explicit CLongPedalChunkData(int32_t id, Kind kind = Bracket) : CLongChunkData(tags::PedalLine, id), kind(kind) {}
    ~CLongPedalChunkData() override;

    /// The steps are in their order. Their measures own them.
    const std::vector<CLongChunkEnd*>& GetSteps() const { return steps; }
    void AttachMarker(CLongChunkEnd& step) override;
    void DetachMarker(CLongChunkEnd& step) override;

    int32_t GetKind() const override { return kind; }
    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }
    int32_t GetHookHeight() const { return hookHeight; }
    static constexpr int HookHeight = 0; ///< The number of its property.
    int32_t GetProperty(int which) const override { return which == HookHeight ? hookHeight : 0; }
    void SetProperty(int which, int32_t value) override { hookHeight = which == HookHeight ? value : hookHeight; }

    // Edits: Edits/SpannerKindEdits.cpp
    static CLongPedalChunkData& CreateWithUndo(CEditTransaction& transaction, Kind kind, MeasurePosition first,
                                               MeasurePosition last);
    CLongPedalStepChunk& InsertStepWithUndo(CEditTransaction& transaction, MeasurePosition place);
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;

    ScoreObjectList GetAnchors() const override;
    bool AssociateChunk(CChunk& step) override;
    bool DeassociateChunk(CChunk& step) override;
    void RebuildPieces() override;
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    void SortSteps();

    std::vector<CLongChunkEnd*> steps;
    int32_t kind;
    int32_t height = HeightAt(-16);
    int32_t hookHeight = 9 * HeightOfStep;
};

} // namespace vx
