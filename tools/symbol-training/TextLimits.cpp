/*
 * Measures how far the answers of a character net can be relied on and writes a table of limits
 * for its scores. TextLimits loads the given weights, ranks two candidates for each sample and
 * collects the scores under the code that came first. FindLimits then tries a fixed grid of limit
 * pairs on each group, once for each permitted share of wrong answers. The result is text with one
 * line for each code that was answered at least once.
 */
#include "TextLimits.h"

#include "Check.h"

#include "Recognition/neural/SymbolCodes.h"

#include <iomanip>
#include <map>
#include <sstream>

namespace vx::training {

namespace {

struct Answer
{
    float first, second;
    bool right;
};

// The initial values let no probability between 0 and 1 pass. They remain when no pair of limits
// meets the demand, or when a group has no right answer at all.
struct Limits
{
    float first = 1, second = 0;
    double kept = 0; // share of the right answers that pass them
};

/// The limits that keep most answers while the wrong ones among them stay below the share.
Limits FindLimits(const std::vector<Answer>& answers, double wrongShare)
{
    constexpr float FirstSteps[] = {0,    0.1F, 0.2F, 0.3F,  0.4F,  0.5F,  0.6F,
                                    0.7F, 0.8F, 0.9F, 0.95F, 0.98F, 0.99F, 0.995F};
    constexpr float SecondSteps[] = {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.3F, 0.5F, 0.95F, 1};
    int allRight = 0;
    for (const Answer& answer : answers)
        allRight += answer.right;
    Limits best;
    for (float first : FirstSteps)
        for (float second : SecondSteps) {
            // Both comparisons are strict, so a score equal to its limit does not pass.
            int right = 0, wrong = 0;
            for (const Answer& answer : answers)
                if (answer.first > first && answer.second < second)
                    ++(answer.right ? right : wrong);
            // The share refers to all right answers of the group, not to those that pass; max
            // avoids a division by zero when there are none.
            const double kept = double(right) / std::max(1, allRight);
            // With a share of 0.01, 300 right and 3 wrong answers are accepted (3 <= 3.03), but 4
            // wrong ones are not (4 > 3.04). On equal kept shares the earlier pair stays, which
            // has the lower first limit, then the lower second one.
            if (wrong <= wrongShare * (right + wrong) && kept > best.kept)
                best = {first, second, kept};
        }
    return best;
}

} // namespace

std::string TextLimits(const std::vector<float>& table, const SampleSet& samples)
{
    constexpr int Side = trevakin::NetShape::Input;
    trevakin::LearnedNet net(trevakin::NetId::AllNet);
    net.Load(table.data(), table.size());
    std::map<int, std::vector<Answer>> answers; // by the code of the first candidate
    for (std::size_t i = 0; i < samples.Count(); ++i) {
        const trevakin::Image picture{Side, Side, 1, {samples.Picture(i), samples.Picture(i) + SampleSet::Pixels}};
        // The size of the ranking asks for two candidates, and both are read below.
        trevakin::ComplexSymbolData request{{0, 0, Side, Side}, std::vector<trevakin::RankedSymbol>(2)};
        net.Rank(picture, request);
        const auto& [first, second] = std::pair(request.ranking[0], request.ranking[1]);
        const int kind = samples.classes[i];
        // A picture without a class counts as wrong whatever the net answers.
        const bool right = kind >= 0 && SameAnswer(trevakin::NetId::AllNet, net.SymbolCodeOf(kind), first.code);
        // Grouped by the answer, not by the true class, because the limits are looked up by the
        // first candidate.
        answers[first.code].push_back({first.probability, second.probability, right});
    }

    std::ostringstream text;
    text
        << "# For each character: the score that its first candidate has to exceed, the score that the second one has\n"
           "# to stay below, and the share of right answers that pass both. First for 99 % right answers, then for 90 "
           "%.\n"
           "# Measured on text faces that no training saw; 15 % of the pictures show no character.\n"
        << std::fixed;
    for (const auto& [code, own] : answers) {
        // Code 34, for example, is written as A, character 65.
        text << char(code + 31);
        // The order of the shares has to match the header text above, 99 % before 90 %.
        for (double wrongShare : {0.01, 0.1}) {
            const Limits limits = FindLimits(own, wrongShare);
            text << std::setprecision(3) << '\t' << limits.first << '\t' << limits.second << '\t'
                 << std::setprecision(2) << limits.kept;
        }
        text << '\n';
    }
    return text.str();
}

} // namespace vx::training
