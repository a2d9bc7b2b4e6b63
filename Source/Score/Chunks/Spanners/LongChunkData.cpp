/*
 * Holds what spanners have in common: up to two markers, the mark, and the first fields of the
 * stored record. A marker and its spanner point at each other, and AttachMarker, DetachMarker and
 * the destructor keep the two sides in step. ReadBody only keeps ids, which ResolveLinks later
 * turns into markers. WriteBody writes the fields in the order in which ReadBody takes them, and
 * derived kinds call both before adding their own.
 */
#include "Score/Chunks/Spanners/LongChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

CLongChunkData::CLongChunkData(RecordTag tag, int32_t id) : CScoreObject(tag, id) {}

CLongChunkData::~CLongChunkData()
{
    SetCovered({});
    for (CLongChunkEnd* marker : {startMarker, endMarker}) {
        // The markers may outlive the spanner and must not point to it any longer.
        if (marker != nullptr)
            marker->SetData(nullptr);
    }
}

void CLongChunkData::AttachMarker(CLongChunkEnd& marker)
{
    const bool isStart = marker.tag == StartMarkerTag(tag);
    // A marker that belongs to another kind of spanner is ignored without any change.
    if (!isStart && marker.tag != EndMarkerTag(tag))
        return;
    // A reference to the pointer itself, so that the lines below serve either end and the
    // assignment reaches the member.
    CLongChunkEnd*& place = isStart ? startMarker : endMarker;
    // The marker that held this place is let go first, or two markers would claim the same end.
    if (place != nullptr)
        place->SetData(nullptr);
    place = &marker;
    marker.SetData(this);
    Refresh();
}

void CLongChunkData::DetachMarker(CLongChunkEnd& marker)
{
    if (startMarker == &marker)
        startMarker = nullptr;
    if (endMarker == &marker)
        endMarker = nullptr;
    marker.SetData(nullptr);
}

ScoreObjectList CLongChunkData::GetAnchors() const
{
    ScoreObjectList anchors;
    anchors.reserve(2);
    for (CLongChunkEnd* marker : {startMarker, endMarker}) {
        if (marker != nullptr)
            anchors.push_back(marker);
    }
    return anchors;
}

void CLongChunkData::MarkIfVoiceIn(const std::vector<int>& voices)
{
    // Only ever sets the mark. Voices that do not concern the spanner leave an earlier mark as it
    // is.
    if (std::any_of(voices.begin(), voices.end(), [&](int voice) { return ConcernsVoice(voice); }))
        SetMarked(true);
}

void CLongChunkData::SetMarked(bool on)
{
    marked = on;
    for (CLongChunkEnd* marker : {startMarker, endMarker}) {
        // The markers follow the spanner's mark, so both ends are marked or unmarked together.
        if (marker != nullptr && marker->IsMarked() != on)
            marker->SetMarked(on);
    }
}

bool CLongChunkData::UpdateMarked()
{
    // One reason is enough: the spanner is selected, or one of its ends is marked or stands in a
    // selected measure. SetMarked then marks the other end too, so that the spanner is not left
    // with half its markers.
    bool touched = selected;
    for (const CLongChunkEnd* marker : {startMarker, endMarker})
        touched |= marker != nullptr && (marker->IsMarked() || marker->GetMeasure()->IsMeasureSelected());
    // The notes under an octave line need it, even when both its ends lie outside.
    touched |= tag == tags::OctaveLine && std::any_of(covered.begin(), covered.end(), [](const CDurationChunk* chunk) {
                   return chunk->GetMeasure()->IsMeasureSelected();
               });
    marked = false;
    if (touched)
        SetMarked(true);
    return marked;
}

void CLongChunkData::ReadBody(CEnfInStream& stream)
{
    // Nothing is looked up yet, as the objects behind these ids may not have been read.
    SetLink(OwnerLink, stream.Read<int32_t>());
    const int32_t startId = stream.Read<int32_t>();
    const int32_t endId = stream.Read<int32_t>();
    SetLinks(MarkerIds, {startId, endId});
    hidden = stream.Read<bool>();
}

int32_t CLongChunkData::ReadDistance(CEnfInStream& stream)
{
    constexpr int32_t Farthest = ReferenceStep * HeightOfStep - 1;
    // Values beyond the limit, on either side of zero, become the limit itself.
    return std::clamp(stream.Read<int32_t>(), -Farthest, Farthest);
}

int CLongChunkData::ReadVoice(CEnfInStream& stream)
{
    // A number past the last voice becomes VoiceCount - 1, and one below AllVoices becomes
    // AllVoices.
    return std::clamp<int>(stream.Read<int8_t>(), AllVoices, CStaff::VoiceCount - 1);
}

void CLongChunkData::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(MarkerIds)) {
        CLongChunkEnd* marker = loaded.Find<CLongChunkEnd>(id);
        // A marker that already has a spanner stays with it. AttachMarker chooses the place by the
        // marker's tag, not by the order of the ids.
        if (marker != nullptr && marker->GetData() == nullptr)
            AttachMarker(*marker);
    }
}

void CLongChunkData::Write(CEnfOutStream& stream) const
{
    stream.BeginRecord(tag, GetId());
    // Derived kinds add their fields by overriding WriteBody, so the record is opened and closed
    // in this one place.
    WriteBody(stream);
    stream.EndRecord();
}

void CLongChunkData::WriteBody(CEnfOutStream& stream) const
{
    // The staff must be set by now. A missing marker is stored as id 0.
    stream.Write<int32_t>(staff->GetId());
    stream.Write<int32_t>(startMarker == nullptr ? 0 : startMarker->GetId());
    stream.Write<int32_t>(endMarker == nullptr ? 0 : endMarker->GetId());
    stream.Write<bool>(hidden);
}

} // namespace vx
