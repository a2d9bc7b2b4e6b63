/*
 * Joins the Qt application and the main thread in one object, which the constructor enters in the
 * module state once style, resources and document manager are there. Events on the main thread
 * pass through notify, which drops input meant for a closed dialog, keeps track of the widget
 * under the mouse, offers keys to the windows and only then lets Qt deliver, under a guard. What
 * must not run inside the current handler, such as opening a file for the desktop or closing the
 * main window, goes through PostTask. Documents, recent files and settings are handed on to the
 * objects that keep them.
 */
#include "Framework/Threads/WinApp.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/RecentFileList.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/DocManager.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/IO/MacPreferences.h"
#include "Framework/Platform/ProgramStyle.h"
#include "Framework/Threads/Guard.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/Compatibility.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Framework/Windows/Wnd.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"

#include <QAbstractEventDispatcher>
#include <QFileOpenEvent>
#include <QIcon>
#include <QPageSetupDialog>
#include <QPrinter>
#include <QSpinBox>
#include <QStyle>
#include <QThread>

#include <clocale>
#include <utility>

namespace vx {

namespace {

constexpr char SettingsSection[] = "Settings";
constexpr char PreviewPagesKey[] = "PreviewPages";

// Mouse moves, painting and timers are not counted, so they still go through while a closed dialog
// returns to its caller.
bool IsUserInput(QEvent::Type type)
{
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::Shortcut:
        return true;
    default:
        return false;
    }
}

// Qt sends a key to the native window object before the widget gets it. Only the widget counts
// here, so that the same press is not offered twice.
bool IsKeyTakenFirst(QObject& receiver, const QEvent& event)
{
    if ((event.type() != QEvent::KeyPress && event.type() != QEvent::KeyRelease) || !receiver.isWidgetType())
        return false;
    const uint32_t key = QtKeyToVirtualKey(static_cast<const QKeyEvent&>(event).key());
    const uint32_t message = event.type() == QEvent::KeyPress ? msg::KeyDown : msg::KeyUp;
    return CWnd::WalkPreTranslateTree({static_cast<QWidget*>(&receiver), message, key});
}

} // namespace

// The organisation is copied here, after the Qt base is made, so a name set later does not change
// which profile is used.
CWinApp::CWinApp(const char* name, int& argc, char** argv)
    : QApplication(argc, argv), name(name), organisation(organizationName()),
      documentManager(std::make_unique<CDocManager>())
{
    // QApplication has switched to the user's locale, in which numbers in files and settings may have a comma.
    std::setlocale(LC_NUMERIC, "C");
    setStyle(new ProgramStyle);
    // The event loop is about to sleep, so no input from before the dialog closed is still waiting
    // and new input may pass again.
    connect(eventDispatcher(), &QAbstractEventDispatcher::aboutToBlock, this, [this] { levelOfClosedDialog = 0; });
    InitResources();
    RememberMainThread();
    GetModuleState().application = this;
}

CWinApp::~CWinApp()
{
    sendPostedEvents(nullptr, QEvent::DeferredDelete); // windows that closed when the event loop had ended
    // Left to the member's own destructor, the document manager would go only after this body,
    // when the application is no longer entered in the module state.
    documentManager.reset();
    ClearCursorCache(); // its pictures need the Qt application
    if (GetModuleState().application == this)
        GetModuleState().application = nullptr;
}

// The run

bool CWinApp::InitInstance() { return true; }

int CWinApp::Run() { return GetMainWindow() ? CWinThread::Run() : 0; }

// Passes for counts of 0 or below. The base class does nothing for higher counts either, and its
// answer is not used: the answer here is true after a full pass.
bool CWinApp::OnIdle(int count)
{
    CWinThread::OnIdle(count);
    if (count > 0)
        return false;
    for (const auto& docTemplate : GetTemplates())
        docTemplate->OnIdle();
    return true;
}

int CWinApp::ExitInstance()
{
    // Zero is what LoadStandardSettings reads when nothing is stored, so it needs no entry.
    if (previewPages != 0)
        WriteProfileInt(SettingsSection, PreviewPagesKey, previewPages);
    return 0;
}

void CWinApp::HideApplication() { GetMainWindow()->ShowWindow(show::Hide); }

bool CWinApp::event(QEvent* event)
{
    if (event->type() != QEvent::FileOpen)
        return QApplication::event(event);
    // The path is copied into the task because the event no longer exists when the task runs.
    PostTask([this, path = static_cast<QFileOpenEvent*>(event)->file()] { OpenDocumentPath(path); });
    return true;
}

bool CWinApp::notify(QObject* receiver, QEvent* event)
{
    // The state used below has no lock and belongs to the main thread.
    if (CurrentThreadId() != MainThreadId())
        return QApplication::notify(receiver, event);
    // Several clicks may wait in one turn of the event loop. Those behind the one that closes a dialog were made while
    // it was still there, and its caller relies on what lies under it.
    if (IsUserInput(event->type()) && IsLeavingDialog())
        return true;
    // A modal widget that hides notes the level of the loop it ran in; one that shows clears the
    // note, or a dialog opened straight after another would get no clicks.
    if ((event->type() == QEvent::Hide || event->type() == QEvent::Show) && receiver->isWidgetType() &&
        static_cast<QWidget*>(receiver)->isModal())
        levelOfClosedDialog = event->type() == QEvent::Hide ? thread()->loopLevel() : 0;
    // Comes before the delivery, in which a handler may delete the receiver.
    if (receiver->isWidgetType())
        FollowMouse(static_cast<QWidget&>(*receiver), event->type());
    // Stays true when a handler throws, so that the event counts as dealt with.
    bool taken = true;
    const auto deliver = [&] {
        // The order counts: a key that a window takes reaches neither the decimal filter nor Qt,
        // and a refused decimal does not reach Qt.
        taken = IsKeyTakenFirst(*receiver, *event) || IsDecimalOfWholeNumber(*receiver, *event) ||
                QApplication::notify(receiver, event);
    };
    event->type() == QEvent::Paint ? RunGuardedPainting(std::cref(deliver)) : RunGuarded(std::cref(deliver));
    return taken;
}

bool CWinApp::IsDecimalOfWholeNumber(QObject& receiver, const QEvent& event)
{
    // A new focus or a click may move the place of typing, so the filter begins afresh, whichever
    // object receives the event.
    if (event.type() == QEvent::FocusIn || event.type() == QEvent::MouseButtonPress)
        decimals.Restart();
    // A QDoubleSpinBox is no QSpinBox, so decimals can still be typed there.
    const bool isTyped = event.type() == QEvent::KeyPress && qobject_cast<QSpinBox*>(&receiver) != nullptr;
    if (!isTyped || !decimals.Refuses(static_cast<const QKeyEvent&>(event)))
        return false;
    beep();
    return true;
}

bool CWinApp::IsLeavingDialog() const
{
    // A dialog run from the main loop has level 2. Once it hides, input is dropped while the level
    // is 2 or more; when its loop returns, the level is 1 and input passes, even before the note
    // is cleared.
    return levelOfClosedDialog > 0 && thread()->loopLevel() >= levelOfClosedDialog;
}

/// After a menu's command has shown a dialog, Qt takes the mouse to be still on the menu. The widget that lies there
/// has heard that the mouse has come, but nobody would tell it when the mouse goes on, and it would stay lit.
void CWinApp::FollowMouse(QWidget& receiver, QEvent::Type event)
{
    const bool comes = event == QEvent::Enter;
    if ((!comes && event != QEvent::MouseMove) || activePopupWidget() != nullptr || QWidget::mouseGrabber() != nullptr)
        return;
    // Qt tells outer widgets of an Enter before inner ones, so an Enter of an ancestor does not
    // show that the mouse has left the inner widget. A move over the ancestor does, and goes on
    // below.
    if (comes && enteredWidget != nullptr && receiver.isAncestorOf(enteredWidget))
        return; // The next one to hear it tells more.
    QPointer<QWidget> left = std::exchange(enteredWidget, &receiver);
    // Climbs from the old widget to the first one that is the receiver or holds it. From a button
    // to its neighbour in the same panel, only the button hears a Leave, for the panel still has
    // the mouse.
    while (left != nullptr && left != &receiver && !left->isAncestorOf(&receiver)) {
        // Fetched before the events are sent, since their handlers may delete the widget. The
        // pointers then become null and the climb ends.
        const QPointer<QWidget> parent = left->parentWidget();
        // Qt clears this mark when it delivers a Leave, so a widget that has already heard of it
        // is not told twice.
        if (left->underMouse()) {
            QEvent leave(QEvent::Leave);
            sendEvent(left, &leave);
            QHoverEvent hoverLeave(QEvent::HoverLeave, {-1, -1}, {-1, -1});
            if (left != nullptr)
                sendEvent(left, &hoverLeave);
        }
        left = parent;
    }
}

// Documents

void CWinApp::RegisterDocTemplate(std::unique_ptr<CDocTemplate> docTemplate)
{
    documentManager->AddDocTemplate(std::move(docTemplate));
}

const std::vector<std::unique_ptr<CDocTemplate>>& CWinApp::GetTemplates() const
{
    return documentManager->GetTemplates();
}

CDocument* CWinApp::OpenDocumentPath(const CString& path) { return documentManager->OpenDocumentPath(path); }
bool CWinApp::SaveModifiedDocuments() { return documentManager->SaveAllModified(); }
void CWinApp::CloseAllDocuments() { documentManager->CloseAllDocuments(); }

bool CWinApp::PromptFileName(CString& fileName, const CDocTemplate* docTemplate)
{
    return documentManager->PromptFileName(fileName, docTemplate);
}

// Recent files

void CWinApp::AddRecentFile(const CString& path)
{
    if (recentFiles)
        recentFiles->Add(path);
}

void CWinApp::AddExportedFile(const CString& path)
{
    if (recentFiles)
        recentFiles->AddLast(path);
}

void CWinApp::UpdateRecentFileMenu(CCmdUI* ui)
{
    if (recentFiles)
        recentFiles->UpdateMenu(ui);
    else
        ui->SetEnabled(false);
}

void CWinApp::OpenRecentFile(int command)
{
    // RecentFile1 gives index 0. Without a list the path is empty, so the code below can rely on
    // the list.
    const CString path = recentFiles ? recentFiles->GetPath(command - commands::RecentFile1) : CString();
    if (path.IsEmpty() || OpenDocumentPath(path))
        return;
    // Nothing new is opened for a document that is open already; that is no reason to forget it.
    if (!documentManager->FindOpenDocument(path))
        recentFiles->Remove(path);
}

// Messages to the user

int CWinApp::ShowAppMessageBox(const CString& text, uint32_t style)
{
    // A style without an icon becomes a warning, which matches the default of LoadMessageBoxIcon.
    if ((style & box::IconMask) == 0)
        style |= box::Warning;
    QWidget* parent = GetActiveWindow();
    if (!parent && GetMainWindow())
        parent = GetMainWindow()->GetWidget();
    return ShowMessageBox(parent, text, name, style);
}

QIcon CWinApp::LoadMessageBoxIcon(uint32_t style)
{
    switch (style & box::IconMask) {
    case box::Error:
        return QApplication::style()->standardIcon(QStyle::SP_MessageBoxCritical);
    case box::Question:
        return QApplication::style()->standardIcon(QStyle::SP_MessageBoxQuestion);
    case box::Information:
        return QApplication::style()->standardIcon(QStyle::SP_MessageBoxInformation);
    default:
        return QApplication::style()->standardIcon(QStyle::SP_MessageBoxWarning);
    }
}

// Printing

void CWinApp::ShowPrintSetup()
{
    QPrinter printer(QPrinter::ScreenResolution);
    // The dialog starts from the earlier choice, and cancelling it leaves that choice as it was.
    ApplyPrintSetup(printer);
    QPageSetupDialog dialog(&printer, GetActiveWindow());
    if (dialog.exec() == QDialog::Accepted)
        chosenPaper = printer.pageLayout();
}

void CWinApp::ApplyPrintSetup(QPrinter& printer) const
{
    // Before the first choice the printer keeps its own page layout.
    if (chosenPaper)
        printer.setPageLayout(*chosenPaper);
}

// The settings profile

CMacPreferences CWinApp::Profile() const { return CMacPreferences(organisation, name); }

// Each access to the profile makes its own CMacPreferences from the organisation and the name, so
// no open profile is shared between calls.
int CWinApp::ReadProfileInt(const CString& section, const CString& key, int defaultValue) const
{
    return Profile().ReadInt(section, key, defaultValue);
}

CString CWinApp::ReadProfileString(const CString& section, const CString& key, const CString& defaultText) const
{
    return Profile().ReadString(section, key, defaultText);
}

bool CWinApp::ReadProfileBinary(const CString& section, const CString& key, std::vector<uint8_t>& bytes) const
{
    return Profile().ReadBinary(section, key, bytes);
}

bool CWinApp::WriteProfileInt(const CString& section, const CString& key, int value)
{
    return Profile().WriteInt(section, key, value);
}

bool CWinApp::WriteProfileString(const CString& section, const CString& key, const CString& text)
{
    return Profile().WriteString(section, key, text);
}

bool CWinApp::WriteProfileBinary(const CString& section, const CString& key, const std::vector<uint8_t>& bytes)
{
    return Profile().WriteBinary(section, key, bytes.data(), bytes.size());
}

bool CWinApp::DeleteProfileValue(const CString& section, const CString& key)
{
    return Profile().DeleteValue(section, key);
}

bool CWinApp::DeleteProfileSection(const CString& section) { return Profile().DeleteSection(section); }

void CWinApp::LoadStandardSettings(int recentFileCount)
{
    // Without a list, adding a file does nothing and the menu item is disabled.
    if (recentFileCount > 0)
        recentFiles = std::make_unique<CRecentFileList>(recentFileCount);
    previewPages = ReadProfileInt(SettingsSection, PreviewPagesKey, 0);
}

// Commands

void CWinApp::RegisterCommands()
{
    // Only the first recent file has an update handler, which passes the menu on to the list; the
    // others just open.
    RegisterCommandTable<CWinApp>(CommandTarget::Application,
                                  {
                                      {commands::Exit, &CWinApp::OnAppExit},
                                      {commands::RecentFile1, &CWinApp::OpenRecentFile, &CWinApp::UpdateRecentFileMenu},
                                      {{commands::RecentFile2, commands::RecentFile16}, &CWinApp::OpenRecentFile},
                                  });
}

void CWinApp::OnAppExit()
{
    // Later: the window must not go while the command that asked for it still runs.
    PostTask([] {
        // Looked up when the task runs, because the window may have gone since the command.
        if (CWnd* mainWindow = GetMainWindow(); mainWindow && mainWindow->GetWidget())
            mainWindow->GetWidget()->close();
    });
}

} // namespace vx
