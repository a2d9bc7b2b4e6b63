#include "App/SessionEnd.h"

#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Score/Operations/EditTransaction.h"

#include <QThread>
#include <QTimer>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdlib>

#include <fcntl.h>
#include <unistd.h>

namespace vx {

namespace {

constexpr int Signals[] = {SIGTERM, SIGHUP, SIGINT};
constexpr std::chrono::milliseconds RetryTime(100);
constexpr int LongestWait = 5000; // milliseconds for edits and jobs to end; the session gives little more

int signalPipe[2] = {-1, -1}; // a signal's handler may do little else than write into it
struct sigaction oldHandlers[std::size(Signals)];

void NoteSignal(int signal)
{
    const auto number = char(signal);
    [[maybe_unused]] const ssize_t written = write(signalPipe[1], &number, 1);
}

int OpenSignalPipe()
{
    if (signalPipe[0] < 0 && pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return -1;
    return signalPipe[0];
}

std::vector<CVexmora4Doc*> ListScores()
{
    std::vector<CVexmora4Doc*> scores;
    for (CDocument* document : TheApp().CollectDocuments())
        if (auto* music = DynamicDowncast<CVexmora4Doc>(document); music != nullptr && music->IsScoreDocument())
            scores.push_back(music);
    return scores;
}

/// Leaves alone what a job is working on. Half an edit is better than none.
void BringToSafety()
{
    for (const CVexmora4Doc* score : ListScores())
        if (!score->IsBusy())
            score->GetAutosave().SaveOrRemove();
    WaitForAutosaves();
}

const SessionEnd* current = nullptr;

/// Qt ends the program like this when the connection to the screen breaks.
void SaveAtExit()
{
    if (current != nullptr && QThread::currentThread() == GetApplication()->thread())
        BringToSafety();
}

} // namespace

SessionEnd::SessionEnd() : signalReader(OpenSignalPipe(), QSocketNotifier::Read)
{
    current = this;
    QObject::connect(&signalReader, &QSocketNotifier::activated, &signalReader, [this] {
        char signal = 0;
        if (read(signalPipe[0], &signal, 1) == 1)
            EndBySignal(signal);
    });
    for (size_t index = 0; index < std::size(Signals); ++index) {
        struct sigaction handler = {};
        handler.sa_handler = &NoteSignal;
        handler.sa_flags = SA_RESTART;
        sigaction(Signals[index], nullptr, &oldHandlers[index]);
        if (oldHandlers[index].sa_handler != SIG_IGN) // as when started by nohup
            sigaction(Signals[index], &handler, nullptr);
    }
    QObject::connect(GetApplication(), &QGuiApplication::commitDataRequest, &signalReader, &BringToSafety,
                     Qt::DirectConnection);

    WaitForAutosaves(); // makes the thread, which has to outlive the function
    static const int registered = std::atexit(&SaveAtExit);
    static_cast<void>(registered);
}

SessionEnd::~SessionEnd()
{
    current = nullptr;
    for (size_t index = 0; index < std::size(Signals); ++index)
        sigaction(Signals[index], &oldHandlers[index], nullptr);
}

void SessionEnd::EndBySignal(int signal)
{
    if (!waiting.isValid())
        waiting.start();
    const std::vector<CVexmora4Doc*> scores = ListScores();
    const bool isInEdit = std::any_of(scores.begin(), scores.end(), [](CVexmora4Doc* score) {
        return score->IsBusy() || score->GetTransaction().IsStepOpen();
    });
    if (isInEdit && waiting.elapsed() < LongestWait)
        return QTimer::singleShot(RetryTime, &signalReader, [=] { EndBySignal(signal); });
    BringToSafety();
    // From here on as if nobody had caught it.
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

} // namespace vx
