/*
 * Plays three-byte MIDI messages on a fixed set of voices. Handle changes only the state of
 * channels and voices, and Render turns that state into samples, so a message is heard from the
 * next Render on. A caller who wants exact timing renders up to an event before handing it over.
 * Volume, pan and bend are read from the channel at each Render and so affect notes that already
 * sound.
 */
#include "Synthesiser.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace sample_instrument {

namespace {

constexpr int DrumChannel = 9;
constexpr int EveryKey = -1;
// Keys in messages are never negative, so neither this nor EveryKey can be mistaken for one.
constexpr int NoKey = -2;
constexpr float AttackSeconds = 0.005f;
constexpr float ReleaseSeconds = 0.06f;
constexpr float VoiceLevel = 0.5f; // leaves room for a chord
constexpr float BendRange = 2;     // semitones

enum Status
{
    NoteOff = 0x80,
    NoteOn = 0x90,
    ControlChange = 0xB0,
    PitchBend = 0xE0
};

enum Controller
{
    Volume = 7,
    Pan = 10,
    Sustain = 64,
    AllSoundOff = 120,
    ResetControllers = 121,
    AllNotesOff = 123
};

float OrganWave(double phase)
{
    const auto angle = static_cast<float>(2 * M_PI * phase);
    // The three weights add up to 1, which keeps the wave between -1 and 1.
    return 0.7f * std::sin(angle) + 0.2f * std::sin(2 * angle) + 0.1f * std::sin(3 * angle);
}

} // namespace

void Synthesiser::Handle(const uint8_t* message)
{
    const int channel = message[0] & 0x0F;
    switch (message[0] & 0xF0) {
    case NoteOn:
        // A note-on with velocity 0 is MIDI's other way to release a key.
        return message[2] > 0 ? StartNote(channel, message[1], message[2]) : LiftKeys(channel, message[1]);
    case NoteOff:
        return LiftKeys(channel, message[1]);
    case ControlChange:
        return Control(channel, message[1], message[2]);
    case PitchBend:
        // The low seven bits come first and 8192 is the centre: bytes 0 and 64 give 0 semitones, 0
        // and 0 give -2.
        channels[channel].bend = BendRange * static_cast<float>(message[2] * 128 + message[1] - 8192) / 8192;
    }
}

// When all voices are busy, the faintest one gives way.
void Synthesiser::StartNote(int channel, int key, int velocity)
{
    Voice& voice = *std::min_element(voices.begin(), voices.end(), [](const Voice& a, const Voice& b) {
        // Voices that are not held sort before held ones, and fainter before louder. A silent
        // voice is thus taken first, then one that is fading, and a held one last.
        return std::tie(a.held, a.envelope) < std::tie(b.held, b.envelope);
    });
    const bool isDrum = channel == DrumChannel;
    // A drum starts at full envelope and unheld, so it fades at once, whatever its key does. Other
    // notes start at 0 and rise while held.
    voice = {channel, key, VoiceLevel * static_cast<float>(velocity) / 127, isDrum ? 1.0f : 0, 0, !isDrum, !isDrum};
}

void Synthesiser::Control(int channel, int controller, int value)
{
    Channel& state = channels[channel];
    if (controller == Volume)
        state.volume = static_cast<float>(value) / 127;
    if (controller == Pan)
        state.pan = static_cast<float>(value) / 127;
    if (controller == ResetControllers)
        state.bend = 0;
    // The pedal has to be updated before LiftKeys below, which reads it.
    if (controller == Sustain || controller == ResetControllers || controller == AllSoundOff)
        state.sustained = controller == Sustain && value >= 64;
    // NoKey lifts no key, but the pass still lets go of voices that only the pedal was holding.
    LiftKeys(channel, controller == AllSoundOff || controller == AllNotesOff ? EveryKey : NoKey);
}

void Synthesiser::LiftKeys(int channel, int key)
{
    for (Voice& voice : voices) {
        if (voice.channel != channel)
            continue;
        // A key once lifted stays up for this voice. Its voice sounds on while the pedal is down.
        voice.keyIsDown = voice.keyIsDown && key != voice.key && key != EveryKey;
        voice.held = voice.held && (voice.keyIsDown || channels[channel].sustained);
    }
}

void Synthesiser::Render(float* left, float* right, int frames)
{
    for (Voice& voice : voices)
        RenderVoice(voice, left, right, frames);
}

void Synthesiser::RenderVoice(Voice& voice, float* left, float* right, int frames)
{
    const Channel& channel = channels[voice.channel];
    // Key 69 is 440 Hz and twelve semitones double it, so key 81 gives 880.
    const double step = 440 * std::exp2((static_cast<float>(voice.key - 69) + channel.bend) / 12) / sampleRate;
    // The envelope's change per frame: at 44100 Hz it rises in about 220 frames and falls from
    // full in 2646.
    const float slope = 1 / (sampleRate * (voice.held ? AttackSeconds : -ReleaseSeconds));
    for (int frame = 0; frame < frames && !voice.IsSilent(); ++frame) {
        voice.envelope = std::clamp(voice.envelope + slope, 0.0f, 1.0f);
        voice.phase = std::fmod(voice.phase + step, 1);
        const float wave = voice.channel == DrumChannel ? NextNoise() : OrganWave(voice.phase);
        const float sample = wave * voice.envelope * voice.loudness * channel.volume;
        left[frame] += sample * (1 - channel.pan);
        right[frame] += sample * channel.pan;
    }
}

float Synthesiser::NextNoise()
{
    // The unsigned product wraps around by design. The upper 16 bits, 0 to 65535, become -1 to
    // just below 1.
    noise = noise * 1664525 + 1013904223;
    return static_cast<float>(noise >> 16) / 32768 - 1;
}

} // namespace sample_instrument
