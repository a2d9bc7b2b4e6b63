#include "Score/Finishing/MeasureFinishing.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUpdates.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

/// How far apart heads may be to count as one above the other, in widths of a head, by the user's setting.
constexpr double JoinDistances[] = {0, 1. / 8, 1. / 4, 1. / 2, 3. / 4, 1};

void MoveArpeggio(const CVerticalEventChunk& from, CVerticalEventChunk& to)
{
    const CArpeggioChunk* old = from.GetArpeggio();
    if (old == nullptr || to.GetArpeggio() != nullptr)
        return;
    to.SetArpeggio(std::make_unique<CArpeggioChunk>(old->GetId(), old->GetKind()));
    to.GetArpeggio()->SetRange(old->GetTop(), old->GetBottom());
    to.GetArpeggio()->LinkTo(old->GetLower());
    if (old->GetUpper() != nullptr)
        old->GetUpper()->LinkTo(to.GetArpeggio());
}

/// The first event is left without voices.
void MergeEvent(CEditTransaction& transaction, CVerticalEventChunk& event, CVerticalEventChunk& into)
{
    event.MoveSpannerEndsBefore(transaction, into.GetPosition() - 1, false, true);
    event.MoveSpannerEndsAfter(transaction, into.GetPosition() + 1, false, true);
    for (const CDurationChunk* chunk : event.CollectVoices())
        into.AttachDurationChunk(event.DetachDurationChunk(chunk->GetVoice()), into.FirstFreeVoice());
    into.OrderVoicesByLeftEdge();
    MoveArpeggio(event, into);
    for (int line = 0; line < int(event.GetLyrics().size()); ++line)
        if (LyricSyllable syllable = into.GetLyric(line); syllable.Append(event.GetLyric(line)))
            into.SetLyric(line, syllable);
}

double MeanHeadWidth(const std::vector<const CVerticalEventChunk*>& events)
{
    int32_t widths = 0;
    int heads = 0;
    for (const CVerticalEventChunk* event : events)
        event->SumRecogNoteWidths(widths, heads);
    return heads == 0 ? 0 : double(widths) / heads;
}

int WidthOfBoth(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    return right.GetRecogRect().rect.right - left.GetRecogRect().rect.left;
}

int32_t PositionOf(const CNoteBaseChunk* note) { return note->GetParam(CNoteBaseChunk::PositionParam); }

/// Whether a head of the second event is as high as one of the first, or nearly.
bool Meet(const CVerticalEventChunk& upper, const CVerticalEventChunk& lower)
{
    for (const CNoteBaseChunk* note : upper.CollectNotes())
        for (const CNoteBaseChunk* other : lower.CollectNotes())
            if (PositionOf(other) >= PositionOf(note) - 1)
                return true;
    return false;
}

/// Two voices that meet or cross have no room above each other. Their heads stand side by side, the stem of the first
/// one up and that of the other down, and closer than notes that follow each other. No note is followed by a whole one.
bool StandsBeside(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    constexpr double MostWidths = 2.3, MostWidthsWithWhole = 2.6, MostWidthsWithDot = 3.1; // of all from left to right
    const std::vector<CDurationChunk*> upper = left.CollectVoices(), lower = right.CollectVoices();
    const auto isWhole = [](const CDurationChunk* chunk) { return chunk->GetDurationCode() <= duration::Whole; };
    const auto isUp = [&](const CDurationChunk* chunk) {
        return chunk->HoldsNotes() && !chunk->IsStemDown() && !isWhole(chunk);
    };
    const bool hasWhole = std::all_of(lower.begin(), lower.end(), isWhole);
    const bool hasDot = std::any_of(upper.begin(), upper.end(), [](const auto* chunk) { return chunk->GetDots() > 0; });
    const double mostWidths = hasDot ? MostWidthsWithDot : hasWhole ? MostWidthsWithWhole : MostWidths;
    if (!std::all_of(upper.begin(), upper.end(), isUp) || std::any_of(lower.begin(), lower.end(), isUp) ||
        WidthOfBoth(left, right) > mostWidths * MeanHeadWidth({&left, &right}))
        return false;
    return Meet(left, right);
}

bool HasOnlyStems(const CVerticalEventChunk& event, bool pointingDown)
{
    const std::vector<CDurationChunk*> voices = event.CollectVoices();
    return std::all_of(voices.begin(), voices.end(), [=](const CDurationChunk* chunk) {
        return chunk->HoldsNotes() && chunk->GetDurationCode() > duration::Whole && chunk->IsStemDown() == pointingDown;
    });
}

/// Where one beam ends and the next one begins, their notes sound one after the other, however close they stand.
bool JoinTwoBeams(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    const std::vector<CDurationChunk*> last = left.CollectVoices(), first = right.CollectVoices();
    return std::all_of(last.begin(), last.end(),
                       [](const CDurationChunk* chunk) {
                           return chunk->HasBeam() && chunk->GetBeam()->GetStems().back() == chunk;
                       }) &&
           std::all_of(first.begin(), first.end(), [](const CDurationChunk* chunk) { return chunk->IsBeamStart(); });
}

bool Cross(const CVerticalEventChunk& upper, const CVerticalEventChunk& lower)
{
    for (const CNoteBaseChunk* note : upper.CollectNotes())
        for (const CNoteBaseChunk* other : lower.CollectNotes())
            if (PositionOf(other) > PositionOf(note))
                return true;
    return false;
}

/// A lower voice that has no room below the upper one may also stand before it, back to back, or behind a whole note of
/// it, so that no stem is between their heads. Those of notes that follow each other are farther apart.
bool StandsBackToBack(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    constexpr double WidestGap = 0.35; // of a head
    const std::vector<CDurationChunk*> first = left.CollectVoices();
    const bool isBehindWhole = HasOnlyStems(right, true) && Meet(left, right) && !Cross(left, right) &&
                               std::all_of(first.begin(), first.end(), [](const CDurationChunk* chunk) {
                                   return chunk->HoldsNotes() && chunk->GetDurationCode() == duration::Whole;
                               });
    return (isBehindWhole || (HasOnlyStems(left, true) && HasOnlyStems(right, false) && Meet(right, left))) &&
           !JoinTwoBeams(left, right) &&
           right.GetRecogRect().rect.left - left.GetRecogRect().rect.right <=
               WidestGap * MeanHeadWidth({&left, &right});
}

/// The stems of voices that sound together point away from each other, and the heads of one chord touch.
bool HavePaperBetweenEqualStems(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    const std::vector<CDurationChunk*> first = left.CollectVoices(), second = right.CollectVoices();
    const auto isLikeFirst = [&](const CDurationChunk* chunk) {
        return chunk->HoldsNotes() && chunk->GetDurationCode() > duration::Whole &&
               chunk->IsStemDown() == first.front()->IsStemDown();
    };
    return right.GetRecogRect().rect.left > left.GetRecogRect().rect.right &&
           std::all_of(first.begin(), first.end(), isLikeFirst) &&
           std::all_of(second.begin(), second.end(), isLikeFirst);
}

/// The upper head of a second stands behind the stem of an upper voice. What the lower voice has with that chord stands
/// below its other heads, and what stands below the upper one comes later.
bool StandsBehindSecond(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    if (!HasOnlyStems(left, false) || !HasOnlyStems(right, true) || Meet(left, right))
        return false;
    int stem = left.GetRecogRect().rect.right;
    for (const CNoteBaseChunk* note : left.CollectNotes())
        stem = std::min(stem, int(note->GetRecogRect().rect.right));
    return right.GetRecogRect().rect.left >= stem && left.GetRecogRect().rect.right > stem + MeanHeadWidth({&left}) / 2;
}

/// Chords with seconds have heads on both sides of their stems, which may touch those of the next chord.
bool FollowEachOther(const CVerticalEventChunk& left, const CVerticalEventChunk& right)
{
    constexpr double FewestWidths = 3.5; // four heads side by side
    const double headWidth = MeanHeadWidth({&left, &right});
    return headWidth > 0 &&
           (WidthOfBoth(left, right) > FewestWidths * headWidth || HavePaperBetweenEqualStems(left, right) ||
            StandsBehindSecond(left, right) || JoinTwoBeams(left, right));
}

NearestNote FindNearestNote(const CMeasure& measure, const ArcEnd& end)
{
    NearestNote nearest;
    const CMeasure* const searched[] = {measure.GetNextSystemMeasure(), measure.GetPrevSystemMeasure(), &measure};
    for (const CMeasure* each : searched) {
        if (each == nullptr)
            continue;
        for (const CVerticalEventChunk* event : each->CollectVerticalEvents())
            if (const NearestNote found = event->FindNoteNear(end); found.squaredDistance < nearest.squaredDistance)
                nearest = found;
    }
    return nearest;
}

/// Gives two arcs a note of the chord each, and returns that of the first one; null when they find no two.
CNoteChunk* SpreadOverChord(const CStemChunk& chord, const ArcEnd& own, const ArcEnd& other)
{
    const auto cross = [&](const CNoteChunk& ownNote, const CNoteChunk& otherNote) {
        return own.belowNotes != other.belowNotes &&
               (ownNote.GetPosition() > otherNote.GetPosition()) == own.belowNotes;
    };
    NearestNote best;
    for (const auto& ownNote : chord.GetNotes())
        for (const auto& otherNote : chord.GetNotes()) {
            const auto a = ownNote->IsNearRecognisedPoint(own), b = otherNote->IsNearRecognisedPoint(other);
            if (ownNote != otherNote && !cross(*ownNote, *otherNote) && a && b && *a + *b < best.squaredDistance)
                best = {ownNote.get(), *a + *b};
        }
    return best.note;
}

} // namespace

static void MergeCloseEventsWithin(CEditTransaction& transaction, CMeasure& measure, int pixels)
{
    if (measure.GetLineCount() > CMeasure::DefaultLineCount)
        return;
    const ScoreUpdates::Pause pause(measure.FindScore());
    CVerticalEventChunk* chord = nullptr;
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->IsGrace() || event->HasTablatureStem() || !event->IsNonEmpty())
            continue;
        if (chord != nullptr &&
            ((event->GetRecogRect().rect.left - chord->GetRecogRect().rect.right <= pixels &&
              !FollowEachOther(*chord, *event)) ||
             StandsBeside(*chord, *event) || StandsBackToBack(*chord, *event)) &&
            chord->CanMergeWith(*event))
            MergeEvent(transaction, *event, *chord);
        else
            chord = event;
    }
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents())
        if (!event->IsNonEmpty())
            measure.RemoveChunk(*event);
}

void MergeCloseEvents(CEditTransaction& transaction, CMeasure& measure)
{
    if (const int choice = ProgramSettings().GetInt(app_setting::JoinOffsetVoices); choice >= 0) {
        std::vector<const CVerticalEventChunk*> events;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
            if (!event->IsGrace())
                events.push_back(event);
        // Without heads there are only rests, and no size in pixels to go by.
        const double headWidth = MeanHeadWidth(events);
        const double share = JoinDistances[std::min(size_t(choice), std::size(JoinDistances) - 1)];
        MergeCloseEventsWithin(transaction, measure, int(headWidth * share + 0.5));
    }
}

CNoteChunk* FindNoteForArcEnd(const CMeasure& measure, const ArcEnd& end, const std::vector<ArcEnd>& otherArcs)
{
    CNoteChunk* nearest = FindNearestNote(measure, end).note;
    if (nearest == nullptr)
        return nullptr;
    std::vector<ArcEnd> rivals;
    std::copy_if(otherArcs.begin(), otherArcs.end(), std::back_inserter(rivals),
                 [&](const ArcEnd& other) { return FindNearestNote(measure, other).note == nearest; });
    CNoteChunk* spread = rivals.size() == 1 ? SpreadOverChord(*nearest->GetStem(), end, rivals.front()) : nullptr;
    return spread != nullptr ? spread : nearest;
}

static bool ShareHead(const CDurationChunk& chunk, const CDurationChunk& other)
{
    for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note))
        for (const CNoteBaseChunk* head = other.GetFirstNote(); head != nullptr; head = other.GetNextNote(head))
            if (note->GetParam(CNoteBaseChunk::PositionParam) == head->GetParam(CNoteBaseChunk::PositionParam))
                return true;
    return false;
}

/// Whether neither neighbour under its beam is short enough to make up for a dot.
static bool StandsAmongEqualNotes(const CDurationChunk& chunk)
{
    if (!chunk.HasBeam() || chunk.GetBeam()->GetStems().size() < 3)
        return false;
    const std::vector<CDurationChunk*>& stems = chunk.GetBeam()->GetStems();
    const auto own = std::find(stems.begin(), stems.end(), &chunk);
    const auto isShorter = [&](const CDurationChunk* other) {
        return other->GetDurationCode() > chunk.GetDurationCode();
    };
    return !(own != stems.begin() && isShorter(own[-1])) && !(own + 1 != stems.end() && isShorter(own[1]));
}

/// Whether the bar is as long as its metre only without the dot, and the next notes are of the same voice.
static bool GoesOnBeforeDot(CEditTransaction& transaction, CMeasure& measure, CDurationChunk& chunk)
{
    const CVerticalEventChunk* next = chunk.GetVerticalEvent()->NextVerticalEvent(true, true);
    if (next == nullptr || !HasOnlyStems(*next, chunk.IsStemDown()) ||
        measure.GetContentLength() <= measure.GetMeasureLength())
        return false;
    chunk.ChangeDots(transaction, 0, false);
    measure.UpdateTiming();
    const bool fits = measure.GetContentLength() == measure.GetMeasureLength();
    chunk.ChangeDots(transaction, 1, false);
    measure.UpdateTiming();
    return fits;
}

void GiveSharedDotsToLongerNotes(CEditTransaction& transaction, CSystemManager& manager)
{
    const auto isOfOther = [&](CMeasure& measure, CDurationChunk& chunk, const CDurationChunk& other) {
        if (chunk.GetDots() != 1 || other.GetDots() != 1 || !ShareHead(chunk, other))
            return false;
        return other.GetDurationCode() == chunk.GetDurationCode()
                   ? other.IsStemDown() != chunk.IsStemDown() && GoesOnBeforeDot(transaction, measure, chunk)
                   : other.GetDurationCode() < chunk.GetDurationCode() && StandsAmongEqualNotes(chunk);
    };
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (CDurationChunk* chunk : event->CollectVoices())
                    for (const CDurationChunk* other : event->CollectVoices())
                        if (isOfOther(*measure, *chunk, *other))
                            chunk->ChangeDots(transaction, 0, false);
    manager.UpdateTiming();
}

} // namespace vx
