#include "UI/Dialogs/Symbols/DynaChunkPropDlg.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/ResourceTables.h"
#include "UI/Dialogs/Symbols/SliderWithNumber.h"
#include "forms/ui_CDynaChunkPropDlg.h"

namespace vx {

CDynaChunkPropDlg::CDynaChunkPropDlg(const PlayedSymbol& symbol, CWnd* parentWindow)
    : CDialog(parentWindow), symbol(symbol), values(symbol.GetDefaults()),
      bApplyToAll(symbol.shape == PlayedSymbol::Single), defaults(values)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CDynaChunkPropDlg>(*this, [this](Ui::CDynaChunkPropDlg& made) {
        form = &made;
        ShowSymbol();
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
    form->slider1->setRange(symbol.minimum, symbol.maximum);
    form->slider2->setRange(symbol.minimum, symbol.maximum);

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
    LinkSliderWithNumber(*form->slider1, *form->spinBoxStart);
    LinkSliderWithNumber(*form->slider2, *form->spinBoxEnd);
    connect(form->slider1, &QSlider::valueChanged, this, [this] { KeepOrder(*form->slider1, *form->slider2); });
    connect(form->slider2, &QSlider::valueChanged, this, [this] { KeepOrder(*form->slider2, *form->slider1); });
    connect(form->none, &QCheckBox::toggled, form->slider2, &QWidget::setDisabled);
    connect(form->btnDefault, &QPushButton::clicked, this, [this] { ShowValues(defaults); });
    connect(form->btnResetDefaults, &QPushButton::clicked, this, &CDynaChunkPropDlg::OnResetDefaults);
}

void CDynaChunkPropDlg::ShowValues(const PlayedValues& shown)
{
    form->slider1->setValue(shown.start);
    form->slider2->setValue(shown.end);
    form->none->setChecked(shown.none);
    form->slider2->setDisabled(shown.none);
}

/// The value in the user's hand stays; the other one gives way.
void CDynaChunkPropDlg::KeepOrder(const QSlider& moved, QSlider& other)
{
    const int rise = form->slider2->value() - form->slider1->value();
    if ((symbol.shape == PlayedSymbol::Rising && rise < 0) || (symbol.shape == PlayedSymbol::Falling && rise > 0))
        other.setValue(moved.value());
}

void CDynaChunkPropDlg::OnResetDefaults()
{
    defaults = symbol.GetFactoryValues();
    bDefaultsReset = true;
}

void CDynaChunkPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        StartSlider = 1156,
        EndSlider = 1157,
        AllButton = 1158,
        FutureButton = 1178,
        NameEdit = 1185,
        NoneButton = 1197
    };
    DataExchangeSlider(exchange, StartSlider, values.start);
    DataExchangeSlider(exchange, EndSlider, values.end);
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
    if (bApplyToFuture || bDefaultsReset)
        symbol.SetDefaults(bApplyToFuture ? values : defaults);
    CDialog::OnOK();
}

} // namespace vx
