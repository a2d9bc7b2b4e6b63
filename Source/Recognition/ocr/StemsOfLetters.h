#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CCharRecognizer;

/// What a glyph is that looks like an "m": that, or else "rn" or "ur" whose letters touch. Their stems stand at other
/// distances, or are joined below.
const char* ReadThreeStems(const CCharRecognizer& recognizer, const CRect& glyph);
/// Of what looks like "nn": whether an arch joins the two letters, which makes them "rm".
bool AreRAndM(const CCharRecognizer& recognizer, const CRect& pair);

} // namespace vx
