/*
 * Finds which tempo holds at a place in the score, and converts between beats and quarter notes. A
 * search takes the latest statement before a position, going back bar by bar and ending at the
 * score's default. CountsMore settles ties between elements at one moment. Rubato marks take part
 * in that ranking but are left out of the searches, since these want the underlying tempo.
 * Separately, metronome marks can be moved to the tempo words that they follow.
 */
#include "Score/Chunks/Signs/TempoChange.h"

#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <climits>
#include <tuple>

namespace vx {

namespace {

bool IsATempo(const CMeasureChunk& chunk)
{
    return chunk.tag == tags::TempoSymbol &&
           static_cast<const CTempoSymbolChunk&>(chunk).GetKind() == CTempoSymbolChunk::ATempo;
}

bool StatesTempo(const CMeasureChunk& chunk) { return chunk.tag == tags::TempoMark || chunk.tag == tags::TempoSymbol; }

/// Returns the last mark or word of the bar that stands before the position, or null.
const ITempoChange* FindLastTempoBefore(const CSystem& bar, int32_t position, bool orATempo)
{
    const CMeasureChunk* last = nullptr;
    for (const auto& measure : bar.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            // The position is compared strictly, so an element never finds itself. At equal
            // positions the ranking decides, whichever staff is visited first.
            if (StatesTempo(*chunk) && chunk->GetPosition() < position && (orATempo || !IsATempo(*chunk)) &&
                (last == nullptr || chunk->GetPosition() > last->GetPosition() ||
                 (chunk->GetPosition() == last->GetPosition() && CountsMore(*chunk, *last))))
                last = chunk.get();
        }
    }
    return dynamic_cast<const ITempoChange*>(last);
}

/// Returns the tempo that was last stated before a position in the bar.
int32_t FindTempoBefore(const CSystem& place, int32_t before, bool orATempo)
{
    // The limit applies to the first bar only; in the bars before it, every position qualifies.
    for (const CSystem* bar = &place; bar != nullptr; bar = bar->GetPrevSystem(), before = INT32_MAX) {
        if (const ITempoChange* stated = FindLastTempoBefore(*bar, before, orATempo))
            return stated->GetTempo();
    }
    return place.GetPart().GetScore()->GetDefaultQuarterTempo();
}

} // namespace

bool CountsMore(const CMeasureChunk& change, const CMeasureChunk& other)
{
    // Tuples compare from left to right. A mark on staff 2 has (1, -2, ...) and beats a word on
    // staff 0 with (0, 0, ...), as the kind comes first. The index is negated so that the upper
    // staff wins among equals.
    const auto rankOf = [](const CMeasureChunk& chunk) {
        const int kind = chunk.tag == tags::TempoSymbol ? 0 : chunk.tag == tags::TempoMark ? 1 : 2;
        const CMeasure& measure = *chunk.GetMeasure();
        return std::tuple(kind, -measure.GetStaff().GetIndex(), measure.GetIndexOf(chunk));
    };
    return rankOf(change) > rankOf(other);
}

bool IsOverruledTempo(const CMeasureChunk& change)
{
    const auto& measures = change.GetMeasure()->GetSystem().GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [&](const auto& measure) {
        const auto& chunks = measure->GetChunks();
        return !measure->GetStaff().IsOssia() && std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
            // The element itself is among those visited, but it does not outrank itself.
            return dynamic_cast<const ITempoChange*>(chunk.get()) != nullptr && chunk->GetTime() == change.GetTime() &&
                   CountsMore(*chunk, change);
        });
    });
}

int32_t FindTempoAtStart(const CSystem& bar)
{
    const CMeasureChunk* stated = nullptr;
    for (const auto& measure : bar.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (StatesTempo(*chunk) && !measure->GetStaff().IsOssia() && chunk->GetTime() == 0 &&
                (stated == nullptr || CountsMore(*chunk, *stated)))
                stated = chunk.get();
        }
    }
    // If nothing is stated at time 0, the lowest possible limit shuts out the bar's own elements,
    // and the search goes on in the bars before.
    return stated != nullptr ? dynamic_cast<const ITempoChange&>(*stated).GetTempo()
                             : FindTempoBefore(bar, INT32_MIN, true);
}

int32_t FindTempoBefore(const CMeasureChunk& element, bool orATempo)
{
    return FindTempoBefore(element.GetMeasure()->GetSystem(), element.GetPosition(), orATempo);
}

CTempoSymbolChunk* FindWordBefore(const CMeasure& measure, int32_t position)
{
    constexpr int32_t WidestGap = 3; // staff spaces
    CTempoSymbolChunk* word = nullptr;
    // Needs the chunks in order of position, as it stops at the first one that is not before the
    // mark.
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->GetPosition() >= position)
            break;
        if (chunk->tag == tags::TempoSymbol && !chunk->IsHidden())
            word = static_cast<CTempoSymbolChunk*>(chunk.get());
        else if (chunk->tag == tags::TempoMark && static_cast<const CTempoMarkChunk&>(*chunk).IsShown())
            word = nullptr; // It has its mark already.
    }
    if (word == nullptr)
        return nullptr;
    // Positions are fractions of MeasureWidth and are scaled to the room on the page. With a room
    // of 800, a quarter of the measure is 200. A word 8 spaces wide with a line spacing of 20
    // reaches (8 + 3) * 20 = 220, so the mark belongs to it.
    const int64_t distance =
        int64_t{position - word->GetPosition()} * measure.GetSystem().GetRoomForNotes() / MeasureWidth;
    return distance <= int64_t{word->GetWidth() + WidestGap} * measure.GetParam(CMeasure::LineSpacing) ? word : nullptr;
}

void BringTempoMarksToTheirWords(CScore& score)
{
    for (const auto& part : score.GetParts()) {
        for (const auto& bar : part->GetSystemManager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                bool hasMoved = false;
                for (const auto& chunk : measure->GetChunks()) {
                    if (chunk->tag != tags::TempoMark || !static_cast<const CTempoMarkChunk&>(*chunk).IsShown())
                        continue;
                    if (const CTempoSymbolChunk* word = FindWordBefore(*measure, chunk->GetPosition())) {
                        // A moved mark still ends the search for a later mark further on, so one
                        // word does not draw both.
                        chunk->SetPosition(word->GetPosition());
                        hasMoved = true;
                    }
                }
                if (hasMoved) {
                    // Sorting waits until the loop is done, because it would reorder the list
                    // being walked.
                    measure->SortChunks();
                    measure->ContentsChanged();
                }
            }
        }
    }
}

int32_t UnitBpmToQuarter(int32_t beats, int32_t beatUnit, int32_t dots)
{
    // Sixty dotted quarters give 60 * 3 / 2 = 90. The product is made in 64 bits, and fractions
    // are cut off.
    return static_cast<int32_t>(int64_t{beats} * DurationLength(beatUnit, dots) / QuarterNote);
}

int32_t QuarterBpmToUnit(int32_t quarters, int32_t beatUnit, int32_t dots)
{
    // A tempo of 100 quarters gives 66 dotted quarters, which convert back to 99: the round trip
    // can lose a little. The lower bound on the length prevents a division by zero.
    const int64_t beats = int64_t{quarters} * QuarterNote / std::max(DurationLength(beatUnit, dots), 1);
    return static_cast<int32_t>(std::clamp<int64_t>(beats, 1, MostBeatsPerMinute));
}

} // namespace vx
