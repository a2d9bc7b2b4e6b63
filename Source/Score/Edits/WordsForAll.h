#pragma once

namespace vx {

struct TextData;

/// Returns whether a text tells all players something: how fast the music goes, or what begins there, as "Tempo I" and
/// "Trio" do. Others tell one player how to play, as "pizz." and "dolce" do. Above the score a capital letter is
/// enough, because unknown tempos and names of movements have one: "Sehr innig".
bool IsTextForAll(const TextData& text, bool standsAboveScore);

/// Accents, capitals and punctuation make no difference.
bool HaveSameWords(const TextData& a, const TextData& b);

} // namespace vx
