/*
 * Gives the notes of each measure their voices in two passes. The first puts a chord into the
 * lowest voice that is free at its start and counts what sounds when; the second moves some chord
 * notes into voices that rest meanwhile. The second needs the counts of the whole measure, so it
 * must come after the last note was added.
 */
#include "MIDI/Transcription/ChordVoiceAllocator.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>
#include <array>
#include <map>

namespace vx {

namespace {

constexpr int MostVoices = 4;

/// Shares out the notes of one measure.
class ChordVoiceAllocator
{
public:
    explicit ChordVoiceAllocator(int highestVoice) : highestVoice(std::clamp(highestVoice, 0, MostVoices - 1)) {}

    /// The notes come in the order of their starts.
    void AddNote(CMidiNote& note)
    {
        const int32_t start = note.GetTimeOffset();
        const int32_t end = start + note.GetDuration();
        Chord& chord = chords[{start, end}];
        const auto isSame = [&](const CMidiNote* other) { return other->GetPitch() == note.GetPitch(); };
        // A pitch that the chord already has cannot share its voice, so it takes another one,
        // which later notes of the chord then join. If none is free it stays.
        if (chord.notes.empty() || std::any_of(chord.notes.begin(), chord.notes.end(), isSame))
            chord.voice = TakeVoice(start, end, chord.notes.empty() ? highestVoice : chord.voice);
        note.SetFallbackChunkValue(chord.voice);
        chord.notes.push_back(&note);

        used[chord.voice] = true;
        ++changes[start][chord.voice];
        --changes[end][chord.voice];
    }

    /// The last notes of a chord go to the voices that the measure has anyway, and that would rest meanwhile.
    void SpreadChords()
    {
        std::array<int, MostVoices> sounding = {};
        for (auto slice = changes.begin(); slice != changes.end() && std::next(slice) != changes.end(); ++slice) {
            std::vector<int> free;
            for (int voice = 0; voice < MostVoices; ++voice) {
                sounding[voice] += slice->second[voice];
                if (used[voice] && sounding[voice] == 0)
                    free.push_back(voice);
            }
            // Only a chord that fills exactly one slice is found, so nothing begins or ends during
            // it and a free voice stays free to its end.
            const auto chord = chords.find({slice->first, std::next(slice)->first});
            if (chord == chords.end())
                continue;
            const std::vector<CMidiNote*>& notes = chord->second.notes;
            // At least one note keeps the chord's voice. With three notes and voice 1 free, only
            // the third moves, to voice 1.
            const size_t count = std::min(free.size(), notes.size() - 1);
            for (size_t i = 0; i < count; ++i)
                notes[notes.size() - count + i]->SetFallbackChunkValue(free[i]);
        }
    }

private:
    struct Chord
    {
        int voice = 0;
        std::vector<CMidiNote*> notes;
    };

    int TakeVoice(int32_t start, int32_t end, int whenAllAreBusy)
    {
        int voice = 0;
        // A voice whose last note ends just at this start counts as free.
        while (voice <= highestVoice && busyUntil[voice] > start)
            ++voice;
        voice = voice > highestVoice ? whenAllAreBusy : voice;
        // A busy voice may sound beyond this chord: busy until 960, it stays so after a chord that
        // ends at 720.
        busyUntil[voice] = std::max(busyUntil[voice], end);
        return voice;
    }

    const int highestVoice;
    std::map<std::pair<int32_t, int32_t>, Chord> chords; ///< By start and end.
    std::array<int32_t, MostVoices> busyUntil = {};
    std::array<bool, MostVoices> used = {};
    std::map<int32_t, std::array<int, MostVoices>> changes; ///< Of how many notes sound in each voice, by time.
};

} // namespace

void AssignVoices(CMidiTrack& track, int highestVoice)
{
    for (const auto& measure : track.GetMeasures()) {
        ChordVoiceAllocator allocator(highestVoice);
        for (CMidiNote* note : measure->CollectNotes())
            allocator.AddNote(*note);
        allocator.SpreadChords();
    }
}

} // namespace vx
