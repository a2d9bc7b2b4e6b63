#include "App/AutosaveCounter.h"

#include "App/AutosaveFile.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ProgramSettings.h"

#include <chrono>

namespace vx {

namespace {

constexpr std::chrono::milliseconds AutosaveRetryTime(500);

/// Counts one more. Returns whether that makes an autosave due under the rule in force.
bool CountTowardsAutosave(int& count, uint32_t limitSetting, app_setting::AutosaveRuleChoice ownRule)
{
    if (++count < ProgramSettings().GetPageInt(limitSetting))
        return false;
    count = 0;
    const int32_t rule = ProgramSettings().GetPageInt(app_setting::AutosaveRule);
    return rule == ownRule || rule == app_setting::AutosaveByBoth;
}

} // namespace

AutosaveCounter::AutosaveCounter(CVexmora4Doc& owner) : document(owner)
{
    minuteTimer.callOnTimeout([this] { CountMinute(); });
    minuteTimer.start(std::chrono::minutes(1));
    dueTimer.callOnTimeout([this] { SaveWhenAtRest(); });
    dueTimer.setSingleShot(true);
}

AutosaveCounter::~AutosaveCounter()
{
    RemoveRetrievedFile();
    if (file)
        file->Remove();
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
void AutosaveCounter::SaveWhenAtRest()
{
    if (document.IsBusy() || !GetAcceleratorManager().IsEnabled() || document.GetTransaction().IsStepOpen())
        dueTimer.start(AutosaveRetryTime);
    else
        Save();
}

bool AutosaveCounter::Save()
{
    if (!file && document.IsScoreDocument())
        file = AutosaveFile::ClaimNextNumber();
    if (!file || !document.WriteAutosave(file->GetPath()))
        return false;
    RemoveRetrievedFile();
    return true;
}

void AutosaveCounter::TakePlaceOf(std::unique_ptr<AutosaveFile> retrievedFile)
{
    retrieved = std::move(retrievedFile);
    Save();
}

void AutosaveCounter::RemoveRetrievedFile()
{
    if (retrieved)
        retrieved->Remove();
    retrieved.reset();
}

} // namespace vx
