/*
 * Edits which staves of the active part are shown, with their names, abbreviations and voice
 * sounds, as choices that reach the score later. OnCurrentChanged rebuilds a row for each normal
 * staff. An edit changes a row, sets the m_bApply flags it concerns and calls TakeEdit, which
 * marks it pending and lets ShowChoices refresh the controls. ApplyChanges writes the choices to
 * the score in one EditLevel, and ShowEditedLine then reloads them. List item firstRow + n,
 * choices.rows[n] and GetStaff(n) mean the same staff, and this numbering has to be kept
 * everywhere.
 */
#include "UI/Dialogs/Layout/EMFSystemDlg.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/WholeScore/InstrumentTemplatesDialog.h"
#include "UI/ScoreView/ScoreContext.h"
#include "forms/ui_CEMFSystemDlg.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QStyledItemDelegate>
#include <QTimer>

#include <algorithm>
#include <tuple>

namespace vx {

namespace {

// Both are positions in comboBoxControllingSystem, so they have to match the order of the entries
// in the form.
constexpr int ActiveSystemItem = 0;
constexpr int SuperSystemItem = 1;
constexpr int LongestStaffName = 127;
constexpr int ProgramCount = 128;
constexpr int FreelyInsertedStaves = 3;

// The position in the array is the voice number, which also indexes voiceShown and programs of a
// row.
std::array<QCheckBox*, CStaff::VoiceCount> VoiceBoxesOf(const Ui::CEMFSystemDlg& form)
{
    return {form.checkBoxVoice1, form.checkBoxVoice2, form.checkBoxVoice3, form.checkBoxVoice4};
}

bool IsSameName(const CString& a, const CString& b)
{
    return a.ToQString().compare(b.ToQString(), Qt::CaseInsensitive) == 0;
}

} // namespace

/// Edits the cells of the list in their places, and puts what is entered into the choices.
class CEMFSystemDlg::CellEditors : public QStyledItemDelegate
{
public:
    // The form must be set already, since its list widget becomes the parent of the delegate and
    // deletes it in the end.
    explicit CellEditors(CEMFSystemDlg& dialog) : QStyledItemDelegate(dialog.form->listWidget), dialog(dialog) {}

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& cell) const override
    {
        // ShowRows flags all cells of the active part as editable. Returning no editor here is
        // what keeps a single cell closed.
        if (!dialog.CanEditCell(cell.row() - dialog.firstRow, cell.column()))
            return nullptr;
        if (cell.column() == AbbreviationColumn) {
            auto* edit = new QLineEdit(parent);
            edit->setMaxLength(ChosenStaffName::LongestAbbreviation);
            return edit;
        }
        auto* box = new QComboBox(parent);
        box->addItems(cell.column() == NameColumn ? ListNames() : ListPrograms());
        // Many names are wider than the column.
        box->view()->setMinimumWidth(box->view()->sizeHintForColumn(0) +
                                     box->style()->pixelMetric(QStyle::PM_ScrollBarExtent));
        box->setEditable(cell.column() == NameColumn);
        if (box->isEditable()) {
            box->setInsertPolicy(QComboBox::NoInsert);
            box->setCompleter(nullptr); // "Violin" is a name, too, not only the beginning of "Violin I".
            box->lineEdit()->setMaxLength(LongestStaffName);
            // Choosing an item puts its text in, which counts as the program's doing.
            const auto setChosen = [box] { box->lineEdit()->setModified(true); };
            QObject::connect(box, QOverload<int>::of(&QComboBox::activated), box, setChosen);
        }
        return box;
    }

    /// A name that is being typed needs more room than the column may have for the present one.
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& cell) const override
    {
        QStyledItemDelegate::updateEditorGeometry(editor, option, cell);
        if (cell.column() == NameColumn)
            editor->resize(std::max(editor->width(), editor->sizeHint().width()), editor->height());
    }

    void setEditorData(QWidget* editor, const QModelIndex& cell) const override
    {
        if (cell.column() >= FirstVoiceColumn)
            static_cast<QComboBox*>(editor)->setCurrentIndex(RowOf(cell).programs[cell.column() - FirstVoiceColumn]);
        else
            QStyledItemDelegate::setEditorData(editor, cell);
        if (auto* names = cell.column() == NameColumn ? static_cast<QComboBox*>(editor) : nullptr) {
            // With another item the box would choose this one itself as soon as it is left.
            names->setCurrentIndex(
                names->findText(cell.data().toString(), Qt::MatchFixedString | Qt::MatchCaseSensitive));
            // Comes after the index, whose change replaces the text. Setting the text also resets
            // the modified flag of the line edit, so that setModelData finds it true only after
            // the user has typed or picked something.
            names->setEditText(cell.data().toString());
            names->lineEdit()->selectAll();
        }
    }

    // Leaves the model alone: the text goes into the choices, and ShowRows writes the cells anew
    // from there.
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& cell) const override
    {
        const auto* box = qobject_cast<QComboBox*>(editor);
        const CString text = (box != nullptr ? box->currentText() : static_cast<QLineEdit*>(editor)->text()).trimmed();
        // The same name entered once more still counts if an instrument of that name exists and
        // the row plays another. The test of the column comes first because box is null for an
        // abbreviation.
        const bool isGivenAgain = cell.column() == NameColumn && box->lineEdit()->isModified() &&
                                  dialog.HasInstrumentOfOther(cell.row() - dialog.firstRow);
        // Without this, merely opening and leaving a cell would make changes pending. An
        // abbreviation may be emptied, as it has no box; a name or a sound may not.
        if ((text == CString(cell.data().toString()) && !isGivenAgain) || (text.IsEmpty() && box != nullptr))
            return;
        if (cell.column() == NameColumn)
            dialog.SetName(cell.row() - dialog.firstRow, text);
        else if (cell.column() == AbbreviationColumn)
            RowOf(cell).abbreviation = text;
        else
            dialog.SetProgram(cell.row() - dialog.firstRow, cell.column() - FirstVoiceColumn, box->currentIndex());
        // A name sets both flags, because it can bring sounds along; an abbreviation sets just the
        // first, and a sound just the second.
        dialog.choices.m_bApplyNames |= cell.column() < FirstVoiceColumn;
        dialog.choices.m_bApplyVoices |= cell.column() != AbbreviationColumn;
        dialog.TakeEdit();
    }

private:
    SystemManagerRow& RowOf(const QModelIndex& cell) const { return dialog.choices.rows[cell.row() - dialog.firstRow]; }

    QStringList ListNames() const
    {
        QStringList names;
        for (const SystemManagerRow& row : dialog.choices.rows)
            names.append(row.name.ToQString());
        for (const InstrumentEntry& entry : dialog.context.GetScore().instrumentTable.entries)
            names.append(entry.name.ToQString());
        names.removeDuplicates();
        return names;
    }

    // The position in this list is the program number. The editor uses its current index as the
    // program in both directions, so nothing may be sorted or left out.
    QStringList ListPrograms() const
    {
        QStringList names;
        for (int program = 0; program < ProgramCount; ++program)
            names.append(
                GetInstrumentName(program, dialog.context.GetScore().instrumentTable.instrumentNameSet).ToQString());
        return names;
    }

    CEMFSystemDlg& dialog;
};

CEMFSystemDlg::CEMFSystemDlg(ScoreContext& context, bool superSystem) : CEMFPrevNextDialog(context)
{
    SetForm<Ui::CEMFSystemDlg>(*this, [this, superSystem](Ui::CEMFSystemDlg& made) {
        form = &made;
        form->listWidget->setItemDelegate(new CellEditors(*this));
        constexpr int WidestName = 250;
        form->listWidget->header()->setMaximumSectionSize(WidestName);
        form->listWidget->header()->setSectionResizeMode(QHeaderView::Stretch);
        form->listWidget->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
        form->comboBoxControllingSystem->setCurrentIndex(superSystem ? SuperSystemItem : ActiveSystemItem);
        form->comboBoxApplyTo->setCurrentIndex(choices.scope);
        AddNavigation(*form->prevNextBtnLayout);
        // Connected last, so that setting the two combo boxes above does not already run
        // ShowChoices while there are no rows.
        ConnectControls();
    });
}

void CEMFSystemDlg::ConnectControls()
{
    // Unlike toggled, clicked is not sent when the program calls setChecked. ShowChoices and
    // EnableButtons can therefore set the boxes without their being taken for edits of the user.
    const auto onClick = [this](QAbstractButton* button, std::function<void(bool)> action) {
        connect(button, &QAbstractButton::clicked, this, std::move(action));
    };
    const auto chosen = qOverload<int>(&QComboBox::currentIndexChanged);
    connect(form->comboBoxControllingSystem, chosen, this, &CEMFSystemDlg::ShowChoices);
    connect(form->comboBoxApplyTo, chosen, this, [this](int scope) {
        choices.scope = StaffChoices::Scope(scope);
        ShowChoices();
    });
    connect(form->listWidget, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) { OnRowChecked(*item); });
    connect(form->listWidget, &QTreeWidget::itemSelectionChanged, this, &CEMFSystemDlg::EnableButtons);

    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        onClick(VoiceBoxesOf(*form)[voice], [this, voice](bool on) {
            // The voice boxes are enabled only while a row is selected, so the index is not -1
            // here.
            choices.rows[GetSelectedRow()].voiceShown[voice] = on;
            choices.m_bApplyVisibility = true;
            TakeEdit();
        });
    }
    for (QCheckBox* box : {form->checkBoxVisibility, form->checkBoxPartNames, form->checkBoxVoices}) {
        onClick(box, [this, box](bool on) {
            choices.m_bApplyVisibility = form->checkBoxVisibility->isChecked();
            choices.m_bApplyNames = form->checkBoxPartNames->isChecked();
            // Ticking or clearing the box for names takes the one for voices along, which can then
            // be changed by itself. Choosing what to apply calls ShowChoices and not TakeEdit, so
            // it makes no change pending.
            choices.m_bApplyVoices = box == form->checkBoxPartNames ? on : form->checkBoxVoices->isChecked();
            ShowChoices();
        });
    }

    onClick(form->btnInsertAbove, [this](bool) { InsertStaff(false); });
    onClick(form->btnInsertBelow, [this](bool) { InsertStaff(true); });
    onClick(form->btnRemove, [this](bool) { RemoveStaff(); });
    // Inserts nothing by itself. The switch runs ShowChoices, after which the two insert buttons
    // work for a selected row.
    onClick(form->btnAddPart, [this](bool) { form->comboBoxControllingSystem->setCurrentIndex(SuperSystemItem); });
    onClick(form->btnApply, [this](bool) { ApplyChanges(); });
    onClick(form->btnApplyToNew, [this](bool) {
        if (ShowsAnyStaff())
            EndWithResult(ApplyToNew);
    });
    onClick(form->btnInstrumentTemplates, [this](bool) { OpenInstrumentTemplates(); });
    onClick(form->btnFormatScore, [this](bool) {
        GetAcceleratorManager().PostCommand(commands::FormatScore);
        Cancel();
    });
}

void CEMFSystemDlg::OnInitDialog()
{
    CEMFPrevNextDialog::OnInitDialog();
    // Waits for the event loop, so that the message does not hold up the initialization.
    QTimer::singleShot(0, this, &CEMFSystemDlg::ExplainOnce);
}

void CEMFSystemDlg::ExplainOnce()
{
    constexpr TextId AddingPart = 52049, DoNotShowAgain = 124;
    if (!HasRoomForStaff() || !ProgramSettings().GetPageBool(app_setting::ExplainSuperSystem))
        return;
    CCheckedMessageBox explanation;
    explanation.ShowMessage(ResourceText(AddingPart), ExplainInsertion(), ResourceText(DoNotShowAgain),
                            box::Information);
    ProgramSettings().SetPageBool(app_setting::ExplainSuperSystem, !explanation.checked);
}

CString CEMFSystemDlg::ExplainInsertion() const
{
    constexpr TextId SelectAndInsert = 52050;
    const CString steps = ResourceText(SelectAndInsert);
    return IsSuper() ? steps : CString(QObject::tr("Press Add Part.")) + "\n" + steps;
}

// What is shown

bool CEMFSystemDlg::HasRoomForStaff() const
{
    return context.GetActivePart().GetSystemManager().GetStaffCount() < FreelyInsertedStaves;
}

bool CEMFSystemDlg::IsSuper() const { return form->comboBoxControllingSystem->currentIndex() == SuperSystemItem; }

// Counts normal staves only, just as OnCurrentChanged leaves out the ossias when it makes the
// rows.
CStaff& CEMFSystemDlg::GetStaff(int row) const
{
    return *context.GetActivePart().GetSystemManager().GetNormalStaff(row);
}

// Gives -1 if nothing is selected or the item belongs to another part. With firstRow 2 and three
// rows, item 4 is row 2, while items 1 and 5 give -1.
int CEMFSystemDlg::GetSelectedRow() const
{
    const int row = form->listWidget->currentIndex().row() - firstRow;
    return row >= 0 && row < int(choices.rows.size()) ? row : -1;
}

bool CEMFSystemDlg::IsVoiceInUse(int row, int voice) const
{
    const StaffLine* inLine = context.GetCurrentSystemLine().FindStaffLine(GetStaff(row));
    // The whole staff decides in the super system, else the current line alone; a staff that the
    // line lacks has no voice in use.
    return IsSuper() ? GetStaff(row).HasVoice(voice) : inLine != nullptr && inLine->HasVoice(voice);
}

/// The line may not show all voices of the staff. Those that sounded alike still do.
void CEMFSystemDlg::SetProgram(int row, int voice, int program)
{
    auto& programs = choices.rows[row].programs;
    // Kept because the loop overwrites programs[voice]. With programs 0, 0, 0, 40 and voices 0 and
    // 1 in use, giving voice 0 the program 73 leaves 73, 0, 73, 40: voice 1 is in use and keeps
    // its own, voice 2 follows.
    const int former = programs[voice];
    for (int other = 0; other < CStaff::VoiceCount; ++other) {
        if (other == voice || (programs[other] == former && !IsVoiceInUse(row, other)))
            programs[other] = program;
    }
}

/// Such a staff plays drums, whatever sound its voices have.
bool CEMFSystemDlg::HasDrums(int row) const
{
    // Once the row has got another instrument than the staff, its sounds can be chosen again.
    return GetStaff(row).IsPercussion() && choices.rows[row].templateIndex == GetStaff(row).GetInstrumentIndex();
}

bool CEMFSystemDlg::CanEditCell(int row, int column) const
{
    if (!IsSuper() && !choices.rows[row].shown)
        return false;
    return column < FirstVoiceColumn ? CanEditNames() : IsVoiceInUse(row, column - FirstVoiceColumn) && !HasDrums(row);
}

void CEMFSystemDlg::OnCurrentChanged()
{
    const QSignalBlocker silence(form->listWidget);
    // Only the scope survives; rows and flags start afresh, which drops whatever was pending.
    // Hence the next line.
    choices = {{}, choices.scope};
    m_bChangesPending = false;
    form->listWidget->clear();
    for (const auto& part : context.GetScore().GetParts()) {
        const bool isCurrent = part.get() == &context.GetActivePart();
        // Must be read before the first item of this part is added: after parts with 2 and 3
        // normal staves it is 5. Items of other parts are listed, but disabled and without a row.
        if (isCurrent)
            firstRow = form->listWidget->topLevelItemCount();
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            if (staff->IsOssia())
                continue;
            auto* item = new QTreeWidgetItem(form->listWidget,
                                             {GetNameForLists(*staff).ToQString(), staff->GetShortName().ToQString()});
            item->setDisabled(!isCurrent);
            if (!isCurrent)
                continue;
            SystemManagerRow& row = choices.rows.emplace_back(*staff);
            row.shown = context.GetCurrentSystemLine().HasStaff(*staff);
            row.isOnlyElsewhere = !row.shown && staff->GetFirstVisibleMeasure() != nullptr;
        }
    }
    form->listWidget->scrollToItem(form->listWidget->topLevelItem(firstRow), QAbstractItemView::PositionAtTop);
    ShowChoices();
}

void CEMFSystemDlg::ShowChoices()
{
    // Flags that the present mode does not allow are cleared, not just greyed out, and do not come
    // back when the user returns to the former mode.
    choices.m_bApplyVisibility &= CanEditVisibility();
    choices.m_bApplyNames &= CanEditNames();
    form->checkBoxVisibility->setEnabled(CanEditVisibility());
    form->checkBoxVisibility->setChecked(choices.m_bApplyVisibility);
    form->checkBoxPartNames->setEnabled(CanEditNames());
    form->checkBoxPartNames->setChecked(choices.m_bApplyNames);
    form->checkBoxVoices->setChecked(choices.m_bApplyVoices);
    ShowRows();
    EnableButtons();
}

void CEMFSystemDlg::ShowRows()
{
    // Setting texts and check marks sends itemChanged, which OnRowChecked would take for a tick by
    // the user and mark as pending.
    const QSignalBlocker silence(form->listWidget);
    const int nameSet = context.GetScore().instrumentTable.instrumentNameSet;
    for (int index = 0; index < int(choices.rows.size()); ++index) {
        const SystemManagerRow& row = choices.rows[index];
        QTreeWidgetItem& item = *form->listWidget->topLevelItem(firstRow + index);
        const Qt::ItemFlags always = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable;
        item.setFlags(CanEditVisibility() ? always | Qt::ItemIsUserCheckable : always);
        const bool isShown = IsSuper() ? GetStaff(index).GetFirstVisibleMeasure() != nullptr : row.shown;
        // A staff missing from this line but visible elsewhere is half ticked when the scope
        // reaches beyond the line. For this line alone it is simply unticked.
        const bool staysElsewhere = row.isOnlyElsewhere && choices.scope != StaffChoices::ThisLine;
        item.setCheckState(NameColumn, isShown ? Qt::Checked : staysElsewhere ? Qt::PartiallyChecked : Qt::Unchecked);
        item.setText(NameColumn, row.name.ToQString());
        item.setText(AbbreviationColumn, row.abbreviation.ToQString());
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            // Cells of unused voices stay empty, and so do those with a program of 128 or more,
            // for which there is no name to look up.
            const bool hasSound = IsVoiceInUse(index, voice) && row.programs[voice] < ProgramCount;
            item.setText(FirstVoiceColumn + voice, !hasSound ? QString()
                                                   : HasDrums(index)
                                                       ? QObject::tr("Percussion")
                                                       : GetInstrumentName(row.programs[voice], nameSet).ToQString());
        }
    }
}

void CEMFSystemDlg::EnableButtons()
{
    const int row = GetSelectedRow();
    const bool offersVoices = row >= 0 && CanEditVisibility() && choices.rows[row].shown;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        VoiceBoxesOf(*form)[voice]->setEnabled(offersVoices);
        VoiceBoxesOf(*form)[voice]->setChecked(offersVoices && choices.rows[row].voiceShown[voice]);
    }

    const bool changesStaves = row >= 0 && IsSuper();
    // Looks for a visible staff besides the selected one, so that removing cannot take away the
    // last that is visible in the part.
    bool showsAnother = false;
    for (int other = 0; other < int(choices.rows.size()); ++other)
        showsAnother = showsAnother || (other != row && GetStaff(other).GetFirstVisibleMeasure() != nullptr);
    const QString whyNot =
        HasRoomForStaff() ? QString()
                          : QObject::tr("Staves can only be inserted into a score part that has fewer than three.");
    for (QPushButton* inserts : {form->btnAddPart, form->btnInsertAbove, form->btnInsertBelow}) {
        // Add Part needs only room, whereas the other two need a selected row in the super system
        // as well.
        inserts->setEnabled(HasRoomForStaff() && (changesStaves || inserts == form->btnAddPart));
        inserts->setToolTip(whyNot);
    }
    form->btnRemove->setEnabled(changesStaves && showsAnother);

    const bool appliesAnything = choices.m_bApplyVisibility || choices.m_bApplyNames || choices.m_bApplyVoices;
    const bool isForWholePart = choices.scope == StaffChoices::WholePart || choices.scope == StaffChoices::All;
    form->btnApply->setEnabled(appliesAnything);
    form->btnApplyToNew->setEnabled(appliesAnything && isForWholePart && !IsSuper());
}

// The user's changes

/// Staves take their names and sounds from the instruments, so the rows follow; pending changes stay.
void CEMFSystemDlg::OpenInstrumentTemplates()
{
    // Taken from the score and not from the edited rows, so that Follow gets each staff as it was
    // before the instruments changed and as it is after. With nothing pending a plain reload does.
    std::vector<SystemManagerRow> before;
    for (int row = 0; row < int(choices.rows.size()); ++row)
        before.emplace_back(GetStaff(row));
    if (!CInstrumentTemplatesDialog::EditInstrumentsOf(context.GetScore(), context.GetTransaction(), this))
        return;
    context.RefreshIfChanged();
    context.NotifyViews();
    if (!m_bChangesPending)
        return OnCurrentChanged();
    for (int row = 0; row < int(before.size()); ++row)
        choices.rows[row].Follow(before[row], SystemManagerRow(GetStaff(row)));
    ShowChoices();
}

void CEMFSystemDlg::OnRowChecked(QTreeWidgetItem& item)
{
    // Editors do not write to the model and ShowRows blocks the signals, so a change that arrives
    // here is a tick.
    const int index = form->listWidget->indexOfTopLevelItem(&item);
    choices.rows[index - firstRow].shown = item.checkState(NameColumn) == Qt::Checked;
    // The user has now decided about this staff. Otherwise clearing the tick could bring back the
    // half tick in ShowRows.
    choices.rows[index - firstRow].isOnlyElsewhere = false;
    choices.m_bApplyVisibility = true;
    form->listWidget->setCurrentItem(&item);
    TakeEdit();
}

/// The name of another staff, or of an instrument, brings its abbreviation and its sounds along.
void CEMFSystemDlg::SetName(int index, const CString& name)
{
    SystemManagerRow& row = choices.rows[index];
    // Giving the present name again asks for the instrument that bears it now. The rows of other
    // staves are therefore passed over, and the instrument found replaces the old one even if they
    // differ only in pitch.
    const bool isGivenAgain = row.name == name;
    if (!isGivenAgain && IsSameName(row.name, name)) { // He only writes it otherwise.
        row.name = name;
        return;
    }
    for (const SystemManagerRow& other : choices.rows) {
        if (!isGivenAgain && &other != &row && IsSameName(other.name, name)) {
            std::tie(row.name, row.abbreviation, row.templateIndex, row.programs, row.chosenInstrument) =
                std::tie(other.name, other.abbreviation, other.templateIndex, other.programs, other.chosenInstrument);
            return;
        }
    }
    const InstrumentTable& instruments = context.GetScore().instrumentTable;
    const ChosenStaffName chosen = ChooseStaffName(name, instruments);
    row.name = chosen.name;
    row.abbreviation = chosen.abbreviation;
    // A name that fits no instrument changes name and abbreviation, while the sounds stay as they
    // were.
    if (chosen.instrument < 0)
        return;
    // Who has chosen "Trumpet (C)" and calls it "Trumpet 2" still has one in C.
    const bool isOfSameKind = row.templateIndex >= 0 && !isGivenAgain && !instruments.FindPlayer(name).NamesPitch() &&
                              instruments.DifferOnlyInPitch(row.templateIndex, chosen.instrument);
    if (!isOfSameKind) {
        row.templateIndex = chosen.instrument;
        row.chosenInstrument = name;
    }
    // Uses the index of the row and not chosen.instrument: "Trumpet 2" in a row with "Trumpet (C)"
    // keeps that instrument and its program. All voices get the same one.
    row.programs.fill(instruments.GetEntry(row.templateIndex).program);
}

/// An instrument may have got the name of a staff that plays another one.
bool CEMFSystemDlg::HasInstrumentOfOther(int index) const
{
    const SystemManagerRow& row = choices.rows[index];
    const InstrumentTable& instruments = context.GetScore().instrumentTable;
    const auto isNamed = [&](int instrument) { return IsSameName(instruments.GetEntry(instrument).name, row.name); };
    // If the row's own instrument bears the name as well, there is nothing to replace and the
    // answer is false.
    return isNamed(instruments.FindByPrintedName(row.name)) && !isNamed(row.templateIndex);
}

// The last step of an edit. The flags to apply have to be set before, as ShowChoices displays them
// and clears those not allowed.
void CEMFSystemDlg::TakeEdit()
{
    m_bChangesPending = true;
    ShowChoices();
}

// The score

bool CEMFSystemDlg::ShowsAnyStaff()
{
    constexpr TextId CheckOneStaff = 167;
    const bool showsAny =
        std::any_of(choices.rows.begin(), choices.rows.end(), [](const auto& row) { return row.shown; });
    if (choices.m_bApplyVisibility && !showsAny)
        MessageBoxById(CheckOneStaff);
    // Ticks matter only if visibility is to be applied. Without it a list with no tick passes, and
    // no message appears.
    return showsAny || !choices.m_bApplyVisibility;
}

/// The user may rather have the changes in a new document, which ends the dialog.
bool CEMFSystemDlg::ConfirmLoss()
{
    constexpr TextId NotesMayBeLost = 47, DoNotAskAgain = 30, OkNew = 24608, OkHere = 24604, CancelText = 24603;
    if (!choices.LosesMusic(context.GetCurrentSystemLine()) ||
        !ProgramSettings().GetPageBool(app_setting::WarnOfDataLoss))
        return true;
    bool neverAgain = false;
    const int reply =
        CCheckedMessageBox::RunWithButtonIds(CCheckedMessageBox::ProductTitle, NotesMayBeLost, DoNotAskAgain,
                                             {OkNew, OkHere, CancelText}, box::Warning, neverAgain);
    ProgramSettings().SetPageBool(app_setting::WarnOfDataLoss, !neverAgain);
    if (reply == ApplyToNew)
        EndWithResult(ApplyToNew);
    // Also false for a new document: the dialog has been ended with that result, and ApplyChanges
    // must leave this score as it is.
    return reply != ApplyToNew && reply != answer::Cancel;
}

bool CEMFSystemDlg::ApplyChanges()
{
    if (!ShowsAnyStaff() || !ConfirmLoss())
        return false;
    SystemLine& line = context.GetCurrentSystemLine();
    // Taken before the edit, as ShowEditedLine needs a bar to find the line again in the new
    // layout. The block below closes the EditLevel before the layout is refreshed.
    const CSystem& firstBar = line.FirstBar();
    {
        const EditLevel step(context.GetTransaction(), undo::SystemManagerChanges);
        choices.Apply(context.GetTransaction(), line);
    }
    ShowEditedLine(firstBar);
    return true;
}

void CEMFSystemDlg::OnOK()
{
    form->buttonBox->setFocus(); // a cell that is being edited is taken over
    if (ApplyChanges())
        CDialog::OnOK();
}

/// The new staff is ticked, so that OK shows it. It begins like the one before it, and the first like the one behind
/// it.
void CEMFSystemDlg::InsertStaff(bool below)
{
    // Read before ApplyChanges, which can refill the list and lose the selection. With row 1
    // selected the new staff becomes row 1 above it, or row 2 below.
    const int row = GetSelectedRow() + (below ? 1 : 0);
    ApplyChanges();
    const CStaff* before = row > 0 ? &GetStaff(row - 1) : nullptr;
    // Rows leave out ossias but staff indexes count them: behind a staff of index 2 with one ossia
    // below, the new one gets 2 + 1 + 1 = 4. At the top it gets 0.
    const int index = before != nullptr ? before->GetIndex() + 1 + before->CountOssiasBelow() : 0;
    const CStaff& model = before != nullptr ? *before : GetStaff(0);
    const CSystem& firstBar = context.GetCurrentSystemLine().FirstBar();
    {
        const EditLevel step(context.GetTransaction(), undo::CreateStaff);
        EditWholeLines(context.GetTransaction(), context.GetActivePart(), [&] {
            CStaff& added =
                *context.GetActivePart().InsertStaffWithUndo(context.GetTransaction(), index, CStaff::Normal, &model);
            // The first instrument of the table is meant for a right hand.
            if (const PlayerName* pianist = FindPianistOfHand(added.GetName()))
                added.SetNamesWithUndo(context.GetTransaction(), pianist->name, pianist->abbreviation);
        });
    }
    ShowEditedLine(firstBar);
    // The switch has to come before the flag is set, because it runs ShowChoices, which clears
    // m_bApplyVisibility where CanEditVisibility does not allow it. The rows already include the
    // new staff.
    form->comboBoxControllingSystem->setCurrentIndex(ActiveSystemItem);
    choices.rows[row].shown = choices.m_bApplyVisibility = true;
    TakeEdit();
}

void CEMFSystemDlg::RemoveStaff()
{
    // The button is enabled only with a row selected in the super system. The row is read first
    // because the list may be refilled next.
    const int row = GetSelectedRow();
    ApplyChanges();
    const CSystem& firstBar = context.GetCurrentSystemLine().FirstBar();
    {
        const EditLevel step(context.GetTransaction(), undo::DeleteStaff);
        EditWholeLines(context.GetTransaction(), context.GetActivePart(), [&] {
            // Made while the staff still exists and run once it is gone, so this order around the
            // deletion has to stay.
            LayoutRenewal layout(context.GetActivePart());
            GetStaff(row).DeleteWithUndo(context.GetTransaction());
            layout.RunForNewSigns(context.GetTransaction()); // the other hand now shows what it shared
        });
    }
    ShowEditedLine(firstBar);
}

} // namespace vx
