#pragma once

#include "MIDI/ChannelState.h"

#include <map>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CStaff;

/// What the MIDI events of a staff have set for its voices: a volume, pedal or bend also holds for the music behind
/// them.
using StaffControls = std::map<int, ChannelState>;

/// Returns those that hold where a bar begins.
StaffControls FindControlsBefore(const CStaff& staff, int bar);

/// Returns what a staff has in this score whoever writes for it, such as its place among the others, its program, and
/// the volume with which it begins. Music from elsewhere takes that up, but not a fade-out before it.
StaffControls FindMix(const CStaff& staff, int bar);

/// Adds what belongs to the notes of music from elsewhere: its loudness, bends and pedals.
StaffControls AddPlaying(StaffControls mix, const StaffControls& ofMusic);

/// Has the music of a measure begin with these, whatever was set before it. What the measure itself sets there stays.
void BeginWithControls(CEditTransaction& transaction, CMeasure& measure, const StaffControls& wanted);

/// Has the music behind an edit begin as it did, when that takes away what sets the controls:
///
///     const ControlsBehind controls({&measure});
///     measure.DeleteMusicWithUndo(transaction);
///     controls.Restore(transaction);
class ControlsBehind
{
public:
    explicit ControlsBehind(const std::vector<const CMeasure*>& going);
    void Restore(CEditTransaction& transaction) const;

private:
    std::vector<std::pair<CMeasure*, StaffControls>> measures;
};

} // namespace vx
