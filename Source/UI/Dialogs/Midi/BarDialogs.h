#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Operations/BarSettings.h"

namespace vx {

class CMidiPart;
class NumberField;

/// What the two dialogs below have in common: tempo, metre and key. Neither changes the music.
class BarSettingsDialog : public CDialog
{
    VX_CLASS(BarSettingsDialog, CDialog)

public:
    BarSettings settings; ///< A metre that the lists do not have stays as it is, unless the user chooses another.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

protected:
    using CDialog::CDialog;

private:
    NumberField* tempoField = nullptr;
};

/// "Measure Properties"
class CMidiSystemDialog : public BarSettingsDialog
{
    VX_CLASS(CMidiSystemDialog, BarSettingsDialog)

public:
    explicit CMidiSystemDialog(const BarSettings& ofBar, CWnd* parentWindow = nullptr);
};

/// "File Settings": those of the first bar, and what holds for the whole file.
class CMidiFileDialog : public BarSettingsDialog
{
    VX_CLASS(CMidiFileDialog, BarSettingsDialog)

public:
    /// Given a track, it shows the key of that.
    CMidiFileDialog(const CMidiPart& part, const CMidiTrack* track, CWnd* parentWindow = nullptr);

    int32_t timeBase;             ///< Ticks in a quarter note.
    int32_t identificationSystem; ///< The InstrumentNameSet that names the programs.

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
