#pragma once

#include "Framework/Core/String.h"
#include "Score/ScoreObject.h"

#include <memory>
#include <vector>

namespace vx {

class CChunk;
class CDurationChunk;
class CEditTransaction;
class CEnfOutStream;
class CLongChunk;
class CLongChunkEnd;
class CMeasure;
class CPasteAssociationsMap;
class CStaff;

/// A place on a staff.
struct MeasurePosition
{
    CMeasure* measure;
    int32_t position;
};

/// A spanner as a whole: a slur, a beam, a tuplet, a hairpin. Its staff owns it.
///
/// Two markers in measures say where it starts and ends; beams, ties, glissandi and tremolos have none and follow their
/// notes. In every measure from the first to the last it has a piece, which draws it there and is never stored. Pieces
/// and covered chunks follow by themselves (LongChunkPieces.cpp) whenever one of those measures changes
/// (CMeasure::ContentsChanged).
///
/// A kind says how its pieces look (CreatePiece) and what it covers (Covers).
class CLongChunkData : public CScoreObject
{
public:
    static constexpr int AllVoices = -1;

    CLongChunkData(RecordTag tag, int32_t id);
    ~CLongChunkData() override;

    CStaff* GetStaff() const { return staff; }
    void SetStaff(CStaff* newStaff); ///< Only the staff calls this. Without a staff it has no pieces.

    // Markers. A marker that goes leaves by itself.
    CLongChunkEnd* GetStartMarker() const { return startMarker; }
    CLongChunkEnd* GetEndMarker() const { return endMarker; }
    virtual void AttachMarker(CLongChunkEnd& marker); ///< The marker's tag says which end it is.
    virtual void DetachMarker(CLongChunkEnd& marker);

    /// Returns what it hangs on, and is deleted with: its markers, or the stems or notes that it joins.
    virtual ScoreObjectList GetAnchors() const;
    static CMeasure* MeasureOfAnchor(const CScoreObject* anchor); ///< null for one that stands in none
    /// A stem or a note joins a kind without markers, or leaves it. False when the kind does not take such a chunk.
    virtual bool AssociateChunk(CChunk&) { return false; }
    virtual bool DeassociateChunk(CChunk&) { return false; }
    virtual bool IsComplete() const;              ///< It has both its ends.
    virtual bool IsValid() const { return true; } ///< A beam with one stem is not.

    // Pieces, in the order of their bars

    const std::vector<std::unique_ptr<CLongChunk>>& GetPieces() const { return pieces; }
    CLongChunk* GetFirstPiece() const; ///< null without pieces
    CLongChunk* GetLastPiece() const;
    int32_t GetTotalLength() const { return totalLength; } ///< of all pieces, in 1/360 mm; at least 1
    /// One piece in each measure that it crosses; those whose measure stays are kept. Also finds the covered chunks.
    /// LayoutPieces must follow.
    virtual void RebuildPieces();
    virtual void LayoutPieces();               ///< after bars got other widths
    void RemovePiece(const CLongChunk& piece); ///< For a measure that ends; deletes the piece.
    /// How far the drawn start and end lie to the right of the markers.
    virtual int32_t GetStartExtension(int32_t /*glyphUnit*/) const { return 0; }
    virtual int32_t GetEndExtension(int32_t /*glyphUnit*/) const { return 0; }

    /// Whether it leads from one chord to the next of its voice. What an edit puts between them parts it from the
    /// second (Edits/PartedNotes.h).
    virtual bool JoinsNeighbours() const { return false; }
    int CountBetweenEnds() const; ///< Returns how many bars, chords and rests of its voice it passes over.

    // The stems and rests of its voice between its markers, in their order
    const std::vector<CDurationChunk*>& GetCovered() const { return covered; }
    void AssociateNotes(); ///< finds them anew
    void HighlightCovered(bool on);

    /// Call it after a change of its ends, or of a value that timing or playback depend on: all measures that it
    /// crosses, or crossed, are brought up to date.
    void Refresh();

    // What it is
    virtual bool IsHidden() const { return hidden; }
    void SetHidden(bool on) { hidden = on; }
    virtual int32_t GetKind() const { return 0; }
    virtual int GetVoice() const { return AllVoices; }
    /// Whether somebody who plays only this voice of the staff needs it.
    virtual bool ConcernsVoice(int wanted) const { return GetVoice() == AllVoices || GetVoice() == wanted; }
    virtual void SetVoice(int) {}
    virtual bool IsMeasureAnchored() const { return false; } ///< It has one height of its own, the base pitch.
    virtual int32_t GetBasePitch() const { return 0; }
    virtual void SetBasePitch(int32_t) {}
    virtual CString GetName() const { return CString(); }
    virtual void SetName(const CString&) {}
    bool HasName() const { return !GetName().IsEmpty(); }
    // Numbered values, which each kind names; any other number reads as 0
    virtual bool HasProperty() const { return false; }
    virtual int32_t GetProperty(int /*which*/) const { return 0; }
    virtual void SetProperty(int /*which*/, int32_t) {}

    // Edits (Edits/SpannerEdits.cpp)

    /// A spanner without ends; null for a tag that is no spanner's.
    static CLongChunkData* CreateWithUndo(CEditTransaction& transaction, CStaff& staff, RecordTag tag,
                                          int32_t kind = 0);
    /// With both markers, on the staff of the start.
    static CLongChunkData* CreateWithUndo(CEditTransaction& transaction, RecordTag tag, int32_t kind,
                                          MeasurePosition start, MeasurePosition end);
    CLongChunkEnd* CreateMarkerWithUndo(CEditTransaction& transaction, RecordTag markerTag, MeasurePosition place);
    bool AssociateWithUndo(CEditTransaction& transaction, CChunk& stemOrNote);
    bool DeassociateWithUndo(CEditTransaction& transaction, CChunk& stemOrNote);
    /// Also deletes its markers.
    bool DeleteWithUndo(CEditTransaction& transaction);
    /// After its anchors went to other staves: it follows them, or goes when they are no longer on one staff.
    virtual void RecreateWithUndo(CEditTransaction& transaction);
    /// Makes its like between the copies of its anchors. Returns null when fewer than two of them were pasted.
    virtual CLongChunkData* CopyToStaff(CEditTransaction& transaction, CStaff& target,
                                        CPasteAssociationsMap& pasted) const;
    /// Takes the values of another spanner of its kind, but not its ends.
    virtual void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source);
    virtual void MarkerMoved(CEditTransaction&) {} ///< after the user dragged one

    void HideWithUndo(CEditTransaction& transaction, bool on);
    void ChangeVoice(CEditTransaction& transaction, int voice);
    void ChangeBasePitch(CEditTransaction& transaction, int32_t height);
    void ChangeName(CEditTransaction& transaction, const CString& text);
    void ChangeProperty(CEditTransaction& transaction, int which, int32_t value);

    // Copies and records
    void MarkIfVoiceIn(const std::vector<int>& voices);
    void SetMarked(bool on) override; ///< Also marks its markers.
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override { Refresh(); }
    void Write(CEnfOutStream& stream) const;

protected:
    enum LinkRow : size_t
    {
        MarkerIds = 1,
        ChunkIds ///< The stems or notes of a kind without markers.
    };

    // Where it begins and ends, from the left edges of those bars: at its outer anchors, unless a kind knows better.
    // Asked only when it has pieces.
    virtual int32_t FindStartX(const CScoreObject& firstAnchor) const;
    virtual int32_t FindEndX(const CScoreObject& lastAnchor) const;
    virtual std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure);
    /// Whether it acts on such a chunk when that stands between its markers, in its voice.
    virtual bool Covers(const CDurationChunk&) const { return false; }
    static bool IsStem(const CDurationChunk& chunk);

    virtual void WriteBody(CEnfOutStream& stream) const;
    static int32_t ReadDistance(CEnfInStream& stream); ///< between two heights; bounded, so that it can be added to one
    static int ReadVoice(CEnfInStream& stream);        ///< Reads one byte, and returns AllVoices or 0 to 3.

private:
    friend class CDurationChunk; // leaves the covered ones when it ends

    ScoreObjectList GetPlacedAnchors() const; ///< those that stand in a measure
    std::vector<CMeasure*> FindCrossedMeasures() const;
    std::vector<CDurationChunk*> FindCovered() const;
    void SetCovered(std::vector<CDurationChunk*> chunks);
    void NoticeStretching();

    CStaff* staff = nullptr;
    CLongChunkEnd* startMarker = nullptr;
    CLongChunkEnd* endMarker = nullptr;
    std::vector<std::unique_ptr<CLongChunk>> pieces;
    std::vector<CDurationChunk*> covered;
    int32_t totalLength = 1;
    static constexpr int Unknown = -1;
    int countBetweenEnds = Unknown; ///< as it was last seen, when this joins neighbours
    bool hidden = false;
};

} // namespace vx
