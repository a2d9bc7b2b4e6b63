// The values of each kind of event as the editors see them: what they are, and how they are read and changed.

#include "Framework/Core/StringTable.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiParam.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

using Info = MidiParamInfo;

constexpr TextId StatusTitle = 20708;
constexpr TextId TimeTitle = 20709;
constexpr TextId DurationTitle = 20710;
constexpr TextId ChannelTitle = 20711;
constexpr TextId DataTitle = 20712; // then those of the next four
constexpr TextId PitchTitle = 20718;

// From here on come titles that DescribeParam gives for a column in place of its usual one.
constexpr TextId VoiceTitle = 25005;
constexpr TextId PressureTitle = 25006;
constexpr TextId HighByteTitle = 25007;
constexpr TextId LowByteTitle = 25008;
constexpr TextId ControllerValueTitle = 25009;
constexpr TextId VelocityTitle = 25010;
constexpr TextId InstrumentTitle = 25011;
constexpr TextId PitchBendTitle = 25012;
constexpr TextId KeyTitle = 25013;
constexpr TextId TonalityTitle = 25014;
constexpr TextId HoursTitle = 25015; // then minutes, seconds, frames and their hundredths
constexpr TextId TempoTitle = 25020;
constexpr TextId SysExDataTitle = 25021;
constexpr TextId NumeratorTitle = 25022;
constexpr TextId DenominatorTitle = 25023;
constexpr TextId ClocksTitle = 25024;
constexpr TextId ThirtySecondsTitle = 25025;
constexpr TextId ValueTitle = 25026;
// This is an undo text and not a title: CMidiNote gives it for a change of pitch.
constexpr TextId EditPitchText = 137;

// In the order of the titles from HoursTitle on, since CMidiMetaSMPTE uses one index for both.
constexpr int32_t MostSmpte[] = {127, 59, 59, 29, 99};
// Tempo falls as the length of a beat grows, so the longest beat gives the lower limit.
constexpr int32_t SlowestTempo = MicrosecondsToBpm(CMidiTempo::MostMicroseconds);
constexpr int32_t FastestTempo = 0xFFFFFF;
constexpr int32_t MostByte = 255;

/// The title of a column where an event has none of its own for it.
TextId UsualTitle(param::Column column)
{
    switch (column) {
    case param::Status:
        return StatusTitle;
    case param::Channel:
        return ChannelTitle;
    case param::Time:
        return TimeTitle;
    case param::Duration:
        return DurationTitle;
    case param::Pitch:
        return PitchTitle;
    case param::Data1:
    case param::Data2:
    case param::Data3:
    case param::Data4:
    case param::Data5:
        // The data titles have consecutive numbers, so Data3 gets 20712 + 2 = 20714.
        return DataTitle + (column - param::Data1);
    // With Count listed and no default, a compiler that checks switches over enums can point out a
    // column that was added without a title.
    case param::Count:
        break;
    }
    return 0;
}

// Decides whether the channel column means a voice or a MIDI channel. The title, the limits and
// the edit all ask this one function, so they agree. An event without a track counts as not on a
// staff.
bool IsOnStaff(const CMidiTrackEvent& event)
{
    return event.GetTrack() != nullptr && event.GetTrack()->GetStaff() != nullptr;
}

/// The value of a metre that a parameter stands for.
int32_t& FieldOf(MidiMetre& metre, int number)
{
    // The order must match Data1 to Data4, and the number must be one of these, as nothing is
    // checked here. The result refers into the caller's metre, so writing to it changes that
    // metre.
    int32_t* fields[] = {&metre.numerator, &metre.denominator, &metre.clocks, &metre.thirtySeconds};
    return *fields[number - param::Data1];
}

} // namespace

// All events

CString CMidiTrackEvent::GetParamText(int number) const
{
    // Also keeps the cast to param::Column below within the enum.
    if (number < 0 || number >= param::Count)
        return {};
    // On a staff the voice title wins over whatever the class describes. Elsewhere a title of 0
    // means that the class has none, as for the pitch of a note, which then gets PitchTitle.
    const TextId own = number == param::Channel && IsOnStaff(*this) ? VoiceTitle : DescribeParam(number).title;
    return StringTableText(own != 0 ? own : UsualTitle(param::Column(number)));
}

CString CMidiTrackEvent::FormatParamValue(int number, ValueMode mode) const
{
    // The status and instruments are shown by name, so they are dealt with before a CMidiParam is
    // made from a number.
    if (number == param::Status)
        return GetKindName();
    if (DescribeParam(number).form == Info::Instrument)
        return GetText();
    // Create needs an event that can be changed because a CMidiParam can also write to it; here it
    // is only asked for its text. A column without a value gives null and so an empty text.
    const std::unique_ptr<CMidiParam> value = CMidiParam::Create(const_cast<CMidiTrackEvent&>(*this), number, mode);
    return value == nullptr ? CString() : value->GetValueText();
}

std::unique_ptr<CMidiParam> CMidiTrackEvent::CreateParam(int number, ValueMode mode)
{
    // Null tells the caller that there is nothing to edit: the event is in no measure, or the
    // column is locked.
    return measure != nullptr && CanEditParam(number) ? CMidiParam::Create(*this, number, mode) : nullptr;
}

bool CMidiTrackEvent::CanEditParam(int number) const
{
    // A pinned event keeps its time and channel, but its other values can still be edited.
    return !IsPinned() || (number != param::Time && number != param::Channel);
}

bool CMidiTrackEvent::ApplyParam(CEditTransaction& transaction, const CMidiParam& value)
{
    // Refuses an event outside a measure, one that a group generates, and a value that was made
    // for another event. Nothing has been changed at this point.
    if (measure == nullptr || generatingGroup != nullptr || value.GetEvent() != this)
        return false;
    // Fetched before the write, because a change of time may delete this event and its members
    // must not be used after that.
    CMidi& midi = *GetMidi();
    // Lives until the function returns, so the flush still belongs to the same edit. The undo text
    // depends on the column, and is also read before the write.
    const EditLevel level(transaction, DescribeParam(value.GetKind()).undoText);
    value.WriteTo(transaction, *this);
    midi.FlushChanges();
    return true;
}

MidiParamInfo CMidiTrackEvent::DescribeParam(int number) const
{
    // An empty description is the end of the chain: each class describes its own columns and
    // passes the rest to its base, down to here.
    return number == param::Time ? Info{Info::Time, undo::ChangeNoteStartTime} : Info{};
}

int32_t CMidiTrackEvent::GetParamValue(int number, ValueMode mode) const
{
    // Time is the one number all events have; 0 stands for a column without a number, including
    // those whose value is text or bytes.
    return number == param::Time ? GetAbsoluteTime(mode) : 0;
}

void CMidiTrackEvent::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode)
{
    // A column that no derived class has taken is ignored without an error.
    if (number != param::Time)
        return;
    // A move may delete this event, when it is a later piece of a note.
    CMidiTrackEvent& moved = AsNote(this) != nullptr ? AsNote(this)->GetFirstTiedNote() : *this;
    // Read before the move, as GetMidi can't be called on an event that may be deleted by it. For
    // the same reason the last step works on the first tied note and not on this event.
    const bool isFree = GetMidi()->GetScore() == nullptr;
    SetAbsoluteTime(transaction, value);
    if (isFree)
        moved.RefreshInstrument(transaction);
}

// Channel events

MidiParamInfo CMidiEvent::DescribeParam(int number) const
{
    if (number != param::Channel)
        return CMidiTrackEvent::DescribeParam(number);
    // The values in braces are the form, the undo text, the title, and the lowest and highest
    // value. The title is 0 here because GetParamText chooses between voice and channel itself.
    if (IsOnStaff(*this))
        return {Info::Channel, undo::ChangeVoice, 0, 0, CStaff::VoiceCount - 1};
    return {Info::Channel, undo::ChangeMidiChannel, 0, 0, ChannelCount - 1};
}

int32_t CMidiEvent::GetParamValue(int number, ValueMode mode) const
{
    // On a staff this is normally the voice, and without a voice or an instrument it is -1, which
    // lies below the limits given above.
    return number == param::Channel ? GetChannel() : CMidiTrackEvent::GetParamValue(number, mode);
}

void CMidiEvent::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    // Must make the same choice as DescribeParam, or a voice would be checked against the limits
    // of a channel.
    if (number != param::Channel)
        CMidiTrackEvent::SetParamWithUndo(transaction, number, value, mode);
    else if (IsOnStaff(*this))
        SetVoice(transaction, value);
    else
        SetChannelWithUndo(transaction, value);
}

MidiParamInfo CMidiChannelPressure::DescribeParam(int number) const
{
    // DescribeParam, GetParamValue and SetParamWithUndo must claim the same columns in each class;
    // otherwise a column would show one value and change another.
    if (number == param::Data1)
        return {Info::BoundNumber, undo::ChangeKeyPressure, PressureTitle, 0, MostMidiData};
    return CMidiEvent::DescribeParam(number);
}

int32_t CMidiChannelPressure::GetParamValue(int number, ValueMode mode) const
{
    return number == param::Data1 ? pressure : CMidiEvent::GetParamValue(number, mode);
}

void CMidiChannelPressure::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number == param::Data1)
        SetPressureWithUndo(transaction, value);
    else
        CMidiEvent::SetParamWithUndo(transaction, number, value, mode);
}

MidiParamInfo CMidiKeyPressure::DescribeParam(int number) const
{
    // Adds the key to what the base class offers, so the pressure itself stays in Data1.
    if (number == param::Pitch)
        return {Info::Pitch, undo::ChangeKeyPressureAgain, 0, 0, MostMidiData};
    return CMidiChannelPressure::DescribeParam(number);
}

int32_t CMidiKeyPressure::GetParamValue(int number, ValueMode mode) const
{
    // The key as stored, without the transposition that GetSoundingKey adds for files.
    return number == param::Pitch ? key : CMidiChannelPressure::GetParamValue(number, mode);
}

void CMidiKeyPressure::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number == param::Pitch)
        SetKeyWithUndo(transaction, value);
    else
        CMidiChannelPressure::SetParamWithUndo(transaction, number, value, mode);
}

CString CMidiControlEvent::GetKindName() const { return GetControllerName(control.controller); }

MidiParamInfo CMidiControlEvent::DescribeParam(int number) const
{
    // A fourteen-bit controller is split over two columns of seven bits, the upper half here.
    // Other controllers have their whole value in this column.
    if (number == param::Data1)
        return {Info::BoundNumber, undo::ChangeControllerValue, IsFourteenBit() ? HighByteTitle : ControllerValueTitle,
                0, MostMidiData};
    // Without fourteen bits there is no second column, and the base class gives an empty
    // description.
    if (number == param::Data2 && IsFourteenBit())
        return {Info::BoundNumber, undo::ChangeControllerValue, LowByteTitle, 0, MostMidiData};
    return CMidiEvent::DescribeParam(number);
}

int32_t CMidiControlEvent::GetParamValue(int number, ValueMode mode) const
{
    if (number == param::Data1)
        return GetDataByte();
    // The lower seven bits: a value of 8197 is 64 * 128 + 5, so Data1 shows 64 and Data2 shows 5.
    return number == param::Data2 ? control.value & MostMidiData : CMidiEvent::GetParamValue(number, mode);
}

/// A pedal sign sends what it means, to all voices.
bool CMidiControlEvent::CanEditParam(int number) const
{
    // An event linked to a chunk of the score can only be moved in time.
    return CMidiEvent::CanEditParam(number) && (link.chunkId == 0 || number == param::Time);
}

void CMidiControlEvent::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    // Each column replaces its own half and keeps the other. With 8197, setting Data1 to 65 gives
    // 65 * 128 + 5 = 8325, and setting Data2 to 70 gives 64 * 128 + 70 = 8262. The value must lie
    // within 0 to 127, or it would spill into the other half.
    if (number == param::Data1)
        SetControlWithUndo(transaction, control.controller,
                           IsFourteenBit() ? value << 7 | (control.value & MostMidiData) : value);
    else if (number == param::Data2)
        ChangeWithUndo(transaction, {control.controller, GetDataByte() << 7 | value, true});
    else
        CMidiEvent::SetParamWithUndo(transaction, number, value, mode);
}

MidiParamInfo CMidiPitchBend::DescribeParam(int number) const
{
    // The bend is counted from the centre, so 0 means no bend. There is one more step below than
    // above: a fourteen-bit bend runs from -8192 to 8191.
    if (number == param::Data1)
        return {Info::BoundNumber, undo::ChangePitchBend, PitchBendTitle, -Centre, Centre - 1};
    return CMidiEvent::DescribeParam(number);
}

int32_t CMidiPitchBend::GetParamValue(int number, ValueMode mode) const
{
    return number == param::Data1 ? bend : CMidiEvent::GetParamValue(number, mode);
}

void CMidiPitchBend::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number == param::Data1)
        SetValueWithUndo(transaction, value);
    else
        CMidiEvent::SetParamWithUndo(transaction, number, value, mode);
}

MidiParamInfo CMidiProgramChange::DescribeParam(int number) const
{
    // The Instrument form makes FormatParamValue show the event's text, while GetParamValue still
    // gives the program number.
    if (number == param::Data1)
        return {Info::Instrument, undo::ChangeInstrument, InstrumentTitle, 0, MostMidiData};
    return CMidiEvent::DescribeParam(number);
}

int32_t CMidiProgramChange::GetParamValue(int number, ValueMode mode) const
{
    return number == param::Data1 ? GetProgram() : CMidiEvent::GetParamValue(number, mode);
}

void CMidiProgramChange::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number == param::Data1)
        SetProgramWithUndo(transaction, value);
    else
        CMidiEvent::SetParamWithUndo(transaction, number, value, mode);
}

// Notes

MidiParamInfo CMidiNote::DescribeParam(int number) const
{
    switch (number) {
    // The title is left out, so the column keeps its usual one; only the velocity needs a title of
    // its own, as Data1 means something else in each class.
    case param::Duration:
        return {Info::Duration, undo::ChangeNoteDuration};
    case param::Pitch:
        return {Info::Pitch, EditPitchText, 0, 0, MostMidiData};
    case param::Data1:
        return {Info::Velocity, undo::ChangeNoteVelocity, VelocityTitle, 0, MostMidiData};
    default:
        return CMidiEvent::DescribeParam(number);
    }
}

int32_t CMidiNote::GetParamValue(int number, ValueMode mode) const
{
    switch (number) {
    case param::Duration:
        // The duration of the whole tied note, not of this piece alone, to match what
        // SetParamWithUndo changes.
        return GetTiedDuration(mode);
    case param::Pitch:
        return key;
    case param::Data1:
        return GetVelocity(mode);
    default:
        return CMidiEvent::GetParamValue(number, mode);
    }
}

void CMidiNote::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    switch (number) {
    case param::Duration:
        // These calls return nothing; returning them just ends the case without a break.
        return SetTiedDuration(transaction, value);
    case param::Pitch:
        return SetPitchWithUndo(transaction, value);
    case param::Data1:
        return SetVelocityWithUndo(transaction, value);
    default:
        return CMidiEvent::SetParamWithUndo(transaction, number, value, mode);
    }
}

MidiParamInfo CMidiDurationEndEvent::DescribeParam(int number) const
{
    // Moving the end of a note changes its duration, so the undo text says that and not that a
    // start time changed.
    return number == param::Time ? Info{Info::Time, undo::ChangeNoteDuration} : CMidiTrackEvent::DescribeParam(number);
}

void CMidiDurationEndEvent::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    // The note that ends here may be a later piece of a tied one, so the duration is measured from
    // the first piece.
    CMidiNote& first = AsNote(&start)->GetFirstTiedNote();
    // With a start at 960, moving the end to 1440 gives a duration of 480, and moving it to 900
    // gives 0 and not -60. Other columns can't be changed on this event.
    if (number == param::Time)
        first.SetTiedDuration(transaction, std::max(value - first.GetAbsoluteTime(mode), 0));
}

// System messages and meta events

MidiParamInfo CMidiSysExEvent::DescribeParam(int number) const
{
    // Bytes have no limits and no number, so GetParamValue is not overridden for them; editors use
    // GetEditedBytes and SetEditedBytesWithUndo.
    return number == param::Data1 ? Info{Info::Bytes, undo::ChangeMidiEvent, SysExDataTitle}
                                  : CMidiDataEvent::DescribeParam(number);
}

MidiParamInfo CMidiMetaData::DescribeParam(int number) const
{
    return number == param::Data1 ? Info{Info::Bytes, undo::ChangeMidiEvent, ValueTitle}
                                  : CMidiMetaEvent::DescribeParam(number);
}

MidiParamInfo CMidiMetaText::DescribeParam(int number) const
{
    // Edited through the same pair of byte methods as the Bytes form, but shown as text.
    return number == param::Data1 ? Info{Info::Text, undo::ChangeText, ValueTitle}
                                  : CMidiMetaEvent::DescribeParam(number);
}

MidiParamInfo CMidiMetaEOT::DescribeParam(int number) const
{
    // The column keeps its title, but the form None leaves it without a value, and so it needs no
    // undo text.
    return number == param::Data1 ? Info{Info::None, 0, ValueTitle} : CMidiMetaEvent::DescribeParam(number);
}

MidiParamInfo CMidiMetaKeySignature::DescribeParam(int number) const
{
    // Sharps count up from 0 and flats down, so two flats are -2.
    if (number == param::Data1)
        return {Info::Key, undo::ChangeKeySignature, KeyTitle, -MostSharps, MostSharps};
    if (number == param::Data2)
        return {Info::Tonality, undo::ChangeKeySignature, TonalityTitle, Major, Minor};
    return CMidiMetaEvent::DescribeParam(number);
}

int32_t CMidiMetaKeySignature::GetParamValue(int number, ValueMode valueMode) const
{
    if (number == param::Data1)
        return key;
    // This mode is the member that holds major or minor. The ValueMode parameter is called
    // valueMode in this class so that it doesn't hide it.
    return number == param::Data2 ? mode : CMidiMetaEvent::GetParamValue(number, valueMode);
}

void CMidiMetaKeySignature::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value,
                                             ValueMode valueMode)
{
    // The key and the mode are set together, so the present mode is passed along to keep it.
    if (number == param::Data1)
        SetKeyWithUndo(transaction, value, mode);
    else if (number == param::Data2)
        SetModeWithUndo(transaction, value);
    else
        CMidiMetaEvent::SetParamWithUndo(transaction, number, value, valueMode);
}

MidiParamInfo CMidiMetaNumber::DescribeParam(int paramNumber) const
{
    // The largest number that fits in the body: 255 for one byte, 65535 for two. The shift works
    // in an int for up to three bytes. The parameter is called paramNumber because number is the
    // member with the value.
    if (paramNumber == param::Data1)
        return {Info::BoundNumber, undo::ChangeMidiEvent, ValueTitle, 0, (1 << 8 * GetByteCount()) - 1};
    return CMidiMetaEvent::DescribeParam(paramNumber);
}

int32_t CMidiMetaNumber::GetParamValue(int paramNumber, ValueMode mode) const
{
    return paramNumber == param::Data1 ? number : CMidiMetaEvent::GetParamValue(paramNumber, mode);
}

void CMidiMetaNumber::SetParamWithUndo(CEditTransaction& transaction, int paramNumber, int32_t value, ValueMode mode)
{
    if (paramNumber == param::Data1)
        SetValueWithUndo(transaction, value);
    else
        CMidiMetaEvent::SetParamWithUndo(transaction, paramNumber, value, mode);
}

MidiParamInfo CMidiMetaSMPTE::DescribeParam(int number) const
{
    // The upper check keeps the index below within the five fields.
    if (number < param::Data1 || number > param::Data5)
        return CMidiMetaEvent::DescribeParam(number);
    const int field = number - param::Data1;
    // Data2 is field 1: its title is 25015 + 1, the minutes, and its limit is 59.
    return {Info::BoundNumber, undo::ChangeSmpteOffset, HoursTitle + field, 0, MostSmpte[field]};
}

int32_t CMidiMetaSMPTE::GetParamValue(int number, ValueMode mode) const
{
    // Columns from Data1 on map straight to the fields, so Data3 reads element 2, the seconds.
    return number >= param::Data1 ? start.at(number - param::Data1) : CMidiMetaEvent::GetParamValue(number, mode);
}

void CMidiMetaSMPTE::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number < param::Data1)
        return CMidiMetaEvent::SetParamWithUndo(transaction, number, value, mode);
    // The change is made in a copy, so that the old offset is still in place when
    // SetOffsetWithUndo is called.
    Offset changed = start;
    // The limits in MostSmpte are at most 127, so a value that keeps to them fits in a byte.
    changed.at(number - param::Data1) = static_cast<uint8_t>(value);
    SetOffsetWithUndo(transaction, changed);
}

MidiParamInfo CMidiTempo::DescribeParam(int number) const
{
    // Limits and values are in beats per minute here, though the event stores microseconds;
    // GetParamValue and SetParamWithUndo convert on each side.
    if (number == param::Data1)
        return {Info::BoundNumber, undo::TempoProperties, TempoTitle, SlowestTempo, FastestTempo};
    return CMidiMetaEvent::DescribeParam(number);
}

int32_t CMidiTempo::GetParamValue(int number, ValueMode mode) const
{
    return number == param::Data1 ? GetBpm() : CMidiMetaEvent::GetParamValue(number, mode);
}

void CMidiTempo::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    if (number == param::Data1)
        SetTempoWithUndo(transaction, BpmToMicroseconds(value));
    else
        CMidiMetaEvent::SetParamWithUndo(transaction, number, value, mode);
}

MidiParamInfo CMidiTimeSignature::DescribeParam(int number) const
{
    switch (number) {
    // The first two columns have forms of their own, while the last two are plain numbers that
    // each fill one byte of the event in a file.
    case param::Data1:
        return {Info::Numerator, undo::ChangeTimeSignature, NumeratorTitle, 1, 32};
    case param::Data2:
        return {Info::Denominator, undo::ChangeTimeSignature, DenominatorTitle, 1, 64};
    case param::Data3:
        return {Info::BoundNumber, undo::ChangeTimeSignature, ClocksTitle, 0, MostByte};
    case param::Data4:
        return {Info::BoundNumber, undo::ChangeTimeSignature, ThirtySecondsTitle, 0, MostByte};
    default:
        return CMidiMetaEvent::DescribeParam(number);
    }
}

int32_t CMidiTimeSignature::GetParamValue(int number, ValueMode mode) const
{
    // A local copy, because FieldOf needs a metre that it can refer into.
    MidiMetre metre = GetSignature();
    return number >= param::Data1 ? FieldOf(metre, number) : CMidiMetaEvent::GetParamValue(number, mode);
}

/// A score stores how many beats a bar has, but not how a metronome counts them.
bool CMidiTimeSignature::CanEditParam(int number) const
{
    // When the event is derived from the score, its clocks and thirty-seconds are locked;
    // otherwise all four values can be edited.
    return CMidiMetaEvent::CanEditParam(number) && (!IsDerived() || (number != param::Data3 && number != param::Data4));
}

void CMidiTimeSignature::SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode)
{
    // Must come first, as FieldOf would index before its array for a lower column.
    if (number < param::Data1)
        return CMidiMetaEvent::SetParamWithUndo(transaction, number, value, mode);
    MidiMetre metre = GetSignature();
    // The other three values stay as they were: changing the numerator of 4/4 to 3 gives 3/4 with
    // the same clocks and thirty-seconds. The whole metre is then set as one change.
    FieldOf(metre, number) = value;
    SetSignatureWithUndo(transaction, metre);
}

} // namespace vx
