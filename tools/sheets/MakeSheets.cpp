/*
 * Paints the music font, the command buttons and the remaining pictures and cursors into images
 * and saves them as PNG files for a person to look at. Each sheet function builds and returns its
 * own QImage, and main hands it straight to Save, which ends the run if it cannot write. The
 * pictures and fonts come out of the program's resources, so main sets up QApplication and then
 * the resources before it draws. Nothing is shared between the sheets but those resource tables.
 */
#include "Resources/ResourceData.h"

#include <QApplication>
#include <QDir>
#include <QFontMetricsF>
#include <QIcon>
#include <QImage>
#include <QImageReader>
#include <QPainter>
#include <QRawFont>

#include <algorithm>
#include <cstdio>

// Draws sheets of everything that is built into the program to be looked at:  make_sheets FOLDER

using namespace vx;

namespace {

// Font size for a staff space of one, about 5.87. With a space of 16 pixels the font is set at
// 93.9, rounded to 94 pixels.
constexpr double EmInSpaces = 440.0 / 75;

QVector<uint> MusicCharacters()
{
    // The size has no effect on the result: the font is only asked which characters it has.
    const QRawFont font(QStringLiteral(":/fonts/Brevicor12.ttf"), 100);
    QVector<uint> characters;
    for (uint character = 0xF021; character < 0xF100; ++character)
        if (font.supportsCharacter(character))
            characters.push_back(character);
    return characters;
}

/// Every glyph on a staff whose middle line is its baseline, with its advance in blue.
QImage GlyphSheet(int space)
{
    const QVector<uint> characters = MusicCharacters();
    const int columns = 12;
    const int width = space * 7;
    const int height = space * 11;
    // The number of rows is rounded up: 25 characters in 12 columns give (25 + 11) / 12 = 3 rows.
    // A space of 16 makes cells of 112 by 176 pixels.
    QImage sheet(columns * width, (characters.size() + columns - 1) / columns * height, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font(QStringLiteral("Brevicor12"));
    font.setPixelSize(qRound(space * EmInSpaces));
    for (int n = 0; n < characters.size(); ++n) {
        const int left = n % columns * width;
        // Six spaces below the top of the cell. The staff then runs from 4 to 8 spaces, which
        // leaves four above it and three below for tall glyphs.
        const int baseline = n / columns * height + space * 6;
        painter.setPen(QColor(0xd0, 0xd0, 0xd0));
        painter.drawRect(left, n / columns * height, width, height);
        for (int line = -2; line <= 2; ++line)
            painter.drawLine(left + space / 2, baseline + line * space, left + width - space / 2,
                             baseline + line * space);
        const QString text = QChar(characters[n]);
        painter.setFont(font);
        painter.setPen(Qt::blue);
        // Measured with the font that draws the glyph, so the blue line starts at the glyph's
        // origin and ends where the next glyph would start.
        const double advance = QFontMetricsF(font).horizontalAdvance(text);
        painter.drawLine(QPointF(left + 2 * space, baseline), QPointF(left + 2 * space + advance, baseline));
        // Slightly transparent, so that the staff and the blue line stay visible beneath the
        // glyph.
        painter.setPen(QColor(0, 0, 0, 200));
        painter.drawText(QPointF(left + 2 * space, baseline), text);
        painter.setFont(QFont(QStringLiteral("Arial"), 8));
        painter.setPen(Qt::red);
        // The label leaves out the 0xF000 that the characters have in common: 0xF021 is shown as
        // 21.
        painter.drawText(left + 3, n / columns * height + 13, QString::number(characters[n] - 0xF000, 16).toUpper());
    }
    return sheet;
}

/// The size at which the program shows a picture; the symbols that are drawn on a square sit on small buttons.
QSize ButtonSize(ImageId image)
{
    const QString path = QString::fromUtf8(FindResourcePath(ResourcePathTable::Images, image));
    // The reader is asked for the size alone; the picture itself is not loaded here.
    const QSize size = QImageReader(path).size();
    return size == QSize(40, 40) ? QSize(31, 31) : size;
}

/// The pictures of all commands side by side, as on their buttons, in one theme and state.
void DrawButtons(QPainter& painter, int column, QRect area)
{
    struct Face
    {
        QColor window, button, border;
    };
    // Indexed by column: the first four are the light theme, the last four the dark one, each in
    // the order normal, under the mouse, pressed, disabled. The same column is added to the
    // picture's id below, so the eight pictures of a command must have consecutive ids in this
    // order.
    const Face faces[] = {{0xececec, 0xececec, 0xd3d3d3}, {0xececec, 0xcccccc, 0xb3b3b3},
                          {0xececec, 0x0b74c3, 0x0b74c3}, {0xececec, 0xececec, 0xd3d3d3},
                          {0x3a3a3a, 0x3a3a3a, 0x525252}, {0x3a3a3a, 0x2e2e2e, 0x525252},
                          {0x3a3a3a, 0x212121, 0x0b74c3}, {0x3a3a3a, 0x3a3a3a, 0x525252}};
    painter.fillRect(area, faces[column].window);
    QPoint place = area.topLeft() + QPoint(4, 4);
    for (size_t n = 0; n < resources::commandPictureCount; ++n) {
        const resources::PictureRow& row = resources::commandPictures[n];
        const QSize size = ButtonSize(row.first);
        // Starts a new row when the button would pass the right edge. Rows are 60 apart, which
        // holds the button and the number whose baseline is 54 below its top.
        if (place.x() + size.width() > area.right())
            place = {area.left() + 4, place.y() + 60};
        const QRect button(place, size);
        painter.fillRect(button, faces[column].button);
        QIcon(QString::fromUtf8(FindResourcePath(ResourcePathTable::Images, row.first + column)))
            .paint(&painter, button);
        painter.setPen(faces[column].border);
        // An outline drawn with a pen reaches one pixel beyond its rectangle at the right and
        // bottom, so it is made smaller to stay on the button.
        painter.drawRect(button.adjusted(0, 0, -1, -1));
        painter.setPen(QColor(0xe0, 0x60, 0x40));
        painter.drawText(place + QPoint(0, 54), QString::number(row.id));
        // Narrow buttons still advance by 34, which leaves room for the number beneath them.
        place.rx() += std::max(size.width(), 29) + 5;
    }
}

/// Light theme at the left, dark at the right; from above: normal, under the mouse, pressed, disabled.
QImage ButtonSheet(int scale)
{
    constexpr QSize block(1100, 660);
    // Not filled here: the eight blocks cover the whole sheet, and DrawButtons fills its own. At
    // scale 2 the sheet has 4400 by 5280 pixels.
    QImage sheet(2 * scale * block.width(), 4 * scale * block.height(), QImage::Format_RGB32);
    // Has to come before the painter is made. From then on coordinates are in units of the
    // unscaled sheet, so DrawButtons needs to know nothing of the scale.
    sheet.setDevicePixelRatio(scale);
    QPainter painter(&sheet);
    QFont font(QStringLiteral("Arial"));
    font.setPixelSize(8);
    painter.setFont(font);
    // Column 5, for example, is the dark theme under the mouse, and its block starts at (1100,
    // 660).
    for (int column = 0; column < 8; ++column)
        DrawButtons(painter, column, {{column / 4 * block.width(), column % 4 * block.height()}, block});
    return sheet;
}

/// Single images, then cursors with the point that clicks in red. Large pictures are made smaller.
QImage ImageSheet()
{
    using namespace resources;
    constexpr QSize cell(64, 48);
    constexpr int Columns = 16;
    constexpr QPoint none(-1, -1);
    std::vector<std::pair<QPixmap, QPoint>> pictures;
    // The smallest id among the command pictures, whatever their order. The table must have at
    // least one row, as the result is read at once.
    const ImageId firstOfCommands =
        std::min_element(commandPictures, commandPictures + commandPictureCount,
                         [](const auto& one, const auto& other) { return one.first < other.first; })
            ->first;
    // Ends at the first id that belongs to the commands, so images that follow it in the table are
    // not shown. ButtonSheet draws the commands.
    for (size_t n = 0; n < imagePathCount && imagePaths[n].id < firstOfCommands; ++n)
        pictures.emplace_back(QPixmap(QString::fromUtf8(imagePaths[n].path)), none);
    for (size_t n = 0; n < cursorPathCount; ++n)
        pictures.emplace_back(QPixmap(QString::fromUtf8(cursorPaths[n].path)), none);
    for (size_t n = 0; n < toolCursorCount; ++n) {
        QPoint hotSpot;
        // Drawn in a statement of its own, because hotSpot must have its value before it is copied
        // into the pair.
        const QPixmap picture = DrawToolCursor(toolCursors[n].id, hotSpot);
        pictures.emplace_back(picture, hotSpot);
    }

    const int rows = int(pictures.size() + Columns - 1) / Columns;
    QImage sheet(Columns * cell.width(), rows * cell.height(), QImage::Format_RGB32);
    sheet.fill(QColor(0xd0, 0xdc, 0xd0));
    QPainter painter(&sheet);
    for (int n = 0; n < int(pictures.size()); ++n) {
        const auto& [picture, hotSpot] = pictures[size_t(n)];
        const QPoint place(n % Columns * cell.width() + 2, n / Columns * cell.height() + 2);
        // Room is the picture's own size, cut to 60 by 44. A picture of 32 by 32 therefore keeps
        // its size, while one of 120 by 44 becomes 60 by 22.
        const QSize room = picture.size().boundedTo(cell - QSize(4, 4));
        painter.drawPixmap(QRect(place, picture.size().scaled(room, Qt::KeepAspectRatio)), picture);
        if (hotSpot != none)
            painter.fillRect(QRect(place + hotSpot, QSize(1, 1)), Qt::red);
    }
    return sheet;
}

void Save(const QDir& folder, const QString& name, const QImage& sheet)
{
    const QString path = folder.filePath(name);
    // The ending of the name decides the file format. The folder is not created, so one that does
    // not exist ends the run here.
    if (!sheet.save(path))
        qFatal("Cannot write %s", qPrintable(path));
    std::puts(qPrintable(path));
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    InitResources();
    const QDir folder(argc > 1 ? QString::fromLocal8Bit(argv[1]) : QStringLiteral("."));
    Save(folder, QStringLiteral("glyphs.png"), GlyphSheet(16));
    for (const int scale : {1, 2})
        Save(folder, QStringLiteral("buttons-%1.png").arg(100 * scale), ButtonSheet(scale));
    Save(folder, QStringLiteral("images-and-cursors.png"), ImageSheet());
    return 0;
}
