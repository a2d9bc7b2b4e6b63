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

    int Execute();                ///< the whole run, from the first window to the last; answers the exit code
    bool InitInstance() override; ///< opens the main window with the files of the command line, or a new drawing
    void OnFileNew() override;
    void OnFileOpen() override;

    CDrawingMainFrame& GetFrame() { return *frame; }

private:
    std::unique_ptr<CDrawingMainFrame> frame;
};

} // namespace vx
