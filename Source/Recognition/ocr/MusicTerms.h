#pragma once

#include "Framework/Core/String.h"

#include <optional>
#include <vector>

namespace vx {

/// Puts a word right that is nearly one of those that musicians use for tempo, expression and form. Any word of the
/// English or German dictionary stays as it is. An unreadable first letter is a capital at the beginning of a line.
void CorrectMusicTerm(CString& word, bool beginsLine);

/// A word as it was meant, by its place among those that were read.
struct MeantWord
{
    size_t place;
    CString text;
};
constexpr size_t LongestUsualDirection = 3; ///< words
/// The one that was misread in a usual direction of several words, such as "sono voce"; none when they are another
/// text.
std::optional<MeantWord> FindMisreadWord(const std::vector<CString>& direction);

bool IsMusicTerm(const CString& word);
bool IsAbbreviatedTerm(const CString& word); ///< such as "espr" or "rall", without their point

bool NamesTempo(const CString& text); ///< as "Meno mosso" or "Tempo di valse"

/// No engine knows an accent on a "u", so "più" is read as many things, some of which are words. What stands behind it
/// tells.
bool LooksLikePiu(const CString& word);

} // namespace vx
