#pragma once

#include "MIDI/Events/MidiMetaEvents.h"
#include "Score/Chunks/Notes/LyricSyllable.h"

namespace vx {

class CVerticalEventChunk;

MidiBytes TextToBytes(const CString& text);
CString BytesToText(const MidiBytes& bytes);
QString DecodeMidiText(const CString& bytes); ///< Files name no encoding: what is no UTF-8 counts as Latin-1.
/// The same, and the "/" or "\" with which karaoke files begin a line or a verse becomes a line feed.
QString DecodeLyric(const CString& bytes);

/// A meta event of the types 1 to 9. Its text holds the bytes as a file has them; no encoding is converted.
class CMidiMetaText : public CMidiMetaEvent
{
public:
    CMidiMetaText(int32_t id, int32_t metaType) : CMidiMetaEvent(id, metaType) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    /// Null when the event is refused.
    static CMidiMetaText* InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                         int32_t offset, const CString& newText);

    virtual CString GetString() const { return text; }
    virtual void SetString(CString newText) { text = std::move(newText); }
    virtual void SetStringWithUndo(CEditTransaction& transaction, const CString& newText);

    MidiBytes GetData() const override;
    bool SetData(MidiBytes body) override;
    void SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes) override;
    MidiParamInfo DescribeParam(int number) const override;

private:
    CString text;
};

class CMidiCopyrightText : public CMidiMetaText
{
public:
    explicit CMidiCopyrightText(int32_t id) : CMidiMetaText(id, meta::Copyright) {}
};

/// The first one on a free track names the track. On a track of a score it shows the name of the staff.
class CMidiTrackNameText : public CMidiMetaText
{
public:
    explicit CMidiTrackNameText(int32_t id) : CMidiMetaText(id, meta::TrackName) {}

    CString GetString() const override;
    void SetStringWithUndo(CEditTransaction& transaction, const CString& newText) override;

private:
    void OnAttached() override;
    void OnDetached(CMidiMeasure& former) override;
    void Resort() override;
};

/// While it is bound to an instrument, its text is the name of that, and files get the channel with it.
class CMidiInstrumentNameText : public CMidiMetaText
{
public:
    explicit CMidiInstrumentNameText(int32_t id) : CMidiMetaText(id, meta::InstrumentName) {}
    CMidiInstrumentNameText(const CMidiInstrumentNameText&) = delete;
    ~CMidiInstrumentNameText() override;
    static CMidiInstrumentNameText* InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                                   CMidiInstrument* named);

    CMidiInstrument* GetInstrument() const override { return instrument; }
    void SetInstrument(CMidiInstrument* newInstrument) override;
    CString GetString() const override;
    void SetString(CString newText) override;

    void WriteEvent(CMidiFileBuffer& file, ValueMode mode) const override;
    RecordTag GetChunkTag() const override;

private:
    CMidiInstrument* instrument = nullptr;
};

/// A syllable with its time in the measure, in ticks.
struct MidiLyricSyllable : LyricSyllable
{
    int32_t offset = 0;
    int32_t duration = 0;
};

/// A syllable to be sung; a blank at its end closes the word. In a score it mirrors the first verse of an event.
class CMidiLyricText : public CMidiMetaText
{
public:
    explicit CMidiLyricText(int32_t id) : CMidiMetaText(id, meta::Lyric) {}
    /// In a measure of a score the syllable goes to the nearest note or rest. An empty text keeps the one that is
    /// there. Null when it is refused.
    static CMidiLyricText* InsertLyricWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                               const CString& newText);

    static LyricSyllable TextToSyllable(const CString& sung);
    static CString SyllableToText(const LyricSyllable& syllable);
    CVerticalEventChunk* GetVerticalEvent() const; ///< null when it mirrors none

    void SetStringWithUndo(CEditTransaction& transaction, const CString& newText) override;
    bool IsPinned() const override { return GetVerticalEvent() != nullptr; }
    RecordTag GetChunkTag() const override { return 0; }
    void DeleteWithUndo(CEditTransaction& transaction) override;
};

} // namespace vx
