#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "UI/Dialogs/Document/PagePresets.h"

#include <functional>
#include <optional>
#include <vector>

class QComboBox;
class QLabel;

namespace Ui {
class CDialogDocumentPageSetup;
}

namespace vx {

/// Chooses the formats of a part's pages among the presets, and lets the user add, edit and remove presets. The setup
/// and the presets' file change only with OK and Apply.
class CDialogDocumentPageSetup : public CDialog
{
    VX_CLASS(CDialogDocumentPageSetup, CDialog)

public:
    static constexpr int FitToPage = 10; ///< The answer of that button, which takes nothing over.

    explicit CDialogDocumentPageSetup(CWnd* parentWindow = nullptr);

    /// Runs the dialog and calls the function after OK and after Apply. Apply opens it again at the same place.
    int RunAndApply(const std::function<void()>& takeSetup);

    /// What choosing "Center on Page" and OK does to a setup with recognised pages, without showing the dialog.
    static void ConvertToCenterOnPage(DocumentPageSetup& setup);

    DocumentPageSetup pageSetup;
    int partCount = 1;
    bool allParts = false;
    bool offersFitToPage = false; ///< And "Format Score": set by a caller that has a score for them.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override { CommitAndEnd(answer::Ok); }

private:
    /// The choice of the format for one kind of page. Its entries carry the index of their preset, as the list's do.
    struct LayoutChoice
    {
        DocumentPageSetup::Template slot;
        QLabel* label;
        QComboBox* box;
        /// While the user leaves it alone, it stands for the document's own format, whose margins may be others.
        bool isUntouched = false;
    };

    void PrepareForm(Ui::CDialogDocumentPageSetup& made);
    int GetMode() const;
    bool UsesPresets() const;

    void FillModeCombo();
    void OnModeChanged();
    void OnPageTypeChanged();
    void RefillLayouts();
    void SelectTemplates();
    void UpdateEditButtons();

    void OnAdd();
    void OnEdit();
    void OnRemove();
    PageFormat& GetListedPreset();
    void ShowPaperOf(const PageFormat& format);

    void OnFormatScore();
    void CommitAndEnd(int answer);

    Ui::CDialogDocumentPageSetup* form = nullptr;
    std::vector<LayoutChoice> choices;
    PagePresets presets;
    std::optional<QPoint> position;
};

} // namespace vx
