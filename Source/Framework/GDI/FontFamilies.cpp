/*
 * Takes the family names from Qt's font database and sorts them by their bytes, so capitals come
 * before small letters.
 */
#include "Framework/GDI/FontFamilies.h"

#include <QFontDatabase>

#include <algorithm>
#include <cstring>

namespace vx {

void FillFontFamilies(std::vector<CString>& families)
{
    const QStringList names = QFontDatabase().families(QFontDatabase::Latin);
    families.assign(names.begin(), names.end());
    std::sort(families.begin(), families.end(), [](const char* a, const char* b) { return std::strcmp(a, b) < 0; });
}

} // namespace vx
