#include "ImageEditor/DibConversion.h"
#include "ImageEditor/ForeignTiff.h"
#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pictures.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <random>

namespace vx {

/// Files of every kind, cut short and with wrong bits, go through every reader. What is looked for shows in the
/// sanitised build; here a page must at least be whole or absent.
class DamagedFiles : public testing::Test
{
protected:
    static QByteArray Contents(const CString& path)
    {
        QFile file(path.ToQString());
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    QByteArray Damage(QByteArray contents)
    {
        const auto upTo = [this](int end) { return int(random() % unsigned(end)); };
        if (random() % 4 == 0)
            contents.truncate(upTo(contents.size()));
        for (int i = 1 + upTo(6); i > 0 && !contents.isEmpty(); --i) {
            // Most of the harm lies in the headers: at the start, and in TIFF files at the end.
            const int range = std::min(contents.size(), random() % 2 == 0 ? 300 : contents.size());
            const int place = random() % 2 == 0 ? upTo(range) : contents.size() - 1 - upTo(range);
            contents[place] = char(random() % 2 == 0 ? contents[place] ^ 1 << upTo(8) : random());
        }
        return contents;
    }

    void ReadInEveryWay(const QByteArray& contents)
    {
        QFile file(path.ToQString());
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(contents) == contents.size());
        file.close();

        ImageList pages;
        int format = 0, count = 0;
        const bool areRead = OpenImageFilePages(path, pages, format) == 0;
        EXPECT_EQ(areRead, !pages.empty());
        for (const ToolkitImage& page : pages)
            EXPECT_EQ(page.dib.size(), page.bitsOffset + size_t(page.stride) * ImageHeight(page));
        const bool isCounted = GetImageFilePageCount(path, count) == 0;
        EXPECT_EQ(isCounted, count > 0);
        CGear gear;
        const bool isLoaded = gear.LoadPage(path, 2) == 0;
        EXPECT_EQ(isLoaded, gear.HasPixelData());
        if (random() % 8 == 0)
            WriteTiffImage(path, added, TiffGroup4, true); // reads what is there to link the page to it
        if (contents.size() > 14)
            ImageFromDibBlock(reinterpret_cast<const uint8_t*>(contents.data()) + 14, size_t(contents.size()) - 14);
    }

    /// Other damage: --gtest_shuffle --gtest_random_seed=N
    std::minstd_rand random{unsigned(testing::UnitTest::GetInstance()->random_seed()) + 7};
    QTemporaryDir folder;
    const CString path{folder.filePath(QStringLiteral("file"))};
    const ToolkitImage added = BilevelPicture({"#"});
};

TEST_F(DamagedFiles, TiffFilesAreReadOrRefused)
{
    const Rows picture(20, "#..##...####....##..#..#...###.#");
    for (const ForeignTiff& page : ReadableTiffs) {
        TIFF* tiff = TIFFOpen(path, "w");
        AddForeignPage(tiff, page, picture);
        AddForeignPage(tiff, page, picture);
        TIFFClose(tiff);
        const QByteArray whole = Contents(path);
        for (int i = 0; i < 40; ++i)
            ReadInEveryWay(Damage(whole));
    }
}

TEST_F(DamagedFiles, BmpFilesAreReadOrRefused)
{
    for (const PixelType type :
         {PixelType::Bilevel, PixelType::Grey16, PixelType::Grey, PixelType::Rgb, PixelType::Rgba}) {
        ImageList pages(1);
        ASSERT_EQ(CreateImage(pages[0], 5, 13, type), ImageOk);
        ASSERT_EQ(WriteImageList(path, pages, BmpFormat), 0);
        const QByteArray whole = Contents(path);
        for (int i = 0; i < 60; ++i)
            ReadInEveryWay(Damage(whole));
    }
}

} // namespace vx
