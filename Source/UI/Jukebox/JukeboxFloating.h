#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Jukebox/Jukebox.h"

#include <optional>

namespace Ui {
class CJukeboxFloating;
}

namespace vx {

/// The small window that shows what the jukebox plays. The jukebox runs from Play until this window closes, which
/// brings the dialog with the list back. It can be dragged by any free spot.
class CJukeboxFloating : public CDialog, private CJukeboxListener
{
public:
    CJukeboxFloating();

    void Play(); ///< opens the window

    void OnInitDialog() override;
    void Cancel() override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;

private:
    void OnCurrentChanged() override;
    void OnLoadStarted() override;
    void OnLoadFinished() override;

    void TakeSpaceKey();
    void OnPauseResume();

    Ui::CJukeboxFloating* form = nullptr;
    std::optional<CPoint> grip; ///< where the pointer holds the window
};

} // namespace vx
