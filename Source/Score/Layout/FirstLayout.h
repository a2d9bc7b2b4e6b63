#pragma once

#include "Score/Layout/SymbolSides.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class SignsBesideNotes;
struct FormerPaper;

/// Makes pages that can be read of a part that has come without a layout, as from a MusicXML or a MIDI file: chooses
/// the size of the staves, the widths of the bars and the spaces between the staves, and puts rests, beams, slurs and
/// signs clear of the notes. With barsPerLine above 0 each line has so many bars of equal width. It cannot be undone.
/// Music of thousands of bars takes a while: when the user has cancelled it, the part stays as it is then, and is of no
/// use.
///
/// sizeOfStaves is that of the staves in a file (1 for the usual ones), beside which its words had their sizes. Ours
/// are as small, unless all music has room on one page. The words shrink where ours are smaller still, as in a large
/// ensemble, as long as they can be read. Without it words keep their sizes.
///
/// linesOfFile has the indices of the bars that begin a line in the file, when it names them. These lines stay unless
/// they would be too full or nearly empty.
void LayOutNewMusic(
    CEditTransaction& transaction, CPart& part, const SymbolSides& sides = {}, int barsPerLine = 0,
    const std::function<bool()>& isCancelled = [] { return false; }, std::optional<double> sizeOfStaves = {},
    const std::vector<size_t>& linesOfFile = {});

/// Does so for music that was laid out before for other paper. Its signs keep the given places beside their notes. The
/// part must be paginated.
void LayOutOnOtherPaper(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, SignsBesideNotes signs,
                        const FormerPaper& former);

} // namespace vx
