#pragma once

#include "Framework/Core/String.h"
#include "Score/Chunks/Chunk.h"

#include <memory>

namespace vx {

class CMeasure;
class CPart;
class CStaff;

/// An element that stands somewhere in a measure, which owns it.
class CMeasureChunk : public CChunk
{
public:
    CMeasureChunk(int32_t id, RecordTag tag) : CChunk(tag, id) {}

    // Its measure. CMeasure::AddChunk and RemoveChunk are the only way in and out.
    CMeasure* GetMeasure() const { return measure; } ///< null while it is in none
    CStaff* GetStaff() const;
    CPart* GetPart() const;
    virtual void SetMeasure(CMeasure* newMeasure) { measure = newMeasure; } ///< only for the measure
    std::unique_ptr<CMeasureChunk> DetachFromMeasure();                     ///< who drops the answer deletes it

    // Its place, from 0 to MeasureWidth; texts may stand outside
    int32_t GetPosition() const { return position; }
    void SetPosition(int32_t newPosition) { position = newPosition; } ///< then tell it CMeasure::ChunkMoved
    virtual bool SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition);
    void ChangeMeasure(CEditTransaction& transaction, CMeasure& target);
    void MoveToMeasure(CEditTransaction& transaction, CMeasure& target, int32_t newPosition);

    // Its height, for those that have one
    virtual int32_t GetPitch() const { return 0; }
    virtual void SetPitchWithUndo(CEditTransaction&, int32_t) {}

    // A text of its own, for those that have one
    virtual CString GetName() const { return CString(); }
    virtual void SetName(const CString&) {}

    virtual bool IsLongChunk() const { return false; } ///< a piece of a spanner
    virtual void ClearHighlight() { Unhighlight(); }   ///< with all that it owns
    virtual bool HasSelection(RecordTag wanted) const; ///< itself, or what it owns; tag 0: of any kind
    void SetHiddenWithUndo(CEditTransaction& transaction, bool on);

    bool IsMeasureChunk() const override { return true; }
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CMeasure* measure = nullptr;
    int32_t position = 0;
};

} // namespace vx
