#include "Score/Edits/RepeatsTakenAlong.h"

#include "Score/Edits/BarlineSigns.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

namespace vx {

namespace {

using Jump = CJumpChunk::Kind;
using JumpKinds = std::array<bool, Jump::KindCount>;

constexpr std::pair<Jump, Jump> JumpsAndTargets[] = {
    {Jump::DalSegno, Jump::Segno},      {Jump::DalSegnoAlCoda, Jump::Segno}, {Jump::DalSegnoAlFine, Jump::Segno},
    {Jump::DaCapoAlSegno, Jump::Segno}, {Jump::ToCoda, Jump::Coda},          {Jump::DaCapoAlCoda, Jump::Coda},
    {Jump::DalSegnoAlCoda, Jump::Coda}, {Jump::DaCapoAlFine, Jump::Fine},    {Jump::DalSegnoAlFine, Jump::Fine},
};

bool IsDaCapo(Jump jump)
{
    return jump == Jump::DaCapo || jump == Jump::DaCapoAlCoda || jump == Jump::DaCapoAlFine ||
           jump == Jump::DaCapoAlSegno;
}

bool HasOtherEnd(Jump sign, const JumpKinds& copied, bool hasStartOfPiece)
{
    bool isTarget = false;
    bool isReached = false;
    for (const auto& [jump, target] : JumpsAndTargets) {
        if (jump == sign && !copied[target])
            return false;
        isTarget |= target == sign;
        isReached |= target == sign && copied[jump];
    }
    return isTarget ? isReached : hasStartOfPiece || !IsDaCapo(sign);
}

void DropHalfJumps(CEditTransaction& transaction, const std::vector<CBarlineChunk*>& barlines, bool hasStartOfPiece)
{
    std::vector<CJumpChunk*> jumps;
    JumpKinds copied = {};
    for (const CBarlineChunk* barline : barlines) {
        for (const auto& jump : barline->GetJumps()) {
            if (jump->GetKind() < 0 || jump->GetKind() >= Jump::KindCount)
                continue;
            jumps.push_back(jump.get());
            copied[jump->GetKind()] = true;
        }
    }
    for (CJumpChunk* jump : jumps) {
        if (!HasOtherEnd(jump->GetKind(), copied, hasStartOfPiece))
            jump->DeleteWithUndo(transaction);
    }
}

void DropHalfSections(CEditTransaction& transaction, const std::vector<CBarlineChunk*>& barlines, bool hasStartOfPiece)
{
    CBarlineChunk* start = nullptr; ///< of what is repeated, when that begins within the copy
    bool isRepeated = false;
    const auto dropUnlessRepeated = [&] {
        if (start == nullptr || isRepeated)
            return;
        BarlineSigns signs(*start);
        signs.StartRepeat(false);
        signs.WriteTo(transaction, *start);
    };
    for (CBarlineChunk* barline : barlines) {
        const bool divides = DividesRepeats(*barline);
        BarlineSigns signs(*barline);
        if (start != nullptr) {
            isRepeated |= signs.EndsRepeat() || barline->GetStartingEndings() != 0;
        }
        else {
            signs.DropEndsAndEndings();
            signs.WriteTo(transaction, *barline);
        }
        if (divides || (hasStartOfPiece && barline == barlines.front())) {
            dropUnlessRepeated();
            start = barline;
            isRepeated = false;
        }
    }
    dropUnlessRepeated();
}

/// Whether the sign leads to another one, or is led to from there.
bool HasPartner(Jump sign, const JumpKinds& others)
{
    return std::any_of(std::begin(JumpsAndTargets), std::end(JumpsAndTargets), [&](const auto& pair) {
        return (pair.first == sign && others[pair.second]) || (pair.second == sign && others[pair.first]);
    });
}

/// The bars belong to one piece. What stands at their edges stays, but nothing is left between it and its partner.
void DropJumpsOf(CEditTransaction& transaction, const std::vector<CSystem*>& bars, bool fromItsStart)
{
    std::vector<CJumpChunk*> jumps;
    JumpKinds known = {};
    for (const CSystem* bar : bars) {
        for (const CBarlineChunk* barline : {bar->GetStartBarline().get(), bar->GetEndBarline().get()}) {
            for (const auto& jump : barline->GetJumps()) {
                if (jump->GetKind() < 0 || jump->GetKind() >= Jump::KindCount)
                    continue;
                known[jump->GetKind()] = true;
                if (jump->IsSign() == (barline == bar->GetStartBarline().get()))
                    jumps.push_back(jump.get());
            }
        }
    }
    for (CJumpChunk* jump : jumps) {
        if (HasPartner(jump->GetKind(), known) || (fromItsStart && !jump->IsSign()))
            jump->DeleteWithUndo(transaction);
    }
}

} // namespace

void DropHalfRepeats(CEditTransaction& transaction, CPart& copy, bool hasStartOfPiece)
{
    const CSystemManager& bars = copy.GetSystemManager();
    std::vector<CBarlineChunk*> barlines = {bars.GetFirstSystem()->GetStartBarline().get()};
    for (const auto& bar : bars.GetSystems())
        barlines.push_back(bar->GetEndBarline().get());
    DropHalfJumps(transaction, barlines, hasStartOfPiece);
    DropHalfSections(transaction, barlines, hasStartOfPiece);
}

void DropJumpsOfDeletedMusic(CEditTransaction& transaction, const std::vector<CSystem*>& bars)
{
    std::vector<CSystem*> piece; // a row of bars that belong to one
    bool fromItsStart = false;
    for (CSystem* bar : bars) {
        const bool beginsPiece = bar->IsFirstInPart() || DividesPieces(*bar->GetStartBarline());
        if (beginsPiece || (!piece.empty() && piece.back()->GetNextSystem() != bar)) {
            DropJumpsOf(transaction, std::exchange(piece, {}), fromItsStart);
            fromItsStart = beginsPiece;
        }
        piece.push_back(bar);
    }
    DropJumpsOf(transaction, piece, fromItsStart);
}

std::vector<bool> FindEndsOfWholeRepeats(const std::vector<CSystem*>& bars)
{
    std::vector<bool> found;
    const CSystem* firstOfRow = nullptr;
    for (const CSystem* bar : bars) {
        if (found.empty() || bars[found.size() - 1]->GetNextSystem() != bar)
            firstOfRow = bar;
        const CBarlineChunk& end = *bar->GetEndBarline();
        const CBarlineChunk& start = end.FindRepeatStart();
        found.push_back(BarlineSigns(end).EndsRepeat() && !start.OpensRepeat() &&
                        start.GetFollowingBar()->GetIndex() >= firstOfRow->GetIndex());
    }
    return found;
}

} // namespace vx
