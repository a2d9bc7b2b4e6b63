#include "Score/Chunks/Signs/DynaSymbolChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/Commands.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

namespace {

struct Dynamic
{
    uint32_t command;
    int32_t volume;
    int32_t width; ///< 0: as it was
};

constexpr Dynamic Dynamics[] = {
    {commands::PaletteDynamicF, 0, 0},     {commands::PaletteDynamicF, 0, 0},
    {commands::PaletteDynamicF, 0, 0},     {commands::PaletteDynamicPpp, 40, 3},
    {commands::PaletteDynamicPp, 50, 2},   {commands::PaletteDynamicP, 60, 1},
    {commands::PaletteDynamicMp, 70, 3},   {commands::PaletteDynamicMf, 80, 3},
    {commands::PaletteDynamicF, 90, 1},    {commands::PaletteDynamicFf, 100, 2},
    {commands::PaletteDynamicFff, 110, 2}, {commands::PaletteDynamicF, 110, 0}, // sf
    {commands::PaletteDynamicF, 110, 0},                                        // sfz
    {commands::PaletteDynamicPppp, 30, 4}, {commands::PaletteDynamicFfff, 120, 3},
    {commands::PaletteDynamicFp, 75, 2},
};

/// Files may have kinds that the program does not know.
const Dynamic& GetDynamic(int32_t kind)
{
    return kind >= 0 && static_cast<size_t>(kind) < std::size(Dynamics) ? Dynamics[kind] : Dynamics[0];
}

} // namespace

CDynaSymbolChunk::CDynaSymbolChunk(int32_t id, int32_t newKind)
    : CSimpleMeasureChunk(id, tags::Dynamic, HeightAt(12)), volume(GetDynamic(newKind).volume)
{
    kind = std::clamp<int32_t>(newKind, 0, std::size(Dynamics) - 1);
    CDynaSymbolChunk::UpdateWidth();
}

void CDynaSymbolChunk::SetName(const CString& newText)
{
    text = newText;
    UpdateWidth();
}

void CDynaSymbolChunk::UpdateWidth()
{
    if (!text.IsEmpty())
        width = text.GetLength();
    else if (const int32_t ofKind = GetDynamic(kind).width; ofKind != 0)
        width = ofKind;
}

uint32_t CDynaSymbolChunk::GetCommandId() const { return GetDynamic(kind).command; }

void CDynaSymbolChunk::ReadBody(CEnfInStream& stream)
{
    CSimpleMeasureChunk::ReadBody(stream);
    volume = stream.Read<uint16_t>();
    text = stream.ReadString();
}

void CDynaSymbolChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CSimpleMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint16_t>(static_cast<uint16_t>(volume));
    stream.WriteString(text);
}

} // namespace vx
