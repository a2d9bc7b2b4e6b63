/*
 * Gives a dynamic sign on one staff of a braced pair a hidden copy on the other, and keeps the two
 * in step afterwards. No link between them is stored: each lookup finds the twin again by
 * comparing values within the same bar of the braced staves. So whoever changes a shared sign has
 * to find its twin first, while the values still agree. Single marks and spanners take parallel
 * paths, a spanner being recognised by the marker where it starts. Creating a twin goes by the
 * clefs and instruments of the staves, finding one only by the brace.
 */
#include "Score/Edits/SharedDynamics.h"

#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/SignsOffNotes.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <tuple>
#include <vector>

namespace vx {

namespace {

/// The measures of the bar that stand under one brace with this one, which is among them. Ossias do not count.
std::vector<CMeasure*> CollectBraced(const CMeasure& measure)
{
    std::vector<CMeasure*> braced;
    for (const auto& other : measure.GetSystem().GetMeasures()) {
        if (!other->GetStaff().IsOssia() && other->GetStaff().IsInGrandStaffWith(measure.GetStaff()))
            braced.push_back(other.get());
    }
    return braced;
}

int ProgramOf(const CMeasure& measure) { return measure.GetStaff().GetInstrumentEntry().program; }

// A measure without a start clef counts as one that has no bass clef.
bool HasBassClef(const CMeasure& measure)
{
    return measure.GetStartClef() != nullptr && IsBassClef(measure.GetStartClef()->GetKind());
}

/// Returns the nearest element of the same kind that the test accepts, in the same bar of another staff under the
/// brace.
template <class Chunk, class Test>
Chunk* FindChunkInLinkedStaves(const Chunk& model, Test accepts)
{
    // Distance counts both ways along the bar, since a twin may stand before or after the model.
    const auto distanceOf = [&](const CMeasureChunk& chunk) {
        return std::abs(chunk.GetPosition() - model.GetPosition());
    };
    const CStaff& ownStaff = *model.GetStaff();
    Chunk* nearest = nullptr;
    for (const auto& measure : model.GetMeasure()->GetSystem().GetMeasures()) {
        if (&measure->GetStaff() == &ownStaff || !measure->GetStaff().IsInGrandStaffWith(ownStaff))
            continue;
        for (const auto& chunk : measure->GetChunks()) {
            // The tag is compared first, because the cast to the type of the model relies on it.
            // With the model at 100 and candidates at 90 and 110, both are 10 away, and the strict
            // comparison keeps the one met first.
            if (chunk->tag == model.tag && accepts(static_cast<const Chunk&>(*chunk)) &&
                (nearest == nullptr || distanceOf(*chunk) < distanceOf(*nearest)))
                nearest = static_cast<Chunk*>(chunk.get());
        }
    }
    return nearest;
}

} // namespace

CMeasure* FindGrandStaffPartner(const CMeasure& measure)
{
    const std::vector<CMeasure*> braced = CollectBraced(measure);
    const auto own = std::find(braced.begin(), braced.end(), &measure);
    // The measure of an ossia is not in its own list, so it has no partner, and there are no
    // neighbours to look at.
    if (own == braced.end())
        return nullptr;
    // With three staves of which only the lowest has a bass clef, the lower two are a pair and the
    // top one stays alone. A measure with a bass clef can match by clef only the one before it,
    // and one without only the one after it, so partnership is mutual.
    const auto isPair = [&](const CMeasure& upper, const CMeasure& lower) {
        return (!HasBassClef(upper) && HasBassClef(lower)) ||
               (braced.size() == 2 && ProgramOf(upper) == ProgramOf(lower));
    };
    if (own != braced.begin() && isPair(**std::prev(own), measure))
        return *std::prev(own);
    const auto next = std::next(own);
    return next != braced.end() && isPair(measure, **next) ? *next : nullptr;
}

CMeasure* FindOtherHandOf(const CDynaSymbolChunk& mark)
{
    // A high mark needs its partner on a staff with a smaller index, a low one on a staff with a
    // greater index. Otherwise it stands on the outer side of the pair and concerns its own staff
    // alone.
    const bool standsHigh = mark.GetPitch() >= HeightAt(4);
    CMeasure* partner = FindGrandStaffPartner(*mark.GetMeasure());
    const bool standsBetween =
        partner != nullptr && standsHigh == (partner->GetStaff().GetIndex() < mark.GetStaff()->GetIndex());
    return standsBetween ? partner : nullptr;
}

void ShareDynamicWithPartner(CEditTransaction& transaction, const CDynaSymbolChunk& mark)
{
    CMeasure* partner = FindOtherHandOf(mark);
    if (partner == nullptr)
        return;
    CDynaSymbolChunk& twin = InsertDynamic(transaction, *partner, mark.GetKind(), mark.GetPosition());
    // Pitch and volume must equal those of the mark, or FindLinkedDynamic would not recognise the
    // twin later.
    twin.SetPitchWithUndo(transaction, mark.GetPitch());
    twin.SetVolumeWithUndo(transaction, mark.GetVolume());
    if (!mark.GetName().IsEmpty()) // such as "rf", which the other hand shows when it has a part of its own
        twin.SetNameWithUndo(transaction, mark.GetName());
    twin.SetHiddenWithUndo(transaction, true);
}

// Unlike a mark, a spanner is shared whatever its height. It needs both of its markers, though, as
// the twin is built from their places.
void ShareSpannerWithPartner(CEditTransaction& transaction, const CRelativeDynamicChunkData& hairpinOrWord)
{
    const CLongChunkEnd* start = hairpinOrWord.GetStartMarker();
    const CLongChunkEnd* end = hairpinOrWord.GetEndMarker();
    CMeasure* partner = start != nullptr && end != nullptr ? FindGrandStaffPartner(*start->GetMeasure()) : nullptr;
    if (partner == nullptr)
        return;
    CLongChunkData& twin = *CLongChunkData::CreateWithUndo(
        transaction, hairpinOrWord.tag, hairpinOrWord.GetKind(), {partner, start->GetPosition()},
        {partner->GetStaff().GetMeasure(end->GetMeasure()->GetIndex()), end->GetPosition()});
    twin.CopyAttributesWithUndo(transaction, hairpinOrWord);
    twin.HideWithUndo(transaction, true);
}

bool StandTogether(const CDynaSymbolChunk& mark, const CDynaSymbolChunk& twin)
{
    constexpr int32_t MostRounding = MeasureWidth / 256; // when both have moved with their notes, each in its staff
    return std::abs(mark.GetPosition() - twin.GetPosition()) <= MostRounding;
}

/// A hidden mark may have gone another way than the shown one, with the notes of its own staff. An sf has the loudness
/// that each hand has before it.
CDynaSymbolChunk* FindLinkedDynamic(const CDynaSymbolChunk& mark)
{
    // Two marks that are both shown or both hidden must stand together to match. If just one is
    // hidden, any distance within the bar will do, and the nearest wins.
    return FindChunkInLinkedStaves(mark, [&](const CDynaSymbolChunk& other) {
        return (StandTogether(mark, other) || mark.IsHidden() != other.IsHidden()) &&
               other.GetKind() == mark.GetKind() && other.GetPitch() == mark.GetPitch() &&
               (other.GetVolume() == mark.GetVolume() || mark.IsSforzato());
    });
}

CRelativeDynamicChunkData* FindLinkedSpanner(const CRelativeDynamicChunkData& hairpinOrWord)
{
    // These five values identify a spanner. Whether it is hidden is left out, since twins usually
    // differ in that.
    const auto valuesOf = [](const CRelativeDynamicChunkData& spanner) {
        return std::tuple(spanner.GetKind(), spanner.GetBasePitch(), spanner.GetVoice(), spanner.GetBeginPermill(),
                          spanner.GetEndPermill());
    };
    const CLongChunkEnd* start = hairpinOrWord.GetStartMarker();
    if (start == nullptr || start->GetMeasure() == nullptr) // which is on its way to another one
        return nullptr;
    // Only the starts are compared, so the twin is found even if its end has a different place. A
    // marker whose data is no such spanner is refused here, which makes the static cast below
    // valid.
    const CLongChunkEnd* found = FindChunkInLinkedStaves(*start, [&](const auto& marker) {
        const auto* other = dynamic_cast<const CRelativeDynamicChunkData*>(marker.GetData());
        return other != nullptr && valuesOf(*other) == valuesOf(hairpinOrWord);
    });
    return found == nullptr ? nullptr : static_cast<CRelativeDynamicChunkData*>(found->GetData());
}

// Anything that is shown itself gives null, and so does a hidden sign whose twin is hidden too.
const CMeasureChunk* FindShownTwin(const CMeasureChunk& markOrEnd)
{
    if (markOrEnd.tag == tags::Dynamic && markOrEnd.IsHidden()) {
        const CDynaSymbolChunk* twin = FindLinkedDynamic(static_cast<const CDynaSymbolChunk&>(markOrEnd));
        return twin != nullptr && !twin->IsHidden() ? twin : nullptr;
    }
    if (!markOrEnd.IsLongChunkEnd())
        return nullptr;
    const auto& end = static_cast<const CLongChunkEnd&>(markOrEnd);
    const auto* line = dynamic_cast<const CRelativeDynamicChunkData*>(end.GetData());
    if (line == nullptr || !line->IsHidden())
        return nullptr;
    const CRelativeDynamicChunkData* twin = FindLinkedSpanner(*line);
    if (twin == nullptr || twin->IsHidden())
        return nullptr;
    // The same end of the twin is returned, so that a caller who asks about the right end does not
    // get the left one.
    return end.IsStartMarker() ? twin->GetStartMarker() : twin->GetEndMarker();
}

// Make this before the edit: the lookups compare position, pitch and other values that the edit
// may change. The sign must stand in a measure. If the score does not share dynamics, both twins
// stay null and the other methods do nothing.
HiddenTwin::HiddenTwin(const CChunk& markOrPiece)
{
    const auto* piece = dynamic_cast<const CLongChunk*>(&markOrPiece);
    spanner = piece == nullptr ? nullptr : dynamic_cast<CRelativeDynamicChunkData*>(&piece->GetData());
    mark = dynamic_cast<CDynaSymbolChunk*>(const_cast<CChunk*>(&markOrPiece));
    if (mark != nullptr && SharesDynamics(mark->GetMeasure()->GetScore()))
        twinOfMark = FindLinkedDynamic(*mark);
    if (spanner != nullptr && SharesDynamics(piece->GetMeasure()->GetScore()))
        twinOfSpanner = FindLinkedSpanner(*spanner);
    // The lookup also accepts two marks that are both shown and stand together. They are
    // independent here, so moving or deleting one must leave the other alone.
    if (twinOfMark != nullptr && twinOfMark->IsHidden() == mark->IsHidden())
        twinOfMark = nullptr;
    if (twinOfSpanner != nullptr && twinOfSpanner->IsHidden() == spanner->IsHidden())
        twinOfSpanner = nullptr;
}

void HiddenTwin::Follow(CEditTransaction& transaction) const
{
    // Reads the place that the sign has now, after the edit. If it went from bar 3 to bar 4, the
    // twin goes to bar 4 of its own staff. Nothing is moved when bar and position agree already.
    const auto place = [&](const CMeasureChunk& own, CMeasureChunk& other) {
        CMeasure& target = *other.GetStaff()->GetMeasure(own.GetMeasure()->GetIndex());
        if (&target != other.GetMeasure() || own.GetPosition() != other.GetPosition())
            other.MoveToMeasure(transaction, target, own.GetPosition());
    };
    if (twinOfMark != nullptr) {
        place(*mark, *twinOfMark);
        twinOfMark->SetPitchWithUndo(transaction, mark->GetPitch());
    }
    if (twinOfSpanner != nullptr) {
        place(*spanner->GetStartMarker(), *twinOfSpanner->GetStartMarker());
        place(*spanner->GetEndMarker(), *twinOfSpanner->GetEndMarker());
        // The base pitch is among the values that FindLinkedSpanner compares, so without this the
        // pair would come apart at the next lookup.
        twinOfSpanner->ChangeBasePitch(transaction, spanner->GetBasePitch());
    }
}

// Deletes the counterpart, not the sign that this was made from. For a hidden sign, that is the
// shown one.
void HiddenTwin::Delete(CEditTransaction& transaction) const
{
    if (twinOfMark != nullptr)
        twinOfMark->DeleteWithUndo(transaction);
    if (twinOfSpanner != nullptr)
        twinOfSpanner->DeleteWithUndo(transaction);
}

void HiddenTwin::Show(CEditTransaction& transaction) const
{
    if (twinOfMark != nullptr)
        ShowAmongOthers(transaction, *twinOfMark);
    if (twinOfSpanner != nullptr)
        ShowAmongOthers(transaction, *twinOfSpanner);
}

// Call it while the measure is still in its bar, since the twins are looked up from there.
void HandOverSharedDynamics(CEditTransaction& transaction, const CMeasure& going)
{
    for (const auto& chunk : going.GetChunks()) {
        if (chunk->tag == tags::Dynamic && !chunk->IsHidden())
            HiddenTwin(*chunk).Show(transaction);
    }
    for (const CLongChunk* piece : going.GetPieces()) {
        const RecordTag kind = piece->GetData().tag;
        // A spanner is handed over only by the measure that holds its first piece, so one with
        // several pieces is handled once.
        if ((kind == tags::Hairpin || kind == tags::Crescendo) && piece->IsFirstPiece() && !piece->IsHidden())
            HiddenTwin(*piece).Show(transaction);
    }
}

// The setting says the opposite: when it is on, each staff keeps its own dynamics.
bool SharesDynamics(const CScore& score) { return !score.GetDocument().GetPageBool(setting::SeparateDynamics); }

// Unlike HiddenTwin, this also returns a twin that is shown or hidden just as the sign itself is.
CScoreObject* FindSharedTwin(const CScore& score, const CChunk& markOrPiece)
{
    if (!SharesDynamics(score))
        return nullptr;
    if (const auto* mark = dynamic_cast<const CDynaSymbolChunk*>(&markOrPiece))
        return FindLinkedDynamic(*mark);
    const auto* piece = dynamic_cast<const CLongChunk*>(&markOrPiece);
    const auto* spanner =
        piece == nullptr ? nullptr : dynamic_cast<const CRelativeDynamicChunkData*>(&piece->GetData());
    return spanner == nullptr ? nullptr : FindLinkedSpanner(*spanner);
}

void DeleteSharedTwin(CEditTransaction& transaction, const CScore& score, const CChunk& markOrPiece)
{
    CScoreObject* twin = FindSharedTwin(score, markOrPiece);
    // A mark is a chunk, but the data of a spanner is not, so each needs its own cast. Without a
    // twin both casts give null and nothing is deleted.
    if (auto* mark = dynamic_cast<CChunk*>(twin))
        mark->DeleteWithUndo(transaction);
    else if (auto* spanner = dynamic_cast<CLongChunkData*>(twin))
        spanner->DeleteWithUndo(transaction);
}

} // namespace vx
