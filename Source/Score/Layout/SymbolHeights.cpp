// The first layout of a part, up and down: from the notes outwards, each symbol goes beyond those before it.

#include "Score/Layout/SymbolHeights.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

namespace {

constexpr int32_t Steps(double count) { return static_cast<int32_t>(count * HeightOfStep); }

constexpr int32_t Gap = Steps(1.5);         // between a symbol and what it stands beyond
constexpr int32_t LeastSpace = Steps(6);    // above and below a staff
constexpr int32_t RoomOfMark = Steps(3);    // an accent or a dot at a chord
constexpr int32_t RoomOfNumber = Steps(4);  // that of a tuplet
constexpr int32_t RoomOfEnding = Steps(12); // above the top line
constexpr int32_t RoomOfBeam = Steps(1.5);

// Layout units, whatever the size of the staff is
constexpr int32_t ChordNameHeight = 1100;
constexpr int32_t FretRowHeight = 480;
constexpr int32_t ChordHalfWidth = 1500;

/// The heights between which something lies.
struct Extent
{
    int32_t top;
    int32_t bottom;

    int32_t On(bool below) const { return below ? bottom : top; }
    void Unite(Extent other) { *this = {std::max(top, other.top), std::min(bottom, other.bottom)}; }
};

/// How far a sign reaches from its height.
struct Sign
{
    RecordTag tag;
    int32_t above;
    int32_t below;
    int width; ///< In staff spaces.
};

constexpr Sign DynamicSign = {tags::Dynamic, Steps(3), Steps(1.5), 3};
constexpr Sign HairpinSign = {tags::Hairpin, Steps(2), Steps(2), 0};
constexpr Sign PedalSign = {tags::Pedal, Steps(3.5), Steps(1), 3};
constexpr Sign TempoSigns[] = {{tags::TempoMark, Steps(6), Steps(1), 9}, {tags::TempoSymbol, Steps(4), Steps(2), 9}};

bool IsOnOwnStaff(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

Extent ExtentOfLines(const CMeasure& measure)
{
    const int32_t bottom = (PositionOnOwnStaff + measure.GetTopLinePosition()) * HeightOfStep;
    return {bottom + Steps(2 * (measure.GetLineCount() - 1)), bottom};
}

/// With its stem and its marks. What lies on another staff counts as reaching to the middle line.
Extent ExtentOf(const CDurationChunk& chunk)
{
    const auto own = [](int32_t height) { return IsOnOwnStaff(height) ? height : HeightAt(4); };
    Extent extent = {own(std::max(chunk.GetTop(), (chunk.GetTopNotePosition() + 1) * HeightOfStep)),
                     own(std::min(chunk.GetBottom(), (chunk.GetBottomNotePosition() - 1) * HeightOfStep))};
    if (const auto* stem = dynamic_cast<const CStemChunk*>(&chunk)) {
        extent.top += stem->GetArticulations().HasMarkAbove() ? RoomOfMark : 0;
        extent.bottom -= stem->GetArticulations().HasMarkBelow() ? RoomOfMark : 0;
    }
    return extent;
}

bool SharesMeasure(const CDurationChunk& chunk)
{
    for (const CVerticalEventChunk* event : chunk.GetMeasure()->CollectVerticalEvents()) {
        for (const CDurationChunk* other : event->CollectVoices()) {
            if (other->GetVoice() != chunk.GetVoice() && !other->IsHidden() && other->IsAllOnOwnStaff())
                return true;
        }
    }
    return false;
}

// Beams

/// One between two staves is level. Others move out until every stem has room for all its beams.
void PlaceBeam(CBeamChunkData& beam)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    if (stems.size() < 2 || beam.IsOnTablature())
        return;
    int levels = 0;
    Extent own = {HeightAt(4), HeightAt(4)};
    int32_t staves = 0;
    for (const CDurationChunk* stem : stems) {
        levels = std::max(levels, stem->CountBeamLevels());
        staves |= StaffFlagOf(stem->GetTopNotePosition()) | StaffFlagOf(stem->GetBottomNotePosition());
        if (stem->IsAllOnOwnStaff())
            own.Unite({stem->GetTopNotePosition() * HeightOfStep, stem->GetBottomNotePosition() * HeightOfStep});
    }
    const int32_t leastStem = Steps(3.5) + std::max(levels, 2) * RoomOfBeam;
    if (staves == (PositionOnOwnStaff | PositionOnStaffBelow) ||
        staves == (PositionOnOwnStaff | PositionOnStaffAbove)) {
        const int32_t height = (staves & PositionOnStaffBelow) != 0 ? std::min(own.bottom - leastStem, HeightAt(-4))
                                                                    : std::max(own.top + leastStem, HeightAt(12));
        return beam.SetPitches(height, height);
    }
    if (staves != PositionOnOwnStaff || beam.IsGrace())
        return;
    int32_t lacking = 0;
    for (const CDurationChunk* stem : stems) {
        if (stem->IsStemDown() == beam.IsStemDown())
            lacking = std::max(lacking, leastStem - std::abs(static_cast<const CStemChunk*>(stem)->GetStemLength()));
    }
    const int32_t shift = beam.IsStemDown() ? -lacking : lacking;
    if (shift != 0)
        beam.SetPitches(beam.GetStartPitch() + shift, beam.GetEndPitch() + shift);
}

// All that stands around one staff

class StaffSurroundings
{
public:
    StaffSurroundings(CEditTransaction& transaction, CStaff& staff, const SlurSides& slurSides)
        : transaction(transaction), staff(staff), slurSides(slurSides), obstacles(staff.GetMeasures().size()),
          sung(obstacles.size()), pointsOfArcs(obstacles.size())
    {}

    void Place(const std::vector<SystemLine*>& systemLines)
    {
        std::vector<const StaffLine*> lines;
        for (const SystemLine* systemLine : systemLines) {
            if (const StaffLine* line = systemLine->FindStaffLine(staff)) {
                lines.push_back(line);
                std::fill_n(sung.begin() + line->FirstMeasure().GetIndex(), line->GetMeasures().size(),
                            line->HasLyricLines());
            }
        }
        PlaceSymbols();
        for (const StaffLine* line : lines)
            PlaceLine(*line);
    }

private:
    /// Lyrics have the room below the staff, so the signs for the singer stand above.
    bool IsSung(const CMeasure& measure) const { return sung[measure.GetIndex()]; }

    void PlaceSymbols()
    {
        for (const CMeasure* measure : staff.GetMeasures())
            AddNotes(*measure);
        PlaceSlurs();
        ForEachSpanner<CTupletChunkData>([&](CTupletChunkData& tuplet) { PlaceTuplet(tuplet); });

        PlaceDynamics();
    }

    /// What is placed here has one height for the whole line.
    void PlaceLine(const StaffLine& line)
    {
        PlacePedals(line);
        PlaceChordSymbols(line);
        for (const CMeasure* measure : line.GetMeasures()) {
            for (const Sign& sign : TempoSigns)
                PlaceSigns(*measure, sign, false);
        }
        PlaceLyrics(line);
        SetSpaces(line);
    }

    struct Obstacle
    {
        int32_t from; ///< Positions.
        int32_t to;
        Extent extent;
    };

    template <class Spanner, class Function>
    void ForEachSpanner(Function function)
    {
        for (const auto& spanner : staff.GetSpanners()) {
            auto* wanted = dynamic_cast<Spanner*>(spanner.get());
            if (wanted != nullptr && !wanted->IsHidden() && !wanted->GetCovered().empty())
                function(*wanted);
        }
    }

    static int32_t AsPositions(const CMeasure& measure, int32_t length)
    {
        return static_cast<int32_t>(int64_t{length} * MeasureWidth / measure.GetContentWidth());
    }
    static int32_t AsHeight(const StaffLine& line, int32_t length) { return length * Steps(2) / line.GetStaffSpace(); }

    // What is taken

    void Add(const CMeasure& measure, int32_t from, int32_t to, Extent extent)
    {
        obstacles[measure.GetIndex()].push_back({from, to, extent});
    }

    Extent Find(const CMeasure& measure, int32_t from = INT32_MIN, int32_t to = INT32_MAX) const
    {
        Extent found = ExtentOfLines(measure);
        for (const Obstacle& obstacle : obstacles[measure.GetIndex()]) {
            if (obstacle.from <= to && from <= obstacle.to)
                found.Unite(obstacle.extent);
        }
        return found;
    }

    Extent Find(const StaffLine& line) const
    {
        Extent found = ExtentOfLines(line.FirstMeasure());
        for (const CMeasure* measure : line.GetMeasures())
            found.Unite(Find(*measure));
        return found;
    }

    template <class Function>
    static void ForEachStretch(const CLongChunkData& spanner, Function function)
    {
        for (const auto& piece : spanner.GetPieces())
            function(*piece->GetMeasure(), piece->IsFirstPiece() ? spanner.GetStartMarker()->GetPosition() : 0,
                     piece->IsLastPiece() ? spanner.GetEndMarker()->GetPosition() : MeasureWidth);
    }

    Extent Find(const CLongChunkData& spanner) const
    {
        Extent found = {0, INT32_MAX};
        ForEachStretch(
            spanner, [&](const CMeasure& measure, int32_t from, int32_t to) { found.Unite(Find(measure, from, to)); });
        return found;
    }

    void Add(const CLongChunkData& spanner, Extent extent)
    {
        ForEachStretch(spanner,
                       [&](const CMeasure& measure, int32_t from, int32_t to) { Add(measure, from, to, extent); });
    }

    void AddNotes(const CMeasure& measure)
    {
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (const CDurationChunk* chunk : event->CollectVoices()) {
                if (!chunk->IsHidden())
                    Add(measure, event->GetPosition(), event->GetPosition() + measure.GetLayoutClearance(),
                        ExtentOf(*chunk));
            }
        }
    }

    // Spanners

    /// Alone on its staff it lies at the heads, among other voices at the stems.
    bool LiesBelow(const CSlurChunkData& slur) const
    {
        if (const auto told = slurSides.find(&slur); told != slurSides.end())
            return told->second;
        const std::vector<CDurationChunk*>& stems = slur.GetCovered();
        if (SharesMeasure(*stems.front()) && stems.front()->GetGraceKind() == 0)
            return stems.front()->IsStemDown();
        return stems.front()->GetGraceKind() != 0 ||
               std::none_of(stems.begin(), stems.end(),
                            [](const CDurationChunk* stem) { return stem->IsStemDown() && stem->GetGraceKind() == 0; });
    }

    void PlaceCrossStaffSlur(CSlurChunkData& slur, bool below)
    {
        constexpr int32_t SlightBend = Steps(3);
        slur.PlaceSlur(transaction, below);
        const CPoint control(slur.GetTotalLength() / 4, below ? -SlightBend : SlightBend);
        slur.SetPoint(CSlurChunkData::FirstControl, control);
        slur.SetPoint(CSlurChunkData::SecondControl, control);
    }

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

    /// At its quarters; the middle height is that of its highest stretch.
    void AddArc(const CLongChunkData& arc, const PlacedArc& placed, int32_t start, int32_t middle, int32_t end)
    {
        placedArcs.push_back(placed);
        for (const int quarter : {1, 2, 3}) {
            const int32_t x = arc.GetTotalLength() / 4 * quarter;
            const int32_t height = quarter == 2 ? middle : (3 * middle + (quarter == 1 ? start : end)) / 4;
            for (const auto& piece : arc.GetPieces()) {
                const CLongChunk::Extent& stretch = piece->GetExtent();
                const int32_t inPiece = x - stretch.lengthBefore;
                if (inPiece >= 0 && inPiece < stretch.endX - stretch.startX)
                    pointsOfArcs[piece->GetMeasure()->GetIndex()].push_back(
                        {stretch.startX + inPiece, height, placed.below});
            }
        }
    }

    void AddTies()
    {
        for (const auto& spanner : staff.GetSpanners()) {
            const auto* tie = dynamic_cast<const CTieChunkData*>(spanner.get());
            if (tie == nullptr || tie->IsHidden() || !tie->IsComplete())
                continue;
            const int32_t height = tie->GetStartNote()->GetPosition() * HeightOfStep;
            const int32_t bend = tie->ArcHeight(staff.GetMeasure(0)->GetRowLineSpacing(), tie->GetTotalLength());
            AddArc(*tie, {tie->GetStartNote()->GetStem(), tie->GetEndNote()->GetStem(), tie->IsBelow()}, height,
                   height + (tie->IsBelow() ? -Steps(1) : Steps(1)) + bend * 3 / 4, height);
        }
    }

    /// It bends as far as the chords and the shorter arcs under it need.
    void PlaceSlur(CSlurChunkData& slur)
    {
        constexpr int32_t Distance = Steps(1.25);
        constexpr int32_t DistanceOfArcs = Steps(1);
        const std::vector<CDurationChunk*>& stems = slur.GetCovered();
        bool below = LiesBelow(slur);
        if (!stems.front()->IsAllOnOwnStaff() || !stems.back()->IsAllOnOwnStaff())
            return PlaceCrossStaffSlur(slur, below);

        // A slur from a grace note goes to the head, past the stem; with a deep chord, to the head that is nearer.
        constexpr int32_t FarthestHead = 5; // steps
        const bool isGrace = stems.front()->GetGraceKind() != 0 && stems.back()->GetGraceKind() == 0;
        const int32_t grace = stems.front()->GetBottomNotePosition();
        if (isGrace && below && grace - stems.back()->GetBottomNotePosition() > FarthestHead)
            below = grace - stems.back()->GetTopNotePosition() > FarthestHead;
        const bool passesStem = isGrace && stems.back()->IsStemDown() == below;

        const int outwards = below ? -1 : 1;
        const auto reachOf = [&](const CDurationChunk* stem) {
            return ExtentOf(*stem).On(below) + outwards * Distance;
        };
        const auto isAt = [&](const CDurationChunk* PlacedArc::*end, const CDurationChunk* stem) {
            return std::any_of(placedArcs.begin(), placedArcs.end(),
                               [&](const PlacedArc& arc) { return arc.below == below && arc.*end == stem; });
        };
        const int32_t start =
            reachOf(stems.front()) + (isAt(&PlacedArc::start, stems.front()) ? outwards * DistanceOfArcs : 0);
        const int32_t end =
            !passesStem ? reachOf(stems.back()) + (isAt(&PlacedArc::end, stems.back()) ? outwards * DistanceOfArcs : 0)
                        : (below ? stems.back()->GetBottomNotePosition() - 2 : stems.back()->GetTopNotePosition() + 2) *
                              HeightOfStep;

        std::vector<SlurObstacle> obstacles;
        for (const auto& piece : slur.GetPieces()) {
            const CLongChunk::Extent& stretch = piece->GetExtent();
            const auto add = [&](int32_t x, int32_t height) {
                obstacles.push_back(
                    {static_cast<double>(stretch.lengthBefore + x - stretch.startX), static_cast<double>(height)});
            };
            for (const CDurationChunk* stem : stems) {
                if (stem->GetMeasure() == piece->GetMeasure() && stem != stems.front() && stem != stems.back())
                    add(stem->GetVerticalEvent()->GetLinearX(), reachOf(stem));
            }
            for (const PointOfArc& point : pointsOfArcs[piece->GetMeasure()->GetIndex()]) {
                if (point.below == below && point.x > stretch.startX && point.x < stretch.endX)
                    add(point.x, point.height + outwards * DistanceOfArcs);
            }
        }
        const std::array<CPoint, 4> points = ShapeSlur(
            slur.GetTotalLength(), stems.front()->GetMeasure()->GetRowLineSpacing(), below, start, end, obstacles);
        for (size_t i = 0; i < points.size(); ++i)
            slur.SetPoint(i, points[i]);
        const int32_t middle = (points[0].y + points[3].y) / 2 + (points[1].y + points[2].y) * 3 / 8;
        const auto [bottom, top] = std::minmax({points[0].y, middle, points[3].y});
        Add(slur, {top, bottom});
        AddArc(slur, {stems.front(), stems.back(), below}, points[0].y, middle, points[3].y);
    }

    /// The shorter ones first: the others go over them.
    void PlaceSlurs()
    {
        AddTies();
        std::vector<CSlurChunkData*> slurs;
        ForEachSpanner<CSlurChunkData>([&](CSlurChunkData& slur) { slurs.push_back(&slur); });
        std::stable_sort(slurs.begin(), slurs.end(), [](const CSlurChunkData* a, const CSlurChunkData* b) {
            return a->GetCovered().size() < b->GetCovered().size();
        });
        for (CSlurChunkData* slur : slurs)
            PlaceSlur(*slur);
    }

    /// On the side of its stems.
    void PlaceTuplet(CTupletChunkData& tuplet)
    {
        int downwards = 0;
        for (const CDurationChunk* chunk : tuplet.GetCovered())
            downwards += !chunk->HoldsNotes() ? 0 : chunk->IsStemDown() ? 1 : -1;
        const bool below = downwards > 0 && !IsSung(*tuplet.GetCovered().front()->GetMeasure());
        const int32_t outwards = below ? -1 : 1;
        const int32_t height = Find(tuplet).On(below) + outwards * Steps(2.5);
        tuplet.SetParam(CTupletChunkData::StartHeight, height);
        tuplet.SetParam(CTupletChunkData::EndHeight, height);
        const auto [bottom, top] = std::minmax({height, height + outwards * RoomOfNumber});
        Add(tuplet, {top, bottom});
    }

    static bool IsDynamicLine(const CLongChunkData& spanner)
    {
        return spanner.tag == tags::Hairpin || spanner.tag == tags::Crescendo;
    }

    /// A dynamic mark, or else a hairpin or the word for one.
    struct DynamicPlace
    {
        CMeasureSimplePosChunk* mark;
        CLongChunkData* hairpin;
        int64_t from; ///< Positions, counted from the first bar.
        int64_t to;   ///< with the room in which another one is its neighbour
        int32_t height;
        bool below;
    };

    static int64_t FromStart(const CMeasure& measure, int32_t position)
    {
        return int64_t{measure.GetIndex()} * MeasureWidth + position;
    }

    /// A hairpin has room for the marks at its ends. Others stand beyond it.
    bool IsInsideHairpin(const CMeasureChunk& mark) const
    {
        constexpr int32_t RoomAtEnds = 2; // staff spaces
        const CMeasure& measure = *mark.GetMeasure();
        const int64_t place = FromStart(measure, mark.GetPosition());
        const int32_t room = AsPositions(measure, RoomAtEnds * measure.GetRowLineSpacing());
        return std::any_of(staff.GetSpanners().begin(), staff.GetSpanners().end(), [&](const auto& spanner) {
            if (!IsDynamicLine(*spanner) || spanner->GetPieces().empty())
                return false;
            const CLongChunkEnd &start = *spanner->GetStartMarker(), &end = *spanner->GetEndMarker();
            return place >= FromStart(*start.GetMeasure(), start.GetPosition()) + room &&
                   place <= FromStart(*end.GetMeasure(), end.GetPosition()) - room;
        });
    }

    std::vector<DynamicPlace> CollectDynamics() const
    {
        constexpr int32_t Near = 8; // staff spaces
        const auto endOf = [](const CMeasure& measure, int32_t position) {
            return FromStart(measure, position + AsPositions(measure, Near * measure.GetRowLineSpacing()));
        };
        std::vector<DynamicPlace> places;
        for (const auto& spanner : staff.GetSpanners()) {
            if (!IsDynamicLine(*spanner) || spanner->GetPieces().empty())
                continue;
            const CMeasure& first = *spanner->GetFirstPiece()->GetMeasure();
            const bool below = !IsSung(first);
            places.push_back({nullptr, spanner.get(), FromStart(first, spanner->GetStartMarker()->GetPosition()),
                              endOf(*spanner->GetLastPiece()->GetMeasure(), spanner->GetEndMarker()->GetPosition()),
                              HeightBeyond(Find(*spanner), HairpinSign, below), below});
        }
        for (const CMeasure* measure : staff.GetMeasures()) {
            const bool below = !IsSung(*measure);
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag != DynamicSign.tag || IsInsideHairpin(*chunk))
                    continue;
                const auto [from, to] = ReachOfSign(*measure, *chunk, DynamicSign);
                places.push_back({static_cast<CMeasureSimplePosChunk*>(chunk.get()), nullptr, FromStart(*measure, from),
                                  endOf(*measure, to), HeightBeyond(Find(*measure, from, to), DynamicSign, below),
                                  below});
            }
        }
        std::stable_sort(places.begin(), places.end(),
                         [](const DynamicPlace& a, const DynamicPlace& b) { return a.from < b.from; });
        return places;
    }

    /// A hairpin and the marks at its ends have one height, as far out as any of them needs.
    void PlaceDynamics()
    {
        constexpr int32_t FarthestMove = Steps(8);
        std::vector<DynamicPlace> places = CollectDynamics();
        for (auto first = places.begin(), end = first; first != places.end(); first = end) {
            int32_t height = first->height;
            int64_t reach = first->to;
            bool hasHairpin = false;
            const auto goesOn = [&] {
                return end->below == first->below && end->from <= reach &&
                       std::abs(end->height - height) <= FarthestMove;
            };
            for (end = first; end == first || (end != places.end() && goesOn()); ++end) {
                reach = std::max(reach, end->to);
                height = first->below ? std::min(height, end->height) : std::max(height, end->height);
                hasHairpin |= end->hairpin != nullptr;
            }
            for (auto place = first; place != end; ++place)
                PlaceDynamic(*place, hasHairpin ? height : place->height);
        }
        for (const CMeasure* measure : staff.GetMeasures())
            for (const auto& chunk : measure->GetChunks())
                if (chunk->tag == DynamicSign.tag && IsInsideHairpin(*chunk))
                    PlaceSign(*measure, *chunk, DynamicSign, !IsSung(*measure));
    }

    void PlaceDynamic(const DynamicPlace& place, int32_t height)
    {
        if (place.hairpin != nullptr) {
            place.hairpin->SetBasePitch(height);
            place.hairpin->SetProperty(CHairpinChunkData::Opening, Steps(1.25));
            return Add(*place.hairpin, {height + HairpinSign.above, height - HairpinSign.below});
        }
        place.mark->SetPitch(height);
        const CMeasure& measure = *place.mark->GetMeasure();
        const auto [from, to] = ReachOfSign(measure, *place.mark, DynamicSign);
        Add(measure, from, to, {height + DynamicSign.above, height - DynamicSign.below});
    }

    static int32_t HeightBeyond(Extent taken, const Sign& sign, bool below)
    {
        return below ? taken.bottom - Gap - sign.above : taken.top + Gap + sign.below;
    }

    // Signs

    static std::pair<int32_t, int32_t> ReachOfSign(const CMeasure& measure, const CMeasureChunk& chunk,
                                                   const Sign& sign)
    {
        const int32_t from = chunk.GetPosition() - measure.GetLayoutClearance() / 2;
        return {from, from + AsPositions(measure, sign.width * measure.GetRowLineSpacing())};
    }

    void PlaceSigns(const CMeasure& measure, const Sign& sign, bool below)
    {
        for (const auto& chunk : measure.GetChunks())
            if (chunk->tag == sign.tag)
                PlaceSign(measure, *chunk, sign, below);
    }

    void PlaceSign(const CMeasure& measure, CMeasureChunk& chunk, const Sign& sign, bool below)
    {
        const auto [from, to] = ReachOfSign(measure, chunk, sign);
        const int32_t height = HeightBeyond(Find(measure, from, to), sign, below);
        static_cast<CMeasureSimplePosChunk&>(chunk).SetPitch(height);
        Add(measure, from, to, {height + sign.above, height - sign.below});
    }

    void PlacePedals(const StaffLine& line)
    {
        const int32_t height = HeightBeyond(Find(line), PedalSign, true);
        for (CMeasureChunk* pedal = nullptr; (pedal = line.FirstChunk(pedal, tags::Pedal)) != nullptr;) {
            static_cast<CMeasureSimplePosChunk*>(pedal)->SetPitch(height);
            Add(*pedal->GetMeasure(), 0, 0, {height, height - PedalSign.below});
        }
    }

    void PlaceChordSymbols(const StaffLine& line)
    {
        const int32_t height = std::max(Find(line).top + Gap, ExtentOfLines(line.FirstMeasure()).top + Steps(3));
        for (CMeasureChunk* chunk = nullptr; (chunk = line.FirstChunk(chunk, tags::GuitarChord)) != nullptr;) {
            auto& symbol = static_cast<CGuitarChordChunk&>(*chunk);
            const CMeasure& measure = *symbol.GetMeasure();
            const int32_t reach = AsPositions(measure, ChordHalfWidth);
            symbol.SetPitch(height);
            Add(measure, symbol.GetPosition() - reach, symbol.GetPosition() + reach,
                {TopOfChordSymbol(line, symbol), height});
        }
    }

    static int32_t TopOfChordSymbol(const StaffLine& line, const CGuitarChordChunk& symbol)
    {
        return symbol.GetPitch() + AsHeight(line, ChordNameHeight + symbol.GetChord().GetRowCount() * FretRowHeight);
    }

    void PlaceLyrics(const StaffLine& line)
    {
        const int verses = line.MaxLyricLineCount();
        if (verses == 0)
            return;
        const tagETextStyle& style = staff.GetPart().GetScore()->textStyles.GetStyle(CETextStyleMgr::LyricStyle);
        const int32_t verseHeight = AsHeight(line, CTextDataDrawer::GetLinePitch(style, 100));
        const int32_t top = std::min(Find(line).bottom - Steps(0.5), HeightAt(-2));
        for (CMeasure* measure : line.GetMeasures()) // Each verse raises all of them by an eighth of its height.
            measure->SetParam(CMeasure::BasePosition, top - verses * verseHeight / 8);
        Add(line.FirstMeasure(), 0, 0, {top, top - verses * verseHeight});
    }

    void SetSpaces(const StaffLine& line)
    {
        const Extent lines = ExtentOfLines(line.FirstMeasure());
        Extent taken = Find(line);
        // Endings stand over the chord symbols, and their numbers over the notes.
        const auto* symbol = static_cast<const CGuitarChordChunk*>(line.FirstChunk(nullptr, tags::GuitarChord));
        const int32_t underEndings = symbol == nullptr ? lines.top : TopOfChordSymbol(line, *symbol);
        for (const CMeasure* measure : line.GetMeasures()) {
            if (staff.GetIndex() == 0 && measure->GetSystem().GetStartBarline()->GetStartingEndings() != 0)
                taken.top = std::max(taken.top, std::max(underEndings, Find(*measure).top - Steps(2)) + RoomOfEnding);
        }
        const auto asLength = [&](int32_t height) {
            return static_cast<int32_t>(int64_t{std::max(height + Gap, LeastSpace)} * line.GetStaffSpace() / Steps(2));
        };
        for (CMeasure* measure : line.GetMeasures()) {
            measure->SetParam(CMeasure::SpaceAbove, std::min(asLength(taken.top - lines.top), int32_t{INT16_MAX}));
            measure->SetParam(CMeasure::SpaceBelow,
                              std::min(asLength(lines.bottom - taken.bottom), int32_t{INT16_MAX}));
        }
    }

    CEditTransaction& transaction;
    CStaff& staff;
    const SlurSides& slurSides;
    std::vector<std::vector<Obstacle>> obstacles; ///< By bar.
    std::vector<bool> sung;                       ///< By bar: whether its line has lyrics.
    std::vector<PlacedArc> placedArcs;
    std::vector<std::vector<PointOfArc>> pointsOfArcs; ///< By bar.
};

} // namespace

void PlaceSymbolHeights(CEditTransaction& transaction, CPart& part, const SlurSides& slurSides)
{
    CSystemManager& manager = part.GetSystemManager();
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves()) {
            for (const auto& spanner : staff->GetSpanners()) {
                if (spanner->tag == tags::Beam)
                    PlaceBeam(static_cast<CBeamChunkData&>(*spanner));
            }
        }
    }
    const std::vector<SystemLine*> lines = part.CollectLines();
    for (const auto& staff : manager.GetStaves())
        StaffSurroundings(transaction, *staff, slurSides).Place(lines);
    // Systems stand further apart than their staves.
    for (const auto& bar : manager.GetSystems()) {
        if (manager.GetStaffCount() > 1 && bar->GetParam(CSystem::LineSpacing) == 0)
            bar->SetParam(CSystem::LineSpacing, bar->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    }
}

} // namespace vx
