/*
 * Chooses the format of a page from its number and the mode: a copy of one of four templates, or
 * an entry of the page list, as it is or centred on other paper. The templates come from presets
 * for a paper kind and an orientation, and can then be replaced, resized or scaled. The list grows
 * as recognized pages arrive, and its last entry stands for the pages after it. Reading and
 * writing go through the same fields in the same order, so a change to one needs the same change
 * in the other.
 */
#include "Score/Layout/DocumentPageSetup.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vx {

namespace {

constexpr uint32_t DefaultPaperSetting = 50;
constexpr uint32_t DefaultOrientationSetting = 51;

constexpr size_t SmallestPageFormat = 21; // bytes in a file

constexpr double MostRounding = 0.005; // of a sheet's size in other programs
constexpr double MostCutOff = 0.03;    // of a scan's

/// Returns the paper of about that size; nothing for a size between them.
std::optional<int32_t> FindPaperOfSize(int32_t width, int32_t height, double mostDifference = MostCutOff)
{
    // With standard sizes the ranges don't overlap even at 3 percent: A4 begins at a height of
    // about 288.1 mm, Letter ends at about 287.8 mm. So the order of the kinds doesn't matter.
    for (const int32_t kind : {PageFormat::A4, PageFormat::Letter, PageFormat::Legal}) {
        PageFormat paper;
        paper.SetPaper(kind, width > height ? PageFormat::Landscape : PageFormat::Portrait);
        if (std::abs(width - paper.width) <= mostDifference * paper.width &&
            std::abs(height - paper.height) <= mostDifference * paper.height)
            return kind;
    }
    return std::nullopt;
}

} // namespace

DocumentPageSetup::DocumentPageSetup() { LoadDefaults(); }

void DocumentPageSetup::LoadDefaults()
{
    const IPropertiesOwner* settings = GetModuleState().settings;
    mode = LooseLeaf;
    centerPaper = settings == nullptr ? PageFormat::Letter : settings->GetPageInt(DefaultPaperSetting);
    centerOrientation = settings == nullptr ? PageFormat::Portrait : settings->GetPageInt(DefaultOrientationSetting);
    UsePaper(centerPaper, centerOrientation);
}

void DocumentPageSetup::UsePaper(int32_t paperKind, int32_t orientation)
{
    // Values out of range leave the templates and the centre settings as they were.
    if (paperKind < PageFormat::Letter || paperKind > PageFormat::Legal || orientation < PageFormat::Portrait ||
        orientation > PageFormat::Landscape)
        return;
    centerPaper = paperKind;
    centerOrientation = orientation;
    const int firstPreset = PageFormat::GetPresetIndex(paperKind, orientation);
    // Indexed by Template: the single template takes the second preset of the group and the front
    // template the first. This needs four consecutive presets for each paper and orientation.
    constexpr int PresetOfTemplate[] = {1, 0, 2, 3};
    for (size_t slot = 0; slot < templates.size(); ++slot)
        templates[slot].SetPreset(firstPreset + PresetOfTemplate[slot]);
}

DocumentPageSetup DocumentPageSetup::WithoutScan() const
{
    DocumentPageSetup setup;
    // Without a scan to leave, everything is kept but the list.
    if (!FollowsScan()) {
        setup = *this;
        setup.pages.clear();
        return setup;
    }
    if (mode == CenterOnPage) {
        setup.UsePaper(centerPaper, centerOrientation);
        return setup;
    }
    // FollowsScan() has made sure that the list isn't empty. A size that matches no paper gets the
    // default one, but keeps the orientation of the scan.
    const PageFormat& scan = pages.front();
    const int32_t orientation = scan.width > scan.height ? PageFormat::Landscape : PageFormat::Portrait;
    setup.UsePaper(FindPaperOfSize(scan.width, scan.height).value_or(setup.centerPaper), orientation);
    return setup;
}

// The format of each page

PageFormat DocumentPageSetup::GetPageFormat(int page) const
{
    const bool even = page % 2 == 0;
    switch (mode) {
    case FromRecognition:
        return GetListedPage(page);
    case LooseLeaf:
        return templates[SingleTemplate];
    case LooseLeafWithHeaderPage:
        return templates[page == 0 ? FrontTemplate : SingleTemplate];
    case Facing:
        return templates[even ? LeftTemplate : RightTemplate];
    // Page 0 is the front, so the sides swap compared with Facing: page 1 is a left one, page 2 a
    // right one.
    case FacingWithHeaderPage:
        return templates[page == 0 ? FrontTemplate : even ? RightTemplate : LeftTemplate];
    case CenterOnPage: {
        // Works on a copy, so the listed page keeps its own size and the margins are adjusted
        // afresh at each call.
        PageFormat format = GetListedPage(page);
        PageFormat paper;
        paper.SetPaper(centerPaper,
                       centerOrientation == PageFormat::Landscape ? PageFormat::Landscape : PageFormat::Portrait);
        format.SetWidthCentered(paper.width);
        format.SetHeightCentered(paper.height);
        format.paperKind = centerPaper;
        format.orientation = centerOrientation;
        format.ApplyMarginAdjustments();
        return format;
    }
    // Read() takes the mode from the file unchecked, so an unknown one ends here.
    default:
        return PageFormat();
    }
}

bool DocumentPageSetup::HasEquallyWidePages() const
{
    // Pages 0 to 2 cover every template that a mode uses, and pages after the list repeat its last
    // entry, so no later page can differ.
    constexpr int KindsOfPages = 3; // the first one, a left and a right one
    const int32_t width = GetPageFormat(0).GetContentWidth();
    for (int page = 1; page < std::max(KindsOfPages, static_cast<int>(pages.size())); ++page) {
        if (GetPageFormat(page).GetContentWidth() != width)
            return false;
    }
    return true;
}

PageFormat DocumentPageSetup::GetListedPage(int page) const
{
    return pages.empty() ? PageFormat() : pages[std::min<size_t>(page, pages.size() - 1)];
}

// Changes

void DocumentPageSetup::UseSheet(int32_t width, int32_t height)
{
    constexpr int32_t Smallest = 90 * UnitsPerMillimetre;
    constexpr int32_t Largest = 1200 * UnitsPerMillimetre;
    if (std::min(width, height) < Smallest || std::max(width, height) > Largest)
        return;
    const std::optional<int32_t> paper = FindPaperOfSize(width, height, MostRounding);
    // Runs for unknown sizes too: it sets the orientation and loads the presets, of which the loop
    // below replaces only size and kind.
    UsePaper(paper.value_or(centerPaper), width > height ? PageFormat::Landscape : PageFormat::Portrait);
    if (paper)
        return;
    centerPaper = PageFormat::Custom;
    for (PageFormat& format : templates) {
        format.width = width;
        format.height = height;
        format.paperKind = PageFormat::Custom;
    }
}

void DocumentPageSetup::SetTemplate(Template slot, const PageFormat& format)
{
    templates[slot] = format;
    // The copied format may carry the number of another slot.
    templates[slot].templateSlot = slot;
}

void DocumentPageSetup::AddRecognizedPage(PageFormat format)
{
    // Only the first page can decide the centre paper, so this has to come before the page is
    // added.
    if (const std::optional<int32_t> paper = FindPaperOfSize(format.width, format.height); paper && pages.empty()) {
        centerPaper = *paper;
        centerOrientation = format.width > format.height ? PageFormat::Landscape : PageFormat::Portrait;
    }
    format.name.Format("Recognized page %i", static_cast<int>(pages.size()) + 1);
    pages.push_back(std::move(format));
}

void DocumentPageSetup::EnsurePage(size_t page)
{
    if (!pages.empty() && page >= pages.size())
        pages.resize(page + 1, PageFormat(pages.back()));
}

void DocumentPageSetup::AdjustMargin(size_t page, int32_t PageFormat::*adjustment, int32_t change)
{
    // EnsurePage() leaves an empty list empty, so the index below would be out of range. Adjusting
    // the last entry also affects the pages after the list, which repeat it.
    if (pages.empty())
        return;
    EnsurePage(page);
    pages[page].*adjustment += change;
}

void DocumentPageSetup::Scale(int percent)
{
    for (PageFormat& format : pages)
        format.Scale(percent);
    for (PageFormat& format : templates)
        format.Scale(percent);
}

// In files

void DocumentPageSetup::Read(CEnfInStream& stream)
{
    mode = stream.Read<uint16_t>();
    centerPaper = stream.Read<uint16_t>();
    centerOrientation = stream.Read<uint16_t>();
    for (PageFormat& format : templates)
        format.Read(stream, true);
    const uint32_t count = stream.Read<uint32_t>();
    // Tested before resizing, because a damaged count could demand a huge allocation: 1000 pages
    // need at least 21000 bytes. On refusal the list stays as it was, though mode and templates
    // are already replaced.
    if (!stream.CanHold(count, SmallestPageFormat))
        return;
    pages.resize(count);
    for (PageFormat& format : pages)
        format.Read(stream, true);
}

void DocumentPageSetup::Write(CEnfOutStream& stream) const
{
    for (const int32_t value : {mode, centerPaper, centerOrientation})
        stream.Write<uint16_t>(static_cast<uint16_t>(value));
    for (const PageFormat& format : templates)
        format.Write(stream);
    stream.Write<uint32_t>(static_cast<uint32_t>(pages.size()));
    for (const PageFormat& format : pages)
        format.Write(stream);
}

} // namespace vx
