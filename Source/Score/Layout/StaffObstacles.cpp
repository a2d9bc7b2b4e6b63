/*
 * Keeps for each bar which ranges of positions beside a staff are taken, and how far up or down,
 * so that a further sign can be put beyond them. Add stores a range with its extent, and Find
 * unites those that overlap the range asked for. Spanners go through ForEachStretch in both, so
 * that storing and asking cover the same positions. A second list holds the staff space for which
 * a bar's notes were collected: NotesAreKnown belongs after adding them, ForgetNotes before
 * collecting them anew.
 */
#include "Score/Layout/StaffObstacles.h"

#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

StaffObstacles::StaffObstacles(const CStaff& staff)
    : obstacles(staff.GetMeasures().size()), knownFor(staff.GetMeasures().size(), Unknown)
{}

// Bars whose notes are not known for their present staff space start empty, and the caller still
// has to collect these. The indices must be valid in knownNotes too, as its lists are read without
// a check.
StaffObstacles::StaffObstacles(const CStaff& staff, const StaffObstacles& knownNotes) : StaffObstacles(staff)
{
    for (const CMeasure* measure : staff.GetMeasures()) {
        if (!knownNotes.HasNotes(*measure))
            continue;
        const int index = measure->GetIndex();
        obstacles[index] = knownNotes.obstacles[index];
        knownFor[index] = knownNotes.knownFor[index];
    }
}

void StaffObstacles::NotesAreKnown(const CMeasure& measure)
{
    // The staff space serves as a key: when the staff is resized, HasNotes turns false by itself,
    // but the old ranges stay until ForgetNotes.
    knownFor[measure.GetIndex()] = measure.GetRowLineSpacing();
}

// One list holds notes and signs alike, so this drops the signs added to the bar as well.
void StaffObstacles::ForgetNotes(const CMeasure& measure)
{
    obstacles[measure.GetIndex()].clear();
    knownFor[measure.GetIndex()] = Unknown;
}

bool StaffObstacles::HasNotes(const CMeasure& measure) const
{
    return knownFor[measure.GetIndex()] == measure.GetRowLineSpacing();
}

void StaffObstacles::ForEachStretch(const CLongChunkData& spanner,
                                    const std::function<void(const CMeasure&, int32_t, int32_t)>& function)
{
    if (spanner.tag == tags::Crescendo || spanner.tag == tags::Accelerando) {
        const CMeasure& measure = *spanner.GetStartMarker()->GetMeasure();
        const int32_t from = spanner.GetStartMarker()->GetPosition() - AsPositions(measure, FindExcessOfWord(spanner));
        const int32_t width = WidthOfWord(spanner) * measure.GetRowLineSpacing();
        const int32_t end = from + AsPositions(measure, width);
        function(measure, from, end);
        const CMeasure* next = measure.GetNextSystemMeasure();
        // The part beyond the bar is carried over as a share of the word, since positions of two
        // bars differ in scale: if a quarter of the range lies past MeasureWidth, a quarter of the
        // width is taken in the next bar. A bar that opens a new line gets nothing.
        if (end > MeasureWidth && next != nullptr && !next->GetSystem().OpensLine())
            function(*next, 0, AsPositions(*next, width) * (end - MeasureWidth) / (end - from));
        return;
    }
    const CMeasureChunk* start = spanner.GetStartMarker();
    const CMeasureChunk* end = spanner.GetEndMarker();
    if (spanner.tag == tags::PedalLine) {
        // A pedal line begins and ends at its steps, so there must be at least one of them.
        const std::vector<CLongChunkEnd*>& steps = static_cast<const CLongPedalChunkData&>(spanner).GetSteps();
        start = steps.front();
        end = steps.back();
    }
    for (const auto& piece : spanner.GetPieces()) {
        const CMeasure& measure = *piece->GetMeasure();
        const int32_t extension = AsPositions(measure, spanner.GetEndExtension(measure.GetRowLineSpacing()));
        function(measure, piece->IsFirstPiece() ? start->GetPosition() : 0,
                 piece->IsLastPiece() ? end->GetPosition() + extension : MeasureWidth);
    }
}

void StaffObstacles::Add(const CMeasure& measure, int32_t from, int32_t to, Extent extent)
{
    const Extent lines = ExtentOfLines(measure);
    // What stays within the lines is dropped; Find makes up for that by starting from the extent
    // of the lines.
    if (extent.top > lines.top || extent.bottom < lines.bottom)
        obstacles[measure.GetIndex()].push_back({from, to, extent});
}

void StaffObstacles::Reserve(const CMeasure& measure, size_t count) { obstacles[measure.GetIndex()].reserve(count); }

void StaffObstacles::Add(const CLongChunkData& spanner, Extent extent)
{
    ForEachStretch(spanner, [&](const CMeasure& measure, int32_t from, int32_t to) { Add(measure, from, to, extent); });
}

Extent StaffObstacles::Find(const CMeasure& measure, int32_t from, int32_t to) const
{
    Extent found = ExtentOfLines(measure);
    for (const Obstacle& obstacle : obstacles[measure.GetIndex()]) {
        // Both ends count, so ranges that merely touch do overlap: 0 to 100 meets 100 to 200.
        if (obstacle.from <= to && from <= obstacle.to)
            found.Unite(obstacle.extent);
    }
    return found;
}

Extent StaffObstacles::Find(const CLongChunkData& spanner) const
{
    Extent found = {0, INT32_MAX};
    ForEachStretch(spanner,
                   [&](const CMeasure& measure, int32_t from, int32_t to) { found.Unite(Find(measure, from, to)); });
    return found;
}

Extent StaffObstacles::Find(const StaffLine& line) const
{
    Extent found = ExtentOfLines(line.FirstMeasure());
    for (const CMeasure* measure : line.GetMeasures())
        found.Unite(Find(*measure));
    return found;
}

StaffObstacles::Profile StaffObstacles::GetProfile(const CMeasure& measure, bool below) const
{
    const Extent lines = ExtentOfLines(measure);
    Profile profile = {};
    const auto last = static_cast<int32_t>(profile.size()) - 1;
    const auto columnAt = [&](int32_t position) {
        // The product is made in 64 bits so that it cannot overflow, and positions outside the bar
        // fall into its first or last column. Half of MeasureWidth gives 63 / 2, cut to column 31.
        return std::clamp(static_cast<int32_t>(int64_t{position} * last / MeasureWidth), 0, last);
    };
    for (const Obstacle& obstacle : obstacles[measure.GetIndex()]) {
        const int32_t reach = below ? lines.bottom - obstacle.extent.bottom : obstacle.extent.top - lines.top;
        if (reach <= 0)
            continue;
        const int32_t end = columnAt(obstacle.to);
        for (int32_t column = columnAt(obstacle.from); column <= end; ++column)
            profile[column] = std::max(profile[column], reach);
    }
    return profile;
}

int32_t StaffObstacles::WidthOfWord(const CLongChunkData& word)
{
    constexpr int32_t LongestDynamic = 11, LongestTempo = 6; // "decrescendo", "accel."
    return word.HasName() ? word.GetName().GetLength() : word.tag == tags::Accelerando ? LongestTempo : LongestDynamic;
}

int32_t StaffObstacles::FindExcessOfWord(const CLongChunkData& word)
{
    if (word.tag != tags::Accelerando || !word.HasName())
        return 0;
    const CMeasureChunk& start = *word.GetStartMarker();
    return FindExcess(start, start.GetLinearX() + WidthOfWord(word) * start.GetMeasure()->GetRowLineSpacing());
}

int32_t StaffObstacles::AsPositions(const CMeasure& measure, int32_t length)
{
    return static_cast<int32_t>(int64_t{length} * MeasureWidth / measure.GetContentWidth());
}

int32_t StaffObstacles::HeightBeyond(Extent taken, const Sign& sign, bool below)
{
    // The edge that faces the staff must keep the gap, hence sign.above for a sign below the staff
    // and sign.below for one over it. With a bottom of -10, a gap of 2 and an above of 6, the
    // height would be -18.
    return below ? taken.bottom - GapBetweenSigns - sign.above : taken.top + GapBetweenSigns + sign.below;
}

std::pair<int32_t, int32_t> StaffObstacles::ReachOf(const CMeasureChunk& chunk, const Sign& sign)
{
    const CMeasure& measure = *chunk.GetMeasure();
    const int32_t from = chunk.GetPosition() - measure.GetLayoutClearance() / 2;
    int32_t width = sign.width;
    if (chunk.tag == tags::Dynamic) {
        constexpr double Gap = 0.25;
        // A sign passed in larger than its row of SignTable widens the letters in proportion.
        const double unit = double(measure.GetRowLineSpacing()) * sign.above / SignOf(tags::Dynamic).above;
        const auto [left, right] = static_cast<const CDynaSymbolChunk&>(chunk).GetReach();
        return {chunk.GetPosition() - AsPositions(measure, static_cast<int32_t>((left + Gap) * unit)),
                chunk.GetPosition() + AsPositions(measure, static_cast<int32_t>((right + Gap) * unit))};
    }
    if (chunk.tag == tags::Expression)
        width = static_cast<const CSimpleMeasureChunk&>(chunk).GetWidth() + 2;
    // With a staff space of 1 the width comes in staff spaces, like those of the table. The vx::
    // is needed because the member WidthOfWord would hide the free function.
    if (chunk.tag == tags::TempoSymbol)
        width = std::max(width, vx::WidthOfWord(static_cast<const CTempoSymbolChunk&>(chunk), 1) + 2);
    return {from, from + AsPositions(measure, width * measure.GetRowLineSpacing())};
}

} // namespace vx
