#include "MIDI/Transcription/TrackConverter.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ProgressRange.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcription/ChordVoiceAllocator.h"
#include "MIDI/Transcription/MeasureNotator.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <bitset>
#include <utility>

namespace vx {

namespace {

constexpr TextId DrumsText = 63037;

// Average keys of a measure
constexpr double LowestOfFirstTreble = 60;
constexpr double LowestOfTreble = 50;
constexpr double TooHighForBass = 70;

/// A beam of a single voice lies on the side that its notes ask for together.
void TurnBeams(CEditTransaction& transaction, const CMeasure& measure)
{
    for (const CDurationChunk* chunk = nullptr; (chunk = measure.GetNextReadingChunk(chunk)) != nullptr;) {
        if (!chunk->IsBeamStart())
            continue;
        CBeamChunkData& beam = *chunk->GetBeam();
        int32_t highest = 0;
        int32_t lowest = INT32_MAX;
        for (const CDurationChunk* stem : beam.GetStems()) {
            highest = std::max(highest, stem->GetTopNotePosition());
            lowest = std::min(lowest, stem->GetBottomNotePosition());
        }
        if ((highest + lowest >= 2 * NotePositionAt(4)) != beam.IsStemDown()) {
            beam.FlipWithUndo(transaction);
            beam.FitToStems(transaction);
        }
    }
}

/// The instrument of the first note on the track's channel: programs may change before it is heard.
const CMidiInstrument* FindFirstPlayer(const CMidiTrack& track)
{
    const CMidiInstrument* own = track.GetInstrument();
    const CMidiTrackEvent* note = own == nullptr ? nullptr : track.FindNextEvent(nullptr, status::NoteOn);
    while (note != nullptr && (note->GetInstrument() == nullptr || !note->GetInstrument()->SameOutput(*own)))
        note = track.FindNextEvent(note, status::NoteOn);
    return note != nullptr ? note->GetInstrument() : own;
}

/// Returns an empty name for a track that plays nothing.
CString GetNameOfSound(const CMidiTrack& track)
{
    const CMidiInstrument* player = FindFirstPlayer(track);
    if (player == nullptr)
        return {};
    return player->GetChannel() == DrumChannel ? StringTableText(DrumsText)
                                               : GetInstrumentName(player->GetProgram(), GeneralMidiNames);
}

/// Several nameless tracks with the same sound are numbered.
CString MakeNameForNameless(const CMidiTrack& track)
{
    const CString sound = GetNameOfSound(track);
    int count = 0;
    int number = 0;
    for (const auto& other : track.GetPart().GetTracks()) {
        if (other->IsSpecial() || !other->GetName().IsEmpty() || GetNameOfSound(*other) != sound)
            continue;
        ++count;
        if (other.get() == &track)
            number = count;
    }
    return count < 2 ? sound : CString(QStringLiteral("%1 %2").arg(sound.ToQString()).arg(number));
}

class TrackConverter
{
public:
    TrackConverter(CMidiTrack& track, const TrackLyrics& lyrics, CStaff& staff, CEditTransaction& transaction)
        : track(track), lyrics(lyrics), staff(staff), transaction(transaction)
    {}

    bool Run(int highestVoice, CProgressInterface& progress)
    {
        const ProgressRange range(progress, std::max(track.GetMeasureCount(), 1));
        ChooseInstrument();
        if (isDrum)
            ArrangeDrums();
        else
            ChooseClefs();
        AssignVoices(track, highestVoice);
        for (const auto& source : track.GetMeasures()) {
            if (progress.IsProgressCancelled())
                return false;
            ConvertMidiMeasure(*source, MeasureOf(*source));
            progress.AdvanceProgress(1);
        }
        const CSystemManager::UpdatePause pause(staff.GetManager());
        FinishNotes(transaction, links);
        for (CMeasure* measure : staff.GetMeasures())
            measure->SetVisible(!links.writtenNotes.empty());
        return true;
    }

private:
    using Voices = std::vector<MeasureNotator::Notes>;

    CMeasure& MeasureOf(const CMidiMeasure& source) const { return *staff.GetMeasure(source.GetSystem().GetIndex()); }

    void ChooseInstrument()
    {
        const CMidiInstrument* instrument = FindFirstPlayer(track);
        if (instrument == nullptr)
            return;
        isDrum = instrument->GetChannel() == DrumChannel;
        const CString name = DecodeMidiText(track.GetName()).trimmed();
        const int entry = staff.GetInstrumentTable().FindByProgramAndName(name, instrument->GetProgram());
        if (entry >= 0) {
            staff.SetTemplateWithUndo(transaction, entry);
            transposition = isDrum ? 0 : staff.GetInstrumentEntry().transposition;
            return;
        }
        const CString shown = !name.IsEmpty() ? name : MakeNameForNameless(track);
        staff.SetNamesWithUndo(transaction, shown, shown);
        for (int voice = 0; voice < CStaff::VoiceCount && !isDrum; ++voice)
            staff.SetVoiceInstrumentWithUndo(transaction, voice, static_cast<uint8_t>(instrument->GetProgram()));
    }

    void ArrangeDrums()
    {
        CMidiMeasure::NoteStatistics statistics;
        for (const auto& source : track.GetMeasures())
            source->AddNoteStatistics(statistics);
        std::bitset<256> usedKeys;
        for (size_t key = 0; key < statistics.usedKeys.size(); ++key)
            usedKeys[key] = statistics.usedKeys[key];

        DrumSetMap map = staff.GetDrumSetMap();
        const int lineCount = map.AssignUsedKeys(usedKeys);
        staff.SetDrumSetMap(map);
        for (CMeasure* measure : staff.GetMeasures())
            measure->SetStaffLineCount(lineCount);
        staff.GetMeasure(0)->SetStartClefWithUndo(transaction, CClefChunk::Percussion);
    }

    /// A clef stays until the notes of a measure lie far on the other side.
    void ChooseClefs()
    {
        const CSystemManager::UpdatePause pause(staff.GetManager());
        staff.SuspendUpdates();
        std::optional<CClefChunk::Kind> current;
        for (const auto& source : track.GetMeasures()) {
            CMidiMeasure::NoteStatistics notes;
            source->AddNoteStatistics(notes);
            const double threshold = !current                         ? LowestOfFirstTreble
                                     : *current == CClefChunk::Treble ? LowestOfTreble
                                                                      : TooHighForBass;
            const CClefChunk::Kind wanted =
                notes.count == 0 ? current.value_or(CClefChunk::Treble)
                : static_cast<double>(notes.keySum) / notes.count - transposition < threshold ? CClefChunk::Bass
                                                                                              : CClefChunk::Treble;
            if (wanted != current)
                CClefChunk::Insert(transaction, MeasureOf(*source), 0, wanted);
            current = wanted;
        }
        staff.ResumeUpdates();
    }

    /// A key that changes within a bar holds for all of it. The track's own ones overrule those of the first track.
    void FollowKey(const CMidiMeasure& source, CMeasure& measure)
    {
        const auto lastKeyOf = [](const CMidiMeasure& in) {
            return static_cast<const CMidiMetaKeySignature*>(
                in.FindPreviousEventOfKind(nullptr, status::Meta, meta::KeySignature));
        };
        const CMidiMetaKeySignature* key = lastKeyOf(source);
        hasOwnKeys |= key != nullptr;
        key = hasOwnKeys ? key : lastKeyOf(source.GetSystem().GetFirstMeasure());
        if (key != nullptr && !isDrum)
            measure.SetKeySignatureWithUndo(transaction, key->GetKey(), false);
    }

    /// Those that have notes, from the highest down.
    static Voices CollectVoices(const CMidiMeasure& source)
    {
        Voices voices(CStaff::VoiceCount);
        for (const CMidiNote* note : source.CollectNotes())
            voices[note->GetVoice()].push_back(note);
        voices.erase(std::remove(voices.begin(), voices.end(), MeasureNotator::Notes()), voices.end());
        const auto averageKey = [](const MeasureNotator::Notes& notes) {
            double sum = 0;
            for (const CMidiNote* note : notes)
                sum += note->GetPitch();
            return sum / static_cast<double>(notes.size());
        };
        std::stable_sort(voices.begin(), voices.end(),
                         [&](const auto& a, const auto& b) { return averageKey(a) > averageKey(b); });
        return voices;
    }

    void ConvertMidiMeasure(const CMidiMeasure& source, CMeasure& measure)
    {
        FollowKey(source, measure);
        MeasureNotator notator(transaction, source, measure, links, transposition);
        const Voices voices = CollectVoices(source);
        const std::vector<MidiLyricSyllable>& syllables = lyrics.GetSyllables(source.GetSystem().GetIndex());
        {
            const CSystemManager::UpdatePause pause(staff.GetManager());
            for (size_t voice = 0; voice < voices.size(); ++voice)
                notator.WriteVoice(static_cast<int>(voice), 0, notator.GetLength(), voices[voice],
                                   voice == 0 ? FindCuts(source, notator, syllables) : std::vector<double>());
            if (voices.empty())
                notator.WriteRests();
        }
        notator.Finish();

        for (const MidiLyricSyllable& syllable : syllables) {
            CVerticalEventChunk* event = notator.FindNearestEvent(notator.TimeOfTicks(syllable.offset));
            if (event != nullptr && event->GetLyrics().empty())
                event->SetLyric(0, syllable);
        }
        // The times hang on the voices, so no later edit of the measure may sort them anew.
        for (CDurationChunk* chunk = nullptr; voices.size() > 1 && (chunk = measure.GetNextReadingChunk(chunk));)
            chunk->SetPermanentVoice(chunk->GetVoice());
        measure.AutoBeam(transaction);
        if (voices.size() == 1 && !isDrum)
            TurnBeams(transaction, measure);
    }

    /// A syllable at which no note of any voice begins gets one of its own in the first.
    static std::vector<double> FindCuts(const CMidiMeasure& source, const MeasureNotator& notator,
                                        const std::vector<MidiLyricSyllable>& syllables)
    {
        std::vector<double> cuts;
        for (const MidiLyricSyllable& syllable : syllables) {
            const CMidiTrackEvent* note = source.FindEventOfKindFrom(syllable.offset, status::NoteOn);
            if (note == nullptr || note->GetTimeOffset() != syllable.offset)
                cuts.push_back(notator.TimeOfTicks(syllable.offset));
        }
        return cuts;
    }

    CMidiTrack& track;
    const TrackLyrics& lyrics;
    CStaff& staff;
    CEditTransaction& transaction;
    NotationLinks links;
    bool isDrum = false;
    bool hasOwnKeys = false;
    int transposition = 0;
};

/// Names and ports are the staff's own business.
bool IsToldByStaff(const CMidiTrackEvent& event)
{
    return event.IsMeta(meta::TrackName) || event.IsMeta(meta::InstrumentName) || event.IsMeta(meta::ChannelPrefix) ||
           event.IsMeta(meta::PortPrefix);
}

/// A staff has one instrument, which only hears what the channel of its track is told.
bool ReachesStaff(const CMidiTrackEvent& event, const CMidiInstrument* player)
{
    return !event.IsChannelEvent() ||
           (player != nullptr && event.GetInstrument() != nullptr && event.GetInstrument()->SameOutput(*player));
}

/// In the order in which they are sent. Tracks may share a channel, as the hands of a pianist do, and one of them then
/// holds the pedal or the volume of both. As each staff has a channel of its own, what its track lacks comes from the
/// others.
std::vector<const CMidiTrackEvent*> CollectHeardEvents(const CMidiTrack& track)
{
    const CMidiInstrument* player = track.IsSpecial() ? nullptr : track.GetInstrument(); // which searches the track
    std::set<std::pair<int32_t, int32_t>> ownKinds = {{status::NoteOn, 0}, {status::KeyPressure, 0}};
    for (const CMidiTrackEvent* event : track.CollectEvents()) {
        if (ReachesStaff(*event, player))
            ownKinds.emplace(event->GetKind(), event->GetSubType());
    }
    std::vector<const CMidiTrackEvent*> heard;
    for (const auto& source : track.GetPart().GetTracks()) {
        const bool isOwn = source.get() == &track;
        if (!isOwn && player == nullptr)
            continue;
        for (const CMidiTrackEvent* event : source->CollectEvents()) {
            const bool isLacking =
                event->IsChannelEvent() && ownKinds.count({event->GetKind(), event->GetSubType()}) == 0;
            if ((isOwn || isLacking) && ReachesStaff(*event, player))
                heard.push_back(event);
        }
    }
    std::stable_sort(heard.begin(), heard.end(), [](const CMidiTrackEvent* first, const CMidiTrackEvent* second) {
        return first->GetAbsoluteTime() < second->GetAbsoluteTime();
    });
    return heard;
}

/// Picks out the program changes that are heard. Many files state the same program again and again.
class ProgramChanges
{
public:
    explicit ProgramChanges(const CMidiTrack& track) : firstNote(track.FindNextEvent(nullptr, status::NoteOn))
    {
        if (const CMidiInstrument* player = FindFirstPlayer(track))
            program = player->GetProgram();
    }

    /// For each program change of the staff's instrument, in their order.
    bool IsHeard(const CMidiProgramChange& change)
    {
        return firstNote != nullptr && change.GetAbsoluteTime() > firstNote->GetAbsoluteTime() &&
               std::exchange(program, change.GetProgram()) != change.GetProgram();
    }

private:
    const CMidiTrackEvent* const firstNote;
    int program = 0;
};

} // namespace

bool ConvertTrackToStaff(CMidiTrack& track, const TrackLyrics& lyrics, CStaff& staff, int highestVoice,
                         CEditTransaction& transaction, CProgressInterface& progress)
{
    return TrackConverter(track, lyrics, staff, transaction).Run(highestVoice, progress);
}

void ConvertRawEvents(const CMidiTrack& track, const std::set<const CMidiTrackEvent*>& sung, const CStaff& staff,
                      CEditTransaction& transaction)
{
    ProgramChanges programs(track);
    for (const CMidiTrackEvent* event : CollectHeardEvents(track)) {
        if (event->GetChunkTag() == 0 || sung.count(event) != 0 || IsToldByStaff(*event))
            continue;
        if (event->GetKind() == status::ProgramChange &&
            !programs.IsHeard(static_cast<const CMidiProgramChange&>(*event)))
            continue;
        const CMidiSystem& system = event->GetMeasure()->GetSystem();
        MidiChunkData data;
        data.time = system.TicksToScoreLength(event->GetTimeOffset());
        data.voice = event->IsChannelEvent() ? 0 : -1;
        event->WriteChunkData(data);
        CMidiChunk::Insert(transaction, *staff.GetMeasure(system.GetIndex()), event->GetChunkTag(), data);
    }
}

} // namespace vx
