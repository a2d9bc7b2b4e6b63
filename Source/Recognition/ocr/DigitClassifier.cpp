/*
 * Scores a glyph's features against a linear model of each digit and returns the best two. The
 * proportions are checked only after the ranking, so a digit that fails there is not replaced by
 * the next.
 */
#include "Recognition/ocr/DigitClassifier.h"

#include <utility>

namespace vx {

DigitReading ClassifyDigit(const DigitModel& model, const CVector& features)
{
    int best = DigitReading::None, second = DigitReading::None;
    double bestScore = 0, secondScore = 0;
    for (int digit = 0; digit < DigitModel::Digits; ++digit) {
        double score = -model.bias[digit];
        for (int i = 0; i < DigitModel::FeatureCount; ++i)
            score += (features.GetAt(i) * model.scale[i] + model.offset[i]) * model.weights[digit][i];
        if (score > bestScore) {
            // The former best moves down to second: scores of 2, 5 and 3 for 0, 1 and 2 give 1,
            // then 2.
            second = std::exchange(best, digit);
            secondScore = std::exchange(bestScore, score);
        }
        else if (score > secondScore) {
            second = digit;
            secondScore = score;
        }
    }

    // The first feature is the proportion.
    const auto ifInProportion = [&](int digit) {
        const double proportion = features.GetAt(0);
        return digit != DigitReading::None && model.lowest[digit] <= proportion && proportion <= model.highest[digit]
                   ? digit
                   : DigitReading::None;
    };
    return {ifInProportion(best), ifInProportion(second), best};
}

char DigitChar(int digit) { return digit >= 0 && digit < DigitModel::Digits ? char('0' + digit) : '_'; }

} // namespace vx
