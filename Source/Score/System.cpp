/*
 * Holds one bar across all staves of a part: a slot with an owned measure for each staff, and
 * barlines and a time signature that it shares with other bars. The shared objects point back to
 * their bars, so the setters and the destructor keep both directions in step. SetPlace has to come
 * first, as neighbours, staves and notices are reached through the manager. On loading, ReadBody
 * notes ids and ResolveLinks turns those of the measures and the time signature into objects.
 * Changes of content are passed on to the measures, and several setters also tell the MIDI link.
 */
#include "Score/System.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr int32_t MostBarsInRest = 9999;

/// The event from which each sign counts, in a fixed order; see CMeasure::FindEventOfSign.
std::vector<const CVerticalEventChunk*> FindEventsOfSigns(const std::vector<std::unique_ptr<CMeasure>>& measures)
{
    // The order of staves and chunks is fixed, so two such lists can be compared entry by entry,
    // as UpdateRoomForNotes does before and after a change of width.
    std::vector<const CVerticalEventChunk*> events;
    for (const auto& measure : measures) {
        if (measure == nullptr || measure->HoldsOnlyVerticalEvents())
            continue;
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != tags::VerticalEvent && chunk->CountsWithNotes())
                events.push_back(measure->FindEventOfSign(*chunk));
        }
    }
    return events;
}

} // namespace

CSystem::CSystem(int32_t id) : CScoreObject(tags::Bar, id) {}

// The barlines and the time signature are shared and may outlive the bar, so they must forget it
// here or they would keep a dangling pointer.
CSystem::~CSystem()
{
    if (timeSignature != nullptr)
        timeSignature->RemoveBar(*this);
    if (startBarline != nullptr)
        startBarline->SetFollowingBar(nullptr);
    if (endBarline != nullptr)
        endBarline->SetPrecedingBar(nullptr);
}

// Where it stands

CPart& CSystem::GetPart() const { return manager->GetPart(); }

CScore& CSystem::GetScore() const { return *GetPart().GetScore(); }

void CSystem::SetPlace(CSystemManager& newManager, int newIndex)
{
    manager = &newManager;
    index = newIndex;
}

// Null after the last bar, which GetChainedWidth takes as its end.
CSystem* CSystem::GetNextSystem() const { return manager->GetSystem(index + 1); }

CSystem* CSystem::GetPrevSystem() const { return manager->GetSystem(index - 1); }

int32_t CSystem::GetBarNumber() const { return startBarline->GetBarNumber(); }

// Measures

CMeasure* CSystem::GetMeasure(int staffIndex) const
{
    // Null has two meanings: there is no such staff, or its slot is still empty.
    return staffIndex >= 0 && static_cast<size_t>(staffIndex) < measures.size() ? measures[staffIndex].get() : nullptr;
}

CMeasure* CSystem::FindMeasureById(int32_t measureId) const
{
    for (const auto& measure : measures) {
        if (measure != nullptr && measure->GetId() == measureId)
            return measure.get();
    }
    return nullptr;
}

CMeasure* CSystem::GetNthNormalMeasure(int number) const
{
    // The number counts normal staves only, while the slots count every staff, hence the detour
    // through the staff's own index.
    const CStaff* staff = manager->GetNormalStaff(number);
    return staff == nullptr ? nullptr : GetMeasure(staff->GetIndex());
}

CMeasure* CSystem::GetFirstVisibleMeasure() const
{
    // Every slot must be filled, as the measures are not tested for null here. The same goes for
    // most of the queries below.
    const auto found = std::find_if(measures.begin(), measures.end(), [](const auto& m) { return m->IsVisible(); });
    return found == measures.end() ? nullptr : found->get();
}

CMeasure* CSystem::GetLastVisibleMeasure() const
{
    const auto found = std::find_if(measures.rbegin(), measures.rend(), [](const auto& m) { return m->IsVisible(); });
    return found == measures.rend() ? nullptr : found->get();
}

CMeasure& CSystem::SetMeasure(int staffIndex, std::unique_ptr<CMeasure> measure)
{
    CStaff& staff = *manager->GetStaff(staffIndex);
    measure->SetSystem(this);
    measure->SetStaff(&staff);
    // The staff is pointed to the new measure before the old one is destroyed by the assignment
    // below. The slot itself must exist already.
    staff.SetMeasure(index, measure.get());
    measures[staffIndex] = std::move(measure);

    // What runs through the measure before may run through this one now.
    const CSystemManager::UpdatePause pause(*manager);
    // The first bar has no measure before it, and the start dynamic then stays as it came.
    // Otherwise it is taken over before the new measure is told of the change.
    if (CMeasure* before = staff.GetMeasure(index - 1)) {
        measures[staffIndex]->startDynamic = before->GetEndDynamic();
        before->ContentsChanged();
    }
    measures[staffIndex]->ContentsChanged();
    return *measures[staffIndex];
}

std::unique_ptr<CMeasure> CSystem::DetachMeasure(int staffIndex)
{
    // The staff forgets the measure first. The slot remains, but empty, and has to be filled or
    // removed before anything runs that expects a measure in it.
    manager->GetStaff(staffIndex)->SetMeasure(index, nullptr);
    return std::move(measures[staffIndex]);
}

void CSystem::CreateMissingMeasures()
{
    // Leaves existing measures alone, so it can be called at any time. Afterwards methods such as
    // IsEmpty and Write can go through the slots without testing for null.
    for (const auto& staff : manager->GetStaves()) {
        if (GetMeasure(staff->GetIndex()) == nullptr)
            CMeasure::AttachTo(std::make_unique<CMeasure>(manager->NextObjectId()), *this, *staff);
    }
}

// Moves the slots of the staves below down by one, so it has to go along with the same change in
// the manager's list of staves. The new slot is empty.
void CSystem::InsertMeasureSlot(int staffIndex) { measures.insert(measures.begin() + staffIndex, nullptr); }

// Destroys the measure if the slot still owns one; DetachMeasure takes it out beforehand.
void CSystem::RemoveMeasureSlot(int staffIndex) { measures.erase(measures.begin() + staffIndex); }

// Barlines and time signatures

void CSystem::SetStartBarline(std::shared_ptr<CBarlineChunk> barline)
{
    // Setting the same barline again changes nothing. Null is allowed and leaves the bar without
    // one.
    if (barline == startBarline)
        return;
    if (startBarline != nullptr)
        startBarline->SetFollowingBar(nullptr);
    startBarline = std::move(barline);
    if (startBarline == nullptr)
        return;
    // A barline has one following bar at most. If it comes from another bar, that one loses it, so
    // that two bars never claim the same start.
    if (CSystem* other = startBarline->GetFollowingBar())
        other->startBarline = nullptr;
    startBarline->SetFollowingBar(this);
}

void CSystem::SetEndBarline(std::shared_ptr<CBarlineChunk> barline)
{
    if (barline == endBarline)
        return;
    if (endBarline != nullptr)
        endBarline->SetPrecedingBar(nullptr);
    endBarline = std::move(barline);
    if (endBarline == nullptr)
        return;
    // The mirror image of SetStartBarline: the bar that ended with this barline until now gives it
    // up.
    if (CSystem* other = endBarline->GetPrecedingBar())
        other->endBarline = nullptr;
    endBarline->SetPrecedingBar(this);
}

bool CSystem::IsAtRepeat() const
{
    // Relies on the order of the kinds: StartRepeat and whatever comes after it count as repeats.
    // The greater of the two kinds is enough to find one at either side.
    return startBarline != nullptr && endBarline != nullptr &&
           std::max(startBarline->GetKind(), endBarline->GetKind()) >= CBarlineChunk::StartRepeat;
}

// Breaks are kept at the barline in front of the bar, which must therefore be set, here as in
// HasNoBreak.
bool CSystem::HasForcedBreak() const { return startBarline->GetLayoutBreak() == CBarlineChunk::BreakPage; }

bool CSystem::HasNoBreak() const { return startBarline->GetLayoutBreak() == CBarlineChunk::NeverBreak; }

void CSystem::AttachTimeSignature(std::shared_ptr<CTimeSignatureChunk> signature)
{
    if (signature == timeSignature)
        return;
    // The old signature is told while it is still held, because letting go of it may destroy it.
    if (timeSignature != nullptr)
        timeSignature->RemoveBar(*this);
    timeSignature = std::move(signature);
    if (timeSignature != nullptr)
        timeSignature->AddBar(*this);
    ContentsChanged();
    IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *this);
}

// Several bars share a signature, but only the first of them counts as its beginning. Write and
// CollectInto use this to handle it once.
bool CSystem::BeginsTimeSignature() const { return timeSignature != nullptr && timeSignature->GetFirstBar() == this; }

// Settings

int32_t CSystem::GetParam(Param param) const { return params[param]; }

void CSystem::SetParam(Param param, int32_t value)
{
    // Write stores this value in 16 bits. Without the limit, 40000 would come back as a negative
    // number; so it becomes 32767.
    if (param == LineSpacing)
        value = std::clamp<int32_t>(value, INT16_MIN, INT16_MAX); // Files have no room for more.
    // FollowMetre is reduced to 0 or 1, so that a change from 1 to 5 is not taken for one. The
    // other parameters end at the next line and send no notice.
    const int32_t before = std::exchange(params[param], param == FollowMetre ? value != 0 : value);
    if (param != FollowMetre || params[param] == before) // All later bars would be numbered anew.
        return;
    ContentsChanged();
    // The numbering is only touched if a repeat stands at either side of the bar.
    if (IsAtRepeat())
        manager->RenumberBars(GetIndex());
    IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *this);
}

bool CSystem::FollowsMetre() const
{
    // The setting of the document overrides the bar's own choice.
    return params[FollowMetre] != 0 &&
           GetScore().GetDocument().GetPageInt(setting::PlayMetre) != setting::PlayAsWritten;
}

void CSystem::SetWidth(int32_t newWidth)
{
    // Never below 1, and the nominal width follows. That is the one that is written to files and
    // summed up by GetChainedWidth.
    width = nominalWidth = std::max(newWidth, 1);
    UpdateRoomForNotes();
}

void CSystem::SetPlaceInLine(bool isFirst)
{
    opensLine = isFirst;
    // Its state is the input for this bar, so bars must be placed from first to last.
    const CSystem* before = GetPrevSystem();
    const bool begins = startBarline->GetStartingEndings() != 0;
    // Either an ending starts here, or the one above the bar before goes on and is not closed by
    // the barline between them.
    isUnderEnding = begins || (before != nullptr && before->endingGoesOn && !startBarline->ClosesEnding());
    // An ending whose close cannot be found covers its first bar only. If one begins at bar 2 and
    // is closed by the barline before bar 4, bars 2 and 3 carry it on and bar 4 is free.
    endingGoesOn = begins ? startBarline->FindEndingClose() != nullptr : isUnderEnding;
}

void CSystem::SetContentEnds(int32_t left, int32_t right)
{
    contentLeft = left;
    contentRight = right;
    UpdateRoomForNotes();
}

void CSystem::UpdateRoomForNotes()
{
    // With a width of 500 and contents of 80 and 20 at the sides, 400 remain. It never exceeds the
    // nominal width and never falls below 1.
    const int32_t room = std::max(std::min(nominalWidth, width - contentLeft - contentRight), 1);
    if (room == roomForNotes)
        return;
    // Must be collected before the room changes, as the comparison shows whether a sign now counts
    // from another event. Only then are the measures told, which spares them a notice at each
    // small change of width.
    const std::vector<const CVerticalEventChunk*> before = FindEventsOfSigns(measures);
    roomForNotes = room;
    if (FindEventsOfSigns(measures) != before)
        ContentsChanged();
}

void CSystem::OneSpannerIsLaidOut()
{
    if (HasOutdatedSpanners())
        sizeOfSpanners.reset();
}

int64_t CSystem::GetChainedWidth() const
{
    // Adds up all bars that may not be parted from this one, in 64 bits because many 32-bit widths
    // could overflow.
    int64_t sum = nominalWidth;
    for (const CSystem* bar = GetNextSystem(); bar != nullptr && bar->HasNoBreak(); bar = bar->GetNextSystem())
        sum += bar->nominalWidth;
    return sum;
}

void CSystem::SetMultiRestCount(int32_t count)
{
    // 0 means that the bar is no multi-bar rest. The count affects the numbers of later bars, so
    // they are renumbered along with it.
    multiRestCount = std::clamp(count, 0, MostBarsInRest);
    manager->RenumberBars();
    ContentsChanged();
    IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *this);
}

// Contents

bool CSystem::IsEmpty() const
{
    // The beginning of a time signature counts as content here, but a multi-bar rest does not.
    return !BeginsTimeSignature() &&
           std::all_of(measures.begin(), measures.end(), [](const auto& measure) { return measure->IsEmpty(); });
}

bool CSystem::HasMusic() const
{
    // Not the opposite of IsEmpty: a multi-bar rest with empty measures is empty and yet has
    // music, while a bar with nothing but a new time signature is neither.
    return multiRestCount != 0 || std::any_of(measures.begin(), measures.end(), [](const auto& measure) {
               return !measure->IsEmpty() || measure->RepeatsLast();
           });
}

bool CSystem::AllMeasuresHidden() const { return GetFirstVisibleMeasure() == nullptr; }

bool CSystem::AnyMeasureRepeatsLast() const
{
    return std::any_of(measures.begin(), measures.end(), [](const auto& measure) { return measure->RepeatsLast(); });
}

int CSystem::CountSelectedVerticalEvents() const
{
    int count = 0;
    for (const auto& measure : measures)
        count += measure->CountSelectedVerticalEvents();
    return count;
}

void CSystem::ContentsChanged()
{
    const CSystemManager::UpdatePause pause(*manager);
    for (const auto& measure : measures) {
        // Slots may be empty here, as SetMeasure and AttachTimeSignature can run while a bar is
        // still being put together.
        if (measure != nullptr)
            measure->ContentsChanged();
    }
}

// Records

void CSystem::ReadBody(CEnfInStream& stream)
{
    // The order and sizes of the fields must match those in Write. Links are kept as mere ids,
    // since the objects they name may not have been read yet.
    SetLink(OwnerLink, stream.Read<int32_t>());
    SetLink(StartBarlineId, stream.Read<int32_t>());
    SetLink(EndBarlineId, stream.Read<int32_t>());
    SetLink(TimeSignatureId, stream.Read<int32_t>());
    multiRestCount = std::clamp(stream.Read<int32_t>(), 0, MostBarsInRest);
    SetLinks(MeasureIds, stream.ReadIntArray());
    // The stored value is the nominal width, and it sets both widths. There are no measures at
    // this point of loading, so no signs can move and no notice is sent.
    SetWidth(stream.Read<int32_t>());
    params[LineSpacing] = stream.Read<int16_t>();
    for (const Param param : {LeftIndent, RightIndent, LabelPosition, TopOffset})
        params[param] = stream.Read<int32_t>();
    params[FollowMetre] = stream.Read<bool>();
}

void CSystem::ResolveLinks(LoadedObjects& loaded)
{
    const std::vector<int32_t>& measureIds = GetLinks(MeasureIds);
    // The manager must know its staves by now. Their number decides: surplus ids in the record are
    // ignored, and staves without one get a new measure below.
    measures.resize(manager->GetStaffCount());
    for (size_t i = 0; i < std::min(measureIds.size(), measures.size()); ++i) {
        // An id of 0 says that the staff has no measure in the record, so nothing is demanded for
        // it.
        if (measureIds[i] != 0)
            loaded.Require(measureIds[i], tags::Measure);
        if (auto measure = loaded.Take<CMeasure>(measureIds[i], *this))
            SetMeasure(static_cast<int>(i), std::move(measure));
    }
    CreateMissingMeasures();
    if (auto signature = loaded.Share<CTimeSignatureChunk>(GetLink(TimeSignatureId)))
        AttachTimeSignature(std::move(signature));
}

void CSystem::Write(CEnfOutStream& stream, bool markedOnly) const
{
    stream.BeginRecord(tag, GetId());
    stream.Write<int32_t>(GetPart().GetId());
    // Both barlines must be set before a bar is written, whereas a missing time signature is
    // written as 0.
    stream.Write<int32_t>(startBarline->GetId());
    stream.Write<int32_t>(endBarline->GetId());
    stream.Write<int32_t>(timeSignature == nullptr ? 0 : timeSignature->GetId());
    stream.Write<int32_t>(multiRestCount);
    stream.WriteCount(measures.size());
    for (const auto& measure : measures)
        stream.Write<int32_t>(measure->GetId());
    stream.Write<int32_t>(nominalWidth);
    stream.Write<int16_t>(static_cast<int16_t>(params[LineSpacing]));
    for (const Param param : {LeftIndent, RightIndent, LabelPosition, TopOffset})
        stream.Write<int32_t>(params[param]);
    stream.Write<bool>(params[FollowMetre] != 0);
    stream.EndRecord();

    // The bar's own record is closed by now: measures and the signature follow as separate records
    // and are found again by their ids. The bar itself is written even with markedOnly; the choice
    // is made further down.
    for (const auto& measure : measures)
        measure->Write(stream, markedOnly);
    // Only the first of the bars that share a signature writes it, so it comes once in the file.
    if (BeginsTimeSignature() && (!markedOnly || timeSignature->IsMarked()))
        timeSignature->Write(stream, markedOnly);
}

void CSystem::SetMarked(bool on)
{
    marked = on;
    for (const auto& measure : measures)
        measure->SetMarked(on);
    if (timeSignature != nullptr)
        timeSignature->SetMarked(on);
}

bool CSystem::UpdateMarked()
{
    marked = false;
    // The call stands to the right of |=, so it is made for every measure. A short-circuiting ||
    // would leave the marks of the later ones out of date.
    for (const auto& measure : measures)
        marked |= measure->UpdateMarked();
    if (timeSignature != nullptr)
        marked |= timeSignature->UpdateMarked();
    return marked;
}

void CSystem::CollectInto(ScoreObjectList& list)
{
    // Contents come before the bar that holds them, and a shared time signature is listed by its
    // first bar only.
    for (const auto& measure : measures)
        measure->CollectInto(list);
    if (BeginsTimeSignature())
        timeSignature->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
