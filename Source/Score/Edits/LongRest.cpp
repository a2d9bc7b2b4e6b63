#include "Score/Edits/LongRest.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Edits/FormerLines.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

bool IsRest(const CMeasureChunk& chunk)
{
    if (chunk.tag != tags::VerticalEvent)
        return false;
    const auto voices = static_cast<const CVerticalEventChunk&>(chunk).CollectVoices();
    return std::all_of(voices.begin(), voices.end(),
                       [](const CDurationChunk* voice) { return voice->tag == tags::Rest; });
}

/// A player must not count through a fermata.
bool HasFermata(const CMeasureChunk& rest)
{
    const auto voices = static_cast<const CVerticalEventChunk&>(rest).CollectVoices();
    return std::any_of(voices.begin(), voices.end(),
                       [](const CDurationChunk* voice) { return voice->GetFermata() != 0; });
}

/// A crescendo may lead over the bars of a player who rests, as a hairpin or as a word with a line.
bool IsUnderCrescendosOnly(const CMeasure& measure)
{
    const auto& pieces = measure.GetPieces();
    return std::all_of(pieces.begin(), pieces.end(), [](const auto* piece) {
        const RecordTag tag = SpannerTag(piece->tag);
        return tag == tags::Hairpin || tag == tags::Crescendo;
    });
}

bool IsPlain(const CBarlineChunk& barline)
{
    return barline.GetKind() <= CBarlineChunk::Single && barline.GetStartingEndings() == 0 && !barline.ClosesEnding() &&
           barline.GetJumps().empty();
}

/// Such as an upbeat, or the bar before it. In a long rest it would last as long as the others.
bool IsShort(const CSystem& bar)
{
    return bar.GetMultiRestCount() == 0 && !bar.FollowsMetre() && bar.GetContentLength() != 0 &&
           bar.GetContentLength() < bar.GetMeasure(0)->GetMeasureLength();
}

/// The copyright may hang on an empty bar. PutLongRest puts it back when that goes.
bool BelongsToFirstPage(const CMeasureChunk& chunk)
{
    const CPart& part = *chunk.GetPart();
    const SystemLine* line = chunk.tag != tags::Text || part.NeedsPagination()
                                 ? nullptr
                                 : part.FindSystemLineOfBar(chunk.GetMeasure()->GetSystem());
    return line != nullptr && line->GetPage().IsFirstPage() && BelongsToPage(static_cast<const CTextChunk&>(chunk));
}

bool HasOnlyRests(const CSystem& bar)
{
    return !IsShort(bar) && !bar.BeginsTimeSignature() && bar.GetMultiRestCount() == 0 &&
           std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
               return !measure->BeginsKeySignature() && !measure->RepeatsLast() && IsUnderCrescendosOnly(*measure) &&
                      std::all_of(measure->GetChunks().begin(), measure->GetChunks().end(), [](const auto& chunk) {
                          return IsRest(*chunk) ? !HasFermata(*chunk) : BelongsToFirstPage(*chunk);
                      });
           });
}

} // namespace

bool HasNotes(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(),
                           [](const auto& chunk) { return chunk->tag == tags::VerticalEvent && !IsRest(*chunk); });
    });
}

int CountBarsForRest(const CSystem& bar, int32_t count)
{
    if (IsShort(bar))
        return 0;
    int taken = 0;
    // One that is changed has taken in its bars already.
    const int wanted = count - std::max(bar.GetMultiRestCount(), 1);
    for (const CSystem* next = bar.GetNextSystem(); next != nullptr && taken < wanted; next = next->GetNextSystem()) {
        if (!IsPlain(*next->GetStartBarline()) || !HasOnlyRests(*next))
            break;
        ++taken;
    }
    return taken;
}

int PutLongRest(CEditTransaction& transaction, CSystem& bar, int32_t count)
{
    if (CSystem* next = bar.GetNextSystem(); IsShort(bar) && next != nullptr && HasOnlyRests(*next))
        return PutLongRest(transaction, *next, count); // Players count from the first whole bar.
    const int taken = CountBarsForRest(bar, count);
    const CSystem* next = bar.GetNextSystem();
    if (taken == 0 && bar.GetMultiRestCount() == 0 && next != nullptr && !HasNotes(*next))
        return 0; // A sign stops it at once. The empty bars behind that are counted already.
    const EditLevel level(transaction, undo::InsertMultiRest);
    CPart& part = bar.GetPart();
    part.Paginate(false);
    const PageTexts texts(transaction, part); // They may hang on bars that go.
    LayoutRenewal signs(part);                // A slur may have to pass over the end of another line.
    // It ends where a sign or notes stop it. At the end of the music, or right before notes, the music grows.
    const bool isStopped = taken != 0 && bar.GetManager().GetSystem(bar.GetIndex() + taken + 1) != nullptr;
    const KeptPitches pitches(bar); // A tie may have led out of it.
    bar.SetMultiRestWithUndo(transaction, isStopped ? std::max(bar.GetMultiRestCount(), 1) + taken : count);
    pitches.WriteAccidentals(transaction);
    const FormerLines lines(part);
    for (int i = 0; i < taken; ++i)
        bar.GetNextSystem()->DeleteWithStartBarline(transaction);
    lines.KeepSettings(transaction);
    lines.KeepWithinLines(transaction);
    signs.RunNearby(transaction);
    KeepSignsClear(transaction, part); // They have the number of the rest, and other lines above them.
    texts.PutBack(transaction, part);
    part.Relayout();
    return taken;
}

void WriteOutLongRest(CEditTransaction& transaction, CSystem& bar, int32_t bars)
{
    CSystemManager& manager = bar.GetManager();
    const CSystemManager::UpdatePause pause(manager);
    const int32_t count = bar.GetMultiRestCount();
    bar.SetMultiRestWithUndo(transaction, 0);
    if (count < 2)
        return;
    bar.ShowAllMeasuresWithUndo(transaction);
    for (int32_t written = 0; written < count; ++written) {
        CSystem* each = &bar;
        if (written > 0) {
            each = manager.InsertSystemWithUndo(transaction, bar.GetIndex() + written, true);
            bar.CopyLayoutTo(transaction, *each, true, false);
        }
        if (written >= bars && written + 1 < count)
            return each->SetMultiRestWithUndo(transaction, count - written);
        for (const auto& measure : each->GetMeasures()) {
            if (!measure->GetStaff().IsOssia())
                measure->InsertWholeRest(transaction);
        }
    }
}

} // namespace vx
