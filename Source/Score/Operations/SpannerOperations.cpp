/*
 * Creates spanners and their markers, lets chunks join or leave them, and moves them between
 * staves. Each operation keeps id paths and looks its objects up again on every Execute, returning
 * false when one is missing. The flag forward picks the direction, so the same Execute also serves
 * the undo. A spanner is created empty, and its markers and chunks come afterwards.
 */
#include "Score/Operations/SpannerOperations.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {

namespace {

/// Returns null when the tag belongs to another class.
template <class Object>
std::unique_ptr<Object> MakeByTag(RecordTag tag, int32_t id)
{
    std::unique_ptr<CScoreObject> made = MakeScoreObject(tag, id);
    // The class is checked while made still owns the object, so one of the wrong class is
    // destroyed on return. Only after that does release hand it over.
    if (dynamic_cast<Object*>(made.get()) == nullptr)
        return nullptr;
    return std::unique_ptr<Object>(static_cast<Object*>(made.release()));
}

// The kind counts only for the five tags listed; for other spanners it is ignored.
std::unique_ptr<CLongChunkData> MakeSpanner(RecordTag tag, int32_t id, int32_t kind)
{
    switch (tag) {
    case tags::Accelerando:
        return std::make_unique<CAccelerandoChunkData>(id, static_cast<CAccelerandoChunkData::Kind>(kind));
    case tags::OctaveLine:
        return std::make_unique<CAll8ChunkData>(id, static_cast<CAll8ChunkData::Kind>(kind));
    case tags::Crescendo:
        return std::make_unique<CCrescendoChunkData>(id, static_cast<CCrescendoChunkData::Kind>(kind));
    case tags::Hairpin:
        return std::make_unique<CHairpinChunkData>(id, static_cast<CHairpinChunkData::Kind>(kind));
    case tags::PedalLine:
        return std::make_unique<CLongPedalChunkData>(id, static_cast<CLongPedalChunkData::Kind>(kind));
    default:
        return MakeByTag<CLongChunkData>(tag, id);
    }
}

} // namespace

bool COpLongChunkCreate::Execute()
{
    auto* owner = staff.Find<CStaff>(*score);
    if (owner == nullptr)
        return false;
    // Undoing a creation removes the spanner with this id, and fails if it has already gone.
    if (!forward) {
        CLongChunkData* spanner = owner->FindLongChunkData(id);
        return spanner != nullptr && owner->RemoveLongChunkData(*spanner) != nullptr;
    }
    std::unique_ptr<CLongChunkData> spanner = MakeSpanner(tag, id, kind);
    if (spanner == nullptr)
        return false;
    owner->AddLongChunkData(std::move(spanner));
    return true;
}

bool COpLongChunkEndCreate::Execute()
{
    auto* data = spanner.Find<CLongChunkData>(*score);
    auto* owner = measure.Find<CMeasure>(*score);
    // Undo needs the spanner too, although it removes the marker from the measure alone.
    if (data == nullptr || owner == nullptr)
        return false;
    if (!forward) {
        auto* marker = dynamic_cast<CLongChunkEnd*>(owner->FindChunkById(id));
        return marker != nullptr && owner->RemoveChunk(*marker) != nullptr;
    }
    std::unique_ptr<CLongChunkEnd> marker = MakeByTag<CLongChunkEnd>(tag, id);
    // The marker's tag must lead to the tag of this very spanner. This is tested before the
    // measure gets the marker, so a failure changes nothing.
    if (marker == nullptr || SpannerTag(tag) != data->tag)
        return false;
    marker->SetPosition(position);
    // The measure takes ownership, and the spanner is handed a reference to the marker that now
    // stands there.
    data->AttachMarker(static_cast<CLongChunkEnd&>(owner->AddChunk(std::move(marker))));
    return true;
}

COpLongChunkAssociate::COpLongChunkAssociate(const CLongChunkData& spanner, const CChunk& chunk, bool joins)
    : spanner(ScoreIdPath::To(spanner)), chunk(ScoreIdPath::ToAnchor(chunk))
{
    // An operation made to leave starts with forward false, so its inverse joins.
    forward = joins;
}

bool COpLongChunkAssociate::Execute()
{
    auto* data = spanner.Find<CLongChunkData>(*score);
    auto* anchor = chunk.Find<CChunk>(*score);
    if (data == nullptr || anchor == nullptr)
        return false;
    data->Refresh(); // The measure of an anchor that leaves changes too.
    const bool done = forward ? data->AssociateChunk(*anchor) : data->DeassociateChunk(*anchor);
    // The second refresh covers the measures that the spanner reaches after the change.
    data->Refresh();
    return done;
}

// The index is read now, while the spanner is still in its old staff.
COpLongChunkChangeStaff::COpLongChunkChangeStaff(const CLongChunkData& spanner, const CStaff& target)
    : id(spanner.GetId()), from(ScoreIdPath::To(*spanner.GetStaff())), to(ScoreIdPath::To(target)),
      oldIndex(spanner.GetStaff()->GetIndexOf(spanner))
{}

bool COpLongChunkChangeStaff::Execute()
{
    // Undo swaps the two staves, so the spanner is sought where the move has put it.
    auto* source = (forward ? from : to).Find<CStaff>(*score);
    auto* target = (forward ? to : from).Find<CStaff>(*score);
    CLongChunkData* spanner = source == nullptr ? nullptr : source->FindLongChunkData(id);
    if (spanner == nullptr || target == nullptr)
        return false;
    // Both staves are known by now, so the spanner is not taken out without a place to go. A
    // spanner from index 2 goes to the new staff with SIZE_MAX for no particular index, and undo
    // puts it back at 2.
    target->AddLongChunkData(source->RemoveLongChunkData(*spanner), forward ? SIZE_MAX : oldIndex);
    return true;
}

} // namespace vx
