/*
 * Keeps signs at their distance from their notes while bars change width. The constructor stores a
 * Place for a sign: the event it belongs to and its distance from that as a multiple of the bar's
 * layout clearance, which becomes a position again when the clearance has changed. Put does this
 * bar by bar and writes each new position back into the Place, so that the next call can tell its
 * own moves from those of others. Headings over the clef of a line are kept as an x instead.
 */
#include "Score/Layout/SignsBesideNotes.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Layout/ElementMoves.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace vx {

namespace {

/// Calls the function with each measure that holds more than notes.
template <class Function>
void ForEachMeasureWithSigns(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            // The constructor divides by the clearance, so a bar where it is zero must not get
            // through.
            if (!measure->HoldsOnlyVerticalEvents() && measure->GetLayoutClearance() > 0)
                function(*measure);
        }
    }
}

/// Clefs and breath marks have places of their own between the notes, and the ends of spanners lie right beside theirs.
const CVerticalEventChunk* FindEventOf(const CMeasureChunk& sign)
{
    if (sign.tag == tags::VerticalEvent || sign.tag == tags::Clef || sign.tag == tags::Breath || sign.IsLongChunkEnd())
        return nullptr;
    // A text goes with the event that FindFingeredEvent gives, wherever it stands; if there is
    // none, its position in the bar decides, as for other signs.
    const CVerticalEventChunk* fingered =
        sign.tag == tags::Text ? FindFingeredEvent(static_cast<const CTextChunk&>(sign)) : nullptr;
    return fingered != nullptr ? fingered : sign.GetMeasure()->FindEventOfSign(sign.GetPosition());
}

/// Names and titles beside or far above the first bar of a line belong to the page.
bool StandsBeforeNotes(CMeasureChunk& sign)
{
    constexpr int32_t Farthest = Steps(12);
    if (sign.GetPosition() >= 0 || sign.tag == tags::Clef || (!sign.IsLongChunkEnd() && !StaffSign::Find(sign)))
        return false;
    const Extent lines = ExtentOfLines(*sign.GetMeasure());
    return sign.tag != tags::Text ||
           (sign.GetPitch() < lines.top + Farthest && sign.GetPitch() > lines.bottom - Farthest);
}

} // namespace

SignsBesideNotes::SignsBesideNotes(const CPart& part)
{
    ForEachMeasureWithSigns(part, [&](const CMeasure& measure) {
        for (const auto& sign : measure.GetChunks()) {
            const CVerticalEventChunk* event = FindEventOf(*sign);
            // Tested before the plain case, as such a text has an event too and would else follow
            // that. Here heads holds an x, not a share.
            if (event != nullptr && sign->tag == tags::Text && sign->GetPosition() < 0 &&
                measure.GetSystem().OpensLine())
                places[sign->GetId()] = {sign->GetPosition(), StartOfLine, 0, double(sign->GetLinearX())};
            else if (event != nullptr)
                places[sign->GetId()] = {sign->GetPosition(), event->GetId(), event->GetPosition(),
                                         static_cast<double>(sign->GetPosition() - event->GetPosition()) /
                                             measure.GetLayoutClearance()};
            else if (sign->tag != tags::Text && StandsBeforeNotes(*sign)) // Texts there have places on the page.
                places[sign->GetId()] = {sign->GetPosition(), NoEvent, 0,
                                         static_cast<double>(sign->GetPosition()) / measure.GetLayoutClearance()};
        }
    });
}

void SignsBesideNotes::Put(CEditTransaction& transaction, const CPart& part, bool notesHaveMoved)
{
    ForEachMeasureWithSigns(part, [&](const CMeasure& measure) {
        std::vector<ElementMove> moves;
        const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
        for (const auto& sign : measure.GetChunks()) {
            const auto place = places.find(sign->GetId());
            // A sign that is no longer where the last pass left it has been moved by something
            // else, and its Place is out of date.
            if (place == places.end() || place->second.position != sign->GetPosition())
                continue;
            if (place->second.event == StartOfLine && !measure.GetSystem().OpensLine())
                continue;
            if (place->second.event == NoEvent || place->second.event == StartOfLine) {
                place->second.position =
                    place->second.event == NoEvent
                        ? static_cast<int32_t>(std::lround(place->second.heads * measure.GetLayoutClearance()))
                        : measure.PositionOfX(static_cast<int32_t>(place->second.heads));
                if (place->second.position != sign->GetPosition())
                    moves.push_back({sign.get(), sign->GetPosition(), place->second.position});
                continue;
            }
            // Unless the notes were spaced anew, an event that has itself moved is no anchor any
            // more, and its sign is left where it is.
            const auto event = std::find_if(events.begin(), events.end(), [&](const CVerticalEventChunk* one) {
                return one->GetId() == place->second.event &&
                       (notesHaveMoved || one->GetPosition() == place->second.positionOfEvent);
            });
            if (event == events.end())
                continue;
            const int32_t position = (*event)->GetPosition();
            // A sign 30 behind its note at a clearance of 60 was stored as 0.5; at a clearance of
            // 80 it is wanted 40 behind. At the first and last events the 32-bit limits stand for
            // the absent neighbour; KeepBesideNote takes them as 64-bit values, so that its
            // differences cannot overflow.
            int32_t target =
                KeepBesideNote(position + std::lround(place->second.heads * measure.GetLayoutClearance()),
                               event == events.begin() ? INT32_MIN : (*std::prev(event))->GetPosition(), position,
                               std::next(event) == events.end() ? INT32_MAX : (*std::next(event))->GetPosition());
            if (place->second.heads < 0) // Behind its note it would come too late for that.
                target = std::min(target, position - 1);
            // What lies outside the bar, or right at its edge, stays there when the notes are spaced.
            constexpr int32_t Edge = 2;
            if (sign->GetPosition() >= Edge && sign->GetPosition() <= MeasureWidth - Edge)
                target = std::clamp(target, Edge, MeasureWidth - Edge);
            place->second.position = target;
            moves.push_back({sign.get(), sign->GetPosition(), target}); // Others may come to where it stays.
        }
        MoveInOrder(transaction, moves);
        KeepOffBarBefore(transaction, measure);
    });
}

void KeepOffBarBefore(CEditTransaction& transaction, const CMeasure& measure)
{
    constexpr int32_t HalfOfLetter = 2; // staff spaces; it may stand over the middle of the barline
    const int32_t least = measure.PositionOfX(-HalfOfLetter * measure.GetRowLineSpacing());
    if (measure.GetSystem().OpensLine())
        return;
    std::vector<CMeasureChunk*> signs;
    for (const auto& sign : measure.GetChunks()) {
        if (sign->GetPosition() < least - 1 && StandsBeforeNotes(*sign))
            signs.push_back(sign.get());
    }
    // A rehearsal mark goes to least itself. Only signs more than 1 before that were gathered, so
    // a mark put there is not moved again.
    for (CMeasureChunk* sign : signs)
        sign->SetPositionWithUndo(transaction, sign->tag == tags::Rehearsal ? least : measure.PositionOfX(0));
}

// With notes at 0, 90 and 150, the one at 90 allows 60 to 129: a third of the gap before it, and
// two thirds of the gap behind it less 1. The outer min and max keep the note itself in the range,
// so that least cannot exceed most, as std::clamp demands, even where neighbours share its
// position.
int32_t KeepBesideNote(int64_t wanted, int64_t before, int64_t note, int64_t next)
{
    // More room behind a note belongs to it than before it.
    const int64_t least = std::min(note - (note - before) / 3, note);
    const int64_t most = std::max(note + (next - note) * 2 / 3 - 1, note);
    return static_cast<int32_t>(std::clamp(wanted, least, most));
}

} // namespace vx
