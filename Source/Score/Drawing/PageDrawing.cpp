// Pages and lines of music tell the draw context where they are, and draw themselves.

#include "Score/DocumentSettings.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"

namespace vx {

namespace {

// Any page that does not use the left template counts as a right page here, a front page included.
// Inside is the edge next to the facing page: a left page gets Right, all others Left. A choice
// outside the four cases puts the number in the middle.
PageSide SideOfPageNumber(int32_t choice, const PageFormat& format)
{
    const bool isLeftPage = format.templateSlot == DocumentPageSetup::LeftTemplate;
    switch (choice) {
    case setting::PageNumberLeft:
        return PageSide::Left;
    case setting::PageNumberRight:
        return PageSide::Right;
    case setting::PageNumberInside:
        return isLeftPage ? PageSide::Right : PageSide::Left;
    case setting::PageNumberOutside:
        return isLeftPage ? PageSide::Left : PageSide::Right;
    default:
        return PageSide::Middle;
    }
}

// An image never shows margins, whatever else the view says. A preview goes by the page setup mode
// alone and ignores showsMargins.
bool ShowsMargins(const ScoreViewState& view, const CPart& part)
{
    if (view.rendersImage)
        return false;
    return view.previews ? part.pageSetup.mode == DocumentPageSetup::CenterOnPage : view.showsMargins;
}

// Goes through the staff lines once from the top and remembers at most one open bracket and one
// open brace, each drawn when its end comes up. An end without a start draws nothing, and neither
// does a start whose end never comes.
void DrawBracketsAndBraces(ScoreDrawContext& context, const SystemLine& line)
{
    using bracketing::Brace;
    using bracketing::Bracket;
    const StaffLine* bracketStart = nullptr;
    const StaffLine* braceStart = nullptr;
    bool braceMeetsBracket = false;
    for (const auto& staffLine : line.GetStaffLines()) {
        const int32_t flags = staffLine->GetConnectFlags();
        if (flags & Bracket.starts)
            bracketStart = staffLine.get();
        // Starts are handled before ends, so a staff line that carries both flags is joined with
        // itself.
        if (flags & Brace.starts) {
            braceStart = staffLine.get();
            braceMeetsBracket = false;
        }
        braceMeetsBracket |= (flags & Bracket.all) != 0;
        if ((flags & Bracket.ends) && bracketStart != nullptr)
            DrawSystemBracket(context, *std::exchange(bracketStart, nullptr), *staffLine);
        // Only the brace is left to do here, so skipping the rest of the pass loses no bracket.
        if ((flags & Brace.ends) == 0 || braceStart == nullptr)
            continue;
        // Where the line shows only one hand of a pianist, there is nothing to join.
        const bool isLoneHand =
            braceStart == staffLine.get() && (staffLine->GetStaff().GetBracketing() & Brace.all) != Brace.all;
        if (!isLoneHand)
            DrawBrace(context, *braceStart, *staffLine, braceMeetsBracket);
        // Also cleared for a lone hand that was not drawn; otherwise a later end would draw a
        // brace from this old start.
        braceStart = nullptr;
    }
}

/// Returns the index of the last staff line that is under one brace with this one and has the same names.
size_t LastWithSameName(const SystemLine& line, size_t index)
{
    const auto& staffLines = line.GetStaffLines();
    const CStaff& first = staffLines[index]->GetStaff();
    // The check against the size is part of the condition because the loop below reads the names
    // at index + 1 right after it.
    const auto joinsNext = [&](size_t i) {
        constexpr int32_t Member = bracketing::Brace.member;
        const int32_t flags = staffLines[i]->GetConnectFlags();
        return (flags & Member) != 0 && (flags & bracketing::Brace.ends) == 0 && i + 1 < staffLines.size();
    };
    // Each name is compared with that of the first staff, not of its neighbour. With two equally
    // named staves at 0 and 1, where 1 ends the brace, index 0 moves on to 1 and stops there.
    while (joinsNext(index) && staffLines[index + 1]->GetStaff().GetName() == first.GetName() &&
           staffLines[index + 1]->GetStaff().GetShortName() == first.GetShortName())
        ++index;
    return index;
}

/// A scanned line that had no names may lack the room for them.
bool CanReadNames(ScoreDrawContext& context, const SystemLine& line)
{
    const auto& staffLines = line.GetStaffLines();
    return std::all_of(staffLines.begin(), staffLines.end(), [&](const auto& staffLine) {
        const CStaff& staff = staffLine->GetStaff();
        // The current staff stays changed after the call, so callers have to set their own again,
        // as DrawPartNames does for each staff it names.
        context.SetCurrentStaff(staffLine.get());
        // A staff without a short name has no abbreviation to fall back on, so its full name
        // cannot turn the whole line to abbreviations.
        return staffLine->IsOssia() || staff.GetShortName().IsEmpty() ||
               CanReadInstrumentName(context, staff.GetName(), line.GetNamesX(), false);
    });
}

// Full names are all or nothing: if one of them cannot be read, the whole line turns to short
// names.
void DrawPartNames(ScoreDrawContext& context, const SystemLine& line)
{
    const int32_t choice = line.GetPart().GetProperties().GetPageInt(setting::PartNames);
    const bool opensPart = line.IsFirstOfPart();
    const bool named = opensPart && (choice == setting::NamesAndAbbreviations || choice == setting::NamesOnly);
    const bool full = named && CanReadNames(context, line);
    // Being named is enough here, which provides the fallback. With NamesOnly, a first line whose
    // full names do not fit shows short names, while later lines show nothing.
    const bool abbreviated = named || choice == setting::NamesAndAbbreviations ||
                             choice == setting::AbbreviationsOnly ||
                             (opensPart && choice == setting::AbbreviateOnlyFirstLine);
    size_t firstUnnamed = 0;
    for (size_t i = 0; i < line.GetStaffLines().size(); ++i) {
        const StaffLine& staffLine = *line.GetStaffLines()[i];
        if (staffLine.IsOssia())
            continue;
        const CStaff& staff = staffLine.GetStaff();
        context.SetCurrentStaff(&staffLine);
        if ((full || abbreviated) && i >= firstUnnamed) {
            const size_t last = LastWithSameName(line, i);
            const CString& name = full ? staff.GetName() : staff.GetShortName();
            if (full || CanReadInstrumentName(context, name, line.GetNamesX(), true))
                DrawInstrumentName(context, name, line.GetNamesX(), !full, line.GetStaffLines()[last].get());
            // Moves on even when the abbreviation could not be read, so the other staves of the
            // group do not try the same name again.
            firstUnnamed = last + 1;
        }
        else if (choice == setting::PartNumbers) {
            DrawInstrumentName(context, CString(QStringLiteral("%1.").arg(staffLine.GetNormalIndex() + 1)),
                               line.GetNamesX(), true);
        }
    }
}

} // namespace

// The score and its parts

void CScore::RegisterPages(ScoreDrawContext& context)
{
    // The layout has to be current before the pages are walked, and the typical spacing is
    // computed only after all of them have registered.
    UpdateLayout();
    for (ScorePage* page : pages)
        page->Register(context);
    context.ComputeTypicalLineSpacing();
}

void CPart::DrawPages(ScoreDrawContext& context, const ScoreViewState* view, const CRect& clip) const
{
    for (const auto& page : pages) {
        // The page is looked up in the context, so it must have been registered there. The shadow
        // counts as well, so a page is redrawn even if the clip touches nothing but its shadow.
        if (context.GetPageRectWithShadow(context.GetPageIndex(page.get())).ToQRect().intersects(clip.ToQRect()))
            page->Draw(context, view, &clip);
    }
}

// Pages

void ScorePage::Register(ScoreDrawContext& context)
{
    // A front page stands alone in its row, so the left page after it begins a new one and has its
    // right page beside it.
    const bool endsRow = format.templateSlot == DocumentPageSetup::FrontTemplate ||
                         format.templateSlot == DocumentPageSetup::RightTemplate;
    // The page goes in before its lines, which then move the context's y down from there in their
    // order.
    context.AddPage(this, {format.width, format.height, format.leftMargin, format.topMargin, format.rightMargin,
                           format.bottomMargin, GetHeaderHeight(), endsRow});
    for (const auto& line : lines)
        line->Register(context);
}

// Without a view, as in printing, the background, the margins and all editing marks are left out.
// What is drawn later lies on top, so the background comes first and the music last.
void ScorePage::Draw(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip)
{
    context.SetCurrentPage(this);
    if (view != nullptr) {
        context.DrawPageBackground(this, false);
        if (view->drawBehind)
            view->drawBehind(*this);
        if (ShowsMargins(*view, part))
            DrawPageFrame(context);
    }
    DrawNumber(context);
    DrawHeaders(context);

    // Null unless this page is the view's current one, so the marks below appear on one page at
    // most.
    const SystemLine* current = view != nullptr && view->currentPage == this ? view->currentLine : nullptr;
    if (current != nullptr && current->FirstStaff() != nullptr) {
        if (view->showsSystemBackground)
            DrawSystemBackground(context, *current->FirstStaff(), *current->LastStaff());
        if (view->showsStaffRange)
            DrawStaffRangeMarks(context, *current->FirstStaff(), *current->LastStaff());
    }
    for (const auto& line : lines)
        line->Draw(context, view, clip);
}

void ScorePage::DrawNumber(ScoreDrawContext& context) const
{
    const IPropertiesOwner& settings = part.GetProperties();
    const int32_t choice = settings.GetPageInt(setting::PageNumbers);
    if (choice == setting::NumberAllPages || (choice == setting::NumberAllButFirstPage && !IsFirstPage())) {
        // The page's index is added to the first number: if that is 5, the page with index 2 shows
        // 7.
        DrawPageNumber(context, settings.GetPageInt(setting::PageNumberEdge) == setting::PageNumberTop,
                       SideOfPageNumber(settings.GetPageInt(setting::PageNumberSide), format),
                       BoundedSpace(settings.GetPageInt(setting::FirstPageNumber)) + index);
    }
}

void ScorePage::DrawHeaders(ScoreDrawContext& context) const
{
    // A height of 0 means that there is no such header. The title's place counts only its own
    // height, the composer's that of the whole header, so the composer comes below the title.
    if (titleHeight != 0)
        DrawPageTitle(context, BoundedSpace(part.titleOffset) + titleHeight, GetTitleText());
    if (composerHeight != 0)
        DrawPageHeaderRight(context, BoundedSpace(part.composerOffset) + GetHeaderHeight(), part.GetScore()->composer);
}

void ScorePage::DrawImage(ScoreDrawContext& context, const CBitmap* image, const CRect& clip,
                          const CString& missingText) const
{
    context.DrawPageBackground(this, true);
    if (image != nullptr)
        DrawPageImage(context, *image);
    else
        DrawPageTextLines(context, missingText, clip);
}

// Lines

void SystemLine::Register(ScoreDrawContext& context)
{
    // With a space of 30 and a padding of 10, y moves by 40 before the first staff line and by 10
    // after the last.
    context.AdvanceY(spaceBeforeLine + linePadding);
    for (const auto& staffLine : staffLines)
        staffLine->Register(context);
    context.AdvanceY(linePadding);
    BuildStaffPositions();
}

void SystemLine::Draw(ScoreDrawContext& context, const ScoreViewState* view, const CRect* clip)
{
    // The code below takes the first and last staff line without asking again.
    if (staffLines.empty())
        return;
    // Beams and ledger lines look at the items of notes on other staves.
    for (const auto& staffLine : staffLines)
        staffLine->EnsureDisplayItems();

    const SavedPlace place(context);
    const ChunkColour colour(context, context.IsBlackAndWhite() ? DrawBlack : DrawActive);
    DrawBracketsAndBraces(context, *this);
    DrawPartNames(context, *this);
    for (const auto& staffLine : staffLines)
        staffLine->Draw(context, view);
    // A loop of its own, so that all staves are drawn before any notes, and what reaches over to
    // another staff lies on top of its lines.
    for (const auto& staffLine : staffLines) {
        staffLine->DrawDisplayItems(context, view, clip);
        staffLine->DrawLyricItems(context);
    }
    staffLines.back()->DrawBarlineItems(context, clip);
    if (view != nullptr)
        DrawEditingMarks(context, *view);
}

// Runs only with a view, so none of this gets on paper.
void SystemLine::DrawEditingMarks(ScoreDrawContext& context, const ScoreViewState& view)
{
    for (const auto& staffLine : staffLines) {
        if (view.showsVelocities && !staffLine->IsOssia())
            staffLine->DrawVelocities(context);
        if (view.showsTempo && staffLine.get() == FirstVisibleStaff())
            staffLine->DrawTempoCurve(context);
        if (view.showsHandles && staffLine.get() == view.currentStaffLine)
            staffLine->DrawHandles(context);
    }
    if (view.showsSystemMarkers && view.currentLine == this) {
        // The loop above may have left another staff current; the markers are drawn from the top
        // one.
        staffLines.front()->MakeCurrent(context);
        // Drawing also stores each marker in staffPositions, which Register has built. Lines other
        // than the current one keep what they had.
        for (SystemStaffItem& item : staffPositions)
            item.marker = DrawSystemMarker(context, item.y);
    }
}

} // namespace vx
