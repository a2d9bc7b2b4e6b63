/*
 * Ties a line edit to a scroll bar so that both show one stored value. Typing passes the event
 * filter and the validator, but the whole text is parsed only when focus leaves the edit, before a
 * step, or when the dialog saves. A parsed or stepped value goes through Choose, which stores it,
 * rewrites the text and reports it; SetValue does the same without the report. The derived classes
 * supply parsing, formatting and the step.
 */
#include "UI/Dialogs/Midi/ValueFields.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchangeContext.h"
#include "Framework/WinApi/Display.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Wnd.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSettings.h"
#include "Resources/ResourceTables.h"
#include "UI/MidiViews/MidiView.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollBar>
#include <QTimer>
#include <QValidator>

#include <algorithm>

namespace vx {

namespace {

constexpr TextId EnterInteger = 61712;
constexpr int MostTypedDigits = 6;

bool ConsistsOf(const QString& text, const char* characters)
{
    return std::all_of(text.begin(), text.end(), [=](QChar one) { return QLatin1String(characters).contains(one); });
}

} // namespace

class ValueField::Validator : public QValidator
{
public:
    explicit Validator(ValueField& field) : QValidator(&field), field(field) {}
    // A half-typed text counts as Acceptable, since TakeText judges it later. Invalid makes the
    // edit drop the input and emit inputRejected, which leads to Refuse.
    State validate(QString& text, int&) const override { return field.CanBeTyped(text) ? Acceptable : Invalid; }

private:
    const ValueField& field;
};

ValueField::ValueField(QLineEdit& edit, QScrollBar& bar) : QObject(&edit), edit(edit), bar(bar)
{
    edit.setValidator(new Validator(*this));
    edit.installEventFilter(this);
    connect(&edit, &QLineEdit::inputRejected, this, &ValueField::Refuse);
    if (bar.orientation() == Qt::Vertical) {
        bar.setRange(-1, 1); // It rests in the middle, where both arrows work.
        bar.setValue(0);
        connect(&bar, &QScrollBar::actionTriggered, this, &ValueField::OnArrow);
    }
}

void ValueField::SetValue(int32_t newValue)
{
    value = newValue;
    edit.setText(Format(value));
}

void ValueField::Choose(int32_t newValue)
{
    SetValue(newValue);
    if (onChange)
        onChange();
}

void ValueField::Exchange(DataExchangeContext& exchange, int32_t& member)
{
    if (!exchange.save)
        return SetValue(member);
    if (TakeText()) {
        member = value;
        return;
    }
    // TakeText has already put the last value back, so member stays as it was and a second OK
    // finds a text that passes.
    if (!GetRefusal().IsEmpty())
        exchange.dialog.ShowMessageBox(GetRefusal(), nullptr, box::Warning);
    exchange.lastControl = ReadControlId(&edit)->id;
    exchange.Fail();
}

/// A text that is no value gives way to the last one that was.
bool ValueField::TakeText()
{
    // Untouched text is taken without a parse or a report. This also lets an empty time, which
    // stands for -1, through at OK.
    if (edit.text() == Format(value))
        return true;
    const int32_t typed = Parse(edit.text());
    if (typed >= 0) {
        Choose(typed);
        return true;
    }
    SetValue(value);
    Refuse();
    return false;
}

void ValueField::Refuse()
{
    PlayMessageBeep();
    // Waits until the current event is over. If focus was on its way out, the edit has lost it by
    // then and nothing is selected.
    QTimer::singleShot(0, &edit, [this] {
        if (edit.hasFocus())
            edit.selectAll();
    });
}

void ValueField::OnArrow()
{
    // The upper arrow moves the slider to -1, so the minus sign makes up 1. The position returns
    // to 0 before the bar takes it as its value, which leaves room for the next press.
    const int direction = -bar.sliderPosition();
    bar.setSliderPosition(0);
    if (direction != 0)
        StepBy(direction);
}

void ValueField::StepBy(int direction)
{
    // The step counts from what has just been typed: "12" and Up give 13. After a refused text it
    // counts from the last value.
    TakeText();
    Choose(Step(direction));
}

bool ValueField::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::FocusIn && static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason)
        QTimer::singleShot(0, &edit, &QLineEdit::selectAll); // after the click, which places the caret
    else if (event->type() == QEvent::FocusIn)
        edit.selectAll();
    else if (event->type() == QEvent::FocusOut && edit.isVisible())
        TakeText();
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress)
        decimals.Restart();
    // Focus and mouse events are only watched, and the edit still gets them.
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto& typed = static_cast<const QKeyEvent&>(*event);
    if (decimals.Refuses(typed)) {
        PlayMessageBeep();
        return true;
    }
    const int key = typed.key();
    if (key != Qt::Key_Up && key != Qt::Key_Down)
        return false;
    StepBy(key == Qt::Key_Up ? 1 : -1);
    return true;
}

// Numbers

NumberField::NumberField(QLineEdit& edit, QScrollBar& bar, int32_t least, int32_t most)
    : ValueField(edit, bar), least(least), most(most)
{
    if (bar.orientation() == Qt::Horizontal)
        connect(&bar, &QScrollBar::valueChanged, this, &NumberField::Choose);
}

void NumberField::SetValue(int32_t newValue)
{
    ValueField::SetValue(newValue);
    if (bar.orientation() == Qt::Horizontal) {
        // Without the block, setRange or setValue could emit valueChanged, and Choose would run
        // again and report. A range of 1 to 100 that is given 250 grows to 1 to 250.
        const QSignalBlocker silent(bar);
        least = std::min(least, newValue);
        most = std::max(most, newValue);
        bar.setRange(least, most);
        bar.setValue(newValue);
    }
}

bool NumberField::CanBeTyped(const QString& text) const
{
    // Empty is allowed so that the field can be cleared and typed anew; Parse turns it down later.
    // The present value passes whatever its length.
    return text.isEmpty() || text == Format(GetValue()) ||
           (ConsistsOf(text, "0123456789") && text.size() <= MostTypedDigits && text.toInt() > 0);
}

int32_t NumberField::Parse(const QString& text) const { return text.toInt() > 0 ? text.toInt() : -1; }

int32_t NumberField::Step(int direction) const
{
    return direction > 0 ? std::min(GetValue() + 1, most) : std::max(GetValue() - 1, least);
}

CString NumberField::GetRefusal() const { return StringTableText(EnterInteger); }

// Times

TimeField::TimeField(QLineEdit& edit, QScrollBar& bar, const CMidiPart& part, const CMidiView* view)
    : ValueField(edit, bar), latest(MostTicks), part(part), view(view)
{}

bool TimeField::CanBeTyped(const QString& text) const
{
    return ConsistsOf(text, ShowsTimesAsTicks() ? "0123456789" : "0123456789:");
}

int32_t TimeField::Parse(const QString& text) const
{
    const int32_t time = part.ParseTypedTime(text);
    return time < 0 ? time : Settle(time);
}

QString TimeField::Format(int32_t shown) const { return shown < 0 ? QString() : part.FormatTime(shown).ToQString(); }

int32_t TimeField::Step(int direction) const
{
    const int32_t size = view != nullptr ? GetSnapSize(*view) : part.GetMidi().GetDivision();
    // An empty field, -1, counts from 0: with a size of 480, up gives 480 and down 0, before
    // Settle.
    return Settle(std::max(std::max(GetValue(), 0) + direction * size, 0));
}

int32_t TimeField::Settle(int32_t time) const
{
    // The limit comes after the snap and wins: a time snapped to 1440 with latest at 1000 becomes
    // 1000, on the grid or not.
    return std::min(view != nullptr ? SnapTime(*view, time, reference) : time, latest);
}

} // namespace vx
