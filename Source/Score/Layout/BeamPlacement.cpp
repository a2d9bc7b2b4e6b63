#include "Score/Layout/BeamPlacement.h"

#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int32_t RoomOfBeam = Steps(1.5);
constexpr int32_t GapBetweenBeams = Steps(0.5);
constexpr int32_t LeastFreeStem = Steps(3.5); // between the head and the innermost beam

int CountLevels(const CBeamChunkData& beam)
{
    int levels = 0;
    for (const CDurationChunk* stem : beam.GetStems())
        levels = std::max(levels, stem->CountBeamLevels());
    return levels;
}

/// The rests between the stems of a beam clear its innermost line: each gives way by a space at most, and only where no
/// other voice needs that place. Returns how far the beam has to move out for them, when it moves by so much anyway.
int32_t ClearRests(const CBeamChunkData& beam, int32_t lacking)
{
    constexpr int32_t Clearance = Steps(1);
    constexpr int32_t Space = 2; // steps
    const bool down = beam.IsStemDown();
    for (const CDurationChunk* stem : beam.GetStems()) {
        const CDurationChunk* next = beam.NextStem(*stem);
        const CMeasure& measure = *stem->GetMeasure();
        if (next == nullptr || next->GetMeasure() != &measure)
            continue;
        const int levels = std::max(stem->GetBeamLevels(true).right, next->GetBeamLevels(true).left);
        const int32_t thickness = levels * RoomOfBeam + Clearance;
        const int32_t edge = down ? std::max(stem->GetBottom(), next->GetBottom()) + thickness
                                  : std::min(stem->GetTop(), next->GetTop()) - thickness;
        for (CDurationChunk* between = measure.GetNextVoiceChunk(stem, stem->GetVoice());
             between != nullptr && between != next; between = measure.GetNextVoiceChunk(between, stem->GetVoice())) {
            if (between->tag != tags::Rest || between->IsHidden())
                continue;
            const auto findOverlap = [&] { return down ? edge - between->GetBottom() : between->GetTop() - edge; };
            if (findOverlap() > lacking && measure.CountUsedVoices() < 2 && !HasGuests(measure)) {
                auto& rest = static_cast<CRestChunk&>(*between);
                rest.SetPitch(rest.GetPitch() + (down ? Space : -Space));
            }
            lacking = std::max(lacking, findOverlap());
        }
    }
    return lacking;
}

/// Returns how far the beam has to move out to pass the heads of other voices that it would cover, when it moves by so
/// much anyway. It goes no long way for them.
int32_t PassHeads(const CBeamChunkData& beam, int32_t lacking)
{
    constexpr int32_t Room = Steps(1.5); // from the middle of a head
    constexpr int32_t LongestWay = Steps(5);
    const int outwards = beam.IsStemDown() ? -1 : 1;
    std::vector<std::pair<int32_t, const CDurationChunk*>> heads; // by their heights, as seen from the notes
    for (const CDurationChunk* stem : beam.GetStems()) {
        for (const CStemChunk* other : stem->GetVerticalEvent()->CollectStems()) {
            for (const auto& note : other->GetNotes()) {
                if (other->IsStemDown() != beam.IsStemDown() && !other->IsHidden())
                    heads.emplace_back(outwards * note->GetPosition() * HeightOfStep, stem);
            }
        }
    }
    std::sort(heads.begin(), heads.end());
    int32_t needed = lacking;
    for (const auto& [height, stem] : heads) {
        const int32_t outerEdge = outwards * (beam.IsStemDown() ? stem->GetBottom() : stem->GetTop()) + needed;
        const int32_t innerEdge = outerEdge - stem->CountBeamLevels() * RoomOfBeam;
        if (height + Room > innerEdge && height - Room < outerEdge)
            needed += height + Room - innerEdge;
    }
    return needed - lacking <= LongestWay ? needed : lacking;
}

/// Moves the beam out until every stem has room for all its beams, and the rests between them have theirs.
void MoveBeamOut(CBeamChunkData& beam)
{
    const int32_t leastStem = LeastFreeStem + std::max(CountLevels(beam), 2) * RoomOfBeam;
    int32_t lacking = 0;
    for (const CDurationChunk* stem : beam.GetStems()) {
        if (stem->IsStemDown() == beam.IsStemDown())
            lacking = std::max(lacking, leastStem - std::abs(static_cast<const CStemChunk*>(stem)->GetStemLength()));
    }
    lacking = PassHeads(beam, ClearRests(beam, lacking));
    const int32_t shift = beam.IsStemDown() ? -lacking : lacking;
    if (shift != 0)
        beam.SetPitches(beam.GetStartPitch() + shift, beam.GetEndPitch() + shift);
}

// Beams between two staves

bool IsOnTwoStaves(const CDurationChunk& stem)
{
    return StaffFlagOf(stem.GetTopNotePosition()) != StaffFlagOf(stem.GetBottomNotePosition());
}

/// Returns the flags of the staves on which some chords of the beam stand with all their notes.
int32_t FindStaves(const CBeamChunkData& beam)
{
    int32_t staves = 0;
    for (const CDurationChunk* stem : beam.GetStems())
        staves |= IsOnTwoStaves(*stem) ? 0 : StaffFlagOf(stem->GetTopNotePosition());
    return staves;
}

/// Chords that all stand on both staves have their beam over the upper one, or under the lower one.
bool IsBetweenStaves(const CBeamChunkData& beam)
{
    const int32_t staves = FindStaves(beam);
    return beam.GetStems().size() > 1 && !beam.IsOnTablature() &&
           (staves == (PositionOnOwnStaff | PositionOnStaffBelow) ||
            staves == (PositionOnOwnStaff | PositionOnStaffAbove));
}

/// A beam between its own staff and a neighbour, as seen from its own staff.
class BeamBetweenStaves
{
public:
    /// How the heights of the neighbour are measured from the own staff.
    struct Neighbour
    {
        int32_t nearestLine;  ///< the own height of that line of it
        int32_t heightOfLine; ///< the same line, as the neighbour counts
        int32_t reach;        ///< of what stands there beside the beam, as the neighbour counts
        double scale;         ///< of its steps
    };

    explicit BeamBetweenStaves(CBeamChunkData& beam)
        : beam(beam), below((FindStaves(beam) & PositionOnStaffBelow) != 0),
          thickness(std::max(CountLevels(beam), 1) * RoomOfBeam - GapBetweenBeams)
    {}

    bool IsBelow() const { return below; }

    /// As near to the own notes as may be: so the staves get the room that they need.
    void PlaceNearOwnNotes()
    {
        constexpr int32_t LeastFromStaff = Steps(4) + RoomOfBeam;
        const Extent lines = ExtentOfLines(*beam.GetFirstStem()->GetMeasure());
        const int32_t limit = FindLimit(true, nullptr);
        const int32_t fromStaff = lines.On(below) + Outwards() * (LeastFromStaff - thickness / 2);
        Centre((below ? std::min(limit, fromStaff) : std::max(limit, fromStaff)) + Outwards() * thickness / 2);
    }

    /// Halfway between the nearest lines of the two staves, or else where the stems on both sides are long enough.
    void PlaceHalfway(const Neighbour& neighbour)
    {
        const Extent lines = ExtentOfLines(*beam.GetFirstStem()->GetMeasure());
        const int32_t middle = (lines.On(below) + neighbour.nearestLine) / 2;
        const int32_t nearest = FindLimit(true, &neighbour) + Outwards() * thickness / 2;
        const int32_t noteLimit = FindLimit(false, &neighbour);
        const int32_t signLimit = AsSeen(neighbour.reach, neighbour) - Outwards() * GapBetweenSigns;
        const int32_t farthest =
            (below ? std::max(noteLimit, signLimit) : std::min(noteLimit, signLimit)) - Outwards() * thickness / 2;
        const auto [low, high] = std::minmax(nearest, farthest);
        const bool hasRoom = below ? farthest <= nearest : farthest >= nearest;
        Centre(hasRoom ? std::clamp(middle, low, high) : (low + high) / 2);
    }

    /// Over the notes of the upper staff, or under those of the lower one.
    void PlaceBeyond(bool under)
    {
        const int outwards = under ? -1 : 1;
        const int32_t staff = under != below ? PositionOnOwnStaff : below ? PositionOnStaffBelow : PositionOnStaffAbove;
        int32_t height = (StepOf(NotePositionAt(4)) | staff) * HeightOfStep;
        for (const CDurationChunk* stem : beam.GetStems()) {
            const int32_t outermost = under ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
            const int32_t needed = outermost * HeightOfStep + outwards * (LeastFreeStem + thickness + GapBetweenBeams);
            if (StaffFlagOf(outermost) == staff)
                height = under ? std::min(height, needed) : std::max(height, needed);
        }
        beam.SetPitches(height, height);
    }

private:
    int Outwards() const { return below ? -1 : 1; } ///< from the own staff

    /// Returns how near the beams may come to the notes on one of the two staves.
    int32_t FindLimit(bool toOwn, const Neighbour* neighbour) const
    {
        constexpr int32_t DistanceFromPassedHeads = Steps(3);
        const bool fromAbove = below == toOwn;
        std::optional<int32_t> limit;
        for (const CDurationChunk* chunk : beam.GetStems()) {
            const auto& stem = static_cast<const CStemChunk&>(*chunk);
            const int32_t distance = IsOnTwoStaves(stem) ? DistanceFromPassedHeads : LeastFreeStem;
            for (const auto& note : stem.GetNotes()) {
                if ((StaffFlagOf(note->GetPosition()) == PositionOnOwnStaff) != toOwn)
                    continue;
                const int32_t height = StepOf(note->GetPosition()) * HeightOfStep + HeightFromOwnStaff;
                const int32_t seen = toOwn ? height : AsSeen(height, *neighbour);
                const int32_t own = fromAbove ? seen - distance : seen + distance;
                limit = !limit ? own : fromAbove ? std::min(*limit, own) : std::max(*limit, own);
            }
        }
        return *limit;
    }

    static int32_t AsSeen(int32_t height, const Neighbour& neighbour)
    {
        return neighbour.nearestLine + static_cast<int32_t>((height - neighbour.heightOfLine) * neighbour.scale);
    }

    /// The height of a beam is that of its outer edge, as seen from its first notes.
    void Centre(int32_t middle)
    {
        const CDurationChunk& first = *beam.GetFirstStem();
        const bool isOnOwnStaff = StaffFlagOf(first.GetTopNotePosition()) == PositionOnOwnStaff;
        const bool hangs = IsOnTwoStaves(first) ? first.GetSignedLength() <= 0 : isOnOwnStaff == below;
        const int32_t height = middle + (hangs ? -thickness : thickness) / 2;
        beam.SetPitches(height, height);
    }

    CBeamChunkData& beam;
    const bool below; ///< whether it lies under its own staff
    const int32_t thickness;
};

/// Returns how far apart the nearest lines of the two staves will lie, with the spaces that their measures have.
int64_t FindDistance(const SystemLine& line, const StaffLine& first, const StaffLine& second)
{
    const auto [from, to] = std::minmax({line.IndexOfStaffLine(first), line.IndexOfStaffLine(second)});
    int64_t distance = 0;
    for (int i = from; i <= to; ++i) {
        const StaffLine& staffLine = *line.GetStaffLines()[static_cast<size_t>(i)];
        distance += (i == from ? 0 : staffLine.FirstMeasure().GetParam(CMeasure::SpaceAbove)) +
                    (i == to ? 0 : staffLine.FirstMeasure().GetParam(CMeasure::SpaceBelow)) +
                    (i == from || i == to ? 0 : staffLine.GetHeight());
    }
    return distance;
}

/// Calls the function with each measure of the beam, and with the positions of its first and last stem there.
template <class Function>
void ForEachStretch(const CBeamChunkData& beam, Function function)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    for (auto first = stems.begin(), end = first; first != stems.end(); first = end) {
        const CMeasure* measure = (*first)->GetMeasure();
        end = std::find_if(first, stems.end(), [&](const auto* stem) { return stem->GetMeasure() != measure; });
        function(*measure, (*first)->GetPosition(), end[-1]->GetPosition());
    }
}

/// Returns nothing when the line does not show that staff.
std::optional<BeamBetweenStaves::Neighbour> FindNeighbour(const CBeamChunkData& beam, bool below,
                                                          const std::vector<StaffObstacles>& obstacles)
{
    const CMeasure& measure = *beam.GetFirstStem()->GetMeasure();
    const CMeasure* other = FindNeighbourForNotes(measure, below ? &CMeasure::GetNextShownStaffMeasure
                                                                 : &CMeasure::GetPrevShownStaffMeasure);
    const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
    const StaffLine* ownLine = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
    const StaffLine* otherLine = line == nullptr || other == nullptr ? nullptr : line->FindStaffLine(other->GetStaff());
    if (ownLine == nullptr || otherLine == nullptr)
        return {};
    const int64_t distance = FindDistance(*line, *ownLine, *otherLine) * Steps(2) / ownLine->GetStaffSpace();
    const int32_t edge = ExtentOfLines(measure).On(below);
    Extent taken = ExtentOfLines(*other);
    ForEachStretch(beam, [&](const CMeasure& bar, int32_t from, int32_t to) {
        taken.Unite(
            obstacles[other->GetStaff().GetIndex()].Find(*other->GetStaff().GetMeasure(bar.GetIndex()), from, to));
    });
    return BeamBetweenStaves::Neighbour{static_cast<int32_t>(below ? edge - distance : edge + distance),
                                        ExtentOfLines(*other).On(!below), taken.On(!below),
                                        static_cast<double>(otherLine->GetStaffSpace()) / ownLine->GetStaffSpace()};
}

/// Returns whether a beam under these notes would cover the head of a lower voice.
bool CoversLowerVoice(const CBeamChunkData& beam)
{
    constexpr int32_t ReachOfBeam = 8; // steps from the notes
    if (!beam.IsStemDown() || beam.IsGrace() || beam.IsOnTablature())
        return false;
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    return std::any_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) {
        const std::vector<CDurationChunk*> voices = stem->GetVerticalEvent()->CollectVoices();
        return std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* other) {
            const int32_t distance = stem->GetBottomNotePosition() - other->GetTopNotePosition();
            return other != stem && other->HoldsNotes() && !other->IsHidden() && stem->IsAllOnOwnStaff() &&
                   other->IsAllOnOwnStaff() && other->IsStemDown() && distance > 0 && distance <= ReachOfBeam;
        });
    });
}

} // namespace

void PlaceBeams(const CStaff& staff, const SymbolSides& sides)
{
    for (const auto& spanner : staff.GetSpanners()) {
        auto* beam = dynamic_cast<CBeamChunkData*>(spanner.get());
        if (beam == nullptr || beam->GetStems().size() < 2 || beam->IsOnTablature())
            continue;
        const int32_t staves = FindStaves(*beam);
        const auto side = sides.find(beam);
        if (IsBetweenStaves(*beam) && side != sides.end())
            BeamBetweenStaves(*beam).PlaceBeyond(side->second);
        else if (IsBetweenStaves(*beam))
            BeamBetweenStaves(*beam).PlaceNearOwnNotes();
        else if ((staves == PositionOnOwnStaff || staves == 0) && !beam->IsGrace())
            MoveBeamOut(*beam);
    }
}

/// Adds what lies between the stems, as near to the notes as it is at one of them.
void AddBeam(StaffObstacles& obstacles, const CBeamChunkData& beam)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    for (size_t i = 1; i < stems.size(); ++i) {
        const CDurationChunk& left = *stems[i - 1];
        const CDurationChunk& right = *stems[i];
        const bool below = left.IsStemDown();
        if (left.GetMeasure() != right.GetMeasure() || right.IsStemDown() != below)
            continue;
        const int32_t nearest =
            below ? std::max(left.GetBottom(), right.GetBottom()) : std::min(left.GetTop(), right.GetTop());
        obstacles.Add(*left.GetMeasure(), left.GetPosition(), right.GetPosition(), {nearest, nearest});
    }
}

void AddBeams(StaffObstacles& obstacles, const CStaff& staff)
{
    for (const auto& spanner : staff.GetSpanners()) {
        const auto* beam = dynamic_cast<const CBeamChunkData*>(spanner.get());
        if (beam == nullptr || beam->IsOnTablature() || (beam->GetStartPitch() & HeightFlags) != HeightFromOwnStaff)
            continue;
        if (!IsBetweenStaves(*beam)) {
            AddBeam(obstacles, *beam);
            continue;
        }
        ForEachStretch(*beam, [&](const CMeasure& measure, int32_t from, int32_t to) {
            obstacles.Add(measure, from, to, {beam->GetStartPitch(), beam->GetStartPitch()});
        });
    }
}

std::vector<CBeamChunkData*> FindBeamsBetweenStaves(const CSystemManager& manager, const SymbolSides& sides)
{
    std::vector<CBeamChunkData*> beams;
    for (const auto& staff : manager.GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            auto* beam = dynamic_cast<CBeamChunkData*>(spanner.get());
            if (beam != nullptr && IsBetweenStaves(*beam) && sides.count(beam) == 0)
                beams.push_back(beam);
        }
    }
    return beams;
}

void CentreBeamsBetweenStaves(const std::vector<CBeamChunkData*>& beams, const std::vector<StaffObstacles>& obstacles)
{
    for (CBeamChunkData* beam : beams) {
        BeamBetweenStaves between(*beam);
        if (const auto neighbour = FindNeighbour(*beam, between.IsBelow(), obstacles))
            between.PlaceHalfway(*neighbour);
    }
}

std::optional<bool> FindSideOfBothStaves(const CBeamChunkData& beam)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    const bool isOneSided = std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        return stem->IsStemDown() == beam.IsStemDown();
    });
    return isOneSided && IsBetweenStaves(beam) ? std::optional(beam.IsStemDown()) : std::nullopt;
}

void TurnBeamsAwayFromLowerVoices(CEditTransaction& transaction, const CStaff& staff)
{
    for (const auto& spanner : staff.GetSpanners()) {
        auto* beam = dynamic_cast<CBeamChunkData*>(spanner.get());
        if (beam != nullptr && CoversLowerVoice(*beam))
            beam->FlipWithUndo(transaction);
    }
}

void TurnStemOfTremolo(CEditTransaction& transaction, const CLongTremoloChunkData& tremolo)
{
    constexpr int32_t StemLength = 7; // steps
    CStemChunk &first = *tremolo.GetFirstStem(), &second = *tremolo.GetSecondStem();
    const CStemChunk &up = first.IsStemDown() ? second : first, &down = first.IsStemDown() ? first : second;
    if (first.IsStemDown() != second.IsStemDown() &&
        up.GetTopNotePosition() + StemLength > down.GetBottomNotePosition() - StemLength)
        second.FlipStem(transaction);
}

void TurnStemsOfTremolos(CEditTransaction& transaction, const CStaff& staff)
{
    for (const auto& spanner : staff.GetSpanners()) {
        if (spanner->tag == tags::Tremolo && !spanner->IsHidden())
            TurnStemOfTremolo(transaction, static_cast<const CLongTremoloChunkData&>(*spanner));
    }
}

} // namespace vx
