#pragma once

#include "Canvas.h"
#include "Design.h"

#include "Recognition/neural/LearnedNet.h"

namespace vx::training {

/// What a scene is for: the questions of a network, or of one of the two linear classifiers.
using Subject = trevakin::NetId;
constexpr Subject GraceNotes{trevakin::NetCount}, JumpSigns{trevakin::NetCount + 1};

enum class What
{
    Head,       // code: filled, not filled or whole
    Accidental, // code
    Rest,       // code; whole and half rests as their bar
    AugmentationDot,
    StaccatoDot,
    RepeatDot, // or the dot of an F clef
    Stem,      // code: its flags, or -1 for a beamed one
    Flags,     // code
    Beam,
    Note, // a note as one glyph: heads, stem, flags
    BeamedNotes,
    TimeNumber, // code: the number, 0 when it has none
    TimeSign,   // both numbers or the sign; code, 0 when it has none
    Clef,       // code: the Glyph
    ClefLoop,   // a round part of a clef, which may pass for a head
    Barline,
    MeasureRepeat,
    Tie, // code
    Slur,
    Hairpin,
    Ledger,
    Articulation,
    Fermata,
    Dynamic, // code: the Glyph
    Trill,
    Pedal,     // code
    Character, // code: the character itself
    Coda,
    Segno,
    Ornament,
    Arpeggio,
    Tremolo,
    Bracket,
    GraceNote, // code: 1, or 2 with a slash
    Count,
};

/// Something on the page and where its ink is.
struct Thing
{
    What what;
    int code = 0;
    Box box;
    int position = 0; // on the staff: half spaces downwards from the top line
    int stem = -1;    // of a head or grace note: the number of its stem among the things
    bool up = false;  // of a stem and its flags
    double row = 0;   // of a letter of a dynamic mark: the middle of a small letter's height
};

/// A scrap of a printed page, with the truth about it: one staff full of music and what stands around it.
class Scene
{
public:
    /// There is much of what the subject asks about.
    Scene(Subject subject, bool heldBack, Random& random);

    const trevakin::Image& Page() const { return page; }
    const std::vector<Thing>& Things() const { return things; }
    double Space() const { return space; }
    int StaffHeight() const { return int(4 * space + lineThickness + 0.5); }
    double RowOf(double position, double x) const { return staffTop + position * space / 2 + slope * x; }
    double LineThickness() const { return lineThickness; }

private:
    friend class ScenePainter;
    double space = 0, lineThickness = 0, staffTop = 0, slope = 0;
    std::vector<Thing> things;
    trevakin::Image page;
};

} // namespace vx::training
