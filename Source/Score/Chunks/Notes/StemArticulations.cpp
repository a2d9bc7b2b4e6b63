/*
 * Applies the rules by which the marks at a chord are added, joined, removed and turned, and by
 * which score files store them. The changing methods work on a copy and return it, so the caller
 * has to put the result back into its chord. Several of them walk over tables of member pointers,
 * and Without and SideOf learn what a kind sets by applying With to an empty set. Read and Write
 * both go through ForEachStored, which fixes the order of the values in a file.
 */
#include "Score/Chunks/Notes/StemArticulations.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <type_traits>

namespace vx {
namespace {

using Marks = StemArticulations;

/// The marks that stand above or below their chord: those that go to its other side where there is no room, and those
/// that keep theirs.
constexpr int8_t Marks::*TurningSides[] = {&Marks::staccato, &Marks::accent, &Marks::strongAccent, &Marks::tenuto};
// Turned must not reach bowing: the amount tells a down bow from an up bow, and writing 1 or -1
// over it would make an up bow a down bow.
constexpr int8_t Marks::*StayingSides[] = {&Marks::turn, &Marks::mordent, &Marks::invertedMordent, &Marks::bowing};

constexpr auto Sides = [] {
    std::array<int8_t Marks::*, std::size(TurningSides) + std::size(StayingSides)> sides = {};
    size_t count = 0;
    for (const auto side : TurningSides)
        sides[count++] = side;
    for (const auto side : StayingSides)
        sides[count++] = side;
    return sides;
}();

constexpr uint8_t Marks::*Counts[] = {&Marks::tremoloStrokes, &Marks::sforzato};
// These only count in the size check below. Joined and Without leave them as they are.
constexpr uint8_t Marks::*Accidentals[] = {&Marks::upperAccidental, &Marks::lowerAccidental};

// Each member is one byte, so the size is the number of members: 8 sides, 2 counts, 2 accidentals
// and 3 percentages make 15.
static_assert(sizeof(Marks) == std::size(Sides) + std::size(Counts) + std::size(Accidentals) + std::size(MarkPercents),
              "A new side belongs into TurningSides or StayingSides, a new percentage into MarkPercents, and anything "
              "else into Counts.");

/// Calls a function with each value and the first version of score files that has it, in their order: a new value goes
/// to the end.
template <typename AnyMarks, typename Function>
constexpr void ForEachStored(AnyMarks& marks, Function call)
{
    call(marks.staccato, 0);
    call(marks.accent, 0);
    call(marks.strongAccent, 0);
    call(marks.turn, 0);
    call(marks.tenuto, 0);
    call(marks.mordent, 0);
    call(marks.invertedMordent, 0);
    call(marks.tremoloStrokes, 0);
    call(marks.bowing, 0);
    call(marks.sforzato, 513);
    call(marks.accentPercent, 0);
    call(marks.staccatoPercent, 0);
    call(marks.tenutoPercent, 0);
    call(marks.upperAccidental, 517);
    call(marks.lowerAccidental, 517);
}

// A value whose first version is above CurrentEnfVersion is not counted, so the check below also
// fails when that version was not raised.
constexpr size_t CountStored()
{
    const Marks marks;
    size_t count = 0;
    ForEachStored(marks, [&](auto, int firstVersion) { count += firstVersion <= CurrentEnfVersion; });
    return count;
}

static_assert(sizeof(Marks) == CountStored(),
              "Score files lack the new value: see ForEachStored, and CurrentEnfVersion.");

} // namespace

StemArticulations StemArticulations::FromSettings()
{
    StemArticulations marks;
    // The cast keeps the SwitchedOff bit: 50 percent switched off is 128 + 50 = 178, which fits
    // into the byte.
    for (const auto& [percent, setting] : MarkPercents)
        marks.*percent = static_cast<uint8_t>(ProgramSettings().GetInt(setting));
    return marks;
}

StemArticulations StemArticulations::With(ArticulationKind kind, bool above) const
{
    using Kind = ArticulationKind;
    StemArticulations marks = *this;
    const int8_t side = above ? -1 : 1;
    switch (kind) {
    case Kind::Staccato:
        marks.staccato = side;
        break;
    case Kind::Tenuto:
        marks.tenuto = side;
        break;
    case Kind::Accent:
        marks.accent = side;
        break;
    case Kind::StrongAccent:
        marks.strongAccent = side;
        break;
    case Kind::Tremolo1:
    case Kind::Tremolo2:
    case Kind::Tremolo3:
    case Kind::Tremolo4:
        // The four kinds follow each other in the enum, so Tremolo3 gives 1 + 2 = 3 strokes.
        marks.tremoloStrokes = static_cast<uint8_t>(1 + int(kind) - int(Kind::Tremolo1));
        break;
    case Kind::DownBow:
    case Kind::UpBow:
        marks.bowing = kind == Kind::DownBow ? -1 : -2;
        break;
    case Kind::Sforzato:
    case Kind::Sforzando:
        marks.sforzato = kind == Kind::Sforzato ? 1 : 2;
        break;
    case Kind::Turn:
    case Kind::Mordent:
    case Kind::InvertedMordent:
        marks.turn = kind == Kind::Turn ? side : 0;
        marks.mordent = kind == Kind::Mordent ? side : 0;
        marks.invertedMordent = kind == Kind::InvertedMordent ? side : 0;
        // The accidentals belong to the notes of the old ornament and must not pass to the new
        // one.
        marks.upperAccidental = marks.lowerAccidental = 0;
        break;
    }
    return marks;
}

// Where both sets have a mark, the one in the argument wins. Percentages and accidentals stay
// those of this set.
StemArticulations StemArticulations::Joined(const StemArticulations& more) const
{
    StemArticulations marks = *this;
    for (const auto side : Sides)
        marks.*side = more.*side != 0 ? more.*side : marks.*side;
    for (const auto count : Counts)
        marks.*count = more.*count != 0 ? more.*count : marks.*count;
    return marks;
}

StemArticulations StemArticulations::Without(ArticulationKind kind) const
{
    // Whatever the kind sets on a bare chord is cleared on this one.
    const StemArticulations own = StemArticulations().With(kind, true);
    StemArticulations marks = *this;
    for (const auto side : Sides)
        marks.*side = own.*side != 0 ? 0 : marks.*side;
    // It only matters that With sets the field, not to what: removing Tremolo1 also clears four
    // strokes.
    for (const auto count : Counts)
        marks.*count = own.*count != 0 ? 0 : marks.*count;
    return marks;
}

StemArticulations StemArticulations::WithoutSide(bool above) const
{
    StemArticulations marks = *this;
    for (const auto side : Sides) {
        if ((marks.*side < 0) == above)
            marks.*side = 0;
    }
    // A sforzato has no side of its own and counts as standing above, as in HasMarkAbove.
    if (above)
        marks.sforzato = 0;
    return marks;
}

StemArticulations StemArticulations::Turned(bool above) const
{
    StemArticulations marks = *this;
    for (const auto side : TurningSides) {
        if (marks.*side != 0)
            marks.*side = above ? -1 : 1;
    }
    return marks;
}

int StemArticulations::SideOf(ArticulationKind kind) const
{
    const StemArticulations own = StemArticulations().With(kind, true);
    for (const auto side : Sides) {
        // The amounts are compared because of the bowings: with -2 stored, the question for a down
        // bow (-1) finds no match and ends at 0.
        if (own.*side != 0 && std::abs(this->*side) == std::abs(own.*side))
            return this->*side < 0 ? -1 : 1;
    }
    return 0;
}

bool StemArticulations::HasUpperNote() const { return mordent != 0 || turn != 0; }

bool StemArticulations::HasLowerNote() const { return invertedMordent != 0 || turn != 0; }

bool StemArticulations::HasMarks() const
{
    return sforzato != 0 ||
           std::any_of(std::begin(Sides), std::end(Sides), [this](const auto side) { return this->*side != 0; });
}

bool StemArticulations::HasMarkAbove() const
{
    return sforzato != 0 ||
           std::any_of(std::begin(Sides), std::end(Sides), [this](const auto side) { return this->*side < 0; });
}

bool StemArticulations::HasMarkBelow() const
{
    return std::any_of(std::begin(Sides), std::end(Sides), [this](const auto side) { return this->*side > 0; });
}

void StemArticulations::Read(CEnfInStream& stream)
{
    // Skipped values keep what they had, so a file of version 512 leaves sforzato and both
    // accidentals of a new set at their defaults.
    ForEachStored(*this, [&](auto& value, int firstVersion) {
        if (stream.GetVersion() >= firstVersion)
            value = stream.Read<std::decay_t<decltype(value)>>();
    });
}

void StemArticulations::Write(CEnfOutStream& stream) const
{
    ForEachStored(*this, [&](auto value, int) { stream.Write<decltype(value)>(value); });
}

} // namespace vx
