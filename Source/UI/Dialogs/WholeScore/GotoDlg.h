#pragma once

#include "Framework/Controls/Static.h"
#include "Framework/Dialogs/Dialog.h"

#include <array>

namespace Ui {
class CGotoDlg;
}

namespace vx {

/// The line that leads from the chosen one of three rows to the number beside them.
class CGoToCtrl : public CStatic
{
    VX_CLASS(CGoToCtrl, CStatic)

public:
    int row = 0;

    void OnDraw(CDC& context) override;
};

/// Asks for a part, a page or a bar. It begins with the kind that the status bar has asked for, and otherwise with the
/// one that was chosen last.
class CGotoDlg : public CDialog
{
    VX_CLASS(CGotoDlg, CDialog)

public:
    enum Kind
    {
        Part,
        Page,
        Bar,
        KindCount
    };
    struct Number
    {
        int minimum = 1;
        int maximum = 1;
        int value = 1;
    };

    explicit CGotoDlg(CWnd* parentWindow = nullptr);

    static Kind GetKind() { return kind; }
    std::array<Number, KindCount> numbers;
    bool opensNewView = false;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void OnKindClicked(Kind clicked);
    void ShowNumber();
    void StoreNumber();

    static inline Kind kind = Bar;
    Ui::CGotoDlg* form = nullptr;
    CGoToCtrl connector;
};

} // namespace vx
