#pragma once

#include "Framework/Controls/DecimalFilter.h"
#include "Framework/Core/String.h"

#include <QObject>

#include <cstdint>
#include <functional>

class QLineEdit;
class QScrollBar;

namespace vx {

class CMidiPart;
class CMidiView;
struct DataExchangeContext;

/// A line of text that holds a number or a time, and the scroll bar beside it: a slider, or a pair of arrows. It
/// belongs to the line edit.
///
/// A key that cannot lead to a value is refused with a beep. The text is judged when the user leaves it, and at OK.
class ValueField : public QObject
{
public:
    int32_t GetValue() const { return value; }
    virtual void SetValue(int32_t newValue); ///< Not reported.
    /// For the dialog's ExchangeData. A text that is no value keeps the dialog open.
    void Exchange(DataExchangeContext& exchange, int32_t& member);

    std::function<void()> onChange; ///< The user has entered a value, or stepped to one.

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    ValueField(QLineEdit& edit, QScrollBar& bar);

    void Choose(int32_t newValue); ///< As the user's choice.

    virtual bool CanBeTyped(const QString& text) const = 0;
    virtual int32_t Parse(const QString& text) const = 0; ///< Returns a negative number for a text that is no value.
    virtual QString Format(int32_t shown) const = 0;
    virtual int32_t Step(int direction) const = 0;    ///< Returns the next value upwards, for 1, or downwards.
    virtual CString GetRefusal() const { return {}; } ///< What the user is told at OK; without a text, he hears a beep.

    QLineEdit& edit;
    QScrollBar& bar;

private:
    class Validator;

    bool TakeText();
    void Refuse();
    void OnArrow();
    void StepBy(int direction);

    int32_t value = -1;
    DecimalFilter decimals;
};

/// A whole number from 1 on. The range is that of the bar: larger numbers can be typed, and a slider grows to hold
/// them.
class NumberField : public ValueField
{
public:
    NumberField(QLineEdit& edit, QScrollBar& bar, int32_t least, int32_t most);

    void SetValue(int32_t newValue) override;

private:
    bool CanBeTyped(const QString& text) const override;
    int32_t Parse(const QString& text) const override;
    QString Format(int32_t shown) const override { return QString::number(shown); }
    int32_t Step(int direction) const override;
    CString GetRefusal() const override;

    int32_t least;
    int32_t most;
};

/// A time of a part, as bar:beat:tick or in ticks; empty for -1. It keeps to the snap grid of the view, if there is
/// one.
class TimeField : public ValueField
{
public:
    TimeField(QLineEdit& edit, QScrollBar& bar, const CMidiPart& part, const CMidiView* view);

    int32_t latest;        ///< Later times become this one.
    int32_t reference = 0; ///< A time that need not lie on the grid; see SnapTime.

private:
    bool CanBeTyped(const QString& text) const override;
    int32_t Parse(const QString& text) const override;
    QString Format(int32_t shown) const override;
    int32_t Step(int direction) const override;
    int32_t Settle(int32_t time) const;

    const CMidiPart& part;
    const CMidiView* view;
};

} // namespace vx
