#include "Resources/ResourceTables.h"

#include <QApplication>
#include <QDir>
#include <QFontMetricsF>
#include <QImage>
#include <QPainter>
#include <QRawFont>

#include <cstdio>

// Draws sheets of everything that is built into the program to be looked at:  make_sheets FOLDER

using namespace vx;

namespace {

constexpr double emInSpaces = 440.0 / 75;

QVector<uint> MusicCharacters()
{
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
    QImage sheet(columns * width, (characters.size() + columns - 1) / columns * height, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font(QStringLiteral("Brevicor12"));
    font.setPixelSize(qRound(space * emInSpaces));
    for (int n = 0; n < characters.size(); ++n) {
        const int left = n % columns * width;
        const int baseline = n / columns * height + space * 6;
        painter.setPen(QColor(0xd0, 0xd0, 0xd0));
        painter.drawRect(left, n / columns * height, width, height);
        for (int line = -2; line <= 2; ++line)
            painter.drawLine(left + space / 2, baseline + line * space, left + width - space / 2,
                             baseline + line * space);
        const QString text = QChar(characters[n]);
        painter.setFont(font);
        painter.setPen(Qt::blue);
        const double advance = QFontMetricsF(font).horizontalAdvance(text);
        painter.drawLine(QPointF(left + 2 * space, baseline), QPointF(left + 2 * space + advance, baseline));
        painter.setPen(QColor(0, 0, 0, 200));
        painter.drawText(QPointF(left + 2 * space, baseline), text);
        painter.setFont(QFont(QStringLiteral("Arial"), 8));
        painter.setPen(Qt::red);
        painter.drawText(left + 3, n / columns * height + 13, QString::number(characters[n] - 0xF000, 16).toUpper());
    }
    return sheet;
}

void Save(const QDir& folder, const char* name, const QImage& sheet)
{
    const QString path = folder.filePath(QString::fromUtf8(name));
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
    Save(folder, "glyphs.png", GlyphSheet(16));
    return 0;
}
