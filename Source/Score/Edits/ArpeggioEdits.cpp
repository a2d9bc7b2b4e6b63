// Undoable edits of arpeggios.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/ArpeggioOperations.h"
#include "Score/Operations/EditTransaction.h"

namespace vx {

// Returns null when the operation is not carried out. Otherwise the new arpeggio is fetched from
// the event, since the operation itself creates it.
CArpeggioChunk* InsertArpeggio(CEditTransaction& transaction, CVerticalEventChunk& event, int32_t kind)
{
    const bool made =
        transaction.Run<COpArpeggioIns>(ArpeggioPlace{ScoreIdPath::To(event), transaction.NextObjectId(), kind});
    return made ? event.GetArpeggio() : nullptr;
}

bool CArpeggioChunk::ConnectWithUndo(CEditTransaction& transaction, CArpeggioChunk& newLower)
{
    const CMeasure& own = *verticalEvent->GetMeasure();
    const CMeasure& other = *newLower.verticalEvent->GetMeasure();
    // A partner has to be in the same system and on a staff further down: staff 0 can connect to
    // staff 1, but neither to itself nor upwards.
    if (&own.GetSystem() != &other.GetSystem() || own.GetStaffIndex() >= other.GetStaffIndex())
        return false;
    // An arpeggio has at most one partner on each side. Former links of both are undone first, or
    // a third arpeggio would still point to one of them.
    if (lower != nullptr)
        DisconnectWithUndo(transaction, *lower);
    if (newLower.upper != nullptr)
        newLower.DisconnectWithUndo(transaction, *newLower.upper);
    return transaction.Run<COpArpeggioConnect>(*this, newLower, true);
}

void CArpeggioChunk::DisconnectWithUndo(CEditTransaction& transaction, CArpeggioChunk& partner)
{
    // The operation expects the upper arpeggio first, so the order depends on which side the
    // partner is. An arpeggio that is no partner changes nothing.
    if (&partner == upper)
        transaction.Run<COpArpeggioConnect>(partner, *this, false);
    else if (&partner == lower)
        transaction.Run<COpArpeggioConnect>(*this, partner, false);
}

void CArpeggioChunk::SetRangeWithUndo(CEditTransaction& transaction, int32_t newTop, int32_t newBottom)
{
    transaction.Run<COpArpeggioChangePitches>(*this, std::pair(newTop, newBottom));
}

void CArpeggioChunk::SetSpreadWithUndo(CEditTransaction& transaction, uint8_t newSpread)
{
    // All connected arpeggios share one spread. Members that already have it are left out, which
    // saves needless operations.
    for (const CArpeggioChunk* member : GetChain()) {
        if (member->spread != newSpread)
            transaction.Run<COpArpeggioProperty>(*member, newSpread);
    }
}

bool CArpeggioChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteArpeggio);
    // Deletes the whole chain and not just this arpeggio. Each member gives up its link downwards
    // before it goes, and the level holds all these operations together.
    for (CArpeggioChunk* member : GetChain()) {
        if (member->lower != nullptr)
            member->DisconnectWithUndo(transaction, *member->lower);
        transaction.Run<COpArpeggioDel>(*member);
    }
    return true;
}

CArpeggioChunk* CArpeggioChunk::PasteOnto(CEditTransaction& transaction, CVerticalEventChunk& target,
                                          CPasteAssociationsMap& pasted) const
{
    CArpeggioChunk* copy = InsertArpeggio(transaction, target, kind);
    if (copy == nullptr)
        return nullptr;
    // Range and spread are set while the copy is still unconnected. SetSpreadWithUndo works on the
    // whole chain and would otherwise reach partners too.
    copy->SetRangeWithUndo(transaction, top, bottom);
    copy->SetSpreadWithUndo(transaction, spread);
    // Registered so that partners pasted later find this copy. Whichever of two is pasted second
    // makes the link, so their order does not matter; a partner that is not pasted leaves the copy
    // unconnected on that side.
    pasted.AddAssociation(GetId(), *copy);
    if (auto* above = pasted.Find<CArpeggioChunk>(IdOf(upper)))
        above->ConnectWithUndo(transaction, *copy);
    if (auto* below = pasted.Find<CArpeggioChunk>(IdOf(lower)))
        copy->ConnectWithUndo(transaction, *below);
    return copy;
}

} // namespace vx
