/*
 * Passes MIDI port calls on to the current MidiPortManager. WithManager looks the manager up for
 * each call and runs the given operation on it, or answers MidiError when there is none. The two
 * counts look it up themselves, because they answer with 0 instead of an error. No port or manager
 * is remembered here between calls.
 */
#include "Framework/WinApi/MidiPorts.h"

namespace vx {

namespace {

template <class Operation>
MidiResult WithManager(Operation operation)
{
    MidiPortManager* manager = MidiPortManager::GetCurrent();
    return manager == nullptr ? MidiError : operation(*manager);
}

} // namespace

int32_t GetMidiOutDeviceCount()
{
    MidiPortManager* manager = MidiPortManager::GetCurrent();
    return manager == nullptr ? 0 : static_cast<int32_t>(manager->GetOutNames().size());
}

int32_t GetMidiInDeviceCount()
{
    MidiPortManager* manager = MidiPortManager::GetCurrent();
    return manager == nullptr ? 0 : static_cast<int32_t>(manager->GetInNames().size());
}

MidiResult GetMidiOutDeviceCaps(int32_t number, MidiOutCaps& caps)
{
    return WithManager([&](MidiPortManager& manager) {
        // The names are fetched anew, so a number from an earlier count is tested against the
        // present ports. With two ports, 0 and 1 pass; -1 and 2 give MidiBadDevice and leave caps
        // unchanged.
        const std::vector<std::string> names = manager.GetOutNames();
        if (number < 0 || static_cast<size_t>(number) >= names.size())
            return MidiBadDevice;
        caps.name = names[static_cast<size_t>(number)];
        return MidiSuccess;
    });
}

MidiResult OpenMidiOutPort(MidiPort*& opened, int32_t number)
{
    // The range is not tested here: -1 reaches OpenOut as the largest size_t.
    return WithManager([&](MidiPortManager& manager) { return manager.OpenOut(static_cast<size_t>(number), opened); });
}

MidiResult OpenMidiInPort(MidiPort*& opened, int32_t number, MidiInCallback callback, uintptr_t value)
{
    return WithManager(
        [&](MidiPortManager& manager) { return manager.OpenIn(static_cast<size_t>(number), callback, value, opened); });
}

MidiResult CloseMidiPort(MidiPort* port)
{
    return WithManager([&](MidiPortManager& manager) { return manager.Close(port); });
}

MidiResult SendMidiShortMessage(MidiPort* port, uint32_t word)
{
    return WithManager([&](MidiPortManager& manager) { return manager.Send(port, word); });
}

MidiResult ResetMidiPort(MidiPort* /*port*/)
{
    // The port is not touched, but going through WithManager keeps the answer MidiError when there
    // is no manager.
    return WithManager([](MidiPortManager&) { return MidiSuccess; });
}

MidiResult StartMidiInPort(MidiPort* port)
{
    return WithManager([&](MidiPortManager& manager) { return manager.StartIn(port); });
}

MidiResult StopMidiInPort(MidiPort* port)
{
    return WithManager([&](MidiPortManager& manager) { return manager.StopIn(port); });
}

MidiResult GetMidiOutVolume(MidiPort* /*port*/, uint32_t& /*volume*/)
{
    // The caller's volume variable keeps its old value.
    return WithManager([](MidiPortManager&) { return MidiNotSupported; });
}

MidiResult SetMidiOutVolume(MidiPort* /*port*/, uint32_t /*volume*/)
{
    return WithManager([](MidiPortManager&) { return MidiNotSupported; });
}

} // namespace vx
