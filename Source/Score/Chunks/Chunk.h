#pragma once

#include "Score/ScoreObject.h"

namespace vx {

class CEditTransaction;
class CEnfOutStream;

/// A notation element: whatever is written into measures, between bars or onto other elements.
class CChunk : public CScoreObject
{
public:
    using CScoreObject::CScoreObject;

    /// Hidden elements keep their room and play.
    virtual bool IsHidden() const { return hidden; }
    virtual void SetHidden(bool on) { hidden = on; }

    // What it is
    virtual bool IsMeasureChunk() const { return false; }
    virtual bool IsSimpleMeasureChunk() const { return false; }
    virtual bool IsLongChunkEnd() const { return false; } ///< a marker of a spanner
    virtual bool IsNonEmpty() const { return true; }      ///< a stem without notes is empty
    virtual int GetVoice() const { return -1; }           ///< 0 to 3; -1 for none
    virtual CChunk* FindChild(int32_t) const { return nullptr; }

    virtual uint32_t GetCommandId() const { return 0; } ///< the palette's command for it; 0 when it has none

    /// Restates what the element has, so that one undo brings all of it back, and deletes it. False when it cannot go
    /// alone.
    virtual bool DeleteWithUndo(CEditTransaction&) { return false; }

    /// The element's record, then the records of what it owns. With markedOnly they leave out what is not marked.
    void Write(CEnfOutStream& stream, bool markedOnly) const;

protected:
    virtual void WriteBody(CEnfOutStream&, bool /*markedOnly*/) const {}
    virtual void WriteTrailer(CEnfOutStream&, bool /*markedOnly*/) const {}

    bool hidden = false;
};

} // namespace vx
