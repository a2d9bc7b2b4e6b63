#pragma once

#include "Framework/Controls/DecimalFilter.h"
#include "Framework/Core/String.h"
#include "Framework/Threads/UiLanguage.h"
#include "Framework/Threads/WinThread.h"

#include <QApplication>
#include <QPageLayout>
#include <QPointer>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class QIcon;
class QPrinter;

namespace vx {

class CCmdUI;
class CDocManager;
class CDocTemplate;
class CDocument;
class CMacPreferences;
class CRecentFileList;

/// The application object: the Qt application and the main thread in one. Owns the document templates and the list of
/// recent files. Set the organisation name on QCoreApplication before making it; it names the settings profile.
class CWinApp : public QApplication, public CWinThread
{
    VX_CLASS(CWinApp, CWinThread)

public:
    CWinApp(const char* name, int& argc, char** argv);
    ~CWinApp() override;

    const CString& GetName() const { return name; }

    // The run
    virtual bool InitApplication() { return true; }
    bool InitInstance() override;
    int Run() override; ///< answers 0 at once when there is no main window
    bool OnIdle(int count) override;
    int ExitInstance() override; ///< saves the recent files and the preview pages
    void HideApplication();

    // Documents
    void RegisterDocTemplate(std::unique_ptr<CDocTemplate> docTemplate);
    const std::vector<std::unique_ptr<CDocTemplate>>& GetTemplates() const;
    virtual CDocument* OpenDocumentPath(const CString& path); ///< null when it cannot be opened
    virtual bool SaveModifiedDocuments();                     ///< asks for each; false when the user cancels
    void CloseAllDocuments();
    bool PromptFileName(CString& name, const CDocTemplate* docTemplate); ///< the save dialog, see CDocManager

    // Recent files
    virtual void AddRecentFile(const CString& path);
    void AddExportedFile(const CString& path); ///< at the end of the list, if there is room
    virtual void UpdateRecentFileMenu(CCmdUI* ui);
    virtual void OpenRecentFile(int command);

    // Messages to the user
    virtual int ShowAppMessageBox(const CString& text, uint32_t style); ///< see MessageBoxText
    virtual void SetBusyState(int) {} ///< +1 when a long operation begins, -1 when it ends
    static QIcon LoadMessageBoxIcon(uint32_t style);

    // Printing
    virtual void ShowPrintSetup(); ///< lets the user choose the paper that printing begins with from now on
    void ApplyPrintSetup(QPrinter& printer) const;

    // The settings profile of the program
    int ReadProfileInt(const CString& section, const CString& key, int defaultValue) const;
    CString ReadProfileString(const CString& section, const CString& key, const CString& defaultText = {}) const;
    bool ReadProfileBinary(const CString& section, const CString& key, std::vector<uint8_t>& bytes) const;
    bool WriteProfileInt(const CString& section, const CString& key, int value);
    bool WriteProfileString(const CString& section, const CString& key, const CString& text);
    bool WriteProfileBinary(const CString& section, const CString& key, const std::vector<uint8_t>& bytes);
    bool DeleteProfileValue(const CString& section, const CString& key);
    bool DeleteProfileSection(const CString& section);

    /// Reads the recent files (that many; 0 for no list) and the number of preview pages.
    void LoadStandardSettings(int recentFiles);
    int previewPages = 0;

    UiLanguage language = UiLanguage::NotChosen; ///< That of the texts that have been loaded, see GetUiLanguage.

    int goToField = 0; ///< 1 to 3: the field that the next Go To dialog begins in; the dialog clears it

    // Commands
    static void RegisterCommands();
    virtual void OnFileNew() {}
    virtual void OnFileOpen() {}
    virtual void OnAppExit(); ///< closes the main window, which asks for modified documents

    bool event(QEvent* event) override; ///< opens the files that the desktop asks for
    /// Offers keys to CWnd::PreTranslateEvent first, and catches what handlers throw that Qt has called directly. Keeps
    /// the user away from the other windows until a modal dialog that he has closed has also returned to its caller.
    bool notify(QObject* receiver, QEvent* event) override;

private:
    bool IsLeavingDialog() const;
    void FollowMouse(QWidget& receiver, QEvent::Type event);
    bool IsDecimalOfWholeNumber(QObject& receiver, const QEvent& event);
    CMacPreferences Profile() const;

    CString name;
    CString organisation;
    std::unique_ptr<CDocManager> documentManager;
    std::unique_ptr<CRecentFileList> recentFiles;
    std::optional<QPageLayout> chosenPaper;
    QPointer<QWidget> enteredWidget; ///< that the mouse is on, as far as the widgets know
    DecimalFilter decimals;
    int levelOfClosedDialog = 0; ///< that of its event loop, up to the end of the loop's last turn; else 0
};

} // namespace vx
