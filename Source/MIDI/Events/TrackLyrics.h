#pragma once

#include "MIDI/Events/MidiTextEvents.h"

#include <map>
#include <set>
#include <vector>

namespace vx {

/// The words of a track that plays no staff. Files end a word with a blank behind it, or before the next one, or only
/// mark its hyphens. Karaoke files have their words in plain texts instead of lyrics.
class TrackLyrics
{
public:
    TrackLyrics() = default;
    explicit TrackLyrics(const CMidiTrack& track);

    bool IsEmpty() const { return bars.empty(); }
    const std::vector<MidiLyricSyllable>& GetSyllables(int bar) const; ///< In the order of their times.

    const std::set<const CMidiTrackEvent*>& GetEvents() const { return events; }

    /// These are sung to the same notes, as the next verse.
    void AddVerse(const TrackLyrics& verse);

    /// Returns whether each syllable begins with a note of a track.
    bool MeetNotesOf(const CMidiTrack& track) const;

    /// Returns how well the words fit the notes of a track: 1 when each note has its syllable, and 0 when half of the
    /// syllables or more meet no note.
    double GetFitTo(const CMidiTrack& track) const;

private:
    struct Meeting
    {
        size_t notes = 0; ///< that begin at one time count as one
        size_t syllables = 0;
        size_t together = 0;
    };
    Meeting FindMeeting(const CMidiTrack& track) const;

    int verseCount = 1;
    std::set<const CMidiTrackEvent*> events;
    std::map<int, std::vector<MidiLyricSyllable>> bars;
};

/// What a karaoke file says about itself in plain texts, such as "@TTitle". Returns none when its words are lyrics:
/// then they do without.
std::vector<const CMidiMetaText*> FindKaraokeTags(const CMidi& midi);

/// Also selects the words that are sung on selected notes alone.
void SelectWordsOfSelectedNotes(CMidiTrack& track);

/// Karaoke files may have all words in a track of their own. Selects those from one time up to another, unless the
/// track has notes.
void SelectWordsWithoutNotes(CMidiTrack& track, int32_t from, int32_t to);

} // namespace vx
