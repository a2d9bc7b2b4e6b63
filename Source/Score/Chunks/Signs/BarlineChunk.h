#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"

#include <memory>
#include <vector>

namespace vx {

class CPart;
class CSystem;
class HitItemList;

/// The line between two bars, with the endings, repeats and jump marks that belong there.
///
/// Both bars hold it together (CSystem::SetStartBarline, SetEndBarline); it goes with the last of them. It owns its
/// jumps.
class CBarlineChunk : public CChunk
{
public:
    enum Kind : uint32_t // Files may have other kinds, which are not drawn.
    {
        None,
        Single,
        Double,
        Final,
        StartRepeat,
        EndRepeat,
        EndAndStartRepeat,
        DoubleStartRepeat,
        FinalStartRepeat
    };
    enum LayoutBreak : uint32_t
    {
        DefaultBreak,
        BreakPage,
        NeverBreak
    };

    explicit CBarlineChunk(int32_t id, Kind kind = Single);
    ~CBarlineChunk() override;

    // The first barline of a part has no preceding bar, the last one no following bar. Only CSystem sets them.
    CSystem* GetPrecedingBar() const { return precedingBar; }
    CSystem* GetFollowingBar() const { return followingBar; }
    void SetPrecedingBar(CSystem* bar) { precedingBar = bar; }
    void SetFollowingBar(CSystem* bar) { followingBar = bar; }
    CPart* GetPart() const;

    /// Returns the number of the following bar. The part's manager keeps it up to date.
    int32_t GetBarNumber() const { return barNumber; }
    void SetBarNumber(int32_t number) { barNumber = number; }

    // Numbered settings
    enum Param
    {
        KindParam,
        HiddenParam,
        LayoutBreakParam,
        RepeatCountParam
    };
    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);
    Kind GetKind() const { return kind; }
    bool ClosesRepeat() const { return kind == EndRepeat || kind == EndAndStartRepeat; }
    bool OpensRepeat() const { return kind == StartRepeat || (kind >= EndAndStartRepeat && kind <= FinalStartRepeat); }
    LayoutBreak GetLayoutBreak() const { return layoutBreak; }
    int32_t GetRepeatCount() const { return repeatCount; } ///< Returns how often the section that it opens is played.
    CBarlineChunk& FindRepeatStart() const; ///< Of the section that it closes. Not for the first barline of a part.

    // In the numbers of endings, bit k - 1 stands for ending k.
    uint32_t GetStartingEndings() const { return endingNumbers; }
    void SetEndingNumbers(uint32_t bits) { endingNumbers = bits; }
    bool ClosesEnding() const { return endingCloses; }
    void SetEndingCloses(bool on) { endingCloses = on; }
    /// Returns the barlines at which the endings of the section begin that is repeated from here.
    std::vector<CBarlineChunk*> FindEndingsOfSection() const;
    CBarlineChunk* FindEndingClose() const; ///< Returns the barline that closes the ending that starts here, or null.
    CBarlineChunk* FindEndingStart() const; ///< Of the ending before it, which may be open still; or null.
    /// Returns the numbers of the ending that closes here, and gives the barline where it started; or 0 and null.
    uint32_t GetEndingNumbers(CBarlineChunk** start = nullptr) const;
    void UpdateKindForEnding(CEditTransaction& transaction);

    // Jumps are kept in the order in which they were added.
    const std::vector<std::unique_ptr<CJumpChunk>>& GetJumps() const { return jumps; }
    CJumpChunk& AddJump(std::unique_ptr<CJumpChunk> jump, size_t index = SIZE_MAX);
    size_t GetIndexOf(const CJumpChunk& jump) const;
    std::unique_ptr<CJumpChunk> RemoveJump(CJumpChunk& jump);
    CJumpChunk* FindJump(int32_t jumpId) const;
    CJumpChunk* FindJumpByKind(CJumpChunk::Kind jumpKind) const;
    bool HasJump(CJumpChunk::Kind jumpKind) const { return FindJumpByKind(jumpKind) != nullptr; }
    void UnhighlightWithJumps();

    /// Takes over endings, repeats and jumps of another barline that this one replaces.
    void MergeFrom(CBarlineChunk& other);

    // Edits: Edits/BarlineEdits.cpp
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    /// Sets how often the section is played that it opens, and in which passes its endings are.
    void RepeatSectionWithUndo(CEditTransaction& transaction, int32_t count);
    void SetEndingClosedWithUndo(CEditTransaction& transaction, bool on);
    void SetEndingNumbersWithUndo(CEditTransaction& transaction, uint32_t bits);
    void CopyPropertiesTo(CBarlineChunk& target, CEditTransaction& transaction) const;
    /// Its two bars become one, and it goes; see Edits/MeasureStructureEdits.h. False at the ends of the part.
    bool RemoveAndMergeBars(CEditTransaction& transaction, bool keepPositions);

    // On the page: Drawing/BarlineDrawing.cpp
    /// At a line break it stands twice, and each of its jumps belongs to one of the two places.
    void AddJumpDisplayItems(HitItemList& items, int32_t x, int32_t unit, bool opensLine, bool closesLine);
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t toHeight, CEditTransaction& transaction) override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;
    /// Takes only its jumps: the part's manager joins it to its bars.
    void ResolveLinks(LoadedObjects& loaded) override;
    void CollectInto(ScoreObjectList& list) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
    void WriteTrailer(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        JumpIds = 1
    };

    CSystem* precedingBar = nullptr;
    CSystem* followingBar = nullptr;
    int32_t barNumber = 0;
    Kind kind;
    uint32_t endingNumbers = 0;
    int32_t repeatCount = 2;
    bool endingCloses = false;
    LayoutBreak layoutBreak = DefaultBreak;
    std::vector<std::unique_ptr<CJumpChunk>> jumps;
};

} // namespace vx
