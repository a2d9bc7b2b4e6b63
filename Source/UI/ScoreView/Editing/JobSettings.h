#pragma once

#include "Score/Instruments/DrumSetMap.h"
#include "Score/Measure.h"

#include <optional>
#include <vector>

/// What the user has chosen in the dialogs that change many staves or bars at once. Lengths are layout units; what is
/// not set stays as it is.
namespace vx {

/// As a measure has them: see CMeasure::Param.
struct StaffLines
{
    int32_t count = CMeasure::DefaultLineCount;
    int32_t bottomLine = ReferenceStep;
    uint32_t hiddenLines = 0;
};

struct StaffType
{
    enum Kind
    {
        Normal,
        Percussion,
        Tablature
    };
    Kind kind = Normal;
    StaffLines lines;            ///< A tablature has a string for each.
    std::vector<uint8_t> tuning; ///< This and the next: see CStaff::ConvertToTablatureWithUndo.
    bool chooseFretsAnew = true;
};

struct StaffChanges
{
    enum Scope
    {
        AllStaves,
        WholeStaff,
        StaffFromThisLine,
        StaffInThisLine
    };
    Scope scope = WholeStaff;
    bool spreadStaffSize = false; ///< The whole scope gets the size that the staff has in this line.
    std::optional<bool> visible;
    std::optional<DrumSetMap> drumSet;
    std::optional<StaffType> type;
    std::optional<int> barsPerLine;
};

struct ScoreFormat
{
    struct Spacing
    {
        int32_t betweenLines;
        int32_t aboveStaff;
        int32_t belowStaff;
    };
    std::optional<int32_t> firstLineIndent;
    std::optional<int> barsPerLine;
    std::optional<Spacing> spacing;
    std::optional<int> scalePercent;
    bool respace = false;
};

} // namespace vx
