/*
 * Saves a score whose page images are at paths that do not exist, opens it again and checks which
 * picture takes their place. The fixture starts the program and saves a first version. A test then
 * puts files where the program may look, sets replies for the questions it expects and calls
 * ImageAfterOpening(). That call closes the document and reads the file anew, so a changed image
 * list must be saved before it, and references into the old document are not valid after it.
 */
#include "App/ProgramTest.h"
#include "ImageEditor/ImageFiles.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "UI/ScoreView/EMFFrame.h"

#include <QImage>
#include <QPainter>
#include <QPdfWriter>
#include <QStandardPaths>

namespace vx {

namespace {

class MissingImages : public ProgramTest
{
protected:
    /// The score "song.enf" was recognised from a file that is gone.
    MissingImages()
    {
        Start({MakeScore("song.enf")});
        // As a wildcard pattern, "page [1].bmp" would match "page 1.bmp" and not itself, so the
        // brackets show whether names are taken literally. The folder is written in Windows style,
        // which has to be split correctly on other systems too.
        Images() = {{"C:\\Scans\\page [1].bmp", 0}};
        ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    }

    PageImageList& Images() const { return ActiveDocument()->GetScore().GetParts().front()->pageImages; }

    // An unused reply means that an expected question was not asked, and counts as a failure.
    CString ImageAfterOpening()
    {
        Run(commands::Close);
        Open(PathOf("song.enf"));
        EXPECT_TRUE(replies.empty());
        return Images().front().path;
    }

    CEMFSplitter::Panes ShownPanes() const
    {
        return static_cast<CEMFFrame*>(app->GetFrame()->GetCurrentFrame())->GetSplitter().GetVisiblePanes();
    }

    // The folder is created if needed. The format is given explicitly, so the suffix of the path
    // has no influence on it. The path is returned for comparison with the result.
    static CString MakePicture(const CString& path)
    {
        QImage picture(40, 40, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QFileInfo(path.ToQString()).dir().mkpath(QStringLiteral("."));
        EXPECT_TRUE(picture.save(path.ToQString(), "bmp"));
        return path;
    }
};

} // namespace

TEST_F(MissingImages, AreFoundBesideTheScoreWithoutAQuestion)
{
    // This has the name of the score but cannot be read as a picture, so it must be passed over
    // for the BMP file.
    MakeFile("song.TIF", "no picture");
    MakePicture(PathOf("song.bmp"));
    EXPECT_EQ(ImageAfterOpening(), PathOf("song.bmp"));
    EXPECT_EQ(ShownPanes(), CEMFSplitter::Panes::Both);
    // The files pile up, and each must win over those before it: the image's own name beats the
    // score's name, and the same case beats a different one. The saved score still has the old
    // path in every round.
    for (const char* better : {"PAGE [1].BMP", "page [1].bmp"}) {
        MakePicture(PathOf(better));
        EXPECT_EQ(ImageAfterOpening(), PathOf(better));
    }
}

TEST_F(MissingImages, CanBePagesOfAPdfFile)
{
    // The painter is declared after the writer and destroyed before it, so the PDF file is
    // complete on return. It has two pages, the second one empty.
    const auto makeScan = [&](const char* name) {
        QPdfWriter writer(PathOf(name).ToQString());
        QPainter painter(&writer);
        painter.drawText(1000, 1000, QStringLiteral("first"));
        writer.newPage();
    };
    makeScan("song.PDF");
    // Pages count from 0, so the score belongs to the second page.
    Images() = {{"/gone/song 1.tif", 1}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    const Reply no = Press(QDialogButtonBox::No), yes = Press(QDialogButtonBox::Yes);
    // On "No" the path stays as it was and no TIFF file is made. On "Yes" both pages are
    // converted, not just the one in use.
    replies = {no};
    EXPECT_EQ(ImageAfterOpening(), "/gone/song 1.tif");
    EXPECT_FALSE(QFile::exists(PathOf("song.tif").ToQString()));
    replies = {yes};
    EXPECT_EQ(ImageAfterOpening(), PathOf("song.tif"));
    int count = 0;
    GetImageFilePageCount(PathOf("song.tif"), count);
    EXPECT_EQ(count, 2);

    // The score may have been saved there as a PDF file, too.
    QFile::remove(PathOf("song.PDF").ToQString());
    QFile::remove(PathOf("song.tif").ToQString());
    ASSERT_TRUE(PagePrinter(ActiveDocument()->GetScore(), 100).WritePdf(PathOf("song.pdf").ToQString()));
    Images() = {{"/gone/song 1.tif", 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    // No conversion is offered for the program's own print of the score, so the reply is OK to the
    // general question and not "Yes" or "No".
    replies = {Press(QDialogButtonBox::Ok)};
    EXPECT_EQ(ImageAfterOpening(), "/gone/song 1.tif");

    // Scores from elsewhere name the PDF file itself.
    Images() = {{PathOf("song.pdf"), 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    replies = {yes};
    EXPECT_EQ(ImageAfterOpening(), PathOf("song.tif"));

    // That may be any file of the user's. Nothing is made beside it.
    QDir(PathOf("").ToQString()).mkdir(QStringLiteral("letters"));
    QFile::rename(PathOf("song.pdf").ToQString(), PathOf("letters/bill.pdf").ToQString());
    Images() = {{PathOf("letters/bill.pdf"), 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    // Otherwise this file, which bears the score's name, could be found and the question would not
    // come up.
    QFile::remove(PathOf("song.tif").ToQString());
    replies = {Press(QDialogButtonBox::Ok)}; // to leave the pages out
    ImageAfterOpening();
    EXPECT_FALSE(QFile::exists(PathOf("letters/bill.tif").ToQString()));

    // It may have come here together with the score, which has another name.
    makeScan("scan.PDF");
    Images() = {{"/gone/scan.tif", 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    replies = {yes};
    EXPECT_EQ(ImageAfterOpening(), PathOf("scan.tif"));
}

TEST_F(MissingImages, AreSearchedInTheHomeDirectoryWhenTheUserWishes)
{
    const Reply ok = Press(QDialogButtonBox::Ok);
    const Reply search = [](QWidget& window) { Find<QAbstractButton>(window, "radioButtonSearch").click(); };
    // The first reply merely chooses the option, and OK is a reply of its own.
    replies = {search, ok};
    const CString old = ImageAfterOpening();
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages.front().startsWith(QLatin1String("Searching failed")));

    const CString moved = MakePicture(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) +
                                      QStringLiteral("/old/page [1].bmp"));
    // The picture exists now, but it lies outside the score's folder and must not be used unless
    // the search is chosen. The score is then shown without an image pane.
    replies = {ok};
    EXPECT_EQ(ImageAfterOpening(), old);
    EXPECT_EQ(ShownPanes(), CEMFSplitter::Panes::ScoreOnly);
    replies = {search, ok};
    EXPECT_EQ(ImageAfterOpening(), moved);
    EXPECT_EQ(messages.size(), 1);
}

TEST_F(MissingImages, AreFoundAmongThePagesOfTheirOwnPiece)
{
    const QString home = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const auto put = [&](const char* folder, int page) {
        return MakePicture(home + QStringLiteral("/%1/page %2.bmp").arg(QLatin1String(folder)).arg(page));
    };
    const Reply search = [](QWidget& window) { Find<QAbstractButton>(window, "radioButtonSearch").click(); };
    // These folders come before and after the right one in the alphabet, so taking the first or
    // the last hit would fail.
    for (const char* others : {"a", "z"})
        put(others, 1);
    const CString first = put("moved/quartet", 1), second = put("moved/quartet", 2);
    const CString song = put("songs", 1);
    // The first two images belong together and fit "moved/quartet", which has both pages. The
    // third also has the name "page 1", but its old folder was called "songs", and that decides.
    // The suffix may differ: TIF is wanted and BMP found.
    Images() = {{"/gone/scans/page 1.tif", 0}, {"/gone/scans/page 2.tif", 0}, {"/gone/songs/page 1.tif", 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    replies = {search, Press(QDialogButtonBox::Ok)};
    EXPECT_EQ(ImageAfterOpening(), first);
    EXPECT_EQ(Images().at(1).path, second);
    EXPECT_EQ(Images().at(2).path, song) << "the folder has its name";

    const CString beside = MakePicture(PathOf("page 1.bmp"));
    Images() = {{"/gone/scans/page 1.tif", 0}, {"/gone/scans/page 2.tif", 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    replies = {search, Press(QDialogButtonBox::Ok)};
    EXPECT_EQ(ImageAfterOpening(), first) << "the one beside the score has no second page";
    Images() = {{"/gone/scans/page 1.bmp", 0}, {"/gone/scans/page 2.bmp", 0}};
    ActiveDocument()->SaveInFormat(PathOf("song.enf"), SaveFormat::Enf);
    // Page 2 is still missing beside the score, so the question comes up even though page 1 is
    // found there.
    replies = {Press(QDialogButtonBox::Ok)};
    EXPECT_EQ(ImageAfterOpening(), beside) << "when the user wants no search, it is better than nothing";
}

} // namespace vx
