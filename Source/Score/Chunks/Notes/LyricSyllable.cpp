/*
 * Joins, reads and writes single lyric syllables; an empty one is stored as its flag alone,
 * without its line.
 */
#include "Score/Chunks/Notes/LyricSyllable.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

bool LyricSyllable::IsHeldOn() const { return text == CString(Extender, 1) || text == CString(Hyphen, 1); }

bool LyricSyllable::Append(const LyricSyllable& other)
{
    if (other.IsEmpty())
        return !IsEmpty();
    if (IsEmpty()) {
        *this = other;
    }
    else {
        // The joined syllable leads on to what followed the later one, so that one's separator
        // counts: "glo" with a hyphen and "ri" at a word's end give "glori" at a word's end.
        text += other.text;
        separator = other.separator;
    }
    return true;
}

void LyricSyllable::Read(CEnfInStream& stream)
{
    if (stream.Read<uint8_t>() == 1) // empty
        return;
    line = stream.Read<uint8_t>();
    separator = stream.Read<char>();
    text = stream.ReadString();
}

void LyricSyllable::Write(CEnfOutStream& stream) const
{
    stream.Write<bool>(IsEmpty());
    if (IsEmpty())
        return;
    stream.Write<uint8_t>(static_cast<uint8_t>(line));
    stream.Write<char>(separator);
    stream.WriteString(text);
}

} // namespace vx
