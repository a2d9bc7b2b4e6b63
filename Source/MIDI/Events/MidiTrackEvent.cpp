/*
 * Creates track events by kind and sub-type and keeps what they share: place in time, order and
 * the links to a measure, a performance group and watches. Changes of offset or order end in the
 * virtual Resort, which lets the measure sort the event again. Watches form a list that starts in
 * the event, and whichever side goes first undoes the link.
 */
#include "MIDI/Events/MidiTrackEvent.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/Performance/MidiNoteGroup.h"
#include "Score/Chunks/Midi/MidiChunk.h"

namespace vx {

namespace {

struct StatusName
{
    int32_t kind;
    TextId text;
};

constexpr StatusName StatusNames[] = {
    {status::NoteOn, 20484},        {status::NoteOff, 20485},       {status::KeyPressure, 20486},
    {status::ControlChange, 20487}, {status::ProgramChange, 20488}, {status::ChannelPressure, 20489},
    {status::PitchBend, 20490},     {status::SysEx, 20491},         {status::SysCommon, 20491},
    {status::Meta, 20492},
};

// A type without a class of its own becomes CMidiMetaData, which keeps the number, so this never
// returns null.
std::unique_ptr<CMidiTrackEvent> CreateMetaEvent(int32_t id, int32_t type)
{
    switch (type) {
    case meta::SequenceNumber:
    case meta::ChannelPrefix:
    case meta::PortPrefix:
        return std::make_unique<CMidiMetaNumber>(id, type);
    case meta::Text:
    case meta::Marker:
    case meta::CuePoint:
    case meta::ProgramName:
    case meta::DeviceName:
        return std::make_unique<CMidiMetaText>(id, type);
    case meta::Copyright:
        return std::make_unique<CMidiCopyrightText>(id);
    case meta::TrackName:
        return std::make_unique<CMidiTrackNameText>(id);
    case meta::InstrumentName:
        return std::make_unique<CMidiInstrumentNameText>(id);
    case meta::Lyric:
        return std::make_unique<CMidiLyricText>(id);
    case meta::EndOfTrack:
        return std::make_unique<CMidiMetaEOT>(id);
    case meta::Tempo:
        return std::make_unique<CMidiTempo>(id);
    case meta::SmpteOffset:
        return std::make_unique<CMidiMetaSMPTE>(id);
    case meta::TimeSignature:
        return std::make_unique<CMidiTimeSignature>(id);
    case meta::KeySignature:
        return std::make_unique<CMidiMetaKeySignature>(id);
    default:
        return std::make_unique<CMidiMetaData>(id, type);
    }
}

} // namespace

// The sub-type counts only for system messages and meta events; a controller's number has to be
// set afterwards. NoteOff has a name in the table above but no class here, so it gives null.
std::unique_ptr<CMidiTrackEvent> CreateMidiTrackEvent(int32_t id, int32_t kind, int32_t subType)
{
    switch (kind) {
    case status::NoteOn:
        return std::make_unique<CMidiNote>(id);
    case status::KeyPressure:
        return std::make_unique<CMidiKeyPressure>(id);
    case status::ControlChange:
        return std::make_unique<CMidiControlEvent>(id);
    case status::ProgramChange:
        return std::make_unique<CMidiProgramChange>(id);
    case status::ChannelPressure:
        return std::make_unique<CMidiChannelPressure>(id);
    case status::PitchBend:
        return std::make_unique<CMidiPitchBend>(id);
    case status::SysEx:
        return std::make_unique<CMidiSysExEvent>(id);
    case status::SysCommon:
        return std::make_unique<CMidiSysCommon>(id, subType);
    case status::Meta:
        return CreateMetaEvent(id, subType);
    default:
        return nullptr;
    }
}

MidiEventWatch::MidiEventWatch(CMidiTrackEvent& event, const void* view)
    : event(&event), view(view), next(event.watches)
{
    // The newest watch goes to the front, which is why GetViewRect finds it first.
    event.watches = this;
}

MidiEventWatch::~MidiEventWatch()
{
    // Once the event is gone its list is no longer maintained, and next may point to a deleted
    // watch.
    if (event == nullptr)
        return;
    // Walks over the pointers rather than the watches, so the head needs no special case: in C, B,
    // A, removing B makes C's pointer lead to A.
    MidiEventWatch** place = &event->watches;
    while (*place != this)
        place = &(*place)->next;
    *place = next;
}

// Measure, group, watches and the derived flag keep their defaults, so the copy starts without
// links and counts as not derived.
CMidiTrackEvent::CMidiTrackEvent(const CMidiTrackEvent& other)
    : CMidiObject(other.GetId()), kind(other.kind), timeOffset(other.timeOffset),
      originalTimeOffset(other.originalTimeOffset), order(other.order)
{}

CMidiTrackEvent::~CMidiTrackEvent()
{
    // The derived parts are already destroyed here, so the group can use only what this base class
    // holds.
    if (generatingGroup != nullptr)
        generatingGroup->OnEventDeleted(*this);
    // The watches belong to others and are only told, not deleted.
    for (MidiEventWatch* watch = watches; watch != nullptr; watch = watch->next)
        watch->event = nullptr;
}

std::unique_ptr<CMidiTrackEvent> CMidiTrackEvent::Clone() const
{
    std::unique_ptr<CMidiTrackEvent> copy = CopyValues();
    // The instrument is bound separately, because CopyValues leaves it out.
    if (copy != nullptr)
        copy->SetInstrument(GetInstrument());
    return copy;
}

void CMidiTrackEvent::Renumber(int32_t newId)
{
    SetId(newId);
    // The order was taken from the old id and does not follow the new one by itself.
    SetOrder(newId);
}

CString CMidiTrackEvent::GetStatusName(int32_t statusKind)
{
    for (const StatusName& name : StatusNames) {
        if (name.kind == statusKind)
            return StringTableText(name.text);
    }
    return {};
}

// Where it stands

CMidiTrack* CMidiTrackEvent::GetTrack() const { return measure == nullptr ? nullptr : &measure->GetTrack(); }

CMidi* CMidiTrackEvent::GetMidi() const { return measure == nullptr ? nullptr : &measure->GetMidi(); }

std::unique_ptr<CMidiTrackEvent> CMidiTrackEvent::DetachFromMeasure()
{
    // The caller gets ownership; null means that it stood in no measure.
    return measure == nullptr ? nullptr : measure->RemoveEvent(*this);
}

// Time

int32_t CMidiTrackEvent::GetAbsoluteTime(ValueMode mode) const
{
    return measure == nullptr ? 0 : measure->GetSystem().GetStartTime() + GetTimeOffset(mode);
}

bool CMidiTrackEvent::IsMeantBefore(int32_t time) const
{
    constexpr int32_t PartOfQuarter = 8; // as early as anybody plays or rounds
    const auto* note = dynamic_cast<const CMidiNote*>(this);
    // A note that continues a tie is judged by the start of the whole chain.
    const int32_t start = (note == nullptr ? this : &note->GetFirstTiedNote())->GetOriginalAbsoluteTime();
    const int32_t early = time - start;
    // In a score, or from an eighth of a quarter on, the written start decides. With a division of
    // 480, only an event less than 60 ticks early goes on to the closer test. The event must stand
    // in a measure.
    if (early <= 0 || GetMidi()->GetScore() != nullptr || early >= GetMidi()->GetDivision() / PartOfQuarter)
        return early > 0;
    // Lyrics and texts this close go with the notes behind the time. A note stays before it only
    // if at least half of it sounds there: 10 ticks early, one of 20 ticks does, one of 240 does
    // not.
    return note == nullptr ? !IsMeta(meta::Lyric) && !IsMeta(meta::Text)
                           : note->GetTiedDuration(ValueMode::Original) <= 2 * early;
}

void CMidiTrackEvent::SetTimeOffsets(int32_t offset, int32_t original)
{
    if (offset == timeOffset && original == originalTimeOffset)
        return;
    // Both offsets are set before the one call of Resort, so the measure never sorts by a
    // half-changed pair.
    timeOffset = offset;
    originalTimeOffset = original;
    Resort();
}

void CMidiTrackEvent::SetOrder(int32_t newOrder)
{
    // Stores the number in any case, but sorts only if it differs.
    if (std::exchange(order, newOrder) != newOrder)
        Resort();
}

void CMidiTrackEvent::Resort()
{
    // In no measure there is nothing to sort, so copies can be given times and order before they
    // are inserted.
    if (measure != nullptr)
        measure->ResortEvent(*this);
}

// Others that know it

CMidiChunk* CMidiTrackEvent::GetScoreChunk() const { return dynamic_cast<CMidiChunk*>(GetPartner()); }

MidiEventWatch* CMidiTrackEvent::GetViewRect(const void* view) const
{
    MidiEventWatch* watch = watches;
    while (watch != nullptr && watch->view != view)
        watch = watch->next;
    return watch;
}

} // namespace vx
