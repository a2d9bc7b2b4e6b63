// The first layout of a part, up and down: from the notes outwards, each symbol goes beyond those before it.

#include "Score/Layout/SymbolHeights.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/DynamicsPlacement.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Layout/WordsAndLines.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int32_t LeastSpace = Steps(6);    // above and below a staff
constexpr int32_t RoomOfNumber = Steps(4);  // that of a tuplet
constexpr int32_t RoomOfEnding = Steps(12); // above the top line
constexpr int32_t TopOfEnding = Steps(8);   // of its bracket, above what stands under it
constexpr int32_t GapOverLyrics = Steps(1.25);

// Layout units, whatever the size of the staff is
constexpr int32_t ChordNameHeight = 1100;
constexpr int32_t FretRowHeight = 480;
constexpr int32_t ChordHalfWidth = 1500;

constexpr Sign PedalSign = {tags::Pedal, Steps(3.5), Steps(1), 3};
constexpr Sign TempoSigns[] = {{tags::TempoMark, Steps(6), Steps(1), 9}, {tags::TempoSymbol, Steps(4), Steps(2), 9}};

// Stems

/// Notes far from the staff get stems that reach its middle line.
void PlaceStems(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CStemChunk* stem : event->CollectStems()) {
            const int32_t nearest = stem->IsStemDown() ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
            const int32_t toMiddle = (NotePositionAt(4) - nearest) * HeightOfStep * (stem->IsStemDown() ? -1 : 1);
            const bool reachesIn = stem->GetGraceKind() == 0 && stem->IsAllOnOwnStaff();
            const int32_t usual = std::max(stem->GetUsualLength(), reachesIn ? toMiddle : 0);
            const int32_t length = stem->IsStemDown() ? -usual : usual;
            const bool standsAlone = stem->ShowsFlag() || stem->GetDurationCode() == duration::Quarter ||
                                     stem->GetDurationCode() == duration::Half;
            if (standsAlone && length != stem->GetStoredLength())
                stem->SetStemLength(length);
        }
    }
}

void PutMarksAtEnd(CStemChunk& stem)
{
    const StemArticulations& marks = stem.GetArticulations();
    if (stem.IsStemDown() ? marks.HasMarkAbove() : marks.HasMarkBelow())
        stem.SetArticulations(marks.Turned(!stem.IsStemDown()));
}

/// Between two voices there is no room for marks: they stand at the end of the stem, and so do all others of its beam.
void TurnMarksOutside(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> voices = event->CollectVoices();
        for (CStemChunk* stem : event->CollectStems()) {
            const bool down = stem->IsStemDown();
            const bool hasNeighbour = std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* other) {
                const bool isSeen = !other->IsHidden() || other->HasBeam();
                return other != stem && isSeen &&
                       (down ? other->GetTop() > stem->GetTop() : other->GetBottom() < stem->GetBottom());
            });
            const StemArticulations& marks = stem->GetArticulations();
            if (!hasNeighbour || !(down ? marks.HasMarkAbove() : marks.HasMarkBelow()))
                continue;
            PutMarksAtEnd(*stem);
            if (stem->HasBeam()) {
                for (CDurationChunk* other : stem->GetBeam()->GetStems())
                    PutMarksAtEnd(static_cast<CStemChunk&>(*other));
            }
        }
    }
}

// All that stands around one staff

void AddAccidentals(StaffObstacles& obstacles, const CMeasure& measure, const CStemChunk& stem)
{
    for (const auto& note : stem.GetNotes()) {
        const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
        if (sign.width == 0 || StaffFlagOf(note->GetPosition()) != PositionOnOwnStaff)
            continue;
        const int32_t right = stem.GetPosition() + measure.GetLayoutClearance() * note->GetAccidentalX() / HeadQuarters;
        obstacles.Add(
            measure, right - measure.GetLayoutClearance() * sign.width / HeadQuarters, right,
            {(note->GetPosition() + sign.above) * HeightOfStep, (note->GetPosition() - sign.below) * HeightOfStep});
    }
}

void AddNotes(StaffObstacles& obstacles, const CMeasure& measure, const SymbolSides& sides = {})
{
    const auto add = [&](const CDurationChunk& chunk, Extent extent) {
        const int32_t position = chunk.GetVerticalEvent()->GetPosition();
        obstacles.Add(measure, position, position + measure.GetLayoutClearance(),
                      WithSlursBetweenStaves(chunk, extent, sides));
    };
    ForEachGuest(measure, add);
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (chunk->IsHidden())
                continue;
            add(*chunk, ExtentOf(*chunk));
            if (chunk->tag == tags::Stem)
                AddAccidentals(obstacles, measure, static_cast<const CStemChunk&>(*chunk));
        }
    }
}

int32_t AsHeight(const StaffLine& line, int32_t length) { return length * Steps(2) / line.GetStaffSpace(); }

int32_t HeightOfVerse(const StaffLine& line)
{
    const CScore& score = *line.GetStaff().GetPart().GetScore();
    return AsHeight(line, CTextDataDrawer::GetLinePitch(score.textStyles.GetStyle(CETextStyleMgr::LyricStyle), 100));
}

class StaffSurroundings
{
public:
    StaffSurroundings(CStaff& staff, const SymbolSides& sides, StaffObstacles& obstacles)
        : staff(staff), sides(sides), obstacles(obstacles), sung(staff.GetMeasures().size())
    {}

    /// The guests are dynamic signs of the staff above. Returns those that this staff leaves to the next one.
    std::vector<DynamicSign> Place(const std::vector<SystemLine*>& systemLines, const std::vector<DynamicSign>& guests,
                                   int32_t typicalStaffSpace)
    {
        std::vector<const StaffLine*> lines;
        for (const SystemLine* systemLine : systemLines) {
            if (const StaffLine* line = systemLine->FindStaffLine(staff)) {
                lines.push_back(line);
                std::fill_n(sung.begin() + line->FirstMeasure().GetIndex(), line->GetMeasures().size(),
                            line->HasLyricLines());
            }
        }
        PlaceSymbols(systemLines);
        std::vector<DynamicSign> leftToNext = PlaceDynamics(obstacles, staff, sides, sung, guests, typicalStaffSpace);
        for (const StaffLine* line : lines)
            PlaceLine(*line);
        return leftToNext;
    }

private:
    /// Lyrics have the room below the staff, so the signs for the singer stand above.
    bool IsSung(const CMeasure& measure) const { return sung[measure.GetIndex()]; }

    void PlaceSymbols(const std::vector<SystemLine*>& systemLines)
    {
        for (const CMeasure* measure : staff.GetMeasures())
            AddNotes(obstacles, *measure, sides);
        AddBeams(obstacles, staff);
        PlaceFingerings(obstacles, staff, sides);
        PlaceSlurs(staff, sides, systemLines, [&](const CMeasure& measure, int32_t from, int32_t to, Extent extent) {
            obstacles.Add(measure, measure.PositionOfX(from), measure.PositionOfX(to), extent);
        });
        ForEachSpanner<CTupletChunkData>([&](CTupletChunkData& tuplet) { PlaceTuplet(tuplet); });
        PlaceLinesOverNotes(obstacles, staff, sides);
    }

    /// What is placed here has one height for the whole line.
    void PlaceLine(const StaffLine& line)
    {
        PlacePedalLines(obstacles, line, sides);
        PlacePedals(line);
        PlaceWords(obstacles, line, sides);
        PlaceChordSymbols(line);
        for (size_t bar = 0; bar < line.GetMeasures().size(); ++bar) {
            const CMeasure* next = bar + 1 < line.GetMeasures().size() ? line.GetMeasures()[bar + 1] : nullptr;
            for (const Sign& sign : TempoSigns)
                PlaceSigns(*line.GetMeasures()[bar], next, sign);
        }
        const int32_t underEndings = FindTopUnderEndings(line);
        PlaceJumps(line, underEndings);
        PlaceLyrics(line);
        SetSpaces(line, underEndings);
    }

    template <class Spanner, class Function>
    void ForEachSpanner(Function function)
    {
        for (const auto& spanner : staff.GetSpanners()) {
            auto* wanted = dynamic_cast<Spanner*>(spanner.get());
            if (wanted != nullptr && !wanted->IsHidden() && !wanted->GetCovered().empty())
                function(*wanted);
        }
    }

    // Spanners

    /// On the side that it was given, or else on that of its stems. A number without a bracket stands at its notes.
    void PlaceTuplet(CTupletChunkData& tuplet)
    {
        const CScoreDocument& document = staff.GetPart().GetScore()->GetDocument();
        const bool hasLine = document.GetPageInt(setting::TupletBracket) != setting::NoBracket;
        const auto told = sides.find(&tuplet);
        const bool below = told != sides.end()
                               ? told->second
                               : HasMostStemsDown(tuplet) && !IsSung(*tuplet.GetCovered().front()->GetMeasure());
        const int32_t outwards = below ? -1 : 1;
        const int32_t height = obstacles.Find(tuplet).On(below) + outwards * Steps(hasLine ? 2.5 : 0.5);
        tuplet.SetParam(CTupletChunkData::StartHeight, height);
        tuplet.SetParam(CTupletChunkData::EndHeight, height);
        const auto [bottom, top] = std::minmax({height, height + outwards * RoomOfNumber});
        if (hasLine || tuplet.GetPieces().size() != 1)
            return obstacles.Add(tuplet, {top, bottom});
        StaffObstacles::ForEachStretch(tuplet, [&](const CMeasure& measure, int32_t from, int32_t to) {
            const int32_t width = (tuplet.GetText().GetLength() + 1) * measure.GetRowLineSpacing();
            const int32_t half = StaffObstacles::AsPositions(measure, width) / 2;
            obstacles.Add(measure, (from + to) / 2 - half, (from + to) / 2 + half, {top, bottom});
        });
    }

    void PlaceSigns(const CMeasure& measure, const CMeasure* next, const Sign& sign)
    {
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag == sign.tag && chunk->CountsWithNotes()) // Others are not to be seen.
                PlaceSign(measure, next, *chunk, sign);
        }
    }

    /// One at the end of a short bar, as of an upbeat, also reaches over the notes of the next bar.
    void PlaceSign(const CMeasure& measure, const CMeasure* next, CMeasureChunk& chunk, const Sign& sign)
    {
        const auto [from, to] = StaffObstacles::ReachOf(chunk, sign);
        Extent taken = obstacles.Find(measure, from, to);
        const int32_t lengthInNext =
            next == nullptr
                ? 0
                : static_cast<int32_t>(int64_t{to - MeasureWidth} * measure.GetContentWidth() / MeasureWidth) -
                      next->GetContentLeft();
        const int32_t toInNext = lengthInNext <= 0 ? -1 : StaffObstacles::AsPositions(*next, lengthInNext);
        if (toInNext >= 0)
            taken.Unite(obstacles.Find(*next, INT32_MIN, toInNext));
        const int32_t height = StaffObstacles::HeightBeyond(taken, sign, false);
        static_cast<CMeasureSimplePosChunk&>(chunk).SetPitch(height);
        if (chunk.IsHidden())
            return;
        const Extent own = {height + sign.above, height - sign.below};
        obstacles.Add(measure, from, to, own);
        if (toInNext >= 0)
            obstacles.Add(*next, 0, toInNext, own);
    }

    void PlacePedals(const StaffLine& line)
    {
        const int32_t height = StaffObstacles::HeightBeyond(obstacles.Find(line), PedalSign, true);
        for (CMeasureChunk* pedal = nullptr; (pedal = line.FirstChunk(pedal, tags::Pedal)) != nullptr;) {
            static_cast<CMeasureSimplePosChunk*>(pedal)->SetPitch(height);
            const auto [from, to] = StaffObstacles::ReachOf(*pedal, PedalSign);
            obstacles.Add(*pedal->GetMeasure(), from, to, {height, height - PedalSign.below});
        }
    }

    void PlaceChordSymbols(const StaffLine& line)
    {
        const int32_t height =
            std::max(obstacles.Find(line).top + GapBetweenSigns, ExtentOfLines(line.FirstMeasure()).top + Steps(3));
        for (CMeasureChunk* chunk = nullptr; (chunk = line.FirstChunk(chunk, tags::GuitarChord)) != nullptr;) {
            auto& symbol = static_cast<CGuitarChordChunk&>(*chunk);
            const CMeasure& measure = *symbol.GetMeasure();
            const int32_t reach = StaffObstacles::AsPositions(measure, ChordHalfWidth);
            symbol.SetPitch(height);
            obstacles.Add(measure, symbol.GetPosition() - reach, symbol.GetPosition() + reach,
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
        const int32_t verseHeight = HeightOfVerse(line);
        const int32_t top = std::min(obstacles.Find(line).bottom - GapOverLyrics, HeightAt(-2));
        for (CMeasure* measure : line.GetMeasures()) {
            // Each verse raises all of them by an eighth of its height.
            measure->SetParam(CMeasure::BasePosition, top - verses * verseHeight / 8);
            obstacles.Add(*measure, 0, MeasureWidth, {top, top - verses * verseHeight});
        }
    }

    /// Endings stand over the chord symbols, and their numbers over the notes. Returns 0 when there are none.
    int32_t FindTopUnderEndings(const StaffLine& line) const
    {
        int32_t top = 0;
        for (const CMeasure* measure : line.GetMeasures()) {
            if (staff.GetIndex() != 0 || !IsUnderEnding(measure->GetSystem()))
                continue;
            top = std::max({top, ExtentOfLines(*measure).top, obstacles.Find(*measure).top - Steps(2)});
            if (const CMeasureChunk* symbol = measure->FindChunkByTag(tags::GuitarChord))
                top = std::max(top, TopOfChordSymbol(line, static_cast<const CGuitarChordChunk&>(*symbol)));
        }
        return top == 0 ? 0 : RaiseEndingsOverLines(line, top);
    }

    // Segno, D.C. and the like

    void PlaceJumps(const StaffLine& line, int32_t underEndings)
    {
        if (line.GetSystemLine().FirstVisibleStaff() != &line)
            return;
        PlaceJumpsAt(line, *line.FirstMeasure().GetSystem().GetStartBarline(), 0, underEndings);
        int32_t x = 0;
        for (const CMeasure* measure : line.GetMeasures()) {
            x += measure->GetSystemWidth();
            PlaceJumpsAt(line, *measure->GetSystem().GetEndBarline(), x, underEndings);
        }
    }

    /// The signs of a barline stand beside its words, at the same height.
    void PlaceJumpsAt(const StaffLine& line, const CBarlineChunk& barline, int32_t x, int32_t underEndings)
    {
        const bool opensLine = x == 0;
        const bool closesLine = barline.GetPrecedingBar() == &line.LastMeasure().GetSystem();
        CJumpChunk* words = nullptr;
        for (const auto& jump : barline.GetJumps()) {
            if (jump->IsInstruction() && !opensLine && !jump->IsHidden()) {
                words = jump.get();
                PlaceJump(line, *words, x, FindHeightOfJump(line, *words, x, underEndings));
            }
        }
        const int32_t signX = words == nullptr ? x : x + CJumpChunk::SpacesBesideInstruction * line.GetStaffSpace();
        for (const auto& jump : barline.GetJumps()) {
            if (!jump->IsSign() || closesLine || jump->IsHidden())
                continue;
            const int32_t height = FindHeightOfJump(line, *jump, signX, underEndings);
            PlaceJump(line, *jump, signX, words == nullptr ? height : std::max(height, words->GetPitch()));
            if (words != nullptr && words->GetPitch() < height)
                PlaceJump(line, *words, x, height);
        }
    }

    static constexpr int32_t AboveJump = Steps(3.5), BelowJump = Steps(0.5);

    /// Calls the function with each measure that a jump at this x reaches into, and from which position to which.
    template <class Function>
    static void ForEachMeasureAt(const StaffLine& line, const CJumpChunk& jump, int32_t x, Function function)
    {
        const int32_t from = x + jump.GetXOffset() - jump.GetReach().left * line.GetStaffSpace();
        const int32_t to = x + jump.GetXOffset() + jump.GetReach().right * line.GetStaffSpace();
        int32_t left = 0;
        for (const CMeasure* measure : line.GetMeasures()) {
            const int32_t right = left + measure->GetSystemWidth();
            if (from < right && left < to)
                function(*measure, measure->PositionOfX(from - left), measure->PositionOfX(to - left));
            left = right;
        }
    }

    /// It is beyond all that the jump would cover, and beyond the bracket of an ending.
    int32_t FindHeightOfJump(const StaffLine& line, const CJumpChunk& jump, int32_t x, int32_t underEndings) const
    {
        const int32_t usual = x == 0 ? Steps(6) : Steps(4); // A line begins with the number of its bar.
        int32_t height = ExtentOfLines(line.FirstMeasure()).top + usual;
        ForEachMeasureAt(line, jump, x, [&](const CMeasure& measure, int32_t start, int32_t end) {
            height = std::max(height, obstacles.Find(measure, start, end).top + GapBetweenSigns + BelowJump);
            if (IsUnderEnding(measure.GetSystem()))
                height = std::max(height, underEndings + TopOfEnding + GapBetweenSigns + BelowJump);
        });
        return height;
    }

    void PlaceJump(const StaffLine& line, CJumpChunk& jump, int32_t x, int32_t height)
    {
        jump.SetPlace(height, jump.GetXOffset());
        ForEachMeasureAt(line, jump, x, [&](const CMeasure& measure, int32_t start, int32_t end) {
            obstacles.Add(measure, start, end, {height + AboveJump, height - BelowJump});
        });
    }

    void SetSpaces(const StaffLine& line, int32_t underEndings)
    {
        const Extent lines = ExtentOfLines(line.FirstMeasure());
        Extent taken = obstacles.Find(line);
        if (underEndings != 0)
            taken.top = std::max(taken.top, underEndings + RoomOfEnding);
        const auto asLength = [&](int32_t height) {
            return static_cast<int32_t>(int64_t{std::max(height + GapBetweenSigns, LeastSpace)} * line.GetStaffSpace() /
                                        Steps(2));
        };
        for (CMeasure* measure : line.GetMeasures()) {
            measure->SetParam(CMeasure::SpaceAbove, std::min(asLength(taken.top - lines.top), int32_t{INT16_MAX}));
            measure->SetParam(CMeasure::SpaceBelow,
                              std::min(asLength(lines.bottom - taken.bottom), int32_t{INT16_MAX}));
        }
    }

    CStaff& staff;
    const SymbolSides& sides;
    StaffObstacles& obstacles;
    std::vector<bool> sung; ///< By bar: whether its line has lyrics.
};

/// What two staves keep free between them, each its half.
struct Distance
{
    int32_t betweenLines;
    int32_t betweenSigns;
};
constexpr Distance Usual = {LeastSpace, GapBetweenSigns};
// In a line that is higher than its page empty staves move together first, then signs.
constexpr Distance Tighter[] = {{Steps(4.5), GapBetweenSigns}, {Steps(4.5), Steps(0.75)}};

/// Returns how far apart the lines of two staves must lie, so that at no place the contents of the two meet.
int32_t FindRoomBetween(const StaffLine& upper, const StaffObstacles& underUpper, const StaffLine& lower,
                        const StaffObstacles& overLower, Distance least = Usual)
{
    const auto asLength = [](const StaffLine& line, int32_t height) {
        return int64_t{height} * line.GetStaffSpace() / Steps(2);
    };
    int64_t room = asLength(upper, least.betweenLines) + asLength(lower, least.betweenLines);
    for (size_t bar = 0; bar < upper.GetMeasures().size(); ++bar) {
        const StaffObstacles::Profile down = underUpper.GetProfile(*upper.GetMeasures()[bar], true);
        const StaffObstacles::Profile up = overLower.GetProfile(*lower.GetMeasures()[bar], false);
        for (size_t i = 0, widest = down.size(); i < down.size(); ++i) {
            if (widest < i && down[i] <= down[widest] && up[i] <= up[widest])
                continue; // as nearly everywhere
            widest = i;
            room = std::max(room, asLength(upper, down[i] + least.betweenSigns) +
                                      asLength(lower, up[i] + least.betweenSigns));
        }
    }
    return static_cast<int32_t>(std::min<int64_t>(room, INT16_MAX));
}

/// Returns the height that the line will have with the spaces that its staves have been given.
int64_t FindNewHeight(const SystemLine& line)
{
    int64_t height = 2 * line.FirstBar().GetParam(CSystem::LineSpacing);
    for (const auto& staffLine : line.GetStaffLines()) {
        const CMeasure& measure = staffLine->FirstMeasure();
        height +=
            staffLine->GetHeight() + measure.GetParam(CMeasure::SpaceAbove) + measure.GetParam(CMeasure::SpaceBelow);
    }
    return height;
}

/// Brings the staves of a line together, as far as what stands between them allows.
void CloseUp(const SystemLine& line, const std::vector<StaffObstacles>& obstacles, Distance least)
{
    const auto& staffLines = line.GetStaffLines();
    for (size_t i = 1; i < staffLines.size(); ++i) {
        const StaffLine& upper = *staffLines[i - 1];
        const StaffLine& lower = *staffLines[i];
        const int32_t below = upper.FirstMeasure().GetParam(CMeasure::SpaceBelow);
        const int32_t above = lower.FirstMeasure().GetParam(CMeasure::SpaceAbove);
        const int32_t needed =
            FindRoomBetween(upper, obstacles[upper.GetStaffIndex()], lower, obstacles[lower.GetStaffIndex()], least);
        if (needed >= below + above)
            continue;
        const auto newBelow = static_cast<int32_t>(int64_t{below} * needed / (below + above));
        for (CMeasure* measure : upper.GetMeasures())
            measure->SetParam(CMeasure::SpaceBelow, newBelow);
        for (CMeasure* measure : lower.GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, needed - newBelow);
    }
}

/// What still lacks a little height gets slightly smaller staves.
void ShrinkToPage(const SystemLine& line, int32_t room)
{
    constexpr double Smallest = 0.92;
    const int32_t around = 2 * line.FirstBar().GetParam(CSystem::LineSpacing); // This stays as it is.
    const double factor = static_cast<double>(room - around) / static_cast<double>(FindNewHeight(line) - around);
    if (factor >= 1 || factor < Smallest)
        return;
    for (const auto& staffLine : line.GetStaffLines()) {
        for (CMeasure* measure : staffLine->GetMeasures()) {
            for (const CMeasure::Param param : {CMeasure::LineSpacing, CMeasure::SpaceAbove, CMeasure::SpaceBelow})
                measure->SetParam(param, static_cast<int32_t>(measure->GetParam(param) * factor));
        }
    }
}

// Systems under each other

/// How far the contents of a line reach beyond its outermost staff, in layout units, from the left margin to the right.
using Skyline = std::array<int32_t, 256>;

Skyline FindSkyline(const SystemLine& line, const StaffLine& staffLine, const StaffObstacles& obstacles, bool below)
{
    constexpr int32_t Aside = 2; // staff spaces that a sign keeps free to its left and its right
    const int32_t aside = Aside * staffLine.GetStaffSpace();
    const int64_t width = std::max(line.GetLeftIndent() + staffLine.GetWidth(), 1);
    Skyline skyline = {};
    const auto last = static_cast<int64_t>(skyline.size()) - 1;
    const auto columnAt = [&](int64_t x) {
        return static_cast<size_t>(std::clamp<int64_t>(x * last / width, 0, last));
    };
    int32_t left = line.GetLeftIndent();
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        const StaffObstacles::Profile profile = obstacles.GetProfile(*measure, below);
        const auto count = static_cast<int64_t>(profile.size());
        for (int64_t i = 0; i < count; ++i) {
            const int64_t from = left + measure->GetContentLeft() + measure->GetContentWidth() * i / count;
            const auto reach =
                static_cast<int32_t>(int64_t{profile[static_cast<size_t>(i)]} * staffLine.GetStaffSpace() / Steps(2));
            const size_t end = columnAt(from + measure->GetContentWidth() / count + aside);
            for (size_t column = columnAt(from - aside); column <= end; ++column)
                skyline[column] = std::max(skyline[column], reach);
        }
        left += measure->GetSystemWidth();
    }
    return skyline;
}

/// Returns how much nearer two lines may stand, because what is high in one does not meet what is low in the other.
int32_t FindOverlap(const SystemLine& upper, const SystemLine& lower, const std::vector<StaffObstacles>& obstacles)
{
    constexpr int32_t Most = 8; // staff spaces
    const StaffLine& above = *upper.GetStaffLines().back();
    const StaffLine& below = *lower.GetStaffLines().front();
    const bool hasEndings = std::any_of(below.GetMeasures().begin(), below.GetMeasures().end(),
                                        [](const CMeasure* measure) { return IsUnderEnding(measure->GetSystem()); });
    if (hasEndings)
        return 0;
    const Skyline down = FindSkyline(upper, above, obstacles[above.GetStaffIndex()], true);
    const Skyline up = FindSkyline(lower, below, obstacles[below.GetStaffIndex()], false);
    const int32_t space = std::max(above.GetStaffSpace(), below.GetStaffSpace());
    int32_t needed = 2 * space * LeastSpace / Steps(2);
    for (size_t i = 0; i < down.size(); ++i)
        needed = std::max(needed, down[i] + up[i] + 2 * space * GapBetweenSigns / Steps(2));
    const int32_t taken =
        above.FirstMeasure().GetParam(CMeasure::SpaceBelow) + below.FirstMeasure().GetParam(CMeasure::SpaceAbove);
    return std::clamp(taken - needed, 0, Most * space);
}

/// Where little is missing for one more line on a page, the staves of all its lines move together. Returns how much
/// height that saves, or 0 when it would not be enough: then they stay.
int64_t MakeRoom(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                 const std::vector<StaffObstacles>& obstacles, int64_t missing)
{
    ValueTable<MeasureParamSetting> former;
    for (size_t i = first; i <= last; ++i) {
        for (const auto& staffLine : lines[i]->GetStaffLines()) {
            for (CMeasure* measure : staffLine->GetMeasures()) {
                former.Add(*measure, CMeasure::SpaceAbove);
                former.Add(*measure, CMeasure::SpaceBelow);
            }
        }
    }
    int64_t saved = 0;
    for (const Distance& tighter : Tighter) {
        for (size_t i = first; i <= last; ++i) {
            saved += FindNewHeight(*lines[i]);
            CloseUp(*lines[i], obstacles, tighter);
            saved -= FindNewHeight(*lines[i]);
        }
        if (saved >= missing)
            return saved;
    }
    former.Restore();
    return 0;
}

/// Brings the lines of a page together in the same way. The one that will open a page keeps its full height.
void CloseUpLines(const CPart& part, const std::vector<SystemLine*>& lines,
                  const std::vector<StaffObstacles>& obstacles)
{
    // Parts of the page's height. Without a line as high as that, the others would stand far apart.
    constexpr double Little = 0.05, Much = 0.3;
    const auto& pages = part.GetPages();
    size_t page = 0;
    size_t firstOfPage = 0;
    int64_t used = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        CSystem& bar = lines[i]->FirstBar();
        const int32_t overlap = i == 0 ? 0 : FindOverlap(*lines[i - 1], *lines[i], obstacles);
        const int64_t height = FindNewHeight(*lines[i]);
        const int64_t room = pages[page]->GetContentHeight() - pages[page]->GetHeaderHeight();
        const int64_t missing = used + height - overlap - room;
        bool opensPage = i == 0 || bar.HasForcedBreak();
        if (!opensPage && missing > 0) {
            const bool isWanted = static_cast<double>(missing) < Little * static_cast<double>(room) &&
                                  static_cast<double>(height) > Much * static_cast<double>(room);
            const int64_t saved = isWanted ? MakeRoom(lines, firstOfPage, i, obstacles, missing) : 0;
            used -= saved;
            opensPage = saved == 0;
        }
        if (i != 0)
            bar.SetParam(CSystem::TopOffset, opensPage ? 0 : -overlap);
        if (opensPage && i != 0)
            page = std::min(page + 1, pages.size() - 1);
        if (opensPage)
            firstOfPage = i;
        used = opensPage ? height : used + height - overlap;
    }
}

/// Gives all signs their heights and the staves the spaces that these need. Returns what stands around each staff.
std::vector<StaffObstacles> PlaceAroundStaves(const CSystemManager& manager, const std::vector<SystemLine*>& lines,
                                              const SymbolSides& sides)
{
    std::vector<int32_t> staffSpaces;
    for (const SystemLine* line : lines) {
        for (const auto& staffLine : line->GetStaffLines())
            staffSpaces.push_back(staffLine->GetStaffSpace());
    }
    const int32_t typicalStaffSpace = FindTypicalStaffSpace(staffSpaces);

    std::vector<StaffObstacles> obstacles;
    std::vector<DynamicSign> guests;
    for (const auto& staff : manager.GetStaves()) {
        obstacles.emplace_back(*staff);
        guests = StaffSurroundings(*staff, sides, obstacles.back()).Place(lines, guests, typicalStaffSpace);
    }
    for (const SystemLine* line : lines)
        CloseUp(*line, obstacles, Usual);
    return obstacles;
}

} // namespace

void PlaceSymbolHeights(CPart& part, const SymbolSides& sides)
{
    CSystemManager& manager = part.GetSystemManager();
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures()) {
                PlaceStems(*measure);
                TurnMarksOutside(*measure);
            }
            PlaceBeams(*staff, sides);
        }
    }
    // Systems stand further apart than their staves.
    for (const auto& bar : manager.GetSystems()) {
        if (manager.GetStaffCount() > 1 && bar->GetParam(CSystem::LineSpacing) == 0)
            bar->SetParam(CSystem::LineSpacing, bar->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    }
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides);
    // How far apart the staves stand depends on all the signs between them, and these depend on the beams.
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (!beams.empty()) {
        CentreBeamsBetweenStaves(beams, obstacles);
        obstacles = PlaceAroundStaves(manager, lines, sides);
    }
    for (const SystemLine* line : lines) {
        const int32_t room = line->GetPage().GetContentHeight() - line->GetPage().GetHeaderHeight();
        for (const Distance& tighter : Tighter) {
            if (FindNewHeight(*line) > room)
                CloseUp(*line, obstacles, tighter);
        }
        ShrinkToPage(*line, room);
    }
    CloseUpLines(part, lines, obstacles);
}

void CentreBeamsOnPages(CPart& part, const SymbolSides& sides)
{
    const CSystemManager& manager = part.GetSystemManager();
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (beams.empty())
        return;
    const std::vector<SystemLine*> lines = part.CollectLines();
    const LayoutValues former(part);
    const std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides);
    former.Of<MeasureParamSetting>().Restore();
    CentreBeamsBetweenStaves(beams, obstacles);
    PlaceAroundStaves(manager, lines, sides);
    former.Of<MeasureParamSetting>().Restore();
}

bool HasMostStemsDown(const CTupletChunkData& tuplet)
{
    int downwards = 0;
    for (const CDurationChunk* chunk : tuplet.GetCovered())
        downwards += !chunk->HoldsNotes() ? 0 : chunk->IsStemDown() ? 1 : -1;
    return downwards > 0;
}

bool IsUnderEnding(const CSystem& bar)
{
    const CBarlineChunk* start = bar.GetStartBarline().get();
    while (start->GetStartingEndings() == 0) {
        if (start->ClosesEnding() || start->GetPrecedingBar() == nullptr)
            return false;
        start = start->GetPrecedingBar()->GetStartBarline().get();
    }
    return start->GetFollowingBar() == &bar || start->FindEndingClose() != nullptr;
}

int32_t RaiseEndingsOverLines(const StaffLine& line, int32_t height)
{
    constexpr int32_t OverStaff = Steps(0.5), GapOverBracket = Steps(1.5), HalfOfLine = Steps(1),
                      HeightOfWord = Steps(2);
    const int32_t topLine = ExtentOfLines(line.FirstMeasure()).top;
    std::vector<int32_t> tempoChanges;
    for (const CMeasure* measure : line.GetMeasures()) {
        if (!IsUnderEnding(measure->GetSystem()))
            continue;
        for (const CLongChunk* piece : measure->GetPieces()) {
            const int32_t own = piece->GetBasePitch();
            if (piece->GetData().IsHidden() || (own & HeightFlags) != HeightFromOwnStaff || own < topLine)
                continue;
            if (piece->tag == PieceTag(tags::OctaveLine))
                height = std::max(height, own + HalfOfLine);
            else if (piece->tag == PieceTag(tags::Accelerando))
                tempoChanges.push_back(own);
        }
    }
    std::sort(tempoChanges.begin(), tempoChanges.end());
    for (const int32_t own : tempoChanges) {
        if (own < std::max(height, topLine + OverStaff) + TopOfEnding + GapOverBracket)
            height = std::max(height, own + HeightOfWord);
    }
    return height;
}

} // namespace vx
