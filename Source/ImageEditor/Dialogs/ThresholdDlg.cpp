/*
 * Lets the user choose a threshold with a slider and shows it as a percentage. Preview closes the
 * dialog with a result of its own, which leaves showing the effect to whoever ran it.
 */
#include "ImageEditor/Dialogs/ThresholdDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CThresholdDlg.h"

#include <QPushButton>

namespace vx {

namespace {

constexpr int White = 255;

enum Control
{
    Slider = 1156,
    ApplyToAllBox = 1158,
    Description = 2033,
    PercentLabel = 2178
};

} // namespace

CThresholdDlg::CThresholdDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    // Must run after the caller has set the show flags, which AskThresholdLevel does only after
    // construction.
    SetForm<Ui::CThresholdDlg>(*this, [this](Ui::CThresholdDlg& form) {
        QPushButton* preview = form.buttonBox->button(QDialogButtonBox::Apply);
        preview->setText(QCoreApplication::translate("CThresholdDlg", "Preview"));
        connect(preview, &QPushButton::clicked, this, &CThresholdDlg::OnPreview);
        connect(form.slider, &QSlider::valueChanged, this, &CThresholdDlg::ShowPercent);
        form.descriptionLabel->setVisible(showDescription);
        form.applyToAllCheckBox->setVisible(showApplyToAll);
    });
}

void CThresholdDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // A slider set to the value it already has emits no valueChanged, so the first text is written
    // here.
    ShowPercent(threshold);
}

void CThresholdDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeSlider(exchange, Slider, threshold);
    DataExchangeCheck(exchange, ApplyToAllBox, applyToAll);
}

void CThresholdDlg::ShowPercent(int level)
{
    CString text;
    // Rounded down: 128 gives 50, 254 gives 99, and only 255 gives 100.
    text.Format("%d%%", level * 100 / White);
    SetDialogItemText(PercentLabel, text);
}

void CThresholdDlg::OnPreview()
{
    if (ExchangeDialogData(true))
        EndWithResult(Preview);
}

int AskThresholdLevel(int proposed)
{
    CThresholdDlg dialog;
    dialog.threshold = proposed;
    dialog.showApplyToAll = false;
    // Any result but Ok leaves the proposed level.
    return dialog.RunModal() == answer::Ok ? dialog.threshold : proposed;
}

} // namespace vx
