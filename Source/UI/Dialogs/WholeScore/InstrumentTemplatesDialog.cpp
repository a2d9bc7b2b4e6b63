/*
 * Edits an instrument table in a list whose cells are drawn by OnDrawItem, with a strip of colours
 * beside it. Four hidden editors are shared by the cells: BeginEdit places one over a cell and
 * sets editedCell, CommitOpenEdit writes its value into the table, and EndEdit hides it. While
 * editedCell is set the list is disabled, and actions that rebuild or move the rows commit first.
 * The dialog works on its own table, which EditInstrumentsOf copies from the score and hands to an
 * operation after OK.
 */
#include "UI/Dialogs/WholeScore/InstrumentTemplatesDialog.h"

#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Framework/IO/TextEncoding.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/UsersInstruments.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "UI/Theme/Theme.h"
#include "forms/ui_CInstrumentTemplatesDlg.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>

namespace vx {

namespace {

enum InstrumentsControl
{
    ColourStrip = 1088,
    InstrumentList = 1120
};

constexpr int SoundCount = 128;
constexpr int MostTransposition = 24; // semitones, up or down
constexpr size_t NewAbbreviationLength = 3;
constexpr int CellMargin = 2; // pixels

CString CutTo(const CString& text, size_t bytes) { return std::string(CutText(text.ToStdString(), bytes)); }

// The position in the box is the program number, from 0 to 127. BeginEdit and CommitOpenEdit use
// one as the other.
void ListSounds(QComboBox& box, int nameSet)
{
    box.clear();
    for (int number = 0; number < SoundCount; ++number)
        box.addItem(GetInstrumentName(number, nameSet).ToQString());
}

} // namespace

// The colours

CRect CVoiceColorsStatic::GetSwatch(int row) const
{
    // The list gives rows relative to its viewport, which lies inside its frame, so the frame's
    // width is added for the strip. With a frame of 1, a row from 20 to 40 gets a swatch from 22
    // to 41, which leaves a gap between neighbours.
    const CRect item = list.GetItemRect(row);
    const int frame = list.GetListWidget()->frameWidth();
    return {4, item.top + frame + 1, GetClientArea().Width() - 4, item.bottom + frame};
}

int CVoiceColorsStatic::RowAt(CPoint point) const
{
    if (!GetClientArea().ToQRect().contains(point.ToQPoint()))
        return -1;
    // Only the height of the point counts, so the list is asked at its own left edge. Below the
    // last row the index is invalid and its row is -1.
    return list.GetListWidget()->indexAt({0, point.y - list.GetListWidget()->frameWidth()}).row();
}

void CVoiceColorsStatic::OnDraw(CDC& context)
{
    for (int row = 0; row < list.ItemCount(); ++row)
        context.FillRectColor(GetSwatch(row), table.GetEntry(row).colour);
}

// The dialog

CInstrumentTemplatesDialog::CInstrumentTemplatesDialog(CWnd* parentWindow) : CDialog(parentWindow)
{
    table.InitBuiltIn();
    SetSizePolicy(Size::AtLeast, Size::Free);
    SetForm<Ui::CInstrumentTemplatesDlg>(*this, [this](Ui::CInstrumentTemplatesDlg& made) { Connect(made); });
}

bool CInstrumentTemplatesDialog::EditInstrumentsOf(CScore& score, CEditTransaction& transaction, CWnd* parentWindow)
{
    CInstrumentTemplatesDialog dialog(parentWindow);
    // The dialog changes a copy, so Cancel leaves the score as it is.
    dialog.table = score.instrumentTable;
    if (dialog.RunModal() != answer::Ok)
        return false;
    // The step is opened after OK, so a cancelled dialog opens none, and it lasts until the
    // operation has run.
    const EditLevel step(transaction, undo::ChangeScoreVoices);
    return transaction.Run<COpScoreVoicesChange>(score, dialog.table);
}

void CInstrumentTemplatesDialog::Connect(Ui::CInstrumentTemplatesDlg& made)
{
    using Self = CInstrumentTemplatesDialog;
    form = &made;
    form->colorsFrame->SetPaintWindow(&colours);
    // From 24 down to -24, so index 0 is 24 semitones up, index 24 is none, and the index for any
    // value is 24 minus that value.
    for (int semitones = MostTransposition; semitones >= -MostTransposition; --semitones)
        form->hiddenCmb7->addItem(QString::number(semitones));
    for (QWidget* editor :
         std::vector<QWidget*>{form->hiddenEdt2, form->hiddenCmb2, form->hiddenCmb9, form->hiddenCmb7}) {
        editor->hide();
        editor->installEventFilter(this);
    }
    // Mouse events on the rows go to the viewport, not to the list widget, so the filter has to
    // sit there.
    form->listWidget->viewport()->installEventFilter(this);
    // The strip is a widget of its own and must be repainted when the list scrolls, or the
    // swatches would no longer stand beside their rows.
    connect(form->listWidget->verticalScrollBar(), &QScrollBar::valueChanged, form->colorsFrame,
            qOverload<>(&QWidget::update));
    connect(form->btnAdd, &QPushButton::clicked, this, &Self::OnAdd);
    connect(form->btnDefault, &QPushButton::clicked, this, &Self::OnDefault);
    connect(form->btnResetDefault, &QPushButton::clicked, this, &Self::OnResetDefault);
    connect(form->checkBoxApplySettings, &QCheckBox::clicked, this, &Self::CommitOpenEdit);
}

void CInstrumentTemplatesDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, InstrumentList, list);
    DataExchangeBindControl(exchange, ColourStrip, colours);
}

void CInstrumentTemplatesDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::Resize});
    list.InstallItemDelegate();
    ShowTable();
}

void CInstrumentTemplatesDialog::ShowTable()
{
    // Read before the list is cleared, which loses it. The same row is chosen again if the new
    // table still has it, and otherwise the first.
    const int current = form->listWidget->currentRow();
    list.Clear();
    for (const InstrumentEntry& entry : table.entries)
        list.SetItemHeight(list.AddItem(entry.name), form->listWidget->fontMetrics().height() + 2 * CellMargin);
    list.SetCurrentRow(current > 0 && current < table.GetCount() ? current : 0);
    // The name sets belong to the table, so another table can need other names in the boxes.
    ListSounds(*form->hiddenCmb2, table.instrumentNameSet);
    ListSounds(*form->hiddenCmb9, table.drumNameSet);
    UpdateControls();
}

void CInstrumentTemplatesDialog::UpdateControls()
{
    // Presses on the disabled list still arrive through eventFilter, so a click on another cell
    // can end the edit.
    form->listWidget->setEnabled(!editedCell);
    form->btnAdd->setEnabled(!editedCell && table.GetCount() < InstrumentTable::Capacity);
    form->listWidget->viewport()->update();
    form->colorsFrame->update();
}

void CInstrumentTemplatesDialog::OnOK()
{
    // With a cell open, OK just takes over its value; a second OK closes the dialog.
    if (editedCell)
        return CommitOpenEdit();
    if (form->checkBoxApplySettings->isChecked())
        SaveUsersInstruments(table);
    CDialog::OnOK();
}

void CInstrumentTemplatesDialog::Cancel()
{
    // With a cell open, Cancel gives up what was typed there and keeps the dialog open.
    if (editedCell)
        EndEdit();
    else
        CDialog::Cancel();
}

// The buttons

void CInstrumentTemplatesDialog::OnAdd()
{
    // A negative row means that no entry was added.
    const int row = table.AddEntry();
    if (row < 0)
        return;
    table.entries[row].abbreviation = CutTo(table.entries[row].name, NewAbbreviationLength);
    // The list needs the new row before an editor can be placed on it.
    ShowTable();
    BeginEdit({row, NameColumn});
}

void CInstrumentTemplatesDialog::OnDefault()
{
    // Has to come first, since ShowTable removes the rows, and the open cell might not exist in
    // the next table.
    CommitOpenEdit();
    // Loaded into a separate table, so a failed load does not damage the current one. Without a
    // usable file the built-in table is taken, which also writes the file.
    if (InstrumentTable saved; saved.LoadFile(GetUsersInstrumentsFile())) {
        table = saved;
        ShowTable();
    }
    else {
        OnResetDefault();
    }
}

void CInstrumentTemplatesDialog::OnResetDefault()
{
    CommitOpenEdit();
    table.InitBuiltIn();
    ShowTable();
    // Written at once, whatever the check box says, and a later Cancel does not undo it.
    SaveUsersInstruments(table);
}

// Cells

/// Each column begins under its heading.
QRect CInstrumentTemplatesDialog::GetCellRect(Cell cell) const
{
    // With headings at 10, 120, 170 and 300, the columns start at 0, 110, 160 and 290, and the
    // third is 130 wide. The last one ends at the edge of the viewport; ColumnCount is tested
    // first because it has no heading to look up.
    const QLabel* headings[] = {form->labelName, form->labelAbbr, form->labelInstrument, form->labelTranspose};
    const auto startOf = [&](int column) {
        return column == ColumnCount ? form->listWidget->viewport()->width()
                                     : headings[column]->x() - form->labelName->x();
    };
    const QRect row = form->listWidget->visualItemRect(form->listWidget->item(cell.row));
    return {startOf(cell.column), row.top(), startOf(cell.column + 1) - startOf(cell.column), row.height()};
}

CString CInstrumentTemplatesDialog::GetCellText(Cell cell) const
{
    const InstrumentEntry& entry = table.GetEntry(cell.row);
    switch (cell.column) {
    case NameColumn:
        return entry.name;
    case AbbreviationColumn:
        return entry.abbreviation;
    case InstrumentColumn:
        // A percussion entry takes its name from the drum set, and below it has no transposition,
        // so that cell is empty.
        return GetInstrumentName(entry.program, entry.percussion ? table.drumNameSet : table.instrumentNameSet);
    default:
        return entry.percussion ? std::string() : std::to_string(entry.transposition);
    }
}

void CInstrumentTemplatesDialog::OnDrawItem(uint32_t, DrawItemRecord* item)
{
    using Role = ThemeColorRole;
    const int row = int(item->itemIndex);
    const bool isSelected = (item->state & DrawItemRecord::Selected) != 0;
    QPainter& painter = *item->context->GetPainter();
    painter.fillRect(item->itemRect.ToQRect(), GetCurrentTheme().GetColor(isSelected ? Role::Highlight : Role::Base));
    // Percussion is red in selected rows too.
    painter.setPen(table.GetEntry(row).percussion
                       ? QColor(Qt::red)
                       : GetCurrentTheme().GetColor(isSelected ? Role::HighlightedText : Role::Text));
    painter.setFont(form->listWidget->font());
    for (const Column column : {NameColumn, AbbreviationColumn, InstrumentColumn, TranspositionColumn})
        painter.drawText(GetCellRect({row, column}).adjusted(CellMargin, 0, -CellMargin, 0), Qt::AlignVCenter,
                         GetCellText({row, column}).ToQString());
}

// The mouse

/// Presses on the rows are the dialog's, also while the list is disabled. An editor leaves it the Tab key, and the
/// second press of the double click that has opened it, so that its text stays selected.
bool CInstrumentTemplatesDialog::eventFilter(QObject* object, QEvent* event)
{
    // Other events come also while the list is being taken down, when neither it nor its editors may be asked.
    const bool isDoubleClick = event->type() == QEvent::MouseButtonDblClick;
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::MouseButtonPress && !isDoubleClick)
        return false;
    // An object other than the viewport is one of the editors.
    if (object != form->listWidget->viewport()) {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        // Qt reports Shift+Tab as Key_Backtab, which steps back.
        if (key == Qt::Key_Tab || key == Qt::Key_Backtab)
            StepToNextCell(key == Qt::Key_Tab ? 1 : -1);
        const bool isAllSelected =
            object == form->hiddenEdt2 && form->hiddenEdt2->selectedText() == form->hiddenEdt2->text();
        // True keeps the event from the editor. Otherwise Tab would also move the focus, and the
        // double click would select a single word.
        return key == Qt::Key_Tab || key == Qt::Key_Backtab || (isDoubleClick && isAllSelected);
    }
    if (event->type() == QEvent::KeyPress)
        return false;
    const auto* press = static_cast<QMouseEvent*>(event);
    if (press->button() == Qt::LeftButton) {
        // OnLeftButtonDown expects coordinates of the dialog. It also gets the double clicks on
        // rows, so these open a cell just as a single press does.
        const QPoint point = static_cast<QWidget*>(object)->mapTo(GetWidget(), press->pos());
        OnLeftButtonDown(0, {point.x(), point.y()});
    }
    // Presses of the other buttons are held back from the list as well.
    return true;
}

int CInstrumentTemplatesDialog::RowAtColourPoint(CPoint point) const
{
    return colours.RowAt(colours.MapPointFromScreen(MapPointToScreen(point)));
}

void CInstrumentTemplatesDialog::OnLeftButtonDown(uint32_t, CPoint point)
{
    // Done before the press is looked at, so that BeginEdit finds no other cell open.
    CommitOpenEdit();
    const QWidget* rows = form->listWidget->viewport();
    const QPoint inList = rows->mapFrom(GetWidget(), point.ToQPoint());
    // The viewport's bounds are checked too, so that a press beside the list is not taken for a
    // cell.
    if (const int row = form->listWidget->indexAt(inList).row(); row >= 0 && rows->rect().contains(inList)) {
        list.SetCurrentRow(row);
        // Goes from the right to the first column that starts at or before the point. With starts
        // at 0, 110, 160 and 290, a press at 200 passes over 290 and stops at 160, the instrument.
        int column = TranspositionColumn;
        while (column > NameColumn && inList.x() < GetCellRect({row, Column(column)}).left())
            --column;
        BeginEdit({row, Column(column)});
    }
    else if (const int coloured = RowAtColourPoint(point); coloured >= 0) {
        list.TakeFocus();
        list.SetCurrentRow(coloured);
    }
}

void CInstrumentTemplatesDialog::OnLeftButtonDoubleClick(uint32_t, CPoint point)
{
    const int row = RowAtColourPoint(point);
    if (row < 0)
        return;
    if (CColorDialog dialog(table.entries[row].colour); dialog.RunModal() == answer::Ok)
        table.entries[row].colour = dialog.GetColour();
    UpdateControls();
}

void CInstrumentTemplatesDialog::OnSize(uint32_t kind, int width, int height)
{
    // The editor's place is fixed in BeginEdit and does not follow the rows, so the edit ends
    // before the size changes.
    CommitOpenEdit();
    CDialog::OnSize(kind, width, height);
}

// Editing a cell

QWidget* CInstrumentTemplatesDialog::GetEditor(Cell cell) const
{
    // Returns null for a cell that cannot be edited, which is the transposition of percussion. The
    // row must exist in the table.
    const bool isPercussion = table.GetEntry(cell.row).percussion;
    if (cell.column == InstrumentColumn)
        return isPercussion ? form->hiddenCmb9 : form->hiddenCmb2;
    if (cell.column == TranspositionColumn)
        return isPercussion ? nullptr : form->hiddenCmb7;
    return form->hiddenEdt2;
}

void CInstrumentTemplatesDialog::BeginEdit(Cell cell)
{
    // No other edit may be open here. For a cell without an editor nothing changes, and editedCell
    // stays empty.
    QWidget* editor = GetEditor(cell);
    if (editor == nullptr)
        return;
    const InstrumentEntry& entry = table.GetEntry(cell.row);
    if (auto* choices = qobject_cast<QComboBox*>(editor)) {
        // A transposition of -3 selects index 27. A value outside the list leaves the box without
        // a choice.
        choices->setCurrentIndex(cell.column == InstrumentColumn ? entry.program
                                                                 : MostTransposition - entry.transposition);
    }
    else {
        // Set before the text, which would otherwise be cut to the limit of the column edited
        // last.
        form->hiddenEdt2->setMaxLength(
            int(cell.column == NameColumn ? InstrumentEntry::LongestName : InstrumentEntry::LongestAbbreviation));
        form->hiddenEdt2->setText(GetCellText(cell).ToQString());
        form->hiddenEdt2->selectAll();
    }
    list.SetCurrentRow(cell.row);
    // Scrolling moves the row, so this comes before the cell's rectangle is taken.
    list.EnsureVisible(cell.row);
    const QPoint corner = form->listWidget->viewport()->mapTo(GetWidget(), QPoint());
    editor->setGeometry(GetCellRect(cell).translated(corner).adjusted(0, -1, 0, 2));
    editor->raise();
    editor->show();
    editor->setFocus();
    editedCell = cell;
    UpdateControls();
}

void CInstrumentTemplatesDialog::CommitOpenEdit()
{
    if (!editedCell)
        return;
    InstrumentEntry& entry = table.entries[editedCell->row];
    const auto* choices = qobject_cast<QComboBox*>(GetEditor(*editedCell));
    const int chosen = choices != nullptr ? choices->currentIndex() : -1; // none for a value that it does not offer
    // The field limits characters while the table limits bytes, and one character can need
    // several, so the text is cut again.
    if (editedCell->column == NameColumn)
        entry.name = CutTo(form->hiddenEdt2->text(), InstrumentEntry::LongestName);
    else if (editedCell->column == AbbreviationColumn)
        entry.abbreviation = CutTo(form->hiddenEdt2->text(), InstrumentEntry::LongestAbbreviation);
    else if (editedCell->column == InstrumentColumn && chosen >= 0)
        entry.program = int16_t(chosen);
    else if (chosen >= 0)
        entry.transposition = int16_t(MostTransposition - chosen);
    list.GetListWidget()->item(editedCell->row)->setText(entry.name.ToQString()); // typing in the list looks for it
    EndEdit();
}

/// To the next one that can be edited. Behind the last one the list has the keys again.
void CInstrumentTemplatesDialog::StepToNextCell(int step)
{
    // Cells are numbered row by row: with four columns, row 2 and column 3 give 11. It is taken
    // before the commit, which resets editedCell.
    int place = editedCell->row * ColumnCount + editedCell->column;
    CommitOpenEdit();
    const auto next = [&] { return Cell{place / ColumnCount, Column(place % ColumnCount)}; };
    // Passes over cells without an editor: from the instrument of a percussion entry in row 2, 10
    // goes to 11 and on to 12, the name in row 3. The range is tested before GetEditor, which
    // reads the table.
    do
        place += step;
    while (place >= 0 && place < table.GetCount() * ColumnCount && GetEditor(next()) == nullptr);
    if (place >= 0 && place < table.GetCount() * ColumnCount)
        BeginEdit(next());
}

void CInstrumentTemplatesDialog::EndEdit()
{
    // Fetched while editedCell still says which editor is open.
    QWidget* editor = GetEditor(*editedCell);
    editedCell.reset();
    // Enables the list again, since a disabled widget cannot take the focus. The focus moves
    // before the editor is hidden, because Qt would otherwise pass it to another control.
    UpdateControls();
    list.TakeFocus();
    editor->hide();
}

} // namespace vx
