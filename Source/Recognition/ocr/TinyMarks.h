#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CCharRecognizer;

// Marks that are no more than specks to the engine. They are looked for on its reference image, beside letters that
// have been read.

constexpr int SmallestPoint = 2; ///< pixels
constexpr int ThinHyphen = 2;    ///< rows; the engine reads no lower ones

bool HasStrokeAbove(const CCharRecognizer& recognizer, const CRect& dot); ///< as the dot of an exclamation mark has
bool HasDotBelow(const CCharRecognizer& recognizer, const CRect& stroke,
                 int baseline); ///< as an exclamation mark has it

// These answer an empty box where there is none.

/// A full stop behind a letter that stands on the baseline.
CRect FindTinyPoint(const CCharRecognizer& recognizer, const CRect& letter);
/// The first hyphen in the room between two syllables, if nothing else stands there.
CRect FindThinHyphen(const CCharRecognizer& recognizer, const CRect& room);
/// The part of a letter's box that is a hyphen which touches it, between those rows.
CRect FindStuckHyphen(const CCharRecognizer& recognizer, const CRect& letter, int top, int bottom);

} // namespace vx
