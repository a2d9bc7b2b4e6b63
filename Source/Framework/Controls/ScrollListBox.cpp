/*
 * Paints each row as tab-separated fields between column stops and keeps the parent window
 * informed of what may move the rows. OnWidgetAttached sets up both: the delegate that leads to
 * DrawItem, and the routes by which keys, presses, selection changes and scroll bar actions
 * arrive. Notices of scrolling are posted as tasks, so they reach the parent after Qt has dealt
 * with the cause. Whether a row is disabled is stored in its item; disabled columns, style and gap
 * belong to the whole list.
 */
#include "Framework/Controls/ScrollListBox.h"

#include "Framework/Controls/ScrollBar.h"
#include "Framework/Controls/ScrollInfo.h"
#include "Framework/GDI/DC.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Messages.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QListWidget>
#include <QPainter>
#include <QScrollBar>

namespace vx {

namespace {

// Next to Qt::UserRole, so that the mark does not overwrite data stored under that role.
constexpr int DisabledRole = Qt::UserRole + 1;
constexpr int FieldMargin = 5; // pixels before a text
constexpr int DialogsScrollBar = 1168;

uint32_t ScrollCodeOfKey(uint32_t virtualKey)
{
    constexpr std::pair<Qt::Key, uint32_t> Codes[] = {
        {Qt::Key_PageUp, scroll::PageUp}, {Qt::Key_PageDown, scroll::PageDown}, {Qt::Key_End, scroll::Bottom},
        {Qt::Key_Home, scroll::Top},      {Qt::Key_Down, scroll::LineDown},
    };
    for (const auto& [key, code] : Codes)
        if (QtKeyToVirtualKey(key) == virtualKey)
            return code;
    // The Up key and every key not in the table end here, so the parent is told of those as well.
    return scroll::LineUp;
}

// The low word comes first: (12, 34) gives 0x0022000C. Each value is cut to 16 bits, so -1 becomes
// 0xFFFF.
uint32_t PackWords(int low, int high) { return uint32_t(uint16_t(low)) | uint32_t(uint16_t(high)) << 16; }

} // namespace

void CScrollListBox::OnWidgetAttached()
{
    CListBox::OnWidgetAttached();
    InstallItemDelegate();
    QListWidget* list = GetListWidget();
    if (list == nullptr)
        return;
    RouteQtEvents({QEvent::KeyPress});
    // Presses on the rows go to the viewport, not to the list widget itself.
    RouteQtEvents({QEvent::MouseButtonPress}, list->viewport());
    // The connections below last as long as Qt's widgets, which may be longer than this object;
    // hence the pointer that is tested before use.
    const auto tell = [self = WndPointer(this)](uint32_t code, int position) {
        if (self)
            static_cast<CScrollListBox*>(self.Get())->TellParentOfScrolling(code, position);
    };
    // A new selection has no scroll code of its own. LineUp at 0 only tells the parent that rows
    // may have moved.
    QObject::connect(list, &QListWidget::itemSelectionChanged, [=] { tell(scroll::LineUp, 0); });
    const QScrollBar* bar = list->verticalScrollBar();
    QObject::connect(bar, &QScrollBar::actionTriggered,
                     [=](int action) { tell(scroll::FromSliderAction(action), bar->sliderPosition()); });
}

// What the dialog hears

CScrollBar* CScrollListBox::GetScrollBarControl(int bar)
{
    return bar == 1 && parent ? DynamicDowncast<CScrollBar>(parent->GetDialogItem(DialogsScrollBar)) : nullptr;
}

void CScrollListBox::OnKeyDown(uint32_t virtualKey, uint32_t, uint32_t)
{
    // The list handles the key first, so that its new state is there when the parent hears of it.
    DefaultHandler();
    TellParentOfScrolling(ScrollCodeOfKey(virtualKey));
}

void CScrollListBox::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    DefaultHandler();
    if (!parent)
        return;
    // The point counts from the viewport's corner. It goes by way of the screen because the parent
    // has another origin.
    const QPoint onScreen = GetListWidget()->viewport()->mapToGlobal(point.ToQPoint());
    const CPoint inParent = parent->MapPointFromScreen(CPoint::FromQPoint(onScreen));
    parent->PostMessage(msg::LeftButtonDown, flags, PackWords(inParent.x, inParent.y));
}

void CScrollListBox::TellParentOfScrolling(uint32_t code, int position)
{
    // Later, when Qt has moved the rows. The list may have gone by then.
    PostTask([self = WndPointer(this), w = PackWords(int(code), position)] {
        // The parent is looked up when the task runs, not when it was posted. The message carries
        // the code in its low word and the position in its high word: ThumbTrack at 3 is
        // 0x00030005.
        if (CWnd* dialog = self ? self->GetParentWnd() : nullptr)
            dialog->HandleMessage(msg::VerticalScroll, w, reinterpret_cast<intptr_t>(self->GetWidget()));
    });
}

// Its looks and its rows

void CScrollListBox::SetListStyle(uint32_t style)
{
    listStyle = style;
    UpdateWhole();
}

void CScrollListBox::SetBackgroundColorIndex(int systemColor)
{
    const QListWidget* list = GetListWidget();
    if (list == nullptr)
        return;
    // Only the viewport's palette changes. DrawItem takes its brushes from the list's own palette,
    // so the rows keep their background.
    QPalette palette = list->viewport()->palette();
    palette.setColor(QPalette::Base, QColorFromColorRef(GetSystemColor(systemColor)));
    list->viewport()->setPalette(palette);
}

int CScrollListBox::SetColumnGap(int pixels)
{
    if (pixels < 0)
        return -1;
    UpdateWhole();
    return std::exchange(columnGap, pixels);
}

bool CScrollListBox::SetItemText(int row, const char* text)
{
    QListWidgetItem* item = GetItem(row);
    if (item == nullptr)
        return false;
    // setText would otherwise make the list report a changed item.
    const WidgetSignalBlocker silent{widget};
    item->setText(QString::fromUtf8(text));
    return true;
}

bool CScrollListBox::SetItemEnabled(int row, bool enable)
{
    QListWidgetItem* item = GetItem(row);
    if (item == nullptr)
        return false;
    const WidgetSignalBlocker silent{widget};
    // Stored as "disabled" because a row without this data reads as false, and so counts as
    // enabled.
    item->setData(DisabledRole, !enable);
    return true;
}

bool CScrollListBox::GetItemEnabled(int row) const
{
    const QListWidgetItem* item = GetItem(row);
    return item != nullptr && !item->data(DisabledRole).toBool();
}

void CScrollListBox::SetColumnEnabled(int column, bool enable)
{
    if (enable)
        disabledColumns.erase(column);
    else
        disabledColumns.insert(column);
    UpdateWhole();
}

QColor CScrollListBox::GetTextColor(int row, int column, bool isSelected) const
{
    const bool rowIsOn = GetItemEnabled(row);
    const bool columnIsOn = disabledColumns.count(column) == 0;
    // With a disabled row and an enabled column, the field is grey by default but normal under
    // EitherEnables. A disabled list greys all fields, whatever the style.
    const bool isOn = (listStyle & EitherEnables) != 0 ? rowIsOn || columnIsOn : rowIsOn && columnIsOn;
    if (!isOn || !IsEnabled())
        return widget->palette().color(QPalette::Disabled, QPalette::Text);
    const bool standsOut = isSelected && (listStyle & KeepTextColor) == 0;
    return widget->palette().color(QPalette::Active, standsOut ? QPalette::HighlightedText : QPalette::Text);
}

void CScrollListBox::DrawItem(DrawItemRecord& record)
{
    QPainter& painter = *record.context->GetPainter();
    // Set before the background is filled, so that this too spares the excluded part. Intersecting
    // keeps any clip the painter already has.
    if (!excludedRect.IsEmpty())
        painter.setClipRegion(QRegion(record.itemRect.ToQRect()) - excludedRect.ToQRect(), Qt::IntersectClip);
    const bool isSelected = IsEnabled() && (record.state & DrawItemRecord::Selected) != 0 &&
                            (GetItemEnabled(record.itemIndex) || (listStyle & NoDisabledHighlight) == 0);
    const QPalette& palette = widget->palette();
    painter.fillRect(record.itemRect.ToQRect(), palette.brush(isSelected ? QPalette::Highlight : QPalette::Base));

    const QStringList fields = GetItem(record.itemIndex)->text().split(QLatin1Char('\t'));
    const std::vector<int>& stops = GetColumnStops();
    // The last column needs no stop, as it runs to the row's right edge. Two stops make three
    // columns; a fourth field is not painted, and missing fields leave their columns blank.
    const int columns = std::min(fields.size(), static_cast<int>(stops.size()) + 1);
    int left = record.itemRect.left;
    for (int column = 0; column < columns; ++column) {
        // Stops are positions, not widths. With stops 100 and 180, a gap of 4 and a row that
        // starts at 0, the first text starts at 5 and is 91 wide, the second starts at 105 and is
        // 71 wide.
        const int right = column < static_cast<int>(stops.size()) ? stops[column] : record.itemRect.right;
        const QRect place(left + FieldMargin, record.itemRect.top, right - left - FieldMargin - columnGap,
                          record.itemRect.Height());
        QString text = fields[column];
        if ((listStyle & Shorten) != 0)
            text = painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width());
        painter.setPen(GetTextColor(record.itemIndex, column, isSelected));
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, text);
        left = right;
    }
}

} // namespace vx
