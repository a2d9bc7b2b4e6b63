/*
 * Applies changes of clefs and puts key signatures into the score or takes them out. Create and
 * Restore differ only in where the signature comes from, and both insert it through Put.
 */
#include "Score/Operations/SignatureOperations.h"

#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {

void ClefKindSetting::Set(CClefChunk& clef, Value kind) const
{
    clef.SetKind(kind);
    // The clef's own measure is told, and so are its start measures, after the new kind is set.
    clef.GetMeasure()->ContentsChanged();
    for (CMeasure* measure : clef.GetStartMeasures())
        measure->ContentsChanged();
}

KeySignaturePlace KeySignaturePlace::Of(const CKeySignatureChunk& signature)
{
    return {ScoreIdPath::To(*signature.GetFirstMeasure()), signature.GetId()};
}

bool KeySignaturePlace::Create(CScore& score) const { return Put(score, std::make_shared<CKeySignatureChunk>(id)); }

bool KeySignaturePlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    return Put(score, loaded.Share<CKeySignatureChunk>(id));
}

bool KeySignaturePlace::Put(CScore& score, std::shared_ptr<CKeySignatureChunk> signature) const
{
    auto* first = measure.Find<CMeasure>(score);
    if (first == nullptr || signature == nullptr)
        return false;
    CKeySignatureChunk::InsertAt(*first, signature);
    return true;
}

bool KeySignaturePlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    const auto* first = measure.Find<CMeasure>(score);
    // The measure must begin the signature itself, not merely lie under an earlier one, and the id
    // must match; otherwise the wrong signature would go.
    if (first == nullptr || !first->BeginsKeySignature() || first->GetKeySignature()->GetId() != id)
        return false;
    // The records are written while the signature is still in place.
    first->GetKeySignature()->Write(kept, false);
    first->GetKeySignature()->Remove();
    return true;
}

} // namespace vx
