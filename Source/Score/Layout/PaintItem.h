#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Layout/ItemPool.h"

#include <cstdint>

namespace vx {

class CChunk;
class CEditTransaction;

/// Finds a handle again after the line was laid out anew.
struct HandleKey
{
    int32_t chunkId = 0;
    int32_t value = 0;
    int32_t kind = 0;

    bool operator==(const HandleKey& other) const
    {
        return chunkId == other.chunkId && value == other.value && kind == other.kind;
    }
};

/// A point of an element that the user can drag. The handle list of a staff line owns it. It goes when its element
/// goes, or when the line is laid out anew.
class PaintItem
{
public:
    /// The directions in which a handle moves: its value.
    enum Moves : int32_t
    {
        Vertically = 1,
        Horizontally = 2,
        Freely = 3
    };
    /// Kinds that the bases of the elements answer. Each element may number further handles of its own.
    enum Kind : int32_t
    {
        PositionHandle = 1,
        SymbolHandle = 7,
        LyricsHandle = 8
    };

    int32_t x = 0; ///< in layout units from the left edge of the staff line
    int32_t y = 0; ///< a height
    int32_t value = 0;
    int32_t kind = 0;
    bool dragsAlongLine = false; ///< CChunk::DragTo gets x from the left edge of the line, not of a measure
    CPoint devicePoint;          ///< where it was last drawn

    void Set(int32_t newX, int32_t newY, int32_t moves, CChunk& element, int32_t handleKind); ///< once for each item
    void Release(); ///< leaves its list and its element, and is gone

    CChunk& GetChunk() const { return *chunk; }
    StaffLine& GetStaffLine() const { return list->GetStaffLine(); }
    HandleKey GetKey() const;

    /// Partners are drawn with a dotted line between them. Both lose the partners that they had.
    void LinkPartner(PaintItem& other);
    PaintItem* GetPartner() const { return partner; }

    // Dragging. Here x counts layout units on the canvas, like StaffLine::GetRect.
    void DragTo(int32_t toX, int32_t toY, CEditTransaction& transaction);
    void Drop(int32_t toX, int32_t toY, CEditTransaction& transaction); ///< a selection moves together
    void EndDrag();

private:
    friend class ItemList<PaintItem>;
    friend class ItemsOfElement<PaintItem>;
    void Unlink();
    void LeavePartner();

    ItemList<PaintItem>* list = nullptr;
    CChunk* chunk = nullptr;
    PaintItem* nextOfElement = nullptr;
    PaintItem* partner = nullptr;
};

/// What elements add their handles to.
class PaintItemList : public ItemList<PaintItem>
{
public:
    using ItemList::ItemList;

    PaintItem& Add(int32_t x, int32_t y, int32_t moves, CChunk& chunk, int32_t kind);
};

} // namespace vx
