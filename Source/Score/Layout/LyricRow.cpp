#include "Score/Layout/LyricRow.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Gap = Steps(0.5);

/// The height of a verse, in layout units.
int32_t PitchOfVerses(const StaffLine& line)
{
    const CScore& score = line.FirstMeasure().GetScore();
    return CTextDataDrawer::GetLinePitch(score.textStyles.GetStyle(CETextStyleMgr::LyricStyle), 100);
}

int32_t AsHeight(const StaffLine& line, int32_t length)
{
    return static_cast<int32_t>(int64_t{length} * Steps(2) / line.GetStaffSpace());
}

/// Each verse raises all of them by an eighth of its height.
int32_t RiseOfWords(const StaffLine& line, int verseCount)
{
    return AsHeight(line, PitchOfVerses(line) * verseCount / 8);
}

/// What stands at a staff between two positions, above or below its lines.
struct AtStaff
{
    int32_t from;
    int32_t to;
    int32_t height;              ///< that it reaches there
    bool isReadLikeWord = false; ///< A dynamic mark between two words would look like one of them.
};

/// The words of one bar, each from one position to another. Their letters are counted, not measured. Most bars leave
/// them room, and nobody asks for them.
class WordsOfBar
{
public:
    WordsOfBar(const CMeasure& measure, int32_t pitchOfVerses) : measure(measure), pitchOfVerses(pitchOfVerses) {}

    bool Meet(const AtStaff& sign)
    {
        if (!std::exchange(areKnown, true))
            Find();
        if (sign.isReadLikeWord)
            return !words.empty() && words.front().first <= sign.to && sign.from <= words.back().second;
        return std::any_of(words.begin(), words.end(),
                           [&](const auto& word) { return word.first <= sign.to && sign.from <= word.second; });
    }

private:
    void Find()
    {
        constexpr int LettersOfPitch = 5; // so many half letters are as wide as a line of text is high
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            int letters = 0;
            for (const LyricSyllable& syllable : event->GetLyrics())
                letters = std::max(letters, syllable.text.GetLength());
            const int32_t half = StaffObstacles::AsPositions(measure, letters * pitchOfVerses / LettersOfPitch);
            if (letters > 0)
                words.emplace_back(event->GetPosition() - half, event->GetPosition() + half);
        }
    }

    const CMeasure& measure;
    const int32_t pitchOfVerses;
    bool areKnown = false;
    std::vector<std::pair<int32_t, int32_t>> words;
};

/// Returns how far down a slur reaches.
int32_t FootOf(const CSlurChunkData& slur)
{
    const auto& points = slur.GetPoints();
    const int32_t bend = std::min({points[CSlurChunkData::FirstControl].y, points[CSlurChunkData::SecondControl].y, 0});
    return CompleteHeight(std::min(slur.GetEndHeight(true), slur.GetEndHeight(false))) + bend * 3 / 4;
}

/// The number hangs from the bracket.
int32_t FootOf(const CTupletChunkData& tuplet)
{
    constexpr int32_t Number = SignOf(tags::Tuplet).above + Gap;
    return std::min(CompleteHeight(tuplet.GetStartHeight()), CompleteHeight(tuplet.GetEndHeight())) - Number;
}

template <class Function>
void ForEachAtStaff(const CMeasure& measure, bool below, Function function)
{
    constexpr const Sign& Mark = SignOf(tags::Dynamic);
    const int32_t widthOfHead = measure.GetLayoutClearance();
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::VerticalEvent) {
            for (const CDurationChunk* voice : static_cast<const CVerticalEventChunk&>(*chunk).CollectVoices()) {
                if (!voice->IsHidden() || voice->HasBeam())
                    function(
                        AtStaff{chunk->GetPosition(), chunk->GetPosition() + widthOfHead, ExtentOf(*voice).On(below)});
            }
        }
        else if (chunk->tag == tags::Dynamic && !chunk->IsHidden()) {
            const auto [from, to] = StaffObstacles::ReachOf(*chunk, Mark);
            function(AtStaff{from, to, CompleteHeight(chunk->GetPitch()) + (below ? -Mark.below : Mark.above), true});
        }
    }
    constexpr int32_t HalfOfHairpin = SignOf(tags::Hairpin).above;
    const auto isTupletBelow = [](const CLongChunkData& spanner) {
        return spanner.tag == tags::Tuplet && static_cast<const CTupletChunkData&>(spanner).IsBelow();
    };
    for (const CLongChunk* piece : measure.GetPieces()) {
        const CLongChunkData& spanner = piece->GetData();
        const auto* slur = spanner.tag == tags::Slur ? static_cast<const CSlurChunkData*>(&spanner) : nullptr;
        const bool countsBelow = slur != nullptr || isTupletBelow(spanner); // Few rise to the words above.
        if (spanner.IsHidden() || (spanner.tag != tags::Hairpin && !(below && countsBelow)))
            continue;
        const int32_t middle = CompleteHeight(spanner.GetBasePitch());
        function(AtStaff{piece->IsFirstPiece() ? spanner.GetStartMarker()->GetPosition() : 0,
                         piece->IsLastPiece() ? spanner.GetEndMarker()->GetPosition() : MeasureWidth,
                         slur != nullptr          ? FootOf(*slur)
                         : isTupletBelow(spanner) ? FootOf(static_cast<const CTupletChunkData&>(spanner))
                                                  : middle + (below ? -HalfOfHairpin : HalfOfHairpin),
                         spanner.tag == tags::Hairpin});
    }
}

/// What belongs to another staff does not count here.
bool IsOwnHeight(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

} // namespace

int32_t FindClearLyricPosition(const StaffLine& line, int verseCount)
{
    const int32_t stored = line.FirstMeasure().GetParam(CMeasure::BasePosition);
    const int32_t rise = RiseOfWords(line, verseCount);
    int32_t top = stored + rise;
    for (const CMeasure* measure : line.GetMeasures()) {
        WordsOfBar words(*measure, PitchOfVerses(line));
        ForEachAtStaff(*measure, true, [&](const AtStaff& sign) {
            if (sign.height - Gap < top && IsOwnHeight(sign.height) && words.Meet(sign))
                top = sign.height - Gap;
        });
    }
    return top - rise;
}

int32_t FindRoomForWords(const StaffLine& line, int verseCount, const StaffLine* below)
{
    const auto asLength = [](const StaffLine& own, int32_t height) {
        return static_cast<int32_t>(int64_t{height} * own.GetStaffSpace() / Steps(2));
    };
    const int32_t top =
        ExtentOfLines(line.FirstMeasure()).bottom - line.GetLyricPosition() - RiseOfWords(line, verseCount);
    const int32_t foot = asLength(line, top) + PitchOfVerses(line) * verseCount;
    if (below == nullptr)
        return std::max(foot - line.GetSpaceBelow() - line.GetSystemLine().GetLinePadding(), 0);
    const int32_t room = line.GetSpaceBelow() + below->GetSpaceAbove() - foot;
    int32_t reach = std::max(Gap, AsHeight(*below, room)); // What reaches less far leaves the words enough.
    for (size_t bar = 0; bar < line.GetMeasures().size(); ++bar) {
        WordsOfBar words(*line.GetMeasures()[bar], PitchOfVerses(line));
        const CMeasure& notes = *below->GetMeasures()[bar];
        const int32_t topLine = ExtentOfLines(notes).top;
        ForEachAtStaff(notes, false, [&](const AtStaff& sign) {
            if (sign.height + Gap - topLine > reach && IsOwnHeight(sign.height) && words.Meet(sign))
                reach = sign.height + Gap - topLine;
        });
    }
    return std::max(asLength(*below, reach) - room, 0);
}

} // namespace vx
