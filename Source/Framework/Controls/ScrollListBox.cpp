#include "Framework/Controls/ScrollListBox.h"

#include "Framework/GDI/DC.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QListWidget>
#include <QPainter>

namespace vx {

namespace {

constexpr int DisabledRole = Qt::UserRole + 1;
constexpr int FieldMargin = 5; // pixels before a text

} // namespace

void CScrollListBox::OnWidgetAttached()
{
    CListBox::OnWidgetAttached();
    InstallItemDelegate();
}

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
    const bool isOn = (listStyle & EitherEnables) != 0 ? rowIsOn || columnIsOn : rowIsOn && columnIsOn;
    if (!isOn || !IsEnabled())
        return widget->palette().color(QPalette::Disabled, QPalette::Text);
    const bool standsOut = isSelected && (listStyle & KeepTextColor) == 0;
    return widget->palette().color(QPalette::Active, standsOut ? QPalette::HighlightedText : QPalette::Text);
}

void CScrollListBox::DrawItem(DrawItemRecord& record)
{
    QPainter& painter = *record.context->GetPainter();
    if (!excludedRect.IsEmpty())
        painter.setClipRegion(QRegion(record.itemRect.ToQRect()) - excludedRect.ToQRect(), Qt::IntersectClip);
    const bool isSelected = IsEnabled() && (record.state & DrawItemRecord::Selected) != 0 &&
                            (GetItemEnabled(record.itemIndex) || (listStyle & NoDisabledHighlight) == 0);
    const QPalette& palette = widget->palette();
    painter.fillRect(record.itemRect.ToQRect(), palette.brush(isSelected ? QPalette::Highlight : QPalette::Base));

    const QStringList fields = GetItem(record.itemIndex)->text().split(QLatin1Char('\t'));
    const std::vector<int>& stops = GetColumnStops();
    const int columns = std::min(fields.size(), static_cast<int>(stops.size()) + 1);
    int left = record.itemRect.left;
    for (int column = 0; column < columns; ++column) {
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
