/*
 * Keeps the bars and staves of one part as a grid and repairs the links between them after every
 * insertion, removal, swap or append. The measures are reached both by bar and by staff, so a
 * change of either list also inserts or removes slots in the other. Neighbouring bars share one
 * barline object, and bar numbers are stored in these barlines. A structural change therefore runs
 * in a fixed order: lists and indices, then barlines, then time signatures and lengths, then
 * numbers. Larger edits hold an UpdatePause meanwhile, and the MIDI link is told before something
 * goes and after something has come.
 */
#include "Score/SystemManager.h"

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// Null when the measure has none.
std::unique_ptr<CMeasureChunk> RemoveTrackName(CMeasure& measure)
{
    // Only the first track name is taken. The loop ends with the removal, which changes the list
    // that it runs over.
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::MetaEvent && chunk->GetSubkind() == CMetaEvChunk::TrackName)
            return measure.RemoveChunk(*chunk);
    }
    return nullptr;
}

} // namespace

CSystemManager::CSystemManager(CPart& part) : part(part) {}

CSystemManager::~CSystemManager()
{
    // The staves go while the bars still exist. The bars are then popped from the back, because
    // vector::clear() does not promise an order of destruction.
    staves.clear();
    while (!bars.empty()) // The clefs and keys in force stand in the first ones, and know all measures.
        bars.pop_back();
}

// The part must be in a score by now, since the ids come from the document of that score.
int32_t CSystemManager::NextObjectId() { return part.GetScore()->GetDocument().NextObjectId(); }

// Bars and staves

CSystem* CSystemManager::GetSystem(int index) const
{
    return index >= 0 && index < GetSystemCount() ? bars[index].get() : nullptr;
}

CStaff* CSystemManager::GetStaff(int index) const
{
    return index >= 0 && index < GetStaffCount() ? staves[index].get() : nullptr;
}

// A bar that stands for several empty bars answers to all their numbers: with number 5 and a count
// of 4 it is found for 5 to 8. A count of 0 is taken as 1. Where two bars share a number, the
// first is returned.
CSystem* CSystemManager::FindBarByNumber(int32_t number) const
{
    for (const auto& bar : bars) {
        if (bar->GetBarNumber() <= number && number < bar->GetBarNumber() + std::max(bar->GetMultiRestCount(), 1))
            return bar.get();
    }
    return nullptr;
}

int CSystemManager::GetNormalStaffCount() const
{
    return static_cast<int>(
        std::count_if(staves.begin(), staves.end(), [](const auto& staff) { return !staff->IsOssia(); }));
}

CStaff* CSystemManager::GetNormalStaff(int number) const
{
    for (const auto& staff : staves) {
        // The number is counted down only at staves that are not ossias, as && skips the decrement
        // for the others. With a normal staff, an ossia and a normal staff, number 1 gives the
        // third.
        if (!staff->IsOssia() && number-- == 0)
            return staff.get();
    }
    return nullptr;
}

// The reverse of GetNormalStaff: it counts the normal staves above this one, so the index of the
// staff must be up to date. An ossia gives -1.
int CSystemManager::IndexOfNormalStaff(const CStaff& staff) const
{
    if (staff.IsOssia())
        return -1;
    return static_cast<int>(std::count_if(staves.begin(), staves.begin() + staff.GetIndex(),
                                          [](const auto& above) { return !above->IsOssia(); }));
}

// Building

void CSystemManager::InitDefault()
{
    // The staff has to come first, because CreateBar makes one measure for each staff that exists.
    CreateStaff(NextObjectId(), CStaff::Normal, 0);
    CreateBar(0, 100, CBarlineChunk::Single);
}

void CSystemManager::InitWithIds(const NewPartIds& ids)
{
    // Here too the staff precedes the bar, so that the bar has a slot for the measure. All ids
    // come from the caller, and none is drawn from the document.
    CreateStaff(ids.staff, CStaff::Normal, 0);
    CSystem& bar = AddBar(std::make_unique<CSystem>(ids.bar), 0);
    bar.SetMeasure(0, std::make_unique<CMeasure>(ids.measure));
    bar.SetStartBarline(std::make_shared<CBarlineChunk>(ids.startBarline));
    bar.SetEndBarline(std::make_shared<CBarlineChunk>(ids.endBarline));
    FinishNewBar(bar);
}

CStaff& CSystemManager::CreateStaff(int32_t id, CStaff::Kind kind, int index)
{
    // In bars that exist already, the staff gets slots but no measures; filling them is left to
    // the caller, as in MatchStaves.
    CStaff& staff = AddStaff(std::make_unique<CStaff>(id), index);
    staff.SetKind(kind);
    IScoreMidiLink::Tell(&IScoreMidiLink::StaffAdded, staff);
    return staff;
}

CStaff& CSystemManager::AddStaff(std::unique_ptr<CStaff> newStaff, int index)
{
    // An index outside the range is moved to the nearest end.
    index = std::clamp(index, 0, GetStaffCount());
    CStaff& staff = **staves.insert(staves.begin() + index, std::move(newStaff));
    PlaceStaves();
    for (const auto& bar : bars) {
        // Both directions of the grid get their slot together, or staff and bar indices would no
        // longer lead to the same measure.
        staff.InsertMeasureSlot(bar->GetIndex());
        bar->InsertMeasureSlot(index);
    }
    return staff;
}

CSystem& CSystemManager::CreateBarWithoutMeasures(int32_t id, int32_t barlineId, int index, bool barlineBefore)
{
    CSystem& bar = AddBar(std::make_unique<CSystem>(id), index);
    JoinNewBar(bar, std::make_shared<CBarlineChunk>(barlineId), barlineBefore);
    FinishNewBar(bar);
    return bar;
}

// Places a new bar with one new barline, while the barline that stood at that spot goes to its
// other side. Between bars A and B joined by x, a new barline n gives A n bar x B with
// barlineBefore, and otherwise A x bar n B. At the start of the part, the new barline always goes
// in front.
void CSystemManager::JoinNewBar(CSystem& bar, std::shared_ptr<CBarlineChunk> barline, bool barlineBefore)
{
    CSystem* previous = bar.GetPrevSystem();
    CSystem* next = bar.GetNextSystem();
    std::shared_ptr<CBarlineChunk> standing = next != nullptr       ? next->GetStartBarline()
                                              : previous != nullptr ? previous->GetEndBarline()
                                                                    : nullptr;
    // The only bar of a part finds no standing barline, but needs two.
    if (standing == nullptr)
        standing = std::make_shared<CBarlineChunk>(NextObjectId());

    if (barlineBefore || previous == nullptr) {
        bar.SetEndBarline(standing);
        bar.SetStartBarline(barline);
        if (previous != nullptr)
            previous->SetEndBarline(barline);
    }
    else {
        bar.SetStartBarline(standing);
        bar.SetEndBarline(barline);
        if (next != nullptr)
            next->SetStartBarline(barline);
    }
}

CSystem& CSystemManager::CreateBar(int index, int32_t width, CBarlineChunk::Kind barlineKind)
{
    const UpdatePause pause(*this);
    CSystem& bar = AddBar(std::make_unique<CSystem>(NextObjectId()), index);
    bar.SetWidth(width);
    for (int staff = 0; staff < GetStaffCount(); ++staff)
        bar.SetMeasure(staff, std::make_unique<CMeasure>(NextObjectId()));

    const auto makeBarline = [&] { return std::make_shared<CBarlineChunk>(NextObjectId(), barlineKind); };
    // Only the first bar of a part gets a new start barline; any other shares the end barline of
    // the bar before it. A bar that was first until now gives up its old start barline below.
    bar.SetStartBarline(bar.IsFirstInPart() ? makeBarline() : bar.GetPrevSystem()->GetEndBarline());
    bar.SetEndBarline(makeBarline());
    if (CSystem* next = bar.GetNextSystem())
        next->SetStartBarline(bar.GetEndBarline());
    FinishNewBar(bar);
    return bar;
}

CSystem& CSystemManager::AddBar(std::unique_ptr<CSystem> newBar, int index)
{
    index = std::clamp(index, 0, GetSystemCount());
    CSystem& bar = **bars.insert(bars.begin() + index, std::move(newBar));
    PlaceBars(index);
    for (const auto& staff : staves) {
        staff->InsertMeasureSlot(index);
        // The new bar needs one slot for each staff. As they are all alike, inserting each at 0 is
        // enough.
        bar.InsertMeasureSlot(0);
    }
    return bar;
}

// The last step for a new bar. Both its barlines must be set before, because RenumberBars writes
// the numbers into them.
void CSystemManager::FinishNewBar(CSystem& bar)
{
    const CSystem* previous = bar.GetPrevSystem();
    if (previous != nullptr && bar.GetTimeSignature() == nullptr)
        bar.AttachTimeSignature(previous->GetTimeSignature());
    // Where many bars come at once, the end of the pause numbers them all.
    if (part.GetScore() != nullptr && part.GetScore()->GetUpdates().IsPaused())
        bar.ContentsChanged();
    else
        RenumberBars(bar.GetIndex());
    IScoreMidiLink::Tell(&IScoreMidiLink::BarAdded, bar);
}

void CSystemManager::PlaceBars(int first)
{
    part.InvalidatePages();
    // Bars before the first changed index have not moved and keep their places.
    for (int i = first; i < GetSystemCount(); ++i)
        bars[i]->SetPlace(*this, i);
}

void CSystemManager::PlaceStaves()
{
    part.InvalidatePages();
    for (int i = 0; i < GetStaffCount(); ++i)
        staves[i]->SetPlace(*this, i);
}

// Removing

void CSystemManager::RemoveStaff(CStaff& staff)
{
    IScoreMidiLink::Tell(&IScoreMidiLink::StaffRemoving, staff);
    // Read before the erasure, which destroys the staff and leaves the reference dangling.
    const int index = staff.GetIndex();
    staves.erase(staves.begin() + index); // it still knows its measures
    for (const auto& bar : bars)
        bar->RemoveMeasureSlot(index);
    PlaceStaves();
    // The staff may have held the longest measure of a bar, which can change the bar's content
    // length and so whether it counts as half of a divided bar. Unlike ||, the |= still calls
    // CheckLengths for the remaining bars after one has returned true.
    bool changesNumbers = false;
    for (const auto& bar : bars)
        changesNumbers |= bar->CheckLengths();
    if (changesNumbers)
        RenumberBars();
}

void CSystemManager::RemoveBar(CSystem& bar, bool dropStartBarline)
{
    IScoreMidiLink::Tell(&IScoreMidiLink::BarRemoving, bar);
    const UpdatePause pause(*this);
    const int index = bar.GetIndex();
    CSystem* previous = bar.GetPrevSystem();
    CSystem* next = bar.GetNextSystem();
    // The one barline that will join the two neighbours. It is held here while the bar lets go of
    // both. With x before the bar and y behind it, y stays if dropStartBarline is set, and x
    // otherwise.
    const std::shared_ptr<CBarlineChunk> kept = dropStartBarline ? bar.GetEndBarline() : bar.GetStartBarline();
    bar.SetStartBarline(nullptr);
    bar.SetEndBarline(nullptr);
    if (previous != nullptr)
        previous->SetEndBarline(kept);
    if (next != nullptr)
        next->SetStartBarline(kept);

    // The staves drop their slots while the bar and its measures still exist.
    for (const auto& staff : staves)
        staff->RemoveMeasureSlot(index);
    bars.erase(bars.begin() + index);
    PlaceBars(index);
    // These pointers outlast the erasure, since the vector moves only the owning pointers and not
    // the bars.
    for (CSystem* neighbour : {previous, next}) {
        if (neighbour != nullptr)
            neighbour->ContentsChanged(); // Spanners that crossed the bar are shorter now.
    }
    RenumberBars(index);
    for (const auto& staff : staves)
        staff->ChainSignaturesFrom(index);
}

void CSystemManager::SwapMeasures(CStaff& staffA, int barA, CStaff& staffB, int barB)
{
    // Otherwise the second detachment would find the slot already emptied by the first.
    if (&staffA == &staffB && barA == barB)
        return;
    const UpdatePause pause(*this);
    for (CMeasure* measure : {staffA.GetMeasure(barA), staffB.GetMeasure(barB)})
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureRemoving, *measure);
    part.InvalidatePages();
    // Both measures are taken out before either is put back, so that neither is overwritten in its
    // slot.
    std::unique_ptr<CMeasure> a = bars[barA]->DetachMeasure(staffA.GetIndex());
    std::unique_ptr<CMeasure> b = bars[barB]->DetachMeasure(staffB.GetIndex());
    CMeasure& atA = bars[barA]->SetMeasure(staffA.GetIndex(), std::move(b));
    CMeasure& atB = bars[barB]->SetMeasure(staffB.GetIndex(), std::move(a));

    // The name of a staff's track stays on the staff.
    std::unique_ptr<CMeasureChunk> nameOfB = RemoveTrackName(atA);
    // The measure now at A came from B and has already given up its name. Adding A's name to it
    // any earlier could make that search find the wrong one.
    if (std::unique_ptr<CMeasureChunk> nameOfA = RemoveTrackName(atB))
        atA.AddChunk(std::move(nameOfA));
    if (nameOfB != nullptr)
        atB.AddChunk(std::move(nameOfB));

    for (CStaff* staff : {&staffA, &staffB})
        staff->ChainSignatures();
    for (CMeasure* measure : {&atA, &atB})
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureAdded, *measure);
}

void CSystemManager::AppendBars(CSystemManager& other, bool matchStavesFromBottom)
{
    const UpdatePause pause(*this);
    const UpdatePause othersPause(other);
    // Afterwards both parts have the same number of staves in matching order, on which the pairing
    // by index below relies.
    MatchStaves(other, matchStavesFromBottom);
    if (!bars.empty() && !other.bars.empty()) {
        // The last barline of this part stays and takes over what the other part's first one
        // carries, so that the two bars at the seam share one object.
        const std::shared_ptr<CBarlineChunk> joint = bars.back()->GetEndBarline();
        joint->MergeFrom(*other.bars.front()->GetStartBarline());
        other.bars.front()->SetStartBarline(joint);
    }
    for (size_t i = 0; i < staves.size(); ++i)
        staves[i]->TakeSpanners(*other.staves[i]);
    const int firstMoved = GetSystemCount();
    std::move(other.bars.begin(), other.bars.end(), std::back_inserter(bars));
    // The moved-from pointers are null, so they must not stay in the list.
    other.bars.clear();
    other.part.InvalidatePages();
    for (const auto& staff : other.staves)
        staff->SetMeasureCount(0);
    PlaceBars();
    for (const auto& staff : staves) {
        staff->SetMeasureCount(bars.size());
        // Taking each measure out and putting it back is not idle: SetMeasure is what enters it
        // into its new staff. The staff's list must have its full length by then.
        for (int i = firstMoved; i < GetSystemCount(); ++i)
            bars[i]->SetMeasure(staff->GetIndex(), bars[i]->DetachMeasure(staff->GetIndex()));
    }
    RenumberBars();
    for (const auto& staff : staves)
        staff->ChainSignatures();
}

void CSystemManager::MatchStaves(CSystemManager& other, bool fromBottom)
{
    // Which staves go together, from the end where the search begins; null where one part has none.
    std::vector<std::pair<CStaff*, CStaff*>> pairs;
    const auto matches = [](CStaff& a, CStaff& b) {
        return a.GetKind() == b.GetKind() && a.IsPercussion() == b.IsPercussion() && a.IsTablature() == b.IsTablature();
    };
    // Staves that do not match each get a pair of their own. Searched from the top, a normal and a
    // percussion staff against two normal ones give three pairs, and both parts end up with three
    // staves.
    for (int i = 0; i < std::max(GetStaffCount(), other.GetStaffCount()); ++i) {
        // Past the end of the shorter part the index leaves the range, on either side, and
        // GetStaff returns null.
        CStaff* own = GetStaff(fromBottom ? GetStaffCount() - 1 - i : i);
        CStaff* others = other.GetStaff(fromBottom ? other.GetStaffCount() - 1 - i : i);
        if (own != nullptr && others != nullptr && !matches(*own, *others)) {
            pairs.push_back({own, nullptr});
            pairs.push_back({nullptr, others});
        }
        else {
            pairs.push_back({own, others});
        }
    }
    // Puts the pairs back in order from the top, as their positions serve as staff indices below.
    if (fromBottom)
        std::reverse(pairs.begin(), pairs.end());

    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto [own, others] = pairs[i];
        CSystemManager& lacking = own == nullptr ? *this : other;
        const CStaff* model = own == nullptr ? others : own;
        if (own != nullptr && others != nullptr)
            continue;
        // Both parts are complete for the earlier pairs by now, so the position of the pair is
        // also the index of the lacking staff.
        CStaff& added = lacking.CreateStaff(NextObjectId(), model->GetKind(), static_cast<int>(i));
        added.SetBracketing(model->GetBracketing());
        for (const auto& bar : lacking.bars) // with ids of this document, in which they end up
            CMeasure::AttachTo(std::make_unique<CMeasure>(NextObjectId()), *bar, added);
    }
}

// What follows from the bars

/// Printed numbers count a bar once that is divided by a repeat sign, or by the end of the last ending.
static bool GoesOnBehindRepeat(const CSystem& bar)
{
    const CSystem* next = bar.GetNextSystem();
    // The lengths of the notes can only tell something when neither bar is made to last as long as
    // its metre.
    if (next == nullptr || bar.GetTimeSignature() == nullptr || bar.GetParam(CSystem::FollowMetre) != 0 ||
        next->GetParam(CSystem::FollowMetre) != 0)
        return false;
    const CBarlineChunk& barline = *bar.GetEndBarline();
    // The two lengths must add up to one full bar: in 4/4, three quarters and one quarter do,
    // three and two do not. Both must be above 0, or an empty bar beside a full one would pass.
    // The comparison of kinds depends on the order of the enum.
    return bar.GetContentLength() > 0 && next->GetContentLength() > 0 &&
           bar.GetContentLength() + next->GetContentLength() == bar.GetTimeSignature()->GetMeasureLength() &&
           (barline.GetKind() >= CBarlineChunk::StartRepeat || barline.ClosesEnding());
}

// An upbeat is a first bar shorter than its metre; one with content length 0 counts as well.
bool CSystemManager::BeginsWithUpbeat() const
{
    const CSystem* first = GetFirstSystem();
    return first != nullptr && !first->FollowsMetre() && first->GetTimeSignature() != nullptr &&
           first->GetContentLength() < first->GetTimeSignature()->GetMeasureLength();
}

void CSystemManager::RenumberBars(int first)
{
    if (bars.empty())
        return;
    // Starts one bar early, because whether that bar counts depends on the bar behind it, which
    // may be new. The content lengths must be up to date.
    const int before = std::max(first - 1, 0); // its first barline is an old one
    if (before == 0) {
        const int32_t chosen = part.GetScore()->GetDocument().GetPageInt(setting::FirstBarNumber);
        // A chosen 0 leaves room for an upbeat. A later part that has none begins with 1 instead,
        // while the first part keeps the 0.
        const bool isForUpbeatOfOther = chosen == 0 && part.GetIndex() > 0 && !BeginsWithUpbeat();
        bars.front()->GetStartBarline()->SetBarNumber(isForUpbeatOfOther ? 1 : chosen);
    }
    int32_t number = bars[before]->GetStartBarline()->GetBarNumber();
    for (int i = before; i < GetSystemCount(); ++i) {
        // Each end barline gets the number of the bar behind it. From 1, a rest of 4 bars and then
        // a plain bar write 5 and 6. The first half of a divided bar adds 0, so both halves have
        // the same number.
        number += GoesOnBehindRepeat(*bars[i]) ? 0 : std::max(bars[i]->GetMultiRestCount(), 1);
        bars[i]->GetEndBarline()->SetBarNumber(number);
    }
}

// Fills gaps only: a bar that has a signature keeps it and passes it on. Bars before the first
// signature stay without one.
void CSystemManager::PropagateTimeSignatures()
{
    std::shared_ptr<CTimeSignatureChunk> signature;
    for (const auto& bar : bars) {
        if (bar->GetTimeSignature() == nullptr)
            bar->AttachTimeSignature(signature);
        signature = bar->GetTimeSignature();
    }
}

// The pause is taken on the score of the part, not on this manager alone.
CSystemManager::UpdatePause::UpdatePause(CSystemManager& manager) : Pause(manager.part.GetScore()) {}

void CSystemManager::UpdateTiming()
{
    for (const auto& bar : bars)
        bar->UpdateTiming();
}

} // namespace vx
