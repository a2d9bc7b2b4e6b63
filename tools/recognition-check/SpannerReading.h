#pragma once

#include "PageRun.h"

#include <array>

namespace vx {

class CScore;

constexpr std::array SpannerKinds = {"tie", "slur", "hairpin", "ending", "tuplet"};

/// A spanner of a page, as a line such as "tie 1 2.950 3.071 -3". A place is the number of a system, from 0, and the
/// share of its width before the middle of a note, or before a barline.
struct SpannerWord
{
    std::string kind;
    int staff = 0; ///< within the system
    double from = 0;
    double to = 0; ///< of an ending that stays open: 0
    /// Of a tie its steps from the middle line, of a hairpin 1 when it opens and -1 when it closes, of an ending a bit
    /// for each number, of a tuplet its number.
    int value = 0;
};
using SpannerWords = std::vector<SpannerWord>;

SpannerWords ExpectedSpanners(const std::string& pathWithoutEnding); ///< from NAME.spanners
SpannerWords SpannersOf(const CScore& recognized);
SpannerWords RecognizedSpanners(const std::string& path); ///< of the finished score of a page file

/// A spanner is right with both its ends and its value. One that overlaps no printed one of its kind is invented.
struct SpannerScore
{
    static SpannerScore Of(const SpannerWords& expected, SpannerWords found);
    void operator+=(const SpannerScore& other);

    std::vector<Tally> tallies{SpannerKinds.size()};
    std::string mistakes; ///< a line for each that is missing (-), has a wrong end or value (?), or is invented (+)
};

} // namespace vx
