#pragma once

#include "Framework/Core/String.h"
#include "MIDI/Events/MidiParamInfo.h"
#include "MIDI/MidiObject.h"
#include "MIDI/MidiTypes.h"
#include "Score/Files/RecordTags.h"

#include <memory>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiChunk;
class CMidiFileBuffer;
class CMidiInstrument;
class CMidiMeasure;
class CMidiNoteGroup;
class CMidiParam;
class CMidiTrack;
class CMidiTrackEvent;
struct MidiChunkData;

/// A pointer to an event that becomes null when the event goes. A view derives from it what it keeps about an event,
/// such as the rectangle in which it is drawn, and finds that again with CMidiTrackEvent::GetViewRect.
class MidiEventWatch
{
public:
    explicit MidiEventWatch(CMidiTrackEvent& event, const void* view = nullptr);
    virtual ~MidiEventWatch();
    MidiEventWatch(const MidiEventWatch&) = delete;
    MidiEventWatch& operator=(const MidiEventWatch&) = delete;

    CMidiTrackEvent* GetEvent() const { return event; } ///< null once the event is gone

private:
    friend class CMidiTrackEvent;

    CMidiTrackEvent* event;
    const void* view;
    MidiEventWatch* next; ///< of the same event
};

/// Whatever stands in a track. Its measure owns it.
///
/// An event comes from one of three places. A free one was read from a file or put in by the user, and is changed by
/// MIDI operations. A derived one follows from the score: its ...WithUndo functions change the score, and the event
/// follows at the next CMidi::FlushChanges. A generated one belongs to a performance group, and the user cannot edit
/// it.
class CMidiTrackEvent : public CMidiObject
{
public:
    ~CMidiTrackEvent() override;

    /// A copy in no measure, with the same id, offsets and values, and without any links.
    virtual std::unique_ptr<CMidiTrackEvent> CopyValues() const = 0;
    std::unique_ptr<CMidiTrackEvent> Clone() const; ///< the same, bound to the same instrument
    void Renumber(int32_t newId);                   ///< makes a copy a new event, with its own id and order

    // What it is
    int32_t GetKind() const { return kind; } ///< see namespace status
    /// The type of a meta event, the real status of a system message, the number of a controller; else 0.
    virtual int32_t GetSubType() const { return 0; }
    bool Is(int32_t wantedKind, int32_t subType) const { return kind == wantedKind && GetSubType() == subType; }
    bool IsMeta(int32_t type) const { return Is(status::Meta, type); }
    bool IsChannelEvent() const { return kind >= status::NoteOn && kind < status::SysEx; }
    virtual bool HasDuration() const { return false; }
    /// It only exists for another event: it is the end of a note, or a note that continues a tie.
    virtual bool IsDependent() const { return false; }
    virtual CString GetText() const { return {}; } ///< what views write beside it
    static CString GetStatusName(int32_t statusKind);

    // Where it stands. Null while it is in no measure.
    CMidiMeasure* GetMeasure() const { return measure; }
    CMidiTrack* GetTrack() const;
    CMidi* GetMidi() const;
    virtual bool IsConductorEvent() const { return false; } ///< it always stands in the special track
    std::unique_ptr<CMidiTrackEvent> DetachFromMeasure();   ///< dropping the result deletes it

    // Time. The measure sorts the event anew when it changes. An offset counts from the start of the measure, which may
    // stand for several bars of rest: CMidiPart::TimeToMeasureBeatTick tells bar and beat.
    int32_t GetTimeOffset(ValueMode mode = ValueMode::Current) const
    {
        return mode == ValueMode::Current ? timeOffset : originalTimeOffset;
    }
    int32_t GetAbsoluteTime(ValueMode mode = ValueMode::Current) const; ///< 0 in no measure
    int32_t GetOriginalAbsoluteTime() const { return GetAbsoluteTime(ValueMode::Original); }
    /// Whether it belongs to the music before that time, as it is written. Players strike keys a little too early, and
    /// files round times down: a note that sounds mostly behind the time belongs there, and its words with it.
    bool IsMeantBefore(int32_t time) const;
    void SetTimeOffset(int32_t offset) { SetTimeOffsets(offset, originalTimeOffset); }
    void SetOriginalTimeOffset(int32_t offset) { SetTimeOffsets(timeOffset, offset); }
    virtual void SetTimeOffsets(int32_t offset, int32_t original);
    /// Of events at the same time, the one with the lower number comes first. It is the id unless somebody sets it.
    int32_t GetOrder() const { return order; }
    void SetOrder(int32_t newOrder);

    // Where it comes from
    bool IsDerived() const { return derived; } ///< still true when what it was derived from is gone
    void SetDerived(bool on) { derived = on; }
    CMidiNoteGroup* GetGeneratingGroup() const { return generatingGroup; }
    void SetGeneratingGroup(CMidiNoteGroup* group) { generatingGroup = group; }
    virtual CMidiTrackEvent* GetOriginEvent() { return this; } ///< whose score object lights up when this one sounds

    // The instrument, for events that have one
    virtual CMidiInstrument* GetInstrument() const { return nullptr; }
    virtual void SetInstrument(CMidiInstrument*) {}
    void SetInstrumentWithUndo(CEditTransaction& transaction, CMidiInstrument* instrument);

    // Playing and writing. Messages count from 1; a negative number asks for the one that takes the event back.
    virtual int GetMessageCount() const { return 0; }
    virtual uint32_t GetStatus(int /*message*/ = 1) const { return kind; } ///< with channel and port
    virtual uint32_t GetMessage(int /*message*/) const { return 0; }
    /// Appends its bytes to a track of a file, behind the delta time.
    virtual void WriteEvent(CMidiFileBuffer& file, ValueMode mode) const = 0;
    /// With current values: whether it is played. With original ones: whether it is notated, and so the user's to edit.
    virtual bool CanEdit(ValueMode mode) const { return mode == ValueMode::Current || generatingGroup == nullptr; }

    // Values for the editors, by the numbers of namespace param (MidiEventParams.cpp)
    virtual int GetParamCount() const { return param::Data1 + 1; }
    CString GetParamText(int number) const; ///< the title of its column
    CString FormatParamValue(int number, ValueMode mode) const;
    /// Null when the value cannot be edited.
    std::unique_ptr<CMidiParam> CreateParam(int number, ValueMode mode = ValueMode::Original);
    /// Writes an edited value back as one undo step. The event may be gone afterwards, when the score has no more use
    /// for it.
    bool ApplyParam(CEditTransaction& transaction, const CMidiParam& value);

    // What each class says about its values
    virtual CString GetKindName() const { return GetStatusName(kind); }
    virtual MidiParamInfo DescribeParam(int number) const;
    virtual int32_t GetParamValue(int number, ValueMode mode) const;
    virtual void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode);
    /// The score decides where it stands, and has no way to move it.
    virtual bool IsPinned() const { return false; }
    /// False for a value that the score decides, or has no place for.
    virtual bool CanEditParam(int number) const;

    // Edits (Operations/MidiEventEdits.cpp)
    virtual void SetAbsoluteTime(CEditTransaction& transaction, int32_t time);
    /// After a move on a free track: takes the instrument of the program that is in force at the new place.
    virtual void RefreshInstrument(CEditTransaction&) {}
    virtual void DeleteWithUndo(CEditTransaction& transaction);
    /// Inserts an event like this one, through the score when the measure mirrors one. Null when it is refused.
    virtual CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const;

    // An event without notation is kept in a score as a CMidiChunk.
    CMidiChunk* GetScoreChunk() const;
    virtual RecordTag GetChunkTag() const { return 0; } ///< 0 when the score keeps it in another way, or not at all
    virtual void WriteChunkData(MidiChunkData&) const {}
    virtual void ReadChunkData(const MidiChunkData&) {}
    void StoreInChunk(CEditTransaction& transaction, CMidiChunk& chunk) const; ///< its values, not its time or voice

    MidiEventWatch* GetViewRect(const void* view) const; ///< the newest one; null when the view has none

protected:
    CMidiTrackEvent(int32_t id, int32_t kind) : CMidiObject(id), kind(kind), order(id) {}
    CMidiTrackEvent(const CMidiTrackEvent& other);

    // The measure tells it, after its list has changed.
    virtual void OnAttached() {}
    virtual void OnDetached(CMidiMeasure& /*former*/) {}

    virtual void Resort(); ///< call it when something has changed that the place in the measure depends on

private:
    friend class CMidiMeasure;
    friend class MidiEventWatch;

    const int32_t kind;
    int32_t timeOffset = 0;
    int32_t originalTimeOffset = 0;
    int32_t order;
    bool derived = false;
    CMidiMeasure* measure = nullptr;
    CMidiNoteGroup* generatingGroup = nullptr;
    MidiEventWatch* watches = nullptr;
};

/// A new event of the class that kind and sub-type call for, with its default values. Null for an unknown kind.
std::unique_ptr<CMidiTrackEvent> CreateMidiTrackEvent(int32_t id, int32_t kind, int32_t subType);

} // namespace vx
