#pragma once

#include <vector>

namespace vx {

class CLocMgrSet;
struct XYWHRect;

/// All fingers of a page are set in one type. Those that the network has read show what the others look like: whose
/// bowls are filled with ink, which touch a slur or each other, and which were taken for another digit. The page has to
/// be shown without notes and staff lines. Returns the boxes of all that are alike.
std::vector<XYWHRect> FindRepeatedDigits(CLocMgrSet& set);

} // namespace vx
