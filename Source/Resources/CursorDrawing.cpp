/*
 * Draws tool cursors by laying a symbol and then a pointer on a transparent square and putting a
 * white halo around both. The places leave a free pixel at the border, because the halo grows
 * outwards without enlarging the picture.
 */
#include "Resources/CursorDrawing.h"

#include "Resources/ResourceData.h"

#include <QImageReader>
#include <QPainter>

namespace vx {

using namespace resources;

namespace {

constexpr QSize cursorSize(44, 44);
// Covers pixels 12 to 42 of 0 to 43, so the halo still fits at the right and bottom.
constexpr QRect symbolPlace(12, 12, 31, 31);
constexpr QPoint tip(1, 1);

QImage ReadDrawing(const QString& path, QSize size = {})
{
    // The default size is invalid, which makes the reader keep the drawing's own size.
    QImageReader reader(path);
    reader.setScaledSize(size);
    return reader.read();
}

} // namespace

QImage WithHalo(const QImage& picture)
{
    QImage white = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QPainter whitener(&white);
    // SourceIn keeps the alpha of the picture and replaces its colours, which gives a white
    // silhouette.
    whitener.setCompositionMode(QPainter::CompositionMode_SourceIn);
    whitener.fillRect(white.rect(), Qt::white);
    whitener.end();

    QImage result(picture.size(), QImage::Format_ARGB32_Premultiplied);
    result.fill(Qt::transparent);
    QPainter painter(&result);
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            painter.drawImage(x, y, white);
    painter.drawImage(0, 0, picture);
    return result;
}

QPixmap DrawToolCursor(CursorId id, QPoint& hotSpot)
{
    const CursorRow* row = FindRow(toolCursors, toolCursorCount, id);
    if (!row)
        return {};
    const QString pointer = row->deletes ? QStringLiteral("pointer_deleting") : QStringLiteral("pointer");
    QImage picture(cursorSize, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.drawImage(symbolPlace.topLeft(), ReadDrawing(QString::fromUtf8(row->path), symbolPlace.size()));
    painter.drawImage(0, 0, ReadDrawing(QStringLiteral(":/cursors/%1.svg").arg(pointer)));
    painter.end();
    hotSpot = tip;
    return QPixmap::fromImage(WithHalo(picture));
}

} // namespace vx
