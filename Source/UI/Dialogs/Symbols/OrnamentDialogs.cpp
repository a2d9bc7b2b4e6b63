/*
 * Runs two dialogs that edit a play value and can store it as the program's default. The arpeggio
 * works in slider stops and converts them to and from the stored value, whereas the trill's slider
 * holds the level itself. In both, OnOK must exchange the data first, because that is where the
 * check box that decides about storing the default is read.
 */
#include "UI/Dialogs/Symbols/OrnamentDialogs.h"

#include "Framework/Dialogs/DataExchange.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Symbols/SliderWithNumber.h"
#include "forms/ui_CArpeggioPropDlg.h"
#include "forms/ui_CTrillPropDlg.h"

namespace vx {

namespace {

constexpr int OrnamentSlider = 1156;
constexpr int OrnamentFutureButton = 1178;

constexpr int SpreadOfOneStop = 32;
constexpr int LastStop = 4;
constexpr int ShippedSpread = 32;

constexpr int ShippedTrillLevel = 8;
constexpr int TrillLevelBits = 0x3F;

/// A note that lasts this part of a quarter gets an even number of them.
int CountSubnotes(int level, int partsOfQuarter)
{
    // The pairs are rounded up. Level 5 in a quarter gives (5 + 1) / 2 = 3 pairs, so 6 notes;
    // level 8 in a quarter of a quarter gives (8 + 7) / 8 = 1 pair, so 2.
    const int pairs = (level + 2 * partsOfQuarter - 1) / (2 * partsOfQuarter);
    return 2 * pairs;
}

} // namespace

// Arpeggios

CArpeggioPropDlg::CArpeggioPropDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CArpeggioPropDlg>(*this, [this](Ui::CArpeggioPropDlg& form) {
        connect(form.btnDefault, &QPushButton::clicked, this, &CArpeggioPropDlg::OnBackToDefault);
        connect(form.btnResetDefaults, &QPushButton::clicked,
                [] { ProgramSettings().SetInt(app_setting::ArpeggioRate, ShippedSpread); });
    });
}

// Stops 0 to 4 give 0 to 128, which fits a byte; from 8 on the product would wrap.
uint8_t CArpeggioPropDlg::GetPlayValue() const { return uint8_t(nPosition * SpreadOfOneStop); }

void CArpeggioPropDlg::SetPlayValue(int value)
{
    // 96 is stop 3, while 100, 160 and -32 become stop 2.
    const bool isAtStop = value >= 0 && value <= LastStop * SpreadOfOneStop && value % SpreadOfOneStop == 0;
    nPosition = isAtStop ? value / SpreadOfOneStop : LastStop / 2;
}

void CArpeggioPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int AllButton = 1158;
    DataExchangeSlider(exchange, OrnamentSlider, nPosition);
    DataExchangeCheck(exchange, AllButton, bApplyToAll);
    DataExchangeCheck(exchange, OrnamentFutureButton, bApplyToFuture);
}

void CArpeggioPropDlg::OnBackToDefault()
{
    // Loading writes the check boxes from their members too, so without this save they would lose
    // what the user has just ticked.
    ExchangeDialogData(true);
    SetPlayValue(ProgramSettings().GetInt(app_setting::ArpeggioRate));
    ExchangeDialogData(false);
}

void CArpeggioPropDlg::OnOK()
{
    ExchangeDialogData(true);
    if (bApplyToFuture)
        ProgramSettings().SetInt(app_setting::ArpeggioRate, GetPlayValue());
    CDialog::OnOK();
}

// Trills

CTrillPropDlg::CTrillPropDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::AtLeast, Size::Fixed);
    SetForm<Ui::CTrillPropDlg>(*this, [this](Ui::CTrillPropDlg& made) {
        form = &made;
        form->slider1->setValue(m_nLevel);
        // The slider needs its value before this call, which copies range and value from it into
        // the number.
        LinkSliderWithNumber(*form->slider1, *form->spinBox);
        ShowExamples();
        connect(form->slider1, &QSlider::valueChanged, this, &CTrillPropDlg::ShowExamples);
        // Only the low six bits of the setting count as the level: 72 & 0x3F is 8.
        connect(form->btnDefault, &QPushButton::clicked, this,
                [this] { form->slider1->setValue(ProgramSettings().GetInt(app_setting::TrillRate) & TrillLevelBits); });
        connect(form->btnResetDefaults, &QPushButton::clicked,
                [] { ProgramSettings().SetInt(app_setting::TrillRate, ShippedTrillLevel); });
    });
}

void CTrillPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int AllButton = 1182;
    DataExchangeSlider(exchange, OrnamentSlider, m_nLevel);
    DataExchangeCheck(exchange, AllButton, m_bApplyToAll);
    DataExchangeCheck(exchange, OrnamentFutureButton, m_bFutureFiles);
}

void CTrillPropDlg::ShowExamples()
{
    const int level = form->slider1->value();
    // Notes of four and two quarters come out even without rounding.
    form->example1->setNum(4 * level);
    form->example2->setNum(2 * level);
    form->example3->setNum(CountSubnotes(level, 1));
    form->example4->setNum(CountSubnotes(level, 2));
    form->example5->setNum(CountSubnotes(level, 4));
}

void CTrillPropDlg::OnOK()
{
    ExchangeDialogData(true);
    if (m_bFutureFiles)
        ProgramSettings().SetInt(app_setting::TrillRate, m_nLevel);
    CDialog::OnOK();
}

} // namespace vx
