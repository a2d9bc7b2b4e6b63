/*
 * Looks a text up by its id and translates it at each call, with its meaning as context.
 */
#include "Resources/ResourceTables.h"

#include "Resources/ResourceData.h"

#include <QObject>

namespace vx {

using namespace resources;

QString ResourceText(TextId id)
{
    const TextRow* row = FindRow(texts, textCount, id);
    return row && *row->text != '\0' ? QObject::tr(row->text, row->meaning) : QString();
}

} // namespace vx
