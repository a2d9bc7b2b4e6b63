/*
 * Keeps a key as a kind and a count, together with the sorted list of measures that it holds for
 * and links to the neighbouring signatures. Putting a signature in or taking it out goes through
 * the measures first, and then the staff chains its signatures anew. The links serve to work out
 * the naturals, so these are right only after that chaining.
 */
#include "Score/Chunks/Signs/KeySignatureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Measure.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

// Clears a neighbour's pointer only if it still leads here, so that a newer chain stays whole.
CKeySignatureChunk::~CKeySignatureChunk()
{
    // The staff may have chained its neighbours anew already.
    if (previous != nullptr && previous->next == this)
        previous->next = nullptr;
    if (next != nullptr && next->previous == this)
        next->previous = nullptr;
}

int CKeySignatureChunk::GetKeyValue() const { return kind == Sharps ? count : kind == Flats ? -count : 0; }

void CKeySignatureChunk::SetKey(int newCount, Kind newKind, bool showAtLineEnd)
{
    count = static_cast<uint8_t>(std::clamp(newCount, 0, MaxCount));
    kind = newKind;
    showChangeAtLineEnd = showAtLineEnd;
    // Without measures there is no place in the score to report, so a key set before insertion
    // tells nobody.
    if (!measures.empty())
        IScoreMidiLink::Tell(&IScoreMidiLink::KeyChanged, *measures.front());
}

// Measures and neighbours

void CKeySignatureChunk::AddMeasure(CMeasure& measure)
{
    // The search needs the list sorted by index; Recalculate restores that order after the indices
    // have changed.
    const auto place = std::upper_bound(measures.begin(), measures.end(), measure.GetIndex(),
                                        [](int index, const CMeasure* other) { return index < other->GetIndex(); });
    measures.insert(place, &measure);
}

void CKeySignatureChunk::RemoveMeasure(CMeasure& measure)
{
    const auto found = std::find(measures.rbegin(), measures.rend(), &measure); // Bars go from the last one on.
    if (found != measures.rend())
        measures.erase(std::next(found).base());
}

void CKeySignatureChunk::InsertAt(CMeasure& measure, const std::shared_ptr<CKeySignatureChunk>& signature)
{
    measure.SetKeySignature(signature);
    measure.GetStaff().ChainKeySignatures();
}

void CKeySignatureChunk::Remove()
{
    CMeasure& first = *GetFirstMeasure();
    const CMeasure* before = first.GetPrevSystemMeasure();
    const std::shared_ptr<CKeySignatureChunk> inForce = before == nullptr ? nullptr : before->GetKeySignature();
    // The measures own the signature together, so this keeps it alive while the loop takes them
    // away. The loop runs over a copy because each change of signature alters the list of
    // measures.
    const std::shared_ptr<CKeySignatureChunk> self = first.GetKeySignature();
    const std::vector<CMeasure*> left = measures;
    for (CMeasure* measure : left)
        measure->SetKeySignature(inForce);
    first.GetStaff().ChainKeySignatures();
}

void CKeySignatureChunk::Recalculate()
{
    std::stable_sort(measures.begin(), measures.end(),
                     [](const CMeasure* a, const CMeasure* b) { return a->GetIndex() < b->GetIndex(); });
}

void CKeySignatureChunk::Chain(CKeySignatureChunk* first, CKeySignatureChunk* second)
{
    if (first != nullptr)
        first->next = second;
    if (second != nullptr)
        second->previous = first;
}

// Signs

int CKeySignatureChunk::GetNaturalCount() const
{
    // From four sharps to two, 4 - 2 = 2 naturals are needed; from three flats to one sharp, all 3
    // flats are cancelled.
    if (previous == nullptr)
        return 0;
    return previous->kind == kind ? std::max(previous->count - count, 0) : previous->count;
}

void CKeySignatureChunk::FillAccidentals(Alterations& steps) const
{
    // Steps count from C = 0. Flats take the same table from its end: two flats give 6 and 2,
    // which are B and E. Steps that the key does not alter keep what the caller put there.
    constexpr size_t SharpSteps[MaxCount] = {3, 0, 4, 1, 5, 2, 6}; // F C G D A E B
    for (int i = 0; i < count; ++i) {
        const size_t inOctave = kind == Sharps ? SharpSteps[i] : SharpSteps[MaxCount - 1 - i];
        for (size_t step = inOctave; step < steps.size(); step += MaxCount)
            steps[step] = kind == Sharps ? 1 : -1;
    }
}

uint32_t CKeySignatureChunk::GetCommandId() const
{
    if (count == 0)
        return commands::PaletteKeyNatural;
    // Relies on consecutive command ids for one to seven signs: three flats are PaletteKeyFlat1 +
    // 2.
    return (kind == Flats ? commands::PaletteKeyFlat1 : commands::PaletteKeySharp1) + count - 1;
}

// Records

void CKeySignatureChunk::ReadBody(CEnfInStream& stream)
{
    kind = static_cast<Kind>(stream.Read<uint8_t>());
    count = std::min<uint8_t>(stream.Read<uint8_t>(), MaxCount);
    showChangeAtLineEnd = stream.Read<bool>();
    hidden = stream.Read<bool>();
}

void CKeySignatureChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<uint8_t>(kind);
    stream.Write<uint8_t>(count);
    stream.Write<bool>(showChangeAtLineEnd);
    stream.Write<bool>(hidden);
}

} // namespace vx
