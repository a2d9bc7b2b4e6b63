#pragma once

#include "UI/Dialogs/Layout/EMFPrevNextDialog.h"

#include <array>

class QDoubleSpinBox;

namespace Ui {
class CENFSpacingDlg;
}

namespace vx {

class CStaff;
class CSystem;

/// Edits the room around the staves of a line, their sizes, and the room around the line. The score shows each change
/// at once: the dialog keeps one step open, which it takes back and makes anew. Going to another line keeps that step.
class CENFSpacingDlg : public CEMFPrevNextDialog
{
    VX_CLASS(CENFSpacingDlg, CEMFPrevNextDialog)

public:
    explicit CENFSpacingDlg(ScoreContext& context);
    ~CENFSpacingDlg() override; ///< Takes back what OK has not kept, however the dialog has ended.

    void OnOK() override;

private:
    /// In layout units. It keeps its exact value until the user changes the rounded one.
    struct Distance
    {
        int32_t value = 0;
        bool isChanged = false;
    };
    struct StaffRow
    {
        CStaff* staff;
        std::array<Distance, 3> distances; ///< By their CMeasure::Param.
    };

    bool CanLeaveCurrent() override { return ApplyChanges(); }
    bool ApplyChanges() override;
    void OnCurrentChanged() override;

    void ShowRows();
    void Bind(QDoubleSpinBox& box, Distance& distance, double minimum, double maximum);
    struct SizeChange ///< of some staves
    {
        bool makesSmaller = false;
        bool makesLarger = false;
    };
    SizeChange FindSizeChange(int fromBar, int toBar, bool unchangedToo) const;
    void ApplySpacing(int fromBar, int toBar, bool unchangedToo);
    void OnCopySettings();

    Ui::CENFSpacingDlg* form = nullptr;
    // The bars that the line had when the dialog came to it. It may lose or gain some by the changes.
    CSystem* firstBar = nullptr;
    int lastBar = 0;
    std::vector<StaffRow> rows;
    Distance systemSpacing;
    Distance topOffset;
};

} // namespace vx
