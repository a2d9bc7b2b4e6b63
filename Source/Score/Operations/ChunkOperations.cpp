/*
 * Adds, copies, restores, removes and moves the elements of measures, and restores and removes the
 * spanners of a staff. Owners are found by path and elements by position and id, so a position
 * must be the one the element has at that moment. When a clef comes, goes or moves, the staff
 * chains its clefs again, always after the lists have changed. The two insert functions draw a new
 * id, run an operation in the transaction and then look the result up.
 */
#include "Score/Operations/ChunkOperations.h"

#include "Framework/IO/EnfInStream.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"

#include <typeinfo>

namespace vx {

/// Clefs hold for what follows on the staff.
static void StaffChanged(CMeasure& measure, RecordTag tag)
{
    // Other elements do not reach beyond their place in this way, so they need no work here.
    if (tag == tags::Clef)
        measure.GetStaff().ChainClefs();
}

// Builds an object from tag and id. Only the tags listed here make use of kind; for all others it
// is ignored.
static std::unique_ptr<CScoreObject> MakeChunk(RecordTag tag, int32_t id, int32_t kind)
{
    switch (tag) {
    case tags::Dynamic:
        return std::make_unique<CDynaSymbolChunk>(id, kind);
    case tags::Pedal:
        return std::make_unique<CPedalChunk>(id, CPedalChunk::Kind(kind));
    case tags::TempoSymbol:
        return std::make_unique<CTempoSymbolChunk>(id, CTempoSymbolChunk::Kind(kind));
    case tags::MetaEvent:
        return std::make_unique<CMetaEvChunk>(id, kind);
    case tags::SysExEvent:
        return std::make_unique<CSysExEvChunk>(id, kind);
    default:
        return MakeScoreObject(tag, id);
    }
}

// Elements of measures

ChunkPlace ChunkPlace::Of(const CMeasureChunk& chunk)
{
    // The chunk must be in a measure, which supplies the path and the index in its list. The kind
    // is not taken over: it serves Create, while Restore gets the object from its record.
    const CMeasure& measure = *chunk.GetMeasure();
    return {ScoreIdPath::To(measure), chunk.tag, chunk.GetId(), chunk.GetPosition(), measure.GetIndexOf(chunk)};
}

bool ChunkPlace::Create(CScore& score) const
{
    auto* owner = measure.Find<CMeasure>(score);
    std::unique_ptr<CScoreObject> made = MakeChunk(tag, id, kind);
    // MakeChunk can also make objects that do not belong in a measure. The cast rejects those, and
    // a null result too, and made then deletes the object.
    if (owner == nullptr || dynamic_cast<CMeasureChunk*>(made.get()) == nullptr)
        return false;
    // The dynamic_cast above has proved the type, so ownership can pass through a static_cast.
    std::unique_ptr<CMeasureChunk> chunk(static_cast<CMeasureChunk*>(made.release()));
    // Set before the element joins the list, so that AddChunk already sees where it belongs.
    chunk->SetPosition(position);
    owner->AddChunk(std::move(chunk));
    StaffChanged(*owner, tag);
    return true;
}

bool ChunkPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = measure.Find<CMeasure>(score);
    std::unique_ptr<CMeasureChunk> chunk = owner == nullptr ? nullptr : loaded.Take<CMeasureChunk>(id, *owner);
    if (chunk == nullptr)
        return false;
    // The element is in its measure before Bind and Finish run, and the clefs are chained last,
    // when it is complete. All this happens inside the callback, so that ChunkAdded is told of a
    // finished element.
    IScoreMidiLink::TellAfter(&IScoreMidiLink::ChunkAdded, [&]() -> CMeasureChunk& {
        CMeasureChunk& restored = owner->InsertChunk(std::move(chunk), index);
        loaded.Bind();
        loaded.Finish();
        StaffChanged(*owner, tag);
        return restored;
    });
    return true;
}

bool ChunkPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = measure.Find<CMeasure>(score);
    // Searches by position and id together, so position must still be that of the element.
    auto* chunk = owner == nullptr ? nullptr : owner->FindChunkNear(position, id);
    if (chunk == nullptr)
        return false;
    chunk->Write(kept, false);
    owner->RemoveChunk(*chunk);
    // Uses the tag from the place, because the chunk was deleted when nobody took it from
    // RemoveChunk.
    StaffChanged(*owner, tag);
    return true;
}

// Returns the new element, or null if it cannot be found after the operation. The index is passed
// as 0, but Create does not read it: AddChunk finds the place in the list.
CMeasureChunk* InsertChunk(CEditTransaction& transaction, CMeasure& measure, RecordTag tag, int32_t position,
                           int32_t kind)
{
    const int32_t id = transaction.NextObjectId();
    transaction.Run<COpMeasureChunkIns>(ChunkPlace{ScoreIdPath::To(measure), tag, id, position, 0, kind});
    return measure.FindChunkNear(position, id);
}

namespace {

/// Makes a new element from the record of another one.
class COpMeasureChunkCopy : public CScoreAtomOperation
{
public:
    COpMeasureChunkCopy(const CMeasureChunk& model, const ChunkPlace& place) : place(place)
    {
        // The model is written down at once, so it may change or vanish before Execute without
        // affecting the copy.
        model.Write(record, false);
    }

    bool Execute() override
    {
        auto* owner = place.measure.Find<CMeasure>(*score);
        CEnfInStream stream(record);
        CEnfInStream::Record head;
        // Moves the stream past the head to the body. The head itself is not used: tag and id come
        // from the place, so the copy does not share the id of its model.
        if (owner == nullptr || !stream.BeginRecord(head))
            return false;
        std::unique_ptr<CMeasureChunk> copy(
            static_cast<CMeasureChunk*>(MakeScoreObject(place.tag, place.id).release()));
        copy->ReadBody(stream);
        // Comes after ReadBody, so that the position of the place wins over whatever the record
        // brought along.
        copy->SetPosition(place.position);
        // The copy is recalculated once it is in its measure.
        owner->AddChunk(std::move(copy)).Recalculate();
        StaffChanged(*owner, place.tag);
        return true;
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        // The place holds the id and position of the copy, which is all that Remove needs to find
        // it.
        return std::make_unique<COpMeasureChunkDel>(place);
    }

private:
    const ChunkPlace place;
    CEnfOutStream record;
};

} // namespace

// Copies the model to the given position, in the same measure or another, and returns the copy, or
// null if it is not found.
CMeasureChunk* InsertCopyOfChunk(CEditTransaction& transaction, CMeasure& measure, const CMeasureChunk& model,
                                 int32_t position)
{
    const int32_t id = transaction.NextObjectId();
    transaction.Run<COpMeasureChunkCopy>(model, ChunkPlace{ScoreIdPath::To(measure), model.tag, id, position, 0});
    return measure.FindChunkNear(position, id);
}

// Spanners

SpannerPlace SpannerPlace::Of(const CLongChunkData& spanner)
{
    const CStaff& owner = *spanner.GetStaff();
    SpannerPlace place = {ScoreIdPath::To(owner), spanner.GetId(), owner.GetIndexOf(spanner)};
    // An anchor can be null and is then left out, so the list may be shorter than the number of
    // ends.
    for (const CScoreObject* anchor : spanner.GetAnchors()) {
        if (anchor != nullptr)
            place.anchors.push_back(ScoreIdPath::ToAnchor(*anchor));
    }
    return place;
}

bool SpannerPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = staff.Find<CStaff>(score);
    std::unique_ptr<CLongChunkData> spanner = owner == nullptr ? nullptr : loaded.Take<CLongChunkData>(id, *owner);
    if (spanner == nullptr)
        return false;
    // The anchors are shown to the loader before Bind, so that the spanner can be tied to them
    // again. One that no longer exists is passed over.
    for (const ScoreIdPath& path : anchors) {
        if (auto* anchor = path.Find<CScoreObject>(score))
            loaded.LookAt(*anchor);
    }
    // The index puts the spanner back where it was in the staff's list, and it is there before
    // Bind and Finish run.
    owner->AddLongChunkData(std::move(spanner), index);
    loaded.Bind();
    loaded.Finish();
    return true;
}

bool SpannerPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = staff.Find<CStaff>(score);
    CLongChunkData* spanner = owner == nullptr ? nullptr : owner->FindLongChunkData(id);
    if (spanner == nullptr)
        return false;
    // The record comes first, as the spanner is gone after RemoveLongChunkData.
    spanner->Write(kept);
    owner->RemoveLongChunkData(*spanner);
    return true;
}

// Moves

COpMeasureChunkMove::COpMeasureChunkMove(const CMeasureChunk& chunk, int32_t position)
    : COpMeasureChunkMove(chunk, *chunk.GetMeasure(), position)
{}

// The old place is stored with its index in the list, so that undoing restores the exact order.
// The new place has no index yet and asks to go behind the others.
COpMeasureChunkMove::COpMeasureChunkMove(const CMeasureChunk& chunk, const CMeasure& target, int32_t position)
    : chunkId(chunk.GetId()), from{ScoreIdPath::To(*chunk.GetMeasure()), chunk.GetPosition(),
                                   chunk.GetMeasure()->GetIndexOf(chunk)},
      to{ScoreIdPath::To(target), position, CMeasure::BehindOthers}
{}

COpMeasureChunkMove::COpMeasureChunkMove(int32_t chunkId, Place from, Place to) : chunkId(chunkId), from(from), to(to)
{}

bool COpMeasureChunkMove::Execute()
{
    auto* source = from.measure.Find<CMeasure>(*score);
    auto* target = to.measure == from.measure ? source : to.measure.Find<CMeasure>(*score);
    // Looks at the position that the element has before the move. The list index in from is not
    // needed to find it.
    auto* chunk = source == nullptr ? nullptr : source->FindChunkNear(from.position, chunkId);
    if (chunk == nullptr || target == nullptr)
        return false;
    // Within a measure an element is simply shifted in the list. A clef takes the longer way
    // below, since the staff has to follow it.
    if (source == target && chunk->tag != tags::Clef) {
        source->MoveChunk(*chunk, to.position, to.inList);
        return true;
    }
    // A clef goes on holding for what follows, however far that reaches: the staff looks at it in its new place only.
    CStaff& staff = source->GetStaff();
    // Pausing makes sense only if one staff loses and regains the clef. On another staff the
    // target's clefs are chained instead.
    const bool staysOnStaff = chunk->tag == tags::Clef && &staff == &target->GetStaff();
    // True only if this call began the pause, so a pause begun by someone else is not ended here.
    const bool endsPause = staysOnStaff && staff.SuspendUpdates();
    // From here on moved owns the element, and later the target does. It is never deleted, so
    // chunk stays valid for the tag below.
    std::unique_ptr<CMeasureChunk> moved = source->RemoveChunk(*chunk);
    moved->SetPosition(to.position);
    // A first move lets AddChunk find the place, while an undone one has a stored index and goes
    // back to exactly that.
    if (to.inList == CMeasure::BehindOthers)
        target->AddChunk(std::move(moved));
    else
        target->InsertChunk(std::move(moved), to.inList);
    if (endsPause)
        staff.ResumeUpdates(source->GetIndex(), target->GetIndex());
    else
        StaffChanged(*target, chunk->tag);
    return true;
}

// Swaps the two places. The new target then holds the old index, and BehindOthers lands in from,
// where Execute does not read the index.
std::unique_ptr<CAtomOperation> COpMeasureChunkMove::CreateInverse() const
{
    return std::unique_ptr<CAtomOperation>(new COpMeasureChunkMove(chunkId, to, from));
}

std::optional<size_t> COpMeasureChunkMove::GetMergeKey() const
{
    // A move into another measure has no key, so it is never merged and nothing merges across it.
    if (!(from.measure == to.measure))
        return std::nullopt;
    // One key for all elements, so that only the last move takes a later one: each move changes the indices of others.
    static const size_t key = typeid(COpMeasureChunkMove).hash_code(); // which reads through a long name
    return key;
}

bool COpMeasureChunkMove::Merge(const CAtomOperation& later)
{
    const auto* next = dynamic_cast<const COpMeasureChunkMove*>(&later);
    // The later move must take the same element from the very spot where this one left it.
    if (next == nullptr || next->chunkId != chunkId || !(next->from.measure == to.measure) ||
        next->from.position != to.position)
        return false;
    // Only the end changes. Moves from 10 to 20 and from 20 to 35 become one from 10 to 35, and
    // undoing it returns to 10 and the first index.
    to = next->to;
    return true;
}

} // namespace vx
