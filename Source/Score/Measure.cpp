/*
 * Keeps one staff's part of a bar: its place among its neighbours, the clefs and key in force, its
 * staff settings and its selection. Clefs and key signatures also know the measures that refer to
 * them, so the setters sign off from the old one and sign on with the new one, and the destructor
 * signs off from all. Most queries about place need both bar and staff to be set. IScoreMidiLink
 * hears when a measure comes or goes and when its key changes.
 */
#include "Score/Measure.h"

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

CMeasure::CMeasure(int32_t id) : CScoreObject(tags::Measure, id) {}

CMeasure::~CMeasure()
{
    // The loop ends because RemovePiece takes the piece out of this list.
    while (!pieces.empty())
        pieces.back()->GetData().RemovePiece(*pieces.back());
    chunks.clear(); // its clefs leave this and other measures
    // What is left after the chunks are gone are clefs from earlier measures, which live on and
    // must not keep a reference to this one.
    SetStartClef(nullptr);
    SetEndClef(nullptr);
    if (keySignature != nullptr)
        keySignature->RemoveMeasure(*this);
    if (waitsIn != nullptr)
        waitsIn->Forget(placeInWaiting);
}

// Where it stands

CSystemManager& CMeasure::GetSystemManager() const { return bar->GetManager(); }

CScore& CMeasure::GetScore() const { return bar->GetScore(); }

// Unlike GetScore, this may be asked of a measure that has no bar or staff yet; it returns null
// then.
CScore* CMeasure::FindScore() const { return bar == nullptr || staff == nullptr ? nullptr : bar->GetPart().GetScore(); }

int CMeasure::GetIndex() const { return bar->GetIndex(); }

int CMeasure::GetStaffIndex() const { return staff->GetIndex(); }

// The "system" neighbours lie along the same staff in other bars; the "staff" neighbours further
// down lie in the same bar on other staves.
CMeasure* CMeasure::GetNextSystemMeasure() const { return staff->GetMeasure(GetIndex() + 1); }

CMeasure* CMeasure::GetPrevSystemMeasure() const { return staff->GetMeasure(GetIndex() - 1); }

CMeasure* CMeasure::GetNextStaffMeasure() const { return bar->GetMeasure(GetStaffIndex() + 1); }

CMeasure* CMeasure::GetPrevStaffMeasure() const { return bar->GetMeasure(GetStaffIndex() - 1); }

CMeasure& CMeasure::AttachTo(std::unique_ptr<CMeasure> measure, CSystem& bar, CStaff& staff)
{
    CMeasure& attached = bar.SetMeasure(staff.GetIndex(), std::move(measure));
    attached.visible = false;
    // Both ends get the clef in force at the end of the measure before; clefs among the measure's
    // own chunks are not looked at here. The first measure of a staff inherits nothing.
    if (const CMeasure* before = attached.GetPrevSystemMeasure()) {
        attached.SetKeySignature(before->keySignature);
        attached.SetStartClef(before->endClef);
        attached.SetEndClef(before->endClef);
    }
    IScoreMidiLink::Tell(&IScoreMidiLink::MeasureAdded, attached);
    return attached;
}

void CMeasure::Detach()
{
    // Told first, while the measure can still be found in its place.
    IScoreMidiLink::Tell(&IScoreMidiLink::MeasureRemoving, *this);
    // Holds the measure until the function returns, so that the staff member can still be read
    // below. The measure is destroyed then, and the caller must not use it any more.
    const std::unique_ptr<CMeasure> self = bar->DetachMeasure(GetStaffIndex());
    staff->ChainDynamics();
}

// Clefs, keys and metre in force

void CMeasure::SetStartClef(CClefChunk* clef)
{
    if (clef == startClef)
        return;
    // The flag tells the two references apart, since the same clef is often both the start and the
    // end clef of a measure: false is the start, true the end.
    if (startClef != nullptr)
        startClef->RemoveMeasureRef(*this, false);
    startClef = clef;
    if (startClef != nullptr)
        startClef->AddMeasureRef(*this, false);
}

void CMeasure::SetEndClef(CClefChunk* clef)
{
    if (clef == endClef)
        return;
    if (endClef != nullptr)
        endClef->RemoveMeasureRef(*this, true);
    endClef = clef;
    if (endClef != nullptr)
        endClef->AddMeasureRef(*this, true);
}

// A clef at position 0 replaces the start clef, and a later one changes only the end. With G
// before, F at 0 and C further on, the measure starts with F and ends with C. The returned clef is
// the one to pass to the next measure. The last clef in the list wins, so the chunks must be in
// order of position.
CClefChunk* CMeasure::RecomputeClefs(CClefChunk* clefBefore)
{
    CClefChunk* first = clefBefore;
    CClefChunk* last = clefBefore;
    for (size_t i = 0; clefCount > 0 && i < chunks.size(); ++i) {
        if (chunks[i]->tag != tags::Clef)
            continue;
        last = static_cast<CClefChunk*>(chunks[i].get());
        if (last->GetPosition() == 0)
            first = last;
    }
    // Compared before SetStartClef overwrites the old value.
    const bool changes = first != startClef;
    SetStartClef(first);
    SetEndClef(last);
    if (changes)
        ContentsChanged();
    return last;
}

void CMeasure::SetKeySignature(std::shared_ptr<CKeySignatureChunk> signature)
{
    if (signature == keySignature)
        return;
    // The old signature signs off while this measure still holds it, since that may be the last
    // pointer to it.
    if (keySignature != nullptr)
        keySignature->RemoveMeasure(*this);
    keySignature = std::move(signature);
    if (keySignature != nullptr)
        keySignature->AddMeasure(*this);
    IScoreMidiLink::Tell(&IScoreMidiLink::KeyChanged, *this);
}

bool CMeasure::BeginsKeySignature() const { return keySignature != nullptr && keySignature->GetFirstMeasure() == this; }

CTimeSignatureChunk* CMeasure::GetTimeSignature() const { return bar->GetTimeSignature().get(); }

int32_t CMeasure::GetMeasureLength() const
{
    const CTimeSignatureChunk* signature = GetTimeSignature();
    return signature == nullptr ? WholeNote : signature->GetMeasureLength();
}

// Settings

int32_t CMeasure::GetParam(Param param) const { return params[param]; }

void CMeasure::SetParam(Param param, int32_t value)
{
    if (param == LineSpacing)
        value = std::clamp(value, 1, UINT16_MAX);
    else if (param == LineCount)
        value = std::clamp(value, 0, MostLines);
    else if (param == BottomLinePosition)
        value = std::clamp(value, 0, UINT16_MAX);
    // Compared after clamping and before storing: a spacing of 0 becomes 1, and is no change when
    // it was 1 already.
    const bool headsChange = param == LineSpacing && value != params[param];
    params[param] = value;
    if (headsChange && DependsOnPlaces()) // Signs may count from other notes then: see FindEventOfSign.
        ContentsChanged();
}

void CMeasure::SetStaffLineCount(int32_t count)
{
    const bool twoLines = count == 2;
    // Two lines are kept as three with the middle one hidden, so they stand as far apart as the
    // outer lines of three. Any other count clears the hidden lines.
    SetParam(LineCount, twoLines ? 3 : count);
    SetParam(HiddenLines, twoLines ? 0b010 : 0);
    // The middle of every staff lies at the same step.
    SetParam(BottomLinePosition, ReferenceStep + DefaultLineCount - GetLineCount());
}

int32_t CMeasure::GetVisibleLineCount() const
{
    int32_t count = 0;
    // A staff set to two lines has three here, one of them hidden, and so gives 2.
    for (int line = 0; line < GetLineCount(); ++line)
        count += IsLineHidden(line) ? 0 : 1;
    return count;
}

int CMeasure::GetTabStringPitch(int string) const
{
    // Only the clef at the start of the measure counts. Without a tablature clef, or for a string
    // that it does not list, the default tuning for the line count is used.
    const bool tuned = startClef != nullptr && startClef->GetKind() == CClefChunk::Tablature && string >= 0 &&
                       static_cast<size_t>(string) < startClef->GetStringPitches().size();
    return tuned ? startClef->GetStringPitches()[string] : CClefChunk::DefaultTabStringPitch(GetLineCount(), string);
}

void CMeasure::SetRepeatLast(bool on)
{
    repeatLast = on;
    ContentsChanged();
}

// Selection

void CMeasure::DeselectAll()
{
    for (const auto& chunk : chunks)
        chunk->Deselect();
    for (CLongChunk* piece : pieces)
        piece->Deselect();
    // The signature is shared, so this deselects it for the other measures in its key as well.
    if (keySignature != nullptr)
        keySignature->Deselect();
    DeselectMeasure();
}

void CMeasure::UnhighlightAll()
{
    for (const auto& chunk : chunks)
        chunk->ClearHighlight();
    for (CLongChunk* piece : pieces)
        piece->ClearHighlight();
    if (keySignature != nullptr)
        keySignature->Unhighlight();
    UnhighlightMeasure();
}

} // namespace vx
