#pragma once

#include "Score/Layout/ItemPool.h"
#include "Score/ScoreObject.h"

namespace vx {

class CEditTransaction;
class CEnfOutStream;
class HitItem;
class PaintItem;
class PaintItemList;
class ScoreDrawContext;
class StaffLine;
struct ToolQuery;

/// A notation element: whatever is written into measures, between bars or onto other elements.
class CChunk : public CScoreObject
{
public:
    using CScoreObject::CScoreObject;
    ~CChunk() override; ///< takes its items out of the staff lines

    /// Hidden elements keep their room and play.
    virtual bool IsHidden() const { return hidden; }
    virtual void SetHidden(bool on) { hidden = on; }

    // What it is
    virtual bool IsMeasureChunk() const { return false; }
    virtual bool IsSimpleMeasureChunk() const { return false; }
    virtual bool IsLongChunkEnd() const { return false; } ///< Returns whether it is the marker of a spanner.
    virtual bool IsNonEmpty() const { return true; }      ///< A stem without notes is empty.
    virtual int GetVoice() const { return -1; }           ///< Returns 0 to 3, or -1 when it is in no voice.
    virtual CChunk* FindChild(int32_t) const { return nullptr; }

    virtual bool GetSelectionState() const { return IsSelected(); } ///< whether its handles move with the selection

    // The palettes' commands that make such an element; 0 when there is none
    virtual uint32_t GetCommandId() const { return 0; }
    virtual uint32_t GetCommandIdAt(const HitItem&) const { return GetCommandId(); } ///< for what this item shows
    virtual uint32_t GetBeamCommandId(const HitItem&) const { return 0; }
    virtual uint32_t GetStemCommandId(const HitItem&) const { return 0; }
    virtual uint32_t GetDotsCommandId(const HitItem&) const { return 0; }
    virtual uint32_t GetNoteHeadCommandId(const HitItem&) const { return 0; }
    /// Whether the tool does anything with the element when the user clicks this item of it.
    virtual bool IsCommandEnabled(const HitItem&, const ToolQuery&) const { return false; }

    // On the page

    /// Draws what the item stands for. When a page is drawn, whatever the element owns has items of its own and is
    /// drawn through those; only the redraw of a single element asks for the children too.
    virtual void Draw(ScoreDrawContext&, const HitItem&, uint32_t /*drawFlags*/, bool /*withChildren*/) const {}
    /// Adds the handles that belong to one of its items.
    virtual void AddDisplayItems(PaintItemList&, const HitItem&) {}
    /// The user has dragged a handle to a height, and to an x that counts from the left edge of the measure unless the
    /// handle says otherwise.
    virtual void DragTo(const PaintItem&, int32_t /*x*/, int32_t /*height*/, CEditTransaction&) {}

    // Its items in the staff lines. Null when there is none.
    HitItem* GetFirstHandleItem() const;
    HitItem* FindHandleItem(const StaffLine* staffLine) const; ///< on any line for null
    /// Draws it through each of its items: at full strength on the given staff line, or on all without one.
    void DrawHandleItems(ScoreDrawContext& context, const StaffLine* active, uint32_t drawFlags,
                         bool withChildren) const;
    /// The same for its items on one staff line only.
    void DrawHandleItemsOfLine(const StaffLine& staffLine, ScoreDrawContext& context, const StaffLine* active,
                               uint32_t drawFlags, bool withChildren) const;

    // Edits

    virtual void ChangeVoice(CEditTransaction&, int /*voice*/) {}

    /// Deletes the element and keeps its records for the undo. Returns false for one that cannot be deleted by itself.
    virtual bool DeleteWithUndo(CEditTransaction&) { return false; }
    /// Deletes what one of its items stands for. That may be less than the element: an accidental, the marks over it.
    virtual bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem&)
    {
        return DeleteWithUndo(transaction);
    }

    /// Writes the element's record, then the records of what it owns; with markedOnly, only of what is marked.
    void Write(CEnfOutStream& stream, bool markedOnly) const;

protected:
    virtual void WriteBody(CEnfOutStream&, bool /*markedOnly*/) const {}
    virtual void WriteTrailer(CEnfOutStream&, bool /*markedOnly*/) const {}

private:
    friend class HitItem;
    friend class PaintItem;

    ItemsOfElement<HitItem> hitItems;
    ItemsOfElement<PaintItem> paintItems;

protected:
    bool hidden = false; ///< the last one, so that small members of derived classes fill the room behind it
};

} // namespace vx
