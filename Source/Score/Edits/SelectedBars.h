#pragma once

namespace vx {

class CSystem;

/// Whether the user has selected the measures of all staves that show in a bar.
bool IsSelectedWholly(const CSystem& bar);

} // namespace vx
