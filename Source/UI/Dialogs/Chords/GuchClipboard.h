#pragma once

#include "Score/Chunks/Signs/GuitarChordChunk.h"

namespace vx {

/// What Copy in the chord dialog keeps for Paste, for as long as the program runs. It stands in no measure.
class CGuchClipboard : public CGuitarChordChunk
{
public:
    static CGuchClipboard& Instance();
    bool IsUndefined() const; ///< Until something is copied.

private:
    CGuchClipboard();
};

/// The chord from which the dialog starts for a new symbol: the one confirmed or picked up last. It stands in no
/// measure.
CGuitarChordChunk& GetLastEditedChord();

} // namespace vx
