/*
 * Offers the terms of a dictionary by language and shows the meaning of whatever stands in the
 * edit box. The terms are loaded anew for each dialog, but the chosen language is shared between
 * dialogs and changes at once, even if the dialog is then cancelled. Meanings are looked up across
 * all languages, while the list holds the names of one.
 */
#include "UI/Dialogs/Symbols/ExpressionDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CExpressionDlg.h"

#include <QFile>

#include <algorithm>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterExpressions() { Q_INIT_RESOURCE(Expressions); }

namespace vx {

CExpressionDlg::CExpressionDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::AtLeast, Size::Fixed);
    SetForm<Ui::CExpressionDlg>(*this, [this](Ui::CExpressionDlg& made) {
        form = &made;
        form->combo1->setCompleter(nullptr); // "dolce" could not be typed if it became "dolente" on the way
        connect(form->buttonGroup, &QButtonGroup::idClicked, this, &CExpressionDlg::OnLanguage);
        connect(form->combo1, &QComboBox::editTextChanged, this, &CExpressionDlg::OnEditChange);
    });
}

std::vector<ExpressionEntry> CExpressionDlg::LoadExpressions()
{
    constexpr int ShortestLine = 4;
    // The order is that of ExpressionEntry::Language, because a heading's index becomes the
    // language.
    const QStringList headings = QStringLiteral("@italian @german @french @english").split(QLatin1Char(' '));

    RegisterExpressions();
    QFile file(QStringLiteral(":/expressions.mdt"));
    file.open(QIODevice::ReadOnly);
    std::vector<ExpressionEntry> loaded;
    auto section = ExpressionEntry::Italian;
    for (const QByteArray& bytes : file.readAll().split('\n')) {
        const QString line = QString::fromLatin1(bytes).trimmed();
        // The length is in UTF-8 bytes, so "è|x" with 4 is kept and "e|x" with 3 is dropped.
        if (line.toUtf8().size() < ShortestLine)
            continue;
        // Terms before the first heading count as Italian. A line without a bar, or with nothing
        // before it, is skipped.
        if (const int heading = headings.indexOf(line.toLower()); heading >= 0)
            section = ExpressionEntry::Language(heading);
        else if (const int bar = line.indexOf(QLatin1Char('|')); bar > 0)
            loaded.push_back({section, line.left(bar), line.mid(bar + 1)});
    }
    return loaded;
}

const ExpressionEntry* CExpressionDlg::FindEntry(const QString& name) const
{
    const auto found = std::find_if(entries.begin(), entries.end(), [&](const ExpressionEntry& entry) {
        return entry.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == entries.end() ? nullptr : &*found;
}

void CExpressionDlg::OnInitDialog()
{
    // A text that the dictionary lacks switches to Italian, while an empty one leaves the language
    // of the last dialog.
    if (!expression.IsEmpty()) {
        const ExpressionEntry* entry = FindEntry(expression.ToQString());
        language = entry != nullptr ? entry->language : ExpressionEntry::Italian;
    }
    ListNames();
    CDialog::OnInitDialog();
    OnEditChange();
    form->combo1->setFocus();
}

void CExpressionDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int LanguageButtons = 1179;
    constexpr int NameBox = 2036;
    DataExchangeComboText(exchange, NameBox, expression);
    DataExchangeRadio(exchange, LanguageButtons, language);
}

void CExpressionDlg::ListNames()
{
    QStringList names;
    for (const ExpressionEntry& entry : entries) {
        if (entry.language == language)
            names.append(entry.name);
    }
    form->combo1->clear();
    form->combo1->addItems(names);
    form->combo1->setCurrentIndex(form->combo1->findText(expression.ToQString(), Qt::MatchFixedString));
}

void CExpressionDlg::OnLanguage()
{
    // Saving first reads the new language and keeps the typed text, which ListNames wipes from the
    // box; loading then puts it back.
    ExchangeDialogData(true);
    ListNames();
    ExchangeDialogData(false);
    OnEditChange();
}

void CExpressionDlg::OnEditChange()
{
    const ExpressionEntry* entry = FindEntry(form->combo1->currentText());
    form->definition->setText(entry != nullptr ? entry->definition : QString());
}

} // namespace vx
