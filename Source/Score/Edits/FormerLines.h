#pragma once

#include "Score/Edits/LineSettings.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/PageFormat.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class ScorePage;
class SystemLine;

/// The lines of a paginated part, remembered before an edit that brings bars, takes some, or gives their notes less
/// room.
class FormerLines
{
public:
    explicit FormerLines(CPart& part);

    bool HaveSameBars() const; ///< whether none has come or gone
    /// Returns whether each line begins with the same bar as before. The part must be paginated.
    bool BreakAsBefore() const;
    /// Returns whether the indents would leave some line hardly any room on the paper. Those of a double page do when
    /// its halves become single pages.
    bool LackRoomOn(const PageFormat& paper) const;
    /// For an edit that has made the paper wider or narrower: a piece of a few bars stays as wide as it was, and what
    /// else is shorter than the paper takes the same part of it.
    void KeepShortLines(CEditTransaction& transaction) const;
    /// Gives the bars widths with which each line has those that it had, after an edit that has given the paper or the
    /// staves another size. It may paginate.
    void KeepBreaks(CEditTransaction& transaction) const;
    /// Returns the bars whose notes have less room for their size than before, beyond what nobody sees.
    std::vector<CSystem*> FindTighterBars() const;
    /// Whether a bar has less room for its notes than before, wherever it is now.
    bool HasLessRoom(const CSystem& bar) const;
    /// For music that is to get more room than it had: no line stays as full as it was.
    void ForgetFullness();
    /// A line keeps its indents and the distances of its staves when it begins with another bar now. For an edit that
    /// has brought bars or taken some, before the others below.
    void KeepSettings(CEditTransaction& transaction) const;

    /// Bars whose notes are to be spaced anew.
    struct Passage
    {
        enum Widths
        {
            AreKept,
            ShareLine, ///< They stay on one line.
            ShareLines
        };

        std::vector<CSystem*> bars;
        size_t lineCount; ///< in which they stood
        Widths widths;
        double mostFullness = 1; ///< of a line that they share
    };
    /// Returns the lines that have got other bars, the one with the bar that is too wide for it, and those whose music
    /// has lost room, or has been edited, and no longer fits. When they would be much emptier than others, their
    /// neighbours join them. The part must be paginated when no bars have come or gone.
    std::vector<Passage> FindChanged(CEditTransaction& transaction, const std::vector<CSystem*>& edited = {},
                                     const CSystem* tooWide = nullptr) const;
    /// Returns their bars, whose notes must then be spaced.
    std::vector<CSystem*> Refill(CEditTransaction& transaction, const std::vector<Passage>& passages) const;

    /// For lines that the program has not chosen: those with other bars, or with wider ones, share their room, so that
    /// no bar moves into another line. Only where they no longer fit there are two lines, and one that has lost most of
    /// its bars gets some of its neighbours'. So do lines with edited bars, whose music needs more room. Returns the
    /// bars whose notes must then be spaced.
    std::vector<CSystem*> KeepWithinLines(CEditTransaction& transaction,
                                          const std::vector<CSystem*>& edited = {}) const;
    /// Where the bars of a line have only been stretched, their notes share its room as before: the clefs and
    /// signatures that another bar shows now take theirs from all. Returns the bars of the lines where that matters.
    /// The part must be paginated.
    std::vector<CSystem*> KeepProportions(CEditTransaction& transaction) const;
    /// Lines that begin with other bars now keep the distances of their staves, too. It paginates.
    void KeepDistances(CEditTransaction& transaction) const;
    /// On a scan the lines that have come to other places of a page leave the room at its ends, or get it. It
    /// paginates.
    void LeaveEndsOfPages(CEditTransaction& transaction) const;

    /// The pages of a scanned book may have other widths than each other. Lines that have come from one to another keep
    /// their bars, or those of a piece would go on into the next one. It paginates.
    void KeepBarsOnPages(CEditTransaction& transaction) const;

    struct Bar
    {
        int32_t id;
        int32_t width;
        int32_t room; ///< for its notes
        int32_t staffSpace;
    };
    struct Line
    {
        std::vector<Bar> bars;
        int64_t nominalWidth; ///< of its bars before they were stretched
        int64_t musicWidth;   ///< The same without empty ones, unless all are.
        int64_t width;
        double leastWidth; ///< Without so much room its notes stood nearer than the program would put them.
        PageFormat page;
        LineSettings settings;
        int32_t roomAbove;
        bool opensPage;
        bool endsPage;
    };
    struct Range
    {
        size_t first;
        size_t end;
    };
    using BarsOfLines = std::vector<std::vector<CSystem*>>;

private:
    BarsOfLines FindBarsNow() const;
    BarsOfLines FindLinesOnOwnPages() const;
    Range FindLinesToShare(CEditTransaction& transaction, const BarsOfLines& now, size_t changed,
                           Density density) const;
    const PageFormat& FindNarrowestPage(Range range) const;
    static bool KeepWithinLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const Line& former,
                               bool needsRoom);
    const Line* FindLineOf(const CSystem& bar) const;
    const Line* FindLineAtEndOfPage(const SystemLine& line) const;
    bool LeaveEndsOnce(CEditTransaction& transaction) const;
    bool ComeToTopOfPage(CEditTransaction& transaction, const ScorePage& page) const;

    CPart& part;
    std::vector<Line> lines;
};

/// Returns whether a bar has the room that its notes and words need at least. The part must be paginated.
bool HasRoomForMusic(CSystem* bar);

} // namespace vx
