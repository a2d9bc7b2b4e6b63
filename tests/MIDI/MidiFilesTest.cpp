// Reading and writing Standard MIDI Files, held against the program midicsv.

#include "Framework/Core/Exception.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/MidiFixture.h"

#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>

namespace vx {

namespace {

using testing::ElementsAre;
using MidiFilesTest = MidiFixture;

// Compares listings without regard to order, while a multiset still counts duplicates: two equal
// lines on one side and one on the other make a difference.
std::multiset<std::string> AsSet(const std::vector<std::string>& lines) { return {lines.begin(), lines.end()}; }

// Sample with two tracks, used wherever saving or damage must meet as many kinds of event as
// possible. The events of track 2 at ticks 0 and 50 stand in an order that matters, since bank
// select goes before the program and parameter number before data entry.
MidiBytes OneOfEachEvent()
{
    // The first text is a lone Latin-1 byte, the second UTF-8. Its literal is split because the
    // escape \x9F would otherwise take the letter e as a further hex digit. The text with a zero
    // byte needs its length given, or it would end after the a.
    return MidiComposer()
        .Track()
        .At(0, {0xFF, 0, 2, 1, 2})
        .Text(0, 2, "\xA9 Latin")
        .Text(0, 3,
              "Gr\xC3\xB6\xC3\x9F"
              "e")
        .Metre(0, 6, 3)
        .At(0, {0xFF, 0x54, 5, 96, 1, 2, 3, 4})
        .Tempo(0, 600000)
        .At(0, {0xFF, 0x59, 2, 0xFD, 1})
        .At(10, {0xFF, 0x7F, 2, 0, 9})
        .Text(20, 6, std::string("a\0b", 3))
        .At(30, {0xFF, 0x60, 0})
        .Track()
        .At(0, {0xF0, 5, 0x7E, 0x7F, 9, 1, 0xF7})
        .At(0, {0xFF, 0x20, 1, 2})
        .Text(0, 4, "Oboe")
        .At(0, {0xB2, 0, 121})
        .At(0, {0xB2, 32, 0})
        .At(0, {0xC2, 68})
        .Note(0, 900, 60, 2)
        .Text(0, 5, "la ")
        .At(50, {0xB2, 101, 0})
        .At(50, {0xB2, 100, 0})
        .At(50, {0xB2, 6, 12})
        .At(50, {0xB2, 38, 5})
        .At(60, {0xA2, 60, 33})
        .At(70, {0xD2, 44})
        .At(80, {0xE2, 1, 70})
        .At(90, {0xF7, 3, 0xF2, 0x10, 0x20})
        .At(900, {0xC2, 5})
        .Note(900, 0, 62, 2)
        .Text(910, 4, "Piano")
        .Text(920, 4, "Another")
        .Finish();
}

TEST_F(MidiFilesTest, TheModelHoldsWhatMidicsvReads)
{
    const MidiBytes file = MidiComposer::Band(16, 500);
    Open(file);
    CheckInvariants(midi);

    std::multiset<std::string> found;
    for (const auto& track : Part().GetTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            // The time goes by way of bar, beat and tick, so that the barlines are checked too.
            const auto add = [&](int32_t time, const char* type, std::vector<int> values) {
                // The model counts tracks from 0 and midicsv from 1.
                std::string line = std::to_string(track->GetIndex() + 1) + ", " +
                                   std::to_string(midi.ParseTime(midi.FormatTime(time))) + ", " + type;
                for (const int value : values)
                    line += ", " + std::to_string(value);
                found.insert(line);
            };
            const int32_t time = event->GetAbsoluteTime();
            const int channel = event->GetStatus() & 15;
            // A note that crosses barlines is a chain of tied notes in the model but one pair of
            // lines in midicsv. Dependent notes are skipped, and the head reports the whole
            // length: a chain of 480, 480 and 240 ticks from 0 gives its Note_off_c at 1200.
            if (const CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent()) {
                add(time, "Note_on_c", {channel, note->GetPitch(), note->GetVelocity()});
                add(time + note->GetTiedDuration(), "Note_off_c", {channel, note->GetPitch(), note->GetOffVelocity()});
            }
            if (const auto* control = dynamic_cast<CMidiControlEvent*>(event))
                add(time, "Control_c", {channel, control->GetController(), control->GetValue()});
            // The model centres the bend on 0, midicsv on 8192. The bytes 1 and 70 make 1 + 70 *
            // 128 = 8961, which the model holds as 769.
            if (const auto* bend = dynamic_cast<CMidiPitchBend*>(event))
                add(time, "Pitch_bend_c", {channel, bend->GetValue() + 8192});
            if (const auto* program = dynamic_cast<CMidiProgramChange*>(event))
                add(time, "Program_c", {channel, program->GetProgram()});
            if (const auto* tempo = dynamic_cast<CMidiTempo*>(event))
                add(time, "Tempo", {tempo->GetMicroseconds()});
            // The numerator is taken from the model. The rest is fixed: exponent 2 for quarters,
            // 24 clocks to a click and 8 thirty-seconds to a quarter, so the band must keep to
            // such metres.
            if (const auto* metre = dynamic_cast<CMidiTimeSignature*>(event))
                add(time, "Time_signature", {metre->GetSignature().numerator, 2, 24, 8});
            if (event->IsMeta(meta::EndOfTrack))
                add(time, "End_track", {});
        }
    }
    std::multiset<std::string> expected;
    // Lines of track 0 are midicsv's own header and end of file. Track starts and titles go too,
    // because the loop above adds no lines for them.
    for (const std::string& line : RunMidicsv(file)) {
        if (line[0] != '0' && line.find("Start_track") == std::string::npos &&
            line.find("Title_t") == std::string::npos)
            expected.insert(line);
    }
    // Two empty listings would be equal as well, so the size is checked first.
    EXPECT_GT(expected.size(), 40000u);
    // EXPECT_TRUE keeps a failure from printing both listings of more than 40000 lines.
    EXPECT_TRUE(found == expected);
    EXPECT_EQ(Track(3).GetDisplayName(false), "3: Player 2");
}

TEST_F(MidiFilesTest, SavingKeepsEveryEventAndIsStable)
{
    for (const MidiBytes& original : {OneOfEachEvent(), MidiComposer::Band(5, 40)}) {
        Open(original);
        const MidiBytes saved = Save();
        std::multiset<std::string> found = AsSet(RunMidicsv(saved));
        // The name is "Piano" at tick 910, after the program change at 900. Erasing by value takes
        // out each equal line and does nothing if there is none.
        found.erase("2, 910, Channel_prefix, 2"); // a name that belongs to an instrument says so
        // The original is compared by its events, since the same events can be written in
        // different bytes. From the first save onwards the bytes themselves must stay the same,
        // which the second save checks.
        EXPECT_EQ(found, AsSet(RunMidicsv(original)));
        Open(saved);
        EXPECT_TRUE(Save() == saved);
    }
}

TEST_F(MidiFilesTest, AChannelIsSetUpInTheOrderOfTheFile)
{
    Open(OneOfEachEvent());
    std::vector<std::string> lines;
    for (const std::string& line : RunMidicsv(Save())) {
        // The comma after System_exclusive keeps out the System_exclusive_packet that midicsv
        // prints for the F7 event at 90. Cutting at 24 characters leaves the longest controller
        // lines whole, such as "50, Control_c, 2, 101, 0", and shortens the system exclusive one
        // to its length field.
        if (line.find("Control_c") != std::string::npos || line.find("Program_c") != std::string::npos ||
            line.find("System_exclusive,") != std::string::npos)
            lines.push_back(line.substr(3, 24));
    }
    // Drops the program change at 900, the ninth line. If there are too few lines, resize adds
    // empty ones, so the comparison fails instead of reading past the end.
    lines.resize(8);
    EXPECT_THAT(lines, ElementsAre("0, System_exclusive, 5, ", "0, Control_c, 2, 0, 121", "0, Control_c, 2, 32, 0",
                                   "0, Program_c, 2, 68", "50, Control_c, 2, 101, 0", "50, Control_c, 2, 100, 0",
                                   "50, Control_c, 2, 6, 12", "50, Control_c, 2, 38, 5"));
}

TEST_F(MidiFilesTest, AnInstrumentHasTheLevelsThatAreSetBeforeItsProgram)
{
    MidiComposer file;
    file.Track().At(0, {0xB0, 7, 20}).At(0, {0xC0, 5}).Note(0, 50, 50).At(50, {0xC0, 9}).Note(50, 50, 50);
    Open(file.Finish());
    std::vector<std::pair<int, int>> programsAndEvents;
    for (const CMidiTrack::InstrumentUse& use : Track(0).GetInstrumentUses())
        programsAndEvents.emplace_back(use.instrument->GetProgram(), use.events);
    // Volume, program 5 and the first note make 3, although the volume comes before the program.
    // Program 9 and the second note make 2.
    EXPECT_THAT(programsAndEvents, ElementsAre(std::pair(5, 3), std::pair(9, 2)));
}

TEST_F(MidiFilesTest, ANoteIsCutAtTheBarlines)
{
    // A quarter has 120 ticks here and a bar of 4/4 has 480, so 1200 ticks become 480 + 480 + 240.
    // The end falls two beats after the third barline at 960, which is 3:3.
    Open(MidiComposer(0).Track().Note(0, 1200, 60).Finish());
    std::vector<std::string> lines;
    for (const CMidiTrackEvent* event : Track(0).CollectEvents())
        lines.push_back(std::string(midi.FormatTime(event->GetAbsoluteTime())) + ListEvent(*event));
    EXPECT_THAT(lines,
                ElementsAre("1:1:0000 90 3C 5A for 480/480 program 0", "2:1:0000 90 3C 5A for 480/480 tied program 0",
                            "3:1:0000 90 3C 5A for 240/240 tied program 0", "3:3:0000 80 3C 28", "3:3:0000 FF 2F 00"));
}

TEST_F(MidiFilesTest, NotesArePairedWithTheirEnds)
{
    // Running status with velocity 0; first in, first out; an end without a note; a note without an end.
    Open(MidiComposer(0)
             .Track()
             .At(0, {0x90, 60, 80})
             .At(10, {60, 81})
             .Text(15, 1, "x")
             .At(20, {60, 0})
             .At(30, {60, 0})
             .At(40, {61, 0})
             .At(50, {62, 70})
             .Text(90, 1, "end")
             .Finish());
    // The end at 20 belongs to the note from 0, the one at 30 to the note from 10. The end of key
    // 61 finds no note and is dropped, and key 62 sounds until the track ends at 90. The text at
    // 15 must not make the reader forget the running status 0x90.
    EXPECT_EQ(Notes(0), "0+20:60 10+20:60 50+40:62");

    // A repeated note may begin before the last one ends: played legato, or in the same tick.
    MidiComposer repeated(0);
    repeated.Track();
    for (int time = 0; time < 360; time += 120)
        repeated.At(time, {0x90, 60, 80});
    Open(repeated.At(120, {0x80, 60, 0}).At(250, {0x80, 60, 0}).At(360, {0x80, 60, 0}).Finish());
    // At 120 the new note stands before the end of the old one. Since the oldest open note is
    // ended first, that end closes the note from 0, the one at 250 closes the note from 120, and
    // no note is left with length 0.
    EXPECT_EQ(Notes(0), "0+120:60 120+130:60 240+120:60");

    // One that begins with the end of its track must be heard, too.
    Open(MidiComposer(0).Track().Note(0, 100, 60).At(200, {0x90, 62, 70}).Finish());
    // The track ends at 200, so nothing is left for the open note to last. It gets a quarter, 120
    // ticks, instead.
    EXPECT_EQ(Notes(0), "0+100:60 200+120:62");

    // Two tracks take turns on one key of one channel.
    Open(MidiComposer().Track().Note(100, 100, 60).Track().Note(0, 100, 60).Finish());
    // At tick 100 one track ends the key and the other begins it. Ends must be matched within
    // their own track, or the note of the first track would be cut to nothing.
    EXPECT_EQ(Notes(0) + " " + Notes(1), "100+100:60 0+100:60");
}

TEST_F(MidiFilesTest, OtherFormsOfFilesOpen)
{
    const MidiBytes plain = MidiComposer(0).Track().Note(0, 100, 60).Note(0, 700, 64, 9).Finish();
    // Takes the file by value, so the plain one stays untouched for the next form and for the
    // comparison.
    const auto inserted = [](MidiBytes file, size_t at, const std::string& more) {
        file.insert(file.begin() + static_cast<ptrdiff_t>(at), more.begin(), more.end());
        return file;
    };
    using namespace std::string_literals;
    // The RIFF wrapper has sizes of 0 for itself and its data, and a LIST chunk of 3 bytes that is
    // padded to 4. Offset 14 lies just after the header chunk of 8 + 6 bytes, where an unknown
    // chunk has to be skipped. The s suffix keeps the zero bytes in the strings.
    for (const MidiBytes& file : {plain, inserted(plain, 0, "RIFF\0\0\0\0RMIDLIST\3\0\0\0odd\0data\0\0\0\0"s),
                                  inserted(plain, 14, "Junk\0\0\0\2ab"s)}) {
        Open(file);
        EXPECT_EQ(Notes(0), "0+100:60 0+700:64");
        EXPECT_TRUE(Save({0}) == plain);
    }

    // Works on the file opened last. The first track is left without notes, and channels 0 and 9
    // get a track each; channel 9, counted from 0, is the percussion channel of General MIDI.
    midi.SplitTracks(true);
    CheckInvariants(midi);
    EXPECT_EQ(Notes(0) + "|" + Notes(1) + "|" + Notes(2), "|0+100:60|0+700:64");
    EXPECT_TRUE(Track(2).GetInstrument()->IsDrum());
}

TEST_F(MidiFilesTest, FilesThatCountFramesKeepTheirTimes)
{
    const struct
    {
        // The high byte is the negative frame rate: 0xE7 is -25 and 0x28 is 40, which makes 1000
        // ticks in a second. 0xE3 is -29 and stands for 30000/1001 frames.
        int division; ///< frames in a second, then ticks in a frame
        double ticksPerSecond;
    } cases[] = {{0xE728, 25 * 40}, {0xE250, 30 * 80}, {0xE304, 4 * 30000 / 1001.0}, {0xE701, 25}};
    for (const auto& [division, ticksPerSecond] : cases) {
        Open(MidiComposer(1, division).Track().Tempo(0, 2000000).Note(0, 1, 60).Finish()); // the tempo means nothing
        const CMidiTempo* tempo = midi.FindTempoAt(1);
        // The model knows ticks in a quarter and microseconds in a quarter, so a frame rate has to
        // be expressed through both. For instance, 500 ticks at 500000 microseconds would give
        // 1000 ticks in a second.
        const int32_t quarter = tempo == nullptr ? CMidiTempo::DefaultMicroseconds : tempo->GetMicroseconds();
        // One part in ten thousand leaves room for rounding to whole numbers, yet still tells
        // 29.97 frames from 30, which differ by one in a thousand.
        EXPECT_NEAR(midi.GetDivision() * 1e6 / quarter, ticksPerSecond, ticksPerSecond / 10000) << division;
    }
}

TEST_F(MidiFilesTest, EachTrackOfFormat2IsAPart)
{
    const MidiBytes file = MidiComposer(2)
                               .Track()
                               .Metre(0, 3, 2)
                               .Note(0, 500, 60)
                               .Track()
                               .At(100, {0x80, 60, 0})
                               .Note(200, 10, 61)
                               .Track()
                               .Tempo(0, 400000)
                               .Note(0, 2000, 62)
                               .Finish();
    Open(file);
    ASSERT_EQ(midi.GetPartCount(), 3);
    // The stray end of key 60 at 100 in the second track must not shorten this note.
    EXPECT_EQ(Notes(0), "0+500:60");
    // 2000 ticks need 5 bars of 480. With the 3/4 of the first part, bars of 360, there would be
    // 6.
    EXPECT_EQ(midi.GetPart(2)->GetSystemCount(), 5);
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Note_on_c"),
                ElementsAre("1, 0, 0, 60, 90", "2, 200, 0, 61, 90", "3, 0, 0, 62, 90"));
}

TEST_F(MidiFilesTest, AMetreBeginsAtTheNearestBarline)
{
    // Barlines lie 480 ticks apart. Tick 720 is exactly halfway and goes back to 480, while 721 is
    // nearer to 960.
    for (const auto& [tick, barline] : {std::pair(500, 480), {720, 480}, {721, 960}}) {
        Open(MidiComposer().Track().Metre(tick, 1, 3).Track().Note(470, 400, 60).Note(700, 10, 62).Finish());
        CheckInvariants(midi);
        EXPECT_EQ(First(0, status::Meta, meta::TimeSignature).GetAbsoluteTime(), barline);
        // After the change a bar of 1/8 has 60 ticks, so the first note is cut many times. Its
        // start and total length must not move.
        EXPECT_EQ(Notes(1), "470+400:60 700+10:62");
    }
}

TEST_F(MidiFilesTest, BrokenFilesEndWithAMessageOrShorter)
{
    const auto withNote = [] { return MidiComposer().Track().Note(0, 10, 60); };
    MidiBytes halfCopied = withNote().Finish();
    halfCopied.resize(halfCopied.size() - 4); // The end of its track is lost, but no event is cut in two.
    const struct
    {
        const char* name;
        MidiBytes file;
        // 0 where the file opens without a message. A file can also open with one, when what lies
        // too far out is left off.
        TextId error;
        bool opens;
    } cases[] = {
        {"division 0", MidiComposer(1, 0).Track().Finish(), 24674, false},
        {"no header", MidiBytes(20, 'x'), 24674, false},
        {"too short", MidiBytes(7, 'M'), 24674, false},
        {"metre 0/4", withNote().Metre(0, 0, 2).Finish(), 0, true},
        {"exponent 200", withNote().Metre(0, 4, 200).Finish(), 0, true},
        {"delta 2^31", withNote().Note(int64_t{1} << 31, 1, 60).Finish(), 316, true},
        {"beyond the last bar", withNote().At(0, {0x90, 70, 1}).Note(480 * MostBars, 1, 60).Finish(), 316, true},
        {"text of 2^31", withNote().At(20, {0xFF, 1, 0x88, 0x80, 0x80, 0x80, 0}).Finish(), 312, false},
        {"half copied", halfCopied, 312, false},
        {"short tempo", withNote().At(20, {0xFF, 0x51, 1, 7}).Finish(), 313, false},
        {"no status", MidiComposer().Track().At(0, {60, 60}).Finish(), 311, false},
        {"real-time status", withNote().At(20, {0xF8}).Finish(), 311, false},
    };
    // The same model is used for each row, so a file that fails after one that opened shows that
    // the old contents are gone: the end time is then 0. Files that open keep the one bar, 480
    // ticks, that holds the note of 10.
    for (const auto& row : cases) {
        CMidiFileReader reader;
        EXPECT_EQ(reader.ReadBytes(midi, row.file), row.opens) << row.name;
        EXPECT_EQ(reader.GetError(), row.error) << row.name;
        EXPECT_EQ(midi.GetEndTime(), row.opens ? 480 : 0) << row.name;
    }

    const MidiBytes whole = OneOfEachEvent();
    // Each position is tried twice, once with the file cut off there and once with that byte
    // replaced. The new value depends on the position alone, so a failure can be repeated: byte 7
    // becomes 270 - 256 = 14.
    for (size_t at = 0; at < whole.size(); ++at) {
        MidiBytes garbled = whole;
        garbled[at] = static_cast<uint8_t>(at * 37 + 11);
        for (const MidiBytes& file : {MidiBytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(at)), garbled}) {
            CMidiFileReader reader;
            // Some damaged files still open, for example when a byte of text changes. Those that
            // don't must name a position and leave neither parts nor instruments behind.
            if (!reader.ReadBytes(midi, file)) {
                ASSERT_THAT(reader.GetErrorMessage().ToStdString(), testing::HasSubstr(" at position "));
                ASSERT_TRUE(midi.GetParts().empty() && midi.GetInstrumentList().GetInstruments().empty());
            }
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi)) << "byte " << at;
        }
    }
}

TEST_F(MidiFilesTest, APlayerTakesAKeyOverFromAnother)
{
    Open(MidiComposer()
             .Track()
             .Note(120, 120, 60)
             .Note(360, 0, 60)
             .Track()
             .Note(0, 120, 60)
             .Note(240, 120, 60)
             .Finish());
    std::vector<std::string> messages;
    for (const std::string& line : RunMidicsv(Save({0}))) {
        // Keeps the time and the type: "1, 120, Note_off_c, 0, 60, 40" becomes "120, Note_off".
        if (line.find("Note_o") != std::string::npos)
            messages.push_back(line.substr(3, line.find("_c") - 3));
    }
    // In one merged track an end must come before a beginning in the same tick, or it would
    // silence the new note. The note of length 0 at 360 is the exception: its own end has to
    // follow it.
    EXPECT_THAT(messages, ElementsAre("0, Note_on", "120, Note_off", "120, Note_on", "240, Note_off", "240, Note_on",
                                      "360, Note_off", "360, Note_on", "360, Note_off"));
}

TEST_F(MidiFilesTest, ASynthesiserHoldsAKeyAsLongAsAnyVoiceHasIt)
{
    Open(MidiComposer()
             .Track()
             .Note(0, 400, 60)
             .Note(100, 50, 62)
             .Track()
             .Note(100, 100, 60)
             .Note(500, 50, 60)
             .Finish());
    const std::vector<MidiBytes> files = CMidiFileWriter(midi).WritePorts();
    // Fatal on failure, because front() below needs a file.
    ASSERT_EQ(files.size(), 1u);
    std::vector<std::string> ends;
    for (const std::string& line : RunMidicsv(files.front())) {
        if (line.find("Note_off") != std::string::npos)
            ends.push_back(line.substr(3));
    }
    // The second track lets go of key 60 at 200, but the first holds it until 400, so both ends
    // are written there. Key 62 has one voice and ends at its own time, 150.
    EXPECT_THAT(ends, ElementsAre("150, Note_off_c, 0, 62, 40", "400, Note_off_c, 0, 60, 40",
                                  "400, Note_off_c, 0, 60, 40", "550, Note_off_c, 0, 60, 40"));
}

TEST_F(MidiFilesTest, AMutedInstrumentKeepsItsVolumeInAMidiDocument)
{
    Open(MidiComposer().Track().At(0, {0xB0, 7, 99}).Finish());
    Track(0).GetInstrument()->SetMute(true);
    // Muting must not be saved as a volume of 0, or the 99 would be lost on the next opening.
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Control_c"), ElementsAre("1, 0, 0, 7, 99"));
}

TEST_F(MidiFilesTest, AFailedSaveLeavesTheOldFile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("song.mid"));
    const auto fails = [&](const QString& target) {
        try {
            CMidiFileWriter(midi).WriteFile(target);
            return false;
        }
        catch (CException* failure) {
            failure->Discard();
            return true;
        }
    };
    Open(OneOfEachEvent());
    const MidiBytes old = Save();
    ASSERT_FALSE(fails(path));
    Open(MidiComposer::Band(5, 40));
    EXPECT_TRUE(fails(folder.filePath(QStringLiteral("no folder/song.mid"))));

    // A limit on the size of files stands in for a full disk.
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard one stays, so the old limit can be set again below.
    const rlimit full = {1000, before.rlim_max};
    // By default this signal ends the process. When it is ignored, the write beyond 1000 bytes
    // returns an error, which the writer can report.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool failed = fails(path);
    // Restored before anything is checked, so the limit can't affect output of the test program
    // itself.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(failed);

    // Reads back from the disk, replacing the band in the model. Saving is stable, so equal bytes
    // mean that the old song survived both the failed write and its cleanup.
    ASSERT_TRUE(CMidiFileReader(path).ReadFile(midi));
    EXPECT_TRUE(Save() == old);
}

} // namespace

} // namespace vx
