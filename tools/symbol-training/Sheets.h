#pragma once

#include "LinearTraining.h"
#include "Samples.h"

#include <QImage>

#include <string>

namespace vx::training {

/// Pictures to be looked at: a row for each class with its code in front, at the end what belongs to no class.
void SaveSheet(trevakin::NetId id, const SampleSet& samples, const std::string& file);

/// Pictures for the program's own tests: as many in each row, one row for each class, nothing else.
void SaveExamples(trevakin::NetId id, const SampleSet& samples, const std::string& file);

/// The same for a linear classifier, each glyph stretched to 64 x 64 pixels.
void SaveExamples(const GlyphSamples& samples, const std::string& file);

void Save(const QImage& image, const std::string& file);

} // namespace vx::training
