/*
 * Converts small PDF files in a temporary folder and checks the pages, the dialogs and which files
 * are left. Some tests call RunPdfConverter, which writes the target it is given; others call
 * ConvertPdfToTiff, which may ask the user, may change the target's name and leaves notes on the
 * pages it made; two start the program pdf2img64 themselves. Modal windows block the caller, so
 * whoever answers them is set up before the call. The counts of files show that no half-written
 * pages stay behind.
 */
#include "ImageEditor/Pdf/PdfConversion.h"

#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/GuiTest.h"
#include "Framework/IO/Folders.h"
#include "Framework/ModalWindows.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pdf/ConvertedPages.h"

#include <QDialogButtonBox>
#include <QDir>
#include <QImage>
#include <QMessageBox>
#include <QPainter>
#include <QPdfWriter>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <random>

#include <sys/file.h>

namespace vx {

namespace {

class PdfConversion : public GuiTest
{
protected:
    /// A5 pages; page n has a black square n inches from the top.
    void WritePdf(int pages) const
    {
        constexpr int Inch = 100;
        QPdfWriter writer(pdf);
        writer.setResolution(Inch);
        writer.setPageSize(QPageSize(QPageSize::A5));
        writer.setPageMargins(QMarginsF());
        QPainter painter(&writer);
        for (int page = 1; page <= pages; ++page) {
            // A5 is 8.27 inches high, so from page 9 on the square lies below the sheet and the
            // page is blank.
            painter.fillRect(Inch, page * Inch, Inch, Inch, Qt::black);
            if (page < pages)
                writer.newPage();
        }
    }

    // A file that cannot be opened reads as empty, which IsRunning relies on for a process that is
    // gone.
    static QByteArray Read(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    static void Write(const QString& path, const QByteArray& bytes)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    /// A process that has ended may still wait for somebody to ask how.
    static bool IsRunning(int process)
    {
        // The line reads like "812 (name) S 1". The name may itself hold spaces and brackets, so
        // the state is looked for two characters after the last bracket.
        const QByteArray state = Read(QStringLiteral("/proc/%1/stat").arg(process));
        return !state.isEmpty() && state.at(state.lastIndexOf(')') + 2) != 'Z';
    }

    int CountFiles() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(); }

    static void Press(QWidget& window, QDialogButtonBox::StandardButton button)
    {
        window.findChild<QDialogButtonBox*>()->button(button)->click();
    }

    // Comes first because both paths are built from it as the members are initialised. Its
    // destructor deletes the folder with all that the test left in it.
    const QTemporaryDir folder;
    const QString pdf = folder.filePath(QStringLiteral("-a b.pdf"));
    const QString tiff = folder.filePath(QStringLiteral("-a b.tif"));
};

} // namespace

TEST_F(PdfConversion, MakesGreyPagesAt350Dpi)
{
    WritePdf(3);
    CProgressInterface progress;
    ASSERT_TRUE(RunPdfConverter(pdf, tiff, progress));
    EXPECT_DOUBLE_EQ(progress.GetPosition(), 1);
    EXPECT_EQ(CountFiles(), 2);

    ImageList pages;
    int format = 0;
    ASSERT_EQ(OpenImageFilePages(tiff, pages, format), 0);
    ASSERT_EQ(pages.size(), 3u);
    for (int index = 0; index < 3; ++index) {
        EXPECT_EQ(ImageType(pages[index]), PixelType::Grey);
        EXPECT_EQ(GetImageResolutionX(pages[index]), 350);
        EXPECT_NEAR(ImageWidth(pages[index]), 148 / 25.4 * 350, 4);
        // Row 350 * inch + 175 and column 525 are the middle of a square: on the first page row
        // 525 is black there, and rows 875 and 1225 are white.
        for (int inch = 1; inch <= 3; ++inch)
            EXPECT_EQ(ImageRow(pages[index], inch * 350 + 175)[525], inch == index + 1 ? 0 : 255);
    }
}

/// Any other resolution would blur it.
TEST_F(PdfConversion, APageThatIsAScanKeepsItsPixels)
{
    constexpr int Dpi = 250, Margin = 20;
    QImage scan(Dpi * 5, Dpi * 7, QImage::Format_Grayscale8);
    std::mt19937 random(1);
    // Neighbouring pixels of noise have nothing in common, so resampling would show at once.
    for (int y = 0; y < scan.height(); ++y)
        std::generate_n(scan.scanLine(y), scan.width(), [&] { return random() % 2 == 0 ? 0 : 255; });
    {
        // The block ends the painter and then the writer, so that the file is complete before the
        // converter opens it.
        QPdfWriter writer(pdf);
        writer.setResolution(Dpi);
        writer.setPageSize(QPageSize(QSizeF(5.3, 7.3), QPageSize::Inch));
        writer.setPageMargins(QMarginsF());
        QPainter painter(&writer);
        // Without this Qt may store the picture as JPEG, which would alter its pixels.
        painter.setRenderHint(QPainter::LosslessImageRendering);
        // The scan lies half a pixel off the grid, and still has to come out unchanged from row
        // and column 20 on.
        painter.drawImage(QPointF(Margin + 0.5, Margin + 0.5), scan);
    }
    CProgressInterface progress;
    ASSERT_TRUE(RunPdfConverter(pdf, tiff, progress));

    ImageList pages;
    int format = 0;
    ASSERT_EQ(OpenImageFilePages(tiff, pages, format), 0);
    EXPECT_EQ(GetImageResolutionX(pages[0]), Dpi);
    for (int y = 0; y < scan.height(); ++y)
        ASSERT_TRUE(
            std::equal(scan.scanLine(y), scan.scanLine(y) + scan.width(), ImageRow(pages[0], y + Margin) + Margin))
            << "row " << y;
}

TEST_F(PdfConversion, WhatIsInTheWayIsNeitherWrittenToNorRemoved)
{
    WritePdf(1);
    const QString precious = tiff + QStringLiteral(".precious"), way = tiff + QStringLiteral(".part");
    const QStringList words = {
        QStringLiteral("-r"), QStringLiteral("72"), QStringLiteral("-gray"), QStringLiteral("-multipage"), pdf, tiff};
    Write(precious, "kept");
    // Writing through the link would overwrite the file behind it, so the converter must give up.
    // After that an ordinary file takes the link's place, with the same result.
    ASSERT_TRUE(QFile::link(precious, way));
    EXPECT_NE(QProcess::execute(AppFolderFilePath("pdf2img64").ToQString(), words), 0);
    EXPECT_EQ(Read(precious), QByteArray("kept"));
    ASSERT_TRUE(QFile::remove(way));
    ASSERT_TRUE(QFile::rename(precious, way));
    EXPECT_NE(QProcess::execute(AppFolderFilePath("pdf2img64").ToQString(), words), 0);
    EXPECT_EQ(Read(way), QByteArray("kept"));
}

TEST_F(PdfConversion, CancelLeavesNothingAndSaysNothing)
{
    WritePdf(3000);
    const WhenModal user([](QWidget& window) { Press(window, QDialogButtonBox::Cancel); });
    CString target = tiff;
    EXPECT_FALSE(ConvertPdfToTiff(pdf, target)); // a message would wait for ever
    EXPECT_TRUE(user.HasCome());
    EXPECT_EQ(CountFiles(), 1);
}

TEST_F(PdfConversion, AFailureIsToldAndKeepsTheOldPages)
{
    WritePdf(1);
    QByteArray locked = Read(pdf);
    const QByteArray key(32, 'x');
    // Gives the trailer an encryption entry whose two 32-byte strings are made up, so the file
    // counts as locked by a password.
    locked.replace("trailer\n<<", "trailer\n<< /ID [(a)(a)] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O (" + key +
                                      ") /U (" + key + ") >>");
    for (const QByteArray& bytes : {QByteArray("%PDF-1.4 and nothing else"), locked}) {
        Write(pdf, bytes);
        Write(tiff, "old");
        int messages = 0;
        QString told;
        QTimer user;
        // A timer answers here since several windows come: the progress window is passed over, the
        // question about the old pages is answered with converting again, and the message is
        // counted and closed. It fires inside the modal loops, while ConvertPdfToTiff is still
        // waiting.
        QObject::connect(&user, &QTimer::timeout, [&] {
            QWidget* window = QApplication::activeModalWidget();
            if (window == nullptr || window->objectName() == QLatin1String("CProgressDlg"))
                return;
            if (const auto* message = qobject_cast<QMessageBox*>(window)) {
                ++messages;
                told = message->text();
            }
            if (auto* again = window->findChild<QRadioButton*>(QStringLiteral("radio1")))
                again->click();
            Press(*window, QDialogButtonBox::Ok);
        });
        user.start(1);
        CString target = tiff;
        EXPECT_FALSE(ConvertPdfToTiff(pdf, target));
        EXPECT_EQ(messages, 1);
        EXPECT_EQ(told.contains(QLatin1String("password")), bytes == locked);
        EXPECT_EQ(Read(tiff), QByteArray("old"));
        EXPECT_EQ(CountFiles(), 2);
    }
}

TEST_F(PdfConversion, AFileThatIsThereStaysWhateverTheUserAnswers)
{
    const struct
    {
        // isConverted tells whether the converter made the pages in the way; used is the name that
        // the target has afterwards. Converting again leaves the old file alone and goes to a
        // second name.
        bool isConverted, choosesToConvert;
        const char* used;
    } cases[] = {
        {false, false, "-a b.tif"},
        {false, true, "-a b 2.tif"},
        {true, false, "-a b.tif"},
        {true, true, "-a b 2.tif"}, // A saved score may show the pages of a former PDF file.
    };
    for (const auto& [isConverted, choosesToConvert, used] : cases) {
        WritePdf(1);
        CProgressInterface progress;
        if (isConverted)
            ASSERT_TRUE(RunPdfConverter(pdf, tiff, progress));
        else
            Write(tiff, "the user's");
        const QByteArray before = Read(tiff);
        WritePdf(2);
        const WhenModal user([&](QWidget& window) {
            auto* again = window.findChild<QRadioButton*>(QStringLiteral("radio1"));
            auto* existing = window.findChild<QRadioButton*>(QStringLiteral("radio2"));
            EXPECT_EQ(again->isChecked(), isConverted) << "the PDF file is newer than these pages";
            EXPECT_FALSE(window.findChild<QLabel*>(QStringLiteral("static1"))->isVisibleTo(&window));
            (choosesToConvert ? again : existing)->click();
            Press(window, QDialogButtonBox::Ok);
        });
        CString target = tiff;
        EXPECT_TRUE(ConvertPdfToTiff(pdf, target));
        EXPECT_EQ(target, folder.filePath(QString::fromLatin1(used)));
        EXPECT_EQ(Read(tiff), before);
        // Pages made under the second name go, while those that were there before stay, so that
        // two files are left in each case.
        RemoveConvertedPages();
        EXPECT_EQ(CountFiles(), 2);
        EXPECT_TRUE(QFile::remove(tiff));
    }
}

/// What the program wrote down at its end would be lost if it were killed, so the notes are there from the beginning.
TEST_F(PdfConversion, PagesGoWithTheLastProgramThatUsesThem)
{
    const auto convert = [&] {
        WritePdf(1);
        CString target = tiff;
        ASSERT_TRUE(ConvertPdfToTiff(pdf, target));
        EXPECT_EQ(PdfOfConvertedPages(tiff), pdf);
    };
    const QDir notes(AppDataFilePath("ConvertedPages").ToQString());

    convert();
    {
        const QStringList names = notes.entryList(QDir::Files);
        ASSERT_EQ(names.size(), 1);
        QFile other(notes.filePath(names.front())); // another program, which is killed later on
        // A lock of flock belongs to the open file and not to the process, so this second opening
        // can stand for another program. Its shared lock says that the pages are in use, and ends
        // when the block closes the file.
        ASSERT_TRUE(other.open(QIODevice::ReadOnly) && flock(other.handle(), LOCK_SH) == 0);
        RemoveConvertedPages();
        RemoveLeftOverConvertedPages();
        EXPECT_TRUE(QFile::exists(tiff));
    }
    RemoveLeftOverConvertedPages();
    EXPECT_FALSE(QFile::exists(tiff));

    // Pages stay if somebody keeps them, if they were changed, or if their PDF file is another one
    // or gone.
    const std::function<void()> reasonsToStay[] = {
        [&] { KeepConvertedPages(tiff); },
        [&] { Write(tiff, "changed"); },
        [&] { Write(pdf, "another"); },
        [&] { QFile::remove(pdf); },
    };
    for (const auto& happens : reasonsToStay) {
        convert();
        happens();
        RemoveConvertedPages();
        RemoveLeftOverConvertedPages();
        // Succeeds only if the pages are still there, and clears the name for the next round.
        EXPECT_TRUE(QFile::remove(tiff));
        RemoveLeftOverConvertedPages();
        EXPECT_TRUE(notes.entryList(QDir::Files).isEmpty());
    }
}

/// As scanners do that write the same name again.
TEST_F(PdfConversion, AnotherPdfFileOfTheSameNameLeavesTheFormerPagesAlone)
{
    const auto convert = [&] {
        CString target = tiff;
        EXPECT_TRUE(ConvertPdfToTiff(pdf, target)); // without a question
        return target;
    };
    const CString second = folder.filePath(QStringLiteral("-a b 2.tif"));
    WritePdf(1);
    EXPECT_EQ(convert(), tiff);
    EXPECT_EQ(convert(), tiff);
    KeepConvertedPages(tiff); // by a saved score
    EXPECT_EQ(convert(), tiff);
    const QByteArray former = Read(tiff);
    // A year back, so that the new PDF file is older than the former pages and its date alone
    // would not give it away.
    const QDateTime longAgo = QDateTime::currentDateTime().addYears(-1);
    WritePdf(2);
    QFile file(pdf);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(longAgo, QFileDevice::FileModificationTime));
    file.close();
    EXPECT_EQ(convert(), second);
    EXPECT_EQ(convert(), second);
    EXPECT_EQ(Read(tiff), former);
    RemoveConvertedPages();
    EXPECT_EQ(CountFiles(), 2); // the new PDF file, and pages that no other file has any more
}

TEST_F(PdfConversion, TheConverterEndsWithTheProgram)
{
    WritePdf(3000);
    // The shell starts the converter in the background, prints its process number and waits. The
    // quotes keep the space in the paths together.
    const QString command = QStringLiteral("'%1' -r 350 -gray -multipage '%2' '%3' & echo $!; wait");
    QProcess program;
    program.start(QStringLiteral("sh"),
                  {QStringLiteral("-c"), command.arg(AppFolderFilePath("pdf2img64").ToQString(), pdf, tiff)});
    ASSERT_TRUE(program.waitForReadyRead());
    const int converter = program.readLine().toInt();
    ASSERT_TRUE(program.waitForReadyRead()); // It is at its first page.
    // Ends only the shell, and by a signal it cannot handle, so the converter has to notice by
    // itself that its parent is gone.
    program.kill();
    program.waitForFinished();
    EXPECT_TRUE(QTest::qWaitFor([=] { return !IsRunning(converter); }, 10000));
}

TEST_F(PdfConversion, NoticesThatTheFolderTakesNoPages)
{
    WritePdf(1);
    CProgressInterface progress;
    ConverterFault fault = ConverterFault::None;
    EXPECT_FALSE(RunPdfConverter(pdf, folder.filePath(QStringLiteral("none/a.tif")), progress, &fault));
    EXPECT_EQ(fault, ConverterFault::CannotWrite);
}

TEST_F(PdfConversion, APageThatLacksSomethingIsReported)
{
    static std::vector<int> reported;
    onRowsLost = [](const CString& path, int page) {
        EXPECT_EQ(PathFileNamePart(path), CString("-a b.pdf"));
        reported.push_back(page);
    };
    // Takes the handler away again even if an assertion ends the test early.
    const auto restore = qScopeGuard([] { onRowsLost = nullptr; });
    const QByteArray drawing = "10 10 50 50 re f ";
    QByteArray objects = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                         "2 0 obj<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 100 100]>>endobj\n";
    for (const char* page : {"3 0 obj<</Type/Page/Parent 2 0 R/Contents 6 0 R>>endobj\n",
                             "4 0 obj<</Type/Page/Parent 2 0 R/Contents 7 0 R>>endobj\n",
                             "5 0 obj<</Type/Page/Parent 2 0 R/Contents 6 0 R>>endobj\n"})
        objects += page;
    objects += "6 0 obj<</Length 17>>stream\n" + drawing + "\nendstream endobj\n";
    // Five odd bytes take the place of "10 10", so the stream keeps its stated length of 17 while
    // its drawing is spoilt. Only the second page uses it, which is reported as page 1, counted
    // from 0.
    objects +=
        "7 0 obj<</Length 17>>stream\n" + QByteArray(drawing).replace("10 10", "\1\2\3\4\5") + "\nendstream endobj\n";
    Write(pdf, objects + "trailer<</Root 1 0 R/Size 8>>\n%%EOF\n");
    CProgressInterface progress;
    ASSERT_TRUE(RunPdfConverter(pdf, tiff, progress));
    EXPECT_EQ(reported, std::vector<int>{1});
}

/// VX_DAMAGED_PDFS says how many are tried.
TEST_F(PdfConversion, DamagedFilesGiveReadablePagesOrNothing)
{
    WritePdf(1);
    const QByteArray whole = Read(pdf);
    std::mt19937 random(1);
    const int count = std::max(qEnvironmentVariableIntValue("VX_DAMAGED_PDFS"), 8);
    for (int round = 0; round < count; ++round) {
        // Every fourth round cuts the file at a random place, possibly to nothing; the rounds
        // between flip 3, 6 and 9 random bits of the whole file.
        QByteArray bytes = round % 4 == 0 ? whole.left(int(random() % whole.size())) : whole;
        for (int flip = 0; flip < round % 4 * 3; ++flip)
            bytes.data()[random() % bytes.size()] ^= char(1 << random() % 8);
        Write(pdf, bytes);
        QFile::remove(tiff);
        CProgressInterface progress;
        const bool converted = RunPdfConverter(pdf, tiff, progress);
        ToolkitImage page;
        EXPECT_EQ(OpenImageFilePage(tiff, 0, page) == 0, converted) << round;
        EXPECT_EQ(CountFiles(), 1 + converted) << round;
    }
}

TEST(ConverterProgress, TheLastLineCounts)
{
    const ConverterProgress reached =
        ParseConverterProgress(QStringLiteral("Processing page 4 of 12...\nnoise\nProcessing page 5 of 12...\n"));
    EXPECT_EQ(std::pair(reached.page, reached.count), std::pair(5, 12));
    // Page 0 means that no line told of any progress.
    EXPECT_EQ(ParseConverterProgress(QStringLiteral("noise")).page, 0);
}

} // namespace vx
