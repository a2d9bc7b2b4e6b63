/*
 * Moves words that lead back or end the piece to the left, so that they end with their bar instead
 * of running over the barline. EndWithBars notes the old place of each in a list and then shifts
 * it by its excess, over earlier bars of the line if need be. PutBack returns them and empties the
 * list. It has to come between two calls of EndWithBars, which adds to the list and moves all that
 * is in it.
 */
#include "Score/Layout/NewWords.h"

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

/// Other words behind the last note speak of the next bar, and begin there.
bool EndsWithItsBar(const CTextChunk& words)
{
    constexpr int32_t NearBarline = MeasureWidth / 100;
    return words.GetPosition() >= MeasureWidth - NearBarline && LeadsBackOrEnds(words.GetTextData());
}

/// Returns how far the words would run over the barline, in layout units.
int32_t FindExcess(const CTextChunk& words)
{
    const CMeasure& measure = *words.GetMeasure();
    // Half the width of a head is kept free before the barline.
    return RightOfText(words) + HeadWidth(measure.GetRowLineSpacing(), false) / 2 - measure.XOfPosition(MeasureWidth);
}

/// Words that are longer than their bar begin over the one before it.
void MoveBack(CEditTransaction& transaction, CTextChunk& words, int32_t distance)
{
    CMeasure* measure = words.GetMeasure();
    int32_t x = words.GetLinearX() - distance;
    // Each step back adds the width of that bar: -30 becomes 370 in a bar 400 wide. The first bar
    // of a line stops it, and the clamp then keeps words that are still too long inside that bar.
    while (x < measure->GetContentLeft() && !measure->GetSystem().OpensLine()) {
        measure = measure->GetPrevSystemMeasure();
        x += measure->GetSystemWidth();
    }
    words.MoveToMeasure(transaction, *measure, std::clamp(measure->PositionOfX(x), 1, MeasureWidth - 1));
}

} // namespace

void NewWords::EndWithBars(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            if (measure->HoldsOnlyVerticalEvents())
                continue;
            for (const auto& chunk : measure->GetChunks()) {
                auto* words = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                if (words != nullptr && sides.count(words) != 0 && EndsWithItsBar(*words) && FindExcess(*words) > 0)
                    moved.push_back({words, words->GetMeasure(), words->GetPosition()});
            }
        }
    }
    // Moving begins only after the search, since it changes the chunks that the loops above go
    // through.
    for (const Place& before : moved)
        MoveBack(transaction, *before.words, FindExcess(*before.words));
}

void NewWords::PutBack(CEditTransaction& transaction)
{
    for (const Place& before : moved)
        before.words->MoveToMeasure(transaction, *before.measure, before.position);
    moved.clear();
}

} // namespace vx
