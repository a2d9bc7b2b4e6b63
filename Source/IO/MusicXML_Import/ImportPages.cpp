// The paper and the lines that a file states.

#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/Part.h"
#include "Score/ScoreUnits.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vx {

using namespace musicxml;

namespace {

/// Returns the length in layout units, or what is there already when the file does not tell it.
int32_t ReadLength(const CVXXmlElement& parent, const char* name, double tenth, int32_t otherwise)
{
    constexpr double Longest = 2000.0 * UnitsPerMillimetre;
    const CVXXmlElement* told = parent.FindChild(name);
    const double length = told == nullptr ? -1 : ReadDecimal(told->text) * tenth;
    return length >= 0 && length <= Longest ? static_cast<int32_t>(std::lround(length)) : otherwise;
}

/// Wide margins leave no room for music.
void ReadMargins(const CVXXmlElement& margins, double tenth, int32_t least, PageFormat& format)
{
    const auto read = [&](const char* name, int32_t& margin, int32_t length) {
        margin = std::clamp(ReadLength(margins, name, tenth, margin), least, std::max(length / 4, least));
    };
    read("left-margin", format.leftMargin, format.width);
    read("right-margin", format.rightMargin, format.width);
    read("top-margin", format.topMargin, format.height);
    read("bottom-margin", format.bottomMargin, format.height);
}

} // namespace

/// Programs round the margins of either side on their own.
static bool AreAlike(const PageFormat& one, const PageFormat& other)
{
    return std::abs(one.leftMargin - other.leftMargin) <= UnitsPerMillimetre &&
           std::abs(one.rightMargin - other.rightMargin) <= UnitsPerMillimetre;
}

/// A file that states its paper was made for it. Without a size that somebody may have, it gets the usual one.
void MusicXMLImporter::ReadPaper(const CVXXmlElement& root)
{
    const CVXXmlElement* defaults = root.FindChild("defaults");
    const CVXXmlElement* scaling = defaults == nullptr ? nullptr : defaults->FindChild("scaling");
    const CVXXmlElement* page = defaults == nullptr ? nullptr : defaults->FindChild("page-layout");
    if (scaling == nullptr || page == nullptr)
        return;
    const double tenth = ReadDecimal(scaling->GetChildText("millimeters")) * UnitsPerMillimetre /
                         ReadDecimal(scaling->GetChildText("tenths"));
    if (!std::isfinite(tenth) || tenth <= 0)
        return;
    DocumentPageSetup& setup = part->pageSetup;
    setup.UseSheet(ReadLength(*page, "page-width", tenth, 0), ReadLength(*page, "page-height", tenth, 0));
    using Setup = DocumentPageSetup;
    PageFormat& odd = setup.templates[Setup::LeftTemplate];
    PageFormat& even = setup.templates[Setup::RightTemplate];
    bool areFacing = false;
    for (const CVXXmlElement& margins : *page) {
        if (margins.name != "page-margins")
            continue;
        const std::string_view type = margins.GetAttribute("type");
        if (type != "even") {
            ReadMargins(margins, tenth, LeastMargin, setup.templates[Setup::SingleTemplate]);
            ReadMargins(margins, tenth, LeastMargin, odd);
        }
        if (type != "odd")
            ReadMargins(margins, tenth, LeastMargin, even);
        areFacing |= type == "odd" || type == "even";
    }
    if (areFacing && !AreAlike(odd, even))
        setup.mode = Setup::Facing;
}

void MusicXMLImporter::ReadPrint(const CVXXmlElement& element)
{
    const std::string_view* newPage = element.FindAttribute("new-page");
    const bool opensPage = newPage != nullptr && *newPage != "no";
    const auto kind = opensPage                                    ? CBarlineChunk::BreakPage
                      : element.GetAttribute("new-system") != "no" ? CBarlineChunk::DefaultBreak
                                                                   : CBarlineChunk::NeverBreak;
    measure.bar->GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, kind);
    BarEntry& entry = barEntries[measure.bar->GetIndex()];
    entry.saysWhetherItOpensLine = true;
    entry.opensLine |= opensPage || element.GetAttribute("new-system") == "yes";
}

/// Either each bar says whether it begins a line, or only those do that begin one.
std::vector<size_t> MusicXMLImporter::FindLinesOfFile() const
{
    const bool tellsAll = std::all_of(barEntries.begin(), barEntries.end(),
                                      [](const BarEntry& bar) { return bar.saysWhetherItOpensLine; });
    std::vector<size_t> starts;
    for (const auto& bar : part->GetSystemManager().GetSystems()) {
        if (tellsAll ? !bar->HasNoBreak() : barEntries[bar->GetIndex()].opensLine)
            starts.push_back(bar->GetIndex());
    }
    return starts;
}

/// A file that says of each barline whether a line ends there tells how its pages looked. Once the bars have the widths
/// that keep these lines, it would only stand in the way of edits. Otherwise the user wants some bars held together.
void MusicXMLImporter::FreeLinesOfFile()
{
    if (!std::all_of(barEntries.begin() + 1, barEntries.end(),
                     [](const BarEntry& bar) { return bar.saysWhetherItOpensLine; }))
        return;
    for (const auto& bar : part->GetSystemManager().GetSystems()) {
        if (bar->HasNoBreak())
            bar->GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::DefaultBreak);
    }
}

} // namespace vx
