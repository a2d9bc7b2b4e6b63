#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Staves/CustTabDlg.h"
#include "UI/ScoreView/Editing/JobSettings.h"

namespace Ui {
class CStaffPropDlg;
}

namespace vx {

class CStaff;

/// Collects changes to a staff, or to all: whether it is shown, its kind and lines, its drums or its tuning.
class CStaffPropDlg : public CDialog
{
    VX_CLASS(CStaffPropDlg, CDialog)

public:
    static constexpr int OpenSpacing = 2014; ///< An answer: the user wants the dialog for spacing instead.

    /// The measure is the first of the staff in the line that was clicked; null when that line does not show it.
    CStaffPropDlg(const CStaff& staff, const CMeasure* measureInLine, CWnd* parentWindow = nullptr);

    void ProposeTablature(const CStaff& staff);
    StaffChanges GetChanges() const;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ReadStaffType(const CStaff& staff, const CMeasure& model);
    void FindStaffType(StaffType::Kind kind, const CMeasure& model);
    void Refresh();
    void OnSelChangeStaffType();
    void OnPercussionMap();
    void OnCustomTabSetup();
    bool ConfirmHiding();
    bool ChangesKindInSomeLines() const;

    Ui::CStaffPropDlg* form = nullptr;
    CString m_strPartName;
    const bool m_bHasStaffLine;
    const bool m_bTabStaff;
    const bool m_bPercussionStaff;

    bool m_bVisibility = false;
    bool m_bShowStaff;
    bool m_bApplyStaffType = false;
    int32_t m_nStaffType = 0; ///< A row of the list.
    bool m_bConvertFingerings = true;
    DrumSetMap m_drumSetMap;
    bool m_bMapChanged = false;
    TabTuning m_tabTuning = InitTabTuning();
    bool m_bApplyLineSpacing = false;
    bool m_bSetMeasures = false;
    int32_t m_nMeasures = 4;
    int32_t m_nApplyTo = StaffChanges::WholeStaff;
    bool m_bApplyToChosen = false; ///< Until then a change of the type is meant for the whole staff.
};

} // namespace vx
