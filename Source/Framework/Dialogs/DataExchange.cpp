/*
 * Moves values between a dialog's controls and its members, in the direction that the context's
 * save flag gives. Each exchange looks up its control by id, through Find for a Qt class or
 * FindText for a control with text, and both note the id in lastControl. The checks at the end
 * rely on that note, so they must directly follow the exchange of their value. A refused value
 * shows a message and then goes through Fail, which puts the focus back and throws, so the lines
 * after it do not run.
 */
#include "Framework/Dialogs/DataExchange.h"

#include "Framework/Controls/Button.h"
#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/SpinButtonCtrl.h"
#include "Framework/Controls/VXQtRadioButtonG.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/NumberText.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/WidgetSignalBlocker.h"
#include "Resources/ResourceTables.h"

#include <QAbstractSlider>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>

#include <limits>

namespace vx {

namespace {

constexpr TextId EnterInteger = 61712;
constexpr TextId EnterReal = 61713;
constexpr TextId EnterIntegerBetween = 61714;
constexpr TextId EnterShorterText = 61716;
constexpr TextId EnterUnsigned = 61719;

/// The control as the Qt class given; null when it is of another one.
template <class Widget>
Widget* Find(DataExchangeContext& exchange, int id)
{
    // Noted before the lookup, so that a failed check names this control and not the one before
    // it.
    exchange.lastControl = id;
    QWidget* control = FindDialogControl(exchange.dialog.GetWidget(), id);
    if (control == nullptr)
        VX_LOG(Warning) << "A dialog has no control " << id;
    return qobject_cast<Widget*>(control);
}

/// The control if it has a text of its own; else null.
CWnd* FindText(DataExchangeContext& exchange, int id)
{
    exchange.lastControl = id;
    CWnd* control = exchange.dialog.GetDialogItem(id);
    const uint32_t kind = control != nullptr ? control->GetTypeTag() : 0;
    const bool isInput = kind == tag::Edit || kind == tag::Static;
    const bool isCaption = kind == tag::GroupBox || kind == tag::PushButton;
    // Captions of groups and push buttons are written but not read back: on saving the result is
    // null, and the member keeps its value.
    return isInput || (isCaption && !exchange.save) ? control : nullptr;
}

[[noreturn]] void Refuse(const DataExchangeContext& exchange, const CString& message, uint32_t icon = 0)
{
    // The message comes first, because Fail does not return.
    MessageBoxText(message, icon);
    exchange.Fail();
}

/// A whole number of the type; empty text and a lone minus sign are 0.
template <class Integer>
bool ParseInteger(const CString& text, Integer& value)
{
    const QString digits = text.ToQString();
    bool isNumber = digits.isEmpty() || digits == QLatin1String("-");
    const qlonglong number = isNumber ? 0 : digits.toLongLong(&isNumber);
    // toLongLong would take "+5" and " 5"; both are refused here.
    const bool isPlain = !digits.startsWith(QLatin1Char('+')) && digits.trimmed() == digits;
    // Parsing in 64 bits lets the limits be tested before the cast: for uint32_t, "-1" and
    // "4294967296" are refused instead of wrapping. On failure the value is left alone.
    if (!isNumber || !isPlain || number < std::numeric_limits<Integer>::min() ||
        number > std::numeric_limits<Integer>::max())
        return false;
    value = static_cast<Integer>(number);
    return true;
}

template <class Integer>
void ExchangeInteger(DataExchangeContext& exchange, int id, Integer& value, TextId refusal)
{
    // A spin box holds a number already, so parsing and refusal concern only controls with text.
    if (auto* spinBox = Find<QSpinBox>(exchange, id)) {
        if (exchange.save)
            value = spinBox->value();
        else
            SetValueSilently(*spinBox, value);
    }
    else if (CWnd* control = FindText(exchange, id)) {
        if (!exchange.save)
            control->SetText(std::to_string(value).c_str());
        else if (!ParseInteger(control->GetText(), value))
            Refuse(exchange, StringTableText(refusal));
    }
}

CString ShownReal(double value) { return DecimalText(value, 2); }

bool ParseReal(const CString& text, double& value)
{
    CString number = text;
    number.ReplaceChar(',', '.');
    const bool isEmpty = number.IsEmpty() || number == "-";
    const bool isPlain = number.LeadingRunIn("-0123456789.") == number;
    bool isNumber = isEmpty;
    const double parsed = isEmpty ? 0 : number.ToQString().toDouble(&isNumber);
    if (isNumber && isPlain)
        value = parsed;
    return isNumber && isPlain;
}

} // namespace

void DataExchangeContext::Fail() const
{
    // Focus moves only when saving, and only if a control has been exchanged. Members that were
    // saved earlier in this run keep their new values.
    if (save && lastControl != 0)
        SetFocusWindow(FindDialogControl(dialog.GetWidget(), lastControl));
    ThrowUserException();
}

// Texts and numbers

void DataExchangeText(DataExchangeContext& exchange, int id, CString& value)
{
    if (CWnd* control = FindText(exchange, id)) {
        if (exchange.save)
            value = control->GetText();
        else
            control->SetText(value);
    }
}

void DataExchangeInt(DataExchangeContext& exchange, int id, int32_t& value)
{
    ExchangeInteger(exchange, id, value, EnterInteger);
}

void DataExchangeUInt(DataExchangeContext& exchange, int id, uint32_t& value)
{
    ExchangeInteger(exchange, id, value, EnterUnsigned);
}

void DataExchangeDouble(DataExchangeContext& exchange, int id, double& value)
{
    if (auto* spinBox = Find<QDoubleSpinBox>(exchange, id)) {
        const WidgetSignalBlocker silent{spinBox};
        if (exchange.save)
            value = spinBox->value();
        else
            spinBox->setValue(value);
    }
    else if (CWnd* control = FindText(exchange, id)) {
        // On saving, value still holds what was shown. A member of 1.23456 appears as "1.23"; if
        // the edit still says "1.23", nothing is parsed and the member stays 1.23456.
        const CString shown = ShownReal(value);
        if (!exchange.save)
            control->SetText(shown);
        else if (control->GetText() != shown && !ParseReal(control->GetText(), value))
            Refuse(exchange, StringTableText(EnterReal));
    }
}

// Buttons

void DataExchangeCheck(DataExchangeContext& exchange, int id, bool& checked)
{
    // Goes through the overload with three states, so a partially checked box counts as true.
    int32_t state = checked;
    DataExchangeCheck(exchange, id, state);
    checked = state != 0;
}

void DataExchangeCheck(DataExchangeContext& exchange, int id, int32_t& state)
{
    auto* button = Find<QAbstractButton>(exchange, id);
    if (button == nullptr)
        return;
    auto* checkBox = qobject_cast<QCheckBox*>(button);
    if (exchange.save) {
        const bool isPartial = checkBox != nullptr && checkBox->checkState() == Qt::PartiallyChecked;
        // 0 is unchecked, 1 checked and 2 partial; a button that is no check box yields only 0 or
        // 1.
        state = isPartial ? 2 : button->isChecked();
        return;
    }
    // Values outside the three states show as unchecked.
    if (state < 0 || state > 2)
        state = 0;
    if (checkBox != nullptr && state == 2) {
        const WidgetSignalBlocker silent{checkBox};
        checkBox->setCheckState(Qt::PartiallyChecked);
    }
    else
        SetCheckedSilently(*button, state != 0);
}

void DataExchangeRadio(DataExchangeContext& exchange, int id, int32_t& index)
{
    auto* button = Find<QRadioButton>(exchange, id);
    if (button == nullptr)
        return;
    auto* group = qobject_cast<VXQtRadioButtonG*>(button);
    // A plain radio button knows only itself, so it gives 1 or 0, and below it is checked for an
    // index above 0.
    if (exchange.save)
        index = group != nullptr ? group->GetCheckedIndex() : button->isChecked();
    else if (group != nullptr)
        group->SetCheckedIndex(index);
    else
        SetCheckedSilently(*button, index > 0);
}

// Lists and sliders

void DataExchangeComboIndex(DataExchangeContext& exchange, int id, int32_t& index)
{
    // Called for its side effects: it notes the control and logs a missing one. The work is done
    // through the CComboBox.
    Find<QComboBox>(exchange, id);
    auto* box = DynamicDowncast<CComboBox>(exchange.dialog.GetDialogItem(id));
    if (box == nullptr)
        return;
    if (exchange.save)
        index = box->GetCurrentIndex();
    else
        box->SetCurrentIndex(index);
}

void DataExchangeComboText(DataExchangeContext& exchange, int id, CString& text)
{
    auto* box = Find<QComboBox>(exchange, id);
    if (box == nullptr)
        return;
    if (exchange.save) {
        text = box->currentText();
        return;
    }
    // An editable box passes the text to its line edit, which has signals of its own, so both are
    // silenced. lineEdit() is null for a box that is not editable.
    const WidgetSignalBlocker silent{box, box->lineEdit()};
    box->setCurrentText(text.ToQString());
}

void DataExchangeSlider(DataExchangeContext& exchange, int id, int32_t& position)
{
    auto* slider = Find<QAbstractSlider>(exchange, id);
    if (slider == nullptr)
        return;
    // QAbstractSlider clamps to its range, so the range has to be set before the position is.
    const WidgetSignalBlocker silent{slider};
    if (exchange.save)
        position = slider->value();
    else
        slider->setValue(position);
}

void DataExchangeBindControl(DataExchangeContext& exchange, int id, CWnd& control)
{
    const QWidget* found = Find<QWidget>(exchange, id);
    // This runs in both directions and on each exchange; a member that has the widget already is
    // not attached again.
    if (found == nullptr || found == control.GetWidget())
        return;
    control.AttachDialogItem(id, &exchange.dialog);
    control.MarkSubclassed();
}

// Checks

void DataExchangeIntRange(DataExchangeContext& exchange, int32_t value, int32_t minimum, int32_t maximum)
{
    // Both limits are allowed values. Nothing is checked on the way to the controls.
    if (!exchange.save || (value >= minimum && value <= maximum))
        return;
    CString message;
    message.FormatById(EnterIntegerBetween, minimum, maximum);
    Refuse(exchange, message, box::Warning);
}

void DataExchangeMaxChars(DataExchangeContext& exchange, const CString& value, int maximum)
{
    const bool fits = value.GetLength() <= maximum;
    if (exchange.save) {
        if (!fits)
            Refuse(exchange, FormatStringById1(EnterShorterText, std::to_string(maximum).c_str()), box::Warning);
    }
    else if (auto* edit = Find<QLineEdit>(exchange, exchange.lastControl); edit != nullptr && fits) {
        // setMaxLength cuts a longer text, so a value that does not fit is left whole and the edit
        // gets no limit.
        const WidgetSignalBlocker silent{edit};
        edit->setMaxLength(maximum);
    }
}

} // namespace vx
