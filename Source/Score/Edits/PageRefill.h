#pragma once

#include "Score/Edits/FormerLines.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/LayoutRenewal.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <vector>

namespace vx {

class CBarlineChunk;
class CEditTransaction;
class CMeasure;
class CPart;
class CSystem;

/// Fills the lines and the pages of a part again when an edit brings bars or takes some, or leaves them less room:
///
///     PageRefill pages(transaction, part);    // looks how they are filled, and paginates
///     pages.TakeTextsOut();
///     ...                                     // the edit
///     pages.Run();
///
/// Where the user has chosen the widths of most bars, or where they follow a scan, the bars stay in their lines.
class PageRefill
{
public:
    PageRefill(CEditTransaction& transaction, CPart& part);

    /// The titles and the copyright hang on bars. Needless for an edit that brings no bars and takes none.
    /// An edit that is about to scale their letters tells the percentage.
    void TakeTextsOut(int percent = 100);
    /// For an edit that has put another piece before the first one: see PageTexts::GiveHeadTo.
    void GiveHeadTo(CMeasure& measure, TitlesOfLaterPieces& titles);
    /// For an edit that has taken all bars of these pages, which are given from the last one. The others keep their
    /// formats and their running heads, wherever they stand now.
    void DropScannedPages(const std::vector<int>& pages);
    /// Returns whether it has given a line other bars, or its bars other widths. Edited bars may need other widths, and
    /// one may be known to be too wide for its line.
    bool Run(const std::vector<CSystem*>& edited = {}, const CSystem* tooWide = nullptr);
    /// For an edit that has made words larger.
    void SpaceCrowdedWords();
    void SpaceCrowdedChordSymbols(); ///< The same for their names or diagrams.
    /// For an edit that gives all staves another size. Lines that the user has chosen keep their bars if these fit.
    void RunOnAllLines(bool areSmaller = false);
    void PutTextsBack(); ///< All that is to do when no bar has come or gone after all.
    /// At the end of an edit that brings bars or takes some: when it has left the last line alone on its page, the
    /// others take that in, or give it company.
    void AvoidLoneLine();
    /// The user has chosen how many bars the lines of this range have. Their bars are equally wide where all have
    /// enough room then. A line that cannot hold so many has fewer.
    void SetBarsPerLine(int firstBar, int lastBar, int barsPerLine);
    /// For an edit that places signs anew before it runs this.
    LayoutRenewal& GetRenewal() { return renewal; }

private:
    void FinishPages(std::optional<PageTexts> head);
    void SpaceCrowded(bool (*isCrowded)(const CSystem&));
    bool RunWithinLines(const std::vector<CSystem*>& edited);
    std::vector<std::vector<CSystem*>> FindLinesThatFit(int firstBar, int lastBar, int barsPerLine) const;
    std::vector<CSystem*> ListBars() const;
    /// The notes of these bars, and all that stands at notes.
    void PlaceAnew(const std::vector<CSystem*>& refilled, bool mayBreakAnew);
    void PaginateWithSigns(); ///< For bars that have other widths now.

    CEditTransaction& transaction;
    CPart& part;
    const bool areOurs; ///< Whether the program has filled most lines.
    const bool hadLoneLine;
    FormerLines lines;
    const BreaksBehindFullPages breaks;
    const int barCount;
    const size_t pageCount;
    LayoutRenewal renewal;
    std::optional<PageTexts> texts;
};

/// Makes an edit that brings whole lines or staves, or takes some. Titles and copyright stay on their pages: see
/// KeepPageTexts. When it has left the last line alone on its page, the others take that in, or give it company.
void EditWholeLines(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit);

std::vector<CSystem*> FindBarsWithCrowdedWords(const CPart& part); ///< They touch each other, or the barlines.
/// Returns whether one has to turn to the last page for a single line.
bool HasLoneLastLine(const CPart& part);

/// Gives all bars widths with which they fill their lines, wherever these broke before. Smaller music needs no more
/// lines than it had. Their notes must then be spaced.
void RefillAllLines(CEditTransaction& transaction, const CPart& part, bool addsNoLines = false);

/// The bars of a line in which some have too little room for their notes or words share it anew.
void SpaceCrowdedLines(CEditTransaction& transaction, CPart& part);
/// Spaces the notes that have come nearer to each other in lines that keep their bars. Returns whether there are any.
bool SpaceTighterBars(CEditTransaction& transaction, CPart& part, const FormerLines& lines);

/// For an edit that has made staves larger. In each of these bars where notes or accidentals would now lie on others
/// they share the room anew. Returns whether there are any: then signs have to follow.
bool SpaceCoveredNotes(CEditTransaction& transaction, CPart& part, int firstBar, int lastBar);

/// Whether a page ends at a barline: a CBarlineChunk::LayoutBreak. Title and copyright stay on their pages.
void SetLayoutBreakWithUndo(CEditTransaction& transaction, CPart& part, CBarlineChunk& barline, uint32_t layoutBreak);

/// Spaces a bar whose notes or words have changed. Where the program has filled its line the bars share that anew, and
/// when they no longer fit, so do the lines that follow. Elsewhere it does what RespaceForNewNotes does. It may
/// paginate.
void SpaceEditedBar(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine = true);
/// The same for bars that were not edited in the score itself, if their notes stand on one another now.
void SpaceCoveredBars(CEditTransaction& transaction, const std::vector<CSystem*>& bars);
/// The same when its words have changed. On a scan the bars of their line share its room when the words would touch.
void SpaceEditedWords(CEditTransaction& transaction, CSystem& bar);

} // namespace vx
