// What a measure needs whose symbols were read from a page one by one.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUpdates.h"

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
    NearestNote best;
    for (const auto& ownNote : chord.GetNotes())
        for (const auto& otherNote : chord.GetNotes()) {
            const auto a = ownNote->IsNearRecognisedPoint(own), b = otherNote->IsNearRecognisedPoint(other);
            if (ownNote != otherNote && a && b && *a + *b < best.squaredDistance)
                best = {ownNote.get(), *a + *b};
        }
    return best.note;
}

} // namespace

void CMeasure::MergeCloseEvents(CEditTransaction& transaction)
{
    if (const int choice = ProgramSettings().GetInt(app_setting::JoinOffsetVoices); choice >= 0) {
        int32_t widths = 0;
        int heads = 0;
        for (const CVerticalEventChunk* event : CollectVerticalEvents())
            if (!event->IsGrace())
                event->SumRecogNoteWidths(widths, heads);
        // Without heads there are only rests, and no size in pixels to go by.
        const double headWidth = heads == 0 ? 0 : double(widths) / heads;
        const double share = JoinDistances[std::min(size_t(choice), std::size(JoinDistances) - 1)];
        MergeCloseEventsWithin(int(headWidth * share + 0.5), transaction);
    }
}

void CMeasure::MergeCloseEventsWithin(int pixels, CEditTransaction& transaction)
{
    if (GetLineCount() > DefaultLineCount)
        return;
    const ScoreUpdates::Pause pause(FindScore());
    CVerticalEventChunk* chord = nullptr;
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        if (event->IsGrace() || event->HasTablatureStem() || !event->IsNonEmpty())
            continue;
        if (chord != nullptr && event->GetRecogRect().rect.left - chord->GetRecogRect().rect.right <= pixels &&
            chord->CanMergeWith(*event))
            MergeEvent(transaction, *event, *chord);
        else
            chord = event;
    }
    for (CVerticalEventChunk* event : CollectVerticalEvents())
        if (!event->IsNonEmpty())
            RemoveChunk(*event);
}

CNoteChunk* CMeasure::FindNoteForArcEnd(const ArcEnd& end, const std::vector<ArcEnd>& otherArcs) const
{
    CNoteChunk* nearest = FindNearestNote(*this, end).note;
    if (nearest == nullptr)
        return nullptr;
    std::vector<ArcEnd> rivals;
    std::copy_if(otherArcs.begin(), otherArcs.end(), std::back_inserter(rivals),
                 [&](const ArcEnd& other) { return FindNearestNote(*this, other).note == nearest; });
    CNoteChunk* spread = rivals.size() == 1 ? SpreadOverChord(*nearest->GetStem(), end, rivals.front()) : nullptr;
    return spread != nullptr ? spread : nearest;
}

} // namespace vx
