/*
 * Walks a folder of SVG drawings and writes each as a PNG, or as a cursor file where its name
 * carries a click point. Each drawing is rendered once at its own default size, its relative name
 * decides which branch encodes it, and the bytes go to the same relative place in the output
 * folder. The first file that can't be written ends the run.
 */
#include "Resources/CursorDrawing.h"

#include <QBuffer>
#include <QDataStream>
#include <QDir>
#include <QDirIterator>
#include <QGuiApplication>
#include <QPainter>
#include <QRegularExpression>
#include <QSaveFile>
#include <QSvgRenderer>

// Turns drawings into the pictures that must be made of pixels:  make_pixel_pictures DRAWINGS OUTPUT
// "name.png.svg" becomes the picture "name.png"; "name.cur@3,4.svg" becomes a cursor that clicks at (3, 4).

namespace {

QImage Render(const QString& path)
{
    // An ARGB image starts with undefined pixels, so it must be filled before the drawing is
    // painted over it.
    QSvgRenderer drawing(path);
    QImage picture(drawing.defaultSize(), QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawing.render(&painter);
    return picture;
}

/// A Windows cursor file with one picture of 32 bits a pixel.
QByteArray CursorFile(const QImage& picture, int hotX, int hotY)
{
    const int width = picture.width();
    const int height = picture.height();
    // The mask has one bit a pixel and each row is padded to 32 bits: a width of 32 takes 4 bytes
    // a row, a width of 33 takes 8.
    const quint32 maskBytes = (width + 31) / 32 * 4 * height;
    const quint32 pixelBytes = 4 * width * height;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    // QDataStream writes big-endian unless told otherwise, and cursor files are little-endian.
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0) << quint16(2) << quint16(1);
    out << quint8(width) << quint8(height) << quint16(0) << quint16(hotX) << quint16(hotY);
    // The picture starts at byte 22, after the 6 bytes of the file header and the 16 of its single
    // entry.
    out << quint32(40 + pixelBytes + maskBytes) << quint32(22);
    // The height counts the picture and its mask.
    out << quint32(40) << qint32(width) << qint32(2 * height) << quint16(1) << quint16(32) << quint32(0) << pixelBytes;
    for (int n = 0; n < 4; ++n)
        out << quint32(0);
    // Rows are stored from the bottom up, as a positive height in the header says.
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < width; ++x)
            out << quint32(picture.pixel(x, y));
    // The alpha of the pixels decides; the old mask stays empty.
    out.writeRawData(QByteArray(int(maskBytes), '\0').constData(), int(maskBytes));
    return bytes;
}

void Write(const QString& path, const QByteArray& bytes)
{
    // QSaveFile does not create folders, and it replaces an existing file only on commit, so a
    // failed write leaves the old one.
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.commit())
        qFatal("Cannot write %s", qPrintable(path));
}

} // namespace

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    if (argc != 3)
        qFatal("usage: make_pixel_pictures DRAWINGS OUTPUT");
    const QDir drawings(QString::fromLocal8Bit(argv[1]));
    const QDir output(QString::fromLocal8Bit(argv[2]));
    const QRegularExpression cursorName(QStringLiteral("^(.*\\.cur)@(\\d+),(\\d+)\\.svg$"));
    QDirIterator files(drawings.path(), {QStringLiteral("*.svg")}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        const QString name = drawings.relativeFilePath(path);
        const QImage picture = Render(path);
        const QRegularExpressionMatch cursor = cursorName.match(name);
        if (cursor.hasMatch()) {
            // The halo is drawn on premultiplied pixels, but the file takes straight alpha, hence
            // the conversion back.
            const QImage edged = vx::WithHalo(picture.convertToFormat(QImage::Format_ARGB32_Premultiplied));
            Write(output.filePath(cursor.captured(1)),
                  CursorFile(edged.convertToFormat(QImage::Format_ARGB32), cursor.captured(2).toInt(),
                             cursor.captured(3).toInt()));
            continue;
        }
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        picture.save(&buffer, "PNG");
        // Drops ".svg", so "a/name.png.svg" is written as "a/name.png".
        Write(output.filePath(name.chopped(4)), bytes);
    }
    return 0;
}
