/*
 * Describes a slur by the chords it covers, its markers and four control points. The covered
 * chords decide where its ends lie and which voices it concerns, but a marker at the very edge of
 * a measure takes precedence and leads the arc to the barline. The outer points hold the heights
 * of the ends, and the sign of the first control's height tells whether the slur lies below.
 * Methods that look at the first or last chord need a slur that covers something, so most callers
 * here test for that first.
 */
#include "Score/Chunks/Spanners/SlurChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

/// Whether its marker stands at the very end of a measure: on paper it goes on in music that the score doesn't have.
static bool LeadsToBarline(const CSlurChunkData& slur)
{
    const CLongChunkEnd* end = slur.GetEndMarker();
    return end != nullptr && end->GetMeasure() != nullptr && end->GetPosition() == MeasureWidth - 1;
}

CSlurChunkData::CSlurChunkData(int32_t id)
    : CArcChunkData(tags::Slur, id),
      extension(static_cast<uint8_t>(ProgramSettings().GetInt(app_setting::SlurExtension)))
{
    // The controls are above zero, so a new slur counts as lying above until it is placed.
    constexpr int32_t AboveTheStaff = HeightAt(10);
    points = {{{0, AboveTheStaff}, {600, 375}, {600, 375}, {0, AboveTheStaff}}};
}

void CSlurChunkData::SetExtendDuration(int percent, bool on)
{
    // The low seven bits hold the percentage and the top bit says that it is off, so the number
    // survives being switched off: 30 percent, off, is stored as 158. The clamp keeps a larger
    // number from spilling into the top bit.
    extension = static_cast<uint8_t>(std::clamp<int>(percent, 0, PercentBits) | (on ? 0 : SwitchedOffBit));
    Refresh();
}

/// Returns the height of the head that is nearest to the slur.
int32_t CSlurChunkData::GetHeightOfHead(const CDurationChunk& stem) const
{
    return (IsBelow() ? stem.GetBottomNotePosition() : stem.GetTopNotePosition()) * HeightOfStep;
}

const CDurationChunk& CSlurChunkData::GetStemAt(PointIndex end) const
{
    // The first or last covered chord only names the event. Other voices may have a stem at the
    // same event, and the loop picks among them.
    const CDurationChunk* nearest = end == Start ? GetCovered().front() : GetCovered().back();
    const CVerticalEventChunk* event = nearest->GetVerticalEvent();
    const auto distanceTo = [&](const CDurationChunk& stem) {
        const int32_t edge = IsBelow() ? stem.GetBottom() : stem.GetTop();
        // Either the head or the outer edge of the stem may be the near one: if the end lies 80
        // from the head but 10 from the edge, the distance is 10.
        return std::min(std::abs(GetHeightOfHead(stem) - points[end].y), std::abs(edge - points[end].y));
    };
    for (const CDurationChunk* stem : GetCovered()) {
        // On equal distances the chord found earlier stays.
        if (stem->GetVerticalEvent() == event && distanceTo(*stem) < distanceTo(*nearest))
            nearest = stem;
    }
    return *nearest;
}

void CSlurChunkData::SetEndsAt(const CDurationChunk& first, const CDurationChunk& last)
{
    points[Start].y = GetHeightOfHead(first);
    points[End].y = GetHeightOfHead(last);
}

bool CSlurChunkData::ConcernsVoice(int wanted) const
{
    // GetStemAt needs a covered chord, so an empty slur must be left to the base class here.
    if (voice != AllVoices || GetCovered().empty())
        return CArcChunkData::ConcernsVoice(wanted);
    return GetStemAt(Start).GetVoice() == wanted || GetStemAt(End).GetVoice() == wanted;
}

int CSlurChunkData::CountCoveredChords() const
{
    int count = 0;
    const CVerticalEventChunk* last = nullptr;
    for (const CDurationChunk* stem : GetCovered()) {
        // Counts each change of event, so stems of one event have to be neighbours in the list:
        // events A, A, B give 2.
        count += stem->GetVerticalEvent() != last;
        last = stem->GetVerticalEvent();
    }
    return count;
}

bool CSlurChunkData::IsStartStemEvent(const CVerticalEventChunk& event) const
{
    return !GetCovered().empty() && GetCovered().front()->GetVerticalEvent() == &event;
}

bool CSlurChunkData::IsEndStemEvent(const CVerticalEventChunk& event) const
{
    return !GetCovered().empty() && GetCovered().back()->GetVerticalEvent() == &event;
}

int32_t CSlurChunkData::GetStartExtension(int32_t glyphUnit) const
{
    const bool beginsAtSmallHead = !GetCovered().empty() && GetCovered().front()->GetGraceKind() != 0;
    // For a glyph unit of 32 this is 8 at a grace note and 18 at a normal head.
    return glyphUnit * (beginsAtSmallHead ? 4 : 9) / 16;
}

/// From a grace note it ends before a stem that leads down, which it would cross.
int32_t CSlurChunkData::GetEndExtension(int32_t glyphUnit) const
{
    if (LeadsToBarline(*this))
        return 0;
    // All three must hold: it starts at a grace note, ends at a normal one, and that one's stem
    // leads down. The negative extension then pulls the end back to the left.
    const bool endsAtStem = !GetCovered().empty() && GetCovered().front()->GetGraceKind() != 0 &&
                            GetCovered().back()->GetGraceKind() == 0 && GetCovered().back()->IsStemDown();
    return endsAtStem ? -glyphUnit / 8 : HeadWidth(glyphUnit, false) * 3 / 4;
}

int32_t CSlurChunkData::FindStartX(const CScoreObject& firstAnchor) const
{
    const CDurationChunk* first = GetCovered().empty() ? nullptr : GetCovered().front();
    const CLongChunkEnd* start = GetStartMarker();
    const bool comesFromBarline = start == nullptr || start->GetPosition() == 0;
    // The chord's own place counts only if it lies in the marker's measure; otherwise the base
    // class finds the start.
    if (first == nullptr || comesFromBarline || first->GetMeasure() != start->GetMeasure())
        return CArcChunkData::FindStartX(firstAnchor);
    return first->GetVerticalEvent()->GetLinearX();
}

int32_t CSlurChunkData::FindEndX(const CScoreObject& lastAnchor) const
{
    // LeadsToBarline has already made sure that the marker and its measure exist.
    if (LeadsToBarline(*this))
        return GetEndMarker()->GetMeasure()->GetSystemWidth();
    const CDurationChunk* last = GetCovered().empty() ? nullptr : GetCovered().back();
    if (last == nullptr || GetEndMarker() == nullptr || last->GetMeasure() != GetEndMarker()->GetMeasure())
        return CArcChunkData::FindEndX(lastAnchor);
    return last->GetVerticalEvent()->GetLinearX();
}

void CSlurChunkData::ReadBody(CEnfInStream& stream)
{
    constexpr int32_t FarthestControl = 1 << 24; // in layout units: far beyond any page, and far from an overflow
    CArcChunkData::ReadBody(stream);
    // Only the two ends go through CompleteHeight, and they do so before the limits below apply to
    // all points.
    for (CPoint* end : {&points.front(), &points.back()})
        end->y = CompleteHeight(end->y);
    for (CPoint& point : points)
        point = {std::clamp(point.x, -FarthestControl, FarthestControl), LimitHeight(point.y)};
    voice = ReadVoice(stream);
    extension = stream.Read<uint8_t>();
    // Nothing reads it here, but it must be consumed and written back to keep the layout of the
    // record.
    flag = stream.Read<bool>();
}

// The order and widths must match ReadBody.
void CSlurChunkData::WriteBody(CEnfOutStream& stream) const
{
    CArcChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<uint8_t>(extension);
    stream.Write<bool>(flag);
}

} // namespace vx
