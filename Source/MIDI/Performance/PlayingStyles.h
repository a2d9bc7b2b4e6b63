#pragma once

#include <memory>
#include <vector>

namespace vx {

class CMidiMeasure;
class CMidiNoteGroup;

/// Adds the groups for swing and for random variation to those of a staff's measure, as far as the settings of its
/// document ask for them. After a change of those settings, call CMidi::RerenderAll.
void AddStyleGroups(CMidiMeasure& measure, std::vector<std::unique_ptr<CMidiNoteGroup>>& groups);

} // namespace vx
