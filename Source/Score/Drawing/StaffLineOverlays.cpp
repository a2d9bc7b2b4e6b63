// Two pictures that the view can lay over a staff: how loud each chord is played, and how the tempo changes.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// Levels are heights. Both pictures reach from seven steps below the staff to seven steps above it.
constexpr int32_t LowestLevel = HeightAt(-7);
constexpr int32_t HighestLevel = HeightAt(15);
// Height units for one step of velocity; the highest, 127, thus stands 127 * 44 = 5588 above
// LowestLevel.
constexpr int32_t LevelsPerVelocity = 44;
constexpr int32_t HighestVelocity = 127;

constexpr uint32_t VelocityColour = 0x00AA00;
constexpr uint32_t RubatoColour = 0x0080FF;
constexpr uint32_t TempoColour = 0x008092;

// Velocities

struct VelocityBar
{
    CVerticalEventChunk* event;
    int32_t x;
};

// Takes the events that have a handle item on this staff line and at least one note, so rests and
// lyrics get no bar. Each bar stands 2 units left of its item. The events are not const because
// SetVelocitiesAlongLine changes their notes through this list.
std::vector<VelocityBar> CollectVelocityBars(const StaffLine& staffLine)
{
    std::vector<VelocityBar> bars;
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const HitItem* item = event->FindHandleItem(&staffLine);
            if (item != nullptr && !item->Has(HitItem::Lyric) && !event->CollectNotes().empty())
                bars.push_back({event, item->left - 2});
        }
    }
    return bars;
}

/// How far one event stands to the right of an earlier one, as if all bars were in one line.
int64_t DistanceBetween(const CVerticalEventChunk& from, const CVerticalEventChunk& to)
{
    // Linear x restarts in each bar, so the widths of the bars from the first event's up to, but
    // not including, the second's are added. From x 80 in a bar 400 wide to x 50 in the next: 50 -
    // 80 + 400 = 370. The second event must not lie in an earlier bar, as the loop would then add
    // nothing.
    int64_t distance = to.GetLinearX() - from.GetLinearX();
    for (int bar = from.GetMeasure()->GetIndex(); bar < to.GetMeasure()->GetIndex(); ++bar)
        distance += from.GetMeasure()->GetSystemManager().GetSystem(bar)->GetWidth();
    return distance;
}

/// Under a crescendo or a hairpin, a chord that the user has left alone follows that.
int32_t ShownVelocity(const CVerticalEventChunk& event)
{
    // The default value stands for "left alone", so a chord whose average happens to equal it is
    // treated the same way.
    const int32_t own = event.AveragePlayedVelocity();
    if (own != CNoteBaseChunk::DefaultVelocity)
        return own;
    for (const CDurationChunk* voice = nullptr; (voice = event.NextVoiceChunk(voice)) != nullptr;) {
        for (const CLongChunkData* spanner : voice->GetSpanners()) {
            const auto* change = dynamic_cast<const CRelativeDynamicChunkData*>(spanner);
            // Passes over other kinds of spanners, changes that begin and end alike, and those
            // that do not shape this voice. The first one left decides, even if more would apply.
            if (change == nullptr || change->GetBeginPermill() == change->GetEndPermill() || !change->Shapes(*voice))
                continue;
            const CVerticalEventChunk& first = *change->GetCovered().front()->GetVerticalEvent();
            const CVerticalEventChunk& last = *change->GetCovered().back()->GetVerticalEvent();
            const int64_t rise = change->GetEndVelocity() - change->GetBeginVelocity();
            // A change that covers a single chord has no length; the 1 avoids a division by zero
            // and gives that chord the begin velocity.
            const int64_t length = std::max<int64_t>(DistanceBetween(first, last), 1);
            // Linear in distance: from 60 to 100 over 800 units, a chord at 200 gets 60 + 40 * 200
            // / 800 = 70. The product is formed in 64 bits before the division.
            return change->GetBeginVelocity() + static_cast<int32_t>(rise * DistanceBetween(first, event) / length);
        }
    }
    return own;
}

// The tempo

struct TempoStep
{
    const CMeasureChunk* chunk;
    int32_t x;
    int32_t level;
};

// Maps -Most to LowestLevel, 0 to halfway and Most to HighestLevel; values beyond are clamped, so
// the curve stays within the picture.
int32_t LevelOfRubato(int32_t rubato)
{
    constexpr int32_t Most = CTempoRubatoChunk::MostRubato;
    return LowestLevel + (std::clamp(rubato, -Most, Most) + Most) * (HighestLevel - LowestLevel) / (2 * Most);
}

/// Of all staves, from left to right.
std::vector<TempoStep> CollectTempoSteps(const SystemLine& line)
{
    std::vector<TempoStep> steps;
    for (const auto& staffLine : line.GetStaffLines()) {
        int32_t barX = 0;
        for (const CMeasure* measure : staffLine->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                const auto* rubato = dynamic_cast<const CTempoRubatoChunk*>(chunk.get());
                // A tempo mark or symbol counts as rubato 0, so it brings the curve back to the
                // middle. Positions add up the measure widths afresh for each staff, which makes
                // them comparable across the system.
                if (rubato != nullptr || chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol)
                    steps.push_back(
                        {chunk.get(), barX + chunk->GetLinearX(), LevelOfRubato(rubato ? rubato->GetRubato() : 0)});
            }
            barX += measure->GetSystemWidth();
        }
    }
    // Stable, so steps at the same x keep the order in which the staves were visited, and the last
    // of them sets the level that goes on.
    std::stable_sort(steps.begin(), steps.end(), [](const TempoStep& a, const TempoStep& b) { return a.x < b.x; });
    return steps;
}

// The curve carries over from the nearest earlier line that has a step, whose rightmost step
// counts. If there is none, all earlier lines are searched and the level is that of rubato 0.
int32_t LevelAtStartOf(const SystemLine& line)
{
    for (const SystemLine* before = line.PreviousLine(); before != nullptr; before = before->PreviousLine()) {
        if (const std::vector<TempoStep> steps = CollectTempoSteps(*before); !steps.empty())
            return steps.back().level;
    }
    return LevelOfRubato(0);
}

} // namespace

void StaffLine::DrawVelocities(ScoreDrawContext& context) const
{
    MakeCurrent(context);
    for (const VelocityBar& bar : CollectVelocityBars(*this)) {
        const int32_t level = LowestLevel + ShownVelocity(*bar.event) * LevelsPerVelocity;
        DrawStaffMarkerLine(context, bar.x, level, LowestLevel, VelocityColour);
    }
}

bool StaffLine::SetVelocitiesAlongLine(CEditTransaction& transaction, int32_t x1, int32_t level1, int32_t x2,
                                       int32_t level2)
{
    // An upright line has no slope, and the division below would be by zero.
    if (x1 == x2)
        return false;
    // Heights carry flag bits, which must be masked off on both sides before subtracting, or the
    // difference would not be a distance.
    const auto aboveLowest = [](int32_t level) { return (level & ~HeightFlags) - (LowestLevel & ~HeightFlags); };
    const double slope = static_cast<double>(aboveLowest(level2) - aboveLowest(level1)) / (x2 - x1);

    EnsureDisplayItems();
    bool changed = false;
    for (const VelocityBar& bar : CollectVelocityBars(*this)) {
        if (bar.x < std::min(x1, x2) || bar.x > std::max(x1, x2))
            continue;
        // The line may be drawn in either direction. From 2200 above the lowest level at x 100 to
        // 4400 at x 300 the slope is 11, so a bar at x 200 reaches 3300, and 3300 / 44 = 75. Ends
        // outside the picture are clamped to 0 or 127.
        const auto level = static_cast<int32_t>(aboveLowest(level1) + slope * (bar.x - x1));
        const int32_t velocity = std::clamp(level / LevelsPerVelocity, 0, HighestVelocity);
        // A chord already at this average is left alone, so nothing is recorded for it and it does
        // not count as a change, even if its notes differ among themselves.
        if (velocity == bar.event->AveragePlayedVelocity())
            continue;
        for (CNoteBaseChunk* note : bar.event->CollectNotes())
            note->SetRelativeVelocityWithUndo(transaction, velocity);
        changed = true;
    }
    return changed;
}

// Draws a staircase: a level line at the old level up to each step, then an upright to the new
// one. The steps come from all staves of the system, so each of its staves shows the same curve.
void StaffLine::DrawTempoCurve(ScoreDrawContext& context) const
{
    constexpr int32_t RubatoOfFlagTop = 100;
    MakeCurrent(context);
    int32_t x = 0;
    int32_t level = LevelAtStartOf(line);
    for (const TempoStep& step : CollectTempoSteps(line)) {
        DrawStaffGuideLine(context, x, step.x, level, RubatoColour);
        DrawStaffMarkerLine(context, step.x, level, step.level, RubatoColour);
        // Apart from rubatos, CollectTempoSteps lets in only tempo marks and symbols. Both must
        // implement ITempoChange, as a cast to a reference throws when it fails. They get a flag
        // with their tempo.
        if (step.chunk->tag != tags::TempoRubato) {
            const int32_t tempo = dynamic_cast<const ITempoChange&>(*step.chunk).GetTempo();
            DrawStaffMarkerLine(context, step.x, LowestLevel, LevelOfRubato(RubatoOfFlagTop), TempoColour);
            DrawStaffLabel(context, step.x, HighestLevel, CString(QStringLiteral("BPM=%1").arg(tempo)));
        }
        x = step.x;
        level = step.level;
    }
    DrawStaffGuideLine(context, x, GetWidth() - line.GetColumns().back().courtesyEnd, level, RubatoColour);
}

} // namespace vx
