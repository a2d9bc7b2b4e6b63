/*
 * Collects what to unify in a score, and chooses the defaults for keys from the score itself. The
 * constructor goes through the parts and, where instruments seem to be written in different keys,
 * turns unifyKeys off; a part of more than five staves moves keyBasis to FirstMeasure.
 * ExchangeData then carries the choices between the controls and the public members, where the
 * answers end up. The box about launching bypasses this and writes its setting on each click.
 */
#include "UI/Dialogs/Document/UnifyScoreDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "forms/ui_CUnifyScoreDlg.h"

#include <algorithm>

namespace vx {

namespace {

enum UnifyControl
{
    KeysBox = 1040,
    TimeSignaturesBox = 1041,
    ClefsBox = 1042,
    SpacingBox = 1043,
    KeyBasisGroup = 1056,
    SpacingBasisGroup = 1058
};

void EnableWhileChecked(QWidget* options, QCheckBox* box, bool isChecked)
{
    // The toggled signal comes only when the state changes, so a box that starts and stays
    // unticked would leave its options enabled without this line.
    options->setEnabled(isChecked);
    QObject::connect(box, &QCheckBox::toggled, options, &QWidget::setEnabled);
}

// Whole octaves leave the key as it is: 12 or -12 gives 0, while -2 gives -2 and counts as another
// key. Only voice 0 is asked.
bool IsWrittenInOtherKey(CStaff& staff) { return staff.GetVoiceInstrument(0).GetTranspose() % SemitonesInOctave != 0; }

int KeyOf(const CMeasure& measure)
{
    return measure.GetKeySignature() == nullptr ? 0 : measure.GetKeySignature()->GetKeyValue();
}

// A staff without a first measure or a starting clef counts as pitched.
bool HasPitches(const CStaff& staff)
{
    const CMeasure* first = staff.GetMeasure(0);
    const CClefChunk* clef = first == nullptr ? nullptr : first->GetStartClef();
    return clef == nullptr || GetClefKind(clef->GetKind()).HasPitches();
}

/// A key that differs in one line may have been misread. One that differs in each line is that of an instrument which
/// no name has told of.
bool HasStaffWithOwnKey(const CSystemManager& manager)
{
    std::vector<const CStaff*> staves;
    for (const auto& staff : manager.GetStaves())
        if (HasPitches(*staff))
            staves.push_back(staff.get());
    // Each staff is compared with the first pitched one at the bars that open a line. One equal
    // key rules it out, so that first staff never passes; nor does a staff in a part with a single
    // line, where nothing confirms the difference.
    return std::any_of(staves.begin(), staves.end(), [&](const CStaff* staff) {
        int lines = 0;
        for (const auto& bar : manager.GetSystems())
            if (bar->OpensLine()) {
                const int index = bar->GetIndex();
                if (KeyOf(*staff->GetMeasure(index)) == KeyOf(*staves.front()->GetMeasure(index)))
                    return false;
                ++lines;
            }
        return lines > 1;
    });
}

} // namespace

CUnifyScoreDlg::CUnifyScoreDlg(const CScore& score, CWnd* parentWindow) : CDialog(parentWindow)
{
    // The keys of transposing instruments differ. A larger ensemble is likely to have some, though no name tells of
    // them.
    constexpr int MostStavesInOneKey = 5;
    for (const auto& part : score.GetParts()) {
        const auto& staves = part->GetSystemManager().GetStaves();
        if (part->GetSystemManager().GetStaffCount() > MostStavesInOneKey)
            keyBasis = FirstMeasure;
        if (HasStaffWithOwnKey(part->GetSystemManager()) ||
            std::any_of(staves.begin(), staves.end(), [](const auto& staff) { return IsWrittenInOtherKey(*staff); }))
            unifyKeys = false;
    }

    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CUnifyScoreDlg>(*this, [this](Ui::CUnifyScoreDlg& form) {
        EnableWhileChecked(form.keyOptions, form.unifyKeySignaturesCheckBox, unifyKeys);
        EnableWhileChecked(form.spacingOptions, form.unifySystemCheckBox, unifySpacing);
        // The box says the opposite of the setting, hence the negation here and in the handler.
        form.doNotLaunchCheckBox->setChecked(!ProgramSettings().GetPageBool(app_setting::UnifyAfterRecognition));
        connect(form.doNotLaunchCheckBox, &QCheckBox::clicked, this,
                [](bool isChecked) { ProgramSettings().SetPageBool(app_setting::UnifyAfterRecognition, !isChecked); });
    });
}

void CUnifyScoreDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, KeysBox, unifyKeys);
    DataExchangeRadio(exchange, KeyBasisGroup, keyBasis);
    DataExchangeCheck(exchange, TimeSignaturesBox, unifyTimeSignatures);
    DataExchangeCheck(exchange, ClefsBox, unifyClefs);
    DataExchangeCheck(exchange, SpacingBox, unifySpacing);
    DataExchangeRadio(exchange, SpacingBasisGroup, spacingBasis);
}

} // namespace vx
