#include "UI/ScoreView/DrumPatternBanner.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"

#include <QBoxLayout>
#include <QCoreApplication>
#include <QPushButton>

namespace vx {

namespace {

void BindButtonToCommand(QAbstractButton& button, CommandId command)
{
    QAction& action = GetAcceleratorManager().FindOrAddAction(command);
    const auto follow = [&button, &action] { button.setEnabled(action.isEnabled()); };
    QObject::connect(&button, &QAbstractButton::clicked, &action, &QAction::trigger);
    QObject::connect(&action, &QAction::changed, &button, follow);
    follow();
}

class CDrumPatternBanner : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(CDrumPatternBanner)

public:
    CDrumPatternBanner()
    {
        setObjectName(QStringLiteral("CDrumPatternBanner"));
        setAutoFillBackground(true);
        setAttribute(Qt::WA_NoMousePropagation); // a click beside the buttons is not meant for the score under them
        setCursor(Qt::ArrowCursor);
        row->addStretch();
        BindButtonToCommand(AddButton("btnOpenMap", tr("Open Map")), commands::PercussionMap);
        BindButtonToCommand(AddButton("btnSavePattern", tr("Save Pattern")), commands::CreateDrumTrack);
        connect(&AddButton("btnCancel", tr("Cancel")), &QAbstractButton::clicked, this, &QWidget::hide);
    }

private:
    QPushButton& AddButton(const char* name, const QString& text)
    {
        auto* button = new QPushButton(text);
        button->setObjectName(QLatin1String(name));
        button->setFocusPolicy(Qt::NoFocus);
        row->addWidget(button);
        row->addStretch();
        return *button;
    }

    QHBoxLayout* row = new QHBoxLayout(this);
};

} // namespace

void ShowDrumPatternBanner(QWidget& viewport)
{
    auto* layout = new QVBoxLayout(&viewport);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(new CDrumPatternBanner);
    layout->addStretch(1);
}

} // namespace vx
