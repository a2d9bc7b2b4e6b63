#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

class CVstEffect;

/// The tool window in which a plug-in draws its own editor. Closing only hides it. It must go before the plug-in does.
class CVstEditorWnd : public CDialog
{
public:
    explicit CVstEditorWnd(CVstEffect& effect);
    ~CVstEditorWnd() override;

    bool AttachEditor(); ///< makes the window, hidden; false when the plug-in has no editor

    void OnShowWindow(bool shown, uint32_t reason) override;
    void OnTimer(uint32_t id) override;
    void OnClose() override;

private:
    void ResizeClient(QSize size);

    CVstEffect& effect;
};

} // namespace vx
