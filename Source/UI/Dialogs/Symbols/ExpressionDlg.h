#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <vector>

namespace Ui {
class CExpressionDlg;
}

namespace vx {

/// A musical term, with its meaning in English. English terms have none.
struct ExpressionEntry
{
    enum Language : int32_t
    {
        Italian,
        German,
        French,
        English
    };
    Language language;
    QString name;
    QString definition;
};

/// Lets the user type the text of an expression or take it from a dictionary, and tells what it means.
class CExpressionDlg : public CDialog
{
    VX_CLASS(CExpressionDlg, CDialog)

public:
    explicit CExpressionDlg(CWnd* parentWindow = nullptr);

    CString expression;

    /// The dictionary has a line "name|meaning" for each term, under headings such as "@French", in Latin-1.
    static std::vector<ExpressionEntry> LoadExpressions();

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    const ExpressionEntry* FindEntry(const QString& name) const; ///< The first, in whichever language; or null.
    void ListNames();
    void OnLanguage();
    void OnEditChange();

    Ui::CExpressionDlg* form = nullptr;
    const std::vector<ExpressionEntry> entries = LoadExpressions();
    static inline int32_t language = ExpressionEntry::Italian; ///< The next dialog begins with it.
};

} // namespace vx
