/*
 * Hands out MIDI ports as raw handles and turns the exceptions of the MIDI system into result
 * numbers. The map holds a shared_ptr for each handle, and Find copies it under the manager's
 * mutex, so a port that another thread closes lives until the call using it is over. Outgoing
 * messages come packed in a word, lowest byte first; incoming ones are packed the same way by
 * MidiPort::Receive and go to the port's callback. The manager's mutex guards the map and the
 * clients that list names, the mutex of a port its own client.
 */
#include "Framework/Platform/MidiPortManager.h"

#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Time.h"

#include <exception>

namespace vx {

/// Either an output or an input.
class MidiPort
{
public:
    std::mutex mutex; // guards the clients
    std::unique_ptr<IMidiOutClient> out;
    std::unique_ptr<IMidiInClient> in;
    // Set before the port can be started and not changed later, so Receive reads it without the
    // lock.
    MidiInCallback callback = nullptr;
    uintptr_t value = 0;

    // Needs at least one byte. A message without a fixed length or with bytes missing is dropped,
    // and bytes beyond its length are ignored. The bytes 0x90 0x3C 0x40 become the word
    // 0x00403C90.
    void Receive(const uint8_t* bytes, size_t size, int64_t startTime)
    {
        const size_t length = MidiMessageLength(bytes[0]);
        if (length == 0 || size < length)
            return;
        uint32_t word = 0;
        for (size_t i = 0; i < length; ++i)
            word |= uint32_t{bytes[i]} << (8 * i);
        callback(this, MidiInMessage, value, word, static_cast<uint32_t>(GetMillisecondTime() - startTime));
    }
};

namespace {

/// The MIDI system throws; the callers of this one want numbers.
template <class Operation>
MidiResult Try(Operation operation)
{
    try {
        operation();
        return MidiSuccess;
    }
    catch (const std::exception&) {
        return MidiError;
    }
}

} // namespace

std::atomic<MidiPortManager*> MidiPortManager::current{nullptr};

MidiPortManager::MidiPortManager(std::unique_ptr<IMidiSystem> system) : system(std::move(system)) { current = this; }

MidiPortManager::~MidiPortManager() { current = nullptr; }

// If only the input client fails, the result is false, but the output client is kept and
// GetOutNames still works.
bool MidiPortManager::SetupClients()
{
    const std::lock_guard<std::mutex> lock(mutex);
    try {
        outList = system->MakeOutClient();
        inList = system->MakeInClient();
        return true;
    }
    catch (const std::exception& error) {
        VX_LOG(Warning) << "no MIDI ports: " << error.what();
        return false;
    }
}

std::vector<std::string> MidiPortManager::GetOutNames()
{
    const std::lock_guard<std::mutex> lock(mutex);
    std::vector<std::string> names;
    if (outList != nullptr)
        Try([&] { names = outList->GetPortNames(); });
    return names;
}

std::vector<std::string> MidiPortManager::GetInNames()
{
    const std::lock_guard<std::mutex> lock(mutex);
    std::vector<std::string> names;
    if (inList != nullptr)
        Try([&] { names = inList->GetPortNames(); });
    return names;
}

MidiPort* MidiPortManager::Add(std::shared_ptr<MidiPort> port)
{
    const std::lock_guard<std::mutex> lock(mutex);
    // Taken before the move, which leaves the parameter empty.
    MidiPort* handle = port.get();
    ports.emplace(handle, std::move(port));
    return handle;
}

// Only compares the handle and does not dereference it, so one that is no longer in the map gives
// null.
std::shared_ptr<MidiPort> MidiPortManager::Find(MidiPort* port)
{
    const std::lock_guard<std::mutex> lock(mutex);
    const auto found = ports.find(port);
    return found == ports.end() ? nullptr : found->second;
}

MidiResult MidiPortManager::OpenOut(size_t number, MidiPort*& opened)
{
    return Try([&] {
        auto port = std::make_shared<MidiPort>();
        port->out = system->MakeOutClient();
        port->out->Open(number);
        // Reached only when the port is open: after a failure the caller's variable is unchanged
        // and the new port is gone.
        opened = Add(std::move(port));
    });
}

MidiResult MidiPortManager::OpenIn(size_t number, MidiInCallback callback, uintptr_t value, MidiPort*& opened)
{
    if (callback == nullptr)
        return MidiBadArgument;
    const MidiResult result = Try([&] {
        auto port = std::make_shared<MidiPort>();
        port->in = system->MakeInClient();
        port->in->Open(number);
        port->callback = callback;
        port->value = value;
        opened = Add(std::move(port));
    });
    // Called on the caller's thread with no lock held and the port already in the map, so the
    // callback may use the handle at once.
    if (result == MidiSuccess)
        callback(opened, MidiInOpened, value, 0, 0);
    return result;
}

MidiResult MidiPortManager::Close(MidiPort* port)
{
    // The port itself goes outside the lock: its callback may still be running.
    std::shared_ptr<MidiPort> closing;
    // Declared after the closing pointer and therefore released before it. If another call still
    // holds the port, the client closes when that call ends.
    const std::lock_guard<std::mutex> lock(mutex);
    const auto found = ports.find(port);
    if (found == ports.end())
        return MidiError;
    closing = std::move(found->second);
    ports.erase(found);
    return MidiSuccess;
}

MidiResult MidiPortManager::Send(MidiPort* port, uint32_t word)
{
    const size_t length = MidiMessageLength(static_cast<uint8_t>(word));
    if (length == 0)
        return MidiBadStatusByte;
    const std::shared_ptr<MidiPort> open = Find(port);
    if (open == nullptr || open->out == nullptr)
        return MidiError;
    // The length decides how many of the three go out: 0x00403C90 sends 0x90 0x3C 0x40, and 0x05C0
    // sends only 0xC0 0x05.
    const uint8_t bytes[] = {static_cast<uint8_t>(word), static_cast<uint8_t>(word >> 8),
                             static_cast<uint8_t>(word >> 16)};
    // The port's own lock, so that sending to one port does not hold up the others.
    const std::lock_guard<std::mutex> lock(open->mutex);
    return Try([&] { open->out->Send(bytes, length); });
}

MidiResult MidiPortManager::StartIn(MidiPort* port)
{
    const std::shared_ptr<MidiPort> open = Find(port);
    if (open == nullptr || open->in == nullptr)
        return MidiBadArgument;
    const std::lock_guard<std::mutex> lock(open->mutex);
    return Try([&] {
        // Captures the raw pointer because a shared_ptr kept by the client would make the port own
        // itself, and Close would not end it. Times count from this start.
        open->in->Start([port, startTime = GetMillisecondTime()](const uint8_t* bytes, size_t size) {
            port->Receive(bytes, size, startTime);
        });
    });
}

MidiResult MidiPortManager::StopIn(MidiPort* port)
{
    const std::shared_ptr<MidiPort> open = Find(port);
    if (open == nullptr || open->in == nullptr)
        return MidiBadArgument;
    const std::lock_guard<std::mutex> lock(open->mutex);
    // A message that is already on its way may still reach the callback after this.
    return Try([&] { open->in->Stop(); });
}

// Counts the status byte too. 0 stands for a data byte, for system exclusive, whose length varies,
// and for the undefined 0xF4 and 0xF5.
size_t MidiMessageLength(uint8_t status)
{
    if (status < 0x80)
        return 0;
    if (status < 0xF0)
        return status >= 0xC0 && status < 0xE0 ? 2 : 3; // program change and channel pressure have one data byte
    switch (status) {
    case 0xF0:
    case 0xF4:
    case 0xF5:
        return 0;
    case 0xF1:
    case 0xF3:
        return 2;
    case 0xF2:
        return 3;
    default:
        return 1;
    }
}

} // namespace vx
