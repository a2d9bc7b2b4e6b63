#pragma once

#include "Score/Layout/NoteExtents.h"

#include <optional>
#include <vector>

/// Fingerings are texts: the numbers around the chords of recognised pages, and those that users write.
namespace vx {

class CNoteChunk;
class CTextChunk;
class CVerticalEventChunk;

constexpr char32_t CircledOne = U'\u2460'; ///< Numbers in circles name strings.

/// The figures of a bass are texts, too. Their style tells them from fingerings: its name is the same in all languages.
inline constexpr char StyleOfFigures[] = "Basso continuo";
bool IsFigureOfBass(const CTextChunk& text);

/// Returns how far the letters of a text reach, as heights.
Extent ExtentOfLetters(const CTextChunk& text);

/// Returns the chords that a number belongs to; null for other texts.
const CVerticalEventChunk* FindFingeredEvent(const CTextChunk& text);

/// Returns the note at whose left the number of its finger stands; null when that is over or under the chord.
const CNoteChunk* FindNoteBehind(const CTextChunk& fingering, const CVerticalEventChunk& event);

/// Returns whether a fingering stands below the chords of its event, or above them; several may stand over each other.
/// One that is far from all that goes its own ways: there is no answer.
std::optional<bool> StandsBelow(const CTextChunk& fingering, const CVerticalEventChunk& event);

/// Returns how far the chords of an event reach on one side, with their marks.
int32_t FindEdge(const CVerticalEventChunk& event, bool below);
/// Returns how far only their heads reach. A finger beyond these may stand beside the stem.
int32_t FindEdgeOfHeads(const CVerticalEventChunk& event, bool below);
/// Returns whether a fingering that does so stands below the heads; nothing for any other.
std::optional<bool> StandsBesideStemBelow(const CTextChunk& fingering, const CVerticalEventChunk& event);

/// Returns where the fingerings stand that belong to the chords of an event, on one side.
std::vector<Extent> FindFingerings(const CVerticalEventChunk& event, bool below);

/// Returns how far a chord reaches on one side, with its marks and its fingerings: slurs pass over them all.
int32_t FindEdgeUnderSlur(const CDurationChunk& chord, bool below);

} // namespace vx
