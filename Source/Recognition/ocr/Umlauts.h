#pragma once

#include "Framework/Core/String.h"

namespace vx {

// Until they are joined to words, the characters of our own text engine are one byte each. The German letters have
// these bytes.

constexpr char SharpSByte = '\xA7';

struct GermanLetter
{
    char base; ///< without its dots
    char byte;
    const char* utf8;
};

constexpr GermanLetter GermanLetters[] = {
    {'a', '\x8A', "ä"}, {'A', '\x80', "Ä"}, {'o', '\x9A', "ö"},      {'O', '\x85', "Ö"},
    {'u', '\x9F', "ü"}, {'U', '\x86', "Ü"}, {'\0', SharpSByte, "ß"},
};

/// A text that begins with a letter that can have dots becomes that umlaut.
inline void AddUmlautDots(CString& text)
{
    for (const GermanLetter& letter : GermanLetters)
        if (!text.IsEmpty() && text[0] == letter.base)
            text = letter.byte;
}

/// Any text but one of the seven bytes stays as it is.
inline void GermanLetterToUtf8(CString& text)
{
    for (const GermanLetter& letter : GermanLetters)
        if (text.GetLength() == 1 && text[0] == letter.byte)
            text = letter.utf8;
}

} // namespace vx
