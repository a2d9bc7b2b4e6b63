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

/// Whether the network looks at a square around a point. Only then can any window on a scene be given its answer.
bool CanLabel(trevakin::NetId id);
/// The right answers for these windows. One that is neither on a symbol nor clear of it is left out.
std::vector<Question> LabelQuestions(const Scene& scene, trevakin::NetId id, const std::vector<XYWHRect>& windows,
                                     Random& random);
/// Many more places than QuestionsAbout has that could be taken for a symbol, but are none.
std::vector<Question> SuspectsOn(const Scene& scene, trevakin::NetId id, Random& random);

} // namespace vx::training
