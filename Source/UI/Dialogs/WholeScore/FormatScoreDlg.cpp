/*
 * Lets the user tick groups of format changes and turns the ticked ones into a ScoreFormat. The
 * constructor converts the present lengths from layout units to inches or centimetres,
 * ExchangeData moves them to and from the fields, and GetFormat converts them back. The ticks
 * decide three things: which fields are enabled, which lengths are read back, and what GetFormat
 * fills in.
 */
#include "UI/Dialogs/WholeScore/FormatScoreDlg.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "Score/Layout/SystemLine.h"
#include "Score/ProgramSettings.h"
#include "forms/ui_CFormatScoreDlg.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

enum FormatControl
{
    BarsCheck = 1158,
    IndentEdit = 1162,
    OverStaffEdit = 1163,
    BelowStaffEdit = 1164,
    BetweenSystemsEdit = 1165,
    BarsSpin = 1168,
    ScaleSpin = 1169,
    PunctuationCheck = 1182,
    IndentsCheck = 2008,
    SpacingCheck = 2009,
    ScaleCheck = 2010
};

constexpr TextId InchesName = 52000;
constexpr TextId CentimetresName = 52001;
// Layout units in one inch and in one centimetre; 9144 / 3600 gives the 2.54 centimetres of an
// inch.
constexpr double Inch = 9144;
constexpr double Centimetre = 3600;
constexpr int LeastScale = 10;
constexpr int MostScale = 300;

} // namespace

// Members are initialised in the order of their declaration, so isMetric has to stand before unit,
// and unit before the lengths divided by it. With centimetres, an indent of 1800 becomes 0.5. An
// optimal scale of 5 is raised to 10, the least that the spin box takes.
CFormatScoreDlg::CFormatScoreDlg(const Present& present, CWnd* parentWindow)
    : CDialog(parentWindow), isMetric(ProgramSettings().GetPageInt(app_setting::PageUnits) != app_setting::Inches),
      unit(isMetric ? Centimetre : Inch), optimalScale(std::clamp(present.optimalScale, LeastScale, MostScale)),
      barsPerLine(present.barsPerLine), indent(present.firstLineIndent / unit),
      overStaff(present.spacing.aboveStaff / unit), belowStaff(present.spacing.belowStaff / unit),
      betweenSystems(present.spacing.betweenLines / unit)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CFormatScoreDlg>(*this, [this](Ui::CFormatScoreDlg& made) { Connect(made); });
}

void CFormatScoreDlg::Connect(Ui::CFormatScoreDlg& made)
{
    form = &made;
    // These are the limits that optimalScale is clamped to, so OnFindOptimal can show its value
    // unchanged.
    form->spinBoxScale->setRange(LeastScale, MostScale);
    for (QLabel* label :
         {form->labelUnitIndent, form->labelUnitOverStaff, form->labelUnitBelowStaff, form->labelUnitBetweenSystems})
        label->setText(StringTableText(isMetric ? CentimetresName : InchesName).ToQString());
    // The signal toggled also comes when code changes a tick, so the fields follow while the
    // dialog is being filled.
    for (QCheckBox* box : {form->checkBoxScaleScore, form->checkBoxNumOfMeasures, form->checkBoxSetupIndents,
                           form->checkBoxSetupSpacing})
        connect(box, &QCheckBox::toggled, this, &CFormatScoreDlg::OnCheck);
    connect(form->btnFingOptimal, &QPushButton::clicked, this, &CFormatScoreDlg::OnFindOptimal);
    connect(form->btnOpenPageSetup, &QPushButton::clicked, this, &CFormatScoreDlg::OnOpenPageSetup);
    connect(form->btnFitToPage, &QPushButton::clicked, this, [this] { EndWithResult(FitToPage); });
}

void CFormatScoreDlg::ExchangeData(DataExchangeContext& exchange)
{
    // The ticks are exchanged before the lengths, because setsIndents and setsSpacing decide below
    // whether a length is read.
    DataExchangeCheck(exchange, ScaleCheck, scalesScore);
    DataExchangeCheck(exchange, BarsCheck, setsBarsPerLine);
    DataExchangeCheck(exchange, IndentsCheck, setsIndents);
    DataExchangeCheck(exchange, SpacingCheck, setsSpacing);
    DataExchangeCheck(exchange, PunctuationCheck, appliesPunctuation);
    DataExchangeInt(exchange, ScaleSpin, scale);
    DataExchangeInt(exchange, BarsSpin, barsPerLine);
    // What stands in a grey field is not refused: the user could not mend it there.
    if (!exchange.save || setsIndents)
        DataExchangeDouble(exchange, IndentEdit, indent);
    // When the dialog is filled, the fields get their values even if the group is not ticked. On
    // saving, an unticked group keeps the lengths it had.
    if (!exchange.save || setsSpacing) {
        DataExchangeDouble(exchange, OverStaffEdit, overStaff);
        DataExchangeDouble(exchange, BelowStaffEdit, belowStaff);
        DataExchangeDouble(exchange, BetweenSystemsEdit, betweenSystems);
    }
}

void CFormatScoreDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // A box that already has its right state sends no signal, so the fields are brought in line
    // once here.
    OnCheck();
}

void CFormatScoreDlg::OnCheck()
{
    const auto enable = [](const QCheckBox* box, std::initializer_list<QWidget*> group) {
        for (QWidget* control : group)
            control->setEnabled(box->isChecked());
    };
    enable(form->checkBoxScaleScore, {form->spinBoxScale, form->labelPercent, form->btnFingOptimal});
    enable(form->checkBoxNumOfMeasures, {form->spinBoxMeasures});
    enable(form->checkBoxSetupIndents, {form->labelIndent, form->lineEditIndent, form->labelUnitIndent});
    enable(form->checkBoxSetupSpacing,
           {form->labelOverStaff, form->lineEditOverStaff, form->labelUnitOverStaff, form->labelBelowStaff,
            form->lineEditBelowStaff, form->labelUnitBelowStaff, form->labelBetweenSystems,
            form->lineEditBetweenSystems, form->labelUnitBetweenSystems});
}

// Changes just the spin box; the member scale follows when the controls are saved.
void CFormatScoreDlg::OnFindOptimal() { form->spinBoxScale->setValue(optimalScale); }

void CFormatScoreDlg::OnOpenPageSetup()
{
    GetAcceleratorManager().PostCommand(commands::PageSetup);
    // The dialog ends as cancelled, so its entries are not taken over when the user goes to the
    // page setup.
    Cancel();
}

void CFormatScoreDlg::SetScaleToOptimal()
{
    // Works on the members and not on the controls, so it has to be called before the dialog is
    // filled. GetFormat sees its effect even if the dialog is not run.
    scalesScore = true;
    scale = optimalScale;
}

int32_t CFormatScoreDlg::ToLayoutUnits(double length) const
{
    // The length is clamped while it is still a double, since converting one that does not fit
    // into int32_t is undefined. In inches 0.5 becomes 4572, in centimetres 1.25 becomes 4500.
    return int32_t(std::lround(std::clamp<double>(length * unit, BoundedSpace(INT32_MIN), BoundedSpace(INT32_MAX))));
}

ScoreFormat CFormatScoreDlg::GetFormat() const
{
    // Groups that are not ticked keep what a new ScoreFormat holds.
    ScoreFormat format;
    if (setsIndents)
        format.firstLineIndent = ToLayoutUnits(indent);
    if (setsBarsPerLine)
        format.barsPerLine = barsPerLine;
    // The values go by position: the distance between systems comes first, although it is the last
    // in the dialog.
    if (setsSpacing)
        format.spacing = {ToLayoutUnits(betweenSystems), ToLayoutUnits(overStaff), ToLayoutUnits(belowStaff)};
    if (scalesScore)
        format.scalePercent = scale;
    format.respace = appliesPunctuation;
    return format;
}

} // namespace vx
