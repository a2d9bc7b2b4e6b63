#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// What is sung on one note in one line of lyrics. Without a text it only keeps the place.
struct LyricSyllable
{
    enum Separator : char
    {
        EndOfWord = ' ',
        Hyphen = '-',
        Extender = '_'
    };

    CString text;
    char separator = EndOfWord; ///< what joins it to the next syllable
    int32_t line = 0;           ///< the verse
    int32_t width = 0;          ///< as it was last measured for layout

    bool IsEmpty() const { return text.IsEmpty(); }
    bool Append(const LyricSyllable& other); ///< when two events become one; false when both are empty

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
