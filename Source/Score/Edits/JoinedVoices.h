#pragma once

namespace vx {

class CEditTransaction;
class CStaff;
class PasteContext;

/// Call it when notes and spanners are pasted. Where the notes have become another voice beside those that were there,
/// the ties, marks and slurs of each lie on its own side, and a slur is for one of the two.
void SettleJoinedVoices(CEditTransaction& transaction, const CStaff& source, const CStaff& target,
                        const PasteContext& context);

} // namespace vx
