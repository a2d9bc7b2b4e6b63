#include "Score/Chunks/Signs/ClefChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

using KeyPositions = std::array<int8_t, 7>;

/// Where the signs of a key stand, in steps above the bottom line and in their order.
struct KeyLayout
{
    KeyPositions sharps;
    KeyPositions flats;
};
constexpr KeyLayout OnTreble = {{8, 5, 9, 6, 3, 7, 4}, {4, 7, 3, 6, 2, 5, 1}};
constexpr KeyLayout OnBass = {{6, 3, 7, 4, 1, 5, 2}, {2, 5, 1, 4, 0, 3, -1}};
constexpr KeyLayout OnMezzoSoprano = {{5, 2, 6, 3, 7, 4, 8}, {8, 4, 7, 3, 6, 2, 5}};
constexpr KeyLayout OnAlto = {{7, 4, 8, 5, 9, 6, 3}, {3, 6, 2, 5, 1, 4, 0}};
constexpr KeyLayout OnTenor = {{2, 6, 3, 7, 4, 8, 5}, {5, 8, 4, 7, 3, 6, 2}};
constexpr KeyLayout NoKey = {};

struct ClefKind
{
    uint32_t command;
    int32_t middleC; ///< the position where it would stand
    const KeyLayout& keys;
};

const ClefKind& GetClefKind(int32_t kind)
{
    static constexpr ClefKind Kinds[] = {
        {commands::PaletteTrebleClef, ReferenceStep - 2, OnTreble},
        {commands::PaletteBassClef, ReferenceStep + 10, OnBass},
        {commands::PaletteMezzosopranoClef, ReferenceStep + 2, OnMezzoSoprano},
        {commands::PaletteAltoClef, ReferenceStep + 4, OnAlto},
        {commands::PaletteTenorClef, ReferenceStep + 6, OnTenor},
        {commands::PaletteTrebleClef8Above, ReferenceStep - 9, OnTreble},
        {commands::PaletteTrebleClef8Below, ReferenceStep + 5, OnTreble},
        {commands::PaletteBassClef8Above, ReferenceStep + 3, OnBass},
        {commands::PaletteBassClef8Below, ReferenceStep + 17, OnBass},
        {commands::PalettePercussionClef, 0, NoKey}, // its notes have no pitch
        {commands::PaletteTrebleClef, 0, NoKey},
    };
    return Kinds[kind >= CClefChunk::Treble && kind <= CClefChunk::Tablature ? kind - CClefChunk::Treble : 0];
}

constexpr int32_t StepOfMiddleC = 35;

} // namespace

CClefChunk::~CClefChunk()
{
    while (!startMeasures.empty())
        startMeasures.back()->SetStartClef(nullptr);
    while (!endMeasures.empty())
        endMeasures.back()->SetEndClef(nullptr);
}

// Measures

void CClefChunk::AddMeasureRef(CMeasure& measure, bool atEnd)
{
    std::vector<CMeasure*>& measures = atEnd ? endMeasures : startMeasures;
    const auto place = std::upper_bound(measures.begin(), measures.end(), measure.GetIndex(),
                                        [](int index, const CMeasure* other) { return index < other->GetIndex(); });
    measures.insert(place, &measure);
}

void CClefChunk::RemoveMeasureRef(CMeasure& measure, bool atEnd)
{
    std::vector<CMeasure*>& measures = atEnd ? endMeasures : startMeasures;
    const auto found = std::find(measures.begin(), measures.end(), &measure);
    if (found != measures.end())
        measures.erase(found);
}

// Pitches

int32_t CClefChunk::PositionToStep(int32_t position) const
{
    return position - GetClefKind(kind).middleC + StepOfMiddleC;
}

int32_t CClefChunk::StepToPosition(int32_t stepInOctave, int32_t octave) const
{
    return GetClefKind(kind).middleC + stepInOctave % StepsInOctave + StepsInOctave * octave - StepOfMiddleC;
}

const std::array<int8_t, 7>& CClefChunk::GetKeySignaturePositions(Kind clefKind, bool flats)
{
    const KeyLayout& keys = GetClefKind(clefKind).keys;
    return flats ? keys.flats : keys.sharps;
}

// Strings

int CClefChunk::DefaultTabStringPitch(int lineCount, int string)
{
    constexpr int Tuning[] = {52, 57, 62, 67, 71, 76};
    constexpr int StringCount = static_cast<int>(std::size(Tuning));
    if (string < 0 || string >= StringCount)
        return 0;
    return lineCount == StringCount ? Tuning[string] : Tuning[string] - SemitonesInOctave;
}

int CClefChunk::GetStringPitch(int string) const
{
    if (string >= 0 && static_cast<size_t>(string) < stringPitches.size())
        return stringPitches[string];
    return DefaultTabStringPitch(GetMeasure() == nullptr ? 0 : GetMeasure()->GetLineCount(), string);
}

void CClefChunk::SetStringPitch(int string, uint8_t pitch)
{
    constexpr int MostStrings = 255; // their number is stored in a byte
    if (string < 0 || string >= MostStrings)
        return;
    if (stringPitches.size() <= static_cast<size_t>(string))
        stringPitches.resize(string + 1);
    stringPitches[string] = pitch;
}

uint32_t CClefChunk::GetCommandId() const { return GetClefKind(kind).command; }

bool CClefChunk::UpdateMarked()
{
    marked = true;
    return selected;
}

// Records

void CClefChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    kind = static_cast<Kind>(stream.Read<uint8_t>());
    hidden = stream.Read<bool>();
    if (stream.GetVersion() >= 585) {
        stringPitches.resize(stream.Read<uint8_t>());
        stream.ReadRaw(stringPitches.data(), stringPitches.size());
    }
}

void CClefChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint8_t>(static_cast<uint8_t>(kind));
    stream.Write<bool>(hidden);
    stream.Write<uint8_t>(static_cast<uint8_t>(stringPitches.size()));
    stream.WriteRaw(stringPitches.data(), stringPitches.size());
}

} // namespace vx
