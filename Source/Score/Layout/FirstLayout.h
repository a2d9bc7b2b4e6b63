#pragma once

#include <map>

namespace vx {

class CEditTransaction;
class CPart;
class CSlurChunkData;

/// For each slur whose side is given, whether it lies below its notes. The others get the usual side.
using SlurSides = std::map<const CSlurChunkData*, bool>;

/// Makes pages that can be read of a part that has come without a layout, as from a MusicXML or a MIDI file: chooses
/// the size of the staves, the widths of the bars and the spaces between the staves, and puts rests, beams, slurs and
/// signs clear of the notes. With barsPerLine above 0 each line has so many bars of equal width. It cannot be undone.
void LayOutNewMusic(CEditTransaction& transaction, CPart& part, const SlurSides& slurSides = {}, int barsPerLine = 0);

} // namespace vx
