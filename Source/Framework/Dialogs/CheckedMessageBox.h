#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Resources/ResourceTables.h"

#include <array>

namespace vx {

/// A message box with a check box, mostly for "do not show this again". The caller keeps the setting that the tick
/// stands for. Styles and answers are those of MessageBox.h. Esc and the close box press Cancel; without it, the second
/// button or the only one.
class CCheckedMessageBox : public CDialog
{
    VX_CLASS(CCheckedMessageBox, CDialog)

public:
    static constexpr uint32_t ProductTitle = 0xE000; ///< In place of a caption's id: the name of the program.

    /// Buttons with captions of their own; 0 where there is none. They answer Yes, No and Cancel, a single one Ok.
    using ButtonIds = std::array<TextId, 3>;

    explicit CCheckedMessageBox(CWnd* parentWindow = nullptr);

    // Each shows the box and returns the answer. The tick begins as `checked` is, and is left there.
    int ShowMessage(const CString& caption, const CString& message, const CString& checkText, uint32_t style);
    int ShowMessageIds(uint32_t captionId, TextId messageId, TextId checkTextId, uint32_t style);
    /// The default button is counted from 1.
    int ShowWithButtonIds(uint32_t captionId, TextId messageId, TextId checkTextId, ButtonIds buttons, uint32_t icon,
                          int defaultButton = 1);
    int ShowYesNo(uint32_t captionId, const CString& message, TextId yesId, TextId noId); ///< Without the check box.

    // The same in one call, with a box of their own
    static int Run(uint32_t captionId, TextId messageId, TextId checkTextId, uint32_t style, bool& checked);
    static int RunWithButtonIds(uint32_t captionId, TextId messageId, TextId checkTextId, ButtonIds buttons,
                                uint32_t icon, bool& checked, int defaultButton = 1);

    bool checked = false;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override { Press(0); }
    void Cancel() override { Press(1); } ///< The second button.
    void OnClose() override;             ///< Esc and the close box.

private:
    struct Contents
    {
        CString caption;
        CString message;
        CString checkText; ///< Empty: no check box.
        uint32_t style = 0;
        ButtonIds ownCaptions = {};
        int defaultButton = 1;
    };

    int Show(Contents newContents);
    void Press(size_t button);

    Contents contents;
};

} // namespace vx
