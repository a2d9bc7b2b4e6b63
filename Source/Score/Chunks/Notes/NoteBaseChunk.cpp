#include "Score/Chunks/Notes/NoteBaseChunk.h"

#include "Score/Chunks/Notes/DurationChunk.h"

namespace vx {

bool CNoteBaseChunk::IsHighlighted() const { return highlighted || (stem != nullptr && stem->IsHighlighted()); }

bool CNoteBaseChunk::IsHidden() const { return stem != nullptr && stem->IsHidden(); }

int CNoteBaseChunk::GetVoice() const { return stem == nullptr ? -1 : stem->GetVoice(); }

} // namespace vx
