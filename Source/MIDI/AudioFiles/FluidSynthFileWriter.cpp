/*
 * Renders a piece to raw 16-bit stereo samples in two passes. Start turns the model into MIDI
 * files in memory, and Run needs them. In the first pass FluidFilePlayer plays them all through
 * one synthesiser, block by block, while RenderedSounds stores the blocks in a temporary file and
 * notes the peak. Once the sound has faded or the decay limit is reached, the second pass reads
 * the blocks back, scales them by one common gain, limits them and writes the output. Both passes
 * look for a cancel once per block.
 */
#include "MIDI/AudioFiles/FluidSynthFileWriter.h"

#include "Framework/Dialogs/ProgressRange.h"
#include "Framework/IO/File.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/NativeSounds/FluidSynthLibrary.h"
#include "MIDI/NativeSounds/PeakLimiter.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <list>

namespace vx {

namespace {

constexpr int RenderedFrames = 1024;               // at a time: 23 ms
constexpr float FaintestSound = 0.0005f;           // 66 dB below the loudest
constexpr int LongestDecay = 10 * AudioSampleRate; // frames; some sounds never end

// A loud piece is turned down as a whole, from its first to its last sound. Then the limiter only rounds off its very
// loudest moments, by less than one can hear.
constexpr float FullGain = 1; // of the synthesiser, whatever the user's loudspeakers need
constexpr float MostLimited = 1.1f;

/// One synthesiser with sixteen channels for each MIDI file. The files play side by side, by the count of the samples.
class FluidFilePlayer
{
public:
    struct Block
    {
        std::array<float, RenderedFrames> left, right;

        float GetPeak() const
        {
            float peak = 0;
            for (int frame = 0; frame < RenderedFrames; ++frame)
                peak = std::max({peak, std::abs(left[frame]), std::abs(right[frame])});
            return peak;
        }
    };

    bool Open(FluidSynthPropertyIds properties, const std::vector<MidiBytes>& files)
    {
        // The synthesiser comes first, since the soundfont is loaded into it and the players are
        // made for it.
        if (!MakeSynthesiser(properties.settings, static_cast<int>(files.size())))
            return false;
        CFluidSynthSoundfontsManager soundfonts(properties.soundfonts);
        soundfonts.Load();
        if (soundfonts.GetCount() == 0)
            soundfonts.ResetToDefaults();
        return LoadSoundfont(*synth, soundfonts.GetPath(0)) &&
               std::all_of(files.begin(), files.end(), [&](const MidiBytes& file) { return AddPort(file); });
    }

    bool ProcessBlock(Block& block)
    {
        // Offset 0 and step 1 for each side: left and right go to separate arrays and are
        // interleaved only in WriteSamples.
        return fluid_synth_write_float(synth.get(), RenderedFrames, block.left.data(), 0, 1, block.right.data(), 0,
                                       1) == FLUID_OK;
    }

    // The files are read with the first block. All of them have the same length.
    int GetTick() const { return fluid_player_get_current_tick(First()); }
    int GetTotalTicks() const { return fluid_player_get_total_ticks(First()); }
    bool IsPlaying() const
    {
        // The tick is compared as well, so the loop in Render also ends when the player still
        // reports that it is playing after its last tick.
        return fluid_player_get_status(First()) == FLUID_PLAYER_PLAYING && GetTick() <= GetTotalTicks();
    }

    void ReleaseAllNotes()
    {
        for (int channel = 0; channel < fluid_synth_count_midi_channels(synth.get()); ++channel) {
            // The pedal goes up first. A held pedal would keep the notes sounding after they are
            // released, and the decay would run to its limit.
            fluid_synth_cc(synth.get(), channel, controller::Sustain, 0);
            fluid_synth_all_notes_off(synth.get(), channel);
        }
    }

private:
    struct Port
    {
        fluid_synth_t* synth;
        int firstChannel;
        FluidOwner<fluid_player_t> player;
    };

    fluid_player_t* First() const { return ports.front().player.get(); }

    bool MakeSynthesiser(uint32_t settingsId, int portCount)
    {
        if (settings == nullptr)
            return false;
        CFluidSynthSettingsManager stored(settingsId);
        stored.Load();
        // These values are set after Load, so they overrule what the user has stored for live
        // playing.
        stored.SetFloat("synth.gain", FullGain);
        stored.SetFloat("synth.sample-rate", AudioSampleRate);
        // Three MIDI files need 48 channels.
        stored.SetInt("synth.midi-channels", portCount * ChannelCount);
        stored.SetInt("synth.lock-memory", 0);
        stored.SetInt("synth.dynamic-sample-loading", 1); // only the sounds that are played
        // A player must not reset the synthesiser, because the others share it.
        stored.SetInt("player.reset-synth", 0);
        // Time advances with the samples rendered, not with the clock, which lets rendering run
        // faster than playback.
        stored.SetString("player.timing-source", "sample");
        ApplyStoredSettings(*settings, stored);
        synth.reset(new_fluid_synth(settings.get()));
        return synth != nullptr;
    }

    bool AddPort(const MidiBytes& file)
    {
        // Counted before the port is added: the first port begins at channel 0, the third at 32.
        const int firstChannel = static_cast<int>(ports.size()) * ChannelCount;
        Port& port =
            ports.emplace_back(Port{synth.get(), firstChannel, {new_fluid_player(synth.get()), delete_fluid_player}});
        fluid_player_t* player = port.player.get();
        // The callback is in place before the player starts, so no event reaches the synthesiser
        // with its channel unchanged by PlayEvent.
        return player != nullptr && fluid_player_set_playback_callback(player, PlayEvent, &port) == FLUID_OK &&
               fluid_player_add_mem(player, file.data(), file.size()) == FLUID_OK &&
               fluid_player_play(player) == FLUID_OK;
    }

    // The synthesiser has only one channel for drums, which all ports share.
    static int PlayEvent(void* data, fluid_midi_event_t* event)
    {
        const Port& port = *static_cast<const Port*>(data);
        const int channel = fluid_midi_event_get_channel(event);
        // Only channel messages are moved; from SysEx upwards an event has no channel. In the
        // third port, channel 3 becomes 32 + 3 = 35.
        if (fluid_midi_event_get_type(event) < status::SysEx && channel != DrumChannel)
            fluid_midi_event_set_channel(event, port.firstChannel + channel % ChannelCount);
        const int result = fluid_synth_handle_midi_event(port.synth, event);
        // The event belongs to the player, so it is handed back as it came.
        fluid_midi_event_set_channel(event, channel);
        return result;
    }

    // They go in the opposite order.
    const FluidOwner<fluid_settings_t> settings = {new_fluid_settings(), delete_fluid_settings};
    FluidOwner<fluid_synth_t> synth = {nullptr, delete_fluid_synth};
    // Destroyed first, since the players use the synthesiser and that uses the settings. It is a
    // list because PlayEvent holds the address of its port, which a growing vector would move.
    std::list<Port> ports;
};

/// The sounds of a piece wait here, as they come, until its loudest moment is known.
class RenderedSounds
{
public:
    explicit RenderedSounds(const CString& path) : path(path), file(path, CFile::Create) {}
    ~RenderedSounds()
    {
        // Closed before it is removed, as Windows does not delete a file that is open in the usual
        // way. This also runs after a cancel or an exception.
        file.CloseQuietly();
        QFile::remove(path.ToQString());
    }

    void Add(const FluidFilePlayer::Block& block)
    {
        // Written as it lies in memory, all of the left side and then all of the right.
        // WriteSamples reads it back in the same shape.
        file.Write(&block, sizeof block);
        peak = std::max(peak, block.GetPeak());
    }

    /// Returns false when the user cancels.
    bool WriteSamples(CFile& target, const CProgressInterface& progress)
    {
        // The gain never exceeds 1, so quiet pieces are not made louder, and silence avoids a
        // division by zero. A peak of 2.2 gives half the ceiling as gain, which leaves a peak of
        // 1.1 times the ceiling to the limiter.
        const float gain = peak == 0 ? 1 : std::min(1.f, MostLimited * PeakLimiter::Ceiling / peak);
        PeakLimiter limiter;
        FluidFilePlayer::Block block;
        file.Seek(0, CFile::Begin);
        while (file.Read(&block, sizeof block) == sizeof block) {
            if (progress.IsProgressCancelled())
                return false;
            for (auto* side : {&block.left, &block.right})
                std::transform(side->begin(), side->end(), side->begin(), [=](float sample) { return sample * gain; });
            limiter.Process(block.left.data(), block.right.data(), RenderedFrames);

            std::array<int16_t, RenderedFrames * AudioChannelCount> samples;
            for (int frame = 0; frame < RenderedFrames; ++frame) {
                // A sample of 0.5 becomes 16384. The cast has room only for values from -1 to 1,
                // so the limiter has to run before it.
                samples[2 * frame] = static_cast<int16_t>(std::lround(block.left[frame] * INT16_MAX));
                samples[2 * frame + 1] = static_cast<int16_t>(std::lround(block.right[frame] * INT16_MAX));
            }
            qToLittleEndian<int16_t>(samples.data(), samples.size(), samples.data());
            target.Write(samples.data(), sizeof samples);
        }
        return true;
    }

private:
    const CString path;
    CFile file;
    float peak = 0;
};

} // namespace

CFluidSynthFileWriter::CFluidSynthFileWriter(FluidSynthPropertyIds properties, const CString& outputPath)
    : properties(properties), outputPath(outputPath)
{}

bool CFluidSynthFileWriter::Start(CMidi& midi)
{
    PrepareFluidSynthLibrary();
    ports = CMidiFileWriter(midi).WritePorts();
    return true;
}

bool CFluidSynthFileWriter::Run(CProgressInterface& progress)
{
    // Without ports there would be no first player, which GetTick and IsPlaying ask.
    return !ports.empty() && CatchFileErrors(failure, [&] { return Render(progress); });
}

bool CFluidSynthFileWriter::Render(CProgressInterface& progress)
{
    FluidFilePlayer player;
    FluidFilePlayer::Block block;
    // One block is rendered before anything else, because the total number of ticks is known only
    // after the players have read their files.
    if (!player.Open(properties, ports) || !player.ProcessBlock(block))
        return false;
    RenderedSounds sounds(outputPath + ".sounds");
    // Stores the block at hand and then renders the next, so the block always holds sound that is
    // not stored yet.
    const auto goOn = [&] {
        sounds.Add(block);
        return !progress.IsProgressCancelled() && player.ProcessBlock(block);
    };

    const ProgressRange range(progress, player.GetTotalTicks());
    while (player.IsPlaying()) {
        progress.SetProgressStep(player.GetTick());
        if (!goOn())
            return false;
    }
    player.ReleaseAllNotes();
    // Ten seconds are 441,000 frames, so at most 431 blocks are added here.
    for (int decay = 0; decay < LongestDecay && block.GetPeak() >= FaintestSound; decay += RenderedFrames) {
        if (!goOn())
            return false;
    }
    // The last block rendered has not been stored by goOn.
    sounds.Add(block);

    // Created only now, so a cancel while rendering leaves an existing file at this path as it
    // was.
    CFile file(outputPath, CFile::Create | CFile::ForWriting);
    if (!sounds.WriteSamples(file, progress))
        return false;
    file.Close();
    return true;
}

} // namespace vx
