// What a staff finds out, and marks, along all its measures.

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

CMeasureChunk* CStaff::FindNextChunkByTag(const CMeasureChunk* after, RecordTag wanted) const
{
    const CMeasure* measure = after == nullptr ? GetMeasure(0) : after->GetMeasure();
    // Only the first measure is searched from the given chunk onwards. It is then reset to null,
    // since it has no place in the later measures, which are searched from their beginning.
    for (; measure != nullptr; measure = measure->GetNextSystemMeasure(), after = nullptr) {
        if (CMeasureChunk* chunk = measure->FindNextChunkByTag(after, wanted))
            return chunk;
    }
    return nullptr;
}

CMeasureChunk* CStaff::FindPrevChunkByTag(const CMeasureChunk* before, RecordTag wanted) const
{
    const CMeasure* measure =
        before == nullptr ? GetMeasure(static_cast<int>(measures.size()) - 1) : before->GetMeasure();
    // The mirror image: the given chunk limits the search in its own measure only, and earlier
    // ones are searched from their end.
    for (; measure != nullptr; measure = measure->GetPrevSystemMeasure(), before = nullptr) {
        if (CMeasureChunk* chunk = measure->FindPrevChunkByTag(before, wanted))
            return chunk;
    }
    return nullptr;
}

bool CStaff::HasVoice(int voice) const
{
    // Stops at the first measure that has the voice; a staff without measures has none.
    return std::any_of(measures.begin(), measures.end(),
                       [&](const CMeasure* measure) { return measure->HasVoice(voice); });
}

bool CStaff::HasSelection(RecordTag wanted) const
{
    return std::any_of(measures.begin(), measures.end(),
                       [&](const CMeasure* measure) { return measure->HasSelection(wanted); });
}

void CStaff::MarkVoices(const std::vector<int>& voices, bool clearOthers)
{
    for (CMeasure* measure : measures) {
        measure->MarkVoices(voices, clearOthers);
        // The metre belongs to no single voice, so it is marked whichever voices are asked for.
        if (CTimeSignatureChunk* metre = measure->GetTimeSignature())
            metre->SetMarked(true);
    }
    // Spanners are held by the staff and not reached through the loop over its measures. They are
    // not told of clearOthers.
    for (const auto& spanner : spanners)
        spanner->MarkIfVoiceIn(voices);
}

} // namespace vx
