/*
 * Checks how values travel between controls and members in both directions. The first fixture goes
 * through a whole dialog: a text is put into a field, OnOK reads it, and a refusal shows a message
 * and leaves the dialog open. The second calls single exchange functions on a form, where the flag
 * in the context chooses the direction. The cases of a table run on one dialog, so a text that is
 * no number must leave the value of the case before it.
 */
#include "Framework/Dialogs/DataExchange.h"

#include "Framework/Core/Exception.h"
#include "Framework/Dialogs/SampleDlg.h"
#include "Framework/Form.h"
#include "Framework/ModalWindows.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace {

using namespace vx;

/// Writes into a field, presses OK, and answers what message came; empty when the dialog ended.
class DataExchangeOfADialog : public GuiTest
{
protected:
    // The dialog is shown without a modal loop, so that a test can call OnOK directly and look at
    // the members afterwards.
    DataExchangeOfADialog()
    {
        dialog.CreateForm();
        dialog.ShowWindow(show::Show);
    }

    std::string PressOkWith(int id, const char* text)
    {
        QString message;
        auto* edit = qobject_cast<QLineEdit*>(dialog.GetDialogItemWidget(id));
        edit->setText(QString::fromUtf8(text));
        const WhenModal user([&](QWidget& window) {
            // The message is read through the Qt property "text", which needs no knowledge of the
            // window's class.
            message = window.property("text").toString();
            window.close();
        });
        dialog.OnOK();
        // The dialog stays open exactly when a message came, and then the focus is back on the
        // field that was refused.
        EXPECT_EQ(dialog.IsVisible(), user.HasCome());
        EXPECT_TRUE(!user.HasCome() || dialog.GetWidget()->focusWidget() == edit);
        // A successful OnOK hides the dialog; it is shown again for the next call.
        dialog.ShowWindow(show::Show);
        return message.toStdString();
    }

    CSampleDlg dialog;
};

TEST_F(DataExchangeOfADialog, TakesWholeNumbers)
{
    const char* const refusal = "Please enter an integer";
    const struct
    {
        const char* text;
        const char* message;
        // The member after OK. Unreadable texts leave the 12 in place, but 21 is a number and gets
        // stored although its range is refused.
        int value;
    } cases[] = {
        {"12", "", 12},
        {"012", "", 12},
        {"12x", refusal, 12},
        {"1-2", refusal, 12},
        {"+5", refusal, 12},
        {" 5", refusal, 12},
        {"2147483648", refusal, 12},
        {"99999999999999999999", refusal, 12},
        {"21", "Please enter an integer between 1 and 20.", 21},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(PressOkWith(1185, each.text), each.message) << each.text;
        EXPECT_EQ(dialog.bars, each.value) << each.text;
    }
}

// Comma and point both work as decimal sign under either locale, and an empty field counts as 0.
// Exponents, grouping and units are refused and leave the 4 of the case before.
TEST_F(DataExchangeOfADialog, TakesRealNumbersWithCommaAndPoint)
{
    const char* const refusal = "Please enter an real value";
    const struct
    {
        const char* text;
        const char* message;
        double value;
    } cases[] = {
        {"3,75", "", 3.75}, {"2.5", "", 2.5},    {"-.5", "", -0.5},       {"", "", 0},
        {"4", "", 4},       {"1e3", refusal, 4}, {"1.234,5", refusal, 4}, {"3 mm", refusal, 4},
    };
    for (const char* locale : {"de_DE", "en_US"}) {
        QLocale::setDefault(QLocale(QString::fromUtf8(locale)));
        for (const auto& each : cases) {
            EXPECT_EQ(PressOkWith(1152, each.text), each.message) << each.text << ' ' << locale;
            EXPECT_EQ(dialog.distance, each.value) << each.text << ' ' << locale;
        }
    }
}

// The field shows two decimals, so reading it back plainly would turn 1234.12345 into 1234.12. A
// text that still is what was shown must not overwrite the member.
TEST_F(DataExchangeOfADialog, KeepsARealNumberThatWasLeftAlone)
{
    for (const auto& [language, shown] : {std::pair(QLocale::German, "1234,12"), {QLocale::English, "1234.12"}}) {
        QLocale::setDefault(QLocale(language));
        dialog.distance = 1234.12345;
        dialog.ExchangeDialogData(false);
        EXPECT_EQ(dialog.GetDialogItemText(1152), shown);
        EXPECT_TRUE(dialog.ExchangeDialogData(true));
        EXPECT_EQ(dialog.distance, 1234.12345);
    }
}

// Single functions, on a window of controls

class DataExchange : public FormTest
{
protected:
    // Runs the exchange on a copy and returns that copy. This shows what was read from the control
    // and also what the function did to the value on its way to the control.
    template <class Value>
    Value Pass(void (*exchange)(DataExchangeContext&, int, Value&), int id, bool save, Value value = {})
    {
        DataExchangeContext context{form, save};
        exchange(context, id, value);
        return value;
    }
    static constexpr bool ToControls = false;
    static constexpr bool ToMembers = true;
};

TEST_F(DataExchange, EmptyIntegersAreZero)
{
    auto& edit = Add<QLineEdit>(1);
    // The members start at 5, so a 0 proves that something was written. A lone minus sign counts
    // as empty, for the unsigned kind too.
    for (const char* text : {"", "-", "-0"}) {
        edit.setText(QString::fromUtf8(text));
        EXPECT_EQ(Pass<int32_t>(DataExchangeInt, 1, ToMembers, 5), 0) << text;
        EXPECT_EQ(Pass<uint32_t>(DataExchangeUInt, 1, ToMembers, 5), 0u) << text;
    }
    // Beyond the signed limit of 2147483647 but within 32 unsigned bits.
    edit.setText(QStringLiteral("4000000000"));
    EXPECT_EQ(Pass<uint32_t>(DataExchangeUInt, 1, ToMembers), 4000000000u);
}

TEST_F(DataExchange, ACheckBoxHasThreeStates)
{
    auto& box = Add<QCheckBox>(1);
    for (const int32_t state : {1, 2, 0}) {
        Pass<int32_t>(DataExchangeCheck, 1, ToControls, state);
        EXPECT_EQ(box.checkState(), state == 1 ? Qt::Checked : state == 2 ? Qt::PartiallyChecked : Qt::Unchecked);
        EXPECT_EQ(Pass<int32_t>(DataExchangeCheck, 1, ToMembers), state);
    }
    // A state other than 0, 1 and 2 is corrected in the member itself, not only in the box.
    EXPECT_EQ(Pass<int32_t>(DataExchangeCheck, 1, ToControls, 5), 0);
}

TEST_F(DataExchange, ATextMayBeLimited)
{
    auto& edit = Add<QLineEdit>(1);
    CString text = "Größe";
    DataExchangeContext toMembers{form, true};
    // DataExchangeMaxChars gets no control id; it applies to the control last exchanged through
    // the same context, so this call has to come first.
    DataExchangeText(toMembers, 1, text);
    QString message;
    const WhenModal user([&](QWidget& window) {
        message = window.property("text").toString();
        window.close();
    });
    try {
        // The limit counts UTF-8 bytes, not letters: ö and ß take two each, so five letters make
        // seven bytes.
        DataExchangeMaxChars(toMembers, "Größe", 6); // seven bytes
        FAIL() << "not refused";
    }
    catch (CException* exception) {
        // The exception is thrown as a pointer, so the one who catches it has to dispose of it.
        exception->Discard();
    }
    EXPECT_EQ(message, QStringLiteral("Please enter text shorter than 6 characters"));
    EXPECT_NO_THROW(DataExchangeMaxChars(toMembers, "Größe", 7));

    DataExchangeContext toControls{form, false};
    DataExchangeText(toControls, 1, text);
    // Towards the controls nothing is refused; the limit is set on the field instead.
    DataExchangeMaxChars(toControls, text, 6);
    EXPECT_EQ(edit.maxLength(), 6);
}

TEST_F(DataExchange, AControlOfTheDialogIsBoundToItsWidgetOnce)
{
    auto& label = Add<QLabel>(1);
    CWnd bound;
    for (const bool save : {false, true}) {
        DataExchangeContext context{form, save};
        DataExchangeBindControl(context, 1, bound);
        // No widget has the id 99. The call must neither fail nor loosen the binding made just
        // before, and the second round must find that binding still in place.
        DataExchangeBindControl(context, 99, bound);
    }
    EXPECT_EQ(bound.GetWidget(), &label);
    EXPECT_EQ(form.GetDialogItem(1), &bound);
    EXPECT_EQ(bound.GetParentWnd(), &form);
}

} // namespace
