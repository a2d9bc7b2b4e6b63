/*
 * Prints to PDF files and reads them back with pdftotext and pdfinfo, so the tests judge the pages
 * that really came out. PrintDocument calls the view's overrides: PreparePrinting sets range, file
 * and paper and may show the dialog, then come BeginPrinting, PrepareContext and OnPrintPage for
 * the pages, and EndPrinting. NumbersView logs these steps and prints each page's number, which
 * makes order and range readable as text.
 */
#include "Framework/Document/PrintJobInfo.h"
#include "Framework/Document/ViewTest.h"
#include "Framework/GDI/DC.h"
#include "Framework/ModalWindows.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTemporaryDir>

namespace vx {

namespace {

/// Prints on each page its number.
class NumbersView : public CView
{
public:
    explicit NumbersView(const QString& path) : path(path) {}

    void OnDraw(CDC&) override {}
    bool PreparePrinting(PrintJobInfo& job) override
    {
        job.pageCount = pageCount;
        job.firstPage = firstPage;
        job.lastPage = lastPage;
        job.printer.setOutputFileName(path);
        if (paper.isValid())
            job.printer.setPageSize(paper);
        // False gives the job up before BeginPrinting, which is what happens when the user closes
        // the dialog.
        return !useDialog || RunPrintDialog(job);
    }
    void BeginPrinting(CDC& context, PrintJobInfo& job) override
    {
        steps += "begin ";
        EXPECT_TRUE(context.IsPrinting());
        EXPECT_EQ(job.drawRect.TopLeft(), CPoint());
    }
    void PrepareContext(CDC& context, PrintJobInfo* job) override
    {
        // Must come before the lines below, so that the view has the last word on whether printing
        // goes on. With realPageCount 3 the flag is raised for pages 1 to 3 and page 4 ends the
        // job.
        CView::PrepareContext(context, job);
        if (job->currentPage <= realPageCount)
            job->continuePrinting = true;
    }
    void OnPrintPage(CDC& context, PrintJobInfo& job) override
    {
        steps += std::to_string(job.currentPage) + " ";
        context.DrawStringAt(100, 100, std::to_string(job.currentPage).c_str());
    }
    void EndPrinting(PrintJobInfo&) override { steps += "end"; }

    const QString path;
    int pageCount = 7;
    int realPageCount = 0;
    int firstPage = 0;
    int lastPage = 0;
    bool useDialog = false;
    QPageSize paper;
    std::string steps;
};

QString OutputOf(const char* tool, const QStringList& arguments)
{
    QProcess reader;
    reader.start(QString::fromUtf8(tool), arguments);
    reader.waitForFinished(-1);
    // Turns line breaks and the form feeds between pages into single blanks, so three pages read
    // as "1 2 3".
    return QString::fromUtf8(reader.readAllStandardOutput()).simplified();
}

QString ReadPages(const QString& path) { return OutputOf("pdftotext", {path, QStringLiteral("-")}); }

} // namespace

class PrintingTest : public GuiTest
{
protected:
    PrintingTest() : view(folder.filePath(QStringLiteral("numbers.pdf"))) {}

    // Must be declared before the view, whose path is made from it.
    QTemporaryDir folder;
    NumbersView view;
};

TEST_F(PrintingTest, PrintsTheChosenPagesInTheirOrder)
{
    struct Case
    {
        int first, last;
        const char* pages;
    };
    // A first page above the last prints backwards, a last page of 0 means up to the end, 99 is
    // cut to the 7 pages there are, and a first page of 0 starts at 1.
    for (const Case& test :
         {Case{5, 2, "5 4 3 2"}, Case{3, 0, "3 4 5 6 7"}, Case{6, 99, "6 7"}, Case{0, 0, "1 2 3 4 5 6 7"}}) {
        view.firstPage = test.first;
        view.lastPage = test.last;
        view.steps.clear();
        view.PrintDocument();
        EXPECT_EQ(ReadPages(view.path), QString::fromUtf8(test.pages));
        EXPECT_EQ(view.steps, std::string("begin ") + test.pages + " end");
    }
}

TEST_F(PrintingTest, StopsAtTheEndOfADocumentOfUnknownLength)
{
    view.pageCount = PrintJobInfo::UnknownPageCount;
    view.PrintDocument();
    // With realPageCount 0 the view never asks to go on, and still the first page is printed.
    EXPECT_EQ(ReadPages(view.path), QStringLiteral("1"));
    view.realPageCount = 3;
    view.PrintDocument();
    EXPECT_EQ(ReadPages(view.path), QStringLiteral("1 2 3"));
}

TEST_F(PrintingTest, TellsThatAFileCannotBeWritten)
{
    // The first path cannot be opened at all; /dev/full can be opened, but writing to it fails for
    // lack of space.
    for (const char* path : {"/no/such/folder/numbers.pdf", "/dev/full"}) {
        SCOPED_TRACE(path);
        NumbersView failing(QString::fromUtf8(path));
        QString message;
        const WhenModal user([&](QWidget& box) {
            message = static_cast<QMessageBox&>(box).text();
            box.close();
        });
        failing.PrintDocument();
        EXPECT_TRUE(message.contains(failing.path)) << message.toStdString();
    }
}

TEST_F(PrintingTest, TheDialogTakesARangeBackwards)
{
    view.useDialog = true;
    for (const bool reversed : {false, true}) {
        QFile::remove(view.path); // else the dialog asks
        const WhenModal user([reversed](QWidget& dialog) {
            // The controls are found by their object names, so renaming them in the dialog breaks
            // this test.
            const auto find = [&](const char* name) { return dialog.findChild<QWidget*>(QString::fromUtf8(name)); };
            static_cast<QRadioButton*>(find("printRange"))->click();
            static_cast<QSpinBox*>(find("from"))->setValue(5);
            static_cast<QSpinBox*>(find("to"))->setValue(2);
            static_cast<QCheckBox*>(find("reverse"))->setChecked(reversed);
            dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
        });
        view.PrintDocument();
        // From 5 to 2 already runs backwards, so the reverse box turns it round to 2 3 4 5.
        EXPECT_EQ(ReadPages(view.path), reversed ? QStringLiteral("2 3 4 5") : QStringLiteral("5 4 3 2"));
    }
}

TEST_F(PrintingTest, PagesOfAnySizeKeepItInTheDialog)
{
    view.useDialog = true;
    // The second size is US Letter. The first is close to A5, 420 x 595, but must not be rounded
    // to it.
    for (const auto& [points, size] :
         {std::pair(QSize(418, 590), "418 x 590 pts"), {QSize(612, 792), "612 x 792 pts"}}) {
        QFile::remove(view.path);
        view.paper = QPageSize(points);
        const WhenModal user(
            [](QWidget& dialog) { dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click(); });
        view.PrintDocument();
        const QString info = OutputOf("pdfinfo", {view.path});
        EXPECT_TRUE(info.contains(QString::fromUtf8(size))) << info.toStdString();
    }
}

TEST_F(PrintingTest, GivingTheDialogUpPrintsNothing)
{
    view.useDialog = true;
    const WhenModal user([](QWidget& dialog) { dialog.close(); });
    view.PrintDocument();
    // Not even BeginPrinting was called.
    EXPECT_EQ(view.steps, "");
}

} // namespace vx
