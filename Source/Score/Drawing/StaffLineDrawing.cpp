// A staff line draws the lines of its measures, and then each element through its item.

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"

namespace vx {

namespace {

std::vector<XRange> ToXRanges(const std::vector<OssiaRange>& ossias)
{
    std::vector<XRange> ranges;
    for (const OssiaRange& ossia : ossias)
        ranges.push_back({ossia.from, ossia.to});
    return ranges;
}

// The step is a pointer to a member function, so the same loop walks up or down. It stops at the
// first staff that is no ossia: with two ossias between two ordinary staves, the upper one counts
// 2 below and the lower one 2 above.
int CountOssiasBeside(const CStaff& staff, CStaff* (CStaff::*step)() const)
{
    int count = 0;
    for (const CStaff* other = (staff.*step)(); other != nullptr && other->IsOssia(); other = (other->*step)())
        ++count;
    return count;
}

// Without a view, or with one that is not on screen, the flags carry ink only, so handles and
// voice lines stay off paper.
uint32_t DrawFlagsOf(const StaffLine& staffLine, const ScoreDrawContext& context, const ScoreViewState* view)
{
    if (view == nullptr || !view->IsOnScreen())
        return context.IsBlackAndWhite() ? DrawBlack : DrawActive;
    // A view that supplies no test for activity has all its staff lines treated as active.
    const bool active = view->isStaffLineActive == nullptr || view->isStaffLineActive(staffLine);
    return (active ? DrawActive : 0) | (view->showsHandles ? DrawWithHandles : 0) |
           (view->showsVoiceLines ? DrawWithVoiceLines : 0);
}

/// On the item's own staff line, whichever is current.
void DrawOnItsLine(const HitItem& item, ScoreDrawContext& context, const StaffLine* active, uint32_t drawFlags,
                   bool withChildren)
{
    if (item.Has(HitItem::Lyric))
        return;
    // The caller's DrawActive bit is replaced in both directions, because the items of one chunk
    // may lie on several staff lines of which only one is active. A null active line makes them
    // all active.
    const bool isActive = active == nullptr || active == &item.GetStaffLine();
    item.GetStaffLine().MakeCurrent(context);
    item.Draw(context, isActive ? drawFlags | DrawActive : drawFlags & ~DrawActive, nullptr, withChildren);
}

} // namespace

// Items

void HitItem::Draw(ScoreDrawContext& context, uint32_t drawFlags, const CRect* clip, bool withChildren) const
{
    if (!context.IsItemInClipColumns(left, right, clip))
        return;
    // A tempo mark that is not shown leaves no trace at all, whereas a hidden chunk further down
    // is still drawn, with DrawHidden set. The cast relies on the tag tested just before it.
    if (chunk->tag == tags::TempoMark && !static_cast<const CTempoMarkChunk*>(chunk)->IsShown())
        return;
    if (!context.IsNotScreen()) // Paper shows no selection.
        drawFlags |= (chunk->IsSelected() ? DrawSelected : 0) | (chunk->IsHighlighted() ? DrawHighlighted : 0);
    drawFlags |= chunk->IsHidden() ? DrawHidden : 0;
    // Nothing reads this object. It is there for what its construction and destruction do around
    // the chunk's Draw, so it needs a name and has to stand before that call.
    const PrintedHeights heights(context, *chunk);
    chunk->Draw(context, *this, drawFlags, withChildren);
}

// Reaches the item's siblings too: the chunk goes through all its handle items, each on its own
// staff line, and not just through this one.
void HitItem::DrawChunkOnAllStaffLines(ScoreDrawContext& context, const StaffLine* active, uint32_t drawFlags,
                                       bool withChildren) const
{
    chunk->DrawHandleItems(context, active, drawFlags, withChildren);
}

void CChunk::DrawHandleItems(ScoreDrawContext& context, const StaffLine* active, uint32_t drawFlags,
                             bool withChildren) const
{
    // DrawOnItsLine makes another staff line current for each item, so the place is saved before
    // the loop starts.
    const SavedPlace place(context);
    for (const HitItem* item : hitItems)
        DrawOnItsLine(*item, context, active, drawFlags, withChildren);
}

// Staff lines are compared by address, so the caller must pass the very object that the items
// refer to, not a copy. The active line is a separate matter and may be a different one.
void CChunk::DrawHandleItemsOfLine(const StaffLine& staffLine, ScoreDrawContext& context, const StaffLine* active,
                                   uint32_t drawFlags, bool withChildren) const
{
    const SavedPlace place(context);
    for (const HitItem* item : hitItems) {
        if (&item->GetStaffLine() == &staffLine)
            DrawOnItsLine(*item, context, active, drawFlags, withChildren);
    }
}

// Measures

void CMeasure::DrawStaffLines(ScoreDrawContext& context, uint32_t drawFlags) const
{
    // Selection and rhythm errors are aids for editing: they are left out in black drawing and
    // wherever the context is not the screen.
    const bool showsMarks = (drawFlags & DrawBlack) == 0 && !context.IsNotScreen();
    MeasureLines lines;
    lines.lineCount = GetLineCount();
    lines.bottomLine = GetBottomLinePosition();
    lines.hiddenLines = params[HiddenLines];
    lines.width = GetSystemWidth();
    lines.repeatsLastMeasure = repeatLast;
    lines.selected = showsMarks && (measureSelected || measureHighlighted);
    lines.rhythmError = showsMarks && bar->GetPart().GetProperties().GetPageBool(setting::ShowRhythmErrors) &&
                        (HasDurationError() || IsDoubtful());
    // The lines come before the rest, which thus lies on top of them.
    DrawMeasureStaffLines(context, lines);
    if (bar->GetMultiRestCount() != 0) {
        const CBarlineChunk::Kind end = bar->GetEndBarline()->GetKind();
        const bool hasDots = end == CBarlineChunk::EndRepeat || end == CBarlineChunk::EndAndStartRepeat;
        // Repeat dots stand inside the end of the measure, so the rest gives up one and a half
        // line spaces there. Multiplying first keeps the half: a spacing of 7 gives 10, not 7. As
        // the rest is centred in what remains, it moves left by half that room.
        const int32_t roomForDots = hasDots ? GetRowLineSpacing() * 3 / 2 : 0;
        DrawMultiMeasureRest(context, XOfPosition(0), XOfPosition(MeasureWidth) - roomForDots,
                             bar->GetMultiRestCount());
    }
}

// Staff lines

void StaffLine::Register(ScoreDrawContext& context)
{
    StaffLinePlacement placement;
    placement.staffNumber = GetStaffIndex();
    placement.xOffset = line.GetLeftIndent();
    placement.spaceAbove = spaceAbove;
    placement.lineSpacing = staffSpace;
    placement.spaceBelow = spaceBelow;
    placement.topPosition = topPosition;
    placement.bottomPosition = bottomPosition;
    placement.staffCount = static_cast<int>(line.GetStaffLines().size());
    // Only an ordinary staff counts the ossias next to it; for an ossia both counts keep their
    // defaults.
    if (!IsOssia()) {
        placement.ossiasAbove = CountOssiasBeside(staff, &CStaff::GetPrevStaff);
        placement.ossiasBelow = CountOssiasBeside(staff, &CStaff::GetNextStaff);
    }
    placement.isFirst = line.FirstStaff() == this;
    placement.isLast = line.LastStaff() == this;
    // A staff that starts no barline group is joined to the one above, and one that ends no group
    // may be bridged to the one below. Both are read from the same flags.
    placement.joinedAbove = (connectFlags & bracketing::Barlines.starts) == 0;
    placement.mayBeBridged = (connectFlags & bracketing::Barlines.ends) == 0;
    placement.partiallyVisible = IsOssia();
    placement.visibleRanges = ToXRanges(ossiaRanges);
    context.AddStaffLine(this, placement);
}

// Sets the staff first and the x origin second, so that the origin is taken for the new staff.
// Drawing in layout units relies on both.
void StaffLine::MakeCurrent(ScoreDrawContext& context) const
{
    context.SetCurrentStaff(this);
    context.UseStaffX();
}

void StaffLine::Draw(ScoreDrawContext& context, const ScoreViewState* view)
{
    // DrawDisplayItems is const and builds nothing, so the display items have to exist before it
    // runs. They are made ready here.
    EnsureDisplayItems();
    UpdateRect(context);
    MakeCurrent(context);
    if (IsOssia()) {
        const std::vector<XRange> ranges = ToXRanges(ossiaRanges);
        context.SetVisibleRanges(ranges);
        context.ClipToVisibleRanges(ranges);
    }

    const uint32_t drawFlags = DrawFlagsOf(*this, context, view);
    context.BeginChunkDraw(drawFlags);
    for (const CMeasure* measure : measures) {
        measure->DrawStaffLines(context, drawFlags);
        // Each measure draws from its own x of 0. With widths 300 and 200, the second one starts
        // at 300 and the origin ends at 500, which is why it is put back before the ledger lines.
        // That second pass leaves the origin at the start of the staff.
        context.AdvanceXOrigin(measure->GetSystemWidth());
    }
    context.UseStaffX();
    for (const CMeasure* measure : measures)
        measure->DrawLedgerLines(context);
    context.EndChunkDraw();
    if (IsOssia())
        context.ResetClipRegion();

    // The links belong only to the staff line the view is working on, and they come after the clip
    // region of an ossia is lifted, so its ranges do not cut them. Handles are built on first
    // need; DrawHandles draws just those that exist by then.
    if (view != nullptr && view->showsHandles && view->currentStaffLine == this) {
        if (!hasHandles)
            BuildHandles();
        for (const PaintItem* handle : handles)
            DrawHandleLink(context, *handle);
    }
}

void StaffLine::DrawDisplayItems(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip) const
{
    MakeCurrent(context);
    const uint32_t drawFlags = DrawFlagsOf(*this, context, view);
    for (const HitItem* item : displayItems)
        item->Draw(context, drawFlags, clip, false);
}

// The clip merely helps to choose the ink here: without one, or in black and white, the items are
// black.
void StaffLine::DrawBarlineItems(ScoreDrawContext& context, const CRect* clip) const
{
    MakeCurrent(context);
    // Endings and bar numbers reach far beyond the item of their barline, so none is left out.
    for (const HitItem* item : barlineItems)
        item->Draw(context, clip == nullptr || context.IsBlackAndWhite() ? DrawBlack : DrawActive, nullptr, false);
}

void StaffLine::DrawHandles(ScoreDrawContext& context) const
{
    MakeCurrent(context);
    for (PaintItem* handle : handles)
        DrawHandlePoint(context, *handle);
}

} // namespace vx
