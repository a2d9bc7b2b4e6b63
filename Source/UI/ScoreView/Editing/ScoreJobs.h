#pragma once

#include "Resources/ResourceTables.h"
#include "UI/ScoreView/Editing/JobSettings.h"

#include <functional>
#include <vector>

/// Edits that take a while. Each job is one step, runs behind a progress dialog, and ends with the score shown anew. It
/// returns false, and has changed nothing, when the user cancels it.
namespace vx {

class CPart;
class CStaff;
class DocumentPageSetup;
class ScoreContext;

/// The stages run in turn on another thread, and must not touch a window. A Cancel is heeded between two of them.
bool RunJob(ScoreContext& context, TextId name, const std::vector<std::function<void()>>& stages);

bool ApplyStaffChanges(ScoreContext& context, CStaff& clicked, const StaffChanges& wanted);
/// All percussion staves of the current part get what has changed in the map. Each keeps its lines.
bool ApplyPercussionMap(ScoreContext& context, const DrumSetMap& before, const DrumSetMap& after);
bool ApplyPageSetup(ScoreContext& context, const DocumentPageSetup& setup, const CPart* onlyPart); ///< Null for all.
bool ApplyFormat(ScoreContext& context, const ScoreFormat& format); ///< To the current part.

} // namespace vx
