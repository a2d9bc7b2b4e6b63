/*
 * Works out where the words under a staff stand and how much room they need. Syllables become
 * ranges of positions within a bar, estimated from their letters, and are compared with the notes
 * and signs that share these positions. One function lowers the words beneath the music of their
 * own staff, and another tells how much farther away the next staff has to be. The rest follow
 * words over bar lines, for hyphens and held syllables. Heights count in steps of a staff and
 * lengths in layout units, so values have to be converted before they are combined.
 */
#include "Score/Layout/LyricRow.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Gap = Steps(0.5);

/// The height of a verse, in layout units.
int32_t PitchOfVerses(const StaffLine& line)
{
    const CScore& score = line.FirstMeasure().GetScore();
    return CTextDataDrawer::GetLinePitch(score.textStyles.GetStyle(CETextStyleMgr::LyricStyle),
                                         CTextDataDrawer::InLayoutUnits);
}

// A length of one staff space gives Steps(2). The product is formed in 64 bits so that long
// distances don't overflow.
int32_t AsHeight(const StaffLine& line, int32_t length)
{
    return static_cast<int32_t>(int64_t{length} * Steps(2) / line.GetStaffSpace());
}

/// Where the syllables of a chord stand, from one position to another. Their letters are counted, not measured.
std::optional<std::pair<int32_t, int32_t>> FindSyllables(const CVerticalEventChunk& event, int32_t pitchOfVerses)
{
    constexpr int LettersOfPitch = 5; // so many half letters are as wide as a line of text is high
    int letters = 0;
    for (const LyricSyllable& syllable : event.GetLyrics())
        letters = std::max(letters, syllable.text.GetLength());
    // With a line pitch of 50, a syllable of 10 letters reaches 100 layout units to each side of
    // its chord. The longest verse decides for all of them.
    const int32_t half = StaffObstacles::AsPositions(*event.GetMeasure(), letters * pitchOfVerses / LettersOfPitch);
    if (letters == 0)
        return std::nullopt;
    return std::pair(event.GetPosition() - half, event.GetPosition() + half);
}

/// The words of one bar. Most bars leave them room, and nobody asks for them.
class WordsOfBar
{
public:
    WordsOfBar(const CMeasure& measure, int32_t pitchOfVerses) : measure(measure), pitchOfVerses(pitchOfVerses) {}

    // The syllables are collected at the first question and kept for the later ones. The bar is
    // held by reference and must outlive this object.
    bool Meet(const AtStaff& sign)
    {
        if (!std::exchange(areKnown, true)) {
            for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
                if (const auto word = FindSyllables(*event, pitchOfVerses))
                    words.push_back(*word);
            }
        }
        // A dynamic mark between two words would look like one of them.
        if (sign.tag == tags::Dynamic || sign.tag == tags::Hairpin)
            return !words.empty() && words.front().first <= sign.to && sign.from <= words.back().second;
        // Other signs may stand between two words, so each word is tested alone. Ranges that touch
        // count as meeting.
        return std::any_of(words.begin(), words.end(),
                           [&](const auto& word) { return word.first <= sign.to && sign.from <= word.second; });
    }

private:
    const CMeasure& measure;
    const int32_t pitchOfVerses;
    bool areKnown = false;
    std::vector<std::pair<int32_t, int32_t>> words;
};

} // namespace

bool ShowsWords(const CPart& part) { return part.GetProperties().GetPageInt(setting::Lyrics) == setting::ShowLyrics; }

int32_t HeightOfVerses(const StaffLine& line, int verseCount)
{
    return AsHeight(line, PitchOfVerses(line) * verseCount);
}

// The top of the words lies this much above their stored position. Callers add it to get the top
// and take it off again to get a position.
int32_t RiseOfVerses(const StaffLine& line, int verseCount) { return HeightOfVerses(line, verseCount) / 8; }

// One voice with notes is enough. Where all voices rest, the search for an earlier syllable ends.
bool HoldsNotes(const CVerticalEventChunk& event)
{
    const auto chunks = event.CollectVoices();
    return std::any_of(chunks.begin(), chunks.end(), [](const CDurationChunk* chunk) { return chunk->HoldsNotes(); });
}

// Limits how far the searches below look for a bar with lyrics, so that a long part without words
// isn't walked through for each bar.
constexpr int LongestSyllable = 30; // bars

// Needs both sides of the hyphen: one behind the last syllable before this bar, and another
// syllable of the same verse in this bar or soon after it.
bool BringsHyphenAlong(const CMeasure& first, int verse)
{
    const CVerticalEventChunk* before = FindSyllablesBefore(first);
    if (before == nullptr || before->GetLyric(verse).separator != LyricSyllable::Hyphen)
        return false;
    const CMeasure* measure = &first;
    for (int bars = 0; measure != nullptr && bars < LongestSyllable;
         ++bars, measure = measure->GetNextSystemMeasure()) {
        // Bars without lyrics are skipped cheaply but still count towards the limit.
        if (!measure->HasLyrics())
            continue;
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        if (std::any_of(events.begin(), events.end(), [&](auto* event) { return !event->GetLyric(verse).IsEmpty(); }))
            return true;
    }
    return false;
}

// Begins with the bar behind the given one. The first syllable of the verse found there decides,
// and any text other than an underscore means that the former one is not held.
bool IsHeldBehind(const CMeasure& last, int verse)
{
    const CMeasure* measure = last.GetNextSystemMeasure();
    for (int bars = 0; measure != nullptr && bars < LongestSyllable;
         ++bars, measure = measure->GetNextSystemMeasure()) {
        if (!measure->HasLyrics())
            continue;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (const LyricSyllable syllable = event->GetLyric(verse); !syllable.IsEmpty())
                return syllable.text == "_";
        }
    }
    return false;
}

const CVerticalEventChunk* FindSyllablesBefore(const CMeasure& measure)
{
    // A quick look back through at most 30 bars, which spares the closer search below where no
    // words are near.
    const CMeasure* last = measure.GetPrevSystemMeasure();
    for (int bars = 1; last != nullptr && !last->HasLyrics(); ++bars)
        last = bars < LongestSyllable ? last->GetPrevSystemMeasure() : nullptr;
    if (last == nullptr) // as in most music
        return nullptr;
    // A bar that begins with a rest, or has no events, can't continue a syllable.
    const std::vector<CVerticalEventChunk*> sung = measure.CollectVerticalEvents();
    if (sung.empty() || !HoldsNotes(*sung.front()))
        return nullptr;
    for (const CMeasure* before = measure.GetPrevSystemMeasure(); before != nullptr;
         before = before->GetPrevSystemMeasure()) {
        const std::vector<CVerticalEventChunk*> events = before->CollectVerticalEvents();
        if (events.empty())
            return nullptr;
        // Goes back chord by chord. Lyrics are tested before notes, so a syllable is found even at
        // an event without notes, while a rest or an empty bar on the way breaks the connection.
        for (auto event = events.rbegin(); event != events.rend(); ++event) {
            if (!(*event)->GetLyrics().empty())
                return *event;
            if (!HoldsNotes(**event))
                return nullptr;
        }
    }
    return nullptr;
}

void ForEachStretchOfWords(const StaffLine& line,
                           const std::function<void(const CMeasure&, int32_t, int32_t)>& function)
{
    const int32_t pitch = PitchOfVerses(line);
    const auto goesOnBehind = [](const CVerticalEventChunk& event) { // by a hyphen or a line
        return std::any_of(event.GetLyrics().begin(), event.GetLyrics().end(), [](const LyricSyllable& syllable) {
            return syllable.separator != LyricSyllable::EndOfWord;
        });
    };
    // A word may have begun on the line before, so the first bar needs to know whether it goes on.
    const CVerticalEventChunk* before = FindSyllablesBefore(line.FirstMeasure());
    bool goesOn = before != nullptr && goesOnBehind(*before);
    for (const CMeasure* measure : line.GetMeasures()) {
        // The start values describe an empty stretch unless a word comes in from the left. A bar
        // without syllables is then passed over, or covered from 0 to MeasureWidth while a word
        // goes on through it.
        int32_t from = goesOn ? 0 : MeasureWidth;
        int32_t to = 0;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const auto word = FindSyllables(*event, pitch);
            if (!word)
                continue;
            from = std::min(from, word->first);
            to = std::max(to, word->second);
            // Each syllable overwrites this, so after the loop the last one tells whether the word
            // leaves the bar. The value also carries over into the next bar.
            goesOn = goesOnBehind(*event);
        }
        if (goesOn)
            to = MeasureWidth;
        if (from < to)
            function(*measure, from, to);
    }
}

int32_t FindClearLyricPosition(const StaffLine& line, int verseCount)
{
    static const std::vector<RecordTag> kinds = {tags::VerticalEvent, tags::Slur,    tags::Tuplet,
                                                 tags::Fermata,       tags::Hairpin, tags::Dynamic};
    const int32_t stored = line.FirstMeasure().GetParam(CMeasure::BasePosition);
    const int32_t rise = RiseOfVerses(line, verseCount);
    // The upper edge of the words, which can only sink from here. If the position is -40 and the
    // rise 6, it starts at -34. A sign whose bottom less Gap is -50 lowers it to -50, and the
    // result is -56.
    int32_t top = stored + rise;
    for (const CMeasure* measure : line.GetMeasures()) {
        WordsOfBar words(*measure, PitchOfVerses(line));
        const auto giveWay = [&](const AtStaff& sign) {
            // The height is tested first, so the syllables of a bar are not collected until
            // something hangs low enough to matter.
            if (sign.extent.bottom - Gap < top && words.Meet(sign))
                top = sign.extent.bottom - Gap;
        };
        ForEachAtStaff(*measure, kinds, giveWay, SlursAtStaff::Wholes);
    }
    return top - rise;
}

int32_t FindRoomForWords(const StaffLine& line, int verseCount, const StaffLine* below)
{
    static const std::vector<RecordTag> ofScan = {tags::VerticalEvent, tags::Tuplet, tags::Fermata, tags::Hairpin,
                                                  tags::Dynamic}; // Few slurs rise to the words.
    static const std::vector<RecordTag> all = [] {
        std::vector<RecordTag> kinds = ofScan;
        kinds.push_back(tags::GuitarChord);
        return kinds;
    }();
    // When the pages follow a scan, the chord names of the staff below are left out.
    const std::vector<RecordTag>& kinds = line.GetStaff().GetPart().pageSetup.FollowsScan() ? ofScan : all;
    const auto asLength = [](const StaffLine& own, int32_t height) {
        return static_cast<int32_t>(int64_t{height} * own.GetStaffSpace() / Steps(2));
    };
    // The distance from the bottom staff line down to the top of the words, in steps.
    const int32_t top =
        ExtentOfLines(line.FirstMeasure()).bottom - line.GetLyricPosition() - RiseOfVerses(line, verseCount);
    // From the bottom staff line to the foot of the last verse, in layout units.
    const int32_t foot = asLength(line, top) + PitchOfVerses(line) * verseCount;
    // Under the last staff the words may use the space below it and the padding of the line, and
    // just the excess is returned.
    if (below == nullptr)
        return std::max(foot - line.GetSpaceBelow() - line.GetSystemLine().GetLinePadding(), 0);
    // What is left between the foot of the words and the next staff. It is negative when the words
    // already reach into that staff.
    const int32_t room = line.GetSpaceBelow() + below->GetSpaceAbove() - foot;
    int32_t reach = std::max(Gap, AsHeight(*below, room)); // What reaches less far leaves the words enough.
    // Bars are paired by index, so both staff lines must hold the same bars.
    for (size_t bar = 0; bar < line.GetMeasures().size(); ++bar) {
        WordsOfBar words(*line.GetMeasures()[bar], PitchOfVerses(line));
        const CMeasure& notes = *below->GetMeasures()[bar];
        const int32_t topLine = ExtentOfLines(notes).top;
        ForEachAtStaff(notes, kinds, [&](const AtStaff& sign) {
            // Heights are taken from the top line of the lower staff, with Gap added as clearance.
            // Signs that stand beside the words don't count, however high they are.
            if (sign.extent.top + Gap - topLine > reach && words.Meet(sign))
                reach = sign.extent.top + Gap - topLine;
        });
    }
    // If the foot is at 90 and the spaces are 60 and 50, the room is 20. Chords that reach 35 up
    // under a word, with the gap, then ask for 15 more. Where nothing is in the way, the words
    // still get at least Gap.
    return std::max(asLength(*below, reach) - room, 0);
}

} // namespace vx
