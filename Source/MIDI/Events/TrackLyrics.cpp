/*
 * Turns the texts of a track into syllables, filed by bar, and matches them with notes. The
 * constructor chooses between lyrics and plain texts for the whole file, decodes the texts, judges
 * from all of them together how the ends of words are marked, and then builds the syllables.
 * AddVerse, MeetNotesOf and GetFitTo work on the resulting bars, while the two functions that
 * select events build a TrackLyrics just for its set of events. That set holds plain pointers, so
 * it is of use only as long as the events of the track live.
 */
#include "MIDI/Events/TrackLyrics.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

constexpr char KaraokeTag = '@'; // begins what a karaoke file says about itself

// A search backwards from position 0 can match nowhere else, so this tests the beginning alone:
// "@KMIDI" has the tag "@K", "x@K" does not. The kind is checked first because the cast relies on
// it.
bool IsKaraokeTag(const CMidiTrackEvent& event, const char* tag)
{
    return event.IsMeta(meta::Text) &&
           static_cast<const CMidiMetaText&>(event).GetString().ToStdString().rfind(tag, 0) == 0;
}

/// A karaoke file says at its beginning that it is one. Where it has its words as lyrics too, those are shown.
bool HasWordsInPlainTexts(const CMidi& midi)
{
    const std::vector<CMidiTrack*> tracks = midi.CollectTracks();
    const bool isKaraoke = std::any_of(tracks.begin(), tracks.end(), [](const CMidiTrack* track) {
        // Only the first measure of each track is searched, so a tag further on does not make a
        // karaoke file.
        const CMidiMeasure* first = track->GetFirstMeasure();
        return first != nullptr && std::any_of(first->GetEvents().begin(), first->GetEvents().end(),
                                               [](const auto& event) { return IsKaraokeTag(*event, "@K"); });
    });
    // A single lyric in one track is enough to leave the plain texts of all tracks aside.
    return isKaraoke && std::all_of(tracks.begin(), tracks.end(), [](const CMidiTrack* track) {
               return track->FindNextEvent(nullptr, status::Meta, meta::Lyric) == nullptr;
           });
}

bool IsLineMark(QChar character) { return character == u'/' || character == u'\\'; }

bool EndsAtBlank(const QString& text, const QString& following)
{
    return text.back().isSpace() || IsLineMark(text.back()) || following.front().isSpace() ||
           IsLineMark(following.front());
}

/// Returns whether there are blanks between the words of a file. Some have them here and there, where the author has
/// typed one. Those lack most of them behind commas and the like, where words surely end.
bool HasBlanksBetweenWords(const std::vector<QString>& texts)
{
    constexpr int ShareOfSlips = 8; // one in so many
    int ends = 0, blanks = 0;
    bool hasAny = false;
    for (size_t index = 0; index < texts.size(); ++index) {
        const QString& text = texts[index];
        const QString word = text.trimmed();
        if (word.isEmpty())
            continue;
        hasAny |= text.startsWith(u' ') || text.endsWith(u' ');
        // These tell nothing about the ends of words. Passing over an empty neighbour also keeps
        // EndsAtBlank from asking for the front of an empty string.
        if (index + 1 == texts.size() || texts[index + 1].isEmpty() || !QStringLiteral(",.;:!?").contains(word.back()))
            continue;
        ++ends;
        blanks += EndsAtBlank(text, texts[index + 1]) ? 1 : 0;
    }
    // Of 16 ends two may lack their blank, as 2 * 8 <= 16, but not three. Without any such end the
    // comparison is 0 <= 0, and hasAny decides alone.
    return hasAny && (ends - blanks) * ShareOfSlips <= ends;
}

} // namespace

TrackLyrics::TrackLyrics(const CMidiTrack& track)
{
    const int32_t kind = HasWordsInPlainTexts(track.GetMidi()) ? meta::Text : meta::Lyric;
    std::vector<std::pair<const CMidiTrackEvent*, QString>> texts;
    for (const CMidiTrackEvent* event : track.CollectEvents()) {
        if (event->IsMeta(kind) && !IsKaraokeTag(*event, "@"))
            texts.emplace_back(event, DecodeLyric(static_cast<const CMidiMetaText*>(event)->GetString()));
    }
    std::vector<QString> words;
    std::transform(texts.begin(), texts.end(), std::back_inserter(words), [](const auto& sung) { return sung.second; });
    // Needs the texts of the whole track, so they are collected before the first syllable is made.
    const bool marksWords = HasBlanksBetweenWords(words);

    for (size_t index = 0; index < texts.size(); ++index) {
        const auto& [event, sung] = texts[index];
        // Comes before blank texts are skipped, so that they still count as events of the words
        // and get selected with them.
        events.insert(event);
        QString text = sung.simplified();
        if (text.size() > 1 && IsLineMark(text.back()))
            text.chop(1);
        if (text.isEmpty() && !sung.isEmpty()) // It only ends a line.
            continue;
        // The blank that stands in behind the last text lets that one end its word.
        const QString following = index + 1 < texts.size() ? texts[index + 1].second : QStringLiteral(" ");
        // Where blanks mark the words, "Hal" before "lo " is joined to it and "lo " ends the word.
        // Where they do not, a text ends a word unless it brings its own hyphen. An empty text
        // does so too, and is stored as "_".
        const bool endsWord = !marksWords || text.isEmpty() || sung.back().isSpace() || IsLineMark(sung.back()) ||
                              (!following.isEmpty() && following.front().isSpace());
        // "Hal-" loses its sign here and keeps it as the separator. A lone "-" stays a text.
        const bool hasHyphen = text.size() > 1 && text.endsWith(u'-');
        text.chop(hasHyphen ? 1 : 0);
        const char separator = hasHyphen || !endsWord ? LyricSyllable::Hyphen : LyricSyllable::EndOfWord;
        bars[event->GetMeasure()->GetSystem().GetIndex()].push_back(
            {{text.isEmpty() ? CString("_") : CString(text.trimmed()), separator}, event->GetTimeOffset(), 0});
    }
}

const std::vector<MidiLyricSyllable>& TrackLyrics::GetSyllables(int bar) const
{
    // Outlives the call, so that a reference can be returned for a bar without words, and nothing
    // is added to the map.
    static const std::vector<MidiLyricSyllable> none;
    const auto found = bars.find(bar);
    return found == bars.end() ? none : found->second;
}

std::vector<const CMidiMetaText*> FindKaraokeTags(const CMidi& midi)
{
    std::vector<const CMidiMetaText*> tags;
    // Where the words are lyrics, the loop gets an empty list and the result is empty.
    for (const CMidiTrack* track : HasWordsInPlainTexts(midi) ? midi.CollectTracks() : std::vector<CMidiTrack*>()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            if (IsKaraokeTag(*event, "@"))
                tags.push_back(static_cast<const CMidiMetaText*>(event));
        }
    }
    return tags;
}

void SelectWordsOfSelectedNotes(CMidiTrack& track)
{
    constexpr int32_t PartOfQuarter = 8; // words may stand so far beside their note
    // A division of 480 gives 60 ticks to either side.
    const int32_t reach = track.GetMidi().GetDivision() / PartOfQuarter;
    std::map<int32_t, bool> isSelected; // by the starts of the notes
    for (const auto& measure : track.GetMeasures()) {
        for (const CMidiNote* note : measure->CollectNotes()) {
            // The later pieces of a tied note begin no word, and notes that cannot be edited have
            // no say.
            if (note->GetPrevTiedNote() == nullptr && note->CanEdit(ValueMode::Original)) {
                // An entry that exists is kept, so one unselected note of a chord makes the whole
                // start false, whatever the order of the notes.
                bool& all = isSelected.emplace(note->GetOriginalAbsoluteTime(), true).first->second;
                all &= note->IsSelected();
            }
        }
    }
    const TrackLyrics words(track);
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        const int32_t time = event->GetOriginalAbsoluteTime();
        // The start before this one is the latest that is not beyond the reach. For a word at 1000
        // with a reach of 60 and notes at 950 and 1050, the one at 1050 decides.
        const auto behind = isSelected.upper_bound(time + reach);
        if (words.GetEvents().count(event) != 0 && behind != isSelected.begin() &&
            std::prev(behind)->first >= time - reach && std::prev(behind)->second)
            event->Select();
    }
}

void SelectWordsWithoutNotes(CMidiTrack& track, int32_t from, int32_t to)
{
    const auto& measures = track.GetMeasures();
    if (std::any_of(measures.begin(), measures.end(),
                    [](const auto& measure) { return !measure->CollectNotes().empty(); }))
        return;
    const TrackLyrics words(track);
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        const int32_t time = event->GetOriginalAbsoluteTime();
        // Both limits belong to the range.
        if (words.GetEvents().count(event) != 0 && time >= from && time <= to)
            event->Select();
    }
}

void TrackLyrics::AddVerse(const TrackLyrics& verse)
{
    const int firstLine = IsEmpty() ? 0 : verseCount;
    events.insert(verse.events.begin(), verse.events.end());
    for (const auto& [bar, more] : verse.bars) {
        std::vector<MidiLyricSyllable>& syllables = bars[bar];
        for (MidiLyricSyllable syllable : more) {
            syllable.line += firstLine;
            syllables.push_back(syllable);
        }
        // GetSyllables promises the order of times. A stable sort leaves the earlier verse in
        // front where two syllables begin together.
        std::stable_sort(syllables.begin(), syllables.end(),
                         [](const auto& a, const auto& b) { return a.offset < b.offset; });
    }
    verseCount = firstLine + verse.verseCount;
}

TrackLyrics::Meeting TrackLyrics::FindMeeting(const CMidiTrack& track) const
{
    Meeting meeting;
    for (const auto& measure : track.GetMeasures()) {
        // A set, so that a chord counts as one start.
        std::set<int32_t> notes;
        for (const CMidiNote* note : measure->CollectNotes()) {
            if (note->GetPrevTiedNote() == nullptr)
                notes.insert(note->GetTimeOffset());
        }
        meeting.notes += notes.size();
        // Goes by the measures of the given track, so syllables in bars that it lacks are not
        // counted.
        for (const MidiLyricSyllable& syllable : GetSyllables(measure->GetSystem().GetIndex())) {
            ++meeting.syllables;
            meeting.together += notes.count(syllable.offset);
        }
    }
    return meeting;
}

bool TrackLyrics::MeetNotesOf(const CMidiTrack& track) const
{
    const Meeting meeting = FindMeeting(track);
    // Without syllables the answer is no, although none of them misses a note.
    return meeting.syllables > 0 && meeting.together == meeting.syllables;
}

double TrackLyrics::GetFitTo(const CMidiTrack& track) const
{
    const Meeting meeting = FindMeeting(track);
    // With 10 notes and 8 syllables, 6 of which meet, 12 <= 8 fails and the fit is 12 / 18, about
    // 0.67. The first case also takes a track without syllables, which keeps 0 / 0 from arising.
    return 2 * meeting.together <= meeting.syllables
               ? 0
               : 2.0 * double(meeting.together) / double(meeting.notes + meeting.syllables);
}

} // namespace vx
