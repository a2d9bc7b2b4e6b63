#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Layout/PageFormat.h"
#include "Score/ScoreUnits.h"

#include <cstdint>
#include <vector>

namespace vx {

class CPart;
class CTextChunk;
class ScorePage;
class StaffLine;
class SystemLine;

// Finds what stands at the head and at the foot of a page, such as its title and its copyright. These are texts of the
// measures under or over them, and no other kind of element. PageTexts.h keeps them in place while an edit moves those.

constexpr int32_t Unprinted = 5 * UnitsPerMillimetre; ///< What a printer may leave white at the edges of a sheet.

/// A text, and where it lies on its page.
struct PlacedText
{
    CTextChunk* text;
    CRect box;
};
std::vector<PlacedText> FindHead(const ScorePage& page); ///< the texts above its music, such as the title
std::vector<PlacedText> FindFoot(const ScorePage& page); ///< the texts at its lower edge, such as the copyright

/// A scan may show two pages of a book side by side. Returns null for others.
const SystemLine* FindLastLineOfLeftHalf(const ScorePage& page);
std::vector<PlacedText> FindFootOfLeftHalf(const ScorePage& page);

std::vector<PlacedText> FindTextsOfFirstStaff(const ScorePage& page); ///< all of them, wherever they stand

/// Whether a text stands as high as the title and the composer that the score itself prints.
bool StandsBesideHeadings(const PlacedText& placed, const ScorePage& page);
bool StandsInMiddle(const CRect& box, const ScorePage& page);

/// What music that was read from a page says of itself: texts like any other, above the first line.
struct PrintedHeadings
{
    CTextChunk* title = nullptr;    ///< The largest of those in the middle, or the highest of these.
    CTextChunk* composer = nullptr; ///< The highest of those at the right.
    CTextChunk* author = nullptr;   ///< Of the words: the highest name at the left.
};

PrintedHeadings FindPrintedHeadings(const CPart& part);

/// Whether a text stands at the head or at the foot of its page, and has nothing to do with the music of its bar.
bool BelongsToPage(const CTextChunk& text);

// Only for PageTexts.cpp

int64_t HeightOfTopLine(const StaffLine& staffLine);
CRect FindBoxOfText(const StaffLine& staffLine, size_t column, const CTextChunk& text);
/// How far the end or the middle of a recognised text may lie from where it was in print. Wide ones differ more.
int32_t MostDifferenceFromPrint(const PageFormat& format, const CRect& box);
/// In layout units, from one line of words to the next.
double GetPitchOfLines(const CTextChunk& text, int style);
/// Returns where on the page the chords end that a text stands over or under, or the staff, which may reach farther.
int32_t FindEdgeOfMusic(const PlacedText& placed, const StaffLine& staffLine, bool below);
bool StandsAtHead(const PlacedText& placed, const StaffLine& staffLine);
bool IsAnyText(const PlacedText&, const StaffLine&);
std::vector<PlacedText> FindPlacedTexts(const StaffLine* staffLine,
                                        bool (*belongs)(const PlacedText&, const StaffLine&));
/// The staff at which titles stand: an ossia above it comes and goes without them.
StaffLine* FindStaffOfHead(const SystemLine& line);
StaffLine* FindStaffOfHead(const ScorePage& page);
/// The lowest staff that is no ossia: a copyright on one would go with it.
StaffLine* FindStaffOfFoot(const SystemLine& line);
StaffLine* FindStaffOfFoot(const ScorePage& page);

} // namespace vx
