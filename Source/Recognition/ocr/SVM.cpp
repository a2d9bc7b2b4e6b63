/*
 * Labels a glyph by walking a binary tree of linear classifiers over its feature vector.
 * BuildSvmTree turns the table of branches into nested CSVM objects, and Classify goes down one
 * side at each node until a leaf accepts or rejects the glyph. The other functions work on the
 * same features but apart from the tree: one looks for joined letters, one measures how far a
 * glyph strays from what its class allows, and one tells italics.
 */
#include "Recognition/ocr/SVM.h"

#include <algorithm>

namespace vx {

namespace {

constexpr double LeastMeanExcess = 0.001; // over all features, as a share of what lies outside the class's range

} // namespace

// Most nodes split one class or a small family off; the last ones decide between the likest shapes.
const std::array<SvmBranch, 66> SvmBranches{{
    {"66", "65", "64"}, {"64", "sm", "st"}, {"65", "63", "sd"}, {"63", "62", "4"},  {"62", "61", "_L"},
    {"61", "60", "25"}, {"25", "2", "z"},   {"60", "59", "sq"}, {"59", "57", "58"}, {"58", "39", "_A"},
    {"39", "d", "q"},   {"57", "56", "si"}, {"56", "55", "49"}, {"49", "x", "_K"},  {"55", "54", "3"},
    {"54", "53", "_N"}, {"53", "52", "26"}, {"26", "v", "_Y"},  {"52", "51", "sa"}, {"51", "50", "e"},
    {"50", "48", "a"},  {"48", "47", "9"},  {"47", "46", "m"},  {"46", "45", "44"}, {"44", "o", "36"},
    {"36", "_G", "_Q"}, {"45", "43", "c"},  {"43", "42", "g"},  {"42", "41", "38"}, {"38", "5", "35"},
    {"35", "8", "s"},   {"41", "31", "37"}, {"37", "34", "k"},  {"34", "67", "32"}, {"32", "f", "y"},
    {"67", "33", "gs"}, {"33", "30", "04"}, {"04", "17", "h"},  {"17", "b", "sf"},  {"30", "29", "28"},
    {"28", "7", "_T"},  {"29", "27", "21"}, {"21", "19", "_E"}, {"19", "15", "r"},  {"15", "p", "_F"},
    {"27", "6", "23"},  {"23", "20", "_D"}, {"20", "18", "13"}, {"13", "w", "_M"},  {"18", "06", "09"},
    {"09", "_B", "_R"}, {"06", "02", "u"},  {"02", "n", "_H"},  {"31", "24", "11"}, {"11", "sh", "sn"},
    {"24", "22", "sl"}, {"22", "16", "sj"}, {"16", "14", "sr"}, {"14", "12", "ss"}, {"12", "10", "_J"},
    {"10", "08", "se"}, {"08", "07", "t"},  {"07", "05", "j"},  {"05", "03", "i"},  {"03", "01", "l"},
    {"01", "1", "_I"},
}};

// Null means that the node has no row of its own, which is how the constructor knows a leaf and
// ends its recursion.
const SvmBranch* FindSvmBranch(std::string_view node)
{
    const auto branch =
        std::find_if(SvmBranches.begin(), SvmBranches.end(), [&](const SvmBranch& row) { return row.node == node; });
    return branch == SvmBranches.end() ? nullptr : &*branch;
}

double SvmScore(const SvmModel& model, const CVector& features)
{
    double sum = 0;
    for (int i = 0; i < GlyphFeatureExtractor::FeatureCount; ++i)
        sum += model.weights[i] * features.GetAt(i);
    return sum - model.rho;
}

// The models compete by score, not in a tree. As the highest starts at 0, a model must score above
// that to count, and the result is empty when none does.
std::string FindJoinedLetters(const OcrModels& models, const CVector& features)
{
    std::string likeliest;
    double highest = 0;
    for (const auto& [letters, model] : models.joined)
        if (const double score = SvmScore(model, features); score > highest) {
            highest = score;
            likeliest = letters;
        }
    return likeliest;
}

CSVM::CSVM(const OcrModels& models, std::string_view node) : name(node), model(models.nodes.at(name))
{
    if (const SvmBranch* branch = FindSvmBranch(node)) {
        sideOne = std::make_unique<CSVM>(models, branch->sideOne);
        sideTwo = std::make_unique<CSVM>(models, branch->sideTwo);
    }
}

bool CSVM::Decide(const CVector& features) const { return SvmScore(model, features) > 0; }

std::string CSVM::Classify(const CVector& features) const
{
    if (sideOne)
        return (Decide(features) ? sideOne : sideTwo)->Classify(features);
    // A leaf has a model too, which may still refuse the glyph. The name stays behind the mark, so
    // "sh" refused is RejectMark followed by "sh".
    return Decide(features) ? name : RejectMark + name;
}

// The first row of the table has to be the root; the others are found by name, so their order is
// free.
CSVM BuildSvmTree(const OcrModels& models) { return {models, SvmBranches[0].node}; }

bool IsOutsideClassRange(const OcrModels& models, const CVector& features, std::string_view label)
{
    const auto found = models.ranges.find(label);
    // A label without a known range is never held to be outside.
    if (found == models.ranges.end())
        return false;
    const auto& [lowest, highest] = found->second;
    double sum = 0;
    for (int i = 0; i < GlyphFeatureExtractor::FeatureCount; ++i) {
        const double value = features.GetAt(i), excess = std::max(lowest[i] - value, value - highest[i]);
        // With a whole width of 10 and a class range from 2 to 6, a value of 7 adds 1 / (10 - 6 +
        // 2), about 0.17. Values within the range add nothing, so they cannot make up for others.
        if (excess > 0)
            sum += excess / (models.rangeWidths[i] - highest[i] + lowest[i]);
    }
    return sum / GlyphFeatureExtractor::FeatureCount >= LeastMeanExcess;
}

bool ClassifyItalic(const ItalicModel& model, const CVector& features)
{
    double sum = 0;
    for (int i = 0; i < ItalicModel::FeatureCount; ++i)
        sum += model.weights[i] * (features.GetAt(ItalicModel::FeatureAt(i)) * model.scale[i] + model.offset[i]);
    // A score of exactly 0 counts as italic, whereas Decide needs more than 0.
    return sum - model.bias >= 0;
}

} // namespace vx
