#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/ScoreUnits.h"

#include <memory>

namespace vx {

class CBarlineChunk;
class HitItemList;

/// Where to go on, at a barline: Da Capo, Dal Segno, Coda, Fine and the signs that they lead to. The barline owns it.
class CJumpChunk : public CChunk
{
public:
    enum Kind : int32_t // Files may have other kinds, which are not drawn.
    {
        None,
        DaCapoAlCoda,
        DalSegnoAlCoda,
        DaCapoAlFine,
        DaCapoAlSegno,
        Fine,
        Segno,
        DalSegnoAlFine,
        Coda,
        ToCoda,
        RepeatLastMeasure,
        DaCapo,
        DalSegno,
        KindCount
    };

    explicit CJumpChunk(int32_t id, Kind kind = None) : CChunk(tags::Jump, id), kind(kind) {}

    CBarlineChunk* GetBarline() const { return barline; }                ///< Returns null while it is at no barline.
    void SetBarline(CBarlineChunk* newBarline) { barline = newBarline; } ///< Only the barline calls this.
    std::unique_ptr<CJumpChunk> Detach();                                ///< Hands the jump to the caller.

    Kind GetKind() const { return kind; }
    /// Signs are led to, and begin what follows them: at the end of a line they stand at the start of the next one.
    bool IsSign() const { return kind == Segno || kind == Coda; }
    /// Instructions lead to signs, and end what is before them.
    bool IsInstruction() const;
    /// How far it reaches from its x, in staff spaces.
    struct Reach
    {
        int left;
        int right;
    };
    Reach GetReach() const;
    /// How far behind the barline a sign stands, in staff spaces, when the barline also has an instruction: over the
    /// music that it begins, and apart from the words.
    static constexpr int SpacesBesideInstruction = 5;
    /// Returns how far from its barline it stands when the user has not moved it. Where "D.S. al Coda" and the coda
    /// share a barline and a height, the sign stands behind the words.
    int32_t FindUsualOffset(int32_t unit, bool opensLine, bool closesLine) const;
    int32_t GetPitch() const { return height; }    ///< Despite its name, this returns a height.
    int32_t GetXOffset() const { return xOffset; } ///< Returns its distance from the barline.
    void SetPlace(int32_t newHeight, int32_t offset);

    // Edits: Edits/BarlineEdits.cpp
    void SetHiddenWithUndo(CEditTransaction& transaction, bool on);
    void CopyToBarline(CBarlineChunk& target, CEditTransaction& transaction) const;
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // On the page: Drawing/BarlineDrawing.cpp
    void AddBarlineHitItem(HitItemList& items, int32_t barlineX, int32_t unit, bool opensLine, bool closesLine);
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t toHeight, CEditTransaction& transaction) override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CBarlineChunk* barline = nullptr;
    Kind kind;
    int32_t height = HeightAt(14);
    int32_t xOffset = 0;
};

} // namespace vx
