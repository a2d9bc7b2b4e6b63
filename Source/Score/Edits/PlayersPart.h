#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMeasureChunk;
class CPart;
class CStaff;
class CSystem;
class StaffLine;
class SystemLine;

// What a part for a player needs besides the staves that it takes of a score.

// What concerns all who play (PlayersPartSigns.cpp)

/// Whether a sign stands at one staff but concerns all who play, as tempos, rehearsal marks and titles do.
bool ConcernsAll(const CMeasureChunk& sign);
/// Returns the one of a measure that says the same as that of another staff, or null. A large score repeats its tempos
/// above some groups of staves, not quite at the same place.
CMeasureChunk* FindSameSign(const CMeasure& measure, const CMeasureChunk& sign);
/// Whether a measure has a heading at the same place, such as "In C" over an exercise, and needs no other one.
bool HasOwnHeading(const CMeasure& measure, const CMeasureChunk& heading);
/// Copies those of the other staves to the one that will stand without them, unless it has the same.
void CopySharedSigns(CEditTransaction& transaction, const std::vector<const CStaff*>& others, CStaff& staff);
/// The same for a measure that is about to go or to be cleared: they come to the topmost one that stays.
void HandOverSharedSigns(CEditTransaction& transaction, const CMeasure& going);
void HandOverTempoLines(CEditTransaction& transaction, const CMeasure& going); ///< only a "rit." and its like
/// For a staff that no longer stands on top, when the one that does has copies.
void TakeOutSharedSigns(CEditTransaction& transaction, CStaff& staff);
/// For a bar that shows another staff on top now: it gets those that stand above the staff that was there.
class SignsOfTopStaff
{
public:
    explicit SignsOfTopStaff(const CSystem& bar); ///< The part must be paginated.
    void GiveToNewTop(CEditTransaction& transaction) const;

private:
    const CSystem& bar;
    std::vector<CMeasureChunk*> signs;
};
/// For a staff that has been a part of its own. What the staff on top says, too, goes from these bars of it.
void TakeOutRepeatedSigns(CEditTransaction& transaction, const CStaff& staff, const CStaff& top, int firstBar,
                          int barCount);

// Room for signs (PlayersPartRoom.cpp)

/// The other staff had other notes. Lifts the tempos, rehearsal marks and texts above the staves where they touch
/// something, and gives a line of a single staff the room that its notes and signs need. Of several staves the outer
/// ones get it where they stood among others before. Paginate afterwards.
void KeepSignsClear(CEditTransaction& transaction, const SystemLine& line, bool stoodAmongOthers = false);
/// The same for one staff of a line, when the lines have moved together.
void KeepSignsClear(CEditTransaction& transaction, StaffLine& staffLine, bool linesMove);
/// The same for all lines after an edit that has given the notes or the words another size. It paginates. Where lines
/// have got other bars, the heads of pieces do not keep their look, but are stacked anew.
void KeepSignsClear(CEditTransaction& transaction, CPart& part, bool keepsHeads = true);

// Lines and pages (PlayersPartPages.cpp)

/// Lines that were full with many staves may hold few notes of those that are left. When two of them would go into one,
/// the bars fill new lines. So may its pages: then they no longer end where those of the score do. The part must be
/// paginated, and is again.
void CloseUpLines(CEditTransaction& transaction, CPart& part);

/// Returns whether even the fullest line holds less than half of what it could. So it is where the pages of a large
/// score have a single bar each. Lines that somebody has chosen close up only then.
bool AreLinesHalfEmpty(CEditTransaction& transaction, const CPart& part);

/// Nobody wants to turn to a page for a line or two: where it helps, all lines move together. The part must be
/// paginated, and is again.
/// Where lines must stay apart, each stands farther from the next one than its staves do from each other.
void SaveLastPage(CEditTransaction& transaction, CPart& part, bool keepsLinesApart = false);
/// The same for the last page before a forced break, which comes behind this bar.
void SaveLastPageBefore(CEditTransaction& transaction, CPart& part, const CSystem& lastBar);

// Its staves

/// A voice that shared its staff had its stems, rests, fermatas and ties on one side. Where it is alone in a bar now,
/// they stand as in any melody.
void WriteAsOnlyVoice(CEditTransaction& transaction, CStaff& staff, int firstBar, int barCount);

/// A staff that stood among others shared the room above and below it with them. Alone it needs more.
void GiveRoomOfOwn(CEditTransaction& transaction, const CStaff& staff);
/// Its notes have got larger than its words, which need less of that now. KeepSignsClear then widens it where they do.
void TakeBackRoomOfWords(CEditTransaction& transaction, const CStaff& staff);

/// A last rest that had room among other staves may hide the dots of a repeat. Takes the room for it from the other
/// bars of the line. Paginate afterwards.
void KeepRepeatDotsFree(CEditTransaction& transaction, SystemLine& line);

/// For a part that has got a narrower left margin than this one: the names of its players in it would begin where no
/// printer prints. They come nearer to the staves, which make room for them.
void KeepNamesPrinted(CEditTransaction& transaction, const CPart& part, int32_t formerMargin);

/// Shows the instruments before the first line, as parts have them. The part must be paginated; paginate it again.
void NameInstruments(CEditTransaction& transaction, CPart& part);

} // namespace vx
