#pragma once

#include <map>

/// Slurs, dynamics and other signs can stand over their notes or under them. A file or the user may say where, and the
/// layout is told so by this list.
namespace vx {

class CScoreObject;

/// For each slur, tuplet, dynamic mark or hairpin whose side is given, whether it lies below the notes. The others get
/// the usual side. Beams with notes on two staves have one only when they do not lie between the two. Texts, trills,
/// octave lines and pedal lines are only placed when their side is given.
using SymbolSides = std::map<const CScoreObject*, bool>;

} // namespace vx
