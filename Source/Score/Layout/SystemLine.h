#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Staff.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CPart;
class CSystem;
class ScoreDrawContext;
class ScorePage;
class StaffLine;
struct ScoreViewState;

/// Spaces and indents are used up to half a metre either way, so that the sums for a damaged file do not overflow.
constexpr int32_t BoundedSpace(int32_t length) { return std::clamp(length, -180'000, 180'000); }

/// One bar of a line, and the room that the signatures take at its two ends.
struct SystemColumn
{
    CSystem* bar = nullptr;

    // From the bar's left edge
    int32_t pad = 0;     ///< where the clef begins
    int32_t clefEnd = 0; ///< where the key signature begins
    int32_t keyEnd = 0;  ///< where the time signature begins
    int32_t timeEnd = 0; ///< where a repeat sign stands that opens the line
    int32_t contentStart = 0;

    // From the right edge of the line's last bar, leftwards: the signatures that announce the next line
    int32_t courtesyTime = 0;
    int32_t courtesyKeyEnd = 0;
    int32_t courtesyEnd = 0; ///< where the barline stands
    int32_t contentEnd = 0;  ///< where the next line's clef stands before the barline, if it is announced
};

/// Where a staff of the part stands in a line, also when the line does not show it.
struct SystemStaffItem
{
    CStaff* staff = nullptr;
    StaffLine* staffLine = nullptr; ///< null when it is hidden
    int32_t y = 0;                  ///< of its middle, from the top line of the first staff
    CRect marker;                   ///< in device units, as last drawn
};

/// One line of music: bars side by side, with a staff line for each staff that they show. Its page owns it, so it lasts
/// until the part's next pagination. Lengths are layout units.
class SystemLine
{
public:
    explicit SystemLine(CPart& part);
    ~SystemLine();

    // Layout, in the order in which a pagination asks for it

    void AddBar(CSystem& bar);    ///< the first one gives the line its indents and spaces
    void SetWidth(int32_t width); ///< stretches the bars to fill it, between the indents
    void TakeBackBars();          ///< when lines of other pages have held them for a while
    void BuildStaffLines();
    void Shrink(int32_t excess);       ///< takes it from the spaces around the staves, when they have that much
    int32_t GetFreePaperBelow() const; ///< The last line of a page that was read has all that lies under it.
    void GiveUpPaperBelow(int32_t length);
    void SetSpaceBeforeLine(int32_t space) { spaceBeforeLine = space; } ///< Its first bar has another one then.
    void SetPage(ScorePage& newPage) { page = &newPage; }
    void FinishLayout(); ///< gives the bars the room for their signatures

    // After an edit that leaves the bars where they are
    void Relayout(bool lyricsOnly); ///< builds the items of the staff lines now
    void ResetDisplayItems();       ///< leaves that to the next drawing

    // Its size
    int64_t GetNominalWidth() const { return nominalWidth; } ///< of its bars before they are stretched
    int32_t GetBarAreaWidth() const { return barAreaWidth; }
    int32_t GetLeftIndent() const { return leftIndent; }
    int32_t GetRightIndent() const { return rightIndent; }
    int32_t GetNamesX() const { return namesX; }
    int32_t GetLinePadding() const { return linePadding; } ///< above the first staff, and below the last
    int32_t GetSpaceBeforeLine() const { return spaceBeforeLine; }
    int32_t GetHeight() const;
    // From the top edge of the page
    int32_t GetTop() const;
    int32_t GetContentTop() const { return GetTop() + spaceBeforeLine; }
    int32_t GetStaffLineY(const StaffLine& staffLine) const;

    // Where it stands; null where there is none
    CPart& GetPart() const { return part; }
    ScorePage& GetPage() const { return *page; }
    bool IsFirstOnPage() const;
    bool IsLastOnPage() const;
    bool IsFirstOfPart() const;
    SystemLine* PreviousLine() const; ///< across pages
    SystemLine* NextLine() const;
    bool StandsBeside(const SystemLine& former) const; ///< They are the halves of a line that was cut.

    // Its bars. A line has at least one.
    const std::vector<SystemColumn>& GetColumns() const { return columns; }
    std::vector<CSystem*> GetBars() const;
    CSystem* GetBar(size_t column) const; ///< null outside the range
    CSystem& FirstBar() const { return *columns.front().bar; }
    CSystem& LastBar() const { return *columns.back().bar; }
    bool HasBar(const CSystem& bar) const;
    CMeasure* FirstMeasure(const CStaff& staff) const;
    CMeasure* LastMeasure(const CStaff& staff) const;

    // Its staff lines, from the top; null where there is none
    const std::vector<std::unique_ptr<StaffLine>>& GetStaffLines() const { return staffLines; }
    StaffLine* FirstStaff() const;
    StaffLine* LastStaff() const;
    StaffLine* FindStaffLine(const CStaff& staff) const;
    bool HasStaff(const CStaff& staff) const { return FindStaffLine(staff) != nullptr; }
    int IndexOfStaffLine(const StaffLine& staffLine) const; ///< -1 when it is not here
    // Not counting ossias
    StaffLine* FirstVisibleStaff() const { return NormalStaffLine(0); }
    StaffLine* NormalStaffLine(int number) const;
    int NormalStaffCount() const;

    // All staves of the part but the ossias, once the line is registered
    const SystemStaffItem* FindStaffPosition(const CStaff& staff) const;
    const SystemStaffItem* StaffPositionAt(CPoint devicePoint) const;

    // Drawing: Drawing/PageDrawing.cpp

    void Register(ScoreDrawContext& context);
    void Draw(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip);

    // Edits: Edits/SystemLineEdits.cpp. They change bars and measures; the next pagination shows it. With toEnd they go
    // on to the end of the part.

    void SetLeftIndentWithUndo(CEditTransaction& transaction, int32_t indent);
    void SetRightIndentWithUndo(CEditTransaction& transaction, int32_t indent);
    void SetNamesXWithUndo(CEditTransaction& transaction, int32_t x);
    void SetSpaceBeforeWithUndo(CEditTransaction& transaction, int32_t space);
    void SetSpaceBeforeAllWithUndo(CEditTransaction& transaction, int32_t space); ///< whichever bar opens the line
    void SetPaddingWithUndo(CEditTransaction& transaction, int32_t padding, bool toEnd);
    void SetMeasureSpacingWithUndo(CEditTransaction& transaction, size_t staffLineIndex, int32_t above, int32_t below,
                                   int32_t staffSpace, bool toEnd);
    /// Only the first bar keeps the line's settings: the others get those of the next line.
    void ResetBarParamsFromNext(CEditTransaction& transaction);
    void StretchWithUndo(CEditTransaction& transaction, int32_t extraWidth);
    void FixWidthsWithUndo(CEditTransaction& transaction); ///< the stretched widths become the bars' own
    /// Gives the notes of its bars room in these proportions. Returns false when nobody would notice it: then they keep
    /// theirs.
    bool ShareRoomWithUndo(CEditTransaction& transaction, const std::vector<double>& shares);
    /// Cuts the line at x, behind the bar, into two that stand side by side with a gap between them.
    void SplitWidthWithUndo(CEditTransaction& transaction, CSystem& lastBefore, int32_t x);
    void ClearStaffWithUndo(CEditTransaction& transaction, int staffIndex, bool toEnd); ///< and hides it
    void ShowStaffWithUndo(CEditTransaction& transaction, int staffIndex, bool toEnd);
    /// A staff of the kind above or below the staff line: one that is hidden there, or else a new one. An ossia staff
    /// is used again when it is free at x.
    CStaff* InsertStaffWithUndo(CEditTransaction& transaction, const StaffLine& beside, bool below, CStaff::Kind kind,
                                int32_t x);

    using VoiceUsage = std::vector<std::array<bool, 4>>; ///< by the index of the staff, then by voice
    VoiceUsage CollectUsedVoices() const;
    void DeleteUnusedVoices(CEditTransaction& transaction, const VoiceUsage& kept, bool toEnd);

    /// See CSystem::ReorderStavesWithUndo.
    void ReorderStavesWithUndo(CEditTransaction& transaction, const std::vector<int>& order, bool toEnd);
    // Two lines with the same number of bars become one, with the staves of the later line below those of the earlier.
    // False, and nothing changes, when they cannot. Otherwise the part must be paginated before its lines are used
    // again.
    bool CanMergeWithNext() const;
    bool CanMergeWithPrevious() const;
    bool MergeWithNextWithUndo(CEditTransaction& transaction);
    bool MergeWithPreviousWithUndo(CEditTransaction& transaction);

private:
    void ConnectStaffLines();
    void ShareRoomForNotes();
    void LayoutColumnStarts();
    void LayoutColumnEnds();
    void BuildStaffPositions();
    void DrawEditingMarks(ScoreDrawContext& context, const ScoreViewState& view);
    std::vector<CSystem*> GetBars(bool toEnd) const;

    CPart& part;
    ScorePage* page = nullptr;
    std::vector<SystemColumn> columns;
    std::vector<std::unique_ptr<StaffLine>> staffLines;
    std::vector<SystemStaffItem> staffPositions;
    int64_t nominalWidth = 0;
    int32_t barAreaWidth = 0;
    int32_t leftIndent = 0;
    int32_t rightIndent = 0;
    int32_t namesX = 0;
    int32_t linePadding = 0;
    int32_t spaceBeforeLine = 0;
};

} // namespace vx
