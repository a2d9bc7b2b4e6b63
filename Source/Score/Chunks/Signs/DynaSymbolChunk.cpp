/*
 * Describes dynamic marks: which sign and width belong to a kind, how loud a mark is, and which
 * measures hear of a change. The kind is an index into the table Dynamics, from which command,
 * width and reach are taken. A text of its own takes precedence over the width and reach of the
 * kind, so UpdateWidth has to run when the text changes.
 */
#include "Score/Chunks/Signs/DynaSymbolChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/SymbolCommands.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreMidiLink.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// What a kind of dynamic looks like, and the command that stands for it.
struct Dynamic
{
    uint32_t command;
    int32_t width;     ///< In letters; 0 leaves it as it was.
    double spaces = 0; ///< How wide it is drawn, in staff spaces.
    // Half of its drawn width then lies on either side of its position.
    bool isCentred = false;
};

// The index of a row is the kind, so rows must keep their places. Several kinds share a command,
// which therefore doesn't lead back to one kind.
constexpr Dynamic Dynamics[] = {
    {commands::PaletteDynamicF, 0}, // The first three kinds show nothing.
    {commands::PaletteDynamicF, 0},
    {commands::PaletteDynamicF, 0},
    {commands::PaletteDynamicPpp, 3, 4},
    {commands::PaletteDynamicPp, 2, 2.7},
    {commands::PaletteDynamicP, 1, 1.3},
    {commands::PaletteDynamicMp, 3, 3.4},
    {commands::PaletteDynamicMf, 3, 3},
    {commands::PaletteDynamicF, 1, 0.9},
    {commands::PaletteDynamicFf, 2, 1.8},
    {commands::PaletteDynamicFff, 2, 2.7},
    {commands::PaletteDynamicF, 0, 1.9, true}, // sf
    {commands::PaletteDynamicF, 0, 3, true},   // sfz
    {commands::PaletteDynamicPppp, 4, 5.3},
    {commands::PaletteDynamicFfff, 3, 3.6},
    {commands::PaletteDynamicFp, 2, 2.2},
};

/// Files may have kinds that the program does not know.
const Dynamic& GetDynamic(int32_t kind)
{
    return kind >= 0 && static_cast<size_t>(kind) < std::size(Dynamics) ? Dynamics[kind] : Dynamics[0];
}

} // namespace

CDynaSymbolChunk::CDynaSymbolChunk(int32_t id, int32_t newKind) : CSimpleMeasureChunk(id, tags::Dynamic, HeightAt(12))
{
    // Brings the kind into the table, 0 to 15, so that the setting read next exists for it: 20
    // becomes 15. GetDynamic differs, taking row 0 for such a kind.
    kind = std::clamp<int32_t>(newKind, 0, std::size(Dynamics) - 1);
    volume = ProgramSettings().GetPageInt(app_setting::FirstDynamicVelocity + kind);
    CDynaSymbolChunk::UpdateWidth();
}

void CDynaSymbolChunk::SetVolume(int32_t velocity)
{
    // The record stores the volume in 16 bits.
    volume = std::clamp(velocity, 0, UINT16_MAX);
    for (CMeasure* governed = GetMeasure(); governed != nullptr; governed = governed->GetNextSystemMeasure()) {
        // Its own measure is told without a test, since a mark inside it need not be in force at
        // its start. The walk stops at the first later measure that starts with another dynamic.
        if (governed != GetMeasure() && governed->GetStartDynamic() != this)
            break;
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *governed);
    }
}

bool CDynaSymbolChunk::IsDynamicCommand(uint32_t command)
{
    return std::any_of(std::begin(Dynamics), std::end(Dynamics),
                       [&](const Dynamic& dynamic) { return dynamic.command == command; });
}

void CDynaSymbolChunk::SetName(const CString& newText)
{
    text = newText;
    UpdateWidth();
}

void CDynaSymbolChunk::UpdateWidth()
{
    // A text counts one per letter, so "dolce" gives 5. Kinds with width 0 keep what was set
    // before.
    if (!text.IsEmpty())
        width = text.GetLength();
    else if (const int32_t ofKind = GetDynamic(kind).width; ofKind != 0)
        width = ofKind;
}

std::pair<double, double> CDynaSymbolChunk::GetReach() const
{
    if (!text.IsEmpty())
        return {0, text.GetLength()};
    const Dynamic& shown = GetDynamic(kind);
    // How far it reaches before and after its position, in staff spaces: kind 12 is 3 wide and
    // centred, giving 1.5 and 1.5, while kind 3 gives 0 and 4.
    return shown.isCentred ? std::pair(shown.spaces / 2, shown.spaces / 2) : std::pair(0.0, shown.spaces);
}

uint32_t CDynaSymbolChunk::GetCommandId() const { return GetDynamic(kind).command; }

void CDynaSymbolChunk::ReadBody(CEnfInStream& stream)
{
    CSimpleMeasureChunk::ReadBody(stream);
    volume = stream.Read<uint16_t>();
    // Set without SetName, so the width isn't worked out anew here.
    text = stream.ReadString();
}

void CDynaSymbolChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CSimpleMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint16_t>(static_cast<uint16_t>(volume));
    stream.WriteString(text);
}

} // namespace vx
