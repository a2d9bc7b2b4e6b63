// Undoable edits of the MIDI events that a score keeps, and moves of elements to the times at which they sound.

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>

namespace vx {

namespace {

// The whole record counts as one setting, so a caller copies the data, alters one field and hands
// the copy over as a single operation.
struct MidiChunkSetting : ScoreSetting<CMidiChunk, MidiChunkData>
{
    MidiChunkData Get(const CMidiChunk& chunk) const { return chunk.GetEventData(); }
    void Set(CMidiChunk& chunk, const MidiChunkData& data) const { chunk.SetEventData(data); }
};
using COpMidiChunkChg = ValueOperation<MidiChunkSetting>;

/// Program changes are drawn at their time. The others are not seen, and stay at the start of the measure.
int32_t PositionOf(RecordTag kind, const CMeasure& measure, int32_t time)
{
    return kind == tags::ProgramChange ? measure.TimeToPosition(time) : 0;
}

} // namespace

void CMeasureChunk::MoveToTime(CEditTransaction& transaction, CMeasure& target, int32_t time)
{
    // The change of measure comes first, because the position is compared afterwards: an element
    // that then stands at the wanted place needs no second operation.
    ChangeMeasure(transaction, target);
    const int32_t wanted = target.TimeToSymbolPosition(time);
    if (wanted != GetPosition())
        SetPositionWithUndo(transaction, CheckPosition(wanted));
}

CMidiChunk* CMidiChunk::Insert(CEditTransaction& transaction, CMeasure& measure, RecordTag kind,
                               const MidiChunkData& values)
{
    // Too long data is refused before the insertion, so a null from here leaves the score as it
    // was.
    if (values.bytes.size() > MostBytes)
        return nullptr;
    auto* chunk = dynamic_cast<CMidiChunk*>(
        InsertChunk(transaction, measure, kind, PositionOf(kind, measure, values.time), values.value1));
    // The insertion knows just the position and the first value. Time, voice and bytes follow in
    // this second step.
    if (chunk != nullptr)
        chunk->SetEventDataWithUndo(transaction, values);
    return chunk;
}

bool CMidiChunk::SetEventDataWithUndo(CEditTransaction& transaction, const MidiChunkData& newData)
{
    // Data that already exceeds the limit may keep its length but not grow. Otherwise not even its
    // time or voice could be changed.
    const bool fits = newData.bytes.size() <= std::max(MostBytes, data.bytes.size());
    return fits && transaction.Run<COpMidiChunkChg>(*this, newData);
}

void CMidiChunk::MoveToTime(CEditTransaction& transaction, CMeasure& target, int32_t time)
{
    // Within one measure, a new time shifts the drawn position of a program change alone. Other
    // kinds need just the new data.
    if (&target != GetMeasure() || tag == tags::ProgramChange)
        MoveToMeasure(transaction, target, PositionOf(tag, target, time));
    MidiChunkData moved = data;
    moved.time = time;
    if (time != data.time)
        SetEventDataWithUndo(transaction, moved);
}

void CMidiChunk::ChangeVoice(CEditTransaction& transaction, int voice)
{
    MidiChunkData changed = data;
    changed.voice = voice;
    if (voice != data.voice)
        SetEventDataWithUndo(transaction, changed);
}

} // namespace vx
