#pragma once

#include <string>

namespace vx {

class CString;
struct CGuitarChunkData;

/// Whether the whole of a recognised word is the name of a chord, which the record then gets. It knows how the engines
/// usually misread such names.
bool InterpretChordSuffix(const CString& word, CGuitarChunkData& chord);

/// Whether it is spelt as names are, and nothing was misread.
bool ReadChordName(std::string name, CGuitarChunkData& chord);

/// Whether some usual name has the second character right behind the first. A "%" is a flat, as is a "b".
bool MayFollowInChord(char before, char character);

} // namespace vx
