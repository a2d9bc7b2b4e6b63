#pragma once

#include "Score/Layout/PageFormat.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CScoreObject;
class CSystem;
class CTextChunk;
class ScorePage;
class SignsBesideNotes;

/// For each slur, tuplet, dynamic mark or hairpin whose side is given, whether it lies below the notes. The others get
/// the usual side. Beams with notes on two staves have one only when they do not lie between the two. Texts, trills,
/// octave lines and pedal lines are only placed when their side is given.
using SymbolSides = std::map<const CScoreObject*, bool>;

constexpr int TablaturePercent = 140; ///< of the other staves' space: a fret number is higher than a head

/// Returns whether the bar begins a movement: the one before it ends with a final barline, or with a repeat or
/// "D.C.", and a title follows, or a number such as "II." and a tempo.
bool BeginsMovement(const CSystem& bar);
/// Returns whether it does so with a title of its own, as the tunes of a book do. Such a bar always begins a line.
bool BeginsTitledPiece(const CSystem& bar);
/// Returns whether it is written in the style of titles or composers, as high as these stand.
bool IsHeadingOfPiece(const CTextChunk& text);

/// Those that were read from a page have styles of their own. The movements of a work only have their numbers and
/// names.
bool MayBeTitle(const CTextChunk& text);

std::vector<size_t> CountLinesOfPages(const CPart& part);
/// Returns whether somebody wants a new page behind this one although the movement goes on.
bool EndsWithinMovement(const ScorePage& page);
/// Lets the pages within each movement end where they are full.
void DropPageBreaks(CEditTransaction& transaction, const CPart& part);

/// A file can say of each barline whether a line ends there. Once the bars have the widths that keep these lines, that
/// only stands in the way of an edit that fills lines anew. Where just a few barlines forbid it the user wants it so.
void DropLinesOfFile(CEditTransaction& transaction, const CPart& part);

/// Makes pages that can be read of a part that has come without a layout, as from a MusicXML or a MIDI file: chooses
/// the size of the staves, the widths of the bars and the spaces between the staves, and puts rests, beams, slurs and
/// signs clear of the notes. With barsPerLine above 0 each line has so many bars of equal width. It cannot be undone.
/// Music of thousands of bars takes a while: when the user has cancelled it, the part stays as it is then, and is of no
/// use.
///
/// sizeOfStaves is that of the staves in a file (1 for the usual ones), beside which its words had their sizes. Ours
/// are as small, unless all music has room on one page. The words shrink where ours are smaller still, as in a large
/// ensemble, as long as they can be read. Without it words keep their sizes.
///
/// linesOfFile has the indices of the bars that begin a line in the file, when it names them. These lines stay unless
/// they would be too full or nearly empty.
void LayOutNewMusic(
    CEditTransaction& transaction, CPart& part, const SymbolSides& sides = {}, int barsPerLine = 0,
    const std::function<bool()>& isCancelled = [] { return false; }, std::optional<double> sizeOfStaves = {},
    const std::vector<size_t>& linesOfFile = {});

/// The paper that music leaves for another one.
struct FormerPaper
{
    PageFormat format;
    bool wereScanned; ///< The words of such pages keep the size in which they were printed.
};
/// Does so for music that was laid out before for other paper. Its signs keep the given places beside their notes. The
/// part must be paginated.
void LayOutOnOtherPaper(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, SignsBesideNotes signs,
                        const FormerPaper& former);

/// So many 96ths of an inch high are words that are sung, at the least, when the program chooses their size: 11 points.
constexpr int32_t ReadableLyrics = 15;

/// On narrow paper LayOutNewMusic makes smaller staves. This gives titles, names and words the size that goes with
/// them, when the part has had other paper.
void FitTextsToPaper(CPart& part, const PageFormat& former);

/// How the lines of a part suit its paper.
struct LinesOnPaper
{
    int32_t width;
    double height;   ///< Which part of its page the highest line takes. Above 1 its staves are pushed together.
    double fullness; ///< Which part of its line the fullest one takes, when its notes stand as near as they may.
    double share;    ///< Which part of the lines its bars need when they fill them.
    bool areOurs;    ///< Whether LayOutNewMusic would fill them so.
    bool mostAreOurs;
};
LinesOnPaper JudgeLines(CEditTransaction& transaction, const CPart& part);

/// How near to each other the notes of lines stand that are filled.
enum class Density
{
    Usual,
    Present ///< as they do now, on the average: for lines that the program has not chosen
};

/// Bars that are about to share whole lines give up their right indents. The second half of a line that was cut no
/// longer stands beside the first.
void DropShortLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page);

/// Bars that follow each other get widths with which they break into lines that are about equally full, wherever they
/// broke before. They keep the number of their lines when it suits them.
void RefillLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                 size_t linesBefore, Density density = Density::Usual);
/// Returns which part of its line the emptiest one would then take.
double FindFullnessOfEmptiest(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                              size_t linesBefore, Density density = Density::Usual);

/// The bars of a line that the program has not chosen share its width, or that of two such lines where they do not fit.
void RefillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, int64_t width);
/// Gives bars that stay on one line the widths that their music needs. Where these are too much the staves get smaller.
void FillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page);
/// Returns how many of the bars, but at least one, fit on a line when their notes stand as near as they may.
size_t CountBarsThatFit(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page);

enum class LineOfEditedBar
{
    IsChosen, ///< The user has given the other bars their widths.
    IsTooShort,
    IsFilled
};
/// The bars of the line share it anew after one of them was edited, unless they have become too wide for it.
LineOfEditedBar RefillLineOf(CEditTransaction& transaction, const CSystem& edited, const std::vector<CSystem*>& bars,
                             const PageFormat& page);

/// Where a last page holds a single line, in music whose signs have their heights, the others take its bars in or give
/// it some. Pages must not have been filled yet.
void GiveLastLinesCompany(CEditTransaction& transaction, CPart& part, const SymbolSides& sides,
                          const std::function<std::vector<size_t>()>& findPages);

} // namespace vx
