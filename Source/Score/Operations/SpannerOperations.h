#pragma once

#include "Score/Chunks/Spanners/ArcChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Operations/ValueOperation.h"

#include <utility>

namespace vx {

// Spanners and their markers are deleted like everything else, with their records kept: see ChunkOperations.h.

/// An operation that does something one way, and whose inverse is a copy of it that does it the other way.
template <class Operation>
class TwoWayOperation : public CScoreAtomOperation
{
public:
    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        auto inverse = std::make_unique<Operation>(static_cast<const Operation&>(*this));
        inverse->forward = !forward;
        return inverse;
    }

protected:
    TwoWayOperation() = default;
    TwoWayOperation(const TwoWayOperation& other) : CScoreAtomOperation(), forward(other.forward) {}

    bool forward = true;
};

/// Makes a spanner without ends. Fails for a tag that is no spanner's.
class COpLongChunkCreate : public TwoWayOperation<COpLongChunkCreate>
{
public:
    COpLongChunkCreate(const CStaff& staff, RecordTag tag, int32_t id, int32_t kind)
        : staff(ScoreIdPath::To(staff)), tag(tag), id(id), kind(kind)
    {}
    bool Execute() override;

private:
    ScoreIdPath staff;
    RecordTag tag;
    int32_t id;
    int32_t kind;
};

/// Makes a marker, or a step of a pedal line, and hands it to its spanner.
class COpLongChunkEndCreate : public TwoWayOperation<COpLongChunkEndCreate>
{
public:
    COpLongChunkEndCreate(const CLongChunkData& spanner, const CMeasure& measure, RecordTag tag, int32_t id,
                          int32_t position)
        : spanner(ScoreIdPath::To(spanner)), measure(ScoreIdPath::To(measure)), tag(tag), id(id), position(position)
    {}
    bool Execute() override;

private:
    ScoreIdPath spanner;
    ScoreIdPath measure;
    RecordTag tag;
    int32_t id;
    int32_t position;
};

/// A stem, a note or a pedal step joins a spanner, or leaves it. Fails for kinds that take no such chunk.
class COpLongChunkAssociate : public TwoWayOperation<COpLongChunkAssociate>
{
public:
    COpLongChunkAssociate(const CLongChunkData& spanner, const CChunk& chunk, bool joins = true);
    bool Execute() override;

private:
    ScoreIdPath spanner;
    ScoreIdPath chunk;
};

class COpLongChunkChangeStaff : public TwoWayOperation<COpLongChunkChangeStaff>
{
public:
    COpLongChunkChangeStaff(const CLongChunkData& spanner, const CStaff& target);
    bool Execute() override;

private:
    int32_t id;
    ScoreIdPath from;
    ScoreIdPath to;
    size_t oldIndex; ///< in the list of the staff that it leaves
};

// Values

struct SpannerVoiceSetting : ScoreSetting<CLongChunkData, int>
{
    int Get(const CLongChunkData& spanner) const { return spanner.GetVoice(); }
    void Set(CLongChunkData& spanner, int voice) const
    {
        spanner.SetVoice(voice);
        spanner.Refresh();
    }
};
using COpLongChunkVoice = ValueOperation<SpannerVoiceSetting>;

struct SpannerPropertySetting : ScoreSetting<CLongChunkData, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CLongChunkData& spanner) const { return spanner.GetProperty(which); }
    void Set(CLongChunkData& spanner, int32_t value) const
    {
        spanner.SetProperty(which, value);
        spanner.Refresh();
    }
};
using COpLongChunkProperty = ValueOperation<SpannerPropertySetting>;

struct SpannerHeightSetting : ScoreSetting<CLongChunkData, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CLongChunkData& spanner) const { return spanner.GetBasePitch(); }
    void Set(CLongChunkData& spanner, int32_t height) const { spanner.SetBasePitch(height); }
};
using COpLongChunkBasePitchEx = ValueOperation<SpannerHeightSetting>;

struct SpannerNameSetting : ScoreSetting<CLongChunkData, CString>
{
    CString Get(const CLongChunkData& spanner) const { return spanner.GetName(); }
    void Set(CLongChunkData& spanner, const CString& text) const { spanner.SetName(text); }
};
using COpLongChunkUncommonName = ValueOperation<SpannerNameSetting>;

struct SpannerHiddenSetting : ScoreSetting<CLongChunkData, bool>
{
    /// The stored flag: a beam answers IsHidden with that of its first stem.
    bool Get(const CLongChunkData& spanner) const { return spanner.CLongChunkData::IsHidden(); }
    void Set(CLongChunkData& spanner, bool hidden) const
    {
        spanner.SetHidden(hidden);
        spanner.Refresh(); // A hairpin that only the other hand of a pianist shows counts from the notes there.
    }
};
using COpHideLongChunk = ValueOperation<SpannerHiddenSetting>;

struct ArcPointSetting : ScoreSetting<CArcChunkData, CPoint, size_t>
{
    static constexpr bool Merges = true;

    CPoint Get(const CArcChunkData& arc) const { return arc.GetPoints()[which]; }
    void Set(CArcChunkData& arc, CPoint point) const { arc.SetPoint(which, point); }
};
using COpArcChangePoint = ValueOperation<ArcPointSetting>;

/// Both heights at once, because an end that goes to another staff takes the other one along.
struct BeamHeightsSetting : ScoreSetting<CBeamChunkData, std::pair<int32_t, int32_t>>
{
    static constexpr bool Merges = true;

    Value Get(const CBeamChunkData& beam) const { return {beam.GetStartPitch(), beam.GetEndPitch()}; }
    void Set(CBeamChunkData& beam, const Value& heights) const { beam.SetPitches(heights.first, heights.second); }
};
using COpBeamPitchEx = ValueOperation<BeamHeightsSetting>;

} // namespace vx
