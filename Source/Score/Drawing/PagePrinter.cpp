#include "Score/Drawing/PagePrinter.h"

#include "Framework/GDI/DC.h"
#include "Framework/IO/File.h"
#include "Score/Layout/ScorePage.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <QFile>
#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>

namespace vx {

namespace {

constexpr char16_t PdfCreator[] = u"Vexmora";

} // namespace

PagePrinter::PagePrinter(CScore& score, double dotsPerInch)
    : score(score), dotsPerInch(dotsPerInch), context(score.textStyles)
{
    constexpr int ColourModeBits = 3;
    context.SetDocument(&score.GetDocument());
    context.SetColourByIndex((ProgramSettings().GetDword(app_setting::VoiceColourMode) & ColourModeBits) != 0);
    context.SetScale(dotsPerInch * 100 / UnitsPerInch);
    context.ResetPageLayout(PageFlowMode::Stacked);
    score.RegisterPages(context);
}

CSize PagePrinter::GetPageSize(int index) const
{
    const PageLayoutRecord* page = context.GetPageRecord(index);
    return page != nullptr ? CSize(context.Stroke(page->right), context.Stroke(page->bottom)) : CSize();
}

void PagePrinter::Print(CDC& dc, int index)
{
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
    image.setDotsPerMeterX(qRound(dotsPerInch / MetresPerInch));
    image.setDotsPerMeterY(image.dotsPerMeterX());
    image.fill(Qt::white);
    {
        CDC dc(nullptr, std::make_unique<QPainter>(&image));
        Print(dc, index);
    }
    return image;
}

bool PagePrinter::WritePdf(const QString& path)
{
    QSaveFile file(path);
    if (GetPageCount() == 0 || !file.open(QIODevice::WriteOnly))
        return false;
    QPdfWriter writer(&file);
    writer.setResolution(qRound(dotsPerInch));
    writer.setTitle(score.title.ToQString());
    writer.setCreator(QString::fromUtf16(PdfCreator));

    QPainter painter;
    for (int index = 0; index < GetPageCount(); ++index) {
        const QSizeF millimetres = QSizeF(score.GetPages()[size_t(index)]->GetSize().ToQSize()) / UnitsPerMillimetre;
        const QPageSize paper(millimetres, QPageSize::Millimeter, {}, QPageSize::ExactMatch);
        writer.setPageLayout(QPageLayout(paper, QPageLayout::Portrait, QMarginsF()));
        if (index == 0 ? !painter.begin(&writer) : !writer.newPage())
            return false;
        CDC dc(nullptr, painter);
        dc.SetPrinting(true);
        Print(dc, index);
    }
    return painter.end() && file.flush() && file.commit();
}

bool PagePrinter::HasWrittenPdf(const QString& path)
{
    // Qt puts the creator in big-endian UTF-16 at the beginning of the file, behind the title.
    constexpr qint64 LongestHead = 65536;
    QByteArray mark("/Creator (\xFE\xFF");
    for (const char16_t* character = PdfCreator; *character != 0; ++character)
        mark.append('\0').append(static_cast<char>(*character));
    QFile file;
    return OpenForReading(file, path.toUtf8()) && file.read(LongestHead).contains(mark + ')');
}

} // namespace vx
