#pragma once

#include "Score/Layout/PageFormat.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SymbolSides.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace vx {

class ScorePage;

/// Keeps the signs, the curves and the staves of a part at their distances while an edit moves its notes:
///
///     LayoutRenewal renewal(part);      // looks which of them stand as the program places them
///     ...                               // the edit
///     renewal.Run(transaction);         // places these anew
///
/// What the user has moved stays where it is, unless notes or beams come nearer and reach it.
class LayoutRenewal
{
public:
    explicit LayoutRenewal(CPart& part);
    ~LayoutRenewal();

    /// Signatures that have grown take their room from all bars of their line, not only from their own. For an edit
    /// that keeps the bars, before their notes are spaced.
    void ShareRoomInLines(CEditTransaction& transaction) const;
    /// For an edit that has only given bars other widths, before their notes are spaced; see SignsBesideNotes. The part
    /// must be paginated.
    void PutSignsBesideNotes(CEditTransaction& transaction) const;
    void Run(CEditTransaction& transaction);
    /// For an edit that has given the part other lines: also looks after those that would be alone on a page.
    void RunForOtherLines(CEditTransaction& transaction);
    void RunForChosenLines(CEditTransaction& transaction); ///< For one by which the user has chosen them.
    /// For an edit of a few notes: what these do not reach stays where it is, and no page is filled anew.
    void RunNearby(CEditTransaction& transaction);
    /// For one that has put signs in: these also get the heights that are usual for their kinds, on their sides.
    void RunForNewSigns(CEditTransaction& transaction);
    /// For an edit that leaves the part other paper: also chooses new lines, and the size of staves and words.
    /// FillPages has to follow when the titles are back, which take their room from the pages.
    void RunWithNewLines(CEditTransaction& transaction);
    void FillPages(CEditTransaction& transaction) const; ///< Shares out what they have left between their lines.
    void DropPage(int page); ///< One of a scan has gone with its bars: the titles behind it go one page back.
    void PutTitlesBack(CEditTransaction& transaction) const; ///< All others do so.

    struct FreshSigns;
    struct FreshLayout;

private:
    struct LayoutBefore;

    SymbolSides FindSides() const;
    template <class Function>
    void KeepValues(Function keep) const;
    /// Words keep their height when another bar begins their line now.
    void PaginateForRun(CEditTransaction& transaction) const;
    void RunNearby(CEditTransaction& transaction, bool placesNewSigns);
    // For these the part must be paginated.
    bool ReachesFoot(const FreshSigns& fresh, const ScorePage& page) const;
    bool KeepLinesOnPage(const FreshSigns& fresh, size_t page, size_t firstLine, size_t count) const;
    void KeepLinesOnPages(const FreshSigns& fresh, const std::vector<size_t>& linesOfFreshPages) const;
    bool KeepFormerPages(const FreshSigns& fresh, const std::vector<size_t>& linesOfFreshPages) const;
    void ReshapeSlurs(const FreshSigns& fresh) const;
    void MakeRoomForEndings() const;
    void Finish(CEditTransaction& transaction, const FreshSigns& fresh, bool placesNewSigns = false);

    CPart& part;
    const FormerPaper formerPaper;
    std::unique_ptr<LayoutBefore> before;
};

} // namespace vx
