#include "Score/Layout/SlurPlacement.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>

namespace vx {

namespace {

using ArcPoints = std::array<CPoint, 4>;

constexpr int32_t Distance = Steps(1.25);       // between a slur and the notes under it
constexpr int32_t DistanceOfArcs = Steps(1);    // between two arcs
constexpr int32_t DistanceOfSigns = Steps(0.5); // between a slur and an accidental, whose box is a little higher

/// The part of an arc in one bar.
struct ArcPiece
{
    const CMeasure* measure;
    int32_t startX; ///< in the bar
    double from;    ///< in the stretch
    double length;

    SlurSign PlaceSign(int32_t left, int32_t right, Extent extent) const
    {
        return {from + left - startX, from + right - startX, static_cast<double>(extent.top + DistanceOfSigns),
                static_cast<double>(extent.bottom - DistanceOfSigns)};
    }
};

/// The part of an arc in one line of music.
struct Stretch
{
    std::vector<ArcPiece> pieces;
    double length = 0;
};

/// Returns the number of the line that the measure stands in.
int LineOf(const std::vector<int>& lineOfBar, const CMeasure& measure) { return lineOfBar[measure.GetIndex()]; }

std::vector<int> NumberLines(const std::vector<SystemLine*>& lines, size_t barCount)
{
    std::vector<int> lineOfBar(barCount);
    for (size_t line = 0; line < lines.size(); ++line) {
        for (const CSystem* bar : lines[line]->GetBars())
            lineOfBar[bar->GetIndex()] = static_cast<int>(line);
    }
    return lineOfBar;
}

std::vector<Stretch> FindStretches(const CLongChunkData& arc, const std::vector<int>& lineOfBar)
{
    std::vector<Stretch> stretches;
    int line = -1;
    for (const auto& piece : arc.GetPieces()) {
        const CMeasure& measure = *piece->GetMeasure();
        const int32_t unit = measure.GetRowLineSpacing();
        const bool opensLine = LineOf(lineOfBar, measure) != line;
        line = LineOf(lineOfBar, measure);
        if (opensLine)
            stretches.emplace_back();
        const bool comesFromLineBefore = opensLine && stretches.size() > 1;
        const int32_t start = comesFromLineBefore ? measure.GetContentLeft() - unit / 8
                                                  : piece->GetExtent().startX + piece->GetStartExtension(unit);
        const int32_t end = piece->GetExtent().endX + piece->GetEndExtension(unit);
        Stretch& stretch = stretches.back();
        stretch.pieces.push_back({&measure, start, stretch.length, std::max<double>(end - start, 1)});
        stretch.length += stretch.pieces.back().length;
    }
    return stretches;
}

/// For an arc in lines that stay as they are.
std::vector<Stretch> FindStretches(const CLongChunkData& arc)
{
    std::vector<int> lineOfBar(arc.GetPieces().back()->GetMeasure()->GetIndex() + 1);
    int line = 0;
    for (const auto& piece : arc.GetPieces())
        lineOfBar[piece->GetMeasure()->GetIndex()] = line += piece->GetMeasure()->GetSystem().OpensLine();
    return FindStretches(arc, lineOfBar);
}

// For the half of an arc that is shaped from its end, x counts from there.
std::vector<SlurObstacle> FromEnd(std::vector<SlurObstacle> obstacles, double length)
{
    for (SlurObstacle& obstacle : obstacles)
        obstacle.x = length - obstacle.x;
    return obstacles;
}
std::vector<SlurSign> FromEnd(std::vector<SlurSign> signs, double length)
{
    for (SlurSign& sign : signs)
        sign = {length - sign.right, length - sign.left, sign.top, sign.bottom};
    return signs;
}

/// What a slur meets in one line of music.
struct WayOfSlur
{
    double length;
    std::vector<SlurObstacle> obstacles;
    std::vector<SlurSign> signs;
};

WayOfSlur FindWay(const CSlurChunkData& slur, const Stretch& stretch, const CollectObstacles& collect)
{
    WayOfSlur way = {stretch.length, {}, {}};
    for (const ArcPiece& piece : stretch.pieces) {
        collect(*piece.measure, [&](int32_t x, int32_t height) {
            const double inPiece = x - piece.startX;
            if (inPiece > 0 && inPiece < piece.length)
                way.obstacles.push_back({piece.from + inPiece, static_cast<double>(height)});
        });
        CollectSlurSigns(slur, *piece.measure, [&](int32_t left, int32_t right, Extent extent) {
            way.signs.push_back(piece.PlaceSign(left, right, extent));
        });
    }
    return way;
}

/// Over the end of a line each half has its own shape.
ArcPoints ShapeOverLineEnd(const WayOfSlur& first, const WayOfSlur& last, int32_t space, bool below, int32_t start,
                           int32_t end)
{
    const SlurEnd left = ShapeHalfSlur(first.length, space, below, start, first.obstacles, first.signs);
    const SlurEnd right = ShapeHalfSlur(last.length, space, below, end, FromEnd(last.obstacles, last.length),
                                        FromEnd(last.signs, last.length));
    return {left.end, left.control, right.control, right.end};
}

bool HasNotes(const CDurationChunk& chunk) { return chunk.HoldsNotes() && !chunk.IsHidden(); }

/// Returns how far from its event an accidental is highest, or lowest. Flats and naturals have their high stroke at the
/// left, where a slur that rises steeply would cut it.
int32_t FindTipOfAccidental(const CNoteChunk& note, bool below, int32_t head)
{
    const int accidental = note.GetAccidental() & ~CNoteChunk::InParentheses;
    const bool isAtLeft = !below && (accidental == CNoteChunk::Flat || accidental == CNoteChunk::Natural);
    const int32_t width = note.GetAccidentalExtents().width;
    return head * (2 * note.GetAccidentalX() - (isAtLeft ? 2 * width : width)) / (2 * HeadQuarters);
}

/// Returns whether the chord is in one of the voices that the slur leads from and to. It covers all others as well.
bool IsBetweenEnds(const CSlurChunkData& slur, const CDurationChunk& chunk)
{
    return chunk.GetVoice() == slur.GetStemAt(CSlurChunkData::Start).GetVoice() ||
           chunk.GetVoice() == slur.GetStemAt(CSlurChunkData::End).GetVoice();
}

/// Returns whether the slur lies between its notes and those that sound in another voice meanwhile.
bool LiesBetweenVoices(const CSlurChunkData& slur, bool below)
{
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    const auto isBeyond = [&](const CDurationChunk& stem, const CDurationChunk& other) {
        const bool sounds = other.GetStartTime() <= stem.GetStartTime() &&
                            stem.GetStartTime() < other.GetStartTime() + other.GetLength(true);
        return sounds && !IsBetweenEnds(slur, other) && HasNotes(other) && other.IsAllOnOwnStaff() &&
               (below ? other.GetTopNotePosition() < stem.GetBottomNotePosition()
                      : other.GetBottomNotePosition() > stem.GetTopNotePosition());
    };
    return std::any_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        for (const CVerticalEventChunk* event : stem->GetMeasure()->CollectVerticalEvents()) {
            for (const CDurationChunk* other : event->CollectVoices()) {
                if (isBeyond(*stem, *other))
                    return true;
            }
        }
        return false;
    });
}

bool EndsOnOtherStaff(const CSlurChunkData& slur)
{
    return !slur.GetStemAt(CSlurChunkData::Start).IsAllOnOwnStaff() ||
           !slur.GetStemAt(CSlurChunkData::End).IsAllOnOwnStaff();
}

/// Returns whether some of its notes between the two ends stand on the next staff above, or on the one below.
bool VisitsStaff(const CSlurChunkData& slur, bool below)
{
    const int32_t flag = below ? PositionOnStaffBelow : PositionOnStaffAbove;
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    return std::any_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        const int32_t outermost = below ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
        return StaffFlagOf(outermost) == flag && HasNotes(*stem) && IsBetweenEnds(slur, *stem);
    });
}

/// Returns whether it passes over notes on another staff. Then its shape depends on where the staves stand.
bool LeadsToOtherStaff(const CSlurChunkData& slur, bool below)
{
    return EndsOnOtherStaff(slur) || VisitsStaff(slur, below);
}

/// Returns whether the notes that the measure shows for another staff lie below the chord, or else above it; nothing
/// where it has none.
std::optional<bool> HasGuestsBelow(const CDurationChunk& chord)
{
    std::optional<bool> found;
    ForEachGuest(*chord.GetMeasure(), [&](const CDurationChunk&, Extent extent) {
        found = extent.top + extent.bottom < chord.GetTop() + chord.GetBottom();
    });
    return found;
}

/// Returns whether new syllables are sung under the slur, so that it would run into the words.
bool SpansWords(const CSlurChunkData& slur)
{
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    return std::any_of(stems.begin() + 1, stems.end(), [](const CDurationChunk* stem) {
        const std::vector<LyricSyllable>& verses = stem->GetVerticalEvent()->GetLyrics();
        return std::any_of(verses.begin(), verses.end(),
                           [](const LyricSyllable& syllable) { return !syllable.IsEmpty() && syllable.text != "_"; });
    });
}

/// Returns on which side of its chord an arc has no other voice. A whole note has no stem that would tell.
bool HasFreeSideBelow(const CDurationChunk& stem)
{
    return stem.GetDurationCode() >= duration::Half ? stem.IsStemDown() : stem.GetVoice() % 2 != 0;
}

/// Returns whether a second slur leads from and to the same chords, but was not told the side of this one: then they
/// lie on both.
bool HasTwinOnOtherSide(const CSlurChunkData& slur, const SymbolSides& sides)
{
    const std::vector<CLongChunkData*> slurs = slur.GetCovered().front()->GetSpanners(tags::Slur);
    return std::any_of(slurs.begin(), slurs.end(), [&](const CLongChunkData* other) {
        const auto told = sides.find(other);
        return other != &slur && (told == sides.end() || told->second != sides.at(&slur)) && !other->IsHidden() &&
               other->GetCovered().front() == slur.GetCovered().front() &&
               other->GetCovered().back() == slur.GetCovered().back();
    });
}

/// A flat slur that runs along a line of the staff could hardly be seen: it bends a little further.
void LeaveStaffLine(ArcPoints& points, Extent lines)
{
    constexpr int32_t LineDistance = Steps(2);
    constexpr int32_t TooNear = Steps(0.5);
    constexpr int32_t FlatBend = Steps(3);
    constexpr double ShareAtMiddle = 0.75; // of both bends
    const int outwards = points[1].y < 0 ? -1 : 1;
    const int32_t middle = (points[0].y + points[3].y) / 2 + (points[1].y + points[2].y) * 3 / 8;
    if (middle > lines.top + TooNear || middle < lines.bottom - TooNear || std::abs(points[1].y) > FlatBend)
        return;
    const int32_t nearestLine = lines.bottom + (middle - lines.bottom + LineDistance / 2) / LineDistance * LineDistance;
    const int32_t lacking = TooNear - outwards * (middle - nearestLine);
    if (std::abs(middle - nearestLine) >= TooNear)
        return;
    for (const size_t control : {1, 2})
        points[control].y += static_cast<int32_t>(outwards * lacking / ShareAtMiddle);
}

/// Returns whether the arc of a tie on this side would run through other heads between its notes.
bool MeetsHeads(const CTieChunkData& tie, bool below)
{
    constexpr int32_t Nearest = 1; // steps from its notes
    constexpr int32_t Farthest = 3;
    const CVerticalEventChunk& first = *tie.GetStartNote()->GetStem()->GetVerticalEvent();
    const CVerticalEventChunk& last = *tie.GetEndNote()->GetStem()->GetVerticalEvent();
    const auto placeOf = [](const CVerticalEventChunk& event) {
        return std::pair(event.GetMeasure()->GetIndex(), event.GetPosition());
    };
    const int32_t own = tie.GetStartPosition();
    bool found = false;
    const auto look = [&](const CDurationChunk& chunk, int32_t highest, int32_t lowest) {
        const auto place = placeOf(*chunk.GetVerticalEvent());
        const bool isInArc = below ? lowest <= own - Nearest && highest >= own - Farthest
                                   : highest >= own + Nearest && lowest <= own + Farthest;
        found |= isInArc && placeOf(first) < place && place < placeOf(last);
    };
    for (const CMeasure* measure : std::set<const CMeasure*>{first.GetMeasure(), last.GetMeasure()}) {
        ForEachGuest(*measure, [&](const CDurationChunk& guest, Extent extent) {
            look(guest, extent.top / HeightOfStep - 1, extent.bottom / HeightOfStep + 1);
        });
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                for (const auto& note : stem->GetNotes()) {
                    if (!stem->IsHidden())
                        look(*stem, note->GetPosition(), note->GetPosition());
                }
            }
        }
    }
    return found;
}

/// Among other voices a tie bends away from them.
void TurnTiesOutside(const CStaff& staff)
{
    if (staff.IsTablature())
        return;
    for (const auto& spanner : staff.GetSpanners()) {
        auto* tie = dynamic_cast<CTieChunkData*>(spanner.get());
        if (tie == nullptr || !tie->IsComplete())
            continue;
        const auto& note = static_cast<const CNoteChunk&>(*tie->GetStartNote());
        const CStemChunk& stem = *note.GetStem();
        if (stem.GetNotes().size() != 1) {
            tie->SetProperty(CTieChunkData::Below, TieLiesBelow(note));
            continue;
        }
        if (SharesMeasure(stem))
            tie->SetProperty(CTieChunkData::Below, HasFreeSideBelow(stem));
        else if (const std::optional<bool> guestsBelow = HasGuestsBelow(stem))
            tie->SetProperty(CTieChunkData::Below, !*guestsBelow);
        if (MeetsHeads(*tie, tie->IsBelow()) && !MeetsHeads(*tie, !tie->IsBelow()))
            tie->SetProperty(CTieChunkData::Below, !tie->IsBelow());
    }
}

int32_t LiftOfFingering(const CDurationChunk& chord, bool below)
{
    return std::abs(FindEdgeUnderSlur(chord, below) - ExtentOf(chord).On(below));
}

/// Where a fingering has lifted one end of a slur, the other end follows halfway, or the slur would fall steeply.
void FollowFingering(int32_t liftOfStart, int32_t& start, int32_t& end, bool below)
{
    int32_t& other = liftOfStart > 0 ? end : start;
    const int32_t fall = std::abs(start - end);
    const bool isLower = below == (other > (liftOfStart > 0 ? start : end));
    if (liftOfStart != 0 && isLower)
        other += (below ? -1 : 1) * std::min(std::abs(liftOfStart) / 2, fall);
}

class SlurPlacer
{
public:
    using TakeRoom = std::function<void(const CMeasure&, int32_t, int32_t, Extent)>;

    SlurPlacer(const CStaff& staff, const SymbolSides& sides, std::vector<int> lineOfBar, const TakeRoom& takeRoom)
        : staff(staff), sides(sides), lineOfBar(std::move(lineOfBar)), takeRoom(takeRoom),
          pointsOfArcs(staff.GetMeasures().size())
    {}

    void Run()
    {
        AddTies();
        std::vector<CSlurChunkData*> slurs;
        for (const auto& spanner : staff.GetSpanners()) {
            auto* slur = dynamic_cast<CSlurChunkData*>(spanner.get());
            if (slur != nullptr && !slur->IsHidden() && !slur->GetCovered().empty())
                slurs.push_back(slur);
        }
        std::stable_sort(slurs.begin(), slurs.end(), [](const CSlurChunkData* a, const CSlurChunkData* b) {
            return a->GetCovered().size() < b->GetCovered().size();
        });
        for (CSlurChunkData* slur : slurs)
            Place(*slur);
    }

private:
    /// A slur or a tie that is there already, as seen by the slurs that lie over it.
    struct PlacedArc
    {
        const CDurationChunk* start;
        const CDurationChunk* end;
        bool below;
    };
    struct PointOfArc
    {
        int32_t x; ///< in its measure
        int32_t height;
        bool below;
    };

    void AddArc(const Stretch& stretch, const ArcPoints& points, bool below)
    {
        constexpr int32_t HalfThickness = Steps(0.25);
        for (const ArcPiece& piece : stretch.pieces) {
            const int32_t step = piece.measure->GetRowLineSpacing() * 3 / 2;
            const int count = std::max(static_cast<int>(piece.length / step), 2);
            for (int i = 0; i < count; ++i) {
                const double x = piece.length * (i + 0.5) / count;
                const auto height = static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x));
                const int32_t inMeasure = piece.startX + static_cast<int32_t>(x);
                pointsOfArcs[piece.measure->GetIndex()].push_back({inMeasure, height, below});
                takeRoom(*piece.measure, inMeasure - step / 2, inMeasure + step / 2,
                         {height + HalfThickness, height - HalfThickness});
            }
        }
    }

    void AddTies()
    {
        for (const auto& spanner : staff.GetSpanners()) {
            const auto* tie = dynamic_cast<const CTieChunkData*>(spanner.get());
            if (tie == nullptr || tie->IsHidden() || !tie->IsComplete() ||
                !tie->GetStartNote()->GetStem()->IsAllOnOwnStaff())
                continue;
            const int32_t height = tie->GetStartPosition() * HeightOfStep + Steps(tie->IsBelow() ? -1 : 1);
            for (const Stretch& stretch : FindStretches(*tie, lineOfBar)) {
                const auto third = static_cast<int32_t>(stretch.length / 3);
                const int32_t bend =
                    tie->ArcHeight(staff.GetMeasure(0)->GetRowLineSpacing(), static_cast<int32_t>(stretch.length));
                AddArc(stretch, {CPoint(0, height), CPoint(third, bend), CPoint(third, bend), CPoint(0, height)},
                       tie->IsBelow());
            }
            placedArcs.push_back({tie->GetStartNote()->GetStem(), tie->GetEndNote()->GetStem(), tie->IsBelow()});
        }
    }

    /// Returns the height at which a slur begins or ends at the chord: beyond its marks, and the arcs that end there.
    int32_t HeightAtEnd(const CDurationChunk& stem, const CDurationChunk* PlacedArc::*end, bool below) const
    {
        const bool hasArc = std::any_of(placedArcs.begin(), placedArcs.end(),
                                        [&](const PlacedArc& arc) { return arc.below == below && arc.*end == &stem; });
        const int outwards = below ? -1 : 1;
        return FindEdgeUnderSlur(stem, below) + outwards * (Distance + (hasArc ? DistanceOfArcs : 0));
    }

    /// It bends as far as the chords, their accidentals and the shorter arcs under it need.
    void Place(CSlurChunkData& slur)
    {
        const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
        const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
        bool below = SlurLiesBelow(slur, sides);
        if (LeadsToOtherStaff(slur, below))
            return;

        // A slur from a grace note goes to the head, past the stem; with a deep chord, to the head that is nearer.
        constexpr int32_t FarthestHead = 5; // steps
        const bool isGrace = first.GetGraceKind() != 0 && last.GetGraceKind() == 0;
        const int32_t grace = first.GetBottomNotePosition();
        if (isGrace && below && grace - last.GetBottomNotePosition() > FarthestHead)
            below = grace - last.GetTopNotePosition() > FarthestHead;
        const bool passesStem = isGrace && last.IsStemDown() == below;

        // One that leads from voice to voice begins and ends beyond all of them.
        const auto heightAt = [&](const CDurationChunk& stem, const CDurationChunk* PlacedArc::*side) {
            int32_t outermost = HeightAtEnd(stem, side, below);
            for (const CDurationChunk* other : slur.GetCovered()) {
                if (other->GetVerticalEvent() == stem.GetVerticalEvent() && HasNotes(*other))
                    outermost = below ? std::min(outermost, HeightAtEnd(*other, side, below))
                                      : std::max(outermost, HeightAtEnd(*other, side, below));
            }
            return outermost;
        };
        int32_t start = heightAt(first, &PlacedArc::start);
        int32_t end = !passesStem
                          ? heightAt(last, &PlacedArc::end)
                          : (below ? last.GetBottomNotePosition() - 2 : last.GetTopNotePosition() + 2) * HeightOfStep;

        FollowFingering(LiftOfFingering(first, below) - LiftOfFingering(last, below), start, end, below);

        const std::vector<Stretch> stretches = FindStretches(slur, lineOfBar);
        const int32_t space = first.GetMeasure()->GetRowLineSpacing();
        const WayOfSlur way = FindWay(slur, stretches[0], below);
        ArcPoints points;
        if (stretches.size() == 1) {
            points = ShapeSlur(way.length, space, below, start, end, way.obstacles, way.signs);
            if (way.length > 2 * space) // A shorter one crosses the line steeply.
                LeaveStaffLine(points, ExtentOfLines(*first.GetMeasure()));
        }
        else {
            points = ShapeOverLineEnd(way, FindWay(slur, stretches.back(), below), space, below, start, end);
        }
        for (size_t i = 0; i < points.size(); ++i)
            slur.SetPoint(i, points[i]);
        placedArcs.push_back({&first, &last, below});
        if (stretches.size() == 1)
            return AddArc(stretches[0], points, below);
        AddArc(stretches[0], HalfOfSlur(points, true, stretches[0].length), below);
        for (size_t i = 1; i + 1 < stretches.size(); ++i)
            AddArc(stretches[i],
                   MiddleOfSlur(slur, below, *stretches[i].pieces.front().measure, *stretches[i].pieces.back().measure,
                                static_cast<int32_t>(stretches[i].length)),
                   below);
        AddArc(stretches.back(), HalfOfSlur(points, false, stretches.back().length), below);
    }

    WayOfSlur FindWay(const CSlurChunkData& slur, const Stretch& stretch, bool below) const
    {
        return vx::FindWay(slur, stretch, [&](const CMeasure& measure, const AddObstacle& add) {
            CollectSlurObstacles(slur, measure, below, add);
            for (const PointOfArc& point : pointsOfArcs[measure.GetIndex()]) {
                if (point.below == below)
                    add(point.x, point.height + (below ? -DistanceOfArcs : DistanceOfArcs));
            }
        });
    }

    const CStaff& staff;
    const SymbolSides& sides;
    const std::vector<int> lineOfBar;
    const TakeRoom& takeRoom;
    std::vector<PlacedArc> placedArcs;
    std::vector<std::vector<PointOfArc>> pointsOfArcs; ///< By bar.
};

// Between staves

/// Returns the measure of this one or a neighbour that shows notes with the flag; null when there is none.
const CMeasure* FindShownMeasure(const CMeasure& measure, int32_t staffFlag)
{
    switch (staffFlag) {
    case PositionOnStaffAbove:
        return FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure);
    case PositionOnStaffBelow:
        return FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure);
    default:
        return &measure;
    }
}

/// Brings heights on the neighbouring staves to those of the own staff.
class HeightsOfNeighbours
{
public:
    HeightsOfNeighbours(const SystemLine& line, const CMeasure& measure)
    {
        const StaffLine* own = line.FindStaffLine(measure.GetStaff());
        const auto stepsTo = [&](const CMeasure* other) {
            const StaffLine* staffLine = other == nullptr ? nullptr : line.FindStaffLine(other->GetStaff());
            if (staffLine == nullptr || own == nullptr)
                return 0;
            const int32_t distance =
                line.GetStaffLineY(*own) + own->GetHeight() - line.GetStaffLineY(*staffLine) - staffLine->GetHeight();
            return static_cast<int32_t>(int64_t{distance} * Steps(2) / own->GetStaffSpace());
        };
        above = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure));
        below = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure));
    }

    int32_t DifferenceOf(int32_t height) const
    {
        switch (height & HeightFlags) {
        case HeightFromStaffAbove:
            return HeightFromOwnStaff - HeightFromStaffAbove + above;
        case HeightFromStaffBelow:
            return HeightFromOwnStaff - HeightFromStaffBelow + below;
        default:
            return 0;
        }
    }
    int32_t ToOwn(int32_t height) const { return height + DifferenceOf(height); }
    /// Brings a height of the own staff to the neighbour above or below.
    int32_t ToNeighbour(int32_t height, bool isBelow) const { return height - (isBelow ? below : above); }

    Extent ExtentOf(const CDurationChunk& chunk) const
    {
        const std::array<int32_t, 4> heights = {ToOwn(chunk.GetTop()), ToOwn(chunk.GetBottom()),
                                                ToOwn((chunk.GetTopNotePosition() + 1) * HeightOfStep),
                                                ToOwn((chunk.GetBottomNotePosition() - 1) * HeightOfStep)};
        const auto [bottom, top] = std::minmax_element(heights.begin(), heights.end());
        return {*top, *bottom};
    }

private:
    int32_t above;
    int32_t below;
};

/// What the slur has to clear in one line: the chords between its ends in the voices that it leads from and to. It
/// would have to leave its own notes for those of others.
std::vector<SlurObstacle> FindObstaclesBetweenStaves(const CSlurChunkData& slur, const Stretch& stretch,
                                                     const HeightsOfNeighbours& heights, bool below)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    const int outwards = below ? -1 : 1;
    std::vector<SlurObstacle> obstacles;
    for (const ArcPiece& piece : stretch.pieces) {
        const int32_t head = HeadWidth(piece.measure->GetRowLineSpacing(), false);
        const auto add = [&](double x, int32_t height) {
            obstacles.push_back({piece.from + x - piece.startX, static_cast<double>(height)});
        };
        for (const CDurationChunk* stem : slur.GetCovered()) {
            if (!IsBetweenEnds(slur, *stem) || stem->GetMeasure() != piece.measure ||
                stem->GetVerticalEvent() == first.GetVerticalEvent())
                continue;
            const int32_t x = stem->GetVerticalEvent()->GetLinearX();
            if (stem->GetVerticalEvent() != last.GetVerticalEvent())
                add(x + head / 2.0, heights.ExtentOf(*stem).On(below) + outwards * Distance);
            for (const auto& note : static_cast<const CStemChunk*>(stem)->GetNotes()) {
                const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
                if (sign.width != 0)
                    add(x + FindTipOfAccidental(*note, below, head), heights.ToOwn(note->GetPosition() * HeightOfStep) +
                                                                         Steps(below ? -sign.below : sign.above) +
                                                                         outwards * DistanceOfSigns);
            }
        }
    }
    return obstacles;
}

/// Returns the clefs and rests of the staves that the slur leads from and to.
std::vector<SlurSign> FindSignsBetweenStaves(const CSlurChunkData& slur, const Stretch& stretch,
                                             const HeightsOfNeighbours& heights)
{
    const int32_t startFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::Start).GetTopNotePosition());
    const int32_t endFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::End).GetTopNotePosition());
    std::vector<SlurSign> signs;
    for (const ArcPiece& piece : stretch.pieces) {
        for (const int32_t flag : std::set<int32_t>{startFlag, endFlag}) {
            const CMeasure* measure = FindShownMeasure(*piece.measure, flag);
            if (measure == nullptr)
                continue;
            const auto toOwn = [&](int32_t height) {
                return heights.ToOwn(height - HeightFromOwnStaff + flag * HeightOfStep);
            };
            CollectSlurSigns(slur, *measure, [&](int32_t left, int32_t right, Extent extent) {
                signs.push_back(piece.PlaceSign(left, right, {toOwn(extent.top), toOwn(extent.bottom)}));
            });
        }
    }
    return signs;
}

/// Tells what the slur takes over the upper one of its staves, or under the lower one. The points count from its own.
void AddPassingSlur(const Stretch& stretch, const ArcPoints& points, const HeightsOfNeighbours& heights, bool below,
                    std::vector<PassingSlur>& passing)
{
    constexpr int PointsInBar = 12;
    for (const ArcPiece& piece : stretch.pieces) {
        const CMeasure* neighbour =
            FindShownMeasure(*piece.measure, below ? PositionOnStaffBelow : PositionOnStaffAbove);
        const CMeasure& outer = neighbour == nullptr ? *piece.measure : *neighbour;
        const Extent lines = ExtentOfLines(outer);
        const auto step = static_cast<int32_t>(piece.length / PointsInBar) + 1;
        for (int i = 0; i <= PointsInBar; ++i) {
            const double x = piece.length * i / PointsInBar;
            const auto own = static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x));
            const int32_t height = neighbour == nullptr ? own : heights.ToNeighbour(own, below);
            const int32_t inMeasure = piece.startX + static_cast<int32_t>(x);
            if (below ? height < lines.bottom : height > lines.top)
                passing.push_back({&outer,
                                   outer.PositionOfX(inMeasure - step / 2),
                                   outer.PositionOfX(inMeasure + step / 2),
                                   {height, height}});
        }
    }
}

void BendBetweenStaves(CSlurChunkData& slur, const std::vector<SystemLine*>& lines, const std::vector<int>& lineOfBar,
                       bool below, std::vector<PassingSlur>& passing)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    const auto heightsAt = [&](const CDurationChunk& stem) {
        return HeightsOfNeighbours(*lines[LineOf(lineOfBar, *stem.GetMeasure())], *stem.GetMeasure());
    };
    const HeightsOfNeighbours atStart = heightsAt(first), atEnd = heightsAt(last);
    const int32_t distance = below ? -Distance : Distance;
    // Beside another voice an end stays at its head: the curve leads away from the stem.
    const auto outlineOf = [&](const CDurationChunk& stem, const HeightsOfNeighbours& heights) {
        const bool passesStem = stem.IsStemDown() == below && !stem.HasBeam() && stem.IsAllOnOwnStaff() &&
                                stem.GetVerticalEvent()->CountVoices(true) > 1;
        const int32_t outerHead = below ? stem.GetBottomNotePosition() - 1 : stem.GetTopNotePosition() + 1;
        return passesStem ? heights.ToOwn(outerHead * HeightOfStep) : heights.ExtentOf(stem).On(below);
    };
    // Where such a voice stands between the note and the slur, this passes over both.
    const auto heightOf = [&](const CDurationChunk& stem, const HeightsOfNeighbours& heights) {
        int32_t outermost = outlineOf(stem, heights);
        for (const CDurationChunk* other : stem.GetVerticalEvent()->CollectVoices()) {
            if (HasNotes(*other))
                outermost = below ? std::min(outermost, outlineOf(*other, heights))
                                  : std::max(outermost, outlineOf(*other, heights));
        }
        return outermost + distance;
    };
    const int32_t start = heightOf(first, atStart);
    const int32_t end = heightOf(last, atEnd);
    const int32_t space = first.GetMeasure()->GetRowLineSpacing();

    const std::vector<Stretch> stretches = FindStretches(slur, lineOfBar);
    const auto wayIn = [&](const Stretch& stretch, const HeightsOfNeighbours& heights) {
        return WayOfSlur{stretch.length, FindObstaclesBetweenStaves(slur, stretch, heights, below),
                         FindSignsBetweenStaves(slur, stretch, heights)};
    };
    const WayOfSlur way = wayIn(stretches.front(), atStart);
    ArcPoints points = stretches.size() == 1
                           ? ShapeSlur(way.length, space, below, start, end, way.obstacles, way.signs)
                           : ShapeOverLineEnd(way, wayIn(stretches.back(), atEnd), space, below, start, end);
    if (stretches.size() == 1) {
        AddPassingSlur(stretches.front(), points, atStart, below, passing);
    }
    else {
        AddPassingSlur(stretches.front(), HalfOfSlur(points, true, stretches.front().length), atStart, below, passing);
        AddPassingSlur(stretches.back(), HalfOfSlur(points, false, stretches.back().length), atEnd, below, passing);
    }
    // Each end moves with the staff that its note stands on.
    points[CSlurChunkData::Start].y -= atStart.DifferenceOf(first.GetTopNotePosition() * HeightOfStep);
    points[CSlurChunkData::End].y -= atEnd.DifferenceOf(last.GetTopNotePosition() * HeightOfStep);
    for (size_t i = 0; i < points.size(); ++i)
        slur.SetPoint(i, points[i]);
}

} // namespace

bool SlurLiesBelow(const CSlurChunkData& slur, const SymbolSides& sides)
{
    if (EndsOnOtherStaff(slur))
        return sides.count(&slur) != 0 && sides.at(&slur);
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const bool isShared = SharesMeasure(first) && first.GetGraceKind() == 0;
    const auto told = sides.find(&slur);
    if (told != sides.end() && (!isShared || !LiesBetweenVoices(slur, told->second) || HasTwinOnOtherSide(slur, sides)))
        return told->second;
    if (isShared)
        return HasFreeSideBelow(first);
    if (SpansWords(slur) || VisitsStaff(slur, true))
        return false;
    if (VisitsStaff(slur, false))
        return true;
    if (const std::optional<bool> guestsBelow = HasGuestsBelow(first); guestsBelow && first.GetGraceKind() == 0)
        return !*guestsBelow;
    return first.GetGraceKind() != 0 || std::none_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) {
               return stem->IsStemDown() && stem->GetGraceKind() == 0;
           });
}

bool TieLiesBelow(const CNoteChunk& note)
{
    const CStemChunk& stem = *note.GetStem();
    if (stem.GetVerticalEvent()->CountVoices(true) > 1)
        return stem.IsStemDown();
    const int twiceAboveMiddle = 2 * stem.IndexOfNote(note) + 1 - static_cast<int>(stem.GetNotes().size());
    if (twiceAboveMiddle != 0)
        return twiceAboveMiddle < 0;
    return stem.GetDurationCode() < duration::Half ? StepOf(note.GetPosition()) < StepOf(NotePositionAt(4))
                                                   : !stem.IsStemDown();
}

Extent WithSlursBetweenStaves(const CDurationChunk& chunk, Extent extent, const SymbolSides& sides)
{
    constexpr int32_t Room = Steps(3);
    for (const CLongChunkData* spanner : chunk.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const bool mayLeadThere = EndsOnOtherStaff(slur) || VisitsStaff(slur, true) || VisitsStaff(slur, false);
        if (slur.IsHidden() || !IsBetweenEnds(slur, chunk) || !mayLeadThere)
            continue;
        const bool below = SlurLiesBelow(slur, sides);
        if (!LeadsToOtherStaff(slur, below))
            continue;
        if (below)
            extent.bottom -= Room;
        else
            extent.top += Room;
    }
    return extent;
}

void CollectSlurSigns(const CSlurChunkData& slur, const CMeasure& measure,
                      const std::function<void(int32_t, int32_t, Extent)>& add)
{
    const int32_t unit = measure.GetRowLineSpacing();
    const int32_t head = HeadWidth(unit, false);
    for (const auto& chunk : measure.GetChunks()) {
        const int32_t x = chunk->GetLinearX();
        if (chunk->tag == tags::Clef && (chunk->GetPosition() != 0 || !measure.GetSystem().OpensLine())) {
            const auto& clef = static_cast<const CClefChunk&>(*chunk);
            const int32_t width = CClefChunk::GetWidth(unit, true);
            const Extent extent = {clef.GetTopPosition() * HeightOfStep, clef.GetBottomPosition() * HeightOfStep};
            add(x + width / 3, x + width * 2 / 3, extent);
            add(x, x + width, {extent.top - Steps(2), extent.bottom + Steps(2)}); // Its corners are round.
        }
        if (chunk->tag != tags::VerticalEvent)
            continue;
        const auto& event = static_cast<const CVerticalEventChunk&>(*chunk);
        if (slur.IsStartStemEvent(event) || slur.IsEndStemEvent(event))
            continue;
        for (const CDurationChunk* rest : event.CollectVoices()) {
            if (rest->tag == tags::Rest && !rest->IsHidden())
                add(x + head * rest->GetShift() / HeadQuarters, x + head * rest->GetHeadOffset() / HeadQuarters,
                    {rest->GetTop(), rest->GetBottom()});
        }
    }
}

void CollectSlurObstacles(const CSlurChunkData& slur, const CMeasure& measure, bool below,
                          const std::function<void(int32_t, int32_t)>& add)
{
    const int outwards = below ? -1 : 1;
    const int32_t head = HeadWidth(measure.GetRowLineSpacing(), false);
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    for (const CDurationChunk* stem : slur.GetCovered()) {
        if (stem->GetMeasure() != &measure)
            continue;
        const int32_t x = stem->GetVerticalEvent()->GetLinearX();
        if (stem != &first && stem != &last)
            add(x + head / 2, FindEdgeUnderSlur(*stem, below) + outwards * Distance);
        if (stem == &first || !stem->IsAllOnOwnStaff())
            continue;
        for (const auto& note : static_cast<const CStemChunk*>(stem)->GetNotes()) {
            const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
            const int32_t reach = below ? -sign.below : sign.above;
            if (sign.width != 0)
                add(x + FindTipOfAccidental(*note, below, head),
                    (note->GetPosition() + reach) * HeightOfStep + outwards * DistanceOfSigns);
        }
    }
}

std::array<CPoint, 4> MiddleOfSlur(const CSlurChunkData& slur, bool below, const CMeasure& first, const CMeasure& last,
                                   int32_t length)
{
    constexpr int32_t DistanceFromNotes = Steps(2);
    const int outwards = below ? -1 : 1;
    Extent notes = ExtentOfLines(first);
    for (const CDurationChunk* stem : slur.GetCovered()) {
        const int bar = stem->GetMeasure()->GetIndex();
        if (bar >= first.GetIndex() && bar <= last.GetIndex())
            notes.Unite(ExtentOf(*stem));
    }
    const CPoint end(0, notes.On(below) + outwards * DistanceFromNotes);
    const CPoint control(length / 4, outwards * DistanceFromNotes);
    return {end, control, control, end};
}

std::optional<std::array<CPoint, 4>> ShapeSlurOverLineEnd(const CSlurChunkData& slur, bool below,
                                                          const CollectObstacles& collect)
{
    const std::vector<Stretch> stretches = FindStretches(slur);
    if (stretches.size() == 1)
        return std::nullopt;
    return ShapeOverLineEnd(FindWay(slur, stretches.front(), collect), FindWay(slur, stretches.back(), collect),
                            slur.GetCovered().front()->GetMeasure()->GetRowLineSpacing(), below,
                            slur.GetEndHeight(true), slur.GetEndHeight(false));
}

void ForEachPointOfSlurs(const CMeasure& measure, const AddObstacle& function)
{
    constexpr int PointsInBar = 8;
    for (const CLongChunk* shown : measure.GetPieces()) {
        if (shown->GetData().tag != tags::Slur || shown->GetData().IsHidden())
            continue;
        const auto& slur = static_cast<const CSlurChunkData&>(shown->GetData());
        const std::vector<Stretch> stretches = FindStretches(slur);
        for (const Stretch& stretch : stretches) {
            const bool isFirst = &stretch == &stretches.front();
            if (!isFirst && &stretch != &stretches.back())
                continue;
            const ArcPoints points =
                stretches.size() == 1 ? slur.GetPoints() : HalfOfSlur(slur.GetPoints(), isFirst, stretch.length);
            for (const ArcPiece& piece : stretch.pieces) {
                for (int i = 0; piece.measure == &measure && i <= PointsInBar; ++i) {
                    const double x = piece.length * i / PointsInBar;
                    function(piece.startX + static_cast<int32_t>(x),
                             static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x)));
                }
            }
        }
    }
}

void PlaceSlurs(CStaff& staff, const SymbolSides& sides, const std::vector<SystemLine*>& lines,
                const std::function<void(const CMeasure&, int32_t, int32_t, Extent)>& takeRoom)
{
    TurnTiesOutside(staff);
    SlurPlacer(staff, sides, NumberLines(lines, staff.GetMeasures().size()), takeRoom).Run();
}

std::vector<PassingSlur> BendSlursBetweenStaves(CPart& part, const SymbolSides& sides)
{
    std::vector<PassingSlur> passing;
    const std::vector<SystemLine*> lines = part.CollectLines();
    const std::vector<int> lineOfBar = NumberLines(lines, part.GetSystemManager().GetSystems().size());
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            auto* slur = dynamic_cast<CSlurChunkData*>(spanner.get());
            if (slur == nullptr || slur->IsHidden() || slur->GetCovered().empty())
                continue;
            const bool below = SlurLiesBelow(*slur, sides);
            if (LeadsToOtherStaff(*slur, below))
                BendBetweenStaves(*slur, lines, lineOfBar, below, passing);
        }
    }
    return passing;
}

} // namespace vx
