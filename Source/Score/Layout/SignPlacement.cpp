/*
 * Gives the signs around one staff their heights, from the notes outwards. Notes, beams,
 * fingerings and slurs are entered in the shared StaffObstacles first. Then the kinds of signs
 * follow in the order of SignTable: each sign looks up what is taken over its width, goes beyond
 * it and is entered itself, so that later ones stand farther out. Lyrics, the words below them and
 * the space that each bar claims above and below come last, as they depend on all the rest. Along
 * the staff, places are positions within a bar, and heights grow upwards. A side given in
 * SymbolSides outweighs the one that a sign would choose itself.
 */
#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SymbolSides.h"

#include "Framework/Core/TextConversions.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/BarNumbers.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlursBetweenStaves.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

// The least distance between the lyrics and the lowest thing above them, in PlaceLyrics.
constexpr int32_t GapOverLyrics = Steps(1.25);
constexpr int32_t SpacesBesideLyrics = 5;

// Enters each accidental on its own, to the left of its chord, so that a sign standing there keeps
// off it although the chord itself begins later.
void AddAccidentals(StaffObstacles& obstacles, const CMeasure& measure, const CStemChunk& stem)
{
    for (const auto& note : stem.GetNotes()) {
        const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
        // A width of 0 means that the note shows no accidental. Notes on another staff are left
        // out, because their positions do not count from this one.
        if (sign.width == 0 || StaffFlagOf(note->GetPosition()) != PositionOnOwnStaff)
            continue;
        // The offset and the width of the sign are counted in parts of which HeadQuarters make one
        // layout clearance. The offset leads to its right edge, and the width goes left from
        // there.
        const int32_t right = stem.GetPosition() + measure.GetLayoutClearance() * note->GetAccidentalX() / HeadQuarters;
        obstacles.Add(
            measure, right - measure.GetLayoutClearance() * sign.width / HeadQuarters, right,
            {(note->GetPosition() + sign.above) * HeightOfStep, (note->GetPosition() - sign.below) * HeightOfStep});
    }
}

/// The dot of a note on a line stands higher than its head.
void AddDots(StaffObstacles& obstacles, const CMeasure& measure, const CStemChunk& stem)
{
    constexpr int32_t HalfOfDot = Steps(0.5);
    const int32_t staffSpace = measure.GetRowLineSpacing();
    // The x counts from that of the stem, in layout units, and must become a position of this bar
    // before it can be compared with other obstacles.
    const auto [x, positions] = stem.FindDotPlaces(staffSpace);
    const int32_t left = measure.PositionOfX(stem.GetX(staffSpace) + x);
    // Each dot takes three quarters of a staff space: two dots at a staff space of 8 take 12
    // units.
    const int32_t width = StaffObstacles::AsPositions(measure, stem.GetDots() * staffSpace * 3 / 4);
    for (const int position : positions) {
        if (StaffFlagOf(position) == PositionOnOwnStaff)
            obstacles.Add(measure, left, left + width,
                          {position * HeightOfStep + HalfOfDot, position * HeightOfStep - HalfOfDot});
    }
}

/// On a staff of few lines, barlines and signatures are as high as on any other one.
void AddEdges(StaffObstacles& obstacles, const CMeasure& measure)
{
    // Four steps on both sides of the middle make the height of five lines. A single line at
    // height 0 thus gets an extent from 4 steps above it to 4 below.
    constexpr int32_t Half = Steps(4);
    const Extent lines = ExtentOfLines(measure);
    const int32_t middle = (lines.top + lines.bottom) / 2;
    const Extent extent = {middle + Half, middle - Half};
    // The left edge of the bar lies before position 0, where its music begins. Barline and
    // signatures stand in between.
    obstacles.Add(measure, measure.PositionOfX(0), 0, extent);
    // The closing barline has no width here, but still stops what reaches the end of the bar.
    obstacles.Add(measure, MeasureWidth, MeasureWidth, extent);
}

void AddNumberOfRest(StaffObstacles& obstacles, const CMeasure& measure)
{
    constexpr int32_t Middle = MeasureWidth / 2;
    // Grows by one line spacing for each decimal digit: a rest of 12 bars has two digits and
    // reaches two line spacings to both sides of the middle. A count of 0 adds nothing.
    int32_t half = 0;
    for (int count = measure.GetSystem().GetMultiRestCount(); count > 0; count /= 10)
        half += StaffObstacles::AsPositions(measure, measure.GetParam(CMeasure::LineSpacing));
    if (half > 0)
        obstacles.Add(measure, Middle - half, Middle + half, NumberOfLongRest);
}

/// A clef within the line reaches beyond its staff.
void AddClefs(StaffObstacles& obstacles, const CMeasure& measure)
{
    for (const auto& chunk : measure.GetChunks()) {
        // The clef with which a line opens is left out, since FindOpeningSigns looks at it only
        // for the signs that reach back over it.
        if (chunk->tag != tags::Clef || chunk->IsHidden() ||
            (chunk->GetPosition() == 0 && measure.GetSystem().OpensLine()))
            continue;
        const auto& clef = static_cast<const CClefChunk&>(*chunk);
        const int32_t x = clef.GetLinearX();
        obstacles.Add(measure, measure.PositionOfX(x),
                      measure.PositionOfX(x + CClefChunk::GetWidth(measure.GetRowLineSpacing(), true)),
                      {clef.GetTopPosition() * HeightOfStep, clef.GetBottomPosition() * HeightOfStep});
    }
}

/// Returns whether chords there reach from this staff to the next one, or from that one to this, also by their beams.
bool AreHandsJoinedBelow(const CMeasure& measure, int32_t from, int32_t to)
{
    // Looks through the chords of one hand for a note on the other staff. The caller names the
    // outermost note on the side of that staff, as a chord may reach over with this one alone.
    const auto reach = [&](const CMeasure* hand, int32_t (CDurationChunk::*notePosition)() const, int32_t otherStaff) {
        const auto visits = [&](const CDurationChunk* chunk) {
            return StaffFlagOf((chunk->*notePosition)()) == otherStaff;
        };
        // There may be no neighbouring staff, and then no chord reaches over from it.
        const std::vector<CVerticalEventChunk*> events =
            hand == nullptr ? std::vector<CVerticalEventChunk*>() : hand->CollectVerticalEvents();
        return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
            const std::vector<CDurationChunk*> chunks = event->CollectVoices();
            // Both ends of the stretch count as inside.
            return event->GetPosition() >= from && event->GetPosition() <= to &&
                   std::any_of(chunks.begin(), chunks.end(), [&](const CDurationChunk* chunk) {
                       if (!chunk->HasBeam())
                           return visits(chunk);
                       // One visiting chord is enough for the whole beam, even if it stands
                       // outside the stretch: the beam leads there from the chords within it.
                       const std::vector<CDurationChunk*>& stems = chunk->GetBeam()->GetStems();
                       return std::any_of(stems.begin(), stems.end(), visits);
                   });
        });
    };
    // Both directions count: the low notes of this staff may go down to the next one, and the high
    // notes of the next shown staff may come up to this one.
    return reach(&measure, &CDurationChunk::GetBottomNotePosition, PositionOnStaffBelow) ||
           reach(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure),
                 &CDurationChunk::GetTopNotePosition, PositionOnStaffAbove);
}

// Serves for one run over one staff, because Run appends to its lists and never empties them. It
// keeps references to the staff, the sides and the obstacles, which must outlive it.
class SignPlacer
{
public:
    // Until Run finds the line of a bar, the bar counts as not sung and has SIZE_MAX for a line,
    // which fails each check against the number of lines.
    SignPlacer(CStaff& staff, const SymbolSides& sides, StaffObstacles& obstacles)
        : staff(staff), sides(sides), obstacles(obstacles), sung(staff.GetMeasures().size()),
          lineOfBar(staff.GetMeasures().size(), SIZE_MAX)
    {}

    // The steps build on each other. The lines must be known before any sign asks for its
    // surroundings, and the music must be entered before the first sign is placed.
    std::vector<DynamicSign> Run(const std::vector<SystemLine*>& systemLines, const std::vector<DynamicSign>& guests,
                                 int32_t typicalStaffSpace)
    {
        for (const SystemLine* systemLine : systemLines) {
            // A system that hides the staff gives null, and its bars keep SIZE_MAX.
            if (const StaffLine* line = systemLine->FindStaffLine(staff)) {
                lines.push_back(line);
                // Lyrics count for the whole line: one bar with words makes all bars beside it
                // sung, since the words share one row.
                std::fill_n(sung.begin() + line->FirstMeasure().GetIndex(), line->GetMeasures().size(),
                            line->HasLyricLines());
                std::fill_n(lineOfBar.begin() + line->FirstMeasure().GetIndex(), line->GetMeasures().size(),
                            lines.size() - 1);
            }
        }
        AddMusic(systemLines);
        signs = CollectSigns(staff);
        AddNewTexts();
        // Of one kind, those that are farther out stay so.
        std::stable_sort(signs.begin(), signs.end(), [](const StaffSign& a, const StaffSign& b) {
            return std::abs(a.GetHeight() - HeightAt(4)) < std::abs(b.GetHeight() - HeightAt(4));
        });
        std::vector<DynamicSign> leftToNext;
        // The order of the table decides what stands inside and what outside, so moving an entry
        // changes the layout of each staff.
        for (const Sign& kind : SignTable) {
            // This entry handles all dynamics at once, which is why PlaceKind does nothing for the
            // other two kinds. What PlaceDynamics returns is handed on to the caller.
            if (kind.tag == tags::Hairpin) // with the words and the marks
                leftToNext = PlaceDynamics(obstacles, staff, sides, sung, guests, typicalStaffSpace);
            else
                PlaceKind(kind);
        }
        // The row of words goes below everything placed so far, and only then do the texts follow
        // that stand under it.
        ForEachLine([&](const StaffLine& line) { PlaceLyrics(line); });
        for (StaffSign& sign : signs) {
            if (IsFurtherVerse(sign))
                PlaceSign(sign);
        }
        // Must stay last, as it reads the outermost obstacles of the line. A sign that was entered
        // later would get no space.
        ForEachLine([&](const StaffLine& line) { SetSpaces(line); });
        return leftToNext;
    }

private:
    /// Lyrics have the room below the staff, so the signs for the singer stand above.
    bool IsSung(const CMeasure& measure) const { return sung[measure.GetIndex()]; }

    /// High notes may push new words up to where titles stand. Those whose side is given belong to the music all the
    /// same.
    void AddNewTexts()
    {
        // Takes only texts with a given side, and of these the ones that go above the staff or
        // stand in the header. Fingerings are left out because PlaceFingerings has dealt with
        // them.
        for (const CMeasure* measure : staff.GetMeasures()) {
            if (measure->HoldsOnlyVerticalEvents())
                continue;
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                const auto side = text == nullptr || text->IsHidden() ? sides.end() : sides.find(text);
                if (side != sides.end() && (text->StandsInHeader() || !side->second) &&
                    FindFingeredEvent(*text) == nullptr && BelongsToPage(*text))
                    signs.emplace_back(*text);
            }
        }
    }

    void AddMusic(const std::vector<SystemLine*>& systemLines)
    {
        for (const CMeasure* measure : staff.GetMeasures()) {
            // AddNotes can also be called from outside with the same obstacles. Bars that have
            // their notes already are passed over, or else these would be entered twice.
            if (!obstacles.HasNotes(*measure))
                AddNotes(obstacles, *measure, sides);
        }
        // Beams come before the fingerings, which look for room at the notes and must keep off
        // them.
        AddBeams(obstacles, staff);
        PlaceFingerings();
        // Slurs are reported by x within a bar, while the obstacles want positions.
        PlaceSlurs(staff, sides, systemLines, [&](const CMeasure& measure, int32_t from, int32_t to, Extent extent) {
            obstacles.Add(measure, measure.PositionOfX(from), measure.PositionOfX(to), extent);
        });
    }

    // Kinds that need a common height, a fixed order or a partner have methods of their own. All
    // others are placed one by one in the default case.
    void PlaceKind(const Sign& kind)
    {
        switch (kind.tag) {
        case tags::Tuplet:
            return PlaceTuplets();
        // Fermatas get no new height here. They are only entered, so that later signs keep off
        // them.
        case tags::Fermata:
            return AddFermatas();
        case tags::Pedal:
            return ForEachLine([&](const StaffLine& line) { PlacePedals(line); });
        case tags::GuitarChord:
            return ForEachRow(kind.tag, [&](const StaffLine& line, const Row& row) { PlaceChordSymbols(line, row); });
        case tags::PedalLine:
            return ForEachRow(kind.tag, [&](const StaffLine&, const Row& row) { PlacePedalLines(row); });
        case tags::TempoSymbol:
            return PlaceTempos();
        case tags::TempoMark: // with its word
            return;
        case tags::Jump:
            return ForEachLine([&](const StaffLine& line) { PlaceJumps(line); });
        case tags::Barline:
            return ForEachLine([&](const StaffLine& line) { AddEndings(line); });
        case tags::Crescendo:
        case tags::Dynamic:
            return;
        // The bar numbers are entered at this point and not earlier, so that only the words and
        // what follows them give way. The expressions themselves are then placed by the default
        // case.
        case tags::Expression: // All words and tempos follow.
            ForEachLine([&](const StaffLine& line) { AddNumbersOfBars(line); });
            [[fallthrough]];
        default:
            for (StaffSign& sign : signs) {
                // RowOf is asked instead of the tag, because some texts are placed together with
                // another kind. Further verses wait until the lyrics have their place.
                if (RowOf(sign) == kind.tag && !IsFurtherVerse(sign))
                    PlaceSign(sign);
            }
        }
    }

    /// Such words stand below those that are sung, which would otherwise go down under them. So does a sentence about
    /// the song, unlike a word for the singer.
    bool IsFurtherVerse(const StaffSign& sign) const
    {
        // Outside a line with lyrics, or above the staff, no text counts as a further verse. A
        // text of several lines always does otherwise.
        constexpr int WordsOfSentence = 4;
        if (sign.GetTag() != tags::Text || !sign.IsBelow() || !IsSung(*sign.GetStretches().front().measure))
            return false;
        const TextData& text = static_cast<const CTextChunk&>(sign.GetObject()).GetTextData();
        const QString words = text.OnOneLine().ToQString().simplified();
        // After simplified() single spaces part the words, so their count is that of the spaces
        // plus one. "Repeat the last verse" has three spaces, thus four words, and a capital: it
        // goes under the lyrics. "sempre piano e dolce" is as long, but begins with a small letter
        // and stays.
        return text.lines.size() > 1 ||
               (!words.isEmpty() && !words.front().isLower() && words.count(u' ') + 1 >= WordsOfSentence);
    }

    /// "N.C." and chords that are mere words stand among the chord symbols, and "II. Menuetto" or the title of a piece
    /// over the tempo that begins there, other words under it. The figures of a bass are in one row, as pedal lines
    /// are.
    static RecordTag RowOf(const StaffSign& sign)
    {
        // Comes before the question of the side, so the figures join their row whether they stand
        // above or below.
        if (sign.GetTag() == tags::Text && IsFigureOfBass(static_cast<const CTextChunk&>(sign.GetObject())))
            return tags::PedalLine;
        // Words below the staff are never headings or chord symbols, and keep their own kind.
        if (sign.GetTag() != tags::Text || sign.IsBelow())
            return sign.GetTag();
        const CMeasure& measure = *sign.GetStretches().front().measure;
        const bool hasTempo =
            measure.FindChunkByTag(tags::TempoSymbol) != nullptr || measure.FindChunkByTag(tags::TempoMark) != nullptr;
        const TextData& text = static_cast<const CTextChunk&>(sign.GetObject()).GetTextData();
        // Asked before the style and the tempo: what names a chord is treated as one even over a
        // tempo. Only the first line of the text is looked at.
        if (NamesChord(U32ToUtf8String(text.GetLine(0))))
            return tags::GuitarChord;
        const bool isHeading =
            text.styleIndex == CETextStyleMgr::TitleStyle || text.styleIndex == CETextStyleMgr::ComposerStyle;
        // The condition before the question mark is taken as a whole: a heading style is enough,
        // while the name of a movement also needs a tempo in its bar.
        return isHeading || (hasTempo && NamesMovement(text)) ? tags::Rehearsal : tags::Text;
    }

    template <class Function>
    void ForEachLine(Function function)
    {
        for (const StaffLine* line : lines)
            function(*line);
    }

    /// Calls the function with all signs of a kind that stand in one line.
    using Row = std::vector<StaffSign*>;
    // The rows point into the list of signs, so the function must not add to it.
    template <class Function>
    void ForEachRow(RecordTag tag, Function function)
    {
        std::vector<Row> rows(lines.size());
        for (StaffSign& sign : signs) {
            // A sign that runs over several lines belongs to the row where it begins. One whose
            // bar has no line is dropped by the comparison below.
            const size_t line = lineOfBar[sign.GetStretches().front().measure->GetIndex()];
            if (RowOf(sign) == tag && line < rows.size())
                rows[line].push_back(&sign);
        }
        for (size_t i = 0; i < rows.size(); ++i) {
            if (!rows[i].empty())
                function(*lines[i], rows[i]);
        }
    }

    // Passes on only spanners of the wanted type that are shown and cover something. LiesBelow
    // relies on this when it takes the first chord.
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

    /// Of those that share notes, the longer ones stand farther out.
    void PlaceTuplets()
    {
        std::vector<CTupletChunkData*> tuplets;
        ForEachSpanner<CTupletChunkData>([&](CTupletChunkData& tuplet) { tuplets.push_back(&tuplet); });
        // Those with fewer chords come first and are entered, so one over six chords finds the
        // triplet inside it and goes beyond it. Equals keep their order.
        std::stable_sort(tuplets.begin(), tuplets.end(), [](const CTupletChunkData* a, const CTupletChunkData* b) {
            return a->GetCovered().size() < b->GetCovered().size();
        });
        for (CTupletChunkData* tuplet : tuplets)
            PlaceTuplet(*tuplet);
    }

    /// Returns whether the tuplet should lie below its notes, as long as nobody has told its side: away from the staff
    /// to which some of them lead, or else at their stems. Words drive it above a single voice.
    bool LiesBelow(const CTupletChunkData& tuplet) const
    {
        const std::vector<CDurationChunk*>& chords = tuplet.GetCovered();
        // The staff above is looked at first. If a chord leads there the tuplet goes below, and if
        // one leads to the staff below it goes above. Rests say nothing about this.
        for (const int32_t otherStaff : {PositionOnStaffAbove, PositionOnStaffBelow}) {
            if (std::any_of(chords.begin(), chords.end(), [&](const CDurationChunk* chord) {
                    return chord->HoldsNotes() && StaffFlagOf(chord->GetTopNotePosition()) == otherStaff;
                }))
                return otherStaff == PositionOnStaffAbove;
        }
        // With most stems down the tuplet goes below, provided that another voice shares the bar
        // or no lyrics need the room.
        return HasMostStemsDown(tuplet) && (SharesMeasure(*chords.front()) || !IsSung(*chords.front()->GetMeasure()));
    }

    /// On the side that it was given, or else where it has room. A number without a bracket stands at its notes.
    void PlaceTuplet(CTupletChunkData& tuplet)
    {
        const CScoreDocument& document = staff.GetPart().GetScore()->GetDocument();
        const bool hasLine = document.GetPageInt(setting::TupletBracket) != setting::NoBracket;
        const auto told = sides.find(&tuplet);
        const bool below = told != sides.end() ? told->second : LiesBelow(tuplet);
        const int32_t outwards = below ? -1 : 1;
        // The sign turns the gap away from the staff: with notes down to -3 and a gap of 2 the
        // tuplet lies at -5, and with notes up to 9 at 11.
        const int32_t height = obstacles.Find(tuplet).On(below) + outwards * GapOfTuplet(hasLine);
        // Both ends get the same height, so the tuplet lies level. They must be set before
        // ExtentOfTuplet reads the tuplet.
        tuplet.SetParam(CTupletChunkData::StartHeight, height);
        tuplet.SetParam(CTupletChunkData::EndHeight, height);
        const Extent extent = ExtentOfTuplet(tuplet);
        // A bracket fills its whole width. Without one, and in a single piece, only the number
        // blocks anything, and signs may stand close to the notes on both sides of it.
        if (hasLine || tuplet.GetPieces().size() != 1)
            return obstacles.Add(tuplet, extent);
        StaffObstacles::ForEachStretch(tuplet, [&](const CMeasure& measure, int32_t from, int32_t to) {
            const int32_t half = HalfWidthOfNumber(tuplet, measure);
            obstacles.Add(measure, (from + to) / 2 - half, (from + to) / 2 + half, extent);
        });
    }

    /// Numbers of fingers that are new go to their chords. All others stand there already.
    void PlaceFingerings()
    {
        // Closer than other signs, so that the number is read with its chord.
        constexpr int32_t GapAtNotes = Steps(0.75);
        for (const CMeasure* measure : staff.GetMeasures()) {
            if (measure->HoldsOnlyVerticalEvents())
                continue;
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                const CVerticalEventChunk* event = text == nullptr ? nullptr : FindFingeredEvent(*text);
                if (event == nullptr || text->IsHidden())
                    continue;
                StaffSign finger(*text);
                // A given side marks a finger that still needs a place. Any other one is only
                // entered where it stands, and not even that if StandsBelow finds no side for it.
                if (const auto side = sides.find(text); side != sides.end())
                    PlaceSign(finger, side->second, GapAtNotes);
                else if (StandsBelow(*text, *event).has_value())
                    AddSign(finger);
            }
        }
    }

    /// They stand where their chords and the signs before them leave them.
    void AddFermatas()
    {
        for (const CMeasure* measure : staff.GetMeasures()) {
            if (!measure->HasFermatas())
                continue;
            ForEachAtStaff(*measure, {tags::Fermata}, [&](const AtStaff& fermata) {
                obstacles.Add(*measure, fermata.from, fermata.to, fermata.extent);
            });
        }
    }

    /// It stays on its side of the staff, unless it was given one: then it also keeps off stems between two hands. A
    /// name gives way only to what touches it, but keeps its distance from the staff.
    void PlaceSign(StaffSign& sign)
    {
        // Chooses the side and the gap, and leaves the height to the overload below.
        const auto told = sides.find(&sign.GetObject());
        const auto& [measure, from, to] = sign.GetStretches().front();
        // Asked only when the sign was told to go below. A tempo may not go there in a line with
        // lyrics, nor a text where chords join the two hands. Other kinds have no such limit. The
        // copies in the capture are needed because a lambda cannot portably capture structured
        // bindings by reference.
        const auto hasRoomBelow = [&, measure = measure, from = from, to = to] {
            return sign.GetTag() == tags::TempoSymbol
                       ? !IsSung(*measure)
                       : sign.GetTag() != tags::Text || !AreHandsJoinedBelow(*measure, from, to);
        };
        const bool below = told == sides.end() ? sign.IsBelow() : told->second && hasRoomBelow();
        if (below || !sign.IsName())
            return PlaceSign(sign, below, GapBetweenSigns);
        // Keeps the name at least the usual gap above the lines, but adds nothing over higher
        // obstacles. With a gap of 2 steps, it is 2 where only the lines are in the way, 1 over
        // something that rises one step above them, and 0 over anything 2 steps or more above.
        const int32_t overLines = ExtentOfLines(*measure).top + GapBetweenSigns;
        PlaceSign(sign, false, std::clamp(overLines - FindTaken(sign).top, 0, GapBetweenSigns));
    }

    // The reach counts from the height of the sign, so it is taken off to bring the facing edge to
    // the gap. If 10 is taken, the gap is 1 and the sign reaches from its height down to -2, it
    // gets 13, and its lower edge lies at 11.
    void PlaceSign(StaffSign& sign, bool below, int32_t gap)
    {
        const Extent taken = FindTaken(sign);
        sign.SetHeight(below ? taken.bottom - gap - sign.GetReach().top : taken.top + gap - sign.GetReach().bottom);
        AddSign(sign);
    }

    // Starts with the lines of the staff, so that a sign over an empty bar still keeps off them.
    // Then it unites what is taken along all stretches of the sign, which gives one height for its
    // whole length.
    Extent FindTaken(const StaffSign& sign) const
    {
        Extent taken = ExtentOfLines(*sign.GetStretches().front().measure);
        for (const auto& [measure, from, to] : sign.GetStretches()) {
            taken.Unite(obstacles.Find(*measure, from, to));
            const size_t line = lineOfBar[measure->GetIndex()];
            // Only a sign that reaches back before the music of the first bar of a line can meet
            // the clef and key there.
            if (from < 0 && line < lines.size() && measure == &lines[line]->FirstMeasure())
                taken.Unite(FindOpeningSigns(*lines[line], from, to));
        }
        return taken;
    }

    /// Returns how far the number, the clef and the key reach with which a line begins, for words that stand over them.
    /// The music is behind them and has its usual distances, so they are no obstacles for all.
    static Extent FindOpeningSigns(const StaffLine& line, int32_t from, int32_t to)
    {
        constexpr int32_t MoreThanInBar = Steps(2); // of a clef, which is smaller there
        const CMeasure& measure = line.FirstMeasure();
        Extent found = ExtentOfLines(measure);
        // The signs at the start of a line are given by x, so the stretch is converted once and
        // compared with each. One that merely touches it does not count.
        const auto add = [&, left = measure.XOfPosition(from),
                          right = measure.XOfPosition(to)](int32_t begin, int32_t end, Extent extent) {
            if (left < end && begin < right)
                found.Unite(extent);
        };
        // The number stands over the topmost visible staff only. It must be added first, while the
        // top found so far is still that of the lines, from which its height counts.
        if (line.GetSystemLine().FirstVisibleStaff() == &line &&
            ShowsBarNumber(*measure.GetSystem().GetStartBarline(), true, false))
            add(-line.GetStaffSpace(), line.GetStaffSpace(),
                {found.top + NumberOfBar.top, found.top + NumberOfBar.bottom});
        const SystemColumn& column = line.GetSystemLine().GetColumns().front();
        const CClefChunk* clef = measure.GetStartClef();
        // Without a clef, or when the column leaves no width for one, the key is not looked at
        // either, because its places depend on the clef.
        if (clef == nullptr || column.pad == column.clefEnd)
            return found;
        add(column.pad, column.clefEnd,
            {clef->GetTopPosition() * HeightOfStep + MoreThanInBar,
             clef->GetBottomPosition() * HeightOfStep - MoreThanInBar});
        const CKeySignatureChunk* key = measure.GetKeySignature().get();
        if (key != nullptr && key->GetCount() > 0) {
            // The places come from the clef and from whether the key has flats, not from the
            // number of its signs. So a key with one sharp counts as high as the full row.
            const auto& steps =
                CClefChunk::GetKeySignaturePositions(clef->GetKind(), key->GetKind() == CKeySignatureChunk::Flats);
            const auto [lowest, highest] = std::minmax_element(steps.begin(), steps.end());
            add(column.clefEnd, column.keyEnd,
                {HeightAt(*highest) + HalfOfAccidental, HeightAt(*lowest) - HalfOfAccidental});
        }
        return found;
    }

    // Enters the sign as it stands now, so its height must be set before. Without this later signs
    // would be put on top of it.
    void AddSign(const StaffSign& sign)
    {
        for (const auto& [measure, from, to] : sign.GetStretches())
            obstacles.Add(*measure, from, to, sign.GetExtent());
    }

    /// Returns the staff line beside this one that the other hand of the player has; null when there is none.
    static const StaffLine* FindOtherHand(const StaffLine& line, int step)
    {
        // A step of 1 leads to the staff line below and -1 to the one above. Past the first or the
        // last, or outside the grand staff, there is no other hand.
        const auto& all = line.GetSystemLine().GetStaffLines();
        const int index = line.GetSystemLine().IndexOfStaffLine(line) + step;
        const StaffLine* other =
            index < 0 || index >= static_cast<int>(all.size()) ? nullptr : all[static_cast<size_t>(index)].get();
        return other != nullptr && other->GetStaff().IsInGrandStaffWith(line.GetStaff()) ? other : nullptr;
    }

    /// Those of both hands stand under the lower one: there no beams lead from staff to staff.
    void PlacePedals(const StaffLine& line)
    {
        constexpr const Sign& Mark = SignOf(tags::Pedal);
        // The upper staff leaves its pedals alone. They are placed together with those of the
        // lower one when its turn comes.
        if (FindOtherHand(line, 1) != nullptr)
            return;
        // Visits the pedals of this staff and then those of the hand above. The function always
        // gets the bar of this staff with the same index, because the obstacles searched are those
        // around this staff.
        const auto forEachPedal = [&](const auto& function) {
            for (const StaffLine* owner : {&line, FindOtherHand(line, -1)}) {
                for (CMeasureChunk* pedal = nullptr;
                     owner != nullptr && (pedal = owner->FirstChunk(pedal, tags::Pedal)) != nullptr;) {
                    const auto [from, to] = StaffObstacles::ReachOf(*pedal, Mark);
                    function(static_cast<CMeasureSimplePosChunk&>(*pedal), owner == &line,
                             *staff.GetMeasure(pedal->GetMeasure()->GetIndex()), from, to);
                }
            }
        };
        // One pass finds the lowest height that any pedal needs, and a second one gives it to all.
        // The heights must not be set in the first, as a later pedal may still push the row down.
        int32_t height = INT32_MAX; // the same for all
        forEachPedal([&](const auto&, bool, const CMeasure& measure, int32_t from, int32_t to) {
            height = std::min(height, StaffObstacles::HeightBeyond(obstacles.Find(measure, from, to), Mark, true));
        });
        forEachPedal([&](auto& pedal, bool isOwn, const CMeasure& measure, int32_t from, int32_t to) {
            // The height was found for this staff. A pedal of the hand above stores it from its
            // own staff, so the offset for the own staff is exchanged for that of the staff below.
            pedal.SetPitch(isOwn ? height : height - HeightFromOwnStaff + HeightFromStaffBelow);
            obstacles.Add(measure, from, to, {height, height - Mark.below});
        });
    }

    void PlaceChordSymbols(const StaffLine& line, const Row& row)
    {
        constexpr int32_t GapBetweenNames = Steps(0.75);
        // The row clears the highest obstacle of the whole line, not only those under the symbols,
        // and lies at least 3 steps above the lines. So the symbols of a line stay level.
        const int32_t height =
            std::max(obstacles.Find(line).top + GapBetweenSigns, ExtentOfLines(line.FirstMeasure()).top + Steps(3));
        Row upwards = row; // what stands over another symbol stays there
        // Sorted by their old heights, a lower symbol has its new place before the one above it
        // asks for it.
        std::stable_sort(upwards.begin(), upwards.end(),
                         [](const StaffSign* a, const StaffSign* b) { return a->GetHeight() < b->GetHeight(); });
        // All partners are looked up before the first symbol moves, while the old heights still
        // tell which stands over which. Words have no partner.
        std::vector<CGuitarChordChunk*> under;
        for (const StaffSign* symbol : upwards)
            under.push_back(symbol->GetTag() == tags::GuitarChord
                                ? FindSymbolUnder(static_cast<const CGuitarChordChunk&>(symbol->GetObject()))
                                : nullptr);
        for (size_t i = 0; i < upwards.size(); ++i) {
            StaffSign& symbol = *upwards[i];
            // The extent of the symbol below is read anew here, after it was moved, and the upper
            // one goes a small gap over it. Those without a partner take the common height.
            const int32_t bottom =
                under[i] == nullptr ? height : StaffSign(*under[i]).GetExtent().top + GapBetweenNames;
            // The height of a chord symbol is its lower edge. A text needs its reach taken off to
            // bring its lower edge there.
            symbol.SetHeight(symbol.GetTag() == tags::Text ? bottom - symbol.GetReach().bottom : bottom);
            AddSign(symbol);
        }
    }

    void PlacePedalLines(const Row& row)
    {
        // The piece that needs the most room decides for the row: if one needs -9 and another -12,
        // both go to -12. Figures of a bass are in the same row.
        int32_t height = INT32_MAX;
        for (const StaffSign* pedal : row)
            height = std::min(height, FindTaken(*pedal).bottom - GapBetweenSigns - pedal->GetReach().top);
        for (StaffSign* pedal : row) {
            pedal->SetHeight(height);
            AddSign(*pedal);
        }
    }

    /// "Allegro" and its metronome mark stand side by side, as high as one of them needs.
    void PlaceTempos()
    {
        std::vector<StaffSign*> marks;
        std::vector<const CScoreObject*> placed;
        for (StaffSign& sign : signs) {
            if (sign.GetTag() == tags::TempoMark)
                marks.push_back(&sign);
        }
        for (StaffSign* mark : marks) {
            // Marks without a word beside them are left to the loop at the end.
            CTempoSymbolChunk* word = FindWordBeside(static_cast<const CTempoMarkChunk&>(mark->GetObject()));
            if (word == nullptr)
                continue;
            StaffSign pair[] = {*mark, StaffSign(*word)};
            // Both heights are found before either sign is entered, or else the second would give
            // way to the first and stand over it.
            const int32_t height = std::max(FindHeightAbove(pair[0]), FindHeightAbove(pair[1]));
            for (StaffSign& sign : pair) {
                sign.SetHeight(height);
                AddSign(sign);
                // The objects are remembered and not the signs, since the pair consists of copies
                // and the loop below goes through the list itself.
                placed.push_back(&sign.GetObject());
            }
        }
        // What has no partner is placed alone, on its own side. The words go first, so the marks
        // stand outside them where they meet.
        for (const RecordTag kind : {tags::TempoSymbol, tags::TempoMark}) {
            for (StaffSign& sign : signs) {
                if (sign.GetTag() == kind && std::find(placed.begin(), placed.end(), &sign.GetObject()) == placed.end())
                    PlaceSign(sign);
            }
        }
    }

    // The same height that PlaceSign gives above the staff with the usual gap, without moving or
    // entering the sign.
    int32_t FindHeightAbove(const StaffSign& sign) const
    {
        return FindTaken(sign).top + GapBetweenSigns - sign.GetReach().bottom;
    }

    void PlaceLyrics(const StaffLine& line)
    {
        const int verses = line.MaxLyricLineCount();
        if (verses == 0)
            return;
        // The words start below the lowest obstacle of the line, but never higher than position
        // -2, even when nothing hangs below the staff.
        const int32_t top = std::min(obstacles.Find(line).bottom - GapOverLyrics, HeightAt(-2));
        // All bars of the line get the same value, so that a verse runs on one level from bar to
        // bar.
        for (CMeasure* measure : line.GetMeasures())
            measure->SetParam(CMeasure::BasePosition, top - RiseOfVerses(line, verses));
        const Extent words = {top, top - HeightOfVerses(line, verses)};
        ForEachStretchOfWords(line, [&](const CMeasure& measure, int32_t from, int32_t to) {
            // A tempo that began or ended nearer at their height would be read with them.
            const int32_t aside = StaffObstacles::AsPositions(measure, SpacesBesideLyrics * line.GetStaffSpace());
            obstacles.Add(measure, from - aside, to + aside, words);
            // Near the start of a bar the margin runs into the bar before. With a margin of 50 and
            // words from 10, the last 40 positions of that bar are taken as well. The first bar of
            // a line has none before it on the same line.
            if (from < aside && &measure != &line.FirstMeasure())
                obstacles.Add(*measure.GetPrevSystemMeasure(), MeasureWidth - aside + from, MeasureWidth, words);
        });
    }

    /// Those within the line. That at its start stands over the clef, before the signs of its bar.
    void AddNumbersOfBars(const StaffLine& line)
    {
        // Numbers belong to the system and are printed over its topmost visible staff alone.
        if (line.GetSystemLine().FirstVisibleStaff() != &line)
            return;
        const int32_t halfWidth = line.GetStaffSpace();
        for (const CMeasure* measure : line.GetMeasures()) {
            if (measure == &line.FirstMeasure() ||
                !ShowsBarNumber(*measure->GetSystem().GetStartBarline(), false, false))
                continue;
            const int32_t top = ExtentOfLines(*measure).top;
            const Extent number = {top + NumberOfBar.top, top + NumberOfBar.bottom};
            const CMeasure& before = *measure->GetPrevSystemMeasure();
            const int32_t end = before.GetSystemWidth();
            // The number straddles the barline, so one half is entered at the end of the bar
            // before and the other at the start of this one.
            obstacles.Add(before, before.PositionOfX(end - halfWidth), before.PositionOfX(end), number);
            obstacles.Add(*measure, measure->PositionOfX(0), measure->PositionOfX(halfWidth), number);
        }
    }

    /// What comes later stands over their brackets.
    void AddEndings(const StaffLine& line)
    {
        if (line.GetSystemLine().FirstVisibleStaff() != &line)
            return;
        // All endings of the line share this foot. The brackets are only entered here, over the
        // full width of each bar under them.
        const int32_t foot = FindFootOfEndings(line);
        for (const CMeasure* measure : line.GetMeasures()) {
            if (measure->GetSystem().IsUnderEnding())
                obstacles.Add(*measure, 0, MeasureWidth, {foot + HeightOfEnding, foot});
        }
    }

    // Segno, D.C. and the like

    void PlaceJumps(const StaffLine& line)
    {
        if (line.GetSystemLine().FirstVisibleStaff() != &line)
            return;
        // The barline that opens the line comes first, at x 0, which PlaceJumpsAt takes as the
        // mark of an opening barline. The others follow at the sum of the widths so far.
        PlaceJumpsAt(line, *line.FirstMeasure().GetSystem().GetStartBarline(), 0);
        int32_t x = 0;
        for (const CMeasure* measure : line.GetMeasures()) {
            x += measure->GetSystemWidth();
            PlaceJumpsAt(line, *measure->GetSystem().GetEndBarline(), x);
        }
    }

    /// The signs of a barline stand beside its words, at the same height.
    void PlaceJumpsAt(const StaffLine& line, const CBarlineChunk& barline, int32_t x)
    {
        const bool opensLine = x == 0;
        // A barline between two lines is visited for both. Its words are placed only at the end of
        // the first, and its signs only at the start of the second.
        const bool closesLine = barline.GetPrecedingBar() == &line.LastMeasure().GetSystem();
        CJumpChunk* words = nullptr;
        int32_t wordsX = x;
        for (const auto& jump : barline.GetJumps()) {
            if (jump->IsInstruction() && !opensLine && !jump->IsHidden()) {
                words = jump.get();
                // At the end of a line the words are moved left by their right reach: with a reach
                // of 6 and a staff space of 10 by 60 units, so that they end at the barline. A
                // shift that was set by hand is left as it is.
                if (closesLine && words->GetXOffset() == 0) // They are drawn within the line.
                    wordsX = x - words->GetReach().right * line.GetStaffSpace();
                PlaceJump(line, *words, wordsX, FindHeightOfJump(line, *words, wordsX));
            }
        }
        // Beside words the sign moves right to leave them room. Alone it stands at the barline.
        const int32_t signX = words == nullptr ? x : x + CJumpChunk::SpacesBesideInstruction * line.GetStaffSpace();
        for (const auto& jump : barline.GetJumps()) {
            if (!jump->IsSign() || closesLine || jump->IsHidden())
                continue;
            const int32_t height = FindHeightOfJump(line, *jump, signX);
            // The higher of the two needs wins. If that is the sign, the words are placed a second
            // time to come up to it.
            PlaceJump(line, *jump, signX, words == nullptr ? height : std::max(height, words->GetPitch()));
            if (words != nullptr && words->GetPitch() < height)
                PlaceJump(line, *words, wordsX, height);
        }
    }

    /// Calls the function with each measure that a jump at this x reaches into, and from which position to which.
    template <class Function>
    static void ForEachMeasureAt(const StaffLine& line, const CJumpChunk& jump, int32_t x, Function function)
    {
        constexpr int Gap = 1; // staff spaces, on both sides
        // The reach is counted in staff spaces from the jump's own place, which includes its
        // offset.
        const int32_t from = x + jump.GetXOffset() - (jump.GetReach().left + Gap) * line.GetStaffSpace();
        const int32_t to = x + jump.GetXOffset() + (jump.GetReach().right + Gap) * line.GetStaffSpace();
        int32_t left = 0;
        for (const CMeasure* measure : line.GetMeasures()) {
            const int32_t right = left + measure->GetSystemWidth();
            // A bar that the stretch only touches is left out. The positions passed on are not cut
            // to the bar, so they may lie before its start or beyond its end.
            if (from < right && left < to)
                function(*measure, measure->PositionOfX(from - left), measure->PositionOfX(to - left));
            left = right;
        }
    }

    /// It is beyond all that the jump would cover.
    int32_t FindHeightOfJump(const StaffLine& line, const CJumpChunk& jump, int32_t x) const
    {
        constexpr int32_t GapAtNumber = GapBetweenSigns + SignOf(tags::Jump).below;
        // The least height without obstacles. At the start of a line it clears the bar number,
        // whether one is shown or not.
        const int32_t usual = x == 0 ? NumberOfBar.top + GapAtNumber : Steps(4); // A line begins with a number.
        int32_t height = ExtentOfLines(line.FirstMeasure()).top + usual;
        ForEachMeasureAt(line, jump, x, [&](const CMeasure& measure, int32_t start, int32_t end) {
            // What the jump reaches below its height is added, so that its lower edge keeps the
            // gap and not its middle.
            height =
                std::max(height, obstacles.Find(measure, start, end).top + GapBetweenSigns + SignOf(tags::Jump).below);
        });
        return height;
    }

    void PlaceJump(const StaffLine& line, CJumpChunk& jump, int32_t x, int32_t height)
    {
        // Only the height changes; the offset is handed back as it was.
        jump.SetPlace(height, jump.GetXOffset());
        ForEachMeasureAt(line, jump, x, [&](const CMeasure& measure, int32_t start, int32_t end) {
            obstacles.Add(measure, start, end, {height + SignOf(tags::Jump).above, height - SignOf(tags::Jump).below});
        });
    }

    void SetSpaces(const StaffLine& line)
    {
        const CMeasure& first = line.FirstMeasure();
        const Extent lines = ExtentOfLines(first);
        const Extent taken = obstacles.Find(line);
        // What rises above the lines of the staff, less the part that the missing lines of a small
        // staff account for. The value below is its mirror image.
        const int32_t above = taken.top - lines.top - line.GetHeightOfMissingLines(first, false);
        const int32_t below = lines.bottom - taken.bottom - line.GetHeightOfMissingLines(first, true);
        const auto asLength = [&](int32_t height) {
            // Two steps make one staff space: 6 steps with the gap included give 300 units at a
            // staff space of 100. The product is formed in 64 bits, as it may exceed 32 before the
            // division. A bare staff still gets LeastSpace.
            return static_cast<int32_t>(int64_t{std::max(height + GapBetweenSigns, LeastSpace)} * line.GetStaffSpace() /
                                        Steps(2));
        };
        for (CMeasure* measure : line.GetMeasures()) {
            // Each bar carries the space of the whole line, cut to the largest 16-bit value.
            measure->SetParam(CMeasure::SpaceAbove, std::min(asLength(above), int32_t{INT16_MAX}));
            measure->SetParam(CMeasure::SpaceBelow, std::min(asLength(below), int32_t{INT16_MAX}));
        }
    }

    CStaff& staff;
    const SymbolSides& sides;
    // Belongs to the caller, who may have entered notes before and finds all signs in it
    // afterwards.
    StaffObstacles& obstacles;
    std::vector<bool> sung;        ///< By bar: whether its line has lyrics.
    std::vector<size_t> lineOfBar; ///< Those that hide the staff have none.
    // The values in lineOfBar are places in this list.
    std::vector<const StaffLine*> lines;
    // Complete before the first kind is placed; from then on rows hold pointers into it.
    std::vector<StaffSign> signs;
};

} // namespace

// Enters what the bar holds before any sign is placed: clefs, edges, the number of a long rest,
// visiting notes and its own chords and rests. A second call for the same bar would enter all of
// it again.
void AddNotes(StaffObstacles& obstacles, const CMeasure& measure, const SymbolSides& sides)
{
    // Each chord or rest is taken as one layout clearance wide from its position. Slurs that lead
    // to another staff enlarge its extent.
    const auto add = [&](const CDurationChunk& chunk, Extent extent) {
        const int32_t position = chunk.GetVerticalEvent()->GetPosition();
        obstacles.Add(measure, position, position + measure.GetLayoutClearance(),
                      WithSlursBetweenStaves(chunk, extent, sides));
    };
    if (!measure.HoldsOnlyVerticalEvents())
        AddClefs(obstacles, measure);
    AddEdges(obstacles, measure);
    AddNumberOfRest(obstacles, measure);
    // Notes of other staves that are written on this one are obstacles here too.
    ForEachGuest(measure, add);
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    obstacles.Reserve(measure, events.size() + 2); // and some accidentals
    for (const CVerticalEventChunk* event : events) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            // A hidden chord blocks nothing, and neither do its accidentals and dots.
            if (chunk->IsHidden())
                continue;
            add(*chunk, ExtentOf(*chunk));
            // Rests have neither accidentals nor dots to enter, and only a stem may be cast below.
            if (chunk->tag != tags::Stem)
                continue;
            const auto& stem = static_cast<const CStemChunk&>(*chunk);
            if (stem.HasAccidentals())
                AddAccidentals(obstacles, measure, stem);
            if (stem.GetDots() > 0)
                AddDots(obstacles, measure, stem);
        }
    }
}

// Works on one staff at a time. The guests go to PlaceDynamics unchanged, and the list returned is
// the one that it leaves over.
std::vector<DynamicSign> PlaceSigns(CStaff& staff, const SymbolSides& sides, StaffObstacles& obstacles,
                                    const std::vector<SystemLine*>& lines, const std::vector<DynamicSign>& guests,
                                    int32_t typicalStaffSpace)
{
    return SignPlacer(staff, sides, obstacles).Run(lines, guests, typicalStaffSpace);
}

bool HasMostStemsDown(const CTupletChunkData& tuplet)
{
    // Each chord with its stem down counts 1 and each other chord -1, while rests count 0. Two
    // down and one up give 1, thus true; a draw gives 0, thus false.
    int downwards = 0;
    for (const CDurationChunk* chunk : tuplet.GetCovered())
        downwards += !chunk->HoldsNotes() ? 0 : chunk->IsStemDown() ? 1 : -1;
    return downwards > 0;
}

} // namespace vx
