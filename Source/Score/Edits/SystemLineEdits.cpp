// Undoable edits of a line of music. The line itself is never stored: they change its bars and measures.

#include "Score/Edits/ControlHandover.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vx {

namespace {

// Changes the indents, spaces, widths and staves of one line of music through its bars, with each
// step in the caller's transaction. Indents and the space before the line are set on its first
// bar, while name positions, padding and staff spacing go to each bar. Where toEnd is given and
// true, GetBars adds the bars of the later lines. Edits that need exact widths first fix the
// laid-out ones as nominal widths. Staff edits look for a hidden staff to use again before they
// insert one, and clearing a staff gathers what later bars need before it empties anything.
constexpr int32_t HalfOfGap = 1800; // between the two halves of a line that is cut

/// Either a staff of the part that is used again, or the index of a new one.
struct StaffSlot
{
    CStaff* existing;
    // Counts only when existing is null, as the place at which the new staff is inserted.
    int index;
};

/// Beyond the ossias of the staff, and before those of its neighbour.
StaffSlot FindSlotOfNormalStaff(const SystemLine& line, const CStaff& beside, bool below)
{
    // Take staff 0 with its ossia 1 below and a normal staff 2. Going below from 0, last becomes 1
    // and neighbour 2. If this line hides staff 2, that is used again; if it shows it, a new one
    // comes at index 2. Going above, the new staff takes the index of last and pushes it down.
    const CStaff::Kind ownOssias = below ? CStaff::OssiaBelow : CStaff::OssiaAbove;
    const auto next = [&](const CStaff* staff) { return below ? staff->GetNextStaff() : staff->GetPrevStaff(); };
    const CStaff* last = &beside;
    while (next(last) != nullptr && next(last)->GetKind() == ownOssias)
        last = next(last);
    CStaff* neighbour = next(last);
    while (neighbour != nullptr && neighbour->IsOssia())
        neighbour = next(neighbour);
    const bool isHidden = neighbour != nullptr && !line.HasStaff(*neighbour);
    return {isHidden ? neighbour : nullptr, last->GetIndex() + (below ? 1 : 0)};
}

StaffSlot FindSlotOfOssia(const SystemLine& line, const CStaff& beside, bool below, CStaff::Kind kind, int32_t x)
{
    // The neighbour can be used again only if it is an ossia of the wanted kind on the matching
    // side. If this line shows it already, it must also be free at x; if not, there is nothing to
    // test.
    CStaff* neighbour = below ? beside.GetNextStaff() : beside.GetPrevStaff();
    bool isFree = neighbour != nullptr && neighbour->GetKind() == kind && below == (kind == CStaff::OssiaBelow);
    if (StaffLine* shown = isFree ? line.FindStaffLine(*neighbour) : nullptr) {
        shown->EnsureDisplayItems();
        isFree = shown->OssiaValueAt(x) == 0;
    }
    return {isFree ? neighbour : nullptr, beside.GetIndex() + (below ? 1 : 0)};
}

} // namespace

// The line must have a bar when toEnd is true, because the search for later ones starts from the
// last.
std::vector<CSystem*> SystemLine::GetBars(bool toEnd) const
{
    std::vector<CSystem*> bars = GetBars();
    while (toEnd && bars.back()->GetNextSystem() != nullptr)
        bars.push_back(bars.back()->GetNextSystem());
    return bars;
}

// Indents and spaces

void SystemLine::ResetBarParamsFromNext(CEditTransaction& transaction)
{
    CSystem* next = LastBar().GetNextSystem();
    // The bars behind the first take their layout from the next line. Without a next line the
    // first bar is the model, so it must still have its old values when this runs.
    CSystem& model = next != nullptr ? *next : FirstBar();
    const int32_t indent =
        std::min(rightIndent, model.GetParam(CSystem::RightIndent)); // That one may be the last line.
    // Column 0 is left out: the first bar holds the values of the line itself.
    for (size_t i = 1; i < columns.size(); ++i) {
        model.CopyLayoutTo(transaction, *columns[i].bar, false, true);
        columns[i].bar->SetParamWithUndo(transaction, CSystem::RightIndent, indent);
    }
}

void SystemLine::SetLeftIndentWithUndo(CEditTransaction& transaction, int32_t indent)
{
    // Has to come before the new indent is set. In the last line the first bar is the model and
    // would hand the new value on to the others.
    ResetBarParamsFromNext(transaction);
    FirstBar().SetParamWithUndo(transaction, CSystem::LeftIndent, indent);
}

void SystemLine::SetRightIndentWithUndo(CEditTransaction& transaction, int32_t indent)
{
    ResetBarParamsFromNext(transaction);
    FirstBar().SetParamWithUndo(transaction, CSystem::RightIndent, indent);
}

void SystemLine::SetNamesXWithUndo(CEditTransaction& transaction, int32_t x)
{
    for (CSystem* bar : GetBars())
        bar->SetParamWithUndo(transaction, CSystem::LabelPosition, x);
}

void SystemLine::SetSpaceBeforeWithUndo(CEditTransaction& transaction, int32_t space)
{
    FirstBar().SetParamWithUndo(transaction, CSystem::TopOffset, space);
}

void SystemLine::SetSpaceBeforeAllWithUndo(CEditTransaction& transaction, int32_t space)
{
    for (CSystem* bar : GetBars())
        bar->SetParamWithUndo(transaction, CSystem::TopOffset, space);
}

void SystemLine::SetPaddingWithUndo(CEditTransaction& transaction, int32_t padding, bool toEnd)
{
    for (CSystem* bar : GetBars(toEnd))
        bar->SetParamWithUndo(transaction, CSystem::LineSpacing, padding);
}

void SystemLine::SetMeasureSpacingWithUndo(CEditTransaction& transaction, size_t staffLineIndex, int32_t above,
                                           int32_t below, int32_t staffSpace, bool toEnd)
{
    if (staffLineIndex >= staffLines.size())
        return;
    // The index given counts the staves shown in this line. With a hidden staff above, the second
    // shown may be staff 2, so it is translated before measures are looked up.
    const int staffIndex = staffLines[staffLineIndex]->GetStaffIndex();
    for (CSystem* bar : GetBars(toEnd))
        bar->GetMeasure(staffIndex)->SetSpacingWithUndo(transaction, above, below, staffSpace);
}

// Widths

void SystemLine::StretchWithUndo(CEditTransaction& transaction, int32_t extraWidth)
{
    // The laid-out width of each bar grows by the same factor. With an area of 40000 and 10000
    // more it is 1.25, and a bar of 8000 gets 10000. The area must not be 0.
    const double factor = (static_cast<double>(barAreaWidth) + extraWidth) / barAreaWidth;
    for (CSystem* bar : GetBars())
        bar->ResizeWithUndo(transaction, static_cast<int32_t>(factor * bar->GetWidth()));
}

// With nothing added the factor is 1, so each bar gets its laid-out width as its nominal one.
void SystemLine::FixWidthsWithUndo(CEditTransaction& transaction) { StretchWithUndo(transaction, 0); }

// Needs one share for each bar. The room is what the contents leave free at their left and right:
// if two bars have 3000 and 1000 and their shares are equal, each is to have 2000, so the growths
// are -1000 and 1000. Returns false, with no edit, when no bar would change by more than two
// percent of its wanted room.
bool SystemLine::ShareRoomWithUndo(CEditTransaction& transaction, const std::vector<double>& shares)
{
    constexpr double Noticeable = 0.02;
    const std::vector<CSystem*> bars = GetBars();
    const auto roomOf = [](const CSystem& bar) {
        return static_cast<double>(bar.GetWidth() - bar.GetContentLeft() - bar.GetContentRight());
    };
    const double room = std::accumulate(bars.begin(), bars.end(), 0.0,
                                        [&](double sum, const CSystem* bar) { return sum + roomOf(*bar); });
    // The sum counts as at least 1, so shares that are all 0 cause no division by zero.
    const double sumOfShares = std::max(std::accumulate(shares.begin(), shares.end(), 0.0), 1.0);
    std::vector<double> growths;
    bool isNoticed = false;
    for (size_t i = 0; i < bars.size(); ++i) {
        const double wanted = shares[i] * room / sumOfShares;
        growths.push_back(wanted - roomOf(*bars[i]));
        isNoticed |= std::abs(growths.back()) > Noticeable * wanted;
    }
    if (!isNoticed)
        return false;
    // The growths were measured from laid-out widths, so these have to become the nominal ones
    // before the growths are added.
    FixWidthsWithUndo(transaction);
    // Rounding down keeps the line from growing by fractions that add up.
    for (size_t i = 0; i < bars.size(); ++i)
        bars[i]->ResizeWithUndo(transaction, bars[i]->GetNominalWidth() + static_cast<int32_t>(std::floor(growths[i])));
    return true;
}

// x counts from the left of the bar area. With both indents 0, an area of 40000 and x at 15000,
// the first half gets a right indent of 26800 and ends at 13200, while the second starts at 16800.
// That leaves a gap of 3600, and the bars on both sides of it give up 1800 each.
void SystemLine::SplitWidthWithUndo(CEditTransaction& transaction, CSystem& lastBefore, int32_t x)
{
    CSystem* firstAfter = lastBefore.GetNextSystem();
    if (firstAfter == nullptr)
        return;
    firstAfter->SetParamWithUndo(transaction, CSystem::LeftIndent, leftIndent + x + HalfOfGap);
    FirstBar().SetParamWithUndo(transaction, CSystem::RightIndent, rightIndent + barAreaWidth - x + HalfOfGap);
    for (CSystem* bar : {&lastBefore, firstAfter})
        bar->ResizeWithUndo(transaction, bar->GetNominalWidth() - HalfOfGap);

    // The second half is a line of its own, moved up to the height of the first.
    firstAfter->SetParamWithUndo(transaction, CSystem::TopOffset, spaceBeforeLine - GetHeight());
    // The second half takes its staff settings from the first bar, so that the staves of both
    // halves match; visibility is left as it is.
    for (const auto& measure : FirstBar().GetMeasures())
        measure->CopySettingsTo(transaction, *firstAfter->GetMeasure(measure->GetStaffIndex()), false, true);
}

// Staves

void SystemLine::ClearStaffWithUndo(CEditTransaction& transaction, int staffIndex, bool toEnd)
{
    const CStaff* staff = part.GetSystemManager().GetStaff(staffIndex);
    if (staff == nullptr)
        return;
    const std::vector<CSystem*> bars = GetBars(toEnd);
    std::vector<CMeasure*> going;
    for (const CSystem* bar : bars)
        going.push_back(bar->GetMeasure(staffIndex));
    // In the lines behind this one the staff plays on as before.
    const ControlsBehind controls({going.begin(), going.end()});
    // At the end of the piece there is no measure behind, and no loudness to keep.
    const CMeasure* next = going.back()->GetNextSystemMeasure();
    const LoudnessBehind loudness(next == nullptr ? std::vector<const CMeasure*>() : std::vector{next});
    const KeptPitches pitches(*bars.back()); // Ties lead on from there.
    // Dynamics and signs that other staves share with this one are handed over while its measures
    // still have them.
    for (const CMeasure* measure : going) {
        HandOverSharedDynamics(transaction, *measure);
        HandOverSharedSigns(transaction, *measure);
    }
    LeaveNotesInGaps(transaction, going);
    VisitingNotes visitors(transaction);
    for (const CMeasure* measure : going)
        visitors.SendHomeFrom(*measure);
    // The ossias of the staff are emptied and hidden along with it.
    for (const CStaff* cleared : staff->CollectWithOssias()) {
        for (const CSystem* bar : bars)
            bar->GetMeasure(cleared->GetIndex())->ClearAndHideWithUndo(transaction);
    }
    visitors.Settle();
    pitches.WriteAccidentals(transaction);
    controls.Restore(transaction);
    loudness.Restore(transaction);
}

void SystemLine::ShowStaffWithUndo(CEditTransaction& transaction, int staffIndex, bool toEnd)
{
    for (CSystem* bar : GetBars(toEnd)) {
        if (CMeasure* measure = bar->GetMeasure(staffIndex))
            measure->SetVisibleWithUndo(transaction, true);
    }
}

CStaff* SystemLine::InsertStaffWithUndo(CEditTransaction& transaction, const StaffLine& beside, bool below,
                                        CStaff::Kind kind, int32_t x)
{
    // The staff line must be one of this line, otherwise nothing is inserted and null is returned.
    if (IndexOfStaffLine(beside) < 0)
        return nullptr;
    const CStaff& model = beside.GetStaff();
    const StaffSlot slot = kind == CStaff::Normal ? FindSlotOfNormalStaff(*this, model, below)
                                                  : FindSlotOfOssia(*this, model, below, kind, x);
    CStaff* staff =
        slot.existing != nullptr ? slot.existing : part.InsertStaffWithUndo(transaction, slot.index, kind, &model);
    // A normal staff is shown in this line only. For an ossia that is left to the caller.
    if (kind == CStaff::Normal)
        ShowStaffWithUndo(transaction, staff->GetIndex(), false);
    return staff;
}

void SystemLine::DeleteUnusedVoices(CEditTransaction& transaction, const VoiceUsage& kept, bool toEnd)
{
    const std::vector<CSystem*> bars = GetBars(toEnd);
    const auto deleteVoice = [&](size_t staff, int voice) {
        // Two bars at the edges may be repeats. The first may repeat a bar before the line that
        // keeps the voice, and would go on showing it; the one behind the last may repeat a bar of
        // the line, and would lose it. Both are written out before the voice is deleted.
        for (const CSystem* edge : {bars.front(), bars.back()->GetNextSystem()}) {
            const CMeasure* model = edge == nullptr ? nullptr : FindRepeatedMeasure(*edge->GetMeasures()[staff]);
            if (model != nullptr && model->HasVoice(voice))
                WriteOutRepeat(transaction, *edge->GetMeasures()[staff]);
        }
        for (const CSystem* bar : bars)
            bar->GetMeasures()[staff]->DeleteVoiceWithUndo(transaction, voice);
    };
    for (const auto& staffLine : staffLines) {
        const auto staff = static_cast<size_t>(staffLine->GetStaffIndex());
        // Staves beyond the end of kept lose no voices.
        for (int voice = 0; voice < CStaff::VoiceCount && staff < kept.size(); ++voice) {
            if (!kept[staff][voice])
                deleteVoice(staff, voice);
        }
    }
}

void SystemLine::ReorderStavesWithUndo(CEditTransaction& transaction, const std::vector<int>& order, bool toEnd)
{
    CSystem::ReorderStavesWithUndo(transaction, GetBars(toEnd), order);
}

// Merging

bool SystemLine::CanMergeWithNext() const
{
    const SystemLine* next = NextLine();
    // Both lines need the same number of bars, as the bars of one are merged into those of the
    // other.
    return next != nullptr && next->columns.size() == columns.size();
}

bool SystemLine::CanMergeWithPrevious() const
{
    return PreviousLine() != nullptr && PreviousLine()->CanMergeWithNext();
}

bool SystemLine::MergeWithNextWithUndo(CEditTransaction& transaction)
{
    return CanMergeWithNext() && CSystem::MergeIntoWithUndo(transaction, NextLine()->GetBars(), GetBars());
}

bool SystemLine::MergeWithPreviousWithUndo(CEditTransaction& transaction)
{
    // The previous line does the work, so the bars of this one go into its bars, and it makes the
    // check for equal numbers.
    return PreviousLine() != nullptr && PreviousLine()->MergeWithNextWithUndo(transaction);
}

} // namespace vx
