#include "Score/Chunks/Notes/StemArticulations.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <iterator>

namespace vx {
namespace {

using Marks = StemArticulations;

/// Whatever stands above or below its chord, in the order of the files.
constexpr int8_t Marks::*Sides[] = {&Marks::staccato, &Marks::accent,  &Marks::softAccent,      &Marks::turn,
                                    &Marks::tenuto,   &Marks::mordent, &Marks::invertedMordent, &Marks::bowing};

/// Those of them that go to the other side of the chord where there is no room. The rest keep theirs.
constexpr int8_t Marks::*TurningSides[] = {&Marks::staccato, &Marks::accent, &Marks::softAccent, &Marks::tenuto};
constexpr size_t StayingSides = 4;

static_assert(std::size(Sides) == std::size(TurningSides) + StayingSides, "Does the new mark turn or stay?");

static_assert(sizeof(Marks) == std::size(Sides) + std::size(MarkPercents) + 4,
              "A new side belongs into Sides, a new percentage into MarkPercents, anything else into Without; "
              "all but sides into Read and Write.");

} // namespace

StemArticulations StemArticulations::FromSettings()
{
    StemArticulations marks;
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
    case Kind::SoftAccent:
        marks.softAccent = side;
        break;
    case Kind::Tremolo1:
    case Kind::Tremolo2:
    case Kind::Tremolo3:
    case Kind::Tremolo4:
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
        marks.upperAccidental = marks.lowerAccidental = 0;
        break;
    }
    return marks;
}

StemArticulations StemArticulations::Without(ArticulationKind kind) const
{
    // Whatever the kind sets on a bare chord is cleared on this one.
    const StemArticulations own = StemArticulations().With(kind, true);
    StemArticulations marks = *this;
    for (const auto side : Sides)
        marks.*side = own.*side != 0 ? 0 : marks.*side;
    for (const auto count : {&Marks::tremoloStrokes, &Marks::sforzato})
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
    const uint16_t version = stream.GetVersion();
    for (const auto side : Sides) {
        if (side == &Marks::bowing)
            tremoloStrokes = stream.Read<uint8_t>();
        this->*side = stream.Read<int8_t>();
    }
    if (version >= 513)
        sforzato = stream.Read<uint8_t>();
    accentPercent = stream.Read<uint8_t>();
    staccatoPercent = stream.Read<uint8_t>();
    tenutoPercent = stream.Read<uint8_t>();
    if (version >= 517) {
        upperAccidental = stream.Read<uint8_t>();
        lowerAccidental = stream.Read<uint8_t>();
    }
}

void StemArticulations::Write(CEnfOutStream& stream) const
{
    for (const auto side : Sides) {
        if (side == &Marks::bowing)
            stream.Write<uint8_t>(tremoloStrokes);
        stream.Write<int8_t>(this->*side);
    }
    stream.Write<uint8_t>(sforzato);
    stream.Write<uint8_t>(accentPercent);
    stream.Write<uint8_t>(staccatoPercent);
    stream.Write<uint8_t>(tenutoPercent);
    stream.Write<uint8_t>(upperAccidental);
    stream.Write<uint8_t>(lowerAccidental);
}

} // namespace vx
