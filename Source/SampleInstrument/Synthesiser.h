#pragma once

#include <array>
#include <cstdint>

namespace sample_instrument {

/// A soft organ on every channel but the tenth, where each key is a short noise. It follows volume, balance, the
/// sustain pedal and pitch bends. While nothing sounds its samples are exactly zero.
class Synthesiser
{
public:
    void SetSampleRate(float rate) { sampleRate = rate; }
    void Handle(const uint8_t* message);                ///< three bytes
    void Render(float* left, float* right, int frames); ///< adds to what is there

private:
    struct Channel
    {
        float volume = 100 / 127.0f;
        float pan = 0.5f; ///< 0 is left, 1 right
        float bend = 0;   ///< semitones
        bool sustained = false;
    };

    struct Voice
    {
        int channel = 0;
        int key = 0;
        float loudness = 0;
        float envelope = 0;
        double phase = 0; ///< in turns
        bool keyIsDown = false;
        bool held = false; ///< by its key or by the pedal

        bool IsSilent() const { return !held && envelope <= 0; }
    };

    void StartNote(int channel, int key, int velocity);
    void Control(int channel, int controller, int value);
    void LiftKeys(int channel, int key);
    void RenderVoice(Voice& voice, float* left, float* right, int frames);
    float NextNoise();

    float sampleRate = 44100;
    std::array<Channel, 16> channels;
    std::array<Voice, 64> voices;
    uint32_t noise = 1;
};

} // namespace sample_instrument
