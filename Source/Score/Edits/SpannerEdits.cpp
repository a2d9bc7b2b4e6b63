// Undoable edits that all spanners share, and the moves of their markers.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/SpannerOperations.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

// Making them

CLongChunkData* CLongChunkData::CreateWithUndo(CEditTransaction& transaction, CStaff& staff, RecordTag tag,
                                               int32_t kind)
{
    // The new spanner is taken from the end of the staff's list, so the operation has to append it
    // there. If it fails, the caller gets a null pointer.
    const bool made = transaction.Run<COpLongChunkCreate>(staff, tag, transaction.NextObjectId(), kind);
    return made ? staff.GetSpanners().back().get() : nullptr;
}

CLongChunkData* CLongChunkData::CreateWithUndo(CEditTransaction& transaction, RecordTag tag, int32_t kind,
                                               MeasurePosition start, MeasurePosition end)
{
    // The spanner is stored in the staff of the start's measure, also when the end is given in
    // another measure.
    CLongChunkData* spanner = CreateWithUndo(transaction, start.measure->GetStaff(), tag, kind);
    if (spanner != nullptr) {
        spanner->CreateMarkerWithUndo(transaction, StartMarkerTag(tag), start);
        spanner->CreateMarkerWithUndo(transaction, EndMarkerTag(tag), end);
    }
    return spanner;
}

CLongChunkEnd* CLongChunkData::CreateMarkerWithUndo(CEditTransaction& transaction, RecordTag markerTag,
                                                    MeasurePosition place)
{
    // The id is drawn before the operation runs, because the new marker is found by it afterwards.
    const int32_t markerId = transaction.NextObjectId();
    transaction.Run<COpLongChunkEndCreate>(*this, *place.measure, markerTag, markerId, place.position);
    return static_cast<CLongChunkEnd*>(place.measure->FindChunkById(markerId));
}

bool CLongChunkData::AssociateWithUndo(CEditTransaction& transaction, CChunk& stemOrNote)
{
    const auto* stem = dynamic_cast<const CDurationChunk*>(&stemOrNote);
    // A stem leaves its former beam before it joins this one, so that it never belongs to two.
    // Other spanners have no such rule here.
    if (tag == tags::Beam && stem != nullptr && stem->HasBeam() && stem->GetBeam() != this)
        stem->GetBeam()->DeassociateWithUndo(transaction, stemOrNote);
    const bool isJoined = transaction.Run<COpLongChunkAssociate>(*this, stemOrNote);
    if (JoinsNeighbours()) // During a ScoreUpdates::Pause others may come between them before anybody looks.
        NoticeStretching();
    return isJoined;
}

bool CLongChunkData::DeassociateWithUndo(CEditTransaction& transaction, CChunk& stemOrNote)
{
    return transaction.Run<COpLongChunkAssociate>(*this, stemOrNote, false);
}

// Brings a spanner back in line with its anchors. One without placed anchors is left alone. If the
// anchors have come to lie on several staves it is deleted, and if all of them have gone to
// another staff it follows them.
void CLongChunkData::RecreateWithUndo(CEditTransaction& transaction)
{
    const ScoreObjectList anchors = GetPlacedAnchors();
    if (anchors.empty())
        return;
    const CStaff& home = MeasureOfAnchor(anchors.front())->GetStaff();
    const auto isAtHome = [&](const CScoreObject* anchor) { return &MeasureOfAnchor(anchor)->GetStaff() == &home; };
    if (!std::all_of(anchors.begin(), anchors.end(), isAtHome))
        DeleteWithUndo(transaction);
    else if (&home != staff)
        transaction.Run<COpLongChunkChangeStaff>(*this, home);
}

// Deleting them

static TextId NameOfDeletion(const CLongChunkData& spanner)
{
    constexpr int32_t AnyKind = -1;
    // The first match wins, so the rows for a certain kind must stand before the AnyKind row of
    // the same tag. A crescendo of kind Crescendo finds its own name, and whatever other kind has
    // that tag falls through to DeleteDecrescendo. Tags without a row get the general name at the
    // end.
    static constexpr struct
    {
        RecordTag tag;
        int32_t kind;
        TextId name;
    } Deletions[] = {
        {tags::Accelerando, CAccelerandoChunkData::Accelerando, undo::DeleteAccelerando},
        {tags::Accelerando, CAccelerandoChunkData::Ritenuto, undo::DeleteRitenuto},
        {tags::Accelerando, AnyKind, undo::DeleteDecelerando},
        {tags::Crescendo, CRelativeDynamicChunkData::Crescendo, undo::DeleteCrescendo},
        {tags::Crescendo, AnyKind, undo::DeleteDecrescendo},
        {tags::Hairpin, CRelativeDynamicChunkData::Crescendo, undo::DeleteCrescendo},
        {tags::Hairpin, AnyKind, undo::DeleteDecrescendo},
        {tags::OctaveLine, CAll8ChunkData::OctaveUp, undo::DeleteOctaveUp},
        {tags::OctaveLine, AnyKind, undo::DeleteOctaveDown},
        {tags::Glissando, AnyKind, undo::DeleteGlissando},
        {tags::Ossia, AnyKind, undo::DeleteOssia},
        {tags::PedalLine, AnyKind, undo::DeletePedal},
        {tags::Slur, AnyKind, undo::DeleteLegato},
        {tags::Tie, AnyKind, undo::DeleteTie},
        {tags::Tremolo, AnyKind, undo::DeleteTremolo},
        {tags::Trill, AnyKind, undo::DeleteTrill},
        {tags::Tuplet, AnyKind, undo::DeleteTuplet},
    };
    for (const auto& deletion : Deletions) {
        if (deletion.tag == spanner.tag && (deletion.kind == AnyKind || deletion.kind == spanner.GetKind()))
            return deletion.name;
    }
    return undo::DeleteSymbol;
}

bool CLongChunkEnd::DeleteWithUndo(CEditTransaction& transaction)
{
    // A marker cannot go alone: deleting one deletes its whole spanner, including the marker at
    // the other end. Only a marker that has no spanner is removed like an ordinary chunk.
    return data == nullptr ? CMeasureChunk::DeleteWithUndo(transaction) : data->DeleteWithUndo(transaction);
}

bool CLongChunkData::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, NameOfDeletion(*this));
    // The anchors are listed before the spanner goes, since they are still needed afterwards.
    const ScoreObjectList anchors = GetAnchors();
    if (!transaction.Run<COpLongChunkDel>(*this))
        return false;
    for (CScoreObject* anchor : anchors) {
        // Markers exist only for their spanner and go with it. Stems and notes are anchors too,
        // but stay.
        if (const auto* marker = dynamic_cast<CLongChunkEnd*>(anchor))
            transaction.Run<COpMeasureChunkDel>(*marker);
    }
    return true;
}

// Pasting them

namespace {

struct PastedMarker
{
    const CLongChunkEnd* source;
    MeasurePosition place;
};

/// The ends of a spanner's copy. A kind has only one of the two.
struct PastedAnchors
{
    std::vector<PastedMarker> markers;
    std::vector<CChunk*> chunks;
};

PastedAnchors FindPastedAnchors(const CLongChunkData& spanner, const CPasteAssociationsMap& pasted)
{
    PastedAnchors found;
    for (const CScoreObject* anchor : spanner.GetAnchors()) {
        // Markers are looked up by place, as they have no copy yet, and notes or stems by their
        // id. Anchors that were not pasted are simply missing from the result, which CopyToStaff
        // notices by their number. The order of the anchors is kept.
        if (const auto* marker = dynamic_cast<const CLongChunkEnd*>(anchor)) {
            if (const auto place = pasted.FindPastedPlace(*marker->GetMeasure(), marker->GetPosition()))
                found.markers.push_back({marker, *place});
        }
        else if (auto* chunk = pasted.Find<CChunk>(IdOf(anchor))) {
            found.chunks.push_back(chunk);
        }
    }
    return found;
}

/// A new marker stands behind all elements at its position, but their order decides which of them the spanner covers:
/// those that followed the source go behind it again.
void RestoreOrderBehind(CEditTransaction& transaction, const CLongChunkEnd& source, const CPasteAssociationsMap& pasted)
{
    const CMeasureChunk* next = &source;
    while ((next = source.GetMeasure()->FindNextChunkByTag(next, 0)) && next->GetPosition() == source.GetPosition()) {
        // The copy is moved to the place where it already stands: this changes nothing but the
        // order at that position, where it now comes behind the new marker. Going through them in
        // the order of the source keeps the order among the copies as well.
        if (auto* copy = pasted.Find<CMeasureChunk>(next->GetId()))
            copy->MoveToMeasure(transaction, *copy->GetMeasure(), copy->GetPosition());
    }
}

} // namespace

/// Whether the voices under a copied line have become the same ones in all its bars. Otherwise it would count for
/// others, and the copied notes are written as they sound.
static bool KeepsItsVoices(const CLongChunkData& line, const CPasteAssociationsMap& pasted)
{
    const CMeasure& first = *line.GetStartMarker()->GetMeasure();
    // This is the bar behind the last one, so the last one is still compared. At the end of the
    // score it is null, and the loop runs until there are no more measures.
    const CMeasure* end = line.GetEndMarker()->GetMeasure()->GetNextSystemMeasure();
    for (const CMeasure* measure = first.GetNextSystemMeasure(); measure != nullptr && measure != end;
         measure = measure->GetNextSystemMeasure()) {
        if (pasted.FindPastedVoices(*measure, line.GetVoice()) != pasted.FindPastedVoices(first, line.GetVoice()))
            return false;
    }
    return true;
}

// Makes the copy in stages: it first checks that voices and anchors have been pasted, then creates
// the spanner with its anchors, and only when that has proved valid copies its attributes and
// registers it. Returns null if there is nothing to copy or the copy cannot exist on the target.
CLongChunkData* CLongChunkData::CopyToStaff(CEditTransaction& transaction, CStaff& target,
                                            CPasteAssociationsMap& pasted) const
{
    const bool changesNotes = tag == tags::Tuplet || tag == tags::OctaveLine;
    // A voice may have become another one in the paste. Spanners that hang on notes have no start
    // marker, and keep the number of their own voice.
    const std::vector<int> voices = startMarker == nullptr
                                        ? std::vector{GetVoice()}
                                        : pasted.FindPastedVoices(*startMarker->GetMeasure(), GetVoice());
    if (changesNotes && voices.empty()) // Its rests have stayed out, and it would shorten the notes that are there.
        return nullptr;
    if (tag == tags::OctaveLine && IsComplete() && !KeepsItsVoices(*this, pasted))
        return nullptr;
    PastedAnchors anchors = FindPastedAnchors(*this, pasted);
    // Both ends are needed. If only the beginning of a line was copied, for instance, it gets no
    // copy.
    if (anchors.markers.size() + anchors.chunks.size() < 2)
        return nullptr;
    if (!anchors.markers.empty()) {
        const MeasurePosition start = anchors.markers.front().place;
        MeasurePosition& end = anchors.markers.back().place;
        // Within one measure the end may have landed before the start. It then goes to the right
        // edge: with the start at 500 and the end at 200, the end becomes MeasureWidth. Because
        // this is a reference, the marker is created at the corrected place.
        if (end.measure == start.measure && end.position < start.position)
            end.position = MeasureWidth;
    }

    // Two tied fret numbers of the same pitch may have landed on different strings. This is
    // settled before the tie is made and its validity is checked.
    if (tag == tags::Tie && anchors.chunks.size() == 2) {
        const auto* number = dynamic_cast<const CTabulatureNoteChunk*>(anchors.chunks[0]);
        auto* next = dynamic_cast<CTabulatureNoteChunk*>(anchors.chunks[1]);
        if (number != nullptr && next != nullptr && number->GetMidiKey() == next->GetMidiKey())
            number->StayOnString(transaction, *next);
    }
    CLongChunkData* copy = CreateWithUndo(transaction, target, tag, GetKind());
    std::vector<CLongChunkEnd*> markers;
    for (const PastedMarker& marker : anchors.markers)
        markers.push_back(copy->CreateMarkerWithUndo(transaction, marker.source->tag, marker.place));
    for (CChunk* chunk : anchors.chunks)
        copy->AssociateWithUndo(transaction, *chunk);
    // This has to wait until all anchors are attached. Nothing has been added to the associations
    // so far, so none of them can point to a copy that is deleted here.
    if (!copy->IsComplete() || !copy->IsValid()) { // The target turned its notes into frets, for instance.
        copy->DeleteWithUndo(transaction);
        return nullptr;
    }
    // The new markers were made in the order of the pasted ones, so the same index gives a marker
    // and its source.
    for (size_t i = 0; i < markers.size(); ++i) {
        pasted.AddAssociation(anchors.markers[i].source->GetId(), *markers[i]);
        RestoreOrderBehind(transaction, *anchors.markers[i].source, pasted);
    }
    // This also copies the source's voice, so the voice that it has become in the paste is set
    // only afterwards.
    copy->CopyAttributesWithUndo(transaction, *this);
    // A line over all voices may concern others where it goes, but what changes notes is for the copied ones alone.
    if (startMarker != nullptr && (changesNotes || GetVoice() != AllVoices))
        copy->ChangeVoice(transaction, voices.empty() ? 0 : voices.front());
    pasted.AddAssociation(GetId(), *copy);
    return copy;
}

// Values

void CLongChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    ChangeVoice(transaction, source.GetVoice());
    // The base pitch is copied only for spanners that hang on measures.
    if (IsMeasureAnchored())
        ChangeBasePitch(transaction, source.GetBasePitch());
    // This also runs when only the copy has a name, which is then replaced by the empty one of the
    // source.
    if (HasName() || source.HasName())
        ChangeName(transaction, source.GetName());
    if (hidden != source.hidden)
        transaction.Run<COpHideLongChunk>(*this, source.hidden);
}

void CLongChunkData::HideWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideLongChunk>(*this, on);
}

void CLongChunkData::ChangeVoice(CEditTransaction& transaction, int voice)
{
    // An unchanged voice makes no undo step. Numbers out of range go to the nearest limit, and
    // AllVoices is the lowest value allowed.
    if (voice != GetVoice())
        transaction.Run<COpLongChunkVoice>(*this, std::clamp(voice, AllVoices, CStaff::VoiceCount - 1));
}

void CLongChunkData::ChangeBasePitch(CEditTransaction& transaction, int32_t height)
{
    transaction.Run<COpLongChunkBasePitchEx>(*this, height);
}

void CLongChunkData::ChangeName(CEditTransaction& transaction, const CString& text)
{
    transaction.Run<COpLongChunkUncommonName>(*this, text);
}

void CLongChunkData::ChangeProperty(CEditTransaction& transaction, int which, int32_t value)
{
    transaction.Run<COpLongChunkProperty>(*this, which, value);
}

void CArcChunkData::SetPointWithUndo(CEditTransaction& transaction, size_t index, CPoint point)
{
    transaction.Run<COpArcChangePoint>(*this, index, point);
}

// Markers

/// A position beyond an edge of the measure leads into its neighbour, one bar at a time, but never out of the row.
static MeasurePosition StepOverBarline(CMeasure& measure, int32_t position, const CMeasure& first, const CMeasure& last)
{
    if (position < 0 && &measure != &first) {
        CMeasure* previous = measure.GetPrevSystemMeasure();
        // The remainder is made positive, as in C++ it takes the sign of the dividend: -10 becomes
        // MeasureWidth - 10 in the previous bar. A position more than one bar away still leads
        // only to the neighbour.
        const int32_t wrapped = (position % MeasureWidth + MeasureWidth) % MeasureWidth;
        return previous == nullptr ? MeasurePosition{&measure, 0} : MeasurePosition{previous, wrapped};
    }
    if (position > MeasureWidth && &measure != &last) {
        CMeasure* next = measure.GetNextSystemMeasure();
        // Going forward the result lies between 1 and MeasureWidth, not from 0: MeasureWidth + 10
        // becomes 10, and twice MeasureWidth becomes MeasureWidth, the right edge of the next bar,
        // not its left one.
        const int32_t wrapped = (position - 1) % MeasureWidth + 1;
        return next == nullptr ? MeasurePosition{&measure, MeasureWidth} : MeasurePosition{next, wrapped};
    }
    return {&measure, position};
}

/// A marker stays between the anchors before and after it.
static MeasurePosition KeepInOrder(const CLongChunkEnd& marker, MeasurePosition wanted)
{
    const ScoreObjectList anchors = marker.GetData()->GetAnchors();
    const auto own = std::find(anchors.begin(), anchors.end(), &marker);
    // The measure counts first and the position only within the same one, so places in different
    // bars compare correctly.
    const auto orderOf = [](MeasurePosition place) { return std::pair(place.measure->GetIndex(), place.position); };
    // The cast relies on all anchors of a spanner with markers being markers themselves.
    const auto placeOf = [](const CScoreObject* anchor) {
        const auto* other = static_cast<const CLongChunkEnd*>(anchor);
        return MeasurePosition{other->GetMeasure(), other->GetPosition()};
    };
    // A marker that would reach or pass its neighbour stops one unit short of it. If the next one
    // is at 300, a wish for 350 becomes 299. The same holds in the other direction with one unit
    // more than the previous marker.
    if (own + 1 != anchors.end() && orderOf(wanted) >= orderOf(placeOf(own[1])))
        return {placeOf(own[1]).measure, placeOf(own[1]).position - 1};
    if (own != anchors.begin() && orderOf(wanted) <= orderOf(placeOf(own[-1])))
        return {placeOf(own[-1]).measure, placeOf(own[-1]).position + 1};
    return wanted;
}

void CLongChunkEnd::MoveToPosition(CEditTransaction& transaction, int32_t position, const CMeasure& firstInRow,
                                   const CMeasure& lastInRow)
{
    if (data == nullptr)
        return;
    // First the bar is found, then the order of the markers is kept, which may lead back to
    // another bar. The visibility check therefore looks at the final target.
    const MeasurePosition target = KeepInOrder(*this, StepOverBarline(*GetMeasure(), position, firstInRow, lastInRow));
    if (target.measure != GetMeasure() && !target.measure->IsVisible())
        target.measure->SetVisibleWithUndo(transaction, true);
    MoveToMeasure(transaction, *target.measure, target.position);
    // The spanner is told last, when the marker already stands at its new place.
    data->MarkerMoved(transaction);
}

/// A neighbour has its own room for signatures, and so other positions for the same distances.
static int32_t PositionBesideBar(const CMeasure& measure, int32_t x)
{
    const int32_t position = measure.PositionOfX(x);
    const CMeasure* next = measure.GetNextSystemMeasure();
    const CMeasure* previous = measure.GetPrevSystemMeasure();
    // The neighbour's position is packed as one beyond the edge of this bar, which StepOverBarline
    // unpacks again: 50 in the next bar is MeasureWidth + 50. It is at least 1, because
    // MeasureWidth itself would still mean this bar.
    if (position > MeasureWidth && next != nullptr)
        return MeasureWidth + std::clamp(next->PositionOfX(x - measure.GetSystemWidth()), 1, MeasureWidth);
    // For the previous bar the value lies between -MeasureWidth and -1, so it is always negative
    // and always leads back: MeasureWidth - 50 there becomes -50 here.
    if (position < 0 && previous != nullptr)
        return std::clamp(previous->PositionOfX(x + previous->GetSystemWidth()), 0, MeasureWidth - 1) - MeasureWidth;
    return position;
}

void CLongChunkEnd::MoveToX(CEditTransaction& transaction, const StaffLine& line, int32_t x)
{
    const CMeasure* measure = GetMeasure();
    // The x belongs to one drawn line of the staff, so a marker whose measure is not on that line
    // does not move. The first and last bar of the line limit how far it can go.
    if (std::find(line.GetMeasures().begin(), line.GetMeasures().end(), measure) != line.GetMeasures().end())
        MoveToPosition(transaction, PositionBesideBar(*measure, x - measure->GetDrawnX()), line.FirstMeasure(),
                       line.LastMeasure());
}

// All spanners of a staff

/// Spanners may go, or leave the staff, while the list is walked.
static std::vector<CLongChunkData*> ListSpanners(const CStaff& staff)
{
    std::vector<CLongChunkData*> spanners;
    for (const auto& spanner : staff.GetSpanners())
        spanners.push_back(spanner.get());
    return spanners;
}

void CStaff::ValidateSpanners(CEditTransaction& transaction)
{
    for (CLongChunkData* spanner : ListSpanners(*this)) {
        // The test here is IsComplete, whereas DeleteIncompleteSpanners asks IsValid. CopyToStaff
        // requires both of a copy.
        if (!spanner->IsComplete())
            spanner->DeleteWithUndo(transaction);
    }
}

void CStaff::DeleteIncompleteSpanners(CEditTransaction& transaction)
{
    for (CLongChunkData* spanner : ListSpanners(*this)) {
        if (!spanner->IsValid())
            spanner->DeleteWithUndo(transaction);
    }
}

void CStaff::RecreateSpanners(CEditTransaction& transaction)
{
    // Each spanner decides by its own anchors whether it stays, follows them to another staff or
    // is deleted.
    for (CLongChunkData* spanner : ListSpanners(*this))
        spanner->RecreateWithUndo(transaction);
}

} // namespace vx
