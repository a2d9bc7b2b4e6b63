#pragma once

#include "Score/Chunks/SimpleMeasureChunk.h"

#include <utility>

namespace vx {

/// How loud it is from here on: from ppp to ffff, or a text of the user's own.
class CDynaSymbolChunk : public CSimpleMeasureChunk
{
public:
    enum Kind : int32_t
    {
        Ppp = 3, ///< The kinds before it show nothing.
        Pp,
        P,
        Mp,
        Mf,
        F,
        Ff,
        Fff,
        Sf,
        Sfz,
        Pppp,
        Ffff,
        Fp
    };

    explicit CDynaSymbolChunk(int32_t id, int32_t kind = 0);

    bool IsSforzato() const { return GetKind() == Sf || GetKind() == Sfz; } ///< Such a sign means one chord.
    int32_t GetVolume() const { return volume; }                            ///< Returns the velocity that it sets.
    void SetVolume(int32_t velocity);
    void SetVolumeWithUndo(CEditTransaction& transaction, int32_t velocity);

    CString GetName() const override { return text; } ///< Empty when it shows the sign of its kind.
    void SetName(const CString& newText) override;
    void UpdateWidth() override;
    /// Returns how far it is drawn to the left and to the right of its place, in staff spaces.
    std::pair<double, double> GetReach() const;
    uint32_t GetCommandId() const override;

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;
    CMeasureChunk* PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                             CPasteAssociationsMap& pasted) const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    static bool IsDynamicCommand(uint32_t command);

    int32_t volume;
    CString text;
};

CDynaSymbolChunk& InsertDynamic(CEditTransaction& transaction, CMeasure& measure, int32_t kind, int32_t position);

} // namespace vx
