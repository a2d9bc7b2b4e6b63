/*
 * Decides when a document gets an autosave and carries it out without holding up the user. Edits
 * and minutes are counted separately; when a count reaches its limit under the rule in force,
 * dueTimer starts, and SaveWhenAtRest tries again every half second until the document is at rest
 * and no write is outstanding. Save composes the contents on the calling thread and hands only the
 * bytes to the autosave thread. The result comes back through PostTask to Written, which gives up
 * the retrieved file or tells of the failure. The shared self pointer lets such a late result find
 * out that the counter has gone.
 */
#include "App/AutosaveCounter.h"

#include "App/AutosaveFile.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ProgramSettings.h"

#include <QApplication>

#include <chrono>

namespace vx {

namespace {

constexpr TextId UnexpectedFailure = 61735;
constexpr std::chrono::milliseconds AutosaveRetryTime(500);

/// Counts one more. Returns whether that makes an autosave due under the rule in force.
bool CountTowardsAutosave(int& count, uint32_t limitSetting, app_setting::AutosaveRuleChoice ownRule)
{
    // The count starts again even when the other rule is in force. With a limit of 10, the tenth
    // call sets it back to 0, and only then does the rule decide whether an autosave is due.
    if (++count < ProgramSettings().GetPageInt(limitSetting))
        return false;
    count = 0;
    const int32_t rule = ProgramSettings().GetPageInt(app_setting::AutosaveRule);
    return rule == ownRule || rule == app_setting::AutosaveByBoth;
}

/// Returns an empty text when nothing fails.
CString ReasonOfFailure(const std::function<void()>& work)
{
    CString reason;
    try {
        work();
    }
    catch (CException* exception) {
        if (!exception->ErrorText(reason))
            reason = StringTableText(UnexpectedFailure);
        exception->Discard();
    }
    catch (const std::exception& exception) {
        reason = exception.what();
    }
    if (!reason.IsEmpty())
        VX_LOG(Warning) << "Autosaving failed: " << reason;
    return reason;
}

} // namespace

AutosaveCounter::AutosaveCounter(CVexmora4Doc& owner) : document(owner), self(std::make_shared<AutosaveCounter*>(this))
{
    minuteTimer.callOnTimeout([this] { CountMinute(); });
    minuteTimer.start(std::chrono::minutes(1));
    dueTimer.callOnTimeout([this] { SaveWhenAtRest(); });
    dueTimer.setSingleShot(true);
}

// The link is cut first, so a result that is posted later finds null and leaves this object alone.
// The removal is queued behind writes that are still waiting, so none of them can bring the file
// back.
AutosaveCounter::~AutosaveCounter()
{
    *self = nullptr;
    RemoveFiles();
}

void AutosaveCounter::RemoveFiles()
{
    // Each task holds its own share of the file object, which keeps the claim on the name until
    // the deletion is done, even when the counter has gone by then. The members stay set, so the
    // next Save writes under the same name.
    for (const auto& own : {retrieved, file})
        if (own)
            RunOnAutosaveThread([own] { own->Remove(); });
}

void AutosaveCounter::CountAction()
{
    if (CountTowardsAutosave(actions, app_setting::AutosaveActions, app_setting::AutosaveByActions))
        dueTimer.start(0); // the command that counts may not have finished its work
}

void AutosaveCounter::CountMinute()
{
    if (CountTowardsAutosave(minutes, app_setting::AutosaveMinutes, app_setting::AutosaveByMinutes))
        dueTimer.start(0);
}

/// Timers also fire in the middle of a drag, and while a job works on the score in another thread.
bool AutosaveCounter::IsAtRest() const
{
    return !document.IsBusy() && GetAcceleratorManager().IsEnabled() && !document.GetTransaction().IsStepOpen();
}

/// On a disk that takes longer than the user's edits, unwritten contents would pile up.
void AutosaveCounter::SaveWhenAtRest()
{
    if (!document.HasUnsavedWork())
        return RemoveFiles(); // What the user has taken back must not be offered as his latest work.
    // A write that is still to come delays the next one, so at most one set of contents waits
    // because of the timer. Each retry begins with HasUnsavedWork again.
    if (IsAtRest() && writesToCome == 0)
        Save();
    else
        dueTimer.start(AutosaveRetryTime);
}

void AutosaveCounter::Save()
{
    if (!document.IsScoreDocument())
        return;
    std::shared_ptr<const CEnfOutStream> contents;
    // A failure in here does not end Save. Its text travels with the task, which then skips the
    // writing but still reports back, so that writesToCome is lowered again.
    CString failure = ReasonOfFailure([&] {
        contents = document.ComposeAutosave();
        if (!file)
            file = AutosaveFile::ClaimNextNumber();
        if (!file)
            ThrowFileExceptionCause(FileCause::DirectoryFull, 0, nullptr);
    });
    ++writesToCome;
    RunOnAutosaveThread([contents, failure, own = file, earlier = retrieved, link = self]() mutable {
        if (failure.IsEmpty())
            failure = ReasonOfFailure([&] {
                // The retrieved file goes only after Write has returned without an exception.
                // Until then it is the one copy of the work that is sure to exist.
                own->Write(contents->GetBytes());
                if (earlier)
                    earlier->Remove();
            });
        PostTask([link, failure] {
            if (*link != nullptr) {
                --(*link)->writesToCome;
                (*link)->Written(failure);
            }
        });
    });
}

void AutosaveCounter::SaveOrRemove()
{
    if (document.HasUnsavedWork())
        Save();
    else
        RemoveFiles();
}

void AutosaveCounter::Written(const CString& failure)
{
    if (failure.IsEmpty())
        retrieved.reset();
    else if (!hasToldOfFailure)
        TellOfFailure(failure);
}

void AutosaveCounter::TellOfFailure(const CString& reason)
{
    // Waiting goes through Written, so a second failure that has waited behind the first message
    // ends silently. With dueTimer as its context, the call is dropped when the counter is
    // destroyed.
    if (!IsAtRest() || QApplication::activeModalWidget() != nullptr) // one message after the other
        return QTimer::singleShot(AutosaveRetryTime, &dueTimer, [=] { Written(reason); });
    // Set before the message appears, so that a failure reported while it is open does not bring
    // up another.
    hasToldOfFailure = true;
    const QString text =
        QObject::tr("%1 cannot be autosaved: %2\nUntil that works again, save it yourself from time to time.");
    MessageBoxText(CString(text.arg(document.GetTitle().ToQString(), reason.ToQString())), box::Warning);
}

void AutosaveCounter::TakePlaceOf(std::unique_ptr<AutosaveFile> retrievedFile)
{
    retrieved = std::move(retrievedFile);
    Save();
}

} // namespace vx
