// Whatever is done to the bars of a MIDI file, each note sounds as it did. A long run: RANDOM_RUNS=5000 in the
// environment.

#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"

#include <array>
#include <random>

namespace vx {

namespace {

using Mode = MidiClipboard::PasteMode;
constexpr int32_t BarTicks = 480;
constexpr int BarCount = 8;
constexpr int32_t Early = 2; ///< how much before its barline a player may strike a note

/// It knows nothing of the program under test: it takes messages, and tells how its channels sound.
class Synthesizer
{
public:
    void Send(uint32_t message)
    {
        Channel& channel = channels[message & 0x0F];
        const int first = message >> 8 & 0x7F;
        const int second = message >> 16 & 0x7F;
        const uint32_t kind = message & 0xF0;
        if (kind == 0xB0)
            channel.controllers[first] = second;
        if (kind == 0xB0 && first == 6 && channel.controllers[100] == 0 && channel.controllers[101] == 0)
            channel.bendRange = second;
        if (kind == 0xC0)
            channel.program = channel.controllers[0] * KeyCount + first;
        if (kind == 0xD0)
            channel.pressure = first;
        if (kind == 0xE0)
            channel.bend = second * KeyCount + first;
    }

    int GetProgram(int channel) const { return channels[channel].program; }
    std::string Describe(int number) const
    {
        const Channel& channel = channels[number];
        std::string text = " bend " + std::to_string(channel.bend) + "*" + std::to_string(channel.bendRange) +
                           " pressure " + std::to_string(channel.pressure);
        for (const int controller : {1, 7, 10, 11, 64, 91})
            text += " c" + std::to_string(controller) + "=" + std::to_string(channel.controllers[controller]);
        return text;
    }

private:
    struct Channel
    {
        Channel()
        {
            controllers[7] = 100;
            controllers[10] = 64;
            controllers[11] = 127;
            controllers[100] = controllers[101] = 127;
        }
        std::array<int, KeyCount> controllers = {};
        int program = 0;
        int bend = 8192;
        int bendRange = 2;
        int pressure = 0;
    };
    std::array<Channel, ChannelCount> channels;
};

/// A melody, both hands of a piano on one channel, and drums. They change their programs, controllers and bends
/// wherever they like. No two notes have the same key and velocity, so each is known again wherever it has gone.
class ArrangedSoundTest : public MidiFixture
{
protected:
    /// The notes get keys and velocities from a number on.
    MidiBytes Compose(int number = 0)
    {
        const int firstNumber = number;
        programTimes.clear();
        MidiComposer file;
        file.Track().Metre(0, 4, 2);
        for (const int channel : {0, 1, 1, DrumChannel}) {
            const bool isSecondHand =
                channel == 1 && number > firstNumber && std::exchange(lastChannel, channel) == channel;
            lastChannel = channel;
            file.Track();
            if (channel == 0) {
                for (const auto& [controller, value] : {std::pair{101, 0}, {100, 0}, {6, 12}, {101, 127}, {100, 127}})
                    file.At(0, {0xB0, controller, value});
            }
            for (int start = 0; start < BarCount * BarTicks; start += BarTicks) {
                // Which of two hands comes first at the same time is anybody's guess.
                for (int count = Below(4); count > 0; --count)
                    AddSetting(file, start + 60 * Below(8) + (isSecondHand ? 15 : 0), channel);
                if (Below(4) == 0)
                    continue;
                for (const int beat : {0, 120, 240, 360}) {
                    const bool hasNewProgram = programTimes.count({channel, start}) != 0; // for this note
                    const int early = beat == 0 && start > 0 && !hasNewProgram && Below(3) == 0 ? Early : 0;
                    file.Note(start + beat - early, 100, 1 + number % 120, channel, 1 + number / 120);
                    ++number;
                }
            }
        }
        lastChannel = -1;
        return file.Finish();
    }

    int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

    void AddSetting(MidiComposer& file, int time, int channel)
    {
        const int value = Below(KeyCount);
        const std::vector<std::vector<int>> settings = {
            {0xB0, 1, value},  {0xB0, 7, value}, {0xB0, 10, value}, {0xB0, 11, value}, {0xB0, 64, value < 64 ? 0 : 127},
            {0xB0, 91, value}, {0xD0, value},    {0xE0, 0, value},  {0xE0, 0, 64},     {0xC0, value % 8}};
        std::vector<int> bytes = settings[Below(static_cast<int>(settings.size()))];
        if (bytes[0] == 0xC0) {
            time += channel == 1 ? 30 : 0; // not at the same time as a note of the other hand
            programTimes.emplace(channel, time);
        }
        bytes[0] += channel;
        file.At(time, bytes);
    }

    /// In how many ways each note of the saved file sounds, by key and velocity: one, unless something is wrong.
    using Sounds = std::map<std::pair<int, int>, std::set<std::string>>;
    Sounds Listen() { return Listen(Save()); }
    static Sounds Listen(const MidiBytes& file)
    {
        CScoreDocument saved;
        EXPECT_TRUE(CMidiFileReader().ReadBytes(saved.GetMidi(), file));
        std::multimap<int32_t, CMidiTrackEvent*> settings;
        std::multimap<int32_t, CMidiNote*> notes;
        for (const CMidiTrack* track : saved.GetMidi().CollectTracks()) {
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                if (CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent())
                    notes.emplace(event->GetAbsoluteTime(), note);
                else if (event->IsChannelEvent() && !event->IsDependent())
                    settings.emplace(event->GetAbsoluteTime(), event);
            }
        }
        Sounds sounds;
        Synthesizer atOnce; // A note keeps the program with which it is struck; all else may follow at the barline.
        Synthesizer soon;
        auto nextAtOnce = settings.begin();
        auto nextSoon = settings.begin();
        const auto play = [&](Synthesizer& synthesizer, auto& next, int32_t time) {
            for (; next != settings.end() && next->first <= time; ++next) {
                for (int message = 1; message <= next->second->GetMessageCount(); ++message)
                    synthesizer.Send(next->second->GetMessage(message));
            }
        };
        for (const auto& [time, note] : notes) {
            play(atOnce, nextAtOnce, time);
            play(soon, nextSoon, time + Early);
            const int channel = note->GetInstrument()->GetChannel();
            sounds[{note->GetPitch(), note->GetVelocity()}].insert(
                "program " + std::to_string(atOnce.GetProgram(channel)) + soon.Describe(channel));
        }
        return sounds;
    }

    void Select(const std::vector<int>& tracks, int bar, int count)
    {
        midi.DeselectAll(true);
        for (const int track : tracks)
            Track(track).SelectRange(bar * BarTicks, (bar + count) * BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(true);
    }

    /// Makes an edit as the views do, and returns what it was.
    std::string EditAtRandom()
    {
        const std::vector<std::vector<int>> choices = {{0, 1, 2, 3, 4}, {1}, {2, 3}, {4}, {1, 2, 3}, {2}};
        const int wanted = Below(6);
        const int count = 1 + Below(2);
        const int from = Below(BarCount - count);
        const int to = Below(BarCount + 2);
        const int times = 1 + Below(2);
        const bool isDeleted = Below(4) == 0;
        const std::vector<int>& tracks =
            choices[isDeleted ? wanted : wanted % 5]; // One hand's bars go with the other's.
        const auto mode = static_cast<Mode>(Below(3));
        const EditLevel level(edit, undo::Paste);
        std::string what = "bars " + std::to_string(from) + "+" + std::to_string(count) + " of tracks " +
                           std::to_string(tracks.front()) + "-" + std::to_string(tracks.back());
        if (isDeleted) {
            Select(tracks, from, count);
            clipboard.DeletePart(Part());
            what += " deleted";
        }
        else {
            Select(tracks, from, count);
            EXPECT_TRUE(clipboard.CopyPart(Part()));
            if (mode == Mode::Add) { // Notes that sound together on one channel can't sound in two ways.
                Select(tracks, to, count * times);
                clipboard.DeletePart(Part());
            }
            EXPECT_TRUE(clipboard.Paste(Part(), {to * BarTicks, clipboard.GetFirstTrack(), times, mode}));
            what += " pasted " + std::to_string(times) + " times at " + std::to_string(to) + " in mode " +
                    std::to_string(static_cast<int>(mode));
        }
        Part().ReassignInstruments(edit);
        return what;
    }

    std::mt19937 random;
    int lastChannel = -1;
    std::set<std::pair<int, int>> programTimes; ///< by channel
    MidiClipboard clipboard;
};

TEST_F(ArrangedSoundTest, IsThatOfEachNoteBefore)
{
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 100;
    for (int run = 0; run < runs && !HasFailure(); ++run) {
        random.seed(run);
        Open(Compose());
        const Sounds original = Listen();
        const std::string before = ListModel(midi);
        std::string edits = "run " + std::to_string(run);
        const size_t steps = history.UndoCount();
        for (int count = 0; count < 3 && !HasFailure(); ++count) {
            edits += "\n" + EditAtRandom();
            SCOPED_TRACE(edits);
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
            for (const auto& [note, ways] : Listen()) {
                ASSERT_EQ(ways, original.at(note)) << "key " << note.first << ", velocity " << note.second;
            }
        }
        while (history.UndoCount() > steps)
            history.Undo();
        EXPECT_TRUE(SameListing(ListModel(midi), before)) << edits;
    }
}

/// The pedal and the program of a piano may stand on the track of one hand. The other one needs them.
TEST_F(ArrangedSoundTest, StaysForTheOtherHandOfAPiano)
{
    for (int run = 0; run < 100 && !HasFailure(); ++run) {
        SCOPED_TRACE(run);
        random.seed(run);
        Open(Compose());
        const Sounds original = Listen();
        const int from = Below(BarCount);
        const int to = Below(BarCount);
        Select({2}, from, 1);
        ASSERT_TRUE(clipboard.CopyPart(Part()));
        ASSERT_TRUE(clipboard.Paste(Part(), {to * BarTicks, clipboard.GetFirstTrack(), 1, Mode::Replace}));
        const Sounds changed = Listen();
        for (const CMidiTrackEvent* event : Track(3).CollectEvents()) {
            if (event->GetKind() != status::NoteOn)
                continue;
            const auto* note = static_cast<const CMidiNote*>(event);
            const std::pair sound = {note->GetPitch(), note->GetVelocity()};
            ASSERT_EQ(changed.at(sound), original.at(sound))
                << "bar " << from << " over " << to << ", key " << sound.first;
        }
    }
}

/// The pedal is lifted where the bars come in, on the track that tells the program. That of the other hand lies above.
TEST_F(ArrangedSoundTest, HasThePedalThatNewBarsPressAtTheirStart)
{
    constexpr int Copied = 1;
    MidiComposer file;
    file.Track().Metre(0, 4, 2);
    for (const bool isLeftHand : {false, true}) {
        file.Track();
        file.At(isLeftHand ? 0 : Copied * BarTicks, isLeftHand ? std::vector{0xC1, 5} : std::vector{0xB1, 64, 127});
        for (int bar = 0; bar < 4; ++bar)
            file.Note(bar * BarTicks, 100, 40 + 10 * isLeftHand + bar, 1, 80);
    }
    Open(file.Finish());
    const Sounds original = Listen();
    Select({1, 2}, Copied, 1);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    ASSERT_TRUE(clipboard.Paste(Part(), {(Copied + 1) * BarTicks, clipboard.GetFirstTrack(), 1, Mode::MakeRoom}));
    EXPECT_EQ(Listen(), original);
}

TEST_F(ArrangedSoundTest, ComesAlongFromAnotherFile)
{
    constexpr int FirstNumber = 600;
    for (int run = 0; run < 100 && !HasFailure(); ++run) {
        SCOPED_TRACE(run);
        random.seed(run);
        Open(Compose());
        Sounds original = Listen();
        CScoreDocument other;
        const MidiBytes file = Compose(FirstNumber);
        ASSERT_TRUE(CMidiFileReader().ReadBytes(other.GetMidi(), file));
        const int from = Below(BarCount);
        const auto mode = static_cast<Mode>(Below(3));
        const bool makesTracks = Below(3) == 0;
        other.GetMidi().GetPart(0)->SelectRange(from * BarTicks, (from + 1) * BarTicks, CMidi::AllChannels);
        other.GetMidi().SaveSelectionAll(true);
        ASSERT_TRUE(clipboard.CopyPart(*other.GetMidi().GetPart(0)));
        ASSERT_TRUE(clipboard.Paste(Part(), {Below(BarCount) * BarTicks, 1, 1, mode, false, makesTracks}));
        Part().ReassignInstruments(edit);
        // Drums have one channel, and notes that are added may share that of others.
        std::set<std::pair<int, int>> drums;
        for (const CMidiTrackEvent* event : other.GetMidi().GetPart(0)->GetTrack(4)->CollectEvents()) {
            if (event->GetKind() == status::NoteOn)
                drums.emplace(static_cast<const CMidiNote*>(event)->GetPitch(),
                              static_cast<const CMidiNote*>(event)->GetVelocity());
        }
        for (const auto& [note, ways] : Listen(file)) {
            if (makesTracks ? drums.count(note) == 0 : mode != Mode::Add)
                original.emplace(note, ways);
        }
        for (const auto& [note, ways] : Listen()) {
            const auto wanted = original.find(note);
            ASSERT_TRUE(wanted == original.end() || ways == wanted->second)
                << "key " << note.first << ", velocity " << note.second << " is " << testing::PrintToString(ways)
                << " and was " << testing::PrintToString(wanted->second);
        }
    }
}

} // namespace

} // namespace vx
