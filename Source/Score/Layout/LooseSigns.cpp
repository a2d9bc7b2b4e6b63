/*
 * Moves the signs around a staff after an edit by comparing the music near them with what was
 * there before. The constructor has to run before the edit, as it records for each sign how far
 * the notes reached, how near the next staff was and which marks stood between. GiveWay runs
 * afterwards and measures the same things again. It treats the recorded signs first, then levels
 * chord names, and places new signs last, so that these meet the others at their final heights.
 * Heights grow upwards, so outwards is -1 below a staff.
 */
#include "Score/Layout/LooseSigns.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

using Stretch = StaffSign::Stretch;

/// Returns how far notes, and the slurs, tuplets and trills at them, reach there.
Extent FindMusic(const Stretch& stretch)
{
    // Starting with the staff lines means that a stretch without notes still reaches as far as the
    // staff itself.
    Extent music = ExtentOfLines(*stretch.measure);
    ForEachAtStaff(*stretch.measure, {tags::VerticalEvent, tags::Slur, tags::Tuplet, tags::Trill, tags::Fermata},
                   [&](const AtStaff& sign) {
                       // Both ends count, so a sign that just touches the stretch is included.
                       if (sign.from <= stretch.to && sign.to >= stretch.from)
                           music.Unite(sign.extent);
                   });
    return music;
}

template <class Function>
void ForEachSign(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (StaffSign& sign : CollectSigns(*staff))
            function(sign);
    }
}

/// Dynamics stand in rows, and a trill belongs to its note.
bool IsPlacedAtNotes(const StaffSign& sign)
{
    // These are not pushed outwards by growing notes nor placed as new signs. They can still be
    // drawn in when the next staff comes too near.
    return sign.GetTag() == tags::Dynamic || sign.GetTag() == tags::Hairpin || sign.GetTag() == tags::Crescendo ||
           sign.GetTag() == tags::Trill;
}

bool IsBelowStaff(const CMeasureChunk& sign) { return sign.GetPitch() < HeightAt(4); }

/// Returns the ids of the marks that stand between the sign and the staff.
std::set<int32_t> FindMarksBetween(const StaffSign& sign)
{
    constexpr int32_t Near = 8; // staff spaces
    // Only the first stretch is searched, around the position where the sign begins, even if it
    // goes on through further bars.
    const auto& [measure, from, to] = sign.GetStretches().front();
    const int32_t near = StaffObstacles::AsPositions(*measure, Near * measure->GetRowLineSpacing());
    std::set<int32_t> ids;
    for (const auto& mark : measure->GetChunks()) {
        const bool isMark =
            mark->tag == tags::TempoSymbol || mark->tag == tags::TempoMark || mark->tag == tags::Dynamic;
        // The comparison is strict, so a mark at the height of the sign itself does not stand
        // between.
        const bool isBetween =
            IsBelowStaff(*mark) == sign.IsBelow() &&
            (sign.IsBelow() ? mark->GetPitch() > sign.GetHeight() : mark->GetPitch() < sign.GetHeight());
        if (isMark && isBetween && !mark->IsHidden() && std::abs(mark->GetPosition() - from) < near)
            ids.insert(mark->GetId());
    }
    return ids;
}

/// Returns how far the notes and slurs beside a sign, and the marks between these and it, reach towards it.
int32_t FindReach(const StaffSign& sign, const std::set<int32_t>& marksBetween)
{
    // The marks are looked up by their ids and not by where they stand. After an edit the same
    // ones are therefore measured again, even if they have moved, and the result can be compared
    // with the former reach. An empty set leaves notes and slurs alone.
    const bool below = sign.IsBelow();
    Extent music = ExtentOfLines(*sign.GetStretches().front().measure);
    for (const Stretch& stretch : sign.GetStretches())
        music.Unite(FindMusic(stretch));
    for (const auto& mark : sign.GetStretches().front().measure->GetChunks()) {
        if (const auto between = marksBetween.count(mark->GetId()) == 0 ? std::nullopt : StaffSign::Find(*mark))
            music.Unite(between->GetExtent());
    }
    return music.On(below);
}

/// Returns how much room a sign has up to the notes of the next staff on its side; a lot where there is none.
int32_t FindGapToNextStaff(const StaffSign& sign)
{
    constexpr int32_t Lot = Steps(100);
    const bool below = sign.IsBelow();
    int32_t gap = Lot;
    for (const Stretch& stretch : sign.GetStretches()) {
        const CMeasure& measure = *stretch.measure;
        const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
        const StaffLine* own = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
        // The staff lines are ordered from top to bottom, so the neighbour of a sign below has the
        // next index. A staff that is not found, the top one for signs above and the bottom one
        // for signs below all end outside the range and are passed over.
        const int index = own == nullptr ? -1 : line->IndexOfStaffLine(*own) + (below ? 1 : -1);
        if (index < 0 || index >= static_cast<int>(line->GetStaffLines().size()))
            continue;
        const StaffLine& next = *line->GetStaffLines()[static_cast<size_t>(index)];
        const StaffLine& upper = below ? *own : next;
        const StaffLine& lower = below ? next : *own;
        const CMeasure& neighbour = *next.GetStaff().GetMeasure(measure.GetIndex());
        // How far the music of the neighbour reaches beyond its own lines towards the sign, in the
        // steps of that staff.
        const int32_t towards = std::abs(FindMusic({&neighbour, stretch.from, stretch.to}).On(!below) -
                                         ExtentOfLines(neighbour).On(!below));
        // Both staves may differ in size, so the reach is turned into layout units with the staff
        // space of the neighbour before it is taken off the distance between the staves.
        const int64_t free = line->GetStaffLineY(lower) - line->GetStaffLineY(upper) - upper.GetHeight() -
                             int64_t{towards} * next.GetStaffSpace() / Steps(2);
        const int32_t taken = std::abs(sign.GetOuterEdge() - ExtentOfLines(measure).On(below));
        // Back in the steps of the sign's own staff. If 60 layout units are free at a staff space
        // of 10, that is 6 spaces, and a sign that reaches 4 spaces out leaves a gap of 2. The
        // narrowest stretch decides.
        gap = std::min(gap, static_cast<int32_t>(free * Steps(2) / own->GetStaffSpace()) - taken);
    }
    return gap;
}

// Compares positions within shared bars only and says nothing about heights. Stretches that touch
// at their ends meet.
bool Meet(const StaffSign& a, const StaffSign& b)
{
    return std::any_of(a.GetStretches().begin(), a.GetStretches().end(), [&](const Stretch& own) {
        return std::any_of(b.GetStretches().begin(), b.GetStretches().end(), [&](const Stretch& other) {
            return own.measure == other.measure && own.from <= other.to && other.from <= own.to;
        });
    });
}

/// Moves the sign outwards until it meets none of the others, nor the notes and slurs as they are.
void MoveBeyond(StaffSign& sign, const std::vector<StaffSign>& others)
{
    const int outwards = sign.IsBelow() ? -1 : 1;
    const auto moveBeyond = [&](int32_t edge) {
        // For a sign above with its inner edge at 18 and an edge of 20, the way is 2 plus
        // GapBetweenSigns. A way of zero or less means that it is already far enough out.
        const int32_t way = outwards * (edge - sign.GetInnerEdge()) + GapBetweenSigns;
        if (way > 0)
            sign.SetHeight(sign.GetHeight() + outwards * way);
        return way > 0;
    };
    moveBeyond(FindReach(sign, {}));
    // The list contains the sign itself, hence the test of the ids. It also holds the new signs
    // placed before this one, at their new heights.
    const auto isInTheWay = [&](const StaffSign& other) {
        return other.GetId() != sign.GetId() && other.GetExtent().bottom < sign.GetExtent().top &&
               sign.GetExtent().bottom < other.GetExtent().top && Meet(sign, other);
    };
    // Each round moves the sign strictly outwards past one obstacle, and the search then starts
    // again because the new place may meet another. It ends when nothing is in the way or a move
    // would not lead outwards.
    auto other = std::find_if(others.begin(), others.end(), isInTheWay);
    while (other != others.end() && moveBeyond(other->GetExtent().On(sign.IsBelow())))
        other = std::find_if(others.begin(), others.end(), isInTheWay);
}

} // namespace

LooseSigns::LooseSigns(const CPart& part)
{
    ForEachSign(part, [&](const StaffSign& sign) {
        std::set<int32_t> marks = FindMarksBetween(sign);
        const int32_t reach = FindReach(sign, marks);
        // The tag is tested first, since the cast is valid for chord symbols alone.
        const CGuitarChordChunk* under = sign.GetTag() == tags::GuitarChord
                                             ? FindSymbolUnder(static_cast<const CGuitarChordChunk&>(sign.GetObject()))
                                             : nullptr;
        // The reach has been measured with the marks before they are moved into the record. An id
        // of 0 says that no symbol stands under this one.
        signs[sign.GetId()] = {std::move(marks),
                               reach,
                               FindGapToNextStaff(sign),
                               sign.GetHeight(),
                               under == nullptr ? 0 : under->GetId(),
                               under == nullptr ? 0 : sign.GetHeight() - under->GetPitch()};
    });
}

void LooseSigns::GiveWay(const CPart& part, bool placesNewSigns) const
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        std::vector<StaffSign> all = CollectSigns(*staff);
        for (StaffSign& sign : all) {
            const auto found = signs.find(sign.GetId());
            if (found != signs.end())
                GiveWay(sign, found->second);
        }
        // Names are levelled after each has given way alone, because the farthest of them sets the
        // height of its row.
        KeepNamesLevel(part, all);
        for (StaffSign& sign : all) {
            if (placesNewSigns && signs.count(sign.GetId()) == 0 && !IsPlacedAtNotes(sign))
                MoveBeyond(sign, all);
        }
    }
}

/// Chord names that stood at one height go as far out as the one that had to go farthest in their line. Those that
/// stand above others keep their distance from them.
void LooseSigns::KeepNamesLevel(const CPart& part, std::vector<StaffSign>& ofStaff) const
{
    // The key sorts by line first and then by height. Within a line the lower row is thus finished
    // before a name above it asks for the height of its symbol.
    std::map<std::pair<const SystemLine*, int32_t>, std::vector<StaffSign*>> rows; // by their former heights
    for (StaffSign& sign : ofStaff) {
        const auto found = signs.find(sign.GetId());
        const CSystem& bar = sign.GetStretches().front().measure->GetSystem();
        if (sign.GetTag() == tags::GuitarChord && !sign.IsBelow() && found != signs.end())
            rows[{part.FindSystemLineOfBar(bar), found->second.height}].push_back(&sign);
    }
    for (const auto& [place, row] : rows) { // the lower ones first
        int32_t highest = 0;
        for (const StaffSign* sign : row) {
            highest = std::max(highest, sign->GetHeight());
            // If the symbol under a name has gone up from 40 to 46 and the name stood 12 above it,
            // its row goes to at least 58. A symbol that the edit removed has no say.
            const Before& before = signs.at(sign->GetId());
            if (before.symbolUnder == 0)
                continue;
            const auto under = std::find_if(ofStaff.begin(), ofStaff.end(), [&](const StaffSign& other) {
                return other.GetId() == before.symbolUnder;
            });
            if (under != ofStaff.end())
                highest = std::max(highest, under->GetHeight() + before.heightOverSymbol);
        }
        for (StaffSign* sign : row) {
            if (sign->GetHeight() != highest)
                sign->SetHeight(highest);
        }
    }
}

void LooseSigns::GiveWay(StaffSign& sign, const Before& before)
{
    constexpr int32_t LeastGap = Steps(0.5); // What is nearer to the next staff looks as if it touched its notes.
    const int outwards = sign.IsBelow() ? -1 : 1;
    const int32_t reach = FindReach(sign, before.marksBetween);
    // Slurs that the user has shaped may reach farther than the layout knows.
    const int32_t growth = outwards * (reach - before.reach);
    // How far the music reaches past the inner edge of the sign. It is negative while there is
    // still some space between them.
    const int32_t overlap = outwards * (reach - sign.GetInnerEdge());
    // Only music that reaches farther than before moves a sign, and by no more than it has grown,
    // so one that stood close by choice stays close. If GapBetweenSigns were 4 and notes grew from
    // 20 to 29 under a sign at 30, it would go up by 3. Names above the staff take no extra gap
    // and would stay.
    if (growth > 0 && overlap > -GapBetweenSigns && !IsPlacedAtNotes(sign))
        sign.SetHeight(sign.GetHeight() +
                       outwards *
                           std::clamp(overlap + (sign.IsName() && !sign.IsBelow() ? 0 : GapBetweenSigns), 0, growth));
    // What the sign can give back towards its own staff, measured after the move above. Without
    // such room the gap is set to LeastGap, which skips the last step.
    const int32_t room = outwards * (sign.GetInnerEdge() - reach) - GapBetweenSigns;
    const int32_t gap = room > 0 ? FindGapToNextStaff(sign) : LeastGap;
    // The sign returns to its former gap, but to GapBetweenSigns at most. With a gap of 1 now, 6
    // before and a GapBetweenSigns of 4 it would move in by 3, or by 2 if that is all the room it
    // has.
    if (gap < LeastGap)
        sign.SetHeight(sign.GetHeight() -
                       outwards * std::clamp(std::min(before.gapToNextStaff, GapBetweenSigns) - gap, 0, room));
}

} // namespace vx
