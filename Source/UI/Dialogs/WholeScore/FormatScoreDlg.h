#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/ScoreView/Editing/JobSettings.h"

namespace Ui {
class CFormatScoreDlg;
}

namespace vx {

/// Asks for changes of format that concern a whole score. It shows lengths in the user's unit.
class CFormatScoreDlg : public CDialog
{
    VX_CLASS(CFormatScoreDlg, CDialog)

public:
    static constexpr int FitToPage = 10; ///< The answer of that button, which takes nothing over.

    /// What the dialog begins with. Lengths are layout units.
    struct Present
    {
        int32_t firstLineIndent = 0;
        ScoreFormat::Spacing spacing = {};
        int barsPerLine = 1;
        int optimalScale = 100; ///< In percent.
    };
    explicit CFormatScoreDlg(const Present& present, CWnd* parentWindow = nullptr);

    void SetScaleToOptimal();      ///< As if the user had ticked the scale and pressed "Find Optimal".
    ScoreFormat GetFormat() const; ///< Has only the groups that are ticked.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    void Connect(Ui::CFormatScoreDlg& made);
    void OnCheck();
    void OnFindOptimal();
    void OnOpenPageSetup();
    int32_t ToLayoutUnits(double length) const;

    Ui::CFormatScoreDlg* form = nullptr;
    const bool isMetric;
    const double unit; ///< In layout units.
    const int optimalScale;

    bool scalesScore = false;
    bool setsBarsPerLine = false;
    bool setsIndents = false;
    bool setsSpacing = false;
    bool appliesPunctuation = false;
    int32_t scale = 100;
    int32_t barsPerLine;
    double indent;
    double overStaff;
    double belowStaff;
    double betweenSystems;
};

} // namespace vx
