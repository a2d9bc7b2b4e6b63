/*
 * Compares, for each slur, which bars open a line under it before and after an edit. The
 * constructor stores these bar ids by the id of the slur; FindChanged collects them anew and
 * returns the slurs whose list differs.
 */
#include "Score/Layout/SlursOverLineEnds.h"

#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/SlurWay.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

template <class Function>
static void ForEachSlur(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            auto* slur = spanner->tag == tags::Slur ? static_cast<CSlurChunkData*>(spanner.get()) : nullptr;
            if (slur == nullptr || slur->GetCovered().empty())
                continue;
            std::vector<int32_t> bars;
            for (const auto& piece : slur->GetPieces()) {
                const CSystem& bar = piece->GetMeasure()->GetSystem();
                // A slur that starts in the first bar of a line is not divided there, so its first
                // piece does not count.
                if (piece != slur->GetPieces().front() && bar.OpensLine())
                    bars.push_back(bar.GetId());
            }
            function(*slur, std::move(bars));
        }
    }
}

SlursOverLineEnds::SlursOverLineEnds(const CPart& part)
{
    ForEachSlur(part,
                [&](const CSlurChunkData& slur, Bars bars) { formerEnds.emplace(slur.GetId(), std::move(bars)); });
}

std::vector<CSlurChunkData*> SlursOverLineEnds::FindChanged(const CPart& part) const
{
    std::vector<CSlurChunkData*> changed;
    ForEachSlur(part, [&](CSlurChunkData& slur, const Bars& bars) {
        const auto former = formerEnds.find(slur.GetId());
        // A slur without an entry, such as one added since, is not reported. An empty list is an
        // entry too, so a slur divided for the first time is found.
        if (former != formerEnds.end() && former->second != bars && !LeadsToOtherStaff(slur, slur.IsBelow()))
            changed.push_back(&slur);
    });
    return changed;
}

} // namespace vx
