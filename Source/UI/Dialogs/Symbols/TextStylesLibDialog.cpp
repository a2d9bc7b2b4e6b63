/*
 * Offers the library's styles for choosing and removing. A row of the list is the index of its
 * style in `styles`, so both must change together; `chosen` is filled on Ok.
 */
#include "UI/Dialogs/Symbols/TextStylesLibDialog.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CTextStylesLibDialog.h"

namespace vx {

constexpr int StyleList = 2034;

CTextStylesLibDialog::CTextStylesLibDialog(const std::vector<tagETextStyle>& libraryStyles, CWnd* parentWindow)
    : CDialog(parentWindow), styles(libraryStyles)
{
    SetForm<Ui::CTextStylesLibDialog>(*this, [this](Ui::CTextStylesLibDialog& form) {
        connect(form.btnRemove, &QPushButton::clicked, this, &CTextStylesLibDialog::RemoveSelected);
    });
}

void CTextStylesLibDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, StyleList, list);
}

void CTextStylesLibDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    for (const tagETextStyle& style : styles)
        list.AddItem(static_cast<const char*>(style.name));
}

void CTextStylesLibDialog::RemoveSelected()
{
    const std::vector<int> rows = list.GetSelectedIndices();
    // From the last row up, because a removal shifts those after it: with rows 1 and 3, removing 1
    // first would make 3 hit the former 4.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        styles.erase(styles.begin() + *row);
        list.DeleteItem(*row);
    }
}

void CTextStylesLibDialog::OnOK()
{
    for (const int row : list.GetSelectedIndices())
        chosen.push_back(styles[size_t(row)]);
    CDialog::OnOK();
}

} // namespace vx
