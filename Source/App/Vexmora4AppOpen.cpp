// Where every request to open a file ends: from the dialog, the command line, the recent files or a drop.

#include "App/MainFrame.h"
#include "App/OpenFiles.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/View.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/Commands.h"

#include <QFile>
#include <QTimer>

namespace vx {

namespace {

constexpr TextId ReloadQuestion = 26;
constexpr int RetryInterval = 200; // milliseconds

/// Launchers start a command by asking for a file of one of these names.
constexpr std::pair<const char*, CommandId> CommandFiles[] = {
    {".startrecognition", commands::Recognition},
    {".startscanning", commands::Scan},
};

void TellThatItIsOpen(const CDocument& document)
{
    CString text = QObject::tr("Document {document} is already open.");
    text.ReplaceAll("{document}", document.GetPathName());
    MessageBoxText(text);
}

/// Tells the user that the file is open. Returns whether he wants it read again, in place of his changes.
bool AskToReload(const CDocument& document)
{
    if (document.IsModified()) {
        const CString question = FormatStringById1(ReloadQuestion, document.GetPathName()) + "\n\n" +
                                 CString(QObject::tr("What you have not saved is lost then."));
        return MessageBoxText(question, box::YesNo | box::Warning | box::DefaultNo) == answer::Yes;
    }
    TellThatItIsOpen(document);
    return false;
}

/// Names from old systems, as archives still bring them, have accents that are no UTF-8. Qt reaches no such file.
bool HasUnreadableName(const CString& path)
{
    const QString name = path.ToQString();
    return name.contains(QChar(QChar::ReplacementCharacter)) && !QFile::exists(name);
}

} // namespace

CDocument* CVexmora4App::OpenDocumentPath(const CString& path)
{
    if (path.IsEmpty())
        return nullptr;
    if (!frame || !GetAcceleratorManager().IsEnabled()) {
        // A job is running, perhaps the one that loads the file before this one.
        if (frame && pendingOpenRequests.empty())
            QTimer::singleShot(RetryInterval, this, &CVexmora4App::PostQueuedOpenRequests);
        pendingOpenRequests.push_back(path);
        return nullptr;
    }
    frame->CloseOpenPrompts();
    for (const auto& [name, command] : CommandFiles)
        if (PathFileNamePart(path) == name) {
            GetAcceleratorManager().PostCommand(int(command));
            return nullptr;
        }

    if (HasUnreadableName(path)) {
        MessageBoxText(CString(QObject::tr("%1 cannot be opened, because the accents in this name come from an older "
                                           "system. Please rename the file or its folder first.")
                                   .arg(path.ToQString())),
                       box::Warning);
        return nullptr;
    }

    // A document may be open in another template than the one that its name asks for.
    const CString fullPath = FullPathName(path);
    CDocument* open = nullptr;
    for (const DocumentMatch match : {DocumentMatch::AlreadyOpen, DocumentMatch::Extension, DocumentMatch::MayTry})
        for (const auto& docTemplate : GetTemplates())
            if (docTemplate->MatchDocumentType(fullPath, open) == match)
                return OpenWithTemplate(docTemplate.get(), fullPath);
    return nullptr;
}

CDocument* CVexmora4App::OpenWithTemplate(CDocTemplate* docTemplate, const CString& path)
{
    if (docTemplate == nullptr)
        return nullptr;
    CDocument* replaced = nullptr;
    if (CDocument* open = nullptr; docTemplate->MatchDocumentType(path, open) == DocumentMatch::AlreadyOpen) {
        open->BringToFront();
        const bool reloads = AskToReload(*open);
        // Another request may have reloaded it while the question stood.
        if (!reloads || docTemplate->MatchDocumentType(path, open) != DocumentMatch::AlreadyOpen)
            return nullptr;
        replaced = open;
    }
    CDocument* document = docTemplate->OpenDocumentFile(path, true);
    if (document != nullptr && replaced != nullptr) // The file may be gone or damaged, and the window all that is left.
        replaced->OnCloseDocument();
    return document;
}

bool IsOpenElsewhere(const CString& path, const CDocument& document)
{
    for (const auto& docTemplate : TheApp().GetTemplates()) {
        CDocument* open = nullptr;
        if (docTemplate->MatchDocumentType(FullPathName(path), open) == DocumentMatch::AlreadyOpen &&
            open != &document) {
            TellThatItIsOpen(*open);
            return true;
        }
    }
    return false;
}

void CVexmora4App::OpenForOtherProgram(const CString& path)
{
    frame->CloseOpenPrompts();
    if (activeModalWidget() != nullptr) // a dialog relies on the documents staying as they are
        return QTimer::singleShot(RetryInterval, this, [this, path] { OpenForOtherProgram(path); });
    frame->setWindowState(frame->windowState() & ~Qt::WindowMinimized);
    frame->raise();
    frame->activateWindow();
    OpenDocumentPath(path);
}

void CVexmora4App::OpenFileArgument()
{
    if (fileArgument.IsEmpty())
        return;
    VX_LOG(Info) << "Application opened with file path argument";
    // It is spelled as it always was, so that one search finds it in old logs and in new ones.
    VX_LOG(Info) << "Openning document file... " << fileArgument;
    OpenDocumentPath(fileArgument);
}

void CVexmora4App::PostQueuedOpenRequests()
{
    for (const CString& path : std::exchange(pendingOpenRequests, {}))
        PostTask([this, path] { OpenDocumentPath(path); });
}

} // namespace vx
