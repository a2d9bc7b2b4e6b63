/*
 * Turns the bars of a score into the events of a MIDI part. Derive works on one changed measure:
 * it settles the metre and length of the bar, by which times are converted and cut, then has a
 * MeasureDeriver fill the measure from a staff, the drum plan or the tempo marks, and at last
 * removes derived events that were not met again. Events derived here pass through Keep, which
 * numbers them and records what survives. Finish must follow when all measures are done, since
 * ties and tempos look across bars.
 */
#include "MIDI/Performance/PartDeriver.h"

#include "MIDI/Drums/DrumNotes.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/MidiMarkGroup.h"
#include "MIDI/Performance/TempoRenderers.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

// Compared with real key values, so it must be a number that no key signature has. It stands for a
// bar that is not there as well as for one without a key.
constexpr int32_t NoKey = 100;
constexpr int32_t WidestTiedGap = 1; // in ticks; lengths in tuplets are rounded

int32_t KeyOf(const CMeasure* measure)
{
    return measure == nullptr || measure->GetKeySignature() == nullptr ? NoKey
                                                                       : measure->GetKeySignature()->GetKeyValue();
}

// What a measure takes over from the bars before it. Derive compares it with the context stored in
// the next measure to see whether a change runs on. The first number packs the clef with the
// percussion flag: clef kind 3 on a percussion staff gives 3 * 2 + 1 = 7, and no clef gives -2 or
// -1. The key before is included because DeriveKey writes an event only where the two keys differ.
CMidiMeasure::Context ContextOf(const CMeasure& measure)
{
    const CClefChunk* clef = measure.GetStartClef();
    const CDynaSymbolChunk* dynamic = measure.GetStartDynamic();
    const CMeasure* previous = measure.GetPrevSystemMeasure();
    return {(clef == nullptr ? -1 : static_cast<int32_t>(clef->GetKind())) * 2 +
                (measure.GetStaff().IsPercussion() ? 1 : 0),
            KeyOf(&measure), KeyOf(previous), dynamic == nullptr ? -1 : dynamic->GetVolume()};
}

void RegisterBar(const CMidiSystem& system)
{
    for (const auto& track : system.GetPart().GetTracks())
        system.GetTrackMeasure(*track)->RegisterChange();
}

/// The kind and sub-type of the event that a chunk keeps.
std::pair<int32_t, int32_t> KindOf(const CMidiChunk& chunk)
{
    // The low byte is the type of a meta event or the status byte of a system event. The other
    // kinds get sub-type 0 here, and DeriveRawEvent reads the chunk's data into the event
    // afterwards.
    const int32_t value = chunk.GetEventData().value1 & 0xFF;
    switch (chunk.tag) {
    case tags::MetaEvent:
        return {status::Meta, value};
    case tags::SysExEvent:
        return {value == status::SysEx ? status::SysEx : status::SysCommon, value};
    case tags::PitchBend:
        return {status::PitchBend, 0};
    case tags::ProgramChange:
        return {status::ProgramChange, 0};
    case tags::ChannelPressure:
        return {status::ChannelPressure, 0};
    case tags::KeyPressure:
        return {status::KeyPressure, 0};
    default:
        return {status::ControlChange, 0};
    }
}

// Keep counts orders from 1, so the third event of a measure gets 3 - 1048576 = -1048573. Events
// that are moved forward in this way keep their order among themselves.
constexpr int32_t BeforeAllPrograms = 1 << 20; // also before those that a track begins with by itself

/// A reset of the synthesiser takes back the programs before it, and a bank counts from the next one.
bool PreparesPrograms(const CMidiTrackEvent& event)
{
    const int32_t number = event.GetSubType();
    const bool isBank = number == controller::Bank || number == controller::Bank + controller::FirstLowByte;
    return event.GetKind() == status::SysEx || (event.GetKind() == status::ControlChange && isBank);
}

/// Appoggiaturas delay the notes that are struck behind them, but not one that still sounds.
bool IsHeldOver(const CNoteBaseChunk& note)
{
    // A tie from a grace note does not count. The grace note takes its time from this note, which
    // must then begin at the delayed moment.
    const CNoteBaseChunk* previous = note.GetPrevTiedNote();
    return previous != nullptr && !previous->IsGrace();
}

/// A grace note gives way to what follows it in its voice, unless it is held into the chord behind, as in an arpeggio
/// that is written out. The note before grace notes gives way to them, unless it is tied to the one behind them.
int32_t PlayedLengthOf(const CNoteBaseChunk& note)
{
    const CDurationChunk& stem = *note.GetStem();
    const int32_t length = stem.GetLength(false);
    const CNoteBaseChunk* tied = note.GetNextTiedNote();
    if (stem.GetGraceKind() == 0 && tied != nullptr)
        return length;
    // StretchOf also moves a start before the bar to 0, so the lengths below are measured from
    // where the note really begins.
    const int32_t start = std::max(stem.GetStartTime(), 0);
    // Only grace notes get here with a tie. One that starts at 0 and is tied to a chord at 60
    // sounds for 60, even if another grace note of its voice starts at 20.
    if (tied != nullptr && tied->GetMeasure() == note.GetMeasure() && tied->GetStem()->GetStartTime() > start)
        return tied->GetStem()->GetStartTime() - start;
    const CDurationChunk* next = stem.GetMeasure()->GetNextVoiceChunk(&stem, stem.GetVoice());
    const bool isBesideGrace = stem.GetGraceKind() != 0 || (next != nullptr && next->GetGraceKind() != 0);
    // Without a later start behind it the note keeps its length; the difference would be zero or
    // negative.
    if (!isBesideGrace || next == nullptr || next->GetStartTime() <= start)
        return length;
    // A note of length 480 at time 0 whose grace note starts at 420 is played for 420.
    return std::min(length, next->GetStartTime() - start);
}

/// Derives one measure. Whatever was derived in it before and is not derived again is deleted.
class MeasureDeriver
{
public:
    explicit MeasureDeriver(CMidiMeasure& measure) : measure(measure), system(measure.GetSystem()) {}

    void DeriveStaff(const CMeasure& source);
    void DeriveConductor(const CSystem& bar);
    void DeriveDrums(const DrumTrackPlan& plan);
    void DeleteOthers();

private:
    // In ticks from the start of the bar.
    struct Stretch
    {
        int32_t offset;
        int32_t duration;
    };

    int32_t TicksOf(int32_t time) const;
    Stretch StretchOf(int32_t time, int32_t length) const;
    void Keep(CMidiTrackEvent& event);
    template <class Event, class Make>
    Event& Provide(CScoreObject& source, Make make);

    void DeriveKey(const CMeasure& source);
    void DeriveNote(CNoteBaseChunk& source);
    void DeriveLyric(CVerticalEventChunk& source);
    void DeriveRawEvent(CMidiChunk& source);
    void DerivePedals(const CMeasure& source);
    void DerivePedal(const CMeasureChunk& sign, const std::vector<uint8_t>& values, CStaff& staff);

    void DeriveDrumController(int32_t number, int32_t value, CMidiInstrument& drums);

    CMidiMeasure& measure;
    CMidiSystem& system;
    std::vector<const CMidiTrackEvent*> kept;
};

int32_t MeasureDeriver::TicksOf(int32_t time) const
{
    // A time before the bar counts as its start, and one behind it as its end. The duration must
    // be up to date by now, which is why Derive applies the bar settings first.
    return std::min(system.ScoreLengthToTicks(std::max(time, 0)), system.GetDuration());
}

// Both ends are rounded alike, so that one note ends exactly where the next begins. Nothing sounds beyond the bar.
MeasureDeriver::Stretch MeasureDeriver::StretchOf(int32_t time, int32_t length) const
{
    time = std::max(time, 0);
    // The duration is the difference of two converted times, not a converted length. If the ends
    // of two notes fall on ticks 107 and 213, the second lasts 106 ticks and starts exactly at
    // 107.
    return {TicksOf(time), TicksOf(time + std::max(length, 0)) - TicksOf(time)};
}

// Events at the same time come in the order of their elements.
void MeasureDeriver::Keep(CMidiTrackEvent& event)
{
    kept.push_back(&event);
    event.SetDerived(true);
    // The first event kept gets 1, so the order of the calls is the order at equal times. A caller
    // that needs another order sets it after Keep, as raw events and tempos do.
    event.SetOrder(static_cast<int32_t>(kept.size()));
}

/// Returns the partner of the element: the one it has, brought into this measure, or a new one.
template <class Event, class Make>
Event& MeasureDeriver::Provide(CScoreObject& source, Make make)
{
    // The cast is unchecked. It relies on each kind of element being paired with one event type in
    // all calls.
    auto* event = static_cast<Event*>(source.GetPartner());
    if (event == nullptr) {
        // Keep runs before AddEvent, so the event has its order when it enters the measure.
        auto made = make();
        made->SetPartner(&source);
        Keep(*made);
        return static_cast<Event&>(measure.AddEvent(std::move(made)));
    }
    // The element may have come from another bar. Its event moves along instead of being made
    // anew.
    if (event->GetMeasure() != &measure)
        measure.AddEvent(event->DetachFromMeasure());
    Keep(*event);
    return *event;
}

void MeasureDeriver::DeleteOthers()
{
    // Sorted by address for the search below. The sequence of the calls is lost here, but Keep has
    // already stored it in the events, so this has to be the last step.
    std::sort(kept.begin(), kept.end());
    // Collected first, because removing an event changes the list that is being walked.
    std::vector<CMidiTrackEvent*> going;
    for (const auto& event : measure.GetEvents()) {
        // Pinned program changes are not met by the derivation, so without this exception they
        // would be deleted each time.
        const bool isAutomatic = event->GetKind() == status::ProgramChange && event->IsPinned();
        if (event->IsDerived() && !isAutomatic && !std::binary_search(kept.begin(), kept.end(), event.get()))
            going.push_back(event.get());
    }
    for (CMidiTrackEvent* event : going)
        measure.RemoveEvent(*event);
}

// The measure of a staff

void MeasureDeriver::DeriveStaff(const CMeasure& source)
{
    measure.SetRepeatsPrevious(source.RepeatsLast());
    measure.derivedContext = ContextOf(source);
    // Key and pedals are kept before the notes and so have lower orders. At the same tick the
    // pedal is moved before a note is struck.
    DeriveKey(source);
    DerivePedals(source);
    for (const auto& chunk : source.GetChunks()) {
        if (chunk->tag == tags::VerticalEvent) {
            auto& event = static_cast<CVerticalEventChunk&>(*chunk);
            DeriveLyric(event);
            for (CNoteBaseChunk* note : event.CollectNotes())
                DeriveNote(*note);
        }
        else if (auto* raw = dynamic_cast<CMidiChunk*>(chunk.get())) {
            // Several tags belong to this class, so the type is tested instead of the tag.
            DeriveRawEvent(*raw);
        }
    }
}

void MeasureDeriver::DeriveKey(const CMeasure& source)
{
    // The first bar has no bar before it, which counts as NoKey, so its key is written. Where a
    // key is merely repeated nothing is kept, and an event from an earlier pass goes in
    // DeleteOthers.
    if (KeyOf(&source) == NoKey || KeyOf(&source) == KeyOf(source.GetPrevSystemMeasure()))
        return;
    const int32_t id = source.GetKeySignature()->GetId();
    // The event is found by the id of the key signature, not as its partner.
    auto* key = dynamic_cast<CMidiMetaKeySignature*>(measure.FindEventById(id));
    if (key == nullptr)
        key = &measure.AddEvent(std::make_unique<CMidiMetaKeySignature>(id));
    key->SetKey(KeyOf(&source));
    Keep(*key);
}

void MeasureDeriver::DeriveNote(CNoteBaseChunk& source)
{
    // A note that is skipped here is not kept, so an event still marked as derived from it is
    // removed at the end.
    if (measure.GetTrack().releasedNotes.count(source.GetId()) != 0)
        return;
    const CDurationChunk& stem = *source.GetStem();
    // The time shift is taken back. A chord on time 480 that is delayed by 60 starts at 540: it is
    // written at 480 and played at 540.
    const Stretch written =
        StretchOf(stem.GetStartTime() - stem.GetVerticalEvent()->GetTimeShift(), stem.GetLength(true));
    // A note that is held over is played from its written start. With the delay there would be a
    // gap at the tie, and NotesAreContiguous would refuse it.
    const Stretch played = IsHeldOver(source) ? written : StretchOf(stem.GetStartTime(), PlayedLengthOf(source));
    auto& note = Provide<CMidiNote>(
        source, [&] { return std::make_unique<CMidiNote>(source.GetId(), 0, 0, played.offset, played.duration); });

    // What a group has tied to the note goes; the group makes it again.
    while (note.GetNextTiedNote() != nullptr && note.GetNextTiedNote()->GetGeneratingGroup() != nullptr) {
        // The link and the measure are read from the note while it exists. Detaching hands over
        // its ownership, and as nobody takes it, the note is deleted.
        CMidiNote* further = note.GetNextTiedNote()->GetNextTiedNote();
        note.GetNextTiedNote()->GetMeasure()->RegisterChange();
        note.GetNextTiedNote()->DetachFromMeasure();
        note.SetNextTiedNote(further);
    }
    note.SetNextOrnamentNote(nullptr);
    note.SetNoteChunk(&source);
    note.ReadData(source.GetMidiKey(), source.GetVelocity());
    note.SetTimeOffsets(played.offset, written.offset);
    note.SetDurations(played.duration, written.duration);

    // A tie carries the accidental into the next bar.
    const CMidiNote* tied = MidiNoteOf(source.GetNextTiedNote());
    // Ties need equal pitches, so the next note has to be derived again before Finish links the
    // two.
    if (tied != nullptr && tied->GetPitch() != note.GetPitch())
        tied->GetMeasure()->RegisterChange();

    // A trill is looked for only when the note is tied on. The accidental takes the low eight bits
    // and the speed those above: speed 3 and accidental 1 give 769, and 0 stands for no trill.
    const CTrillChunkData* trill = tied == nullptr ? nullptr : FindTrillOverTies(source);
    if (!note.SetTrillOverTies(trill == nullptr ? 0 : trill->GetSpeed() << 8 | trill->GetAccidental()))
        return;
    // The trill sounds through the whole chain, so the walk goes on past the next note. Notes that
    // have no event yet are passed over.
    for (const CNoteBaseChunk* held = source.GetNextTiedNote(); held != nullptr; held = held->GetNextTiedNote()) {
        if (const CMidiNote* partner = MidiNoteOf(held))
            partner->GetMeasure()->RegisterChange();
    }
}

void MeasureDeriver::DeriveLyric(CVerticalEventChunk& source)
{
    // Only the first lyric is played. When it is empty nothing is kept, and the former event
    // disappears with DeleteOthers.
    if (source.GetLyrics().empty() || source.GetLyrics().front().IsEmpty())
        return;
    auto& lyric = Provide<CMidiLyricText>(source, [&] { return std::make_unique<CMidiLyricText>(source.GetId()); });
    lyric.SetTimeOffsets(TicksOf(source.GetTime()), TicksOf(source.GetTime()));
    lyric.SetString(CMidiLyricText::SyllableToText(source.GetLyrics().front()));
}

void MeasureDeriver::DeriveRawEvent(CMidiChunk& source)
{
    // The score says in its own ways where it ends, and what its tempos and metres are.
    const std::pair<int32_t, int32_t> kind = KindOf(source);
    if (kind.first == status::Meta &&
        (kind.second == meta::EndOfTrack || kind.second == meta::Tempo || kind.second == meta::TimeSignature))
        return;
    auto& event =
        Provide<CMidiTrackEvent>(source, [&] { return CreateMidiTrackEvent(source.GetId(), kind.first, kind.second); });
    event.SetTimeOffsets(TicksOf(source.GetTime()), TicksOf(source.GetTime()));
    event.ReadChunkData(source.GetEventData());
    // Such an event needs an instrument for its channel. A chunk without a voice, below 0, takes
    // that of the first voice.
    if (event.IsChannelEvent())
        event.SetInstrument(&source.GetStaff()->GetVoiceInstrument(std::max(source.GetVoice(), 0)));
    if (PreparesPrograms(event))
        event.SetOrder(event.GetOrder() - BeforeAllPrograms);
}

// The staves under one brace share their pedal.
void MeasureDeriver::DerivePedals(const CMeasure& source)
{
    CStaff& staff = source.GetStaff();
    const bool isBraced = (staff.GetPrevStaff() != nullptr && staff.IsInGrandStaffWith(*staff.GetPrevStaff())) ||
                          (staff.GetNextStaff() != nullptr && staff.IsInGrandStaffWith(*staff.GetNextStaff()));
    // The staff's own signs always count, those of other staves only under a common brace. Each
    // staff gets its own copy of the events, for its own instruments: a pedal sign under the left
    // hand also puts events into the measure of the right hand.
    for (const auto& other : source.GetSystem().GetMeasures()) {
        if (other.get() != &source && !(isBraced && staff.IsInGrandStaffWith(other->GetStaff())))
            continue;
        for (const auto& chunk : other->GetChunks()) {
            if (chunk->tag == tags::PedalStep)
                DerivePedal(*chunk, static_cast<const CLongPedalStepChunk&>(*chunk).GetDamperValues(), staff);
            else if (chunk->tag == tags::Pedal &&
                     static_cast<const CPedalChunk&>(*chunk).GetKind() == CPedalChunk::Press)
                DerivePedal(*chunk, {0, MostMidiData}, staff); // it first lifts a pedal that is still down
            else if (chunk->tag == tags::Pedal)
                DerivePedal(*chunk, {0}, staff);
        }
    }
}

void MeasureDeriver::DerivePedal(const CMeasureChunk& sign, const std::vector<uint8_t>& values, CStaff& staff)
{
    // One sign makes several events, so it cannot have a single partner, nor can they share its
    // id. The id of the sign and a running index identify them instead. When a sign gets fewer
    // values the indices move up, the first events are given new values, and the rest are not
    // kept.
    const auto provide = [&](int index) -> CMidiControlEvent& {
        for (const auto& event : measure.GetEvents()) {
            auto* known =
                event->GetKind() == status::ControlChange ? static_cast<CMidiControlEvent*>(event.get()) : nullptr;
            if (known != nullptr && known->link.chunkId == sign.GetId() && known->link.index == index)
                return *known;
        }
        auto made = std::make_unique<CMidiControlEvent>(measure.GetMidi().NextObjectId());
        made->link = {sign.GetId(), index};
        return measure.AddEvent(std::move(made));
    };
    int index = 0;
    // Voices may play on different instruments, so each one gets all the values. With two values
    // per sign the events of the second voice have the indices 2 and 3.
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        for (const uint8_t value : values) {
            CMidiControlEvent& event = provide(index++);
            Keep(event);
            event.SetTimeOffsets(TicksOf(sign.GetTime()), TicksOf(sign.GetTime()));
            event.SetControl({controller::Sustain, value});
            event.SetInstrument(&staff.GetVoiceInstrument(voice));
        }
    }
}

// The measure of the automatic drum track

void MeasureDeriver::DeriveDrums(const DrumTrackPlan& plan)
{
    CMidi& midi = measure.GetMidi();
    CMidiInstrument& drums = *midi.GetInstrumentList().GetDrumInstrument();
    // Pan and volume are set once, at the start of the track, and hold from there.
    if (measure.GetPrevious() == nullptr) {
        DeriveDrumController(controller::Pan, drums.GetPan(), drums);
        DeriveDrumController(controller::Volume, drums.GetVolume(), drums);
    }
    const CDrumData* pattern = plan.FindEntryForBar(system.GetIndex());
    if (pattern == nullptr)
        return;
    // There is no element behind a drum note, so the notes of the last pass are simply used up in
    // turn. They are reversed because the next one is taken from the back. Of five known notes
    // three hits take the first three; the other two are not kept and go.
    std::vector<CMidiNote*> known = measure.CollectNotes();
    std::reverse(known.begin(), known.end());
    for (const DrumNote& hit : GetDrumNotes(*pattern, system)) {
        // A new note is put on the list only to be taken off again just below, so both cases share
        // one path.
        if (known.empty())
            known.push_back(&measure.AddEvent(std::make_unique<CMidiNote>(midi.NextObjectId())));
        CMidiNote& note = *known.back();
        known.pop_back();
        Keep(note);
        note.ReadData(hit.key, hit.velocity);
        note.SetTimeOffsets(hit.offset, hit.offset);
        note.SetDurations(hit.length, hit.length);
        note.SetInstrument(&drums);
    }
}

void MeasureDeriver::DeriveDrumController(int32_t number, int32_t value, CMidiInstrument& drums)
{
    // There is one event per controller number, so a second pass finds and updates it.
    auto* event = static_cast<CMidiControlEvent*>(measure.FindEventOfKindFrom(0, status::ControlChange, number));
    if (event == nullptr)
        event = &measure.AddEvent(std::make_unique<CMidiControlEvent>(measure.GetMidi().NextObjectId()));
    Keep(*event);
    event->ReadData(number, value);
    event->SetInstrument(&drums);
}

// The measure of the special track

/// Small notes that sound on the beat and delay the note under a tempo mark are played in its tempo, too.
int32_t StartOfTempo(const CMeasureChunk& mark)
{
    const CVerticalEventChunk* event = mark.GetMeasure()->FindEventOfSign(mark.GetPosition());
    // The delay is taken back only for a mark exactly at the time of its event. With both at 480
    // and a shift of 60 the tempo starts at 420.
    const int32_t delay = event != nullptr && mark.GetTime() == event->GetTime() ? event->GetTimeShift() : 0;
    return mark.GetTime() - delay;
}

// The tempos get their values later, from DeriveTempos.
void MeasureDeriver::DeriveConductor(const CSystem& bar)
{
    // A time signature is kept in the first bar and where the metre changes. This reads the metre
    // of the bar before, so its settings must have been applied too.
    if (system.GetPrevious() == nullptr || system.GetPrevious()->GetMetre() != system.GetMetre()) {
        CMidiTimeSignature* signature = system.GetTimeSignatureEvent();
        Keep(signature != nullptr ? *signature : measure.AddEvent(std::make_unique<CMidiTimeSignature>(bar.GetId())));
    }

    std::vector<CMeasureChunk*> marks;
    for (const auto& source : bar.GetMeasures()) {
        if (source == nullptr || source->GetStaff().IsOssia())
            continue;
        for (const auto& chunk : source->GetChunks()) {
            if (chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol || chunk->tag == tags::TempoRubato)
                marks.push_back(chunk.get());
        }
    }
    // Of those at the same moment the last one counts.
    std::vector<int32_t> orders;
    for (const CMeasureChunk* mark : marks)
        orders.push_back(mark->GetId());
    std::sort(orders.begin(), orders.end());
    // At equal times the mark that counts more goes behind the other, so its tempo is the one that
    // stays in force.
    std::sort(marks.begin(), marks.end(), [](const auto* a, const auto* b) {
        return a->GetTime() != b->GetTime() ? a->GetTime() < b->GetTime() : CountsMore(*b, *a);
    });
    for (size_t i = 0; i < marks.size(); ++i) {
        CMeasureChunk& mark = *marks[i];
        auto& tempo = Provide<CMidiTempo>(mark, [&] { return std::make_unique<CMidiTempo>(mark.GetId()); });
        tempo.SetTimeOffsets(TicksOf(StartOfTempo(mark)), TicksOf(StartOfTempo(mark)));
        // This replaces the order from Keep. The ids are sorted apart from the marks: if the
        // earlier mark has id 12 and the later one 7, they get the orders 7 and 12.
        tempo.SetOrder(orders[i]);
    }
}

/// Rubato marks and "a tempo" depend on tempos that may stand far before them, so all are read in one walk.
void DeriveTempos(const CMidiPart& part)
{
    // The last tempo that was stated outright; rubato marks are measured against it and do not
    // change it.
    int32_t stated = part.GetMidi().GetScore()->GetDefaultQuarterTempo();
    // The tempo that "a tempo" without a value goes back to.
    int32_t toReturnTo = stated;
    for (CMidiTrackEvent* event : part.GetFirstTrack().CollectEvents()) {
        auto* tempo = event->IsMeta(meta::Tempo) ? static_cast<CMidiTempo*>(event) : nullptr;
        const ITempoChange* change = tempo == nullptr ? nullptr : tempo->GetTempoChange();
        if (change == nullptr)
            continue;
        if (const auto* rubato = dynamic_cast<const CTempoRubatoChunk*>(change)) {
            // Two rubato marks in a row do not add up, since both start from the stated tempo. The
            // result is at least 1, so that no tempo is zero or negative.
            tempo->SetBpm(std::max(rubato->ApplyTo(stated), 1));
            continue;
        }
        const auto* word = dynamic_cast<const CTempoSymbolChunk*>(change);
        const bool isATempo = word != nullptr && word->GetKind() == CTempoSymbolChunk::ATempo;
        // After a mark of 100 an "a tempo" with the value 90 sets 90 but leaves toReturnTo at 100,
        // so a later one without a value gives 100 again.
        stated = isATempo && word->GetTempoValue() == 0 ? toReturnTo : change->GetTempo();
        toReturnTo = isATempo ? toReturnTo : stated;
        tempo->SetBpm(std::max(stated, 1));
    }
}

// Ties

/// Only notes of one key are tied, and only when the second begins where the first ends.
bool NotesAreContiguous(const CMidiNote* first, const CMidiNote* second)
{
    if (first == nullptr || second == nullptr || first->GetPitch() != second->GetPitch())
        return false;
    const int32_t end = first->GetTimeOffset() + first->GetDuration();
    // An end at 159 and a start at 160 are still tied, an end at 158 is not. The order keeps a
    // note from being tied to itself or backwards.
    if (first->GetMeasure() == second->GetMeasure())
        return first->GetOrder() < second->GetOrder() && std::abs(second->GetTimeOffset() - end) <= WidestTiedGap;
    // Across the barline the second note must start exactly at 0, while the first may stop one
    // tick short: 1919 is enough in a bar of 1920.
    return second->GetMeasure() == first->GetMeasure()->GetNext() && second->GetTimeOffset() == 0 &&
           end + WidestTiedGap >= first->GetMeasure()->GetDuration();
}

/// A chain must end on the channel on which it began, even when its tie leads into another voice.
void BindInstrument(const CMidiNote* note)
{
    // A chain that starts with a note without an element in the score is left as it is.
    const CNoteBaseChunk* first = note == nullptr ? nullptr : note->GetFirstTiedNote().GetNoteChunk();
    if (first != nullptr)
        note->GetFirstTiedNote().SetInstrument(&note->GetTrack()->GetStaff()->GetVoiceInstrument(first->GetVoice()));
}

void DeriveTies(CMidiNote& note, const CNoteBaseChunk& source)
{
    CMidiNote* previous = MidiNoteOf(source.GetPrevTiedNote());
    CMidiNote* next = MidiNoteOf(source.GetNextTiedNote());
    // Read before the links change. If this note was tied to it and no longer is, it begins a
    // chain of its own and needs its own instrument.
    const CMidiNote* formerNext = note.GetNextTiedNote();
    note.SetPrevTiedNote(NotesAreContiguous(previous, &note) ? previous : nullptr);
    note.SetNextTiedNote(NotesAreContiguous(&note, next) ? next : nullptr);
    // Must follow the new links, because the first note of the chain is found through them.
    BindInstrument(&note);
    BindInstrument(formerNext);
}

} // namespace

PartDeriver::PartDeriver(CMidiPart& part) : part(part), barIsSet(part.GetSystemCount()) {}

void PartDeriver::ApplyBarSettings(CMidiSystem& system)
{
    // The settings are needed by each track of the bar, and by the next bar's special track, but
    // are applied once in a flush.
    if (barIsSet[system.GetIndex()])
        return;
    barIsSet[system.GetIndex()] = true;
    const CSystem& bar = *system.GetScoreSystem();
    // The old values are read before they are overwritten, to tell below what has changed.
    const MidiMetre oldMetre = system.GetMetre();
    const std::pair<int32_t, int32_t> oldLengths = {system.GetLength(), system.GetRepeatCount()};

    MidiMetre metre;
    if (bar.GetTimeSignature() != nullptr) {
        metre.numerator = bar.GetTimeSignature()->GetSignature().numerator;
        metre.denominator = bar.GetTimeSignature()->GetSignature().denominator;
    }
    system.StoreMetre(metre);
    system.SetRepeatCount(bar.GetMultiRestCount());
    // A bar that follows its metre or has no content gets no length of its own.
    const bool lastsAsWritten = !bar.FollowsMetre() && bar.GetContentLength() > 0;
    system.SetScoreLength(lastsAsWritten ? std::optional(bar.GetContentLength()) : std::nullopt);

    // Whether the next bar shows a time signature depends on this metre.
    if (metre != oldMetre && system.GetNext() != nullptr)
        system.GetNext()->GetFirstMeasure().RegisterChange();
    // Offsets are cut at the end of the bar, so all its tracks are derived again, and the bars
    // behind it start at other times.
    if (oldLengths != std::pair(system.GetLength(), system.GetRepeatCount())) {
        part.GetMidi().StopForEdit();
        firstMovedBar = std::min(firstMovedBar, system.GetIndex());
        RegisterBar(system);
    }
}

void PartDeriver::Derive(CMidiMeasure& measure)
{
    CMidiSystem& system = measure.GetSystem();
    if (system.GetScoreSystem() == nullptr || part.GetMidi().GetScore() == nullptr)
        return;
    ApplyBarSettings(system);

    // The groups of the last pass go before their notes are changed; new ones are made from the
    // notes derived below.
    measure.SetOwnGroups({});
    MeasureDeriver deriver(measure);
    if (measure.GetTrack().IsSpecial()) {
        // The bar before may not have been derived in this flush, yet DeriveConductor compares its
        // metre with this one.
        if (system.GetPrevious() != nullptr)
            ApplyBarSettings(*system.GetPrevious());
        deriver.DeriveConductor(*system.GetScoreSystem());
        if (part.GetMidi().playsMarks)
            measure.SetOwnGroups(MakeTempoGroups(measure));
    }
    else if (measure.GetTrack().IsDrumTrack()) {
        deriver.DeriveDrums(part.GetMidi().GetScore()->GetDrumTrackPlan());
    }
    else if (const CMeasure* source = measure.GetScoreMeasure()) {
        deriver.DeriveStaff(*source);
        if (part.GetMidi().playsMarks)
            measure.SetOwnGroups(MakeMarkGroups(measure));
        // A new clef, key or dynamic may run on into the next bar. That bar makes the same test
        // when it is derived, so the change travels from bar to bar until a context agrees.
        const CMidiMeasure* next = measure.GetNext();
        if (next != nullptr && next->GetScoreMeasure() != nullptr &&
            ContextOf(*next->GetScoreMeasure()) != next->derivedContext)
            RegisterBar(next->GetSystem());
    }
    // A measure without a source in the score also gets here. It has kept nothing, so its derived
    // events go.
    deriver.DeleteOthers();
}

void PartDeriver::Finish(const std::vector<CMidiMeasure*>& derived)
{
    if (part.GetScorePart() == nullptr)
        return;
    // When no bar has changed its length firstMovedBar is still INT_MAX, and the count of the bars
    // is passed instead.
    part.UpdateStartTimes(std::min(firstMovedBar, part.GetSystemCount()));
    // The partner of a tied note may lie in a bar that was derived later, so ties have to wait
    // until now. Notes without an element, such as drum notes, are passed over.
    for (const CMidiMeasure* measure : derived) {
        for (CMidiNote* note : measure->CollectNotes()) {
            if (note->GetNoteChunk() != nullptr)
                DeriveTies(*note, *note->GetNoteChunk());
        }
    }
    DeriveTempos(part);
}

} // namespace vx
