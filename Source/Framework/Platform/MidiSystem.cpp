#include "Framework/Platform/MidiSystem.h"

#include <RtMidi.h>
#include <sys/stat.h>

#include <regex>
#include <stdexcept>

namespace vx {

namespace {

constexpr const char* OutClientName = "VXMIDIOut";
constexpr const char* InClientName = "VXMIDIIn";
constexpr const char* PortName = "VXMIDIPort";

/// Asked first, because the MIDI library complains on the error stream where there is no sequencer.
void RequireSequencer()
{
    struct stat status;
    if (stat("/dev/snd/seq", &status) != 0)
        throw std::runtime_error("this computer has no MIDI sequencer");
}

struct Port
{
    unsigned number; // the MIDI library's
    std::string name;
};

/// The ports of everybody else: our own open ports are in the system's list too, and would shift the others.
std::vector<Port> ListPorts(RtMidi& client)
{
    // The address that the system appends changes from day to day, and ports are found again by their names.
    static const std::regex address(" [0-9]+:[0-9]+$");
    std::vector<Port> ports;
    const unsigned count = client.getPortCount();
    for (unsigned i = 0; i < count; ++i) {
        const std::string name = client.getPortName(i);
        if (name.rfind(OutClientName, 0) != 0 && name.rfind(InClientName, 0) != 0)
            ports.push_back({i, std::regex_replace(name, address, "")});
    }
    return ports;
}

template <class Interface, class Client>
class RtMidiClient : public Interface
{
public:
    explicit RtMidiClient(const char* name) : client(RtMidi::LINUX_ALSA, name) {}

    std::vector<std::string> GetPortNames() override
    {
        std::vector<std::string> names;
        for (const Port& port : ListPorts(client))
            names.push_back(port.name);
        return names;
    }

    void Open(size_t port) override { client.openPort(ListPorts(client).at(port).number, PortName); }

protected:
    Client client;
};

class OutClient : public RtMidiClient<IMidiOutClient, RtMidiOut>
{
public:
    OutClient() : RtMidiClient(OutClientName) {}

    void Send(const uint8_t* bytes, size_t size) override { client.sendMessage(bytes, size); }
};

class InClient : public RtMidiClient<IMidiInClient, RtMidiIn>
{
public:
    InClient() : RtMidiClient(InClientName)
    {
        client.ignoreTypes(true, false, true); // of these only the clock is wanted
    }

    void Start(Receiver newReceiver) override
    {
        Stop();
        receiver = std::move(newReceiver);
        client.setCallback(&InClient::Receive, this);
    }

    void Stop() override
    {
        if (receiver != nullptr)
            client.cancelCallback();
        receiver = nullptr;
    }

private:
    static void Receive(double /*seconds*/, std::vector<unsigned char>* message, void* self)
    {
        if (message != nullptr && !message->empty())
            static_cast<InClient*>(self)->receiver(message->data(), message->size());
    }

    Receiver receiver;
};

class AlsaMidiSystem : public IMidiSystem
{
public:
    std::unique_ptr<IMidiOutClient> MakeOutClient() override
    {
        RequireSequencer();
        return std::make_unique<OutClient>();
    }

    std::unique_ptr<IMidiInClient> MakeInClient() override
    {
        RequireSequencer();
        return std::make_unique<InClient>();
    }
};

} // namespace

std::unique_ptr<IMidiSystem> MakeMidiSystem() { return std::make_unique<AlsaMidiSystem>(); }

} // namespace vx
