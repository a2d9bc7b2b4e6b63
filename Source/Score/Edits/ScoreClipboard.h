#pragma once

#include "Score/Edits/LinesOverEdges.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PasteContext.h"

#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>

namespace vx {

class CPart;
class CScore;
class CScoreDocument;
class CTextChunk;

/// Copied music: one part in a document of its own, which nobody sees. The program has one for Copy and Paste; whoever
/// moves staves between scores makes another. Nothing of it leaves the process, and a paste does not change it.
class ScoreClipboard
{
public:
    ScoreClipboard();
    ~ScoreClipboard();

    CPart* GetPart() const; ///< Returns null while it holds nothing.
    bool HasData() const { return GetPart() != nullptr; }
    /// Whether it was made of measures, and not of single notes and signs.
    bool HoldsWholeMeasures() const { return HasData() && measures.count > 0; }
    void Clear();

    // Copying: ScoreClipboard.cpp. A copy always has its clefs, keys and metres.

    /// Marks what is selected, and returns how many parts have some of it.
    static int CountSelectedParts(CScore& score);
    /// A selection without any music leaves the clipboard empty.
    void CopySelection(CPart& part, bool removeEmptyEdgeBars, bool removeEmptyStaves);
    /// Takes the headings out of a copy of measures: they belong to the page, where they still are.
    void LeaveHeadings();
    /// The same for music that is about to be cut out. The title of a later piece goes with it.
    void LeaveHeadingsThatStay();
    /// Copies what the caller has marked on one staff. Its notes on the staves above or below stay there when told that
    /// those are copied, too.
    void CopyPart(CPart& part, bool removeEmptyEdgeBars, int staffIndex, bool withStaffAbove = false,
                  bool withStaffBelow = false);

    // Pasting: ScoreClipboardPaste.cpp. Without data these do nothing.

    /// The first music of the copy begins when what stands at the position does; its staves go to this one and those
    /// below it. The rest follows in time, over the barlines.
    void Paste(CMeasure& target, int32_t position, CEditTransaction& transaction, bool replace);
    /// As Paste, but each measure of the copy fills a measure, wherever its first note stands.
    void PasteMeasures(CMeasure& target, CEditTransaction& transaction, bool replace);
    /// Pastes whole bars in the way that the options say, which stay from one call to the next. When the user wants to
    /// be asked, `askForOptions` lets them change those, and returns false to stop the paste.
    void PasteBars(CPart& target, int barIndex, CEditTransaction& transaction, bool replace,
                   const std::function<bool()>& askForOptions);
    /// Pastes the first staff with all that belongs to it, within the caller's step. The map leads from the indices of
    /// the copy's instruments to those of the target's; an empty one leaves them as they are.
    void PasteIntoStaff(CStaff& target, CEditTransaction& transaction, const PasteOptions& howToPaste, int barIndex,
                        const std::vector<int>& instrumentMap = {}) const;

    const PasteCompromises& GetCompromises() const { return compromises; } ///< Of the last of these.

    void SetShowPasteDialog(bool on) { showPasteDialog = on; }
    void SetRespacing(bool on) { respaces = on; } ///< Of the bars that a paste goes into.
    PasteOptions options;                         ///< Of the next paste of bars.

private:
    /// The measures that were selected, when the copy was made of such. It lacks the empty ones at both ends.
    struct SelectedMeasures
    {
        int count = 0;
        int emptyAtStart = 0;
        bool areWholeBars = false; ///< of all staves that show there
        bool beginWithUpbeat = false;
    };

    CPart& TakeCopy(CPart& part);
    static SelectedMeasures FindSelectedMeasures(const CPart& selected, const CPart& copy);
    void LeaveHeadingsIf(const std::function<bool(const CTextChunk&)>& stays);
    void WriteOutLongRests();
    void FindTimes(const CPart& selected, const CPart& copy);
    void FindHeadings(const CPart& selected, const CPart& copy);
    void TakeTitleOfPage(const CPart& selected, const CPart& copy);
    void KeepSizes(const CPart& selected, const CPart& copy);
    std::set<const CStaff*> FindSelectedRows(const CPart& copy) const;
    /// How far the music reaches that is pasted at a click, counted from there.
    struct BarsOfPaste
    {
        int most;
        int needed; ///< What the score lacks of these is added at its end.
    };
    /// Calls the function for each staff that the copy and the score have, with its measure in the clicked bar.
    void PasteStaves(CMeasure& clicked, BarsOfPaste reach, CEditTransaction& transaction, bool replace,
                     const std::function<void(const CStaff& from, CMeasure& to, PasteContext& context)>& pasteStaff);
    void PutVersesBelow(CEditTransaction& transaction, CPart& target, int firstBar) const;
    void DoPasteBars(CPart& target, int barIndex, CEditTransaction& transaction);

    std::unique_ptr<CScoreDocument> document;
    bool showPasteDialog = true;
    bool respaces = false;
    PasteCompromises compromises;
    SelectedMeasures measures;
    // The ids of texts
    std::unordered_set<int32_t> headings;       ///< They belong to the page from which they were copied.
    std::unordered_set<int32_t> titlesOfPieces; ///< and names beside them, over pieces that follow others
    TitlesOfLaterPieces placesOfTitles;
    VersesBelowSongs versesOfSongs; ///< The copy lacks them.
    bool beginsPage = false;        ///< the later piece whose title the copy has
    bool isOnlySong = false;        ///< Its score is no book, and has nothing else.
    // See PasteContext
    bool beginsPiece = true;
    int32_t usualStaffSpace = 1;
    CutLines cutLines;
    // See PasteContext, too
    std::unordered_map<int32_t, int32_t> startTimes;
    std::unordered_set<int32_t> heldNotes;
    std::unordered_map<int32_t, StaffOrigin> staffOrigins;
};

} // namespace vx
