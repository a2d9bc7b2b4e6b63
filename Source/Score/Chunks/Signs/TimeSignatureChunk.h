#pragma once

#include "Score/Chunks/Chunk.h"

#include <memory>
#include <vector>

namespace vx {

class CSystem;
class HitItemList;

/// The metre of a part, from the bar where it stands up to the next time signature.
///
/// The bars that it holds for own it together (CSystem::AttachTimeSignature); it goes with the last of them.
class CTimeSignatureChunk : public CChunk
{
public:
    static constexpr int32_t MostBeats = 255; ///< as in MIDI files
    static constexpr int32_t ShortestBeat = 128;

    explicit CTimeSignatureChunk(int32_t id) : CChunk(tags::TimeSignature, id) {}

    // A written denominator of 0 stands for the sign of common time (numerator 4) or of cut time (2).
    int32_t GetWrittenNumerator() const { return numerator; }
    int32_t GetWrittenDenominator() const { return denominator; }
    bool ShowsAtSystemEnd() const { return showAtSystemEnd; }
    void SetSignature(int32_t newNumerator, int32_t newDenominator, bool showAtEnd);

    /// The metre as it is counted: common time is 4/4.
    struct Metre
    {
        int32_t numerator;
        int32_t denominator;
    };
    Metre GetSignature() const;
    int32_t GetMeasureLength() const; ///< In duration units.
    int32_t GetBeatLength() const;

    // It holds for these bars, and is written in the first of them.
    const std::vector<CSystem*>& GetBars() const { return bars; }
    CSystem* GetFirstBar() const { return bars.empty() ? nullptr : bars.front(); }
    void AddBar(CSystem& bar); ///< Only CSystem calls these two.
    void RemoveBar(CSystem& bar);

    // These work without undo. The following bars change too, up to the next time signature.
    static void InsertAt(CSystem& bar, const std::shared_ptr<CTimeSignatureChunk>& signature);
    void Remove(); ///< Its bars get the time signature before it.

    // Edits: Edits/SignatureEdits.cpp
    static CTimeSignatureChunk* Insert(CEditTransaction& transaction, CSystem& bar);
    void ChangeWithUndo(CEditTransaction& transaction, int32_t newNumerator, int32_t newDenominator, bool showAtEnd);
    void SetHiddenWithUndo(CEditTransaction& transaction, bool on);
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // On the page: Drawing/SignatureDrawing.cpp
    int32_t GetWidth(int32_t unit) const;
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit); ///< It begins at x.
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;

    uint32_t GetCommandId() const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;
    void ReadBody(CEnfInStream& stream) override;
    void Recalculate() override; ///< Sorts its bars.

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    void StoreMetre(int32_t newNumerator, int32_t newDenominator); ///< Brings both into their range.

    int32_t numerator = 4;
    int32_t denominator = 0;
    bool showAtSystemEnd = true;
    std::vector<CSystem*> bars;
};

/// The bars that change the metre. When others come before them or go, they may only repeat one, and need no sign.
class MetreChanges
{
public:
    explicit MetreChanges(const std::vector<CSystem*>& bars); ///< They must stay.
    void DropRepeated(CEditTransaction& transaction) const;

private:
    std::vector<CSystem*> changing;
};

} // namespace vx
