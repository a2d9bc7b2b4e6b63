/*
 * Takes barlines apart into signs that end the music before them and signs that begin the music
 * after them, so that each half can be merged, moved or dropped alone. An object is filled from
 * one barline, changed in memory, and reaches the score only through WriteTo(). LineOf() and
 * EndsRepeatIn() split a barline kind, and GetKind() puts it together again. Jump marks are
 * collected as pointers into their barlines, so these marks have to exist until WriteTo() has
 * copied them.
 */
#include "Score/Edits/BarlineSigns.h"

#include "Score/Operations/EditTransaction.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"

#include <utility>

namespace vx {

namespace {

using Barline = CBarlineChunk;

// The repeat is left out here because the flags hold it: FinalStartRepeat gives Final, and
// GetKind() makes FinalStartRepeat of it again while startsRepeat is set. EndRepeat gives Single,
// which is what remains when the repeat is dropped.
Barline::Kind LineOf(Barline::Kind kind)
{
    switch (kind) {
    case Barline::None:
    case Barline::Double:
    case Barline::Final:
        return kind;
    case Barline::DoubleStartRepeat:
        return Barline::Double;
    case Barline::FinalStartRepeat:
        return Barline::Final;
    default:
        return Barline::Single;
    }
}

bool EndsRepeatIn(Barline::Kind kind) { return kind == Barline::EndRepeat || kind == Barline::EndAndStartRepeat; }

/// These stand where the music goes on from; all other marks end the music before them.
bool BeginsMusic(const CJumpChunk& jump)
{
    return jump.GetKind() == CJumpChunk::Segno || jump.GetKind() == CJumpChunk::Coda;
}

} // namespace

// The barline's own jumps are not collected. Written to another barline, the signs bring along
// only jumps that were added.
BarlineSigns::BarlineSigns(const CBarlineChunk& barline)
    : line(LineOf(barline.GetKind())), endsRepeat(EndsRepeatIn(barline.GetKind())), endsEnding(barline.ClosesEnding()),
      layoutBreak(barline.GetLayoutBreak()), startsRepeat(barline.OpensRepeat()),
      mayStartRepeat(startsRepeat || DividesRepeats(barline) || barline.GetPrecedingBar() == nullptr),
      repeatCount(barline.GetRepeatCount()), startedEndings(barline.GetStartingEndings())
{}

void BarlineSigns::AddEndOf(const CBarlineChunk& other)
{
    AddEnd(BarlineSigns(other));
    AddJumps(other, false);
}

void BarlineSigns::AddStartOf(const CBarlineChunk& other)
{
    AddStart(BarlineSigns(other));
    AddJumps(other, true);
}

// The result is built on the end barline, whose own jumps are not in the list, while those of the
// start barline are added to it.
BarlineSigns BarlineSigns::WithoutBar(const CSystem& bar, bool beginsMusic, bool closesWholeRepeat)
{
    BarlineSigns start(*bar.GetStartBarline());
    start.mayStartRepeat |= beginsMusic;
    BarlineSigns end(*bar.GetEndBarline());
    if (closesWholeRepeat) {
        // The start of that repeat lies before this bar, so the pair cancelled below does not
        // cover it. Without its repeat sign the last barline would be left with a single line.
        end.endsRepeat = false;
        if (bar.GetNextSystem() == nullptr)
            end.line = Barline::Final;
    }
    if (start.startsRepeat && end.endsRepeat)
        start.startsRepeat = end.endsRepeat = false;
    if (start.startedEndings != 0 && end.endsEnding) {
        start.startedEndings = 0;
        end.endsEnding = false;
    }
    if (end.layoutBreak == Barline::DefaultBreak && start.layoutBreak == Barline::BreakPage &&
        bar.GetNextSystem() != nullptr) // Behind the end it would wait for a piece that is joined later.
        end.layoutBreak = Barline::BreakPage;
    end.AddEnd(start);
    end.AddStart(start);
    for (const bool ofNextMusic : {false, true})
        end.AddJumps(*bar.GetStartBarline(), ofNextMusic);

    // Nothing follows the last barline, so no repeat can start there. If the bar also began the
    // music, none is left that could end.
    if (bar.GetNextSystem() == nullptr) {
        end.startsRepeat = false;
        if (beginsMusic)
            end.endsRepeat = end.endsEnding = false;
    }
    else if (beginsMusic) {
        end.DropEndOfMusic();
    }
    return end;
}

void BarlineSigns::DropEndOfMusic()
{
    line = Barline::Single;
    endsRepeat = endsEnding = false;
    layoutBreak = Barline::DefaultBreak;
}

// A repeat that starts here stays: Final then gives FinalStartRepeat, and EndRepeat gives
// EndAndStartRepeat.
void BarlineSigns::ChangeEnd(Barline::Kind kind)
{
    line = LineOf(kind);
    endsRepeat = EndsRepeatIn(kind);
}

void BarlineSigns::DropEndsAndEndings()
{
    endsRepeat = endsEnding = false;
    startedEndings = 0;
}

// Swapping gives `from` what `to` had. Line, layout break and jumps stay where they are.
void BarlineSigns::MoveEndOfSection(CEditTransaction& transaction, CBarlineChunk& from, CBarlineChunk& to)
{
    BarlineSigns left(from);
    BarlineSigns moved(to);
    std::swap(left.endsRepeat, moved.endsRepeat);
    std::swap(left.endsEnding, moved.endsEnding);
    moved.WriteTo(transaction, to);
    left.WriteTo(transaction, from);
}

void BarlineSigns::MoveStartOfSection(CEditTransaction& transaction, CBarlineChunk& from, CBarlineChunk& to)
{
    BarlineSigns left(from);
    BarlineSigns moved(to);
    std::swap(left.startsRepeat, moved.startsRepeat);
    std::swap(left.repeatCount, moved.repeatCount);
    moved.AddJumps(from, true);
    moved.WriteTo(transaction, to);
    left.WriteTo(transaction, from);
    // The signs go only now, because `moved` points to them until it is written.
    for (const CJumpChunk::Kind sign : {CJumpChunk::Segno, CJumpChunk::Coda}) {
        if (CJumpChunk* jump = from.FindJumpByKind(sign))
            jump->DeleteWithUndo(transaction);
    }
}

void BarlineSigns::EndPieceBehind(CEditTransaction& transaction, CBarlineChunk& formerEnd, CBarlineChunk& end)
{
    MoveEndOfSection(transaction, end, formerEnd);
    // Read afresh, since the move above has just changed this barline.
    BarlineSigns before(formerEnd);
    before.AddJumps(end, false);
    before.WriteTo(transaction, formerEnd);
    // Counting down keeps the remaining indices right when a deletion shortens the list.
    for (size_t i = end.GetJumps().size(); i-- > 0;) {
        if (CJumpChunk& jump = *end.GetJumps()[i]; !BeginsMusic(jump))
            jump.DeleteWithUndo(transaction);
    }
    BarlineSigns signs(end);
    signs.ChangeEnd(Barline::Final);
    signs.WriteTo(transaction, end);
}

void BarlineSigns::AddEnd(const BarlineSigns& other)
{
    // Final outranks Double, and Double outranks the rest; a Single from the other barline changes
    // nothing. The layout break is not merged here.
    const bool isStronger = other.line == Barline::Double || other.line == Barline::Final;
    if (isStronger && line != Barline::Final)
        line = other.line;
    endsRepeat |= other.endsRepeat;
    endsEnding |= other.endsEnding;
}

void BarlineSigns::AddStart(const BarlineSigns& other)
{
    // Has to come before the flags are merged, as it asks what each side had. A count of 4 at a
    // repeat sign replaces the count here if there is no sign yet; between two signs the own count
    // stays.
    if (other.startsRepeat ? !startsRepeat : other.mayStartRepeat && !mayStartRepeat)
        repeatCount = other.repeatCount;
    startsRepeat |= other.startsRepeat;
    mayStartRepeat |= other.mayStartRepeat;
    if (startedEndings == 0)
        startedEndings = other.startedEndings;
}

void BarlineSigns::AddJumps(const CBarlineChunk& other, bool beginsMusic)
{
    for (const auto& jump : other.GetJumps()) {
        if (BeginsMusic(*jump) == beginsMusic)
            addedJumps.push_back(jump.get());
    }
}

Barline::Kind BarlineSigns::GetKind() const
{
    if (endsRepeat)
        return startsRepeat ? Barline::EndAndStartRepeat : Barline::EndRepeat;
    if (!startsRepeat)
        return line;
    return line == Barline::Double  ? Barline::DoubleStartRepeat
           : line == Barline::Final ? Barline::FinalStartRepeat
                                    : Barline::StartRepeat;
}

void BarlineSigns::WriteTo(CEditTransaction& transaction, CBarlineChunk& target) const
{
    // Endings change the kind, so that comes behind them.
    if (endsEnding != target.ClosesEnding())
        target.SetEndingClosedWithUndo(transaction, endsEnding);
    if (startedEndings != target.GetStartingEndings())
        target.SetEndingNumbersWithUndo(transaction, startedEndings);
    // SetParamWithUndo() sets the bare count. RepeatSectionWithUndo() could renumber the endings
    // that were just written.
    const std::pair<Barline::Param, int32_t> params[] = {
        {Barline::KindParam, GetKind()},
        {Barline::RepeatCountParam, repeatCount},
        {Barline::LayoutBreakParam, layoutBreak},
    };
    for (const auto& [param, value] : params) {
        if (target.GetParam(param) != value)
            target.SetParamWithUndo(transaction, param, value);
    }
    // Asking the target each time also catches a kind that was collected twice: the first copy
    // keeps out the second.
    for (const CJumpChunk* jump : addedJumps) {
        if (!target.HasJump(jump->GetKind()))
            jump->CopyToBarline(target, transaction);
    }
}

} // namespace vx
