#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Layout/PageFormat.h"

#include <memory>
#include <optional>
#include <vector>

namespace vx {

class CBitmap;
class CMeasure;
class CPart;
class CSystem;
class HitItem;
class ScoreDrawContext;
class StaffLine;
class SystemLine;
struct ScoreViewState;
struct ToolQuery;

/// One page of a part, with its lines of music. The part owns it, until its next pagination. Lengths are layout units.
class ScorePage
{
public:
    static constexpr int32_t TitleHeight = 4572;
    static constexpr int32_t ComposerHeight = 3048;

    /// The first page of a part has room for the headers that the part shows.
    ScorePage(const PageFormat& format, int index, CPart& part);
    ~ScorePage();

    // Filling it

    /// Stretches the line to the width of the page and takes it, unless it does not fit any more or asks for a new
    /// page. The first line is always taken.
    bool AddSystem(std::unique_ptr<SystemLine>& line);
    /// Whether it would take one more line if its others left that much more room.
    bool HasRoomFor(const SystemLine& line, int32_t moreRoom) const;
    void FitHeightToFirstLine();
    void RelayoutLines(); ///< after edits that leave the bars where they are

    // Where it stands
    CPart& GetPart() const { return part; }
    int GetIndex() const { return index; } ///< in its part
    int GetScoreIndex() const { return scoreIndex; }
    void SetScoreIndex(int newIndex) { scoreIndex = newIndex; }
    bool IsFirstPage() const { return index == 0; }
    ScorePage* NextPage() const; ///< of the part; null after the last
    ScorePage* PreviousPage() const;

    // Its size
    const PageFormat& GetFormat() const { return format; }
    CSize GetSize() const { return {format.width, format.height}; }
    int32_t GetContentWidth() const { return format.GetContentWidth(); }
    int32_t GetContentHeight() const { return format.height - format.topMargin - format.bottomMargin; }
    int32_t GetTitleHeight() const { return titleHeight; } ///< 0 when it prints none
    int32_t GetHeaderHeight() const { return titleHeight + composerHeight; }
    int32_t GetUsedHeight() const { return usedHeight; } ///< by its lines
    CString DescribeSize() const { return format.DescribeSize(); }

    // Its lines, from the top; null where there is none
    const std::vector<std::unique_ptr<SystemLine>>& GetLines() const { return lines; }
    int IndexOfSystem(const SystemLine& line) const; ///< -1 when it is not here
    int32_t GetLineTop(const SystemLine& line) const;
    SystemLine* NextLine(const SystemLine* line, bool acrossPages) const;     ///< the first one after null
    SystemLine* PreviousLine(const SystemLine* line, bool acrossPages) const; ///< the last one before null
    SystemLine* LineOfBar(const CSystem& bar) const;
    SystemLine* LineOfBarIndex(int barIndex) const;
    SystemLine* LineOfBarNumber(int32_t number) const;
    std::vector<StaffLine*> CollectStaffLines() const; ///< of all its lines

    // Finding things by their place on the canvas: Layout/ScorePageHits.cpp. The context must have the page registered.

    void UpdateStaffLineRects(ScoreDrawContext& context);
    StaffLine* NearestStaffLine(CPoint point, ScoreDrawContext& context) const;
    StaffLine* StaffLineAt(CPoint point, ScoreDrawContext& context) const; ///< null between the staves
    // These append to the list.
    void SelectMeasuresInRect(ScoreDrawContext& context, const CRect& area, std::vector<CMeasure*>& found) const;
    void SelectItemsInRect(ScoreDrawContext& context, const CRect& area, const ToolQuery& tool,
                           std::vector<HitItem*>& found) const;

    enum class Heading
    {
        Title,
        Composer
    };
    /// The text above the music under a point, which counts from the corner of the page.
    std::optional<Heading> HeadingAt(CPoint point) const;

    // Drawing: Drawing/PageDrawing.cpp. A printer has no view, and gets no paper drawn. The clip rectangle is in device
    // pixels; without one nothing is left out.

    void Register(ScoreDrawContext& context);
    void Draw(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip);
    /// The scanned page in place of the music, or else the text that says why it is missing.
    void DrawImage(ScoreDrawContext& context, const CBitmap* image, const CRect& clip,
                   const CString& missingText) const;

private:
    CString GetTitleText() const; ///< of the score, and of its part when it has several
    void DrawNumber(ScoreDrawContext& context) const;
    void DrawHeaders(ScoreDrawContext& context) const;

    PageFormat format;
    CPart& part;
    int index;
    int64_t FindExcess(const SystemLine& line) const;
    bool PutInItsHalf(SystemLine& line); ///< For a scan, which may show two pages side by side.

    int scoreIndex = -1;
    int32_t titleHeight = 0;
    int32_t composerHeight = 0;
    int32_t usedHeight = 0;
    bool isInRightHalf = false; ///< Whether its last line stands there, on a scan of two pages.
    std::vector<std::unique_ptr<SystemLine>> lines;
};

} // namespace vx
