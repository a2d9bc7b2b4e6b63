/*
 * Fits one dialog to several kinds of played symbol and reads its numbers back. The PlayedSymbol
 * handed in decides the texts, the ranges and which controls are hidden. The spin boxes hold the
 * real numbers and the sliders follow them, so a tempo may lie beyond its slider. KeepOrder holds
 * a range rising or falling while the user edits, and the defaults stay apart from the edited
 * values until OnOK passes one of the two to SetDefaults.
 */
#include "UI/Dialogs/Symbols/DynaChunkPropDlg.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "forms/ui_CDynaChunkPropDlg.h"

#include <QSignalBlocker>

namespace vx {

namespace {

/// From now on the slider follows the number, and stands at its end for one that lies beyond.
void LinkNumberWithSlider(QSpinBox& number, QSlider& slider)
{
    QObject::connect(&slider, &QSlider::valueChanged, &number, &QSpinBox::setValue);
    // The slider is silenced because setValue clamps to its range. With a slider that ends at 400,
    // typing 500 would move it to 400, and its signal would put 400 back into the box.
    QObject::connect(&number, qOverload<int>(&QSpinBox::valueChanged), &slider, [&slider](int value) {
        const QSignalBlocker silence(slider);
        slider.setValue(value);
    });
}

} // namespace

CDynaChunkPropDlg::CDynaChunkPropDlg(const PlayedSymbol& symbol, CWnd* parentWindow)
    : CDialog(parentWindow), symbol(symbol), values(symbol.GetDefaults()),
      bApplyToAll(symbol.shape == PlayedSymbol::Single), defaults(values)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CDynaChunkPropDlg>(*this, [this](Ui::CDynaChunkPropDlg& made) {
        form = &made;
        // The ranges come first, since a spin box clamps what ShowValues gives it. The links
        // precede the values so that the sliders follow, and KeepOrder is connected only when both
        // numbers are in place.
        ShowSymbol();
        LinkNumberWithSlider(*form->spinBoxStart, *form->slider1);
        LinkNumberWithSlider(*form->spinBoxEnd, *form->slider2);
        ShowValues(values);
        ConnectControls();
    });
}

void CDynaChunkPropDlg::ShowSymbol()
{
    constexpr TextId NoneText = 63507;
    const auto text = [](TextId id) { return StringTableText(id).ToQString(); };
    form->buttonBox->window()->setWindowTitle(text(symbol.texts.title));
    form->check1->setText(text(symbol.texts.applyToAll));
    form->slider1Name->setText(text(symbol.texts.start));
    form->slider2Name->setText(text(symbol.texts.end));
    form->none->setText(symbol.none == PlayedSymbol::TempoOfScore
                            ? QCoreApplication::translate("CDynaChunkPropDlg", "Follow the tempo of the score")
                            : text(NoneText));
    for (QSlider* slider : {form->slider1, form->slider2})
        slider->setRange(symbol.minimum, symbol.maximum);
    for (QSpinBox* number : {form->spinBoxStart, form->spinBoxEnd}) {
        if (symbol.Has(PlayedSymbol::AnyTempo))
            number->setRange(1, MostBeatsPerMinute);
        else
            number->setRange(symbol.minimum, symbol.maximum);
    }

    // This hides but does not show again, so a control named in two calls, such as labelStart,
    // needs both conditions to stay visible.
    const auto hideUnless = [](bool shown, std::initializer_list<QWidget*> controls) {
        for (QWidget* control : controls)
            if (!shown)
                control->hide();
    };
    hideUnless(symbol.shape != PlayedSymbol::Single,
               {form->slider1Name, form->slider1, form->spinBoxStart, form->labelStart});
    hideUnless(symbol.Has(PlayedSymbol::InPercent), {form->labelStart, form->labelEnd});
    hideUnless(symbol.Has(PlayedSymbol::HasName), {form->uncommonLabel, form->edit1, form->uncommonLabel2});
    hideUnless(symbol.none != PlayedSymbol::NotOffered, {form->none});
}

void CDynaChunkPropDlg::ConnectControls()
{
    connect(form->spinBoxStart, qOverload<int>(&QSpinBox::valueChanged), this,
            [this] { KeepOrder(*form->spinBoxStart, *form->spinBoxEnd); });
    connect(form->spinBoxEnd, qOverload<int>(&QSpinBox::valueChanged), this,
            [this] { KeepOrder(*form->spinBoxEnd, *form->spinBoxStart); });
    connect(form->none, &QCheckBox::toggled, form->slider2, &QWidget::setDisabled);
    connect(form->btnDefault, &QPushButton::clicked, this, [this] { ShowValues(defaults); });
    connect(form->btnResetDefaults, &QPushButton::clicked, this, &CDynaChunkPropDlg::OnResetDefaults);
}

void CDynaChunkPropDlg::ShowValues(const PlayedValues& shown)
{
    // Once KeepOrder is connected, setting the start may push the end along, and the next line
    // puts that right: a rising 100 to 130 becomes 150 to 150 and then 150 to 180.
    form->spinBoxStart->setValue(shown.start);
    form->spinBoxEnd->setValue(shown.end);
    form->none->setChecked(shown.none);
    form->slider2->setDisabled(shown.none);
}

/// The value in the user's hand stays; the other one gives way.
void CDynaChunkPropDlg::KeepOrder(const QSpinBox& moved, QSpinBox& other)
{
    // Equal numbers are allowed. If a rising 100 to 130 gets a start of 140, rise is -10 and the
    // end becomes 140; the call that this sets off finds a rise of 0 and stops.
    const int rise = form->spinBoxEnd->value() - form->spinBoxStart->value();
    if ((symbol.shape == PlayedSymbol::Rising && rise < 0) || (symbol.shape == PlayedSymbol::Falling && rise > 0))
        other.setValue(moved.value());
}

void CDynaChunkPropDlg::OnResetDefaults()
{
    // This changes only the dialog's own copy: the numbers on show stay until btnDefault is
    // clicked, and the settings until OnOK.
    defaults = symbol.GetFactoryValues();
    bDefaultsReset = true;
}

void CDynaChunkPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        AllButton = 1158,
        FutureButton = 1178,
        NameEdit = 1185,
        NoneButton = 1197
    };
    if (exchange.save) {
        values.start = form->spinBoxStart->value();
        values.end = form->spinBoxEnd->value();
    }
    else
        ShowValues(values);
    DataExchangeCheck(exchange, NoneButton, values.none);
    DataExchangeCheck(exchange, AllButton, bApplyToAll);
    DataExchangeCheck(exchange, FutureButton, bApplyToFuture);
    DataExchangeText(exchange, NameEdit, strName);
    strName = strName.ToQString().trimmed();
}

void CDynaChunkPropDlg::OnOK()
{
    form->spinBoxStart->interpretText(); // a number that is still being typed
    form->spinBoxEnd->interpretText();
    ExchangeDialogData(true);
    // If both were asked for, the edited values win over the factory ones.
    if (bApplyToFuture || bDefaultsReset)
        symbol.SetDefaults(bApplyToFuture ? values : defaults);
    CDialog::OnOK();
}

} // namespace vx
