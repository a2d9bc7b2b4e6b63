#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Drums/DrumTrackPlan.h"

namespace Ui {
class CSelectAutoDrumPtrn;
}

namespace vx {

class CPart;
class CScore;

/// Edits a copy of a score's drum track plan, and looks after the user's pattern files.
class CSelectAutoDrumPtrn : public CDialog
{
    VX_CLASS(CSelectAutoDrumPtrn, CDialog)

public:
    // It may also end with these: the user wants a new document in which to write a pattern.
    static constexpr int ModifyPattern = 2125; ///< beginning with currentPattern
    static constexpr int NewPattern = 2126;

    explicit CSelectAutoDrumPtrn(const CScore& score, CWnd* parentWindow = nullptr);

    DrumTrackPlan plan;
    CPart* drumPart; ///< null only in a score without parts
    CDrumData currentPattern;
    bool canModify = true; ///< false in a program that has no window for MIDI documents

    void OnInitDialog() override;

private:
    struct DrumPatternRow
    {
        CDrumData pattern;
        DrumSource source;
        bool isDamaged;
    };

    // The patterns
    void FillPatternTable(const CString& selectedName = {});
    const DrumPatternRow* GetSelectedRow() const; ///< null when there is none
    void OnTableSelectionChanged();
    void OnModify();
    void OnClone();
    void OnDeletePattern();

    // The plan. It counts measures from 0, the user as the pages do: an upbeat may be number 0.
    int GetFirstNumber() const;
    void FillPartList();
    void RefreshPlanList(int32_t selectedMeasure);
    void UpdateRangeControls();
    void Insert(const CString& name);
    template <class Edit>
    void EditSelected(Edit edit);

    const CScore& score;
    std::vector<DrumPatternRow> rows; ///< as the table shows them
    Ui::CSelectAutoDrumPtrn* form = nullptr;
};

} // namespace vx
