#include "Framework/ShellServices.h"

#include <QLineEdit>
#include <QToolButton>

namespace vx {

ShellServices& Shell()
{
    static ShellServices services;
    return services;
}

QToolButton* ShellServices::PlainToolButton(QSize size, uint32_t, QWidget* parent)
{
    auto* button = new QToolButton(parent);
    button->setFixedSize(size);
    return button;
}

ShellServices::ToolSearchBox ShellServices::PlainSearchBox(QWidget* parent)
{
    auto* edit = new QLineEdit(parent);
    return {edit, edit};
}

} // namespace vx
