#pragma once

namespace vx {

class CLocMgrSet;

/// Reads dynamic marks letter by letter. The shapes of whole marks, which have been tried before, are those of today's
/// fonts; in old print, and in rows such as ppp, only the letters are the same. A mark that is read so replaces what
/// its shape was taken for.
void SpotDynamics(CLocMgrSet& set);

} // namespace vx
