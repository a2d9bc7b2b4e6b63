/*
 * Offers the autosave files of earlier runs and opens them one at a time. The constructor claims
 * the files, and Offer puts one question for the whole list, which must not be empty. After a yes,
 * each RecoverNextFile runs as a task of its own, takes the front file off the list and posts the
 * next step when it is done, until the list is empty. A file that loads passes to the autosave of
 * its new document, and the user is then asked to save it.
 */
#include "App/RecoveryChain.h"

#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"
#include "Score/Files/FailedLoad.h"
#include "Score/Score.h"

#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

#include <algorithm>

namespace vx {

namespace {

constexpr TextId RetrieveQuestion = 36;
constexpr TextId SaveRetrievedQuestion = 50036;

/// Which score it is, and from when.
QString Describe(const AutosaveFile& file)
{
    const AutosaveOrigin origin = AutosaveOrigin::Read(file.GetPath());
    const QFileInfo saved(file.GetPath().ToQString());
    // A path that was merely proposed does not identify the score, so the title comes next, and
    // the name of the autosave file is the last resort.
    const CString name = !origin.path.IsEmpty() && !origin.isProposed ? origin.path
                         : !origin.title.IsEmpty()                    ? origin.title
                                                                      : CString(saved.fileName());
    const auto timeOf = [](const QFileInfo& each) {
        return QLocale().toString(each.lastModified(), QLocale::ShortFormat);
    };
    // Both times are shown, so that the user can see that the retrieved state may be the older
    // one.
    if (origin.WasSavedAfter(file.GetPath()))
        return QObject::tr("%1 (%2; the file itself was saved later, %3)")
            .arg(name.ToQString(), timeOf(saved), timeOf(QFileInfo(origin.path.ToQString())));
    return QStringLiteral("%1 (%2)").arg(name.ToQString(), timeOf(saved));
}

/// The scores, and what each answer does to them.
QString DescribeAnswers(const std::vector<std::unique_ptr<AutosaveFile>>& files)
{
    constexpr size_t MostListed = 10;
    const QString first = Describe(*files.front());
    if (files.size() == 1)
        return first + QStringLiteral("\n\n") +
               QObject::tr("\"No\" deletes it for good. \"Cancel\" keeps it until the next start.");
    QStringList scores;
    // With 12 files this gives ten lines, and the "..." below stands for the other two.
    for (size_t index = 0; index < std::min(files.size(), MostListed); ++index)
        scores.append(Describe(*files[index]));
    if (files.size() > MostListed)
        scores.append(QStringLiteral("..."));
    return scores.join(QLatin1Char('\n')) + QStringLiteral("\n\n") +
           QObject::tr(
               "\"Yes\" opens all of them. \"No\" deletes the first one for good, and the next start offers the "
               "others. \"Cancel\" keeps all of them until then.");
}

} // namespace

RecoveryChain::RecoveryChain() : files(AutosaveFile::ClaimLeftOverFiles()) {}
RecoveryChain::~RecoveryChain() = default;

void RecoveryChain::Offer()
{
    CString question;
    question.Format(StringTableText(RetrieveQuestion), static_cast<const char*>(TheApp().GetName()));
    question += "\n\n" + CString(DescribeAnswers(files));
    const int given = MessageBoxText(question, box::YesNoCancel);
    if (given == answer::Yes)
        return PostRecoveryStep();
    if (given == answer::No) // Esc and the box's own button to close it are no answer
        files.front()->Remove();
    // Lets go of the claimed files without removing them. The answer "Yes" has returned above,
    // because the posted steps still need the list.
    files.clear();
}

void RecoveryChain::PostRecoveryStep()
{
    // An empty list ends the chain. The task holds a bare pointer, so this object must live until
    // it has run.
    if (HasRecoveryFiles())
        PostTask([this] { RecoverNextFile(); });
}

void RecoveryChain::RecoverNextFile()
{
    // Taken off the list before it is opened, so a file that fails is not tried again in this run.
    std::unique_ptr<AutosaveFile> file = std::move(files.front());
    files.erase(files.begin());
    // Stands for the case that NewDocument gives up before it calls retrieve.
    auto result = ScoreLoadResult::Cancelled;
    // NewDocument returns only a document or null; the reason for a failure comes out through the
    // captured result.
    const auto retrieve = [&](CVexmora4Doc& document) {
        result = document.Retrieve(file->GetPath());
        return result == ScoreLoadResult::Loaded;
    };
    auto* document = static_cast<CVexmora4Doc*>(TheApp().NewDocument(window_kind::Score, retrieve));
    if (document != nullptr) {
        // Handed over before the question, so the document's autosave already owns the file while
        // the dialog is open.
        document->GetAutosave().TakePlaceOf(std::move(file));
        SuggestSaving(*document);
    }
    else // one that is whole stays where it is, for the next start
        TellOfFailedLoad(result, result == ScoreLoadResult::Corrupted ? file->MoveAside() : file->GetPath());
    // Comes after the dialogs above have closed, so the questions about several files do not pile
    // up.
    PostRecoveryStep();
}

void RecoveryChain::SuggestSaving(CVexmora4Doc& document)
{
    const AutosaveOrigin origin = document.GetOrigin();
    // The wording for a score without a file of its own. It is replaced if the original file
    // exists, or if its path is known, was not just proposed, and the file has gone. An empty path
    // counts as not existing.
    CString question = QObject::tr("This is a retrieved file.\nIt has no name of its own yet.\nGo ahead and Save?");
    if (QFileInfo::exists(origin.path.ToQString()))
        question.FormatById(SaveRetrievedQuestion, static_cast<const char*>(origin.path));
    else if (!origin.path.IsEmpty() && !origin.isProposed)
        question = QObject::tr("This is a retrieved file. The original\n%1\nis no longer there.\nGo ahead and Save?")
                       .arg(origin.path.ToQString());
    if (MessageBoxText(question, box::YesNo) == answer::Yes)
        document.OnFileSaveAs();
}

} // namespace vx
