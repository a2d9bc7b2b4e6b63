// How the bars and staves of a part are stored, loaded and marked for a copy.

#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

void CSystemManager::SetMarked(bool on)
{
    for (const auto& bar : bars)
        bar->SetMarked(on);
    for (const auto& staff : staves)
        staff->SetMarked(on);
}

// The |= on bools evaluates its right side each time, so bars and staves are all updated even
// after one has answered true. With || the rest would be skipped.
bool CSystemManager::UpdateMarked()
{
    bool marked = false;
    for (const auto& bar : bars)
        marked |= bar->UpdateMarked();
    for (const auto& staff : staves)
        marked |= staff->UpdateMarked();
    return marked;
}

void CSystemManager::ResolveLinks(LoadedObjects& loaded, const std::vector<int32_t>& staffIds,
                                  const std::vector<int32_t>& barIds)
{
    // An id is required before it is taken. One that yields no staff is left out, so the list
    // holds no null pointers.
    for (const int32_t id : staffIds) {
        loaded.Require(id, tags::Staff);
        if (auto staff = loaded.Take<CStaff>(id, part))
            staves.push_back(std::move(staff));
    }
    for (const int32_t id : barIds) {
        loaded.Require(id, tags::Bar);
        if (auto bar = loaded.Take<CSystem>(id, part))
            bars.push_back(std::move(bar));
    }
    PlaceStaves();
    PlaceBars();
    // Each staff needs a measure in each bar: 3 staves and 40 bars ask for 120. After this return
    // no measure counts are set and no barlines joined; past it, bars.back() has a bar to return.
    if (staves.empty() || bars.empty() || !loaded.AffordMeasures(staves.size() * bars.size())) {
        loaded.SetDamaged();
        return;
    }
    // It is written after the last elements of the part, whose absence would go unnoticed otherwise.
    if (const int32_t lastBarline = bars.back()->GetEndBarlineLink(); lastBarline != 0)
        loaded.Require(lastBarline, tags::Barline);
    for (const auto& staff : staves)
        staff->SetMeasureCount(bars.size());
    JoinBarlines(loaded);
}

void CSystemManager::JoinBarlines(LoadedObjects& loaded)
{
    // Each barline once, in the order of the bars, whatever their records say of it.
    const auto take = [&](int32_t id) {
        auto barline = loaded.Share<CBarlineChunk>(id);
        const bool isFree = barline != nullptr && barline->GetPart() == nullptr;
        return isFree ? barline : nullptr;
    };
    // Neighbouring bars share one barline object. There is one turn more than there are bars: with
    // 3 bars, i runs from 0 to 3, where the first turn sets only a start barline and the last only
    // an end barline.
    for (int i = 0; i <= GetSystemCount(); ++i) {
        CSystem* previous = GetSystem(i - 1);
        CSystem* next = GetSystem(i);
        std::shared_ptr<CBarlineChunk> barline;
        if (previous != nullptr)
            barline = take(previous->GetEndBarlineLink());
        // The end link of the bar before wins; the start link of the next bar counts only when
        // that gives no free barline.
        if (barline == nullptr && next != nullptr)
            barline = take(next->GetStartBarlineLink());
        // CollectInto and WriteBars dereference the barlines without a check, so a place with no
        // usable link gets a new one.
        if (barline == nullptr)
            barline = std::make_shared<CBarlineChunk>(NextObjectId());
        if (previous != nullptr)
            previous->SetEndBarline(barline);
        if (next != nullptr)
            next->SetStartBarline(barline);
    }
}

void CSystemManager::CollectInto(ScoreObjectList& list)
{
    for (const auto& bar : bars) {
        bar->CollectInto(list);
        bar->GetEndBarline()->CollectInto(list);
    }
    for (const auto& staff : staves)
        staff->CollectInto(list);
    // The start barline of the first bar is the end of no other, so the loop over the bars has not
    // collected it.
    if (!bars.empty())
        bars.front()->GetStartBarline()->CollectInto(list);
}

void CSystemManager::WriteStaffIds(CEnfOutStream& stream) const
{
    stream.WriteCount(staves.size());
    for (const auto& staff : staves)
        stream.Write<int32_t>(staff->GetId());
}

void CSystemManager::WriteBarIds(CEnfOutStream& stream) const
{
    stream.WriteCount(bars.size());
    for (const auto& bar : bars)
        stream.Write<int32_t>(bar->GetId());
}

void CSystemManager::WriteStaves(CEnfOutStream& stream, bool markedOnly) const
{
    for (const auto& staff : staves)
        staff->Write(stream, markedOnly);
}

// The start barline of a later bar is the end barline of the one before and is already written by
// then, so 3 bars give 4 barlines.
void CSystemManager::WriteBars(CEnfOutStream& stream, bool markedOnly) const
{
    if (!bars.empty())
        bars.front()->GetStartBarline()->Write(stream, markedOnly);
    for (const auto& bar : bars) {
        bar->Write(stream, markedOnly);
        bar->GetEndBarline()->Write(stream, markedOnly);
    }
}

} // namespace vx
