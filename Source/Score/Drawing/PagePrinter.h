#pragma once

#include "Score/Drawing/ScoreDrawContext.h"

#include <QImage>

namespace vx {

class CScore;

/// Draws the pages of a score as they go on paper: each from its corner, without the marks of the screen, and in black
/// unless the user prints in colours. The score must not change while the printer lives.
class PagePrinter
{
public:
    PagePrinter(CScore& score, double dotsPerInch); ///< Paginates what has no pages yet.

    int GetPageCount() const { return context.GetPageCount(); }
    CSize GetPageSize(int index) const; ///< In dots.
    const ScoreDrawContext& GetContext() const { return context; }

    void Print(CDC& dc, int index);
    /// On white. Returns a null image for a page that does not exist or is too large for the memory.
    QImage Render(int index);
    /// Writes all pages, each of its own size. Returns false, and leaves an older file as it was, when that fails; the
    /// reason is what the system says, if anything.
    bool WritePdf(const QString& path, CString* reason = nullptr);
    static bool HasWrittenPdf(const QString& path); ///< Whether the file is an engraved score, and no scan.

private:
    QByteArray MakePdf(int first, int end); ///< Of the pages from first to end - 1; empty when it fails.

    CScore& score;
    double dotsPerInch;
    ScoreDrawContext context;
};

} // namespace vx
