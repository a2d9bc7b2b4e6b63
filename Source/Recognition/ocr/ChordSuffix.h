#pragma once

namespace vx {

class CString;
struct CGuitarChunkData;

/// Whether the whole of a recognised word is the name of a chord, which the record then gets. It knows how the engines
/// usually misread such names.
bool InterpretChordSuffix(const CString& word, CGuitarChunkData& chord);

} // namespace vx
