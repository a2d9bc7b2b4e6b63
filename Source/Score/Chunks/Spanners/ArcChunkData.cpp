/*
 * Stores a curve as eight 32-bit numbers after the common record, x before y for each point. The
 * points go in the order of PointIndex, with no count before them.
 */
#include "Score/Chunks/Spanners/ArcChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CArcChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    for (CPoint& point : points) {
        point.x = stream.Read<int32_t>();
        point.y = stream.Read<int32_t>();
    }
}

void CArcChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    for (const CPoint point : points) {
        stream.Write<int32_t>(point.x);
        stream.Write<int32_t>(point.y);
    }
}

} // namespace vx
