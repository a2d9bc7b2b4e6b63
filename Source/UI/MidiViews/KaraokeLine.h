#pragma once

#include <QString>

#include <cstdint>
#include <vector>

class QFontMetrics;

namespace vx {

class CMidiTrack;
class PlayOrder;

/// Times are ticks along the order in which the bars are played; edges are pixels along the line.
struct KaraokeSyllable
{
    QString text; ///< As it is shown. An empty one keeps room for a bar or a note without words.
    int32_t time;
    int32_t duration;
    int left;
    int right;
};

/// All that one track sings, with repeats written out and each pass with its verse.
struct KaraokeLine
{
    /// Without an order the bars are taken as they stand.
    static KaraokeLine Build(const CMidiTrack& track, const PlayOrder* order, const QFontMetrics& metrics,
                             bool showDashes);

    bool HasWords() const;
    /// Returns the syllable that is sung at the time: -1 before the first, their count when the last has ended.
    int FindSyllable(int32_t time) const;
    int GetCursorX(int32_t time) const; ///< It moves evenly from the left edge of one syllable to that of the next.

    std::vector<KaraokeSyllable> syllables;
};

/// Moves syllables to the right until those that are sung together stand in one column.
void AlignKaraokeLines(std::vector<KaraokeLine>& lines);

} // namespace vx
