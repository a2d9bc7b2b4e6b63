/*
 * Keeps dynamics paired between the two hands of a grand staff when music is pasted into one of
 * them. Before the paste the constructor notes the pairs of marks and lines in the affected bars,
 * as id paths rather than pointers, so that they can be looked up again afterwards. ShareMarks and
 * ShareLines then settle what the paste has left without a twin: a shown sign gets a new one, a
 * hidden sign is deleted. Copies of the pasted signs go through the same step, found by way of the
 * context. The object must therefore be made before the paste and asked after it.
 */
#include "Score/Edits/HandsBesidePaste.h"

#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"

namespace vx {

namespace {

// These overloads give marks and lines the same two names, so that the templates below serve both.
const CDynaSymbolChunk* FindTwin(const CDynaSymbolChunk& mark) { return FindLinkedDynamic(mark); }
const CRelativeDynamicChunkData* FindTwin(const CRelativeDynamicChunkData& line) { return FindLinkedSpanner(line); }

void Share(CEditTransaction& transaction, const CDynaSymbolChunk& mark) { ShareDynamicWithPartner(transaction, mark); }
void Share(CEditTransaction& transaction, const CRelativeDynamicChunkData& line)
{
    ShareSpannerWithPartner(transaction, line);
}

/// One of two twins is hidden.
template <class Sign>
bool IsShared(const Sign& sign)
{
    const Sign* twin = FindTwin(sign);
    return twin != nullptr && twin->IsHidden() != sign.IsHidden();
}

/// What is shown gets its twin, and what nobody sees goes.
template <class Sign>
void SettleLonely(CEditTransaction& transaction, Sign* sign)
{
    // A path that finds nothing gives null here: the sign went with the old music, and there is
    // nothing to settle.
    if (sign == nullptr || IsShared(*sign))
        return;
    if (sign->IsHidden())
        sign->DeleteWithUndo(transaction);
    else
        Share(transaction, *sign);
}

template <class Sign>
void SettleLonely(CEditTransaction& transaction, CScore& score, const std::vector<ScoreIdPath>& signs)
{
    for (const ScoreIdPath& path : signs)
        SettleLonely(transaction, path.Find<Sign>(score));
}

bool HasOtherHand(const CMeasure& measure)
{
    return SharesDynamics(measure.GetScore()) && FindGrandStaffPartner(measure) != nullptr;
}

} // namespace

HandsBesidePaste::HandsBesidePaste(const CStaff& staff, int firstBar, int endBar) : score(*staff.GetPart().GetScore())
{
    // A sign that had no twin before the paste is not remembered, so it stays as it was.
    const auto remember = [](Signs& signs, const auto& sign) {
        if (IsShared(sign))
            (sign.IsHidden() ? signs.hidden : signs.shown).push_back(ScoreIdPath::To(sign));
    };
    for (int bar = firstBar; bar < endBar && SharesDynamics(score); ++bar) {
        const CMeasure* own = staff.GetMeasure(bar);
        const CMeasure* other = FindGrandStaffPartner(*own);
        for (const CMeasure* measure : {own, other}) {
            // Without a partner this bar is skipped altogether, the own measure included.
            if (other == nullptr)
                continue;
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Dynamic)
                    remember(marks, static_cast<const CDynaSymbolChunk&>(*chunk));
                const auto* end = chunk->IsLongChunkEnd() ? static_cast<const CLongChunkEnd*>(chunk.get()) : nullptr;
                // Going by the start marker takes a line once, and leaves out one that merely ends
                // in these bars.
                if (end == nullptr || !end->IsStartMarker())
                    continue;
                if (const auto* line = dynamic_cast<const CRelativeDynamicChunkData*>(end->GetData()))
                    remember(lines, *line);
            }
        }
    }
}

void HandsBesidePaste::ShareMarks(CEditTransaction& transaction, const CStaff& source,
                                  const PasteContext& context) const
{
    // Hidden marks that have lost their twin go before shown ones get new twins, so that an old
    // and a new hidden mark do not stand there together.
    SettleLonely<CDynaSymbolChunk>(transaction, score, marks.hidden);
    SettleLonely<CDynaSymbolChunk>(transaction, score, marks.shown);
    for (const CMeasure* measure : source.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            // The ids are those of the source, and the context leads from them to the copies. A
            // mark without a copy gives null and is passed over.
            auto* copy = chunk->tag == tags::Dynamic ? context.Find<CDynaSymbolChunk>(chunk->GetId()) : nullptr;
            if (copy != nullptr && HasOtherHand(*copy->GetMeasure()))
                SettleLonely(transaction, copy);
        }
    }
}

void HandsBesidePaste::ShareLines(CEditTransaction& transaction, const CStaff& source,
                                  const PasteContext& context) const
{
    SettleLonely<CRelativeDynamicChunkData>(transaction, score, lines.hidden);
    SettleLonely<CRelativeDynamicChunkData>(transaction, score, lines.shown);
    for (const auto& spanner : source.GetSpanners()) {
        const auto pasted = context.pastedSpanners.find(spanner->GetId());
        auto* copy =
            pasted == context.pastedSpanners.end() ? nullptr : pasted->second.Find<CRelativeDynamicChunkData>(score);
        // An incomplete line is left alone; the test comes first because the next one needs the
        // measure of the start marker.
        if (copy != nullptr && copy->IsComplete() && HasOtherHand(*copy->GetStartMarker()->GetMeasure()))
            SettleLonely(transaction, copy);
    }
}

} // namespace vx
