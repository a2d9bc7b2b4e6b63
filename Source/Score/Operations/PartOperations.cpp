/*
 * Puts parts into a score and takes them out again. Remove writes a part to the kept stream before
 * dropping it, and Restore takes it from the loaded objects by its id and adds it at its index.
 */
#include "Score/Operations/PartOperations.h"

namespace vx {

PartPlace PartPlace::Of(const CPart& part)
{
    NewPartIds ids = {};
    ids.part = part.GetId();
    return {static_cast<size_t>(part.GetIndex()), ids};
}

bool PartPlace::Create(CScore& score) const
{
    score.InsertPartAt(index, ids);
    return true;
}

bool PartPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    std::unique_ptr<CPart> part = loaded.Take<CPart>(ids.part, score);
    if (part == nullptr)
        return false;
    part->AttachToScore(&score);
    loaded.Bind();
    loaded.Finish();
    score.AddPart(std::move(part), index);
    return true;
}

bool PartPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    const CPart* part = score.FindPartById(ids.part);
    if (part == nullptr)
        return false;
    // Must come before the removal, after which there is no part left to write.
    part->Write(kept, false);
    score.RemovePartAt(part->GetIndex());
    return true;
}

} // namespace vx
