/*
 * Learns linear support vector machines from painted samples for a tree of classes, for joined
 * letters, italics and digits. Lessons scales the features, and its Learn trains one two-sided
 * decision at several costs and keeps the one that does best on the held-out faces. The functions
 * below differ mainly in which samples they put on which side. The leaves are learned from what
 * the finished branches send them, so the branches must come first. Models are trained in parallel
 * on shared, unchanging lessons and stored afterwards by a single thread.
 */
#include "Learning.h"

#include "LinearSvm.h"
#include "Parallel.h"

#include "Recognition/ocr/SVM.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

namespace vx::training {

namespace {

constexpr int FeatureCount = GlyphFeatureExtractor::FeatureCount;
constexpr double Costs[] = {0.01, 0.1, 1, 10}; // of a mistake; each model takes the best for the held-out faces
// When fewer samples than this reach a leaf by mistake, samples of neighbouring classes fill up
// the number.
constexpr size_t FewestNegatives = 2000;       // of a leaf
constexpr int LeafWeight = 4;                  // of its own class: a rejected letter is lost to its word
constexpr int DigitWeight = 3;                 // against the other nine: the best digit also has to score above 0

// Nine letters of ten in a song are one of these: a doubtful glyph is rather a "t" than an "L", an "l" than a "1".
constexpr std::string_view CommonLetters = "etaoinsrhldcumg";
constexpr int CommonLetterWeight = 4;

/// The samples, with some of their features brought to the range from 0 to 1.
class Lessons
{
public:
    // Needs at least one sample, as the first one starts the ranges. The samples are kept by
    // reference and must outlive this object.
    Lessons(const Samples& samples, const std::vector<int>& features) : samples(samples), rows(samples.size())
    {
        std::array<int16_t, FeatureCount> lowest = samples[0].features, highest = lowest;
        // Counted apart for learned and held-out faces, with heldOut as the index, so that each
        // group is balanced in itself.
        std::map<std::string, int> counts[2];
        for (const Sample& sample : samples) {
            ++counts[sample.face->heldOut][sample.label];
            for (int i : features) {
                lowest[i] = std::min(lowest[i], sample.features[i]);
                highest[i] = std::max(highest[i], sample.features[i]);
            }
        }
        for (int i : features) {
            // A feature from 10 to 30 gets scale 0.05 and offset -0.5, so 20 becomes 0.5. One that
            // never varies gets scale 0, which avoids a division by zero and makes it 0
            // everywhere.
            scale.push_back(highest[i] > lowest[i] ? 1.0 / (highest[i] - lowest[i]) : 0);
            offset.push_back(-lowest[i] * scale.back());
        }
        for (size_t n = 0; n < samples.size(); ++n) {
            const Sample& sample = samples[n];
            for (size_t i = 0; i < features.size(); ++i)
                rows[n][i] = float(sample.features[features[i]] * scale[i] + offset[i]);
            // The constant 1 makes the last weight the bias of the decision.
            rows[n].back() = 1;
            // How often a class was painted does not count.
            auto& count = counts[sample.face->heldOut];
            // The class "1" is the yardstick: with 200 samples of it and 400 of "e", an "e" weighs
            // 0.5, and then 2 as a common letter. Both groups of faces therefore need samples of
            // "1", or their characters would weigh nothing.
            weights.push_back(sample.IsCharacter() ? float(count["1"]) / float(count[sample.label]) : 1);
            if (sample.label.size() == 1 && CommonLetters.find(sample.label) != CommonLetters.npos)
                weights.back() *= CommonLetterWeight;
        }
    }

    /// The function gives the number of a sample its side, 1 or -1, times any extra weight; 0 leaves it out.
    template <class SideOf>
    Weights Learn(SideOf sideOf) const
    {
        // Held-out samples never reach the training; they only judge its results.
        Examples training, heldOut;
        for (size_t n = 0; n < samples.size(); ++n)
            if (const float side = float(sideOf(n)); side != 0)
                (samples[n].face->heldOut ? heldOut : training)
                    .push_back({&rows[n], side > 0 ? 1.0F : -1.0F, weights[n] * std::abs(side)});

        Weights model{}, best{};
        double fewestMistakes = 1e99;
        // Each cost starts from the model of the one before, which saves steps. A score of exactly
        // 0 counts as a mistake, and on a tie the smaller cost stays.
        for (double cost : Costs) {
            model = TrainSvm(training, cost, model);
            double mistakes = 0;
            for (const Example& example : heldOut)
                mistakes += example.side * Score(model, *example.row) > 0 ? 0 : example.weight;
            if (mistakes < fewestMistakes) {
                fewestMistakes = mistakes;
                best = model;
            }
        }
        return best;
    }

    /// The same decision for features as they are measured.
    SvmModel Unscaled(const Weights& learned) const
    {
        SvmModel model;
        model.rho = -learned.back();
        for (int i = 0; i < FeatureCount; ++i) {
            model.weights[i] = learned[i] * scale[i];
            model.rho -= learned[i] * offset[i];
        }
        return model;
    }

    std::vector<double> scale, offset;

private:
    const Samples& samples;
    std::vector<Row> rows;
    std::vector<float> weights;
};

std::vector<int> FirstFeatures(int count)
{
    std::vector<int> features(count);
    std::iota(features.begin(), features.end(), 0);
    return features;
}

using Labels = std::set<std::string, std::less<>>;

// Goes down both sides of each branch; a name that has no branch is itself a leaf.
Labels LeavesBelow(std::string_view node)
{
    const SvmBranch* branch = FindSvmBranch(node);
    if (!branch)
        return {std::string(node)};
    Labels leaves = LeavesBelow(branch->sideOne);
    leaves.merge(LeavesBelow(branch->sideTwo));
    return leaves;
}

// Null for the root, which is on no branch's side.
const SvmBranch* ParentOf(std::string_view node)
{
    const auto parent = std::find_if(SvmBranches.begin(), SvmBranches.end(), [&](const SvmBranch& branch) {
        return branch.sideOne == node || branch.sideTwo == node;
    });
    return parent == SvmBranches.end() ? nullptr : &*parent;
}

// Each branch separates the leaves below its one side from those below the other. Samples of
// labels below neither give 0 and are left out.
void LearnBranches(const Samples& samples, const Lessons& lessons, OcrModels& models)
{
    const std::vector<SvmModel> learned = InParallel(SvmBranches.size(), [&](size_t index) {
        const Labels one = LeavesBelow(SvmBranches[index].sideOne), two = LeavesBelow(SvmBranches[index].sideTwo);
        return lessons.Unscaled(lessons.Learn(
            [&](size_t n) { return int(one.count(samples[n].label)) - int(two.count(samples[n].label)); }));
    });
    for (size_t index = 0; index < learned.size(); ++index)
        models.nodes[std::string(SvmBranches[index].node)] = learned[index];
}

/// A leaf learns to turn away what the branches send there by mistake; when that is little, its neighbours too.
void LearnLeaves(const Samples& samples, const Lessons& lessons, OcrModels& models)
{
    const Labels labels = LeavesBelow(SvmBranches[0].node);
    const std::vector<std::string> leaves(labels.begin(), labels.end());
    for (const std::string& leaf : leaves)
        models.nodes[leaf].rho = -1; // accepts everything
    const CSVM tree = BuildSvmTree(models);
    // The leaf at which the branches deliver each sample, right or wrong.
    const std::vector<std::string> arrivals =
        InParallel(samples.size(), [&](size_t n) { return tree.Classify(samples[n].Vector()); });

    const std::vector<SvmModel> learned = InParallel(leaves.size(), [&](size_t index) {
        const std::string& leaf = leaves[index];
        std::vector<float> sides(samples.size());
        size_t negatives = 0;
        for (size_t n = 0; n < samples.size(); ++n) {
            // Samples of the leaf's own class count on its side even if the branches lose them.
            // Strangers that arrive are negative, except joined letters, which are left out.
            sides[n] = samples[n].label == leaf ? LeafWeight : arrivals[n] == leaf && !samples[n].IsJoined() ? -1 : 0;
            negatives += sides[n] < 0;
        }
        // A leaf is always below the root, so it has a parent, and its neighbours are all leaves
        // under that parent.
        const Labels neighbours = LeavesBelow(ParentOf(leaf)->node);
        std::vector<size_t> others;
        for (size_t n = 0; n < samples.size(); ++n)
            if (sides[n] == 0 && neighbours.count(samples[n].label))
                others.push_back(n);
        // Spreads the choice evenly: with 500 negatives and 6000 others, 1500 are wanted and every
        // fourth is taken. With fewer others than wanted, an index comes up repeatedly and simply
        // sets the same sample again.
        for (size_t taken = 0; negatives + taken < FewestNegatives; ++taken)
            sides[others[taken * others.size() / (FewestNegatives - negatives)]] = -1;
        return lessons.Unscaled(lessons.Learn([&](size_t n) { return sides[n]; }));
    });
    for (size_t index = 0; index < leaves.size(); ++index)
        models.nodes[leaves[index]] = learned[index];
}

// One model for each label of joined letters, set against all other samples, single characters
// included.
void LearnJoinedLetters(const Samples& samples, const Lessons& lessons, OcrModels& models)
{
    std::set<std::string> labels;
    for (const Sample& sample : samples)
        if (sample.IsJoined())
            labels.insert(sample.label);
    const std::vector<std::string> all(labels.begin(), labels.end());
    const std::vector<SvmModel> learned = InParallel(all.size(), [&](size_t index) {
        return lessons.Unscaled(lessons.Learn([&](size_t n) { return samples[n].label == all[index] ? 1 : -1; }));
    });
    for (size_t index = 0; index < all.size(); ++index)
        models.joined[all[index]] = learned[index];
}

/// How far each feature can reach, by the way it is measured.
FeatureRow RangeWidths()
{
    constexpr int Side = GlyphGridSize;
    constexpr struct
    {
        int count, highest;
    } Groups[] = {
        {1, 98},              // proportions, which stop at 99
        {4 + 64, Side},       // lengths of runs
        {32 + 16, 100},       // shares of the directions and of the ink
        {2, Side * Side / 2}, // numbers of runs
        {32 + 32, Side},      // margins and projections
    };
    FeatureRow widths;
    auto next = widths.begin();
    for (const auto& group : Groups)
        next = std::fill_n(next, group.count, group.highest + 1);
    return widths;
}

// Takes in the held-out faces too, since the ranges are to span all print that is known.
void LearnRanges(const Samples& samples, OcrModels& models)
{
    models.rangeWidths = RangeWidths();
    for (const Sample& sample : samples) {
        if (!sample.IsCharacter() || sample.label == SharpSLabel)
            continue;
        // A new entry starts at 0, which would hold the minimum down, so the first sample sets the
        // lowest values itself.
        const auto [entry, isNew] = models.ranges.try_emplace(sample.label);
        auto& [lowest, highest] = entry->second;
        for (int i = 0; i < FeatureCount; ++i) {
            lowest[i] = isNew ? sample.features[i] : std::min<int>(lowest[i], sample.features[i]);
            highest[i] = std::max<int>(highest[i], sample.features[i]);
        }
    }
}

// Has lessons of its own because it uses a selection of the features, in the order of FeatureAt.
// Only letters take part: italic ones are positive, upright ones negative.
ItalicModel LearnItalic(const Samples& samples)
{
    std::vector<int> features = FirstFeatures(ItalicModel::FeatureCount);
    std::transform(features.begin(), features.end(), features.begin(), ItalicModel::FeatureAt);
    const Lessons lessons(samples, features);
    const Weights learned = lessons.Learn([&](size_t n) {
        return !samples[n].isLetter ? 0 : samples[n].face->italic ? 1 : -1;
    });

    // Unlike the tree's models, this one keeps scale and offset beside its weights, so features
    // must be scaled before the weights apply.
    ItalicModel model;
    std::copy(lessons.scale.begin(), lessons.scale.end(), model.scale.begin());
    std::copy(lessons.offset.begin(), lessons.offset.end(), model.offset.begin());
    std::copy_n(learned.begin(), model.weights.size(), model.weights.begin());
    model.bias = -learned.back();
    return model;
}

} // namespace

void LearnCharacters(const Samples& samples, OcrModels& models)
{
    models.italic = LearnItalic(samples);
    LearnRanges(samples, models);
    // One set of lessons serves branches, leaves and joined letters, so the scaling is worked out
    // once.
    const Lessons lessons(samples, FirstFeatures(FeatureCount));
    LearnBranches(samples, lessons, models);
    LearnLeaves(samples, lessons, models);
    LearnJoinedLetters(samples, lessons, models);
}

DigitModel LearnDigits(const Samples& samples)
{
    const Lessons lessons(samples, FirstFeatures(DigitModel::FeatureCount));
    // Each digit is learned against all other samples, whatever they are. All ten share one
    // scaling, which the model stores once.
    const std::vector<Weights> learned = InParallel(DigitModel::Digits, [&](size_t digit) {
        return lessons.Learn([&](size_t n) { return samples[n].label[0] == char('0' + digit) ? DigitWeight : -1; });
    });

    DigitModel model;
    std::copy(lessons.scale.begin(), lessons.scale.end(), model.scale.begin());
    std::copy(lessons.offset.begin(), lessons.offset.end(), model.offset.begin());
    for (int digit = 0; digit < DigitModel::Digits; ++digit) {
        std::copy_n(learned[digit].begin(), DigitModel::FeatureCount, model.weights[digit].begin());
        model.bias[digit] = -learned[digit].back();
    }
    // Starts at the largest value so that the first sample of a digit replaces it. Only feature 0
    // is limited this way.
    model.lowest.fill(INT16_MAX);
    for (const Sample& sample : samples)
        if (sample.IsCharacter()) {
            // The label serves as an index here, so every character among these samples has to be
            // a digit.
            const int digit = sample.label[0] - '0';
            model.lowest[digit] = std::min<int>(model.lowest[digit], sample.features[0]);
            model.highest[digit] = std::max<int>(model.highest[digit], sample.features[0]);
        }
    return model;
}

} // namespace vx::training
