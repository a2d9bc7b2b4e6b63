// Makes the manuals in the folder where the program looks for them:  make_manuals RESOURCES
//
// Their texts are resources/manuals/NAME_LANGUAGE.html. What the program knows is asked of it, so that it cannot go
// stale:
//
//     {menu Save}    File › Save             {keys}      a table of all keys
//     {key Save}     Ctrl+S                  {ribbon}    a table of all buttons of the ribbon
//     {button Save}  its picture and name
//
// It fails for a command that no class answers, or that lacks the menu entry or key that a text speaks of.

#include "App/LanguageManager.h"
#include "App/Manuals.h"
#include "App/Vexmora4App.h"
#include "CommandIndex.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "UI/Ribbon/RibbonPages.h"
#include "UI/Theme/ImageIcons.h"

#include <QAbstractTextDocumentLayout>
#include <QDir>
#include <QLoggingCategory>
#include <QPdfWriter>
#include <QRegularExpression>
#include <QSaveFile>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextLayout>

#include <iostream>
#include <set>
#include <stdexcept>

using namespace vx;

namespace {

// Each name is the stem of a text, as in manuals/UserGuide_CODE.html, and the Manual beside it
// tells GetManualPath where the finished file goes.
constexpr std::pair<Manual, const char*> Sources[] = {
    {Manual::UserGuide, "UserGuide"}, {Manual::QuickKeysMap, "QuickKeys"}, {Manual::QuickReference, "QuickReference"}};

// Document and PDF both use this, so a pixel in the HTML is 1/96 inch on paper.
constexpr int LayoutResolution = 96; // dots an inch
constexpr double PageMargin = 18;    // millimetres
// The tallest picture is shown 24 dots high, so 132 pixels give it 132 / 24 * 96 = 528 pixels an
// inch.
constexpr int PictureSide = 132;     // pixels; sharp on paper at the sizes used here

// The classes "key" and "menu" must be named like the kinds that Styled is called with.
const char Looks[] = R"(
h1 { color: #0b74c3; font-size: xx-large; margin-bottom: 4px; }
h2 { color: #0b74c3; font-size: large; margin-top: 16px; margin-bottom: 4px; }
p { margin-top: 0; margin-bottom: 6px; line-height: 115%; }
li { margin-bottom: 3px; }
td { padding: 2px 5px; vertical-align: middle; }
.key { font-weight: bold; color: #085590; }
.menu { font-weight: bold; })";

// The kind is both the class in the style sheet and the word in the error message.
QString Styled(const char* kind, const QString& text)
{
    // An empty text means that the program lacks what the manual speaks of, so the run stops here
    // instead of printing a gap.
    if (text.isEmpty())
        throw std::runtime_error(std::string("a command has no ") + kind);
    return QStringLiteral("<span class='%1'>%2</span>").arg(QLatin1String(kind), text.toHtmlEscaped());
}

/// Cells in rows of so many, every second row shaded.
QString MakeTable(const QStringList& cells, int columns)
{
    // The cells must already be whole td elements, in reading order. With 4 columns, cells 4 to 7
    // make row 1, which is white; a last row that is not full just ends early.
    QString table = QStringLiteral("<table width='100%' cellspacing='0' style='margin-top: 4px; margin-bottom: 8px'>");
    for (int first = 0; first < cells.size(); first += columns)
        table += QStringLiteral("<tr bgcolor='%1'>%2</tr>")
                     .arg(QLatin1String(first / columns % 2 == 0 ? "#f0f4f8" : "#ffffff"),
                          cells.mid(first, columns).join(QString()));
    return table + QStringLiteral("</table>");
}

QString Cell(const QString& html, int percent)
{
    // Both values go in with one call, so a "%1" inside the html is left as it is. With two calls
    // the second would replace it.
    return QStringLiteral("<td width='%1%'>%2</td>").arg(QString::number(percent), html);
}

class ManualWriter
{
public:
    // Only a reference is kept, so the index has to outlive the writer.
    explicit ManualWriter(const CommandIndex& commands) : index(commands) {}

    // The style sheet must be set before the HTML, since it has no effect on content that is
    // already there. FillIn has to run before the loop, because it is what collects the commands
    // in pictured.
    void Write(const QString& sourcePath, const QString& pdfPath)
    {
        QFile source(sourcePath);
        if (!source.open(QIODevice::ReadOnly))
            throw std::runtime_error("it cannot be read");
        document.setDefaultFont(QFont(QStringLiteral("Liberation Sans"), 10));
        document.setDefaultStyleSheet(QLatin1String(Looks));
        document.setHtml(FillIn(QString::fromUtf8(source.readAll())));
        // The resource's name is the command's number, the same that Picture writes as the source
        // of the image.
        for (const CommandId command : pictured)
            document.addResource(QTextDocument::ImageResource, QUrl(QString::number(command)),
                                 GetImageIcon(GetCommandImageId(command, 0, 0, true)).pixmap(PictureSide).toImage());
        Print(pdfPath);
    }

private:
    QString FillIn(QString text)
    {
        // "{menu Save}" gives "menu" and "Save"; "{keys}" gives "keys" and an empty name. Braces
        // with other characters inside, such as a colon, are not matched and stay in the text.
        static const QRegularExpression place(QStringLiteral(R"(\{(\w+)\s*(\w*)\})"));
        // The next search begins where the last place stood, since the replacement may be shorter
        // or longer than it. Text that was put in is therefore searched as well.
        for (auto match = place.match(text); match.hasMatch(); match = place.match(text, match.capturedStart()))
            try {
                text.replace(match.capturedStart(), match.capturedLength(),
                             Expand(match.captured(1), match.captured(2)));
            }
            catch (const std::exception& error) {
                // Adds the place to the reason, as in "{key Save}: a command has no key"; main
                // puts the path of the source before it.
                throw std::runtime_error(match.captured().toStdString() + ": " + error.what());
            }
        return text;
    }

    QString Expand(const QString& kind, const QString& name)
    {
        // The two tables come first because they name no command, and Find would throw for them.
        if (kind == QLatin1String("keys"))
            return MakeKeyTable();
        if (kind == QLatin1String("ribbon"))
            return MakeRibbonTables();
        const CommandId command = index.Find(name);
        if (kind == QLatin1String("menu"))
            return Styled("menu", index.GetMenuPath(command));
        // Running text gets the first key only: "Ctrl+Z, Alt+Backspace" becomes "Ctrl+Z". The
        // table of keys shows them all.
        if (kind == QLatin1String("key"))
            return Styled("key", index.GetKeys(command).section(QStringLiteral(", "), 0, 0));
        if (kind == QLatin1String("button"))
            return Picture(command, 15) + QStringLiteral("&nbsp;") + Styled("menu", index.GetName(command));
        throw std::runtime_error("no such kind of place");
    }

    QString Picture(CommandId command, int height)
    {
        // A command without a picture gives no image element, and its cell or place then has just
        // the name.
        if (GetCommandImageId(command, 0) == 0)
            return {};
        // Write later adds an image for each command noted here; as this is a set, a command shown
        // many times is drawn once.
        pictured.insert(command);
        return QStringLiteral("<img src='%1' height='%2' style='vertical-align: middle'>").arg(command).arg(height);
    }

    /// In two columns, each read downwards.
    QString MakeKeyTable()
    {
        const std::vector<CommandId> commands = index.ListCommandsWithKeys();
        // Rounded up, so that an odd number fits: 5 commands make 3 rows, with commands 0 and 3, 1
        // and 4, and then 2 alone. Only the last row can be short, so the division into rows of
        // six cells is not shifted.
        const size_t rows = (commands.size() + 1) / 2;
        QStringList cells;
        for (size_t row = 0; row < rows; ++row)
            for (size_t next = row; next < commands.size(); next += rows)
                cells << Cell(Styled("key", index.GetKeys(commands[next])), 19) << Cell(Picture(commands[next], 14), 4)
                      << Cell(index.GetName(commands[next]).toHtmlEscaped(), 27);
        return MakeTable(cells, 6);
    }

    /// A button is told of on the first page that has it.
    QString MakeRibbonTables()
    {
        QString tables;
        // Shared by all pages, so the order of the pages decides where a button is described.
        std::set<CommandId> told;
        for (const RibbonPage& page : ListRibbonPages()) {
            QStringList cells;
            // The four widths add up to 100 percent. The keys are not passed through Styled, which
            // would throw for the many buttons that may have none.
            for (const std::vector<CommandId>& group : page.groups)
                for (const CommandId command : group)
                    if (CommandIndex::IsAnswered(command) && told.insert(command).second)
                        cells << Cell(Picture(command, 24), 7) << Cell(Styled("menu", index.GetName(command)), 30)
                              << Cell(SplitCommandString(command).prompt.ToQString().toHtmlEscaped(), 45)
                              << Cell(index.GetKeys(command).toHtmlEscaped(), 18);
            // A page whose buttons were all told of before gets no heading either.
            if (!cells.isEmpty())
                tables += QStringLiteral("<h2>%1</h2>").arg(page.title) + MakeTable(cells, 4);
        }
        return tables;
    }

    // Pages count from 0: with a page height of 900, a line at 1850 is on page 2. The line is
    // measured from the top of its block, and a block without lines counts by its top alone.
    int FindPageOf(const QTextBlock& block, bool lastLine) const
    {
        const double top = document.documentLayout()->blockBoundingRect(block).top(); // lays out up to there
        // Read only after blockBoundingRect, since the lines exist once the block is laid out.
        const int lines = block.layout()->lineCount();
        const double line = lines > 0 ? block.layout()->lineAt(lastLine ? lines - 1 : 0).y() : 0;
        return int((top + line) / document.pageSize().height());
    }

    /// A heading stays with its text. No paragraph goes on on the next page: there QTextDocument would also write the
    /// last line of this one, which nobody sees, but which those find who search or copy.
    void KeepParagraphsTogether()
    {
        // Goes from front to back, because each break moves what follows. It stops before the last
        // block, as a heading is judged by the block after it.
        for (QTextBlock block = document.begin(); block.next().isValid(); block = block.next()) {
            const bool isHeading = block.blockFormat().headingLevel() != 0;
            // A heading must be on the same page as the last line of the next block. If that
            // paragraph would be moved to a new page, the heading thus moves first and takes it
            // along.
            if (FindPageOf(block, false) == (isHeading ? FindPageOf(block.next(), true) : FindPageOf(block, true)))
                continue;
            QTextBlockFormat onNextPage = block.blockFormat();
            onNextPage.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
            QTextCursor(block).setBlockFormat(onNextPage);
            document.setPageSize(document.pageSize()); // lays out all that follows, too
        }
    }

    /// When only a few rows stand on the second one.
    void FitOntoOnePage()
    {
        constexpr double LeastShrinking = 0.85;
        const QFont usual = document.defaultFont();
        // The first round tries the usual size, then it shrinks in steps of 0.02 down to 0.86: a
        // 10 point font goes no lower than 8.6. Documents of one page or of three and more skip
        // the loop.
        for (double size = 1; document.pageCount() == 2 && size > LeastShrinking; size -= 0.02) {
            QFont smaller = usual;
            smaller.setPointSizeF(usual.pointSizeF() * size);
            document.setDefaultFont(smaller);
        }
        // Shrinking did not help, so the text gets its full size back.
        if (document.pageCount() > 1)
            document.setDefaultFont(usual);
    }

    void Print(const QString& pdfPath)
    {
        QFileInfo(pdfPath).dir().mkpath(QStringLiteral("."));
        QSaveFile file(pdfPath);
        // If opening fails, commit fails too, so both cases end in the one exception below. The
        // block also ends the PDF writer before the file is committed.
        if (file.open(QIODevice::WriteOnly)) {
            QPdfWriter pdf(&file);
            pdf.setResolution(LayoutResolution);
            // The first paragraph of the text, normally its main heading, becomes the title.
            pdf.setTitle(document.begin().text());
            pdf.setPageSize(QPageSize(QPageSize::A4));
            pdf.setPageMargins(QMarginsF() + PageMargin, QPageLayout::Millimeter);
            // The layout has to measure with the PDF's resolution before pages are counted.
            document.documentLayout()->setPaintDevice(&pdf);
            // Width and height are those inside the margins: 210 - 2 * 18 = 174 mm, about 657
            // dots. With a page size set, print takes the pages as they are laid out instead of
            // making its own.
            document.setPageSize(QSizeF(pdf.width(), pdf.height()));
            // Must come before the page breaks are set, because those stay in the blocks and would
            // falsify the count of pages.
            FitOntoOnePage();
            KeepParagraphsTogether();
            document.print(&pdf);
        }
        if (!file.commit())
            throw std::runtime_error("cannot write " + pdfPath.toStdString());
    }

    const CommandIndex& index;
    QTextDocument document;
    std::set<CommandId> pictured;
};

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::cerr << "make_manuals RESOURCES\n";
        return 2;
    }
    QLoggingCategory::setFilterRules(QStringLiteral("default.warning=false")); // a build has no desktop session
    // Has to be set before the QApplication is made, which chooses its platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    InitResources();
    CVexmora4App::AddCommandClasses();

    const QDir resources(QString::fromUtf8(argv[1]));
    // Outside the try block, so that the message can name the text that was being worked on.
    QString source;
    try {
        for (const UiLanguage language : LanguageManager::GetAvailableLanguages()) {
            // The translations must be loaded before the index is built, and must stay alive while
            // the manuals of this language are written.
            LanguageManager translations;
            translations.LoadTranslators(language);
            const CommandIndex commands(resources.filePath(QStringLiteral("commands.tsv")));
            for (const auto& [manual, name] : Sources) {
                const QString code = LanguageManager::GetLanguageCode(language).ToQString();
                source = resources.filePath(QStringLiteral("manuals/%1_%2.html").arg(QLatin1String(name), code));
                // A new writer for each manual, so no content, page break or picture carries over
                // from the last.
                ManualWriter(commands).Write(source, GetManualPath(manual, language).ToQString());
            }
        }
    }
    catch (const std::exception& error) {
        // The first error ends the run; manuals that were committed before it stay on disk.
        std::cerr << source.toStdString() << ": " << error.what() << '\n';
        return 1;
    }
    return 0;
}
