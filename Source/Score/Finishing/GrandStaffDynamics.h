#pragma once

namespace vx {

class CDynaSymbolChunk;
class CEditTransaction;
class CLongChunkEnd;
class CMeasureChunk;
class CStaff;

// Dynamics between the two staves of a piano hold for both hands: the other staff gets a hidden copy.

/// The other staff under the element's brace: a bass staff goes with the one above it, any other with the bass staff
/// below it. Null when there is none.
CStaff* FindGrandStaffPartner(const CMeasureChunk& chunk);

void ShareSpannerWithPartner(CEditTransaction& transaction, const CLongChunkEnd& startOfCrescendoOrHairpin);
/// Only a mark on the side of its staff that faces the other one.
void ShareDynamicWithPartner(CEditTransaction& transaction, const CDynaSymbolChunk& mark);

} // namespace vx
