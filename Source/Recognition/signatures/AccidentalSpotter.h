#pragma once

#include "Recognition/notes/LocStem.h"

#include <cmath>

namespace vx {

namespace trevakin {
class Trevakin;
}

/// An accidental as the network has seen it.
struct SpottedAccidental
{
    int code = AccidentalCode::None;
    CRect rect;
    float weight = 0; ///< about 1 for each window in which it was plain

    bool IsSure() const { return weight >= 1.2F; }
    bool IsPlain() const { return weight >= 2.5F; }    ///< enough for one that is not quite in its place
    bool IsPossible() const { return weight >= 0.2F; } ///< enough to confirm what its shape has suggested
};

/// Moves the network's window along one line or space of a staff. The shape tests were made for clean print, and also
/// take rests, clefs and chords for accidentals; this is their second opinion.
class AccidentalSpotter
{
public:
    using Row = FixedList<SpottedAccidental, 8>;

    /// The size is that of its notes: those of small ones are smaller, too.
    AccidentalSpotter(const StaveParams& staff, const trevakin::Trevakin& engine, double size = 1)
        : image(*staff.image), engine(engine), s(int(std::lround(size * staff.Space()))),
          lineThickness(staff.LineSum() / staff.LineCount())
    {}

    /// Those that belong to a row and have their middles in these columns, from left to right.
    Row Along(int y, Span middles) const;

private:
    struct Answer
    {
        int x;
        int code = 0; ///< of the symbol; 0 for a place that cannot hold one
        float margin = 0;
    };

    std::vector<Answer> AskAlong(int y, Span middles) const;
    bool MayHoldOne(int x, int y) const;
    CRect RectOf(int code, int x, int y) const;

    const CRunLengthImage& image;
    const trevakin::Trevakin& engine;
    const int s, lineThickness;
};

} // namespace vx
