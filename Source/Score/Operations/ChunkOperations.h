#pragma once

#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"

#include <vector>

namespace vx {

/// An element of a measure.
struct ChunkPlace
{
    using Object = CMeasureChunk;

    ScoreIdPath measure;
    RecordTag tag;
    int32_t id;
    int32_t position;
    size_t index;     ///< The index in the measure's list at which it is restored.
    int32_t kind = 0; ///< Only for a new one: see InsertChunk.

    static ChunkPlace Of(const CMeasureChunk& chunk);
    bool Create(CScore& score) const; ///< Returns false for a tag that is no element of a measure.
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpMeasureChunkIns = InsertOperation<ChunkPlace>;
using COpMeasureChunkDel = DeleteOperation<ChunkPlace>;

/// Inserts a new element and returns it; null for a tag that is no measure's element. Kinds that get their first values
/// from a number, such as dynamic marks and meta events, take that too.
CMeasureChunk* InsertChunk(CEditTransaction& transaction, CMeasure& measure, RecordTag tag, int32_t position,
                           int32_t kind = 0);
/// Inserts an element with all the stored values of the model, which may belong to any score or to none. Not for
/// elements that own others or hang on them: vertical events, markers and pedal steps.
CMeasureChunk* InsertCopyOfChunk(CEditTransaction& transaction, CMeasure& measure, const CMeasureChunk& model,
                                 int32_t position);

/// A spanner without its markers.
struct SpannerPlace
{
    using Object = CLongChunkData;

    ScoreIdPath staff;
    int32_t id;
    size_t index;                          ///< Its index in the staff's list.
    std::vector<ScoreIdPath> anchors = {}; ///< What a restored spanner is bound to again.

    static SpannerPlace Of(const CLongChunkData& spanner);
    bool Create(CScore&) const { return false; } ///< COpLongChunkCreate makes new spanners.
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpLongChunkDel = DeleteOperation<SpannerPlace>;

/// Moves an element to another position, or into another measure.
class COpMeasureChunkMove : public CScoreAtomOperation
{
public:
    COpMeasureChunkMove(const CMeasureChunk& chunk, int32_t position);
    COpMeasureChunkMove(const CMeasureChunk& chunk, const CMeasure& target, int32_t position);

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;
    std::optional<size_t> GetMergeKey() const override;
    bool Merge(const CAtomOperation& later) override;

private:
    struct Place
    {
        ScoreIdPath measure;
        int32_t position;
        size_t inList; ///< The index, which orders elements that have the same position.
    };

    COpMeasureChunkMove(int32_t chunkId, Place from, Place to);

    int32_t chunkId;
    Place from;
    Place to;
};

struct ChunkHiddenSetting : ScoreSetting<CMeasureChunk, bool>
{
    bool Get(const CMeasureChunk& chunk) const { return chunk.IsHidden(); }
    void Set(CMeasureChunk& chunk, bool hidden) const { chunk.SetHidden(hidden); }
};
using COpHideChunk = ValueOperation<ChunkHiddenSetting>;

struct ChunkPitchSetting : ScoreSetting<CMeasureSimplePosChunk, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CMeasureSimplePosChunk& chunk) const { return chunk.GetPitch(); }
    void Set(CMeasureSimplePosChunk& chunk, int32_t height) const { chunk.SetPitch(height); }
};
using COpMeasureChunkSimplePosPitch = ValueOperation<ChunkPitchSetting>;

struct ChunkNameSetting : ScoreSetting<CSimpleMeasureChunk, CString>
{
    CString Get(const CSimpleMeasureChunk& chunk) const { return chunk.GetName(); }
    void Set(CSimpleMeasureChunk& chunk, const CString& text) const { chunk.SetName(text); }
};
using COpMeasureChunkSetUncommonName = ValueOperation<ChunkNameSetting>;

} // namespace vx
