// commandcheck [FILE]...: lists all commands of the program with the classes that answer them and what leads to them,
// and says in which windows they are grey: with no document, with each FILE in front, and in its print preview.
// Those that no class answers come last. The program runs without a display, with settings of its own. The columns are
// parted by tabs: `commandcheck | column -ts$'\t'`

#include "App/MainFrame.h"
#include "App/Startup.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/Document.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "manuals/CommandIndex.h"

#include <QFileInfo>
#include <QProgressBar>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>

#include <cstdio>

using namespace vx;

namespace {

/// How the commands stand while one window is in front.
struct Column
{
    QString title;
    QHash<CommandId, QString> states;
};

void Settle()
{
    for (int round = 0; round < 3; ++round)
        QCoreApplication::processEvents();
}

Column ReadStates(const QString& title)
{
    Settle();
    Column column{title, {}};
    GetAcceleratorManager().UpdateCommandStates();
    for (const VXQtAction* action : GetAcceleratorManager().GetActions()) {
        const QString state = !action->isEnabled() ? QStringLiteral("grey") : QStringLiteral("ready");
        column.states[CommandId(action->GetCommandId())] =
            action->isChecked() ? state + QStringLiteral("+tick") : state;
    }
    return column;
}

std::vector<Column> ReadAllStates(const QStringList& files, bool& isEachOpened)
{
    std::vector<Column> columns{ReadStates(QStringLiteral("no document"))};
    for (const QString& file : files) {
        if (TheApp().OpenDocumentPath(QFileInfo(file).absoluteFilePath()) == nullptr) {
            std::fprintf(stderr, "%s: cannot be opened\n", qUtf8Printable(file));
            isEachOpened = false;
            continue;
        }
        columns.push_back(ReadStates(QFileInfo(file).fileName()));
        VXQtAction* preview = GetAcceleratorManager().FindAction(commands::PrintPreview);
        if (!preview->isEnabled())
            continue;
        preview->trigger();
        columns.push_back(ReadStates(QStringLiteral("its preview")));
        GetAcceleratorManager().FindAction(commands::MainView)->trigger();
    }
    return columns;
}

QString ListClasses(const VXQtAction& action)
{
    QStringList classes;
    for (const CommandHandlerEntry& entry : action.GetHandlers())
        classes << QString::fromLatin1(entry.targetClass->name);
    classes.removeDuplicates();
    return classes.join(u' ');
}

void Print(const QStringList& cells) { std::puts(qUtf8Printable(cells.join(u'\t'))); }

void PrintListing(const CommandIndex& index, const std::vector<Column>& columns)
{
    QStringList titles{QStringLiteral("id"), QStringLiteral("command")};
    for (const Column& column : columns)
        titles << column.title;
    Print(titles << QStringLiteral("answered by") << QStringLiteral("reached by"));

    std::vector<QStringList> unanswered;
    for (const auto& [command, name] : index.ListAll()) {
        QStringList cells{QString::number(command), name};
        const QString ways = index.ListWaysTo(command).join(QStringLiteral(", "));
        const VXQtAction* action = GetAcceleratorManager().FindAction(int(command));
        if (action == nullptr) {
            unanswered.push_back(cells << ways);
            continue;
        }
        for (const Column& column : columns)
            cells << column.states[command];
        Print(cells << ListClasses(*action) << ways);
    }
    std::printf("\n%zu commands that no class answers\n", unanswered.size());
    for (const QStringList& cells : unanswered)
        Print(cells);
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "TEMP"})
        qputenv(variable, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");

    int programArguments = 1; // the files are opened here, one after the other
    PrepareProcess(programArguments, argv);
    CVexmora4App application(programArguments, argv);
    QTimer closesDialogs;
    QObject::connect(&closesDialogs, &QTimer::timeout, [] {
        QWidget* dialog = QApplication::activeModalWidget();
        if (dialog == nullptr || dialog->findChild<QProgressBar*>() != nullptr || dialog->close())
            return;
        if (auto* button = dialog->findChild<QPushButton*>())
            button->click(); // a hint, which has only its OK button
    });
    closesDialogs.start(50);
    LanguageManager::SetUiLanguage(UiLanguage::English);
    if (!application.InitInstance())
        return 1;

    QStringList files;
    for (int argument = 1; argument < argc; ++argument)
        files << QString::fromLocal8Bit(argv[argument]);
    bool isEachOpened = true;
    const std::vector<Column> columns = ReadAllStates(files, isEachOpened);
    PrintListing(CommandIndex(QStringLiteral(PROJECT_ROOT "/resources/commands.tsv")), columns);
    std::fflush(stdout);
    for (CDocument* document : application.CollectDocuments())
        document->SetModified(false);
    return isEachOpened ? 0 : 1;
}
