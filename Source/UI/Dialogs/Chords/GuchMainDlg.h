#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Score/Chords/GuchLibrary.h"
#include "UI/Dialogs/Chords/GuchCtrl.h"

#include <vector>

namespace Ui {
class CGuchMainDlg;
}

namespace vx {

class CEditTransaction;
class CGuitarChordChunk;

/// Chooses a chord symbol: its name, and a diagram from the library or drawn by hand. It also edits the library, which
/// is saved at once, whichever way the dialog ends. It starts from the last edited chord, and OK makes its own that.
class CGuchMainDlg : public CDialog
{
    VX_CLASS(CGuchMainDlg, CDialog)

public:
    /// The document, if any, says how names look.
    explicit CGuchMainDlg(const IPropertiesOwner* document, CWnd* parentWindow = nullptr);

    CGuitarChunkData chord;
    int32_t appearance; ///< See CGuitarChordChunk::GetAppearance.
    void StartFrom(const CGuitarChordChunk& symbol);
    int GetLibraryIndex() const { return library.FindExactChord(chord); } ///< -1 for one that is not in the library.
    const CGuchCtrl& GetDiagramControl() const { return diagram; }

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void FillChoices();
    void ConnectControls();

    void ShowChord();
    void ShowName();
    void ShowMatches();
    void ShowDiagram();
    int GetChosenMatch() const; ///< Its index in the library, or -1.

    void OnRootChanged();
    void OnNameChanged();
    void OnMatchChosen();
    void OnDiagramEdited();
    void OnPaste();
    void ChangeLibrary(const std::function<void()>& change);

    Ui::CGuchMainDlg* form = nullptr;
    const IPropertiesOwner* document;
    CGuchLibrary library;
    CGuchCtrl diagram;
    std::vector<int> matches;   ///< The indexes in the library of the diagrams in the list.
    bool isProposed = true;     ///< Nothing but the last chord, of which another root keeps nothing.
    bool isDrawnByHand = false; ///< Then the diagram stays when the name changes.
    bool isShowing = false;     ///< The controls are being set, not used.
};

enum class ChordAsking
{
    Never,
    WhenNotFound,
    Always
};

/// Gives a symbol whose name has changed a diagram for it, from the library or from the user. Returns its index in the
/// library, or -1.
int ChooseLibraryChord(CGuitarChordChunk& symbol, CEditTransaction& transaction, ChordAsking asking);

} // namespace vx
