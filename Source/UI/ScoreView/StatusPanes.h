#pragma once

/// What a score window writes where in its status bar.
namespace vx::status_pane {

constexpr int Message = 0; ///< Also the prompts of commands.
constexpr int Part = 1;
constexpr int Page = 2;
constexpr int Position = 3;
constexpr int PageName = 4;
constexpr int Zoom = 10;

} // namespace vx::status_pane
