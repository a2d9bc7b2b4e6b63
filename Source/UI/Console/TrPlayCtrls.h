#pragma once

#include "UI/Console/Mixer.h"

#include <QWidget>

#include <array>
#include <optional>

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;
class QSlider;

namespace vx {

/// The columns of the playback console, from left to right.
namespace strip_column {
enum Index
{
    Track,
    Voice,
    Name,
    Channel,
    Port,
    Lock,
    Program,
    Mute,
    Solo,
    Volume,
    Balance,
    Transposition,
    Count
};
} // namespace strip_column

using StripCells = std::array<QWidget*, strip_column::Count>;
using StripWidths = std::array<int, strip_column::Count>; ///< 0 leaves a column out.

void LayOutStrip(QWidget& row, const StripCells& cells, const StripWidths& widths);
void SkinConsoleSlider(QSlider& slider);
void FillTranspositions(QComboBox& box); ///< The data of each item is its number of semitones.

/// One row of the playback console: an instrument as one track uses it.
class CTrPlayCtrls : public QWidget
{
    Q_OBJECT

public:
    explicit CTrPlayCtrls(const StripWidths& widths);

    void Follow(CMidi& model, mixer::Channel shown); ///< Refresh it then.
    const mixer::Channel& GetChannel() const { return channel; }
    void Refresh(); ///< Only while the model still has its channel.
    void Retire();  ///< It leaves the model alone from now on, and deletes itself later.
    bool IsBeingDragged() const;

signals:
    void Changed(); ///< The user has done something that other strips or the views may show.

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct FaderControls
    {
        QSlider* slider;
        QLabel* label;
        std::optional<int> levelBefore; ///< From the first change of a drag until its end.
    };

    /// The model may have lost track or instrument since the last refresh; then nothing is done.
    template <class Action>
    void Act(Action action);
    bool IsInModel() const;

    QWidget* MakeFader(mixer::Fader fader);
    QCheckBox* MakeSwitch(const char* objectName, void (*set)(CMidiInstrument&, bool));
    void ConnectLists();
    void RefreshNames();
    void RefreshPorts();
    void RefreshPrograms();
    void OnFaderMoved(mixer::Fader fader, int level);
    void OnFaderLetGo(mixer::Fader fader);
    void OnNameChosen();
    void OnVoiceClicked();

    CMidi* midi = nullptr;
    mixer::Channel channel{};
    QLabel* labelTrack;
    QPushButton* btnVoice;
    QComboBox* cbPartName;
    QComboBox* cbChan;
    QComboBox* cbPort;
    QComboBox* cbInstrument;
    QComboBox* cbTransp;
    QCheckBox* checkBoxLock;
    QCheckBox* checkBoxMute;
    QCheckBox* checkBoxSolo;
    std::array<FaderControls, 2> faders{}; ///< By mixer::Fader.
    QStringList offeredNames;
    int programNameSet = -1;
};

} // namespace vx
