/*
 * Checks the two sources of cursors. Theme cursors are looked up by number and stay in a cache
 * until it is cleared, while a cursor file gives a new object owned by the caller. The file test
 * builds its bytes in memory, writes them to a temporary folder and reads them back, first whole
 * and then with wrong lengths.
 */
#include "Framework/Windows/Cursor.h"

#include "Framework/GuiTest.h"

#include <QFile>
#include <QPixmap>
#include <QTemporaryDir>

namespace vx {

using CursorTest = GuiTest;

TEST_F(CursorTest, ThemeCursorsAreKept)
{
    const CCursor* const hand = LoadThemeCursor(32649);
    ASSERT_NE(hand, nullptr);
    EXPECT_EQ(hand->GetQCursor().shape(), Qt::OpenHandCursor);
    EXPECT_EQ(FindCachedCursor(32649), hand);
    EXPECT_EQ(LoadThemeCursor(32600), nullptr);
    ClearCursorCache();
    EXPECT_EQ(FindCachedCursor(32649), nullptr);
}

/// A black and white cursor of 32 x 32 pixels, all of them black.
TEST_F(CursorTest, FilesGiveTheirHotSpot)
{
    const char head[] = {0, 0, 2, 0,  1, 0, 32, 32, 2, 0, 5, 0,  7, 0, 0x30, 1, 0, 0, 22,
                         0, 0, 0, 40, 0, 0, 0,  32, 0, 0, 0, 64, 0, 0, 0,    1, 0, 1};
    QByteArray bytes(head, sizeof head);
    // resize leaves the added bytes undefined, so they are filled with zeros below.
    bytes.resize(326);
    std::fill(bytes.begin() + sizeof head, bytes.end(), 0);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("test.cur"));
    const auto write = [&] {
        QFile file(path);
        // A failed ASSERT_TRUE leaves just this lambda; the file is closed, and so flushed, when
        // the lambda returns.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    };
    write();
    const std::unique_ptr<CCursor> cursor = ReadCursorFile(path);
    ASSERT_NE(cursor, nullptr);
    EXPECT_EQ(cursor->GetQCursor().hotSpot(), QPoint(5, 7));
    EXPECT_EQ(cursor->GetQCursor().pixmap().size(), QSize(32, 32));
    // Two bytes beyond the expected 326 are refused just like files cut short, down to an empty
    // one.
    for (const int length : {328, 66, 2, 0}) {
        bytes.resize(length);
        write();
        EXPECT_EQ(ReadCursorFile(path), nullptr) << length;
    }
}

} // namespace vx
