/*
 * Reduces a text to bare words in a fixed order of steps.
 */
#include "Score/FoldedWords.h"

#include <QRegularExpression>

namespace vx {

QStringList FoldIntoWords(const QString& text)
{
    static const QRegularExpression marks(QStringLiteral("\\p{M}+")), others(QStringLiteral("[^\\p{L}\\p{N}]+"));
    constexpr QChar SharpS(0xDF);
    // Decomposing splits ö into o and a mark, which can then be removed: Größe becomes grosse.
    QString folded = text.toLower().replace(SharpS, QLatin1String("ss")).normalized(QString::NormalizationForm_D);
    return folded.remove(marks).split(others, Qt::SkipEmptyParts);
}

} // namespace vx
