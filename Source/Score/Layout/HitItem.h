#pragma once

#include "Score/Layout/HeightOnPage.h"
#include "Score/Layout/ItemPool.h"

#include <array>
#include <cstdint>

namespace vx {

class CChunk;
class PaintItemList;
class ScoreDrawContext;
struct CRect;
struct ToolQuery;

/// The rectangle of one element on one staff line: drawing a staff line draws each of its items, and a click is held
/// against them. A list of the staff line owns it. It goes when its element goes, or when the line is laid out anew.
///
/// x counts layout units from the left edge of the staff line. The vertical sides are heights, which grow upwards:
/// `top` is the smaller number, and so the side that lies lower on the page.
class HitItem
{
public:
    enum Flags : uint32_t
    {
        AtLineStart = 0x1,    ///< a clef or key that opens the line
        InFirstMeasure = 0x2, ///< an element of the line's first measure
        FirstBarline = 0x4,   ///< of the line
        LastBarline = 0x8,
        Lyric = 0x10,
        Barline = 0x20,
        StartRepeat = 0x40,  ///< the repeat sign behind the signatures that open the line
        RepeatedClef = 0x80, ///< opens the line or announces the next one, but stands somewhere else
        AccidentalArea = 0x100,
        MarksAbove = 0x200,
        MarksBelow = 0x400
    };

    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    int32_t anchor = 0; ///< the x that the element is drawn at
    uint32_t flags = 0;
    mutable std::array<int32_t, 2> spare = {}; ///< for values of the element's own; it may fill them while it draws

    /// Once for each item. The corners may come in any order.
    void Set(CChunk& element, int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t anchorX);
    void Include(const HitItem& other); ///< grows to cover it
    void Release();                     ///< leaves its list and its element, and is gone

    CChunk& GetChunk() const { return *chunk; }
    StaffLine& GetStaffLine() const { return list->GetStaffLine(); }
    int32_t GetStaffSpace() const;
    int64_t GetArea() const; ///< Where items lie over each other, the smallest one is meant.
    bool Has(uint32_t anyOfFlags) const { return (flags & anyOfFlags) != 0; }

    bool Contains(int32_t x, const HeightOnPage& height) const;
    /// Whether it meets what lies between two points. Touching counts.
    bool Intersects(int32_t fromX, int32_t toX, const HeightOnPage& lowest, const HeightOnPage& highest) const;
    bool IsCentreBelow(int32_t height) const { return (int64_t{top} + bottom) / 2 < height; }

    /// Adds the flags for a selected, highlighted or hidden element. Without a clip rectangle nothing is left out.
    void Draw(ScoreDrawContext& context, uint32_t drawFlags, const CRect* clip, bool withChildren) const;
    /// Draws the element through each of its items: at full strength on the given staff line, or on all without one.
    void DrawChunkOnAllStaffLines(ScoreDrawContext& context, const StaffLine* active, uint32_t drawFlags,
                                  bool withChildren) const;
    void AddChunkHandles(PaintItemList& handles) const;
    void HighlightChunk() const;
    void UnhighlightChunk() const;
    bool IsCommandEnabled(const ToolQuery& tool) const;

private:
    friend class ItemList<HitItem>;
    friend class ItemsOfElement<HitItem>;
    void Unlink();

    ItemList<HitItem>* list = nullptr;
    CChunk* chunk = nullptr;
    HitItem* nextOfElement = nullptr;
};

/// What elements add their items to.
class HitItemList : public ItemList<HitItem>
{
public:
    using ItemList::ItemList;

    HitItem& Add(CChunk& chunk, int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t anchor, uint32_t flags = 0);
    /// False for a hidden element, unless the user has asked to see those.
    bool Shows(const CChunk& chunk) const;
};

} // namespace vx
