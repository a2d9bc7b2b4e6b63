/*
 * Chooses the sides of a staff's slurs, shapes them over what lies beneath, and reports the room
 * they take. PlaceSlurs turns the ties first; then SlurPlacer lays the ties down as arcs and
 * places the slurs by the number of their chords, fewest first, so that a longer one finds the
 * shorter ones among its obstacles. The arcs placed and the points along them, kept by bar, only
 * grow during a run. Heights count upwards; where a side matters, outwards is 1 above and -1
 * below, so that one formula serves both.
 */
#include "Score/Layout/SlurPlacement.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/SlurWay.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// Returns whether the slur lies between its notes and those that sound in another voice meanwhile.
bool LiesBetweenVoices(const CSlurChunkData& slur, bool below)
{
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    const auto isBeyond = [&](const CDurationChunk& stem, const CDurationChunk& other) {
        // A chord that ends just as the stem starts does not count: one from 0 with a length of 4
        // no longer sounds at 4. One that began earlier and is still held does.
        const bool sounds = other.GetStartTime() <= stem.GetStartTime() &&
                            stem.GetStartTime() < other.GetStartTime() + other.GetLength(true);
        return sounds && !IsBetweenEnds(slur, other) && ShowsNotes(other) && other.IsAllOnOwnStaff() &&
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

/// Returns whether new syllables are sung under the slur, so that it would run into the words.
bool SpansWords(const CSlurChunkData& slur)
{
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    // The first chord is skipped, since its syllable begins with the slur, and a "_" is not a new
    // one. The list of chords must not be empty, or begin() + 1 would pass its end.
    return std::any_of(stems.begin() + 1, stems.end(), [](const CDurationChunk* stem) {
        const std::vector<LyricSyllable>& verses = stem->GetVerticalEvent()->GetLyrics();
        return std::any_of(verses.begin(), verses.end(),
                           [](const LyricSyllable& syllable) { return !syllable.IsEmpty() && syllable.text != "_"; });
    });
}

/// Returns whether a second slur leads from and to the same chords, but was not told the side of this one: then they
/// lie on both.
bool HasTwinOnOtherSide(const CSlurChunkData& slur, const SymbolSides& sides)
{
    // The slur must be in sides itself, as at() throws otherwise; SlurLiesBelow asks only after it
    // has found it there.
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
    // The control points are offsets from their ends, so the middle of the curve is the mean of
    // the ends plus 3/8 of both offsets. Moving both controls by d therefore moves the middle by
    // 0.75 d, hence ShareAtMiddle.
    const int32_t middle = (points[0].y + points[3].y) / 2 + (points[1].y + points[2].y) * 3 / 8;
    if (middle > lines.top + TooNear || middle < lines.bottom - TooNear || std::abs(points[1].y) > FlatBend)
        return;
    // Rounds to the nearest line. After the check above, the sum in brackets is greater than zero,
    // so the division cannot round the wrong way just below the bottom line.
    const int32_t nearestLine = lines.bottom + (middle - lines.bottom + LineDistance / 2) / LineDistance * LineDistance;
    // A middle 0.2 steps past a line, seen outwards, lacks 0.3, and its controls move by 0.4. One
    // 0.2 short of the line lacks 0.7, as it is pushed across the line and not back.
    const int32_t lacking = TooNear - outwards * (middle - nearestLine);
    if (std::abs(middle - nearestLine) >= TooNear)
        return;
    for (const size_t control : {1, 2})
        points[control].y += static_cast<int32_t>(outwards * lacking / ShareAtMiddle);
}

/// Returns how far fingers and a bowing lift the end of a slur: these are tall.
int32_t LiftOfSigns(const CDurationChunk& chord, bool below)
{
    int32_t edge = ExtentOf(chord).On(below);
    // With a bowing above, the edge is taken anew from the chord's top and one step over its
    // highest head, so that the bowing counts as part of the lift.
    if (!below && chord.tag == tags::Stem && static_cast<const CStemChunk&>(chord).GetArticulations().bowing != 0)
        edge = std::max(chord.GetTop(), (chord.GetTopNotePosition() + 1) * HeightOfStep);
    return std::abs(FindEdgeUnderSlur(chord, below) - edge);
}

/// Where signs have lifted one end of a slur, the other end follows halfway, or the slur would fall steeply.
void FollowSigns(int32_t liftOfStart, int32_t& start, int32_t& end, bool below)
{
    // A positive lift means that the start was lifted more, so the end has to follow; otherwise
    // the start does. For a slur above with its start at 40, its end at 20 and a lift of 12, the
    // end goes to 26. The fall caps the move, so that the follower cannot pass the lifted end, and
    // one that is already further out stays.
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

    // The staff, sides and takeRoom are kept as references and must outlive the placer. There is
    // one list of points for each bar, found by the index of the measure.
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
        // Slurs over equally many chords keep the order of the staff, so that of two such slurs
        // the later one makes way for the earlier.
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
        const CSlurChunkData* slur = nullptr; ///< None for a tie.
    };
    struct PointOfArc
    {
        int32_t x; ///< in its measure
        int32_t height;
        bool below;
    };

    void AddArc(const ArcStretch& stretch, const ArcPoints& points, bool below)
    {
        constexpr int32_t HalfThickness = Steps(0.25);
        constexpr int32_t GentleRise =
            Steps(0.75); // from the middle of a stretch to its end: the gap to signs allows it
        for (const ArcPiece& piece : stretch.pieces) {
            // The arc is sampled about every one and a half staff spaces, but at least twice in a
            // piece, in the middle of each slice. A piece of 900 with a line spacing of 100 gives
            // 6 points, at 75, 225 and so on, and each takes room 75 to both sides.
            const int32_t step = piece.measure->GetRowLineSpacing() * 3 / 2;
            const int count = std::max(static_cast<int>(piece.length / step), 2);
            for (int i = 0; i < count; ++i) {
                const double x = piece.length * (i + 0.5) / count;
                const auto height = static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x));
                const int32_t inMeasure = piece.startX + static_cast<int32_t>(x);
                auto& pointsOfBar = pointsOfArcs[piece.measure->GetIndex()];
                // Here back() is the previous point of the same piece, as each turn adds one; the
                // first has none, and the list may be empty then. Where the arc climbs 3.5 steps
                // between two points, reach grows from 0.25 to 1.25 steps, so that the slices
                // cover the slope.
                const int32_t rise = i == 0 ? 0 : std::abs(height - pointsOfBar.back().height);
                const int32_t reach = HalfThickness + std::max(rise / 2 - GentleRise, 0);
                pointsOfBar.push_back({inMeasure, height, below});
                takeRoom(*piece.measure, inMeasure - step / 2, inMeasure + step / 2, {height + reach, height - reach});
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
            for (const ArcStretch& stretch : FindStretches(*tie, lineOfBar)) {
                const auto third = static_cast<int32_t>(stretch.length / 3);
                const int32_t bend =
                    tie->ArcHeight(staff.GetMeasure(0)->GetRowLineSpacing(), static_cast<int32_t>(stretch.length));
                AddArc(stretch, {CPoint(0, height), CPoint(third, bend), CPoint(third, bend), CPoint(0, height)},
                       tie->IsBelow());
            }
            // It has no slur, so that no slur takes it for its twin. Slurs that start or end at
            // the same chords on its side still keep their distance from it.
            placedArcs.push_back({tie->GetStartNote()->GetStem(), tie->GetEndNote()->GetStem(), tie->IsBelow()});
        }
    }

    /// Returns the height at which a slur begins or ends at the chord: beyond its marks, and the arcs that end there.
    int32_t HeightAtEnd(const CDurationChunk& stem, const CDurationChunk* PlacedArc::*end, bool below) const
    {
        // The member pointer picks the end to compare: an arc counts if it starts where this slur
        // starts, or ends where this one ends. Several such arcs add ArcDistance just once.
        const bool hasArc = std::any_of(placedArcs.begin(), placedArcs.end(),
                                        [&](const PlacedArc& arc) { return arc.below == below && arc.*end == &stem; });
        const int outwards = below ? -1 : 1;
        return FindEdgeUnderSlur(stem, below) + outwards * (SlurDistance + (hasArc ? ArcDistance : 0));
    }

    /// It bends as far as the chords, their accidentals and the shorter arcs under it need.
    void Place(CSlurChunkData& slur)
    {
        const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
        const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
        bool below = SlurLiesBelow(slur, sides);
        // Such a slur gets no points and takes no room here, and the slurs placed later do not see
        // it.
        if (LeadsToOtherStaff(slur, below))
            return;

        // A slur from a grace note goes to the head, past the stem; with a deep chord, to the head that is nearer.
        constexpr int32_t FarthestHead = 5; // steps
        const bool isGrace = first.GetGraceKind() != 0 && last.GetGraceKind() == 0;
        const int32_t grace = first.GetBottomNotePosition();
        // For a grace note at step 8 and a chord from 0 to 6, the bottom head is 8 away but the
        // top head only 2, so the slur goes above. With a chord from 0 to 2 the top head is 6 away
        // as well, and it stays below.
        if (isGrace && below && grace - last.GetBottomNotePosition() > FarthestHead)
            below = grace - last.GetTopNotePosition() > FarthestHead;
        const bool passesStem = isGrace && last.IsStemDown() == below;

        // Some files have a slur several times: it is seen as one.
        const auto twin = std::find_if(placedArcs.begin(), placedArcs.end(), [&](const PlacedArc& arc) {
            return arc.slur != nullptr && arc.start == &first && arc.end == &last && arc.below == below;
        });
        // Only the points are copied. Entering the arc again would take its room twice and give
        // later slurs the same obstacles once more.
        if (twin != placedArcs.end())
            return SetPoints(slur, twin->slur->GetPoints());

        // Where another voice stands between the note and the slur, this passes over both. A small note stays at its
        // own.
        const auto heightAt = [&](const CDurationChunk& stem, const CDurationChunk* PlacedArc::*side) {
            int32_t outermost = HeightAtEnd(stem, side, below);
            for (const CDurationChunk* other : stem.GetVerticalEvent()->CollectVoices()) {
                if (!isGrace && ShowsNotes(*other) && other->IsAllOnOwnStaff())
                    outermost = below ? std::min(outermost, HeightAtEnd(*other, side, below))
                                      : std::max(outermost, HeightAtEnd(*other, side, below));
            }
            return outermost;
        };
        int32_t start = heightAt(first, &PlacedArc::start);
        // Where the stem lies on the slur's side, the end is set two steps off the outermost head
        // and not beyond the chord's edge.
        int32_t end = !passesStem
                          ? heightAt(last, &PlacedArc::end)
                          : (below ? last.GetBottomNotePosition() - 2 : last.GetTopNotePosition() + 2) * HeightOfStep;

        FollowSigns(LiftOfSigns(first, below) - LiftOfSigns(last, below), start, end, below);

        const std::vector<ArcStretch> stretches = FindStretches(slur, lineOfBar);
        const int32_t space = first.GetMeasure()->GetRowLineSpacing();
        const WayOfSlur way = FindWay(slur, stretches[0], below);
        ArcPoints points;
        if (stretches.size() == 1) {
            points = ShapeSlur(way.length, space, below, start, end, way.obstacles, way.signs);
            if (way.length > 2 * space) // A shorter one crosses the line steeply.
                LeaveStaffLine(points, ExtentOfLines(*first.GetMeasure()));
        }
        else {
            // One set of four points serves both lines: HalfOfSlur takes from it the shape of the
            // first stretch and that of the last.
            points = ShapeOverLineEnd(way, FindWay(slur, stretches.back(), below), space, below, start, end);
        }
        SetPoints(slur, points);
        // Entered only after its way was found, or the slur would be an obstacle to itself.
        placedArcs.push_back({&first, &last, below, &slur});
        if (stretches.size() == 1)
            return AddArc(stretches[0], points, below);
        AddArc(stretches[0], HalfOfSlur(points, true, stretches[0].length), below);
        // The lines between the first and the last are not described by the stored points. Their
        // arcs are worked out here for the room they take and for the slurs that follow.
        for (size_t i = 1; i + 1 < stretches.size(); ++i)
            AddArc(stretches[i],
                   MiddleOfSlur(slur, below, *stretches[i].pieces.front().measure, *stretches[i].pieces.back().measure,
                                static_cast<int32_t>(stretches[i].length)),
                   below);
        AddArc(stretches.back(), HalfOfSlur(points, false, stretches.back().length), below);
    }

    static void SetPoints(CSlurChunkData& slur, const ArcPoints& points)
    {
        for (size_t i = 0; i < points.size(); ++i)
            slur.SetPoint(i, points[i]);
    }

    WayOfSlur FindWay(const CSlurChunkData& slur, const ArcStretch& stretch, bool below) const
    {
        return FindWayOfSlur(slur, stretch, [&](const CMeasure& measure, const AddObstacle& add) {
            CollectSlurObstacles(slur, measure, below, add);
            for (const PointOfArc& point : pointsOfArcs[measure.GetIndex()]) {
                if (point.below == below)
                    add(point.x, point.height + (below ? -ArcDistance : ArcDistance));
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

} // namespace

bool SlurLiesBelow(const CSlurChunkData& slur, const SymbolSides& sides)
{
    if (EndsOnOtherStaff(slur))
        return sides.count(&slur) != 0 && sides.at(&slur);
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const bool isShared = SharesMeasure(first) && first.GetGraceKind() == 0;
    const auto told = sides.find(&slur);
    // The side told is dropped only where the first chord shares its bar and the slur would run
    // between the voices, unless a twin takes the other side. The order matters:
    // HasTwinOnOtherSide needs a slur that has been told its side.
    if (told != sides.end() && (!isShared || !LiesBetweenVoices(slur, told->second) || HasTwinOnOtherSide(slur, sides)))
        return told->second;
    if (isShared)
        return HasFreeSideBelow(first);
    // It may lead from a bar that is all its own into one with a lower voice.
    const auto isOverOthers = [](const CDurationChunk* stem) {
        return stem->GetGraceKind() == 0 && SharesMeasure(*stem) && !HasFreeSideBelow(*stem);
    };
    if (first.GetMeasure() != stems.back()->GetMeasure() && std::any_of(stems.begin(), stems.end(), isOverOthers))
        return false;
    // Words weigh more than the test after this one: where both apply, the slur lies above.
    if (SpansWords(slur) || VisitsStaff(slur, true))
        return false;
    if (VisitsStaff(slur, false))
        return true;
    if (const std::optional<bool> guestsBelow = HasGuestsBelow(first); guestsBelow && first.GetGraceKind() == 0)
        return !*guestsBelow;
    // What is left is decided by the stems. A slur from a grace note lies below; another does so
    // only if no stem points down, apart from those of grace notes: up, up, down gives a slur
    // above.
    return first.GetGraceKind() != 0 || std::none_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) {
               return stem->IsStemDown() && stem->GetGraceKind() == 0;
           });
}

namespace {

/// A slur of one voice does not cover the notes that another one has under it, but passes over them all the same. What
/// lies beyond its own notes is on its other side.
void CollectOtherVoices(const CSlurChunkData& slur, const CMeasure& measure, bool below, const AddObstacle& add)
{
    if (slur.GetVoice() == CLongChunkData::AllVoices)
        return;
    const int outwards = below ? -1 : 1;
    // Multiplied by outwards, so that a greater value is further out on either side, and the
    // comparisons need no second form.
    const auto headOf = [&](const CDurationChunk& stem) {
        return outwards * (below ? stem.GetBottomNotePosition() : stem.GetTopNotePosition()) * HeightOfStep;
    };
    const std::vector<CDurationChunk*>& stems = slur.GetCovered();
    const int32_t innerEnd = std::min(headOf(*stems.front()), headOf(*stems.back()));
    const auto isBeyondAll = [&](const CDurationChunk& other) {
        return std::all_of(stems.begin(), stems.end(),
                           [&](const CDurationChunk* stem) { return headOf(*stem) < headOf(other); });
    };
    const CVerticalEventChunk& first = *stems.front()->GetVerticalEvent();
    const CVerticalEventChunk& last = *stems.back()->GetVerticalEvent();
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag != tags::VerticalEvent ||
            (first.GetMeasure() == &measure && chunk->GetPosition() <= first.GetPosition()) ||
            (last.GetMeasure() == &measure && chunk->GetPosition() >= last.GetPosition()))
            continue;
        const auto& event = static_cast<const CVerticalEventChunk&>(*chunk);
        for (int slot = 0; slot < CVerticalEventChunk::VoiceCount; ++slot) {
            const CDurationChunk* other = slot == slur.GetVoice() ? nullptr : event.GetVoiceChunk(slot);
            if (other == nullptr || !ShowsNotes(*other) || !other->IsAllOnOwnStaff())
                continue;
            const int32_t edge = ExtentOf(*other).On(below);
            // Take a slur above whose heads stand at steps 4, 5 and 6. Another voice with its head
            // and edge at 5 is an obstacle; one at 3 lies further in than both ends. One at 8 is
            // beyond every covered head, so the slur passes inside it and it is left out.
            if (outwards * edge > innerEnd && !isBeyondAll(*other))
                add(event.GetLinearX() + HeadWidth(measure.GetRowLineSpacing(), false) / 2,
                    edge + outwards * SlurDistance);
        }
    }
}

} // namespace

void CollectSlurSigns(const CSlurChunkData& slur, const CMeasure& measure,
                      const std::function<void(int32_t, int32_t, Extent)>& add)
{
    const int32_t unit = measure.GetRowLineSpacing();
    const int32_t head = HeadWidth(unit, false);
    for (const auto& chunk : measure.GetChunks()) {
        const int32_t x = chunk->GetLinearX();
        if (chunk->tag == tags::Clef && (chunk->GetPosition() != 0 || !measure.GetSystem().OpensLine())) {
            // Two boxes stand for the outline: the middle third at full height, and the whole
            // width with a sixth of the height taken off at top and bottom. A clef 60 high leaves
            // 10 free at each corner.
            const auto& clef = static_cast<const CClefChunk&>(*chunk);
            const int32_t width = CClefChunk::GetWidth(unit, true);
            const Extent extent = {clef.GetTopPosition() * HeightOfStep, clef.GetBottomPosition() * HeightOfStep};
            add(x + width / 3, x + width * 2 / 3, extent);
            const int32_t corner = (extent.top - extent.bottom) / 6; // They are round.
            add(x, x + width, {extent.top - corner, extent.bottom + corner});
        }
        if (chunk->tag != tags::VerticalEvent)
            continue;
        const auto& event = static_cast<const CVerticalEventChunk&>(*chunk);
        if (slur.IsStartStemEvent(event) || slur.IsEndStemEvent(event))
            continue;
        for (const CDurationChunk* rest : event.CollectVoices()) {
            // The shift and the offset are parts of a head's width, so they are multiplied before
            // the division, or integers would lose the fraction.
            if (rest->tag == tags::Rest && !rest->IsHidden())
                add(x + head * rest->GetShift() / HeadQuarters, x + head * rest->GetHeadOffset() / HeadQuarters,
                    {rest->GetTop(), rest->GetBottom()});
        }
    }
}

void CollectSlurObstacles(const CSlurChunkData& slur, const CMeasure& measure, bool below,
                          const std::function<void(int32_t, int32_t)>& add)
{
    CollectOtherVoices(slur, measure, below, add);
    const int outwards = below ? -1 : 1;
    const int32_t head = HeadWidth(measure.GetRowLineSpacing(), false);
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    for (const CDurationChunk* stem : slur.GetCovered()) {
        if (stem->GetMeasure() != &measure)
            continue;
        const int32_t x = stem->GetVerticalEvent()->GetLinearX();
        if (stem != &first && stem != &last)
            add(x + head / 2, FindEdgeUnderSlur(*stem, below) + outwards * SlurDistance);
        // Accidentals stand before their heads: those of the first chord come before the slur
        // begins, while those of the last one lie under it.
        if (stem == &first || !stem->IsAllOnOwnStaff())
            continue;
        for (const auto& note : static_cast<const CStemChunk*>(stem)->GetNotes()) {
            const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
            // In steps from the note: one at step 4 with an accidental that reaches 3 above gives
            // 7, and SlurSignDistance is added beyond that. For a slur below, reach is negative.
            const int32_t reach = below ? -sign.below : sign.above;
            if (sign.width != 0)
                add(x + FindTipOfAccidental(*note, below, head),
                    (note->GetPosition() + reach) * HeightOfStep + outwards * SlurSignDistance);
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
    // The ends lie two steps beyond the outermost edge. The bend adds three quarters of its own
    // two steps at the middle, so that the arc stands 3.5 steps out there.
    const CPoint end(0, notes.On(below) + outwards * DistanceFromNotes);
    const CPoint control(length / 4, outwards * DistanceFromNotes);
    return {end, control, control, end};
}

// Returns nothing for a slur that stays on one line. Otherwise it shapes the first and last
// stretches from the end heights the slur has now; neither those nor the side are chosen anew.
std::optional<std::array<CPoint, 4>> ShapeSlurOverLineEnd(const CSlurChunkData& slur, bool below,
                                                          const CollectObstacles& collect)
{
    const std::vector<ArcStretch> stretches = FindStretches(slur);
    if (stretches.size() == 1)
        return std::nullopt;
    return ShapeOverLineEnd(FindWayOfSlur(slur, stretches.front(), collect),
                            FindWayOfSlur(slur, stretches.back(), collect),
                            slur.GetCovered().front()->GetMeasure()->GetRowLineSpacing(), below,
                            slur.GetEndHeight(true), slur.GetEndHeight(false));
}

void ForEachPointOfSlurs(const CMeasure& measure, const AddObstacle& function, int pointsInBar)
{
    for (const CLongChunk* shown : measure.GetPieces()) {
        if (shown->GetData().tag != tags::Slur || shown->GetData().IsHidden())
            continue;
        const auto& slur = static_cast<const CSlurChunkData&>(shown->GetData());
        const auto isOwn = [&](bool start) { return IsOwnHeight(CompleteHeight(slur.GetEndHeight(start))); };
        if (!isOwn(true) || !isOwn(false)) // Between two staves there is no height that both of them know.
            continue;
        const std::vector<ArcStretch> stretches = FindStretches(slur);
        for (const ArcStretch& stretch : stretches) {
            // Told by address, so the loop must run over references. Stretches in the middle are
            // left out, as the stored points describe only the two halves.
            const bool isFirst = &stretch == &stretches.front();
            if (!isFirst && &stretch != &stretches.back())
                continue;
            const ArcPoints points =
                stretches.size() == 1 ? slur.GetPoints() : HalfOfSlur(slur.GetPoints(), isFirst, stretch.length);
            for (const ArcPiece& piece : stretch.pieces) {
                // The condition also passes over the pieces in other bars. Both ends are included:
                // with pointsInBar at 4, a piece of 400 gives 0, 100, 200, 300 and 400.
                for (int i = 0; piece.measure == &measure && i <= pointsInBar; ++i) {
                    const double x = piece.length * i / pointsInBar;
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
    // The ties must be turned before the placer runs, as it reads their sides when it enters them
    // as arcs, and the slurs are then fitted around those.
    TurnTiesOutside(staff);
    SlurPlacer(staff, sides, NumberLines(lines, staff.GetMeasures().size()), takeRoom).Run();
}

} // namespace vx
