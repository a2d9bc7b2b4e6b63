#include "Framework/Platform/MidiClients.h"

#include "Framework/Platform/MidiPortNames.h"

#include <RtMidi.h>
#include <unistd.h>

#include <mutex>
#include <stdexcept>

namespace vx {

namespace {

constexpr const char* OutClientName = "VXMIDIOut";
constexpr const char* InClientName = "VXMIDIIn";
constexpr const char* PortName = "VXMIDIPort";

/// Asked first, because the MIDI library complains on the error stream where there is no sequencer.
void RequireSequencer()
{
    if (access("/dev/snd/seq", R_OK | W_OK) != 0)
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
    std::vector<Port> ports;
    const unsigned count = client.getPortCount();
    for (unsigned i = 0; i < count; ++i) {
        const std::string name = client.getPortName(i);
        if (name.rfind(OutClientName, 0) != 0 && name.rfind(InClientName, 0) != 0)
            ports.push_back({i, ShortenPortName(name)});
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

/// The MIDI library's callback stays for the life of the connection: to take it away is not safe while a message
/// arrives, and without one the library gathers the messages and complains when they become too many.
class InClient : public RtMidiClient<IMidiInClient, RtMidiIn>
{
public:
    InClient() : RtMidiClient(InClientName)
    {
        client.ignoreTypes(true, false, true); // of these only the clock is wanted
        client.setCallback(&InClient::Receive, this);
    }
    ~InClient() override { client.closePort(); } // waits for a message that is being received

    void Start(Receiver newReceiver) override { SetReceiver(std::make_shared<const Receiver>(std::move(newReceiver))); }
    void Stop() override { SetReceiver(nullptr); }

private:
    void SetReceiver(std::shared_ptr<const Receiver> newReceiver)
    {
        const std::lock_guard<std::mutex> lock(mutex);
        receiver.swap(newReceiver);
    }

    static void Receive(double /*seconds*/, std::vector<unsigned char>* message, void* self)
    {
        auto& client = *static_cast<InClient*>(self);
        std::shared_ptr<const Receiver> receiver;
        {
            const std::lock_guard<std::mutex> lock(client.mutex);
            receiver = client.receiver;
        }
        if (receiver != nullptr && message != nullptr && !message->empty())
            (*receiver)(message->data(), message->size());
    }

    std::shared_ptr<const Receiver> receiver;
    std::mutex mutex; ///< guards the receiver; not held while it runs, since it may stop itself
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
