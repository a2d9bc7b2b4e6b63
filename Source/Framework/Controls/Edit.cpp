/*
 * Creates a QLineEdit and drives its selection and undo history with its signals blocked; without
 * a widget these calls do nothing.
 */
#include "Framework/Controls/Edit.h"

#include "Framework/Controls/Static.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QLineEdit>

namespace vx {

CEdit::CEdit() { typeTag = tag::Edit; }

bool CEdit::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create("", style, rect, parentWindow, id);
}

bool CEdit::CreateQtWidget(QWidget* parentWidget, CreateRecord& record)
{
    auto* edit = new QLineEdit(record.title.ToQString(), parentWidget);
    // The style settles only the horizontal place, so the vertical one is added here.
    edit->setAlignment(TextAlignmentOfStyle(record.style) | Qt::AlignVCenter);
    controlWidget = edit;
    return true;
}

QLineEdit* CEdit::GetLineEdit() const { return qobject_cast<QLineEdit*>(widget); }

void CEdit::SetSelection(int start, int end)
{
    QLineEdit* edit = GetLineEdit();
    if (edit == nullptr)
        return;
    const WidgetSignalBlocker silent{edit};
    // A start of -1 is tested first, so it deselects whatever the end is. Qt wants a length rather
    // than an end: 2 to 5 selects three characters.
    if (start == -1)
        edit->deselect();
    else if (start == 0 && end == -1)
        edit->selectAll();
    else
        edit->setSelection(start, end - start);
}

void CEdit::Undo()
{
    if (QLineEdit* edit = GetLineEdit()) {
        const WidgetSignalBlocker silent{edit};
        edit->undo();
    }
}

void CEdit::ClearUndo()
{
    QLineEdit* edit = GetLineEdit();
    if (edit == nullptr)
        return;
    const WidgetSignalBlocker silent{edit};
    const int cursor = edit->cursorPosition();
    edit->setText(edit->text()); // forgets earlier texts
    // setText has moved the cursor to the end, so it is put back.
    edit->setCursorPosition(cursor);
}

} // namespace vx
