#pragma once

#include <memory>
#include <vector>

namespace vx {

class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;

/// Who goes back from the end of one bar to an earlier one has the volumes, pedals and bends again that were written
/// before that. A jump forward only ends what the bars in between would have ended, such as a pedal. Returns new events
/// that set the track's instruments so; programs are found by CMidiTrack::FindProgramsBehindJump.
std::vector<std::shared_ptr<CMidiTrackEvent>> MakeControlsBehindJump(const CMidiTrack& track, const CMidiSystem& left,
                                                                     const CMidiSystem& entered);

} // namespace vx
