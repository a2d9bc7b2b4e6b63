#pragma once

#include "Framework/Controls/Static.h"
#include "Framework/Dialogs/Dialog.h"
#include "Score/Transposition/TransposeJob.h"

#include <optional>

namespace Ui {
class CTransposeDlg;
}

namespace vx {

class CSystemManager;
struct ScoreSelection;

/// A staff with a clef and a key, of which the one that is being chosen is black.
class CThumbKey : public CStatic
{
public:
    void Show(TransposeOptions::ChangeKind newKind, int newClef, int newKey);
    void OnDraw(CDC& device) override;

private:
    TransposeOptions::ChangeKind kind = TransposeOptions::Key;
    int clef = 1;
    int key = 0;
};

/// Chooses what is transposed, and how. OK keeps the options for the next time.
class CTransposeDlg : public CDialog
{
    Q_OBJECT
    VX_CLASS(CTransposeDlg, CDialog)

public:
    /// It begins with the clef and the key of the model. Until the user chooses a part, a change of clef is offered for
    /// the model's staff, and any other for all. The selection may be empty.
    CTransposeDlg(const CMeasure& model, const ScoreSelection& selection, CWnd* parentWindow = nullptr);

    // After OK
    TransposeOptions options;
    std::vector<CMeasure*> measures;
    bool askForChord = false; ///< For a diagram that the library lacks.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ConnectControls();
    void LoadSettings();
    void SaveSettings() const;
    void ReadControls();
    std::vector<CMeasure*> CollectMeasures() const;

    void OnChangeKind();
    void OnPick();
    void OnChoosePart();
    void OnChooseRange();
    void ShowPick();
    void EnableControls();

    Ui::CTransposeDlg* form = nullptr;
    CThumbKey thumb;
    const CSystemManager& manager;
    const std::vector<CMeasure*> selected;
    const std::vector<int> offeredClefs;
    const CMeasure& model;
    int oldClef; ///< This and the next: what the chosen music has.
    int oldKey;
    int clefPick;
    int keyPick;
    const int modelPart;         ///< Like all parts here, an index in the list: 0 stands for all.
    std::optional<int> userPart; ///< Holds for every kind of change.
    bool asksForOctave = false;  ///< The user has said in which direction, and not only a former time.
};

} // namespace vx
