#include "Score/Layout/LayoutRenewal.h"

#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Measure.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// The dynamics that two hands share stand at both staves, one of them hidden, and know each other by their heights.
class SharedDynamics
{
public:
    explicit SharedDynamics(const CPart& part)
    {
        for (const auto& staff : part.GetSystemManager().GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures()) {
                for (const auto& chunk : measure->GetChunks()) {
                    auto* mark = chunk->IsHidden() ? dynamic_cast<CDynaSymbolChunk*>(chunk.get()) : nullptr;
                    if (const CDynaSymbolChunk* shown = mark == nullptr ? nullptr : FindLinkedDynamic(*mark))
                        marks.emplace_back(mark, shown);
                }
            }
            for (const auto& spanner : staff->GetSpanners()) {
                auto* line = spanner->IsHidden() ? dynamic_cast<CRelativeDynamicChunkData*>(spanner.get()) : nullptr;
                if (const CRelativeDynamicChunkData* shown = line == nullptr ? nullptr : FindLinkedSpanner(*line))
                    lines.emplace_back(line, shown);
            }
        }
    }

    void Follow() const
    {
        for (const auto& [hidden, shown] : marks)
            hidden->SetPitch(shown->GetPitch());
        for (const auto& [hidden, shown] : lines)
            hidden->SetBasePitch(shown->GetBasePitch());
    }

private:
    std::vector<std::pair<CDynaSymbolChunk*, const CDynaSymbolChunk*>> marks;
    std::vector<std::pair<CRelativeDynamicChunkData*, const CRelativeDynamicChunkData*>> lines;
};

/// Lays the part out as it is now. That stays in the score.
struct FreshLayout
{
    FreshLayout(CPart& part, const SymbolSides& sides) : former(part), sharedDynamics(part)
    {
        PlaceSymbolHeights(part, sides);
        sharedDynamics.Follow();
        needed.emplace(part);
        part.Paginate(false);
        FillPages(part, sides);
    }

    const LayoutValues former;
    const SharedDynamics sharedDynamics;
    std::optional<LayoutValues> needed; ///< before the pages are filled
};

bool IsBelowStaff(int32_t height)
{
    const int32_t staff = height & HeightFlags;
    return staff == HeightFromStaffBelow || (staff == HeightFromOwnStaff && height < HeightAt(4));
}

/// On which side the signs stand. A slur that lies where it would anyway may change sides with its notes.
SymbolSides FindSides(const CPart& part)
{
    SymbolSides sides;
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Dynamic)
                    sides[chunk.get()] = IsBelowStaff(chunk->GetPitch());
            }
        }
        for (const auto& spanner : staff->GetSpanners()) {
            if (spanner->tag == tags::Hairpin || spanner->tag == tags::Crescendo)
                sides[spanner.get()] = IsBelowStaff(spanner->GetBasePitch());
            const auto* slur = dynamic_cast<const CSlurChunkData*>(spanner.get());
            if (slur != nullptr && !slur->GetCovered().empty() && slur->IsBelow() != SlurLiesBelow(*slur, {}))
                sides[slur] = slur->IsBelow();
        }
    }
    return sides;
}

// What the user has moved

/// Returns in which direction such a value grows with what stands at the notes; 0 for one that stays as it is.
template <class Setting>
int FindOutwards(typename Setting::Which which, const typename Setting::Value& value)
{
    if constexpr (std::is_same_v<Setting, MeasureParamSetting>)
        return which == CMeasure::LineSpacing ? 0 : which == CMeasure::BasePosition ? -1 : 1;
    else if constexpr (std::is_same_v<Setting, BarParamSetting>)
        return which == CSystem::LineSpacing || which == CSystem::TopOffset ? 1 : 0;
    else if constexpr (std::is_same_v<Setting, ChunkPitchSetting> || std::is_same_v<Setting, SpannerHeightSetting> ||
                       std::is_same_v<Setting, TupletHeightSetting>)
        return IsBelowStaff(value) ? -1 : 1;
    else
        return 0;
}

/// Where something has come nearer, and now reaches the value, it moves away.
template <class Setting>
typename Setting::Value GiveWay(const typename ValueTable<Setting>::Row& own,
                                const typename Setting::Value& neededBefore, const typename Setting::Value& neededNow)
{
    if constexpr (std::is_same_v<typename Setting::Value, int32_t>) {
        const int outwards = FindOutwards<Setting>(own.which, own.value);
        if (outwards * neededNow > std::max(outwards * own.value, outwards * neededBefore))
            return neededNow;
    }
    return own.value;
}

/// Whether two values differ at most by how they were rounded.
bool AreAlike(int32_t a, int32_t b)
{
    constexpr int32_t Rounding = 64; // a quarter of a step, or a fifth of a millimetre
    return std::abs(a - b) < Rounding;
}
bool AreAlike(const StemArticulations& a, const StemArticulations& b) { return a == b; }
bool AreAlike(CPoint a, CPoint b) { return AreAlike(a.x, b.x) && AreAlike(a.y, b.y); }
bool AreAlike(std::pair<int32_t, int32_t> a, std::pair<int32_t, int32_t> b)
{
    return AreAlike(a.first, b.first) && AreAlike(a.second, b.second);
}

/// What the layout would have needed before the edit, for the values that the user had changed.
template <class Setting>
struct NeededBefore
{
    std::map<typename ValueTable<Setting>::Key, typename Setting::Value> values;

    void Note(const FreshLayout& fresh, const LayoutValues& placed)
    {
        const auto& former = fresh.former.Of<Setting>().GetRows();
        for (size_t i = 0; i < former.size(); ++i) {
            if (!AreAlike(former[i].value, placed.Of<Setting>().GetRows()[i].value))
                values.emplace(former[i].GetKey(), fresh.needed->Of<Setting>().GetRows()[i].value);
        }
    }

    void Keep(const FreshLayout& fresh) const
    {
        const auto& former = fresh.former.Of<Setting>().GetRows();
        for (size_t i = 0; i < former.size() && !values.empty(); ++i) {
            if (const auto found = values.find(former[i].GetKey()); found != values.end())
                ValueTable<Setting>::Set(former[i], GiveWay<Setting>(former[i], found->second,
                                                                     fresh.needed->Of<Setting>().GetRows()[i].value));
        }
    }
};

} // namespace

struct LayoutRenewal::MovedByUser
{
    ForEachLayoutSetting<NeededBefore> tables;
};

LayoutRenewal::LayoutRenewal(CPart& part)
    : part(part), formerPaper(part.pageSetup.GetPageFormat(0)), sides(FindSides(part)),
      movedByUser(std::make_unique<MovedByUser>())
{
    part.Paginate(false);
    const FreshLayout fresh(part, sides);
    const LayoutValues placed(part);
    std::apply([&](auto&... table) { (table.Note(fresh, placed), ...); }, movedByUser->tables);
    fresh.former.Restore();
    part.Paginate(false);
}

LayoutRenewal::~LayoutRenewal() = default;

void LayoutRenewal::Run(CEditTransaction& transaction)
{
    part.Paginate(false);
    const FreshLayout fresh(part, sides);
    std::apply([&](const auto&... table) { (table.Keep(fresh), ...); }, movedByUser->tables);
    fresh.sharedDynamics.Follow();
    fresh.former.MakeUndoable(transaction);
    part.Relayout();
}

void LayoutRenewal::RunWithNewLines(CEditTransaction& transaction)
{
    const LayoutValues former(part);
    const SharedDynamics sharedDynamics(part);
    CScore& score = *part.GetScore();
    const CETextStyleMgr formerStyles = score.textStyles;
    FitTextsToPaper(part, formerPaper);
    LayOutNewMusic(transaction, part, sides);
    sharedDynamics.Follow();
    former.MakeUndoable(transaction);
    const CETextStyleMgr styles = std::exchange(score.textStyles, formerStyles);
    transaction.Run<COpScoreTextStylesChange>(score, styles);
    part.Relayout();
}

} // namespace vx
