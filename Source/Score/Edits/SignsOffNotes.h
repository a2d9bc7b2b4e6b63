#pragma once

namespace vx {

class CDynaSymbolChunk;
class CEditTransaction;
class CLongChunkData;
class CMeasureSimplePosChunk;

/// A sign or a line that comes to stand among other notes goes as far from its staff as these, and all that stands
/// closer to them, need. It keeps its side.
void KeepOffNotes(CEditTransaction& transaction, CMeasureSimplePosChunk& sign);
void KeepOffNotes(CEditTransaction& transaction, CLongChunkData& line);

/// For one that has been hidden until now: the signs that belong farther out make way for it, too.
void ShowAmongOthers(CEditTransaction& transaction, CDynaSymbolChunk& mark);
void ShowAmongOthers(CEditTransaction& transaction, CLongChunkData& line);

} // namespace vx
