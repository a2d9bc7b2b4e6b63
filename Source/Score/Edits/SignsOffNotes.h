#pragma once

namespace vx {

class CEditTransaction;
class CLongChunkData;
class CMeasureSimplePosChunk;

/// A sign or a line that comes to stand among other notes goes as far from its staff as these, and all that stands
/// closer to them, need. It keeps its side.
void KeepOffNotes(CEditTransaction& transaction, CMeasureSimplePosChunk& sign);
void KeepOffNotes(CEditTransaction& transaction, CLongChunkData& line);

} // namespace vx
