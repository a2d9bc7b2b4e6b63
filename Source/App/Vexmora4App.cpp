/*
 * Runs the program from its start to its end. InitInstance brings up settings, language, document
 * templates, main window and sound in an order in which each step relies on earlier ones, and
 * leaves the opening dialogs to BeginWork, a task for the event loop. RegisterTemplates fills the
 * table windowKinds, from which the functions at the end find, count and notify documents by bit
 * masks of window kinds. Reports of damaged pages and unstored settings come in through global
 * callbacks, which post tasks so that the message boxes open from the event loop. The destructor
 * takes things down in a fixed order of its own.
 */
#include "App/Vexmora4App.h"

#include "App/AutosaveFile.h"
#include "App/ImageViewCommands.h"
#include "App/MainFrame.h"
#include "App/RecoveryChain.h"
#include "App/SessionEnd.h"
#include "App/Startup.h"
#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/MultiExtDocTemplate.h"
#include "Framework/IO/MacPreferences.h"
#include "Framework/IO/UnfinishedFile.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/UiLanguage.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/Editor/ImageView.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "ImageEditor/Scanning/ScannerDeviceManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Layout/PageFormat.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Program/AboutDlg.h"
#include "UI/Dialogs/Program/LanguageSettingsDlg.h"
#include "UI/Dialogs/Program/SettingsPages.h"
#include "UI/Jukebox/Jukebox.h"
#include "UI/MidiViews/MidiBaseFrame.h"
#include "UI/MidiViews/MidiControllersView.h"
#include "UI/MidiViews/MidiEventList.h"
#include "UI/MidiViews/MidiFrame.h"
#include "UI/MidiViews/MidiKaraokeView.h"
#include "UI/MidiViews/MidiOverView.h"
#include "UI/MidiViews/MidiPianoRoll.h"
#include "UI/MidiViews/MidiScrView.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/ScoreView/EMFFrame.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/Theme/DesktopAppearance.h"
#include "UI/Theme/Theme.h"

#include <QIcon>
#include <QLockFile>
#include <QSplashScreen>
#include <QTimer>

#include <algorithm>

namespace vx {

namespace {

constexpr MenuBarId MainWindowResource = 128;
constexpr MenuBarId ScoreWindowResource = 129;
constexpr MenuBarId ImageWindowResource = 130;
constexpr MenuBarId MidiWindowResource = 20753;
constexpr MenuBarId KaraokeWindowResource = 271;
constexpr TextId Congratulations = 57349;
constexpr int RecentFileCount = 4;
constexpr int StartsToCelebrate = 1000;
constexpr char FactoryResetKey[] = "ResetToFactoryDefault"; // also the name of its section

QPixmap LoadSplashPicture()
{
    // The picture is first needed before a new user has been asked for a language; English stands
    // in until then.
    const UiLanguage language = GetUiLanguage() == UiLanguage::NotChosen ? UiLanguage::English : GetUiLanguage();
    return QPixmap(
        QStringLiteral(":/splash/FolioSplash_%1.png").arg(LanguageManager::GetLanguageCode(language).ToQString()));
}

/// The units and the paper of a new user who has chosen German.
void SetGermanHabits(IPropertiesOwner& settings, PropertyMap& pageMap)
{
    using namespace app_setting;
    settings.SetPageInt(PageUnits, Centimetres);
    // The calibration is tied to the unit of length, so it has to change along with the units.
    pageMap.Set(ZoomCalibration, PropertyType::Double,
                ConvertCalibration(settings.GetPageDouble(ZoomCalibration), Inches));
    settings.SetPageInt(DefaultPaper, PageFormat::A4);
}

} // namespace

// The cast is not checked: it relies on the application object being a CVexmora4App.
CVexmora4App& TheApp() { return *static_cast<CVexmora4App*>(GetApplication()); }

// Only the first argument can name a file, and only if it does not begin with "-". The file is
// opened later, by BeginWork, or handed to a program that already runs.
CVexmora4App::CVexmora4App(int& argc, char** argv) : CWinApp(ProgramName, argc, argv)
{
    // Qt has taken its own switches out by now.
    if (argc > 1 && argv[1][0] != '-')
        fileArgument = argv[1];
    setWindowIcon(QIcon(QStringLiteral(":/logo/VX64_Window_Logo.tif")));
    if (IsSystemAppearanceDark())
        InstallTheme(std::make_unique<CDarkTheme>());
    else
        InstallTheme(std::make_unique<CLightTheme>());
}

CVexmora4App::~CVexmora4App()
{
    // Goes first: it puts the old signal handlers back and turns off the saving at exit, so
    // neither meets documents that are half closed.
    sessionEnd.reset();
    CloseAllDocuments();
    // Only after the documents are closed, as they may still show these pages.
    RemoveConvertedPages();
    // Closing documents may have left work for the autosave thread.
    WaitForAutosaves();
    DeleteJukebox();
    StopSoundSystem();
    // The scanner manager is touched only if InitInstance found a scanner to be available.
    if ((modeFlags & mode::ScannerAvailable) != 0)
        CScannerDeviceManager::Instance().WaitPendingTask();
    frame.reset();
    scoreClipboard.reset();
    Shell() = {};
    // These callbacks reach for TheApp(), so they must not outlive it.
    onRowsLost = onPagesLost = nullptr;
    onSettingsNotStored = nullptr;
    // DeclareSettings has pointed this at the application itself.
    GetModuleState().settings = nullptr;
}

// The run

ScoreClipboard& CVexmora4App::GetScoreClipboard()
{
    // Made at the first use. The destructor releases it explicitly, after the main window.
    if (scoreClipboard == nullptr)
        scoreClipboard = std::make_unique<ScoreClipboard>();
    return *scoreClipboard;
}

MidiClipboard& CVexmora4App::GetMidiClipboard()
{
    if (midiClipboard == nullptr)
        midiClipboard = std::make_unique<MidiClipboard>();
    return *midiClipboard;
}

bool CVexmora4App::InitInstance()
{
    if (!CWinApp::InitInstance())
        return false;
    // Held until the main window exists and can take files from other starts. An early return
    // releases it as well.
    std::unique_ptr<QLockFile> start = DdeServer::LockStart(!fileArgument.IsEmpty());
    // If a running program takes the file, this one ends before it shows anything. The path is
    // made full because the other program may have a different current folder.
    if (!fileArgument.IsEmpty() && DdeServer::HandToRunningProgram(FullPathName(fileArgument)))
        return false;
    // Installed ahead of the reset and the loading below, so that a failure in those steps is
    // reported too. The report waits as a task until events are handled.
    onSettingsNotStored = [](const CString& file) { PostTask([=] { TheApp().TellOfUnstoredSettings(file); }); };
    QSplashScreen splash(LoadSplashPicture());
    splash.show();
    // No event loop runs yet; without this the splash might stay unpainted during the slow steps
    // that follow.
    processEvents();

    // Must come before the settings are loaded, or the old values would be read once more.
    HandleResetToFactorySettings();
    LoadStandardSettings(RecentFileCount);
    // Has to be read before SetUpLanguage, which asks for the language and so ends this state.
    const bool isNewUser = GetUiLanguage() == UiLanguage::NotChosen;
    SetUpLanguage(splash);
    DeclareSettings();
    // Applies only in the run in which German was chosen. Later starts find a language and leave
    // alone the units and paper that the user has set since.
    if (isNewUser && GetUiLanguage() == UiLanguage::German)
        SetGermanHabits(*this, *GetPageMap());
    CopySampleFiles();
    LoadInstrumentNames();
    onRowsLost = [](const CString& path, int page) { PostTask([=] { TheApp().TellOfLostRows(path, page); }); };
    onPagesLost = [](const CString& path, int page) { PostTask([=] { TheApp().TellOfLostPages(path, page); }); };
    constexpr int PauseWithinName = 1000; // ms; a list is searched for "G#-5" as long as its letters come sooner
    setKeyboardInputInterval(PauseWithinName);
    RegisterTemplates();
    if (!CreateMainWindow())
        return false;
    start.reset(); // The main window takes the files of others now.
    StartSoundSystem();
    frame->ShowMainWindow();
    splash.finish(frame.get());

    if (IsScannerAvailable())
        modeFlags |= mode::ScannerAvailable;
    // Claims the left-over files now, so that BeginWork can ask whether there are any.
    recovery = std::make_unique<RecoveryChain>();
    sessionEnd = std::make_unique<SessionEnd>();
    // Done on the autosave thread, so the start does not wait for it.
    RunOnAutosaveThread(&UnfinishedFile::ClearLeftOvers);
    // Runs once the event loop handles tasks, so its dialogs come after the main window is up.
    PostTask([this] { BeginWork(); });
    PostQueuedOpenRequests();
    GetAcceleratorManager().UpdateCommandStates();
    return true;
}

void CVexmora4App::SetUpLanguage(QSplashScreen& splash)
{
    if (GetUiLanguage() == UiLanguage::NotChosen) {
        // Hidden so that it does not cover the dialog. Afterwards it returns with the picture for
        // the chosen language.
        splash.hide();
        CLanguageSettingsDlg().RunModal();
        splash.setPixmap(LoadSplashPicture());
        splash.show();
    }
    language = GetUiLanguage();
    languageManager.LoadTranslators(language);
}

/// In one task: tasks of their own would run inside each other's dialogs.
void CVexmora4App::BeginWork()
{
    CountStart();
    OpenFileArgument();
    // The question about retrieved files takes the place of the start prompts, and the converted
    // pages are kept, since those files may need them.
    if (recovery->HasRecoveryFiles())
        return recovery->Offer();
    if (!AutosaveFile::AnyExists()) // They may still show the pages of killed programs, whoever offers them.
        RemoveLeftOverConvertedPages();
    frame->ShowStartPrompts();
}

void CVexmora4App::OnResetToFactorySettings()
{
    const CString caption = QObject::tr("Reset to Factory Settings");
    const CString question =
        QObject::tr("This will reset all your preferences to default settings.\n\nAre you sure you want to proceed?");
    if (frame->ShowMessageBox(question, caption, box::OkCancel | box::Warning) != answer::Ok)
        return;
    // Only leaves a mark. HandleResetToFactorySettings does the clearing at the next start, before
    // any of the settings are loaded.
    WriteProfileInt(FactoryResetKey, FactoryResetKey, 1);
    frame->ShowMessageBox(CString(QObject::tr("You must restart the application for the changes to take effect.")),
                          caption, box::Information);
}

void CVexmora4App::HandleResetToFactorySettings()
{
    if (ReadProfileInt(FactoryResetKey, FactoryResetKey, 0) != 0)
        CMacPreferences(OrganisationName, ProgramName).ClearAll();
}

void CVexmora4App::DeclareSettings()
{
    const ProfileBatch batch;
    DeclareProgramSettings(*this, true);
    DeclareImageSettings(*this);
    DeclareRecentSymbolsSetting(*this);
    GetModuleState().settings = this;
    // Clears this one bit at each start and keeps the other scan options, so the choice does not
    // last beyond a run.
    SetDword(app_setting::ScanOptions, GetDword(app_setting::ScanOptions) & ~app_setting::UseScannersOwnDialog);
}

template <class Template>
void CVexmora4App::AddTemplate(uint32_t kind, uint32_t resourceId, const RuntimeClassRecord* documentClass,
                               const RuntimeClassRecord* frameClass, const RuntimeClassRecord* viewClass)
{
    auto docTemplate = std::make_unique<Template>(resourceId, documentClass, frameClass, viewClass);
    // The table keeps a plain pointer, taken before the next line gives the ownership away. The
    // view class goes in too, because IsActiveViewOfKind tells the kinds apart by it.
    windowKinds.push_back({kind, docTemplate.get(), viewClass});
    RegisterDocTemplate(std::move(docTemplate));
}

/// The first one also gets the files that no other claims.
void CVexmora4App::RegisterTemplates()
{
    AddTemplate<CVexmoraMultiDocTemplate>(window_kind::Score, ScoreWindowResource, CVexmora4Doc::ClassRecord(),
                                          CEMFFrame::ClassRecord(), CVexmora4View::ClassRecord());
    // Several kinds share the document class and the menu of MIDI windows and differ in their
    // view. The order of these calls also decides which template GetTemplateByMask finds first.
    AddTemplate<CMultiExtDocTemplate>(window_kind::MidiOverview, MidiWindowResource, CVexmora4Doc::ClassRecord(),
                                      CMidiBaseFrame::ClassRecord(), CMidiOverView::ClassRecord());
    AddTemplate<CMultiExtDocTemplate>(window_kind::PianoRoll, MidiWindowResource, CVexmora4Doc::ClassRecord(),
                                      CMidiFrame::ClassRecord(), CMidiPianoRoll::ClassRecord());
    AddTemplate<CMultiExtDocTemplate>(window_kind::Image, ImageWindowResource, CImageDoc::ClassRecord(),
                                      CImageFrame::ClassRecord(), CImageView::ClassRecord());
    AddTemplate<CMultiExtDocTemplate>(window_kind::EventList, MidiWindowResource, CVexmora4Doc::ClassRecord(),
                                      CMidiBaseFrame::ClassRecord(), CMidiEventList::ClassRecord());
    AddTemplate<CMultiExtDocTemplate>(window_kind::Karaoke, KaraokeWindowResource, CVexmora4Doc::ClassRecord(),
                                      CMidiKaraokeFrame::ClassRecord(), CMidiKaraokeView::ClassRecord());
}

void CVexmora4App::AddCommandClasses()
{
    // Collects pointers to the registration functions without calling them. CreateMainWindow does
    // this before it makes the frame, and the destructor empties the list with the rest of
    // Shell().
    auto& registrations = Shell().CommandRegistrations;
    registrations.insert(registrations.end(),
                         {&CVexmora4App::RegisterCommands, &CMainFrame::RegisterCommands,
                          &CVexmora4Doc::RegisterCommands, &CVexmora4Doc::RegisterPerformanceCommands,
                          &CEMFFrame::RegisterCommands, &CVexmora4View::RegisterCommands});
    registrations.insert(registrations.end(), {
                                                  &CVexmora4Doc::RegisterMidiViewCommands,
                                                  &CMidiScrView::RegisterCommands,
                                                  &CMidiKaraokeView::RegisterCommands,
                                                  &CMidiFormView::RegisterCommands,
                                                  &CMidiEventList::RegisterCommands,
                                                  &CMidiViewBase::RegisterCommands,
                                                  &CMidiPianoRoll::RegisterCommands,
                                                  &CMidiControllersView::RegisterCommands,
                                                  &CMidiOverView::RegisterCommands,
                                              });
    registrations.insert(registrations.end(), {&CVexmora4App::RegisterScanCommands, &CImageDoc::RegisterCommands,
                                               &CImageView::RegisterCommands, &RegisterImageViewProgramCommands});
}

bool CVexmora4App::CreateMainWindow()
{
    AddCommandClasses();
    frame = std::make_unique<CMainFrame>();
    if (frame->CreateFromResource(MainWindowResource, style::AddDocumentTitle, nullptr, nullptr)) {
        new PaletteWindows(*frame);
        return true;
    }
    // A frame that could not be created must not stay behind, since other code takes a null frame
    // to mean that there is no main window.
    frame.reset();
    return false;
}

void CVexmora4App::CountStart()
{
    // Adds without a sign, so that the count wraps instead of overflowing: 2147483647 becomes
    // -2147483648.
    const int32_t starts = int32_t(uint32_t(GetInt(app_setting::StartCount)) + 1);
    SetInt(app_setting::StartCount, starts);
    if (starts % StartsToCelebrate == 0)
        MessageBoxText(FormatStringById1(Congratulations, std::to_string(starts).c_str()), box::Information);
    // The first start shows the About dialog alone; starts 1000, 2000 and so on show it after the
    // congratulations.
    if (starts == 1 || starts % StartsToCelebrate == 0)
        CAboutDlg(true).RunModal();
}

void CVexmora4App::SetBusyState(int change)
{
    // Qt keeps override cursors on a stack, so each positive change needs one call with zero or
    // less to undo it. The size of the change does not matter: 2 also sets one cursor.
    if (change > 0)
        setOverrideCursor(Qt::BusyCursor);
    else
        restoreOverrideCursor();
}

void CVexmora4App::TellOfLostRows(const CString& path, int pageIndex)
{
    // emplace tells whether the pair is new, so each damaged page is reported once per run,
    // however often it is read.
    if (!damagedPages.emplace(path, pageIndex).second)
        return;
    const QString text = QObject::tr("Page %1 of %2 is damaged. What could not be read has been left white.");
    // Both arguments go into one call of arg, so a "%1" within a file name is not taken for a
    // placeholder.
    MessageBoxText(CString(text.arg(QString::number(pageIndex + 1), PathFileNamePart(path).ToQString())));
}

void CVexmora4App::TellOfLostPages(const CString& path, int lastPageIndex)
{
    // Noted under the first page that is missing, in the same set as the damaged ones. With a last
    // index of 4 the key is 5, while the message names page 5, counted from one; a report of lost
    // rows on index 4 is thus not suppressed.
    if (!damagedPages.emplace(path, lastPageIndex + 1).second)
        return;
    const QString text = QObject::tr("%2 ends behind page %1, though it should have more pages.\n"
                                     "It may not have been copied completely.");
    MessageBoxText(CString(text.arg(QString::number(lastPageIndex + 1), PathFileNamePart(path).ToQString())));
}

void CVexmora4App::TellOfUnstoredSettings(const CString& file)
{
    constexpr int RetryInterval = 200; // milliseconds
    if (knowsOfUnstoredSettings)
        return;
    // A setting may fail to be stored while the program is starting or a dialog is open. The
    // message then tries again every 200 ms until the main window is visible and no modal dialog
    // is in the way.
    if (frame == nullptr || !frame->isVisible() || activeModalWidget() != nullptr)
        return QTimer::singleShot(RetryInterval, this, [=] { TellOfUnstoredSettings(file); });
    // Set before the message opens, because other waiting reports can run while it is on the
    // screen. They then return above.
    knowsOfUnstoredSettings = true;
    const QString text = QObject::tr("Your settings cannot be stored in %1.\nThey are lost when the program ends.");
    MessageBoxText(CString(text.arg(file.ToQString())), box::Warning);
}

// Windows and documents

CView* CVexmora4App::GetActiveView() const { return frame ? frame->GetCurrentFrame()->GetCurrentView() : nullptr; }

bool CVexmora4App::IsActiveViewOfKind(uint32_t kinds) const
{
    const CView* view = GetActiveView();
    // The mask may name several kinds, of which one has to match. Without an active view the
    // answer is no.
    return view != nullptr && std::any_of(windowKinds.begin(), windowKinds.end(), [&](const KindOfWindow& window) {
               return (window.kind & kinds) != 0 && view->IsOfClass(window.viewClass);
           });
}

// Of several kinds in the mask, the one registered first wins, so a mask that includes scores
// gives the score template. The caller does not own the result, which is null if no kind matches.
CDocTemplate* CVexmora4App::GetTemplateByMask(uint32_t kinds) const
{
    for (const KindOfWindow& window : windowKinds)
        if ((window.kind & kinds) != 0)
            return window.docTemplate;
    return nullptr;
}

std::vector<CDocument*> CVexmora4App::CollectDocuments() const
{
    // A list of its own, so a caller can go through it while documents are opened or closed; the
    // pointers in it do not keep a document alive.
    std::vector<CDocument*> documents;
    for (const KindOfWindow& window : windowKinds)
        for (CDocument* document : window.docTemplate->GetDocuments())
            documents.push_back(document);
    return documents;
}

int CVexmora4App::CountDocuments(uint32_t kinds) const
{
    size_t count = 0;
    for (const KindOfWindow& window : windowKinds)
        if ((window.kind & kinds) != 0)
            count += window.docTemplate->GetDocuments().size();
    return int(count);
}

void CVexmora4App::UpdateAllDocuments(int64_t hint, CObject* object)
{
    for (const KindOfWindow& window : windowKinds)
        for (CDocument* document : window.docTemplate->GetDocuments())
            document->NotifyAllViews(nullptr, hint, object);
}

// Reads and clears the bits in one go, so a mode is taken once. With flags 6 and bits 2 it returns
// true and leaves 4, and the same call again returns false. Of several bits, one that was set is
// enough.
bool CVexmora4App::TakeMode(uint32_t bits) { return (std::exchange(modeFlags, modeFlags & ~bits) & bits) != 0; }

} // namespace vx
