/*
 * Takes a snapshot of the values that the layout writes into a part, and later either puts them
 * back or hands the changes to a transaction. The constructor walks first the bars, then the
 * staves with their measures and spanners, and sorts each value into the table of its kind. The
 * rows point to the objects themselves, so these must still exist when Restore or MakeUndoable
 * runs.
 */
#include "Score/Layout/LayoutValues.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

LayoutValues::LayoutValues(const CPart& part) : manager(part.GetSystemManager())
{
    for (const auto& bar : manager.GetSystems()) {
        // Makes four rows for a bar, one for each parameter, so that each is compared and written
        // by itself.
        Add<BarParamSetting>(*bar, CSystem::LineSpacing, CSystem::TopOffset, CSystem::LeftIndent, CSystem::RightIndent);
        for (const auto& jump : bar->GetStartBarline()->GetJumps())
            Add<JumpPositionSetting>(*jump, 0);
        for (const auto& jump : bar->GetEndBarline()->GetJumps()) {
            // Without this test, a barline between two bars would give each of its jumps two rows.
            if (bar->GetNextSystem() == nullptr) // It is the start of any other bar.
                Add<JumpPositionSetting>(*jump, 0);
        }
    }
    for (const auto& staff : manager.GetStaves()) {
        for (CMeasure* measure : staff->GetMeasures())
            AddMeasure(*measure);
        for (const auto& spanner : staff->GetSpanners())
            AddSpanner(*spanner);
    }
}

void LayoutValues::AddMeasure(CMeasure& measure)
{
    Add<MeasureParamSetting>(measure, CMeasure::SpaceAbove, CMeasure::SpaceBelow, CMeasure::LineSpacing,
                             CMeasure::BasePosition);
    for (const auto& chunk : measure.GetChunks()) {
        // The tag decides whether the static cast is valid. Other chunks are tried as signs, and
        // those that are none get no row.
        if (chunk->tag == tags::VerticalEvent)
            AddEvent(static_cast<const CVerticalEventChunk&>(*chunk));
        else if (auto* sign = dynamic_cast<CMeasureSimplePosChunk*>(chunk.get()))
            Add<ChunkPitchSetting>(*sign, 0);
    }
}

void LayoutValues::AddEvent(const CVerticalEventChunk& event)
{
    if (event.GetArpeggio() != nullptr)
        Add<ArpeggioRangeSetting>(*event.GetArpeggio(), 0);
    for (CDurationChunk* chunk : event.CollectVoices()) {
        if (chunk->tag == tags::Rest)
            Add<RestPositionSetting>(static_cast<CRestChunk&>(*chunk), 0);
        // A stem gets a row in two tables, as its length and its articulations can change
        // independently.
        if (chunk->tag == tags::Stem) {
            Add<StemLengthSetting>(static_cast<CStemChunk&>(*chunk), 0);
            Add<ArticulationSetting>(static_cast<CStemChunk&>(*chunk), 0);
        }
    }
}

void LayoutValues::AddSpanner(CLongChunkData& spanner)
{
    if (spanner.tag == tags::Beam)
        Add<BeamHeightsSetting>(static_cast<CBeamChunkData&>(spanner), 0);
    if (spanner.tag == tags::Tuplet)
        Add<TupletHeightSetting>(static_cast<CTupletChunkData&>(spanner), CTupletChunkData::StartHeight,
                                 CTupletChunkData::EndHeight);
    if (spanner.tag == tags::Slur)
        Add<ArcPointSetting>(static_cast<CSlurChunkData&>(spanner), CSlurChunkData::Start, CSlurChunkData::FirstControl,
                             CSlurChunkData::SecondControl, CSlurChunkData::End);
    if (spanner.tag == tags::Tie)
        Add<SpannerPropertySetting>(spanner, CTieChunkData::Below);
    if (spanner.tag == tags::Hairpin)
        Add<SpannerPropertySetting>(spanner, CHairpinChunkData::Opening);
    // Not an alternative to the kinds above: a hairpin anchored to measures has one row for its
    // opening and another for its height.
    if (spanner.IsMeasureAnchored())
        Add<SpannerHeightSetting>(spanner, 0);
}

void LayoutValues::Restore() const
{
    // Lives until the function returns, so it spans the writes of all tables.
    const CSystemManager::UpdatePause pause(manager);
    std::apply([](const auto&... table) { (table.Restore(), ...); }, tables);
}

// A value that went from 7 to 9 is first set back to 7, then an operation brings the 9, so that
// the operation starts from the remembered state. Unchanged values add no operation.
void LayoutValues::MakeUndoable(CEditTransaction& transaction) const
{
    const CSystemManager::UpdatePause pause(manager);
    std::apply([&](const auto&... table) { (table.MakeUndoable(transaction), ...); }, tables);
}

} // namespace vx
