/*
 * Draws the pages of a score at one fixed resolution to a device, an image or a PDF. The
 * constructor registers the pages in a context of the printer's own, and sizes, page count and
 * drawing all rely on those records. Render and MakePdf each set up a painter and leave the page
 * itself to Print. WritePdf shares the pages among several printers working at once and joins
 * their results, so the display items that these share must exist beforehand.
 */
#include "Score/Drawing/PagePrinter.h"

#include "Framework/Core/Exception.h"
#include "Framework/GDI/DC.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/Threads/SharedWork.h"
#include "Score/Drawing/PdfJoin.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <QBuffer>
#include <QFile>
#include <QPainter>
#include <QPdfWriter>

#include <algorithm>

namespace vx {

namespace {

// MakePdf writes this name and HasWrittenPdf looks for it, so after a change, files written
// earlier are no longer recognised.
constexpr char16_t PdfCreator[] = u"Vexmora";

} // namespace

PagePrinter::PagePrinter(CScore& score, double dotsPerInch)
    : score(score), dotsPerInch(dotsPerInch), context(score.textStyles)
{
    constexpr int ColourModeBits = 3;
    context.SetDocument(&score.GetDocument());
    context.SetColourByIndex((ProgramSettings().GetDword(app_setting::VoiceColourMode) & ColourModeBits) != 0);
    // Gives 100 when the resolution equals UnitsPerInch. Scale and page flow must be set before
    // the pages register, because staff line records hold device pixels.
    context.SetScale(dotsPerInch * 100 / UnitsPerInch);
    context.ResetPageLayout(PageFlowMode::Stacked);
    score.RegisterPages(context);
}

CSize PagePrinter::GetPageSize(int index) const
{
    const PageLayoutRecord* page = context.GetPageRecord(index);
    // Stacked pages begin at (0, 0), so the right and bottom edges are also width and height.
    return page != nullptr ? CSize(context.Stroke(page->right), context.Stroke(page->bottom)) : CSize();
}

void PagePrinter::Print(CDC& dc, int index)
{
    // Also guards the index into the score's pages below.
    if (context.GetPageRecord(index) == nullptr)
        return;
    context.Attach(&dc, !ProgramSettings().GetPageBool(app_setting::PrintColours), true);
    score.GetPages()[size_t(index)]->Draw(context, nullptr, nullptr);
    context.Detach();
}

QImage PagePrinter::Render(int index)
{
    constexpr double MetresPerInch = 0.0254;
    QImage image(GetPageSize(index).ToQSize(), QImage::Format_RGB32);
    if (image.isNull())
        return image;
    // At 300 dots per inch, 300 / 0.0254 gives 11811.
    image.setDotsPerMeterX(qRound(dotsPerInch / MetresPerInch));
    image.setDotsPerMeterY(image.dotsPerMeterX());
    image.fill(Qt::white);
    {
        // The block ends the painter before the image is returned.
        CDC dc(nullptr, std::make_unique<QPainter>(&image));
        Print(dc, index);
    }
    return image;
}

bool PagePrinter::WritePdf(const QString& path, CString* reason)
{
    constexpr int LeastPagesOfPart = 8; // each has fonts of its own
    constexpr int MostParts = 4;
    if (GetPageCount() == 0)
        return false;
    // 5 pages give 0, raised to 1 part; 20 give 2; 100 give 12, cut to 4.
    const int count = std::clamp(GetPageCount() / LeastPagesOfPart, 1, MostParts);
    std::vector<std::unique_ptr<PagePrinter>> printers;
    // Each constructor may paginate the score, so the printers are made one after another, before
    // the work is shared.
    for (int part = 0; part < count; ++part)
        printers.push_back(std::make_unique<PagePrinter>(score, dotsPerInch));
    // The pages are drawn side by side. They share the pool of these items, and nothing else that drawing changes.
    for (const auto& page : score.GetPages()) {
        for (const auto& line : page->GetLines()) {
            for (const auto& staffLine : line->GetStaffLines())
                staffLine->EnsureDisplayItems();
        }
    }
    // Has its full size from the start, so each part writes only its own element.
    std::vector<QByteArray> pdfs(printers.size());
    ShareWork(count, [&](int part) {
        // Multiplying before dividing leaves no gap: 25 pages in 3 parts give 0 to 8, 8 to 16 and
        // 16 to 25, ends excluded.
        pdfs[size_t(part)] =
            printers[size_t(part)]->MakePdf(GetPageCount() * part / count, GetPageCount() * (part + 1) / count);
    });
    // One failed part ends the whole before the file is touched.
    if (std::any_of(pdfs.begin(), pdfs.end(), [](const QByteArray& pdf) { return pdf.isEmpty(); }))
        return false;
    const QByteArray pdf = count == 1 ? pdfs.front() : JoinPdfs(pdfs);
    try {
        return CMirrorFile::Replace(CString(path), pdf.constData(), size_t(pdf.size()));
    }
    catch (CException* exception) {
        if (reason != nullptr)
            exception->ErrorText(*reason);
        exception->Discard();
        return false;
    }
}

QByteArray PagePrinter::MakePdf(int first, int end)
{
    QByteArray pdf;
    QBuffer buffer(&pdf);
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    writer.setResolution(qRound(dotsPerInch));
    writer.setTitle(score.title.ToQString());
    writer.setCreator(QString::fromUtf16(PdfCreator));

    QPainter painter;
    for (int index = first; index < end; ++index) {
        const QSizeF millimetres = QSizeF(score.GetPages()[size_t(index)]->GetSize().ToQSize()) / UnitsPerMillimetre;
        const QPageSize paper(millimetres, QPageSize::Millimeter, {}, QPageSize::ExactMatch);
        // The layout applies to the page begun next, so it has to come before begin and newPage.
        writer.setPageLayout(QPageLayout(paper, QPageLayout::Portrait, QMarginsF()));
        if (index == first ? !painter.begin(&writer) : !writer.newPage())
            return {};
        CDC dc(nullptr, painter);
        dc.SetPrinting(true);
        Print(dc, index);
    }
    // Ending the painter completes the document, so the bytes are good only after that.
    return painter.end() ? pdf : QByteArray();
}

bool PagePrinter::HasWrittenPdf(const QString& path)
{
    // Qt puts the creator in big-endian UTF-16 at the beginning of the file, behind the title.
    constexpr qint64 LongestHead = 65536;
    QByteArray mark("/Creator (\xFE\xFF");
    // Each character becomes a zero byte and its low byte, so the name must stay within Latin-1.
    for (const char16_t* character = PdfCreator; *character != 0; ++character)
        mark.append('\0').append(static_cast<char>(*character));
    QFile file;
    // The closing bracket keeps longer names with the same beginning from matching.
    return OpenForReading(file, path.toUtf8()) && file.read(LongestHead).contains(mark + ')');
}

} // namespace vx
