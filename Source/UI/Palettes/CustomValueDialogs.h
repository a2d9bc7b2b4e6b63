#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Resources/ResourceTables.h"

#include <functional>
#include <vector>

class QSpinBox;

namespace vx {

struct CustomValues;

/// A small window with the numbers of one symbol. It has none of its own: what the user enters goes at once into the
/// values that it was given, which must outlive it. Return gives the keys back to the score.
class CPalCustomDlg : public CDialog
{
    VX_CLASS(CPalCustomDlg, CDialog)

public:
    CommandId GetSymbol() const { return symbol; }
    void Show(bool shown);
    void ShowValues(); ///< After somebody else has changed them.

    int RunWithButtons(); ///< As a modal dialog with OK and Cancel, for a symbol that is in the score already.

    void OnInitDialog() override;

protected:
    CPalCustomDlg(CommandId symbol, CWnd* parentWindow);
    void Bind(QSpinBox& box, uint16_t& value);

private:
    CommandId symbol;
    std::vector<std::pair<QPointer<QSpinBox>, uint16_t*>> bindings;
    bool hasButtons = false;
};

class CPalCustomRestDlg : public CPalCustomDlg
{
    VX_CLASS(CPalCustomRestDlg, CPalCustomDlg)

public:
    /// The function says how many empty measures a rest of so many would take in. Without one, nobody knows yet.
    explicit CPalCustomRestDlg(CustomValues& values, CWnd* parentWindow = nullptr,
                               std::function<int(int)> barsTakenIn = {});
};

/// The denominator is 1 or even.
class CPalCustomTimeSignatureDlg : public CPalCustomDlg
{
    VX_CLASS(CPalCustomTimeSignatureDlg, CPalCustomDlg)

public:
    explicit CPalCustomTimeSignatureDlg(CustomValues& values, CWnd* parentWindow = nullptr);
};

class CPalCustomRhytmicGroupDlg : public CPalCustomDlg
{
    VX_CLASS(CPalCustomRhytmicGroupDlg, CPalCustomDlg)

public:
    explicit CPalCustomRhytmicGroupDlg(CustomValues& values, CWnd* parentWindow = nullptr);
};

} // namespace vx
