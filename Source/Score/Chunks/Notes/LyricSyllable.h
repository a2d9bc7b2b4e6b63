#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// What is sung on one note in one line of lyrics. One without a text only fills the gap below a later line.
struct LyricSyllable
{
    enum Separator : char
    {
        EndOfWord = ' ',
        Hyphen = '-',
        Extender = '_'
    };

    CString text;
    char separator = EndOfWord; ///< Says what joins it to the next syllable.
    int32_t line = 0;           ///< The index of its verse.

    bool IsEmpty() const { return text.IsEmpty(); }
    /// Whether it is only the line or the hyphen under a note on which the syllable before it goes on.
    bool IsHeldOn() const;
    /// Joins the syllables of two events that become one. Returns false when both are empty.
    bool Append(const LyricSyllable& other);

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
