/*
 * Holds the loudness at both ends of a crescendo or diminuendo, in thousandths of the velocity of
 * its first note. New objects take these values from the program settings, and ScaleBaseVelocity
 * turns them into velocities whenever they are asked for, so they follow a change of that note.
 */
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/ProgramSettings.h"

#include <algorithm>

namespace vx {

// The settings are in percent: 80 becomes 800.
static int32_t PermillOfSetting(uint32_t percentSetting) { return ProgramSettings().GetPageInt(percentSetting) * 10; }

CRelativeDynamicChunkData::CRelativeDynamicChunkData(RecordTag tag, int32_t id, int32_t kind, int32_t height)
    : CLongChunkData(tag, id), kind(kind), height(height),
      beginPermill(PermillOfSetting(kind == Diminuendo ? app_setting::DecrescendoStart : app_setting::CrescendoStart)),
      endPermill(PermillOfSetting(kind == Diminuendo ? app_setting::DecrescendoEnd : app_setting::CrescendoEnd))
{}

void CRelativeDynamicChunkData::SetPermills(int32_t begin, int32_t end)
{
    // WriteBody stores each value in 16 bits, so a larger one would come back changed.
    beginPermill = std::clamp(begin, 0, UINT16_MAX);
    endPermill = std::clamp(end, 0, UINT16_MAX);
    Refresh();
}

const CNoteBaseChunk* CRelativeDynamicChunkData::GetFirstNote() const
{
    // Covered chords may hold no note, so the search goes on to the first that does.
    const auto first = std::find_if(GetCovered().begin(), GetCovered().end(),
                                    [](const CDurationChunk* stem) { return stem->GetFirstNote() != nullptr; });
    return first == GetCovered().end() ? nullptr : (*first)->GetFirstNote();
}

bool CRelativeDynamicChunkData::Covers(const CDurationChunk& chunk) const { return chunk.HoldsNotes(); }

bool CRelativeDynamicChunkData::Shapes(const CDurationChunk& covered) const
{
    // Something must be covered, or front and back have no element to return.
    const CDurationChunk &first = *GetCovered().front(), &last = *GetCovered().back();
    // Chords before the last event follow the line in any case. At the last event a chord does so
    // only while its dynamics come from the same source as those of the first chord.
    return covered.GetVerticalEvent() != last.GetVerticalEvent() ||
           covered.GetDynamicsSource() == first.GetDynamicsSource();
}

int32_t CRelativeDynamicChunkData::ScaleBaseVelocity(int32_t permill) const
{
    constexpr int64_t LoudestVelocity = 127;
    const CNoteBaseChunk* first = GetFirstNote();
    const int64_t base = first == nullptr ? CNoteBaseChunk::DefaultVelocity : first->GetVelocity();
    // Adding 500 rounds to the nearest velocity: 1250 thousandths of 90 are 112.5, which gives
    // 113. Results above 127 are cut to it.
    return static_cast<int32_t>(std::clamp<int64_t>((permill * base + 500) / 1000, 0, LoudestVelocity));
}

void CRelativeDynamicChunkData::RebuildPieces()
{
    CLongChunkData::RebuildPieces();
    // What the other hand of a pianist hears without seeing it begins with the notes here, which may only have come
    // now.
    CRelativeDynamicChunkData* twin = IsHidden() ? nullptr : FindLinkedSpanner(*this);
    // Only a visible passage wakes a hidden twin, so two twins cannot call each other in turns.
    if (twin != nullptr && twin->IsHidden())
        twin->AssociateNotes();
}

void CRelativeDynamicChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    if (stream.GetVersion() >= 524)
        voice = ReadVoice(stream);
    kind = stream.Read<int32_t>();
    height = stream.Read<int32_t>();
    for (int32_t* permill : {&beginPermill, &endPermill}) {
        // Before version 586 the ends were velocities in one byte. They are converted relative to
        // the default velocity, which itself becomes 1000.
        if (stream.GetVersion() >= 586)
            *permill = stream.Read<uint16_t>();
        else
            *permill = stream.Read<uint8_t>() * 1000 / CNoteBaseChunk::DefaultVelocity;
    }
}

void CRelativeDynamicChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<int32_t>(kind);
    stream.Write<int32_t>(height);
    stream.Write<uint16_t>(static_cast<uint16_t>(beginPermill));
    stream.Write<uint16_t>(static_cast<uint16_t>(endPermill));
}

} // namespace vx
