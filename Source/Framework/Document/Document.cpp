/*
 * Ties a document's file, title and views together from opening to deletion. Reading and writing
 * run inside RunReportingFileErrors, which turns exceptions into a message and false. Opening and
 * saving note the file's version and disk in knownFiles; MayWriteFile and HasLostWhatWasSaved
 * compare that note with the file as it is now, before it is overwritten or the document closes.
 * SaveIfModified asks the questions before closing, while OnCloseDocument asks nothing, destroys
 * the frames and deletes the document if autoDelete is set.
 */
#include "Framework/Document/Document.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/DocumentTexts.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "Framework/IO/Archive.h"
#include "Framework/IO/File.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/Files.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/Commands.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QStorageInfo>

#include <algorithm>

namespace vx {

namespace {

constexpr TextId SaveChanges = 61699;
constexpr TextId UnknownOrDamaged = 61728;
constexpr TextId CannotSave = 61733;

CString DiskOf(const CString& path)
{
    // Asks for the folder's disk, not the file's, because the file itself may not exist.
    return CString(QStorageInfo(QFileInfo(path.ToQString()).absolutePath()).rootPath());
}

} // namespace

CDocument::CDocument() = default;

CDocument::~CDocument()
{
    // Views can outlive the document and must not keep a pointer to it.
    for (CView* view : views)
        view->document = nullptr;
    if (docTemplate)
        docTemplate->RemoveDocument(this);
}

void CDocument::RegisterCommands()
{
    RegisterCommandTable<CDocument>(CommandTarget::Document, {
                                                                 {commands::Close, &CDocument::CloseIfSaved},
                                                                 {commands::Save, &CDocument::OnSaveCommand},
                                                                 {commands::SaveAs, &CDocument::OnSaveAsCommand},
                                                             });
}

bool CDocument::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    // The template only gets commands that the document has not handled.
    return CCmdTarget::RouteCommand(id, code, extra, info) ||
           (docTemplate && docTemplate->RouteCommand(id, code, extra, info));
}

// Title, file

void CDocument::SetTitle(const CString& newTitle)
{
    title = newTitle;
    UpdateFrameTitles();
}

void CDocument::SetPathName(const CString& newPath, bool addToRecent)
{
    // A bad path throws before anything has changed, so path and title stay as they were.
    const CString fullPath = FullPathName(newPath);
    if (fullPath.IsEmpty())
        ThrowFileExceptionCause(FileCause::BadPath, -1, newPath);
    path = fullPath;
    SetTitle(FileTitleOf(path));
    if (addToRecent)
        GetApplication()->AddRecentFile(path);
}

// Views

void CDocument::AddView(CView* view)
{
    views.push_back(view);
    view->document = this;
    OnViewListChanged();
}

void CDocument::RemoveView(CView* view)
{
    views.erase(std::remove(views.begin(), views.end(), view), views.end());
    view->document = nullptr;
    // With autoDelete on, this deletes the document when the last view has gone. Nothing here or
    // in the caller may touch the document after that.
    OnViewListChanged();
}

void CDocument::NotifyAllViews(CView* sender, int64_t hint, CObject* object)
{
    const auto current = views; // a view may open or close others
    // Runs over the copy but looks each view up in the live list, so that one closed by an earlier
    // view is never called. With a null sender, all views are told.
    for (CView* view : current)
        if (view != sender && std::count(views.begin(), views.end(), view))
            view->OnDocumentUpdate(sender, hint, object);
}

void CDocument::OnViewListChanged()
{
    // OnCloseDocument switches autoDelete off before it removes views, so this does not call it a
    // second time.
    if (views.empty() && autoDelete)
        OnCloseDocument();
    else
        UpdateFrameTitles();
}

void CDocument::BringToFront() const
{
    // Views without a frame are passed over; the first one that has a frame decides.
    for (const CView* view : views)
        if (CFrameWnd* frame = view->FindParentFrame())
            return frame->ShowAndActivate(show::AsAppropriate);
}

void CDocument::UpdateFrameTitles()
{
    // Works in two passes, because the numbers depend on how many frames there are. The first
    // resets the numbers and collects frames with a visible view, each once even if it holds
    // several views.
    std::vector<CFrameWnd*> frames;
    for (CView* view : views) {
        CFrameWnd* frame = view->FindParentFrame();
        if (!frame)
            continue;
        frame->windowNumber = CFrameWnd::NotNumbered;
        if (view->IsVisible() && !std::count(frames.begin(), frames.end(), frame))
            frames.push_back(frame);
    }
    int number = 0;
    for (CFrameWnd* frame : frames) {
        // One frame gets 0, which the title leaves out; two get 1 and 2, shown as ":1" and ":2".
        // CanCloseFrame relies on this as well.
        frame->windowNumber = frames.size() == 1 ? 0 : ++number;
        frame->UpdateTitle(true);
    }
}

// Contents

bool CDocument::OnNewDocument()
{
    ClearContents();
    path.Clear();
    SetModified(false);
    return true;
}

bool CDocument::OnOpenDocument(const CString& openPath)
{
    CFile file;
    CFileException error;
    // The exception lies on the stack, so nothing may delete it.
    error.autoDelete = false;
    if (!file.Open(openPath, CFile::ForReading, &error)) {
        ReportFileError(openPath, &error, texts::CannotOpen);
        return false;
    }
    // savedHere stays false: a file that was only opened may vanish without a question on closing.
    knownFiles[FullPathName(openPath)] = {FileVersion::Of(openPath),
                                          DiskOf(openPath)}; // what comes while it is being read may be missed
    ClearContents();
    SetModified(true); // while it is incomplete
    const bool loaded = RunReportingFileErrors(openPath, UnknownOrDamaged, [&] {
        BusyState busy;
        // An empty file is not handed to Serialize; it counts as loaded and leaves the document
        // cleared.
        if (file.Length() != 0) {
            CArchive archive(file, CArchive::Loading, this);
            Serialize(archive);
        }
        return true;
    });
    if (!loaded) {
        // Serialize may have failed halfway, so the part already read is dropped.
        ClearContents();
        return false;
    }
    SetModified(false);
    return true;
}

bool CDocument::OnSaveDocument(const CString&) { return false; }

// Saving

bool CDocument::Save()
{
    // A file that is gone or read-only: let the user choose another one.
    const bool writable = !path.IsEmpty() && GetFileReadOnlyState(path) == 0;
    // An empty path makes SaveAs open the dialog.
    return SaveAs(writable ? path : CString(), true);
}

/// What the save dialog begins with.
CString CDocument::ProposeFileName(bool replace) const
{
    // A writable file is proposed with its full path, otherwise only by name, so that another
    // folder can be chosen. In "/docs/plan.abc" the last slash is at 5, and the text from 6 on is
    // "plan.abc".
    if (!path.IsEmpty())
        return GetFileReadOnlyState(path) == 0 ? path : path.MidFrom(path.FindLast('/') + 1);
    if (!replace)
        return CString();
    // Keeps the title up to the first character that would read as part of a path: "Plan: draft"
    // becomes "Plan", and with the template's first extension "Plan.abc".
    CString name = title.LeadingRunNotIn(":/\\");
    if (docTemplate)
        if (const auto extensions = docTemplate->GetExtensions(); !extensions.empty())
            name += extensions.front();
    return name;
}

bool CDocument::SaveAs(const CString& givenPath, bool replace)
{
    CString newPath = givenPath;
    if (newPath.IsEmpty()) {
        newPath = ProposeFileName(replace);
        // newPath goes in as the proposal and comes back as the user's choice.
        if (!GetApplication()->PromptFileName(newPath, docTemplate))
            return false;
    }
    if (!MayWriteFile(newPath))
        return false;
    const QFileInfo target(newPath.ToQString());
    // Has to be found out before writing. A link whose target is missing does not count as
    // existing in Qt, so it is checked separately and not removed after a failure.
    const bool isNewFile = !target.exists() && !target.isSymLink();
    // Kept apart from saved: if SetPathName throws after a complete write, saved is false, but the
    // file is whole and must not be removed.
    bool written = false;
    const bool saved = RunReportingFileErrors(newPath, CannotSave, [&] {
        BusyState busy;
        written = OnSaveDocument(newPath);
        // A mere copy leaves path, title, recent files and knownFiles alone. The modified flag is
        // not touched here in either case, so clearing it is up to OnSaveDocument.
        if (written && replace) {
            SetPathName(newPath, true);
            RememberFile(newPath);
        }
        return written;
    });
    // Leave no half-written file behind, but never take one that the user had before.
    if (!written && isNewFile)
        RemoveFile(newPath);
    return saved;
}

bool CDocument::SaveIfModified()
{
    // Even an unmodified document may hold the last copy of what was saved.
    if (!IsModified())
        return SaveAgainIfLost();
    CString name = path.IsEmpty() ? title : FileTitleOf(path);
    if (name.IsEmpty())
        name = StringTableText(texts::Untitled);
    BringToFront(); // a name alone says little about the changes
    // False keeps the document open, so a failed or cancelled Save does so too. With No, the
    // changes are given up.
    switch (MessageBoxText(FormatStringById1(SaveChanges, name), box::YesNoCancel)) {
    case answer::Cancel:
        return false;
    case answer::Yes:
        return Save();
    default:
        return true;
    }
}

/// Folders that are synchronised with other computers take files away, or bring older ones back. Then the document may
/// be the only place that still has what was saved.
bool CDocument::HasLostWhatWasSaved() const
{
    const auto known = path.IsEmpty() ? knownFiles.end() : knownFiles.find(FullPathName(path));
    // A missing file also differs from the noted version, so deletion and foreign changes are both
    // caught.
    return known != knownFiles.end() && known->second.savedHere && !(FileVersion::Of(path) == known->second.version);
}

bool CDocument::SaveAgainIfLost()
{
    if (!HasLostWhatWasSaved())
        return true;
    BringToFront();
    // A negative size stands for a file that does not exist.
    const bool isGone = FileVersion::Of(path).size < 0;
    const QString question =
        isGone ? QCoreApplication::translate("CDocument", "%1 has been deleted or moved since it was saved here.\n"
                                                          "Save it again?")
               : QCoreApplication::translate("CDocument", "Another program has changed %1 since it was saved here.\n"
                                                          "Save the version of this window under another name?");
    const CString text(question.arg(PathFileNamePart(path).ToQString()));
    const int reply = MessageBoxText(text, box::YesNoCancel | box::Warning);
    // No lets the document close without saving; only Cancel holds it back.
    if (reply != answer::Yes)
        return reply != answer::Cancel;
    // A changed file goes to Save As, so that the other program's version can be kept.
    isGone ? OnSaveCommand() : OnSaveAsCommand();
    // The commands return nothing, so the outcome is read from the file. After a cancelled dialog
    // it is still lost, and the document stays open.
    return !HasLostWhatWasSaved();
}

void CDocument::ReportFileError(const CString& filePath, const CException* error, uint32_t defaultText)
{
    if (DynamicDowncast<CUserException>(error))
        return; // the user knows already
    CString message;
    TextId textId = defaultText;
    if (auto* fileError = DynamicDowncast<CFileException>(error)) {
        // The exception is const, so the missing name is filled in on a copy.
        CFileException named = *fileError;
        if (named.fileName.IsEmpty())
            named.fileName = filePath;
        named.ErrorText(message);
        message += "\n" + named.fileName;
    }
    else if (DynamicDowncast<CArchiveException>(error))
        textId = UnknownOrDamaged;
    // Reached without a message for exceptions other than file exceptions, and when there is none.
    if (message.IsEmpty())
        message = FormatStringById1(textId, FileTitleOf(filePath));
    VX_LOG(Warning) << filePath.ToStdString() << ": " << message.ToStdString();
    MessageBoxText(message, box::Warning);
}

bool CDocument::RunReportingFileErrors(const CString& filePath, uint32_t defaultText, const std::function<bool()>& work)
{
    try {
        return work();
    }
    catch (CException* exception) {
        // Must come before Discard, after which the exception may no longer exist.
        ReportFileError(filePath, exception, defaultText);
        exception->Discard();
    }
    catch (const std::exception& exception) {
        // The exception's own words go only to the log; the user sees the default text.
        VX_LOG(Error) << filePath.ToStdString() << ": " << exception.what();
        ReportFileError(filePath, nullptr, defaultText);
    }
    catch (...) {
        ReportFileError(filePath, nullptr, defaultText);
    }
    return false;
}

bool CDocument::MayWriteFile(const CString& filePath) const
{
    const auto known = knownFiles.find(FullPathName(filePath));
    const FileVersion now = FileVersion::Of(filePath);
    if (known == knownFiles.end() || now == known->second.version)
        return true;
    // The folder of a stick that has come loose may stay. What is written there lies hidden when the stick is back.
    const bool isMissing = now.size < 0;
    // The file is gone but its disk is the same, so writing it anew overwrites nothing. If the
    // noted disk was "/Volumes/Stick" and the folder now lies on "/", the disks differ and the
    // user is asked.
    if (isMissing && DiskOf(filePath) == known->second.disk)
        return true;
    const QString question =
        isMissing ? QCoreApplication::translate("CDocument",
                                                "The disk or stick with %1 is no longer there.\n"
                                                "If you save now, the file goes to another disk. Save all the same?")
                  : QCoreApplication::translate("CDocument",
                                                "Another program has changed %1 since it was opened or saved here.\n"
                                                "If you save now, what it has written is lost. Save all the same?");
    return MessageBoxText(CString(question.arg(PathFileNamePart(filePath).ToQString())),
                          box::YesNo | box::Warning | box::DefaultNo) == answer::Yes;
}

void CDocument::RememberFile(const CString& filePath)
{
    // Call this after writing: a version noted earlier would not match, and the next save would
    // blame another program. The last value sets savedHere, which makes SaveIfModified watch the
    // file.
    knownFiles[FullPathName(filePath)] = {FileVersion::Of(filePath), DiskOf(filePath), true};
}

// Closing

void CDocument::OnCloseDocument()
{
    // Off while the views go, otherwise removing the last one would delete the document inside
    // this loop.
    const bool deletesItself = std::exchange(autoDelete, false);
    // Starts from the front each time, because destroying one frame can remove several views.
    while (!views.empty()) {
        CView* view = views.front();
        if (CFrameWnd* frame = view->FindParentFrame()) {
            PreCloseFrame(frame);
            frame->DestroyWindow(); // takes its views along
        }
        // Compares the pointer without following it, since the view may be deleted. A view still
        // in front has to be removed here, or the loop would not end.
        if (!views.empty() && views.front() == view)
            RemoveView(view); // one that nobody shows
    }
    // A document kept by somebody else stays alive, merely emptied.
    autoDelete = deletesItself;
    ClearContents();
    if (autoDelete)
        delete this;
}

bool CDocument::CanCloseFrame(CFrameWnd*)
{
    // Numbers above 0 are given only when several frames show the document, so one can close
    // without a question. A single frame has 0 and leads to SaveIfModified.
    const bool shownElsewhere = std::any_of(views.begin(), views.end(), [](CView* view) {
        CFrameWnd* frame = view->FindParentFrame();
        return frame && frame->windowNumber > 0;
    });
    return shownElsewhere || SaveIfModified();
}

bool CDocument::CloseIfSaved()
{
    if (!SaveIfModified())
        return false;
    // The document may be deleted now, so only a constant is returned.
    OnCloseDocument();
    return true;
}

} // namespace vx
