#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

/// A staff of a system template. Distances in tenths of a point.
struct SystemTemplateStaff
{
    int32_t nLineSpacing = 100;
    int32_t nLineSpacingA4 = 100;
    int32_t nInstrument = 0;  ///< An index into the built-in InstrumentTable.
    int32_t nSpacing = 200;   ///< The distance to the next staff, or from the last one to the next system.
    int32_t nSpacingA4 = 200; ///< The same on A4 paper.
    int32_t nBracketing = 0;
    int32_t nClef = 1;
    int32_t nKey = 0; ///< The number of sharps, or the negative number of flats.
};

/// A kind of score that can be begun: its staves, and the file that it begins as.
struct SystemTemplate
{
    CString resourceId; ///< Code asks for the template by this name.
    CString fileName;   ///< The file lies under ":/templates/".
    int32_t nSystemsPerPage = 0;
    int32_t nSystemsPerPageA4 = 0;
    int32_t nMeasures = 0; ///< The number of bars in a system.
    bool bTablature = false;
    bool bPercussion = false;
    std::vector<SystemTemplateStaff> staffEntries;
};

/// The templates that the program offers, in the order of its dialogs. The last one is free to shape.
class SystemTemplateList
{
public:
    static constexpr size_t Capacity = 20;
    static constexpr size_t MostStaves = 3; ///< Of a part that the user makes: larger templates are not offered.

    SystemTemplateList(); ///< Reads the program's own templates.

    std::vector<SystemTemplate> templates;

    void Read(const char* path);
    int Find(const CString& resourceId) const; ///< Returns -1 when there is none.
};

/// A system's shape for one kind of paper, which the user may change before the score is made. A value.
struct SystemLayout
{
    struct Staff
    {
        uint8_t nLineSpacing = 100;
        uint8_t nInstrument = 0;
        uint16_t nSpacing = 200;
        uint16_t nBracketing = 0;
        int32_t nClef = 1;
        int32_t nKey = 0;
    };

    int nSystemsPerPage = 0;
    int nMeasures = 3;
    std::vector<Staff> staffEntries = std::vector<Staff>(1);

    void FillFromTemplate(const SystemTemplate& model, int32_t paperKind);
};

} // namespace vx
