#pragma once

#include "Score/Layout/BarSprings.h"
#include "Score/Layout/EventOutline.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

namespace vx {

class CDurationChunk;
class CGuitarChordChunk;
class CMeasure;
class CMeasureChunk;
class CPedalChunk;
class CSystem;
class CVerticalEventChunk;
class SystemLine;
struct LyricSyllable;

/// What needs room in a bar: its notes with their signs, clefs, words and chord symbols. BarSpacer gives it to them.
/// Lengths are layout units.
class BarNeeds
{
public:
    /// Before the lines are chosen, those that are there from an earlier layout say nothing.
    enum Lines
    {
        AreChosen,
        AreOpen
    };

    // In widths of a note head
    static constexpr int RoomAtStart = 2;
    static constexpr double LeastGap = 1.25; // from one sign to the next one

    static CVerticalEventChunk* AsEvent(CMeasureChunk& chunk);
    /// Returns how far before the next sign a small note stands, in widths of a head.
    static double RoomBehindGrace(const CVerticalEventChunk& event);
    static bool EndsRepeat(const CSystem& bar);
    /// Returns how far the barline of a repeat, or of the end, reaches into the bar before it; 0 for any other.
    static double DepthOfEnd(const CMeasure& measure);
    /// Returns how far the event behind a clef stands from its left edge, in widths of a head.
    static double DistanceBehindClef(const CMeasureChunk& clef);
    /// The width of a head, with which all rooms are counted.
    static double HeadOf(const CMeasure& measure);
    static int32_t TimeKeyOf(const CVerticalEventChunk& event);
    /// With half a gap on each side.
    static double RoomOfChordSymbol(const CGuitarChordChunk& symbol);
    /// With half a gap on each side, which holds a hyphen if there is one.
    static double RoomOfSyllable(const CSystem& bar, const LyricSyllable& syllable);

protected:
    /// A chord or a rest, in duration units.
    struct Note
    {
        int32_t start;
        int32_t length;
    };

    /// Neighbours of one voice that are equally long.
    struct EqualNotes
    {
        Note first;
        int32_t count;
        int32_t GetEnd() const { return first.start + count * first.length; }
    };

    /// One moment of the bar.
    struct SpacingColumn
    {
        int32_t time;
        double leftRoom = 0;
        double rightRoom = 0;
        double roomAtBarline = 0; ///< Its right room when it is the last one.
        int32_t position = 0;
    };

    /// The line is null before there are pages.
    BarNeeds(CSystem& bar, Lines lines, const SystemLine* line);

    /// Returns the index of the first column at this time or later, and their number when there is none.
    size_t FindColumn(int32_t time) const
    {
        const auto found = std::partition_point(columns.begin(), columns.end(),
                                                [&](const SpacingColumn& column) { return column.time < time; });
        return static_cast<size_t>(found - columns.begin());
    }

    /// The same for a time that is not far behind a column.
    size_t FindColumnFrom(size_t index, int32_t time) const
    {
        while (index < columns.size() && columns[index].time < time)
            ++index;
        return index;
    }

    bool HasColumn(int32_t time) const
    {
        const size_t index = FindColumn(time);
        return index < columns.size() && columns[index].time == time;
    }

    SpacingColumn& GetOrAddColumn(int32_t time)
    {
        const size_t index = FindColumn(time);
        if (index == columns.size() || columns[index].time != time)
            columns.insert(columns.begin() + static_cast<std::ptrdiff_t>(index), {time});
        return columns[index];
    }

    CSystem& bar;
    const Lines lines;
    const bool opensLine;
    std::vector<CMeasure*> measures;    ///< Those of ossias come last, and only where they hold music.
    std::vector<SpacingColumn> columns; ///< in the order of their times
    std::vector<EqualNotes> runs;       ///< all notes and rests, each rhythm once
    std::vector<BarSprings::Demand> demandsOfNotes, demandsOfTexts; ///< the strongest ones; see BarSprings::AddDemand
    bool hasLyrics = false;

private:
    /// How far the texts or signs of an event reach to both sides of it.
    struct Reach
    {
        double left = 0;
        double right = 0;
    };

    /// What lies between two neighbours of one staff needs this room. The start and the end of the bar are neighbours
    /// too.
    struct Demand
    {
        int32_t from; ///< The times of their columns.
        int32_t to;
        double room;
        bool isForText;
        double air = 0; ///< What a tight bar takes of the room for its notes.
    };
    struct PlacedOutline
    {
        int32_t time;
        double head; ///< the width of a head there
        EventOutline outline;
    };

    /// What stands before an event, behind the one before it on its staff.
    struct Insertion
    {
        int32_t previousTime;
        int32_t time;
        double room; ///< before the event, with its own
    };

    /// Its dots stand before the barline.
    double RoomOfEndingRepeat() const { return EndsRepeat(bar) ? DepthOfEnd(*measures.front()) : 0; }
    void CollectMeasure(const CMeasure& measure, std::vector<PlacedOutline>& outlines);
    /// Clefs and grace notes push the whole column aside, unless they have room under notes of another staff.
    void GiveRoomToInsertions();
    /// Each event keeps clear of those before it on its staff, whichever measures they belong to.
    void KeepNotesApart(const std::vector<PlacedOutline>& outlines);
    /// Syllables stand in the middle below their heads, and the first chord symbol where its head begins. Further
    /// symbols follow to the right.
    void CollectTexts(const CMeasure& measure);
    /// A star stands before the next event, unless that one has begun already.
    static void CollectPedal(const CPedalChunk& sign, std::map<int32_t, Reach>& row, double& starWidth);
    /// The last text needs some more room before the barline when they stand a little to the right of their events.
    void CollectRow(const std::map<int32_t, Reach>& reaches, double toRight);
    void ListDemands();

    std::vector<Demand> demands;
    std::vector<Insertion> insertions;
};

} // namespace vx
