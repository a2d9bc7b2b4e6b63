#pragma once

#include <QString>
#include <QStringList>

class QFileDialog;
class QWidget;

namespace vx {

/// Asks under which name a file is to be saved. A name without an extension gets the first one of the chosen filter;
/// when there is such a file, the user agrees to replace it or chooses again. Empty when cancelled.
/// The filters read "Score files (*.enf *.xml)"; the one chosen is also answered in selectedFilter, where given.
QString AskSavePath(QWidget* parent, const QString& caption, const QString& startPath, const QStringList& filters,
                    QString* selectedFilter = nullptr);

/// For a caller that writes to another path than the user has chosen: asks him before that replaces a file.
bool MayWriteInstead(const QString& path, const QString& chosenPath);

/// Makes sizes and dates readable in Qt's own file dialog: its columns are narrower than what they show. The desktop's
/// dialogs stay as they are.
void FitColumns(QFileDialog& dialog);

} // namespace vx
