#pragma once

#include "Scene.h"

namespace vx::training {

/// A rectangle that the program would ask about, with the right answer: a symbol code, or a linear classifier's class.
struct Question
{
    XYWHRect window;
    int code;
};

/// What the detectors would ask on the scene's page: its symbols, seen through slightly misplaced
/// windows, and everything else that they could take for them.
std::vector<Question> QuestionsAbout(const Scene& scene, Subject subject, Random& random);

} // namespace vx::training
