#pragma once

#include "Scene.h"

namespace vx::training {

/// Lets the program recognise a scene, and returns every window that its detectors show to one network. They ask about
/// other things than a painter would think of: whatever has passed their tests of shapes.
std::vector<XYWHRect> RecordQuestions(const Scene& scene, trevakin::NetId id);

} // namespace vx::training
