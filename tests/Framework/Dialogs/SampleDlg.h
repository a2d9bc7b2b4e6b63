#pragma once

#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/Dialog.h"
#include "forms/ui_CSampleDlg.h"

/// As most dialogs of the program are: a form, some values, and the lines that bind them.
class CSampleDlg : public vx::CDialog
{
public:
    explicit CSampleDlg(vx::CWnd* parentWindow = nullptr) : CDialog(parentWindow)
    {
        vx::SetForm<Ui::CSampleDlg>(*this);
    }

    int32_t bars = 4;
    double distance = 2;
    bool hide = false;

    void ExchangeData(vx::DataExchangeContext& exchange) override
    {
        vx::DataExchangeInt(exchange, 1185, bars);
        vx::DataExchangeIntRange(exchange, bars, 1, 20);
        vx::DataExchangeDouble(exchange, 1152, distance);
        vx::DataExchangeCheck(exchange, 1158, hide);
    }
};
