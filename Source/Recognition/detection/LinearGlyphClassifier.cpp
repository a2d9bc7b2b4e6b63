/*
 * Scores a glyph image with a linear model: the picture stretches it to a grid, the extractor
 * turns the grid into features, and Classify adds up the weighted features of each class and
 * compares the sums. The table and the labels are held by reference and by view, so both must
 * outlive the classifier.
 */
#include "Recognition/detection/LinearGlyphClassifier.h"

#include "Recognition/neural/TrainedTables.h"

#include <stdexcept>
#include <string>

namespace vx {

LinearGlyphClassifier::LinearGlyphClassifier(const Table& table, std::string_view labels, char noClass)
    : table(table), labels(labels), noClass(noClass)
{
    // The extractor reads the picture through this pointer at each Compute, so a copied classifier
    // would still look at the picture of the first one.
    extractor.SetPicture(&picture);
}

const LinearGlyphClassifier::Table& LinearGlyphClassifier::FindTable(std::string_view name)
{
    const TrainedTable found = FindTrainedTable(name);
    // The cast below holds only for a block laid out exactly like Table, and the size is what can
    // be checked of that.
    if (found.size != sizeof(Table))
        throw std::runtime_error("the trained values of " + std::string(name) + " are missing");
    return *static_cast<const Table*>(found.values);
}

char LinearGlyphClassifier::Classify(const CImage& image)
{
    picture.Attach(&image);
    extractor.Compute();
    int width = 0, height = 0;
    extractor.BuildFeatureVector(GlyphFeatureExtractor::FeatureCount, features, width, height);

    double scores[Classes] = {-table.biases[0], -table.biases[1], -table.biases[2]};
    for (int i = 0; i < GlyphFeatureExtractor::FeatureCount; ++i)
        for (int kind = 0; kind < Classes; ++kind)
            scores[kind] += (features.GetAt(i) * table.scales[i] + table.offsets[i]) * table.weights[i][kind];

    // Both searches start at 0, so a class with a sum of 0 or less is neither best nor second.
    // Scores of 0.2, 0.9 and 0.5 make class 1 the best and class 2 the second, which replaces
    // class 0.
    bestScore = 0;
    secondClass = -1;
    int bestClass = -1;
    double secondScore = 0;
    for (int kind = 0; kind < Classes; ++kind)
        if (scores[kind] > bestScore) {
            secondScore = bestScore;
            secondClass = bestClass;
            bestScore = scores[kind];
            bestClass = kind;
        }
        else if (scores[kind] > secondScore) {
            secondScore = scores[kind];
            secondClass = kind;
        }
    return bestClass < 0 ? noClass : labels[bestClass];
}

} // namespace vx
