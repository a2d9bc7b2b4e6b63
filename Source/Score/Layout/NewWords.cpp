#include "Score/Layout/NewWords.h"

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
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

/// Returns how far beyond a bar its line may hold words: over the following bars, and a short one up to the margin of
/// the page.
int32_t FindRoomBehind(const CSystem& bar)
{
    const SystemLine* line = bar.GetPart().FindSystemLineOfBar(bar);
    if (line == nullptr)
        return 0;
    int32_t room =
        std::max(line->GetPage().GetContentWidth() - line->GetLeftIndent() - line->FirstStaff()->GetWidth(), 0);
    for (const CSystem* next = bar.GetNextSystem(); next != nullptr && !next->OpensLine(); next = next->GetNextSystem())
        room += next->GetWidth();
    return room;
}

/// Returns how far the words would run into the margin, or else beyond the barline, in layout units. A new key or metre
/// at the end of a line stands behind its notes, and words may go on over it.
int32_t FindExcess(CTextChunk& words)
{
    const CMeasure& measure = *words.GetMeasure();
    const int32_t end = EndsWithItsBar(words) ? measure.XOfPosition(MeasureWidth)
                                              : measure.GetSystemWidth() + FindRoomBehind(measure.GetSystem());
    return RightOfText(words) + HeadWidth(measure.GetRowLineSpacing(), false) / 2 - end;
}

/// Words that are longer than their bar begin over the one before it.
void MoveBack(CEditTransaction& transaction, CTextChunk& words, int32_t distance)
{
    CMeasure* measure = words.GetMeasure();
    int32_t x = words.GetLinearX() - distance;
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
                if (words != nullptr && sides.count(words) != 0 && FindFingeredEvent(*words) == nullptr &&
                    FindExcess(*words) > 0)
                    moved.push_back({words, words->GetMeasure(), words->GetPosition()});
            }
        }
    }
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
