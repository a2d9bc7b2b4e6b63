#pragma once

#include "Recognition/ocr/OcrModels.h"

namespace vx {

/// Which digit a glyph is. Each member is a digit or None.
struct DigitReading
{
    static constexpr int None = -1;

    int digit = None;       ///< the best one, if the glyph has its proportions
    int runnerUp = None;    ///< likewise the second best
    int bestScoring = None; ///< the best one, whatever its proportions
};

/// Only a digit that scores above 0 counts.
DigitReading ClassifyDigit(const DigitModel& model, const CVector& features);

char DigitChar(int digit); ///< "_" for anything but 0 to 9

} // namespace vx
