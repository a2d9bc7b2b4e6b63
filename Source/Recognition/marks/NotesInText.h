#pragma once

namespace vx {

class CLocMgrSet;

/// Marks the notes of metronome marks and the frames of rehearsal letters as explained.
void HideNotesInText(CLocMgrSet& set);

} // namespace vx
