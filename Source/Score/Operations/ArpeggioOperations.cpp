/*
 * Adds, brings back and deletes the arpeggio of an event, and links two arpeggios or parts them.
 * Each call finds its objects anew by path, checks that the change is possible, makes it and then
 * reports it through the same path. A call that returns false has left the score as it was.
 */
#include "Score/Operations/ArpeggioOperations.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"

namespace vx {

ArpeggioPlace ArpeggioPlace::Of(const CArpeggioChunk& arpeggio)
{
    return {ScoreIdPath::To(*arpeggio.GetVerticalEvent()), arpeggio.GetId(), arpeggio.GetKind()};
}

bool ArpeggioPlace::Create(CScore& score) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    // An event holds one arpeggio, so a second one is refused and does not replace the first.
    if (owner == nullptr || owner->GetArpeggio() != nullptr)
        return false;
    owner->SetArpeggio(std::make_unique<CArpeggioChunk>(id, kind));
    event.TellChanged(score);
    return true;
}

bool ArpeggioPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    std::unique_ptr<CArpeggioChunk> arpeggio = owner == nullptr ? nullptr : loaded.Take<CArpeggioChunk>(id, *owner);
    if (arpeggio == nullptr)
        return false;
    owner->SetArpeggio(std::move(arpeggio));
    loaded.Bind();
    event.TellChanged(score);
    return true;
}

bool ArpeggioPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    if (owner == nullptr || IdOf(owner->GetArpeggio()) != id)
        return false;
    // The record has to be written first, because the next line gives the object up.
    owner->GetArpeggio()->Write(kept, false);
    owner->SetArpeggio(nullptr);
    event.TellChanged(score);
    return true;
}

bool COpArpeggioConnect::Execute()
{
    auto* upper = upperPath.Find<CArpeggioChunk>(*score);
    auto* lower = lowerPath.Find<CArpeggioChunk>(*score);
    if (upper == nullptr || lower == nullptr)
        return false;
    // Linking needs both facing sides to be free, and parting needs exactly this pair to be
    // linked. If upper already leads to a third arpeggio, both are refused.
    const bool possible =
        connect ? upper->GetLower() == nullptr && lower->GetUpper() == nullptr : upper->GetLower() == lower;
    if (!possible)
        return false;
    upper->LinkTo(connect ? lower : nullptr);
    upperPath.TellChanged(*score);
    lowerPath.TellChanged(*score);
    return true;
}

std::unique_ptr<CAtomOperation> COpArpeggioConnect::CreateInverse() const
{
    return std::make_unique<COpArpeggioConnect>(upperPath, lowerPath, !connect);
}

} // namespace vx
