/*
 * Edits a plan that gives drum patterns to ranges of measures, beside a table of the pattern files
 * to choose from. OnInitDialog fills both sides and then connects the controls. Changes to the
 * plan end in RefreshPlanList, which rebuilds the list and updates the range controls; changes to
 * the files end in FillPatternTable. Several handlers use the selected row without a check and
 * depend on the buttons being disabled when there is none.
 */
#include "UI/Dialogs/Midi/SelectAutoDrumPtrn.h"

#include "Framework/Core/FrameworkState.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Midi/DrumTrackCreateDialog.h"
#include "forms/ui_CSelectAutoDrumPtrn.h"

#include <QFile>
#include <QHeaderView>
#include <QInputDialog>

#include <algorithm>

namespace vx {

CSelectAutoDrumPtrn::CSelectAutoDrumPtrn(const CScore& score, CWnd* parentWindow)
    : CDialog(parentWindow), plan(score.GetDrumTrackPlan()), drumPart(score.GetDrumPart()), score(score)
{
    // Without a drum part the first part serves, since measure numbers are taken from a part.
    if (drumPart == nullptr && !score.GetParts().empty())
        drumPart = score.GetParts().front().get();
    // UpdateRangeControls reads entry 0 even when no row is selected, so the plan must not stay
    // without entries.
    if (plan.GetEntries().empty())
        plan.Clear();
    plan.LoadPatterns(); // the user may have changed a file since
    SetForm<Ui::CSelectAutoDrumPtrn>(*this, [this](Ui::CSelectAutoDrumPtrn& made) { form = &made; });
}

/// The edit gets the index of the selected entry, and returns a measure of the entry that is to be selected afterwards.
template <class Edit>
void CSelectAutoDrumPtrn::EditSelected(Edit edit)
{
    // Without a selected row nothing is edited. Afterwards the row is found again by measure, as
    // an edit such as a swap changes the order.
    if (const int row = form->listWidgetSelected->currentRow(); row >= 0)
        RefreshPlanList(edit(static_cast<size_t>(row)));
}

void CSelectAutoDrumPtrn::OnInitDialog()
{
    CDialog::OnInitDialog();
    QTableWidget& table = *form->tableWidgetDrum;
    table.verticalHeader()->hide();
    // The first two columns share the spare width, the others are as wide as their contents.
    for (int column = 0; column < table.columnCount(); ++column)
        table.horizontalHeader()->setSectionResizeMode(column, column < 2 ? QHeaderView::Stretch
                                                                          : QHeaderView::ResizeToContents);
    FillPatternTable();
    FillPartList();
    form->spinBoxMeasureNo->setMinimum(GetFirstNumber());
    // An upbeat numbered 0 is passed over and the box starts at 1; a part that begins at 5 starts
    // at 5.
    form->spinBoxMeasureNo->setValue(std::max(GetFirstNumber(), 1));
    RefreshPlanList(0);

    // The controls are connected after the filling above, so that it does not run the handlers,
    // such as the one that changes the part.
    const auto onClick = [this](QPushButton* button, auto handler) {
        connect(button, &QPushButton::clicked, this, handler);
    };
    connect(&table, &QTableWidget::itemSelectionChanged, this, &CSelectAutoDrumPtrn::OnTableSelectionChanged);
    onClick(form->btnModify, &CSelectAutoDrumPtrn::OnModify);
    onClick(form->btnDelete, &CSelectAutoDrumPtrn::OnDeletePattern);
    onClick(form->btnNewPattern, [this] { EndWithResult(NewPattern); });
    onClick(form->btnClone, &CSelectAutoDrumPtrn::OnClone);

    connect(form->listWidgetSelected, &QListWidget::currentRowChanged, this, &CSelectAutoDrumPtrn::UpdateRangeControls);
    onClick(form->btnInsert, [this] { Insert(GetSelectedRow()->pattern.name); });
    onClick(form->btnInsertSilents, [this] { Insert({}); });
    onClick(form->btnDeleteAll, [this] {
        plan.Clear();
        RefreshPlanList(0);
    });
    onClick(form->btnX, [this] { EditSelected([&](size_t row) { return plan.Silence(row); }); });
    // `row - 1` is valid because UpdateRangeControls disables this button for the first entry, as
    // it does the next one for the last.
    onClick(form->btnSwapPrev, [this] { EditSelected([&](size_t row) { return plan.Swap(row, row - 1); }); });
    onClick(form->btnSwapNext, [this] { EditSelected([&](size_t row) { return plan.Swap(row, row + 1); }); });
    connect(form->spinBoxBegin, qOverload<int>(&QSpinBox::valueChanged), this, [this](int number) {
        EditSelected([&](size_t row) { return plan.MoveBegin(row, number - GetFirstNumber()); });
    });
    connect(form->spinBoxEnd, qOverload<int>(&QSpinBox::valueChanged), this, [this](int number) {
        EditSelected([&](size_t row) { return plan.MoveEnd(row, number - GetFirstNumber()); });
    });
    connect(form->comboBoxPart, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int row) {
        drumPart = score.GetParts()[row].get();
        // Parts can begin with different numbers, so the minimum and the ranges shown in the list
        // are renewed.
        form->spinBoxMeasureNo->setMinimum(GetFirstNumber());
        RefreshPlanList(0);
    });
}

// The patterns

void CSelectAutoDrumPtrn::FillPatternTable(const CString& selectedName)
{
    QTableWidget& table = *form->tableWidgetDrum;
    // GetSelectedRow uses table rows as indices into `rows`. The table is therefore emptied first,
    // and grows again only when `rows` is complete and sorted.
    table.setRowCount(0);
    rows.clear();
    for (const DrumSource source : DrumSources) {
        for (const CString& name : ListDrumPatterns(source)) {
            // The first source that has a name wins; patterns of the same name in later sources
            // are not listed.
            if (std::any_of(rows.begin(), rows.end(), [&](const auto& row) { return row.pattern.name == name; }))
                continue;
            rows.push_back({CDrumData(name), source, false});
            // A file that fails to load keeps its row, so that the user can still delete it if it
            // is their own.
            rows.back().isDamaged = !rows.back().pattern.Load();
        }
    }
    const auto placeOf = [](const DrumPatternRow& row) {
        return std::pair(row.pattern.beatsPerBar, ShownDrumPatternName(row.pattern.name).ToStdString());
    };
    // The comparison is reversed, so both keys fall: 4 beats come before 3, and with equal beats
    // "b" comes before "a".
    std::sort(rows.begin(), rows.end(), [&](const auto& a, const auto& b) { return placeOf(a) > placeOf(b); });

    table.setRowCount(static_cast<int>(rows.size()));
    for (int row = 0; row < table.rowCount(); ++row) {
        const CDrumData& pattern = rows[row].pattern;
        const QString name = ShownDrumPatternName(pattern.name).ToQString();
        const QStringList texts =
            rows[row].isDamaged ? QStringList{name, QObject::tr("(damaged file)"), {}, {}}
                                : QStringList{name, DrumStyleName(pattern.style).ToQString(),
                                              QString::number(pattern.beatsPerBar), QString::number(pattern.barCount)};
        // The table takes ownership of the items.
        for (int column = 0; column < texts.size(); ++column)
            table.setItem(row, column, new QTableWidgetItem(texts[column]));
        if (pattern.name == selectedName)
            table.selectRow(row);
    }
    // During the first filling the selection signal is not connected yet, so the buttons are set
    // here.
    OnTableSelectionChanged();
}

const CSelectAutoDrumPtrn::DrumPatternRow* CSelectAutoDrumPtrn::GetSelectedRow() const
{
    const QList<QTableWidgetItem*> selected = form->tableWidgetDrum->selectedItems();
    // The pointer is good only until FillPatternTable builds `rows` again.
    return selected.isEmpty() ? nullptr : &rows[selected.front()->row()];
}

void CSelectAutoDrumPtrn::OnTableSelectionChanged()
{
    const DrumPatternRow* row = GetSelectedRow();
    const bool isReadable = row != nullptr && !row->isDamaged;
    form->btnInsert->setEnabled(isReadable);
    form->btnClone->setEnabled(isReadable);
    // Built-in patterns cannot be modified, and only the user's own can be deleted, damaged or
    // not.
    form->btnModify->setEnabled(canModify && isReadable && row->source != DrumSource::BuiltIn);
    form->btnDelete->setEnabled(row != nullptr && row->source == DrumSource::User);
}

void CSelectAutoDrumPtrn::OnModify()
{
    currentPattern = GetSelectedRow()->pattern;
    EndWithResult(ModifyPattern);
}

void CSelectAutoDrumPtrn::OnClone()
{
    // A copy by value, so the new name does not touch the row in the table.
    CDrumData copy = GetSelectedRow()->pattern;
    bool confirmed = false;
    copy.name = QInputDialog::getText(GetWidget(), QObject::tr("New pattern name"), QObject::tr("New pattern name:"),
                                      QLineEdit::Normal, {}, &confirmed)
                    .trimmed();
    if (!confirmed || !CheckDrumPatternName(copy.name))
        return;
    // The table is filled again only after a successful save, and then with the copy selected.
    if (copy.UserFileExists())
        MessageBoxText(CString(QObject::tr("There is a pattern with this name already.")), box::Error);
    else if (SaveDrumPattern(copy))
        FillPatternTable(copy.name);
}

void CSelectAutoDrumPtrn::OnDeletePattern()
{
    const QString path = GetSelectedRow()->pattern.SourcePath(DrumSource::User).ToQString();
    if (!QFile::remove(path))
        MessageBoxText(CString(QObject::tr("%1 cannot be deleted.").arg(path)), box::Error);
    // Filling again can bring back a pattern of the same name from a later source, which the
    // deleted file had hidden.
    FillPatternTable();
}

// The plan

int CSelectAutoDrumPtrn::GetFirstNumber() const
{
    return drumPart == nullptr ? 1 : drumPart->GetSystemManager().GetFirstSystem()->GetBarNumber();
}

void CSelectAutoDrumPtrn::FillPartList()
{
    for (const auto& part : score.GetParts()) {
        // The count before adding gives numbers from 1: a second part named "Drums" shows as "2:
        // Drums", an unnamed one as "2".
        const QString number = QString::number(form->comboBoxPart->count() + 1);
        form->comboBoxPart->addItem(part->name.IsEmpty() ? number
                                                         : number + QStringLiteral(": ") + part->name.ToQString());
        if (part.get() == drumPart)
            form->comboBoxPart->setCurrentIndex(form->comboBoxPart->count() - 1);
    }
    form->comboBoxPart->setVisible(score.GetParts().size() > 1);
    form->labelPart->setVisible(score.GetParts().size() > 1);
}

void CSelectAutoDrumPtrn::Insert(const CString& name)
{
    // The user's number becomes the plan's measure: if the part begins at 1, number 5 is measure
    // 4.
    const int32_t measure = form->spinBoxMeasureNo->value() - GetFirstNumber();
    plan.AddPattern(name, measure);
    RefreshPlanList(measure);
}

void CSelectAutoDrumPtrn::RefreshPlanList(int32_t selectedMeasure)
{
    QListWidget& list = *form->listWidgetSelected;
    // Clearing and selecting would signal row changes while the list is half built. The controls
    // are updated once at the end instead.
    const QSignalBlocker quiet(list);
    list.clear();
    for (const CDrumData& entry : plan.GetEntries()) {
        list.addItem(entry.FormatRange(GetFirstNumber()).ToQString());
        // Entries are compared by address, so FindEntryForBar has to return a pointer into the
        // plan's own entries.
        if (&entry == plan.FindEntryForBar(selectedMeasure))
            list.setCurrentRow(list.count() - 1);
    }
    UpdateRangeControls();
}

void CSelectAutoDrumPtrn::UpdateRangeControls()
{
    // Without a current row the controls show the first entry.
    const auto row = static_cast<size_t>(std::max(form->listWidgetSelected->currentRow(), 0));
    const CDrumData& entry = plan.GetEntries()[row];
    const int first = GetFirstNumber();
    const auto show = [&](QSpinBox& box, bool enabled, int32_t least, int32_t measure, int32_t most) {
        // The cap keeps the sum from passing ToTheEnd: with a first number of 1, measure 7 shows
        // as 8, while ToTheEnd stays ToTheEnd.
        const auto numberOf = [&](int32_t own) { return std::min(own, CDrumData::ToTheEnd - first) + first; };
        // Without the blocker, setting the range or value would signal a change and edit the plan
        // again.
        const QSignalBlocker quiet(box);
        box.setEnabled(enabled);
        // The range is widened to take in the measure itself, as QSpinBox would otherwise clamp
        // the value: limits 4 to 8 with measure 2 give 2 to 8.
        box.setRange(numberOf(std::min(least, measure)), numberOf(std::max(most, measure)));
        box.setValue(numberOf(measure));
        // This empties the text only, so a disabled box shows no number.
        if (!enabled)
            box.clear();
    };
    show(*form->spinBoxBegin, !entry.IsSilence(), plan.LowerBeginLimit(row), entry.firstMeasure,
         plan.UpperBeginLimit(row));
    // An entry that runs to the end has no last measure to edit, so its box is disabled like that
    // of a silence.
    show(*form->spinBoxEnd, !entry.IsSilence() && entry.lastMeasure != CDrumData::ToTheEnd, entry.firstMeasure,
         entry.lastMeasure, plan.UpperBeginLimit(row));
    form->btnSwapPrev->setEnabled(row > 0);
    form->btnSwapNext->setEnabled(row + 1 < plan.GetEntries().size());
}

} // namespace vx
