#pragma once

#include "Recognition/page/Profile.h"
#include "Recognition/page/RectGeometry.h"

#include <optional>

namespace vx {

/// A place where a head may be.
struct ScoredCandidate
{
    int score = 0;
    CRect rect;
};

/// Of candidates that compete for one place, the best four or fewer that hardly overlap; never all of several. Returns
/// their indices in ascending order.
std::vector<int> SelectCandidates(const std::vector<ScoredCandidate>& candidates);

/// The first stretch of so many columns that holds the most ink; empty when the profile is shorter.
Span DensestWindow(const Profile& columns, int width);

/// Where two heads beside each other part: the middle of the lightest stretch of a window's columns, when both sides
/// of it are dark. The side farther from the stem must be clearly darker than the gap.
std::optional<int> FindProfileGap(const Profile& columns, Span window, int height, bool isLeftOfStem);

} // namespace vx
