#pragma once

namespace vx {

/// What the user wants looked for. A new one has what the program's settings say.
struct RecognitionOptions
{
    RecognitionOptions();

    bool text;
    bool tuplets;
    bool pedals;
    bool bowingMarks;
    bool hymnalFonts;
    bool ossias;
    bool specialStaves; ///< tablature, percussion and split systems
    bool suppressFingerings;
};

} // namespace vx
