// Undoable edits of the MIDI events that stand in measures.

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/System.h"

#include <tuple>

namespace vx {

namespace {

struct MidiEventSetting : ScoreSetting<CMidiChunk, MidiChunkData>
{
    MidiChunkData Get(const CMidiChunk& chunk) const { return chunk.GetEventData(); }
    void Set(CMidiChunk& chunk, const MidiChunkData& data) const { chunk.SetEventData(data); }
};
using COpMidiChunkChg = ValueOperation<MidiEventSetting>;

bool IsSame(const MidiChunkData& a, const MidiChunkData& b)
{
    const auto values = [](const MidiChunkData& data) {
        return std::tie(data.time, data.voice, data.value1, data.value2, data.value3, data.bytes);
    };
    return values(a) == values(b);
}

} // namespace

CMidiChunk* CMidiChunk::Insert(CEditTransaction& transaction, CMeasure& measure, RecordTag tag,
                               const MidiChunkData& data)
{
    if (dynamic_cast<CMidiChunk*>(MakeScoreObject(tag, 0).get()) == nullptr)
        return nullptr;
    // Its time places the event. Only a program change shows on the page, and so needs a position.
    const int32_t position = tag == tags::ProgramChange ? measure.TimeToPosition(data.time) : 0;
    auto* chunk = static_cast<CMidiChunk*>(InsertChunk(transaction, measure, tag, position, data.value1));
    chunk->SetEventDataWithUndo(transaction, data);
    return chunk;
}

void CMidiChunk::SetEventDataWithUndo(CEditTransaction& transaction, const MidiChunkData& newData)
{
    if (!IsSame(data, newData))
        transaction.Run<COpMidiChunkChg>(*this, newData);
}

void CMidiChunk::ChangeVoice(CEditTransaction& transaction, int voice)
{
    SetEventValueWithUndo(transaction, &MidiChunkData::voice, voice);
}

void CMidiChunk::SetEventValueWithUndo(CEditTransaction& transaction, int32_t MidiChunkData::*which, int32_t value)
{
    MidiChunkData changed = data;
    changed.*which = value;
    SetEventDataWithUndo(transaction, changed);
}

void CMidiChunk::MoveEventToTime(CEditTransaction& transaction, CSystem& bar, int32_t time)
{
    CMeasure* target = GetMeasure() == nullptr ? nullptr : bar.GetMeasure(GetMeasure()->GetStaffIndex());
    if (target == nullptr)
        return;
    ChangeMeasure(transaction, *target);
    SetEventValueWithUndo(transaction, &MidiChunkData::time, time);
}

void CControlEvChunk::SetValueWithUndo(CEditTransaction& transaction, int32_t value)
{
    SetEventValueWithUndo(transaction, &MidiChunkData::value3, value);
}

} // namespace vx
