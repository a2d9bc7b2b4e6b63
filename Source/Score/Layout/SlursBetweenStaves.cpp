/*
 * Shapes the slurs that pass between staves in two phases. Before the staves have places,
 * WithSlursBetweenStaves just widens a chord's extent by a fixed room. Once they have them,
 * BendSlursBetweenStaves makes a SlurBetweenStaves for each such slur, which brings all that the
 * slur meets to heights of its own staff by HeightsOfNeighbours, tries several curves, keeps the
 * cheapest and writes its points back, each end counted from the staff of its note. Where the
 * curve leaves the outer staff, it is reported as a list of PassingSlur.
 */
#include "Score/Layout/SlursBetweenStaves.h"

#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/SlurWay.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <set>
#include <vector>

namespace vx {

namespace {

/// Returns the measure of this one or a neighbour that shows notes with the flag; null when there is none.
const CMeasure* FindShownMeasure(const CMeasure& measure, int32_t staffFlag)
{
    switch (staffFlag) {
    case PositionOnStaffAbove:
        return FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure);
    case PositionOnStaffBelow:
        return FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure);
    // The own staff needs no search, so this case never gives null, while the two neighbours may.
    default:
        return &measure;
    }
}

/// Brings heights on the neighbouring staves to those of the own staff.
class HeightsOfNeighbours
{
public:
    // Finds how far each neighbour lies from the own staff in this line, measured between Y plus
    // height of the two staves. The distance is divided by the staff space of the own staff, so
    // three of its spaces give three times Steps(2).
    HeightsOfNeighbours(const SystemLine& line, const CMeasure& measure)
    {
        const StaffLine* own = line.FindStaffLine(measure.GetStaff());
        const auto stepsTo = [&](const CMeasure* other) {
            const StaffLine* staffLine = other == nullptr ? nullptr : line.FindStaffLine(other->GetStaff());
            // A neighbour that is missing or has no place in this line gets the offset 0, so its
            // heights are read as if it lay on the own staff.
            if (staffLine == nullptr || own == nullptr)
                return 0;
            const int32_t distance =
                line.GetStaffLineY(*own) + own->GetHeight() - line.GetStaffLineY(*staffLine) - staffLine->GetHeight();
            // The product is formed in 64 bits, because a distance times Steps(2) could overflow
            // 32 bits before the division brings it down.
            return static_cast<int32_t>(int64_t{distance} * Steps(2) / own->GetStaffSpace());
        };
        above = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure));
        below = stepsTo(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure));
    }

    // A height carries in its HeightFlags bits the staff it counts from. The difference exchanges
    // this flag for that of the own staff and adds the offset, both in one sum:
    // HeightFromStaffAbove + h becomes HeightFromOwnStaff + above + h. A height that has neither
    // neighbour's flag stays as it is.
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

    // The tips and the outer heads of one chord may count from different staves, so which is
    // highest shows only after each has been brought to the own staff. Hence all four are
    // converted first and compared afterwards. One step beyond the outer notes takes in the edge
    // of their heads.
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
std::vector<SlurObstacle> FindObstaclesBetweenStaves(const CSlurChunkData& slur, const ArcStretch& stretch,
                                                     const HeightsOfNeighbours& heights, bool below)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    // Heights grow upwards, so multiplying a distance by this moves a point away from the notes on
    // either side.
    const int outwards = below ? -1 : 1;
    std::vector<SlurObstacle> obstacles;
    for (const ArcPiece& piece : stretch.pieces) {
        const int32_t head = HeadWidth(piece.measure->GetRowLineSpacing(), false);
        // Turns an x in the bar into one in the stretch. With startX 200 and from 0, a chord at
        // 350 lies at 150.
        const auto add = [&](double x, int32_t height) {
            obstacles.push_back({piece.from + x - piece.startX, static_cast<double>(height)});
        };
        // The event where the slur begins is left out altogether, since the start has a height of
        // its own that clears the chord there.
        for (const CDurationChunk* stem : slur.GetCovered()) {
            if (!IsBetweenEnds(slur, *stem) || stem->GetMeasure() != piece.measure ||
                stem->GetVerticalEvent() == first.GetVerticalEvent())
                continue;
            // One point stands for the chord: the middle of the head if the stem points away from
            // the slur, otherwise the stem, which is at x when it points down and at x + head when
            // it points up.
            const int32_t x = stem->GetVerticalEvent()->GetLinearX();
            // A stem on the side of the slur ends beside its head.
            const double edgeX = stem->IsStemDown() != below ? x + head / 2.0 : below ? x : x + head;
            // At the last event the chord is no obstacle, as the end of the slur is placed from
            // it. Its accidentals still count, because the slur has to pass them before it gets
            // there.
            if (stem->GetVerticalEvent() != last.GetVerticalEvent())
                add(edgeX, heights.ExtentOf(*stem).On(below) + outwards * SlurDistance);
            for (const auto& note : static_cast<const CStemChunk*>(stem)->GetNotes()) {
                const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
                // A width of 0 means that the note shows no accidental. The part of a sign below
                // its note is measured downwards, hence the minus.
                if (sign.width != 0)
                    add(x + FindTipOfAccidental(*note, below, head), heights.ToOwn(note->GetPosition() * HeightOfStep) +
                                                                         Steps(below ? -sign.below : sign.above) +
                                                                         outwards * SlurSignDistance);
            }
        }
    }
    return obstacles;
}

/// Returns the clefs and rests of the staves that the slur leads from and to.
std::vector<SlurSign> FindSignsBetweenStaves(const CSlurChunkData& slur, const ArcStretch& stretch,
                                             const HeightsOfNeighbours& heights)
{
    const int32_t startFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::Start).GetTopNotePosition());
    const int32_t endFlag = StaffFlagOf(slur.GetStemAt(CSlurChunkData::End).GetTopNotePosition());
    std::vector<SlurSign> signs;
    for (const ArcPiece& piece : stretch.pieces) {
        // The set holds a staff once even if both ends stand on it; otherwise its signs would be
        // collected twice.
        for (const int32_t flag : std::set<int32_t>{startFlag, endFlag}) {
            const CMeasure* measure = FindShownMeasure(*piece.measure, flag);
            if (measure == nullptr)
                continue;
            // The heights count from the staff of the measure they were collected from. Here that
            // flag is replaced by the one which the slur's staff uses for it, so that ToOwn can
            // add the right offset.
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

/// A chord that the slur may meet on its way, of whatever voice.
struct ChordOnWay
{
    // The box around the outer heads, one head wide.
    SlurSign heads;
    SlurSign whole; ///< with its stem, as thin as that
    SlurSign beam;  ///< the piece of it beside the stem
};

/// Returns all chords between the ends of the slur, on the staves that it leads from and to.
std::vector<ChordOnWay> FindChordsOnWay(const CSlurChunkData& slur, const ArcStretch& stretch,
                                        const HeightsOfNeighbours& heights)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const CDurationChunk& last = slur.GetStemAt(CSlurChunkData::End);
    std::vector<ChordOnWay> chords;
    const auto add = [&](const ArcPiece& piece, int32_t staffFlag, const CDurationChunk& chord) {
        // Flags are relative to the staff that holds the chord, not to that of the slur. For a
        // chord of a neighbouring measure, a height from its own staff therefore gets the flag of
        // this neighbour before it is converted.
        const auto toOwn = [&](int32_t height) {
            const int32_t from = height & HeightFlags;
            const bool isAtHome = staffFlag == PositionOnOwnStaff || from == HeightFromOwnStaff;
            return isAtHome ? heights.ToOwn(height - HeightFromOwnStaff + staffFlag * HeightOfStep)
                            : height - from + HeightFromOwnStaff; // a guest on the staff of the slur
        };
        // Top and bottom may count from different staves and change places when converted, so they
        // are put in order again.
        const auto extentOf = [&](int32_t top, int32_t bottom) {
            return Extent{std::max(toOwn(top), toOwn(bottom)), std::min(toOwn(top), toOwn(bottom))};
        };
        const int32_t head = HeadWidth(piece.measure->GetRowLineSpacing(), false);
        // The shift counts in parts of a head: a shift of HeadQuarters moves the chord by one
        // whole head width.
        const int32_t left = chord.GetVerticalEvent()->GetLinearX() + head * chord.GetShift() / HeadQuarters;
        const int32_t stem = chord.IsStemDown() ? left : left + head;
        // Without a beam this is 0, and the box of the beam shrinks to a line at the stem. With
        // one it reaches a head width to both sides, and two steps inwards from the tip.
        const int32_t besideStem = chord.HasBeam() ? head : 0;
        const double x = piece.from - piece.startX;
        // The first and last bar are searched as a whole, so chords before the start of the
        // stretch or behind its end turn up as well and are dropped here.
        if (x + left + head <= 0 || x + left >= stretch.length)
            return;
        const Extent heads = extentOf((chord.GetTopNotePosition() + 1) * HeightOfStep,
                                      (chord.GetBottomNotePosition() - 1) * HeightOfStep);
        Extent whole = extentOf(chord.GetTop(), chord.GetBottom());
        whole.Unite(heads);
        chords.push_back(
            {{x + left, x + left + head, static_cast<double>(heads.top), static_cast<double>(heads.bottom)},
             {x + stem - 1, x + stem + 1, static_cast<double>(whole.top), static_cast<double>(whole.bottom)},
             {x + stem - besideStem, x + stem + besideStem,
              static_cast<double>(chord.IsStemDown() ? whole.bottom + Steps(2) : whole.top),
              static_cast<double>(chord.IsStemDown() ? whole.bottom : whole.top - Steps(2))}});
    };
    // The own staff is always searched, even if both ends stand elsewhere, since its measures also
    // hold chords that are drawn on a neighbour.
    const std::set<int32_t> staves = {PositionOnOwnStaff, StaffFlagOf(first.GetTopNotePosition()),
                                      StaffFlagOf(last.GetTopNotePosition())};
    for (const ArcPiece& piece : stretch.pieces) {
        for (const int32_t flag : staves) {
            const CMeasure* measure = FindShownMeasure(*piece.measure, flag);
            if (measure == nullptr)
                continue;
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (const CDurationChunk* chord : event->CollectVoices()) {
                    // Only the two end chords themselves are left out. Other voices at the same
                    // events stay, for a slur may cut through these too.
                    if (chord != &first && chord != &last && ShowsNotes(*chord))
                        add(piece, flag, *chord);
                }
            }
        }
    }
    return chords;
}

/// Tells what the slur takes over the upper one of its staves, or under the lower one. The points count from its own.
void AddPassingSlur(const ArcStretch& stretch, const ArcPoints& points, const HeightsOfNeighbours& heights, bool below,
                    std::vector<PassingSlur>& passing)
{
    // The curve is sampled at 13 places in each bar, both bar ends included.
    constexpr int PointsInBar = 12;
    for (const ArcPiece& piece : stretch.pieces) {
        const CMeasure* neighbour =
            FindShownMeasure(*piece.measure, below ? PositionOnStaffBelow : PositionOnStaffAbove);
        // If there is no further staff on that side, the staff of the slur is itself the outer one
        // and its heights need no conversion.
        const CMeasure& outer = neighbour == nullptr ? *piece.measure : *neighbour;
        const Extent lines = ExtentOfLines(outer);
        // Each sample stands for half a step to either side, so that neighbours meet: a piece 600
        // long is sampled every 50, with 51 / 2 = 25 on each side. Adding 1 keeps the step above
        // zero in very short pieces.
        const auto step = static_cast<int32_t>(piece.length / PointsInBar) + 1;
        for (int i = 0; i <= PointsInBar; ++i) {
            const double x = piece.length * i / PointsInBar;
            const auto own = static_cast<int32_t>(SlurHeightAt(points, stretch.length, piece.from + x));
            const int32_t height = neighbour == nullptr ? own : heights.ToNeighbour(own, below);
            const int32_t inMeasure = piece.startX + static_cast<int32_t>(x);
            // Inside the lines of the outer staff the slur takes no room from anything beyond it,
            // so only samples outside are kept.
            if (below ? height < lines.bottom : height > lines.top)
                passing.push_back({&outer,
                                   outer.PositionOfX(inMeasure - step / 2),
                                   outer.PositionOfX(inMeasure + step / 2),
                                   {height, height}});
        }
    }
}

/// Finds the shape of one slur.
class SlurBetweenStaves
{
public:
    // Heights are taken from the line in which each end stands, as the staves may lie at other
    // distances in the next line. The members are initialised in the order of their declaration,
    // and atStart and atEnd need first and last.
    SlurBetweenStaves(CSlurChunkData& slur, const std::vector<SystemLine*>& lines, const std::vector<int>& lineOfBar)
        : slur(slur), first(slur.GetStemAt(CSlurChunkData::Start)), last(slur.GetStemAt(CSlurChunkData::End)),
          atStart(*lines[LineOfMeasure(lineOfBar, *first.GetMeasure())], *first.GetMeasure()),
          atEnd(*lines[LineOfMeasure(lineOfBar, *last.GetMeasure())], *last.GetMeasure()),
          space(first.GetMeasure()->GetRowLineSpacing())
    {
        const std::vector<ArcStretch> stretches = FindStretches(slur, lineOfBar);
        // A slur has at most two halves, from the first and the last stretch. Lines between these
        // add nothing to its shape.
        halves.push_back({stretches.front(), atStart, FindChordsOnWay(slur, stretches.front(), atStart)});
        if (stretches.size() > 1)
            halves.push_back({stretches.back(), atEnd, FindChordsOnWay(slur, stretches.back(), atEnd)});
    }

    // Chooses the curve, reports what it takes outside and then stores it. The order matters: the
    // passing parts are worked out while all points still count from the own staff.
    void Bend(bool below, bool mayTurn, std::vector<PassingSlur>& passing)
    {
        // This may change below to the other side, and the calls that follow need the side that
        // was really chosen.
        ArcPoints points = FindClearest(below, mayTurn);
        for (const Half& half : halves)
            AddPassingSlur(half.stretch, PointsOf(half, points), half.heights, below, passing);
        // Each end moves with the staff that its note stands on.
        points[CSlurChunkData::Start].y -= atStart.DifferenceOf(first.GetTopNotePosition() * HeightOfStep);
        // Undoes ToOwn for the end: its height gets back the flag of the staff where the note
        // stands, without the distance between the staves.
        points[CSlurChunkData::End].y -= atEnd.DifferenceOf(last.GetTopNotePosition() * HeightOfStep);
        for (size_t i = 0; i < points.size(); ++i)
            slur.SetPoint(i, points[i]);
    }

private:
    /// What one line of music shows of it: all, or the part before or behind the end of the line.
    struct Half
    {
        ArcStretch stretch;
        // Refers to atStart or atEnd of the enclosing object, so a copy of that object would still
        // point into the first one.
        const HeightsOfNeighbours& heights;
        std::vector<ChordOnWay> chords;
    };

    // The half is recognised by its address, so it has to be an element of halves itself, not a
    // copy.
    ArcPoints PointsOf(const Half& half, const ArcPoints& points) const
    {
        return halves.size() == 1 ? points : HalfOfSlur(points, &half == &halves.front(), half.stretch.length);
    }

    /// Beside another voice an end stays at its head: the curve leads away from the stem.
    static int32_t OutlineOf(const CDurationChunk& stem, const HeightsOfNeighbours& heights, bool below)
    {
        // All of this must hold for the end to stay at the head: the stem points to the side of
        // the slur, has no beam, all notes are on the own staff, and another voice sounds there.
        // Otherwise the stem counts as part of the outline.
        const bool passesStem = stem.IsStemDown() == below && !stem.HasBeam() && stem.IsAllOnOwnStaff() &&
                                stem.GetVerticalEvent()->CountVoices(true) > 1;
        const int32_t outerHead = below ? stem.GetBottomNotePosition() - 1 : stem.GetTopNotePosition() + 1;
        return passesStem ? heights.ToOwn(outerHead * HeightOfStep) : heights.ExtentOf(stem).On(below);
    }

    /// The height of an end at its chord, or beyond the other voices that begin there.
    static int32_t HeightOf(const CDurationChunk& stem, const HeightsOfNeighbours& heights, bool below,
                            bool passesOthers)
    {
        // Example above the notes: if the chord reaches 40 and another voice 52, the end lies at
        // 52 + SlurDistance when it passes the others, and at 40 + SlurDistance when it does not.
        int32_t outermost = OutlineOf(stem, heights, below);
        for (const CDurationChunk* other : stem.GetVerticalEvent()->CollectVoices()) {
            if (passesOthers && ShowsNotes(*other))
                outermost = below ? std::min(outermost, OutlineOf(*other, heights, below))
                                  : std::max(outermost, OutlineOf(*other, heights, below));
        }
        return outermost + (below ? -SlurDistance : SlurDistance);
    }

    // Chords of all voices join the signs only on request. Without them the slur heeds just its
    // own notes, clefs and rests.
    WayOfSlur FindWay(const Half& half, bool below, bool passesOthers) const
    {
        WayOfSlur way = {half.stretch.length, FindObstaclesBetweenStaves(slur, half.stretch, half.heights, below),
                         FindSignsBetweenStaves(slur, half.stretch, half.heights)};
        for (size_t i = 0; passesOthers && i < half.chords.size(); ++i) {
            way.signs.push_back(half.chords[i].heads);
            way.signs.push_back(half.chords[i].whole);
        }
        return way;
    }

    // In one line the curve is shaped directly. Over a line end both ways are needed at once,
    // since one set of points has to serve both halves.
    ArcPoints Shape(bool below, int32_t start, int32_t end, bool passesOthers) const
    {
        const WayOfSlur way = FindWay(halves.front(), below, passesOthers);
        return halves.size() == 1
                   ? ShapeSlur(way.length, space, below, start, end, way.obstacles, way.signs)
                   : ShapeOverLineEnd(way, FindWay(halves.back(), below, passesOthers), space, below, start, end);
    }

    // A chord counts once, by the worst that is cut: 2 for its heads, otherwise 1 for stem or
    // beam. Two chords cut in the heads and one in the stem cost 5. The prices are whole numbers,
    // so comparing the sum with 0 is exact.
    double PriceOfCuts(const ArcPoints& points) const
    {
        constexpr double PriceOfHead = 2, PriceOfStem = 1;
        double price = 0;
        for (const Half& half : halves) {
            const ArcPoints shown = PointsOf(half, points);
            for (const ChordOnWay& chord : half.chords) {
                const auto cuts = [&](const SlurSign& sign) { return CrossesSign(shown, half.stretch.length, sign); };
                price += cuts(chord.heads) ? PriceOfHead : cuts(chord.whole) || cuts(chord.beam) ? PriceOfStem : 0;
            }
        }
        return price;
    }

    /// Usually it passes over the voices at its ends, and over its own notes. Where that cuts through other notes, it
    /// also passes over these, begins right at its chord, or lies on the other side if nobody has chosen the first one:
    /// whatever cuts least and stays near its ends.
    ArcPoints FindClearest(bool& below, bool mayTurn) const
    {
        // All prices share one scale with those of the cuts: turning costs as much as one cut
        // stem, losing the chord as much as two cut heads, and ten steps of lift as much as a
        // stem.
        constexpr double PriceOfTurn = 1, PriceOfLoss = 4;
        constexpr double PriceOfLift = 0.1; // for each step between an end and its chord
        constexpr double PriceOfBend = 0.1; // for each step
        // The slur of a note on another staff, when its end is lifted so far, seems to belong to the hand there.
        constexpr int32_t OtherStaff = Steps(12);
        // Kept apart because below is overwritten whenever a candidate wins, while the sides still
        // to be tried must follow from the first one.
        const bool usual = below;
        ArcPoints best;
        double least = std::numeric_limits<double>::max();
        for (const bool turns : {false, true}) {
            if (turns && !mayTurn)
                break;
            const bool side = usual != turns;
            const int32_t startAtChord = HeightOf(first, atStart, side, false);
            const int32_t endAtChord = HeightOf(last, atEnd, side, false);
            for (const bool endsAtChords : {false, true}) {
                const int32_t start = endsAtChords ? startAtChord : HeightOf(first, atStart, side, true);
                const int32_t end = endsAtChords ? endAtChord : HeightOf(last, atEnd, side, true);
                // If no other voice reaches beyond the chords, the ends are the same as in the
                // round before and would only give the same curves again.
                if (endsAtChords && start == HeightOf(first, atStart, side, true) &&
                    end == HeightOf(last, atEnd, side, true))
                    break;
                for (const bool passesOthers : {false, true}) {
                    const ArcPoints points = Shape(side, start, end, passesOthers);
                    const double cuts = PriceOfCuts(points);
                    // Measured on the finished curve, not on the heights asked for, so an end that
                    // was moved while shaping counts too.
                    const int32_t liftOfStart = std::abs(points[CSlurChunkData::Start].y - startAtChord);
                    const int32_t liftOfEnd = std::abs(points[CSlurChunkData::End].y - endAtChord);
                    const int32_t lift = liftOfStart + liftOfEnd;
                    const bool losesChord = (liftOfStart > OtherStaff && !first.IsAllOnOwnStaff()) ||
                                            (liftOfEnd > OtherStaff && !last.IsAllOnOwnStaff());
                    // Only the very first candidate can leave here. It is taken without looking at
                    // lift or bend, and below still has the usual side.
                    if (cuts == 0 && !turns && !endsAtChords && !passesOthers && !losesChord)
                        return points;
                    const int32_t bend = std::max(std::abs(points[CSlurChunkData::FirstControl].y),
                                                  std::abs(points[CSlurChunkData::SecondControl].y));
                    // Example: a turned slur that cuts nothing, with 20 steps of lift and 10 of
                    // bend, costs 1 + 2 + 1 = 4. Lift and bend are heights, hence the division by
                    // HeightOfStep.
                    const double price = cuts + (turns ? PriceOfTurn : 0) + (losesChord ? PriceOfLoss : 0) +
                                         (PriceOfLift * lift + PriceOfBend * bend) / HeightOfStep;
                    // On equal prices the earlier candidate stays, which favours the usual side
                    // and ends beyond the other voices. The first candidate beats the starting
                    // value, so best gets filled.
                    if (price < least) {
                        least = price;
                        best = points;
                        below = side;
                    }
                    // Nothing is cut, so there is no need to try passing over the other chords
                    // with these ends.
                    if (cuts == 0)
                        break;
                }
            }
        }
        return best;
    }

    CSlurChunkData& slur;
    const CDurationChunk& first;
    const CDurationChunk& last;
    const HeightsOfNeighbours atStart, atEnd;
    const int32_t space;
    // One or two entries, filled in the constructor and not changed afterwards; PointsOf relies on
    // their addresses.
    std::vector<Half> halves;
};

} // namespace

// Each slur that fits adds Room on its side, so two of them above the chord raise its top by twice
// Steps(3). A hidden slur adds nothing, nor does one for which the chord is in a voice other than
// those of its ends.
Extent WithSlursBetweenStaves(const CDurationChunk& chunk, Extent extent, const SymbolSides& sides)
{
    constexpr int32_t Room = Steps(3);
    for (const CLongChunkData* spanner : chunk.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const bool mayLeadThere = EndsOnOtherStaff(slur) || VisitsStaff(slur, true) || VisitsStaff(slur, false);
        if (!mayLeadThere || slur.IsHidden() || !IsBetweenEnds(slur, chunk))
            continue;
        // The side has to be known first, since whether a slur leads to another staff is asked for
        // one side.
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
            // A slur that has an entry in sides keeps its side even if it cuts through notes
            // there; only the others may turn.
            if (LeadsToOtherStaff(*slur, below))
                SlurBetweenStaves(*slur, lines, lineOfBar).Bend(below, sides.count(slur) == 0, passing);
        }
    }
    return passing;
}

} // namespace vx
