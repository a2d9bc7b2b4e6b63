#pragma once

class QWidget;

namespace vx {

/// Lays three buttons over the top of a window that shows a lone percussion staff: for its map, for saving it as a drum
/// pattern, and for putting the buttons away. They belong to that window.
void ShowDrumPatternBanner(QWidget& viewport);

} // namespace vx
