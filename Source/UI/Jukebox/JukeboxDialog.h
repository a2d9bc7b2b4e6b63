#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Playback/MidiPlayback.h"

class QListWidget;
class QPushButton;

namespace vx {

class CJukebox;

/// Edits the jukebox's list, at once. OK takes the pause over, and means that the list is to be played.
class CJukeboxDialog : public CDialog, private CMidiPlaybackListener
{
public:
    CJukeboxDialog();
    ~CJukeboxDialog() override;

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    void OnPlaybackStarted(bool) override { OnPlaybackChanged(); }
    void OnPlaybackStopped() override { OnPlaybackChanged(); }
    void OnPlaybackChanged();

    void FillList(int selectedRow);
    void OnAddFiles();
    void OnRemove();
    void MoveSelected(int rows);

    CJukebox& jukebox;
    QListWidget* list = nullptr;
    QPointer<QPushButton> playButton;
};

} // namespace vx
