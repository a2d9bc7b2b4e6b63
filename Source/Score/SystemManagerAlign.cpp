// Elements of one kind on one line.

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

// Goes staff by staff and, within each, through its measures. The measures still own the chunks it
// returns, so the list holds only until one of them is removed.
std::vector<CMeasureChunk*> CSystemManager::CollectChunks(RecordTag wanted, bool selectedOnly) const
{
    std::vector<CMeasureChunk*> found;
    for (const auto& staff : staves) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == wanted && (!selectedOnly || chunk->IsSelected()))
                    found.push_back(chunk.get());
            }
        }
    }
    return found;
}

/// False when there is nothing to take the height from.
static bool AlignWithLowest(CEditTransaction& transaction, const std::vector<CMeasureChunk*>& models,
                            const std::vector<CMeasureChunk*>& aligned)
{
    // Pitches of 60, 55 and 64 give the chunk at 55. An empty list gives the end iterator, which
    // must be caught before anything is read through it.
    const auto lowest =
        std::min_element(models.begin(), models.end(),
                         [](const CMeasureChunk* a, const CMeasureChunk* b) { return a->GetPitch() < b->GetPitch(); });
    if (lowest == models.end())
        return false;
    const int32_t height = (*lowest)->GetPitch();
    for (CMeasureChunk* chunk : aligned)
        chunk->SetPitchWithUndo(transaction, height);
    return true;
}

bool CSystemManager::AlignChunks(CEditTransaction& transaction, RecordTag wanted, bool selectedOnly)
{
    const std::vector<CMeasureChunk*> chunks = CollectChunks(wanted, selectedOnly);
    return AlignWithLowest(transaction, chunks, chunks);
}

bool CSystemManager::AlignChunksToSelection(CEditTransaction& transaction, RecordTag wanted)
{
    // The selected chunks are the models, but all chunks of the kind are moved. With nothing
    // selected the first list is empty, so the result is false and no chunk changes.
    return AlignWithLowest(transaction, CollectChunks(wanted, true), CollectChunks(wanted, false));
}

} // namespace vx
