#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/PageChoice.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/FilledPages.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/FormerPages.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LooseSigns.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SignsAtHeads.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlursOverLineEnds.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <set>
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

bool IsBelowStaff(int32_t height)
{
    const int32_t staff = height & HeightFlags;
    return staff == HeightFromStaffBelow || (staff == HeightFromOwnStaff && height < HeightAt(4));
}

int32_t FindFirstBar(const ScorePage& page)
{
    return page.GetLines().empty() ? 0 : page.GetLines().front()->FirstBar().GetId();
}

} // namespace

/// Places all signs and staves of the part anew. That stays in the score.
struct LayoutRenewal::FreshSigns
{
    /// The pages should keep so many lines.
    FreshSigns(CPart& part, const SymbolSides& sides, const SignsAtHeads& atHeads,
               const std::vector<size_t>& linesOfPages, const std::function<void()>& chooseLines = {})
        : former(part), sharedDynamics(part)
    {
        atHeads.PutBack(part);
        PlaceSymbolHeights(part, sides, linesOfPages);
        if (chooseLines)
            chooseLines();
        sharedDynamics.Follow();
        needed.emplace(part);
    }

    const LayoutValues former;
    const SharedDynamics sharedDynamics;
    std::optional<LayoutValues> needed;
};

/// Lays the part out as it is now, with full pages.
struct LayoutRenewal::FreshLayout : FreshSigns
{
    FreshLayout(CPart& part, const SymbolSides& sides, const SignsAtHeads& atHeads,
                const std::vector<size_t>& linesOfPages, const std::function<void()>& chooseLines = {})
        : FreshSigns(part, sides, atHeads, linesOfPages, chooseLines)
    {
        part.Paginate(false);
        vx::FillPages(part, sides);
    }
};

namespace {

/// Calls the function with each dynamic sign, slur, tuplet and beam of two staves, and with whether it lies below when
/// it has a side of its own. A slur or a tuplet that lies where it would anyway may change sides with its notes, but no
/// slur among other voices: there its neighbours decide, too.
void ForEachSide(const CPart& part, const std::function<void(const CScoreObject&, std::optional<bool>)>& function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Dynamic)
                    function(*chunk, IsBelowStaff(chunk->GetPitch()));
            }
        }
        for (const auto& spanner : staff->GetSpanners()) {
            if (spanner->tag == tags::Hairpin || spanner->tag == tags::Crescendo)
                function(*spanner, IsBelowStaff(spanner->GetBasePitch()));
            if (spanner->tag == tags::Beam)
                function(*spanner, FindSideOfBothStaves(static_cast<const CBeamChunkData&>(*spanner)));
            if (spanner->GetCovered().empty())
                continue;
            if (spanner->tag == tags::Tuplet) {
                const auto& tuplet = static_cast<const CTupletChunkData&>(*spanner);
                const bool isOwn = tuplet.IsBelow() != HasMostStemsDown(tuplet);
                function(tuplet, isOwn ? std::optional(tuplet.IsBelow()) : std::nullopt);
            }
            if (spanner->tag == tags::Slur) {
                const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
                const bool isOwn =
                    SharesMeasure(slur.GetStemAt(CSlurChunkData::Start)) || slur.IsBelow() != SlurLiesBelow(slur, {});
                function(slur, isOwn ? std::optional(slur.IsBelow()) : std::nullopt);
            }
        }
    }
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

/// Such signs give way only to notes and slurs, which LooseSigns sees to. Others make way for them.
bool IsLoose(RecordTag tag)
{
    return tag == tags::Text || tag == tags::Expression || tag == tags::OctaveLine || tag == tags::Accelerando;
}

/// The rows of a slur follow each other in the order of its points.
const ValueTable<ArcPointSetting>::Row* FirstPointOf(const ValueTable<ArcPointSetting>::Row& point)
{
    return &point - point.which;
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

/// Returns how far out something stands that others have come nearer to. What they reach moves away. What stood nearer
/// than the program places it, as much does on a printed page, keeps that distance.
int32_t FindReach(int32_t own, int32_t neededBefore, int32_t neededNow)
{
    const int32_t reach = std::min(neededNow, own + std::max(neededNow - neededBefore, 0));
    return reach < own || AreAlike(reach, own) ? own : reach;
}

/// Staves only stand too near to each other on printed pages. Elsewhere they get the room that they have lacked.
template <class Setting>
bool KeepsDistance([[maybe_unused]] const typename Setting::Object& object)
{
    if constexpr (std::is_same_v<Setting, MeasureParamSetting>)
        return object.GetStaff().GetPart().pageSetup.FollowsScan();
    else if constexpr (std::is_same_v<Setting, BarParamSetting>)
        return object.GetPart().pageSetup.FollowsScan();
    else
        return true;
}

/// Where something has come nearer, and now reaches the value, it moves away. A slur on the other side stays there.
template <class Setting>
typename Setting::Value GiveWay(const typename ValueTable<Setting>::Row& own,
                                const typename Setting::Value& neededBefore, const typename Setting::Value& neededNow)
{
    if constexpr (std::is_same_v<typename Setting::Value, int32_t>) {
        const int outwards = FindOutwards<Setting>(own.which, own.value);
        if (outwards * neededNow > std::max(outwards * own.value, outwards * neededBefore)) {
            return !KeepsDistance<Setting>(*own.object)
                       ? neededNow
                       : outwards * FindReach(outwards * own.value, outwards * neededBefore, outwards * neededNow);
        }
    }
    if constexpr (std::is_same_v<Setting, JumpPositionSetting>) // They all stand over the staff.
        return {FindReach(own.value.first, neededBefore.first, neededNow.first), own.value.second};
    if constexpr (std::is_same_v<Setting, ArcPointSetting>) {
        const bool below = FirstPointOf(own)[CSlurChunkData::FirstControl].value.y < 0;
        const bool isNeededBelow = own.object->GetPoints()[CSlurChunkData::FirstControl].y < 0;
        const int outwards = below ? -1 : 1;
        const int32_t reach = FindReach(outwards * own.value.y, outwards * neededBefore.y, outwards * neededNow.y);
        if (below == isNeededBelow && reach > outwards * own.value.y)
            return {reach == outwards * neededNow.y ? neededNow.x : own.value.x, outwards * reach};
    }
    return own.value;
}

/// The program never opens a hairpin wider than SignTable has it.
bool IsOpenedByUser(RecordTag tag, int32_t opening)
{
    return tag == tags::Hairpin && opening > SignOf(tags::Hairpin).above;
}

/// Ties have only two values, so they are remembered by SignsAtHeads.
template <class Setting>
bool StandsAsPlaced(const typename ValueTable<Setting>::Row& own, const typename Setting::Value& placed,
                    const SignsAtHeads& atHeads)
{
    if constexpr (std::is_same_v<Setting, SpannerPropertySetting>) {
        if (IsOpenedByUser(own.object->tag, own.value))
            return false;
    }
    return own.object->tag == tags::Tie ? atHeads.HasTie(own.object->GetId()) : AreAlike(own.value, placed);
}

/// What the layout would have needed before the edit, by the objects, which the edit may replace.
template <class Setting>
class NeededBefore
{
public:
    void Note(const LayoutRenewal::FreshSigns& fresh, const LayoutValues& placed, const SignsAtHeads& atHeads)
    {
        const auto& former = fresh.former.Of<Setting>().GetRows();
        for (size_t i = 0; i < former.size(); ++i) {
            rows.push_back({former[i].GetKey(), former[i].value, fresh.needed->Of<Setting>().GetRows()[i].value,
                            StandsAsPlaced<Setting>(former[i], placed.Of<Setting>().GetRows()[i].value, atHeads)});
        }
        if constexpr (std::is_same_v<Setting, ArcPointSetting>)
            JudgeWholeSlurs();
        std::sort(rows.begin(), rows.end(), [](const Before& a, const Before& b) { return a.key < b.key; });
    }

    /// Brings back what the user has moved. On a scanned page nobody has: there the signs stay as far from the notes as
    /// they were printed.
    void Keep(const LayoutRenewal::FreshSigns& fresh, bool isScanned = false) const
    {
        constexpr bool IsSign =
            std::is_same_v<Setting, ChunkPitchSetting> || std::is_same_v<Setting, SpannerHeightSetting>;
        const auto& former = fresh.former.Of<Setting>().GetRows();
        for (size_t i = 0; i < former.size(); ++i) {
            const Before* before = Find(former[i].GetKey());
            if (before == nullptr || before->isPlaced || HasFollowedNotes(former[i]))
                continue;
            const auto& needed = fresh.needed->Of<Setting>().GetRows()[i].value;
            if constexpr (IsSign) {
                const int32_t distance = former[i].value - before->needed;
                const bool isText = former[i].object->tag == tags::Text; // It may stand anywhere.
                const int outwards = FindOutwards<Setting>(former[i].which, former[i].value);
                if (isScanned && !isText && outwards * distance >= 0) {
                    ValueTable<Setting>::Set(former[i], needed + distance);
                    continue;
                }
                // One that was printed nearer than the program has it follows notes that withdraw.
                if (isScanned && !isText && outwards * needed < outwards * former[i].value) {
                    ValueTable<Setting>::Set(former[i], needed);
                    continue;
                }
            }
            ValueTable<Setting>::Set(former[i], GiveWay<Setting>(former[i], before->needed, needed));
        }
    }

    /// Brings back all that the edit has not reached, too. Staves only move apart.
    void KeepUnreached(const LayoutRenewal::FreshSigns& fresh, bool placesNewSigns) const
    {
        constexpr bool IsSpace =
            std::is_same_v<Setting, MeasureParamSetting> || std::is_same_v<Setting, BarParamSetting>;
        constexpr bool IsSign =
            std::is_same_v<Setting, ChunkPitchSetting> || std::is_same_v<Setting, SpannerHeightSetting>;
        constexpr bool MayBeNew =
            IsSign || std::is_same_v<Setting, TupletHeightSetting> || std::is_same_v<Setting, JumpPositionSetting>;
        const auto& former = fresh.former.Of<Setting>().GetRows();
        for (size_t i = 0; i < former.size(); ++i) {
            const auto& needed = fresh.needed->Of<Setting>().GetRows()[i].value;
            const Before* before = Find(former[i].GetKey());
            if (before == nullptr && placesNewSigns && MayBeNew)
                continue;
            if (IsSign && placesNewSigns && before != nullptr && !before->isPlaced && IsLoose(former[i].object->tag))
                ValueTable<Setting>::Set(former[i], former[i].value);
            else if (before == nullptr) // It has come with the edit.
                ValueTable<Setting>::Set(former[i], GiveWay<Setting>(former[i], former[i].value, needed));
            else if (before->needed == needed)
                ValueTable<Setting>::Set(former[i], former[i].value);
            else if (IsSpace || !before->isPlaced)
                ValueTable<Setting>::Set(former[i], GiveWay<Setting>(former[i], before->needed, needed));
            else
                ValueTable<Setting>::Set(former[i], needed);
        }
    }

    /// Where staves have moved together they leave no room for signs that have come from between others.
    void BringNewSignsIn(const LayoutRenewal::FreshSigns& fresh) const
    {
        if constexpr (std::is_same_v<Setting, ChunkPitchSetting> || std::is_same_v<Setting, SpannerHeightSetting>) {
            const auto& former = fresh.former.Of<Setting>().GetRows();
            for (size_t i = 0; i < former.size(); ++i) {
                const auto& needed = fresh.needed->Of<Setting>().GetRows()[i].value;
                const int outwards = FindOutwards<Setting>(former[i].which, former[i].value);
                if (outwards * needed < outwards * former[i].value && former[i].object->tag != tags::Text &&
                    Find(former[i].GetKey()) == nullptr)
                    ValueTable<Setting>::Set(former[i], needed);
            }
        }
    }

private:
    using Key = typename ValueTable<Setting>::Key;
    struct Before
    {
        Key key;
        typename Setting::Value own;
        typename Setting::Value needed;
        bool isPlaced; ///< It stood where the program places it.
    };

    /// A slur with some points of its own would end on two sides of its notes.
    void JudgeWholeSlurs()
    {
        constexpr std::ptrdiff_t PointCount = CSlurChunkData::End + 1;
        for (auto slur = rows.begin(); slur != rows.end(); slur += PointCount) {
            const bool isPlaced =
                std::all_of(slur, slur + PointCount, [](const Before& point) { return point.isPlaced; });
            std::for_each(slur, slur + PointCount, [&](Before& point) { point.isPlaced = isPlaced; });
        }
    }

    /// Returns whether the edit has brought a slur to other notes. Then nothing is left of the shape that it had.
    bool HasFollowedNotes([[maybe_unused]] const typename ValueTable<Setting>::Row& row) const
    {
        if constexpr (std::is_same_v<Setting, ArcPointSetting>) {
            const auto* first = FirstPointOf(row);
            return std::any_of(first, first + CSlurChunkData::End + 1, [&](const auto& point) {
                const Before* before = Find(point.GetKey());
                return before != nullptr && !AreAlike(before->own, point.value);
            });
        }
        else {
            return false;
        }
    }

    const Before* Find(const Key& key) const
    {
        const auto found = std::lower_bound(
            rows.begin(), rows.end(), key, [](const Before& before, const Key& wanted) { return before.key < wanted; });
        return found == rows.end() || found->key != key ? nullptr : &*found;
    }

    std::vector<Before> rows;
};

template <class Function>
void ForEachFootOfEndings(const CPart& part, Function function)
{
    for (const SystemLine* line : part.CollectLines()) {
        const StaffLine* top = line->FirstVisibleStaff();
        if (const int32_t foot = top == nullptr ? 0 : FindFinalFootOfEndings(*top); foot != 0)
            function(*top, foot);
    }
}

double RoomForNotes(const CSystem& bar) { return bar.GetWidth() - bar.GetContentLeft() - bar.GetContentRight(); }

/// Leaves the staves of these bars a share of the room that they do not need.
template <class Setting>
void MoveTogether(const LayoutValues& kept, const LayoutValues& needed, int firstBar, int lastBar, double share)
{
    const auto& rows = kept.Of<Setting>().GetRows();
    for (size_t i = 0; i < rows.size(); ++i) {
        const int32_t spare = rows[i].value - needed.Of<Setting>().GetRows()[i].value;
        const int bar = rows[i].object->GetIndex();
        if (firstBar <= bar && bar <= lastBar && spare > 0 && FindOutwards<Setting>(rows[i].which, rows[i].value) > 0)
            ValueTable<Setting>::Set(rows[i], rows[i].value - static_cast<int32_t>((1 - share) * spare));
    }
}

/// Once they have moved together: two staves share the room between them, and on a printed page what stands under the
/// one may take more than its half. So they keep what both need of the room that they had.
void KeepRoomForBoth(const std::vector<SystemLine*>& lines, size_t firstLine, size_t count, const LayoutValues& kept,
                     const LayoutValues& needed)
{
    std::map<std::pair<const CScoreObject*, int>, std::pair<int32_t, int32_t>> values; // kept and needed
    const auto note = [&](const auto& keptRows, const auto& neededRows) {
        for (size_t i = 0; i < keptRows.size(); ++i)
            values[{keptRows[i].object, keptRows[i].which}] = {keptRows[i].value, neededRows[i].value};
    };
    note(kept.Of<MeasureParamSetting>().GetRows(), needed.Of<MeasureParamSetting>().GetRows());
    note(kept.Of<BarParamSetting>().GetRows(), needed.Of<BarParamSetting>().GetRows());
    const StaffLine* upper = nullptr;
    for (size_t i = firstLine; i < firstLine + count; ++i) {
        for (const auto& lower : lines[i]->GetStaffLines()) {
            const StaffLine* above = std::exchange(upper, lower.get());
            if (above == nullptr)
                continue;
            int32_t now = 0, before = 0, wanted = 0;
            const auto add = [&](const auto& object, auto which) {
                const auto& [own, need] = values[{&object, which}];
                now += object.GetParam(which);
                before += own;
                wanted += need;
            };
            add(above->FirstMeasure(), CMeasure::SpaceBelow);
            add(lower->FirstMeasure(), CMeasure::SpaceAbove);
            if (lower == lines[i]->GetStaffLines().front())
                add(lines[i]->FirstBar(), CSystem::TopOffset);
            const int32_t lacking = std::min(wanted, before) - now;
            for (CMeasure* measure : lacking > 0 ? lower->GetMeasures() : std::vector<CMeasure*>())
                measure->SetParam(CMeasure::SpaceAbove, measure->GetParam(CMeasure::SpaceAbove) + lacking);
        }
    }
}

/// Lines overlap where what is high in one does not meet what is low in the next. That was found for the spaces that
/// their staves need: where these have kept smaller ones, the lines overlap by so much less.
void LimitOverlaps(const CPart& part, const LayoutValues& needed)
{
    std::map<std::pair<const CMeasure*, int>, int32_t> spaces;
    for (const auto& row : needed.Of<MeasureParamSetting>().GetRows())
        spaces[{row.object, row.which}] = row.value;
    const SystemLine* upper = nullptr;
    for (const SystemLine* line : part.CollectLines()) {
        const SystemLine* above = std::exchange(upper, line);
        CSystem& bar = line->FirstBar();
        const int32_t offset = bar.GetParam(CSystem::TopOffset);
        if (offset >= 0 || above == nullptr || line->StandsBeside(*above) || line->GetStaffLines().empty() ||
            above->GetStaffLines().empty())
            continue;
        int32_t lacking = 0;
        for (const auto& [measure, side] : {std::pair(&above->LastStaff()->FirstMeasure(), CMeasure::SpaceBelow),
                                            {&line->FirstStaff()->FirstMeasure(), CMeasure::SpaceAbove}})
            lacking += spaces[{measure, side}] - measure->GetParam(side);
        bar.SetParam(CSystem::TopOffset, std::min(offset + std::max(lacking, 0), 0));
    }
}

/// Two staves share the room between them: of what one lacks on its side, the other may have enough to spare. Then both
/// stay where they are, under the pointer of the user who writes there. Otherwise they part by what is lacking. Returns
/// whether that has changed anything.
bool ShareRoomBetweenStaves(const CPart& part, const LayoutValues& former, const LayoutValues& needed,
                            const std::vector<size_t>& linesOfPages)
{
    struct Space
    {
        int32_t former, needed;
    };
    std::map<std::pair<const CScoreObject*, int>, Space> spaces;
    const auto note = [&](const auto& formerRows, const auto& neededRows, auto isUsed) {
        for (size_t i = 0; i < formerRows.size(); ++i)
            if (isUsed(formerRows[i]))
                spaces[{formerRows[i].object, formerRows[i].which}] = {formerRows[i].value, neededRows[i].value};
    };
    note(former.Of<MeasureParamSetting>().GetRows(), needed.Of<MeasureParamSetting>().GetRows(), [](const auto& row) {
        const bool isSpace = row.which == CMeasure::SpaceAbove || row.which == CMeasure::SpaceBelow;
        return isSpace && row.object->GetSystem().OpensLine();
    });
    note(former.Of<BarParamSetting>().GetRows(), needed.Of<BarParamSetting>().GetRows(),
         [](const auto& row) { return row.which == CSystem::TopOffset && row.object->OpensLine(); });

    std::set<size_t> firstLines; // of the pages as they were: one may only have left its page for want of this room
    size_t lineCount = 0;
    for (const size_t ofPage : linesOfPages)
        firstLines.insert(std::exchange(lineCount, lineCount + ofPage));

    std::map<std::pair<const CMeasure*, CMeasure::Param>, int32_t> growth;
    const StaffLine* upper = nullptr;
    const std::vector<SystemLine*> lines = part.CollectLines();
    for (size_t i = 0; i < lines.size(); ++i) {
        const SystemLine* line = lines[i];
        if (firstLines.count(i) != 0)
            upper = nullptr;
        for (const auto& lower : line->GetStaffLines()) {
            const StaffLine* above = std::exchange(upper, lower.get());
            if (above == nullptr)
                continue;
            const Space own = spaces[{&lower->FirstMeasure(), CMeasure::SpaceAbove}];
            const Space others = spaces[{&above->FirstMeasure(), CMeasure::SpaceBelow}];
            CSystem& bar = line->FirstBar();
            const bool isOtherLine = lower == line->GetStaffLines().front();
            const Space between = isOtherLine ? spaces[{&bar, CSystem::TopOffset}] : Space();
            const int32_t roomBefore = own.former + others.former + between.former;
            const int32_t room = lower->FirstMeasure().GetParam(CMeasure::SpaceAbove) +
                                 above->FirstMeasure().GetParam(CMeasure::SpaceBelow) +
                                 (isOtherLine ? bar.GetParam(CSystem::TopOffset) : 0);
            if (room <= roomBefore)
                continue;
            const int32_t lacking =
                std::clamp(own.needed + others.needed + between.needed, roomBefore, room) - roomBefore;
            for (const CMeasure* measure : above->GetMeasures())
                growth[{measure, CMeasure::SpaceBelow}] = 0;
            for (const CMeasure* measure : lower->GetMeasures())
                growth[{measure, CMeasure::SpaceAbove}] = lacking;
            if (isOtherLine)
                bar.SetParam(CSystem::TopOffset, between.former);
        }
    }
    if (growth.empty())
        return false;
    for (const auto& row : former.Of<MeasureParamSetting>().GetRows())
        if (const auto found = growth.find({row.object, row.which}); found != growth.end())
            ValueTable<MeasureParamSetting>::Set(row, row.value + found->second);
    return true;
}

} // namespace

struct LayoutRenewal::LayoutBefore
{
    explicit LayoutBefore(const CPart& part) : atHeads(part), besideNotes(part), looseSigns(part), slurs(part) {}

    const SignsAtHeads atHeads;
    SignsBesideNotes besideNotes;
    const LooseSigns looseSigns;
    const SlursOverLineEnds slurs;
    std::optional<PlacesOfTitles> titles;
    std::map<int32_t, std::optional<bool>> sides; ///< by the ids of the signs
    ForEachLayoutSetting<NeededBefore> tables;
    FormerPages pages;
    std::vector<double> roomsOfBars;          ///< for their notes
    std::map<int32_t, int32_t> feetOfEndings; ///< by the ids of the bars that open their lines
    /// Of the words, by the ids of the measures that did not open their lines. Only the first one says it for all.
    std::map<int32_t, int32_t> heightsOfWords;
};

LayoutRenewal::LayoutRenewal(CPart& part)
    : part(part), formerPaper({part.pageSetup.GetPageFormat(0), part.pageSetup.FollowsScan()})
{
    part.Paginate(false);
    before = std::make_unique<LayoutBefore>(part);
    ForEachSide(
        part, [&](const CScoreObject& sign, std::optional<bool> below) { before->sides.emplace(sign.GetId(), below); });
    before->pages.lineCounts = CountLinesOfPages(part);
    ValueTable<MeasureParamSetting> unseen; // They may say what has been true of other lines, long ago.
    for (const SystemLine* line : part.CollectLines()) {
        before->pages.barsOfLines.insert(FormerPages::ListBarsOf(*line));
        for (const auto& staffLine : line->GetStaffLines()) {
            const int32_t height = staffLine->FirstMeasure().GetParam(CMeasure::BasePosition);
            for (size_t i = 1; i < staffLine->GetMeasures().size(); ++i) {
                CMeasure& measure = *staffLine->GetMeasures()[i];
                unseen.Add(measure, CMeasure::BasePosition);
                measure.SetParam(CMeasure::BasePosition, height);
                before->heightsOfWords.emplace(measure.GetId(), height);
            }
        }
    }
    const FreshLayout fresh(part, FindSides(), before->atHeads, before->pages.lineCounts);
    const LayoutValues placed(part);
    std::apply([&](auto&... table) { (table.Note(fresh, placed, before->atHeads), ...); }, before->tables);
    fresh.former.Restore();
    unseen.Restore();
    part.Paginate(false);
    for (const auto& page : part.GetPages())
        before->pages.firstBars.push_back(FindFirstBar(*page));
    before->titles.emplace(part);
    for (const auto& bar : part.GetSystemManager().GetSystems())
        before->roomsOfBars.push_back(RoomForNotes(*bar));
    ForEachFootOfEndings(part, [&](const StaffLine& line, int32_t foot) {
        before->feetOfEndings.emplace(line.FirstMeasure().GetSystem().GetId(), foot);
    });
}

LayoutRenewal::~LayoutRenewal() = default;

/// The signs that the edit has brought keep theirs. Words over a staff get theirs, too: while the layout tries lines it
/// may push them up to where titles stand, and with a side they still belong to the music.
SymbolSides LayoutRenewal::FindSides() const
{
    SymbolSides sides;
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Text && !IsBelowStaff(chunk->GetPitch()) &&
                    before->looseSigns.Have(chunk->GetId()) &&
                    FindFingeredEvent(static_cast<const CTextChunk&>(*chunk)) == nullptr)
                    sides[chunk.get()] = false;
            }
        }
    }
    ForEachSide(part, [&](const CScoreObject& sign, std::optional<bool> below) {
        const auto known = before->sides.find(sign.GetId());
        if (const std::optional<bool> side = known == before->sides.end() ? below : known->second)
            sides[&sign] = *side;
    });
    return sides;
}

void LayoutRenewal::ShareRoomInLines(CEditTransaction& transaction) const
{
    part.Paginate(false);
    for (SystemLine* line : part.CollectLines()) {
        std::vector<double> rooms;
        for (const CSystem* bar : line->GetBars())
            rooms.push_back(before->roomsOfBars[bar->GetIndex()]);
        line->ShareRoomWithUndo(transaction, rooms);
    }
    part.Paginate(false);
}

void LayoutRenewal::PutSignsBesideNotes(CEditTransaction& transaction) const
{
    before->besideNotes.PutBack(transaction, part);
}

/// Calls the function with the former values of each kind, so that it brings some of them back.
template <class Function>
void LayoutRenewal::KeepValues(Function keep) const
{
    {
        const CSystemManager::UpdatePause pause(part.GetSystemManager());
        std::apply([&](const auto&... table) { (keep(table), ...); }, before->tables);
    }
    part.Paginate(false);
}

void LayoutRenewal::PaginateForRun(CEditTransaction& transaction) const
{
    part.Paginate(false);
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            CMeasure& first = staffLine->FirstMeasure();
            if (const auto height = before->heightsOfWords.find(first.GetId()); height != before->heightsOfWords.end())
                first.SetParamWithUndo(transaction, CMeasure::BasePosition, height->second);
        }
    }
}

void LayoutRenewal::Run(CEditTransaction& transaction)
{
    PaginateForRun(transaction);
    before->besideNotes.FollowNotes(transaction, part);
    const bool hasSameHeight = part.pageSetup.GetPageFormat(0).height == formerPaper.format.height;
    const FreshLayout fresh(part, FindSides(), before->atHeads,
                            hasSameHeight ? before->pages.lineCounts : std::vector<size_t>());
    const std::vector<size_t> linesOfFreshPages = CountLinesOfPages(part);
    const bool isScanned = part.pageSetup.FollowsScan();
    KeepValues([&](const auto& table) { table.Keep(fresh, isScanned); });
    LimitOverlaps(part, *fresh.needed);
    part.Paginate(false);
    if (hasSameHeight)
        KeepLinesOnPages(fresh, linesOfFreshPages);
    Finish(transaction, fresh);
}

void LayoutRenewal::RunForOtherLines(CEditTransaction& transaction)
{
    PaginateForRun(transaction);
    before->besideNotes.FollowNotes(transaction, part);
    const SymbolSides sides = FindSides();
    const FreshLayout fresh(part, sides, before->atHeads, before->pages.FindIn(part.CollectLines()),
                            [&] { GiveLastLinesCompany(transaction, part, sides, before->pages); });
    const std::vector<size_t> linesOfFreshPages = CountLinesOfPages(part);
    KeepValues([&](const auto& table) { table.Keep(fresh); });
    LimitOverlaps(part, *fresh.needed);
    part.Paginate(false);
    KeepLinesOnPages(fresh, linesOfFreshPages);
    Finish(transaction, fresh);
}

void LayoutRenewal::RunForChosenLines(CEditTransaction& transaction)
{
    PaginateForRun(transaction);
    before->besideNotes.FollowNotes(transaction, part);
    const FreshLayout fresh(part, FindSides(), before->atHeads, {});
    KeepValues([&](const auto& table) { table.Keep(fresh); });
    LimitOverlaps(part, *fresh.needed);
    part.Paginate(false);
    Finish(transaction, fresh);
}

void LayoutRenewal::RunNearby(CEditTransaction& transaction) { RunNearby(transaction, false); }

void LayoutRenewal::RunForNewSigns(CEditTransaction& transaction) { RunNearby(transaction, true); }

void LayoutRenewal::RunNearby(CEditTransaction& transaction, bool placesNewSigns)
{
    PaginateForRun(transaction);
    const SymbolSides sides = FindSides();
    const FreshSigns fresh(part, sides, before->atHeads, before->pages.lineCounts);
    KeepValues([&](const auto& table) { table.KeepUnreached(fresh, placesNewSigns); });
    if (ShareRoomBetweenStaves(part, fresh.former, *fresh.needed, before->pages.lineCounts))
        part.Paginate(false);
    const bool hasLeftScan = formerPaper.wereScanned && !part.pageSetup.FollowsScan(); // Its pages held other lines.
    if (!hasLeftScan &&
        CountLinesOfPages(part) != before->pages.lineCounts) { // The others on the page move together instead.
        const LayoutValues kept(part);
        fresh.needed->Restore();
        part.Paginate(false);
        const std::vector<size_t> linesOfFreshPages = CountLinesOfPages(part);
        vx::FillPages(part, sides);
        const LayoutValues filled(part); // Only the spaces of these pages are of use.
        kept.Restore();
        filled.Of<MeasureParamSetting>().Restore();
        filled.Of<BarParamSetting>().Restore();
        std::get<NeededBefore<MeasureParamSetting>>(before->tables).Keep(fresh);
        std::get<NeededBefore<BarParamSetting>>(before->tables).Keep(fresh);
        KeepValues([&](const auto& table) { table.BringNewSignsIn(fresh); });
        KeepLinesOnPages(fresh, linesOfFreshPages);
    }
    Finish(transaction, fresh, placesNewSigns);
}

/// On a full page, such as a scanned one, a few staves that need more room would push the last line to the next page.
/// Instead its staves move together, as far as that takes. Returns whether the page then holds so many lines.
bool LayoutRenewal::KeepLinesOnPage(const FreshSigns& fresh, size_t page, size_t firstLine, size_t count) const
{
    constexpr double SharesOfSpareRoom[] = {0.75, 0.5, 0.25, 0};
    const auto holdsLines = [&] { return part.GetPages()[page]->GetLines().size() >= count; };
    if (holdsLines() && !ReachesFoot(fresh, *part.GetPages()[page]))
        return true;
    const std::vector<SystemLine*> lines = part.CollectLines();
    const CSystem& first = lines[firstLine]->FirstBar();
    const int firstBar = first.GetIndex();
    const int lastBar = lines[firstLine + count - 1]->LastBar().GetIndex();
    const LayoutValues kept(part);
    ValueTable<MeasureParamSetting> roomOfTexts; // of titles, and of further verses below songs
    const auto keep = [&](const StaffLine& staffLine, CMeasure::Param side) {
        for (CMeasure* measure : staffLine.GetMeasures())
            roomOfTexts.Add(*measure, side);
    };
    for (size_t line = firstLine; line < firstLine + count; ++line) {
        const CSystem& bar = lines[line]->FirstBar();
        if ((line == firstLine && part.pageSetup.FollowsScan()) || bar.IsFirstInPart() || BeginsMovement(bar))
            keep(*lines[line]->GetStaffLines().front(), CMeasure::SpaceAbove);
        if (HasVersesBelow(*lines[line]))
            keep(*lines[line]->GetStaffLines().back(), CMeasure::SpaceBelow);
    }
    for (const double share : SharesOfSpareRoom) {
        MoveTogether<MeasureParamSetting>(kept, *fresh.needed, firstBar, lastBar, share);
        MoveTogether<BarParamSetting>(kept, *fresh.needed, firstBar, lastBar, share);
        KeepRoomForBoth(part.CollectLines(), firstLine, count, kept, *fresh.needed);
        roomOfTexts.Restore();
        part.Paginate(false);
        if (holdsLines() && (share == 0 || !ReachesFoot(fresh, *part.GetPages()[page])))
            return true;
    }
    kept.Restore();
    part.Paginate(false);
    return false;
}

/// Whether the last line of a scanned page needs the place of the copyright or of what else stands at the foot.
bool LayoutRenewal::ReachesFoot(const FreshSigns& fresh, const ScorePage& page) const
{
    const int32_t foot = before->titles->FindTopOfFoot(page.GetIndex());
    if (foot == INT32_MAX || !part.pageSetup.FollowsScan())
        return false;
    const SystemLine& line = *page.GetLines().back();
    const StaffLine& staff = *line.LastStaff();
    int32_t needed = 0;
    for (const auto& row : fresh.needed->Of<MeasureParamSetting>().GetRows()) {
        if (row.object == &staff.FirstMeasure() && row.which == CMeasure::SpaceBelow)
            needed = row.value;
    }
    return line.GetStaffLineY(staff) + staff.GetHeight() + needed > foot;
}

/// Where a page can no longer hold its lines, all pages get those that they hold when everything is placed anew.
/// Otherwise each would send a line to the next one, which lacks just a little height for it.
void LayoutRenewal::KeepLinesOnPages(const FreshSigns& fresh, const std::vector<size_t>& linesOfFreshPages) const
{
    const LayoutValues kept(part);
    if (KeepFormerPages(fresh, linesOfFreshPages) || part.pageSetup.FollowsScan())
        return;
    kept.Restore();
    part.Paginate(false);
    size_t firstLine = 0, firstOfFresh = 0, freshPage = 0;
    for (size_t page = 0; page < part.GetPages().size(); ++page) {
        while (freshPage < linesOfFreshPages.size() && firstOfFresh < firstLine)
            firstOfFresh += linesOfFreshPages[freshPage++];
        if (freshPage < linesOfFreshPages.size() && firstOfFresh == firstLine)
            KeepLinesOnPage(fresh, page, firstLine, linesOfFreshPages[freshPage]);
        firstLine += part.GetPages()[page]->GetLines().size();
    }
}

/// A page that begins where it did keeps its lines. Others get as many as they hold when all is placed anew. Returns
/// whether all have room for theirs.
bool LayoutRenewal::KeepFormerPages(const FreshSigns& fresh, const std::vector<size_t>& linesOfFreshPages) const
{
    size_t firstLine = 0;
    for (size_t page = 0; page < part.GetPages().size(); ++page) {
        const bool hasMoved = page >= before->pages.firstBars.size() ||
                              before->pages.firstBars[page] != FindFirstBar(*part.GetPages()[page]);
        const bool isPlacedAnew = hasMoved && !part.pageSetup.FollowsScan();
        const std::vector<size_t>& counts = isPlacedAnew ? linesOfFreshPages : before->pages.lineCounts;
        const std::vector<SystemLine*> lines = part.CollectLines();
        if (page >= counts.size() || firstLine >= lines.size())
            return true;
        size_t count = 1;
        while (count < counts[page] && firstLine + count < lines.size() &&
               !lines[firstLine + count]->FirstBar().HasForcedBreak())
            ++count;
        std::optional<LayoutValues> usual;
        if (isPlacedAnew && part.GetPages()[page]->GetLines().size() < count)
            usual.emplace(part);
        if (!KeepLinesOnPage(fresh, page, firstLine, count))
            return false;
        if (usual && !AreLinesApart(*part.GetPages()[page])) { // It had better hold fewer of them.
            const LayoutValues together(part);
            usual->Restore();
            part.Paginate(false);
            if (!AreLinesApart(*part.GetPages()[page])) {
                together.Restore();
                part.Paginate(false);
            }
        }
        firstLine += part.GetPages()[page]->GetLines().size();
    }
    return true;
}

/// Signs that the user has put far up lift the brackets over them. Those at the top of a scanned page stand in its
/// margin.
void LayoutRenewal::MakeRoomForEndings() const
{
    ForEachFootOfEndings(part, [&](const StaffLine& line, int32_t foot) {
        const auto former = before->feetOfEndings.find(line.FirstMeasure().GetSystem().GetId());
        if (former != before->feetOfEndings.end() && foot <= former->second)
            return;
        const int32_t reach = foot + HeightOfEnding + GapBetweenSigns - ExtentOfLines(line.FirstMeasure()).top;
        const bool mayUseMargin = part.pageSetup.FollowsScan() && line.GetSystemLine().IsFirstOnPage();
        const int32_t margin = mayUseMargin ? line.GetSystemLine().GetPage().GetFormat().topMargin : 0;
        const int32_t needed = reach * line.GetStaffSpace() / Steps(2) - std::max(margin - Unprinted, 0);
        for (CMeasure* measure : line.GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, std::max(measure->GetParam(CMeasure::SpaceAbove), needed));
    });
}

/// Nothing of the shape that the user has given one is of use when lines end elsewhere under it.
void LayoutRenewal::ReshapeSlurs(const FreshSigns& fresh) const
{
    const std::vector<CSlurChunkData*> changed = before->slurs.FindChanged(part);
    const std::set<const CScoreObject*> slurs(changed.begin(), changed.end());
    for (const auto& row : fresh.needed->Of<ArcPointSetting>().GetRows()) {
        if (slurs.count(row.object) != 0)
            ValueTable<ArcPointSetting>::Set(row, row.value);
    }
}

void LayoutRenewal::Finish(CEditTransaction& transaction, const FreshSigns& fresh, bool placesNewSigns)
{
    ReshapeSlurs(fresh);
    const LinesOnPages lines(part);
    before->looseSigns.GiveWay(part, placesNewSigns);
    MakeRoomForEndings();
    fresh.sharedDynamics.Follow();
    fresh.former.MakeUndoable(transaction);
    PutTitlesBack(transaction);
    lines.Keep(transaction);
    part.Relayout();
}

void LayoutRenewal::DropPage(int page) { before->titles->DropPage(page); }

void LayoutRenewal::PutTitlesBack(CEditTransaction& transaction) const
{
    part.Paginate(false);
    before->titles->PutBack(transaction, part);
}

void LayoutRenewal::FillPages(CEditTransaction& transaction) const
{
    part.Paginate(false);
    const LayoutValues former(part);
    vx::FillPages(part, FindSides());
    former.MakeUndoable(transaction);
    part.Relayout();
}

void LayoutRenewal::RunWithNewLines(CEditTransaction& transaction)
{
    std::vector<CSystem*> bars;
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bars.push_back(bar.get());
    DropShortLines(transaction, bars, part.pageSetup.GetPageFormat(0));
    const LayoutValues former(part);
    // The layout chooses a size for all staves and then shrinks those of crowded bars as an edit, whose undo would
    // bring back the chosen one.
    for (const auto& row : former.Of<MeasureParamSetting>().GetRows()) {
        if (row.which == CMeasure::LineSpacing)
            transaction.Run<ValueOperation<MeasureParamSetting>>(*row.object, row.which, row.value);
    }
    const SharedDynamics sharedDynamics(part);
    CScore& score = *part.GetScore();
    const CETextStyleMgr formerStyles = score.textStyles;
    FitTextsToPaper(part, &formerPaper.format);
    LayOutOnOtherPaper(transaction, part, FindSides(), before->besideNotes, formerPaper);
    sharedDynamics.Follow();
    former.MakeUndoable(transaction);
    const CETextStyleMgr styles = std::exchange(score.textStyles, formerStyles);
    KeepSidesOfPageTexts(
        transaction, score, [&] { transaction.Run<COpScoreTextStylesChange>(score, styles); }, &part);
    part.Relayout();
}

} // namespace vx
