/*
 * Renders each SVG of one folder on a white page and saves it under the same base name in the
 * other, stopping at the first page that cannot be written.
 */
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/ImageFiles.h"

#include <QDir>
#include <QGuiApplication>
#include <QPainter>
#include <QSvgRenderer>

// Turns the drawn pages into black and white TIFF files, as a scanner gives them:  make_sample_pages DRAWINGS OUTPUT

using namespace vx;

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    if (argc != 3)
        qFatal("usage: make_sample_pages DRAWINGS OUTPUT");
    const QDir drawings(QString::fromLocal8Bit(argv[1]));
    const QDir output(QString::fromLocal8Bit(argv[2]));
    output.mkpath(QStringLiteral("."));
    // 11700 dots per metre, with 39 inches to the metre; with the exact 39.37 it would come out as
    // 297 dpi.
    constexpr int Resolution = 300 * 39; // as the image toolkit counts
    for (const QFileInfo& file : drawings.entryInfoList({QStringLiteral("*.svg")})) {
        QSvgRenderer drawing(file.filePath());
        QImage page(drawing.defaultSize(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        drawing.render(&painter);
        // The painter must let go of the image before it is replaced below.
        painter.end();
        // A plain threshold keeps edges sharp, where other dithering would turn grey into patterns
        // of dots.
        page = page.convertToFormat(QImage::Format_Mono, Qt::MonoOnly | Qt::ThresholdDither);
        page.setDotsPerMeterX(Resolution);
        page.setDotsPerMeterY(Resolution);
        const QString path = output.filePath(file.completeBaseName() + QStringLiteral(".tif"));
        if (WriteTiffImage(CString(path), NewImageFromQImage(page), TiffGroup4, false) != ImageOk)
            qFatal("Cannot write %s", qPrintable(path));
    }
    return 0;
}
