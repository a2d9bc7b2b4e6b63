#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CEnfInStream;
class CScore;
enum class ScoreLoadResult;

/// As CScore::LoadWithDialog, but leaves it to the caller what the user is told of a failure.
ScoreLoadResult LoadBehindDialog(CScore& score, CEnfInStream& stream);
/// Tells the user that a file was not loaded, and why. A result that is no failure is silent.
void TellOfFailedLoad(ScoreLoadResult result, const CString& path);

} // namespace vx
