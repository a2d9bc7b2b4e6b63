#include "Framework/Dialogs/SaveFileDialog.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <QTreeView>

#include <algorithm>

namespace vx {

namespace {

/// What is typed is one name. Qt's own dialog takes a name with quotes for a list of files, of which it saves the
/// first.
class SaveDialog : public QFileDialog
{
public:
    SaveDialog(QWidget* parent, const QString& caption, const QString& folder) : QFileDialog(parent, caption, folder) {}

    QString GetPath() const { return quotedPath.isEmpty() ? selectedFiles().value(0) : quotedPath; }

protected:
    void showEvent(QShowEvent* event) override
    {
        QFileDialog::showEvent(event);
        if (const QLineEdit* field = FindNameField())
            connect(field, &QLineEdit::textChanged, this, &SaveDialog::EnableButton, Qt::UniqueConnection);
        EnableButton();
    }

    void accept() override
    {
        quotedPath.clear();
        const QString typed = GetQuotedName();
        if (typed.isEmpty())
            return QFileDialog::accept();
        const QString path = directory().absoluteFilePath(typed);
        if (QFileInfo(path).isDir())
            return setDirectory(path);
        quotedPath = path;
        QDialog::accept();
    }

private:
    /// Null when the desktop's own dialog is shown, which knows what a name is.
    QLineEdit* FindNameField() const
    {
        auto* field = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        return field != nullptr && field->isVisibleTo(this) ? field : nullptr;
    }

    QString GetQuotedName() const
    {
        const QLineEdit* field = FindNameField();
        return field != nullptr && field->text().contains(QLatin1Char('"')) ? field->text() : QString();
    }

    /// After Qt, which finds no file in a name with a single quote.
    void EnableButton()
    {
        auto* buttons = findChild<QDialogButtonBox*>();
        if (!GetQuotedName().isEmpty() && buttons != nullptr && buttons->button(QDialogButtonBox::Save) != nullptr)
            buttons->button(QDialogButtonBox::Save)->setEnabled(true);
    }

    QString quotedPath; ///< Empty unless the name has quotes.
};

/// "enf" of "Score files (*.enf *.xml)"; empty when the filter takes every name.
QString FirstExtension(const QString& filter)
{
    static const QRegularExpression pattern(QStringLiteral(R"(\(\s*\*\.([^\s*;,)]+))"));
    return pattern.match(filter).captured(1);
}

/// With the extension of the chosen filter, unless the name ends in one that the dialog offers: "Sonata Op.12" has
/// none.
QString AddExtension(const QString& path, const QFileDialog& dialog)
{
    const QString extension = FirstExtension(dialog.selectedNameFilter());
    const QString typed = QFileInfo(path).suffix();
    const QStringList offered = dialog.nameFilters();
    const bool isOffered = !typed.isEmpty() && std::any_of(offered.begin(), offered.end(), [&](const QString& filter) {
        return filter.contains(QRegularExpression(QStringLiteral(R"(\*\.%1\b)").arg(QRegularExpression::escape(typed)),
                                                  QRegularExpression::CaseInsensitiveOption));
    });
    return extension.isEmpty() || isOffered ? path : path + QLatin1Char('.') + extension;
}

bool AgreesToReplace(QWidget* parent, const QString& path)
{
    const QString question = QFileDialog::tr("%1 already exists.\nDo you want to replace it?");
    return QMessageBox::warning(parent, QFileDialog::tr("Save As"), question.arg(QFileInfo(path).fileName()),
                                QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

} // namespace

QString AskSavePath(QWidget* parent, const QString& caption, const QString& startPath, const QStringList& filters,
                    QString* selectedFilter)
{
    const QFileInfo start(startPath);
    SaveDialog dialog(parent, caption, start.path());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setFileMode(QFileDialog::AnyFile);
    // Not by the dialog itself: some desktops ask before the extension is there.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);

    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        if (selectedFilter && filters.contains(*selectedFilter))
            dialog.selectNameFilter(*selectedFilter);
    }
    dialog.selectFile(start.fileName());
    FitColumns(dialog);

    while (dialog.exec() == QDialog::Accepted) {
        const QString path = AddExtension(dialog.GetPath(), dialog);
        if (QFileInfo::exists(path) && !AgreesToReplace(&dialog, path))
            continue;
        if (selectedFilter)
            *selectedFilter = dialog.selectedNameFilter();
        return path;
    }
    return {};
}

bool MayWriteInstead(const QString& path, const QString& chosenPath)
{
    return !QFileInfo::exists(path) || QFileInfo(path) == QFileInfo(chosenPath) ||
           AgreesToReplace(QApplication::activeWindow(), path);
}

void FitColumns(QFileDialog& dialog)
{
    const auto* list = dialog.findChild<QTreeView*>();
    if (list == nullptr)
        return;
    QHeaderView& header = *list->header();
    header.setSectionResizeMode(QHeaderView::ResizeToContents);
    header.setSectionResizeMode(0, QHeaderView::Stretch); // the names
    header.setStretchLastSection(false);
}

} // namespace vx
