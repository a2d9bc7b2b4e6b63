/*
 * Translates between staff positions and diatonic steps for a clef, tunes tablature strings, and
 * keeps the lists of measures that the clef governs. The translations and key layouts come from
 * the row of its kind in ClefKinds, where unknown kinds count as treble. CMeasure keeps the lists
 * in step through AddMeasureRef and RemoveMeasureRef, and the destructor relies on that.
 */
#include "Score/Chunks/Signs/ClefChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

// Five octaves of 7 steps.
constexpr int32_t StepOfMiddleC = 35;

/// Notes without pitches of their own count from far below, as files have them.
int32_t PositionOfMiddleC(CClefChunk::Kind kind)
{
    const ClefKind& clef = GetClefKind(kind);
    return clef.HasPitches() ? ReferenceStep + clef.MiddleC() : 0;
}

} // namespace

CClefChunk::~CClefChunk()
{
    // Each call must make the measure take itself off the list through RemoveMeasureRef, or the
    // loop would not end.
    while (!startMeasures.empty())
        startMeasures.back()->SetStartClef(nullptr);
    while (!endMeasures.empty())
        endMeasures.back()->SetEndClef(nullptr);
}

// Measures

void CClefChunk::AddMeasureRef(CMeasure& measure, bool atEnd)
{
    std::vector<CMeasure*>& measures = atEnd ? endMeasures : startMeasures;
    // The search needs the list sorted by bar index, so the measure must have its index before it
    // is added.
    const auto place = std::upper_bound(measures.begin(), measures.end(), measure.GetIndex(),
                                        [](int index, const CMeasure* other) { return index < other->GetIndex(); });
    measures.insert(place, &measure);
}

void CClefChunk::RemoveMeasureRef(CMeasure& measure, bool atEnd)
{
    std::vector<CMeasure*>& measures = atEnd ? endMeasures : startMeasures;
    const auto found = std::find(measures.rbegin(), measures.rend(), &measure); // Bars go from the last one on.
    // The base of a reverse iterator lies one past its element, hence the std::next. A measure
    // that isn't listed is ignored.
    if (found != measures.rend())
        measures.erase(std::next(found).base());
}

// Pitches

int32_t CClefChunk::PositionToStep(int32_t position) const
{
    // In a treble clef middle C is 2 steps below the bottom line, so the bottom line gives 2 + 35
    // = 37, an E.
    return position - PositionOfMiddleC(kind) + StepOfMiddleC;
}

int32_t CClefChunk::StepToPosition(int32_t stepInOctave, int32_t octave) const
{
    // The inverse of PositionToStep. Step 2 of octave 5 in a treble clef gives -2 + 2 + 35 - 35 =
    // 0 steps above the bottom line. A step of 7 or more wraps within the octave given.
    return PositionOfMiddleC(kind) + stepInOctave % StepsInOctave + StepsInOctave * octave - StepOfMiddleC;
}

const std::array<int8_t, 7>& CClefChunk::GetKeySignaturePositions(Kind clefKind, bool flats)
{
    static constexpr ClefKind::KeyLayout NoKey = {};
    const ClefKind& clef = GetClefKind(clefKind);
    // Clefs without pitches have null keys and get all zeros. NoKey is static because a reference
    // into it is returned.
    const ClefKind::KeyLayout& keys = clef.HasPitches() ? *clef.keys : NoKey;
    return flats ? keys.flats : keys.sharps;
}

// Strings

int CClefChunk::DefaultTabStringPitch(int lineCount, int string)
{
    constexpr int Tuning[] = {52, 57, 62, 67, 71, 76};
    constexpr int StringCount = static_cast<int>(std::size(Tuning));
    if (string < 0 || string >= StringCount)
        return 0;
    // The table is for six strings. With another number of lines it is an octave lower: string 0
    // has 52 on six lines, otherwise 40.
    return lineCount == StringCount ? Tuning[string] : Tuning[string] - SemitonesInOctave;
}

int CClefChunk::GetStringPitch(int string) const
{
    if (string >= 0 && static_cast<size_t>(string) < stringPitches.size())
        return stringPitches[string];
    // Strings without a pitch of their own fall back on the usual tuning. Without a measure the
    // line count is 0, which takes the lower one.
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
    // An unknown kind is kept as it is, so that saving writes it back.
    kind = static_cast<Kind>(stream.Read<uint8_t>());
    hidden = stream.Read<bool>();
    if (stream.GetVersion() >= 585) {
        // The count comes first and sizes the buffer that the raw read fills.
        stringPitches.resize(stream.Read<uint8_t>());
        stream.ReadRaw(stringPitches.data(), stringPitches.size());
    }
}

void CClefChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint8_t>(static_cast<uint8_t>(kind));
    stream.Write<bool>(hidden);
    stream.WriteCount<uint8_t>(stringPitches.size());
    stream.WriteRaw(stringPitches.data(), stringPitches.size());
}

} // namespace vx
