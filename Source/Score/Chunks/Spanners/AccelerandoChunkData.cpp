/*
 * Keeps the kind of a gradual tempo change with its begin and end percentages. A new one takes
 * both from the program settings of its kind, and SetValues then limits and refreshes them.
 * Reading fills the fields directly, without that refresh, and accepts a kind that the table does
 * not have.
 */
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/ProgramSettings.h"

#include <algorithm>

namespace vx {

namespace {

struct KindSettings
{
    CAccelerandoChunkData::Kind kind;
    uint32_t begin;
    uint32_t end;
};
// Searched by kind rather than indexed, since the values 3, 4 and 9 leave gaps.
constexpr KindSettings SettingsOfKinds[] = {
    {CAccelerandoChunkData::Accelerando, app_setting::AccelerandoStart, app_setting::AccelerandoEnd},
    {CAccelerandoChunkData::Decelerando, app_setting::DecelerandoStart, app_setting::DecelerandoEnd},
    {CAccelerandoChunkData::Ritenuto, app_setting::RitenutoStart, app_setting::RitenutoEnd},
};

const KindSettings& FindSettings(int32_t kind)
{
    for (const KindSettings& settings : SettingsOfKinds) {
        if (settings.kind == kind)
            return settings;
    }
    // An unknown kind gets the row of Accelerando; the constructor takes its kind from the row as
    // well.
    return SettingsOfKinds[0];
}

} // namespace

CAccelerandoChunkData::CAccelerandoChunkData(int32_t id, Kind wanted)
    : CLongChunkData(tags::Accelerando, id), kind(FindSettings(wanted).kind)
{
    SetValues(ProgramSettings().GetInt(FindSettings(kind).begin), ProgramSettings().GetInt(FindSettings(kind).end));
}

void CAccelerandoChunkData::SetValues(int32_t begin, int32_t end)
{
    // The limits are those of the 16 bits that WriteBody gives each value.
    beginValue = std::clamp(begin, 0, UINT16_MAX);
    endValue = std::clamp(end, 0, UINT16_MAX);
    Refresh();
}

void CAccelerandoChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    height = stream.Read<int32_t>();
    kind = stream.Read<uint16_t>();
    beginValue = stream.Read<uint16_t>();
    endValue = stream.Read<uint16_t>();
    // Records before version 577 have no name here, and reading one would consume the data that
    // follows.
    if (stream.GetVersion() >= 577)
        name = stream.ReadString();
}

void CAccelerandoChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int32_t>(height);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
    stream.Write<uint16_t>(static_cast<uint16_t>(beginValue));
    stream.Write<uint16_t>(static_cast<uint16_t>(endValue));
    stream.WriteString(name);
}

} // namespace vx
