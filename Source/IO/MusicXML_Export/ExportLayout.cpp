// The pages and lines of an exported file.

#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"

namespace vx {

namespace {

/// Ossias are not exported, so they count only in a line that shows nothing else.
int32_t SpaceAboveFirstStaff(const SystemLine& line)
{
    const StaffLine* first = line.FirstVisibleStaff() != nullptr ? line.FirstVisibleStaff() : line.FirstStaff();
    return first->GetSpaceAbove() + line.GetLinePadding() / 2 + line.GetSpaceBeforeLine();
}

} // namespace

/// The pages of a scan tell their sizes themselves. But other programs place titles by the size that stands here.
void MusicXMLExporter::WriteDefaultsPageLayout(const CPart& part)
{
    using Setup = DocumentPageSetup;
    const Setup& setup = part.pageSetup;
    if (setup.mode == Setup::FromRecognition && pageTexts.empty())
        return;
    xml.Open("page-layout");
    if (setup.mode == Setup::Facing || setup.mode == Setup::FacingWithHeaderPage) {
        WritePageSize(setup.templates[Setup::LeftTemplate]);
        WritePageMargins(setup.GetPageFormat(2), "odd");
        WritePageMargins(setup.GetPageFormat(1), "even");
    }
    else {
        const bool hasOwnPages = setup.mode == Setup::CenterOnPage || setup.mode == Setup::FromRecognition;
        const PageFormat format = hasOwnPages ? setup.GetPageFormat(0) : setup.templates[Setup::SingleTemplate];
        WritePageSize(format);
        WritePageMargins(format, "both");
    }
    xml.EndElement();
}

void MusicXMLExporter::WritePageSize(const PageFormat& format)
{
    xml.WriteRealElement("page-height", static_cast<double>(format.height) / UnitsPerTenth);
    xml.WriteRealElement("page-width", static_cast<double>(format.width) / UnitsPerTenth);
}

void MusicXMLExporter::WritePageMargins(const PageFormat& format, const char* type)
{
    xml.Open("page-margins", {{"type", type}});
    xml.WriteRealElement("left-margin", static_cast<double>(format.leftMargin) / UnitsPerTenth);
    xml.WriteRealElement("right-margin", static_cast<double>(format.rightMargin) / UnitsPerTenth);
    xml.WriteRealElement("top-margin", static_cast<double>(format.topMargin) / UnitsPerTenth);
    xml.WriteRealElement("bottom-margin", static_cast<double>(format.bottomMargin) / UnitsPerTenth);
    xml.EndElement();
}

void MusicXMLExporter::WritePrint(const SystemLine& line)
{
    const bool breaks = !line.IsFirstOfPart();
    xml.Open("print", {{"new-system", breaks ? "yes" : nullptr},
                       {"new-page", breaks && line.IsFirstOnPage() ? "yes" : nullptr}});
    if (line.IsFirstOnPage()) {
        PageFormat format = line.GetPage().GetFormat();
        format.bottomMargin /= 2; // so that the last line stays on the page in a program that needs more room for it
        xml.Open("page-layout");
        WritePageSize(format);
        WritePageMargins(format, nullptr);
        xml.EndElement();
    }
    WriteSystemLayout(line);

    for (int staff = 0; staff < GetStaffCount(); ++staff) {
        const StaffLine* own = line.FindStaffLine(*current.part->staves[staff]);
        if (own == nullptr || own == line.FirstVisibleStaff())
            continue;
        const StaffLine& above = *line.GetStaffLines()[line.IndexOfStaffLine(*own) - 1];
        xml.Open("staff-layout", {{"number", staff + 1}});
        xml.WriteIntElement("staff-distance", (own->GetSpaceAbove() + above.GetSpaceBelow()) / UnitsPerTenth);
        xml.EndElement();
    }
    xml.EndElement();
}

void MusicXMLExporter::WriteSystemLayout(const SystemLine& line)
{
    xml.Open("system-layout");
    xml.Open("system-margins");
    xml.WriteIntElement("left-margin", line.GetLeftIndent() / UnitsPerTenth);
    xml.WriteIntElement("right-margin", line.GetRightIndent() / UnitsPerTenth);
    xml.EndElement();
    if (line.IsFirstOnPage()) {
        xml.WriteIntElement("top-system-distance",
                            (line.GetPage().GetHeaderHeight() + SpaceAboveFirstStaff(line)) / UnitsPerTenth);
    }
    else {
        const SystemLine& before = *line.PreviousLine();
        const int32_t below = before.LastStaff()->GetSpaceBelow() + before.GetLinePadding() / 2;
        xml.WriteIntElement("system-distance", (below + SpaceAboveFirstStaff(line)) / UnitsPerTenth);
    }
    xml.EndElement();
}

} // namespace vx
