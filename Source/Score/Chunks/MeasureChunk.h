#pragma once

#include "Framework/Core/String.h"
#include "Score/Chunks/Chunk.h"

#include <memory>

namespace vx {

class CMeasure;
class CPart;
class CPasteAssociationsMap;
class CStaff;
class HitItemList;

/// An element that stands somewhere in a measure, which owns it.
class CMeasureChunk : public CChunk
{
public:
    CMeasureChunk(int32_t id, RecordTag tag) : CChunk(tag, id) {}

    // Its measure. CMeasure::AddChunk and RemoveChunk are the only way in and out.
    CMeasure* GetMeasure() const { return measure; } ///< Returns null while it is in no measure.
    CStaff* GetStaff() const;
    CPart* GetPart() const;
    virtual void SetMeasure(CMeasure* newMeasure) { measure = newMeasure; } ///< Only the measure calls this.
    std::unique_ptr<CMeasureChunk> DetachFromMeasure();                     ///< Hands the element to the caller.

    // Its position runs from 0 to MeasureWidth. Texts may stand outside that range.
    int32_t GetPosition() const { return position; }
    /// Call CMeasure::SortChunks and ContentsChanged afterwards: the first keeps the elements in order.
    void SetPosition(int32_t newPosition) { position = newPosition; }
    virtual bool SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition);
    void ChangeMeasure(CEditTransaction& transaction, CMeasure& target);
    void MoveToMeasure(CEditTransaction& transaction, CMeasure& target, int32_t newPosition);
    /// Moves it to where it sounds at a time of the target, in duration units. MIDI editors do this.
    virtual void MoveToTime(CEditTransaction& transaction, CMeasure& target, int32_t time);

    /// The position nearest to the wanted one that keeps the element clear of its neighbours.
    virtual int32_t CheckPosition(int32_t wanted) const { return wanted; }
    bool AlignWith(CEditTransaction& transaction, CMeasureChunk& other); ///< false when no position suits both
    int64_t GetBarPositionKey() const;                                   ///< orders elements across bars
    /// In duration units from the start of the measure: that of its note (CMeasure::FindEventOfSign), or between those
    /// of the vertical events around it.
    virtual int32_t GetTime() const;
    /// False for an element that nobody sees, so that its exact place is its time.
    virtual bool CountsWithNotes() const { return true; }

    // On the page
    int32_t GetLinearX() const; ///< in layout units from the left edge of its bar
    /// Adds its hit items. x is the left edge of its bar in the staff line, unit the distance of two lines of the
    /// staff; the flags are those of HitItem.
    virtual void AddHandleRects(HitItemList&, int32_t /*x*/, int32_t /*unit*/, uint32_t /*flags*/) {}
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;

    // Despite their name, these get and set a height (ScoreUnits.h). Not every element has one.
    virtual int32_t GetPitch() const { return 0; }
    virtual void SetPitchWithUndo(CEditTransaction&, int32_t) {}

    // Some elements can have a text of their own.
    virtual CString GetName() const { return CString(); }
    virtual void SetName(const CString&) {}

    virtual bool IsLongChunk() const { return false; } ///< Returns whether it is a piece of a spanner.
    virtual void ClearHighlight() { Unhighlight(); }   ///< Also clears all that it owns.
    virtual bool HasSelection(RecordTag wanted) const; ///< Asks the element and what it owns. Tag 0 matches every kind.
    void SetHiddenWithUndo(CEditTransaction& transaction, bool on);
    /// Inserts a copy, notes it among the pasted objects and returns it. Markers return null: their spanners paste
    /// them.
    virtual CMeasureChunk* PasteInto(CEditTransaction&, CMeasure& /*target*/, int32_t /*position*/,
                                     CPasteAssociationsMap&) const
    {
        return nullptr;
    }

    bool IsMeasureChunk() const override { return true; }
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t position = 0;
    CMeasure* measure = nullptr;
};

} // namespace vx
