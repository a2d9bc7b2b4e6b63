#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CStaff;

// What a part for a player needs besides the staves that it takes of a score.

/// Tempos, rehearsal marks and titles stand at one staff, but concern all who play. Copies those of the other staves to
/// the one that will stand without them, unless it has the same.
void CopySharedSigns(CEditTransaction& transaction, const std::vector<const CStaff*>& others, CStaff& staff);

/// A staff that stood among others shared the room above and below it with them. Alone it needs more.
void GiveRoomOfOwn(CEditTransaction& transaction, const CStaff& staff);

/// Shows the instruments before the first line, as parts have them. The part must be paginated; paginate it again.
void NameInstruments(CEditTransaction& transaction, CPart& part);

} // namespace vx
