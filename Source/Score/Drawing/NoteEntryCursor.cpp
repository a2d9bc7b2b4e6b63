/*
 * Finds, stores and draws the grey note at the mouse pointer. MoveTo drops the old ghost, lets
 * FindGhost work out a new one and returns the rectangle that covers both. Draw then paints from
 * the stored values alone, without the measures or the pointer. Both FindGhost and Draw change the
 * context's current staff, so each holds a SavedPlace meanwhile.
 */
#include "Score/Drawing/NoteEntryCursor.h"

#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

constexpr uint32_t Grey = 0x808080;
constexpr int FarthestSteps = 11; // from the outer lines
constexpr int StemSteps = 7;

// Makes x relative to each measure in turn: with widths of 100 and 80, 130 fails the first and is
// 30 in the second. An x on a shared border belongs to the left measure.
const CMeasure* MeasureUnder(const StaffLine& line, int x)
{
    for (const CMeasure* measure : line.GetMeasures()) {
        if (x >= 0 && x <= measure->GetSystemWidth())
            return measure;
        x -= measure->GetSystemWidth();
    }
    return nullptr;
}

} // namespace

CRect NoteEntryCursor::MoveTo(const StaffLine& line, CPoint point, Stems stems, int32_t durationCode)
{
    // The old rectangle has to be fetched before the ghost is replaced, or the old note would stay
    // on the screen.
    CRect changed = Hide();
    ghost = FindGhost(line, point, stems, durationCode);
    if (ghost)
        changed.UnionWith(ghost->bounds);
    return changed;
}

CRect NoteEntryCursor::Hide()
{
    const CRect changed = ghost ? ghost->bounds : CRect();
    ghost.reset();
    return changed;
}

std::optional<NoteEntryCursor::Ghost> NoteEntryCursor::FindGhost(const StaffLine& line, CPoint point, Stems stems,
                                                                 int32_t durationCode) const
{
    const SavedPlace place(context);
    // The x origin and the positions read below are those of the current staff line, so this comes
    // first.
    line.MakeCurrent(context);
    const int x = context.ToLayout(point.x) - context.GetXOrigin();
    const CMeasure* measure = MeasureUnder(line, x);
    if (measure == nullptr || !context.HasCurrentStaff())
        return std::nullopt;

    const bool onTablature = line.GetStaff().IsTablature();
    const int position =
        onTablature ? context.LinePositionOfDeviceY(point.y) : context.PositionOfDeviceY(point.y, false);
    // On a tablature only the lines themselves can be hit.
    const int reach = onTablature ? 0 : FarthestSteps;
    if (StepOf(position) < line.GetBottomPosition() - reach || StepOf(position) > line.GetTopPosition() + reach)
        return std::nullopt;

    const int bottomLine = measure->GetBottomLinePosition();
    const int topLine = bottomLine + 2 * (measure->GetLineCount() - 1);
    // The head, and the ledger lines between it and the staff
    const int nearestLine = std::clamp(StepOf(position), bottomLine, std::max(bottomLine, topLine));
    CRect bounds(point.x, context.DeviceYOfPosition(position), point.x, context.DeviceYOfPosition(nearestLine));
    bounds.Normalize();
    // The inequality acts as an exclusive or: Reversed turns the usual direction round.
    const bool stemDown = CallsForStemDown(position) != (stems == Stems::Reversed);
    const int stemSteps = stems == Stems::None || onTablature ? 0 : stemDown ? -StemSteps : StemSteps;
    const int stemEnd = context.DeviceYOfPosition(position + stemSteps);
    bounds.top = std::min(bounds.top, stemEnd);
    bounds.bottom = std::max(bounds.bottom, stemEnd);
    // So far the rectangle has no width; the margin makes room for the head, flags and ledger
    // lines beside the point.
    bounds.Grow(2 * context.GetLineSpacing() + 2, context.GetLineSpacing() + 2);
    return Ghost{&line, x, position, bottomLine, topLine, stemSteps * HeightOfStep, durationCode, bounds};
}

void NoteEntryCursor::Draw() const
{
    if (!ghost)
        return;
    const SavedPlace place(context);
    context.SetCurrentStaff(ghost->line);
    context.UseStaffX();
    const ChunkColour colour(context, DrawActive | DrawInOwnColour, -1, Grey);
    // The head lies to the left of x, so only the left side gets its position. The bottom line,
    // given for the right, calls for no ledger line there.
    DrawLedgerLines(context, ghost->x, ghost->position, ghost->position, ghost->bottomLine, ghost->bottomLine,
                    NormalLedgerHead, ghost->bottomLine, ghost->topLine);
    DrawCursorNoteHead(context, ghost->x, ghost->position);
    if (ghost->stemLength != 0) {
        // A stem that points up stands at x, the right edge of the head; one that points down
        // stands a head's width further left.
        const int left = ghost->x - HeadWidth(context.ToLayout(context.GetLineSpacing()), false);
        DrawStem(context, ghost->stemLength > 0 ? ghost->x : left, ghost->durationCode, ghost->position,
                 ghost->position, ghost->stemLength, NormalFlags, 0);
    }
}

} // namespace vx
