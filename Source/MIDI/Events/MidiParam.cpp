/*
 * Turns one value of a MIDI event into text or a list entry that the user can edit, and back into
 * a change of the event. CMidiParam::Create asks the event to describe the value, MakeParam picks
 * the class for that form, and SetMode loads it. Typed text or a chosen entry then changes the
 * param alone; the event follows when Apply hands the param to it. Numbers and bytes keep what was
 * loaded beside the edited value, so that IsModified can compare the two.
 */
#include "MIDI/Events/MidiParam.h"

#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/Edit.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Windows/WindowConstants.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiParamControls.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSettings.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/NoteNames.h"
#include "Score/Instruments/InstrumentNames.h"

#include <QComboBox>
#include <QIcon>
#include <QPixmap>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <numeric>

namespace vx {

namespace {

constexpr uint32_t ControlStyle = style::Child | style::Visible | style::Border;
constexpr TextId MajorText = 44141;
constexpr TextId MinorText = 44142;

template <class... Values>
CString Print(const char* format, Values... values)
{
    char text[48];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

class CMidiVelocityParam : public CMidiNumericParam
{
public:
    using CMidiNumericParam::CMidiNumericParam;

private:
    CString Format(int32_t number) const override
    {
        // Adding max before dividing by twice max rounds to the nearest percent. With a max of
        // 127, 64 gives 12927 / 254, shown as 50 %.
        return ShowsVelocitiesAsPercent() ? Print("%d %%", (number * 200 + max) / (2 * max)) : Print("%d", number);
    }

    bool Parse(const CString& text, int32_t& number) const override
    {
        if (!CMidiNumericParam::Parse(text, number))
            return false;
        // Rounds down: 50 % of 127 gives 63, although 64 is shown as 50 % too. SetFromText catches
        // unchanged text before it gets here, so a 64 stays 64.
        if (ShowsVelocitiesAsPercent())
            number = max * std::clamp(number, 0, 100) / 100;
        return true;
    }
};

// The bounds are set here and not by the event's description. An event outside a measure shows an
// empty text and accepts no other.
class CMidiTimeParam : public CMidiNumericParam
{
public:
    CMidiTimeParam(CMidiTrackEvent& event, int kind) : CMidiNumericParam(event, kind, 0, MostTicks) {}

    CString GetAcceptedChars() const override { return ShowsTimesAsTicks() ? "0123456789" : "0123456789:"; }

protected:
    const CMidiMeasure* GetMeasure() const { return GetEvent() == nullptr ? nullptr : GetEvent()->GetMeasure(); }

private:
    CString Format(int32_t number) const override
    {
        return GetMeasure() == nullptr ? CString() : GetMeasure()->GetTrack().GetPart().FormatTime(number);
    }

    bool Parse(const CString& text, int32_t& number) const override
    {
        return GetMeasure() != nullptr && (number = GetMeasure()->GetTrack().GetPart().ParseTypedTime(text)) >= 0;
    }
};

/// Written as so many bars, beats and ticks, by the metres from the start of the note on.
class CMidiDurationParam : public CMidiTimeParam
{
public:
    using CMidiTimeParam::CMidiTimeParam;

private:
    // The event must exist and be a note, for AsNote gives null otherwise. Callers test GetMeasure
    // first, which rules out a missing event.
    const CMidiNote& GetFirstNote() const { return AsNote(GetEvent())->GetFirstTiedNote(); }

    CString Format(int32_t number) const override
    {
        if (GetMeasure() == nullptr)
            return {};
        // The same ticks make other bars and beats where the metre differs, so counting starts at
        // the first tied note, even when a later piece is edited.
        const BarBeatTick length = GetFirstNote().GetMeasure()->GetSystem().SplitDuration(number);
        return ShowsTimesAsTicks() ? Print("%d", number) : Print("%d:%d:%04d", length.bar, length.beat, length.tick);
    }

    bool Parse(const CString& text, int32_t& number) const override
    {
        if (GetMeasure() == nullptr)
            return false;
        const BarBeatTick length = ParseBarBeatTick(text, {-1, 0, 0});
        if (length.bar < 0 || length.beat < 0 || length.tick < 0)
            return false;
        const CMidiSystem& system = GetFirstNote().GetMeasure()->GetSystem();
        // When times are shown as ticks, the single number typed has landed in the bar field: 480
        // there means 480 ticks.
        number = ShowsTimesAsTicks() ? length.bar : system.JoinDuration(length);
        // Tests the last tick that the note fills: a start at 960 with 480 ticks asks for 1439.
        // The sum is made in 64 bits because it could overflow 32.
        return system.GetPart().CanReach(int64_t{GetFirstNote().GetAbsoluteTime()} + number - 1);
    }
};

/// A channel, or on the track of a staff a voice. Both are shown counted from 1, and with their colours.
class CMidiChannelParam : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

    std::unique_ptr<CWnd> CreateEditControl(const CRect& rect, CWnd& parent, int id) override
    {
        auto box = std::make_unique<CMidiColorParamCombo>(*this);
        box->CreateControl(ControlStyle, rect, &parent, id);
        // A max of ChannelCount - 1 is what tells channels from voices here.
        for (const int32_t choice : GetChoices())
            box->AddColor(max == ChannelCount - 1 ? GetChannelColour(choice) : GetVoiceColour(choice), Format(choice));
        // The value itself serves as the index, which fits as long as the choices start at 0.
        box->SetCurrentIndex(GetValue());
        box->input.Watch();
        return box;
    }

private:
    CString Format(int32_t number) const override { return Print("%d", number + 1); }
};

class CMidiPitchParam : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

    // Highest key first. ReadFromControl looks the chosen index up in this same list, so both
    // agree on the order.
    std::vector<int32_t> GetChoices() const override
    {
        std::vector<int32_t> keys = CMidiChoiceParam::GetChoices();
        std::reverse(keys.begin(), keys.end());
        return keys;
    }

private:
    CString Format(int32_t number) const override { return MidiNoteName(number); }
};

class CMidiInstrumentParam : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

private:
    CString Format(int32_t number) const override
    {
        const CMidi* midi = GetEvent() == nullptr ? nullptr : GetEvent()->GetMidi();
        return GetInstrumentName(number, midi == nullptr ? GeneralMidiNames : midi->GetInstrumentList().GetNameTable());
    }
};

class CMidiKeySignatureParam : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

private:
    // Negative numbers are flats: -3 reads 3 b, and 2 reads 2 #. For 0 the key is named instead, A
    // in minor and C in major. An event that is no key signature counts as major.
    CString Format(int32_t number) const override
    {
        const auto* signature = dynamic_cast<const CMidiMetaKeySignature*>(GetEvent());
        const bool isMinor = signature != nullptr && signature->GetMode() == CMidiMetaKeySignature::Minor;
        return number == 0 ? CString(isMinor ? "A" : "C") : Print(number < 0 ? "%d b" : "%d #", std::abs(number));
    }
};

class CMidiTonalityParam : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

private:
    CString Format(int32_t number) const override { return StringTableText(number == 0 ? MajorText : MinorText); }
};

class CMidiMetrumDenominator : public CMidiChoiceParam
{
public:
    using CMidiChoiceParam::CMidiChoiceParam;

    std::vector<int32_t> GetChoices() const override
    {
        std::vector<int32_t> powers;
        // Doubling from min gives 2, 4, 8, 16, 32 for bounds of 2 and 32. min must be above 0,
        // since doubling 0 would not end the loop.
        for (int32_t power = min; power <= max; power *= 2)
            powers.push_back(power);
        return powers;
    }
};

/// A value that is a block of bytes. As it is here, they are a text.
class CMidiStringParam : public CMidiParam
{
public:
    CMidiStringParam(CMidiTrackEvent& event, int kind) : CMidiParam(event, kind) {}

    CString GetValueText() const override { return BytesToText(bytes); }
    bool IsValidText(const CString&) const override { return true; }
    bool SetFromText(const CString& text) override
    {
        // A control shows bytes of another encoding as best it can. As long as the user leaves them, they stay.
        bytes = text == CString(BytesToText(original).ToQString()) ? original : TextToBytes(text);
        return true;
    }

    bool IsModified() const override { return bytes != original; }
    void WriteTo(CEditTransaction& transaction, CMidiTrackEvent& event) const override
    {
        // The cast is unchecked: an event that describes a value as Bytes or Text must be a
        // CMidiDataEvent. ReadFrom relies on the same.
        static_cast<CMidiDataEvent&>(event).SetEditedBytesWithUndo(transaction, bytes);
    }

protected:
    MidiBytes bytes;

private:
    void ReadFrom(const CMidiTrackEvent& event) override
    {
        bytes = original = static_cast<const CMidiDataEvent&>(event).GetEditedBytes();
    }

    MidiBytes original;
};

class CMidiHexDataParam : public CMidiStringParam
{
public:
    using CMidiStringParam::CMidiStringParam;

    CString GetAcceptedChars() const override { return "0123456789ABCDEF "; }

    CString GetValueText() const override
    {
        std::string text;
        for (const uint8_t byte : bytes)
            text += Print("%02X ", byte);
        return text;
    }

    bool IsValidText(const CString& text) const override
    {
        MidiBytes ignored;
        return Parse(text, ignored);
    }

    bool SetFromText(const CString& text) override { return Parse(text, bytes); }

private:
    bool Parse(const CString& text, MidiBytes& result) const
    {
        // Lets nothing but capital hex digits and spaces through, so strtol below meets no sign,
        // prefix or stray letter.
        if (text.LeadingRunIn(GetAcceptedChars()) != text)
            return false;
        MidiBytes parsed;
        int position = 0;
        for (CString token; !(token = text.NextToken(" ", position)).IsEmpty();) {
            if (token.GetLength() > 2)
                return false;
            parsed.push_back(static_cast<uint8_t>(std::strtol(token, nullptr, 16)));
        }
        // Replaced after the last token has passed, so a refused text leaves the bytes as they
        // were. Text without tokens gives an empty block.
        result = std::move(parsed);
        return true;
    }
};

// Times, durations and blocks of bytes take no bounds from info. The numerator uses the plain list
// of numbers from min to max. None gives null, which Create passes on.
std::unique_ptr<CMidiParam> MakeParam(CMidiTrackEvent& event, int kind, const MidiParamInfo& info)
{
    switch (info.form) {
    case MidiParamInfo::BoundNumber:
        return std::make_unique<CMidiNumericParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Velocity:
        return std::make_unique<CMidiVelocityParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Time:
        return std::make_unique<CMidiTimeParam>(event, kind);
    case MidiParamInfo::Duration:
        return std::make_unique<CMidiDurationParam>(event, kind);
    case MidiParamInfo::Channel:
        return std::make_unique<CMidiChannelParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Pitch:
        return std::make_unique<CMidiPitchParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Instrument:
        return std::make_unique<CMidiInstrumentParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Key:
        return std::make_unique<CMidiKeySignatureParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Tonality:
        return std::make_unique<CMidiTonalityParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Numerator:
        return std::make_unique<CMidiChoiceParam>(event, kind, info.min, info.max);
    case MidiParamInfo::Denominator:
        return std::make_unique<CMidiMetrumDenominator>(event, kind, info.min, info.max);
    case MidiParamInfo::Bytes:
        return std::make_unique<CMidiHexDataParam>(event, kind);
    case MidiParamInfo::Text:
        return std::make_unique<CMidiStringParam>(event, kind);
    case MidiParamInfo::None:
        break;
    }
    return nullptr;
}

} // namespace

// The first load happens in SetMode and not in a constructor, because ReadFrom is virtual and the
// subclass must be complete before it runs.
std::unique_ptr<CMidiParam> CMidiParam::Create(CMidiTrackEvent& event, int kind, ValueMode mode)
{
    std::unique_ptr<CMidiParam> made = MakeParam(event, kind, event.DescribeParam(kind));
    if (made != nullptr)
        made->SetMode(mode);
    return made;
}

void CMidiParam::SetMode(ValueMode newMode)
{
    mode = newMode;
    Reload();
}

void CMidiParam::Reload()
{
    if (GetEvent() != nullptr)
        ReadFrom(*GetEvent());
}

bool CMidiParam::Apply(CEditTransaction& transaction)
{
    if (GetEvent() == nullptr || !IsModified())
        return false;
    const bool applied = GetEvent()->ApplyParam(transaction, *this);
    // The event may now hold another value than the one asked for, or be gone, so the watch is
    // asked again. After a refusal this discards the edit.
    Reload();
    return applied;
}

std::unique_ptr<CWnd> CMidiParam::CreateEditControl(const CRect& rect, CWnd& parent, int id)
{
    auto edit = std::make_unique<CMidiParamEdit>(*this);
    edit->CreateControl(ControlStyle, rect, &parent, id);
    edit->SetText(GetValueText());
    edit->input.Watch();
    return edit;
}

bool CMidiParam::ReadFromControl(CWnd& control)
{
    return dynamic_cast<CEdit*>(&control) != nullptr && SetFromText(control.GetText());
}

// Numbers

void CMidiNumericParam::SetValue(int32_t newValue) { value = std::clamp(newValue, min, max); }

CString CMidiNumericParam::Format(int32_t number) const { return Print("%d", number); }

// Whatever follows a number is ignored, so that a unit may stand there.
bool CMidiNumericParam::Parse(const CString& text, int32_t& number) const
{
    char* end;
    // strtoll stops at its own limits and the clamp brings the result into 32 bits, so a very long
    // number becomes INT32_MAX instead of wrapping.
    number = static_cast<int32_t>(std::clamp<long long>(std::strtoll(text, &end, 10), INT32_MIN, INT32_MAX));
    // strtoll also gives 0 when it finds no digits. A 0 therefore counts just when the text ends
    // or a space follows: "0 %" passes, "abc" does not, and empty text is 0.
    return number != 0 || *end == 0 || std::isspace(static_cast<unsigned char>(*end));
}

bool CMidiNumericParam::IsValidText(const CString& text) const
{
    int32_t ignored;
    return text == Format(original) || Parse(text, ignored);
}

bool CMidiNumericParam::SetFromText(const CString& text)
{
    // Some texts are coarser than their values, and a file may hold values that are not offered. Leaving the text alone
    // must not change those.
    if (text == Format(original)) {
        // Set directly, because the clamp in SetValue would move a loaded value that lies outside
        // the bounds. It also takes back an earlier edit.
        value = original;
        return true;
    }
    int32_t number;
    if (!Parse(text, number))
        return false;
    SetValue(number);
    return true;
}

void CMidiNumericParam::ReadFrom(const CMidiTrackEvent& event)
{
    // Not clamped, so that IsModified is false right after loading, whatever the event holds.
    value = original = event.GetParamValue(GetKind(), GetMode());
}

void CMidiNumericParam::WriteTo(CEditTransaction& transaction, CMidiTrackEvent& event) const
{
    event.SetParamWithUndo(transaction, GetKind(), value, GetMode());
}

// Lists

std::vector<int32_t> CMidiChoiceParam::GetChoices() const
{
    std::vector<int32_t> choices(max - min + 1);
    std::iota(choices.begin(), choices.end(), min);
    return choices;
}

// The text must be a whole entry, apart from case. Among entries that read the same, the first one
// wins.
bool CMidiChoiceParam::Parse(const CString& text, int32_t& number) const
{
    for (const int32_t choice : GetChoices()) {
        if (TextEqualsIgnoreCase(Format(choice), text)) {
            number = choice;
            return true;
        }
    }
    return false;
}

std::unique_ptr<CWnd> CMidiChoiceParam::CreateEditControl(const CRect& rect, CWnd& parent, int id)
{
    auto box = std::make_unique<CMidiParamCombo>(*this);
    box->CreateControl(ControlStyle, rect, &parent, id);
    // Stays -1 when the event holds a value that is not listed; the box then shows no choice
    // instead of a wrong one.
    int selected = -1;
    for (const int32_t choice : GetChoices()) {
        const int item = box->AppendItem(Format(choice));
        if (choice == GetValue())
            selected = item;
    }
    box->GetComboBox()->setCurrentIndex(selected);
    box->input.Watch();
    return box;
}

bool CMidiChoiceParam::ReadFromControl(CWnd& control)
{
    const auto* box = dynamic_cast<CComboBox*>(&control);
    if (box == nullptr)
        return CMidiParam::ReadFromControl(control);
    // Without a selection the value stays and this still succeeds, so an unlisted value can be
    // left alone. The index fits because the box was filled from GetChoices in the same order.
    if (box->GetCurrentIndex() >= 0)
        SetValue(GetChoices().at(box->GetCurrentIndex()));
    return true;
}

} // namespace vx
