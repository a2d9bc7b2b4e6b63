/*
 * Checks the MIDI port functions against a fake sound system. FakeSystem hands out clients that
 * share one FakePorts, so a test can read what was sent and can call a stored receiver as a driver
 * would. The port functions take no manager as an argument, yet they work only while a
 * MidiPortManager has been set up in the test. The last two tests do without the fake: one lets
 * the manager use the computer's own sound system, the other has no manager.
 */
#include "Framework/WinApi/MidiPorts.h"

#include "Framework/Platform/MidiPortNames.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include <unistd.h>

namespace vx {

namespace {

using Bytes = std::vector<uint8_t>;

/// Two ports in each direction that remember and repeat what is sent.
struct FakePorts
{
    // Indexed by port number, in the order of the names from GetPortNames: 0 is Piano, 1 is Orgel.
    std::vector<Bytes> sent[2];
    IMidiInClient::Receiver receivers[2];
};

// Holds what both directions share: the names, and the port number that later picks the slot in
// FakePorts.
template <class Interface>
class FakeClient : public Interface
{
public:
    explicit FakeClient(FakePorts& ports) : ports(ports) {}
    std::vector<std::string> GetPortNames() override { return {"Piano", "Orgel"}; }
    void Open(size_t number) override
    {
        // The arrays in FakePorts have two elements, so a greater number must not get as far as
        // being stored.
        if (number > 1)
            throw std::out_of_range("no such port");
        port = number;
    }

protected:
    FakePorts& ports;
    size_t port = 0;
};

class FakeOut : public FakeClient<IMidiOutClient>
{
public:
    using FakeClient::FakeClient;
    // Copies the bytes, since the caller's buffer need not outlive the call. One entry is kept per
    // call, which lets a test see the length of each message.
    void Send(const uint8_t* bytes, size_t size) override { ports.sent[port].emplace_back(bytes, bytes + size); }
};

class FakeIn : public FakeClient<IMidiInClient>
{
public:
    using FakeClient::FakeClient;
    // The receiver lands in the shared FakePorts, where the test can call it without having access
    // to the client.
    void Start(Receiver receiver) override { ports.receivers[port] = std::move(receiver); }
    void Stop() override { ports.receivers[port] = nullptr; }
};

class FakeSystem : public IMidiSystem
{
public:
    explicit FakeSystem(FakePorts& ports) : ports(ports) {}
    // Each call makes a new client, so two open ports keep separate port numbers while writing to
    // the same record.
    std::unique_ptr<IMidiOutClient> MakeOutClient() override { return std::make_unique<FakeOut>(ports); }
    std::unique_ptr<IMidiInClient> MakeInClient() override { return std::make_unique<FakeIn>(ports); }

private:
    FakePorts& ports;
};

} // namespace

TEST(MidiPorts, EachOpenPortGetsItsOwnMessagesInTheirTrueLength)
{
    // Declared before the manager and so destroyed after it, because the fake clients hold
    // references to it.
    FakePorts system;
    MidiPortManager manager(std::make_unique<FakeSystem>(system));
    ASSERT_TRUE(manager.SetupClients());
    EXPECT_EQ(GetMidiOutDeviceCount(), 2);
    MidiOutCaps caps;
    EXPECT_EQ(GetMidiOutDeviceCaps(1, caps), MidiSuccess);
    EXPECT_EQ(caps.name, "Orgel");
    // The numbers start at 0, so with two ports 2 is the first one that does not exist.
    EXPECT_EQ(GetMidiOutDeviceCaps(2, caps), MidiBadDevice);

    MidiPort* first = nullptr;
    MidiPort* second = nullptr;
    ASSERT_EQ(OpenMidiOutPort(first, 0), MidiSuccess);
    ASSERT_EQ(OpenMidiOutPort(second, 1), MidiSuccess);
    // A short message is packed with its first byte lowest: 0x403C90 goes out as 0x90, 0x3C, 0x40.
    EXPECT_EQ(SendMidiShortMessage(first, 0x403C90), MidiSuccess);
    // The status byte decides the length. A program change (0xC_) has one data byte, so just 0xC1,
    // 0x05 may be sent, without the zero above them.
    EXPECT_EQ(SendMidiShortMessage(second, 0x0005C1), MidiSuccess);
    EXPECT_EQ(SendMidiShortMessage(second, 0xF8), MidiSuccess);
    // 0xF0 begins a system exclusive message, whose length is not fixed, so it cannot be sent as a
    // short one. The comparison below shows that nothing went out.
    EXPECT_EQ(SendMidiShortMessage(second, 0xF0), MidiBadStatusByte);
    EXPECT_EQ(system.sent[0], (std::vector<Bytes>{{0x90, 0x3C, 0x40}}));
    EXPECT_EQ(system.sent[1], (std::vector<Bytes>{{0xC1, 0x05}, {0xF8}}));

    EXPECT_EQ(CloseMidiPort(first), MidiSuccess);
    EXPECT_EQ(SendMidiShortMessage(first, 0x403C90), MidiError) << "a closed port is no port";
    EXPECT_EQ(OpenMidiOutPort(first, 2), MidiError);
}

TEST(MidiPorts, TheCallbackGetsWholeShortMessagesBetweenStartAndStop)
{
    FakePorts system;
    MidiPortManager manager(std::make_unique<FakeSystem>(system));
    // Static, so that the lambda can use it without a capture. A lambda with captures would not
    // convert to a plain function pointer.
    static std::vector<std::pair<uint32_t, uint32_t>> events;
    events.clear();
    const auto record = [](MidiPort*, uint32_t event, uintptr_t value, uint32_t word, uint32_t) {
        EXPECT_EQ(value, 7u);
        events.emplace_back(event, word);
    };
    MidiPort* port = nullptr;
    // Without a callback there is nobody to receive the messages, so opening is refused.
    EXPECT_EQ(OpenMidiInPort(port, 1, nullptr, 7), MidiBadArgument);
    ASSERT_EQ(OpenMidiInPort(port, 1, record, 7), MidiSuccess);
    ASSERT_EQ(StartMidiInPort(port), MidiSuccess);
    // Of the four messages two are passed on. 60 and 64 are 0x3C and 0x40, which gives the word
    // 0x403C90, and 0xF8 is complete by itself. The system exclusive message is no short one, and
    // the second note lacks its last byte.
    for (const Bytes& message : {Bytes{0x90, 60, 64}, {0xF0, 1, 2, 0xF7}, {0x90, 60}, {0xF8}})
        system.receivers[1](message.data(), message.size());
    EXPECT_EQ(StopMidiInPort(port), MidiSuccess);
    // Stopping must reach the client, which then forgets the receiver.
    EXPECT_EQ(system.receivers[1], nullptr);
    EXPECT_EQ(events, (std::vector<std::pair<uint32_t, uint32_t>>{
                          {MidiInOpened, 0}, {MidiInMessage, 0x403C90}, {MidiInMessage, 0xF8}}));
}

// As ALSA and the MIDI library put them together.
TEST(MidiPorts, HaveShortNamesThatLast)
{
    // The client's name and the numbers at the end go. The client's name stays in front, without
    // its own number, where the port's name does not begin with it, as with FLUID Synth.
    const std::pair<const char*, const char*> names[] = {
        {"Midi Through:Midi Through Port-0 14:0", "Midi Through Port-0"},
        {"USB MIDI Interface:USB MIDI Interface MIDI 2 20:1", "USB MIDI Interface MIDI 2"},
        {"FLUID Synth (48211):Synth input port (48211:0) 129:0", "FLUID Synth:Synth input port"},
        {"TiMidity:TiMidity port 3 128:3", "TiMidity port 3"},
    };
    for (const auto& [ofSystem, ours] : names)
        EXPECT_EQ(ShortenPortName(ofSystem), ours);
}

TEST(MidiPorts, AComputerWithoutASequencerIsMentionedOnce)
{
    if (access("/dev/snd/seq", R_OK | W_OK) == 0)
        GTEST_SKIP() << "this computer has one";
    testing::internal::CaptureStderr();
    // Made without a fake, so it meets the real computer.
    MidiPortManager manager;
    MidiPort* port = nullptr;
    EXPECT_FALSE(manager.SetupClients());
    EXPECT_EQ(GetMidiOutDeviceCount(), 0);
    EXPECT_EQ(OpenMidiOutPort(port, 0), MidiError);
    const std::string log = testing::internal::GetCapturedStderr();
    // Three calls have failed by now, but the log may hold one line only.
    EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 1) << log;
}

TEST(MidiPorts, WithoutASoundSystemEverythingAnswersAnError)
{
    MidiPort* port = nullptr;
    EXPECT_EQ(GetMidiOutDeviceCount(), 0);
    EXPECT_EQ(OpenMidiOutPort(port, 0), MidiError);
    EXPECT_EQ(SendMidiShortMessage(port, 0x90), MidiError);
    EXPECT_EQ(ResetMidiPort(port), MidiError);
    EXPECT_EQ(CloseMidiPort(port), MidiError);
}

} // namespace vx
