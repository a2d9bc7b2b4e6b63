/*
 * Replaces the text of a chunk and, for a text in the header of a page, moves it so that its
 * middle or its right end stays in place. Which of the two applies is judged from where the old
 * text stands on the page, so position and width are measured before the new text is set. Other
 * texts keep their position and grow from there.
 */
#include "UI/ScoreView/Editing/TextInPlace.h"

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <cstdlib>

namespace vx {

namespace {

enum class Side
{
    Anywhere,
    Middle,
    Right
};

/// Where a text stands above the music of its page.
Side SideOf(const CTextChunk& text, const ScoreDrawContext& context)
{
    const HitItem* item = text.GetFirstHandleItem();
    if (item == nullptr || !item->GetStaffLine().GetSystemLine().IsFirstOnPage() || !text.StandsInHeader())
        return Side::Anywhere;
    const ScorePage& page = item->GetStaffLine().GetSystemLine().GetPage();
    const int32_t lineLeft = item->GetStaffLine().GetRect().left - context.GetPageOrigin(page.GetScoreIndex()).x;
    const int32_t pageWidth = page.GetSize().cx;
    const int32_t left = lineLeft + item->left;
    const int32_t right = lineLeft + item->right;
    // The centre may be off by less than a twentieth of the page: on a width of 2000 it must lie
    // within 100 of 1000.
    if (std::abs((left + right) / 2 - pageWidth / 2) < pageWidth / 20)
        return Side::Middle;
    // On the same page, the text must begin beyond 1000 and end beyond 1500.
    return left > pageWidth / 2 && right > pageWidth * 3 / 4 ? Side::Right : Side::Anywhere;
}

} // namespace

void ChangeTextInPlace(CEditTransaction& transaction, CTextChunk& chunk, const TextData& text,
                       const ScoreDrawContext& context)
{
    if (const Side side = SideOf(chunk, context); side != Side::Anywhere) {
        const CETextStyleMgr& styles = chunk.GetPart()->GetScore()->textStyles;
        const int32_t growth =
            CTextDataDrawer(text, styles, CTextDataDrawer::InLayoutUnits).GetMaxLineWidth() -
            CTextDataDrawer(chunk.GetTextData(), styles, CTextDataDrawer::InLayoutUnits).GetMaxLineWidth();
        // If the widest line grows by 40, a centred text moves 20 to the left and one at the right
        // 40. A shorter text has negative growth and moves to the right.
        const int32_t x = chunk.GetLinearX() - (side == Side::Middle ? growth / 2 : growth);
        chunk.SetPositionWithUndo(transaction, chunk.GetMeasure()->PositionOfX(x));
    }
    chunk.SetTextDataWithUndo(transaction, text);
}

} // namespace vx
