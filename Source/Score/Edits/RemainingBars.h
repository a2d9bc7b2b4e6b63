#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CSystem;

/// Call it before bars are deleted, in a paginated part. From the line of the first changed bar up to that of the last
/// one that goes, the bars that stay share the lines anew. Few of them would be drawn out too far: the bars of a
/// neighbouring line join them. The other lines keep their breaks. Returns the bars that have got other widths.
std::vector<CSystem*> SpreadOverLines(CEditTransaction& transaction, const CSystem& firstChanged, int firstGoing,
                                      int lastGoing);

} // namespace vx
