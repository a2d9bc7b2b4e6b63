#include "MIDI/Files/MidiFileWriter.h"

#include "Framework/IO/MirrorFile.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Files/FileChannels.h"
#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/Files/PlayedMetres.h"
#include "MIDI/JumpControls.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiIterators.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/PlayOrder.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <tuple>
#include <unordered_map>

namespace vx {

namespace {

/// The rounding of ticks may leave so much between two tied notes.
constexpr int32_t WidestTiedGap = 1;

struct TimedEvent
{
    int32_t time;
    int part;
    int playIndex;
    const CMidiTrackEvent* event; ///< Null when it turned out not to be needed.
    bool endsNote = false;        ///< The event is a note, and its end is meant.

    /// The note whose end this is; else null.
    const CMidiNote* GetEndedNote() const
    {
        if (endsNote || event->GetKind() != status::NoteOff)
            return endsNote ? static_cast<const CMidiNote*>(event) : nullptr;
        return AsNote(&static_cast<const CMidiDurationEndEvent*>(event)->GetStartEvent());
    }
};

/// What one track of the file holds.
struct TrackContents
{
    std::vector<TimedEvent> events;
    int32_t end = 0;
    CString name;                                        ///< When the track has one that no event states.
    std::vector<std::shared_ptr<CMidiTrackEvent>> added; ///< Those of the events that no measure owns.
};

/// While it lives, all measures are sorted by the times that are written.
class MeasureSorting
{
public:
    MeasureSorting(CMidi& midi, ValueMode mode) : midi(midi), mode(mode) { Sort(mode); }
    ~MeasureSorting() { Sort(ValueMode::Current); }
    MeasureSorting(const MeasureSorting&) = delete;
    MeasureSorting& operator=(const MeasureSorting&) = delete;

private:
    void Sort(ValueMode by) const
    {
        if (mode == ValueMode::Current)
            return;
        for (const CMidiTrack* track : midi.CollectTracks()) {
            for (const auto& measure : track->GetMeasures())
                measure->SortEventsInMode(by);
        }
    }

    CMidi& midi;
    const ValueMode mode;
};

// A jump or a repeated measure may lead away from the note that a tie goes to, or straight to it. So each tied note is
// given an end, which is taken back when its successor does follow; a successor that follows nothing is struck anew.
TrackContents CollectTrack(CMidiTrack& track, const std::shared_ptr<const PlayOrder>& order, ValueMode mode)
{
    TrackContents contents;
    std::unordered_map<const CMidiNote*, size_t> tiedEnds;
    const auto lastsUntil = [&](const auto& tied, int32_t time) {
        return contents.events[tied.second].time + WidestTiedGap >= time;
    };
    const auto continuesTie = [&](const CMidiNote& note, int32_t time) {
        auto found = tiedEnds.find(note.GetPrevTiedNote());
        if (note.GetPrevTiedNote() != nullptr && (found == tiedEnds.end() || !lastsUntil(*found, time)))
            found = std::find_if(tiedEnds.begin(), tiedEnds.end(), [&](const auto& tied) {
                return tied.first->IsTiedOverJumpTo(note) && lastsUntil(tied, time);
            });
        if (found == tiedEnds.end())
            return false;
        contents.events[found->second].event = nullptr;
        tiedEnds.erase(found);
        return true;
    };

    for (CMidiTrackIterator iterator(true, track, order); iterator.Next();) {
        CMidiTrackEvent* event = iterator.GetReference().event;
        if (event == nullptr || !event->CanEdit(mode))
            continue;
        const TimedEvent timed = {std::max(iterator.GetTime(mode), 0), track.GetPart().GetIndex(),
                                  iterator.GetPlayIndex(), event};
        const CMidiNote* note = AsNote(event);
        if (event->IsMeta(meta::EndOfTrack))
            contents.end = timed.time;
        else if (note == nullptr || !continuesTie(*note, timed.time)) {
            if (note != nullptr && note->IsAddedByMark())
                continue;
            contents.events.push_back(timed);
        }
        if (note != nullptr && note->GetEndEvent() == nullptr) {
            tiedEnds[note] = contents.events.size();
            contents.events.push_back({timed.time + note->GetDuration(mode), timed.part, timed.playIndex, note, true});
        }
    }
    if (track.GetNameEvent() == nullptr)
        contents.name = track.GetName();
    return contents;
}

/// The words of a score have events for the first verse alone. The file sings each pass with its own.
void SingVerses(TrackContents& contents, const CMidiTrack& track, const PlayOrder& order)
{
    std::vector<TimedEvent> sung;
    int32_t barStart = 0;
    for (int index = 0; index < order.GetCount(); ++index) {
        const CMidiSystem* bar = order.MidiSystemAt(index);
        if (bar == nullptr)
            continue;
        const CMidiMeasure& measure = bar->GetTrackMeasure(track)->GetSounding();
        for (const MidiLyricSyllable& one : measure.CollectLyrics(order, index)) {
            const auto event = std::make_shared<CMidiLyricText>(CMidiObject::NoId);
            event->SetString(CMidiLyricText::SyllableToText(one));
            contents.added.push_back(event);
            sung.push_back({barStart + one.offset, track.GetPart().GetIndex(), index, event.get()});
        }
        barStart += bar->GetDuration();
    }

    // Each syllable stands before its note.
    std::vector<TimedEvent> events;
    auto next = sung.begin();
    for (const TimedEvent& timed : contents.events) {
        const auto* firstVerse = dynamic_cast<const CMidiLyricText*>(timed.event);
        if (timed.event == nullptr || (firstVerse != nullptr && firstVerse->GetVerticalEvent() != nullptr))
            continue;
        const bool isStruck = timed.event->GetKind() == status::NoteOn && !timed.endsNote;
        for (; isStruck && next != sung.end() && next->time <= timed.time; ++next)
            events.push_back(*next);
        events.push_back(timed);
    }
    events.insert(events.end(), next, sung.end());
    contents.events = std::move(events);
}

/// Calls the function for each bar that follows another one than that before it, with the bar that the music left, and
/// with the moment at which it comes.
template <class Function>
void ForEachJump(const PlayOrder& order, Function function)
{
    int32_t barStart = 0;
    const CMidiSystem* previous = nullptr;
    for (int index = 0; index < order.GetCount(); ++index) {
        const CMidiSystem* bar = order.MidiSystemAt(index);
        if (bar == nullptr)
            continue;
        if (previous != nullptr && previous->GetNext() != bar)
            function(*previous, *bar, TimedEvent{barStart, bar->GetPart().GetIndex(), index, nullptr});
        barStart += bar->GetDuration();
        previous = bar;
    }
}

/// Whoever goes back to a bar plays in the key that was written before it, and with the sounds and controls of then.
void StateSettingsBehindJumps(TrackContents& contents, const CMidiTrack& track, const PlayOrder& order)
{
    const auto findKey = [&](int32_t before) {
        return static_cast<const CMidiMetaKeySignature*>(
            track.FindLastEventBefore(before, status::Meta, meta::KeySignature));
    };
    std::vector<TimedEvent> stated;
    ForEachJump(order, [&](const CMidiSystem& left, const CMidiSystem& entered, TimedEvent timed) {
        const auto state = [&](const CMidiTrackEvent* event) {
            timed.event = event;
            stated.push_back(timed);
        };
        const CMidiMetaKeySignature *former = findKey(left.GetEndTime()), *key = findKey(entered.GetStartTime() + 1);
        if (former != nullptr && key != nullptr && key->GetKey() != former->GetKey() &&
            key->GetAbsoluteTime() < entered.GetStartTime())
            state(key);
        for (const CMidiProgramChange* change : track.FindProgramsBehindJump(left, entered))
            state(change);
        for (const auto& event : MakeControlsBehindJump(track, left, entered)) {
            contents.added.push_back(event);
            state(event.get());
        }
    });
    contents.events.insert(contents.events.begin(), stated.begin(), stated.end());
}

/// Whoever goes back to a bar plays it in its tempo.
void StateTemposBehindJumps(TrackContents& conductor, const CMidi& midi, const PlayOrder& order)
{
    std::vector<TimedEvent>& events = conductor.events;
    ForEachJump(order, [&](const CMidiSystem& left, const CMidiSystem& entered, TimedEvent timed) {
        timed.event = midi.FindTempoBehindJump(left, entered);
        if (timed.event != nullptr)
            events.insert(events.begin(), timed);
    });
    std::stable_sort(events.begin(), events.end(), [](const TimedEvent& a, const TimedEvent& b) {
        return std::pair(a.time, a.playIndex) < std::pair(b.time, b.playIndex);
    });
}

/// Takes the metres that are played for those that are written.
void StatePlayedMetres(TrackContents& conductor, const PlayOrder& order, int32_t division)
{
    for (TimedEvent& timed : conductor.events)
        timed.event = timed.event->IsMeta(meta::TimeSignature) ? nullptr : timed.event;
    std::vector<TimedEvent> stated;
    for (const auto& [time, played] : ListPlayedMetres(order, division)) {
        const MidiMetre metre = played.WithClicksOnBeats();
        const auto event = std::make_shared<CMidiTimeSignature>(CMidiObject::NoId);
        conductor.added.push_back(event);
        event->SetData({static_cast<uint8_t>(metre.numerator), static_cast<uint8_t>(std::ilogb(metre.denominator)),
                        static_cast<uint8_t>(metre.clocks), static_cast<uint8_t>(metre.thirtySeconds)});
        stated.push_back({time, 0, 0, event.get()});
    }
    conductor.events.insert(conductor.events.begin(), stated.begin(), stated.end());
}

/// Some programs take the first of several tempos at one moment. Only the last one counts.
void DropOverruledTempos(TrackContents& conductor)
{
    TimedEvent* last = nullptr;
    for (TimedEvent& timed : conductor.events) {
        if (timed.event == nullptr || !timed.event->IsMeta(meta::Tempo))
            continue;
        if (last != nullptr && last->time == timed.time)
            last->event = nullptr;
        last = &timed;
    }
}

/// A mute and a solo leave the levels of the music alone, so there may be none that the file could turn down.
void TurnDownSilenced(TrackContents& contents, const CMidiTrack& track)
{
    for (const CMidiTrack::InstrumentUse& use : track.GetInstrumentUses()) {
        if (!use.instrument->IsSilenced())
            continue;
        const auto event = std::make_shared<CMidiControlEvent>(CMidiObject::NoId);
        event->SetInstrument(use.instrument);
        event->SetControl({controller::Volume, 0});
        contents.added.push_back(event);
        contents.events.push_back({0, track.GetPart().GetIndex(), 0, event.get()});
    }
}

/// A level of the mixer stands in the music as an event of the first bar. But that bar may have been deleted or moved
/// on, and a level that came with a file never had one. Then the instrument alone keeps it. Players begin with the
/// levels of an untouched instrument, so those need no event.
void StateStartLevels(TrackContents& contents, const CMidiTrack& track)
{
    const CMidiInstrument untouched;
    std::vector<TimedEvent> stated;
    const auto state = [&](CMidiInstrument& instrument, int32_t number, int32_t level, int32_t usual) {
        const auto setsIt = [&](const TimedEvent& timed) {
            return timed.time == 0 && timed.event != nullptr && timed.event->Is(status::ControlChange, number) &&
                   timed.event->GetInstrument() == &instrument;
        };
        if (level == usual || std::any_of(contents.events.begin(), contents.events.end(), setsIt))
            return;
        const auto event = std::make_shared<CMidiControlEvent>(CMidiObject::NoId);
        event->SetInstrument(&instrument);
        event->ReadData(number, level);
        contents.added.push_back(event);
        stated.push_back({0, track.GetPart().GetIndex(), 0, event.get()});
    };
    for (const CMidiTrack::InstrumentUse& use : track.GetInstrumentUses()) {
        state(*use.instrument, controller::Volume, use.instrument->GetOwnVolume(), untouched.GetOwnVolume());
        state(*use.instrument, controller::Pan, use.instrument->GetOwnPan(), untouched.GetOwnPan());
    }
    contents.events.insert(contents.events.begin(), stated.begin(), stated.end());
}

/// The parts of a score share the tempos of the first one, and all its tracks end together.
std::vector<TrackContents> CollectTracks(const CMidi& midi, ValueMode mode)
{
    const bool isScore = midi.GetScore() != nullptr;
    std::vector<TrackContents> tracks;
    int32_t endOfScore = 0;
    for (const auto& part : midi.GetParts()) {
        const std::shared_ptr<const PlayOrder> order = part->CreatePlayOrder(false);
        if (order != nullptr)
            endOfScore = std::max(endOfScore, order->TotalTicks());
        for (const auto& track : part->GetTracks()) {
            if (!isScore || !track->IsSpecial() || part->GetIndex() == 0)
                tracks.push_back(CollectTrack(*track, order, mode));
            if (isScore && !track->IsSpecial()) {
                StateStartLevels(tracks.back(), *track);
                TurnDownSilenced(tracks.back(), *track);
                if (order != nullptr) {
                    SingVerses(tracks.back(), *track, *order);
                    StateSettingsBehindJumps(tracks.back(), *track, *order);
                }
            }
            if (track->IsSpecial() && part->GetIndex() == 0 && order != nullptr) {
                StateTemposBehindJumps(tracks.back(), midi, *order);
                StatePlayedMetres(tracks.back(), *order, midi.GetDivision());
                DropOverruledTempos(tracks.back());
            }
        }
    }
    if (isScore) {
        for (TrackContents& track : tracks)
            track.end = endOfScore;
    }
    return tracks;
}

TrackContents Merge(const std::vector<TrackContents>& tracks)
{
    TrackContents merged;
    for (const TrackContents& track : tracks) {
        merged.events.insert(merged.events.end(), track.events.begin(), track.events.end());
        merged.added.insert(merged.added.end(), track.added.begin(), track.added.end());
        merged.end = std::max(merged.end, track.end);
    }
    return merged;
}

/// A key is let go before it is struck again, also by another track.
void SortByTime(std::vector<TimedEvent>& events, ValueMode mode)
{
    events.erase(std::remove_if(events.begin(), events.end(), [](const auto& timed) { return timed.event == nullptr; }),
                 events.end());
    const auto placeOf = [mode](const TimedEvent& timed) {
        const CMidiNote* ended = timed.GetEndedNote();
        const bool comesLater = ended == nullptr || ended->GetDuration(mode) <= 0;
        return std::tuple(timed.time, comesLater, timed.part, timed.playIndex);
    };
    std::stable_sort(events.begin(), events.end(),
                     [&](const TimedEvent& a, const TimedEvent& b) { return placeOf(a) < placeOf(b); });
}

/// Two voices may have the same key. It stays down until both have left it, as when the music is played live. The
/// events must be sorted, and have to be again.
void HoldSharedKeys(std::vector<TimedEvent>& events)
{
    struct Key
    {
        int voices = 0;
        std::vector<TimedEvent*> ends; ///< of those that have left it
    };
    std::map<std::pair<uint32_t, int32_t>, Key> keys; // of each channel
    for (TimedEvent& timed : events) {
        const CMidiNote* ended = timed.GetEndedNote();
        const auto* note = ended != nullptr ? ended : dynamic_cast<const CMidiNote*>(timed.event);
        if (note == nullptr)
            continue;
        Key& key = keys[{note->GetStatus(), note->GetSoundingKey(note->GetPitch())}];
        key.voices += ended != nullptr ? -1 : 1;
        if (ended != nullptr)
            key.ends.push_back(&timed);
        if (key.voices > 0)
            continue;
        for (TimedEvent* end : key.ends)
            end->time = timed.time;
        key.ends.clear();
    }
}

void WriteTrack(CMidiFileBuffer& file, TrackContents& track, ValueMode mode)
{
    SortByTime(track.events, mode);
    const size_t chunk = file.BeginChunk("MTrk");
    if (!track.name.IsEmpty()) {
        CMidiTrackNameText name(CMidiObject::NoId);
        name.SetString(track.name);
        file.WriteVarLen(0);
        name.WriteEvent(file, mode);
    }
    int32_t now = 0;
    for (const TimedEvent& timed : track.events) {
        file.WriteVarLen(timed.time - std::exchange(now, timed.time));
        if (timed.endsNote)
            static_cast<const CMidiNote*>(timed.event)->WriteEndEvent(file, mode);
        else
            timed.event->WriteEvent(file, mode);
    }
    file.WriteVarLen(std::max(track.end - now, 0));
    CMidiMetaEOT(CMidiObject::NoId).WriteEvent(file, mode);
    file.EndChunk(chunk);
}

MidiBytes WriteTracks(std::vector<TrackContents> tracks, int format, int32_t division, ValueMode mode)
{
    CMidiFileBuffer file;
    const size_t header = file.BeginChunk("MThd");
    file.WriteNumber(format == 0 ? 0 : 1, 2);
    file.WriteNumber(static_cast<uint32_t>(tracks.size()), 2);
    file.WriteNumber(division, 2);
    file.EndChunk(header);
    for (TrackContents& track : tracks)
        WriteTrack(file, track, mode);
    return file.TakeBytes();
}

const CMidiInstrument* GetPlayer(const CMidiTrackEvent& event)
{
    const auto* end = dynamic_cast<const CMidiDurationEndEvent*>(&event);
    return end != nullptr ? end->GetStartEvent().GetInstrument() : event.GetInstrument();
}

bool IsSilencedNote(const TimedEvent& timed)
{
    const bool isNote = timed.GetEndedNote() != nullptr || dynamic_cast<const CMidiNote*>(timed.event) != nullptr;
    const CMidiInstrument* player = isNote ? GetPlayer(*timed.event) : nullptr;
    return player != nullptr && player->IsSilenced();
}

/// Ornaments and slurs make and break ties, so the written notes are found only while no mark is played.
class WithoutMarks
{
public:
    explicit WithoutMarks(CMidi& midi) : midi(midi)
    {
        for (const auto& part : midi.GetParts()) {
            for (const auto& track : part->GetTracks()) {
                for (const auto& measure : track->GetMeasures()) {
                    if (!measure->GetGroups().empty())
                        marked.push_back(measure.get());
                }
            }
        }
        Render(false);
    }
    ~WithoutMarks() { Render(true); }
    WithoutMarks(const WithoutMarks&) = delete;
    WithoutMarks& operator=(const WithoutMarks&) = delete;

private:
    void Render(bool withMarks)
    {
        midi.playsMarks = withMarks;
        for (CMidiMeasure* measure : marked)
            measure->RegisterChange();
        midi.FlushChanges();
    }

    CMidi& midi;
    std::vector<CMidiMeasure*> marked;
};

} // namespace

MidiBytes CMidiFileWriter::WriteBytes(const MidiFileOptions& options)
{
    midi.FlushChangesAfterLayout();

    const ValueMode mode = options.notated ? ValueMode::Original : ValueMode::Current;
    std::optional<WithoutMarks> asWritten;
    if (options.notated)
        asWritten.emplace(midi);
    const FileChannels channels(midi.GetInstrumentList());
    const MeasureSorting sorting(midi, mode);
    std::vector<TrackContents> tracks = CollectTracks(midi, mode);
    if (midi.GetScore() != nullptr && !options.notated) {
        for (TrackContents& track : tracks) {
            SortByTime(track.events, mode);
            HoldSharedKeys(track.events);
        }
    }
    if (options.format == 0)
        tracks = {Merge(tracks)};
    return WriteTracks(std::move(tracks), options.format, midi.GetDivision(), mode);
}

// Every file gets the tempos, and they all end together.
std::vector<MidiBytes> CMidiFileWriter::WritePorts()
{
    midi.FlushChangesAfterLayout();
    const FileChannels channels(midi.GetInstrumentList(), FileChannels::MostPorts);
    TrackContents all = Merge(CollectTracks(midi, ValueMode::Current));
    for (const TimedEvent& timed : all.events)
        all.end = std::max(all.end, timed.time);

    std::vector<MidiBytes> files;
    for (int port = 0; port < channels.GetUsedPortCount(); ++port) {
        TrackContents own = {{}, all.end, {}, {}};
        std::copy_if(all.events.begin(), all.events.end(), std::back_inserter(own.events), [&](const auto& timed) {
            return timed.event != nullptr && !IsSilencedNote(timed) &&
                   (timed.event->IsMeta(meta::Tempo) || channels.GetPort(GetPlayer(*timed.event)) == port);
        });
        SortByTime(own.events, ValueMode::Current);
        HoldSharedKeys(own.events);
        files.push_back(WriteTracks({std::move(own)}, 0, midi.GetDivision(), ValueMode::Current));
    }
    return files;
}

void CMidiFileWriter::WriteFile(const CString& path, const MidiFileOptions& options)
{
    const MidiBytes bytes = WriteBytes(options);
    CMirrorFile::Replace(path, bytes.data(), bytes.size());
}

} // namespace vx
