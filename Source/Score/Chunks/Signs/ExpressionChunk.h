/*
 * Declares a measure sign that consists of one free text, which serves both as its name and as
 * what gets saved. Changing the text through SetName also renews the width.
 */
#pragma once

#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A text on how to play: "dolce".
class CExpressionChunk : public CSimpleMeasureChunk
{
public:
    explicit CExpressionChunk(int32_t id) : CSimpleMeasureChunk(id, tags::Expression, HeightAt(12)) {}

    CString GetName() const override { return text; }
    void SetName(const CString& newText) override;
    // The width is the number of characters, not a measured extent: "dolce" gives 5. It has to be
    // renewed whenever the text changes.
    void UpdateWidth() override { width = text.GetLength(); }
    uint32_t GetCommandId() const override;

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CString text;
};

CExpressionChunk& InsertExpression(CEditTransaction& transaction, CMeasure& measure, int32_t position);

} // namespace vx
