/*
 * Converts by way of a QString, so through UTF-16; malformed UTF-8 turns into replacement
 * characters there instead of an error.
 */
#include "Framework/Core/TextConversions.h"

#include <QString>

namespace vx {

std::string U32ToUtf8String(const std::u32string& text) { return QString::fromStdU32String(text).toStdString(); }
std::u32string Utf8ToU32String(const std::string& text) { return QString::fromStdString(text).toStdU32String(); }
std::wstring Utf8ToWString(const std::string& text) { return QString::fromStdString(text).toStdWString(); }

} // namespace vx
