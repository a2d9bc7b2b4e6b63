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
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <map>
#include <utility>

namespace vx {

namespace {

constexpr int LowestOfViolins = 55; // a key; whoever goes no lower needs no bass clef

/// How hard notes are to read by a clef: each further ledger line counts more than the one before.
double CountPains(const std::vector<CMidiNote*>& notes, int transposition, CClefChunk::Kind clef)
{
    constexpr double KeysToLine = 3.5;
    const bool isBass = clef == CClefChunk::Bass;
    const int lowest = isBass ? 43 : 64, highest = isBass ? 57 : 77; // on the staff's own lines
    double pains = 0;
    for (const CMidiNote* note : notes) {
        const int key = note->GetPitch() - transposition;
        const double lines = std::floor(std::max({lowest - key, key - highest, 0}) / KeysToLine);
        pains += lines * (lines + 1) * (lines + 2) / 6;
    }
    return pains / static_cast<double>(notes.size());
}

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
    return player->GetChannel() == DrumChannel ? StringTableText(DrumInstrumentName)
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
    return count < 2 ? sound : CString(QStringLiteral("%1 %2").arg(sound.ToQString(), QString::number(number)));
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
        TakeSound();
        AssignVoices(track, highestVoice);
        for (const auto& source : track.GetMeasures()) {
            if (progress.IsProgressCancelled())
                return false;
            ConvertMidiMeasure(*source, MeasureOf(*source));
            progress.AdvanceProgress(1);
        }
        {
            const CSystemManager::UpdatePause pause(staff.GetManager());
            FinishNotes(transaction, links);
            for (CMeasure* measure : staff.GetMeasures())
                measure->SetVisible(!links.writtenNotes.empty());
        }
        DropTiedAccidentals(transaction, links);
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
    }

    /// Call it when the staff has its clef: one that becomes a percussion staff forgets its programs.
    void TakeSound()
    {
        const CMidiInstrument* instrument = FindFirstPlayer(track);
        for (int voice = 0; voice < CStaff::VoiceCount && instrument != nullptr; ++voice) {
            staff.SetVoiceInstrumentWithUndo(transaction, voice, static_cast<uint8_t>(instrument->GetProgram()));
            staff.GetVoiceInstrument(voice).SetOwnMute(instrument->GetMute());
        }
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

    /// Chooses those in which all of the track is easiest to read, when each change is a pain as well. The first one
    /// also holds for the bars in which the track waits.
    void ChooseClefs()
    {
        if (track.GetMeasures().empty())
            return;
        constexpr double PainOfChange = 16; // of a bar whose notes have three or four ledger lines
        constexpr CClefChunk::Kind Clefs[] = {CClefChunk::Treble, CClefChunk::Bass};
        const bool staysHigh = track.GetNoteRange().lowest - transposition >= LowestOfViolins;
        struct Step
        {
            const CMidiMeasure* measure;
            std::array<bool, 2> isChange; ///< whether the clef is best reached from the other one
        };
        std::vector<Step> steps;
        std::array<double, 2> pains = {}; // so far, in each of the clefs
        for (const auto& source : track.GetMeasures()) {
            const std::vector<CMidiNote*> notes = source->CollectNotes();
            if (notes.empty())
                continue;
            const std::array<double, 2> before = pains;
            Step& step = steps.emplace_back(Step{source.get(), {}});
            for (size_t clef = 0; clef < pains.size(); ++clef) {
                const double afterChange = before[1 - clef] + PainOfChange;
                step.isChange[clef] = !staysHigh && steps.size() > 1 && afterChange < before[clef];
                pains[clef] =
                    (step.isChange[clef] ? afterChange : before[clef]) + CountPains(notes, transposition, Clefs[clef]);
            }
        }
        const CSystemManager::UpdatePause pause(staff.GetManager());
        staff.SuspendUpdates();
        size_t clef = !staysHigh && pains[1] < pains[0] ? 1 : 0;
        for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
            if (!step->isChange[clef])
                continue;
            CClefChunk::Insert(transaction, MeasureOf(*step->measure), 0, Clefs[clef]);
            clef = 1 - clef;
        }
        CClefChunk::Insert(transaction, MeasureOf(*track.GetMeasures().front()), 0, Clefs[clef]);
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
            if (event != nullptr && event->GetLyric(syllable.line).IsEmpty())
                event->SetLyric(syllable.line, syllable);
        }
        // The times hang on the voices, so no later edit of the measure may sort them anew.
        for (CDurationChunk* chunk = nullptr; voices.size() > 1 && (chunk = measure.GetNextReadingChunk(chunk));)
            chunk->SetPermanentVoice(chunk->GetVoice());
        AutoBeam(transaction, measure);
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
            const bool isCut = !cuts.empty() && cuts.back() == notator.TimeOfTicks(syllable.offset); // by another verse
            if (!isCut && (note == nullptr || note->GetTimeOffset() != syllable.offset))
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

/// Whether it tells a channel something that is not about single keys.
bool IsForAllKeys(const CMidiTrackEvent& event)
{
    return event.IsChannelEvent() && event.GetKind() > status::KeyPressure;
}

/// Whether it means more than its own value: a program is from a bank, and a value for a parameter.
bool IsPartOfMessage(const CMidiTrackEvent& event)
{
    constexpr int32_t DataEntry = 6;
    constexpr int32_t DataIncrement = 96;
    constexpr int32_t RegisteredParameter = 101;
    const int32_t number = event.GetSubType();
    const int32_t highByte = number % controller::FirstLowByte;
    const bool isPart = number < 2 * controller::FirstLowByte
                            ? highByte == controller::Bank || highByte == DataEntry
                            : number >= DataIncrement && number <= RegisteredParameter;
    return event.GetKind() == status::ProgramChange || (event.GetKind() == status::ControlChange && isPart);
}

/// Knows what a channel has been told last.
class ChannelMemory
{
public:
    /// Returns false when the channel has been told so before.
    bool Learn(const CMidiTrackEvent& event)
    {
        if (event.GetKind() == status::ControlChange && event.GetSubType() == controller::ResetAll)
            known.clear();
        MidiChunkData data;
        event.WriteChunkData(data);
        const Values values = {data.value1, data.value2, data.value3};
        const auto [place, isFirst] = known.try_emplace({event.GetKind(), event.GetSubType()}, values);
        return isFirst || std::exchange(place->second, values) != values || IsPartOfMessage(event);
    }

private:
    using Values = std::array<int32_t, 3>;
    std::map<std::pair<int32_t, int32_t>, Values> known; ///< by the kinds and sub-types of events
};

/// In the order in which they are sent. Tracks may share a channel, as the hands of a pianist do, and each then hears
/// what any of them tells it. As every staff has a channel of its own, it gets that from the other tracks, too.
std::vector<const CMidiTrackEvent*> CollectHeardEvents(const CMidiTrack& track)
{
    const CMidiInstrument* player = track.IsSpecial() ? nullptr : track.GetInstrument(); // which searches the track
    std::vector<const CMidiTrackEvent*> heard;
    for (const auto& source : track.GetPart().GetTracks()) {
        if (source.get() != &track && player == nullptr)
            continue;
        for (const CMidiTrackEvent* event : source->CollectEvents()) {
            if ((source.get() == &track || IsForAllKeys(*event)) && ReachesStaff(*event, player))
                heard.push_back(event);
        }
    }
    const auto placeOf = [](const CMidiTrackEvent* event) { // What is told at the time of a note is meant for it.
        return std::pair(event->GetAbsoluteTime(), event->GetKind() == status::NoteOn);
    };
    std::stable_sort(heard.begin(), heard.end(),
                     [&](const auto* first, const auto* second) { return placeOf(first) < placeOf(second); });

    ChannelMemory memory;
    const auto isRepeatedByOther = [&](const CMidiTrackEvent* event) {
        return IsForAllKeys(*event) && !memory.Learn(*event) && &event->GetMeasure()->GetTrack() != &track;
    };
    heard.erase(std::remove_if(heard.begin(), heard.end(), isRepeatedByOther), heard.end());
    return heard;
}

/// Picks out the program changes that the staff needs. Many files state the same program again and again, and those of
/// other tracks only matter to notes that follow them.
std::set<const CMidiTrackEvent*> FindNeededPrograms(const CMidiTrack& track,
                                                    const std::vector<const CMidiTrackEvent*>& events)
{
    std::set<const CMidiTrackEvent*> needed;
    const CMidiInstrument* player = FindFirstPlayer(track);
    int bank = 0;
    std::pair<int, int> sound = {bank, player != nullptr ? player->GetProgram() : 0};
    std::pair<int, int> chosen = sound;
    bool hasPlayed = false;
    const CMidiTrackEvent* last = nullptr;
    for (const CMidiTrackEvent* event : events) {
        const bool isNote = event->GetKind() == status::NoteOn && !event->IsDependent();
        if (event->GetKind() == status::ControlChange && event->GetSubType() == controller::Bank)
            bank = static_cast<const CMidiControlEvent*>(event)->GetDataByte();
        if (event->GetKind() == status::ProgramChange) {
            last = event;
            chosen = {bank, static_cast<const CMidiProgramChange*>(event)->GetProgram()};
        }
        const bool counts = isNote || (hasPlayed && event == last && &event->GetMeasure()->GetTrack() == &track);
        if (!hasPlayed && chosen.second == sound.second)
            sound = chosen; // The staff begins with it.
        if (counts && std::exchange(sound, chosen) != chosen)
            needed.insert(last);
        hasPlayed |= isNote;
    }
    return needed;
}

/// Each voice has a channel of its own, and must be told all that the track has told its only one.
std::vector<int> ListVoices(const CStaff& staff)
{
    const auto& measures = staff.GetMeasures();
    std::vector<int> voices = {0};
    for (int voice = 1; voice < CStaff::VoiceCount; ++voice) {
        if (std::any_of(measures.begin(), measures.end(), [&](const CMeasure* each) { return each->HasVoice(voice); }))
            voices.push_back(voice);
    }
    return voices;
}

} // namespace

bool ConvertTrackToStaff(CMidiTrack& track, const TrackLyrics& lyrics, CStaff& staff, int highestVoice,
                         CEditTransaction& transaction, CProgressInterface& progress)
{
    return TrackConverter(track, lyrics, staff, transaction).Run(highestVoice, progress);
}

void ConvertRawEvents(const CMidiTrack& track, const std::set<const CMidiTrackEvent*>& sung, const CStaff& staff,
                      CEditTransaction& transaction)
{
    const std::vector<const CMidiTrackEvent*> events = CollectHeardEvents(track);
    const std::set<const CMidiTrackEvent*> programs = FindNeededPrograms(track, events);
    const std::vector<int> voices = ListVoices(staff);
    for (const CMidiTrackEvent* event : events) {
        if (event->GetChunkTag() == 0 || sung.count(event) != 0 || IsToldByStaff(*event) ||
            (event->GetKind() == status::ProgramChange && programs.count(event) == 0))
            continue;
        const CMidiSystem& system = event->GetMeasure()->GetSystem();
        MidiChunkData data;
        data.time = system.TicksToScoreLength(event->GetTimeOffset());
        event->WriteChunkData(data);
        for (const int voice : event->IsChannelEvent() ? voices : std::vector{-1}) {
            data.voice = voice;
            CMidiChunk::Insert(transaction, *staff.GetMeasure(system.GetIndex()), event->GetChunkTag(), data);
        }
    }
}

} // namespace vx
