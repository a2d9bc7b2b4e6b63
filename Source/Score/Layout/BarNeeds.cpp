/*
 * Works out how much room a bar needs, as demands between two moments, which the constructor
 * gathers in a fixed order. CollectMeasure reads one staff after the other and fills the columns,
 * the runs of equal notes, the outlines and the first demands. Only when all staves are known can
 * GiveRoomToInsertions and KeepNotesApart compare neighbours. CollectTexts then adds lyrics, chord
 * symbols, figures and pedals. ListDemands comes last: it turns times into indices of columns,
 * which would be wrong if a column were still added, and keeps the demands of notes and texts
 * apart.
 */
#include "Score/Layout/BarNeeds.h"

#include "Framework/Core/TextConversions.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/GuitarChordDrawer.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <array>
#include <iterator>
#include <numeric>
#include <set>
#include <string_view>
#include <utility>

namespace vx {

namespace {

// In widths of a note head
constexpr double GapBeforeClef = 0.25;
constexpr double AirAtStart = 1.2; // what a tight bar takes of that for its notes
constexpr double AirAtEnd = 0.8;   // and of the room behind its last note

// These stand for the two barlines, and sort before and after the time of any note.
constexpr int32_t StartOfBar = INT32_MIN;
constexpr int32_t EndOfBar = INT32_MAX;

// Texts are not measured, because fonts belong to the GUI thread.
constexpr int32_t RoomBetweenDiagrams = 1152; // layout units, with half a string on both sides of each

// In staff spaces, with a gap
constexpr double RoomOfPedal = 3.2;
constexpr double RoomOfPedalStar = 1.9;

/// Returns how wide the text is, in heights of its font: exactly for the usual one, about for others.
double EstimateWidth(const QString& text, const FontDescription& font)
{
    struct Letters
    {
        std::string_view letters;
        double width;
    };
    // A letter that is in none of these groups takes UsualWidth.
    static constexpr Letters Unusual[] = {
        {" .,", 0.25},   {"ijlt;:/", 0.28}, {"'", 0.18},    {"fr-!()[]I", 0.33}, {"sJ", 0.39},
        {"acez?", 0.44}, {"FPS+", 0.56},    {"ELTZ", 0.61}, {"BCR", 0.67},       {"ADGHKNOQUVXYw", 0.72},
        {"m", 0.78},     {"M", 0.89},       {"W", 0.94},
    };
    constexpr double UsualWidth = 0.5;
    constexpr std::string_view UsualFace = "Times New Roman";
    constexpr int BoldestUsual = 400;
    constexpr double OtherFont = 1.12; // Most are wider.
    double sum = 0;
    for (const QChar letter : text) {
        // A letter with an accent counts as its base letter, so "é" is as wide as "e". One that
        // Latin-1 lacks turns into 0, which no group contains, and takes the usual width.
        const QChar plain = letter.decompositionTag() == QChar::Canonical ? letter.decomposition().at(0) : letter;
        const auto* found = std::find_if(std::begin(Unusual), std::end(Unusual), [&](const Letters& group) {
            return group.letters.find(plain.toLatin1()) != std::string_view::npos;
        });
        sum += found == std::end(Unusual) ? UsualWidth : found->width;
    }
    // "Max" gives 0.89 + 0.44 + 0.5 = 1.83 in the usual face, and about 2.05 in another one or in
    // bold.
    const bool isUsual = font.weight <= BoldestUsual && font.faceName == UsualFace;
    return isUsual ? sum : OtherFont * sum;
}

} // namespace

CVerticalEventChunk* BarNeeds::AsEvent(CMeasureChunk& chunk)
{
    return chunk.tag == tags::VerticalEvent ? static_cast<CVerticalEventChunk*>(&chunk) : nullptr;
}

double BarNeeds::RoomBehindGrace(const CVerticalEventChunk& event)
{
    // The result is in widths of a head: the extent counts in parts of one, of which HeadQuarters
    // make a whole.
    return std::max(LeastGap, static_cast<double>(event.GetRightExtent()) / HeadQuarters);
}

bool BarNeeds::EndsRepeat(const CSystem& bar)
{
    const CBarlineChunk::Kind kind = bar.GetEndBarline()->GetKind();
    return kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat;
}

double BarNeeds::DepthOfEnd(const CMeasure& measure)
{
    const CSystem& bar = measure.GetSystem();
    const CBarlineChunk::Kind kind = bar.GetEndBarline()->GetKind();
    // Other barlines count as having no depth, so that callers can add or subtract the result
    // without asking for the kind.
    return EndsRepeat(bar) || kind == CBarlineChunk::Final
               ? DepthOfLastBarline(kind, measure.GetParam(CMeasure::LineSpacing))
               : 0;
}

double BarNeeds::DistanceBehindClef(const CMeasureChunk& clef)
{
    // The cast tests nothing: the caller has to pass a clef. The result is in widths of a head.
    const ClefKind& kind = GetClefKind(static_cast<const CClefChunk&>(clef).GetKind());
    return kind.glyph == ClefGlyph::C ? 2.6 : 2.25;
}

/// Returns how far the number of the first fret stands out to the right of a diagram, with a gap.
static double RoomBesideDiagram(const CGuitarChordChunk& symbol)
{
    const int32_t shown = symbol.GetAppearanceInForce();
    const CString text = CGuitarChordChunkDrawer::DescribeFirstFret(symbol.GetChord());
    // The number matters only beside a diagram; where the name alone is shown, or the chord has no
    // such text, it takes no room.
    if (text.IsEmpty() || (shown != setting::ChordNameAndFretboard && shown != setting::FretboardOnly))
        return 0;
    const FontDescription font = ScoreFontSet::DescribeChordNames(symbol.GetMeasure()->GetScore().GetDocument(), true);
    return EstimateWidth(text.ToQString(), font) * font.height * CGuitarChordChunkDrawer::FirstFretTextSize;
}

/// Returns how much room the widest line of a text takes, with a gap, which is given in heights of its letters.
static double RoomOfText(const CTextChunk& text, double gap)
{
    const tagETextStyle& style = text.GetMeasure()->GetScore().textStyles.GetStyle(text.GetTextData().styleIndex);
    double width = 0;
    for (const std::u32string& line : text.GetTextData().lines)
        width = std::max(width, EstimateWidth(QString::fromStdU32String(line), style.font));
    // The gap is added once, to the widest line: 3 heights with a gap of 0.5 take 3.5 times the
    // line pitch.
    return (width + gap) * CTextDataDrawer::GetLinePitch(style, CTextDataDrawer::InLayoutUnits);
}

// A head counts as nine eighths of a staff space: a space of 240 gives 270.
double BarNeeds::HeadOf(const CMeasure& measure) { return measure.GetParam(CMeasure::LineSpacing) * 9 / 8; }

// Without its shift an event falls on the same key as the others of its moment, and so shares
// their column instead of opening one beside it.
int32_t BarNeeds::TimeKeyOf(const CVerticalEventChunk& event) { return event.GetTime() - event.GetTimeShift(); }

double BarNeeds::RoomOfChordSymbol(const CGuitarChordChunk& symbol)
{
    constexpr double GapOfNames = 0.5; // in heights of the font
    const int32_t shown = symbol.GetAppearanceInForce();
    const bool hasDiagram = shown == setting::ChordNameAndFretboard || shown == setting::FretboardOnly;
    const FontDescription font = ScoreFontSet::DescribeChordNames(symbol.GetMeasure()->GetScore().GetDocument(),
                                                                  shown == setting::ChordNameAndFretboard);
    const double name = (EstimateWidth(symbol.BuildDocumentChordName().ToQString(), font) + GapOfNames) * font.height;
    const auto strings = static_cast<int32_t>(symbol.GetChord().GetStringCount());
    // Name and diagram stand one above the other, so the wider one decides. A chord without
    // strings has no diagram to make room for.
    return std::max(name, hasDiagram && strings > 0 ? strings * StringSpacing + RoomBetweenDiagrams : 0.0);
}

double BarNeeds::RoomOfSyllable(const CSystem& bar, const LyricSyllable& syllable)
{
    constexpr double GapOfWords = 0.35;
    constexpr double GapOfHyphen = 0.55;
    // A lone "_" is no word to be kept clear, and neither is a syllable in a part that does not
    // show its words.
    if (syllable.IsEmpty() || syllable.text == "_" || !ShowsWords(bar.GetPart()))
        return 0;
    const tagETextStyle& style = bar.GetScore().textStyles.GetStyle(CETextStyleMgr::LyricStyle);
    // The gap behind a syllable is wider when a hyphen has to stand in it.
    return (EstimateWidth(syllable.text.ToQString(), style.font) +
            (syllable.separator == '-' ? GapOfHyphen : GapOfWords)) *
           CTextDataDrawer::GetLinePitch(style, CTextDataDrawer::InLayoutUnits);
}

// Until the lines are chosen, a bar is known to open one only if it is the first of its part.
// CollectMeasure leaves out the clef at the start of such a bar.
BarNeeds::BarNeeds(CSystem& bar, Lines lines, const SystemLine* line)
    : bar(bar), lines(lines),
      opensLine(bar.IsFirstInPart() || (lines == AreChosen && line != nullptr && &line->FirstBar() == &bar))
{
    for (const auto& measure : bar.GetMeasures()) {
        if (!measure->GetStaff().IsOssia())
            measures.push_back(measure.get());
    }
    // Ossias follow the main staves, and count only where they are visible and hold more than a
    // rest for the whole bar.
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->GetStaff().IsOssia() && measure->IsVisible() && measure->GetWholeMeasureRest() == nullptr)
            measures.push_back(measure.get());
    }
    std::vector<PlacedOutline> outlines;
    // A chunk adds one outline at most, so the number of chunks is enough for all of them.
    outlines.reserve(std::accumulate(measures.begin(), measures.end(), size_t{0}, [](size_t sum, const auto* measure) {
        return sum + measure->GetChunks().size();
    }));
    for (const CMeasure* measure : measures)
        CollectMeasure(*measure, outlines);
    // Start, length and count make up the key: two staves with four equal notes from time 0 leave
    // a single run. The exchange empties the list before the runs that are kept go back into it.
    std::set<std::array<int32_t, 3>> known; // Many staves share their rhythm.
    for (const EqualNotes& run : std::exchange(runs, {})) {
        if (known.insert({run.first.start, run.first.length, run.count}).second)
            runs.push_back(run);
    }
    GiveRoomToInsertions();
    KeepNotesApart(outlines);
    for (const CMeasure* measure : measures)
        CollectTexts(*measure);
    ListDemands();
    // The last note of a staff asks for no more than others while another staff goes on: its rhythm would limp.
    if (!columns.empty())
        columns.back().rightRoom = columns.back().roomAtBarline + RoomOfEndingRepeat();
}

// Goes through the chunks in their order. Grace notes and clefs get no column of their own: their
// room adds up in roomBefore until the next full event takes it over, or the barline if none
// follows.
void BarNeeds::CollectMeasure(const CMeasure& measure, std::vector<PlacedOutline>& outlines)
{
    const double head = HeadOf(measure);
    double roomBefore = 0; // for the grace notes and clefs since the last event
    int32_t previousTime = StartOfBar;
    std::array<size_t, CStaff::VoiceCount> latestRuns; // their indices
    // SIZE_MAX is never the index of a run, so the first note of each voice begins a new one.
    latestRuns.fill(SIZE_MAX);
    for (const auto& chunk : measure.GetChunks()) {
        // The clef before the signatures is not part of the room between notes, and neither is one
        // at position 0 when the bar opens a line.
        if (chunk->tag == tags::Clef && chunk.get() != measure.FindClefBeforeSignatures() &&
            (chunk->GetPosition() != 0 || !opensLine))
            roomBefore += (GapBeforeClef + DistanceBehindClef(*chunk)) * head;
        const CVerticalEventChunk* event = AsEvent(*chunk);
        if (event == nullptr)
            continue;
        const double left = head * event->GetRoomBefore() / HeadQuarters;
        const double right = head * event->GetRightExtent() / HeadQuarters;
        if (event->IsGrace()) {
            roomBefore += left + head * RoomBehindGrace(*event);
            continue;
        }
        const int32_t time = TimeKeyOf(*event);
        for (const CDurationChunk* voice : event->CollectVoices()) {
            if (voice->IsHidden() && !voice->HasBeam()) // Many files play trills by hidden notes.
                continue;
            const int32_t length = voice->GetLength(true);
            size_t& run = latestRuns[static_cast<size_t>(voice->GetVoice())];
            // A run goes on only with notes of equal length and without a gap. Notes of length 480
            // at 0, 480 and 960 make one run of three; one of length 240 at 1440 begins the next.
            const bool goesOn = run < runs.size() && runs[run].first.length == length && runs[run].GetEnd() == time;
            if (!goesOn) {
                run = runs.size();
                runs.push_back({{time, length}, 0});
            }
            ++runs[run].count;
        }
        // An event at time 0 keeps a distance from the barline; a later first event has a gap
        // before it anyway.
        const double ownBefore = left + (time == 0 ? RoomAtStart * head : 0);
        const double before = ownBefore + roomBefore;
        // The first event is measured from the barline. A later one gets a demand here only if
        // something stands before it, because KeepNotesApart sees to plain neighbours. The last
        // outline is still that of the previous event, so this has to come before the new one is
        // added.
        if (previousTime == StartOfBar)
            demands.push_back({StartOfBar, time, before, false, time == 0 ? AirAtStart * head : 0});
        else if (roomBefore > 0)
            demands.push_back({previousTime, time, head * outlines.back().outline.GetRight() + before, false});
        const bool isExact = lines == AreChosen; // No line breaks elsewhere for trifles.
        outlines.push_back({time, head, EventOutline(*event, isExact)});
        SpacingColumn& column = GetOrAddColumn(time);
        column.leftRoom = std::max(column.leftRoom, ownBefore);
        // Whether this room may go to the column depends on the other staves, so it is kept until
        // they have been read.
        if (roomBefore > 0)
            insertions.push_back({previousTime, time, before});
        previousTime = time;
        column.rightRoom = std::max(column.rightRoom, right);
        // An event with nothing behind it in the measure keeps one more head of room before the
        // barline.
        column.roomAtBarline = std::max(column.roomAtBarline, right + (chunk == measure.GetChunks().back() ? head : 0));
        roomBefore = 0;
    }
    // At least one head stays free before the barline, or more when grace notes or a clef stand
    // there.
    const double roomAtEnd = std::max(roomBefore, head) + RoomOfEndingRepeat();
    // The depth of a final barline comes off the air. That of a repeat does not, because its room
    // is already part of roomAtEnd.
    const double airAtEnd = AirAtEnd * head - (EndsRepeat(bar) ? 0 : DepthOfEnd(measure));
    // A staff without a full event makes one demand across the whole bar.
    if (previousTime == StartOfBar)
        demands.push_back({StartOfBar, EndOfBar, roomAtEnd, false});
    else
        demands.push_back({previousTime, EndOfBar, head * outlines.back().outline.GetRight() + roomAtEnd, false,
                           roomBefore == 0 ? airAtEnd : 0});
    // What stands behind the last event widens its column towards the barline only, since no other
    // note follows in this staff.
    if (previousTime != StartOfBar && roomBefore != 0) {
        SpacingColumn& last = columns[FindColumn(previousTime)];
        last.roomAtBarline = std::max(last.roomAtBarline, last.rightRoom + roomBefore);
    }
}

// The room goes to the column only when no other staff has one in between. Grace notes between 0
// and 960 widen the column at 960, but not if another staff has a note at 480: then the demand
// from 0 to 960 is enough, and the room may spread over both gaps.
void BarNeeds::GiveRoomToInsertions()
{
    for (const Insertion& insertion : insertions) {
        const size_t column = FindColumn(insertion.time);
        if (column == 0 || columns[column - 1].time <= insertion.previousTime)
            columns[column].leftRoom = std::max(columns[column].leftRoom, insertion.room);
    }
}

// Sorts the outlines by staff and time, and compares each moment with the one before it on the
// same staff. With notes at 0, 480 and 960 this gives the pairs 0 and 480, and 480 and 960.
void BarNeeds::KeepNotesApart(const std::vector<PlacedOutline>& outlines)
{
    struct Neighbour
    {
        int staff;
        const PlacedOutline* placed;
    };
    std::vector<Neighbour> inOrder;
    inOrder.reserve(outlines.size());
    for (const PlacedOutline& placed : outlines) {
        // A chord over two staves is entered under both, because it has neighbours on each of
        // them.
        for (int staff = placed.outline.GetFirstStaff(); staff <= placed.outline.GetLastStaff(); ++staff)
            if (!placed.outline.IsEmpty())
                inOrder.push_back({staff, &placed});
    }
    const auto comesBefore = [](const Neighbour& a, const Neighbour& b) {
        return std::pair(a.staff, a.placed->time) < std::pair(b.staff, b.placed->time);
    };
    if (!std::is_sorted(inOrder.begin(), inOrder.end(), comesBefore)) // Chords over two staves come late.
        std::stable_sort(inOrder.begin(), inOrder.end(), comesBefore);
    for (auto before = inOrder.begin(), moment = before; moment != inOrder.end();) {
        // All outlines of one staff and time form a group, which ends at the first that sorts
        // behind them.
        const auto next =
            std::find_if(moment, inOrder.end(), [&](const Neighbour& other) { return comesBefore(*moment, other); });
        // At the first moment of a staff this loop does nothing, since the group before belongs to
        // another one.
        for (; before != moment && before->staff == moment->staff; ++before) {
            for (auto after = moment; after != next; ++after)
                demands.push_back(
                    {before->placed->time, after->placed->time,
                     before->placed->head * before->placed->outline.FindDistanceTo(after->placed->outline), false});
        }
        // This group becomes the earlier one for the next turn, also where the loop above has
        // moved the iterator on.
        before = std::exchange(moment, next);
    }
}

void BarNeeds::CollectTexts(const CMeasure& measure)
{
    constexpr double GapOfChord = 0.5, GapOfFigures = 0.4;
    enum Row
    {
        // Verses count upwards from FirstVerse, which is 0, so the other rows need negative
        // numbers to stay apart from them.
        Figures = -3,
        Pedals,
        Chords,
        FirstVerse
    };
    const bool showsWords = ShowsWords(bar.GetPart());
    // Each row has its own map, so texts push apart only those of the same row: a syllable may
    // reach under a chord symbol.
    std::map<int, std::map<int32_t, Reach>> rows; // by row and time
    const CVerticalEventChunk* last = nullptr;
    double starWidth = 0;
    double symbolsBehindLast = 0; // to the middle of the last one
    for (const auto& chunk : measure.GetChunks()) {
        const CVerticalEventChunk* event = AsEvent(*chunk);
        if (event != nullptr && !event->IsGrace()) {
            // When several symbols follow one note, the middle of the last must come before the
            // next event. The exchange clears the distance, so that it is asked for once.
            if (symbolsBehindLast > 0)
                demands.push_back({TimeKeyOf(*last), TimeKeyOf(*event), std::exchange(symbolsBehindLast, 0), true});
            last = event;
            for (const LyricSyllable& syllable : event->GetLyrics()) {
                // A syllable is centred under its note, and takes half of its room on each side.
                if (const double room = RoomOfSyllable(bar, syllable); room != 0)
                    rows[FirstVerse + syllable.line][TimeKeyOf(*event)] = {room / 2, room / 2};
                hasLyrics = showsWords;
            }
            // The star of a release that came since the last event stands to the left of this one.
            if (starWidth != 0)
                rows[Pedals][TimeKeyOf(*event)].left += std::exchange(starWidth, 0);
        }
        else if (chunk->tag == tags::GuitarChord && last != nullptr) {
            const double room = RoomOfChordSymbol(static_cast<const CGuitarChordChunk&>(*chunk));
            Reach& reach = rows[Chords][TimeKeyOf(*last)];
            // A left reach of 0 marks the first symbol at this note. Symbols of 800 and 600 trace
            // as follows: the first gives 400 on both sides; the second sets symbolsBehindLast to
            // 400 + 300 = 700 and the right reach to 1000. The distance has to be taken before the
            // reach grows.
            symbolsBehindLast = reach.left == 0 ? 0 : reach.right + room / 2;
            reach.right += reach.left == 0 ? room / 2 : room;
            reach.left = reach.left == 0 ? room / 2 : reach.left;
            reach.right += RoomBesideDiagram(static_cast<const CGuitarChordChunk&>(*chunk));
        }
        else if (chunk->tag == tags::Text) {
            const auto& text = static_cast<const CTextChunk&>(*chunk);
            const bool isFigure = IsFigureOfBass(text);
            // Other texts ask for no room, so no note is looked for. The first line alone tells
            // whether a text names a chord.
            const CVerticalEventChunk* note = isFigure || NamesChord(U32ToUtf8String(text.GetTextData().GetLine(0)))
                                                  ? measure.FindNearestVerticalEvent(chunk->GetPosition(), 0)
                                                  : nullptr;
            if (note != nullptr && isFigure) // Several may follow each other under a long note.
                rows[Figures][TimeKeyOf(*note)].right += RoomOfText(text, GapOfFigures);
            else if (note != nullptr)
                rows[Chords][TimeKeyOf(*note)].right = RoomOfText(text, GapOfChord);
        }
        else if (chunk->tag == tags::Pedal) {
            CollectPedal(static_cast<const CPedalChunk&>(*chunk), rows[Pedals], starWidth);
        }
    }
    // A verse keeps half a head more before the barline, so that its last word does not run up to
    // the next bar.
    for (const auto& [row, reaches] : rows)
        CollectRow(reaches, row >= FirstVerse ? HeadOf(measure) / 2 : 0);
}

void BarNeeds::CollectPedal(const CPedalChunk& sign, std::map<int32_t, Reach>& row, double& starWidth)
{
    const CMeasure& measure = *sign.GetMeasure();
    const double space = measure.GetParam(CMeasure::LineSpacing);
    // A release has no reach at its own note: the width is left with the caller, which gives it to
    // the next event. Behind the last one it asks for nothing.
    if (sign.GetKind() == CPedalChunk::Release)
        starWidth = RoomOfPedalStar * space;
    else if (const CVerticalEventChunk* event = measure.FindNearestVerticalEvent(sign.GetPosition(), 0))
        row[TimeKeyOf(*event)].right = RoomOfPedal * space;
}

// Links each text to the next by the right reach of one and the left reach of the other, from
// barline to barline. Reaches of 150 at time 0 and 200 at 480 ask for 150 before the first note,
// 350 between the two, and 200 with toRight up to the end.
void BarNeeds::CollectRow(const std::map<int32_t, Reach>& reaches, double toRight)
{
    Demand demand = {StartOfBar, 0, 0, true};
    for (const auto& [time, reach] : reaches) {
        if (!HasColumn(time))
            continue; // a damaged file
        demands.push_back({demand.from, time, demand.room + reach.left, true});
        demand = {time, EndOfBar, reach.right, true};
    }
    if (demand.from != StartOfBar)
        demand.room += toRight;
    demands.push_back(demand);
}

void BarNeeds::ListDemands()
{
    // The demands leave the list here, which stays empty afterwards.
    for (const Demand& demand : std::exchange(demands, {})) {
        // An end for which there is no column counts from the next one.
        const size_t first = demand.from == StartOfBar ? 0 : FindColumn(demand.from + 1);
        // Gap number i lies before column i, and one more follows the last column. With columns at
        // 0, 480 and 960, a demand from 0 to 960 covers the gaps 1 and 2, and one from 960 to the
        // end of the bar covers gap 3.
        const size_t last = FindColumn(demand.to);
        // When both ends fall on the same column there is no gap between them that could give
        // room, and the demand is dropped.
        if (first <= last)
            BarSprings::AddDemand(demand.isForText ? demandsOfTexts : demandsOfNotes,
                                  {first, last, demand.room, demand.air});
    }
}

} // namespace vx
