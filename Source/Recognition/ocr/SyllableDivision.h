#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CRunLengthImage;
class CVerticalEventChunk;

/// A note at which a syllable may begin: any but those that a tie or the slur over a syllable holds.
struct SungNote
{
    const CVerticalEventChunk* event;
    CRect box;
    bool isHeld = false; ///< over the next one; then its syllable may begin below its left edge
};
std::vector<SungNote> FindSungNotes(const std::vector<CVerticalEventChunk*>& events, const SymbolList& pieces);

/// Where syllables stand close, printers leave out the hyphen or the blank between them, and they are read as one. Each
/// still stands in the middle below its own note, which tells where one ends.
void DivideOverNotes(const CRunLengthImage& page, const std::vector<SungNote>& notes, int staffSpace,
                     SymbolList& pieces);

} // namespace vx
