#pragma once

#include "Framework/Platform/MidiClients.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace vx {

/// An open MIDI port: what the functions of WinApi/MidiPorts.h hand out.
class MidiPort;

/// Called with the port, what happened (one of the two numbers below) and the value given with the callback. A message
/// is a word with its status byte in bits 0 to 7 and its data bytes above; the time is in milliseconds since the start.
using MidiInCallback = void (*)(MidiPort* port, uint32_t event, uintptr_t value, uint32_t word, uint32_t time);
constexpr uint32_t MidiInOpened = 961;
constexpr uint32_t MidiInMessage = 963; ///< on a thread of the MIDI system

/// What every operation on ports answers.
enum MidiResult : int32_t
{
    MidiSuccess = 0,
    MidiError = 1, ///< also: there is no MIDI system, or the port is not open
    MidiBadDevice = 2,
    MidiBadHandle = 5,
    MidiNoDevice = 7, ///< it cannot be made
    MidiNotSupported = 8,
    MidiBadArgument = 11,
    MidiCloseFailed = 65,
    MidiMessageRefused = 67,
    MidiOpenFailed = 68,
    MidiBadStatusByte = 70
};

/// The open MIDI ports. The sound system makes one manager and keeps it while it runs. Each port has a connection and a
/// lock of its own; all operations may be called on any thread.
class MidiPortManager
{
public:
    explicit MidiPortManager(std::unique_ptr<IMidiSystem> system = MakeMidiSystem());
    ~MidiPortManager(); ///< closes all ports

    /// The manager there is, or null.
    static MidiPortManager* GetCurrent() { return current; }

    /// False, with a line in the log, on a computer without a MIDI system.
    bool SetupClients();

    std::vector<std::string> GetOutNames();
    std::vector<std::string> GetInNames();

    MidiResult OpenOut(size_t number, MidiPort*& opened);
    /// Calls the callback with MidiInOpened before it returns.
    MidiResult OpenIn(size_t number, MidiInCallback callback, uintptr_t value, MidiPort*& opened);
    MidiResult Close(MidiPort* port);

    MidiResult Send(MidiPort* port, uint32_t word);
    MidiResult StartIn(MidiPort* port);
    MidiResult StopIn(MidiPort* port);

private:
    std::shared_ptr<MidiPort> Find(MidiPort* port);
    MidiPort* Add(std::shared_ptr<MidiPort> port);

    static std::atomic<MidiPortManager*> current;

    const std::unique_ptr<IMidiSystem> system;
    std::unique_ptr<IMidiOutClient> outList; ///< only for the names
    std::unique_ptr<IMidiInClient> inList;
    std::map<MidiPort*, std::shared_ptr<MidiPort>> ports;
    std::mutex mutex; ///< guards the members above, but no port
};

/// How many bytes a message has, by its status byte; 0 for one that does not fit into a word, such as a system
/// exclusive message.
size_t MidiMessageLength(uint8_t status);

} // namespace vx
