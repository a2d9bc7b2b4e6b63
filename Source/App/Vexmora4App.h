#pragma once

#include "App/DocumentKinds.h"
#include "App/LanguageManager.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Threads/WinApp.h"

#include <functional>
#include <set>
#include <utility>

class QSplashScreen;

namespace vx {

class CMainFrame;
class CMidiPart;
class CMidiTrack;
class CMidiView;
class CVexmora4Doc;
class CView;
class MidiClipboard;
enum class MidiViewKind;
class ScoreClipboard;
class RecoveryChain;
class SessionEnd;
struct ToolkitImage;

/// The program: its settings, its main window and its kinds of documents. There is one, on the stack of `main`.
class CVexmora4App : public CWinApp, public IPropertiesOwner
{
    VX_CLASS(CVexmora4App, CWinApp)

public:
    CVexmora4App(int& argc, char** argv); ///< The arguments are UTF-8. Call PrepareProcess first.
    ~CVexmora4App() override;

    // The run: Vexmora4App.cpp

    /// Shows the main window. False when it cannot be made, or when a program that runs already has taken the file of
    /// the command line.
    bool InitInstance() override;
    static void AddCommandClasses(); ///< Tells the framework of all classes that answer commands.
    void SetBusyState(int change) override;
    CMainFrame* GetFrame() const { return frame.get(); }
    ScoreClipboard& GetScoreClipboard(); ///< All scores share it.
    MidiClipboard& GetMidiClipboard();

    // Windows and documents. Kinds are bits of window_kind::.

    CView* GetActiveView() const;
    bool IsActiveViewOfKind(uint32_t kinds) const;
    CDocTemplate* GetTemplateByMask(uint32_t kinds) const; ///< The first that fits, or null.
    std::vector<CDocument*> CollectDocuments() const;
    int CountDocuments(uint32_t kinds) const;
    /// Returns null when the window cannot be made. See AssignMidiViewPartAndTrack for what it shows.
    /// (Vexmora4DocMidiViews.cpp)
    CMidiView* OpenMidiView(CVexmora4Doc& document, MidiViewKind kind, CMidiPart* part = nullptr,
                            CMidiTrack* track = nullptr);
    void UpdateAllDocuments(int64_t hint = 0, CObject* object = nullptr); ///< Tells all their views.

    uint32_t modeFlags = 0;        ///< Bits of mode::.
    bool TakeMode(uint32_t bits);  ///< Returns whether one of them was set, and clears them.
    CString recognitionStartImage; ///< The next recognition dialog begins with the pages of this file.
    bool isBusy = false;           ///< While it is set, views leave all documents alone.

    // Open requests: Vexmora4AppOpen.cpp

    /// Returns null also when the request waits for the main window, names a command, or the file is open already.
    CDocument* OpenDocumentPath(const CString& path) override;
    void OpenForOtherProgram(const CString& path); ///< Comes to the front. Waits while the user is in a dialog.
    CDocument* OpenWithTemplate(CDocTemplate* docTemplate, const CString& path);

    // Commands: Vexmora4AppCommands.cpp

    static void RegisterCommands();
    void OnFileNew() override;
    /// Puts music into a new document. Returns false when none came of it.
    using FillDocument = std::function<bool(CVexmora4Doc&)>;
    /// Returns null when no document came of it. Without a way to fill it, the user is asked what score he wants.
    CDocument* NewDocument(uint32_t kind, FillDocument fill = {});
    FillDocument TakeFill() { return std::exchange(fillNext, {}); } ///< For the new document.
    bool RecogniseImageFile(const CString& path); ///< The user may add other files. Returns whether a score came of it.
    void OnFileOpen() override;
    void AddRecentFile(const CString& path) override; ///< Pages of a PDF file are remembered as that.
    void OnOptionsSettingsPage(uint32_t pageTitleId); ///< The preferences; 0 begins with their first page.

private:
    struct KindOfWindow
    {
        uint32_t kind;
        CDocTemplate* docTemplate;
        const RuntimeClassRecord* viewClass;
    };

    FillDocument fillNext; ///< While NewDocument makes the document.

    void HandleResetToFactorySettings();
    void SetUpLanguage(QSplashScreen& splash);
    void DeclareSettings();
    void RegisterTemplates();
    template <class Template>
    void AddTemplate(uint32_t kind, uint32_t resourceId, const RuntimeClassRecord* documentClass,
                     const RuntimeClassRecord* frameClass, const RuntimeClassRecord* viewClass);
    bool CreateMainWindow();
    void CountStart();
    void BeginWork();
    void TellOfLostRows(const CString& path, int pageIndex);
    void TellOfLostPages(const CString& path, int lastPageIndex);
    void TellOfUnstoredSettings(const CString& file); ///< Once in a run.

    void OpenFileArgument();
    void PostQueuedOpenRequests();

    void OpenWithFilter(int32_t filter);
    void SetMidiFormat(uint32_t settingId, int32_t format);
    void OnResetToFactorySettings();

    // Scanning: Vexmora4AppScanning.cpp. Each of the two ways on takes out the pages that it has brought to safety.
    static void RegisterScanCommands();
    void OnAcquire();
    void SaveScannedPagesAndRecognise(std::vector<ToolkitImage>& pages);
    void OpenScannedPagesInImageEditor(std::vector<ToolkitImage>& pages); ///< In as many documents as they need.

    CString fileArgument;
    std::unique_ptr<ScoreClipboard> scoreClipboard;
    std::unique_ptr<MidiClipboard> midiClipboard;
    LanguageManager languageManager;
    std::unique_ptr<CMainFrame> frame;
    std::unique_ptr<RecoveryChain> recovery;
    std::unique_ptr<SessionEnd> sessionEnd;
    std::vector<KindOfWindow> windowKinds;
    std::vector<CString> pendingOpenRequests;
    std::set<std::pair<CString, int>> damagedPages; ///< Those that the user knows of.
    bool knowsOfUnstoredSettings = false;
};

/// The application object, while it lives.
CVexmora4App& TheApp();

} // namespace vx
