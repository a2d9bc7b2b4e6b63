#pragma once

namespace vx {

/// Rounds half down, first at the hundredths and then at the tenths: 2.55 gives 2, 2.56 gives 3. Negative values lose
/// their fraction. All glyph features go through this: the classifiers were trained on exactly these numbers.
int RoundFeature(double value);

} // namespace vx
