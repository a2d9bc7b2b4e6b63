/*
 * Keeps the values of MIDI meta events and converts them to and from the bytes of their bodies,
 * and for tempos and metres also into sequencer commands. GetData and SetData are the two
 * directions; a SetData that refuses a body returns false and leaves the event as it was. Most
 * values sit in the event itself, but a time signature inside a measure reads and writes the metre
 * of that measure's system. End-of-track and tempo events can also be known to their track or
 * Midi, so their detach handlers clear that reference.
 */
#include "MIDI/Events/MidiMetaEvents.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/ScoreSyncObject.h"

#include <algorithm>

namespace vx {

namespace {

struct MetaTypeName
{
    int32_t type;
    TextId text;
};

// Searched from front to back by GetMetaTypeName, so neither the order of the rows nor gaps in the
// text numbers matter.
constexpr MetaTypeName MetaTypeNames[] = {
    {meta::SequenceNumber, 20506}, {meta::Text, 20507},           {meta::Copyright, 20508},
    {meta::TrackName, 20509},      {meta::InstrumentName, 20510}, {meta::Lyric, 20511},
    {meta::Marker, 20512},         {meta::CuePoint, 20513},       {meta::ProgramName, 20542},
    {meta::DeviceName, 20541},     {meta::ChannelPrefix, 20514},  {meta::PortPrefix, 20540},
    {meta::EndOfTrack, 20515},     {meta::Tempo, 20516},          {meta::SmpteOffset, 20517},
    {meta::TimeSignature, 20518},  {meta::KeySignature, 20519},   {meta::SequencerSpecific, 20520},
};
constexpr TextId UndefinedMetaName = 20521;

constexpr int TempoSize = 3;
constexpr int MostDenominatorExponent = 7;

MidiBytes EncodeNumber(int32_t value, int byteCount)
{
    CMidiFileBuffer buffer;
    buffer.WriteNumber(value, byteCount);
    return buffer.TakeBytes();
}

// The temporary buffer takes over the bytes and lives until the number has been read.
int32_t DecodeNumber(MidiBytes body, int byteCount)
{
    return static_cast<int32_t>(CMidiFileBuffer(std::move(body)).ReadNumber(byteCount));
}

// Counts halvings down to 1, so 8 gives 3. A value that is no power of two is rounded down (6
// gives 2), and 1 or less gives 0.
uint8_t ExponentOf(int32_t denominator)
{
    uint8_t exponent = 0;
    for (; denominator > 1; denominator /= 2)
        ++exponent;
    return exponent;
}

} // namespace

CString GetMetaTypeName(int32_t type)
{
    for (const MetaTypeName& name : MetaTypeNames) {
        if (name.type == type)
            return StringTableText(name.text);
    }
    return StringTableText(UndefinedMetaName);
}

const CMidiMetaEvent& CMidiMetaEvent::GetPlayedEvent(int message) const
{
    // A message number of 0 or more means this event itself. Only a negative one looks back along
    // the track, and without a track or an earlier event the result is again this event. The
    // search is for the same type, which the casts in the GetMessage methods rely on.
    const CMidiTrackEvent* earlier =
        message >= 0 || GetTrack() == nullptr ? nullptr : GetTrack()->FindPreviousEvent(this, status::Meta, type);
    return earlier == nullptr ? *this : static_cast<const CMidiMetaEvent&>(*earlier);
}

// Unknown types

std::unique_ptr<CMidiTrackEvent> CMidiMetaData::CopyValues() const { return std::make_unique<CMidiMetaData>(*this); }

bool CMidiMetaData::SetData(MidiBytes body)
{
    data = std::move(body);
    return true;
}

// The end of a track

std::unique_ptr<CMidiTrackEvent> CMidiMetaEOT::CopyValues() const { return std::make_unique<CMidiMetaEOT>(*this); }

bool CMidiMetaEOT::IsPinned() const { return GetMidi() != nullptr && GetMidi()->GetScore() != nullptr; }

void CMidiMetaEOT::OnAttached() { GetTrack()->SetEndOfTrack(this); }

void CMidiMetaEOT::OnDetached(CMidiMeasure& former)
{
    // Another event may have been registered as the track's end by now; that one must stay.
    if (former.GetTrack().GetEndOfTrack() == this)
        former.GetTrack().SetEndOfTrack(nullptr);
}

// Keys

CMidiMetaKeySignature::CMidiMetaKeySignature(int32_t id, int sharps, int newMode)
    : CMidiMetaEvent(id, meta::KeySignature)
{
    SetKey(sharps);
    SetMode(newMode);
}

std::unique_ptr<CMidiTrackEvent> CMidiMetaKeySignature::CopyValues() const
{
    return std::make_unique<CMidiMetaKeySignature>(*this);
}

// Out-of-range input is limited, not refused: 9 sharps become 7.
void CMidiMetaKeySignature::SetKey(int sharps) { key = std::clamp(sharps, -MostSharps, MostSharps); }

void CMidiMetaKeySignature::SetMode(int newMode) { mode = std::clamp<int>(newMode, Major, Minor); }

bool CMidiMetaKeySignature::SetData(MidiBytes body)
{
    if (body.size() < 2)
        return false;
    // The byte is signed: 0xFD is read as -3, three flats. Without the cast it would be 253 and
    // end up as 7 sharps.
    SetKey(static_cast<int8_t>(body[0]));
    SetMode(body[1]);
    return true;
}

// Numbers

std::unique_ptr<CMidiTrackEvent> CMidiMetaNumber::CopyValues() const
{
    return std::make_unique<CMidiMetaNumber>(*this);
}

int CMidiMetaNumber::GetByteCount() const { return GetSubType() == meta::SequenceNumber ? 2 : 1; }

MidiBytes CMidiMetaNumber::GetData() const { return EncodeNumber(number, GetByteCount()); }

bool CMidiMetaNumber::SetData(MidiBytes body)
{
    // The size depends on the type: a sequence number needs two bytes, the other types one. Bytes
    // beyond that are allowed.
    if (static_cast<int>(body.size()) < GetByteCount())
        return false;
    number = DecodeNumber(std::move(body), GetByteCount());
    return true;
}

std::unique_ptr<CMidiTrackEvent> CMidiMetaSMPTE::CopyValues() const { return std::make_unique<CMidiMetaSMPTE>(*this); }

bool CMidiMetaSMPTE::SetData(MidiBytes body)
{
    if (body.size() < start.size())
        return false;
    std::copy_n(body.begin(), start.size(), start.begin());
    return true;
}

// Tempos

CMidiTempo::CMidiTempo(int32_t id, int32_t value) : CMidiMetaEvent(id, meta::Tempo) { SetMicroseconds(value); }

std::unique_ptr<CMidiTrackEvent> CMidiTempo::CopyValues() const { return std::make_unique<CMidiTempo>(*this); }

// The upper limit is the largest number that fits into the TempoSize bytes written by GetData.
void CMidiTempo::SetMicroseconds(int32_t value) { microseconds = std::clamp(value, 0, MostMicroseconds); }

// Null both without a partner and with a partner that is no tempo change.
ITempoChange* CMidiTempo::GetTempoChange() const { return dynamic_cast<ITempoChange*>(GetPartner()); }

bool CMidiTempo::IsPinned() const { return GetMidi() != nullptr && GetMidi()->IsTempoEvent(*this); }

void CMidiTempo::OnDetached(CMidiMeasure& former)
{
    // The Midi must not go on referring to a tempo event that has left its measure.
    if (former.GetMidi().IsTempoEvent(*this))
        former.GetMidi().ForgetTempoEvent();
}

uint32_t CMidiTempo::GetMessage(int message) const
{
    return sequencer::Command(sequencer::SetTempo,
                              static_cast<const CMidiTempo&>(GetPlayedEvent(message)).microseconds);
}

MidiBytes CMidiTempo::GetData() const { return EncodeNumber(microseconds, TempoSize); }

bool CMidiTempo::SetData(MidiBytes body)
{
    if (body.size() < TempoSize)
        return false;
    // No clamping is needed here, since three bytes cannot exceed MostMicroseconds.
    microseconds = DecodeNumber(std::move(body), TempoSize);
    return true;
}

// Metres

std::unique_ptr<CMidiTrackEvent> CMidiTimeSignature::CopyValues() const
{
    auto copy = std::make_unique<CMidiTimeSignature>(*this);
    // While the original is in a bar, its own metreOutsideBar may be out of date, so the copy gets
    // the metre that is in force.
    copy->metreOutsideBar = GetSignature();
    return copy;
}

bool CMidiTimeSignature::DecodeMetre(const MidiBytes& body, MidiMetre& metre)
{
    // All checks come before the assignment, so metre is unchanged on failure. The second byte is
    // an exponent: 6, 3, 36, 8 gives 6/8 with 36 clocks and 8 thirty-seconds.
    if (body.size() < BodySize || body[0] == 0 || body[1] > MostDenominatorExponent)
        return false;
    metre = {body[0], 1 << body[1], body[2], body[3]};
    return true;
}

MidiMetre CMidiTimeSignature::GetSignature() const
{
    return GetMeasure() == nullptr ? metreOutsideBar : GetMeasure()->GetSystem().GetMetre();
}

uint32_t CMidiTimeSignature::GetMessage(int message) const
{
    const MidiMetre metre = static_cast<const CMidiTimeSignature&>(GetPlayedEvent(message)).GetSignature();
    // Packs the numerator above the exponent of the denominator: 6/8 becomes 0x060300. Clocks and
    // thirty-seconds are not sent.
    return sequencer::Command(sequencer::SetMetre, (metre.numerator & 0xFF) << 16 | ExponentOf(metre.denominator) << 8);
}

MidiBytes CMidiTimeSignature::GetData() const
{
    const MidiMetre metre = GetSignature();
    return {static_cast<uint8_t>(metre.numerator), ExponentOf(metre.denominator), static_cast<uint8_t>(metre.clocks),
            static_cast<uint8_t>(metre.thirtySeconds)};
}

bool CMidiTimeSignature::SetData(MidiBytes body)
{
    if (!DecodeMetre(body, metreOutsideBar))
        return false;
    // GetSignature reads the system's metre once the event is in a bar, so storing the value in
    // the event alone would have no effect there.
    if (GetMeasure() != nullptr)
        GetMeasure()->GetSystem().SetMetre(metreOutsideBar);
    return true;
}

} // namespace vx
