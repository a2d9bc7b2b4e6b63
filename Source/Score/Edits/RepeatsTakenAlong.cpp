/*
 * Keeps jumps, repeats and endings consistent when bars are copied or deleted. For a copy,
 * DropHalfRepeats removes signs whose counterpart was not copied along. For a deletion, the two
 * functions for deleted music read the bars while they are still linked to their neighbours, and
 * change what would be left without a partner or a first ending. FindEndsOfWholeRepeats changes
 * nothing and just reports on a selection of bars.
 */
#include "Score/Edits/RepeatsTakenAlong.h"

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/JumpWords.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <iterator>
#include <utility>

namespace vx {

namespace {

using Jump = CJumpChunk::Kind;
using JumpKinds = std::array<bool, Jump::KindCount>;

// A kind may stand in several rows: DalSegnoAlCoda needs both a Segno and a Coda. DaCapo has no
// row, as it leads to the start of the piece and not to a sign.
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

// A jump needs all its targets, a target just one jump that leads to it. So DalSegnoAlCoda fails
// if the Coda is missing, while a Segno passes with any one of its jumps. A da capo also needs the
// start of the piece.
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
            // The kind serves as an index into the array, so values outside its range are left
            // alone.
            if (jump->GetKind() < 0 || jump->GetKind() >= Jump::KindCount)
                continue;
            jumps.push_back(jump.get());
            copied[jump->GetKind()] = true;
        }
    }
    // Deleting waits until all kinds are known, since a partner may stand further on.
    for (CJumpChunk* jump : jumps) {
        if (!HasOtherEnd(jump->GetKind(), copied, hasStartOfPiece))
            jump->DeleteWithUndo(transaction);
    }
}

// Walks the barlines in order and keeps the section that is open in `start`. Until one has begun
// within the copy, ends and endings are dropped, as what they repeat began outside it. A section
// that closes without an end of repeat or an ending loses its opening sign.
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
        // Read before the signs are written back, which may change the barline.
        const bool divides = DividesRepeats(*barline);
        BarlineSigns signs(*barline);
        if (start != nullptr) {
            isRepeated |= signs.EndsRepeat() || barline->GetStartingEndings() != 0;
        }
        else {
            signs.DropEndsAndEndings();
            signs.WriteTo(transaction, *barline);
        }
        // A barline can end one section and begin the next, so it has counted for the old one
        // above before the new one starts here.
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
    // One partner is enough here, whereas HasOtherEnd asks for all targets of a jump.
    return std::any_of(std::begin(JumpsAndTargets), std::end(JumpsAndTargets), [&](const auto& pair) {
        return (pair.first == sign && others[pair.second]) || (pair.second == sign && others[pair.first]);
    });
}

/// Whether the words that a hidden jump is said with, such as "M.D.C.", are in one of the bars.
bool GoesWithWords(const CJumpChunk& jump, const std::vector<CSystem*>& bars)
{
    const std::vector<CTextChunk*> words = FindWordsOf(jump);
    return std::any_of(words.begin(), words.end(), [&](const CTextChunk* text) {
        return std::find(bars.begin(), bars.end(), &text->GetMeasure()->GetSystem()) != bars.end();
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
                // Neighbouring bars share a barline, which is thus visited from both sides. Signs
                // are taken from the bar they begin and other jumps from the bar they end, so none
                // is collected twice. The kinds at the outer edges still count as known.
                if (jump->IsSign() == (barline == bar->GetStartBarline().get()))
                    jumps.push_back(jump.get());
            }
        }
    }
    for (CJumpChunk* jump : jumps) {
        // A jump from a row that includes the start of the piece goes even without a partner in
        // the table, as a DaCapo does.
        if (HasPartner(jump->GetKind(), known) || (fromItsStart && !jump->IsSign()) || GoesWithWords(*jump, bars))
            jump->DeleteWithUndo(transaction);
    }
}

/// Whether all bars between the two barlines are among these, which are in their order.
bool HoldAllBetween(const std::vector<CSystem*>& bars, const CBarlineChunk& from, const CBarlineChunk& to)
{
    // If bar 4 follows `from` and bar 6 precedes `to`, the difference is 2: more than two entries
    // must remain from bar 4 on, and the one two places further must be bar 6. When the first bar
    // is missing, nothing remains and the size check fails before the index is used.
    const int first = from.GetFollowingBar()->GetIndex(), last = to.GetPrecedingBar()->GetIndex();
    const auto found = std::find(bars.begin(), bars.end(), from.GetFollowingBar());
    return bars.end() - found > last - first && found[last - first] == to.GetPrecedingBar();
}

/// Returns the numbers 1, 2 and so on in place of those that are left.
uint32_t CloseGaps(uint32_t numbers, uint32_t left)
{
    uint32_t closed = 0;
    // With endings 2 and 3 left (binary 110), number 3 (100) becomes 2 (010): `next` moves on only
    // at numbers that are left. The loop ends when the bit is shifted out of the 32.
    for (uint32_t number = 1, next = 1; number != 0; number <<= 1) {
        if ((numbers & number) != 0)
            closed |= next;
        if ((left & number) != 0)
            next <<= 1;
    }
    return closed;
}

void DropRepeat(CEditTransaction& transaction, CBarlineChunk& start, const std::vector<CBarlineChunk*>& endings)
{
    BarlineSigns opening(start);
    opening.StartRepeat(false);
    opening.WriteTo(transaction, start);
    // Looked up while the endings are still in place, as they are cleared next.
    CBarlineChunk* const close = endings.back()->FindEndingClose();
    for (CBarlineChunk* barline : endings) {
        BarlineSigns signs(*barline);
        signs.DropEndsAndEndings();
        signs.WriteTo(transaction, *barline);
    }
    if (close == nullptr)
        return;
    BarlineSigns signs(*close);
    signs.DropEndsAndEndings();
    // Nothing follows this barline, so it becomes the final one once it no longer repeats.
    if (close->GetFollowingBar() == nullptr)
        signs.ChangeEnd(CBarlineChunk::Final);
    signs.WriteTo(transaction, *close);
}

/// Without its first endings, `left` is the first one of the section.
void DropFirstEndings(CEditTransaction& transaction, CBarlineChunk& start, const std::vector<CBarlineChunk*>& endings,
                      size_t left)
{
    uint32_t numbers = 0;
    for (size_t i = left; i < endings.size(); ++i)
        numbers |= endings[i]->GetStartingEndings();
    // For endings 1, 2 and 3 with `left` at 1, the first loses its number and the others become 1
    // and 2. The repeat count then falls from 3 to 2 passes; a lower one is kept.
    for (size_t i = 0; i < endings.size(); ++i) {
        BarlineSigns signs(*endings[i]);
        if (i <= left)
            signs.DropEndsAndEndings(); // They led back from the endings that go.
        signs.StartEndings(i < left ? 0 : CloseGaps(endings[i]->GetStartingEndings(), numbers));
        signs.WriteTo(transaction, *endings[i]);
    }
    const int32_t passes = static_cast<int32_t>(std::bitset<32>(numbers).count());
    if (start.GetRepeatCount() > passes)
        start.SetParamWithUndo(transaction, CBarlineChunk::RepeatCountParam, passes);
}

} // namespace

// Needs a copy with at least one bar. The start of the first bar and the end of each bar give
// every barline once, in order, which DropHalfSections relies on.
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
        // Bars 3, 4 and 7 make two rows, since 7 does not follow 4. The flag changes after the
        // call because it still describes the row that is handed over.
        if (beginsPiece || (!piece.empty() && piece.back()->GetNextSystem() != bar)) {
            DropJumpsOf(transaction, std::exchange(piece, {}), fromItsStart);
            fromItsStart = beginsPiece;
        }
        piece.push_back(bar);
    }
    DropJumpsOf(transaction, piece, fromItsStart);
}

void DropEndingsOfDeletedMusic(CEditTransaction& transaction, const std::vector<CSystem*>& bars)
{
    for (const CSystem* bar : bars) {
        CBarlineChunk& first = *bar->GetStartBarline();
        if (first.GetStartingEndings() == 0 || first.GetPrecedingBar() == nullptr)
            continue;
        CBarlineChunk& start = first.FindRepeatStart();
        const std::vector<CBarlineChunk*> endings = start.FindEndingsOfSection();
        // A section is handled once, at its first ending, and only if the bar behind that is among
        // these.
        if (endings.empty() || endings.front() != &first)
            continue;
        size_t left = 0;
        // Counts the leading endings that go as a whole; the last ending is not counted, so `left`
        // stays a valid index.
        while (left + 1 < endings.size() && HoldAllBetween(bars, *endings[left], *endings[left + 1]))
            ++left;
        const CBarlineChunk* const close = endings.back()->FindEndingClose();
        // Without a closing barline, the last ending is taken to be one bar long. If it goes
        // entirely as well, the section is left as it is.
        if (left == 0 ||
            HoldAllBetween(bars, *endings.back(),
                           close == nullptr ? *endings.back()->GetFollowingBar()->GetEndBarline() : *close))
            continue;
        const uint32_t lastNumbers = endings.back()->GetStartingEndings();
        // A single bit means one pass: 010 & 001 is 0, whereas an ending for 2 and 3 gives 110 &
        // 101 = 100 and still repeats. The repeat also goes if all the music before the endings
        // does.
        const bool hasOnePass = left + 1 == endings.size() && (lastNumbers & (lastNumbers - 1)) == 0;
        if (hasOnePass || HoldAllBetween(bars, start, first))
            DropRepeat(transaction, start, endings);
        else
            DropFirstEndings(transaction, start, endings, left);
    }
}

std::vector<bool> FindEndsOfWholeRepeats(const std::vector<CSystem*>& bars)
{
    std::vector<bool> found;
    const CSystem* firstOfRow = nullptr;
    for (const CSystem* bar : bars) {
        // `found` has one entry per bar done, so its size less one is the index of the previous
        // bar. A gap begins a new row.
        if (found.empty() || bars[found.size() - 1]->GetNextSystem() != bar)
            firstOfRow = bar;
        const CBarlineChunk& end = *bar->GetEndBarline();
        const CBarlineChunk& start = end.FindRepeatStart();
        // True for an end of repeat whose section has no opening sign and begins within the same
        // row. In a row of bars 2 to 5, a section from bar 3 counts, one from bar 1 does not.
        found.push_back(BarlineSigns(end).EndsRepeat() && !start.OpensRepeat() &&
                        start.GetFollowingBar()->GetIndex() >= firstOfRow->GetIndex());
    }
    return found;
}

} // namespace vx
