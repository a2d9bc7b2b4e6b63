// Undoable edits that go along the measures of a staff.

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Edits/MeasureStructureEdits.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

std::vector<CMeasure*> MeasuresInRange(const CStaff& staff, int firstBar, int lastBar)
{
    // Bars before the first are skipped and the walk ends at the first missing one, so callers may
    // pass a range that is too wide: -2 to 9 on a staff of four bars gives bars 0 to 3. If lastBar
    // is smaller than firstBar, the result is empty.
    std::vector<CMeasure*> found;
    for (int bar = std::max(firstBar, 0); bar <= lastBar && staff.GetMeasure(bar) != nullptr; ++bar)
        found.push_back(staff.GetMeasure(bar));
    return found;
}

} // namespace

// Sizes and visibility

void CStaff::SetMeasureSizes(CEditTransaction& transaction, int32_t above, int32_t below, int32_t staffSpace)
{
    for (CMeasure* measure : measures)
        measure->SetSpacingWithUndo(transaction, above, below, staffSpace);
}

void CStaff::SetLineSpacingRange(CEditTransaction& transaction, int32_t staffSpace, int firstBar, int lastBar)
{
    for (CMeasure* measure : MeasuresInRange(*this, firstBar, lastBar))
        measure->SetParamWithUndo(transaction, CMeasure::LineSpacing, staffSpace);
}

void CStaff::SetLineLayoutRange(CEditTransaction& transaction, int firstBar, int lastBar, int32_t lineCount,
                                int32_t bottomLine, uint32_t hiddenLines)
{
    for (CMeasure* measure : MeasuresInRange(*this, firstBar, lastBar)) {
        measure->SetParamWithUndo(transaction, CMeasure::LineCount, lineCount);
        measure->SetParamWithUndo(transaction, CMeasure::BottomLinePosition, bottomLine);
        // Parameters are signed, so the bits of the hidden lines are passed on as an int32_t.
        measure->SetParamWithUndo(transaction, CMeasure::HiddenLines, static_cast<int32_t>(hiddenLines));
    }
}

void CStaff::SetAllMeasuresVisibleWithUndo(CEditTransaction& transaction, bool on)
{
    for (CMeasure* measure : measures) {
        // Measures that are already as wanted get no operation, which keeps needless steps out of
        // the transaction.
        if (measure->IsVisible() != on)
            measure->SetVisibleWithUndo(transaction, on);
    }
}

void CStaff::ShowMeasuresWithUndo(CEditTransaction& transaction, int firstBar, int lastBar, bool withRests)
{
    for (CMeasure* measure : MeasuresInRange(*this, firstBar, lastBar)) {
        if (measure->IsVisible())
            continue;
        // What the top staff shows for the whole system is noted before this measure appears,
        // because this staff may then be the top one itself. GiveToNewTop comes last, when the
        // measure is visible and has its rest.
        const SignsOfTopStaff shared(measure->GetSystem());
        measure->SetVisibleWithUndo(transaction, true);
        // A rest is put only into a measure without events, and not into one that repeats the
        // last, where it would contradict the repeat.
        if (withRests && measure->CountVerticalEvents() == 0 && !measure->RepeatsLast())
            measure->InsertWholeRest(transaction);
        shared.GiveToNewTop(transaction);
    }
}

// Clefs and keys

void CStaff::RemoveRedundantClefs(CEditTransaction& transaction)
{
    for (CMeasure* measure : measures)
        measure->RemoveRedundantClefs(transaction);
}

void CStaff::RemoveRedundantKeySignatures(CEditTransaction& transaction)
{
    for (const CMeasure* measure : measures) {
        CKeySignatureChunk* own = measure->BeginsKeySignature() ? measure->GetKeySignature().get() : nullptr;
        if (own == nullptr)
            continue;
        // Without an earlier signature the key counts as 0, so a first signature of 0 is redundant
        // too. Of the values 0, 2, 2 and 0 the first 0 and the second 2 go. The last 0 stays, as
        // it ends the key of 2.
        const int before = own->GetPrevious() == nullptr ? 0 : own->GetPrevious()->GetKeyValue();
        if (own->GetKeyValue() == before)
            own->DeleteWithUndo(transaction);
    }
}

void CStaff::ResetClefs(CEditTransaction& transaction)
{
    // The first visible measure decides, since clefs of hidden measures before it are not seen.
    const CMeasure* firstVisible = GetFirstVisibleMeasure();
    CClefChunk* kept = firstVisible == nullptr ? nullptr : firstVisible->GetStartClef();
    // The kept clef is spared by its address. Others of the same kind go as well, including one at
    // the start of the staff, before the kept one moves there.
    for (CMeasure* measure : measures)
        measure->DeleteChunksIf(transaction,
                                [&](const CMeasureChunk& chunk) { return chunk.tag == tags::Clef && &chunk != kept; });
    if (kept != nullptr)
        kept->MoveToMeasure(transaction, *measures.front(), 0); // The clef of a tablature holds its tuning.
    else
        CClefChunk::Insert(transaction, *measures.front(), 0, CClefChunk::Treble);
}

void CStaff::ResetKeySignatures(CEditTransaction& transaction)
{
    const CMeasure* firstVisible = GetFirstVisibleMeasure();
    // The model may be deleted in the loop below. Its value is therefore given to the first
    // measure beforehand, and the model is not used again. Without a visible measure or a
    // signature the key becomes 0.
    const CKeySignatureChunk* model = firstVisible == nullptr ? nullptr : firstVisible->GetKeySignature().get();
    measures.front()->SetKeySignatureWithUndo(transaction, model == nullptr ? 0 : model->GetKeyValue(), false);
    for (const CMeasure* measure : measures) {
        if (measure != measures.front() && measure->BeginsKeySignature())
            measure->GetKeySignature()->DeleteWithUndo(transaction);
    }
}

// The start of the staff

void CStaff::FixStartOfStaff(CEditTransaction& transaction)
{
    CMeasure& first = *measures.front();
    // Read once, before the loop. A signature that an earlier pass has copied to the first measure
    // therefore does not keep a later one from being copied too.
    const bool hadKey = first.GetKeySignature() != nullptr;
    // The test looks at the measure before, so the walk includes the first visible measure. With 0
    // and 1 hidden and 2 visible, it handles 1 and 2. If the first measure is visible, nothing
    // happens.
    for (size_t i = 1; i < measures.size() && !measures[i - 1]->IsVisible(); ++i) {
        CMeasure& measure = *measures[i];
        // A clef at the start of a measure moves only if the measure before has no end clef.
        if (CClefChunk* clef = measures[i - 1]->GetEndClef() == nullptr ? measure.FindClefAtStart() : nullptr)
            clef->ChangeMeasure(transaction, first);
        if (!hadKey && measure.BeginsKeySignature()) {
            measure.GetKeySignature()->CopyToMeasure(transaction, first);
            measure.GetKeySignature()->DeleteWithUndo(transaction);
        }
    }
}

void CStaff::FillLeadingHiddenMeasures(CEditTransaction& transaction)
{
    const CMeasure* model = GetFirstVisibleMeasure();
    // Bars before the first visible one take its spacing. If that is bar 2, bars 0 and 1 change.
    // Nothing happens if it is bar 0 or if every measure is hidden.
    for (int bar = 0; model != nullptr && bar < model->GetIndex(); ++bar) {
        measures[bar]->SetSpacingWithUndo(transaction, model->GetParam(CMeasure::SpaceAbove),
                                          model->GetParam(CMeasure::SpaceBelow),
                                          model->GetParam(CMeasure::LineSpacing));
    }
}

// Spanners

bool CStaff::CleanUpOssia(CEditTransaction& transaction)
{
    // The result tells whether the staff still has a purpose: a normal staff always has one, an
    // ossia only if a piece of an ossia spanner lies in some measure.
    if (!IsOssia())
        return true;
    bool hasOssia = false;
    for (CMeasure* measure : measures) {
        // The spanner decides and the measures follow. A measure under it is shown, while a
        // visible one outside loses its contents and is hidden.
        const bool isInOssia = measure->FindPiece(tags::Ossia) != nullptr;
        hasOssia |= isInOssia;
        if (isInOssia && !measure->IsVisible())
            measure->SetVisibleWithUndo(transaction, true);
        else if (!isInOssia && measure->IsVisible())
            measure->ClearAndHideWithUndo(transaction);
    }
    return hasOssia;
}

void CStaff::FixEdgeSpanners(CEditTransaction& transaction)
{
    // Both walks include the first measure with events that they meet, then stop. If only bars 2
    // to 5 of eight have events, the markers of bars 0 to 2 are fixed as leading ones and those of
    // 7, 6 and 5 as trailing ones. A staff without events is walked through fully in both
    // directions.
    for (CMeasure* measure : measures) {
        FixLeadingMarkers(transaction, *measure);
        if (measure->CountVerticalEvents() > 0)
            break;
    }
    for (auto measure = measures.rbegin(); measure != measures.rend(); ++measure) {
        FixTrailingMarkers(transaction, **measure);
        if ((*measure)->CountVerticalEvents() > 0)
            break;
    }
}

} // namespace vx
