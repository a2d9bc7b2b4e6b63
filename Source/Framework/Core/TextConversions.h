#pragma once

#include <string>

namespace vx {

// Between UTF-8 and strings of whole code points
std::string U32ToUtf8String(const std::u32string& text);
std::u32string Utf8ToU32String(const std::string& text);
std::wstring Utf8ToWString(const std::string& text);

} // namespace vx
