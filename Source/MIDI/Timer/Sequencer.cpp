#include "MIDI/Timer/Sequencer.h"

#include "MIDI/Timer/CircularEventBuffer.h"

namespace vx {

namespace {

/// The values of a command, in the three bytes below its code.
struct Operand
{
    uint32_t Bits(int first, int count) const { return word >> first & ((1u << count) - 1); }
    int Port() const { return Bits(16, 7); }
    int Channel() const { return Bits(12, 4); }
    uint8_t LowByte() const { return Bits(0, 8); }
    uint8_t MiddleByte() const { return Bits(8, 8); }
    uint16_t LowWord() const { return Bits(0, 16); }
    uint16_t HighWord() const { return Bits(8, 16); }
    uint32_t All() const { return Bits(0, 24); }

    uint32_t word;
};

void Reroute(CircularEventBuffer* buffer, Operand operand)
{
    const auto move = [&](uint32_t& message) {
        if (!sequencer::IsCommand(message) && MessageKind(message) >= status::NoteOff &&
            MessagePort(message) == operand.Port() && MessageChannel(message) == operand.Channel())
            message = (message & 0x00FFFFF0) | operand.Bits(4, 7) << 24 | operand.Bits(0, 4);
    };
    if (buffer != nullptr) {
        ChangeStoredEvents16(buffer, [&](SequencerEvent& event) {
            move(event.forwardMessage);
            move(event.backwardMessage);
        });
    }
}

void RenewPorts(SequencerOutput& output, uint32_t mask)
{
    const bool wasEnabled = output.IsEnabled();
    output.Disable();
    output.Enable(mask);
    if (!wasEnabled)
        output.Disable();
}

} // namespace

// It is never destroyed: documents that outlive the program's static objects still return their buffers to it.
Sequencer& TheSequencer()
{
    static auto* const instance = new Sequencer;
    return *instance;
}

void Sequencer::Reset()
{
    output.Reset();
    clock.ReleaseTempoLock();
}

void Sequencer::ForgetBuffer(const CircularEventBuffer* buffer)
{
    if (clock.GetSettings().buffer == buffer)
        clock.SetTarget(nullptr, nullptr);
    input.ForgetBuffer(buffer);
}

void Sequencer::Execute(uint32_t command, uint32_t parameter)
{
    const Operand operand = {command};
    switch (command >> 24) {
    case sequencer::SetFilter:
        return output.SetFilter(operand.Port(), operand.Channel(), operand.LowByte());
    case sequencer::ClearFilters:
        output.ClearFilters();
        return clock.ReleaseTempoLock();
    case sequencer::SetTransposition:
        if ((command & sequencer::EveryChannel) == sequencer::EveryChannel)
            return output.SetGlobalTransposition(static_cast<int8_t>(operand.LowByte()));
        return output.SetTransposition(operand.Port(), operand.Channel(), static_cast<int8_t>(operand.LowByte()));
    case sequencer::SetLeftVolume:
        return output.SetVolume(operand.Port(), true, operand.LowWord());
    case sequencer::SetRightVolume:
        return output.SetVolume(operand.Port(), false, operand.LowWord());
    case sequencer::SetVelocityScale:
        return output.SetVelocityScale(operand.Port(), operand.LowWord());
    case sequencer::Reset:
        return Reset();

    case sequencer::SetRate:
        return clock.SetRate(operand.HighWord(), operand.LowByte() != 0);
    case sequencer::SetResolution:
        return clock.SetResolution(operand.HighWord(), operand.LowByte() != 0);
    case sequencer::SetTempo:
        return clock.SetTempo(operand.All(), parameter);
    case sequencer::SetTempoScale:
        return clock.SetTempoScale(operand.Bits(0, 12), operand.Bits(12, 12), parameter);
    case sequencer::SetMetre:
        return clock.SetMetre(operand.Bits(16, 8), operand.Bits(8, 5));
    case sequencer::Locate:
        return clock.Locate(operand.All());
    case sequencer::SetFlagsMask:
        clock.flagsMask = operand.HighWord();
        return;
    case sequencer::SetFlags:
        return clock.SetFlags(operand.HighWord());

    case sequencer::SetClickPort:
        output.ChangeMetronome().port = operand.MiddleByte();
        return;
    case sequencer::SetClickChannel:
        output.ChangeMetronome().channel = operand.MiddleByte();
        return;
    case sequencer::SetPrimaryVelocity:
        output.ChangeMetronome().primary.velocity = operand.MiddleByte();
        return;
    case sequencer::SetSecondaryVelocity:
        output.ChangeMetronome().secondary.velocity = operand.MiddleByte();
        return;
    case sequencer::SetPrimaryKey:
        output.ChangeMetronome().primary.key = operand.MiddleByte();
        return;
    case sequencer::SetSecondaryKey:
        output.ChangeMetronome().secondary.key = operand.MiddleByte();
        return;
    case sequencer::SetCountIn:
        clock.countInBars = operand.MiddleByte();
        return;

    case sequencer::RenewPorts:
        return RenewPorts(output, parameter);
    case sequencer::EnablePorts:
        return output.Enable(parameter);
    case sequencer::DisablePorts:
        return output.Disable();
    case sequencer::Reroute:
        return Reroute(clock.GetSettings().buffer, operand);
    case sequencer::RouteEcho:
        output.echoPort = operand.Port();
        output.echoChannel = operand.Channel();
        return;
    case sequencer::InjectInput:
        return input.Receive(0, operand.All());
    }
}

} // namespace vx
