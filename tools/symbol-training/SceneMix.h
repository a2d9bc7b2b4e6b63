#pragma once

#include "Scene.h"

#include <array>

namespace vx::training {

/// What follows each other on the staff.
enum Element
{
    Notes,
    Beamed,
    Wholes,
    Rests,
    Clefs,
    Keys,
    Times,
    Barlines,
    Repeats,
    Ties,
    Graces,
    ElementCount
};
/// What stands above and below it.
enum Mark
{
    Words,
    Dynamics,
    Trills,
    Pedals,
    Fingerings,
    Jumps,
    Ornaments,
    Fermatas,
    Hairpins,
    Brackets,
    MarkCount
};

/// How often each comes, and how much of what a note can have.
struct Mix
{
    std::array<double, ElementCount> elements{30, 12, 5, 10, 2, 4, 3, 6, 1, 4, 2};
    std::array<double, MarkCount> marks{4, 4, 1, 2, 5, 1, 2, 2, 2, 1};
    int markCount = 12;
    double flags = 0.35, accidentals = 0.25, dots = 0.2, hollow = 0.3, chords = 0.3;
};

/// So that there is much of what the subject asks about.
Mix MixFor(Subject subject);

} // namespace vx::training
