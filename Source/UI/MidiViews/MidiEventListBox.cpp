// The rows of the event list: filling, painting, selecting and scrolling.

#include "UI/MidiViews/MidiEventListBox.h"

#include "App/Vexmora4Doc.h"
#include "Framework/GDI/DC.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "UI/MidiViews/MidiEventList.h"

#include <QListWidget>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

#include <algorithm>

namespace vx {

namespace {

constexpr ColorRef CellColour = 0xFFFFDC;
constexpr ColorRef SelectedCellColour = 0x9B9B78;
constexpr ColorRef ColumnLineColour = 0x102010;
constexpr ColorRef RowLineColour = 0x201010;
constexpr int RowFontPixels = 12;
constexpr int RowPadding = 4; // pixels, above and below the text together

// Capped at the number of editor slots, so a painted cell and the editor over it can share one
// column number.
int CountColumns(const CMidiTrackEvent& event) { return std::min(event.GetParamCount(), MidiEventEditors::Count); }

/// Returns the end of a note, the note of an end, or null.
CMidiTrackEvent* FindNotePartner(CMidiTrackEvent* event)
{
    // Of a tied chain only the first note has a row, so an end leads there and not to the note
    // that it directly closes.
    if (const auto* end = dynamic_cast<CMidiDurationEndEvent*>(event))
        return &AsNote(&end->GetStartEvent())->GetFirstTiedNote();
    // In the same way a note leads to the end of its whole chain, past the notes tied to it.
    return AsNote(event) != nullptr ? AsNote(event)->GetChainEndEvent() : nullptr;
}

} // namespace

void CMidiEventListBox::InitAppearance()
{
    QListWidget& list = *GetListWidget();
    QFont rowFont(QStringLiteral("Arial"));
    rowFont.setPixelSize(RowFontPixels);
    list.setFont(rowFont);
    InstallItemDelegate();
    QObject::connect(&list, &QListWidget::itemSelectionChanged, &connections, [this] { OnSelectionChanged(); });
    QObject::connect(list.verticalScrollBar(), &QScrollBar::valueChanged, &connections, [this] { OnScrolled(); });
    WatchUser();
}

void CMidiEventListBox::OnDestroy()
{
    // A plain reset, before the base class cleans up. CloseEditors would also hand the focus to
    // the list, which is pointless here.
    editors.reset();
    CListBox::OnDestroy();
}

// Rows

void CMidiEventListBox::Refill()
{
    // Without this, the signals from changing the items would reach OnSelectionChanged and
    // overwrite the model's selection with a half-filled list.
    const QScopedValueRollback<bool> changing(isChangingItself, true);
    const int caretRow = GetCaretItem();
    // Taken before the rows go. GetEvent gives null for an event that no longer exists, so the
    // pointer can still be looked up below.
    const CMidiTrackEvent* caretEvent = GetEvent(caretRow);
    rows.clear();
    if (const CMidiTrack* track = view.GetTrack()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            // A note that continues a tie gets no row: three tied notes make one row, that of the
            // first.
            const bool continuesTie = event->IsDependent() && event->GetKind() == status::NoteOn;
            if (!continuesTie && (kindFilter & kinds::OfStatus(event->GetKind())) != 0 &&
                IsEventShownInView(view, *event))
                rows.emplace_back(*event, this, static_cast<int>(rows.size()));
        }
    }
    SetRowCount(static_cast<int>(rows.size()));
    // The caret stays with its event. If that has no row now, the row number is kept as far as it
    // goes: caret row 9 with 6 rows left becomes 5, and an empty list gives -1.
    SetCaret(FindEventRow(caretEvent) >= 0 ? FindEventRow(caretEvent) : std::min(caretRow, ItemCount() - 1));
    SelectRowsFromModel();
    // The line above has closed the editors if their event is no longer selected. Those still open
    // but out of date are made anew, with the focus in the same column.
    if (editors && !editors->AreCurrent())
        BeginEdit(GetEditedEvent(), editors->FindFocus());
    PlaceEditors();
    // The items are blank and may be unchanged in number, so Qt can't tell that the texts differ.
    GetListWidget()->viewport()->update();
}

void CMidiEventListBox::DropRows()
{
    const QScopedValueRollback<bool> changing(isChangingItself, true);
    CloseEditors();
    rows.clear();
    Clear();
}

void CMidiEventListBox::SetRowCount(int count)
{
    QAbstractItemModel& items = *GetListWidget()->model();
    const int before = ItemCount();
    if (count != before)
        GetListWidget()->clearSelection(); // Qt would adjust it row by row.
    // Only the difference is added or removed at the end, as an item holds nothing of its event.
    // Going from 100 rows to 103 inserts 3 at row 100.
    if (count > before) {
        items.insertRows(before, count - before);
    }
    else if (count < before) {
        // The caret leaves a row that is about to vanish, or Qt would pick a new current row by
        // itself.
        if (GetCaretItem() >= count)
            SetCaret(-1);
        items.removeRows(count, before - count);
    }
}

/// Neither selects the row nor scrolls to it.
void CMidiEventListBox::SetCaret(int row)
{
    const QScopedValueRollback<bool> changing(isChangingItself, true);
    QListWidget& list = *GetListWidget();
    // With auto scroll on, the view would jump to the new current row. A row of -1 gives an
    // invalid index, which leaves the list without a caret.
    list.setAutoScroll(false);
    list.selectionModel()->setCurrentIndex(list.model()->index(row, 0), QItemSelectionModel::NoUpdate);
    list.setAutoScroll(true);
}

CMidiTrackEvent* CMidiEventListBox::GetEvent(int row) const
{
    return row >= 0 && row < static_cast<int>(rows.size()) ? rows[row].GetEvent() : nullptr;
}

int CMidiEventListBox::FindEventRow(const CMidiTrackEvent* event) const
{
    // Refill builds each Row with this list as the key, so the event finds its row without a
    // search, and the cast holds. A deque doesn't move its elements as it grows, so the rows stay
    // put until they are cleared.
    const auto* row = static_cast<const Row*>(event != nullptr ? event->GetViewRect(this) : nullptr);
    return row != nullptr ? row->index : -1;
}

CMidiTrackEvent* CMidiEventListBox::GetCurrentEvent() const
{
    // With editors open the caret isn't asked, even if the edited event has gone and the result is
    // null.
    return editors ? GetEditedEvent() : GetEvent(GetCaretItem());
}

// Painting

void CMidiEventListBox::MeasureItem(MeasureItemRecord& record)
{
    record.itemHeight = GetListWidget()->fontMetrics().lineSpacing() + RowPadding;
}

/// An event's last column takes the rest of the row.
QRect CMidiEventListBox::GetCellRect(const CMidiTrackEvent& event, int column, const QRect& rowRect) const
{
    const QWidget& canvas = *GetListWidget()->viewport();
    // The headers aren't in the viewport's coordinates, so their left edges are mapped through the
    // screen. Column 0 starts at the edge of the viewport, wherever its header is.
    const auto leftOf = [&](int number) {
        return number == 0 ? 0 : canvas.mapFromGlobal(view.GetColumnHeader(number).mapToGlobal({})).x();
    };
    // An event with 3 columns has its column 2 run to the right edge, even where a fourth header
    // stands above it.
    const int right = column + 1 < CountColumns(event) ? leftOf(column + 1) : canvas.width();
    return {leftOf(column), rowRect.top(), right - leftOf(column), rowRect.height()};
}

void CMidiEventListBox::DrawItem(DrawItemRecord& record)
{
    const CVexmora4Doc* document = view.GetMidiDocument();
    // While the document is busy its events are not touched, and the row is left unpainted.
    const CMidiTrackEvent* event = document != nullptr && !document->IsBusy() ? GetEvent(record.itemIndex) : nullptr;
    if (event == nullptr)
        return;
    QPainter& painter = *record.context->GetPainter();
    painter.setFont(GetListWidget()->font());
    const QFontMetrics metrics = painter.fontMetrics();
    const int inset = metrics.averageCharWidth();
    const bool isSelected = (record.state & DrawItemRecord::Selected) != 0;
    const QRect rowRect = GetListWidget()->visualItemRect(GetItem(record.itemIndex));

    for (int column = 0; column < CountColumns(*event); ++column) {
        const QRect cell = GetCellRect(*event, column, rowRect);
        const QRect room = cell.adjusted(inset, 0, -inset, 0);
        const QString text = DecodeMidiText(event->FormatParamValue(column, view.GetValueMode()));
        const bool isInner = column > 0 && column + 1 < CountColumns(*event);
        // Inner columns stand right if the text fits. A text of 52 pixels in a room of 40 stands
        // left, so its beginning stays readable, and the fill of the next cell covers what sticks
        // out.
        const bool standsRight = isInner && metrics.horizontalAdvance(text) < room.width();
        painter.fillRect(cell, QColorFromColorRef(isSelected ? SelectedCellColour : CellColour));
        painter.setPen(Qt::black);
        painter.drawText(room,
                         (standsRight ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter | Qt::TextSingleLine |
                             Qt::TextDontClip,
                         text);
        if (column > 0)
            painter.fillRect(cell.left(), cell.top(), 1, cell.height(), QColorFromColorRef(ColumnLineColour));
        painter.fillRect(cell.left(), cell.bottom(), cell.width(), 1, QColorFromColorRef(RowLineColour));
    }
}

// Selection

bool CMidiEventListBox::HasSelectedRows() const { return GetListWidget()->selectionModel()->hasSelection(); }

/// In one go, and as few ranges: row by row it would take Qt minutes for a long track.
void CMidiEventListBox::SelectRows(const std::vector<int>& ascending)
{
    const QScopedValueRollback<bool> changing(isChangingItself, true);
    QListWidget& list = *GetListWidget();
    QItemSelection ranges;
    // Each pass takes one run of adjacent rows: 2, 3, 4, 8 become the ranges 2 to 4 and 8 to 8.
    // This needs ascending rows without duplicates.
    for (size_t first = 0, last = 0; first < ascending.size(); first = ++last) {
        while (last + 1 < ascending.size() && ascending[last + 1] == ascending[last] + 1)
            ++last;
        ranges.select(list.model()->index(ascending[first], 0), list.model()->index(ascending[last], 0));
    }
    if (ranges == list.selectionModel()->selection())
        return;
    // Select only adds to what is there, so the old selection has to go first.
    list.clearSelection();
    list.selectionModel()->select(ranges, QItemSelectionModel::Select);
}

void CMidiEventListBox::SelectRowsFromModel()
{
    std::vector<int> selected;
    for (const Row& row : rows) {
        if (row.GetEvent() != nullptr && row.GetEvent()->IsSelected())
            selected.push_back(row.index);
    }
    SelectRows(selected);
    // The rows were gathered in order, as the binary search needs. An edited event that has gone
    // or has no row gives -1, which is never found, so its editors close too.
    if (!CanEdit() || !std::binary_search(selected.begin(), selected.end(), FindEventRow(GetEditedEvent())))
        CloseEditors();
}

void CMidiEventListBox::SelectModelFromRows()
{
    view.GetMidi()->DeselectAll(true);
    for (const int row : GetSelectedIndices()) {
        if (CMidiTrackEvent* event = GetEvent(row))
            event->Select();
        // The notes tied to this one have no rows of their own and have to follow it here.
        for (CMidiNote* tied = AsNote(GetEvent(row)); tied != nullptr; tied = tied->GetNextTiedNote())
            tied->Select();
    }
}

/// A note and its end are selected together. For the pair at the caret, the caret's row decides.
void CMidiEventListBox::SelectPartnerRows()
{
    std::vector<bool> isSelected(rows.size());
    const auto setPair = [&](int row, bool on) {
        // The partner may be filtered out and the caret may be missing. Both give -1 and are
        // skipped.
        for (const int one : {row, FindEventRow(FindNotePartner(GetEvent(row)))}) {
            if (one >= 0)
                isSelected[one] = on;
        }
    };
    for (const int row : GetSelectedIndices())
        setPair(row, true);
    // Must come last to overrule the loop. With a note in row 4 and its end in row 7, deselecting
    // row 7 leaves row 4 selected, and the loop sets both; the caret in row 7 then clears both.
    setPair(GetCaretItem(), IsItemSelected(GetCaretItem()));

    std::vector<int> selected;
    for (const Row& row : rows) {
        if (isSelected[row.index])
            selected.push_back(row.index);
    }
    SelectRows(selected);
}

void CMidiEventListBox::OnSelectionChanged()
{
    if (isChangingItself || view.GetTrack() == nullptr)
        return;
    // Determined before SelectPartnerRows, which can add a second row to a single one.
    const bool isAlone = GetSelectedIndex() >= 0 && GetSelectedIndex() == GetCaretItem();
    if ((kindFilter & kinds::NotesOn) != 0 && (kindFilter & kinds::NotesOff) != 0)
        SelectPartnerRows();
    // Has to precede applying, because a refill takes the selection of the rows from the model.
    SelectModelFromRows();

    // Applying may refill the rows. The caret stays with its event.
    if (editors && !(isAlone && GetEditedEvent() == GetEvent(GetCaretItem())))
        OnApplyEdit();
    // Editors that already belong to this event are left open, with what was typed in them.
    if (isAlone && !editors)
        BeginEdit(GetEvent(GetCaretItem()));
    view.OnListSelectionChanged();
}

void CMidiEventListBox::SelectAllRows()
{
    OnApplyEdit();
    // Not guarded by isChangingItself, so that OnSelectionChanged passes the selection on to the
    // model.
    GetListWidget()->selectAll();
}

void CMidiEventListBox::PrepareForCommand()
{
    // Comes first, as it can change the rows and their selection.
    OnApplyEdit();
    if (!HasSelectedRows())
        return;
    SelectModelFromRows();
    CMidiTrackEvent& firstTempo = view.GetMidi()->GetTempoEvent();
    // A pinned first tempo is kept out of the command. Only the model deselects it; its row stays
    // as it is.
    if (firstTempo.IsPinned())
        firstTempo.Deselect();
}

// Scrolling

void CMidiEventListBox::ScrollToTime(int32_t time)
{
    // Keeps OnScrolled from sending the time back to the other views.
    const QScopedValueRollback<bool> changing(isChangingItself, true);
    // A binary search, so the rows must be in order of time. With rows at 0, 480 and 960, a time
    // of 500 finds the third. A time below -1 passes over every row and leads to the last one.
    const auto first = std::partition_point(rows.begin(), rows.end(), [&](const Row& row) {
        return time < -1 || row.GetEvent() == nullptr || row.GetEvent()->GetAbsoluteTime(view.GetValueMode()) < time;
    });
    EnsureVisible(first != rows.end() ? first->index : ItemCount() - 1);
}

void CMidiEventListBox::OnScrolled()
{
    // The editors must follow their row even when the list scrolls itself; only telling the other
    // views is left out then.
    PlaceEditors();
    if (const CMidiTrackEvent* top = isChangingItself ? nullptr : GetEvent(GetTopRow()))
        view.SynchronizeViews(top->GetAbsoluteTime(view.GetValueMode()));
}

} // namespace vx
