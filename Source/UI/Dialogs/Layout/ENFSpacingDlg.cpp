/*
 * Shows the distances around the staves of the current line in spin boxes and writes each edit to
 * the score at once. Bind ties a box to a Distance; an edit marks that Distance as changed and
 * calls ApplySpacing, which cancels the step that is still open and makes all changes again from
 * the members. So rows, systemSpacing and topOffset must hold everything that was edited since the
 * step began. OK, leaving the line and copying close the step, and the destructor cancels one that
 * is still open.
 */
#include "UI/Dialogs/Layout/ENFSpacingDlg.h"

#include "Framework/Controls/VXQtDecimalSpinBox.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "forms/ui_CENFSpacingDlg.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace vx {

namespace {

// The values also serve as indexes into StaffRow::distances and as column offsets in the table, so
// they have to lie between 0 and 2.
constexpr CMeasure::Param StaffParams[] = {CMeasure::SpaceAbove, CMeasure::SpaceBelow, CMeasure::LineSpacing};
constexpr int FirstDistanceColumn = 2;

// In the units that are shown
constexpr double SmallestDistance = 0.1;
constexpr double LargestDistance = 100;
constexpr double LargestTopOffset = 3200; // also upwards

/// Distances are shown in millimetres, or in tenths of an inch.
double GetShownUnit()
{
    // The result is the number of layout units in one shown unit: divide by it to show a distance,
    // multiply by it to store one.
    const bool inInches = ProgramSettings().GetPageInt(app_setting::PageUnits) == app_setting::Inches;
    return inInches ? UnitsPerInch / 10.0 : UnitsPerMillimetre;
}

} // namespace

CENFSpacingDlg::CENFSpacingDlg(ScoreContext& context) : CEMFPrevNextDialog(context)
{
    context.spacingDialogOpen = true;
    SetForm<Ui::CENFSpacingDlg>(*this, [this](Ui::CENFSpacingDlg& made) {
        form = &made;
        form->listWidget->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
        AddNavigation(*form->prevNextLayout);
        connect(form->btnCopySettings, &QPushButton::clicked, this, &CENFSpacingDlg::OnCopySettings);
    });
}

CENFSpacingDlg::~CENFSpacingDlg()
{
    context.spacingDialogOpen = false;
    // After OK no step is open any more, so this takes back only edits that were not kept.
    if (context.GetTransaction().IsStepOpen()) {
        context.GetTransaction().CancelOperation();
        context.RefreshIfChanged();
    }
}

void CENFSpacingDlg::OnOK()
{
    ApplyChanges();
    CDialog::OnOK();
}

bool CENFSpacingDlg::ApplyChanges()
{
    // Without an edit since the last call no step is open, and there is nothing to end. The result
    // is true in either case, so this never holds the user on a line.
    if (context.GetTransaction().IsStepOpen())
        context.GetTransaction().EndOperation();
    return true;
}

void CENFSpacingDlg::OnCurrentChanged()
{
    const SystemLine& line = context.GetCurrentSystemLine();
    firstBar = &line.FirstBar();
    lastBar = line.LastBar().GetIndex();
    // The braces also reset isChanged, so ApplySpacing leaves the value alone until the user edits
    // it.
    systemSpacing = {firstBar->GetParam(CSystem::LineSpacing)};
    topOffset = {firstBar->GetParam(CSystem::TopOffset)};

    form->listWidget->setRowCount(0); // its boxes point into the rows
    rows.clear();
    for (const auto& staffLine : line.GetStaffLines()) {
        StaffRow& row = rows.emplace_back(StaffRow{&staffLine->GetStaff(), {}});
        // The first bar speaks for the whole line here, but an edited value is written to each bar
        // of it.
        for (const CMeasure::Param param : StaffParams)
            row.distances[param] = {row.staff->GetMeasure(firstBar->GetIndex())->GetParam(param)};
    }
    // Only now that rows is complete, because Bind captures references into it, and a further
    // emplace_back could move the elements.
    ShowRows();
    Bind(*form->spinBoxSpacing, systemSpacing, 0, LargestDistance);
    Bind(*form->spinBoxTopOffset, topOffset, -LargestTopOffset, LargestTopOffset);
}

void CENFSpacingDlg::ShowRows()
{
    QTableWidget& table = *form->listWidget;
    table.setRowCount(int(rows.size()));
    for (int index = 0; index < table.rowCount(); ++index) {
        StaffRow& row = rows[size_t(index)];
        table.setVerticalHeaderItem(index, new QTableWidgetItem(QStringLiteral("%1.").arg(row.staff->GetIndex() + 1)));
        table.setItem(index, 0, new QTableWidgetItem(GetNameForLists(*row.staff).ToQString()));
        table.setItem(index, 1, new QTableWidgetItem(row.staff->GetShortName().ToQString()));
        for (const CMeasure::Param param : StaffParams) {
            auto* box = new VXQtDecimalSpinBox;
            box->setFrame(false);
            box->setDecimals(param == CMeasure::LineSpacing ? 2 : 1);
            // One step changes the last decimal: 0.01 for the line spacing with its 2 decimals,
            // 0.1 for the others.
            box->setSingleStep(std::pow(10.0, -box->decimals()));
            Bind(*box, row.distances[param], SmallestDistance, LargestDistance);
            table.setCellWidget(index, FirstDistanceColumn + param, box);
        }
    }
}

void CENFSpacingDlg::Bind(QDoubleSpinBox& box, Distance& distance, double minimum, double maximum)
{
    const double shown = distance.value / GetShownUnit();
    // The two boxes outside the table are bound again for each line. If the old connection stayed,
    // setRange and setValue would count as edits by the user and open a step.
    box.disconnect(this);
    // The box would clamp a value outside its range and so show a wrong one. A distance of 120
    // with a maximum of 100 therefore widens the range to 120.
    box.setRange(std::min(minimum, shown), std::max(maximum, shown));
    box.setValue(shown);
    connect(&box, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this, &distance](double entered) {
        distance = {int32_t(std::lround(entered * GetShownUnit())), true};
        ApplySpacing(firstBar->GetIndex(), lastBar, false);
    });
}

// Compares with what the measures hold now, so it has to run after the old step is cancelled and
// before new values are written. Both flags can be set, when one staff shrinks and another grows.
CENFSpacingDlg::SizeChange CENFSpacingDlg::FindSizeChange(int fromBar, int toBar, bool unchangedToo) const
{
    SizeChange change;
    for (const StaffRow& row : rows) {
        const Distance& lineSpacing = row.distances[CMeasure::LineSpacing];
        for (int bar = fromBar; bar <= toBar && (unchangedToo || lineSpacing.isChanged); ++bar) {
            const int32_t before = row.staff->GetMeasure(bar)->GetParam(CMeasure::LineSpacing);
            change.makesSmaller |= lineSpacing.value < before;
            change.makesLarger |= lineSpacing.value > before;
        }
    }
    return change;
}

void CENFSpacingDlg::ApplySpacing(int fromBar, int toBar, bool unchangedToo)
{
    CEditTransaction& transaction = context.GetTransaction();
    CPart& part = firstBar->GetPart();
    // The new step replaces the old one, so a series of edits on a line becomes a single step for
    // undo, and sizes are compared with those from before the series.
    if (transaction.IsStepOpen()) {
        transaction.CancelOperation();
        part.Relayout();
    }
    transaction.BeginOperation(undo::ChangeSpacing);

    const PlacesOfAllTitles titles(context.GetScore());
    const SizeChange change = FindSizeChange(fromBar, toBar, unchangedToo);
    std::optional<LayoutRenewal> signs;
    // Made while the measures still have their old sizes, and only if a size changes. Each later
    // use of signs depends on one of these two flags, so it is never empty there.
    if (change.makesSmaller || change.makesLarger)
        signs.emplace(part);
    for (int bar = fromBar; bar <= toBar; ++bar) {
        for (const StaffRow& row : rows) {
            for (const CMeasure::Param param : StaffParams) {
                if (unchangedToo || row.distances[param].isChanged)
                    row.staff->GetMeasure(bar)->SetParamWithUndo(transaction, param, row.distances[param].value);
            }
        }
        if (unchangedToo || systemSpacing.isChanged)
            part.GetSystemManager().GetSystem(bar)->SetParamWithUndo(transaction, CSystem::LineSpacing,
                                                                     systemSpacing.value);
    }
    // Belongs to the first bar alone and is not spread to other systems, even with unchangedToo.
    // An edited offset must be written again because the cancelled step contained it.
    if (topOffset.isChanged)
        firstBar->SetParamWithUndo(transaction, CSystem::TopOffset, topOffset.value);
    if (signs) {
        part.Paginate(false);
        signs->PutSignsBesideNotes(transaction);
    }
    // Beside a smaller staff dynamics keep their size, and have to move away from it.
    if ((change.makesLarger && SpaceCoveredNotes(transaction, part, fromBar, toBar)) || change.makesSmaller)
        signs->RunNearby(transaction);
    titles.PutBack(transaction);

    // A line that has grown may have gone to the next page.
    context.RefreshIfChanged();
    if (const SystemLine* line = part.FindSystemLineOfBar(*firstBar); line != &context.GetCurrentSystemLine())
        context.GoToLine(*line);
    context.NotifyViews();
    EnableNavigation();
}

void CENFSpacingDlg::OnCopySettings()
{
    constexpr int NextSystems = 0;
    // In a part of 40 bars with a line that begins at index 8, the first choice covers bars 8 to
    // 39, the other one 0 to 39. The current line is included in both.
    const int fromBar = form->comboBoxCopySettings->currentIndex() == NextSystems ? firstBar->GetIndex() : 0;
    ApplySpacing(fromBar, firstBar->GetPart().GetSystemManager().GetSystemCount() - 1, true);
    // Closes the step, so that neither a later edit nor leaving the dialog without OK takes the
    // copy back.
    ApplyChanges();
    // Reads the values anew, which clears the isChanged marks; the next edit then writes only what
    // it concerns.
    OnCurrentChanged();
}

} // namespace vx
