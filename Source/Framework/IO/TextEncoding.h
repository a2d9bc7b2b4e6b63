#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <string_view>

namespace vx {

/// How a text in an ENF file is encoded. Any other value means UTF-8, the only one that is written.
enum class EnfTextEncoding : uint8_t
{
    Latin1 = 1,
    Japanese = 2, ///< ISO-2022-JP, EUC-JP or Shift_JIS: told by the bytes
    Utf8 = 3
};

/// The text in UTF-8.
CString DecodeText(std::string_view bytes, EnfTextEncoding encoding);

/// At most this many bytes of a UTF-8 text, cut between two characters.
std::string_view CutText(std::string_view text, size_t maximum);

} // namespace vx
