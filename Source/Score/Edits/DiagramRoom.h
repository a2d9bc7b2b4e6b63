#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CScoreDocument;
class SystemLine;

/// A chord symbol with its diagram is three times as high as its name. Lifts the symbols of these lines off the notes,
/// and the words above off the symbols, and moves the staves down where these reach what hangs from the staff above.
/// Title and copyright stay on the paper. The part must be paginated; paginate it again.
void MakeRoomForDiagrams(CEditTransaction& transaction, const std::vector<SystemLine*>& lines);

/// Recognised chord names get diagrams, and tablatures the note values beside them, for which the printed pages had no
/// room. Their other texts stay where they are on the paper. Where a page cannot hold its lines any longer, the last
/// ones go to the next page. This is no edit that the user could undo.
void MakeRoomForUnprinted(CScoreDocument& document);

} // namespace vx
