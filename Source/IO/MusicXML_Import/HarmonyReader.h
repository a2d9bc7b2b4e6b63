#pragma once

#include <cstdint>
#include <memory>

namespace vx {

class CGuitarChordChunk;
struct CVXXmlElement;

namespace musicxml {

/// Returns the chord symbol of a harmony element, with its diagram; null when it has no root, or no kind that is known.
std::unique_ptr<CGuitarChordChunk> ReadHarmony(const CVXXmlElement& harmony, int32_t id);

} // namespace musicxml
} // namespace vx
