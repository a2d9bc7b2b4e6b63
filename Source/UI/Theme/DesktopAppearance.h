#pragma once

namespace vx {

/// Whether the user's desktop is dark. The variable GTK_THEME decides when it is set, as it does for other programs;
/// otherwise the desktop's own setting, and without one the colours that it gives to Qt.
bool IsSystemAppearanceDark();

} // namespace vx
