// Tablatures often show no rhythm. Their print still gives longer notes more room.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

/// The length that most of its other staves and its time signature have, in whole eighths.
int32_t ExpectedBarLength(const CSystem& bar)
{
    constexpr int32_t EighthNote = DurationLength(duration::Eighth, 0);
    std::vector<int32_t> votes;
    const auto vote = [&](int32_t length) {
        if (length >= EighthNote / 2)
            votes.push_back((length + EighthNote / 2) / EighthNote * EighthNote);
    };
    for (const auto& measure : bar.GetMeasures())
        if (measure->IsVisible() && !measure->GetStaff().IsTablature())
            vote(measure->GetContentLength());
    if (bar.GetTimeSignature() != nullptr)
        vote(bar.GetTimeSignature()->GetMeasureLength());

    const auto winner = std::max_element(votes.begin(), votes.end(), [&](int32_t a, int32_t b) {
        return std::count(votes.begin(), votes.end(), a) < std::count(votes.begin(), votes.end(), b);
    });
    return winner == votes.end() ? WholeNote : *winner;
}

/// Gives the chunk the value, with one dot at most, that comes nearest; of two, the longer one. Returns its length.
int32_t TakeNearestValue(CDurationChunk& chunk, double wanted)
{
    int32_t bestCode = duration::HundredTwentyEighth, bestDots = 0;
    for (int32_t code = duration::HundredTwentyEighth; code >= duration::Breve; --code)
        for (const int32_t dots : {0, 1})
            if (std::abs(DurationLength(code, dots) - wanted) <= std::abs(DurationLength(bestCode, bestDots) - wanted))
                bestCode = code, bestDots = dots;
    chunk.SetDuration(bestCode, bestDots);
    return DurationLength(bestCode, bestDots);
}

} // namespace

bool KeepPrintedTabRhythm(CMeasure& measure)
{
    int32_t missing = ExpectedBarLength(measure.GetSystem());
    CDurationChunk* unprinted = nullptr;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->IsVoiceFree(0))
            continue;
        CDurationChunk& chord = *event->GetVoiceChunk(0);
        if (chord.GetDurationCode() != duration::HundredTwentyEighth)
            missing -= DurationLength(chord.GetDurationCode(), chord.GetDots());
        else if (std::exchange(unprinted, &chord) != nullptr)
            return false;
    }
    if (unprinted == nullptr)
        return missing == 0;
    // Whole notes have no stem.
    return missing >= DurationLength(duration::Half, 0) && TakeNearestValue(*unprinted, missing) == missing;
}

void FitTablatureDurations(CMeasure& measure)
{
    std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    if (events.empty())
        return;
    const int32_t origin = events.front()->GetPosition();
    const double timeOfPosition = double(ExpectedBarLength(measure.GetSystem())) / std::max(MeasureWidth - origin, 1);
    events.erase(std::remove_if(events.begin(), events.end(), [](auto* event) { return event->IsVoiceFree(0); }),
                 events.end());

    // Each value makes up for the error of those before it.
    int32_t time = 0;
    for (size_t i = 0; i < events.size(); ++i) {
        const int32_t end =
            i + 1 < events.size() ? events[i + 1]->GetPosition() : std::max(events[i]->GetPosition(), MeasureWidth);
        time += TakeNearestValue(*events[i]->GetVoiceChunk(0), (end - origin) * timeOfPosition - time);
    }
}

} // namespace vx
