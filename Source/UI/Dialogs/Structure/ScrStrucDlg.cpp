/*
 * Lets the user regroup a working copy of a score structure by mouse, keys and buttons, while
 * asRead stays as it was for Reset and for the check of voice sources. The control draws the same
 * working copy, so edits are followed by ShowLayout, which renews the buttons, the scroll range
 * and the picture. A left press on a box fills press, mouse moves work on it, and the release
 * tells a click from a drag and clears it. OnOK closes the dialog only when both checks of the
 * layout find nothing.
 */
#include "UI/Dialogs/Structure/ScrStrucDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/WinApi/Display.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Structure/ScrStrucInfoDlg.h"
#include "forms/ui_CScrStrucDlg.h"

#include <QGuiApplication>
#include <QMenu>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

using Layout = ScrStrucLayout;

constexpr int BoxesFrame = 1119;
constexpr int PixelsPerWheelNotch = 3 * CScrStrucCtrl::RowHeight;
constexpr int WheelNotch = 120;

enum StructureText : TextId
{
    DoNotShowAgain = 124,
    HasNoParent = 1152,
    HasNoChild = 1153,
    TooManyScoreParts = 1154,
    TooManyParts = 1155,
    TooManyVoices = 1156,
    HasMixedVoices = 1157,
    IsDerivedFrom = 1158,
    IsDerivedFromRemoved = 1159,
    IsNewItem = 1160,
    IsChildOf = 1161,
    IsOrphan = 1162,
    IsOriginal = 1163,
    CannotMixVoices = 1164
};

CString DescribeFinding(const Layout::Finding& finding)
{
    // Indexed by the column of the finding: one among the score parts, column 1, speaks of too
    // many parts.
    constexpr StructureText TooManyChildren[] = {TooManyScoreParts, TooManyParts, TooManyVoices};
    CString text;
    if (finding.fault == Layout::Fault::TooManyChildren)
        text.FormatById(TooManyChildren[finding.where.column], Layout::GetMostChildren(finding.where.column));
    else
        text = StringTableText(finding.fault == Layout::Fault::NoParent  ? HasNoParent
                               : finding.fault == Layout::Fault::NoChild ? HasNoChild
                                                                         : HasMixedVoices);
    return text;
}

CString DescribeOrigin(const Layout& layout, int column, const ScrStrucItem& box)
{
    const auto naming = [](TextId id, const ScrStrucItem& other) {
        CString text;
        text.FormatById(id, other.GetJoinedName().ToStdString().c_str());
        return text;
    };
    // The first source that is not None decides, even if the box has several.
    const auto source =
        std::find_if(box.sources.begin(), box.sources.end(), [](int id) { return id != ScrStrucItem::None; });
    const ScrStrucItem* original = source != box.sources.end() ? layout.FindById(column, *source) : nullptr;
    const ScrStrucItem* parent = layout.FindParent(column, box);
    // The order matters: original is also null for a box without any source, so a new item has to
    // be ruled out before a removed one is assumed.
    CString origin = source == box.sources.end() ? StringTableText(IsNewItem)
                     : original == nullptr       ? StringTableText(IsDerivedFromRemoved)
                     : original == &box          ? StringTableText(IsOriginal)
                                                 : naming(IsDerivedFrom, *original);
    return origin.ToQString().trimmed() + QLatin1Char('\n') +
           (parent != nullptr ? naming(IsChildOf, *parent) : StringTableText(IsOrphan)).ToQString();
}

// Shift and Ctrl together count as neither, so with both held a click on a box works like a plain
// one.
bool IsHeldAlone(uint32_t flags, uint32_t key) { return (flags & (held::Shift | held::Control)) == key; }

} // namespace

CScrStrucDlg::CScrStrucDlg(ScrStrucLayout asRead, CWnd* parentWindow) : CDialog(parentWindow), asRead(std::move(asRead))
{
    SetForm<Ui::CScrStrucDlg>(*this, [this](Ui::CScrStrucDlg& made) { Connect(made); });
}

void CScrStrucDlg::Connect(Ui::CScrStrucDlg& made)
{
    form = &made;
    form->paintFrame->SetPaintWindow(&control);
    form->buttonBox->button(QDialogButtonBox::Ok)->setText(QCoreApplication::translate("CScrStrucDlg", "Apply to New"));
    form->labelInfo->setText(form->labelInfo->text().arg(QCoreApplication::translate("CScrStrucDlg", "Ctrl")));
    for (const auto& [button, operation] : {std::pair(form->btnRemove, &Layout::RemoveSelected),
                                            {form->btnDuplicate, &Layout::DuplicateSelected},
                                            {form->btnArrange, &Layout::Arrange},
                                            {form->btnMerge, &Layout::MergeSelected},
                                            {form->btnJoin, &Layout::JoinSelected}}) {
        connect(button, &QPushButton::clicked, this, [this, edit = operation] {
            // The edit may remove or move boxes, and press holds the Location of one.
            press.reset();
            (layout.*edit)();
            ShowLayout();
        });
    }
    connect(form->btnAdd, &QPushButton::clicked, this, &CScrStrucDlg::OnAdd);
    connect(form->btnReset, &QPushButton::clicked, this, &CScrStrucDlg::OnReset);
    connect(form->checkBoxShowVoices, &QCheckBox::toggled, this, [this](bool on) {
        // Voices is the last column, so its index is also the number of columns without it.
        layout.visibleColumns = on ? Layout::ColumnCount : Layout::Voices;
        ShowLayout();
    });
    form->scrollBar->setSingleStep(CScrStrucCtrl::RowHeight);
    // The rest of the dialog scrolls by setting the bar's value. The control thus gets an offset
    // that the bar has already kept within its range.
    connect(form->scrollBar, &QScrollBar::valueChanged, this, [this](int offset) {
        control.scrollOffset = offset;
        form->paintFrame->update();
    });
}

void CScrStrucDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, BoxesFrame, control);
}

void CScrStrucDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    RouteQtEvents({QEvent::MouseMove, QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick,
                   QEvent::Wheel, QEvent::Resize});
    // Key presses are taken from the paint frame, so that arrows and the space bar still serve the
    // other controls.
    RouteQtEvents({QEvent::KeyPress}, form->paintFrame);
    // This also sets the dialog up: the constructor fills only asRead, and the working copy is
    // taken here, once the form exists.
    OnReset();
}

void CScrStrucDlg::ShowLayout()
{
    const std::vector<Location> selected = layout.GetSelection();
    // The first box stands for the whole selection, because clicks and keys clear the other
    // columns before they select. With nothing selected the column counts as Documents, which
    // leaves Add enabled.
    const int column = selected.empty() ? Layout::Documents : selected.front().column;
    form->btnAdd->setEnabled(selected.size() <= 1 && column != Layout::Voices);
    form->btnRemove->setEnabled(!selected.empty());
    form->btnDuplicate->setEnabled(selected.size() == 1 && column != Layout::Voices);
    form->btnMerge->setEnabled(selected.size() > 1 && column <= Layout::ScoreParts);
    form->btnJoin->setEnabled(selected.size() > 1 && column == Layout::ScoreParts);

    const int height = form->paintFrame->height();
    form->scrollBar->setPageStep(height);
    // 30 rows take 570 pixels, so a frame 400 high can scroll by 170. When the maximum falls below
    // the present value, the bar lowers that value and the control follows.
    form->scrollBar->setMaximum(std::max(layout.GetRowCount() * CScrStrucCtrl::RowHeight - height, 0));
    form->scrollBar->setEnabled(form->scrollBar->maximum() > 0);
    form->paintFrame->update();
}

void CScrStrucDlg::MakeRowVisible(int row)
{
    // The range has to be renewed first, or the bar would hold the new value to the old maximum.
    ShowLayout();
    const int top = row * CScrStrucCtrl::RowHeight;
    const int lowest = top + CScrStrucCtrl::RowHeight - form->paintFrame->height();
    // Scrolls no further than needed. In a frame 400 high, row 30 has its top at 570 and needs an
    // offset of at least 570 + 19 - 400 = 189. From there row 5, with its top at 95, pulls the
    // offset back to 95.
    form->scrollBar->setValue(std::min(std::max(control.scrollOffset, lowest), top));
}

void CScrStrucDlg::OnSize(uint32_t kind, int width, int height)
{
    ShowLayout();
    CDialog::OnSize(kind, width, height);
}

void CScrStrucDlg::OnOK()
{
    std::optional<Layout::Finding> finding = layout.Validate();
    if (!finding)
        finding = layout.CheckVoiceSources(asRead);
    if (!finding)
        return CDialog::OnOK();
    // Only the box at fault stays selected, so the user can see which one the message means.
    layout.ClearSelection();
    layout.At(finding->where).isSelected = true;
    // The box would stay hidden if its column were not switched on first.
    if (finding->where.column == Layout::Voices)
        form->checkBoxShowVoices->setChecked(true);
    MakeRowVisible(layout.At(finding->where).row);
    MessageBoxText(DescribeFinding(*finding), box::Warning);
}

// Buttons and menus

void CScrStrucDlg::OnAdd()
{
    // With a selection the new box goes into the same column, at the row of the first selected
    // box. Otherwise a menu asks for the column.
    if (const std::vector<Location> selected = layout.GetSelection(); !selected.empty())
        return AddInColumn(selected.front().column, layout.At(selected.front()).row);
    const char* names[] = {QT_TRANSLATE_NOOP("CScrStrucDlg", "Document"),
                           QT_TRANSLATE_NOOP("CScrStrucDlg", "Score Part"), QT_TRANSLATE_NOOP("CScrStrucDlg", "Part"),
                           QT_TRANSLATE_NOOP("CScrStrucDlg", "Voice")};
    QMenu menu(GetWidget());
    for (int column = 0; column < Layout::ColumnCount; ++column)
        menu.addAction(QCoreApplication::translate("CScrStrucDlg", names[column]),
                       [this, column] { AddInColumn(column, 0); });
    menu.exec(form->btnAdd->mapToGlobal(form->btnAdd->rect().bottomLeft()));
}

void CScrStrucDlg::AddInColumn(int column, int row)
{
    // The most parts that one score part may have is here the limit for the whole column.
    if (column == Layout::Parts && int(layout.GetBoxes(column).size()) >= Layout::GetMostChildren(Layout::ScoreParts))
        return;
    layout.AddBox(column, row);
    if (column == Layout::Documents)
        layout.Arrange();
    ShowLayout();
}

void CScrStrucDlg::OnReset()
{
    press.reset();
    layout = asRead;
    // The copy has replaced this setting too, so it is taken from the check box again.
    layout.visibleColumns = form->checkBoxShowVoices->isChecked() ? Layout::ColumnCount : Layout::Voices;
    layout.Arrange();
    ShowLayout();
}

void CScrStrucDlg::OnProperties(Location box)
{
    CScrStrucInfoDlg dialog(this);
    dialog.name = layout.At(box).GetJoinedName();
    dialog.info = DescribeOrigin(layout, box.column, layout.At(box));
    dialog.isNameEditable = box.column != Layout::Voices;
    // For a voice the name is only shown, so even OK changes nothing.
    if (dialog.RunModal() == answer::Ok && dialog.isNameEditable)
        layout.Rename(box, dialog.name);
}

// The mouse

bool CScrStrucDlg::IsInControl(CPoint point) const
{
    // HitTest has no lower bound and gives cells below the frame as well, so a press has to pass
    // this test first.
    return form->paintFrame->rect().contains(ToControl(point).ToQPoint());
}

std::optional<CScrStrucDlg::Location> CScrStrucDlg::FindBoxAt(CPoint point) const
{
    const auto cell = control.HitTest(ToControl(point));
    return cell ? layout.FindBoxAt(cell->column, cell->row) : std::nullopt;
}

void CScrStrucDlg::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    if (!IsInControl(point))
        return CDialog::OnLeftButtonDown(flags, point);
    press.reset();
    const std::optional<Location> box = FindBoxAt(point);
    if (!box) {
        if ((flags & held::Control) == 0)
            layout.ClearSelection();
        return ShowLayout();
    }

    const std::vector<Location> selected = layout.GetSelection();
    // The state from before the press is kept, because EndClick needs it after the selection has
    // changed.
    press = Press{*box, *control.HitTest(ToControl(point)), layout.At(*box).isSelected, selected.size() > 1};
    // A box that is already selected leaves the selection alone for now, so that a drag can take
    // all of it along. If no drag follows, EndClick settles it.
    if (!press->wasSelected) {
        // Shift extends only within one column. The old selection is judged here because the next
        // line clears it.
        const bool extends = IsHeldAlone(flags, held::Shift) && !selected.empty() && selected[0].column == box->column;
        layout.ClearSelection(IsHeldAlone(flags, held::Control) ? box->column : ScrStrucItem::None);
        layout.At(*box).isSelected = true;
        if (extends)
            layout.SelectRange(selected.front(), *box);
    }
    form->paintFrame->setCursor(Qt::SizeAllCursor);
    ShowLayout();
}

void CScrStrucDlg::OnMouseMove(uint32_t, CPoint point)
{
    const auto cell = control.HitTest(ToControl(point));
    if (!press || !cell || *cell == press->lastCell)
        return;
    const Location box = press->box;
    const int rowsMoved = cell->row - press->lastCell.row;
    // The exchange stores the new cell and yields the old one, so rowsMoved has to be worked out
    // before it.
    const bool wasInColumn = std::exchange(press->lastCell, *cell).column == box.column;
    // Take a box at row 4 and move the mouse from row 6 to 7. If the box spans several rows, it
    // moves by 1, as the mouse did. If it spans one, it moves by 7 - 4 = 3, to the row of the
    // mouse.
    if (cell->column == box.column) // a high box stays under the mouse where it was taken
        press->isDrag |= layout.MoveSelection(
            box.column, wasInColumn && layout.At(box).GetSpan() > 1 ? rowsMoved : cell->row - layout.At(box).row);
    else if (const auto parent = FindBoxAt(point); parent && parent->column == box.column - 1)
        Reconnect(layout.At(*parent).id);
    MakeRowVisible(cell->row);
}

void CScrStrucDlg::Reconnect(int parent)
{
    // The connection is tried on a copy, so a refused one leaves the layout as it was.
    Layout changed = layout;
    changed.ConnectSelection(press->box.column, parent);
    if (press->box.column == Layout::Voices && changed.CheckVoiceSources(asRead)) {
        PlayMessageBeep();
        // This ends the drag: further moves do nothing until the next press.
        press.reset();
        isNoticePending = true;
        return;
    }
    // The layout is assigned in place, because the control holds a reference to it.
    layout = std::move(changed);
    press->isDrag = true;
}

void CScrStrucDlg::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    form->paintFrame->unsetCursor();
    if (press && !press->isDrag && control.HitTest(ToControl(point)))
        EndClick(flags);
    if (press)
        control.current = {press->box.column, layout.At(press->box).row};
    press.reset();
    ShowLayout();
    // This stands outside the tests of press, which a refused drag has already cleared. The flag
    // falls before the message opens.
    if (std::exchange(isNoticePending, false))
        TellOfMixedVoices();
}

void CScrStrucDlg::EndClick(uint32_t flags)
{
    if (IsHeldAlone(flags, held::Shift))
        return;
    const bool keepsOthers = IsHeldAlone(flags, held::Control);
    if (!keepsOthers)
        layout.ClearSelection();
    // A plain click on one of several selected boxes leaves just that one selected; on the only
    // selected box it deselects it. With Ctrl the box is simply toggled.
    layout.At(press->box).isSelected = !press->wasSelected || (!keepsOthers && press->wereSeveralSelected);
}

void CScrStrucDlg::TellOfMixedVoices()
{
    if (!ProgramSettings().GetPageBool(app_setting::WarnOfVoiceMove))
        return;
    bool neverAgain = false;
    CCheckedMessageBox::Run(CCheckedMessageBox::ProductTitle, CannotMixVoices, DoNotShowAgain, box::Information,
                            neverAgain);
    ProgramSettings().SetPageBool(app_setting::WarnOfVoiceMove, !neverAgain);
}

void CScrStrucDlg::OnRightButtonDown(uint32_t flags, CPoint point)
{
    // During a left press no menu opens, since its commands could remove the box that press refers
    // to.
    const std::optional<Location> box = IsInControl(point) && !press ? FindBoxAt(point) : std::nullopt;
    if (!box)
        return CDialog::OnRightButtonDown(flags, point);
    // A click within the selection keeps it, so Remove acts on all of it.
    if (!layout.At(*box).isSelected)
        layout.ClearSelection();
    layout.At(*box).isSelected = true;
    ShowLayout();

    QMenu menu(GetWidget());
    menu.addAction(QCoreApplication::translate("CScrStrucDlg", "Insert"), [this] { OnAdd(); });
    menu.addAction(form->btnRemove->text(), [this] { layout.RemoveSelected(); });
    menu.addAction(form->btnDuplicate->text(), [this] { layout.DuplicateSelected(); });
    menu.addAction(QCoreApplication::translate("CScrStrucDlg", "Properties"), [&] { OnProperties(*box); });
    // The chosen command runs before exec returns, so the ShowLayout below already sees its
    // result.
    menu.exec(MapPointToScreen(point).ToQPoint());
    ShowLayout();
}

bool CScrStrucDlg::OnMouseWheel(uint32_t, int delta, CPoint)
{
    // A full notch of 120 gives 120 * 57 / 120 = 57 pixels, or three rows. Multiplying first keeps
    // smaller steps from being lost: 40 gives 19, not 0.
    form->scrollBar->setValue(control.scrollOffset - delta * PixelsPerWheelNotch / WheelNotch);
    return true;
}

// The keys

/// The nearest box in the column that the arrow leads to.
std::optional<CScrStrucDlg::Location> CScrStrucDlg::FindNeighbour(Location box, uint32_t arrow) const
{
    const int column = box.column + int(arrow == VirtualKeyRight) - int(arrow == VirtualKeyLeft);
    if (column < 0 || column >= layout.visibleColumns)
        return std::nullopt;
    const auto rowsDownTo = [&](Location other) { return layout.At(other).row - layout.At(box).row; };
    std::optional<Location> nearest;
    for (const Location other : layout.GetByRows(column)) {
        const int rows = rowsDownTo(other);
        // Up and Down admit only boxes on their own side; Left and Right admit the whole column.
        // Of two equally near boxes the first in the list stays, because the comparison below is
        // strict.
        const bool isOnTheWay = arrow == VirtualKeyUp ? rows < 0 : arrow != VirtualKeyDown || rows > 0;
        if (isOnTheWay && (!nearest || std::abs(rows) < std::abs(rowsDownTo(*nearest))))
            nearest = other;
    }
    return nearest;
}

/// As in any list: an arrow selects the next box, with Shift besides the others. With Ctrl it only goes there, and the
/// space bar selects.
void CScrStrucDlg::OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags)
{
    // The codes of the four arrows are consecutive, from Left to Down.
    const bool isArrow = virtualKey >= VirtualKeyLeft && virtualKey <= VirtualKeyDown;
    const std::optional<Location> from = control.GetCurrentBox();
    if (!from || press || (!isArrow && virtualKey != VirtualKeySpace))
        return CDialog::OnKeyDown(virtualKey, repeats, flags);

    // At the edge, where there is no neighbour, the current box stays.
    const Location box = isArrow ? FindNeighbour(*from, virtualKey).value_or(*from) : *from;
    control.current = {box.column, layout.At(box).row};
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    if (!isArrow || !keys.testFlag(Qt::ControlModifier)) {
        const bool keepsOthers = !isArrow || keys.testFlag(Qt::ShiftModifier);
        const bool wasSelected = layout.At(box).isSelected;
        // Even when others are kept, those in other columns are cleared, so the selection stays
        // within one column.
        layout.ClearSelection(keepsOthers ? box.column : ScrStrucItem::None);
        layout.At(box).isSelected = isArrow || !wasSelected;
    }
    MakeRowVisible(control.current.row);
}

} // namespace vx
