#pragma once

#include "Framework/Core/Geometry.h"

#include <cstdint>

/// What is drawn around the music: frames, headers, brackets and names, and the marks that only the screen shows.
/// Lengths are layout units, unless a comment says pixels.
namespace vx {

class CBitmap;
class CETextStyleMgr;
class CString;
class PaintItem;
class ScoreDrawContext;
class StaffLine;

// On the current page

void DrawPageFrame(ScoreDrawContext& context); ///< along its margins
// y is the bottom of the text, from the top margin.
void DrawPageTitle(ScoreDrawContext& context, int y, const CString& text);
void DrawPageHeaderRight(ScoreDrawContext& context, int y, const CString& text);

enum class PageSide
{
    Left,
    Middle,
    Right
};
void DrawPageNumber(ScoreDrawContext& context, bool atTop, PageSide side, int number);
void DrawPageImage(ScoreDrawContext& context, const CBitmap& image); ///< enlarged until it fills the page
void DrawPageTextLines(ScoreDrawContext& context, const CString& text, const CRect& clip);

// From one staff line of the current page down to another

void DrawSystemBracket(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last);
void DrawBrace(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last, bool besideBracket);
void DrawStaffRangeMarks(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last);
void DrawSystemBackground(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last);

// On the current staff line; x counts from the x origin

/// x counts from the left margin of the page here. The name stands in the middle between the current staff line and the
/// last one that it is for.
void DrawInstrumentName(ScoreDrawContext& context, const CString& text, int x, bool small,
                        const StaffLine* last = nullptr);
/// Returns whether it would not be too small there, for want of an indent and of a margin.
bool CanReadInstrumentName(const ScoreDrawContext& context, const CString& text, int x, bool small);
/// Returns the indent that a line needs so that a name of its staves, which begins at x, stands there in one line.
int32_t FindIndentForName(const CETextStyleMgr& styles, const CString& name, int32_t x, bool small = false);
/// A small triangle left of the staff, so far below its top line. Returns the pixels that it covers.
CRect DrawSystemMarker(ScoreDrawContext& context, int y);
void DrawHandlePoint(ScoreDrawContext& context, PaintItem& handle); ///< and tells the handle where that is
void DrawHandleLink(ScoreDrawContext& context, const PaintItem& handle);
void DrawStaffGuideLine(ScoreDrawContext& context, int fromX, int toX, int height, uint32_t colour);
void DrawStaffMarkerLine(ScoreDrawContext& context, int x, int fromHeight, int toHeight, uint32_t colour);
void DrawStaffLabel(ScoreDrawContext& context, int x, int height, const CString& text);

void DrawSelectionFrame(ScoreDrawContext& context, CRect pixels);

} // namespace vx
