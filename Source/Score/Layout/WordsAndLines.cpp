/*
 * Gives fingerings, trills, octave lines, pedal lines, texts and rehearsal marks their heights
 * around a staff. Each placing function asks the shared StaffObstacles what is taken where a sign
 * stands, puts the sign beyond that and adds the sign's own extent, so that later signs stack
 * outside earlier ones. The order of the calls therefore decides which signs stand nearest to the
 * notes. The map of sides also selects: a sign that is not in it is neither moved nor added here.
 */
#include "Score/Layout/WordsAndLines.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

constexpr int32_t GapAtNotes = Steps(0.75); // between a chord and the number of a finger

/// The box of a text, whose height is that of its upper edge, has some room around the letters.
struct TextSize
{
    int32_t width; ///< in layout units
    int32_t height;
    int32_t room;

    explicit TextSize(const CTextChunk& text)
    {
        constexpr double InLayoutUnits = 100;
        const CMeasure& measure = *text.GetMeasure();
        const CTextDataDrawer drawer(text.GetTextData(), measure.GetScore().textStyles, InLayoutUnits);
        // One row line spacing counts as Steps(2), so a length of three spacings becomes Steps(6).
        // The width stays in layout units until a caller turns it into positions.
        const auto asHeight = [&](int32_t length) { return length * Steps(2) / measure.GetRowLineSpacing(); };
        width = drawer.GetMaxLineWidth();
        height = asHeight(drawer.GetHeight());
        room = asHeight(drawer.GetLinePitch()) / 5;
    }

    // Returns the upper edge of the box, chosen so that the letters and not the box keep the gap.
    // With taken.top 10, gap 2, height 8 and room 1, a text above gets 19; GetExtent then gives 18
    // to 12, and 12 is 2 beyond the 10.
    int32_t HeightBeyond(Extent taken, int32_t gap, bool below) const
    {
        return below ? taken.bottom - gap + room : taken.top + gap + height - room;
    }
    Extent GetExtent(int32_t textHeight) const { return {textHeight - room, textHeight - height + room}; }
};

template <class Function>
void ForEachText(const CMeasure& measure, const SymbolSides& sides, Function function)
{
    for (const auto& chunk : measure.GetChunks()) {
        const auto side = sides.find(chunk.get());
        if ((chunk->tag == tags::Text || chunk->tag == tags::Rehearsal) && side != sides.end())
            function(static_cast<CTextChunk&>(*chunk), side->second);
    }
}

/// Calls the function with the measure of a sign and the positions that this covers, and again where it reaches into
/// the next measure of the line.
template <class Function>
void ForEachMeasureUnder(const CMeasure& measure, const CMeasure* next, int32_t from, int32_t to, Function function)
{
    function(measure, from, to);
    if (next == nullptr || to <= MeasureWidth)
        return;
    // Positions are relative to a measure's own width, so the overhang goes through layout units.
    // A quarter of MeasureWidth too far in a content 2000 wide is 500; if the next content begins
    // at 300, the sign covers its first 200. An overhang that ends before that content meets
    // nothing there.
    const auto beyond = static_cast<int32_t>(int64_t{to - MeasureWidth} * measure.GetContentWidth() / MeasureWidth);
    if (beyond > next->GetContentLeft())
        function(*next, INT32_MIN, StaffObstacles::AsPositions(*next, beyond - next->GetContentLeft()));
}

/// Puts all spanners of a kind beyond what lies between their ends.
void PlaceLines(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides, RecordTag tag, int32_t above,
                int32_t below)
{
    const Sign sign = {tag, above, below, 0};
    for (const auto& spanner : staff.GetSpanners()) {
        const auto side = sides.find(spanner.get());
        if (spanner->tag != tag || side == sides.end() || spanner->GetPieces().empty())
            continue;
        const int32_t height = StaffObstacles::HeightBeyond(obstacles.Find(*spanner), sign, side->second);
        spanner->SetBasePitch(height);
        // Added at once, so that the next spanner of the kind finds this one in its way.
        obstacles.Add(*spanner, {height + above, height - below});
    }
}

/// Returns whether chords there reach from this staff to the next one, or from that one to this.
bool AreHandsJoinedBelow(const CMeasure& measure, int32_t from, int32_t to)
{
    // Looks only at the outermost note on the side that faces the other staff, in each voice of
    // the events from one end of the range to the other, both included. A missing neighbour has no
    // events and joins nothing.
    const auto reach = [&](const CMeasure* hand, int32_t (CDurationChunk::*notePosition)() const, int32_t otherStaff) {
        const std::vector<CVerticalEventChunk*> events =
            hand == nullptr ? std::vector<CVerticalEventChunk*>() : hand->CollectVerticalEvents();
        return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
            const std::vector<CDurationChunk*> chunks = event->CollectVoices();
            return event->GetPosition() >= from && event->GetPosition() <= to &&
                   std::any_of(chunks.begin(), chunks.end(), [&](const CDurationChunk* chunk) {
                       return StaffFlagOf((chunk->*notePosition)()) == otherStaff;
                   });
        });
    };
    return reach(&measure, &CDurationChunk::GetBottomNotePosition, PositionOnStaffBelow) ||
           reach(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure),
                 &CDurationChunk::GetTopNotePosition, PositionOnStaffAbove);
}

} // namespace

void PlaceFingerings(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides)
{
    for (const CMeasure* measure : staff.GetMeasures()) {
        ForEachText(*measure, sides, [&](CTextChunk& text, bool below) {
            // PlaceWords makes the opposite test, so no text is placed by both.
            if (FindFingeredEvent(text) == nullptr)
                return;
            const TextSize size(text);
            const int32_t from = text.GetPosition();
            const int32_t to = from + StaffObstacles::AsPositions(*measure, size.width);
            text.SetPitch(size.HeightBeyond(obstacles.Find(*measure, from, to), GapAtNotes, below));
            // Without this, two fingers at the same chord would get the same height.
            obstacles.Add(*measure, from, to, size.GetExtent(text.GetPitch()));
        });
    }
}

void PlaceLinesOverNotes(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides)
{
    PlaceLines(obstacles, staff, sides, tags::Trill, Steps(3), 0);
    PlaceLines(obstacles, staff, sides, tags::OctaveLine, Steps(3.75), Steps(1));
}

void PlacePedalLines(StaffObstacles& obstacles, const StaffLine& line, const SymbolSides& sides)
{
    constexpr Sign PedalLine = {tags::PedalLine, HeightOfPedalHook, 0, 0};
    std::vector<CLongChunkData*> pedals;
    // The lowest height that any pedal of the line needs, and then all take it: needs of -12, -15
    // and -10 put all three at -15. The start value is never used as a height, because without
    // pedals the second loop does nothing.
    int32_t height = INT32_MAX;
    for (const CMeasure* measure : line.GetMeasures()) {
        for (const CLongChunk* piece : measure->GetPieces()) {
            CLongChunkData& pedal = piece->GetData();
            // A pedal that goes on into later lines counts only where its first piece stands, so
            // it is not moved again there.
            if (piece->tag != PieceTag(tags::PedalLine) || !piece->IsFirstPiece() || sides.count(&pedal) == 0)
                continue;
            pedals.push_back(&pedal);
            height = std::min(height, StaffObstacles::HeightBeyond(obstacles.Find(pedal), PedalLine, true));
        }
    }
    // Pedals become obstacles only after the common height is known; otherwise they would push
    // each other down.
    for (CLongChunkData* pedal : pedals) {
        pedal->SetBasePitch(height);
        obstacles.Add(*pedal, {height + PedalLine.above, height});
    }
}

void PlaceWords(StaffObstacles& obstacles, const StaffLine& line, const SymbolSides& sides)
{
    for (size_t bar = 0; bar < line.GetMeasures().size(); ++bar) {
        const CMeasure& measure = *line.GetMeasures()[bar];
        const CMeasure* next = bar + 1 < line.GetMeasures().size() ? line.GetMeasures()[bar + 1] : nullptr;
        ForEachText(measure, sides, [&](CTextChunk& text, bool wantsBelow) {
            if (FindFingeredEvent(text) != nullptr)
                return;
            const TextSize size(text);
            // Widens the range on both sides, so that a neighbour that nearly touches the text
            // counts as being in its way.
            const int32_t aside = measure.GetLayoutClearance() / 2;
            const int32_t from = text.GetPosition() - aside;
            const int32_t to = text.GetPosition() + StaffObstacles::AsPositions(measure, size.width) + aside;
            // Where chords join the two staves, a text between them would stand in the notes, so
            // it goes above in spite of its given side.
            const bool below = wantsBelow && !AreHandsJoinedBelow(measure, from, to);
            Extent taken = {0, INT32_MAX};
            // A text has one height, so it must clear what is taken in both measures that it may
            // cover.
            ForEachMeasureUnder(measure, next, from, to, [&](const CMeasure& under, int32_t start, int32_t end) {
                taken.Unite(obstacles.Find(under, start, end));
            });
            text.SetPitch(size.HeightBeyond(taken, GapBetweenSigns, below));
            // Registered under the next measure too, or a text at the start of that one could land
            // on the end of this one.
            ForEachMeasureUnder(measure, next, from, to, [&](const CMeasure& under, int32_t start, int32_t end) {
                obstacles.Add(under, start, end, size.GetExtent(text.GetPitch()));
            });
        });
    }
}

} // namespace vx
