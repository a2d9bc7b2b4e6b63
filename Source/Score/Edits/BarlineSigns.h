#pragma once

#include "Score/Chunks/Signs/BarlineChunk.h"

#include <vector>

namespace vx {

class CEditTransaction;

/// The signs of a barline, told apart by the music that they belong to: what ends the music before it, and what begins
/// the music after it. Where bars come, go or meet, each of the two goes its own way:
///
///     BarlineSigns signs(kept);
///     signs.AddEndOf(other);
///     signs.WriteTo(transaction, kept);
///
/// What a barline has already is never taken away by adding, and no jump mark comes twice.
class BarlineSigns
{
public:
    explicit BarlineSigns(const CBarlineChunk& barline);

    void AddEndOf(const CBarlineChunk& other);
    void AddStartOf(const CBarlineChunk& other);
    /// The signs of the barline that is left when the bar between two of them goes. A repeat or an ending of nothing
    /// but this bar goes with it. The bar may begin the music because all bars before it are about to go, too.
    /// With others it may take a whole repeat along that it closes.
    static BarlineSigns WithoutBar(const CSystem& bar, bool beginsMusic, bool closesWholeRepeat);

    bool EndsRepeat() const { return endsRepeat; }
    void StartRepeat(bool on) { startsRepeat = on; }
    void StartEndings(uint32_t numbers) { startedEndings = numbers; }
    /// A piece that is repeated from its beginning has no sign there, but may be played four times.
    void RepeatAsOftenAsFrom(const CBarlineChunk& start) { repeatCount = start.GetRepeatCount(); }
    /// Gives it the line, or the repeat, that ends the music in a barline of that kind.
    void ChangeEnd(CBarlineChunk::Kind kind);
    /// Takes away what belongs to a repeat that began earlier.
    void DropEndsAndEndings();

    /// For the first barline of a piece, which has no music before it. Nobody sees what it says of that, but new bars
    /// before it would end there, and stand on a page of their own.
    void DropEndOfMusic();

    void WriteTo(CEditTransaction& transaction, CBarlineChunk& target) const;

    /// New bars may come between a barline and the section that it closes, or the one that it begins. These take the
    /// repeat, its number and the sign that jumps lead to along to the barline at their other side.
    static void MoveEndOfSection(CEditTransaction& transaction, CBarlineChunk& from, CBarlineChunk& to);
    static void MoveStartOfSection(CEditTransaction& transaction, CBarlineChunk& from, CBarlineChunk& to);
    /// New bars between the two, as a second ending, are the last ones of a piece that others follow. They take its
    /// final barline; the repeat and the "D.C." before them stay there.
    static void EndPieceBehind(CEditTransaction& transaction, CBarlineChunk& formerEnd, CBarlineChunk& end);

private:
    void AddEnd(const BarlineSigns& other);
    void AddStart(const BarlineSigns& other);
    void AddJumps(const CBarlineChunk& other, bool beginsMusic);
    CBarlineChunk::Kind GetKind() const;

    // Of the music before
    CBarlineChunk::Kind line; ///< without repeats
    bool endsRepeat;
    bool endsEnding;
    CBarlineChunk::LayoutBreak layoutBreak;
    // Of the music after
    bool startsRepeat;
    bool mayStartRepeat; ///< also without a sign, at the start of the piece and behind other repeats
    int32_t repeatCount;
    uint32_t startedEndings;

    std::vector<const CJumpChunk*> addedJumps;
};

} // namespace vx
