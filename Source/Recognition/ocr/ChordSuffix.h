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

} // namespace vx
