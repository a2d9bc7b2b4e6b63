#pragma once

namespace vx {

class CCharRecognizer;

/// Looks for ink beside the letters of each chord name that nobody has read. Without its raised 7 or its sign, it would
/// be the name of another chord, so it gets that character, or else the mark of an unread one.
void CompleteChordNames(CCharRecognizer& recognizer);

} // namespace vx
