#pragma once

#include "Scene.h"

#include "Recognition/detection/LinearGlyphClassifier.h"

#include <array>
#include <string>
#include <vector>

namespace vx::training {

/// Cut-out glyphs with their features, each with its class.
struct GlyphSamples
{
    std::vector<CImage> images; // ink is set
    std::vector<std::array<float, GlyphFeatureExtractor::FeatureCount>> features;
    std::vector<int> classes;
};

GlyphSamples PaintGlyphs(Subject subject, int perClass, bool heldBack, std::uint32_t seed);

LinearGlyphClassifier::Table TrainLinear(const GlyphSamples& samples);

/// The share of right answers for each class, as text.
std::string CheckLinear(const LinearGlyphClassifier::Table& table, const GlyphSamples& samples);

} // namespace vx::training
