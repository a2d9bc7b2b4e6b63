/*
 * Turns a two-pane splitter and sets or reads the first pane's share.
 */
#include "Framework/Windows/Splitters.h"

#include <QSplitter>

namespace vx {

void SetSplitterOrientation(QSplitter& splitter, Qt::Orientation orientation)
{
    if (splitter.orientation() == orientation)
        return;
    splitter.setOrientation(orientation);
    // Inserting a widget the splitter already holds moves it, so the second pane becomes the
    // first.
    splitter.insertWidget(0, splitter.widget(1));
}

float GetSplitterRatio(const QSplitter& splitter)
{
    const QList<int> sizes = splitter.sizes();
    const int total = sizes.value(0) + sizes.value(1);
    return total == 0 ? 1 : float(sizes.value(0)) / float(total);
}

void SetSplitterRatio(QSplitter& splitter, float ratio)
{
    const int total = splitter.orientation() == Qt::Horizontal ? splitter.width() : splitter.height();
    const int first = int(float(total) * ratio);
    // The second pane takes what rounding down leaves: 0.3 of 101 gives 30 and 71.
    splitter.setSizes({first, total - first});
}

} // namespace vx
