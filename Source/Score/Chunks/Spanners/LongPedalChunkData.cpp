/*
 * Holds a pedal line together by its steps, a sorted list of pointers to chunks that the measures
 * own. GetAnchors hands this list to the base class, which takes the line's extent from its first
 * and last placed steps. Attaching, loading and rebuilding keep the links in both directions, and
 * each rebuild sorts again because steps may have moved.
 */
#include "Score/Chunks/Spanners/LongPedalChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"

#include <algorithm>
#include <tuple>

namespace vx {

// The steps can outlive the line. Without this their destructors would call DetachMarker on a
// deleted object.
CLongPedalChunkData::~CLongPedalChunkData()
{
    for (CLongChunkEnd* step : steps)
        step->SetData(nullptr);
}

void CLongPedalChunkData::AttachMarker(CLongChunkEnd& step)
{
    if (step.tag != tags::PedalStep)
        return;
    steps.push_back(&step);
    step.SetData(this);
    SortSteps();
    Refresh();
}

// A step also calls this from its destructor, so only the links are undone here; no measure is
// told.
void CLongPedalChunkData::DetachMarker(CLongChunkEnd& step)
{
    steps.erase(std::remove(steps.begin(), steps.end(), &step), steps.end());
    step.SetData(nullptr);
}

bool CLongPedalChunkData::AssociateChunk(CChunk& chunk)
{
    auto* step = dynamic_cast<CLongPedalStepChunk*>(&chunk);
    const bool isFree = step != nullptr && step->GetData() == nullptr;
    if (isFree)
        AttachMarker(*step);
    return isFree;
}

bool CLongPedalChunkData::DeassociateChunk(CChunk& chunk)
{
    auto* step = dynamic_cast<CLongPedalStepChunk*>(&chunk);
    const bool isOwn = step != nullptr && step->GetData() == this;
    if (isOwn)
        DetachMarker(*step);
    return isOwn;
}

void CLongPedalChunkData::SortSteps()
{
    // The id decides between steps at one position, so that an undo brings the same order back.
    const auto orderOf = [](const CLongChunkEnd* step) {
        // A step without a measure gets index -1 and sorts before all placed ones. Otherwise the
        // bar decides before the position.
        const CMeasure* measure = step->GetMeasure();
        return std::tuple(measure == nullptr ? -1 : measure->GetIndex(), step->GetPosition(), step->GetId());
    };
    std::sort(steps.begin(), steps.end(), [&](const auto* a, const auto* b) { return orderOf(a) < orderOf(b); });
}

void CLongPedalChunkData::RebuildPieces()
{
    // Must come first, since the base class reads the start and end from the order of the steps.
    SortSteps();
    CLongChunkData::RebuildPieces();
    for (const CLongChunkEnd* step : steps)
        static_cast<const CLongPedalStepChunk*>(step)->TellOtherStaves();
}

ScoreObjectList CLongPedalChunkData::GetAnchors() const { return ScoreObjectList(steps.begin(), steps.end()); }

void CLongPedalChunkData::SetMarked(bool on)
{
    marked = on;
    for (CLongChunkEnd* step : steps) {
        if (step->IsMarked() != on)
            step->SetMarked(on);
    }
}

bool CLongPedalChunkData::UpdateMarked()
{
    const auto isInSelectedMeasure = [](const CLongChunkEnd* step) { return step->GetMeasure()->IsMeasureSelected(); };
    marked = false;
    // One step in a selected measure is enough to mark the line and all its steps. If nothing is
    // selected, only the line's own mark is cleared here.
    if (!steps.empty() && (selected || std::any_of(steps.begin(), steps.end(), isInSelectedMeasure)))
        SetMarked(true);
    return marked;
}

void CLongPedalChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    kind = stream.Read<uint16_t>();
    height = stream.Read<int32_t>();
    hookHeight = ReadDistance(stream);
    SetLinks(ChunkIds, stream.ReadIntArray());
}

void CLongPedalChunkData::ResolveLinks(LoadedObjects& loaded)
{
    // A step that already has a line is left there. This also drops an id that is listed twice, as
    // the first pass has set its data.
    for (const int32_t id : GetLinks(ChunkIds)) {
        auto* step = loaded.Find<CLongPedalStepChunk>(id);
        if (step == nullptr || step->GetData() != nullptr)
            continue;
        steps.push_back(step); // They are sorted once, when the pieces are made.
        step->SetData(this);
    }
}

// The order and widths must match ReadBody: the kind takes 16 bits though it is held in 32, and
// the count precedes the ids.
void CLongPedalChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
    stream.Write<int32_t>(height);
    stream.Write<int32_t>(hookHeight);
    stream.WriteCount(steps.size());
    for (const CLongChunkEnd* step : steps)
        stream.Write<int32_t>(step->GetId());
}

} // namespace vx
