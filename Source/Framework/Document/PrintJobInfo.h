#pragma once

#include "Framework/Core/Geometry.h"

#include <QPrinter>

namespace vx {

/// One run of a view's print command: where it prints, which pages, and the page it has come to.
struct PrintJobInfo
{
    static constexpr int UnknownPageCount = 0xFFFF;

    QPrinter printer{QPrinter::ScreenResolution};

    int pageCount = UnknownPageCount; ///< a view that knows it says so in PreparePrinting

    // The pages to print, backwards when the first is the higher one. 0: from the very first, to the very last
    int firstPage = 0;
    int lastPage = 0;

    int currentPage = 1;
    /// Printing ends before the current page when CView::PrepareContext leaves this off. A view that does not know its
    /// page count switches it on there while there are pages.
    bool continuePrinting = true;
    CRect drawRect; ///< what can be printed on, in the context's pixels
};

} // namespace vx
