// The whole program under a user who tries everything.

#include "App/ProgramTest.h"
#include "Framework/Core/StringTable.h"
#include "ImageEditor/Scanning/VirtualScanners.h"
#include "MIDI/Events/MidiTrackEvent.h"
#include "MIDI/Listening.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Program/RandomUser.h"
#include "Program/Watchdog.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"

#include <QDesktopServices>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <fstream>

#include <malloc.h>

namespace vx {
namespace {

using namespace std::chrono_literals;

constexpr TextId CriticalError = 1176; // "A handler failed", as the user is told

/// Nothing that the program opens elsewhere appears, nor the complaint that this computer has no program for it: that
/// comes whenever the search for one ends, also in the middle of the next step.
class NoBrowser : public QObject
{
    Q_OBJECT

public:
    NoBrowser()
    {
        QFile opener(folder.filePath(QStringLiteral("xdg-open")));
        EXPECT_TRUE(opener.open(QIODevice::WriteOnly));
        opener.write("#!/bin/sh\n");
        opener.setPermissions(opener.permissions() | QFile::ExeOwner);
        qputenv("PATH", folder.path().toLocal8Bit() + ':' + oldPath);
        for (const char* scheme : Schemes)
            QDesktopServices::setUrlHandler(QLatin1String(scheme), this, "Ignore");
    }
    ~NoBrowser() override
    {
        for (const char* scheme : Schemes)
            QDesktopServices::unsetUrlHandler(QLatin1String(scheme));
        qputenv("PATH", oldPath);
    }
    Q_INVOKABLE void Ignore(const QUrl&) {}

private:
    static constexpr const char* Schemes[] = {"http", "https", "file", "mailto"};

    const QTemporaryDir folder;
    const QByteArray oldPath = qgetenv("PATH");
};

class RandomUse : public ProgramTest
{
protected:
    RandomUse()
    {
        mallopt(M_PERTURB, 0xA5); // What is used after its end fails at once, and each time.
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
            log << "Qt says: " << text.toStdString() << std::endl;
        });
    }
    ~RandomUse() override
    {
        qInstallMessageHandler(nullptr);
        mallopt(M_PERTURB, 0);
    }

    /// One start of the program. It ends with all documents closed, and every file that was saved opened once more.
    void Play(unsigned seed, int actions)
    {
        log << "seed " << seed << std::endl;
        LeaveSoundCardAlone();
        Start();
        StoreSelectedScanner({"test:0", "Scanner", ""});
        QDir files(PathOf("").ToQString());
        files.removeRecursively();
        files.mkpath(QStringLiteral("."));
        MakeDocuments(seed);
        const QString projectFolder = QDir::currentPath();
        QDir::setCurrent(files.path()); // where a dialog that gets a bare name puts its file

        edits = 0;
        user = std::make_unique<RandomUser>(seed, files, log);
        for (int action = 0; action < actions && !HasFailure() && app->GetFrame()->isVisible(); ++action) {
            isActing = true;
            user->Act();
            isActing = false;
            WaitForDialogs();
            CheckDocuments();
        }
        log << edits << " edits" << std::endl;
        user.reset();
        UndoAndRedoAll();
        CloseAll();
        if (!app->GetFrame()->isVisible()) // He has found the command that ends the program.
            Start();
        OpenAllFiles(files);
        QDir::setCurrent(projectFolder);
    }

private:
    void AnswerModalWindow() override
    {
        watchdog.Beat();
        QWidget* window = OpenDialog();
        if (user == nullptr) {
            if (window != nullptr && window->objectName() != QLatin1String("CProgressDlg"))
                Agree(*window);
            return;
        }
        if (window == nullptr) {
            if (isActing && GetAcceleratorManager().IsEnabled() && ++waits % 500 == 0)
                QMetaObject::invokeMethod(
                    this->app.get(), [this] { user->LetGo(); }, Qt::QueuedConnection);
            return;
        }
        waits = 0;
        if (isAnswering)
            return;
        // From the event loop, so that the next window is answered inside this answer.
        isAnswering = true;
        QMetaObject::invokeMethod(
            app.get(), [this] { AnswerDialog(); }, Qt::QueuedConnection);
    }

    void AnswerDialog()
    {
        isAnswering = false;
        QWidget* window = OpenDialog();
        if (window == nullptr)
            return;
        const auto* box = qobject_cast<QMessageBox*>(window);
        EXPECT_FALSE(box != nullptr && box->text() == StringTableText(CriticalError).ToQString());
        user->Answer(*window);
    }

    /// To what a file asks when it is opened.
    void Agree(QWidget& window)
    {
        if (const auto* box = qobject_cast<QMessageBox*>(&window))
            messages.append(box->text());
        const auto* buttons = window.findChild<QDialogButtonBox*>();
        QAbstractButton* ok = buttons == nullptr ? nullptr : buttons->button(QDialogButtonBox::Ok);
        ok == nullptr ? void(window.close()) : ok->click();
    }

    /// While a job runs, a real user's clicks reach nothing but its progress and its questions.
    static bool BelongsToJob(const QWidget& window)
    {
        return window.inherits("QMessageBox") || window.objectName() == QLatin1String("CProgressDlg");
    }

    QWidget* OpenDialog() const
    {
        QWidget* popup = QApplication::activePopupWidget();
        QWidget* window = popup != nullptr ? popup : QApplication::activeModalWidget();
        if (window == nullptr || !window->isVisible())
            return nullptr;
        // The commands belong to the main window, and whoever asks for them makes them. A question may come before it.
        const CMainFrame* frame = app->GetFrame();
        const bool isStarting = frame == nullptr || !frame->isVisible();
        return isStarting || GetAcceleratorManager().IsEnabled() || BelongsToJob(*window) ? window : nullptr;
    }

    void WaitForDialogs()
    {
        Settle();
        while (OpenDialog() != nullptr || !GetAcceleratorManager().IsEnabled())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    /// With another page at each start
    void MakeDocuments(unsigned seed)
    {
        MakeScore("elements.enf", "elements.txt");
        MakeScore("rhythms.enf", "rhythms.txt");
        MidiComposer song;
        song.Track().Metre(0, 3, 2).Tempo(0, 500000);
        song.Track().At(0, {0xC0, 5}).Text(0, 5, "la").Text(120, 5, "le-").Text(240, 5, "li");
        for (int note = 0; note < 24; ++note)
            song.Note(note * 120, 100, 60 + note % 12);
        const MidiBytes bytes = song.Finish();
        MakeFile("song.mid", {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())});
        const QDir pages(QStringLiteral(TEST_DATA "/pages"));
        const QStringList names = pages.entryList({QStringLiteral("*.tif")});
        QFile::copy(pages.filePath(names[int(seed) % names.size()]), PathOf("page.tif").ToQString());
    }

    std::vector<CVexmora4Doc*> MusicDocuments() const
    {
        std::vector<CVexmora4Doc*> found;
        for (CDocument* document : app->CollectDocuments())
            if (auto* music = dynamic_cast<CVexmora4Doc*>(document))
                found.push_back(music);
        return found;
    }

    void CheckDocuments()
    {
        for (const CVexmora4Doc* document : MusicDocuments()) {
            const CMultiOperation* step = document->GetHistory().GetCurrent();
            if (std::exchange(lastSteps[document], step) != step)
                log << "  edit " << ++edits << " of " << document->GetTitle() << std::endl;
            EXPECT_FALSE(document->GetTransaction().IsStepOpen()) << document->GetTitle();
            EXPECT_EQ(document->GetHistory().GetFailureCount(), 0u) << document->GetTitle();
            if (document->IsScoreDocument())
                CheckEventsOfScore(document->GetMidi());
        }
    }

    /// An event that only the MIDI model knows would be lost when the score is saved.
    static void CheckEventsOfScore(const CMidi& midi)
    {
        for (const auto& part : midi.GetParts()) {
            for (const auto& track : part->GetTracks()) {
                for (const CMidiTrackEvent* event : track->CollectEvents()) {
                    EXPECT_TRUE(event->IsDerived() || event->IsDependent() || event->IsPinned() ||
                                event->GetGeneratingGroup() != nullptr || event->IsMeta(meta::EndOfTrack))
                        << event->GetKindName().ToStdString() << " at " << event->GetAbsoluteTime() << " on "
                        << track->GetName().ToStdString();
                }
            }
        }
    }

    void UndoAndRedoAll()
    {
        for (const CVexmora4Doc* document : MusicDocuments()) {
            while (document->GetHistory().Undo()) {
            }
            while (document->GetHistory().Redo()) {
            }
        }
        Settle();
        CheckDocuments();
    }

    void CloseAll() const
    {
        for (CDocument* document : app->CollectDocuments())
            document->OnCloseDocument();
        Settle();
    }

    void OpenAllFiles(const QDir& files)
    {
        messages.clear();
        const QStringList documents = {QStringLiteral("*.enf"), QStringLiteral("*.xml"), QStringLiteral("*.mid"),
                                       QStringLiteral("*.tif"), QStringLiteral("*.bmp"), QStringLiteral("*.png")};
        for (const QFileInfo& file : files.entryInfoList(documents, QDir::Files)) {
            log << "open again " << file.filePath().toStdString() << std::endl;
            EXPECT_NE(app->OpenDocumentPath(file.filePath()), nullptr) << file.fileName().toStdString();
            Settle();
            CloseAll();
        }
        EXPECT_THAT(messages, testing::IsEmpty());
    }

protected:
    static inline std::ofstream log{"random-use.log"};

private:
    const NoBrowser noBrowser;
    const VirtualScanners scanners;
    Watchdog watchdog{180s};
    std::unique_ptr<RandomUser> user;
    bool isActing = false;
    bool isAnswering = false;
    int waits = 0;
    int edits = 0;
    std::map<const CVexmora4Doc*, const CMultiOperation*> lastSteps;
};

/// RANDOM_SECONDS asks for a longer test, RANDOM_SEED for the run that it begins with. What was done stands in
/// random-use.log, in the folder that the test was started in.
TEST_F(RandomUse, EndsWithoutAFaultAndEveryFileOpensAgain)
{
    const int64_t seconds =
        qEnvironmentVariableIsSet("RANDOM_SECONDS") ? qEnvironmentVariableIntValue("RANDOM_SECONDS") : 60;
    QElapsedTimer timer;
    timer.start();
    for (int seed = qEnvironmentVariableIntValue("RANDOM_SEED"); !HasFailure() && !timer.hasExpired(seconds * 1000);
         ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Play(unsigned(seed), 300);
    }
}

} // namespace
} // namespace vx

#include "RandomUseTest.moc"
