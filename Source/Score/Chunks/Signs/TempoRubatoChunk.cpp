#include "Score/Chunks/Signs/TempoRubatoChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

void CTempoRubatoChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    rubato = std::clamp(stream.Read<int32_t>(), -MostRubato, MostRubato);
}

void CTempoRubatoChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(rubato);
}

} // namespace vx
