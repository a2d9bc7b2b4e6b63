#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// The strokes that the barline search has found on a page.
struct PageBarlines
{
    BarlineTable onStaves;
    BarlineTable inGaps; ///< each row for the gap above its staff
};

/// Finds the barlines of staves that have been grouped into systems. Each line of a double barline is an entry. It also
/// gives the staves their line sums and notes which are joined by barlines, brackets and braces.
PageBarlines FindBarlines(const CRunLengthImage& image, StaffTable& table);

/// A barline of a system, its lines taken together.
struct TypedBarline
{
    int staff = 0; ///< the first one of the system
    int x = 0;     ///< from the left end of that staff
    BarlineStyle style = BarlineStyle::Single;
};

/// Leaves one entry for each barline in the rows, the first at the start of the staff, and answers those that part two
/// bars or look special: not the line that opens a system, nor a plain one that closes it (BarlineTyping.cpp).
std::vector<TypedBarline> TypeSystemBarlines(const StaffTable& table, const PageScale& scale, BarlineTable& barlines);

// The steps of the search

/// Takes the barlines of a system from the strokes that cross its gaps, and lets them vote on which gaps they cross
/// (SystemConnections.cpp).
void BuildSystemBarlines(const CRunLengthImage& image, StaffTable& table, const StaffRange& system,
                         PageBarlines& barlines);

/// Makes the rows of a system agree entry by entry: what few staves have goes, what most have is given to all
/// (BarlineTyping.cpp).
void AlignSystemBarlines(const CRunLengthImage& image, const StaffTable& table, const StaffRange& system,
                         BarlineTable& barlines);

/// Sorts the aligned strokes of a system into thin and thick ones by comparing their widths (BarlineTyping.cpp).
void ClusterBarlineWidths(const StaffRange& system, int unit, BarlineTable& barlines);

/// Whether the dots of a repeat stand beside a line.
bool HasDotsBefore(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& line);
bool HasDotsBehind(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& line);

/// Marks the thick lines, and the lines of close pairs, that have repeat dots beside them (RepeatDots.cpp).
void FindRepeats(const CRunLengthImage& image, const StaffRecord& staff, BarlineRow& row);

/// Notes which staves are joined by a bracket or a brace (MarginStructures.cpp).
void FindMarginStructures(const CRunLengthImage& image, StaffTable& table);

/// The last of the strokes that stand close enough to the first to be lines of one barline (BarlineTyping.cpp).
size_t LastLineOfBarline(const BarlineRow& row, size_t first, const StaffRecord& staff);

} // namespace vx
