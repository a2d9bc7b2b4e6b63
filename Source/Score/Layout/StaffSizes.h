#pragma once

#include "Score/Layout/PageFormat.h"
#include "Score/Measure.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

/// How large staves are, and the words and titles beside them. The program chooses that for new music and for other
/// paper, by the number of staves and the width of the page.
namespace vx {

class CEditTransaction;
class CPart;
class CScore;
struct tagETextStyle;

/// Returns the space between staff lines in most of the music, as it is drawn: a single piece of a book may be in large
/// print.
int32_t FindUsualStaffSpace(const CPart& part);

/// How large staves and words are on narrow paper, which is held nearer to the eye: 1 for usual ones.
double FindSizeForPaper(const PageFormat& page);

constexpr int TablaturePercent = 140; ///< of the other staves' space: a fret number is higher than a head

/// The paper that music leaves for another one.
struct FormerPaper
{
    PageFormat format;
    bool wereScanned; ///< The words of such pages keep the size in which they were printed.
};

/// What decides about the size of new staves, apart from their number.
struct WantedStaves
{
    bool areSung;
    int32_t largestSpace = CMeasure::DefaultLineSpacing;
    bool areEnlarged = false; ///< The user wants them larger than usual: just as large as the largest space says.
};
/// Staves that were smaller than usual stay so: those of a file, as sizeInFile says (1 for the usual ones), and those
/// on the former paper.
WantedStaves FindWantedStaves(const CPart& part, std::optional<double> sizeInFile, const FormerPaper* former);
/// Gives the staves the size that suits the paper and their number, or that part of it.
void ChooseStaffSize(CPart& part, double factor, WantedStaves wanted);

/// So many 96ths of an inch high are words that are sung, at the least, when the program chooses their size: 11 points.
constexpr int32_t ReadableLyrics = 15;
/// Words are made large enough for that.
void EnlargeLyrics(CPart& part);
/// Returns whether the words are smaller than the program has made them on their former paper.
bool HasChosenLyrics(CEditTransaction& transaction, CPart& part, const PageFormat& former);
/// Where the words of a bar need more than a whole line, all words get smaller. Returns how much smaller, because the
/// staves follow them.
double FitWordsToLine(CEditTransaction& transaction, CPart& part);

/// On narrow paper staves are smaller. This gives titles, names and words the size that goes with them, but sizes that
/// the user has chosen stay. Those of new music, which has no former paper, are made for a PageFormat() until then.
void FitTextsToPaper(CPart& part, const PageFormat* former);

/// The sizes of words and rehearsal marks in new music. They follow the staves beside which they stand.
class WordSizes
{
public:
    /// The size of the staves, of which the usual one is 1, says beside which ones the words were given theirs.
    WordSizes(CScore& score, double sizeOfStaves);

    void FollowStaves(const CPart& part);

private:
    std::vector<tagETextStyle>& styles;
    std::vector<int32_t> usual;
    double sizeOfStaves;
};

} // namespace vx
