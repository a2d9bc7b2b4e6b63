#pragma once

#include "Framework/Core/String.h"
#include "Score/ScoreObject.h"

namespace vx {

class CEditTransaction;
class CEnfOutStream;
class CLongChunkEnd;
class CStaff;

/// A spanner as a whole: a slur, a beam, a tuplet, a hairpin. Its staff owns it.
///
/// Two markers in measures say where it starts and ends; beams, ties, glissandi and tremolos have none and follow their
/// notes. In every measure between them it has a piece (CLongChunk), made anew after loading and never stored.
class CLongChunkData : public CScoreObject
{
public:
    using CScoreObject::CScoreObject;
    ~CLongChunkData() override;

    CStaff* GetStaff() const { return staff; }
    void SetStaff(CStaff* newStaff) { staff = newStaff; } ///< only for CStaff::AddLongChunkData

    // Markers. A marker that goes leaves by itself.
    CLongChunkEnd* GetStartMarker() const { return startMarker; }
    CLongChunkEnd* GetEndMarker() const { return endMarker; }
    void AttachMarker(CLongChunkEnd& marker); ///< by its tag
    void DetachMarker(CLongChunkEnd& marker);

    bool IsHidden() const { return hidden; }
    void SetHidden(bool on) { hidden = on; }

    // What it is
    virtual int32_t GetKind() const { return 0; }
    virtual int GetVoice() const { return -1; } ///< -1: all voices
    virtual void SetVoice(int) {}
    virtual int32_t GetBasePitch() const { return 0; }
    virtual void SetBasePitch(int32_t) {}
    virtual CString GetName() const { return CString(); }
    virtual void SetName(const CString&) {}

    // Its pieces
    virtual void RebuildPieces() = 0;
    virtual void LayoutPieces() = 0;
    virtual bool IsComplete() const = 0;          ///< has what it needs to be drawn
    virtual bool IsValid() const { return true; } ///< a beam of one note is not

    /// Deletes the markers with it.
    virtual void DeleteWithUndo(CEditTransaction& transaction) = 0;

    void SetMarked(bool on) override; ///< with its markers
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Write(CEnfOutStream& stream) const;

protected:
    enum LinkRow : size_t
    {
        MarkerIds = 1,
        ChunkIds ///< for the kinds that follow notes
    };

    virtual void WriteBody(CEnfOutStream& stream) const;

private:
    CStaff* staff = nullptr;
    CLongChunkEnd* startMarker = nullptr;
    CLongChunkEnd* endMarker = nullptr;
    bool hidden = false;
};

} // namespace vx
