#pragma once

#include "Recognition/detection/GlyphFeatureExtractor.h"

#include <array>
#include <functional>
#include <map>
#include <string>
#include <string_view>

namespace vx {

/// A two-class support vector machine with a linear kernel, on features as they are measured. Its support vectors are
/// added up into one.
struct SvmModel
{
    std::array<double, GlyphFeatureExtractor::FeatureCount> weights{};
    double rho = 0;
};

/// One whole number for each feature.
using FeatureRow = std::array<int, GlyphFeatureExtractor::FeatureCount>;

/// The lowest and highest values of all the glyphs of one class.
struct ClassRange
{
    FeatureRow lowest{}, highest{};
};

/// Tells italic letters from upright ones by all features but one.
struct ItalicModel
{
    static constexpr int FeatureCount = GlyphFeatureExtractor::FeatureCount - 1;
    static constexpr int FeatureAt(int index) { return index < 146 ? index : index + 1; }

    std::array<double, FeatureCount> scale{}, offset{}, weights{};
    double bias = 0;
};

/// Scores each of the ten digits against everything else, by the first features.
struct DigitModel
{
    static constexpr int FeatureCount = 69, Digits = 10;

    std::array<double, FeatureCount> scale{}, offset{};
    std::array<std::array<double, FeatureCount>, Digits> weights{};
    std::array<double, Digits> bias{};
    std::array<int, Digits> lowest{}, highest{}; ///< of the first feature, which tells the proportions
};

/// All that our own text engine has learned. tools/ocr-training makes it.
struct OcrModels
{
    std::map<std::string, SvmModel, std::less<>> nodes;    ///< by the name of the node in the tree
    std::map<std::string, ClassRange, std::less<>> ranges; ///< by the label of the class
    std::map<std::string, SvmModel, std::less<>> joined;   ///< by the letters that are joined
    FeatureRow rangeWidths{};                              ///< more than any two values of a feature can differ
    ItalicModel italic;
    DigitModel digits;
};

/// The tables of data/ocr/, read at the first call and shared by all threads.
const OcrModels& BuiltInOcrModels();

} // namespace vx
