#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/ScoreUnits.h"

#include <optional>

namespace vx {

class ScoreDrawContext;
class StaffLine;

/// The grey note, with its ledger lines, that shows where a click would put a note. The view draws it last
/// in each painting; when it moves, the view repaints only the rectangle that MoveTo or Hide returns.
///
/// It never looks at its staff line again after MoveTo, so the layout may change meanwhile.
class NoteEntryCursor
{
public:
    explicit NoteEntryCursor(ScoreDrawContext& context) : context(context) {}

    enum class Stems
    {
        None,
        Usual,   ///< Down from the middle line on.
        Reversed ///< The user has turned them round.
    };
    /// The point is in device pixels of the canvas. Beside the staff line, and far above or below it, nothing shows.
    /// With a stem it also has the flags of the duration.
    CRect MoveTo(const StaffLine& line, CPoint point, Stems stems = Stems::None,
                 int32_t durationCode = duration::Quarter);
    CRect Hide();

    bool IsVisible() const { return ghost.has_value(); }
    int GetPosition() const { return ghost->position; } ///< The note position, while it is visible.

    void Draw() const; ///< The context must be attached.

private:
    struct Ghost
    {
        const StaffLine* line;
        int x; ///< From the left edge of the staff line.
        int position;
        int bottomLine;
        int topLine;
        int stemLength; ///< A height; below 0 the stem points down.
        int32_t durationCode;
        CRect bounds;
    };
    std::optional<Ghost> FindGhost(const StaffLine& line, CPoint point, Stems stems, int32_t durationCode) const;

    ScoreDrawContext& context;
    std::optional<Ghost> ghost;
};

} // namespace vx
