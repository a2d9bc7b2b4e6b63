#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/PageLayoutRecord.h"
#include "Score/Drawing/ScoreColours.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Layout/HeightOnPage.h"

#include <unordered_map>
#include <utility>

namespace vx {

class CETextStyleMgr;
class ScorePage;
class StaffLine;

/// What every part of a score is drawn through. It knows where pages and staff lines lie on the canvas, turns layout
/// units and note positions into pixels and back, and keeps fonts and colours. A view has one, and so has a print job.
///
/// First the layout is registered (ResetPageLayout, AddPage, AddStaffLine); then each drawing pass lies between Attach
/// and Detach. While no device context is attached, nothing is drawn or pushed.
///
/// The symbols themselves are functions that take the context: NoteSymbols.h, StaffSymbols.h, MarkSymbols.h,
/// SpannerSymbols.h. Their x is in layout units from the x origin, and their positions are on the current staff line.
class ScoreDrawContext : public ScoreFontSet
{
public:
    static constexpr int PageGapUnit = 457; ///< layout units: the width of a page's shadow, a third of the gap

    explicit ScoreDrawContext(const CETextStyleMgr& textStyles);
    ~ScoreDrawContext();

    const CETextStyleMgr& GetTextStyles() const { return *textStyles; }

    // The scale: device pixels for 100 layout units. Register the layout anew after changing it.
    double GetScale() const { return scale; }
    void SetScale(double newScale) { scale = newScale; }
    int ToDevice(int length) const { return int(length * scale / 100); }
    int ToLayout(int pixels) const { return int(pixels * 100.0 / scale); }
    int Stroke(int width, int leastPixels = 1) const; ///< in whole pixels
    int StrokeForStaves(int width, int leastPixels = 1) const;
    int LineWidth() const { return StrokeForStaves(60); }  ///< of stems
    int ThinStroke() const { return StrokeForStaves(91); } ///< of staff lines and barlines

    // A drawing pass (ScoreDrawContext.cpp)
    void Attach(CDC* dc, bool blackAndWhite, bool notScreen); ///< reads the colours from the application's settings
    void Detach();
    CDC* GetDC() const { return device; }
    bool IsBlackAndWhite() const { return blackAndWhite; }
    bool IsNotScreen() const { return notScreen; }         ///< printer, print preview or image
    void SetColourByIndex(bool on) { colourByIndex = on; } ///< off: all voices in the default colour
    /// Sizes the fonts for the current staff line, or for another distance of lines. False when there is no device
    /// context or no staff line: then there is nothing to draw on.
    bool UseStaffFonts();
    bool UseStaffFonts(int lineSpacing, int leastForWords = 0); ///< which are usually as large as most staves ask

    // Colours, as 0x00BBGGRR. The voice is 0 to 3, or -1; the flags are DrawFlags.
    uint32_t GetColour(ScoreColour use) const { return colours[size_t(use)]; }
    uint32_t ColorForFlags(int voice, int flags, uint32_t ownColour = 0) const;
    void BeginChunkDraw(int flags, int voice = -1, uint32_t ownColour = 0); ///< see also ChunkColour
    void PushColour(uint32_t colour);                                       ///< as pen, brush and text colour
    void EndChunkDraw(int count = 1);                                       ///< pops all three
    void SelectPen(uint32_t colour, int width, int style = 0);
    void PushBrush(uint32_t colour);
    void PushTextColour(uint32_t colour);
    void PopPens(int count = 1);
    void PopBrushes(int count = 1);
    void PopTextColours(int count = 1);

    // Clipping
    void ClipToVisibleRanges(const std::vector<XRange>& ranges); ///< of the current staff line, from the x origin
    void ResetClipRegion();
    /// Whether something between these x may show in a rectangle of device pixels. Without a rectangle it does.
    bool IsItemInClipColumns(int left, int right, const CRect* clip) const;

    // Registering the layout (ScoreDrawContextPages.cpp). Pages and lines are only remembered by their addresses.
    void ResetPageLayout(PageFlowMode mode);
    void AddPage(const ScorePage* page, const PagePlacement& placement);
    void AddStaffLine(const StaffLine* staffLine, const StaffLinePlacement& placement); ///< below the one before
    void AdvanceY(int space) { runningY += space; }                                     ///< before the next one
    void ComputeTypicalLineSpacing();                                                   ///< when all are there
    int GetTypicalLineSpacing() const { return typicalLineSpacing; }

    // Pages. For an index that is none, points and rectangles are all 0.
    CSize GetCanvasExtents() const { return canvasExtents; } ///< layout units
    int GetPageCount() const { return int(pages.size()); }
    const PageLayoutRecord* GetPageRecord(int index) const; ///< null when there is none
    const PageLayoutRecord* GetCurrentPageRecord() const { return GetPageRecord(currentPage); }
    int GetPageIndex(const ScorePage* page) const; ///< -1 when it is not registered
    void SetCurrentPage(const ScorePage* page);
    int PageAtPoint(CPoint layoutPoint) const; ///< -1 beside the pages
    CPoint GetPageOrigin(int index) const;     ///< layout units
    CPoint GetPageOriginScaled(int index) const;
    CRect GetPageRect(int index) const; ///< device pixels
    CRect GetPageRectWithShadow(int index) const;
    void DrawPageBackground(const ScorePage* page, bool imagePage); ///< with its shadow; makes it the current page

    // The current staff line. On one that was never registered nothing is drawn.
    void SetCurrentStaff(const StaffLine* staffLine);
    StaffLine* GetCurrentStaff() const { return const_cast<StaffLine*>(currentStaff); }
    bool HasCurrentStaff() const;
    const StaffLineRecord& GetStaffRecord() const;                            ///< an empty one when there is none
    const StaffLineRecord* FindStaffRecord(const StaffLine* staffLine) const; ///< null when it is not registered
    int GetCurrentLine() const { return currentLine; }                        ///< its index on the current page
    int GetLineSpacing() const { return GetStaffRecord().lineSpacing; }
    int SetCurrentStaffGetHeight(const StaffLine* staffLine);        ///< device pixels from top to bottom line
    CPoint SetCurrentStaffGetLabelPoint(const StaffLine* staffLine); ///< at the page's left edge, above the staff
    void SetVisibleRanges(const std::vector<XRange>& ranges);

    // The x origin: the place on the canvas, in layout units, that the x of symbols counts from. See also SavedPlace.
    int GetXOrigin() const { return xOrigin; }
    void SetXOrigin(int x) { xOrigin = x; }
    void AdvanceXOrigin(int distance) { xOrigin += distance; }
    void UseStaffX() { xOrigin = GetStaffRecord().x; }
    int DeviceX(int x) const { return ToDevice(xOrigin + x); }

    // Note positions and heights (ScoreUnits.h) against device pixels (ScoreDrawContextPositions.cpp)
    bool UsePrintedHeights(bool on) { return std::exchange(printedHeights, on); } ///< see PrintedHeights
    int DeviceYOfPosition(int position) const;
    int DeviceYOfFinePosition(int height) const;
    double DeviceYOfFinePositionExact(int height) const;
    /// Where symbols are painted: with fractions, and through the middle of a line's stroke.
    double InkYOfPosition(int position) const;
    double InkYOfHeight(int height) const;
    /// The preference is the flag of the neighbouring staff that takes over as soon as y leaves the own one, or 0.
    int PositionOfDeviceY(int y, bool allowNeighbour, int preference = 0) const;
    int FinePositionOfDeviceY(int y, bool allowNeighbour, int preference = 0) const;
    /// For the head of a note that is dragged, from its present height. It comes home, or to a staff of the same
    /// player, as soon as that is much nearer, as at its first ledger line. The flags of such staves are given. Before
    /// it comes to another player, it may reach up to the lines there.
    int HeightOfDraggedHead(int y, int from, int otherHands) const;
    HeightOnPage HeightOfDeviceY(int y, bool nearestStep = false) const;
    int LinePositionOfDeviceY(int y) const;                  ///< of the nearest line
    int LyricLineY(int height, int line, int eighths) const; ///< the top of a verse, raised by eighths of its height

private:
    struct Tools;
    struct LinePlace
    {
        int page;
        int line;
    };
    struct PlaceOnStaff
    {
        const StaffLineRecord& record;
        int shift; ///< pixels, beyond the outer staff lines of the page
    };
    PlaceOnStaff FindStaffOfPosition(int position) const;
    double PixelsPerStep(const StaffLineRecord& staff) const;
    bool HasNeighbour(int flag) const;
    int NearestStep(const StaffLineRecord& staff, int y, int stride) const;
    int HeightNearPosition(int position, int y) const;
    void MoveCanvasOriginPast(const PagePlacement& placement);

    const CETextStyleMgr* textStyles;
    double scale = 100;

    CDC* device = nullptr;
    bool blackAndWhite = false;
    bool notScreen = false;
    bool colourByIndex = true;
    std::array<uint32_t, ScoreColourSettings.size()> colours = {};
    std::unique_ptr<Tools> tools; ///< what has been pushed

    std::vector<PageLayoutRecord> pages;
    std::unordered_map<const ScorePage*, int> pageIndices;
    std::unordered_map<const StaffLine*, LinePlace> linePlaces;
    int typicalLineSpacing = 0;
    int largestStaffSpace = 0; ///< layout units
    CSize canvasExtents;

    int currentPage = -1;
    int currentLine = -1;
    const StaffLine* currentStaff = nullptr;
    int xOrigin = 0;
    bool printedHeights = false;

    // While the layout is registered
    PageFlowMode flowMode = PageFlowMode::Row;
    CPoint canvasOrigin; ///< of the next page
    int runningY = 0;
    int rowHeight = 0;
    int rowPageCount = 0;
};

/// Draws in the colour of a state and a voice for as long as it lives.
class ChunkColour
{
public:
    ChunkColour(ScoreDrawContext& context, int flags, int voice = -1, uint32_t ownColour = 0) : context(context)
    {
        context.BeginChunkDraw(flags, voice, ownColour);
    }
    ~ChunkColour() { context.EndChunkDraw(); }
    ChunkColour(const ChunkColour&) = delete;
    ChunkColour& operator=(const ChunkColour&) = delete;

private:
    ScoreDrawContext& context;
};

/// Gives the context its current staff line and its x origin back at the end of the scope.
class SavedPlace
{
public:
    explicit SavedPlace(ScoreDrawContext& context)
        : context(context), staffLine(context.GetCurrentStaff()), xOrigin(context.GetXOrigin())
    {}
    ~SavedPlace()
    {
        if (context.GetCurrentStaff() != staffLine)
            context.SetCurrentStaff(staffLine);
        context.SetXOrigin(xOrigin);
    }
    SavedPlace(const SavedPlace&) = delete;
    SavedPlace& operator=(const SavedPlace&) = delete;

private:
    ScoreDrawContext& context;
    const StaffLine* staffLine;
    int xOrigin;
};

} // namespace vx
