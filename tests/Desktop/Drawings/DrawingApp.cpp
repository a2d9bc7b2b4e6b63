/*
 * Builds the drawing program out of the framework and takes it down again. Execute first lets
 * InitInstance set up the template, the settings, the commands and the main window, in this order,
 * then runs until the program ends. Files from the command line and from the dialog both go
 * through OpenDocumentPath, while a new drawing comes straight from the first template.
 */
#include "Desktop/Drawings/DrawingApp.h"

#include "Desktop/Drawings/DrawingDocument.h"
#include "Desktop/Drawings/DrawingFrame.h"
#include "Desktop/Drawings/DrawingMainFrame.h"
#include "Desktop/Drawings/DrawingView.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/MultiExtDocTemplate.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/ShellServices.h"
#include "Resources/Commands.h"

#include <QFileDialog>

namespace vx {

namespace {

constexpr int RecentFiles = 4;
constexpr uint32_t MainWindowResource = 128;
constexpr uint32_t TabbedSetting = 8350;
constexpr uint32_t ArrangementSetting = 8376;

class CDrawingTemplate : public CMultiExtDocTemplate
{
public:
    CDrawingTemplate()
        : CMultiExtDocTemplate(0, CDrawingDocument::ClassRecord(), CDrawingFrame::ClassRecord(),
                               CDrawingView::ClassRecord())
    {}

    bool GetDocumentString(CString& text, DocumentString field) const override
    {
        // The fields are picked by position, so their order must match DocumentString. The string
        // starts with a line break, which makes the first field empty.
        return ExtractField(text, "\nDrawing\nDrawing\nDrawings (*.drawing)\n.drawing", int(field), '\n');
    }
};

} // namespace

CDrawingApp::CDrawingApp(int& argc, char** argv) : CWinApp("Vexmora Drawings", argc, argv)
{
    GetModuleState().settings = this;
    CreateMainMap(true);
    DeclareBool(TabbedSetting, true, false);
    DeclareInt(ArrangementSetting, true, 0);
}

CDrawingApp::~CDrawingApp()
{
    // The documents close while the main window still exists. The shell's callbacks hold a pointer
    // to that window, so they are dropped too, and with them the command registrations that
    // InitInstance added.
    CloseAllDocuments();
    frame.reset();
    Shell() = {};
    GetModuleState().settings = nullptr;
}

void CDrawingApp::RegisterCommands()
{
    RegisterCommandTable<CDrawingApp>(CommandTarget::Application,
                                      {{commands::New, &CDrawingApp::OnFileNew},
                                       {commands::Open, &CDrawingApp::OnFileOpen},
                                       {commands::PrintSetup, &CDrawingApp::ShowPrintSetup}});
}

int CDrawingApp::Execute()
{
    if (!InitInstance())
        return 1;
    Run();
    return 0;
}

bool CDrawingApp::InitInstance()
{
    if (!CWinApp::InitInstance())
        return false;
    RegisterDocTemplate(std::make_unique<CDrawingTemplate>());
    LoadStandardSettings(RecentFiles);
    // The functions are only listed here, not called.
    auto& registrations = Shell().CommandRegistrations;
    registrations.insert(registrations.end(), {&CDrawingApp::RegisterCommands, &CDrawingMainFrame::RegisterCommands,
                                               &CDrawingFrame::RegisterCommands, &CDrawingDocument::RegisterCommands,
                                               &CDrawingView::RegisterCommands});

    frame = std::make_unique<CDrawingMainFrame>();
    if (!frame->CreateFromResource(MainWindowResource, style::AddDocumentTitle, nullptr, nullptr))
        return false;
    // Set before the window shows and before any drawing opens in it.
    frame->GetMdiArea()->SetTabbedView(GetBool(TabbedSetting));
    frame->ShowWindow(show::Normal);
    // The first argument is the program itself.
    const QStringList files = arguments().mid(1);
    for (const QString& file : files)
        OpenDocumentPath(file);
    // Only the list counts: if files were named but none could be opened, no new drawing appears.
    if (files.isEmpty())
        OnFileNew();
    return true;
}

// An empty path stands for a new drawing. The template must be registered by then.
void CDrawingApp::OnFileNew() { GetTemplates().front()->OpenDocumentFile(CString(), true); }

void CDrawingApp::OnFileOpen()
{
    // A cancelled dialog returns an empty list, and nothing is opened.
    const QStringList files = QFileDialog::getOpenFileNames(activeWindow(), QString(), QString(),
                                                            QStringLiteral("Drawings (*.drawing);;All files (*)"));
    for (const QString& file : files)
        OpenDocumentPath(file);
}

} // namespace vx
