#include "MIDI/Transcription/MidiToScoreConverter.h"

#include "Framework/Dialogs/ProgressRange.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiEventOperations.h"
#include "MIDI/Transcription/TrackConverter.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Instruments/DrumSetMap.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <utility>

namespace vx {

namespace {

constexpr TextId Converting = 259;

// Layout units
constexpr int32_t IndentOfFirstLine = 6705;
constexpr int32_t IndentOfOtherLines = 2133;
constexpr int32_t LeftOfNames = -1524;
constexpr int32_t PaddingOfLines = 304;

std::map<const CMidiInstrument*, CMidiInstrument*> CopyInstruments(const CMidi& source, const CMidi& copy)
{
    std::map<const CMidiInstrument*, CMidiInstrument*> copies;
    for (const auto& instrument : source.GetInstrumentList().GetInstruments()) {
        CMidiInstrument& own = *copy.GetInstrumentList().NewInstrument();
        own.CopySettings(*instrument);
        own.SetTranspose(0); // The notes are copied as they sound.
        own.SetName(instrument->GetName());
        copies[instrument.get()] = &own;
    }
    return copies;
}

void CopyModel(const CMidi& source, CMidi& copy)
{
    copy.ApplyDivision(source.GetDivision());
    copy.SetFileFormat(source.GetFileFormat());
    const auto instruments = CopyInstruments(source, copy);
    for (const auto& part : source.GetParts()) {
        CMidiPart& ownPart = copy.CreatePart(copy.GetPartCount());
        for (const auto& system : part->GetSystems())
            ownPart.AppendSystem().StoreMetre(system->GetMetre());
        ownPart.UpdateStartTimes();
        for (const auto& track : part->GetTracks()) {
            CMidiTrack& own = track->IsSpecial() ? ownPart.GetFirstTrack() : ownPart.AppendTrack(track->GetOwnName());
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                if (event->IsDependent())
                    continue;
                std::unique_ptr<CMidiTrackEvent> values = MidiEventRecord::Of(*event).values->CopyValues();
                values->Renumber(copy.NextObjectId());
                if (CMidiNote* note = AsNote(values.get()))
                    note->SetPitch(AsNote(event)->GetSoundingKey(note->GetPitch()));
                if (event->GetInstrument() != nullptr)
                    values->SetInstrument(instruments.at(event->GetInstrument()));
                own.AddEventAt(std::move(values), event->GetAbsoluteTime());
            }
        }
    }
}

int32_t QuartersPerMinute(const CMidiTempo& tempo)
{
    constexpr double MicrosecondsInMinute = 60e6;
    const double quarters = MicrosecondsInMinute / std::max(tempo.GetMicroseconds(), 1);
    return static_cast<int32_t>(std::lround(std::clamp<double>(quarters, 1, UINT16_MAX)));
}

void ConvertBars(const CMidiPart& source, CSystemManager& manager, CEditTransaction& transaction)
{
    const CSystemManager::UpdatePause pause(manager);
    for (const auto& system : source.GetSystems()) {
        const int index = system->GetIndex();
        CSystem& bar =
            index == 0 ? *manager.GetFirstSystem() : *manager.InsertSystemWithUndo(transaction, index, false);
        bar.SetParam(CSystem::LeftIndent, index == 0 ? IndentOfFirstLine : IndentOfOtherLines);
        bar.SetParam(CSystem::LabelPosition, LeftOfNames);
        bar.SetParam(CSystem::LineSpacing, PaddingOfLines);
        bar.SetTimeSignatureWithUndo(transaction, system->GetMetre().numerator, system->GetMetre().denominator);
    }
    manager.GetLastSystem()->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
}

/// Returns until when a tempo counts as that of the start. Some files state it a few ticks behind.
int32_t GetEndOfStart(const CMidi& midi) { return std::max(midi.NoteValueTicks(duration::HundredTwentyEighth), 1); }

/// The marks are not shown. The score's default tempo, which the user may change, has none at the start. Call it when
/// the notes have their places: a mark has its time by those.
void ConvertTempos(const CMidiTrack& conductor, CPart& part, CEditTransaction& transaction)
{
    int32_t current = part.GetScore()->GetDefaultTempo().beatsPerMinute;
    const int32_t halfTick = QuarterNote / part.GetScore()->GetDocument().GetMidi().GetDivision() / 2;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        const CMidiMeasure* source = conductor.GetMeasure(bar->GetIndex());
        CMeasure* measure =
            bar->GetFirstVisibleMeasure() != nullptr ? bar->GetFirstVisibleMeasure() : bar->GetMeasure(0);
        const CMidiTrackEvent* event = nullptr;
        while (source != nullptr &&
               (event = source->FindNextEventOfKind(event, status::Meta, meta::Tempo)) != nullptr) {
            const int32_t tempo = QuartersPerMinute(static_cast<const CMidiTempo&>(*event));
            if (event->GetAbsoluteTime() < GetEndOfStart(conductor.GetMidi()) || std::exchange(current, tempo) == tempo)
                continue;
            int32_t time = source->GetSystem().TicksToScoreLength(event->GetTimeOffset());
            if (measure->FindVerticalEventAtTime(time, false) == nullptr) // Positions and ticks are rounded down.
                time += halfTick;
            CTempoMarkChunk::Insert(transaction, *measure, measure->TimeToSymbolPosition(time))
                ->SetTempoData(duration::Quarter, 0, tempo, false);
        }
    }
}

/// Moves some events to a new track behind this one. Both have the key signatures.
template <class Test>
void SplitOff(CMidiTrack& track, Test belongs)
{
    CMidiTrack& own = track.GetPart().InsertTrack(track.GetIndex() + 1, track.GetMidi().NextObjectId());
    own.SetEndOfTrackAt(track.GetEndOfTrack() != nullptr ? track.GetEndOfTrack()->GetAbsoluteTime() : 0);
    std::vector<CMidiTrackEvent*> events = track.CollectEvents();
    events.erase(std::remove_if(events.begin(), events.end(), std::mem_fn(&CMidiTrackEvent::IsDependent)),
                 events.end());
    for (CMidiTrackEvent* event : events) {
        const int32_t time = event->GetAbsoluteTime();
        if (event->IsMeta(meta::KeySignature)) {
            std::unique_ptr<CMidiTrackEvent> copy = event->CopyValues();
            copy->Renumber(track.GetMidi().NextObjectId());
            own.AddEventAt(std::move(copy), time);
        }
        else if (belongs(*event)) {
            own.AddEventAt(track.TakeEvent(*event), time);
        }
    }
}

/// The values that a channel is given for all that makes out the sound of a whole instrument, each controller's in
/// their order. Bends and the like belong to single notes: the strings of a guitar may have channels of their own for
/// them.
std::vector<std::vector<int32_t>> CollectSettings(const CMidiPart& part, const CMidiInstrument& player)
{
    constexpr int32_t Reverb = 91;
    constexpr int32_t Chorus = 93;
    constexpr std::pair<int32_t, int32_t> UsualValues[] = {
        {controller::Volume, 100},
        {controller::Expression, 127},
        {controller::Pan, 64},
        {controller::Sustain, 0},
        {Reverb, 40},
        {Chorus, 0},
    };
    std::vector<std::vector<int32_t>> settings;
    for (const auto& [number, usual] : UsualValues) {
        std::map<int32_t, int32_t> values; // by their times
        for (const auto& track : part.GetTracks()) {
            const CMidiTrackEvent* event = nullptr;
            while ((event = track->FindNextEvent(event, status::ControlChange, number)) != nullptr) {
                if (event->GetInstrument() != nullptr && event->GetInstrument()->SameOutput(player))
                    values[event->GetAbsoluteTime()] = static_cast<const CMidiControlEvent*>(event)->GetDataByte();
            }
        }
        std::vector<int32_t>& changes = settings.emplace_back();
        if (values.empty() || values.begin()->first > 0)
            changes.push_back(usual);
        for (const auto& [time, value] : values) {
            if (changes.empty() || changes.back() != value)
                changes.push_back(value);
        }
    }
    return settings;
}

/// Many files end some ticks behind their last barline, or with controllers there. A score needs no bar for that; those
/// that a file has up to a barline of its own are meant.
void DeleteBarsBehindMusic(CMidiPart& part)
{
    const auto isWritten = [](const auto& event) {
        return event->GetKind() == status::NoteOn ||
               (event->GetKind() == status::Meta && !event->IsMeta(meta::EndOfTrack));
    };
    const auto isNeeded = [&](const CMidiSystem& bar) {
        return std::any_of(part.GetTracks().begin(), part.GetTracks().end(), [&](const auto& track) {
            const auto& events = track->GetMeasure(bar.GetIndex())->GetEvents();
            return std::any_of(events.begin(), events.end(), isWritten);
        });
    };
    const bool endsWithBar = std::any_of(part.GetTracks().begin(), part.GetTracks().end(), [&](const auto& track) {
        return track->GetEndOfTrack() != nullptr && track->GetEndOfTrack()->GetAbsoluteTime() == part.GetEndTime();
    });
    while (!endsWithBar && part.GetSystemCount() > 1 && !isNeeded(*part.GetLastSystem()))
        part.RemoveSystem(*part.GetLastSystem());
}

/// A staff has one instrument, with one volume. What other channels of a track play with another one gets tracks of its
/// own.
void SplitByInstrument(CMidiTrack& track, bool alsoBySettings)
{
    const CMidiInstrument* main = track.GetInstrument();
    std::map<int, const CMidiInstrument*> players;
    for (const CMidiTrack::InstrumentUse& use : track.GetInstrumentUses()) {
        if (use.notes > 0 && use.instrument->GetChannel() != main->GetChannel())
            players.emplace(use.instrument->GetChannel(), use.instrument);
    }
    const auto soundsAsMain = [&](const CMidiInstrument& other) {
        return other.IsDrum() == main->IsDrum() && other.GetProgram() == main->GetProgram() &&
               other.GetMute() == main->GetMute() &&
               (!alsoBySettings || CollectSettings(track.GetPart(), other) == CollectSettings(track.GetPart(), *main));
    };
    for (const auto& player : players) {
        const int channel = player.first;
        if (!soundsAsMain(*player.second))
            SplitOff(track, [&](const CMidiTrackEvent& event) {
                return event.IsChannelEvent() && event.GetInstrument() != nullptr &&
                       event.GetInstrument()->GetChannel() == channel;
            });
    }
}

/// A percussion staff has places for so many sounds. When a track has more, the rarer ones get a staff of their own.
void SplitDrums(CMidiTrack& track)
{
    constexpr size_t MostSounds = DrumSetMap::PositionCount - 2; // the outermost places are not given away
    if (track.GetInstrument() == nullptr || !track.GetInstrument()->IsDrum())
        return;
    std::map<int, int> counts;
    for (const auto& measure : track.GetMeasures()) {
        for (const CMidiNote* note : measure->CollectNotes())
            ++counts[note->GetPitch()];
    }
    std::vector<std::pair<int, int>> rarestFirst;
    for (const auto& [key, count] : counts)
        rarestFirst.emplace_back(count, key);
    std::sort(rarestFirst.begin(), rarestFirst.end());
    std::set<int> others;
    for (size_t index = 0; index + MostSounds < rarestFirst.size(); ++index)
        others.insert(rarestFirst[index].second);
    if (!others.empty())
        SplitOff(track, [&](CMidiTrackEvent& event) {
            const CMidiNote* note = AsNote(&event);
            return note != nullptr && others.count(note->GetPitch()) != 0;
        });
}

bool CanSing(const CMidiTrack& track)
{
    return !track.IsSpecial() && track.GetInstrument() != nullptr && track.GetInstrument()->GetChannel() != DrumChannel;
}

/// Returns the track of the voice that sings these words, when their track is called "altos:" and that one
/// "women:altos".
const CMidiTrack* FindNamedSinger(const CMidiTrack& words)
{
    const QString name = words.GetName().ToQString();
    if (name.size() > 1 && name.endsWith(u':'))
        for (const auto& track : words.GetPart().GetTracks())
            if (CanSing(*track) && track->GetName().ToQString().endsWith(QLatin1Char(':') + name.chopped(1)))
                return track.get();
    return nullptr;
}

/// Words may stand on a track without notes, as karaoke files have them, and those of a track that has been split are
/// on the first of its pieces. They go where the notes begin with the syllables. Files of scores have each verse on a
/// track of its own, behind that of the notes, or before it when the words stand above the staves.
std::map<const CMidiTrack*, TrackLyrics> GiveWordsToSingers(const CMidiPart& part, bool wasSplit)
{
    std::map<const CMidiTrack*, TrackLyrics> sung;
    struct Words
    {
        const CMidiTrack* home;
        const CMidiTrack* before; ///< the nearest track of a singer
        const CMidiTrack* behind;
        const CMidiTrack* named;
        TrackLyrics lyrics;
    };
    std::vector<Words> adrift;
    const CMidiTrack* before = nullptr;
    for (const auto& track : part.GetTracks()) {
        TrackLyrics lyrics(*track);
        const bool hasNotes = !track->IsSpecial() && track->FindNextEvent(nullptr, status::NoteOn) != nullptr;
        if (hasNotes && !(wasSplit && track->GetIndex() == 1))
            sung.emplace(track.get(), std::move(lyrics));
        else if (!lyrics.IsEmpty())
            adrift.push_back(
                {hasNotes ? track.get() : nullptr, before, nullptr, FindNamedSinger(*track), std::move(lyrics)});
        if (!hasNotes || !CanSing(*track))
            continue;
        before = track.get();
        for (auto words = adrift.rbegin(); words != adrift.rend() && words->behind == nullptr; ++words)
            words->behind = before;
    }
    // Where names tell who sings the words above the staves, the others stand below.
    const bool haveNames =
        std::any_of(adrift.begin(), adrift.end(), [](const Words& words) { return words.named != nullptr; });
    const bool standAbove = !adrift.empty() && adrift.front().before == nullptr && !haveNames;
    for (auto& [home, trackBefore, trackBehind, named, lyrics] : adrift) {
        const CMidiTrack* neighbour = named != nullptr ? named : standAbove ? trackBehind : trackBefore;
        if (adrift.size() > 1 && home == nullptr && neighbour != nullptr && lyrics.MeetNotesOf(*neighbour)) {
            sung[neighbour].AddVerse(lyrics);
            continue;
        }
        const CMidiTrack* singer = home;
        double best = 0;
        for (const auto& track : part.GetTracks()) {
            const auto own = sung.find(track.get());
            const bool isFree = own == sung.end() || own->second.IsEmpty();
            const double fit = isFree && CanSing(*track) ? lyrics.GetFitTo(*track) : 0;
            if (fit > best) {
                best = fit;
                singer = track.get();
            }
        }
        if (singer != nullptr)
            sung[singer] = std::move(lyrics);
    }
    return sung;
}

/// Returns whether two neighbouring tracks are the hands of one piano. Ours are called so, those of others both alike.
bool AreHandsOfPiano(CStaff& upper, CStaff& lower)
{
    constexpr int LastPiano = 7; // of the programs
    const PlayerName* pianist = FindPianistOfHand(upper.GetName());
    const bool isNamedSo = pianist != nullptr && pianist == FindPianistOfHand(lower.GetName());
    return upper.GetVoiceProgram(0) <= LastPiano && lower.GetVoiceProgram(0) == upper.GetVoiceProgram(0) &&
           !upper.IsPercussion() && !lower.IsPercussion() && (isNamedSo || upper.GetName() == lower.GetName());
}

void JoinHandsOfPianos(CSystemManager& manager, CEditTransaction& transaction)
{
    using namespace bracketing;
    for (int index = 0; index + 1 < manager.GetStaffCount(); ++index) {
        CStaff &upper = *manager.GetStaff(index), &lower = *manager.GetStaff(index + 1);
        if (!AreHandsOfPiano(upper, lower))
            continue;
        if (const PlayerName* pianist = FindPianistOfHand(upper.GetName())) {
            for (CStaff* staff : {&upper, &lower})
                staff->SetNamesWithUndo(transaction, pianist->name, pianist->abbreviation);
        }
        upper.SetBracketingWithUndo(transaction, Barlines.member | Barlines.starts | Brace.member | Brace.starts);
        lower.SetBracketingWithUndo(transaction, Barlines.member | Barlines.ends | Brace.member | Brace.ends);
        ++index;
    }
}

bool ConvertPartToScore(CMidiPart& source, bool wasSplit, CPart& part, const MidiConversionOptions& options,
                        CEditTransaction& transaction, CProgressInterface& progress)
{
    std::map<const CMidiTrack*, TrackLyrics> sung = GiveWordsToSingers(source, wasSplit);
    CSystemManager& manager = part.GetSystemManager();
    ConvertBars(source, manager, transaction);
    const ProgressRange range(progress, std::max(source.GetTrackCount(true), 1));
    for (int index = 0; index < source.GetTrackCount(true); ++index) {
        CStaff& staff =
            index == 0 ? *manager.GetStaff(0) : *manager.InsertStaffWithUndo(transaction, CStaff::Normal, index);
        CMidiTrack& track = *source.GetTrack(index + 1);
        if (!ConvertTrackToStaff(track, sung[&track], staff, options.highestVoice, transaction, progress))
            return false;
        progress.AdvanceProgress(1);
    }

    JoinHandsOfPianos(manager, transaction);
    if (manager.GetStaffCount() > 1)
        part.GetScore()->GetDocument().SetPageInt(setting::PartNames, setting::NamesOnly);
    LayOutNewMusic(transaction, part, {}, options.barsPerLine);
    const CSystemManager::UpdatePause pause(manager);
    ConvertTempos(*source.GetMidi().GetFirstTrack(), part, transaction);
    std::set<const CMidiTrackEvent*> sungEvents;
    for (const auto& [track, lyrics] : sung)
        sungEvents.insert(lyrics.GetEvents().begin(), lyrics.GetEvents().end());
    if (!sungEvents.empty()) { // The score has the words as lyrics. With its tags it would pass for a karaoke file.
        const std::vector<const CMidiMetaText*> tags = FindKaraokeTags(source.GetMidi());
        sungEvents.insert(tags.begin(), tags.end());
    }
    for (int index = 0; index < source.GetTrackCount(); ++index)
        ConvertRawEvents(*source.GetTrack(index), sungEvents, *manager.GetStaff(std::max(index - 1, 0)), transaction);
    part.Relayout();
    return true;
}

} // namespace

MidiConversionOptions MidiConversionOptions::ProposeFor(const CMidi& midi)
{
    constexpr int PlayedPart = 20; // One note in so many lies elsewhere: grace notes and trills.
    constexpr int ThirtySecondsPart = 100;
    const int32_t quarter = midi.GetDivision();
    const auto isOn = [&](int32_t time, int partsOfQuarter) {
        const int32_t rest = time * partsOfQuarter % quarter; // A tick is rounded, and some files are one early.
        return std::min(rest, quarter - rest) <= partsOfQuarter;
    };
    int all = 0, thirtySeconds = 0, others = 0;
    for (const CMidiTrack* track : midi.CollectTracks()) {
        CMidiTrackEvent* event = nullptr;
        while ((event = track->FindNextEvent(event, status::NoteOn)) != nullptr) {
            if (AsNote(event)->GetPrevTiedNote() != nullptr)
                continue;
            const int32_t time = event->GetTimeOffset(ValueMode::Original);
            ++all;
            if (!isOn(time, 4) && !isOn(time, 6))
                ++(isOn(time, 8) ? thirtySeconds : others);
        }
    }
    MidiConversionOptions options;
    if (quarter >= 48 && others * PlayedPart <= all && thirtySeconds * ThirtySecondsPart > all)
        options.startGrid = options.secondGrid = ThirtySecond;
    return options;
}

bool MidiConversionOptions::IsTripletGrid(int32_t grid)
{
    return grid == EighthTriplet || grid == SixteenthTriplet || grid == ThirtySecondTriplet;
}

int32_t MidiConversionOptions::GridIndexToTicks(const CMidi& midi, int32_t grid)
{
    constexpr int32_t Values[] = {duration::HundredTwentyEighth,
                                  duration::Whole,
                                  duration::Half,
                                  duration::Quarter,
                                  duration::Eighth,
                                  duration::Eighth,
                                  duration::Sixteenth,
                                  duration::Sixteenth,
                                  duration::ThirtySecond,
                                  duration::ThirtySecond};
    const int32_t value = Values[grid >= Finest && grid <= ThirtySecondTriplet ? grid : Finest];
    return std::max(IsTripletGrid(grid) ? midi.NoteValueTicks(value, 0, 2, 3) : midi.NoteValueTicks(value), 1);
}

MidiToScoreConverter::MidiToScoreConverter(const CMidi& source, const MidiConversionOptions& options)
    : copy(std::make_shared<CScoreDocument>()), midi(copy->GetMidi()), options(options)
{
    CopyModel(source, midi);
    const int32_t startGrid = MidiConversionOptions::GridIndexToTicks(midi, options.startGrid);
    const int32_t secondGrid = MidiConversionOptions::GridIndexToTicks(midi, options.secondGrid);
    MidiQuantizer quantizer;
    quantizer.mode = static_cast<MidiQuantizer::Mode>(options.rounding);
    quantizer.chordGrid = std::min(startGrid, secondGrid);
    quantizer.tolerance = std::max(quantizer.chordGrid / 3, 1);
    quantizer.interpretTuplets = options.interpretTuplets;
    const bool hasGridOfHalves =
        options.startGrid != MidiConversionOptions::Finest && !MidiConversionOptions::IsTripletGrid(options.startGrid);
    quantizer.keepsTriplets = hasGridOfHalves;
    quantizer.keepsNotesApart = hasGridOfHalves;
    quantizer.takesSignsAlong = true;
    quantizer.keepsShortNotes = true; // Drums are often played much shorter than any grid.

    // The tracks come first: the notes of one channel must not cut those of another short.
    const bool joinsChannels = midi.GetFileFormat() == 0 && !options.byChannel; // as the user wants them
    if (midi.GetFileFormat() == 0) {
        for (const auto& part : midi.GetParts())
            splitParts.insert(part.get());
    }
    midi.SplitTracks(options.byChannel);
    // A part's first track gets no staff, yet files of formats 1 and 2 may have notes there as well.
    for (const auto& part : midi.GetParts()) {
        if (part->GetFirstTrack().FindNextEvent(nullptr, status::NoteOn) != nullptr) {
            part->SplitSpecialTrack(true);
            splitParts.insert(part.get());
        }
    }
    for (const auto& part : midi.GetParts()) {
        for (int index = 1; index < part->GetTrackCount(); ++index) {
            SplitByInstrument(*part->GetTrack(index), !joinsChannels);
            SplitDrums(*part->GetTrack(index));
        }
    }
    for (CMidiTrack* track : midi.CollectTracks()) {
        quantizer.EndNotesStruckAgain(*track);
        if (track->GetInstrument() == nullptr || !track->GetInstrument()->IsDrum())
            quantizer.TakeOutGraceNotes(*track, quantizer.chordGrid);
        quantizer.EndSlurredNotes(*track, options.highestVoice > 0);
        if (hasGridOfHalves && options.method == MidiConversionOptions::QuantizeEnds)
            quantizer.LengthenReleasedNotes(*track, quantizer.chordGrid, options.highestVoice > 0);
    }
    if (options.method == MidiConversionOptions::QuantizeDurations)
        quantizer.QuantizeDurations(midi, startGrid, secondGrid);
    else
        quantizer.QuantizeEnds(midi, startGrid, secondGrid);
    if (options.highestVoice == 0)
        quantizer.SmoothChords(midi, true);
    for (CMidiTrack* track : midi.CollectTracks()) {
        if (!track->IsSpecial() && track->GetInstrument() != nullptr && track->GetInstrument()->IsDrum())
            quantizer.FillBeats(*track);
    }
    // A note that began a little before the program at its barline is now behind it.
    CEditTransaction building(*copy, nullptr);
    for (const auto& part : midi.GetParts()) {
        part->ReassignInstruments(building);
        DeleteBarsBehindMusic(*part);
    }
}

bool MidiToScoreConverter::Run(CScoreDocument& document) const
{
    CEditTransaction building(document, nullptr);
    // The document hears of the end of the edit on this thread, not on that of the job.
    const EditLevel level(building, undo::InsertPart);
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.SetProgressTextById(Converting);
        return ConvertMidiToScoreJob(document.GetScore(), building, progress);
    });
    return job.RunProgressJob();
}

bool MidiToScoreConverter::ConvertMidiToScoreJob(CScore& score, CEditTransaction& transaction,
                                                 CProgressInterface& progress) const
{
    const EditLevel level(transaction, undo::InsertPart);
    const ProgressRange range(progress, std::max(midi.GetPartCount(), 1));
    const CMidiTempo* tempo = midi.FindTempoAt(GetEndOfStart(midi));
    const CMidiTempo usual(CMidiObject::NoId);
    score.SetDefaultTempo({duration::Quarter, 0, QuartersPerMinute(tempo != nullptr ? *tempo : usual)});
    for (const CMidiMetaText* tag : FindKaraokeTags(midi)) {
        const QString text = DecodeLyric(tag->GetString());
        if (text.startsWith(QLatin1String("@T")) && score.title.IsEmpty()) // The authors come behind the title.
            score.title = CString(text.mid(2).simplified());
    }
    for (const auto& source : midi.GetParts()) {
        CPart& part = *score.InsertPartWithUndo(transaction, score.GetParts().size());
        if (!ConvertPartToScore(*source, splitParts.count(source.get()) != 0, part, options, transaction, progress))
            return false;
        progress.AdvanceProgress(1);
    }
    return !score.GetParts().empty();
}

} // namespace vx
