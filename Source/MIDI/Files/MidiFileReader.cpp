// A file is read in two passes. The first merges its tracks in time order into a list of events, pairs the notes and
// works out where the barlines fall. Only then does the second make bars and put the events into them.

#include "MIDI/Files/MidiFileReader.h"

#include "Framework/Core/StringTable.h"
#include "Framework/IO/File.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <QFile>

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <map>
#include <optional>
#include <queue>
#include <set>

namespace vx {

namespace {

constexpr TextId WrongTrackHeader = 310;
constexpr TextId WrongStatusByte = 311;
constexpr TextId UnexpectedEnd = 312;
constexpr TextId CannotOpen = 313;
constexpr TextId AtPosition = 315;
constexpr TextId TrackDropped = 316;
constexpr TextId NoSuchFile = 24668;
constexpr TextId NotMidi = 24674;

constexpr size_t ChunkHeadSize = 8;
constexpr uint32_t LeastHeaderLength = 6;
constexpr int32_t UnstatedOffVelocity = 64;

// A few bytes can describe a very long silence or a very long note. These keep the memory within bounds.
constexpr int MostMeasures = 2000000;
constexpr int64_t MostTiedPieces = 1000000;

struct ReadError
{
    TextId text;
};

/// Where the barlines of a part fall. Times come in ascending order.
class TimeLine
{
public:
    struct Stretch
    {
        int32_t start;
        int firstBar;
        MidiMetre metre;
    };

    explicit TimeLine(int32_t division) : division(division) {}

    const std::vector<Stretch>& GetStretches() const { return stretches; }

    int64_t BarAt(int64_t time) const
    {
        const Stretch& stretch = StretchAt(time);
        return stretch.firstBar + (time - stretch.start) / stretch.metre.GetBarTicks(division);
    }

    /// Begins a metre at the barline nearest to the time, and returns the time of that.
    int32_t SetMetre(int32_t time, const MidiMetre& metre)
    {
        const Stretch before = StretchAt(time);
        const int32_t length = before.metre.GetBarTicks(division);
        const int32_t offset = time - before.start;
        const int bars = offset / length + (offset % length > length / 2 ? 1 : 0);
        while (!stretches.empty() && stretches.back().firstBar >= before.firstBar + bars)
            stretches.pop_back();
        return stretches.emplace_back(Stretch{before.start + bars * length, before.firstBar + bars, metre}).start;
    }

private:
    const Stretch& StretchAt(int64_t time) const
    {
        return *std::find_if(stretches.rbegin(), stretches.rend(),
                             [&](const Stretch& own) { return own.start <= time; });
    }

    int32_t division;
    std::vector<Stretch> stretches = {{0, 0, {}}};
};

struct TrackState
{
    CMidiTrack* track;
    size_t position;
    size_t end;
    int64_t nextTime = 0;
    int32_t time = 0; ///< Of the event that was read last.
    int runningStatus = 0;
    int channel = -1;          ///< Of its last channel event or channel prefix.
    std::vector<size_t> notes; ///< All that it has begun, by their places in the list of events.
    bool isCut = false;        ///< The file ends before the track should.
};

struct ReadEvent
{
    std::unique_ptr<CMidiTrackEvent> event; ///< Null when a later one has taken its meaning over.
    CMidiTrack* track;
    int32_t time;
    int firstBar = 0; ///< Of a note.
    bool isSounding = false;
};

struct ChannelState
{
    CMidiInstrument* instrument = nullptr;
    bool hasProgram = false; ///< The instrument has got a program, or has played without one.
    std::array<std::deque<size_t>, KeyCount> soundingNotes;            ///< The oldest is the first.
    std::array<size_t, controller::FirstLowByte> lastControllers = {}; ///< One behind their places; 0 for none.
};

class FileParser
{
public:
    FileParser(CMidi& midi, CMidiFileBuffer& file) : midi(midi), file(file) {}

    void Read()
    {
        SkipWrapper();
        const int trackCount = ReadHeader();
        FindTracks(trackCount);
        MergeTracks();
        PlaceEvents();
    }

    /// Where in the file a track was last cut short, if one was.
    std::optional<size_t> GetDropPosition() const { return dropPosition; }

private:
    void SkipWrapper();
    int ReadHeader();
    void FindTracks(int count);
    void MergeTracks();
    void PlaceEvents();

    bool ReadDelta(TrackState& state);
    bool ReadNextEvent(TrackState& state);
    void ReadChannelEvent(TrackState& state, int statusByte);
    bool ReadMetaEvent(TrackState& state);
    void ReadSysExEvent(TrackState& state, int statusByte);
    void ReadMetre(TrackState& state, const MidiBytes& body);
    void BindInstrumentName(TrackState& state, CMidiMetaText& name);

    bool TakeLowByte(const TrackState& state, ChannelState& channel, int32_t number, int32_t value);
    void EndOldestNote(const TrackState& state, std::deque<size_t>& sounding, int32_t velocity);
    void EndNote(ReadEvent& note, int32_t time, int32_t velocity);
    void EndTrack(TrackState& state);

    CMidiInstrument& GetChannelInstrument(int channel);
    TimeLine& TimeLineOf(const CMidiTrack& track) { return timeLines[track.GetPart().GetIndex()]; }
    void Add(const TrackState& state, std::unique_ptr<CMidiTrackEvent> event);

    CMidi& midi;
    CMidiFileBuffer& file;
    int format = 1;
    int32_t fixedTempo = 0; ///< See Division.
    int barLimit = MostBars;
    int64_t tiedPieces = 0;
    std::optional<size_t> dropPosition;
    std::vector<TrackState> tracks;
    std::vector<TimeLine> timeLines;
    std::vector<ChannelState> channels{ChannelCount};
    std::set<const CMidiInstrument*> namedInstruments;
    std::vector<ReadEvent> events;
};

// The frame of the file

void FileParser::SkipWrapper()
{
    if (file.ReadChunkId() != "RIFF")
        return file.SetPosition(0);
    file.ReadUInt32LE();
    if (file.GetRemaining() < 4 || file.ReadChunkId() != "RMID")
        throw ReadError{CannotOpen};
    while (file.GetRemaining() >= ChunkHeadSize) {
        const bool holdsMusic = file.ReadChunkId() == "data";
        const size_t size = file.ReadUInt32LE();
        if (holdsMusic)
            return;
        file.SetPosition(file.GetPosition() + size + size % 2);
    }
    throw ReadError{CannotOpen};
}

/// A division may count frames of a film. Such a file has real times, and its tempos mean nothing.
struct Division
{
    int32_t ticksPerQuarter;
    int32_t microsecondsPerQuarter = 0; ///< About half a second; 0 where the file's tempos count.
};

Division DecodeDivision(uint32_t division)
{
    if ((division & 0x8000) == 0)
        return {static_cast<int32_t>(division)};
    constexpr int DropFrames = 29; // stands for 30000 / 1001
    const int frames = -static_cast<int8_t>(division >> 8);
    const double framesPerSecond = frames == DropFrames ? 30000.0 / 1001 : frames;
    const double ticksPerSecond = framesPerSecond * (division & 0xFF);
    const auto ticksPerQuarter = static_cast<int32_t>(std::lround(ticksPerSecond / 2));
    return {ticksPerQuarter, static_cast<int32_t>(std::lround(ticksPerQuarter * 1e6 / std::max(ticksPerSecond, 1.0)))};
}

/// Returns the number of tracks.
int FileParser::ReadHeader()
{
    if (file.GetRemaining() < ChunkHeadSize + LeastHeaderLength || file.ReadChunkId() != "MThd")
        throw ReadError{NotMidi};
    const uint32_t length = file.ReadNumber(4);
    const size_t start = file.GetPosition();
    format = static_cast<int>(file.ReadNumber(2));
    const auto trackCount = static_cast<int>(file.ReadNumber(2));
    const Division division = DecodeDivision(file.ReadNumber(2));
    if (length < LeastHeaderLength || division.ticksPerQuarter == 0)
        throw ReadError{NotMidi};
    file.SetPosition(start + length);
    midi.ApplyDivision(division.ticksPerQuarter);
    fixedTempo = division.microsecondsPerQuarter;
    midi.SetFileFormat(format == 0 ? 0 : 1);
    barLimit = std::min(MostBars, MostMeasures / std::max(trackCount, 1));
    return trackCount;
}

void FileParser::FindTracks(int count)
{
    const auto isPrintable = [](char character) { return character >= ' ' && character <= '~'; };
    while (static_cast<int>(tracks.size()) < count) {
        if (file.GetRemaining() < ChunkHeadSize)
            throw ReadError{WrongTrackHeader};
        const std::string_view id = file.ReadChunkId();
        if (!std::all_of(id.begin(), id.end(), isPrintable))
            throw ReadError{WrongTrackHeader};
        const size_t length = file.ReadNumber(4);
        const size_t start = file.GetPosition();
        file.SetPosition(start + length);
        if (id != "MTrk")
            continue;

        CMidiTrack* track = nullptr;
        if (tracks.empty() || format >= 2) {
            track = &midi.CreatePart(midi.GetPartCount()).GetFirstTrack();
            timeLines.emplace_back(midi.GetDivision());
        }
        else {
            track = &midi.GetPart(0)->AppendTrack();
        }
        tracks.push_back({track, start, file.GetPosition(), 0, 0, 0, -1, {}, file.GetPosition() < start + length});
        if (fixedTempo != 0 && fixedTempo != CMidiTempo::DefaultMicroseconds && track->IsSpecial())
            Add(tracks.back(), std::make_unique<CMidiTempo>(midi.NextObjectId(), fixedTempo));
    }
}

// A track goes on as long as its next event is not later than that of any other.
void FileParser::MergeTracks()
{
    using Waiting = std::tuple<int64_t, int64_t, TrackState*>; // the time, then the turn among equal times
    std::priority_queue<Waiting, std::vector<Waiting>, std::greater<>> waiting;
    for (TrackState& state : tracks) {
        file.SetPosition(state.position);
        if (ReadDelta(state))
            waiting.emplace(state.nextTime, &state - tracks.data(), &state);
    }
    for (int64_t turn = -1; !waiting.empty(); --turn) {
        TrackState& state = *std::get<TrackState*>(waiting.top());
        waiting.pop();
        file.SetPosition(state.position);
        const bool goesOn = ReadNextEvent(state);
        if (goesOn && ReadDelta(state))
            waiting.emplace(state.nextTime, turn, &state);
        else if (goesOn && state.isCut) // A wrong length is no harm where the track has its end.
            throw ReadError{UnexpectedEnd};
        else
            EndTrack(state);
    }
}

// Events

/// Returns false at the end of the track.
bool FileParser::ReadDelta(TrackState& state)
{
    if (file.GetPosition() >= state.end)
        return false;
    state.nextTime += file.ReadVarLen();
    state.position = file.GetPosition();
    return state.position < state.end;
}

/// Returns false when the track ends with it.
bool FileParser::ReadNextEvent(TrackState& state)
{
    // One bar is kept in reserve, for a time signature that belongs to the next barline.
    if (state.nextTime > MostTicks - MostTicks / 8 || TimeLineOf(*state.track).BarAt(state.nextTime) >= barLimit - 1) {
        dropPosition = file.GetPosition();
        return false;
    }
    state.time = static_cast<int32_t>(state.nextTime);
    const int statusByte = file.PeekByte() >= status::NoteOff ? file.ReadByte() : state.runningStatus;
    if (statusByte == status::Meta)
        return ReadMetaEvent(state);
    if (statusByte == status::SysEx || statusByte == status::SysCommon)
        ReadSysExEvent(state, statusByte);
    else if (statusByte >= status::NoteOff && statusByte < status::SysEx)
        ReadChannelEvent(state, statusByte);
    else
        throw ReadError{WrongStatusByte};
    return true;
}

void FileParser::Add(const TrackState& state, std::unique_ptr<CMidiTrackEvent> event)
{
    events.push_back({std::move(event), state.track, state.time});
}

CMidiInstrument& FileParser::GetChannelInstrument(int channel)
{
    CMidiInstrument*& instrument = channels[channel].instrument;
    if (instrument == nullptr)
        instrument = &midi.GetInstrumentList().NewChannelInstrument(channel);
    return *instrument;
}

void FileParser::ReadChannelEvent(TrackState& state, int statusByte)
{
    state.runningStatus = statusByte;
    state.channel = statusByte % ChannelCount;
    ChannelState& channel = channels[state.channel];
    const int32_t kind = statusByte - state.channel;
    const int32_t first = ClampMidiData(file.ReadByte());
    const int32_t second =
        kind == status::ProgramChange || kind == status::ChannelPressure ? 0 : ClampMidiData(file.ReadByte());

    if (kind == status::NoteOff || (kind == status::NoteOn && second == 0))
        return EndOldestNote(state, channel.soundingNotes[first],
                             kind == status::NoteOff ? second : UnstatedOffVelocity);
    if (kind == status::ControlChange && TakeLowByte(state, channel, first, second))
        return;

    std::unique_ptr<CMidiTrackEvent> event = CreateMidiTrackEvent(midi.NextObjectId(), kind, 0);
    static_cast<CMidiEvent&>(*event).ReadData(first, second);
    if (kind == status::ProgramChange) {
        if (channel.hasProgram && channel.instrument->GetProgram() != first)
            channel.instrument = nullptr;
        GetChannelInstrument(state.channel).SetProgramValue(static_cast<uint8_t>(first));
        static_cast<CMidiProgramChange&>(*event).SetFollowsInstrument(true);
    }
    event->SetInstrument(&GetChannelInstrument(state.channel));
    channel.hasProgram |= kind == status::ProgramChange || kind == status::NoteOn;
    Add(state, std::move(event));

    if (kind == status::NoteOn) {
        events.back().isSounding = true;
        events.back().firstBar = static_cast<int>(TimeLineOf(*state.track).BarAt(state.time));
        channel.soundingNotes[first].push_back(events.size() - 1);
        state.notes.push_back(events.size() - 1);
    }
    else if (kind == status::ControlChange && first < controller::FirstLowByte) {
        channel.lastControllers[first] = events.size();
    }
}

/// Returns whether the controller is the low byte of one that its track has just set, and has gone into that.
bool FileParser::TakeLowByte(const TrackState& state, ChannelState& channel, int32_t number, int32_t value)
{
    if (number < controller::FirstLowByte || number >= 2 * controller::FirstLowByte)
        return false;
    const size_t behind = std::exchange(channel.lastControllers[number - controller::FirstLowByte], 0);
    if (behind == 0 || events[behind - 1].time != state.time || events[behind - 1].track != state.track)
        return false;
    static_cast<CMidiControlEvent&>(*events[behind - 1].event).SetLowBits(value);
    return true;
}

// Many programs begin a repeated note before they end the one before it, in the same tick or played legato. Tracks that
// share a channel end their own notes first. A note of another part is never meant.
void FileParser::EndOldestNote(const TrackState& state, std::deque<size_t>& sounding, int32_t velocity)
{
    constexpr ptrdiff_t MostSearched = 256; // keeps a file of nothing but note-ons from taking its square in time
    while (!sounding.empty() && !events[sounding.front()].isSounding)
        sounding.pop_front();
    const auto last = sounding.begin() + std::min(MostSearched, static_cast<ptrdiff_t>(sounding.size()));
    auto found = std::find_if(sounding.begin(), last, [&](size_t note) {
        return events[note].isSounding && events[note].track == state.track;
    });
    if (found == last && format < 2)
        found = sounding.begin();
    if (found == last)
        return;
    EndNote(events[*found], state.time, velocity);
    sounding.erase(found);
}

void FileParser::EndNote(ReadEvent& read, int32_t time, int32_t velocity)
{
    CMidiNote& note = *AsNote(read.event.get());
    note.SetDurations(time - read.time, time - read.time);
    note.SetOffVelocities(velocity, velocity, false);
    read.isSounding = false;
    tiedPieces += TimeLineOf(*read.track).BarAt(time) - read.firstBar;
    if (tiedPieces > MostTiedPieces)
        throw ReadError{TrackDropped};
}

/// Notes without an end last until that of the track, and those that begin there a quarter, to be heard at all.
void FileParser::EndTrack(TrackState& state)
{
    const auto isLast = [&](size_t note) { return events[note].isSounding && events[note].time == state.time; };
    if (std::any_of(state.notes.begin(), state.notes.end(), isLast) &&
        TimeLineOf(*state.track).BarAt(int64_t{state.time} + midi.GetDivision()) < barLimit)
        state.time += midi.GetDivision();
    for (const size_t note : state.notes) {
        if (events[note].isSounding)
            EndNote(events[note], state.time, AsNote(events[note].event.get())->GetVelocity());
    }
}

bool FileParser::ReadMetaEvent(TrackState& state)
{
    const int32_t type = file.ReadByte();
    MidiBytes body = file.ReadBytes(file.ReadVarLen());
    if (type == meta::EndOfTrack)
        return false;
    if (type == meta::TimeSignature) {
        ReadMetre(state, body);
        return true;
    }

    if (type == meta::Tempo && fixedTempo != 0)
        return true;

    std::unique_ptr<CMidiTrackEvent> event = CreateMidiTrackEvent(midi.NextObjectId(), status::Meta, type);
    if (!body.empty() && !static_cast<CMidiDataEvent&>(*event).SetData(std::move(body)))
        throw ReadError{CannotOpen};
    if (type == meta::ChannelPrefix)
        state.channel = static_cast<CMidiMetaNumber&>(*event).GetValue();
    if (type == meta::InstrumentName)
        BindInstrumentName(state, static_cast<CMidiMetaText&>(*event));
    Add(state, std::move(event));
    return true;
}

void FileParser::ReadSysExEvent(TrackState& state, int statusByte)
{
    MidiBytes body = file.ReadBytes(file.ReadVarLen());
    if (statusByte == status::SysCommon && body.empty())
        return; // it sends nothing
    std::unique_ptr<CMidiTrackEvent> event = CreateMidiTrackEvent(midi.NextObjectId(), statusByte, 0);
    static_cast<CMidiDataEvent&>(*event).SetData(std::move(body));
    Add(state, std::move(event));
}

// A metre that no bar can have is passed over, and the one in force stays.
void FileParser::ReadMetre(TrackState& state, const MidiBytes& body)
{
    if (!body.empty() && body.size() < CMidiTimeSignature::BodySize)
        throw ReadError{CannotOpen};
    MidiMetre metre;
    if (!CMidiTimeSignature::DecodeMetre(body, metre))
        return;
    TimeLine& timeLine = TimeLineOf(*state.track);
    const int32_t barline = timeLine.SetMetre(state.time, metre);
    if (timeLine.BarAt(state.time) >= barLimit)
        throw ReadError{TrackDropped};
    Add(state, std::make_unique<CMidiTimeSignature>(midi.NextObjectId()));
    events.back().time = barline;
}

// An instrument has one name. A second one for the same instrument stays a plain text.
void FileParser::BindInstrumentName(TrackState& state, CMidiMetaText& name)
{
    if (state.channel < 0 || state.channel >= ChannelCount)
        return;
    CMidiInstrument& instrument = GetChannelInstrument(state.channel);
    if (!namedInstruments.insert(&instrument).second && instrument.GetName() != name.GetString())
        return;
    instrument.SetName(name.GetString());
    name.SetInstrument(&instrument);

    // A bound name writes its own channel prefix.
    ReadEvent* previous = events.empty() ? nullptr : &events.back();
    if (previous != nullptr && previous->track == state.track && previous->time == state.time &&
        previous->event->IsMeta(meta::ChannelPrefix))
        previous->event = nullptr;
}

// The second pass

void FileParser::PlaceEvents()
{
    for (const auto& part : midi.GetParts()) {
        for (const TimeLine::Stretch& stretch : timeLines[part->GetIndex()].GetStretches()) {
            while (part->GetSystemCount() <= stretch.firstBar)
                part->AppendSystem();
            part->GetLastSystem()->StoreMetre(stretch.metre);
        }
    }
    for (ReadEvent& read : events) {
        if (read.event != nullptr)
            read.track->AddEventAt(std::move(read.event), read.time);
    }
    // The special track may have got tempos of the others.
    for (const TrackState& state : tracks) {
        const CMidiTrackEvent* last = state.track->GetPreviousEvent(nullptr);
        state.track->SetEndOfTrackAt(std::max(state.time, last == nullptr ? 0 : last->GetAbsoluteTime()));
    }
}

void Empty(CMidi& midi)
{
    midi.RemoveAllParts();
    for (const auto& instrument : std::vector(midi.GetInstrumentList().GetInstruments())) {
        if (instrument->GetStaff() == nullptr)
            instrument->LeaveList();
    }
}

} // namespace

bool CMidiFileReader::ReadFile(CMidi& midi)
{
    QFile file;
    if (!OpenForReading(file, path)) {
        Empty(midi);
        error = NoSuchFile;
        errorPosition = 0;
        return false;
    }
    const QByteArray contents = file.readAll();
    return ReadBytes(midi, {contents.begin(), contents.end()});
}

bool CMidiFileReader::ReadBytes(CMidi& midi, MidiBytes bytes)
{
    CMidiFileBuffer file(std::move(bytes));
    Empty(midi);
    try {
        FileParser parser(midi, file);
        parser.Read();
        error = parser.GetDropPosition() ? TrackDropped : 0;
        errorPosition = parser.GetDropPosition().value_or(0);
        midi.FlushChanges();
        return true;
    }
    catch (const ReadError& failure) {
        error = failure.text;
    }
    catch (const CMidiFileBuffer::UnexpectedEnd&) {
        error = UnexpectedEnd;
    }
    errorPosition = file.GetPosition();
    Empty(midi);
    return false;
}

CString CMidiFileReader::GetErrorMessage() const
{
    CString position;
    position.FormatById(AtPosition, static_cast<unsigned>(errorPosition));
    return StringTableText(error != 0 ? error : CannotOpen) + position;
}

} // namespace vx
