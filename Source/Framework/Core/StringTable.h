#pragma once

#include "Framework/Core/String.h"

#include <initializer_list>

namespace vx {

/// The text of a string id in the user's language; empty when there is none.
CString StringTableText(uint32_t id);

/// The text with its placeholders replaced: "%1" to "%9" by the first nine arguments, "%A" to "%Z" by the next ones.
/// A placeholder without an argument becomes "?"; any other "%" stays.
CString FormatPlaceholders(const char* text, std::initializer_list<const char*> arguments);

/// The text of a string id with its placeholders replaced.
CString FormatStringById1(uint32_t id, const char* first);
CString FormatStringById2(uint32_t id, const char* first, const char* second);

} // namespace vx
