#pragma once

#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Threads/WinApp.h"

namespace vx {

class CDrawingMainFrame;

/// A small drawing program: shows that documents, windows, commands and settings of the framework work together.
class CDrawingApp : public CWinApp, public IPropertiesOwner
{
    VX_CLASS(CDrawingApp, CWinApp)

public:
    CDrawingApp(int& argc, char** argv);
    ~CDrawingApp() override;

    static void RegisterCommands();

    bool InitInstance() override; ///< the main window is there, with the files of the command line or a new drawing
    void OnFileNew() override;
    void OnFileOpen() override;

    CDrawingMainFrame& GetFrame() { return *frame; }

private:
    std::unique_ptr<CDrawingMainFrame> frame;
};

/// The whole program; answers its exit code.
int RunDrawings(int argc, char** argv);

} // namespace vx
