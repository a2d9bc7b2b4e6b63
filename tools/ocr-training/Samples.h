#pragma once

#include "Faces.h"

#include "Recognition/detection/GlyphFeatureExtractor.h"

#include <cstdint>
#include <memory>

namespace vx::training {

// The labels of what is no character
constexpr char BrokenText[] = "(text)", MusicScrap[] = "(music)";

/// One painted glyph as the classifiers see it.
struct Sample
{
    std::array<int16_t, GlyphFeatureExtractor::FeatureCount> features;
    std::string label;                   ///< a leaf of the tree, or the digit for the digit classifier
    const Face* face;                    ///< of the text that it stands in
    int size;                            ///< of an em, in pixels
    bool isLetter;                       ///< neither a figure nor a sign
    std::shared_ptr<const CImage> image; ///< ink is set

    bool IsCharacter() const { return label[0] != '('; }
    bool IsJoined() const; ///< several letters that are one glyph
    CVector Vector() const;
};
using Samples = std::vector<Sample>;

/// Characters of all classes in all faces, with broken text and scraps of music. Each round paints every character
/// once in every size.
Samples PaintCharacters(int rounds, uint32_t seed, bool onlyHeldOut = false);

/// Fret numbers, most of them on a line, and what else stands on the lines of a tablature.
Samples PaintDigits(int rounds, uint32_t seed);

} // namespace vx::training
