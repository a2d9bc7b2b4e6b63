#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <vector>

namespace Ui {
class CTextStylesDlg;
}

namespace vx {

class CScore;

/// Lets the user change, add and delete the text styles of a score, and exchange them with the library. It works on a
/// copy of the styles.
class CTextStylesDlg : public CDialog
{
    VX_CLASS(CTextStylesDlg, CDialog)

public:
    explicit CTextStylesDlg(const CETextStyleMgr& initialStyles, CWnd* parentWindow = nullptr);

    CETextStyleMgr styles;
    int currentStyle = CETextStyleMgr::DefaultStyle;
    bool locked = false; ///< The user may change the current style, but not choose another one.

    /// For each style that it began with, its index now; -1 when it was deleted.
    const std::vector<int>& GetNewIndices() const { return newIndices; }

    void OnInitDialog() override;
    void OnDraw(CDC& dc) override; ///< The example.

private:
    tagETextStyle& Current() { return styles.styles[size_t(currentStyle)]; }
    bool HasStyleNamed(const CString& name) const;
    void ShowList();
    void ShowCurrent();

    void SelectFont();
    void SelectColour();
    void ChangeFrame();
    void AddStyle();
    void DeleteStyle();
    void SaveStyle();
    void LoadStyles();

    Ui::CTextStylesDlg* form = nullptr;
    std::vector<int> newIndices;
};

/// Runs the dialog and changes the score in one step; the selected texts get the style that was chosen last. Returns
/// that style, counted in the new list, or -1 when the user cancels. The caller lays the score out anew.
int EditTextStyles(CScore& score, int currentStyle, bool locked, CWnd* parentWindow = nullptr);

} // namespace vx
