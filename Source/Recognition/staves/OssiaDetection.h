#pragma once

#include "Recognition/staves/BarlineSearch.h"

#include <optional>

namespace vx {

/// Takes the ossias out of a table whose staves are not yet grouped into systems, and returns where they are.
std::vector<CRect> TakeOutOssias(StaffTable& staves);

/// The small staff whose five even lines run through most of an area above a staff, as far as they go.
std::optional<StaffRecord> DetectOssia(const CRunLengthImage& image, CRect area, const StaffRecord& host);

/// Looks above every measure, and puts each ossia into both tables before its staff, while there is room. Returns their
/// rows in ascending order.
std::vector<int> RecognizeOssias(const CRunLengthImage& image, StaffTable& staves, PageBarlines& barlines);

} // namespace vx
