#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

/// A beam. It has no markers: it hangs on its stems, which know it. Its two heights are stored; the stems end on the
/// straight line between them.
class CBeamChunkData : public CLongChunkData
{
public:
    static constexpr int32_t NewHeight = HeightAt(16);

    explicit CBeamChunkData(int32_t id) : CLongChunkData(tags::Beam, id) {}
    ~CBeamChunkData() override;

    // Stems, in the order of the score. Call Refresh after adding or removing some.
    const std::vector<CDurationChunk*>& GetStems() const { return stems; }
    void AddStem(CDurationChunk& stem); ///< It leaves the beam that it had.
    void RemoveStem(CDurationChunk& stem);
    CDurationChunk* GetFirstStem() const { return stems.empty() ? nullptr : stems.front(); }
    CDurationChunk* GetLastStem() const { return stems.empty() ? nullptr : stems.back(); }
    CDurationChunk* PrevStem(const CDurationChunk& stem) const; ///< null at the ends, and for a stem of another beam
    CDurationChunk* NextStem(const CDurationChunk& stem) const;
    bool IsFirstOfSeveral(const CDurationChunk& stem) const;
    bool IsSecondLastStem(const CDurationChunk& stem) const;
    /// Returns whether the others stand in the line before or in the next one. It is drawn with its flag then.
    bool IsAloneInLine(const CDurationChunk& stem) const;

    // As its first stem is
    bool IsGrace() const;
    bool IsStemDown() const;
    bool IsHidden() const override;
    int GetVoice() const override;
    bool IsOnTablature() const;

    // Heights of its ends. The edits keep both measured from the same staff.
    int32_t GetStartPitch() const { return startHeight; }
    int32_t GetEndPitch() const { return endHeight; }
    void SetPitches(int32_t start, int32_t end);

    // Edits (Edits/BeamEdits.cpp)
    void SetStartPitchWithUndo(CEditTransaction& transaction, int32_t height);
    void SetEndPitchWithUndo(CEditTransaction& transaction, int32_t height);
    /// Takes its heights from the stored lengths of its outer stems, and keeps clear of all notes.
    void FitToStems(CEditTransaction& transaction);
    void FlipWithUndo(CEditTransaction& transaction); ///< to the other side of the notes
    /// The stems after or before this one go to a new beam.
    void SplitAfterWithUndo(CEditTransaction& transaction, CDurationChunk& stem);
    void SplitBeforeWithUndo(CEditTransaction& transaction, CDurationChunk& stem);
    void MergeWithUndo(CEditTransaction& transaction, CBeamChunkData& other); ///< takes its stems and deletes it
    void ChangeVoiceOfStems(CEditTransaction& transaction, int voice);
    void ChangeFixedVoiceOfStems(CEditTransaction& transaction, int voice);

    // CLongChunkData
    ScoreObjectList GetAnchors() const override;
    bool AssociateChunk(CChunk& stem) override;
    bool DeassociateChunk(CChunk& stem) override;
    bool IsComplete() const override { return !stems.empty(); }
    bool IsValid() const override { return stems.size() > 1; }
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    void RebuildPieces() override;
    void LayoutPieces() override; ///< also tells the stems where they end

    bool UpdateMarked() override; ///< It is marked when at least two of its stems are.
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    void SortStems();
    bool SetStemEnds(); ///< Returns whether a stem went to the other side of its notes.
    void SetPitchesWithUndo(CEditTransaction& transaction, int32_t start, int32_t end);
    void MoveStemsToNewBeam(CEditTransaction& transaction, const std::vector<CDurationChunk*>& moved);

    std::vector<CDurationChunk*> stems;
    int32_t startHeight = NewHeight;
    int32_t endHeight = NewHeight;
};

/// A beam without stems: give it some with AssociateWithUndo, then call FitToStems.
CBeamChunkData& CreateBeam(CEditTransaction& transaction, CStaff& staff);

/// Call this for a chord that is new or has another value. A beam joins all chords between its ends that have flags,
/// and is divided at one that has none.
void FitIntoBeams(CEditTransaction& transaction, CDurationChunk& stem);

// Questions about the chunks from index first up to, not including, index end
bool AnyBeamed(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end);
/// Null unless they are two or more, all with the same beam.
CBeamChunkData* CommonBeam(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end);
bool IsWholeBeam(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end);

} // namespace vx
