/*
 * Lays out one line of the score: the bars that stand side by side in it, each a column, and the
 * staves shown below one another. Bars are added first, then scaled to the width of the page, and
 * then the staff lines are built from those staves that are visible in them. FinishLayout comes
 * after these steps: it finds the room for signatures at both ends of each column and passes it on
 * to the bars. Widths, visibility and spacing are stored in the bars and measures themselves, not
 * only in the line. The remaining functions answer where the line, its bars and its staves are.
 */
#include "Score/Layout/SystemLine.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Layout/AnnouncedSignatures.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

SystemLine::SystemLine(CPart& part) : part(part) {}

// StaffLine is a complete type here, as the unique pointers in staffLines need it to delete their
// objects.
SystemLine::~SystemLine() = default;

// Layout

void SystemLine::AddBar(CSystem& bar)
{
    // The first bar alone decides about the padding, the indents and the place of the names. The
    // same parameters of later bars have no effect while they stand further right in the line.
    if (columns.empty()) {
        linePadding = BoundedSpace(bar.GetParam(CSystem::LineSpacing));
        leftIndent = BoundedSpace(bar.GetParam(CSystem::LeftIndent));
        rightIndent = BoundedSpace(bar.GetParam(CSystem::RightIndent));
        namesX = BoundedSpace(bar.GetParam(CSystem::LabelPosition));
        spaceBeforeLine = BoundedSpace(bar.GetParam(CSystem::TopOffset));
    }
    columns.push_back({&bar});
    nominalWidth += bar.GetNominalWidth();
}

// Needs the bars, whose nominal widths are summed up in AddBar. With a width of 1000, indents of
// 100 in all and bars of 600 together, each bar is scaled by 900 / 600 = 1.5. The lower bound of 1
// keeps the factor positive when the indents take up the whole width.
void SystemLine::SetWidth(int32_t width)
{
    barAreaWidth = std::max(width - leftIndent - rightIndent, 1);
    const double factor = static_cast<double>(barAreaWidth) / static_cast<double>(nominalWidth);
    for (const SystemColumn& column : columns)
        column.bar->ScaleWidth(factor);
}

// Writes into the bars again what this line has decided about them, since another layout of the
// same bars can have overwritten it. The staff lines themselves are kept, unlike in
// BuildStaffLines.
void SystemLine::TakeBackBars()
{
    SetWidth(GetPage().GetContentWidth());
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const SystemColumn& column : columns)
            column.bar->GetMeasures()[staff->GetIndex()]->SetShownInLine(HasStaff(*staff));
    }
    for (const auto& staffLine : staffLines) {
        for (CMeasure* measure : staffLine->GetMeasures())
            measure->SetRowLineSpacing(staffLine->GetStaffSpace());
    }
    // This must follow SetWidth, as it shares out the width found there and may scale the bars
    // once more.
    FinishLayout();
}

void SystemLine::BuildStaffLines()
{
    const auto& staves = part.GetSystemManager().GetStaves();
    std::vector<bool> shown(staves.size());
    // One bar in which a staff is visible is enough to show it in the whole line.
    for (const SystemColumn& column : columns) {
        for (size_t i = 0; i < staves.size(); ++i)
            shown[i] = shown[i] || column.bar->GetMeasures()[i]->IsVisible();
    }
    // A line never stays without staves if the part has some. When all are hidden, the first one
    // that is no ossia is shown, or the very first if there are only ossias.
    if (!staves.empty() && std::find(shown.begin(), shown.end(), true) == shown.end()) {
        const CStaff* firstNormal = part.GetSystemManager().GetNormalStaff(0);
        shown[firstNormal == nullptr ? 0 : firstNormal->GetIndex()] = true;
    }

    staffLines.clear();
    for (size_t i = 0; i < staves.size(); ++i) {
        for (const SystemColumn& column : columns)
            column.bar->GetMeasures()[i]->SetShownInLine(shown[i]);
        if (shown[i])
            staffLines.push_back(std::make_unique<StaffLine>(*this, *staves[i]));
    }
    // A second loop is needed because each staff line is given the one below it, which does not
    // exist yet while the first loop runs. The last one gets a null pointer.
    for (size_t i = 0; i < staffLines.size(); ++i)
        staffLines[i]->MakeRoomForWords(i + 1 < staffLines.size() ? staffLines[i + 1].get() : nullptr);
    ConnectStaffLines();
}

/// A group whose outer staves the line does not show starts and ends with those that it does.
void SystemLine::ConnectStaffLines()
{
    const auto& staves = part.GetSystemManager().GetStaves();
    // Both ends of the range are included, hence the 1 added to the last index.
    const auto anyHas = [&](int first, int last, int32_t flag) {
        return std::any_of(staves.begin() + first, staves.begin() + last + 1,
                           [&](const auto& staff) { return (staff->GetBracketing() & flag) != 0; });
    };
    for (size_t i = 0; i < staffLines.size(); ++i) {
        const int own = staffLines[i]->GetStaffIndex();
        // Every staff belongs to the group of barlines, whatever its own flags say, so the barline
        // group always starts at the first staff shown and ends at the last.
        int32_t flags = staves[own]->GetBracketing() | bracketing::Barlines.member;
        for (const BracketGroup& group : bracketing::Groups) {
            if ((flags & group.member) == 0)
                continue;
            // The range covers the hidden staves just above as well. If staves 0 and 3 are shown
            // and a group starts at the hidden staff 1, staves 1 to 3 are searched and staff 3, if
            // it is a member, becomes the start. The ends are found in the same way, downwards.
            if (i == 0 || anyHas(staffLines[i - 1]->GetStaffIndex() + 1, own, group.starts))
                flags |= group.starts;
            if (i + 1 == staffLines.size() || anyHas(own, staffLines[i + 1]->GetStaffIndex() - 1, group.ends))
                flags |= group.ends;
        }
        staffLines[i]->SetConnectFlags(flags);
    }
}

// Takes the excess from the spaces around the staves, each in proportion: with an excess of 30 and
// spaces of 120 in all, each keeps three quarters. The staves and the padding of the line keep
// their size. If the spaces together are smaller than the excess, nothing changes at all, so the
// caller cannot rely on the line fitting afterwards.
void SystemLine::Shrink(int32_t excess)
{
    int64_t spaces = 0;
    for (const auto& staffLine : staffLines)
        spaces += staffLine->GetSpaceAbove() + staffLine->GetSpaceBelow();
    if (spaces < excess || spaces <= 0)
        return;
    for (const auto& staffLine : staffLines)
        staffLine->ScaleSpaces(1 - static_cast<double>(excess) / static_cast<double>(spaces));
}

int32_t SystemLine::GetFreePaperBelow() const
{
    return part.pageSetup.FollowsScan() && !staffLines.empty() ? staffLines.back()->GetSpaceBelow() : 0;
}

// Needs at least one staff line. GetFreePaperBelow returns 0 for a line without any.
void SystemLine::GiveUpPaperBelow(int32_t length) { staffLines.back()->CutSpaceBelow(length); }

// The line must have a bar. Starts and ends come before the sharing, which subtracts them from the
// width, and the bars get their content ends last, when their final widths are known.
void SystemLine::FinishLayout()
{
    for (const SystemColumn& column : columns)
        column.bar->SetPlaceInLine(&column == &columns.front());
    LayoutColumnStarts();
    LayoutColumnEnds();
    ShareRoomForNotes();
    for (const SystemColumn& column : columns)
        column.bar->SetContentEnds(column.contentStart, column.contentEnd);
}

/// Bars of one width, as "four in each line" makes them, get equal room for their notes: the room of a clef, a key or a
/// time signature is taken from the whole line.
void SystemLine::ShareRoomForNotes()
{
    const int32_t nominal = FirstBar().GetNominalWidth();
    // The page of the long view is as wide as all bars.
    const bool isLongLine = part.GetScore()->GetViewMode() == CScore::LongView &&
                            GetPage().GetFormat().width != part.pageSetup.GetPageFormat(GetPage().GetIndex()).width;
    // A room of 0 can only shrink in the loop, so the long view leaves at the check below and its
    // bars keep their widths.
    int64_t room = isLongLine ? 0 : barAreaWidth;
    for (const SystemColumn& column : columns) {
        // Bars of different nominal widths keep the proportions that SetWidth gave them. No bar
        // has been scaled yet when this returns.
        if (column.bar->GetNominalWidth() != nominal)
            return;
        room -= column.contentStart + column.contentEnd;
    }
    // When signatures take more than half of the line, the bars also stay as they were.
    if (room < barAreaWidth / 2)
        return;
    for (const SystemColumn& column : columns) {
        // In a line of 1000 with two bars, whose signatures take 150 and 50, the room is 800. Each
        // bar gets 400 for its notes, and they become 550 and 450 wide instead of 500 each.
        const int64_t width = column.contentStart + column.contentEnd + room / static_cast<int64_t>(columns.size());
        // The half makes the factor times the nominal width end up between two whole numbers, so
        // that cutting off the fraction gives exactly this width and an error of rounding does not
        // cost a unit.
        column.bar->ScaleWidth((static_cast<double>(width) + 0.5) / nominal);
    }
}

void SystemLine::LayoutColumnStarts()
{
    int32_t unit = 0;
    // Tablature counts with a third of its space, so beside other staves it does not widen the
    // gaps unless its lines are more than three times as far apart.
    for (const auto& staffLine : staffLines)
        unit = std::max(unit, staffLine->GetStaffSpace() / (staffLine->GetStaff().IsTablature() ? 3 : 1));

    for (size_t i = 0; i < columns.size(); ++i) {
        SystemColumn& column = columns[i];
        const bool opensLine = i == 0;
        const bool opensRepeat = column.bar->GetStartBarline()->OpensRepeat();
        int32_t clefWidth = 0;
        int32_t keyWidth = 0;
        // The widest clef and the widest key of all staves decide, so that the signs and the notes
        // after them begin at the same place on each staff.
        for (const auto& staffLine : staffLines) {
            clefWidth = std::max(clefWidth, staffLine->ClefWidth(i));
            keyWidth = std::max(keyWidth, staffLine->KeyWidth(i));
        }

        // With a unit of 100, the first column gets 75, any other one 50, and 200 if it opens a
        // repeat.
        column.pad = opensLine ? unit * 3 / 4 : unit / 2 + (opensRepeat ? unit + unit / 2 : 0);
        const CBarlineChunk::Kind barline = column.bar->GetStartBarline()->GetKind();
        const bool isThick = barline == CBarlineChunk::EndRepeat || barline == CBarlineChunk::Final;
        // After a thick barline the signs would stand too close, so they get another half unit.
        // Without signs the notes follow as usual.
        if (!opensLine && isThick && (clefWidth + keyWidth > 0 || column.bar->BeginsTimeSignature()))
            column.pad += unit / 2;
        column.clefEnd = column.pad + clefWidth;
        column.keyEnd = column.clefEnd + keyWidth;
        column.timeEnd =
            column.keyEnd + (column.bar->BeginsTimeSignature() ? column.bar->GetTimeSignature()->GetWidth(unit) : 0);
        column.contentStart = column.timeEnd;
        // At the start of a line a repeat opens behind the signatures, so its room is added here
        // and not in the pad. With a unit of 100 and signatures up to 400, timeEnd becomes 500 and
        // the notes start at 700.
        if (opensRepeat && opensLine) {
            column.timeEnd += unit;
            column.contentStart = column.timeEnd + 2 * unit;
        }
    }
}

void SystemLine::LayoutColumnEnds()
{
    SystemColumn& last = columns.back();
    const CSystem* next = last.bar->GetNextSystem();
    // After the last bar nothing follows that could be announced.
    if (next == nullptr)
        return;

    int32_t unit = 0;
    int32_t keyWidth = 0;
    int32_t clefRoom = 0;
    for (const auto& staffLine : staffLines) {
        unit = std::max(unit, staffLine->GetStaffSpace());
        clefRoom = std::max(clefRoom, RoomOfAnnouncedClef(staffLine->LastMeasure(), staffLine->GetStaffSpace()));
        if (const CKeySignatureChunk* key = FindAnnouncedKey(staffLine->LastMeasure()))
            keyWidth = std::max(keyWidth, key->GetWidth(staffLine->GetStaffSpace(), false));
    }
    // These values add up from the right edge of the bar inwards: the metre, the key, a gap if
    // there is either of them, and the clef. With widths of 40, 60, 20 and 30 they are 40, 100,
    // 120 and 150, and the last is what the notes must leave free.
    const CTimeSignatureChunk* metre = FindAnnouncedMetre(*last.bar);
    last.courtesyTime = metre != nullptr ? metre->GetWidth(unit) : 0;
    last.courtesyKeyEnd = last.courtesyTime + keyWidth;
    last.courtesyEnd = last.courtesyKeyEnd + (last.courtesyKeyEnd > 0 ? GapBeforeAnnouncement(unit, keyWidth > 0) : 0);
    last.contentEnd = last.courtesyEnd + clefRoom;
}

// When only the lyrics have changed, the columns and the other items stay and just the lyric items
// are built anew. Otherwise all items are released first, so that EnsureDisplayItems has to make
// them again. The handles are rebuilt in both cases.
void SystemLine::Relayout(bool lyricsOnly)
{
    if (!lyricsOnly)
        ResetDisplayItems();
    for (const auto& staffLine : staffLines) {
        if (lyricsOnly)
            staffLine->BuildLyricItems();
        staffLine->EnsureDisplayItems();
        staffLine->BuildHandles();
    }
}

void SystemLine::ResetDisplayItems()
{
    FinishLayout();
    // Spanners are laid out after the bars have got their final widths and content ends. The 1
    // includes the last bar in the range.
    part.GetSystemManager().LayoutSpanners(FirstBar().GetIndex(), LastBar().GetIndex() + 1);
    for (const auto& staffLine : staffLines)
        staffLine->ReleaseItems();
}

void SystemLine::BuildStaffPositions()
{
    std::vector<SystemStaffItem> items;
    // There is an item for every staff, also for hidden ones and ossias, so that the index of a
    // staff is also that of its item.
    for (const auto& staff : part.GetSystemManager().GetStaves())
        items.push_back({staff.get(), nullptr, 0, {}});
    if (staffLines.empty())
        return;

    // Hidden staves are spread evenly between the shown ones.
    int previous = 0;
    int32_t previousY = -staffLines.front()->GetSpaceAbove() - staffLines.front()->GetHeight() / 2;
    // Between shown staves 0 at 20 and 3 at 320 the step is 300 / 3 = 100, so the hidden staves 1
    // and 2 get 120 and 220. When both ends are the same staff, the loop does not run and nothing
    // is divided by zero.
    const auto spreadUpTo = [&](int next, int32_t nextY) {
        for (int i = previous; i < next; ++i) {
            if (items[i].staffLine == nullptr)
                items[i].y = previousY + (nextY - previousY) / (next - previous) * (i - previous);
        }
        previous = next;
        previousY = nextY;
    };
    // Heights are counted from the top of the first staff shown, which is 0 once its space above
    // has been added. Each item gets the middle of its staff.
    int32_t y = -staffLines.front()->GetSpaceAbove();
    for (const auto& staffLine : staffLines) {
        y += staffLine->GetSpaceAbove();
        SystemStaffItem& item = items[staffLine->GetStaffIndex()];
        item.staffLine = staffLine.get();
        item.y = y + staffLine->GetHeight() / 2;
        spreadUpTo(staffLine->GetStaffIndex(), item.y);
        y += staffLine->GetHeight() + staffLine->GetSpaceBelow();
    }
    // Hidden staves after the last shown one are spread down to the lower end of the line.
    spreadUpTo(static_cast<int>(items.size()), y);

    staffPositions.clear();
    // Ossias are left out only now, because the spreading needs their indices.
    std::copy_if(items.begin(), items.end(), std::back_inserter(staffPositions),
                 [](const SystemStaffItem& item) { return !item.staff->IsOssia(); });
}

// Its size

int32_t SystemLine::GetHeight() const
{
    int32_t height = spaceBeforeLine + 2 * linePadding;
    for (const auto& staffLine : staffLines)
        height += staffLine->GetHeightWithSpaces();
    return height;
}

int32_t SystemLine::GetTop() const { return page->GetLineTop(*this); }

// Adds up everything above the staff and then its own space above, so the result is the top of the
// staff itself and not of the room around it.
int32_t SystemLine::GetStaffLineY(const StaffLine& staffLine) const
{
    int32_t y = GetContentTop() + linePadding;
    for (auto above = staffLines.begin(); above != staffLines.end() && above->get() != &staffLine; ++above)
        y += (*above)->GetHeightWithSpaces();
    return y + staffLine.GetSpaceAbove();
}

// Where it stands

bool SystemLine::IsFirstOnPage() const { return page->GetLines().front().get() == this; }

bool SystemLine::IsLastOnPage() const { return page->GetLines().back().get() == this; }

bool SystemLine::IsFirstOfPart() const { return page->IsFirstPage() && IsFirstOnPage(); }

SystemLine* SystemLine::PreviousLine() const { return page->PreviousLine(this, true); }

SystemLine* SystemLine::NextLine() const { return page->NextLine(this, true); }

// Two short lines share a height if the former one ends before this one begins. On a content width
// of 1000, a right indent of 600 ends the former at 400; a left indent of 450 here gives 1050 in
// all, so they do not overlap.
bool SystemLine::StandsBeside(const SystemLine& former) const
{
    return former.page == page && former.rightIndent + leftIndent >= page->GetContentWidth();
}

// Its bars

std::vector<CSystem*> SystemLine::GetBars() const
{
    std::vector<CSystem*> bars;
    for (const SystemColumn& column : columns)
        bars.push_back(column.bar);
    return bars;
}

// Returns null behind the last bar, so callers can count up until there is none.
CSystem* SystemLine::GetBar(size_t column) const { return column < columns.size() ? columns[column].bar : nullptr; }

bool SystemLine::HasBar(const CSystem& bar) const
{
    return std::any_of(columns.begin(), columns.end(), [&](const SystemColumn& column) { return column.bar == &bar; });
}

CMeasure* SystemLine::FirstMeasure(const CStaff& staff) const { return FirstBar().GetMeasure(staff.GetIndex()); }

CMeasure* SystemLine::LastMeasure(const CStaff& staff) const { return LastBar().GetMeasure(staff.GetIndex()); }

// Its staff lines

StaffLine* SystemLine::FirstStaff() const { return staffLines.empty() ? nullptr : staffLines.front().get(); }

StaffLine* SystemLine::LastStaff() const { return staffLines.empty() ? nullptr : staffLines.back().get(); }

StaffLine* SystemLine::FindStaffLine(const CStaff& staff) const
{
    for (const auto& staffLine : staffLines) {
        if (&staffLine->GetStaff() == &staff)
            return staffLine.get();
    }
    return nullptr;
}

int SystemLine::IndexOfStaffLine(const StaffLine& staffLine) const
{
    const auto found =
        std::find_if(staffLines.begin(), staffLines.end(), [&](const auto& own) { return own.get() == &staffLine; });
    return found == staffLines.end() ? -1 : static_cast<int>(found - staffLines.begin());
}

StaffLine* SystemLine::NormalStaffLine(int number) const
{
    for (const auto& staffLine : staffLines) {
        // The number goes down only at staves that are no ossias, as the second condition is not
        // evaluated for the others. Number 0 is the first of them.
        if (!staffLine->IsOssia() && number-- == 0)
            return staffLine.get();
    }
    return nullptr;
}

int SystemLine::NormalStaffCount() const
{
    return static_cast<int>(std::count_if(staffLines.begin(), staffLines.end(),
                                          [](const auto& staffLine) { return !staffLine->IsOssia(); }));
}

// Finds hidden staves too, whose item has no staff line. Ossias have no item, so the result is
// null for them.
const SystemStaffItem* SystemLine::FindStaffPosition(const CStaff& staff) const
{
    for (const SystemStaffItem& item : staffPositions) {
        if (item.staff == &staff)
            return &item;
    }
    return nullptr;
}

const SystemStaffItem* SystemLine::StaffPositionAt(CPoint devicePoint) const
{
    for (const SystemStaffItem& item : staffPositions) {
        if (item.marker.Contains(devicePoint))
            return &item;
    }
    return nullptr;
}

SystemLine::VoiceUsage SystemLine::CollectUsedVoices() const
{
    // The entries are indexed by staff and not by staff line. Those of staves that the line does
    // not show keep their initial values.
    VoiceUsage usage(part.GetSystemManager().GetStaffCount());
    for (const auto& staffLine : staffLines) {
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
            usage[staffLine->GetStaffIndex()][voice] = staffLine->HasVoice(voice);
    }
    return usage;
}

} // namespace vx
