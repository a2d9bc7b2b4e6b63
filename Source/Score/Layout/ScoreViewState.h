#pragma once

#include <functional>

namespace vx {

class ScorePage;
class StaffLine;
class SystemLine;

/// What the drawing of pages needs to know of the view that shows them. A printer has none. The view fills it for each
/// pass, after it has looked at the score's layout counter.
struct ScoreViewState
{
    bool rendersImage = false;
    bool previews = false; ///< shows how the pages will be printed

    const ScorePage* currentPage = nullptr;
    const SystemLine* currentLine = nullptr;
    const StaffLine* currentStaffLine = nullptr;
    /// Staff lines that are not active are drawn faded. Without the function all are active.
    std::function<bool(const StaffLine&)> isStaffLineActive;
    std::function<void(const ScorePage&)> drawBehind; ///< Gets the empty paper of each page; may be missing.

    bool showsMargins = false;
    bool showsHandles = false; ///< of the current staff line
    bool showsVelocities = false;
    bool showsTempo = false;
    bool showsVoiceLines = false;
    // Marks on the current line
    bool showsSystemBackground = false;
    bool showsStaffRange = false;
    bool showsSystemMarkers = false;

    bool IsOnScreen() const { return !rendersImage && !previews; }
};

} // namespace vx
