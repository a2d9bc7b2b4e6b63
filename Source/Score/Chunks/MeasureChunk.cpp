#include "Score/Chunks/MeasureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

namespace vx {

CStaff* CMeasureChunk::GetStaff() const { return measure == nullptr ? nullptr : &measure->GetStaff(); }

CPart* CMeasureChunk::GetPart() const { return measure == nullptr ? nullptr : &measure->GetSystem().GetPart(); }

std::unique_ptr<CMeasureChunk> CMeasureChunk::DetachFromMeasure() { return measure->RemoveChunk(*this); }

bool CMeasureChunk::HasSelection(RecordTag wanted) const { return IsSelected() && (wanted == 0 || wanted == tag); }

void CMeasureChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    position = stream.Read<int32_t>();
}

void CMeasureChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<int32_t>(measure == nullptr ? 0 : measure->GetId());
    stream.Write<int32_t>(position);
}

} // namespace vx
