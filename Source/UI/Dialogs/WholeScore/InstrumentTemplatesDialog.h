#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/Static.h"
#include "Framework/Dialogs/Dialog.h"
#include "Score/Instruments/InstrumentTable.h"

#include <optional>

namespace Ui {
class CInstrumentTemplatesDlg;
}

namespace vx {

class CEditTransaction;
class CScore;

/// The strip beside the list of instruments, with the colour of each row that shows there.
class CVoiceColorsStatic : public CStatic
{
    VX_CLASS(CVoiceColorsStatic, CStatic)

public:
    CVoiceColorsStatic(const CListBox& list, const InstrumentTable& table) : list(list), table(table) {}

    int RowAt(CPoint point) const; ///< -1 where it has no colour.
    void OnDraw(CDC& context) override;

private:
    CRect GetSwatch(int row) const;

    const CListBox& list;
    const InstrumentTable& table;
};

/// Edits a table of instruments. A click lays an editor over a cell; while that is open, OK stores the cell and Cancel
/// drops it, and the dialog stays.
class CInstrumentTemplatesDialog : public CDialog
{
    VX_CLASS(CInstrumentTemplatesDialog, CDialog)

public:
    explicit CInstrumentTemplatesDialog(CWnd* parentWindow = nullptr);

    /// Runs the dialog on the instruments of a score, and makes one step of what the user has changed.
    static bool EditInstrumentsOf(CScore& score, CEditTransaction& transaction, CWnd* parentWindow = nullptr);

    InstrumentTable table;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;
    void Cancel() override;

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnDrawItem(uint32_t id, DrawItemRecord* row) override;

private:
    enum Column
    {
        NameColumn,
        AbbreviationColumn,
        InstrumentColumn,
        TranspositionColumn,
        ColumnCount
    };
    struct Cell
    {
        int row;
        Column column;
    };

    void Connect(Ui::CInstrumentTemplatesDlg& made);
    bool eventFilter(QObject* object, QEvent* event) override;
    void ShowTable();
    void UpdateControls();
    QRect GetCellRect(Cell cell) const; ///< In the list.
    CString GetCellText(Cell cell) const;
    int RowAtColourPoint(CPoint point) const;

    QWidget* GetEditor(Cell cell) const; ///< Null for a cell that cannot be edited.
    void BeginEdit(Cell cell);
    void CommitOpenEdit();
    void StepToNextCell(int step);
    void EndEdit();

    void OnAdd();
    void OnDefault();
    void OnResetDefault();

    Ui::CInstrumentTemplatesDlg* form = nullptr;
    CListBox list;
    CVoiceColorsStatic colours{list, table};
    std::optional<Cell> editedCell;
};

} // namespace vx
