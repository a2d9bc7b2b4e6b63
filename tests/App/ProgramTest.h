#pragma once

#include "App/MainFrame.h"
#include "App/Startup.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/IO/MacPreferences.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include <gmock/gmock.h>

#include <deque>
#include <functional>
#include <stdexcept>

void PrintTo(const QString& text, std::ostream* out); // in TestMain.cpp

namespace vx {

/// The program as its user has it, with a fresh profile and a folder for files. It may be started again and again.
class ProgramTest : public testing::Test
{
protected:
    using Reply = std::function<void(QWidget& window)>;

    ProgramTest() { CMacPreferences(OrganisationName, ProgramName).ClearAll(); }

    /// Otherwise the user has chosen English, and has switched off the task window and the questions about manuals.
    bool isNewUser = false;
    bool greetsAtFirstStart = false;       ///< Otherwise the starts count from 2, so that the About box stays away.
    CString outputPorts = "MIDI Mapper\n"; ///< The silent one.

    void Start(const std::vector<CString>& words = {})
    {
        app.reset();
        arguments.assign({"vexmora"});
        for (const CString& word : words)
            arguments.push_back(word.ToStdString());
        pointers.clear();
        for (std::string& argument : arguments)
            pointers.push_back(argument.data());
        count = int(pointers.size());
        pointers.push_back(nullptr);

        PrepareProcess(count, pointers.data());
        app = std::make_unique<CVexmora4App>(count, pointers.data());
        auto* user = new QTimer(app.get());
        QObject::connect(user, &QTimer::timeout, [this] { AnswerModalWindow(); });
        user->start(1);
        if (!isNewUser && GetUiLanguage() == UiLanguage::NotChosen)
            LanguageManager::SetUiLanguage(UiLanguage::English);
        app->WriteProfileString("Midi Devs", "OutDevNames", outputPorts);
        ASSERT_TRUE(app->InitInstance());
        if (!greetsAtFirstStart && app->GetInt(app_setting::StartCount) == 0)
            app->SetInt(app_setting::StartCount, 1);
        if (!isNewUser) {
            app->SetPageBool(app_setting::ShowTaskWindow, false);
            app->SetBool(app_setting::ExplainMidiToScore, false);
            app->SetBool(app_setting::OfferUserGuide, false);
            app->SetBool(app_setting::OfferQuickKeysMap, false);
        }
        Settle();
    }

    /// Lets everything happen that waits in the event loop. Windows that have closed go too, as they do while the
    /// program runs: left to the event loop of the next dialog, they could take that with them.
    static void Settle()
    {
        for (int round = 0; round < 3; ++round) {
            QCoreApplication::processEvents();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

    /// Call it before the program ends with a text in the field: Qt never frees the animation that still fades in the
    /// button that clears it, which the sanitiser would report.
    static void WaitForClearButton(const QLineEdit& field)
    {
        const auto* button = field.findChild<QToolButton*>();
        ASSERT_TRUE(QTest::qWaitFor([=] { return button->property("opacity").toReal() == 1; }, 60000));
        Settle();
    }

    static void Run(CommandId command)
    {
        GetAcceleratorManager().FindAction(int(command))->trigger();
        Settle();
    }

    static QAction& ActionOf(CommandId command)
    {
        GetAcceleratorManager().UpdateCommandStates();
        return *GetAcceleratorManager().FindAction(int(command));
    }

    CVexmora4Doc* Open(const CString& path)
    {
        CDocument* document = app->OpenDocumentPath(path);
        Settle();
        return static_cast<CVexmora4Doc*>(document);
    }

    CVexmora4Doc* ActiveDocument() const
    {
        return static_cast<CVexmora4Doc*>(app->GetFrame()->GetCurrentFrame()->GetActiveDocument());
    }
    int CountWindows() const { return app->GetFrame()->GetMdiArea()->subWindowList().size(); }

    // The user. He answers the next windows with `replies`, and a message box with OK when none is left.

    static Reply Press(QDialogButtonBox::StandardButton button)
    {
        return [=](QWidget& window) { window.findChild<QDialogButtonBox*>()->button(button)->click(); };
    }

    template <class Widget>
    static Widget& Find(QWidget& window, const char* name)
    {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        if (found == nullptr)
            throw std::logic_error(std::string("no widget ") + name);
        return *found;
    }

    /// Presses the button once this reply is over, so that the window that it opens gets the next one.
    static Reply Click(const char* button)
    {
        return [=](QWidget& window) {
            QMetaObject::invokeMethod(&Find<QAbstractButton>(window, button), "click", Qt::QueuedConnection);
        };
    }

    static Reply ChooseFile(const CString& path, const char* filterBeginning = "")
    {
        return [=](QWidget& window) {
            auto& dialog = static_cast<QFileDialog&>(window);
            for (const QString& filter : dialog.nameFilters())
                if (*filterBeginning != 0 && filter.startsWith(QLatin1String(filterBeginning)))
                    dialog.selectNameFilter(filter);
            dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(path.ToQString());
            static_cast<QDialog&>(dialog).accept();
        };
    }

    std::deque<Reply> replies;
    QStringList messages; ///< The texts of all message boxes so far.

    // Files

    CString PathOf(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }

    /// From a listing in tests/data/enf.
    CString MakeScore(const char* name, const char* listing = "duet.txt") const
    {
        return ComposeScore(name, CString(TEST_DATA "/enf/") + listing);
    }
    CString ComposeScore(const char* name, const CString& listingPath) const
    {
        EXPECT_EQ(QProcess::execute(QStringLiteral("python3"),
                                    {QStringLiteral(PROJECT_ROOT "/tools/enf.py"), QStringLiteral("bytes"),
                                     listingPath.ToQString(), PathOf(name).ToQString()}),
                  0);
        return PathOf(name);
    }

    CString MakeFile(const char* name, const QByteArray& bytes) const
    {
        QFile file(PathOf(name).ToQString());
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return PathOf(name);
    }

    static QByteArray Contents(const CString& path)
    {
        QFile file(path.ToQString());
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Called again and again, from any event loop.
    virtual void AnswerModalWindow()
    {
        QWidget* window = QApplication::activeModalWidget();
        if (window == nullptr || !window->isVisible() || window->objectName() == QLatin1String("CProgressDlg"))
            return;
        const auto* box = qobject_cast<QMessageBox*>(window);
        if (box != nullptr)
            messages.append(box->text());
        // On a full disk this one comes whenever the settings are stored next, between any others.
        if (box != nullptr && box->text().startsWith(QLatin1String("Your settings cannot be stored"))) {
            window->close();
            return;
        }
        if (replies.empty()) {
            EXPECT_NE(box, nullptr) << "nobody expects " << window->windowTitle().toStdString();
            window->close();
            return;
        }
        const Reply reply = std::move(replies.front());
        replies.pop_front();
        reply(*window);
    }

private:
    const QTemporaryDir folder;
    std::vector<std::string> arguments;
    std::vector<char*> pointers;
    int count = 0;

protected:
    std::unique_ptr<CVexmora4App> app; // goes first: it looks at the arguments
};

} // namespace vx
