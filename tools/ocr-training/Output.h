#pragma once

#include "Samples.h"

#include "Recognition/ocr/OcrModels.h"

namespace vx::training {

/// Writes the four tables into the folder, each below the remark. Throws std::runtime_error when it cannot.
void WriteTables(const OcrModels& models, const std::string& folder, const std::string& remark);

/// How well the models read those of the samples that are in held-out faces.
void WriteReport(const OcrModels& models, const Samples& characters, const Samples& digits, const std::string& file);

/// A picture of the samples of one class. Those that the models do not read right are red.
void WriteSheet(const OcrModels& models, const Samples& characters, const std::string& label, const std::string& file);

/// A picture for the tests: fret numbers in held-out faces, a column for each digit, each in a square of 64 pixels.
void WriteFretSheet(const Samples& digits, const std::string& file);

} // namespace vx::training
