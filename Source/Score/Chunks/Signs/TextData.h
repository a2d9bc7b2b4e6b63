#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// A text of several lines and its style. A value.
struct TextData
{
    std::vector<std::u32string> lines = {U""};
    int32_t styleIndex = 0; ///< in the score's text styles

    bool IsEmpty() const; ///< no line has anything in it
    void AppendLine(const CString& line);

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
