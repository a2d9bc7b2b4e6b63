#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CMidi;

/// Renders the model with the first of the program's own synthesisers that the user plays through, or else with the
/// first soundfont player, and encodes that. Both are progress jobs. Returns false when one fails or is cancelled; a
/// file that was there is then as it was. No other file remains. When it was a file that failed, the reason tells what
/// the system says, and which file; otherwise it stays as it is.
bool ExportMp3(CMidi& midi, const CString& path, CString* reason = nullptr);

} // namespace vx
