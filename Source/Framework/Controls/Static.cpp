/*
 * Shows a text in a QLabel, whose alignment and frame come from the low four bits of the style.
 */
#include "Framework/Controls/Static.h"

#include "Framework/WinApi/ControlID.h"

#include <QLabel>

namespace vx {

CStatic::CStatic() { typeTag = tag::Static; }

bool CStatic::CreateControl(const char* text, uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create(text, style, rect, parentWindow, id);
}

bool CStatic::CreateQtWidget(QWidget* parentWidget, CreateRecord& record)
{
    auto* label = new QLabel(record.title.ToQString(), parentWidget);
    label->setAlignment(TextAlignmentOfStyle(record.style) | Qt::AlignVCenter);
    // BlackFrame is a value of the same four bits as the alignments, not a flag to combine with
    // them, so a framed label is aligned left by the default case.
    if ((record.style & 0xF) == BlackFrame)
        label->setFrameStyle(QFrame::Box | QFrame::Plain);
    controlWidget = label;
    return true;
}

QLabel* CStatic::GetLabel() const { return qobject_cast<QLabel*>(widget); }

Qt::Alignment TextAlignmentOfStyle(uint32_t style)
{
    // Higher bits do not count: 0x12 gives 2, which is Right.
    switch (style & 0xF) {
    case CStatic::Center:
        return Qt::AlignHCenter;
    case CStatic::Right:
        return Qt::AlignRight;
    default:
        return Qt::AlignLeft;
    }
}

} // namespace vx
