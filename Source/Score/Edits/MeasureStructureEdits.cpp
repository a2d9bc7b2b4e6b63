/*
 * Changes measures as wholes: dividing one at a barline, merging or exchanging two, emptying one
 * or turning it into a repeat sign, and joining or separating its selected chords. The functions
 * first collect chunk pointers or ids and only then alter the measure, since moving and deleting
 * change the list they would be walking. Splitting and joining map positions linearly between a
 * part of a measure and its full range of 0 to MeasureWidth. Deletions have a before and an after:
 * repeats, shared dynamics, controls and accidentals that rely on the music are written out or
 * recorded while it is still there, and recorded states are restored once it has gone. After such
 * changes, the marker functions at the end put stray spanner ends beside a chord again or delete
 * the spanner.
 */
#include "Score/Edits/MeasureStructureEdits.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/ControlHandover.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MeasureOperations.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

namespace vx {

namespace {

using Chunks = std::vector<CMeasureChunk*>;

// The result is a snapshot of non-owning pointers in the measure's own order. A caller may
// therefore move elements to another measure while walking it, but where a deletion may take
// further elements along it has to go by ids instead.
template <class Condition>
Chunks CollectChunks(const CMeasure& measure, Condition wanted)
{
    Chunks chunks;
    for (const auto& chunk : measure.GetChunks()) {
        if (wanted(*chunk))
            chunks.push_back(chunk.get());
    }
    return chunks;
}

Chunks CollectChunks(const CMeasure& measure)
{
    return CollectChunks(measure, [](const CMeasureChunk&) { return true; });
}

/// For walks during which elements may go: deleting a chord takes the markers of its slur along.
std::vector<int32_t> IdsOf(const Chunks& chunks)
{
    std::vector<int32_t> ids;
    for (const CMeasureChunk* chunk : chunks)
        ids.push_back(chunk->GetId());
    return ids;
}

// One side of the mapping in MoveAndScale. As the source range its two ends must differ, because
// their distance is the divisor there.
struct PositionRange
{
    int32_t from;
    int32_t to;
};
constexpr PositionRange WholeMeasure = {0, MeasureWidth};

/// Moves elements to a measure and maps their positions from one range to another. What stood apart stays apart, so
/// markers still enclose the same notes.
void MoveAndScale(CEditTransaction& transaction, const Chunks& chunks, CMeasure& target, PositionRange before,
                  PositionRange after)
{
    // All new positions are worked out before the first element moves. The target may be the same
    // measure, and each step compares the old positions of two neighbours, which would be wrong if
    // one of them had moved already.
    std::vector<int32_t> positions;
    for (size_t i = 0; i < chunks.size(); ++i) {
        const int64_t offset = int64_t{chunks[i]->GetPosition()} - before.from;
        int64_t position = after.from + offset * (after.to - after.from) / (before.to - before.from);
        // Integer division can make two different positions equal when a range shrinks. Mapping 0
        // to 1000 onto 0 to 400 turns both 501 and 502 into 200; as they differed before, the
        // second is raised to 201. Elements that shared a position add 0 here and still share it.
        // This relies on the chunks coming in ascending order.
        if (i > 0)
            position = std::max<int64_t>(position,
                                         positions.back() + (chunks[i]->GetPosition() > chunks[i - 1]->GetPosition()));
        constexpr int64_t FarthestText = 16 * MeasureWidth;
        // Elements of this class may lie outside the measure, up to 16 widths to either side. The
        // others are held between 0 and MeasureWidth.
        const bool mayStickOut = dynamic_cast<const CMeasureSimplePosChunk*>(chunks[i]) != nullptr;
        positions.push_back(static_cast<int32_t>(mayStickOut ? std::clamp(position, -FarthestText, FarthestText)
                                                             : std::clamp<int64_t>(position, 0, MeasureWidth)));
    }
    for (size_t i = 0; i < chunks.size(); ++i)
        chunks[i]->MoveToMeasure(transaction, target, positions[i]);
}

// Type 3 is the track name among the meta events of a MIDI file. It belongs to the staff rather
// than to the music of one bar, so SwapWithUndo leaves it where it is.
bool IsTrackName(const CMeasureChunk& chunk)
{
    constexpr int32_t TrackNameType = 3;
    return chunk.tag == tags::MetaEvent && chunk.GetSubkind() == TrackNameType;
}

/// A copy of the measure's own key signature, which is taken out of it. Null when it has none.
std::unique_ptr<CKeySignatureChunk> TakeOwnKey(CEditTransaction& transaction, CMeasure& measure)
{
    if (!measure.BeginsKeySignature())
        return nullptr;
    CKeySignatureChunk& own = *measure.GetKeySignature();
    // The copy is filled before the original is deleted. It is in no measure until the caller
    // passes it on with CopyToMeasure.
    auto copy = std::make_unique<CKeySignatureChunk>(0);
    copy->SetKey(own.GetCount(), own.GetKind(), own.ShowsChangeAtLineEnd());
    copy->SetHidden(own.IsHidden());
    own.DeleteWithUndo(transaction);
    return copy;
}

/// Whether an element belongs to what a new barline puts into the next bar. The ends of a tuplet go with its first and
/// last note, however near to them the barline stands.
bool StandsBehind(const CMeasureChunk& chunk, int32_t cut)
{
    const auto* marker = dynamic_cast<const CLongChunkEnd*>(&chunk);
    const CLongChunkData* spanner = marker == nullptr ? nullptr : marker->GetData();
    if (spanner != nullptr && spanner->tag == tags::Tuplet && !spanner->GetCovered().empty()) {
        // With a cut at 500, a start marker at 498 whose first note is at 505 goes to the next bar
        // with that note. Judged by its own position it would stay behind, and the tuplet would
        // begin one bar too early. If the note is in another measure, its position says nothing
        // about this cut, and the marker's own position decides.
        const bool isStart = spanner->GetStartMarker() == marker;
        const CDurationChunk& note = *(isStart ? spanner->GetCovered().front() : spanner->GetCovered().back());
        if (note.GetMeasure() == chunk.GetMeasure())
            return note.GetPosition() >= cut;
    }
    return chunk.GetPosition() >= cut;
}

/// Where the first or last element stands that a spanner could hang on.
int32_t PositionOfOuterElement(const CMeasure& measure, bool first)
{
    const Chunks chunks = CollectChunks(
        measure, [](const CMeasureChunk& chunk) { return chunk.tag != tags::Clef && !chunk.IsLongChunkEnd(); });
    // Without any such element the answer is the outer edge itself, so a marker sent here lands at
    // the start or the end of the measure.
    if (chunks.empty())
        return first ? 0 : MeasureWidth;
    return (first ? chunks.front() : chunks.back())->GetPosition();
}

// Finds a new place for one end of a spanner that has no chord beside it any more. It tries the
// nearest event of its own measure that the spanner covers, then the neighbouring measure towards
// the other end, and deletes the spanner if neither will do. Ossias, pedal lines and spanners that
// lack an end are left alone.
void FixMarker(CEditTransaction& transaction, CLongChunkEnd& marker)
{
    CLongChunkData* spanner = marker.GetData();
    if (spanner == nullptr || spanner->tag == tags::Ossia || spanner->tag == tags::PedalLine || !spanner->IsComplete())
        return;
    const bool isStart = spanner->GetStartMarker() == &marker;
    const CLongChunkEnd& other = *(isStart ? spanner->GetEndMarker() : spanner->GetStartMarker());
    CMeasure& measure = *marker.GetMeasure();
    const bool withinMeasure = other.GetMeasure() == &measure;
    // A start marker goes one position before the element and an end marker one behind it, so that
    // the element is enclosed. At the edge the clamp wins: beside an event at 0, a start marker
    // stands at 0 as well.
    const auto beside = [&](int32_t position) { return std::clamp(position + (isStart ? -1 : 1), 0, MeasureWidth); };

    const CMeasureChunk* event =
        isStart ? measure.FindChunkByTag(tags::VerticalEvent) : measure.FindLastChunkByTag(tags::VerticalEvent);
    CMeasure* inwards = isStart ? measure.GetNextSystemMeasure() : measure.GetPrevSystemMeasure();
    // If the other end is in another measure, any event here lies between the two. Within one
    // measure the other end must reach the event: with a start marker at 0, an end marker at 300
    // and the first event at 400, nothing is covered and the spanner will be deleted.
    const bool coversEvent =
        event != nullptr && (!withinMeasure || (isStart ? other.GetPosition() >= event->GetPosition()
                                                        : other.GetPosition() <= event->GetPosition()));
    const bool lastsLonger = LastsToBarline(*spanner);
    const CMeasureChunk* last = withinMeasure ? measure.FindLastChunkByTag(tags::VerticalEvent) : nullptr;
    // Both ends stand behind the last event, so no event lies between them, yet the spanner has
    // the duration of that last note to run in.
    const bool isUnderLastNote =
        last != nullptr && std::min(marker.GetPosition(), other.GetPosition()) > last->GetPosition();
    if (lastsLonger && (isUnderLastNote || (coversEvent && !isStart)))
        return; // It goes on while that one sounds.
    // An end marker that has to go back to the previous measure is put at its very end if the
    // spanner lasts to the barline. Placed just behind the last element, it would stop while the
    // last note still sounds.
    if (coversEvent)
        marker.MoveToMeasure(transaction, measure, beside(event->GetPosition()));
    else if (!withinMeasure && inwards != nullptr)
        marker.MoveToMeasure(transaction, *inwards,
                             !isStart && lastsLonger ? MeasureWidth
                                                     : beside(PositionOfOuterElement(*inwards, isStart)));
    else {
        // Both ends are in this measure with no event between them, or there is no measure to move
        // to. The return keeps the deleted spanner away from the slur check below.
        spanner->DeleteWithUndo(transaction);
        return;
    }
    if (spanner->tag == tags::Slur && CountEventsUnder(*spanner) < 2) // It only led to this chord, or away from it.
        spanner->DeleteWithUndo(transaction);
}

// Treats the markers that come before the first event in the given order, which may be the
// measure's own or its reverse. In a measure without events these are all its markers.
void FixMarkersUpToEvent(CEditTransaction& transaction, CMeasure& measure, const Chunks& inOrder)
{
    std::vector<int32_t> ids; // One marker may take another one with it.
    for (size_t i = 0; i < inOrder.size() && inOrder[i]->tag != tags::VerticalEvent; ++i)
        ids.push_back(inOrder[i]->GetId());
    for (const int32_t id : ids) {
        // The cast yields null both for an id that has gone in the meantime and for an element
        // that is no marker, such as a clef.
        if (auto* marker = dynamic_cast<CLongChunkEnd*>(measure.FindChunkById(id)))
            FixMarker(transaction, *marker);
    }
}

/// An event has room for four voices. In a longer run, or one that was selected with its measure, nobody means them
/// all.
bool CanBecomeOne(const std::vector<CVerticalEventChunk*>& run, const CMeasure& measure)
{
    // Only selected voices count, summed over the whole run: two events with two each make four
    // and fit, while a third event with one more makes five and does not.
    const size_t voices = std::accumulate(run.begin(), run.end(), size_t{0}, [](size_t sum, const auto* event) {
        return sum + event->CollectSelectedVoices().size();
    });
    return !measure.IsMeasureSelected() && voices <= CVerticalEventChunk::VoiceCount;
}

/// Whether its voices were joined, and the measure has room for them one after the other.
bool CanComeApart(const CVerticalEventChunk& event)
{
    const CMeasure& measure = *event.GetMeasure();
    int32_t lengths = 0;
    for (const CDurationChunk* chunk : event.CollectVoices())
        lengths += chunk->GetLength(true);
    // The event's own length is already part of the content, so only the surplus needs room.
    // Voices of 4 and 2 in an event that counts 4 need 2 more, which fits a content of 6 in a
    // measure of 8.
    const int32_t added = lengths - event.GetLength(true);
    return event.HasJoinedVoices() && measure.GetContentLength() + added <= measure.GetMeasureLength();
}

} // namespace

// Splitting, joining and exchanging

void SplitAt(CEditTransaction& transaction, CMeasure& measure, int32_t x, CMeasure& right)
{
    const ScoreUpdates::Pause pause(measure.FindScore());
    // Keeping the cut off both edges gives each side a width of at least 1. A cut at 0 or at
    // MeasureWidth would make one of the source ranges below empty, and MoveAndScale would divide
    // by zero.
    const int32_t cut = std::clamp(measure.PositionOfX(x), 1, MeasureWidth - 1);
    // The right part has to leave first. The second call takes whatever is still in the measure,
    // and once that is stretched its positions can no longer be compared with the cut. If
    // MeasureWidth were 1000 and the cut 400, an element at 700 would go to 500 in the new bar,
    // and one at 200 to 500 in the old one.
    MoveAndScale(transaction,
                 CollectChunks(measure, [&](const CMeasureChunk& chunk) { return StandsBehind(chunk, cut); }), right,
                 {cut, MeasureWidth}, WholeMeasure);
    MoveAndScale(transaction, CollectChunks(measure), measure, {0, cut}, WholeMeasure);

    if (measure.GetRecogRect().IsRecognized()) {
        RecogRect leftPlace = measure.GetRecogRect();
        RecogRect rightPlace = measure.GetRecogRect();
        // The barline's place on the recognized page follows from its share of the system width.
        // With a rectangle starting at 50 and 300 wide, x = 40 in a measure 120 wide gives 50 +
        // 100 = 150, where the left rectangle ends and the right one begins. The lower bound of 1
        // avoids a division by zero.
        leftPlace.rect.right = rightPlace.rect.left =
            measure.GetRecogRect().rect.left + static_cast<int32_t>(int64_t{x} * measure.GetRecogRect().rect.Width() /
                                                                    std::max(measure.GetSystemWidth(), 1));
        transaction.Run<COpMeasureRecogRect>(measure, leftPlace);
        transaction.Run<COpMeasureRecogRect>(right, rightPlace);
    }
}

// Takes the elements of the other measure into this one. With keepPositions the incoming elements
// stay at their positions, otherwise the two share the range according to their nominal widths.
// The other measure itself is not removed here.
void JoinWith(CEditTransaction& transaction, CMeasure& measure, CMeasure& other, bool keepPositions)
{
    const ScoreUpdates::Pause pause(measure.FindScore());
    const int64_t width = measure.GetSystemNominalWidth();
    // Nominal widths of 300 and 100 put the seam at three quarters of MeasureWidth.
    const auto seam = static_cast<int32_t>(width * MeasureWidth / (width + other.GetSystemNominalWidth()));
    if (keepPositions && measure.CountVerticalEvents() == 0) {
        // A text or tempo mark above mere signatures keeps its place on the paper: there is so little room behind them
        // that its position would lie beyond the page in a bar of usual width.
        const int64_t room = measure.GetContentWidth();
        const auto end = static_cast<int32_t>(room * MeasureWidth / (room + other.GetSystemNominalWidth()));
        MoveAndScale(transaction, CollectChunks(measure), measure, WholeMeasure, {0, end});
    }
    if (!keepPositions)
        MoveAndScale(transaction, CollectChunks(measure), measure, WholeMeasure, {0, seam});
    // The measure's own elements must have been squeezed by now. After this call they can no
    // longer be told from the incoming ones, which would be scaled a second time.
    MoveAndScale(transaction, CollectChunks(other), measure, WholeMeasure,
                 keepPositions ? WholeMeasure : PositionRange{seam, MeasureWidth});
    // The repeat sign survives only if both bars had it; otherwise the joined bar has written
    // music of its own to show.
    measure.SetRepeatLastWithUndo(transaction, measure.RepeatsLast() && other.RepeatsLast());
    if (other.IsVisible() && !measure.IsVisible())
        measure.SetVisibleWithUndo(transaction, true);

    // One rectangle cannot describe places on two pages, so measures from different pages end up
    // with a default one.
    RecogRect place;
    if (measure.GetRecogRect().page == other.GetRecogRect().page) {
        place = measure.GetRecogRect();
        place.Unite(other.GetRecogRect());
    }
    transaction.Run<COpMeasureRecogRect>(measure, place);
}

void SwapWithUndo(CEditTransaction& transaction, CMeasure& measure, CMeasure& other)
{
    const ScoreUpdates::Pause pause(measure.FindScore());
    const auto isMusic = [](const CMeasureChunk& chunk) { return !IsTrackName(chunk); };
    // This list is made before the other measure's elements arrive, or the second loop would send
    // those straight back.
    const Chunks mine = CollectChunks(measure, isMusic);
    for (CMeasureChunk* chunk : CollectChunks(other, isMusic))
        chunk->ChangeMeasure(transaction, measure);
    for (CMeasureChunk* chunk : mine)
        chunk->ChangeMeasure(transaction, other);

    // Both keys are taken out before either is put in. If this one went into the other measure at
    // once, the next call would pick it up there and bring it back.
    const auto myKey = TakeOwnKey(transaction, measure);
    if (const auto otherKey = TakeOwnKey(transaction, other))
        otherKey->CopyToMeasure(transaction, measure);
    if (myKey != nullptr)
        myKey->CopyToMeasure(transaction, other);

    // Both values are taken as copies, so the first assignment cannot spoil the second. Equal
    // values are skipped and leave nothing to undo.
    const auto exchange = [&](auto myValue, auto otherValue, auto set) {
        if (myValue != otherValue) {
            set(measure, otherValue);
            set(other, myValue);
        }
    };
    for (int i = 0; i < CMeasure::ParamCount; ++i) {
        const auto param = CMeasure::Param(i);
        exchange(measure.GetParam(param), other.GetParam(param),
                 [&](CMeasure& m, int32_t value) { m.SetParamWithUndo(transaction, param, value); });
    }
    exchange(measure.IsVisible(), other.IsVisible(),
             [&](CMeasure& m, bool on) { m.SetVisibleWithUndo(transaction, on); });
    exchange(measure.RepeatsLast(), other.RepeatsLast(),
             [&](CMeasure& m, bool on) { m.SetRepeatLastWithUndo(transaction, on); });
    exchange(measure.GetRecogRect(), other.GetRecogRect(),
             [&](CMeasure& m, RecogRect place) { transaction.Run<COpMeasureRecogRect>(m, place); });
}

void HandOverSignatures(CEditTransaction& transaction, CMeasure& measure, CMeasure& other)
{
    // The key is taken out only if the other measure begins none of its own. Otherwise this
    // measure keeps its key, and the same goes for the clef below.
    if (const auto key = other.BeginsKeySignature() ? nullptr : TakeOwnKey(transaction, measure))
        key->CopyToMeasure(transaction, other);
    if (CClefChunk* clef = other.FindClefAtStart() != nullptr ? nullptr : measure.FindClefAtStart())
        clef->ChangeMeasure(transaction, other);
}

void MoveTextsTo(CEditTransaction& transaction, CMeasure& measure, CMeasure& other)
{
    const auto isText = [](const CMeasureChunk& chunk) {
        return chunk.tag == tags::Text || chunk.tag == tags::TempoMark || chunk.tag == tags::TempoSymbol;
    };
    for (CMeasureChunk* chunk : CollectChunks(measure, isText))
        chunk->ChangeMeasure(transaction, other);
}

// Deleting

void CMeasure::DeleteChunksIf(CEditTransaction& transaction, const std::function<bool(const CMeasureChunk&)>& goes)
{
    const ScoreUpdates::Pause pause(FindScore());
    // The condition is asked for all elements before the first deletion, so it sees the measure as
    // it was. Elements that went along with an earlier one are no longer found by their id and are
    // skipped.
    for (const int32_t chunkId : IdsOf(CollectChunks(*this, goes))) {
        if (CChunk* chunk = FindChunkById(chunkId))
            chunk->DeleteWithUndo(transaction);
    }
}

void CMeasure::DeleteChunksByTag(CEditTransaction& transaction, RecordTag wanted)
{
    DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) { return chunk.tag == wanted; });
}

void CMeasure::DeleteChunksInRange(CEditTransaction& transaction, RecordTag wanted, int32_t from, int32_t to,
                                   bool force)
{
    // A wanted tag of 0 stands for any tag, and spanner ends are spared unless force is set. Both
    // limits are inclusive but held within the measure: with from = -5 the lower limit is 0, so a
    // text that sticks out to -3 stays.
    DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) {
        return (wanted == 0 || chunk.tag == wanted) && (force || !chunk.IsLongChunkEnd()) &&
               chunk.GetPosition() >= std::max(from, 0) && chunk.GetPosition() <= std::min(to, MeasureWidth);
    });
}

/// It says where an ossia is, whatever music that has.
static bool IsEdgeOfOssia(const CMeasureChunk& chunk)
{
    const auto* marker = dynamic_cast<const CLongChunkEnd*>(&chunk);
    return marker != nullptr && marker->GetData() != nullptr && marker->GetData()->tag == tags::Ossia;
}

void CMeasure::DeleteMusicWithUndo(CEditTransaction& transaction)
{
    // A measure behind that repeats this one needs its music written out while it can still be
    // read here. MakeRepeatLastWithUndo leaves this step out by calling DeleteOwnMusic itself.
    WriteOutRepeatBehind(transaction, *this);
    DeleteOwnMusic(transaction);
}

void CMeasure::DeleteOwnMusic(CEditTransaction& transaction)
{
    // This comes before the deletion because the condition below also takes markers, those of
    // ossias apart, and a line that reaches beyond the measure should lose only its part in here.
    ShortenSpanners(transaction, *this);
    DeleteChunksIf(transaction, [](const CMeasureChunk& chunk) {
        // The tag is tested first, so only a text is ever cast to CTextChunk.
        const bool isTitle = chunk.tag == tags::Text && BelongsToPage(static_cast<const CTextChunk&>(chunk));
        return chunk.tag != tags::Clef && chunk.tag != tags::MetaEvent && !isTitle && !IsEdgeOfOssia(chunk) &&
               !ConcernsAll(chunk);
    });
    if (repeatLast)
        SetRepeatLastWithUndo(transaction, false);
}

void CMeasure::ClearAndHideWithUndo(CEditTransaction& transaction)
{
    DeleteMusicWithUndo(transaction);
    // Hiding the measure takes what DeleteOwnMusic spares: the edges of ossias, the signs that
    // concern all, and page titles with the other texts. Clefs stay, except those behind position
    // 0 in the last measure.
    DeleteChunksIf(transaction, [](const CMeasureChunk& chunk) { return IsEdgeOfOssia(chunk) || ConcernsAll(chunk); });
    DeleteChunksByTag(transaction, tags::Text);
    if (GetNextSystemMeasure() == nullptr) // A clef within it would only serve the music behind it.
        DeleteChunksIf(transaction,
                       [](const CMeasureChunk& chunk) { return chunk.tag == tags::Clef && chunk.GetPosition() > 0; });
    if (visible)
        SetVisibleWithUndo(transaction, false);
}

/// A dynamic that the other hand shares would be heard there without being seen. Where only one of them loses its
/// music, the other one still needs to read it, if only behind a rest. Where both do, each measure takes its own along,
/// and lines that reach beyond it get shorter in both hands.
static void SettleHiddenTwins(CEditTransaction& transaction, const CMeasure& measure, bool isCleared)
{
    const CMeasure* otherHand = isCleared ? FindGrandStaffPartner(measure) : nullptr;
    if (otherHand != nullptr && otherHand->IsMeasureSelected())
        return;
    const bool stays = otherHand != nullptr;
    // This decides what becomes of the twins. If the other hand has music of its own they are
    // shown there; if it is empty or only rests, or the measure is not being cleared, they are
    // deleted. If the other hand is selected too, the function has already returned.
    const bool goesOn = stays && otherHand->CountVerticalEvents() > 0 && otherHand->GetWholeMeasureRest() == nullptr;
    std::vector<const CMeasure*> behindRest;
    if (stays && !goesOn && otherHand->GetNextSystemMeasure() != nullptr)
        behindRest.push_back(otherHand->GetNextSystemMeasure());
    const LoudnessBehind loudness(behindRest);
    const auto settle = [&](const HiddenTwin& twin) { goesOn ? twin.Show(transaction) : twin.Delete(transaction); };
    for (const auto& chunk : measure.GetChunks()) {
        if (!chunk->IsHidden() && (chunk->IsSelected() || isCleared))
            settle(HiddenTwin(*chunk));
    }
    for (const CLongChunk* piece : measure.GetPieces()) {
        const bool endsHere = piece->IsFirstPiece() || piece->IsLastPiece();
        const bool staysShorter = !goesOn && !(piece->IsFirstPiece() && piece->IsLastPiece());
        // A selected piece is settled in any case. An unselected one counts only when the measure
        // is cleared and its line starts or ends here. If that line also reaches beyond the
        // measure, its twin is shown where the other hand plays on, and otherwise left alone,
        // since the line merely gets shorter.
        if (!piece->IsHidden() && (piece->IsSelected() || (isCleared && endsHere && !staysShorter)))
            settle(HiddenTwin(*piece));
    }
    loudness.RestoreAndShow(transaction);
}

void CMeasure::MakeRepeatLastWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::InsertRepeatLast);
    const CMeasure* next = GetNextSystemMeasure();
    // These three objects record what the music behind depends on, so they must exist before the
    // first deletion. They are restored in reverse order once the repeat sign is set.
    const LoudnessBehind loudness(next == nullptr ? std::vector<const CMeasure*>() : std::vector{next});
    const ControlsBehind controls({this});
    const KeptPitches pitches(*bar); // Ties may lead on from here.
    SettleHiddenTwins(transaction, *this, true);
    DeleteOwnMusic(transaction); // Who reads a row of such signs repeats what stands before all of them.
    SetVisibleWithUndo(transaction, true);
    SetRepeatLastWithUndo(transaction, true);
    pitches.WriteAccidentals(transaction);
    controls.Restore(transaction);
    loudness.Restore(transaction);
}

void CMeasure::DeleteSelectedWithUndo(CEditTransaction& transaction, bool keepsSharedSigns)
{
    // The twins are found through the elements of this measure, so they have to be settled while
    // those are still here.
    SettleHiddenTwins(transaction, *this, measureSelected);
    if (measureSelected) {
        const ScoreUpdates::Pause pause(FindScore());
        const ControlsBehind controls({this});
        if (keepsSharedSigns)
            DeleteMusicWithUndo(transaction);
        else
            ClearAndHideWithUndo(transaction);
        controls.Restore(transaction);
        return;
    }
    if (bar->BeginsTimeSignature() && GetTimeSignature()->IsSelected())
        GetTimeSignature()->DeleteWithUndo(transaction);
    // The chords of all events are gathered first and go in a single call. The sweep by selection
    // after it takes the remaining selected elements.
    std::vector<CDurationChunk*> chords;
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->CollectSelectedVoices())
            chords.push_back(chunk);
        if (event->GetArpeggio() != nullptr && event->GetArpeggio()->IsSelected())
            event->GetArpeggio()->DeleteWithUndo(transaction);
    }
    DeleteFromVoices(transaction, *this, chords);
    DeleteChunksIf(transaction, [](const CMeasureChunk& chunk) { return chunk.IsSelected(); });
    const auto selectedPiece = [&] {
        return std::find_if(pieces.begin(), pieces.end(), [](const CLongChunk* piece) { return piece->IsSelected(); });
    };
    // The search starts anew each round because a deletion changes the list of pieces and would
    // invalidate an iterator into it. A piece that refuses to be deleted ends the loop instead of
    // being found forever.
    while (selectedPiece() != pieces.end() && (*selectedPiece())->DeleteWithUndo(transaction)) {
    }
}

void CMeasure::DeleteVoiceWithUndo(CEditTransaction& transaction, int voice)
{
    // The tuplets are noted before their chords go, as they are reached through them. The map
    // holds a tuplet once however many of its notes are met, and it is deleted only if it covers
    // nothing any more, so one with notes left in the next bar survives.
    std::map<int32_t, CLongChunkData*> tuplets; // by their ids
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        if (CDurationChunk* chunk = event->GetVoiceChunk(voice)) {
            for (CLongChunkData* tuplet : chunk->GetSpanners(tags::Tuplet))
                tuplets.emplace(tuplet->GetId(), tuplet);
            chunk->DeleteWithUndo(transaction);
        }
    }
    for (const auto& [id, tuplet] : tuplets) {
        if (tuplet->GetCovered().empty())
            tuplet->DeleteWithUndo(transaction);
    }
    DeleteEmptyVerticalEvents(transaction);
}

void CMeasure::DeleteEmptyVerticalEvents(CEditTransaction& transaction)
{
    // This asks every element, not only events, so any chunk class that reports itself as empty
    // loses its elements here.
    DeleteChunksIf(transaction, [](const CMeasureChunk& chunk) { return !chunk.IsNonEmpty(); });
}

void CMeasure::CleanUp(CEditTransaction& transaction)
{
    // Voices go first, since an event may become empty only by losing them.
    for (CVerticalEventChunk* event : CollectVerticalEvents())
        event->DeleteEmptyVoices(transaction);
    DeleteEmptyVerticalEvents(transaction);
}

// The selection

void CombineSelectedEvents(CEditTransaction& transaction, CMeasure& measure)
{
    // Starting with one run keeps back() valid. Each unselected event opens a new run, so two
    // selected events, an unselected one and another selected one give runs of two and one. Runs
    // that stay empty do nothing below.
    std::vector<std::vector<CVerticalEventChunk*>> runs(1);
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->HasSelection(0))
            runs.back().push_back(event);
        else
            runs.emplace_back();
    }
    const int32_t headWidth = measure.GetLayoutClearance();
    const bool hadTooMuch = measure.GetContentLength() > measure.GetMeasureLength();
    std::set<int> joined; // voices
    for (const std::vector<CVerticalEventChunk*>& run : runs) {
        const bool joinsAll = CanBecomeOne(run, measure);
        CVerticalEventChunk* target = nullptr;
        for (CVerticalEventChunk* event : run) {
            const bool standsAbove = target != nullptr && event->GetPosition() - target->GetPosition() < headWidth;
            // A run that fits into one event is joined completely. Otherwise only events closer to
            // the target than headWidth are joined, and only where the measure's durations are
            // wrong: with a headWidth of 60 and the target at 100, one at 140 joins it and one at
            // 160 does not.
            if (target != nullptr && (joinsAll || (measure.HasDurationError() && standsAbove))) {
                event->MoveSelectedVoicesTo(transaction, *target);
                for (const CDurationChunk* chunk : target->CollectVoices())
                    joined.insert(chunk->GetVoice());
            }
            // An event that still holds more than hidden rests becomes the target for those behind
            // it, so later voices are not carried past music that stayed.
            if (target == nullptr ? event->IsNonEmpty() : !HasOnlyHiddenRests(*event))
                target = event;
        }
    }
    // Emptied events are removed only now, because the runs hold pointers to them, and before the
    // content is measured again.
    measure.DeleteEmptyVerticalEvents(transaction);
    // The measure is right now, and a voice that has only begun waits for the others until its end.
    if (hadTooMuch && measure.GetContentLength() == measure.GetMeasureLength()) {
        for (const int voice : joined)
            FillPausesOfVoice(transaction, measure, voice);
    }
}

void SplitSelectedEvents(CEditTransaction& transaction, CMeasure& measure)
{
    std::vector<CStemChunk*> apart;
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        // The room is checked anew for each event, so earlier splits use it up: with 2 to spare
        // and two events that each need 2, only the first comes apart.
        if (!event->HasSelection(0) || !CanComeApart(*event))
            continue;
        // The stems are collected before the split, after which this event no longer holds all of
        // them.
        const std::vector<CStemChunk*> stems = event->CollectStems();
        apart.insert(apart.end(), stems.begin(), stems.end());
        event->SplitVoices(transaction);
    }
    measure.DeleteEmptyVerticalEvents(transaction);
    // Where nothing else sounds with them, their stems need not point apart any longer.
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    if (std::all_of(events.begin(), events.end(), [](const auto* event) { return event->CountVoices() == 1; })) {
        for (CStemChunk* stem : apart)
            stem->TurnToUsualSide(transaction);
    }
}

// Markers

void FixLeadingMarkers(CEditTransaction& transaction, CMeasure& measure)
{
    FixMarkersUpToEvent(transaction, measure, CollectChunks(measure));
}

void FixTrailingMarkers(CEditTransaction& transaction, CMeasure& measure)
{
    const Chunks inOrder = CollectChunks(measure);
    // In reversed order the walk begins at the closing barline and stops at the last event, so
    // only the markers behind that event are treated, the rightmost first.
    FixMarkersUpToEvent(transaction, measure, {inOrder.rbegin(), inOrder.rend()});
}

} // namespace vx
