#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <vector>

namespace Ui {
class CStemPropDlg;
}

namespace vx {

class CDurationChunk;
class CNoteChunk;
class CStemChunk;
struct ArticulationPage;

/// How one articulation of the chord or rest is played, and where else that is to hold.
struct ArticulationTab
{
    const ArticulationPage* page = nullptr;
    bool isPresent = false; ///< Without it the tab is grey, and nothing of it applies.
    int32_t percent = 0;
    bool dontUse = false;
    bool applyToAll = false;
    bool futureFiles = false;

    int GetParam() const; ///< See CDurationChunk::GetParam.
    // As that parameter and the program's setting keep it
    int32_t GetStored() const;
    void SetStored(int32_t stored);
};

/// Edits a note with its stem, or a rest. It only reads them: the caller applies the members.
class CStemPropDlg : public CDialog
{
    VX_CLASS(CStemPropDlg, CDialog)

public:
    /// The note is one of the stem's, or null for a rest.
    CStemPropDlg(const CDurationChunk& stemOrRest, const CNoteChunk* note, CWnd* parentWindow = nullptr);

    int32_t durationCode;
    int32_t m_nDots;
    int32_t m_nHalfBeam = 0; ///< 1 points right.

    bool OffersHeads() const; ///< Whole notes and breves have only one kind.
    int32_t m_nHeadType = 0;
    bool m_bApplyToSimilar = false;
    bool m_bApplyToSelected = false;

    // The CNoteChunk::Accidental of the notes above and below, in a mordent or a turn
    uint8_t upperAccidental = 0;
    uint8_t lowerAccidental = 0;

    std::vector<ArticulationTab> tabs;

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ShowWhatApplies();
    void ShowOrnament();
    void AddTabs();
    void StoreTab();
    void ShowTab(int index);
    void EnableAmount();
    void OnBackToDefault();
    void OnResetDefaults();

    Ui::CStemPropDlg* form = nullptr;
    const CDurationChunk& stemOrRest;
    const CStemChunk* stem;
    const CNoteChunk* note;
    size_t currentTab = 0;
};

} // namespace vx
