#pragma once

#include "Framework/Core/Geometry.h"

#include <vector>

namespace vx {

class CImage;
struct StaffTable;

/// Takes the barlines that run from one staff to the next out of a page whose ink is set. Between the staves of a piano
/// words stand across them; what such a barline shares with a letter stays. Returns where they stood.
std::vector<CRect> EraseCrossingBarlines(CImage& page, const StaffTable& staves);

} // namespace vx
