#pragma once

#include <QStringList>

namespace vx {

/// Returns the words of a text as they are compared: without accents, capitals and punctuation.
QStringList FoldIntoWords(const QString& text);

} // namespace vx
