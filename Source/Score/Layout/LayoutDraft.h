#pragma once

#include "Score/Layout/FormerPages.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/NewWords.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SymbolSides.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

/// New music, and music that gets other paper, is laid out several times before the best size and the best lines are
/// known. Each time that happens on this draft.
namespace vx {

class CEditTransaction;
class CPart;
class CSystem;
class SignsBesideNotes;
class SystemLine;

/// Music whose pages are still being chosen. When its staves get another size, or its lines other bars, all that stands
/// around the notes is placed anew: only then one sees how high the lines are, and how many go on a page.
class LayoutDraft
{
public:
    struct Terms
    {
        const SymbolSides& sides;
        WordSizes* wordSizes = nullptr;          ///< null where words keep theirs
        SignsBesideNotes* formerSigns = nullptr; ///< null for new music, in which no sign has its place yet
        size_t barsPerLine = 0;                  ///< 0 for as many as fit
        bool keepsPageBreaks = false;            ///< They are the user's, not those of a file.
        std::function<bool()> isCancelled = [] { return false; };
        const FormerPages* formerPages = nullptr; ///< Only of edited music. Its signs keep their places at the notes.
    };
    LayoutDraft(CEditTransaction& transaction, CPart& part, Terms terms);

    bool IsCancelled() const { return terms.isCancelled(); }
    bool IsEdited() const { return terms.formerPages != nullptr; }
    /// Edits leave the lines of other pieces alone, however these end.
    bool IsFormerLine(const SystemLine& line) const { return IsEdited() && terms.formerPages->HadLine(line); }
    bool HasBarsPerLine() const { return terms.barsPerLine > 0; }
    bool KeepsPageBreaks() const { return terms.keepsPageBreaks; }
    const std::vector<CSystem*>& GetBars() const { return bars; }

    /// PlaceSymbols or LayOut has to follow.
    void ResizeStaves(double factor, const WantedStaves& wanted);

    /// The lines of a file stay as long as they suit the music. Their ends are given, or none to choose all lines anew.
    void KeepLines(std::vector<size_t> ends);
    const std::vector<size_t>& GetKeptLines() const { return keptLines; }
    /// Gives the bars the widths with which they break into lines: each passage between forced breaks into so many as
    /// are given for it, or without a number into those that it needs. PlaceSymbols has to follow.
    void FillLines(const std::vector<size_t>& lineCounts);
    void SetMostFullness(double times) { filler->SetMostFullness(times); }
    /// Returns whether the words tear the notes of the lines apart.
    bool IsCrowded() const { return isCrowded; }

    /// The pages take as many lines as fit, or those that are given.
    void PlaceSymbols(const std::vector<size_t>& linesOfPages = {});
    /// Does both, unless the user has cancelled.
    void LayOut(const std::vector<size_t>& lineCounts = {});

    /// Lets a last line with little music end before the margin, once the others are chosen.
    void EndLastLineEarly();

    struct WidthOfBar
    {
        int32_t width;
        int32_t rightIndent; ///< of the line that it opens

        bool operator==(const WidthOfBar& other) const
        {
            return width == other.width && rightIndent == other.rightIndent;
        }
    };
    std::vector<WidthOfBar> GetWidths() const;
    void SetWidths(const std::vector<WidthOfBar>& widths, size_t first, size_t end);

private:
    /// What the distances of its notes hang on: the width, what its signatures take of it, whether it opens a line,
    /// and the staff space.
    using RoomOfBar = std::array<int32_t, 5>;
    static RoomOfBar FindRoom(const CSystem& bar);

    void PlaceNotes();

    CEditTransaction& transaction;
    CPart& part;
    const Terms terms;
    NewWords newWords{terms.sides};
    std::vector<CSystem*> bars;
    std::vector<size_t> keptLines; ///< their ends
    bool isCrowded = false;
    std::optional<LineFiller> filler;
    bool stemsArePlaced = false;
    bool notesHaveMoved = false;        ///< since the filler has seen them
    std::vector<RoomOfBar> spacedRooms; ///< for which the notes of each bar have been spaced
    std::vector<StaffObstacles> knownNotes;
};

} // namespace vx
