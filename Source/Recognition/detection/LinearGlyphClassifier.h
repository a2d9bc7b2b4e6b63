#pragma once

#include "Recognition/detection/GlyphFeatureExtractor.h"
#include "Recognition/detection/NormalizedPictureInterfaceOld.h"

#include <string_view>

namespace vx {

/// Says which of three kinds a cut-out glyph is: each kind weighs the glyph's features, and the best sum above 0 wins.
class LinearGlyphClassifier
{
public:
    static constexpr int Classes = 3;

    /// The trained values; every feature is brought to the range from 0 to 1 before it is weighed.
    struct Table
    {
        double scales[GlyphFeatureExtractor::FeatureCount];
        double offsets[GlyphFeatureExtractor::FeatureCount];
        double weights[GlyphFeatureExtractor::FeatureCount][Classes];
        double biases[Classes];
    };

    LinearGlyphClassifier(const Table& table, std::string_view labels, char noClass);
    LinearGlyphClassifier(const LinearGlyphClassifier&) = delete;
    LinearGlyphClassifier& operator=(const LinearGlyphClassifier&) = delete;

    /// The label of the glyph that fills the image with its ink set.
    char Classify(const CImage& image);

    // About the last glyph
    double BestScore() const { return bestScore; }  ///< 0 when no class was above it
    int SecondClass() const { return secondClass; } ///< -1 when there was none
    const CVector& Features() const { return features; }

protected:
    /// A built-in table; throws std::runtime_error when it is missing.
    static const Table& FindTable(std::string_view name);

private:
    const Table& table;
    std::string_view labels;
    char noClass;
    CNormalizedPictureInterfaceOld picture;
    GlyphFeatureExtractor extractor;
    CVector features{GlyphFeatureExtractor::FeatureCount};
    double bestScore = 0;
    int secondClass = -1;
};

/// "1" for a small note with its stem, "2" for one with a slash, "0" for anything else, a blank when none fits.
class GraceNoteGlyphClassifier : public LinearGlyphClassifier
{
public:
    GraceNoteGlyphClassifier() : LinearGlyphClassifier(FindTable("graceNotes"), "012", ' ') {}
};

/// "C" for a coda, "S" for a segno, "0" for anything else.
class CodaSegnoGlyphClassifier : public LinearGlyphClassifier
{
public:
    CodaSegnoGlyphClassifier() : LinearGlyphClassifier(FindTable("codaSegno"), "CS0", '0') {}
};

} // namespace vx
