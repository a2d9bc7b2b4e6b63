#pragma once

#include "Questions.h"

namespace vx::training {

/// A scanned line of printed characters and the boxes that text recognition would ask AllNet about: whole characters,
/// their loose parts, and wrong cuts. The code of something that is no character is 0.
struct TextLine
{
    trevakin::Image page;
    std::vector<Question> questions;

    TextLine(bool onlyDigits, bool heldBack, Random& random);
};

} // namespace vx::training
