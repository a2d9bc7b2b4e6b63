#include "Framework/Controls/ScrollListBox.h"

#include "Framework/GDI/DC.h"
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

bool CScrollListBox::IsItemEnabled(int row) const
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

void CScrollListBox::DrawItem(DrawItemRecord& record)
{
    QPainter& painter = *record.context->GetPainter();
    const bool isEnabled = IsEnabled() && IsItemEnabled(record.itemIndex);
    const bool isSelected = isEnabled && (record.state & DrawItemRecord::Selected) != 0;
    const QPalette& palette = widget->palette();
    painter.fillRect(record.itemRect.ToQRect(), palette.brush(isSelected ? QPalette::Highlight : QPalette::Base));

    const QStringList fields = GetItem(record.itemIndex)->text().split(QLatin1Char('\t'));
    const std::vector<int>& stops = GetColumnStops();
    const int columns = std::min(fields.size(), static_cast<int>(stops.size()) + 1);
    int left = record.itemRect.left;
    for (int column = 0; column < columns; ++column) {
        const int right = column < static_cast<int>(stops.size()) ? stops[column] : record.itemRect.right;
        const QRect place(left + FieldMargin, record.itemRect.top, right - left - FieldMargin,
                          record.itemRect.Height());
        const bool isFieldEnabled = isEnabled && disabledColumns.count(column) == 0;
        painter.setPen(palette.color(isFieldEnabled ? QPalette::Active : QPalette::Disabled,
                                     isSelected ? QPalette::HighlightedText : QPalette::Text));
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(fields[column], Qt::ElideRight, place.width()));
        left = right;
    }
}

} // namespace vx
