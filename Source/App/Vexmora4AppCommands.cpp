// The commands that need no document.

#include "App/MainFrame.h"
#include "App/Manuals.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Threads/UiLanguage.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Program/AboutDlg.h"
#include "UI/Dialogs/Program/SettingsPages.h"

#include <QFileInfo>

namespace vx {

namespace {

using App = CVexmora4App;
using namespace app_setting;

// Translates the stored OpenDialogFilter setting for the open dialog. OpenAnyFile has no case of
// its own and falls to All, like unknown numbers.
uint32_t FileTypeOfFilter(int32_t filter)
{
    switch (filter) {
    case OpenScoreFile:
        return file_type::Score;
    case OpenMidiFile:
        return file_type::Midi;
    case OpenImageFile:
        return file_type::Image;
    default:
        return file_type::All;
    }
}

} // namespace

void CVexmora4App::RegisterCommands()
{
    // The handlers capture id and format by value, because they run after this function has
    // returned. The check mark is read from the setting, so choosing TimeInTicks takes the mark
    // from TimeInMeasures without further work.
    const auto midiFormat = [](CommandId command, uint32_t id, int32_t format) {
        return CommandDefinition<App>(
            int(command), [=](App* app) { app->SetMidiFormat(id, format); },
            [=](App* app, CCmdUI* ui) { ui->SetChecked(app->GetInt(id) == format); });
    };
    // NewDocument uses the template at once, so a command whose kind of window may not be
    // registered stays disabled until GetTemplateByMask finds one.
    const auto needsWindow = [](uint32_t kind) {
        return [=](App* app, CCmdUI* ui) { ui->SetEnabled(app->GetTemplateByMask(kind) != nullptr); };
    };
    RegisterCommandTable<App>(
        CommandTarget::Application,
        {
            {commands::New, &App::OnFileNew},
            {commands::NewMidiFile,
             [](App* app) { app->NewDocument(window_kind::MidiOverview, &CVexmora4Doc::NewMidiDocument); },
             needsWindow(window_kind::MidiOverview)},
            {commands::Recognition,
             [](App* app) { app->NewDocument(window_kind::Score, &CVexmora4Doc::NewScoreFromPages); }},
            {commands::Open, &App::OnFileOpen},
            {commands::BrowseForScore, [](App* app) { app->OpenWithFilter(OpenAnyFile); }},
            {commands::OpenImage, [](App* app) { app->OpenWithFilter(OpenImageFile); }},
            {commands::ImportMidiFile,
             [](App* app) {
                 // This is set before the dialog, because OpenWithFilter returns only after the
                 // chosen files have gone to OpenDocumentPath.
                 app->modeFlags |= mode::ConvertOpenedMidi;
                 app->OpenWithFilter(OpenMidiFile);
                 app->TakeMode(mode::ConvertOpenedMidi); // when no file was opened, nobody else has
             }},
            {commands::OpenLastScore, [](App* app) { app->OpenDocumentPath(app->GetString(LastScoreFile)); },
             [](App* app, CCmdUI* ui) { ui->SetEnabled(!app->GetString(LastScoreFile).IsEmpty()); }},
            {commands::PrintSetup, &App::ShowPrintSetup},
            midiFormat(commands::TimeInMeasures, MidiTimeFormat, TimeInMeasures),
            midiFormat(commands::TimeInTicks, MidiTimeFormat, TimeInTicks),
            midiFormat(commands::VelocityAsNumber, VelocityFormat, VelocityAsNumber),
            midiFormat(commands::VelocityInPercent, VelocityFormat, VelocityInPercent),
            {commands::ProgramPreferences, [](App* app) { app->OnOptionsSettingsPage(0); }},
            {commands::UserGuide, [](App*) { OpenManual(Manual::UserGuide); }},
            {commands::QuickKeysMap, [](App*) { OpenManual(Manual::QuickKeysMap); }},
            {commands::QuickReference, [](App*) { OpenManual(Manual::QuickReference); }},
            {commands::About, [](App*) { CAboutDlg(false).RunModal(); }},
            {commands::FactoryReset, &App::OnResetToFactorySettings},
        });
}

void CVexmora4App::OnFileNew() { NewDocument(window_kind::Score); }

CDocument* CVexmora4App::NewDocument(uint32_t kind, FillDocument fill)
{
    // OpenDocumentFile has no parameter for the fill function, so it waits in this member until
    // TakeFill collects it.
    fillNext = std::move(fill);
    CDocument* document = GetTemplateByMask(kind)->OpenDocumentFile({}, true);
    fillNext = {}; // also when no document came to take it
    return document;
}

bool CVexmora4App::RecogniseImageFile(const CString& path)
{
    // This has to be set before NewDocument, because the recognition that reads it begins within
    // that call.
    recognitionStartImage = path;
    return NewDocument(window_kind::Score, &CVexmora4Doc::NewScoreFromPages) != nullptr;
}

void CVexmora4App::OnFileOpen()
{
    const uint32_t folder = IsActiveViewOfKind(window_kind::Image)     ? ImageFolder
                            : IsActiveViewOfKind(window_kind::AnyMidi) ? MidiFolder
                                                                       : ScoreFolder;
    constexpr uint32_t Offered =
        file_type::Score | file_type::MusicXml | file_type::Midi | file_type::Image | file_type::All;
    // Each path goes the way of other open requests. If the first of three files starts a job that
    // disables the accelerator manager, the other two wait in pendingOpenRequests.
    for (const CString& path : AskOpenFileNames(Offered, FileTypeOfFilter(GetInt(OpenDialogFilter)), GetString(folder)))
        OpenDocumentPath(path);
}

void CVexmora4App::AddRecentFile(const CString& path)
{
    // The PDF is looked for at this moment; if it has been moved or deleted, the list gets the
    // path itself. The base class is named below because a plain call would come back here without
    // end.
    const CString pdf = PdfOfConvertedPages(path);
    CWinApp::AddRecentFile(QFileInfo::exists(pdf.ToQString()) ? pdf : path);
}

void CVexmora4App::OpenWithFilter(int32_t filter)
{
    // The filter travels through the setting, which OnFileOpen reads. It stays there, so the next
    // plain Open begins with it too.
    SetInt(OpenDialogFilter, filter);
    OnFileOpen();
}

void CVexmora4App::SetMidiFormat(uint32_t settingId, int32_t format)
{
    // Choosing the format that is already checked spares all views an update.
    if (GetInt(settingId) == format)
        return;
    SetInt(settingId, format);
    UpdateAllDocuments();
}

void CVexmora4App::OnOptionsSettingsPage(uint32_t pageTitleId)
{
    if (GetPageMap()->pages.empty())
        DescribeProgramPages(*this);
    // The old values are kept because only a comparison after the dialog shows what the user has
    // changed.
    const int32_t languageBefore = GetPageInt(LanguageChoice);
    const int32_t unitBefore = GetPageInt(PageUnits);
    const double calibrationBefore = GetPageDouble(ZoomCalibration);
    ShowPropertiesDialog(false, pageTitleId);
    // The calibration depends on the unit. When only the unit has changed, the old number is
    // converted; a calibration entered in the same visit stays as it is. With 1.0 before and 1.2
    // after, nothing is converted.
    if (GetPageInt(PageUnits) != unitBefore && GetPageDouble(ZoomCalibration) == calibrationBefore)
        GetPageMap()->Set(ZoomCalibration, PropertyType::Double, ConvertCalibration(calibrationBefore, unitBefore));
    UpdateAllDocuments();
    if (GetPageInt(LanguageChoice) != languageBefore) {
        // LanguageChoice is an index into GetAvailableLanguages, so the choices must keep the
        // order of that list. With at(), an index outside it throws instead of reading past the
        // end.
        LanguageManager::SetUiLanguage(LanguageManager::GetAvailableLanguages().at(size_t(GetPageInt(LanguageChoice))));
        MessageBoxText(CString(QObject::tr("The language change will take effect after restart.")), box::Information);
    }
}

} // namespace vx
