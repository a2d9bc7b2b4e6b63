#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Console/TrPlayCtrls.h"

#include <functional>
#include <vector>

class QToolButton;

namespace Ui {
class CMidiConsole;
}

namespace vx {

/// The playback console: master volume, transposition, tempo and transport of one model, and a strip for each
/// instrument of each of its tracks. It does not listen to the model; its owner calls Refresh when that is consistent.
class CMidiConsole : public CDialog
{
public:
    CMidiConsole();

    void SetMidi(CMidi* model); ///< Shows the window on that model; null closes it.
    CMidi* GetMidi() const { return midi; }

    void Refresh();
    void RefreshAfterEdit(); ///< While nothing plays, the faders go to the levels that the music begins with.
    void ShowPlaybackPosition();

    std::function<void()> changed; ///< Called when the user has set something.

    void Cancel() override; ///< The user closes it. A MIDI file is then offered to become a score.
    void OnMove(int x, int y) override;

private:
    void ConnectControls();
    void MakeHeader();
    QToolButton* MakeHeaderButton(const char* objectName, const QString& toolTip);
    void KeepStrips(size_t count); ///< The others go.
    void BuildStrips(const std::vector<mixer::Channel>& channels);
    void ShowTransportState();
    void ShowTime(int32_t time);
    void TellChange() const;

    Ui::CMidiConsole* form = nullptr;
    CMidi* midi = nullptr;
    StripCells headings{};
    StripWidths widths{};
    QToolButton* lockButton = nullptr;
    QToolButton* partNameButton = nullptr;
    std::vector<CTrPlayCtrls*> strips;
};

} // namespace vx
