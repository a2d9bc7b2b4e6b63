/*
 * Makes, restores and removes bars and time signatures. Each call finds the part or the bar by id
 * and returns false when it is gone. Create builds a new object from the ids in the place, while
 * Restore takes the old one from what was loaded. Removal writes the records before it takes
 * anything out, since they are what remains of the object.
 */
#include "Score/Operations/BarOperations.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

namespace vx {

BarPlace BarPlace::Of(const CSystem& bar)
{
    BarPlace place = {bar.GetPart().GetId(), bar.GetId(), bar.GetStartBarline()->GetId(), bar.GetIndex(), true, {}};
    for (const auto& measure : bar.GetMeasures())
        place.measures.push_back(measure->GetId());
    return place;
}

bool BarPlace::Create(CScore& score) const
{
    const CPart* owner = score.FindPartById(part);
    if (owner == nullptr)
        return false;
    CSystemManager& manager = owner->GetSystemManager();
    // The measures are attached inside the callback, so that the bar which it returns already has
    // one on every staff.
    IScoreMidiLink::TellAfter(&IScoreMidiLink::BarAdded, [&]() -> CSystem& {
        CSystem& bar = manager.CreateBarWithoutMeasures(id, barline, index, barlineBefore);
        // Each staff picks its id by its own index, so measures needs an entry for every staff:
        // the staff with index 1 takes measures[1].
        for (const auto& staff : manager.GetStaves())
            CMeasure::AttachTo(std::make_unique<CMeasure>(measures[staff->GetIndex()]), bar, *staff);
        return bar;
    });
    return true;
}

bool BarPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    const CPart* owner = score.FindPartById(part);
    return owner != nullptr && owner->GetSystemManager().RestoreBar(loaded, id, barline, index, barlineBefore);
}

bool BarPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    const CPart* owner = score.FindPartById(part);
    CSystem* bar = owner == nullptr ? nullptr : owner->FindBarById(id);
    // The only bar of a part cannot be removed. The test comes before the writing, so a refusal
    // leaves nothing in kept.
    if (bar == nullptr || owner->GetSystemManager().GetSystemCount() == 1)
        return false;
    // The start barline goes if its id is the one in the place, otherwise the end barline. The
    // same answer chooses what is written and what is removed, so the two agree.
    const bool dropsStart = bar->GetStartBarline()->GetId() == barline;
    (dropsStart ? bar->GetStartBarline() : bar->GetEndBarline())->Write(kept, false);
    bar->Write(kept, false);
    owner->GetSystemManager().RemoveBar(*bar, dropsStart);
    return true;
}

// Metre

TimeSignaturePlace TimeSignaturePlace::Of(const CTimeSignatureChunk& signature)
{
    return {ScoreIdPath::To(*signature.GetFirstBar()), signature.GetId()};
}

bool TimeSignaturePlace::Create(CScore& score) const
{
    auto* first = bar.Find<CSystem>(score);
    if (first == nullptr)
        return false;
    CTimeSignatureChunk::InsertAt(*first, std::make_shared<CTimeSignatureChunk>(id));
    return true;
}

bool TimeSignaturePlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* first = bar.Find<CSystem>(score);
    std::shared_ptr<CTimeSignatureChunk> signature = loaded.Share<CTimeSignatureChunk>(id);
    if (first == nullptr || signature == nullptr)
        return false;
    CTimeSignatureChunk::InsertAt(*first, std::move(signature));
    return true;
}

bool TimeSignaturePlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    const auto* first = bar.Find<CSystem>(score);
    // A bar also knows a signature that began further ahead, so it is not enough that it has one:
    // it must begin it, and the id must match.
    if (first == nullptr || !first->BeginsTimeSignature() || first->GetTimeSignature()->GetId() != id)
        return false;
    first->GetTimeSignature()->Write(kept, false);
    first->GetTimeSignature()->Remove();
    return true;
}

} // namespace vx
