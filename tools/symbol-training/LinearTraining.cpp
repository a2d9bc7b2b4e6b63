/*
 * Gathers cut-out glyphs of known class, fits a linear classifier with three classes to them and
 * measures how often it is right. PaintGlyphs takes its samples from painted scenes, TrainLinear
 * turns them into a table, and CheckLinear counts the right answers of a table. Training and
 * checking both go through Scores, so a change to its formula reaches both, and the classifier
 * that is given the finished table must compute the same.
 */
#include "LinearTraining.h"

#include "Questions.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <sstream>

namespace vx::training {

namespace {

constexpr int InputCount = GlyphFeatureExtractor::FeatureCount, Classes = LinearGlyphClassifier::Classes;
using Table = LinearGlyphClassifier::Table;

CImage CutOut(const trevakin::Image& page, const XYWHRect& window)
{
    CImage image(window.width, window.height);
    for (int y = 0; y < window.height; ++y)
        for (int x = 0; x < window.width; ++x)
            if (page.Row(window.y + y)[window.x + x] < 128)
                image.SetPixel(x, y, 1);
    return image;
}

// The biases are subtracted while the weighted features are added, so training has to move the two
// in opposite directions.
std::array<double, Classes> Scores(const Table& table, const std::array<float, InputCount>& features)
{
    std::array<double, Classes> scores{-table.biases[0], -table.biases[1], -table.biases[2]};
    for (int i = 0; i < InputCount; ++i)
        for (int kind = 0; kind < Classes; ++kind)
            scores[kind] += (features[i] * table.scales[i] + table.offsets[i]) * table.weights[i][kind];
    return scores;
}

/// Brings every feature of these samples to the range from 0 to 1.
void FindRanges(Table& table, const GlyphSamples& samples)
{
    // Where values run from 2 to 6, the scale is 0.25 and the offset -0.5: 2 becomes 0 and 6
    // becomes 1. At least one sample is needed, and samples not measured here may land outside the
    // range.
    for (int i = 0; i < InputCount; ++i) {
        float least = samples.features[0][i], most = least;
        for (const auto& features : samples.features) {
            least = std::min(least, features[i]);
            most = std::max(most, features[i]);
        }
        // A feature with the same value in all samples gets scale and offset 0 and so adds nothing
        // to any score.
        table.scales[i] = most > least ? 1.0 / (most - least) : 0;
        table.offsets[i] = -least * table.scales[i];
    }
}

} // namespace

// Each scene takes the next seed. Painting goes on until all three classes have their number, so
// the subject's scenes must bring up each of them.
GlyphSamples PaintGlyphs(Subject subject, int perClass, bool heldBack, std::uint32_t seed)
{
    GlyphSamples samples;
    // The classifier itself finds the features; what it answers without values does not matter.
    const Table none{};
    LinearGlyphClassifier classifier(none, "012", ' ');
    std::array<int, Classes> left{perClass, perClass, perClass};
    while (left != std::array<int, Classes>{}) {
        Random random(seed++);
        const Scene scene(subject, heldBack, random);
        for (const Question& question : QuestionsAbout(scene, subject, random)) {
            if (left[question.code] == 0)
                continue;
            --left[question.code];
            samples.images.push_back(CutOut(scene.Page(), question.window));
            // Has to come before the features are read, since they are those of the picture
            // classified last.
            classifier.Classify(samples.images.back());
            samples.features.emplace_back();
            for (int i = 0; i < InputCount; ++i)
                samples.features.back()[i] = float(classifier.Features().GetAt(i));
            samples.classes.push_back(question.code);
        }
    }
    return samples;
}

Table TrainLinear(const GlyphSamples& samples)
{
    Table table{};
    FindRanges(table, samples);
    constexpr int Passes = 40;
    constexpr double Shrink = 1e-6; // keeps the weights small where the samples do not care
    std::vector<int> order(samples.classes.size());
    for (std::size_t i = 0; i < order.size(); ++i)
        order[i] = int(i);
    // The fixed seed gives the same order of samples in each run.
    Random random(1);
    for (int pass = 0; pass < Passes; ++pass) {
        // Falls evenly from 0.05 in the first pass to 0.00125 in the last, so that late samples
        // only refine the weights.
        const double rate = 0.05 * (1 - double(pass) / Passes);
        for (std::size_t i = order.size() - 1; i > 0; --i)
            std::swap(order[i], order[random.Below(int(i) + 1)]);
        for (int sample : order) {
            const auto& features = samples.features[sample];
            std::array<double, Classes> shares = Scores(table, features);
            // With the best score taken off, the largest exponential is 1: none can overflow, and
            // the shares stay the same.
            const double best = *std::max_element(shares.begin(), shares.end());
            double all = 0;
            for (double& share : shares)
                all += share = std::exp(share - best);
            // With shares of 0.5, 0.3 and 0.2, class 0 being right and a rate of 0.05, the steps
            // are -0.025, 0.015 and 0.01.
            for (int kind = 0; kind < Classes; ++kind) {
                // These errors add up to nothing, and so do the scores: the best one is always above 0.
                const double step = rate * (shares[kind] / all - (samples.classes[sample] == kind));
                table.biases[kind] += step;
                for (int i = 0; i < InputCount; ++i)
                    table.weights[i][kind] -= step * (features[i] * table.scales[i] + table.offsets[i]) +
                                              rate * Shrink * table.weights[i][kind];
            }
        }
    }
    return table;
}

std::string CheckLinear(const Table& table, const GlyphSamples& samples)
{
    std::array<int, Classes> right{}, all{};
    for (std::size_t i = 0; i < samples.classes.size(); ++i) {
        const std::array<double, Classes> scores = Scores(table, samples.features[i]);
        // Of equal scores the lowest class wins.
        const int answer = int(std::max_element(scores.begin(), scores.end()) - scores.begin());
        ++all[samples.classes[i]];
        right[samples.classes[i]] += answer == samples.classes[i];
    }
    std::ostringstream text;
    text << std::fixed << std::setprecision(1);
    // Three right out of four print as "75.0 %"; a class without samples prints 0.0 % instead of
    // dividing by zero.
    for (int kind = 0; kind < Classes; ++kind)
        text << (kind ? ", " : "") << 100.0 * right[kind] / std::max(1, all[kind]) << " %";
    return text.str();
}

} // namespace vx::training
