/*
 * Reads the list of system templates from a text resource and turns a chosen one into a layout for
 * one kind of paper. The text is a plain sequence of words split by white space: first the number
 * of templates, then the fields of each, then those of its staves. Nothing marks where a field
 * begins, so the order of the reads is the file format.
 */
#include "Score/Templates/SystemTemplates.h"

#include "Score/Layout/PageFormat.h"

#include <QFile>
#include <QTextStream>

#include <algorithm>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterTemplates() { Q_INIT_RESOURCE(SystemTemplates); }

namespace vx {

namespace {

CString ReadWord(QTextStream& stream)
{
    QString word;
    stream >> word;
    return word;
}

// Anything that is no number gives 0, and so does the end of the file.
int32_t ReadNumber(QTextStream& stream) { return std::atoi(ReadWord(stream)); }

/// "0x0303"; 0 for anything else
int32_t ReadFlags(QTextStream& stream)
{
    QString word;
    stream >> word;
    // Six characters are the prefix and four hexadecimal digits: "0x0303" leaves "0303", which is
    // 771.
    return word.size() == 6 ? word.mid(2).toInt(nullptr, 16) : 0;
}

SystemTemplate ReadTemplate(QTextStream& stream)
{
    constexpr int32_t ReasonableStaves = 100;

    SystemTemplate read;
    read.resourceId = ReadWord(stream);
    read.fileName = ReadWord(stream);
    read.nSystemsPerPage = ReadNumber(stream);
    read.nSystemsPerPageA4 = ReadNumber(stream);
    const int32_t staffCount = ReadNumber(stream);
    read.nMeasures = ReadNumber(stream);
    read.bTablature = ReadWord(stream) == "T";
    read.bPercussion = ReadWord(stream) == "P";
    // A negative count gives no staves, and a damaged one cannot demand a huge list.
    read.staffEntries.resize(std::clamp(staffCount, 0, ReasonableStaves));
    for (SystemTemplateStaff& staff : read.staffEntries) {
        for (int32_t* value :
             {&staff.nLineSpacing, &staff.nLineSpacingA4, &staff.nInstrument, &staff.nSpacing, &staff.nSpacingA4})
            *value = ReadNumber(stream);
        staff.nBracketing = ReadFlags(stream);
        staff.nClef = ReadNumber(stream);
        staff.nKey = ReadNumber(stream);
    }
    return read;
}

} // namespace

SystemTemplateList::SystemTemplateList()
{
    // The resource must be registered before a path inside it can be opened.
    RegisterTemplates();
    Read(":/SysTempl.dat");
}

void SystemTemplateList::Read(const char* path)
{
    // Cleared before opening, so a file that cannot be opened leaves an empty list.
    templates.clear();
    QFile file(QString::fromUtf8(path));
    if (!file.open(QIODevice::ReadOnly))
        return;
    QTextStream stream(&file);
    const size_t count = std::clamp<int32_t>(ReadNumber(stream), 0, Capacity);
    for (size_t i = 0; i < count; ++i) {
        SystemTemplate read = ReadTemplate(stream);
        // A template that is too large has been read to its end before it is dropped, so the next
        // one starts at the right word. Indices count only the templates kept.
        if (read.staffEntries.size() <= MostStaves)
            templates.push_back(std::move(read));
    }
}

int SystemTemplateList::Find(const CString& resourceId) const
{
    const auto found = std::find_if(templates.begin(), templates.end(),
                                    [&](const SystemTemplate& own) { return own.resourceId == resourceId; });
    return found == templates.end() ? -1 : static_cast<int>(found - templates.begin());
}

void SystemLayout::FillFromTemplate(const SystemTemplate& model, int32_t paperKind)
{
    const bool onA4 = paperKind == PageFormat::A4;
    nSystemsPerPage = onA4 ? model.nSystemsPerPageA4 : model.nSystemsPerPage;
    nMeasures = model.nMeasures;
    staffEntries.clear();
    for (const SystemTemplateStaff& staff : model.staffEntries) {
        Staff copy;
        // The layout's fields are narrower than the template's: this one and the instrument hold 0
        // to 255.
        copy.nLineSpacing = static_cast<uint8_t>(onA4 ? staff.nLineSpacingA4 : staff.nLineSpacing);
        copy.nInstrument = static_cast<uint8_t>(staff.nInstrument);
        copy.nSpacing = static_cast<uint16_t>(onA4 ? staff.nSpacingA4 : staff.nSpacing);
        copy.nBracketing = static_cast<uint16_t>(staff.nBracketing);
        copy.nClef = staff.nClef;
        copy.nKey = staff.nKey;
        staffEntries.push_back(copy);
    }
}

} // namespace vx
