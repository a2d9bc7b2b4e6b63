/*
 * Checks the images and cursors that are built into the program: ids and paths have to lead to
 * files that can be decoded, with the expected sizes and hot spots. An id goes through
 * FindResourcePath to a path, which QImage then reads; a command first goes through
 * GetCommandImageId, which turns it and a column into an image id. The fixture calls InitResources
 * before a test body runs, and the tests share no other state.
 */
#include "Framework/GuiTest.h"
#include "Resources/Commands.h"
#include "Resources/ResourceData.h"
#include "Resources/SymbolCommands.h"

#include <QFile>
#include <QImageReader>
#include <QPainter>

#include <map>

using namespace vx;

namespace {

class Pictures : public GuiTest
{
protected:
    Pictures() { InitResources(); }

    // An unknown id counts as a failure but gives a null image, so the caller goes on and has to
    // check isNull() where it needs the picture.
    static QImage Load(ImageId id)
    {
        const char* path = FindResourcePath(ResourcePathTable::Images, id);
        EXPECT_NE(path, nullptr) << id;
        return path ? QImage(QString::fromUtf8(path)) : QImage();
    }
};

} // namespace

TEST_F(Pictures, EveryCommandPictureIsThereInAllStatesAndLikeNoOther)
{
    // The pixels of column 0, each with the command that showed them first.
    std::map<QByteArray, uint32_t> seen;
    for (size_t n = 0; n < resources::commandPictureCount; ++n) {
        const uint32_t command = resources::commandPictures[n].id;
        QImage states[8];
        for (int column = 0; column < 8; ++column) {
            // One common format, so that pictures from files of different kinds compare by their
            // pixels alone and constBits() below has one layout.
            states[column] = Load(GetCommandImageId(command, column)).convertToFormat(QImage::Format_ARGB32);
            ASSERT_FALSE(states[column].isNull()) << command << " column " << column;
        }
        // Columns 2, 3 and 4 have to differ from column 0, and columns 6 and 7 from column 4.
        // Columns 1 and 5 may look like others.
        for (const auto& [one, other] : {std::pair(0, 2), {0, 3}, {0, 4}, {4, 6}, {4, 7}})
            EXPECT_NE(states[one], states[other]) << command << " columns " << one << ", " << other;
        // The lists of undo and redo steps open from buttons that look the same beside their arrows.
        if (command == commands::RedoList)
            continue;
        // The array copies the pixels, so the key outlives `states`. Four bytes a pixel leave no
        // padding at the ends of the rows that could differ between equal pictures.
        const QByteArray pixels(reinterpret_cast<const char*>(states[0].constBits()), int(states[0].sizeInBytes()));
        // emplace() keeps an entry that is there already and returns it, so `other` names the
        // command that had this picture before.
        const auto [other, isNew] = seen.emplace(pixels, command);
        EXPECT_TRUE(isNew) << command << " looks like " << other->second;
    }
}

TEST_F(Pictures, FollowColumnVariantAndAlternative)
{
    // The column is added to the id of column 0. Save has one set of pictures, so another variant
    // or the alternative leads back to the same id, while the clef below has a second picture of
    // another size.
    const ImageId save = GetCommandImageId(commands::Save, 0);
    EXPECT_EQ(GetCommandImageId(commands::Save, 7), save + 7);
    EXPECT_EQ(GetCommandImageId(commands::Save, 0, 5), save);
    EXPECT_EQ(GetCommandImageId(commands::Save, 0, 0, true), save);
    // A command without a picture gives 0.
    EXPECT_EQ(GetCommandImageId(commands::Exit, 0), 0u);
    EXPECT_EQ(Load(GetCommandImageId(commands::PaletteTrebleClef, 0)).size(), QSize(31, 46));
    EXPECT_EQ(Load(GetCommandImageId(commands::PaletteTrebleClef, 0, 1, true)).size(), QSize(40, 40));
}

TEST_F(Pictures, SingleImagesHaveTheSizeThatTheirWindowsExpect)
{
    const std::tuple<ImageId, int, int> images[] = {
        {267, 32, 32},   {668, 120, 26},  {670, 29, 20},    {64249, 29, 20},   {64713, 14, 14},  {64717, 180, 14},
        {64245, 16, 16}, {64744, 30, 28}, {647942, 29, 20}, {647950, 180, 14}, {647953, 120, 26}};
    for (const auto& [id, width, height] : images)
        EXPECT_EQ(Load(id).size(), QSize(width, height)) << id;
    EXPECT_EQ(FindResourcePath(ResourcePathTable::Images, 1), nullptr);
}

TEST_F(Pictures, FilesThatAreNamedByTheirPathCanBeRead)
{
    // Names are found with and without the slash after the colon, and with capital letters just as
    // written, since resource paths tell these from small ones.
    for (const char* path : {":/cursors/palettes/1AAccent_del.cur",
                             ":/icons/other/BRIGHTNS.PNG",
                             ":/icons/other/DARKNESS.PNG",
                             ":/icons/other/kara_ball.svg",
                             ":/icons/other/maker_logo.svg",
                             ":/icons/other/relinkVisibilityLine.svg",
                             ":/icons/other/systemVisibilityLine.svg",
                             ":/icons/palettes/expandArrow_down.svg",
                             ":/icons/palettes/expandArrow_up.svg",
                             ":/icons/sub_window/VX64_logo.tif",
                             ":/icons/sub_window/minimize_window_down.svg",
                             ":/icons/task_window/TaskWindowLogo.svg",
                             ":/icons/task_window/TaskWindowTitleBar.svg",
                             ":/logo/VX64_Folio_banner_eng.png",
                             ":/logo/VX64_Folio_banner_ger.png",
                             ":/logo/VX64_Window_Logo.tif",
                             ":/splash/FolioSplash_eng.png",
                             ":/splash/FolioSplash_ger.png",
                             ":icons/midiconsole/arrow_up.svg",
                             ":icons/midiconsole/arrow_over.svg",
                             ":icons/midiconsole/arrow_down.svg",
                             ":icons/midiconsole/arrow_grey.svg"})
        EXPECT_FALSE(QImage(QString::fromUtf8(path)).isNull()) << path;
}

TEST_F(Pictures, CursorFilesHaveTheirHotSpot)
{
    // Each with the x and y of its hot spot.
    const std::tuple<CursorId, int, int> cursors[] = {{165, 1, 1},     {212, 16, 16}, {221, 2, 30},  {292, 16, 16},
                                                      {342, 14, 16},   {343, 14, 16}, {19353, 1, 1}, {20602, 1, 1},
                                                      {20603, 12, 12}, {20607, 1, 1}};
    for (const auto& [id, x, y] : cursors) {
        const char* path = FindResourcePath(ResourcePathTable::Cursors, id);
        ASSERT_NE(path, nullptr) << id;
        QFile file(QString::fromUtf8(path));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        // The headers before the one picture take 6 + 16 = 22 bytes, which leaves 2 when divided
        // by 4; the rest comes in fours.
        EXPECT_EQ(bytes.size() % 4, 2) << id; // what the reader of cursor files expects
        // The hot spot stands at bytes 10 and 12, low byte first. The low bytes are enough for
        // values up to 30.
        EXPECT_EQ(int(bytes[10]), x) << id;
        EXPECT_EQ(int(bytes[12]), y) << id;
        EXPECT_EQ(QImage(QString::fromUtf8(path)).size(), QSize(32, 32)) << id;
    }
}

TEST_F(Pictures, PaletteToolsHaveACursorForEveryWayToUseThem)
{
    // Not a hot spot that is expected, so that (1, 1) below proves that DrawToolCursor has set it.
    QPoint hotSpot(7, 7);
    const QImage insert = DrawToolCursor(16403, hotSpot).toImage();
    EXPECT_EQ(hotSpot, QPoint(1, 1));
    EXPECT_FALSE(insert.isNull());
    EXPECT_NE(DrawToolCursor(16403 + 512, hotSpot).toImage(), insert);
    EXPECT_NE(DrawToolCursor(16403 + 2048, hotSpot).toImage(), insert);
    // The ways are sums: 768, 832 and 896 come alone, with 512 added (1280, 1344, 1408) and with
    // 2048 added (2816, 2880, 2944). The highest value, 16408 + 2944 = 19352, stays just below
    // 19353, which is a cursor file in the test above.
    for (CursorId value = 16404; value <= 16408; ++value)
        for (const CursorId way : {0, 512, 768, 832, 896, 2048, 2816, 2880, 2944, 1280, 1344, 1408})
            EXPECT_FALSE(DrawToolCursor(value + way, hotSpot).isNull()) << value + way;
    // This id belongs to a cursor file, not to a tool, and gives a null pixmap.
    EXPECT_TRUE(DrawToolCursor(20603, hotSpot).isNull());
}
