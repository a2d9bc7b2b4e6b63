/*
 * Times the refresh of command states and the opening of a document window, both with a real main
 * frame around an MDI area. Each benchmark builds its own frame, which enters itself as the main
 * window in the shared module state. The commands go into a registry that is shared too, so they
 * are registered only once.
 */
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/ChildFrame.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/Document/MultiDocTemplate.h"
#include "Framework/Document/ScrView.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Threads/WinApp.h"

#include <QMainWindow>

#include <benchmark/benchmark.h>

namespace vx {

namespace {

// Adds nothing to its base but the class record by which the document template creates it.
class Document : public CDocument
{
    VX_CREATABLE_CLASS(Document, CDocument)
};

class MainFrame : public QMainWindow, public CMDIFrameWnd
{
public:
    MainFrame() : area(new VXQtMdiArea(this))
    {
        // The main window takes ownership of its central widget, so the area is not deleted here.
        setCentralWidget(area);
        resize(1600, 1000);
        AttachWidget(this);
        GetModuleState().mainWindow = this;
        FollowArea(*area);
        show();
    }
    VXQtMdiArea* GetMdiArea() override { return area; }

private:
    VXQtMdiArea* area;
};

/// After every key and click; at most 1 ms for what all the program's commands cost besides their own handlers.
void RefreshCommandStates(benchmark::State& state)
{
    constexpr int FirstCommand = 100000;
    constexpr int CommandCount = 800;
    MainFrame mainFrame;
    VXQtActionManager& registry = GetAcceleratorManager();
    // The library may call this function several times to find its number of iterations, and the
    // registry keeps its commands in between.
    if (!registry.FindAction(FirstCommand)) {
        // Both ends belong to the range: 100000 to 100799 are 800 commands. They get empty
        // handlers for the application and for the view.
        const CommandIds ids(FirstCommand, FirstCommand + CommandCount - 1);
        RegisterCommandTable<CWinApp>(CommandTarget::Application, {{ids, [](CWinApp*) {}}});
        RegisterCommandTable<CView>(CommandTarget::View, {{ids, [](CView*) {}}});
    }
    for (auto _ : state)
        registry.UpdateCommandStates();
}
BENCHMARK(RefreshCommandStates)->Unit(benchmark::kMillisecond);

/// With ten others open; at most 100 ms until it can be seen.
void OpenDocumentWindow(benchmark::State& state)
{
    MainFrame mainFrame;
    CMultiDocTemplate documents(0, Document::ClassRecord(), CChildFrame::ClassRecord(), CScrView::ClassRecord());
    for (int i = 0; i < 10; ++i)
        documents.OpenDocumentFile(CString(), true);
    for (auto _ : state) {
        CDocument* document = documents.OpenDocumentFile(CString(), true);
        QApplication::processEvents();
        state.PauseTiming();
        document->OnCloseDocument();
        // Carries out pending deleteLater calls during the pause. Otherwise closed windows could
        // pile up and their deletion could fall into a measured round.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        state.ResumeTiming();
    }
    documents.CloseAllDocuments();
}
BENCHMARK(OpenDocumentWindow)->Unit(benchmark::kMillisecond);

} // namespace

} // namespace vx
