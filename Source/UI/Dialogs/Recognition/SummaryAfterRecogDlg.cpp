/*
 * Builds a short report from the figures of a recognition and shows it with buttons for the
 * remedies. The texts are made in the constructor and reach the labels through ExchangeData. A
 * remedy button ends the dialog with its own value as the result, which the caller compares with
 * the Remedy values.
 */
#include "UI/Dialogs/Recognition/SummaryAfterRecogDlg.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CSummaryAfterRecogDlg.h"

#include <algorithm>

namespace vx {

namespace {

enum SummaryControl
{
    SummaryLabel = 1190,
    InfoLabel = 1191
};

constexpr TextId HowSystemsGoWrong = 61489;
constexpr TextId SystemsFound = 63032;
constexpr TextId LargestOnPage = 63033;
constexpr TextId LargestInSystems = 63034;
constexpr TextId SmallestOnPage = 63035;
constexpr TextId SmallestInSystems = 63036;

CString DescribeExtreme(const RecogSummary::Extreme& extreme, TextId single, TextId several)
{
    CString line;
    // The second figure depends on the case. Five staves in a single system on page 3 give 5 and
    // 3; in four systems they give 5 and 4.
    line.FormatById(extreme.systems == 1 ? single : several, extreme.staves,
                    extreme.systems == 1 ? extreme.firstPage : extreme.systems);
    return line;
}

} // namespace

CSummaryAfterRecogDlg::CSummaryAfterRecogDlg(const RecogSummary& summary, std::vector<Remedy> available,
                                             CWnd* parentWindow)
    : CDialog(parentWindow), info(StringTableText(HowSystemsGoWrong))
{
    report.FormatById(SystemsFound, summary.systems, summary.pages);
    // Without systems there is no largest or smallest, so the first line stands alone.
    if (summary.systems > 0) {
        report += DescribeExtreme(summary.largest, LargestOnPage, LargestInSystems);
        report += DescribeExtreme(summary.smallest, SmallestOnPage, SmallestInSystems);
    }
    report.TrimEndChar('\n');

    // The remedies are captured by value, so the callback does not depend on the constructor's
    // argument still existing.
    SetForm<Ui::CSummaryAfterRecogDlg>(*this, [this, available](Ui::CSummaryAfterRecogDlg& form) {
        QFont smaller = form.summaryLabel->font();
        smaller.setPointSizeF(0.9 * smaller.pointSizeF());
        form.infoLabel->setFont(smaller);
        // Noted at each change, so it holds whichever button ends the dialog.
        connect(form.checkBox, &QCheckBox::toggled, this, [this](bool on) { hideReports = on; });
        for (const auto& [button, remedy] :
             {std::pair(form.imageEditorButton, OpenImageEditor), {form.superSystemButton, OpenSuperSystem}}) {
            button->setEnabled(std::count(available.begin(), available.end(), remedy) > 0);
            connect(button, &QPushButton::clicked, this, [this, given = remedy] { EndWithResult(given); });
        }
    });
}

void CSummaryAfterRecogDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeText(exchange, SummaryLabel, report);
    DataExchangeText(exchange, InfoLabel, info);
}

} // namespace vx
