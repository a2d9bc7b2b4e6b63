#pragma once

namespace vx {

class CMidiTrack;

/// Gives every note of a free track a voice from 0 to the highest one allowed, anew in each measure. Notes that begin
/// and end together share a voice. A chord that finds all voices busy joins the highest one, where it will be written
/// with ties.
void AssignVoices(CMidiTrack& track, int highestVoice);

} // namespace vx
