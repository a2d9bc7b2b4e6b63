/*
 * Runs a MusicXML import as a progress job inside one edit and tells the user how it ended. The
 * job reports through its return value and three flags, which live outside it because the importer
 * is gone when the job is over. They are read after RunProgressJob has returned: a timewise file
 * gets its own message, another refusal the general one, and a file with staves left out still
 * counts as read.
 */
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/WinApi/MessageBox.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Files/FailedLoad.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"

#include <QObject>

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
    bool isTimewise = false;
    bool isWhole = true;
    CProgressInterface job([&](CProgressInterface& progress) {
        CString text;
        text.FormatById(LoadingFile, static_cast<const char*>(path));
        progress.SetProgressText(text);
        MusicXMLImporter importer(*this, progress);
        const bool isRead = importer.Import(building, path);
        isTimewise = importer.IsTimewise();
        isWhole = importer.HasAllStaves();
        // Cancelling also leaves the file unread, but that is the user's own wish and must not
        // bring up a message about a corrupted file.
        isRefused = !isRead && !progress.IsProgressCancelled();
        return isRead;
    });
    const bool isRead = job.RunProgressJob();
    if (isTimewise) {
        const QString text =
            QObject::tr("%1 is timewise MusicXML, which cannot be opened. In the program that it comes "
                        "from, save it as partwise MusicXML.");
        MessageBoxText(CString(text.arg(PathFileNamePart(path).ToQString())), box::Warning);
    }
    else if (isRefused)
        TellOfFailedLoad(ScoreLoadResult::Corrupted, path);
    if (isRead && !isWhole) {
        CString text;
        text.FormatById(StavesAreMissing, musicxml::MostStaves);
        MessageBoxText(text, box::Warning);
    }
    return isRead;
}

} // namespace vx
