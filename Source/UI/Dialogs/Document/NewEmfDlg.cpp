/*
 * Collects the title, system type, measurements, page setup and tempo of a new score or part in
 * public members that the caller reads afterwards. Choosing a system type copies a template into
 * layout and its numbers into params, while the custom type takes its numbers from the program
 * settings. The controls and params are kept in step by ExchangeDialogData, so code that changes
 * params while the dialog is open has to show them again. OnOK takes the last input and, for a
 * custom system, carries the numbers over into layout.
 */
#include "UI/Dialogs/Document/NewEmfDlg.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/ResourceTables.h"
#include "Score/ProgramSettings.h"
#include "Score/StaffBracketing.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "forms/ui_CNewEmfDlg.h"

#include <QSignalBlocker>

#include <algorithm>

namespace vx {

namespace {

enum Control
{
    InsertClefsBox = 1040,
    TitleBox = 1050,
    ComposerBox = 1051,
    TitleEdit = 1162,
    ComposerEdit = 1163,
    PartNameEdit = 1164
};

constexpr TextId SystemTypeInPart = 42;
constexpr TextId NewPartSettings = 43;

/// Indices of system templates. The form lists their names in the same order.
enum SystemType
{
    Solo = 0,
    Piano = 1,
    Duet = 7,
    Organ = 8,
    Custom = 10
};

/// The others need what only the file of their template has, and a part loads none.
bool CanBeAPart(int type) { return type == Solo || type == Piano || type == Duet || type == Organ || type == Custom; }

/// A number that shapes the system, with its spin box and the setting that remembers it for custom systems.
struct Measurement
{
    int32_t NewScoreParams::*value;
    int control;
    uint32_t setting;
};

// One table serves ExchangeData, the loading of custom values and their storing, so a new row here
// takes part in all three.
constexpr Measurement Measurements[] = {
    {&NewScoreParams::nStavesPerSystem, 1168, app_setting::CustomStaves},
    {&NewScoreParams::nSystems, 1169, app_setting::CustomSystems},
    {&NewScoreParams::nMeasuresPerSystem, 1173, app_setting::CustomBarsInSystem},
    {&NewScoreParams::nStaffSpacing, 1170, app_setting::CustomStaffSpacing},
    {&NewScoreParams::nSystemSpacing, 1171, app_setting::CustomSystemSpacing},
    {&NewScoreParams::nLineSpacing, 1172, app_setting::CustomLineSpacing},
};

} // namespace

CNewEmfDlg::CNewEmfDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CNewEmfDlg>(*this, [this](Ui::CNewEmfDlg& made) {
        form = &made;
        form->stavesPerSystemSpinBox->setMaximum(int(SystemTemplateList::MostStaves));
        connect(form->systemTypeComboBox, qOverload<int>(&QComboBox::currentIndexChanged), this,
                &CNewEmfDlg::OnSelChangeScoreType);
        connect(form->pageSetupPushButton, &QPushButton::clicked, this, &CNewEmfDlg::OnPageSetup);
        connect(form->tempoPushButton, &QPushButton::clicked, this, &CNewEmfDlg::OnTempo);
    });
}

int CNewEmfDlg::RunModalForPart()
{
    // Must be set before the dialog runs, since OnInitDialog and ListSystemTypes choose by it.
    isForPart = true;
    return RunModal();
}

void CNewEmfDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, TitleBox, params.bTitle);
    DataExchangeText(exchange, TitleEdit, params.strTitle);
    DataExchangeCheck(exchange, ComposerBox, params.bComposer);
    DataExchangeText(exchange, ComposerEdit, params.strComposer);
    DataExchangeText(exchange, PartNameEdit, params.strPartName);
    for (const Measurement& measurement : Measurements)
        DataExchangeInt(exchange, measurement.control, params.*measurement.value);
    DataExchangeCheck(exchange, InsertClefsBox, params.bInsertClefs);
}

void CNewEmfDlg::OnInitDialog()
{
    // The list must be ready first, because ApplySystemTemplate uses the data of its current row
    // as an index into the templates. With an empty list there is nothing to index, so OK is
    // disabled instead.
    ListSystemTypes();
    if (form->systemTypeComboBox->count() > 0)
        ApplySystemTemplate();
    else
        form->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(false);
    if (isForPart) {
        SetText(StringTableText(NewPartSettings));
        form->systemTypeLabel->setText(StringTableText(SystemTypeInPart).ToQString());
        form->titleLineEdit->setEnabled(false);
        form->composerLineEdit->setEnabled(false);
        form->tempoPushButton->setEnabled(false);
    }
    CDialog::OnInitDialog();
    QLineEdit* first = isForPart ? form->partLineEdit : form->titleLineEdit;
    first->selectAll();
    first->setFocus();
}

// The kind of system

void CNewEmfDlg::ListSystemTypes()
{
    QComboBox& list = *form->systemTypeComboBox;
    // Removing rows and setting the index would otherwise emit currentIndexChanged and run
    // OnSelChangeScoreType, which stores a new type in the settings.
    const QSignalBlocker silence(list);
    // Goes backwards so that a removal does not shift rows still to be visited. Each row keeps its
    // template index as data, because row and index part ways: if all templates are present, a
    // part keeps types 0, 1, 7, 8 and 10, and row 2 holds 7.
    for (int type = list.count() - 1; type >= 0; --type) {
        list.setItemData(type, type);
        if (type >= int(templates.templates.size()) || (isForPart && !CanBeAPart(type)))
            list.removeItem(type);
    }
    const int remembered = isForPart ? Solo : ProgramSettings().GetInt(app_setting::NewScoreType);
    // A remembered type above Custom becomes Organ. If the type is not in the list, findData
    // returns -1 and the first row is taken.
    list.setCurrentIndex(std::max(0, list.findData(remembered > Custom ? Organ : remembered)));
}

bool CNewEmfDlg::IsCustom() const { return params.nSystemType == Custom; }

void CNewEmfDlg::ApplySystemTemplate()
{
    params.nSystemType = form->systemTypeComboBox->currentData().toInt();
    layout.FillFromTemplate(templates.templates[params.nSystemType], pageSetup.GetPageFormat(0).paperKind);
    params.InitStaffArrays();
    form->settingsGroupBox->setEnabled(IsCustom());
    // A custom system takes its six numbers from the settings and leaves here, so no clefs or keys
    // are copied from the template.
    if (IsCustom()) {
        for (const Measurement& measurement : Measurements)
            params.*measurement.value = ProgramSettings().GetInt(measurement.setting);
        return;
    }
    const std::vector<SystemLayout::Staff>& staves = layout.staffEntries;
    if (staves.empty())
        return;
    params.nStavesPerSystem = int32_t(staves.size());
    params.nSystems = layout.nSystemsPerPage;
    params.nMeasuresPerSystem = layout.nMeasures;
    // The spacing of the last staff separates systems, that of the others separates staves.
    // ShapeCustomLayout writes them back by the same rule.
    params.nStaffSpacing = staves.front().nSpacing;
    params.nSystemSpacing = staves.back().nSpacing;
    params.nLineSpacing = staves.front().nLineSpacing;
    for (size_t i = 0; i < staves.size(); ++i) {
        params.nClef[i] = staves[i].nClef;
        params.nKey[i] = staves[i].nKey;
    }
}

void CNewEmfDlg::OnSelChangeScoreType()
{
    // Fetches what has been typed, such as the title, before the new numbers are shown; without it
    // the second exchange would put older values back into the controls.
    ExchangeDialogData(true);
    ApplySystemTemplate();
    ProgramSettings().SetInt(app_setting::NewScoreType, params.nSystemType);
    ExchangeDialogData(false);
}

void CNewEmfDlg::ShapeCustomLayout()
{
    layout.nSystemsPerPage = params.nSystems;
    // With an unchanged number of staves the template's bracketing stays.
    if (int(layout.staffEntries.size()) != params.nStavesPerSystem) {
        // The template's brace would not end at the last staff. These staves share only their barlines.
        layout.staffEntries.resize(params.nStavesPerSystem);
        for (SystemLayout::Staff& staff : layout.staffEntries)
            staff.nBracketing = uint16_t(bracketing::Barlines.member);
        // A single staff is both front and back and gets both marks. Both calls need at least one
        // staff.
        layout.staffEntries.front().nBracketing |= bracketing::Barlines.starts;
        layout.staffEntries.back().nBracketing |= bracketing::Barlines.ends;
    }
    for (size_t i = 0; i < layout.staffEntries.size(); ++i) {
        layout.staffEntries[i].nSpacing = uint16_t(params.nStaffSpacing);
        layout.staffEntries[i].nInstrument = uint8_t(i);
    }
    // Has to come after the loop, which gives every staff the staff spacing, the last one
    // included.
    layout.staffEntries.back().nSpacing = uint16_t(params.nSystemSpacing);
    for (const Measurement& measurement : Measurements)
        ProgramSettings().SetInt(measurement.setting, params.*measurement.value);
}

// The buttons

void CNewEmfDlg::OnPageSetup()
{
    CDialogDocumentPageSetup dialog(this);
    dialog.pageSetup = pageSetup;
    dialog.RunAndApply([&] {
        pageSetup = dialog.pageSetup;
        if (!isForPart && pageSetup.centerPaper < PageFormat::Custom) // The next score is for the same printer.
            ProgramSettings().SetPageInt(app_setting::DefaultPaper, pageSetup.centerPaper);
    });
    // A template has measures of its own for A4.
    if (!IsCustom() && form->systemTypeComboBox->count() > 0)
        OnSelChangeScoreType();
}

void CNewEmfDlg::OnTempo()
{
    CTempoDlg dialog(this);
    dialog.mark = {params.nTempoBaseNote, params.nTempoDots, params.nTempo};
    if (dialog.RunModal() != answer::Ok)
        return;
    params.nTempoBaseNote = dialog.mark.baseNote;
    params.nTempoDots = dialog.mark.dots;
    params.nTempo = dialog.mark.tempo;
}

void CNewEmfDlg::OnOK()
{
    if (!ExchangeDialogData(true))
        return;
    // Systems are never set closer than staves: a staff spacing of 60 with a system spacing of 40
    // gives 60 for both. It comes before ShapeCustomLayout, which copies the value into the layout
    // and the settings.
    params.nSystemSpacing = std::max(params.nSystemSpacing, params.nStaffSpacing);
    if (IsCustom())
        ShapeCustomLayout();
    EndWithResult(answer::Ok);
}

} // namespace vx
