// Documents from opening to closing, as their user sees them.

#include "Desktop/DrawingsTest.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QPixmapCache>

#include <csignal>

#include <malloc.h>
#include <sys/resource.h>
#include <sys/stat.h>

namespace vx {

namespace {

/// Nothing longer than this can be written while it lives: as on a full disk.
class FullDisk
{
public:
    // Lowers the limit for the whole process, so everything written meanwhile is affected, not
    // just the drawing.
    explicit FullDisk(rlim_t bytes)
    {
        // By default this signal ends the process. Ignored, it lets the write fail with an error
        // that the program can report.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &former);
        // Only the soft limit goes down. The hard one stays, as an ordinary process could not
        // raise it again in the destructor.
        const rlimit limit{bytes, former.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &former); }

private:
    rlimit former;
};

class DocumentWindows : public DrawingsTest
{
protected:
    /// How many shapes the file has.
    static size_t ShapesIn(const CString& path)
    {
        // Reads the file into a document of its own, so the count shows what was saved and not
        // what a window holds. A file that cannot be opened counts as 0.
        CDrawingDocument drawing;
        return drawing.OnOpenDocument(path) ? drawing.GetShapes().size() : 0;
    }

    // Adds a default shape, which also marks the document as modified: a file made with one shape
    // has two once this is saved.
    void Change(int index = 0) { Document(index).Add({}); }

    /// Enters the name in the save dialog that comes next; without a name the dialog is cancelled.
    void AnswerSaveDialog(const char* name)
    {
        const QString path = *name != 0 ? PathOf(name).ToQString() : QString();
        // Saving runs the dialog in an event loop of its own and returns only when it is closed,
        // so the answer has to come from a timer started beforehand. It looks every millisecond
        // until the dialog is visible.
        auto* timer = new QTimer(application.get());
        QObject::connect(timer, &QTimer::timeout, [this, timer, path] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            if (!dialog || !dialog->isVisible())
                return;
            // Ends the polling, or the same answer would go to the next save dialog as well.
            timer->deleteLater();
            auto* edit = dialog->findChild<QLineEdit*>();
            // Read before the text is replaced, so that tests can check what the program proposed.
            proposedName = edit->text();
            edit->setText(path);
            // accept() is protected in QFileDialog but public in QDialog, hence the cast.
            path.isEmpty() ? dialog->reject() : static_cast<QDialog*>(dialog)->accept();
        });
        timer->start(1);
    }

    QString proposedName;
};

} // namespace

TEST_F(DocumentWindows, SeveralWindowsOnOneDocument)
{
    Start({MakeFile("drawing.drawing")});
    Change();
    // Prepared already here, but used only when the last window closes: closing the first of two
    // must not ask.
    Answer({QMessageBox::Cancel});
    Run(commands::NewWindow);
    EXPECT_EQ(Titles(), (QStringList{QStringLiteral("drawing:1"), QStringLiteral("drawing:2")}));

    Area().subWindowList().first()->close();
    EXPECT_EQ(Titles(), QStringList(QStringLiteral("drawing")));
    EXPECT_TRUE(questions.isEmpty());

    Area().subWindowList().first()->close();
    EXPECT_EQ(questions, QStringList(QStringLiteral("Save changes to drawing?")));
    EXPECT_EQ(Titles().size(), 1);
}

TEST_F(DocumentWindows, ClosingAModifiedDocumentAsks)
{
    // The order matters, as each case goes on from the one before. Cancel leaves the drawing open
    // with two shapes, so the second case changes nothing more and discards them. The third opens
    // the file again with one shape, adds one and fails to save; the fourth saves these two.
    const struct
    {
        QMessageBox::StandardButton answer;
        bool diskIsFull;
        bool closes;
        size_t shapesInFile;
    } cases[] = {
        {QMessageBox::Cancel, false, false, 1},
        {QMessageBox::No, false, true, 1},
        {QMessageBox::Yes, true, false, 1},
        {QMessageBox::Yes, false, true, 2},
    };
    const CString path = MakeFile("drawing.drawing");
    Start({path});
    for (const auto& test : cases) {
        SCOPED_TRACE(test.answer);
        application->OpenDocumentPath(path);
        // Two shapes mean that the drawing is still open from the case before, with its change not
        // saved.
        if (Document().GetShapes().size() == 1)
            Change();
        Answer({test.answer, QMessageBox::Ok});
        {
            // Ten bytes are less than a single shape takes, with one byte for its kind and sixteen
            // for its two points. The inner block lifts the limit before the results are checked.
            const std::unique_ptr<FullDisk> disk(test.diskIsFull ? new FullDisk(10) : nullptr);
            Area().subWindowList().first()->close();
        }
        EXPECT_EQ(Documents().empty(), test.closes);
        // On a full disk the failure is reported after the question whether to save, which makes
        // two.
        EXPECT_EQ(questions.size(), test.diskIsFull ? 2 : 1) << questions.join(QLatin1Char('|')).toStdString();
        EXPECT_EQ(ShapesIn(path), test.shapesInFile);
        EXPECT_TRUE(test.closes || Document().IsModified());
    }
}

TEST_F(DocumentWindows, QuittingAsksForEachModifiedDocument)
{
    Start({MakeFile("a.drawing"), MakeFile("b.drawing"), MakeFile("c.drawing")});
    for (int i = 0; i < 3; ++i)
        Change(i);
    // The first two drawings were given up with No, yet Cancel at the third keeps all of them
    // open: nothing closes before every question is answered.
    EXPECT_FALSE(Quit({QMessageBox::No, QMessageBox::No, QMessageBox::Cancel}));
    EXPECT_EQ(questions.size(), 3);
    EXPECT_EQ(Documents().size(), 3u);
    EXPECT_TRUE(Frame().isVisible());

    EXPECT_TRUE(Quit({QMessageBox::No}));
    EXPECT_TRUE(Documents().empty());
}

TEST_F(DocumentWindows, NewDocumentsAreNumbered)
{
    Start();
    application->OpenDocumentPath(MakeFile("a.drawing"));
    Run(commands::New);
    // The start without files made Drawing1. Opening a file in between uses up no number, so the
    // next new one is Drawing2.
    EXPECT_EQ(Titles(), (QStringList{QStringLiteral("Drawing1"), QStringLiteral("a"), QStringLiteral("Drawing2")}));
    AnswerSaveDialog("");
    // The proposed name ends before the colon and gets the extension.
    Document().SetTitle("Trio: finale");
    EXPECT_FALSE(Document().Save());
    EXPECT_EQ(proposedName, QStringLiteral("Trio.drawing"));
}

TEST_F(DocumentWindows, JapaneseNamesInAFolderWithADot)
{
    // The second file has no extension, but its folder has a dot. Whoever looks for the last dot
    // in the whole path would take "scores/sonata" for the extension.
    Start({MakeFile("my.scores/楽譜 1.drawing"), MakeFile("my.scores/sonata")});
    EXPECT_EQ(Titles(), (QStringList{QStringLiteral("楽譜 1"), QStringLiteral("sonata")}));
    for (int i = 0; i < 2; ++i) {
        Change(i);
        EXPECT_TRUE(Document(i).Save());
        EXPECT_FALSE(Document(i).IsModified());
        EXPECT_EQ(ShapesIn(Document(i).GetPathName()), 2u);
    }
}

TEST_F(DocumentWindows, AFileThatMayNotBeWrittenIsLeftAlone)
{
    const CString path = MakeFile("old.drawing");
    Start({path});
    Change();
    chmod(path, 0444);
    // Entered without an extension, to see that saving adds it.
    AnswerSaveDialog("new");
    EXPECT_TRUE(Document().Save());
    EXPECT_EQ(proposedName, QStringLiteral("old.drawing"));
    EXPECT_EQ(Document().GetPathName(), PathOf("new.drawing")) << "with the extension of drawings";
    EXPECT_EQ(ShapesIn(path), 1u);
    EXPECT_EQ(ShapesIn(PathOf("new.drawing")), 2u);

    // Cancelled, nothing changes
    Change();
    // The document now belongs to the new file, so this one is locked to bring up the dialog
    // again.
    chmod(PathOf("new.drawing"), 0444);
    AnswerSaveDialog("");
    EXPECT_FALSE(Document().Save());
    EXPECT_EQ(Document().GetPathName(), PathOf("new.drawing"));
    EXPECT_TRUE(Document().IsModified());
}

TEST_F(DocumentWindows, AFailedSaveRemovesOnlyWhatItMade)
{
    const CString other = MakeFile("other.drawing");
    Start({MakeFile("drawing.drawing")});
    Change();
    // One answer serves for both failures below.
    Answer({QMessageBox::Ok});
    {
        const FullDisk disk(10);
        // This file does not exist yet, so nothing of it may remain. The next one exists and must
        // keep its one shape.
        EXPECT_FALSE(Document().SaveAs(PathOf("new.drawing"), true));
        EXPECT_FALSE(Document().SaveAs(other, true));
    }
    EXPECT_EQ(questions.size(), 2);
    EXPECT_FALSE(QFile::exists(PathOf("new.drawing").ToQString()));
    EXPECT_EQ(ShapesIn(other), 1u);
    EXPECT_EQ(Document().GetPathName(), PathOf("drawing.drawing"));
}

TEST_F(DocumentWindows, FilesThatCannotBeReadAreReported)
{
    const CString damaged = PathOf("damaged.drawing");
    QFile file(damaged.ToQString());
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The first four bytes differ from the mark that a drawing starts with, so loading stops right
    // there.
    file.write("no drawing");
    file.close();
    Start({MakeFile("good.drawing")});
    Answer({QMessageBox::Ok});
    EXPECT_FALSE(application->OpenDocumentPath(damaged));
    EXPECT_FALSE(application->OpenDocumentPath(PathOf("missing.drawing")));
    EXPECT_EQ(questions.size(), 2);
    EXPECT_TRUE(questions.value(0).contains(QStringLiteral("damaged")));
    EXPECT_EQ(Titles(), QStringList(QStringLiteral("good")));
    EXPECT_EQ(Documents().size(), 1u);
}

TEST_F(DocumentWindows, RecentFilesStayAndAreOpenedAgain)
{
    const CString first = MakeFile("A&B.drawing");
    const CString second = MakeFile("second.drawing");
    // The file opened last leads the list, so the first one is opened second.
    Start({second, first});
    // The list must therefore have been stored when the files were opened, not at the end of the
    // program.
    Stop(); // without an orderly end

    Start();
    const auto items = [] {
        // The menu is brought up to date first, as its entries change with the list of files.
        GetAcceleratorManager().UpdateCommandStates();
        QStringList texts;
        const QMenu* menu = FindActionMenu(*GetAcceleratorManager().FindAction(commands::RecentFile1)).menu;
        for (const QAction* action : menu->actions())
            if (action->text().endsWith(QStringLiteral(".drawing")))
                texts.append(action->text());
        return texts;
    };
    // A single & would mark a key in a menu text, so the one in the file name appears doubled.
    const QStringList both{QStringLiteral("&1 ") + PathOf("A&&B.drawing").ToQString(),
                           QStringLiteral("&2 ") + second.ToQString()};
    EXPECT_EQ(items(), both);

    Run(commands::RecentFile1);
    // The start without files opened an empty drawing, so the recent file becomes the second
    // document.
    ASSERT_EQ(Documents().size(), 2u);
    EXPECT_EQ(Document(1).GetPathName(), first);
    Run(commands::RecentFile1);
    EXPECT_EQ(Documents().size(), 2u) << "it is open already";
    EXPECT_EQ(items(), both);

    QFile::remove(second.ToQString());
    Answer({QMessageBox::Ok});
    Run(commands::RecentFile2);
    EXPECT_EQ(questions.size(), 1);
    // A file that is gone is reported once and then leaves the list.
    EXPECT_EQ(items(), both.mid(0, 1));
}

TEST_F(DocumentWindows, OpenAndCloseManyTimes)
{
    const CString path = MakeFile("drawing.drawing", 20);
    Start({path});
    // Counted while the drawing is open. At the end it is closed, so one frame fewer is expected.
    const auto frames = CFrameWnd::GetFrames().size();
    const auto memoryInUse = [] {
        // Cached pixmaps would otherwise count as memory that was not given back.
        QPixmapCache::clear();
        return mallinfo2().uordblks;
    };
    size_t memory = 0;
    for (int round = 0; round < 200; ++round) {
        // The first 50 rounds fill whatever is allocated once and kept. The other 150, at a
        // thousand bytes each, give the limit of 150,000 below.
        if (round == 50)
            memory = memoryInUse();
        application->OpenDocumentPath(path);
        Run(commands::SplitWindow);
        Run(commands::NewWindow);
        Run(round % 3 == 0 ? commands::TabbedView : commands::TileWindows);
        // In even rounds one of the two windows goes first, so Close is tried with one window and
        // with two.
        if (round % 2 == 0)
            Area().subWindowList().first()->close();
        Run(commands::Close);
        QTest::qWait(0); // also deletes what waits for it
        ASSERT_TRUE(Documents().empty());
        ASSERT_TRUE(Area().subWindowList().isEmpty());
    }
    EXPECT_EQ(CFrameWnd::GetFrames().size(), frames - 1);
    EXPECT_LT(memoryInUse(), memory + 150'000) << "a thousand bytes a round: less than any window takes";
}

} // namespace vx
