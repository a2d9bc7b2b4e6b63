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
/// notes. In every measure between them it has a piece, made anew after loading and never stored.
class CLongChunkData : public CScoreObject
{
public:
    static constexpr int AllVoices = -1;

    using CScoreObject::CScoreObject;
    ~CLongChunkData() override;

    CStaff* GetStaff() const { return staff; }
    void SetStaff(CStaff* newStaff) { staff = newStaff; } ///< only for CStaff::AddLongChunkData

    // Markers. A marker that goes leaves by itself.
    CLongChunkEnd* GetStartMarker() const { return startMarker; }
    CLongChunkEnd* GetEndMarker() const { return endMarker; }
    virtual void AttachMarker(CLongChunkEnd& marker); ///< by its tag
    virtual void DetachMarker(CLongChunkEnd& marker);

    /// What it hangs on, and goes with: its markers, or the stems or notes that it joins.
    virtual ScoreObjectList GetAnchors() const;

    bool IsHidden() const { return hidden; }
    void SetHidden(bool on) { hidden = on; }

    // What it is
    virtual int32_t GetKind() const { return 0; }
    virtual int GetVoice() const { return AllVoices; }
    virtual void SetVoice(int) {}
    virtual int32_t GetBasePitch() const { return 0; }
    virtual void SetBasePitch(int32_t) {}
    virtual CString GetName() const { return CString(); }
    virtual void SetName(const CString&) {}

    /// With its markers.
    bool DeleteWithUndo(CEditTransaction& transaction);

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
    static int ReadVoice(CEnfInStream& stream); ///< one byte: AllVoices, or 0 to 3

private:
    CStaff* staff = nullptr;
    CLongChunkEnd* startMarker = nullptr;
    CLongChunkEnd* endMarker = nullptr;
    bool hidden = false;
};

} // namespace vx
