#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// How the notes that were played in one voice are written: as which values, with which rests, ties and tuplets. This
/// knows neither scores nor MIDI.
namespace vx::rhythm {

/// Written lengths count units, of which a whole note has 512; times count 105ths of those, so that the notes of
/// triplets, quintuplets and septuplets begin at whole numbers too.
using Time = int32_t;
constexpr Time Unit = 3 * 5 * 7;
constexpr Time WholeTime = 512 * Unit;
constexpr Time ShortestTime = WholeTime / 128;

/// A note as it was played.
struct Span
{
    double start;
    double end;
};

/// A stretch of a voice that is to be filled. Both its ends are multiples of ShortestTime.
struct Passage
{
    Time start = 0;
    Time end = 0;
    Time beat = WholeTime / 4;
    double tick = 1; ///< The played times are no more exact than this.
    std::vector<Span> notes;
    std::vector<double> cuts; ///< Where a new note must begin, as for a syllable.
};

/// A chord, or without notes a rest.
struct Piece
{
    Time start;
    int32_t durationCode;
    int32_t dots;
    std::vector<size_t> notes; ///< Indices into those of the passage. A note in several pieces is tied.
};

struct Tuplet
{
    Time start;
    Time end;
    int actual;
    int normal;
};

struct Notation
{
    std::vector<Piece> pieces; ///< They fill the passage without a gap.
    std::vector<Tuplet> tuplets;
};

/// A note is split where another of the passage begins or ends, and at the beats when no value has its length.
Notation PlaceVoiceEvents(const Passage& passage);

} // namespace vx::rhythm
