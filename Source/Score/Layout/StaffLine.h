#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Files/RecordTags.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"

#include <optional>
#include <utility>
#include <vector>

namespace vx {

class CMeasure;
class CMeasureChunk;
class CStaff;
class CVerticalEventChunk;
class SystemLine;
struct ScoreViewState;

/// Returns the space of the staff after which the letters of dynamics, tempos and expressions have their size beside
/// all others, too; 0 without staves.
int32_t FindTypicalStaffSpace(const std::vector<int32_t>& staffSpaces);

/// Where the staff lines of a part get their items from.
struct ItemPools
{
    ItemPool<HitItem> hitItems;
    ItemPool<PaintItem> handles;
};

/// Where an ossia staff is there at all, in layout units from the left edge of its staff line.
struct OssiaRange
{
    int32_t from;
    int32_t to;
    int32_t ossiaId;
};

/// One staff within one line of music: its measures in the bars of the line, and the items of all that is drawn there.
/// The system line owns it, so it lasts until the part's next pagination.
///
/// Lengths are layout units. "On the canvas" means among all pages as the draw context has arranged them.
class StaffLine
{
public:
    StaffLine(SystemLine& line, CStaff& staff); ///< takes the staff's measure of each bar of the line
    ~StaffLine();

    // What it shows
    SystemLine& GetSystemLine() const { return line; }
    CStaff& GetStaff() const { return staff; }
    const std::vector<CMeasure*>& GetMeasures() const { return measures; }
    CMeasure& FirstMeasure() const { return *measures.front(); }
    CMeasure& LastMeasure() const { return *measures.back(); }
    bool IsOssia() const;
    int GetStaffIndex() const;
    int GetNormalIndex() const;
    CVerticalEventChunk* FirstVerticalEvent() const;
    /// The next element with the tag, through all measures; the first one after null.
    CMeasureChunk* FirstChunk(const CMeasureChunk* after, RecordTag wanted) const;
    bool HasVoice(int voice) const;

    // Its size
    int32_t GetSpaceAbove() const { return spaceAbove; }
    int32_t GetSpaceBelow() const { return spaceBelow; }
    int32_t GetStaffSpace() const { return staffSpace; }
    int32_t GetTopPosition() const { return topPosition; } ///< the note position of its highest line
    int32_t GetBottomPosition() const { return bottomPosition; }
    int32_t GetHeight() const { return (topPosition - bottomPosition) * staffSpace / 2; }
    /// A staff of few lines takes the room of more. Returns how much of it, as a height, one of its measures has over
    /// or under its own lines.
    int32_t GetHeightOfMissingLines(const CMeasure& measure, bool below) const;
    int32_t GetHeightWithSpaces() const { return spaceAbove + GetHeight() + spaceBelow; }
    int32_t GetWidth() const;
    void ScaleSpaces(double factor); ///< above and below; the measures keep theirs
    void CutSpaceBelow(int32_t length) { spaceBelow -= length; }
    int32_t ClefWidth(size_t column) const; ///< of the clef before the signatures
    int32_t KeyWidth(size_t column) const;

    /// The staff's bracketing, with the ends of each group moved to the staves that the line shows.
    int32_t GetConnectFlags() const { return connectFlags; }
    void SetConnectFlags(int32_t flags) { connectFlags = flags; }

    const std::vector<OssiaRange>& GetOssiaRanges() const { return ossiaRanges; }
    int32_t OssiaValueAt(int32_t x) const; ///< the id of the ossia; 0 outside of all

    // Places on the canvas
    const CRect& GetRect() const { return rect; } ///< from the top line to the bottom line, as last drawn or updated
    void UpdateRect(ScoreDrawContext& context);
    /// From its first line to its last one: drums often have only one, and tablatures six.
    std::pair<int32_t, int32_t> FindLines(ScoreDrawContext& context);
    struct MeasureHit
    {
        CMeasure* measure = nullptr;
        int32_t x = 0; ///< from the measure's left edge
    };
    /// With clamp, an x beside the line gives its first or last measure; without, none.
    MeasureHit MeasureAt(int32_t x, bool clamp) const;
    MeasureHit XInMeasure(const CMeasure& measure, int32_t x) const; ///< no measure when it is not in this line

    // Lyrics
    int32_t GetLyricPosition() const; ///< the height of the first verse
    /// Puts words that would stand in stems or signs under these, and widens the space to the staff below when it has
    /// to. The measures keep their values.
    void MakeRoomForWords(const StaffLine* below);
    int MaxLyricLineCount() const;
    bool HasLyricLines() const { return MaxLyricLineCount() > 0; }
    bool IsLyricLineEmpty(int verse) const;
    // In all events of the line (Edits/LyricEdits.cpp). Inserting fails when there would be too many verses.
    bool InsertLyricLineWithUndo(CEditTransaction& transaction, int verse);
    void DeleteLyricLineWithUndo(CEditTransaction& transaction, int verse);

    // Items: StaffLineItems.cpp. Drawing builds those that are missing.

    const HitItemList& GetDisplayItems() const { return displayItems; } ///< the smallest first
    const HitItemList& GetBarlineItems() const { return barlineItems; }
    const HitItemList& GetLyricItems() const { return lyricItems; }
    const PaintItemList& GetHandles() const { return handles; }
    void BuildDisplayItems();
    void EnsureDisplayItems();
    void BuildLyricItems();
    void BuildHandles();
    void ReleaseItems();

    /// The smallest item at the point that accepts the tool; x is on the canvas. Null when there is none. On the
    /// screen, what has a printed height (Drawing/PrintedHeights.h) may stand a little beside the notes' places.
    HitItem* ItemAt(int32_t x, const HeightOnPage& atNotes, const HeightOnPage& printed, const ToolQuery& tool) const;
    HitItem* ItemAt(int32_t x, const HeightOnPage& height, const ToolQuery& tool) const
    {
        return ItemAt(x, height, height, tool);
    }
    HitItem* LyricItemOf(const CChunk& event) const;
    int32_t GetFootOfEndings(); ///< the height at which their hooks end; 0 where there are none
    PaintItem* HandleNear(CPoint devicePoint) const;
    PaintItem* FindHandle(const HandleKey& key) const;
    PaintItem* FindHandleByValue(int32_t value, int32_t kind) const;
    /// Moves the handles of all selected elements that are of the same value and kind as the given one.
    void DragHandles(const PaintItem& model, int32_t dx, int32_t dy, CEditTransaction& transaction);

    // What meets an area of the canvas. Each appends to the list.
    void CollectMeasuresInRect(ScoreDrawContext& context, const CRect& area, std::vector<CMeasure*>& found);
    void CollectItemsInRect(ScoreDrawContext& context, const CRect& area, const ToolQuery& tool,
                            std::vector<HitItem*>& found);

    // Drawing: Drawing/StaffLineDrawing.cpp and Drawing/StaffLineOverlays.cpp

    void Register(ScoreDrawContext& context);
    void MakeCurrent(ScoreDrawContext& context) const;                ///< with the x origin at its left edge
    void Draw(ScoreDrawContext& context, const ScoreViewState* view); ///< the lines of the staff, and ledger lines
    void DrawDisplayItems(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip) const;
    void DrawBarlineItems(ScoreDrawContext& context, const CRect* clip) const;
    void DrawLyricItems(ScoreDrawContext& context) const; ///< See Drawing/LyricDrawing.cpp.
    void DrawHandles(ScoreDrawContext& context) const;
    void DrawVelocities(ScoreDrawContext& context) const;
    void DrawTempoCurve(ScoreDrawContext& context) const; ///< of the tempo marks of all staves

    // Edits: Edits/StaffLineEdits.cpp

    void SetSpaceAboveWithUndo(CEditTransaction& transaction, int32_t space);
    void SetSpaceBelowWithUndo(CEditTransaction& transaction, int32_t space);
    /// Empties and hides the staff in this line, with its ossias. Its texts and tempo marks go to a neighbour.
    void DeleteStaffWithUndo(CEditTransaction& transaction);
    void TransposeSelectedWithUndo(CEditTransaction& transaction, int steps, int staves);

    /// One stroke of the mouse over the velocities that DrawVelocities shows; x counts from the left edge of the line.
    /// True when a note changed.
    bool SetVelocitiesAlongLine(CEditTransaction& transaction, int32_t x1, int32_t level1, int32_t x2, int32_t level2);

private:
    void KeepItemsOfOssias();

    SystemLine& line;
    CStaff& staff;
    std::vector<CMeasure*> measures;
    int32_t spaceAbove = 0;
    int32_t spaceBelow = 0;
    int32_t staffSpace = 1;
    int32_t topPosition = 0;
    int32_t bottomPosition = 0;
    int32_t connectFlags = 0;
    int32_t highestLyricPosition = INT32_MAX; ///< where the notes and signs leave room
    std::vector<OssiaRange> ossiaRanges;
    CRect rect;

    HitItemList displayItems;
    HitItemList barlineItems;
    HitItemList lyricItems;
    PaintItemList handles;
    bool hasDisplayItems = false;
    bool hasHandles = false;
    std::optional<int32_t> footOfEndings; ///< once it was needed
};

} // namespace vx
