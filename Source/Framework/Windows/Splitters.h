#pragma once

#include <Qt>

class QSplitter;

namespace vx {

// A QSplitter with two panes

/// Qt::Vertical: one above the other. When the direction changes the panes also change places.
void SetSplitterOrientation(QSplitter& splitter, Qt::Orientation orientation);

/// The first pane's share of the two: 0 to 1. As long as neither has a size it is 1.
float GetSplitterRatio(const QSplitter& splitter);
void SetSplitterRatio(QSplitter& splitter, float ratio);

} // namespace vx
