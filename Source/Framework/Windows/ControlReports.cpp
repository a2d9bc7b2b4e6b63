/*
 * Turns Qt signals and focus events of a control into the command and scroll messages that dialogs
 * and views handle. ReportUserActions gives the control one reporter as a child object, which
 * connects to the signals that suit the widget's class and watches its focus. When one fires, the
 * reporter looks for the nearest window around the control and calls it directly, so the handler
 * has finished before the signal returns. Handlers may delete the control, and the reporter with
 * it.
 */
#include "Framework/Windows/ControlReports.h"

#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/Threads/Guard.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Wnd.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFocusEvent>
#include <QLineEdit>
#include <QListWidget>

namespace vx {

namespace {

constexpr char ReporterName[] = "ControlReporter";

/// Turns the signals of one control into messages. Belongs to the control.
class ControlReporter : public QObject
{
public:
    explicit ControlReporter(QWidget& control);

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    template <class Widget, class Signal>
    void ReportAs(uint16_t code, const Widget* sender, Signal signal)
    {
        // With the reporter as context, Qt drops the connection when the reporter dies, even if
        // the sender lives on.
        connect(sender, signal, this, [this, code] { Report(code); });
    }
    template <class Widget, class Signal>
    void ReportAsTextChange(const Widget* sender, Signal signal)
    {
        // Qt calls slots in the order they were connected, so TextUpdated reaches the window
        // before TextChanged.
        ReportAs(report::TextUpdated, sender, signal);
        ReportAs(report::TextChanged, sender, signal);
    }

    CWnd* FindWindow() const;
    void Report(uint16_t code);
    void ReportScroll(QAbstractSlider& slider, uint32_t code);

    QWidget& control;
};

ControlReporter::ControlReporter(QWidget& control) : QObject(&control), control(control)
{
    setObjectName(QLatin1String(ReporterName));
    // The text field of a spin box is never seen: the user works with the spin box itself
    auto* const owner = qobject_cast<VXQtSpinBox*>(control.parentWidget());
    // Only signals and focus come from the spin box; the id and the sender in the messages remain
    // those of the text field.
    QWidget* const source = owner != nullptr ? owner : &control;
    source->installEventFilter(this);

    if (const auto* button = qobject_cast<QAbstractButton*>(source))
        ReportAs(report::Clicked, button, &QAbstractButton::clicked);
    else if (const auto* edit = qobject_cast<QLineEdit*>(source))
        ReportAsTextChange(edit, &QLineEdit::textEdited);
    else if (const auto* spinBox = qobject_cast<QSpinBox*>(source))
        ReportAsTextChange(spinBox, &QSpinBox::textChanged);
    else if (const auto* doubleSpinBox = qobject_cast<QDoubleSpinBox*>(source))
        ReportAsTextChange(doubleSpinBox, &QDoubleSpinBox::textChanged);
    else if (const auto* list = qobject_cast<QListWidget*>(source)) {
        ReportAs(report::SelectionChanged, list, &QListWidget::itemSelectionChanged);
        ReportAs(report::DoubleClicked, list, &QListWidget::itemDoubleClicked);
    }
    else if (const auto* comboBox = qobject_cast<QComboBox*>(source)) {
        // activated fires only for the user's choice, so setting the index in code reports
        // nothing.
        ReportAs(report::SelectionChanged, comboBox, QOverload<int>::of(&QComboBox::activated));
        // Asked once: a box that becomes editable later does not report its text.
        if (comboBox->isEditable())
            ReportAs(report::ComboTextChanged, comboBox->lineEdit(), &QLineEdit::textEdited);
    }
    else if (auto* slider = qobject_cast<QAbstractSlider*>(source)) {
        connect(slider, &QAbstractSlider::actionTriggered, this,
                [this, slider](int action) { ReportScroll(*slider, scroll::FromSliderAction(action)); });
        connect(slider, &QAbstractSlider::sliderReleased, this,
                [this, slider] { ReportScroll(*slider, scroll::ThumbPosition); });
    }
}

bool ControlReporter::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::FocusIn && event->type() != QEvent::FocusOut)
        return false;
    // A control that opens its list or menu keeps the focus, as the user sees it
    if (static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason)
        return false;
    // The handler may delete the control and this filter. True then keeps Qt from passing the
    // event to a dead widget; otherwise the control still gets its focus event.
    const QPointer<QObject> alive(this);
    Report(event->type() == QEvent::FocusIn ? report::GotFocus : report::LostFocus);
    return !alive;
}

/// Looks past group boxes and other controls that hold controls.
CWnd* ControlReporter::FindWindow() const
{
    // Starts at the parent and ends after the top-level window, so parentWidget() is never null
    // inside the loop. A control that is itself top-level finds no window.
    for (const QWidget* around = &control; !around->isWindow();) {
        around = around->parentWidget();
        if (CWnd* window = CWnd::FromWidget(around); window != nullptr && IsWindowWidget(around))
            return window;
    }
    return nullptr;
}

void ControlReporter::Report(uint16_t code)
{
    const auto id = ReadControlId(&control);
    // The code goes into the high 16 bits, the id into the low 16: code 2 and id 1001 give
    // 0x000203E9. Ids beyond 16 bits are cut, so 70000 would arrive as 4464.
    if (CWnd* window = FindWindow(); window != nullptr && id)
        RunGuarded([&] { window->OnCommand(uintptr_t(code) << 16 | uint16_t(id->id), &control); });
}

void ControlReporter::ReportScroll(QAbstractSlider& slider, uint32_t code)
{
    CWnd* window = FindWindow();
    if (window == nullptr || window->IsView()) // a view would scroll itself
        return;
    // Handlers that read the slider's value would otherwise see the old one.
    slider.setValue(slider.sliderPosition()); // Qt does that only after its signal
    const uint32_t message = slider.orientation() == Qt::Horizontal ? msg::HorizontalScroll : msg::VerticalScroll;
    // The position travels as 16 bits: -5 is sent as 0xFFFB and read back with its sign. Outside
    // -32768 to 32767 it wraps, and only the slider itself tells the true value.
    const uintptr_t w = uintptr_t(uint16_t(slider.value())) << 16 | code;
    RunGuarded([&] { window->HandleMessage(message, w, reinterpret_cast<intptr_t>(&slider)); });
}

} // namespace

void ReportUserActions(QWidget& control)
{
    // Only direct children count, or a control that holds other controls would be taken as
    // reporting because one of them is.
    if (control.findChild<QObject*>(QLatin1String(ReporterName), Qt::FindDirectChildrenOnly) == nullptr)
        new ControlReporter(control);
}

} // namespace vx
