#include "Score/Edits/LongRest.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <iterator>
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

bool IsPlain(const CBarlineChunk& barline)
{
    return barline.GetKind() <= CBarlineChunk::Single && barline.GetStartingEndings() == 0 && !barline.ClosesEnding() &&
           barline.GetJumps().empty();
}

bool HasOnlyRests(const CSystem& bar)
{
    return !bar.BeginsTimeSignature() && bar.GetMultiRestCount() == 0 &&
           std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
               return !measure->BeginsKeySignature() && !measure->RepeatsLast() && measure->GetPieces().empty() &&
                      std::all_of(measure->GetChunks().begin(), measure->GetChunks().end(),
                                  [](const auto& chunk) { return IsRest(*chunk); });
           });
}

/// The bars that stay in the lines of those that go, from the first up to the last, share these lines anew. Few of them
/// would be drawn out too far: the bars of a neighbouring line join them. The other lines keep their breaks. Returns
/// the bars that have got other widths.
std::vector<CSystem*> SpreadOverLines(CEditTransaction& transaction, const CPart& part, int firstGoing, int lastGoing)
{
    constexpr double LeastShare = 0.6; // of a line
    const std::vector<SystemLine*> lines = part.CollectLines();
    const auto findLine = [&](int bar) {
        return std::find_if(lines.begin(), lines.end(),
                            [&](const SystemLine* line) { return line->LastBar().GetIndex() >= bar; });
    };
    auto first = findLine(firstGoing - 1);
    auto end = std::next(findLine(lastGoing));
    while (true) {
        std::vector<CSystem*> staying;
        for (auto line = first; line != end; ++line) {
            for (CSystem* bar : (*line)->GetBars()) {
                if (bar->GetIndex() < firstGoing || bar->GetIndex() > lastGoing)
                    staying.push_back(bar);
            }
        }
        const bool hasNext = end != lines.end() && !(*end)->FirstBar().HasForcedBreak();
        const bool hasPrevious = first != lines.begin() && !(*first)->FirstBar().HasForcedBreak();
        const PageFormat& page = (*first)->GetPage().GetFormat();
        if (RefillLines(transaction, staying, page, hasNext || hasPrevious ? LeastShare : 0))
            return staying;
        hasNext ? ++end : --first;
    }
}

} // namespace

int CountBarsForRest(const CSystem& bar, int32_t count)
{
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
    const EditLevel level(transaction, undo::InsertMultiRest);
    CPart& part = bar.GetPart();
    part.Paginate(false);
    const PageTexts texts(transaction, part); // They may hang on bars that go.
    const int taken = CountBarsForRest(bar, count);
    // It ends where a sign or notes stop it. At the end of the music, or with no empty bars behind it, the music grows.
    const bool isStopped = taken != 0 && bar.GetManager().GetSystem(bar.GetIndex() + taken + 1) != nullptr;
    bar.SetMultiRestWithUndo(transaction, isStopped ? std::max(bar.GetMultiRestCount(), 1) + taken : count);
    const std::vector<CSystem*> respaced =
        taken == 0 ? std::vector<CSystem*>{&bar}
                   : SpreadOverLines(transaction, part, bar.GetIndex() + 1, bar.GetIndex() + taken);
    for (int i = 0; i < taken; ++i)
        bar.GetNextSystem()->DeleteWithStartBarline(transaction);
    part.Paginate(false);
    for (const SystemLine* line : part.CollectLines()) { // They have the number of the rest, and others above them.
        if (std::any_of(respaced.begin(), respaced.end(), [&](const CSystem* each) { return line->HasBar(*each); }))
            KeepSignsClear(transaction, *line);
    }
    texts.PutBack(transaction, part);
    part.Relayout();
    return taken;
}

} // namespace vx
