#pragma once

#include "Score/Drawing/PagePrinter.h"
#include "UI/ScoreView/PaperLayout.h"

#include <QList>

namespace vx {

/// What a score window was like before it became a print preview.
struct PreviewRestoreState
{
    QList<int> paneSizes;
    bool wasMaximized;
    double zoom;
    CScore::ViewMode viewMode;
    uint32_t modeWord;
    CPoint scrollPosition;
    int page;
};

/// The pages of a score from the beginning of a print to its end.
struct PrintedPages
{
    PrintedPages(CScore& score, int dotsPerInch) : layout(score), printer(score, dotsPerInch) {}

    PaperLayout layout;
    PagePrinter printer;
};

} // namespace vx
