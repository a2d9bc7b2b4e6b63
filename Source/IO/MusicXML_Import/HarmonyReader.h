#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace vx {

class CGuitarChordChunk;
class CPart;
struct CVXXmlElement;

namespace musicxml {

/// Returns the chord symbol of a harmony element, with its diagram; null when it has no root, or no kind that is known.
std::unique_ptr<CGuitarChordChunk> ReadHarmony(const CVXXmlElement& harmony, int32_t id);

/// Returns what the harmony element prints behind the root; nothing where the score may choose that. Only for one of
/// which there is a chord symbol.
std::string ReadPrintedSuffix(const CVXXmlElement& harmony);
/// Lets the name of the chord look like that, if it means the same.
void SpellAsPrinted(CGuitarChordChunk& symbol, const std::string& suffix, bool longKinds);

/// Call it when all chord symbols are there. A file without any diagrams shows only names, and the user can choose to
/// see the diagrams of the library. Beside chords that have one, those without it stay so.
void ChooseChordAppearance(CPart& part);

} // namespace musicxml
} // namespace vx
