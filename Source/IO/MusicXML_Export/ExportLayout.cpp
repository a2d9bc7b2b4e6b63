// The pages and lines of an exported file.

#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"

#include <algorithm>

namespace vx {

namespace {

/// Ossias are not exported, so they count only in a line that shows nothing else.
int32_t SpaceAboveFirstStaff(const SystemLine& line)
{
    const StaffLine* first = line.FirstVisibleStaff() != nullptr ? line.FirstVisibleStaff() : line.FirstStaff();
    return first->GetSpaceAbove() + line.GetLinePadding() / 2 + line.GetSpaceBeforeLine();
}

} // namespace

/// MusicXML counts all lengths in tenths of a staff space. Some programs make each staff as large as this says, so
/// those of an orchestra would not stay on their page if it was always the same.
void MusicXMLExporter::ChooseTenth(const CPart& part)
{
    std::vector<int32_t> spaces;
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            spaces.push_back(staffLine->GetStaffSpace());
    }
    if (!spaces.empty())
        tenth = std::min(tenth, FindTypicalStaffSpace(spaces) / 10.);
}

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
    xml.WriteRealElement("page-height", InTenths(format.height));
    xml.WriteRealElement("page-width", InTenths(format.width));
}

void MusicXMLExporter::WritePageMargins(const PageFormat& format, const char* type)
{
    xml.Open("page-margins", {{"type", type}});
    xml.WriteRealElement("left-margin", InTenths(format.leftMargin));
    xml.WriteRealElement("right-margin", InTenths(format.rightMargin));
    xml.WriteRealElement("top-margin", InTenths(format.topMargin));
    xml.WriteRealElement("bottom-margin", InTenths(format.bottomMargin));
    xml.EndElement();
}

void MusicXMLExporter::WritePrint(const SystemLine& line)
{
    // Told of both, other programs only begin a new line.
    const char* newPlace = line.IsFirstOnPage() ? "new-page" : "new-system";
    xml.Open("print", {{newPlace, line.IsFirstOfPart() ? nullptr : "yes"}});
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
        xml.WriteIntElement("staff-distance", InWholeTenths(own->GetSpaceAbove() + above.GetSpaceBelow()));
        xml.EndElement();
    }
    xml.EndElement();
}

void MusicXMLExporter::WriteSystemLayout(const SystemLine& line)
{
    xml.Open("system-layout");
    xml.Open("system-margins");
    xml.WriteIntElement("left-margin", InWholeTenths(line.GetLeftIndent()));
    xml.WriteIntElement("right-margin", InWholeTenths(line.GetRightIndent()));
    xml.EndElement();
    if (line.IsFirstOnPage()) {
        xml.WriteIntElement("top-system-distance",
                            InWholeTenths(line.GetPage().GetHeaderHeight() + SpaceAboveFirstStaff(line)));
    }
    else {
        const SystemLine& before = *line.PreviousLine();
        const int32_t below = before.LastStaff()->GetSpaceBelow() + before.GetLinePadding() / 2;
        xml.WriteIntElement("system-distance", InWholeTenths(below + SpaceAboveFirstStaff(line)));
    }
    xml.EndElement();
}

} // namespace vx
