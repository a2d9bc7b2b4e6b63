// MIDI files become scores, and notes that were edited as MIDI become notation again.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/Transcribed.h"
#include "MIDI/Transcription/MidiQuantizer.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Layout/SystemLine.h"
#include "Score/ShortScore.h"
#include "Score/WithFonts.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <tuple>
#include <utility>

namespace vx {

namespace {

using Options = MidiConversionOptions;

// Checks the way from MIDI to notation by comparing short texts of scores. Tests of import build a
// file with MidiComposer, let Transcribed read and convert it, and list the staff that results;
// WithGrid sets both grids to one value and allows tuplets if that is a triplet. Tests of editing
// start from a composed score, change its MIDI notes inside an edit level and then hand the
// touched measures to ConvertMidiMeasuresToScore, which comes last because it writes the notation
// from those notes. ThereAndBack does both with random music for one to four voices.
Options WithGrid(int32_t grid, int32_t highestVoice = 0)
{
    Options options;
    options.startGrid = options.secondGrid = grid;
    options.interpretTuplets = Options::IsTripletGrid(grid);
    options.highestVoice = highestVoice;
    return options;
}

/// Start, key and length, a tie chain as one.
using Sounds = std::multiset<std::tuple<int32_t, int, int32_t>>;

// Sounds are sorted by start, so one pass is enough: ends keeps where the last note on a key
// stops, and exchange stores the new end while giving back the old. With 60 held from 0 to 120 and
// struck again at 60, the old end 120 lies behind 60 and the answer is true. A repeat exactly at
// 120 does not count.
bool StrikesASoundingKey(const Sounds& sounds)
{
    std::map<int, int32_t> ends;
    for (const auto& [start, key, length] : sounds) {
        if (std::exchange(ends[key], start + length) > start)
            return true;
    }
    return false;
}

// Dependent notes are skipped because the tied duration of the first note covers them. The
// multiset forgets the voices, but two voices that strike the same key together remain two
// entries.
Sounds SoundsOf(CMidi& midi)
{
    Sounds sounds;
    for (CMidiTrackEvent* event : midi.GetPart(0)->GetTrack(1)->CollectEvents()) {
        if (const CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent())
            sounds.emplace(note->GetAbsoluteTime(), note->GetPitch(), note->GetTiedDuration());
    }
    return sounds;
}

// WithFonts is the first base, so it is set up before MidiFixture and outlasts it.
class Transcription : public WithFonts, public MidiFixture
{
protected:
    // There is one bar more than there are barlines in the text, so "1:60 | 1:62" makes two. The
    // text must have exactly the form that ListShortScore gives, as it is read back here and
    // serves the tests as the expected result.
    void Compose(const std::string& music)
    {
        MakeScore(1, static_cast<int>(std::count(music.begin(), music.end(), '|')) + 1);
        WriteShortScore(edit, Manager(), 0, music);
        ASSERT_EQ(ListShortScore(Manager(), 0), music);
    }

    CVerticalEventChunk& Event(int bar, size_t index) { return *Measure(0, bar).CollectVerticalEvents().at(index); }
    // at() throws for an index behind the last event, and the cast to a reference throws where
    // voice 0 has a rest, so a wrong bar or index ends the test at once.
    CStemChunk& Stem(int bar, size_t index) { return dynamic_cast<CStemChunk&>(*Event(bar, index).GetVoiceChunk(0)); }

    /// The syllable of each chord or rest, with "." for a staccato and "=" for a beam.
    std::string ListMarks(int bar)
    {
        // A syllable hangs on the event and not on the chord, so it is listed for a rest as well.
        // An event without words or marks gives "[]", a beamed staccato chord with the syllable b
        // gives "[b.=]".
        std::string text;
        for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents()) {
            const auto* stem = dynamic_cast<const CStemChunk*>(event->GetVoiceChunk(0));
            text += "[" + event->GetLyric(0).text.ToStdString();
            text += stem != nullptr && stem->GetArticulations().HasMarkAbove() ? "." : "";
            text += stem != nullptr && stem->HasBeam() ? "=]" : "]";
        }
        return text;
    }

    /// Also checks that undo and redo are exact in the score.
    void CheckWriteBack(const std::function<void()>& change, const std::string& expected)
    {
        // Marks are listed for bars 0 to 2, so the score needs at least three bars.
        const auto list = [&] { return ListShortScore(Manager(), 0) + ListMarks(0) + ListMarks(1) + ListMarks(2); };
        const std::string before = list();
        // A fatal failure inside CheckStep leaves that function alone, hence the macro that also
        // ends this one. The change is still in place afterwards, as the next line expects.
        ASSERT_NO_FATAL_FAILURE(CheckStep(change));
        EXPECT_EQ(ListShortScore(Manager(), 0), expected);
        const std::string after = list();
        history.Undo();
        EXPECT_EQ(list(), before);
        history.Redo();
        EXPECT_EQ(list(), after);
    }

    void ComposeSong()
    {
        // Each bar needs three events or more, the second of them a chord, since the loop gives a,
        // b and c to the first three and a staccato to the second. Bar 0 then begins with
        // "[a][b.=][c=]". The tie over the first barline lets an edit of bar 0 reach into bar 1.
        Compose("4:60 8:62 8:64 8.:65 16:67 4:69~ | 4:69 8:71 8:72 2:74 | 8:72 8:71 2.:69");
        const EditLevel level(edit, undo::Properties);
        for (int bar = 0; bar < 3; ++bar) {
            AutoBeam(edit, Measure(0, bar));
            for (size_t index = 0; index < 3; ++index)
                Event(bar, index)
                    .SetLyricWithUndo(edit, 0,
                                      {CString(std::string(1, "abc"[index]).c_str()), LyricSyllable::EndOfWord});
            Stem(bar, 1).ApplyArticulationCommand(edit, ArticulationKind::Staccato, true);
        }
    }
};

/// The names of the notes on the first staff, those of a chord from below.
std::string ListNames(const CSystemManager& manager)
{
    std::string names;
    for (const CMeasure* measure : manager.GetStaff(0)->GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            // Sorting by key puts the chord in order from below, whatever the order of its voices.
            // Two notes with the same key in one event share one entry.
            std::map<int, std::string> chord;
            for (const CNoteBaseChunk* note : event->CollectNotes()) {
                const auto& head = dynamic_cast<const CNoteChunk&>(*note);
                const int alteration = head.ComputeAlteration();
                // The step picks the letter and the alteration says how often the sign is
                // repeated: 1 gives "C#", -1 gives "Eb" and 0 leaves the letter bare.
                chord[head.GetMidiKey()] = "CDEFGAB"[head.ComputeDiatonicStep() % StepsInOctave] +
                                           std::string(std::abs(alteration), alteration > 0 ? '#' : 'b') + " ";
            }
            for (const auto& [key, name] : chord)
                names += name;
        }
    }
    return names;
}

// The expected texts follow from sums of ticks: 180 are a dotted quarter, 60 an eighth, and a gap
// of 120 becomes a quarter rest. 720 ticks from 360 on cross two barlines and are split into 120,
// 480 and 120 with ties. A touch of 2 ticks still becomes a sixteenth, followed by a rest of 90.
TEST_F(Transcription, WritesRhythmsAsMusiciansDo)
{
    const struct
    {
        int beats;
        // The lower figure as a power of two, as MIDI writes it: 5 and 3 mean 5/8, a bar of 300
        // ticks.
        int exponent;
        std::vector<std::array<int, 3>> notes; ///< start, length and key; a quarter has 120 ticks
        // A second voice, written behind "&", is possible here only in the row that asks for
        // highestVoice 1.
        Options options;
        const char* expected;
    } cases[] = {
        {4, 2, {{0, 180, 60}, {180, 60, 62}, {360, 120, 64}}, {}, "4.:60 8:62 4:r 4:64"},
        {4, 2, {{360, 720, 60}}, {}, "2.:r 4:60~ | 1:60~ | 4:60 2.:r"},
        {4, 2, {{240, 240, 60}, {480, 480, 60}}, {}, "2:r 2:60 | 1:60"},
        {4, 2, {{0, 150, 60}, {150, 330, 62}}, {}, "4:60~ 16:60 8.:62~ 2:62"},
        {5, 3, {{0, 300, 60}, {300, 180, 62}, {480, 120, 64}}, {}, "2:60~ 8:60 | 4.:62 4:64"},
        {2,
         2,
         {{0, 80, 60}, {80, 40, 62}, {160, 40, 64}, {200, 40, 65}},
         WithGrid(Options::EighthTriplet),
         "4t:60 8t:62 8t:r 8t:64 8t:65"},
        {2, 2, {{0, 2, 60}, {120, 115, 62}}, {}, "16:60 8.:r 4:62"},
        // Triplets among sixteenths, also with short notes, and dotted rhythms where nobody plays one whole
        {4,
         2,
         {{0, 40, 60},
          {41, 20, 62},
          {80, 39, 64},
          {120, 30, 65},
          {150, 30, 67},
          {240, 80, 60},
          {320, 80, 62},
          {400, 80, 64}},
         {},
         "8t:60 8t:62 8t:64 16:65 16:67 8:r 4t:60 4t:62 4t:64"},
        {2, 2, {{0, 80, 60}, {80, 40, 62}, {120, 120, 64}}, {}, "8.:60 16:62 4:64"},
        {6, 3, {{0, 60, 60}, {60, 60, 62}, {120, 60, 64}, {180, 180, 65}}, {}, "8:60 8:62 8:64 4.:65"},
        {6, 3, {{0, 96, 60}, {120, 48, 62}, {180, 96, 64}, {300, 48, 65}}, {}, "4:60 8:62 4:64 8:65"}, // let go early
        {2, 2, {{0, 240, 60}, {0, 120, 72}, {120, 120, 74}}, WithGrid(Options::Sixteenth, 1), "4:72 4:74 & 2:60"},
        {2, 2, {{0, 110, 60}, {3, 125, 64}, {120, 120, 74}}, {}, "4:60+64 4:74"},
    };
    for (const auto& row : cases) {
        MidiComposer file;
        // The metre goes on the first track and the notes on the second.
        file.Track().Metre(0, row.beats, row.exponent).Track();
        for (const auto& [start, length, key] : row.notes)
            file.Note(start, length, key);
        EXPECT_EQ(ListShortScore(Transcribed(file.Finish(), row.options).Manager(), 0), row.expected);
    }
}

// Nine beats in ten are plain quarters, so the proposal has to come from the figures in the tenth
// and not from the commonest length. In the last call a start may slip by up to 30 ticks, half a
// thirty-second of 60, and the proposal is then a sixteenth.
TEST(MidiConversion, ProposesTheShortestNotesOfAWrittenFile)
{
    constexpr int Quarter = 480;
    const auto propose = [](int figureLength, int noteCount, int unevenness) {
        // A seeded engine reduced with % gives the same slips with every standard library; the
        // results of the standard distributions may differ.
        std::mt19937 hand(1);
        MidiComposer file(1, Quarter);
        file.Track().Track();
        for (int beat = 0; beat < 100; ++beat) { // The figure comes in every tenth beat.
            const int length = beat % 10 == 0 ? figureLength : Quarter;
            // With unevenness 0 the remainder of a division by 1 makes the slip 0. Each note
            // sounds for half of its length, so the step from start to start has to tell the
            // rhythm.
            for (int note = 0; note < (beat % 10 == 0 ? noteCount : 1); ++note)
                file.Note(beat * Quarter + note * length + static_cast<int>(hand() % (unevenness + 1)), length / 2, 60);
        }
        CScoreDocument document;
        EXPECT_TRUE(CMidiFileReader().ReadBytes(document.GetMidi(), file.Finish()));
        return Options::ProposeFor(document.GetMidi()).startGrid;
    };
    EXPECT_EQ(propose(Quarter / 8, 8, 0), Options::ThirtySecond);
    EXPECT_EQ(propose(Quarter / 4, 4, 0), Options::Sixteenth);
    EXPECT_EQ(propose(Quarter / 3, 3, 0), Options::Sixteenth) << "triplets are found anyway";
    EXPECT_EQ(propose(Quarter / 8, 8, 30), Options::Sixteenth) << "played by hand";
}

// The slur reaches from the start of bar 0 to the end of bar 2, so all the notes lie under it.
// With highestVoice 1 notes that overlap could move to a second voice; the same text without "&"
// is wanted with both settings.
TEST_F(Transcription, ASlurLeavesNoTraceInTheRhythm)
{
    const std::string music = "4:60 8:62 8:64 4:65 4:67 | 4:69 4:67 4:65 8:64 16:62 16:60 | 2:62 2:60";
    Compose(music);
    CreateSlur(edit, {&Measure(0, 0), 0}, {&Measure(0, 2), MeasureWidth});
    const MidiBytes file = Save({1, true});
    for (const int32_t highestVoice : {0, 1})
        EXPECT_EQ(ListShortScore(Transcribed(file, WithGrid(Options::Sixteenth, highestVoice)).Manager(), 0), music);
}

TEST_F(Transcription, LegatoNeedsNoTiesWhereTheStaffMayHaveTwoVoices)
{
    const std::string music = "4:62 4:57 2:62 | 8:64 8:66 4.:67 8:69 4:71";
    Compose(music);
    MidiComposer file;
    file.Track().Track();
    // The sounds are taken from the composed score and lengthened by 10 ticks, so a quarter ends
    // at 130 while the next note starts at 120. Although a second voice is allowed, the overlap
    // may lead neither to a tie nor to that voice.
    for (const auto& [start, key, length] : SoundsOf(midi))
        file.Note(start, length + 10, key); // a twelfth of a beat
    EXPECT_EQ(ListShortScore(Transcribed(file.Finish(), WithGrid(Options::Sixteenth, 1)).Manager(), 0), music);
}

// A thirty-second has 15 ticks and the grid 30. In the first bar 70 starts at 330 and 72 at 345,
// which lies between two grid lines and would fall together with a neighbour at 330 or 360. As the
// notes follow each other they are written apart, finer than the grid.
TEST_F(Transcription, NotesThatFollowEachOtherAreNoChordOnACoarserGrid)
{
    const std::string music = "8.:74 16:69 4.:65 16:62 32:70 32:72 4:74 | 32:60 32:62 32:64 32:65 8:67 2.:69";
    Compose(music);
    EXPECT_EQ(ListShortScore(Transcribed(Save(), WithGrid(Options::Sixteenth, 0)).Manager(), 0), music);
}

// A half note held for 0.8 stops at 192 of 240 ticks, a gap of 48 that is longer than a sixteenth
// and still must not become a rest. The quarter rest behind the first half note is real silence on
// top of that gap and has to stay.
TEST_F(Transcription, NotesThatAreLetGoEarlyAreWrittenWithoutRests)
{
    const std::string music = "2:60 4:r 4:62 | 4.:64 8:65 2:67 | 1:69 | 8t:60 8t:62 8t:64 4.:65 4.:r | "
                              "2.:67 8:r 8:60 | 8.:62 16:64 4:65 16:67 4..:r";
    Compose(music);
    for (const double held : {0.95, 0.9, 0.8}) {
        MidiComposer file;
        file.Track().Track();
        for (const auto& [start, key, length] : SoundsOf(midi))
            file.Note(start, static_cast<int>(length * held), key);
        EXPECT_EQ(ListShortScore(Transcribed(file.Finish()).Manager(), 0), music) << held;
    }
}

// The whole note 48 sounds for 480 * 9 / 10 = 432 ticks under a moving melody. It has to reach the
// barline in a voice of its own, neither cut off where the next upper note starts nor followed by
// a rest.
TEST_F(Transcription, ALongNoteThatIsLetGoEarlyLastsBesideTheNotesOfAnotherVoice)
{
    const std::string music = "4:72 4:74 4:76 8.:77 16:79 & 1:48 | 2:76 4:74 8:72 8:71 & 2.:43 4:55";
    Compose(music);
    MidiComposer file;
    file.Track().Track();
    for (const auto& [start, key, length] : SoundsOf(midi))
        file.Note(start, length * 9 / 10, key);
    EXPECT_EQ(ListShortScore(Transcribed(file.Finish(), WithGrid(Options::Sixteenth, 1)).Manager(), 0), music);
}

// The first 64 sounds for three quarters from the fourth beat on, and the second strikes the same
// key one quarter later. The first is therefore written up to the barline only, and no tie joins
// them, because the key is struck twice.
TEST_F(Transcription, AKeyThatAnotherVoiceStrikesAgainIsWrittenTwice)
{
    constexpr int Quarter = 480;
    MidiComposer file(1, Quarter);
    file.Track().Note(0, 3 * Quarter, 60);
    file.Note(3 * Quarter, 3 * Quarter, 64).Note(4 * Quarter, 2 * Quarter, 64).Note(6 * Quarter, 2 * Quarter, 65);
    EXPECT_EQ(ListShortScore(Transcribed(file.Finish()).Manager(), 0), "2.:60 4:64 | 2:64 2:65");
}

TEST_F(Transcription, GraceNotesLeaveTheMelodyAsItIsWritten)
{
    MidiComposer file(1, 480);
    file.Track();
    int time = 0;
    // exchange gives back the start and moves time on by the length in one step, so the notes
    // follow without gaps.
    const auto play = [&](int key, int length) { file.Note(std::exchange(time, time + length), length, key); };
    const auto playGraceNotes = [&](const std::vector<int>& keys) {
        for (const int key : keys)
            play(key, 15);
    };
    // These grace notes take their time from the note before them: 465 and 15 ticks make a quarter
    // of 480, and so do 435 and three times 15.
    play(76, 465);
    playGraceNotes({79});
    play(72, 435);
    playGraceNotes({79, 69, 74});
    play(69, 480);
    play(71, 225);
    playGraceNotes({79});
    play(72, 240);
    playGraceNotes({67, 74}); // on the beat
    play(74, 450);
    play(60, 30); // Nothing follows on this one.
    // 37 characters reach to the end of the last note; the rests behind it depend on the grid. Key
    // 60 is as short as two grace notes, but with nothing to lean on it becomes a note of its own,
    // as long as the shortest that the grid has.
    for (const auto grid : {Options::Sixteenth, Options::ThirtySecond})
        EXPECT_EQ(ListShortScore(Transcribed(file.Finish(), WithGrid(grid)).Manager(), 0).substr(0, 37),
                  "4:76 4:72 4:69 8:71 8:72 | 4:74 " + std::string(grid == Options::Sixteenth ? "16:60" : "32:60"));
}

TEST_F(Transcription, ANoteIsNotLateBecauseManyGraceNotesBeginOnItsBeat)
{
    constexpr int Small = 40;
    for (const int count : {1, 2, 4}) {
        MidiComposer file(1, 480);
        file.Track();
        for (const int beat : {0, 480, 720}) { // also between two beats
            for (int note = 0; note < count; ++note)
                file.Note(beat + note * Small, Small, 60 + note);
            // Four small notes push the main note 160 ticks behind its beat, a third of a quarter,
            // and leave it 80 of 240 ticks at 480 and 720. It is still expected on the beat with
            // its full length, and the small notes do not show in the text.
            file.Note(beat + count * Small, (beat == 0 ? 480 : 240) - count * Small, 72);
        }
        EXPECT_EQ(ListShortScore(Transcribed(file.Note(960, 960, 74).Finish()).Manager(), 0), "4:72 8:72 8:72 2:74")
            << count;
    }
}

// With 4 ticks in a quarter a single tick is a sixteenth. 3 ticks make a dotted eighth, and the 13
// that follow fill the bar of 16 as a sixteenth tied to a dotted half, even with the finest grid.
TEST_F(Transcription, NeedsNoMoreThanAFewTicksInAQuarter)
{
    const MidiBytes file = MidiComposer(1, 4).Track().Track().Note(0, 3, 60).Note(3, 13, 62).Finish();
    EXPECT_EQ(ListShortScore(Transcribed(file, WithGrid(Options::Finest)).Manager(), 0), "8.:60 16:62~ 2.:62");
}

// Six bars of 1920 ticks are filled either with quarters, 4 to a bar, or with thirty-seconds, 32
// to a bar. The first leave the line at the number of bars that the options ask for; the second
// are so wide that one bar fills it.
TEST_F(Transcription, ALineHasFewerBarsWhereTheirNotesHaveNoRoom)
{
    const auto countBarsOfFirstLine = [](int noteLength) {
        MidiComposer file(1, 480);
        file.Track().Track();
        for (int time = 0; time < 6 * 1920; time += noteLength)
            file.Note(time, noteLength, 60 + time / noteLength % 7);
        Options options;
        options.startGrid = options.secondGrid = Options::ThirtySecond;
        Transcribed made(file.Finish(), options);
        const CSystem& first = *made.Manager().GetFirstSystem();
        return made.Manager().GetPart().FindSystemLineOfBar(first)->GetColumns().size();
    };
    EXPECT_EQ(countBarsOfFirstLine(480), size_t(Options().barsPerLine));
    EXPECT_EQ(countBarsOfFirstLine(60), 1u);
}

TEST_F(Transcription, EndsWithTheMusicUnlessTheFileGoesOnToABarline)
{
    const auto countBars = [](int endOfFile, int lastStatus) {
        MidiComposer file; // with 480 ticks in a bar
        // 960 is twice the 480 ticks of a bar, so the file goes on to a barline and the empty
        // second bar is kept. 481 and 1500 lie inside a bar, and there the score ends with its
        // only note.
        file.Track().Track().Note(0, 480, 60).At(endOfFile, {lastStatus, 7, 100});
        return Transcribed(file.Finish()).Manager().GetSystemCount();
    };
    constexpr int Control = 0xB0, EndOfNoNote = 0x80;
    EXPECT_EQ(countBars(481, Control), 1);
    EXPECT_EQ(countBars(1500, Control), 1);
    EXPECT_EQ(countBars(960, EndOfNoNote), 2);
}

// In files of format 1 the first track commonly holds just tempo and metre. Here it has a note,
// which must still come out on the first staff.
TEST_F(Transcription, KeepsTheNotesOfTheFirstTrackInEveryFormat)
{
    for (const int format : {0, 1, 2}) {
        const MidiBytes file = MidiComposer(format).Track().Note(0, 480, 60).Track().Note(0, 480, 64, 1).Finish();
        EXPECT_EQ(ListShortScore(Transcribed(file).Manager(), 0), "1:60") << format;
    }
}

// Starts of 17 and 471 and lengths of 400 and 90 lie off the coarse half note grid, so a
// conversion that snapped or regrouped the notes of the file itself would show. The listing is
// compared with that of a fresh reading of the same bytes.
TEST_F(Transcription, LeavesTheFileAsItWas)
{
    for (const int format : {0, 1, 2}) {
        MidiComposer file(format);
        file.Track().Metre(0, 3, 2).At(0, {0xC0, 40}).Note(17, 400, 60).Note(471, 90, 62);
        const MidiBytes bytes = file.Track().Text(5, meta::TrackName, "Bass").Note(3, 1000, 64, 1).Finish();
        Transcribed song(bytes, WithGrid(Options::Half));
        Open(bytes);
        EXPECT_TRUE(SameListing(ListModel(song.file.GetMidi()), ListModel(midi))) << format;
    }
}

TEST_F(Transcription, GivesEachInstrumentItsStaffAndName)
{
    // All on one track: a tune on two channels that sound alike, a bass, and drums. Only the title has a name.
    for (const int format : {0, 1}) {
        MidiComposer file(format);
        file.Track().Text(0, meta::TrackName, "Blue Lane");
        if (format == 1)
            file.Track();
        file.At(0, {0xC0, 40}).At(0, {0xC3, 40}).At(0, {0xC1, 32});
        file.Note(0, 480, 72).Note(0, 480, 64, 3).Note(0, 480, 40, 1).Note(0, 480, 38, 9);
        Transcribed song(file.Finish());
        std::string staves;
        for (const auto& staff : song.Manager().GetStaves())
            staves += staff->GetName().ToStdString() + (staff->IsPercussion() ? " (drums), " : ", ");
        // In format 0 the channels 0, 1, 3 and 9 get a staff each, in this order, and the two
        // violins are numbered to tell them apart. In format 1 channels 0 and 3, which share a
        // track and program 40, become one staff that needs no number.
        EXPECT_EQ(staves, format == 0 ? "Violin 1, Acoustic Bass, Violin 2, Percussion (drums), "
                                      : "Violin, Percussion (drums), Acoustic Bass, ");
    }
}

// PianoR and PianoL are joined, and both are then called Piano. Four equal piano tracks make two
// pairs and not one group of four, and two violins stay apart although their names and programs
// agree.
TEST_F(Transcription, JoinsTheHandsOfAPiano)
{
    const auto listStaves = [&](const std::vector<std::pair<const char*, uint8_t>>& tracks) {
        MidiComposer file;
        file.Track();
        for (const auto& [name, program] : tracks)
            file.Track().Text(0, meta::TrackName, name).At(0, {0xC0, program}).Note(0, 480, 60);
        Transcribed song(file.Finish());
        std::string staves;
        for (const auto& staff : song.Manager().GetStaves()) {
            // Behind the last staff there is no next one, and the null ends the row without a
            // brace.
            const CStaff* next = song.Manager().GetStaff(staff->GetIndex() + 1);
            staves += staff->GetName().ToStdString() + (next && staff->IsInGrandStaffWith(*next) ? " { " : " ");
        }
        return staves;
    };
    EXPECT_EQ(listStaves({{"Voice", 53}, {"PianoR", 0}, {"PianoL", 0}}), "Voice Piano { Piano ");
    EXPECT_EQ(listStaves({{"Klavier", 0}, {"Klavier", 0}, {"Klavier", 0}, {"Klavier", 0}}),
              "Klavier { Klavier Klavier { Klavier ");
    EXPECT_EQ(listStaves({{"Violin", 40}, {"Violin", 40}}), "Violin Violin ");
}

// The verses stand on tracks without notes, in one pass below the notes they belong to and in the
// other above. Either way two verse tracks lie between the notes of A and those of B, so their
// neighbours alone do not decide; the arrangement of the whole file has to.
TEST_F(Transcription, VersesOnTracksBesideThoseOfTheNotesGoToTheseNotes)
{
    for (const bool standAbove : {false, true}) {
        MidiComposer file;
        file.Track();
        for (const char* singer : {"A", "B"}) {
            const auto sing = [&] { file.Track().Note(0, 240, 60).Note(240, 240, 62).Note(480, 480, 64); };
            if (!standAbove)
                sing();
            for (const char* verse : {"1", "2"}) {
                file.Track();
                for (const int time : {0, 240, 480})
                    file.Text(time, meta::Lyric, std::string(singer) + verse);
            }
            if (standAbove)
                sing();
        }
        Transcribed song(file.Finish());
        std::string words;
        for (const auto& staff : song.Manager().GetStaves())
            for (const CMeasure* measure : staff->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    for (const LyricSyllable& syllable : event->GetLyrics())
                        words += syllable.text.ToStdString() + " ";
        EXPECT_EQ(words, "A1 A2 A1 A2 A1 A2 B1 B2 B1 B2 B1 B2 ") << standAbove;
    }
}

/// The words of the higher voice stand above the staff, those of the lower one below.
TEST_F(Transcription, WordsOfTwoVoicesOnOneStaffGoToTheStaffThatTheirTracksName)
{
    MidiComposer file;
    file.Track();
    const auto words = [&](const char* name, const char* syllable) {
        file.Track().Text(0, meta::TrackName, name);
        for (const int time : {0, 240, 480})
            file.Text(time, meta::Lyric, syllable);
    };
    for (const auto& [staff, upper, lower] :
         {std::tuple("women:sopranos", "sopranos:", "altos:"), std::tuple("men:tenors", "tenors:", "basses:")}) {
        // The first letter of the track's name serves as its syllable: s, a, t or b. The higher
        // words stand before the track with the notes and the lower ones behind it.
        words(upper, std::string(upper, 1).c_str());
        file.Track().Text(0, meta::TrackName, staff).Note(0, 240, 60).Note(240, 240, 62).Note(480, 480, 64);
        words(lower, std::string(lower, 1).c_str());
    }
    Transcribed song(file.Finish());
    std::string sung;
    for (const auto& staff : song.Manager().GetStaves())
        for (const CVerticalEventChunk* event : staff->GetMeasure(0)->CollectVerticalEvents())
            for (const LyricSyllable& syllable : event->GetLyrics())
                sung += syllable.text.ToStdString();
    // Bar 0 holds the events at 0 and 240, while the syllables at 480 fall into bar 1 and are not
    // read. A staff therefore gives two pairs, the higher voice first: "sasa" for the women,
    // "tbtb" for the men.
    EXPECT_EQ(sung, "sasatbtb");
}

// Of the three programs at 0 the last counts, and it goes to the voice itself rather than into the
// bar. Bars 0 and 1 state 40 again and bar 3 repeats 41, so a change is written in bar 2 alone.
TEST_F(Transcription, WritesAProgramOnlyWhereItChanges)
{
    MidiComposer file;
    file.Track().Track().At(0, {0xC0, 0}).At(0, {0xC0, 40}).At(0, {0xC0, 40});
    for (int bar = 0; bar < 4; ++bar)
        file.At(bar * 480, {0xC0, bar < 2 ? 40 : 41}).Note(bar * 480, 480, 60);
    Transcribed song(file.Finish());
    EXPECT_EQ(song.Manager().GetStaff(0)->GetVoiceProgram(0), 40);
    std::string changes;
    for (const CMeasure* measure : song.Manager().GetStaff(0)->GetMeasures())
        changes += measure->FindChunkByTag(tags::ProgramChange) != nullptr ? '!' : '.';
    EXPECT_EQ(changes, "..!.");
}

// The second voice rests for two bars and enters with 52 in bar 2, yet its F clef has to stand in
// bar 0. The third goes from 48 to 84 and changes to G in the bar of the higher note.
TEST_F(Transcription, AVoiceThatWaitsGetsTheClefOfItsNotes)
{
    MidiComposer file;
    file.Track();
    file.Track().Note(0, 480, 72);
    file.Track().Note(960, 480, 52); // the basses of a choir
    file.Track().Note(0, 480, 48).Note(480, 480, 84);
    Transcribed song(file.Finish());
    std::string clefs;
    for (const auto& staff : song.Manager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            const auto* clef = static_cast<const CClefChunk*>(measure->FindChunkByTag(tags::Clef));
            clefs += clef == nullptr ? '.' : clef->GetKind() == CClefChunk::Bass ? 'F' : 'G';
        }
        clefs += ' ';
    }
    EXPECT_EQ(clefs, "G.. F.. FG. ");
}

// The bass note 41 brings an F clef although the two other keys of its bar are high. Between two
// such bars the middle one keeps that clef, while after a high bar it keeps the G clef. A single
// 54 among higher notes does not bring a change.
TEST_F(Transcription, LowNotesGetTheirClefAlsoBetweenHigherOnes)
{
    const std::vector<int> waltz = {41, 60, 65}, high = {72, 76, 79}, middle = {57, 60, 64};
    const struct
    {
        std::vector<std::vector<int>> bars;
        const char* clefs;
    } cases[] = {
        {{waltz, waltz}, "F."},
        {{high, waltz, middle, waltz, high}, "GF..G"},
        {{high, middle, high}, "G.."},
        {{{60, 54, 60}, {64, 60, 65}, {67, 64, 72}}, "G.."},
    };
    for (const auto& [bars, wanted] : cases) {
        MidiComposer file;
        file.Track();
        int time = 0;
        for (const std::vector<int>& keys : bars) {
            for (const int key : keys)
                file.Note(time, 120, key), time += 120;
            // The fourth beat stays silent, so the next three keys start on a barline.
            time += 120;
        }
        Transcribed song(file.Finish());
        std::string clefs;
        for (const CMeasure* measure : song.Manager().GetStaff(0)->GetMeasures()) {
            const auto* clef = static_cast<const CClefChunk*>(measure->FindChunkByTag(tags::Clef));
            clefs += clef == nullptr ? '.' : clef->GetKind() == CClefChunk::Bass ? 'F' : 'G';
        }
        EXPECT_EQ(clefs, wanted);
    }
}

// A key number does not tell C from B sharp; the notes around it do. With four sharps, 60 is C
// beside 64 and 67, with which it forms C major, but B# beside 68, from where the music goes on to
// C sharp.
TEST_F(Transcription, NamesNotesAsTheirHarmonySuggests)
{
    const struct
    {
        // Goes into the file as one signed byte, so -3 for three flats is masked to 0xFD. The 0
        // behind it means major.
        int sharps;
        std::vector<std::vector<int>> chords; ///< Half notes.
        std::string names;
    } cases[] = {
        {4, {{60, 64, 67}, {60, 65, 69}}, "C E G C F A "},       // C and F major in E major
        {4, {{60, 68}, {61, 68}}, "B# G# C# G# "},               // the leading note of C sharp minor
        {3, {{65, 69, 72}, {64, 69, 73}}, "F A C E A C# "},      // F major, and its C is no B sharp
        {-3, {{59, 62, 67}, {60, 63, 67}}, "B D G C Eb G "},     // the dominant of C minor
        {-4, {{64, 68, 71}, {63, 68, 72}}, "Fb Ab Cb Eb Ab C "}, // borrowed from A flat minor
        {0, {{62}, {63}, {64}, {72}}, "D D# E C "},              // rising by semitones
        {0, {{61, 65, 68}, {61, 65, 68}, {60, 64}}, "Db F Ab Db F Ab C E "},
    };
    for (const auto& [sharps, chords, names] : cases) {
        MidiComposer file;
        file.Track().At(0, {0xFF, 0x59, 2, sharps & 0xFF, 0}).Track();
        int time = 0;
        for (const std::vector<int>& chord : chords) {
            for (const int key : chord)
                file.Note(time, 240, key);
            time += 240;
        }
        EXPECT_EQ(ListNames(Transcribed(file.Finish()).Manager()), names) << sharps;
    }

    // In E major a C that rises to C sharp is called after the C major chord of the other staff, and keeps the name
    // when it is soon struck again.
    MidiComposer song;
    song.Track().At(0, {0xFF, 0x59, 2, 4, 0}).Track().Note(0, 60, 72).Note(60, 60, 72).Note(120, 120, 73);
    song.Track().Note(0, 60, 52).Note(0, 60, 55).Note(60, 60, 56).Note(120, 120, 57);
    EXPECT_EQ(ListNames(Transcribed(song.Finish()).Manager()), "C C C# ");

    // A C sharp keeps its name, although the bar in which it ends would call it D flat.
    MidiComposer file;
    file.Track().Track().Note(0, 240, 69).Note(0, 240, 64).Note(240, 480, 61);
    for (const int key : {65, 68, 72})
        file.Note(480, 480, key);
    // Ties split the notes at the barline 480 and again at 720, where the C sharp ends, so six
    // notes give ten names.
    EXPECT_EQ(ListNames(Transcribed(file.Finish()).Manager()), "E A C# C# F Ab C F Ab C ");
}

TEST_F(Transcription, ATieCarriesAnAccidentalOverTheBarlineButNotToTheNextNote)
{
    MidiComposer file;
    // The barline at 480 cuts the 73 that lasts from 360 to 600, so four notes become five heads.
    // The tied second half needs no sharp. The new note at 600 has to state it again, because the
    // tie does not speak for later notes, and that sharp then covers the one at 720 in the same
    // bar.
    file.Track().Track().Note(0, 360, 72).Note(360, 240, 73).Note(600, 120, 73).Note(720, 240, 73);
    Transcribed result(file.Finish());
    std::vector<int> accidentals;
    for (const CMeasure* measure : result.Manager().GetStaff(0)->GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes()) {
                accidentals.push_back(static_cast<const CNoteChunk*>(note)->GetAccidental());
                EXPECT_EQ(note->GetMidiKey(), accidentals.size() == 1 ? 72 : 73);
            }
        }
    }
    constexpr int None = CNoteChunk::NoAccidental;
    EXPECT_EQ(accidentals, (std::vector<int>{None, CNoteChunk::Sharp, None, CNoteChunk::Sharp, None}));
}

// Of the two tempos at 0 the later one counts, and the one at 480 changes nothing and is dropped.
// What stands at 0 comes from the default tempo of the score, so 60 quarters a minute turn it into
// 1000000 microseconds, while the change at 720 keeps its 400000.
TEST_F(Transcription, LeavesTheFirstTempoToTheScore)
{
    MidiComposer file;
    file.Track().Tempo(0, 300000).Tempo(0, 500000).Tempo(480, 500000).Tempo(720, 400000);
    Transcribed song(file.Track().Note(0, 1920, 60).Finish());
    const auto tempos = [&] {
        return LinesOf(RunMidicsv(CMidiFileWriter(song.score.GetMidi()).WriteBytes({})), "Tempo");
    };
    EXPECT_EQ(tempos(), std::vector<std::string>({"1, 0, 500000", "1, 720, 400000"}));
    song.score.GetScore().SetDefaultTempoWithUndo(song.score.GetTransaction(), {duration::Quarter, 0, 60});
    EXPECT_EQ(tempos(), std::vector<std::string>({"1, 0, 1000000", "1, 720, 400000"}));
}

TEST_F(Transcription, TemposChangeBetweenNotesWhereTheyDidInTheFile)
{
    MidiComposer file;
    file.Track().Tempo(1, 600000);
    int32_t tempo = 400000;
    // The tempo grows from one event to the next, so none of them is dropped as a repetition. The
    // last, at 1465, comes after the end of the last note at 1080 and is kept as well.
    for (const int32_t time : {20, 75, 120, 250, 470, 480 + 25, 480 + 425, 3 * 480 + 25})
        file.Tempo(time, tempo += 100000);
    file.Track().Note(0, 120, 60).Note(120, 120, 62).Note(240, 240, 64).Note(480 + 240, 120, 64).Note(960, 120, 60);
    Transcribed song(file.Finish());
    std::string times;
    for (const CMidiTrackEvent* event : song.score.GetMidi().GetPart(0)->GetFirstTrack().CollectEvents())
        times += event->IsMeta(meta::Tempo) ? std::to_string(event->GetAbsoluteTime()) + " " : "";
    // The tempo at tick 1 is taken for that of the start and moves to 0: 600000 microseconds a
    // quarter are 100 quarters a minute. The others keep their times, also where no note begins.
    EXPECT_EQ(times, "0 20 75 120 250 470 505 905 1465 ");
    EXPECT_EQ(song.score.GetScore().GetDefaultTempo().beatsPerMinute, 100) << "stated just behind the start";
}

/// The controllers and programs that the staff of a track is told, as "time:controller=value" and "time!program".
/// Given a voice, only those for its channel.
std::string ListSettings(CScoreDocument& document, int track, std::optional<int> voice = std::nullopt)
{
    std::string list;
    for (const CMidiTrackEvent* event : document.GetMidi().GetPart(0)->GetTrack(track)->CollectEvents()) {
        // With a voice given, an event that has no instrument is left out too, as it cannot be
        // assigned to a voice.
        if (voice && (event->GetInstrument() == nullptr || event->GetInstrument()->GetVoice() != *voice))
            continue;
        const std::string time = std::to_string(event->GetAbsoluteTime());
        if (const auto* control = dynamic_cast<const CMidiControlEvent*>(event))
            list += time + ":" + std::to_string(control->GetController()) + "=" +
                    std::to_string(control->GetDataByte()) + " ";
        else if (const auto* change = dynamic_cast<const CMidiProgramChange*>(event))
            list += time + "!" + std::to_string(change->GetProgram()) + " ";
    }
    return list;
}

// In MIDI a controller is valid for a channel and not for a track. So pan 20 from the first track
// and the volumes 50 and 60 from the two after it reach both staves on channel 0, while the staff
// on channel 1 lists its program and nothing else. The programs at 480 and 840 appear on the staff
// whose own track has them.
TEST_F(Transcription, GivesEachHandWhatTheirChannelIsTold)
{
    MidiComposer file;
    file.Track().At(0, {0xB0, 10, 20});
    file.Track().Note(0, 480, 72).Note(720, 240, 72).At(0, {0xB0, 7, 50}).At(480, {0xB0, 64, 127});
    file.At(480, {0xC0, 6}).At(840, {0xC0, 0});
    file.Track().Note(0, 960, 40).At(240, {0xB0, 7, 60}).At(480, {0xB0, 64, 127});
    file.Track().Note(0, 960, 50, 1);
    Transcribed song(file.Finish());
    EXPECT_EQ(ListSettings(song.score, 1), "0!0 0:10=20 0:7=50 240:7=60 480!6 480:64=127 840!0 ");
    EXPECT_EQ(ListSettings(song.score, 2), "0!0 0:10=20 0:7=50 240:7=60 480:64=127 480:64=127 ");
    EXPECT_EQ(ListSettings(song.score, 3), "0!0 ");
}

// The long 72 and the keys under it need two voices, although the file has them on one track and
// channel. Volume, pedal and program must therefore be listed for both. highestVoice is 1, so
// voice 2 is not in use and its list is empty.
TEST_F(Transcription, GivesEachVoiceWhatTheirTrackIsTold)
{
    MidiComposer file;
    file.Track();
    file.Track().Note(0, 960, 72).Note(0, 240, 60).Note(240, 240, 62).Note(480, 480, 60).Note(960, 960, 60);
    file.At(0, {0xB0, 7, 20}).At(480, {0xB0, 64, 127}).At(960, {0xC0, 6});
    Transcribed song(file.Finish(), WithGrid(Options::Sixteenth, 1));
    EXPECT_EQ(ListSettings(song.score, 1, 0), "0!0 0:7=20 480:64=127 960!6 ");
    EXPECT_EQ(ListSettings(song.score, 1, 1), "0!0 0:7=20 480:64=127 960!6 ");
    EXPECT_EQ(ListSettings(song.score, 1, 2), "");
}

// Channels on one track share a staff if they sound alike. Different volumes at the start, or a
// volume on one of them alone, give two staves. With 90 on both, the bend on channel 1 does not
// divide them. The volume at 480 is sent on channel 0, so the staff of channel 1 does not list it.
TEST_F(Transcription, ChannelsOfATrackStayApartWhenTheySoundApart)
{
    struct Case
    {
        const char* name;
        std::vector<int> toRight, toLeft;
        std::vector<std::string> staves;
    };
    const Case cases[] = {
        {"volume", {0xB0, 7, 126}, {0xB1, 7, 48}, {"0!0 0:7=126 480:7=90 ", "0!0 0:7=48 "}},
        {"only one has a volume", {0xB0, 7, 50}, {0xE1, 0, 70}, {"0!0 0:7=50 480:7=90 ", "0!0 "}},
        {"bends of single notes", {0xB0, 7, 90}, {0xB1, 7, 90}, {"0!0 0:7=90 480:7=90 "}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        MidiComposer file;
        file.Track();
        file.Track().At(0, each.toRight).At(0, each.toLeft).Note(0, 960, 72, 0).Note(0, 960, 40, 1);
        file.At(480, {0xB0, 7, 90}).At(480, {0xE1, 0, 70});
        Transcribed song(file.Finish());
        std::vector<std::string> staves;
        for (int track = 1; track < song.score.GetMidi().GetPart(0)->GetTrackCount(); ++track)
            staves.push_back(ListSettings(song.score, track));
        EXPECT_EQ(staves, each.staves);
    }
}

TEST_F(Transcription, WhatTheMixerDoesToATrackIsDoneToItsStaff)
{
    MidiComposer file;
    file.Track();
    file.Track().At(0, {0xC0, 40}).Note(0, 480, 72).At(480, {0xC0, 41}).Note(480, 480, 72);
    file.Track().Note(0, 480, 38, 9);
    file.Track().Note(0, 480, 60, 1).Note(0, 480, 48, 2); // alike, but for the mixer
    // Transcribed calls this between reading and converting, so the converter finds the mixer
    // already set. Muting silences a staff but leaves its notes in place, and the transposition is
    // written into them: 60 raised by 12 appears as 72. Channels 1 and 2 would otherwise be
    // merged.
    Transcribed song(file.Finish(), {}, [](CMidi& midi) {
        for (const int muted : {0, 2, 9})
            midi.GetInstrumentList().FindByChannel(muted)->SetMute(true);
        midi.GetInstrumentList().FindByChannel(1)->SetTranspose(12);
    });
    std::string heard;
    for (const auto& staff : song.Manager().GetStaves())
        heard += ListShortScore(song.Manager(), staff->GetIndex()) +
                 (staff->GetVoiceInstrument(0).IsSilenced() ? " muted, " : ", ");
    EXPECT_EQ(heard, "1:72 | 1:72 muted, 4:38 2.:r | 1:r muted, 1:72 | 1:r, 1:48 | 1:r muted, ");
}

TEST_F(Transcription, AProgramHoldsForANoteThatBeginsATickBeforeIt)
{
    for (const bool isToldByOtherTrack : {false, true}) {
        for (const bool waits : {false, true}) {
            MidiComposer file;
            file.Track().Track().Note(479, 480, 74);
            if (!waits)
                file.Note(0, 470, 72);
            // The programs are then on the track of another staff. It is on channel 0 as well, so
            // they hold for the first staff too.
            if (isToldByOtherTrack)
                file.Track().Note(0, 960, 48);
            file.At(0, {0xC0, 40}).At(480, {0xC0, 41});
            Transcribed song(file.Finish());
            // Starts with the program of the voice and follows the changes in the order of the
            // events, so each note is listed with the program it is heard with. The note at 479
            // must get 41, which comes at 480, and the one at 0 must keep 40.
            int program = song.Manager().GetStaff(0)->GetVoiceProgram(0);
            std::string heard;
            for (CMidiTrackEvent* event : song.score.GetMidi().GetPart(0)->GetTrack(1)->CollectEvents()) {
                if (const auto* change = dynamic_cast<const CMidiProgramChange*>(event))
                    program = change->GetProgram();
                if (const CMidiNote* note = AsNote(event))
                    heard += std::to_string(note->GetPitch()) + "!" + std::to_string(program) + " ";
            }
            EXPECT_EQ(heard, waits ? "74!41 " : "72!40 74!41 ") << isToldByOtherTrack;
        }
    }
}

TEST_F(Transcription, KeepsTheBankAndTheDrumKit)
{
    const MidiBytes reset = {0xF0, 5, 0x7E, 0x7F, 9, 1, 0xF7};
    MidiComposer file;
    file.Track().At(0, {reset.begin(), reset.end()});
    file.Track().At(0, {0xB0, 0, 8}).At(0, {0xC0, 4}).Note(0, 960, 72);
    // Program 4 at 480 repeats the number, but the bank before it has gone from 8 to 0, so it
    // means another sound and is written. At 600 neither has changed. A bank takes effect with the
    // program change that follows, so in the list it has to come first.
    file.At(480, {0xB0, 0, 0}).At(480, {0xC0, 4}).At(600, {0xC0, 4});
    file.Track().At(0, {0xC9, 40}).Note(0, 960, 38, 9);
    Transcribed song(file.Finish());
    EXPECT_EQ(ListSettings(song.score, 1), "0:0=8 0!4 480:0=0 480!4 ");
    EXPECT_EQ(ListSettings(song.score, 2), "0!40 ");
    const CMidiTrackEvent* first = song.score.GetMidi().GetPart(0)->GetTrack(1)->CollectEvents().front();
    EXPECT_EQ(first->GetKind(), status::SysEx) << "It would take back the programs before it.";
}

// The keys 35 to 81 are 47 sounds, one to a quarter. Heads are counted over all staves, bars and
// stems, so a sound that was left out would give fewer than 47, and one that was doubled or tied
// would give more.
TEST_F(Transcription, WritesEachOfManyDrumSounds)
{
    MidiComposer file;
    file.Track().Track();
    constexpr int First = 35, Last = 81; // all of General MIDI
    for (int key = First; key <= Last; ++key)
        file.Note((key - First) * 120, 120, key, 9);
    Transcribed drums(file.Finish());
    size_t heads = 0;
    for (const auto& staff : drums.Manager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems())
                    heads += stem->GetNotes().size();
    }
    EXPECT_EQ(heads, size_t(Last - First + 1));
}

// How long a drum is held, 8 ticks or 200, must not matter. The strokes last until the next one: 0
// to 60 and 60 to 120 are eighths, 120 to 150 a sixteenth and 150 to 240 a dotted eighth. The one
// at 240 gets its beat and no more, and a quarter remains behind it.
TEST_F(Transcription, DrumsAreWrittenWithoutRestsWithinABeat)
{
    MidiComposer file;
    file.Track().Track();
    for (const int time : {0, 60, 120, 150, 240})
        file.Note(time, 8, 38, 9).Note(time, 200, 36, 9);
    Transcribed drums(file.Finish());
    std::vector<int32_t> lengths;
    for (const CVerticalEventChunk* event : drums.Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents())
        lengths.push_back(event->CollectVoices()[0]->GetLength(true));
    constexpr int32_t Eighth = QuarterNote / 2;
    EXPECT_EQ(lengths, (std::vector<int32_t>{Eighth, Eighth, Eighth / 2, Eighth + Eighth / 2, 2 * Eighth, 2 * Eighth}));
}

// One engine chooses lengths and chords and the other the slips, both with fixed seeds. With
// unevenness 0 the slip is a remainder of 1 and thus 0, so play(0) is the same music exactly on
// the grid, and play(20) has to give the same text.
TEST_F(Transcription, EvensOutWhatWasPlayedByHand)
{
    constexpr int Sixteenth = 120; // at 120 quarters in a minute a tick is about a millisecond
    const auto play = [](int unevenness) {
        std::mt19937 music(1);
        std::mt19937 hand(2);
        const auto slip = [&] { return static_cast<int>(hand() % (2 * unevenness + 1)) - unevenness; };
        MidiComposer file(1, 4 * Sixteenth);
        file.Track().Track();
        // Beginning one sixteenth in leaves room for a first note that comes 20 ticks early.
        for (int time = Sixteenth, chord = 0; time < 500 * Sixteenth; ++chord) {
            const int length = Sixteenth * static_cast<int>(1 + music() % 6);
            for (int count = music() % 4; count > 0; --count) {
                const int start = time + slip();
                // The end slips independently of the start. The keys of a chord are 4 apart and
                // chord % 3 shifts them, so neighbouring chords have no key in common and a late
                // end cannot run into a new stroke of the same key.
                file.Note(start, time + length + slip() - start, 60 + chord % 3 + 4 * count);
            }
            time += length;
        }
        // The last chord starts before sixteenth 500 and lasts 6 at most, so the note at 510
        // stands clear of it and gives both versions the same end.
        return ListShortScore(Transcribed(file.Note(510 * Sixteenth, Sixteenth, 60).Finish()).Manager(), 0);
    };
    EXPECT_EQ(play(20), play(0));
    EXPECT_EQ(play(0).find('!'), std::string::npos);
}

/// Bars of 4/4 from figures of two beats. Each voice has an octave of its own.
std::string ComposeAtRandom(int voiceCount, int barCount)
{
    // A figure fills half a bar, begins with a and ends with a note, not a rest. The code below
    // relies on both: a tie into a bar arrives at a, and a tie out of a bar leaves from the last
    // note.
    const char* const figures[] = {"2:a",
                                   "4:a 4:b",
                                   "4.:a 8:b",
                                   "8:a 4:b 8:a",
                                   "4:a 8:r 8:b",
                                   "8.:a 16:b 4:a",
                                   "4:a~ 16:a 8.:b",
                                   "8t:a 8t:b 8t:a 4:b",
                                   "4t:a 4t:b 4t:a",
                                   "4:a 8t:b 8t:r 8t:b",
                                   "16:a 16:b 8:a 4:b"};
    // The seed is the number of voices, so a failure comes back with the same music.
    std::mt19937 random(voiceCount);
    std::vector<int> tiedKeys(voiceCount);
    QStringList bars;
    for (int bar = 0; bar < barCount; ++bar) {
        QStringList voices;
        for (int voice = 0; voice < voiceCount; ++voice) {
            // The lowest keys are 76, 64, 52 and 40, and a voice stays within the 12 semitones
            // from there, so two voices cannot meet on one key. No key is 0, which lets 0 in
            // tiedKeys stand for no tie.
            const int lowest = 76 - 12 * voice;
            QStringList halves;
            for (int half = 0; half < 2; ++half) {
                const int first =
                    half == 0 && tiedKeys[voice] != 0 ? tiedKeys[voice] : lowest + static_cast<int>(random() % 12);
                // Adds 1 to 11 semitones and wraps within the octave, so second differs from
                // first. With lowest 76, first 80 and a remainder of 10 it is (4 + 1 + 10) % 12 =
                // 3, which gives 79.
                const int second = lowest + (first - lowest + 1 + static_cast<int>(random() % 11)) % 12;
                halves.append(QString::fromLatin1(figures[random() % std::size(figures)])
                                  .replace(u'a', QString::number(first))
                                  .replace(u'b', QString::number(second)));
            }
            const bool isTied = bar + 1 < barCount && random() % 3 == 0;
            // Behind the last colon stands the key of the last note, since the figures end with a
            // plain note. The next bar has to begin with this key, because a tie joins two equal
            // ones. The last bar has no successor and is not tied.
            tiedKeys[voice] = isTied ? halves.back().section(u':', -1).toInt() : 0;
            voices.append(halves.join(u' ') + QLatin1String(isTied ? "~" : ""));
        }
        bars.append(voices.join(QLatin1String(" & ")));
    }
    return bars.join(QLatin1String(" | ")).toStdString();
}

class ThereAndBack : public Transcription, public testing::WithParamInterface<int>
{};

// MIDI does not say to which of several voices a note belongs, so only their sounds can be compared.
TEST_P(ThereAndBack, GivesTheSameMusic)
{
    const int voiceCount = GetParam();
    const std::string music = ComposeAtRandom(voiceCount, 24);
    MakeScore(1, 24);
    Measure(0, 0).SetKeySignatureWithUndo(edit, 3, false);
    Measure(0, 8).SetKeySignatureWithUndo(edit, -2, false);
    WriteShortScore(edit, Manager(), 0, music);
    ASSERT_EQ(ListShortScore(Manager(), 0), music);

    // The grid has to suit the triplets of the figures as well as their sixteenths. highestVoice
    // counts from 0 and is therefore one less than the number of voices.
    Transcribed back(Save({1, true}), WithGrid(Options::ThirtySecondTriplet, voiceCount - 1));
    ASSERT_EQ(back.Manager().GetSystemCount(), 24);
    EXPECT_EQ(SoundsOf(back.score.GetMidi()), SoundsOf(midi));
    const std::string listing = ListShortScore(back.Manager(), 0);
    EXPECT_EQ(listing.find('!'), std::string::npos) << listing;
    // With a single voice there is no doubt about where a note belongs, so here the notation
    // itself must be equal and not just the sound.
    if (voiceCount == 1) {
        EXPECT_EQ(listing, music);
    }
    // Bars 7 and 8 lie on either side of the change from three sharps to two flats, and 0 and 23
    // are the ends of the piece.
    for (const auto& [bar, sharps] : {std::pair(0, 3), {7, 3}, {8, -2}, {23, -2}})
        EXPECT_EQ(back.Manager().GetSystem(bar)->GetMeasure(0)->GetKeySignature()->GetKeyValue(), sharps);
}

TEST_P(ThereAndBack, TheScoreSaysWhatWasDoneToItsMidiNotes)
{
    constexpr int BarCount = 6;
    constexpr int32_t Eighth = 60;
    MakeScore(1, BarCount);
    WriteShortScore(edit, Manager(), 0, ComposeAtRandom(GetParam(), BarCount));
    const std::string original = ListShortScore(Manager(), 0);
    // Counted once the score is written, so that the loop can tell whether an edit has added a
    // step.
    const size_t steps = history.UndoCount();
    std::mt19937 random(1);
    // RANDOM_RUNS can raise the number of runs but not lower it: if unset it reads as 0, and 20
    // remain.
    for (int run = 0; run < std::max(qEnvironmentVariableIntValue("RANDOM_RUNS"), 20); ++run) {
        SCOPED_TRACE(run);
        Sounds wanted;
        {
            // The block ends the level before the checks, so the edit stands in the history as one
            // step when it is counted and undone.
            const EditLevel level(edit, undo::Cut);
            // The start is at most 39 eighths in, so a range of five eighths ends by 44 of the 48
            // in six bars and stays inside the score.
            const auto start = static_cast<int32_t>(random() % (8 * (BarCount - 1))) * Eighth;
            midi.DeselectAll(true);
            Part().SelectRange(start, start + 5 * Eighth, CMidi::AllChannels);
            midi.SaveSelectionAll(false);
            MidiClipboard clipboard;
            MidiQuantizer quantizer;
            quantizer.transaction = &edit;
            CMidiMeasure& snapped = MidiMeasure(1, start / (8 * Eighth));
            // Even runs delete the selected range, which may touch two bars. Odd runs snap the bar
            // in which the range starts, with grids of 30, 60 or 120 ticks: Eighth / 2 shifted
            // left by 0, 1 or 2.
            const bool cuts = run % 2 == 0;
            if (cuts)
                clipboard.DeleteTrack(Track(1));
            else
                quantizer.QuantizeDurations(snapped, Eighth / 2 << random() % 3, Eighth / 2 << random() % 3);
            // Taken after the edit and before the conversion. Further down it is compared with the
            // notes that the MIDI has once the score is rewritten, so anything the notation failed
            // to take over shows there.
            wanted = SoundsOf(midi);
            ConvertMidiMeasuresToScore(cuts ? clipboard.GetTouchedMeasures(midi) : std::vector{&snapped}, edit);
        }
        const std::string edited = ListShortScore(Manager(), 0);
        if (!StrikesASoundingKey(wanted)) { // One voice cannot write that.
            ASSERT_EQ(SoundsOf(midi), wanted) << edited;
        }
        ASSERT_EQ(edited.find('!'), std::string::npos) << edited;
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        // An edit that changed nothing leaves no step. Undo would then take back the writing of
        // the score, and the following runs would start from empty bars.
        if (history.UndoCount() != steps)
            history.Undo();
        ASSERT_EQ(ListShortScore(Manager(), 0), original);
    }
}

// Range leaves out its end, so the tests run with 1, 2, 3 and 4 voices.
INSTANTIATE_TEST_SUITE_P(Voices, ThereAndBack, testing::Range(1, 5));

/// The times of a pedal and a bend are their meaning. A note still has its own program when it gets before that.
TEST_F(Transcription, OnlyNotesAreSnapped)
{
    Open(MidiComposer()
             .Track()
             .Track()
             .At(0, {0xC0, 5})
             .At(50, {0xC0, 6})
             .Note(50, 100, 60)
             .At(55, {0xE0, 0, 70})
             .At(110, {0xB0, controller::Sustain, 127})
             .At(118, {0xB0, controller::Sustain, 0})
             .Finish());
    CheckStep([&] {
        const EditLevel level(edit, undo::SnapNotes);
        Track(1).SelectAll(true);
        MidiQuantizer quantizer;
        quantizer.selectedOnly = true;
        quantizer.transaction = &edit;
        quantizer.QuantizeDurations(Track(1), 120, 120);
        // Has to follow the snapping. The note has moved from 50 to 0 and now stands before
        // program 6, which is still at 50, so that program must be stated for it at the start.
        Track(1).ReassignInstruments(edit);
    });
    EXPECT_EQ(Notes(1), "0+120:60");
    EXPECT_EQ(First(1, status::NoteOn).GetInstrument()->GetProgram(), 6);
    std::string others;
    for (const CMidiTrackEvent* event : Track(1).CollectEvents())
        others += event->GetKind() == status::NoteOn || event->IsDependent()
                      ? ""
                      : " " + std::to_string(event->GetAbsoluteTime());
    // The file has one event at 0 and now there are two. The change at 50, the bend at 55 and the
    // pedal at 110 and 118 keep their times although the grid is 120, and so does 150, where the
    // note ended before it was snapped to 120.
    EXPECT_EQ(others, " 0 0 50 55 110 118 150");
}

TEST_F(Transcription, SnappedNotesKeepTheirMarks)
{
    ComposeSong();
    const std::string marks = ListMarks(1) + ListMarks(2);
    // Compared as an address at the end: bar 2 is not converted, so its first event must be the
    // same object and not an equal one made anew, even after an undo and a redo.
    const CVerticalEventChunk* untouched = &Event(2, 0);
    CheckWriteBack(
        [&] {
            const EditLevel level(edit, undo::SnapNotes);
            MidiQuantizer quantizer;
            quantizer.transaction = &edit;
            quantizer.keepsShortNotes = true;
            quantizer.mode = MidiQuantizer::Shorten;
            // Lengths go by steps of 60 and may only shrink. The 65 with its 90 ticks becomes an
            // eighth and leaves a sixteenth rest; the 67 has 30, less than one step, and keeps
            // them.
            quantizer.QuantizeDurations(MidiMeasure(1, 0), 30, 60);
            ConvertMidiMeasuresToScore({&MidiMeasure(1, 0)}, edit);
        },
        "4:60 8:62 8:64 8:65 16:r 16:67 4:69~ | 4:69 8:71 8:72 2:74 | 8:72 8:71 2.:69");
    // Twelve characters are the first three events. Behind them the new rest has changed the list.
    EXPECT_EQ(ListMarks(0).substr(0, 12), "[a][b.=][c=]");
    EXPECT_EQ(ListMarks(1) + ListMarks(2), marks);
    EXPECT_EQ(&Event(2, 0), untouched);
}

TEST_F(Transcription, MovedNotesKeepTheirMarks)
{
    ComposeSong();
    CheckWriteBack(
        [&] {
            const EditLevel level(edit, undo::SnapNotes);
            // Raising the keys leaves the rhythm of the bar as it is, so words, beams and staccato
            // must still be on the same events.
            for (CMidiNote* note : MidiMeasure(1, 2).CollectNotes())
                note->SetPitchWithUndo(edit, note->GetPitch() + 1);
            ConvertMidiMeasuresToScore({&MidiMeasure(1, 2)}, edit);
        },
        "4:60 8:62 8:64 8.:65 16:67 4:69~ | 4:69 8:71 8:72 2:74 | 8:73 8:72 2.:70");
    EXPECT_EQ(ListMarks(2), "[a=][b.=][c]");
}

TEST_F(Transcription, CutNotesLeaveRestsAndArePastedAsNotes)
{
    ComposeSong();
    MidiClipboard clipboard;
    // The range takes in 67 at 330 and 69 at 360. The 69 is tied over the barline at 480, so
    // cutting it has to put a rest into bar 1 as well, although the range ends at 400.
    Part().SelectRange(330, 400, CMidi::AllChannels);
    midi.SaveSelectionAll(false);
    CheckWriteBack(
        [&] {
            const EditLevel level(edit, undo::Cut);
            clipboard.CutTrack(Track(1));
            ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
        },
        "4:60 8:62 8:64 8.:65 16:r 4:r | 4:r 8:71 8:72 2:74 | 8:72 8:71 2.:69");
    EXPECT_EQ(ListMarks(0).substr(0, 12), "[a][b.=][c=]");
    // The syllable a stays on the rest that replaces the tied note.
    EXPECT_EQ(ListMarks(1), "[a][b.=][c=][]");

    CheckWriteBack(
        [&] {
            const EditLevel level(edit, undo::Cut);
            // The notes go back to 330, where they were cut, so the notation has to be that of the
            // song again, including the tie over the barline.
            clipboard.Paste(Part(), {330});
            ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
        },
        "4:60 8:62 8:64 8.:65 16:67 4:69~ | 4:69 8:71 8:72 2:74 | 8:72 8:71 2.:69");
}

TEST_F(Transcription, PastedBarsHaveTheBeamsOfTheirMusic)
{
    Compose("4:60 8:62 8:64 8:65 8:67 8:69 8:71 | 1:60 | 1:62");
    {
        const EditLevel level(edit, undo::Properties);
        AutoBeamVoice(edit, Measure(0, 0), {&Stem(0, 1), &Stem(0, 2)}); // as for a singer; the others stay apart
    }
    const std::string beams = ListMarks(0);
    MidiClipboard clipboard;
    Part().SelectRange(0, 480, CMidi::AllChannels);
    midi.SaveSelectionAll(true);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] {
        const EditLevel level(edit, undo::Paste);
        // Pasted at 480, the copy of bar 0 becomes bar 1. Its beams must follow those of the
        // source, where just the first two eighths are joined, and not what beaming it anew would
        // give.
        clipboard.Paste(Part(), {480, 1, 1, MidiClipboard::PasteMode::MakeRoom});
        ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
    });
    EXPECT_EQ(ListMarks(1), beams);
    // Makes sure that there was a beam to copy, since two bars without one would pass the
    // comparison too.
    EXPECT_NE(beams.find('='), std::string::npos);
}

} // namespace

TEST_F(Transcription, WhatIsPastedBelongsToTheScore)
{
    CScoreDocument source;
    // The first track carries a lyric at 480 but no notes, so that text has nothing to hang on and
    // must not turn up below. The cue stands on the other track than the two markers.
    ASSERT_TRUE(CMidiFileReader().ReadBytes(source.GetMidi(), MidiComposer()
                                                                  .Track()
                                                                  .Text(0, meta::TrackName, "Title")
                                                                  .Text(7, meta::Marker, "first")
                                                                  .Text(480, meta::Lyric, "nobody sings")
                                                                  .Text(487, meta::Marker, "second")
                                                                  .Tempo(600, 400000)
                                                                  .Track()
                                                                  .At(0, {0xC0, 40})
                                                                  .Text(0, meta::InstrumentName, "Fiddle")
                                                                  .Note(0, 240, 60)
                                                                  .Text(0, meta::Lyric, "Ah ")
                                                                  .Note(240, 240, 62)
                                                                  .Text(240, meta::CuePoint, "cue")
                                                                  .Note(480, 480, 64)
                                                                  .Text(480, meta::Lyric, "oh ")
                                                                  .Finish()));
    source.GetMidi().GetPart(0)->SetSavedSelectionAll(true, true);
    MidiClipboard clipboard;
    ASSERT_TRUE(clipboard.CopyPart(*source.GetMidi().GetPart(0)));
    Compose("1:r | 1:r | 1:r | 1:r");

    CheckWriteBack(
        [&] {
            const EditLevel level(edit, undo::Paste);
            // The file is shifted by one bar: its notes at 0 and 240 land in bar 1 and the one at
            // 480 in bar 2. Bars 0 and 3 have to stay empty.
            ASSERT_TRUE(clipboard.Paste(Part(), {480, 1, 1, MidiClipboard::PasteMode::Add, false, false}));
            ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
        },
        "1:r | 2:60 2:62 | 1:64 | 1:r");
    EXPECT_EQ(ListMarks(1) + ListMarks(2), "[Ah][][oh]");
    std::string marks;
    for (const auto& track : Part().GetTracks()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            // An event has to be accounted for by the score, as derived, dependent or pinned; the
            // end of a track is the one exception.
            EXPECT_TRUE(event->IsDerived() || event->IsDependent() || event->IsPinned() ||
                        event->IsMeta(meta::EndOfTrack))
                << event->GetKindName().ToStdString();
            if (event->IsMeta(meta::Marker) || event->IsMeta(meta::CuePoint))
                marks += dynamic_cast<const CMidiMetaText&>(*event).GetString().ToStdString() + " ";
        }
    }
    // The cue comes from another track of the source, yet it is listed by its time, 240, between
    // the markers from 7 and 487.
    EXPECT_EQ(marks, "first cue second ");

    {
        const EditLevel level(edit, undo::Cut);
        Bar(1).DeleteWithUndo(edit);
    }
    // Goes back over the deletion, the paste and the composing to an empty history, so that a step
    // which no longer fits the state it is applied to would be counted as a failure.
    while (history.UndoCount() > 0)
        history.Undo();
    EXPECT_EQ(history.GetFailureCount(), 0u);
}

TEST_F(Transcription, APastedNoteWithoutLengthIsWrittenBehindTheLastBarline)
{
    CScoreDocument source;
    const MidiBytes file = MidiComposer().Track().Track().Note(0, 480, 60).Note(480, 0, 62).Finish();
    ASSERT_TRUE(CMidiFileReader().ReadBytes(source.GetMidi(), file));
    source.GetMidi().GetPart(0)->SetSavedSelectionAll(true, true);
    MidiClipboard clipboard;
    ASSERT_TRUE(clipboard.CopyPart(*source.GetMidi().GetPart(0)));
    Compose("1:r");
    CheckStep([&] {
        const EditLevel level(edit, undo::Paste);
        ASSERT_TRUE(clipboard.Paste(Part(), {}));
        ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
    });
    // The second note starts on the barline at 480, so a bar is added for it. Its length of 0 is
    // written as a 128th, 3.75 ticks. The triple dotted sixteenth rest has 56.25 and completes an
    // eighth, and rests of 60, 120 and 240 ticks fill the bar.
    EXPECT_EQ(ListShortScore(Manager(), 0), "1:60 | 128:62 16...:r 8:r 4:r 2:r");
}

} // namespace vx
