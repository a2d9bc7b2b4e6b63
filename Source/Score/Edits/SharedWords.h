#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CStaff;

// Words stand once for all who sing them: under the notes of a voice, or between two staves. A singer who gets a part
// of his own takes them along. Most of them begin together with a note of his. Where he moves a little earlier or
// later, as at a cadence, he has a note between two words all the same.

/// Returns the staff whose words this one shares: the next one above it that has any, in the same choir. Null where
/// nobody sings them here. A stray word makes no singer of an instrument.
const CStaff* FindStaffWithSharedWords(const CStaff& staff);

/// For bars whose words stay behind with that staff. Where only a few of them lack words of their own, these go on with
/// those before them.
void LendWords(CEditTransaction& transaction, const CStaff& from, const std::vector<CMeasure*>& measures,
               const std::vector<int>& voices);

/// For voices that leave the others of their staff: those go with the words that begin under their notes alone.
void TakeOverWordsOfOthers(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                           const std::vector<int>& voices);

} // namespace vx
