/*
 * Ties the text of meta events to where it really lives. CMidiMetaText holds plain bytes, while
 * the name classes override GetString so that a staff or a bound instrument supplies the text.
 * CopyValues and GetData read through that virtual function and so see the supplied text. Lyrics
 * are converted to syllables and back.
 */
#include "MIDI/Events/MidiTextEvents.h"

#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

/// The text of a syllable that only holds the one before it.
constexpr const char* HeldSyllable = "_";

} // namespace

MidiBytes TextToBytes(const CString& text)
{
    const char* characters = text;
    return {characters, characters + text.GetLength()};
}

CString BytesToText(const MidiBytes& bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size())};
}

std::unique_ptr<CMidiTrackEvent> CMidiMetaText::CopyValues() const
{
    // The copy stores the text that GetString yields now, so a name supplied by a staff or an
    // instrument survives in an event that has no such link.
    std::unique_ptr<CMidiTrackEvent> copy = CreateMidiTrackEvent(GetId(), status::Meta, GetSubType());
    copy->SetTimeOffsets(GetTimeOffset(), GetTimeOffset(ValueMode::Original));
    copy->SetOrder(GetOrder());
    static_cast<CMidiMetaText&>(*copy).text = GetString();
    return copy;
}

MidiBytes CMidiMetaText::GetData() const { return TextToBytes(GetString()); }

bool CMidiMetaText::SetData(MidiBytes body)
{
    SetString(BytesToText(body));
    return true;
}

// Names of tracks

CString CMidiTrackNameText::GetString() const
{
    return GetTrack() != nullptr && GetTrack()->GetStaff() != nullptr ? GetTrack()->GetName()
                                                                      : CMidiMetaText::GetString();
}

// Needs the measure to be set already, as both pointers are used unchecked.
void CMidiTrackNameText::OnAttached() { GetTrack()->UpdateNameFromEvent(*GetMeasure()); }

void CMidiTrackNameText::OnDetached(CMidiMeasure& former)
{
    // Only the event that named the track matters here; removing another name event leaves the
    // name alone.
    if (former.GetTrack().GetNameEvent() == this)
        former.GetTrack().UpdateNameFromEvent(former);
}

void CMidiTrackNameText::Resort()
{
    // Sort first: the move may change which name event comes first. The track is null while a copy
    // in no measure gets its offsets.
    CMidiMetaText::Resort();
    if (GetTrack() != nullptr)
        GetTrack()->UpdateNameFromEvent(*GetMeasure());
}

// Names of instruments

CMidiInstrumentNameText::~CMidiInstrumentNameText()
{
    if (instrument != nullptr)
        instrument->CountName(-1);
}

void CMidiInstrumentNameText::SetInstrument(CMidiInstrument* newInstrument)
{
    if (instrument != nullptr) {
        // Keeps the old instrument's name as its own text, so an event unbound from "Flute" still
        // reads "Flute". The virtual SetString would rename the instrument instead.
        CMidiMetaText::SetString(instrument->GetName());
        instrument->CountName(-1);
    }
    instrument = newInstrument;
    if (instrument != nullptr)
        instrument->CountName(+1);
}

CString CMidiInstrumentNameText::GetString() const
{
    return instrument != nullptr ? instrument->GetName() : CMidiMetaText::GetString();
}

void CMidiInstrumentNameText::SetString(CString newText)
{
    if (instrument != nullptr)
        instrument->SetName(newText);
    // Moves the text last, because the instrument needs it before.
    CMidiMetaText::SetString(std::move(newText));
}

void CMidiInstrumentNameText::WriteEvent(CMidiFileBuffer& file, ValueMode mode) const
{
    if (instrument != nullptr) {
        CMidiMetaNumber(NoId, meta::ChannelPrefix, instrument->GetChannel()).WriteEvent(file, mode);
        // The caller has written one delta time, which the channel prefix uses up; the name behind
        // it needs its own, 0.
        file.WriteVarLen(0);
    }
    CMidiMetaText::WriteEvent(file, mode);
}

RecordTag CMidiInstrumentNameText::GetChunkTag() const { return instrument != nullptr ? 0 : tags::MetaEvent; }

// Lyrics

QString DecodeMidiText(const CString& bytes)
{
    const QString text = bytes.ToQString();
    // Invalid UTF-8 does not survive the round trip: a lone byte E9 becomes a replacement
    // character, encodes differently, and is read as Latin-1 "é".
    return CString(text) == bytes ? text : QString::fromLatin1(bytes);
}

QString DecodeLyric(const CString& bytes)
{
    QString text = DecodeMidiText(bytes);
    if (text.startsWith(u'/') || text.startsWith(u'\\'))
        text[0] = u'\n';
    return text;
}

LyricSyllable CMidiLyricText::TextToSyllable(const CString& sung)
{
    LyricSyllable syllable;
    // An empty text counts as a blank. "la " gives "la" at the end of a word, "la" gives "la" with
    // a hyphen, and a lone blank gives the held syllable.
    const char last = sung.IsEmpty() ? ' ' : sung[sung.GetLength() - 1];
    syllable.separator = last == LyricSyllable::EndOfWord ? LyricSyllable::EndOfWord : LyricSyllable::Hyphen;
    syllable.text = last == syllable.separator ? sung.Left(sung.GetLength() - 1) : sung;
    if (syllable.text.IsEmpty())
        syllable.text = HeldSyllable;
    return syllable;
}

CString CMidiLyricText::SyllableToText(const LyricSyllable& syllable)
{
    const CString sung = syllable.text == HeldSyllable ? CString() : syllable.text;
    const bool goesOn = syllable.separator == LyricSyllable::Hyphen || syllable.separator == LyricSyllable::Extender;
    // Only a separator that ends the word is written; without one the syllable is taken to go on.
    return goesOn || syllable.separator == 0 ? sung : sung + static_cast<char>(syllable.separator);
}

CVerticalEventChunk* CMidiLyricText::GetVerticalEvent() const
{
    return dynamic_cast<CVerticalEventChunk*>(GetPartner());
}

} // namespace vx
