#pragma once

#include "Framework/Core/String.h"
#include "Framework/Threads/UiLanguage.h"

namespace vx {

/// The PDF files that the build puts into the folder "Manuals" beside the program (tools/manuals).
enum class Manual
{
    UserGuide,
    QuickKeysMap,
    QuickReference
};

CString GetManualPath(Manual manual, UiLanguage language);

// In the user's language
bool HasManual(Manual manual);
void OpenManual(Manual manual); ///< Tells the user when it is missing.

} // namespace vx
