#pragma once

namespace vx {

/// The commands of the image editor that need the rest of the program: recognition, and the ribbon's menu of line
/// widths.
void RegisterImageViewProgramCommands();

} // namespace vx
