// Undoable edits of metronome marks, tempo words and rubato marks.

#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkOperations.h"
#include "Score/System.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

/// Returns the elements of this kind that say the same at its moment, itself included: each player may have one.
template <class Tempo>
std::vector<Tempo*> CollectEqualTempos(const Tempo& changed)
{
    // Gathers the matches across the staves of one system, by tag, time and tempo. The callers
    // change tempos while they walk the list, and the element passed in is among them, so
    // comparing during that walk would measure the rest against the new tempo.
    std::vector<Tempo*> equal;
    for (const auto& measure : changed.GetMeasure()->GetSystem().GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != changed.tag || chunk->GetTime() != changed.GetTime())
                continue;
            auto& tempo = static_cast<Tempo&>(*chunk);
            if (tempo.GetTempo() == changed.GetTempo())
                equal.push_back(&tempo);
        }
    }
    return equal;
}

// The overloads let the template below ask both kinds alike. A metronome mark has a second switch
// of its own, so it may be unseen without being hidden.
bool IsUnseen(const CTempoSymbolChunk& word) { return word.IsHidden(); }
bool IsUnseen(const CTempoMarkChunk& mark) { return mark.IsHidden() || !mark.IsShown(); }

template <class Tempo>
std::vector<CMeasureChunk*> FindUnseenEqualTempos(const Tempo& shown)
{
    // A sign that is itself unseen has no repetitions to report. Otherwise the sign is in the list
    // of equals too, but fails the test in the loop and so is not returned.
    std::vector<CMeasureChunk*> unseen;
    if (IsUnseen(shown))
        return unseen;
    for (Tempo* tempo : CollectEqualTempos(shown)) {
        if (IsUnseen(*tempo))
            unseen.push_back(tempo);
    }
    return unseen;
}

} // namespace

// The tag picks the type for the template, which makes the casts valid. Other signs give an empty
// list.
std::vector<CMeasureChunk*> FindUnseenRepetitions(const CMeasureChunk& sign)
{
    if (sign.tag == tags::TempoSymbol)
        return FindUnseenEqualTempos(static_cast<const CTempoSymbolChunk&>(sign));
    if (sign.tag == tags::TempoMark)
        return FindUnseenEqualTempos(static_cast<const CTempoMarkChunk&>(sign));
    return {};
}

// Metronome marks

CTempoMarkChunk* CTempoMarkChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    return static_cast<CTempoMarkChunk*>(InsertChunk(transaction, measure, tags::TempoMark, position));
}

void CTempoMarkChunk::ChangeWithUndo(CEditTransaction& transaction, int32_t unit, int32_t dots, int32_t beats)
{
    // The operation takes the whole data of the mark, so the present shown flag is passed along to
    // survive the change. Beats below 1 become 1.
    const EditLevel level(transaction, undo::TempoMarkProperties);
    transaction.Run<COpTempoMarkData>(*this,
                                      TempoMarkData{unit, dots, std::clamp(beats, 1, MostBeatsPerMinute), shown});
}

void CTempoMarkChunk::ChangeForAllWithUndo(CEditTransaction& transaction, int32_t unit, int32_t dots, int32_t beats)
{
    const EditLevel level(transaction, undo::TempoMarkProperties);
    for (CTempoMarkChunk* mark : CollectEqualTempos(*this))
        mark->ChangeWithUndo(transaction, unit, dots, beats);
}

void CTempoMarkChunk::SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    // The tempo comes in quarters per minute and is converted to the mark's own unit, which it
    // keeps: 120 quarters are 60 for a mark that counts half notes.
    ChangeForAllWithUndo(transaction, beatUnit, beatDots, QuarterBpmToUnit(quarters, beatUnit, beatDots));
}

void CTempoMarkChunk::SetShownWithUndo(CEditTransaction& transaction, bool on)
{
    // Hands back unit, dots and beats as they are, since the operation sets them together with the
    // flag.
    transaction.Run<COpTempoMarkData>(*this, TempoMarkData{beatUnit, beatDots, beatsPerMinute, on});
}

bool CTempoMarkChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::RemoveTempoMark);
    return CMeasureSimplePosChunk::DeleteWithUndo(transaction);
}

// Tempo words

void CTempoSymbolChunk::SetTempoValueWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    // Unlike a metronome mark, a word may hold 0, which means that it has no tempo of its own.
    transaction.Run<COpChangeTempo>(*this, std::clamp(quarters, 0, MostBeatsPerMinute));
}

void CTempoSymbolChunk::SetTempoValueForAllWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    // Equality goes by GetTempo, so a word without a value of its own can match one that has the
    // same tempo written in.
    for (CTempoSymbolChunk* word : CollectEqualTempos(*this))
        word->SetTempoValueWithUndo(transaction, quarters);
}

void CTempoSymbolChunk::SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    SetTempoValueForAllWithUndo(transaction, std::min(quarters, MostBeatsPerMinute));
}

// Rubato marks

CTempoRubatoChunk* CTempoRubatoChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                                             int32_t permill)
{
    // Without a mark there is nothing to set, and the caller gets the null.
    auto* mark = static_cast<CTempoRubatoChunk*>(InsertChunk(transaction, measure, tags::TempoRubato, position));
    if (mark != nullptr)
        mark->SetRubatoWithUndo(transaction, permill);
    return mark;
}

void CTempoRubatoChunk::SetRubatoWithUndo(CEditTransaction& transaction, int32_t permill)
{
    // A negative value makes the music slower than the base, so the limit applies on both sides.
    transaction.Run<COpTempoRubatoData>(*this, std::clamp(permill, -MostRubato, MostRubato));
}

void CTempoRubatoChunk::SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    // Without a base tempo there is nothing to take a share of. If the mark already yields the
    // wanted tempo, its exact value is kept and not recomputed.
    const int32_t base = GetBaseTempo();
    if (base <= 0 || quarters == ApplyTo(base))
        return;
    // ApplyTo cuts its result off towards the base, so a slower tempo needs a little more.
    const int64_t permill = (int64_t{quarters - base} * 1000 - (quarters < base ? 500 + base - 1 : 0)) / base;
    // For 100 on a base of 120, the line above gives (-20000 - 619) / 120 = -171, which takes
    // 20.52 off the base. The 500 aims half a quarter further and base - 1 rounds the division
    // away from zero. The limit is applied in 64 bits, before the cast.
    SetRubatoWithUndo(transaction, static_cast<int32_t>(std::clamp<int64_t>(permill, -MostRubato, MostRubato)));
}

} // namespace vx
