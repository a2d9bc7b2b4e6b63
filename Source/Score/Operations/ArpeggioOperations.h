#pragma once

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"

#include <utility>

namespace vx {

/// The arpeggio of an event. Part it from its partners before it is deleted.
struct ArpeggioPlace
{
    using Object = CArpeggioChunk;

    ScoreIdPath event;
    int32_t id;
    int32_t kind;

    static ArpeggioPlace Of(const CArpeggioChunk& arpeggio);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpArpeggioIns = InsertOperation<ArpeggioPlace>;
using COpArpeggioDel = DeleteOperation<ArpeggioPlace>;

/// Its top and its bottom.
struct ArpeggioRangeSetting : ScoreSetting<CArpeggioChunk, std::pair<int32_t, int32_t>>
{
    static constexpr bool Merges = true;

    Value Get(const CArpeggioChunk& arpeggio) const { return {arpeggio.GetTop(), arpeggio.GetBottom()}; }
    void Set(CArpeggioChunk& arpeggio, const Value& range) const { arpeggio.SetRange(range.first, range.second); }
};
using COpArpeggioChangePitches = ValueOperation<ArpeggioRangeSetting>;

struct ArpeggioSpreadSetting : ScoreSetting<CArpeggioChunk, uint8_t>
{
    uint8_t Get(const CArpeggioChunk& arpeggio) const { return arpeggio.GetSpread(); }
    void Set(CArpeggioChunk& arpeggio, uint8_t spread) const { arpeggio.SetSpread(spread); }
};
using COpArpeggioProperty = ValueOperation<ArpeggioSpreadSetting>;

/// Links two arpeggios to one line, or parts them. Fails to link one that has another partner on that side.
class COpArpeggioConnect : public CScoreAtomOperation
{
public:
    COpArpeggioConnect(const CArpeggioChunk& upper, const CArpeggioChunk& lower, bool connect)
        : COpArpeggioConnect(ScoreIdPath::To(upper), ScoreIdPath::To(lower), connect)
    {}
    COpArpeggioConnect(const ScoreIdPath& upper, const ScoreIdPath& lower, bool connect)
        : upperPath(upper), lowerPath(lower), connect(connect)
    {}

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    const ScoreIdPath upperPath;
    const ScoreIdPath lowerPath;
    const bool connect;
};

} // namespace vx
