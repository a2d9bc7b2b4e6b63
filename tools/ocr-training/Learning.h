#pragma once

#include "Samples.h"

#include "Recognition/ocr/OcrModels.h"

namespace vx::training {

/// Fills in the tree's nodes, the joined letters, the ranges of the classes and the italic model.
void LearnCharacters(const Samples& samples, OcrModels& models);

DigitModel LearnDigits(const Samples& samples);

} // namespace vx::training
