#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/WinApi/MessageBox.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Files/FailedLoad.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"

namespace vx {

namespace {

constexpr TextId LoadingFile = 262;
constexpr TextId StavesAreMissing = 64781;

} // namespace

bool CScore::ImportMusicXml(const CString& path)
{
    CEditTransaction building(document, nullptr);
    // The document hears of the end of the edit on this thread, not on that of the job.
    const EditLevel level(building, undo::InsertPart);
    bool isRefused = false;
    bool isWhole = true;
    CProgressInterface job([&](CProgressInterface& progress) {
        CString text;
        text.FormatById(LoadingFile, static_cast<const char*>(path));
        progress.SetProgressText(text);
        MusicXMLImporter importer(*this, progress);
        const bool isRead = importer.Import(building, path);
        isWhole = importer.HasAllStaves();
        isRefused = !isRead && !progress.IsProgressCancelled();
        return isRead;
    });
    const bool isRead = job.RunProgressJob();
    if (isRefused)
        TellOfFailedLoad(ScoreLoadResult::Corrupted, path);
    if (isRead && !isWhole) {
        CString text;
        text.FormatById(StavesAreMissing, musicxml::MostStaves);
        MessageBoxText(text, box::Warning);
    }
    return isRead;
}

} // namespace vx
