#pragma once

#include <memory>
#include <vector>

/// Fermatas and accelerandi. They change the tempo that is in force, which a mark any number of bars before them may
/// have set. So their groups only keep what is written, and all of a part are rendered together after each change.
namespace vx {

class CMidiMeasure;
class CMidiNoteGroup;
class CMidiPart;

/// For a measure of the special track: the groups of those that begin on any staff of its bar.
std::vector<std::unique_ptr<CMidiNoteGroup>> MakeTempoGroups(CMidiMeasure& measure);

void RenderTempoGroups(CMidiPart& part); ///< tempo events that stay the same are kept

} // namespace vx
