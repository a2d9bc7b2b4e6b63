/*
 * Shows the staves of the caller's list as rows and sets, clears or breaks three kinds of group on
 * the selected ones. An edit of the selection changes the flags in the list, then passes through
 * ApplyOptions, which brings them in line with the two check boxes, and ends in UpdateControls,
 * which repaints. The rows hold nothing but names: OnDrawItem reads the flags from the list by row
 * index at each painting. OnOK accepts the list once FindInvalidEntry finds nothing in it.
 */
#include "UI/Dialogs/WholeScore/BracketDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "UI/Theme/Theme.h"
#include "forms/ui_CBracketDlg.h"

#include <QPainter>

#include <tuple>

namespace vx {

namespace {

constexpr int PartList = 1120;
constexpr TextId ErrorAtStaff = 118;

// In pixels
constexpr int RowHeight = 24;
// The staff numbers are right-aligned to this edge, and the names begin 8 pixels after it.
constexpr int NumberEnd = 32;
constexpr int NameStart = 40;

/// The rows of a group show one band, which is closed at its first and its last staff.
struct GroupMark
{
    BracketGroup group;
    ThemeColorRole colour;
    QRect ends; ///< The band in a row that is a group by itself.
};

// Draws the part of a band that falls in one row. Where the group goes on, the rectangle reaches a
// pixel beyond the row, so its edge falls outside the clip that OnDrawItem has set and the band
// looks unbroken. For a row from 0 to 23, a bracket by itself is outlined from 2 to 21, and one
// that goes on both ways from -1 to 24.
void DrawGroupMark(QPainter& painter, const QRect& row, const GroupMark& mark, int32_t flags, bool isSelected)
{
    if ((flags & mark.group.member) == 0)
        return;
    const int top = (flags & mark.group.starts) != 0 ? mark.ends.top() : row.top() - 1;
    const int bottom = (flags & mark.group.ends) != 0 ? mark.ends.bottom() : row.bottom() + 1;
    // In a selected row the band has the colour of the background, so the pen's outline is what
    // shows it.
    painter.setBrush(GetCurrentTheme().GetColor(isSelected ? ThemeColorRole::Highlight : mark.colour));
    // An outline covers one pixel more than the width it is given, hence the 1 that is taken off.
    painter.drawRect(mark.ends.left(), top, mark.ends.width() - 1, bottom - top);
}

} // namespace

// The list is held by reference and must outlive the dialog.
CBracketDlg::CBracketDlg(CStaffBracketing& list, CWnd* parentWindow) : CDialog(parentWindow), list(list)
{
    SetForm<Ui::CBracketDlg>(*this, [this](Ui::CBracketDlg& made) { Connect(made); });
}

void CBracketDlg::Connect(Ui::CBracketDlg& made)
{
    form = &made;
    for (const auto& [set, clear, group] : {std::tuple(form->btnBraceSet, form->btnBraceClear, bracketing::Bracket),
                                            {form->btnGrandStaffSet, form->btnGrandStaffClear, bracketing::Brace},
                                            {form->btnBarlineSet, form->btnBarlineClear, bracketing::Barlines}}) {
        // The group is copied into the handler, because the tuples of this loop are gone when a
        // click comes.
        connect(set, &QPushButton::clicked, this, [this, kind = group] { EditSelectedGroups(kind, true); });
        connect(clear, &QPushButton::clicked, this, [this, kind = group] { EditSelectedGroups(kind, false); });
    }
    connect(form->btnClearSelectedParts, &QPushButton::clicked, this, &CBracketDlg::OnClearSelectedParts);
    connect(form->btnBreakBarlinesByStaff, &QPushButton::clicked, this, &CBracketDlg::OnBreakAllBarlinesByStaff);
    // Unticking does not bring back the groups as they were before; it just stops further
    // corrections.
    connect(form->checkBoxGroupsCorrection, &QCheckBox::clicked, this, [this](bool on) {
        if (on)
            list.CorrectGroups();
        UpdateControls();
    });
    // UpdateControls is needed here for the barline buttons too, which depend on this box.
    connect(form->checkBoxByBrackets, &QCheckBox::clicked, this, [this](bool on) {
        if (on)
            list.BreakBarlinesByBrackets();
        UpdateControls();
    });
    connect(form->listWidget, &QListWidget::itemSelectionChanged, this, &CBracketDlg::UpdateControls);
}

void CBracketDlg::ExchangeData(DataExchangeContext& exchange) { DataExchangeBindControl(exchange, PartList, rows); }

void CBracketDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    rows.InstallItemDelegate();
    // Rows are added in the order of the entries, so a row's index is also the index of its entry.
    // The edits, OnOK and OnDrawItem rely on this.
    for (const CStaffBracketing::Entry& entry : list.entries)
        rows.SetItemHeight(rows.AddItem(GetNameForLists(*entry.staff)), RowHeight);
    UpdateControls();
}

void CBracketDlg::UpdateControls()
{
    const bool hasSelection = rows.SelectedCount() > 0;
    for (QPushButton* button : {form->btnBraceSet, form->btnBraceClear, form->btnGrandStaffSet,
                                form->btnGrandStaffClear, form->btnClearSelectedParts})
        button->setEnabled(hasSelection);
    // While barlines follow the brackets, ApplyOptions would overwrite barlines set by hand, so
    // their buttons are off.
    for (QPushButton* button : {form->btnBarlineSet, form->btnBarlineClear})
        button->setEnabled(hasSelection && !form->checkBoxByBrackets->isChecked());
    // A change of flags leaves the items themselves as they were, so the widget would not repaint
    // on its own.
    form->listWidget->viewport()->update();
}

// Editing

void CBracketDlg::EditSelectedGroups(const BracketGroup& group, bool set)
{
    // Barlines are told from the other kinds by their member mask. Clearing them means a break
    // between the selected staves, not the removal of a group, and either edit of them is
    // normalised before the options are applied.
    const bool isBarline = group.member == bracketing::Barlines.member;
    const std::vector<int> selected = rows.GetSelectedIndices();
    if (set)
        list.SetGroup(group, selected);
    else if (isBarline)
        list.BreakBarlinesBetween(selected);
    else
        list.ClearGroup(group, selected);
    if (isBarline)
        list.NormalizeBarlineGroups();
    ApplyOptions();
}

void CBracketDlg::OnClearSelectedParts()
{
    // Takes away brackets and braces but leaves the barlines, unless ApplyOptions then derives
    // those from the brackets.
    list.ClearGroup(bracketing::Bracket, rows.GetSelectedIndices());
    list.ClearGroup(bracketing::Brace, rows.GetSelectedIndices());
    ApplyOptions();
}

void CBracketDlg::OnBreakAllBarlinesByStaff()
{
    // The bits are added with OR, so the bracket and brace bits in the same flags stay.
    // ApplyOptions is not called, so the result stands until a later edit or a tick of a box
    // reworks it.
    for (CStaffBracketing::Entry& entry : list.entries)
        entry.flags |= bracketing::Barlines.all;
    UpdateControls();
}

// The order matters: the groups are corrected first, so that the barlines are broken by the
// corrected brackets.
void CBracketDlg::ApplyOptions()
{
    if (form->checkBoxGroupsCorrection->isChecked())
        list.CorrectGroups();
    if (form->checkBoxByBrackets->isChecked())
        list.BreakBarlinesByBrackets();
    UpdateControls();
}

void CBracketDlg::OnOK()
{
    // A negative result means that no entry is wrong. Otherwise the dialog stays open with the
    // wrong row as the selection, unless the user answers the message with Cancel.
    const int wrong = list.FindInvalidEntry();
    if (wrong < 0) {
        list.Normalise(); // for a group that is still open after the last staff
        return CDialog::OnOK();
    }
    rows.SelectItems(-1, false);
    rows.SelectItems(wrong, true);
    rows.EnsureVisible(wrong);
    UpdateControls();
    // Rows are numbered from 1 for the user, as in OnDrawItem: entry 0 is reported as 1.
    const CString message =
        FormatStringById2(ErrorAtStaff, std::to_string(wrong + 1).c_str(), GetNameForLists(*list.entries[wrong].staff));
    if (MessageBoxText(message, box::RetryCancel | box::Error) == answer::Cancel)
        Cancel();
}

// Drawing

void CBracketDlg::OnDrawItem(uint32_t, DrawItemRecord* item)
{
    using Role = ThemeColorRole;
    const CStaffBracketing::Entry& entry = list.entries[item->itemIndex];
    const bool isSelected = (item->state & DrawItemRecord::Selected) != 0;
    const QRect row = item->itemRect.ToQRect();
    QPainter& painter = *item->context->GetPainter();
    // DrawGroupMark relies on this clip to hide the edges of bands that go on into the next row.
    painter.setClipRect(row);
    painter.fillRect(row, GetCurrentTheme().GetColor(isSelected ? Role::Highlight : Role::Base));
    painter.setPen(GetCurrentTheme().GetColor(isSelected ? Role::HighlightedText : Role::Text));

    // The brace is drawn after the bracket and lies inside it, 4 pixels in from each side and 3
    // from top and bottom, so both can be seen on one staff. The barlines have a narrow band of
    // their own at the right. Text comes last, on top of the bands.
    const GroupMark marks[] = {
        {bracketing::Bracket, Role::BracketMark1, row.adjusted(8, 2, -14, -2)},
        {bracketing::Brace, Role::BracketMark2, row.adjusted(12, 5, -18, -5)},
        {bracketing::Barlines, Role::BracketMark3, row.adjusted(row.width() - 10, 2, -6, -2)},
    };
    for (const GroupMark& mark : marks)
        DrawGroupMark(painter, row, mark, entry.flags, isSelected);

    QFont font = form->listWidget->font();
    font.setPixelSize(RowHeight / 2);
    painter.setFont(font);
    painter.drawText(QRect(row.left(), row.top(), NumberEnd, row.height()), Qt::AlignRight | Qt::AlignVCenter,
                     QString::number(item->itemIndex + 1));
    painter.drawText(row.adjusted(NameStart, 0, -20, 0), Qt::AlignVCenter, GetNameForLists(*entry.staff).ToQString());
}

} // namespace vx
