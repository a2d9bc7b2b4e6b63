/*
 * Keeps a tuplet's ratio, number text, voice and bracket heights, and works out what note value
 * the tuplet is counted in. A table of six standard ratios decides the palette button, the default
 * text and the ratio for a bare count. Changes of ratio made here go through SetRatio, which
 * refuses counts that the file's 16-bit fields cannot hold. The covered chords and rests supply
 * the lengths and the summary, so those methods depend on the list from GetCovered being in order
 * of time.
 */
#include "Score/Chunks/Spanners/TupletChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <tuple>

namespace vx {

namespace {

// Both numbers must match and nothing is reduced: 6:4 is found as itself, not as 3:2, and 3:4
// gives null. The pointer goes into a static table, so it stays valid.
const StandardTuplet* FindStandard(int actual, int normal)
{
    for (const StandardTuplet& standard : StandardTupletRatios()) {
        if (standard.actual == actual && standard.normal == normal)
            return &standard;
    }
    return nullptr;
}

/// Whether a tuplet is one of the notes of a longer one, not the other way round.
bool LiesInside(const CTupletChunkData& inner, const CTupletChunkData& outer)
{
    // Both tuplets must cover something, since front and back are undefined on an empty list.
    const auto start = [](const CTupletChunkData& of) {
        return of.GetCovered().front()->GetVerticalEvent()->GetBarPositionKey();
    };
    const auto end = [](const CTupletChunkData& of) {
        return of.GetCovered().back()->GetVerticalEvent()->GetBarPositionKey();
    };
    // Two tuplets over exactly the same span lie inside neither of each other, and so a tuplet
    // never lies inside itself.
    return start(inner) >= start(outer) && end(inner) <= end(outer) &&
           (start(inner) != start(outer) || end(inner) != end(outer));
}

} // namespace

const std::array<StandardTuplet, 6>& StandardTupletRatios()
{
    // Sorted by the first number, with no number twice. SetTupletFromCount relies on both: it
    // searches by count alone and takes the last entry as the largest.
    static constexpr std::array<StandardTuplet, 6> ratios = {{
        {2, 3, commands::PaletteDuplet},
        {3, 2, commands::PaletteTriplet},
        {4, 3, commands::PaletteQuadruplet},
        {5, 4, commands::PaletteQuintuplet},
        {6, 4, commands::PaletteSextuplet},
        {7, 4, commands::PaletteSeptuplet},
    }};
    return ratios;
}

CString DefaultTupletText(int actual, int normal)
{
    const std::string count = std::to_string(actual);
    return (FindStandard(actual, normal) != nullptr ? count : count + ":" + std::to_string(normal)).c_str();
}

void ChooseTupletBracket(IPropertiesOwner& document, int bracketed, int plain)
{
    // With 2 bracketed tuplets, 8 plain ones leave the setting alone and 9 switch brackets off.
    // With no tuplets at all it also stays as it was.
    constexpr int PlainForEachBracket = 4;
    if (plain > PlainForEachBracket * bracketed)
        document.SetPageInt(setting::TupletBracket, setting::NoBracket);
}

// Its ratio

bool CTupletChunkData::IsRatio(int actual, int normal)
{
    // The upper limit is what WriteBody can store; the lower one keeps divisions by either count
    // from dividing by zero.
    return std::min(actual, normal) >= 1 && std::max(actual, normal) <= UINT16_MAX;
}

bool CTupletChunkData::SetRatio(int actual, int normal, const CString& newText)
{
    // Checked before anything is assigned, so a refused ratio leaves the counts and the text as
    // they were.
    if (!IsRatio(actual, normal))
        return false;
    actualCount = actual;
    normalCount = normal;
    text = newText;
    Refresh();
    return true;
}

void CTupletChunkData::SetTupletFromCount(int count)
{
    // Counts of 8, 9 and 10 become 8:12, 9:12 and 10:12 with only the count as text, whereas
    // DefaultTupletText would spell out both numbers.
    constexpr int MostNotes = 10, NotesOfLongBar = 12; // More than seven share a bar of 12/8.
    const auto& ratios = StandardTupletRatios();
    const auto usual =
        std::find_if(ratios.begin(), ratios.end(), [&](const StandardTuplet& each) { return each.actual == count; });
    if (usual != ratios.end())
        SetRatio(count, usual->normal, std::to_string(count).c_str());
    else if (count > ratios.back().actual && count <= MostNotes)
        SetRatio(count, NotesOfLongBar, std::to_string(count).c_str());
}

uint32_t CTupletChunkData::GetCommandId() const
{
    const StandardTuplet* standard = FindStandard(actualCount, normalCount);
    return standard == nullptr ? commands::PaletteCustomTuplet : standard->command;
}

// Its bracket

bool CTupletChunkData::IsBelow() const { return heights[StartHeight] + heights[EndHeight] <= 2 * HeightAt(4) + 1; }

/// In dense music it ends before the next note, where the next bracket may begin.
int32_t CTupletChunkData::GetEndExtension(int32_t glyphUnit) const
{
    // On a normal staff the bracket reaches one and a half heads past its end, on a tablature half
    // of that. With a head of 20 these are 30 and 15.
    const int32_t head = HeadWidth(glyphUnit, false);
    int32_t extension = GetStaff()->IsTablature() ? (head + head / 2) / 2 : head + head / 2;
    const CLongChunkEnd* end = GetEndMarker();
    if (end == nullptr || end->GetMeasure() == nullptr)
        return extension;
    // Looks at all later events and keeps the nearest, so the order of the chunks does not matter.
    // With a head of 20 and the next event 25 away, the 30 shrinks to 25 - 5 = 20.
    for (const auto& chunk : end->GetMeasure()->GetChunks()) {
        if (chunk->tag == tags::VerticalEvent && chunk->GetPosition() > end->GetPosition())
            extension = std::min(extension, chunk->GetLinearX() - end->GetLinearX() - head / 4);
    }
    // Half a head is the least, even when the next event is so near that the difference is smaller
    // or negative.
    return std::max(extension, head / 2);
}

// What it covers

bool CTupletChunkData::WrittenValue::operator==(const WrittenValue& other) const
{
    return std::tie(durationCode, dots, isRest) == std::tie(other.durationCode, other.dots, other.isRest);
}

std::vector<CTupletChunkData::WrittenValue> CTupletChunkData::GetCoveredSummary() const
{
    std::vector<WrittenValue> values;
    for (const CDurationChunk* chunk : GetCovered())
        values.push_back({chunk->GetDurationCode(), chunk->GetDots(), chunk->tag == tags::Rest});
    return values;
}

CDurationChunk* CTupletChunkData::NextCovered(const CDurationChunk& chunk) const
{
    const auto found = std::find(GetCovered().begin(), GetCovered().end(), &chunk);
    // The distance to the end is 1 for the last chunk and 0 for one that is not covered, so both
    // give null.
    return GetCovered().end() - found < 2 ? nullptr : found[1];
}

std::optional<CTupletChunkData::WrittenValue> CTupletChunkData::TupletElementValue(int32_t divisions) const
{
    int64_t sum = 0;
    for (const CDurationChunk* chunk : GetCovered()) {
        int64_t length = chunk->GetScaledLength(divisions);
        // Undoes the shortening by this tuplet and by those around it, but not by tuplets inside
        // it, whose shortened notes are part of its contents. In 12 parts to a quarter, a
        // triplet's quarter and eighth last 8 and 4, and times 3/2 they become 12 and 6. The cap
        // keeps the next multiplication within 64 bits.
        for (size_t i = 0; const CTupletChunkData* tuplet = chunk->GetTuplet(i); ++i) {
            if (!LiesInside(*tuplet, *this))
                length = std::min<int64_t>(length * tuplet->actualCount / tuplet->normalCount, INT32_MAX);
        }
        sum += length;
    }
    // A sum of 0 also stands for a tuplet that covers nothing. In the example 18 divides by 3 and
    // leaves 6 parts for each note.
    if (sum == 0 || sum % actualCount != 0)
        return std::nullopt;

    constexpr int MostDots = 2;
    // Goes from the shortest value to the longest, with 0 to 2 dots each, and takes the first that
    // is long enough. A length between two values is therefore rounded up. Both sides are
    // multiplied out to avoid fractions: 6 parts of 12 give a plain eighth.
    for (int32_t code = duration::HundredTwentyEighth; code >= duration::Breve; --code) {
        for (int32_t dots = 0; dots <= MostDots; ++dots) {
            if (int64_t{DurationLength(code, dots)} * divisions >= sum / actualCount * QuarterNote)
                return WrittenValue{code, dots};
        }
    }
    // Reached when even a breve with two dots is too short.
    return std::nullopt;
}

// Records

void CTupletChunkData::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    CLongChunkData::ReadBody(stream);
    if (version >= 524)
        voice = ReadVoice(stream);
    // The file holds the normal count before the actual one, the reverse of SetRatio's parameters.
    const int normal = stream.Read<uint16_t>();
    const int actual = stream.Read<uint16_t>();
    text = stream.ReadString();
    SetRatio(actual, normal, text); // with a count of 0 it stays a triplet
    if (version >= 514) {
        // SetParam limits each height, so a value from a file cannot put the bracket out of range.
        for (const Param end : {StartHeight, EndHeight})
            SetParam(end, stream.Read<int32_t>());
    }
}

void CTupletChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<uint16_t>(static_cast<uint16_t>(normalCount));
    stream.Write<uint16_t>(static_cast<uint16_t>(actualCount));
    stream.WriteString(text);
    for (const int32_t height : heights)
        stream.Write<int32_t>(height);
}

} // namespace vx
