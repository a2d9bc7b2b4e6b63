/*
 * Remembers the times of signs that have no note to stand with, and turns these times back into
 * positions once the bar is spaced anew. The constructor stores ids and times, either the sign's
 * own time over a rest or, for a chord symbol behind the last event, a beat worked out from its
 * position. PutBack looks the signs up again and moves those that no longer stand over a rest.
 */
#include "Score/Edits/SignsBeforeNotes.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/SignsOverRests.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cmath>

namespace vx {

static bool EndsLine(const CMeasureChunk& sign)
{
    return sign.IsLongChunkEnd() && !static_cast<const CLongChunkEnd&>(sign).IsStartMarker();
}

SignsBeforeNotes::SignsBeforeNotes(CMeasure& measure) : measure(measure)
{
    // The same value that FindTimeBehindNotes returns for no beat, so one test below sorts out
    // both cases.
    constexpr int32_t HasNotes = -1;
    for (const auto& chunk : measure.GetChunks()) {
        const bool hasOwnPlace =
            chunk->tag == tags::Clef || chunk->tag == tags::Rehearsal || chunk->tag == tags::Text || EndsLine(*chunk);
        if (!chunk->CountsWithNotes() || chunk->IsHidden() || hasOwnPlace)
            continue;
        const int32_t time = StandsOverRest(measure, chunk->GetPosition()) ? chunk->GetTime()
                             : chunk->tag == tags::GuitarChord             ? FindTimeBehindNotes(*chunk)
                                                                           : HasNotes;
        if (time != HasNotes)
            signs.push_back({chunk->GetId(), time});
    }
}

/// Returns the beat over which it stands in the free room at the end, or -1.
int32_t SignsBeforeNotes::FindTimeBehindNotes(const CMeasureChunk& sign) const
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const CTimeSignatureChunk* metre = measure.GetSystem().GetTimeSignature().get();
    if (events.empty() || metre == nullptr || sign.GetPosition() <= events.back()->GetPosition())
        return -1;
    const int32_t from = events.back()->GetPosition(), start = events.back()->GetTime();
    // The share of the way from the last event to the right edge. The lower bound of 1 avoids a
    // division by zero for an event at the edge.
    const double share = double(sign.GetPosition() - from) / std::max(MeasureWidth - from, 1);
    const int32_t beat = WholeNote / metre->GetSignature().denominator;
    const double time = start + share * (GetPlayedLength(measure) - start);
    // In quarters: with the last event at 1, a played length of 4 and a sign halfway to the edge,
    // the time is 1 + 0.5 * 3 = 2.5, which rounds to beat 3.
    const int32_t nearest = static_cast<int32_t>(std::lround(time / beat)) * beat;
    // A beat that falls within the present content is not free, so such a sign is not recorded.
    return nearest >= measure.GetContentLength() - TimedVoice::Tolerance ? nearest : -1;
}

// Between events at position 200, time 0, and position 600, time 2, a sign of time 1 comes to 200
// + 400 * 1 / 2 = 400. Bar edges stand in where an event is lacking on one side. The search stops
// at the first later event, so it needs them in order of time.
int32_t SignsBeforeNotes::PositionOf(int32_t time) const
{
    int32_t from = 0, start = 0, to = MeasureWidth, end = std::max(GetPlayedLength(measure), time);
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->IsGrace())
            continue;
        if (std::abs(event->GetTime() - time) <= TimedVoice::Tolerance)
            return event->GetPosition() + 1;
        if (event->GetTime() > time) {
            to = event->GetPosition();
            end = event->GetTime();
            break;
        }
        from = event->GetPosition();
        start = event->GetTime();
    }
    return from + static_cast<int32_t>(int64_t{to - from} * (time - start) / std::max(end - start, 1));
}

void SignsBeforeNotes::PutBack(CEditTransaction& transaction) const
{
    for (const Sign& sign : signs) {
        // The edit may have removed the sign, so it is looked up by id and passed over if gone.
        auto* chunk = static_cast<CMeasureChunk*>(measure.FindChunkById(sign.id));
        if (chunk == nullptr || StandsOverRest(measure, chunk->GetPosition()))
            continue;
        if (const int32_t position = PositionOf(sign.time); position != chunk->GetPosition())
            chunk->SetPositionWithUndo(transaction, position);
    }
}

} // namespace vx
