#pragma once

#include <cstdint>
#include <functional>

namespace vx {

class CMeasure;
class CPart;
class CVerticalEventChunk;
class StaffLine;

/// Whether the words of the score are seen and printed. Those that aren't take no room between the notes.
bool ShowsWords(const CPart& part);

/// Returns how high so many verses are at the staff.
int32_t HeightOfVerses(const StaffLine& line, int verseCount);

/// Returns how much higher the words stand than the line's lyric position: each verse raises all of them by an eighth
/// of its height.
int32_t RiseOfVerses(const StaffLine& line, int verseCount);

bool HoldsNotes(const CVerticalEventChunk& event); ///< and not only rests
/// Returns the last notes with syllables before the measure, if what is sung there may go on in it: no rest follows.
const CVerticalEventChunk* FindSyllablesBefore(const CMeasure& measure);

/// Whether a word of that verse comes over into the line that begins with this measure. One whose end is still to be
/// typed does not: its line would get higher for a moment, and might leave the page.
bool BringsHyphenAlong(const CMeasure& first, int verse);
/// Returns whether the last syllable before the end of this measure is still held behind it, as an extender there
/// tells.
bool IsHeldBehind(const CMeasure& last, int verse);

/// Calls the function with each bar of the line that has words, or a hyphen or a line between two, and with the two
/// positions between which they stand there.
void ForEachStretchOfWords(const StaffLine& line,
                           const std::function<void(const CMeasure&, int32_t, int32_t)>& function);

/// Returns the height of the words of a staff line, which has so many verses: the stored one, or a lower one where they
/// would stand in the stems of a lower voice, in a dynamic or in a slur.
int32_t FindClearLyricPosition(const StaffLine& line, int verseCount);

/// Returns how much more room the words need above the notes and signs of the staff below, or above the next line of
/// music: zero where they have enough.
int32_t FindRoomForWords(const StaffLine& line, int verseCount, const StaffLine* below);

} // namespace vx
