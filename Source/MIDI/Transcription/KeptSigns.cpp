#include "MIDI/Transcription/KeptSigns.h"

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/SignsOverRests.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vx {

namespace {

constexpr int32_t WholeRestMeasure = -1; // the nearest note where a single rest stands in the middle
/// A sign right beside a note counts as so far from it, because positions are too coarse for less.
constexpr int32_t LeastDistance = DurationLength(duration::HundredTwentyEighth, 0);

/// A main event, or an end of the measure.
struct Neighbour
{
    int32_t time;
    int32_t position;
};

bool IsSeen(const CMeasureChunk& sign) { return sign.CountsWithNotes() && !sign.IsHidden(); }

/// A line ends where it stands.
bool CountsFromNote(const CMeasureChunk& sign)
{
    return IsSeen(sign) && !(sign.IsLongChunkEnd() && !static_cast<const CLongChunkEnd&>(sign).IsStartMarker());
}

/// An ossia that begins or ends with its bar does so whatever notes that gets.
bool IsOssiaEdgeAtBarline(const CMeasureChunk& sign)
{
    const auto* marker = dynamic_cast<const CLongChunkEnd*>(&sign);
    return marker != nullptr && marker->GetData() != nullptr && marker->GetData()->tag == tags::Ossia &&
           (marker->GetPosition() == 0 || marker->GetPosition() == COssiaChunkData::RightEdge);
}

/// The neighbours of the first element that passes the test, or of the end. It may be the second one itself. That one
/// stands where its grace notes begin.
template <class Test>
std::pair<Neighbour, Neighbour> FindNeighbours(const CMeasure& measure, Test isReached)
{
    Neighbour before = {0, 0};
    std::optional<int32_t> graceNotes;
    bool reached = false;
    for (const auto& chunk : measure.GetChunks()) {
        const auto* event = dynamic_cast<const CVerticalEventChunk*>(chunk.get());
        const bool isMain = event != nullptr && !event->IsGrace();
        const Neighbour own =
            isMain ? Neighbour{event->GetTime() - event->GetTimeShift(), event->GetPosition()} : before;
        reached = reached || isReached(*chunk, own);
        if (reached && isMain)
            return {before, {own.time, graceNotes.value_or(own.position)}};
        if (event != nullptr)
            graceNotes = isMain ? std::nullopt : std::optional(graceNotes.value_or(event->GetPosition()));
        before = own;
    }
    return {before, {std::max(GetPlayedLength(measure), before.time), MeasureWidth}};
}

} // namespace

std::vector<const CMeasureChunk*> KeptSigns::CollectSigns(const CMeasure& measure)
{
    std::vector<const CMeasureChunk*> found;
    for (const auto& chunk : measure.GetChunks()) {
        // A clef goes with the note behind it, a text stays where the user has put it, and MIDI events know their
        // times.
        if (chunk->tag != tags::VerticalEvent && chunk->tag != tags::Clef && chunk->tag != tags::Text &&
            dynamic_cast<const CMidiChunk*>(chunk.get()) == nullptr && !IsOssiaEdgeAtBarline(*chunk))
            found.push_back(chunk.get());
    }
    return found;
}

KeptSigns::KeptSigns(CMeasure& measure) : measure(measure)
{
    for (const CMeasureChunk* sign : CollectSigns(measure)) {
        const bool isOverRest = sign->tag == tags::GuitarChord && StandsOverRest(measure, sign->GetPosition());
        signs.push_back({sign->GetId(), FindPlace(*sign), isOverRest ? std::optional(sign->GetTime()) : std::nullopt});
    }
}

KeptSigns::Place KeptSigns::FindPlace(const CMeasureChunk& sign) const
{
    const int32_t position = sign.GetPosition();
    if (measure.GetWholeMeasureRest() != nullptr)
        return {IsSeen(sign) ? TimeOverRest(measure, position) : sign.GetTime(), WholeRestMeasure, true, false};
    const auto [before, after] =
        FindNeighbours(measure, [&](const CMeasureChunk& chunk, const Neighbour&) { return &chunk == &sign; });
    const int32_t gap = after.time - before.time;
    const int32_t distance = std::min(gap / 8, LeastDistance);
    const double share = double(position - before.position) / std::max(after.position - before.position, 1);
    const CVerticalEventChunk* head = CountsFromNote(sign) ? measure.FindEventOfSign(position) : nullptr;
    const bool isBehindNote = head != nullptr ? head->GetPosition() <= position : share < 0.5;
    const double behind = head == nullptr ? std::clamp<double>(share * gap, distance, gap - distance)
                          : isBehindNote  ? distance
                                          : gap - distance;
    return {before.time + behind, isBehindNote ? before.time : after.time, isBehindNote, head != nullptr};
}

int32_t KeptSigns::PositionOf(double time, const CMeasureChunk& sign) const
{
    if (measure.GetWholeMeasureRest() != nullptr)
        return IsSeen(sign) ? PositionOverRest(measure, time) : measure.TimeToSymbolPosition(int32_t(time));
    const auto [before, after] = FindNeighbours(measure, [&](const CMeasureChunk& chunk, const Neighbour& place) {
        return chunk.tag == tags::VerticalEvent && place.time >= time;
    });
    const double share = after.time > before.time ? (time - before.time) / (after.time - before.time) : 1;
    int32_t position = before.position + int32_t(share * (after.position - before.position));
    // What begins between two notes counts from the second one, also where they stand close.
    const auto countsFromFirst = [&] {
        const CVerticalEventChunk* head = measure.FindEventOfSign(position);
        return head != nullptr && head->GetPosition() <= position;
    };
    while (CountsFromNote(sign) && time > before.time + LeastDistance && position < after.position && countsFromFirst())
        position += std::max(measure.GetNominalClearance() / 4, 1);
    return std::clamp(position, std::min(before.position + 1, after.position), std::max(after.position - 1, 0));
}

void KeptSigns::PutBack(CEditTransaction& transaction) const
{
    std::vector<std::pair<CMeasureChunk*, int32_t>> moves;
    for (const Sign& sign : signs) {
        auto* chunk = static_cast<CMeasureChunk*>(measure.FindChunkById(sign.id));
        if (chunk == nullptr)
            continue;
        const Place now = FindPlace(*chunk);
        if (sign.beat.has_value() && !StandsOverRest(measure, chunk->GetPosition())) {
            if (chunk->GetTime() != *sign.beat)
                moves.emplace_back(chunk, PositionOf(*sign.beat, *chunk));
        }
        else if (now.nearestNote != sign.place.nearestNote || now.isBehindNote != sign.place.isBehindNote ||
                 now.isAtHead != sign.place.isAtHead)
            moves.emplace_back(chunk, PositionOf(sign.place.time, *chunk));
    }
    const CSystemManager::UpdatePause pause(measure.GetSystemManager());
    for (const auto& [chunk, position] : moves) {
        if (position != chunk->GetPosition())
            chunk->MoveToMeasure(transaction, measure, position);
    }
}

} // namespace vx
