#pragma once

#include "Score/Layout/BarSprings.h"

/// A more generous spacing than CSystem::Respace, for bars whose widths are still to be chosen: each note gets room by
/// its length, and so do syllables and chord symbols.
namespace vx {

class CEditTransaction;
class CMeasure;
class CSystem;

/// Returns how the notes of the bar ask for room, without clefs and signatures at its start. A pull of 1 gives them
/// what they have in a page of usual density. Without texts only the notes and their signs count.
BarSprings FindNaturalSprings(CSystem& bar, bool withTexts = true);

constexpr double ClosePull = 0.5;   ///< Notes may stand so much closer than usual before a line holds fewer bars.
constexpr double ClosestPull = 0.4; ///< Beyond this, a bar that has a line to itself gets smaller staves.

struct SpringsForLine
{
    BarSprings toBreak; ///< The natural ones, which say how many bars a line takes.
    BarSprings toShare; ///< By these the bars of a line share its width.
};
SpringsForLine FindSpringsForLine(CSystem& bar);

/// Spaces the bar for the width that it has in its line. Signs that have their places at notes keep them.
void SpaceNaturally(CEditTransaction& transaction, CSystem& bar, bool signsHavePlaces = false);

/// Does what CSystem::Respace does, whatever the settings say of wider bars.
void Respace(CEditTransaction& transaction, CSystem& bar, bool mayWiden);

/// Returns whether a bar is only being filled, and has room for what it holds and for another note.
bool HasRoomForNextNote(CSystem& bar);

/// Does what CSystem::Respace does while the bar is being filled. Whatever the settings say, it takes room from the
/// other bars of its line when its notes do not fit, or the next one would not. Without enough of it the line may break
/// anew.
void RespaceForNewNotes(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine = true);

/// Does what CSystem::Respace does after the notes of a measure were written anew. In a bar without room for that they
/// stand under those of the other staves, which stay.
void RespaceAround(CEditTransaction& transaction, CMeasure& measure);

/// Returns whether a last note or rest hides the dots of the repeat that ends the bar.
bool CoversRepeatDots(const CSystem& bar);

/// Returns whether syllables of the verse touch each other, or the barlines.
bool HasCrowdedLyrics(const CMeasure& measure, int verse);

} // namespace vx
