#pragma once

#include "Score/Layout/LineFiller.h"

#include <cstddef>
#include <cstdint>
#include <vector>

/// When an edit changes the bars or the paper of music that has been laid out before, some of its lines no longer suit
/// it. These functions judge them, and give their bars the widths with which they fill lines again.
namespace vx {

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

// A line that was printed closely may stay as full as it was. Those below take how many times that may be.

/// The bars of a line that the program has not chosen share its width, or that of two such lines where they do not fit.
void RefillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, int64_t width, double mostFullness);
/// Gives bars that stay on one line the widths that their music needs. Where these are too much the staves get smaller.
void FillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
              double mostFullness = 1);
/// Returns how many of the bars, but at least one, fit on a line when their notes stand as near as they may.
size_t CountBarsThatFit(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                        double mostFullness = 1);

enum class LineOfEditedBar
{
    IsChosen, ///< The user has given the other bars their widths.
    IsTooShort,
    IsFilled
};
/// The bars of the line share it anew after one of them was edited, unless they have become too wide for it.
LineOfEditedBar RefillLineOf(CEditTransaction& transaction, const CSystem& edited, const std::vector<CSystem*>& bars,
                             const PageFormat& page);

} // namespace vx
