// Undoable edits of a vertical event: its place in the measure, and its voices together.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ScoreUpdates.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// HasBeam is asked first, so that two chunks without any beam do not pass as sharing one.
bool SharesBeamWith(const CDurationChunk& chunk, const CVerticalEventChunk& event)
{
    const std::vector<CDurationChunk*> others = event.CollectVoices();
    return chunk.HasBeam() && std::any_of(others.begin(), others.end(), [&](const CDurationChunk* other) {
               return other->GetBeam() == chunk.GetBeam();
           });
}

std::vector<CStemChunk*> SelectedStems(const CVerticalEventChunk& event)
{
    std::vector<CStemChunk*> stems = event.CollectStems();
    stems.erase(std::remove_if(stems.begin(), stems.end(), [](const CStemChunk* stem) { return !stem->IsSelected(); }),
                stems.end());
    return stems;
}

/// Of two chords the upper one points up and the lower one down, or the stem of one would part the heads. Those under
/// beams stay as their groups are.
void PointStemsApart(CEditTransaction& transaction, const CVerticalEventChunk& event)
{
    const std::vector<CStemChunk*> stems = event.CollectStems();
    // One stem of this kind rules out the whole event: its partner is not flipped either, even if
    // it is free to turn.
    const auto isFixed = [](const CStemChunk* stem) {
        return stem->HasBeam() || stem->IsHidden() || stem->GetDurationCode() < duration::Half;
    };
    if (stems.size() != 2 || std::any_of(stems.begin(), stems.end(), isFixed))
        return;
    // At equal height the first chord counts as the upper one, so the result does not depend on
    // how the stems point now.
    const bool firstIsUpper = stems[0]->GetTopNotePosition() >= stems[1]->GetTopNotePosition();
    for (const size_t i : {0, 1}) {
        // The right side is true for the upper stem, which is flipped if it points down, and false
        // for the lower one, which is flipped if it points up. Stems that are right already cause
        // no edit.
        if (stems[i]->IsStemDown() == (firstIsUpper == (i == 0)))
            stems[i]->FlipStem(transaction);
    }
}

/// Whether a spanner of one voice goes where this chunk goes.
bool Follows(const CLongChunkData& spanner, const CDurationChunk& chunk)
{
    // A trill goes along from any chunk it covers. A slur or tuplet goes only with its first
    // chunk, so a change of voice in its middle does not drag it away.
    const bool beginsAtIt = spanner.GetCovered().front() == &chunk;
    return spanner.GetVoice() != CLongChunkData::AllVoices &&
           (spanner.tag == tags::Trill || (beginsAtIt && (spanner.tag == tags::Slur || spanner.tag == tags::Tuplet)));
}

/// The rest of a tuplet follows its first chunk to another voice of the measure. What stands there meanwhile comes to
/// the voice that it leaves with tuplets of its own, and so keeps its length.
void BringTupletAlong(CEditTransaction& transaction, const std::vector<CDurationChunk*>& members, int from, int to)
{
    // The members are those that the tuplet covered before its first chunk moved, since what it
    // covers may differ by now.
    const auto isMember = [&](const CDurationChunk* chunk) {
        return std::find(members.begin(), members.end(), chunk) != members.end();
    };
    std::vector<CLongChunkData*> tupletsMet;
    bool isInside = false;
    for (const CVerticalEventChunk* event : members.front()->GetMeasure()->CollectVerticalEvents()) {
        if (isInside) {
            const CDurationChunk* left = event->GetVoiceChunk(from);
            const CDurationChunk* met = event->GetVoiceChunk(to);
            if (met != nullptr && !isMember(met)) {
                // Only tuplets that begin at a chunk met here are noted, so each is found once,
                // and one that began before this stretch is not taken over.
                for (CLongChunkData* tuplet : met->GetSpanners(tags::Tuplet)) {
                    if (tuplet->GetVoice() == to && tuplet->GetCovered().front() == met)
                        tupletsMet.push_back(tuplet);
                }
            }
            // A member that already stands in the new voice is left there, because neither branch
            // applies to it. A chunk in the old voice that is no member also blocks the second
            // branch, so nothing is pushed onto it.
            if (left != nullptr && isMember(left))
                transaction.Run<COpDurationChunkVoice>(*left, to);
            else if (left == nullptr && met != nullptr && !isMember(met))
                transaction.Run<COpDurationChunkVoice>(*met, from);
        }
        // Set at the end of the pass, so the event of the first member is skipped: its voices have
        // been reordered before this is called. The last member's event is still handled before
        // the loop ends.
        isInside |= event == members.front()->GetVerticalEvent();
        if (event == members.back()->GetVerticalEvent())
            break;
    }
    // Left until the walk is over, because the search above recognises these tuplets by the voice
    // they still have.
    for (CLongChunkData* tuplet : tupletsMet)
        tuplet->ChangeVoice(transaction, from);
}

/// A chord or rest that comes to an earlier event of its measure, beside others. Where other voices play in a measure
/// that adds up, all of them keep their times.
class JoiningChunk
{
public:
    // Takes the times of the measure as they are now, so a new one is needed for each chunk that
    // moves. The test for keepsTimes reads voices, which therefore has to be declared before it:
    // members are initialised in the order of their declaration.
    JoiningChunk(const CDurationChunk& chunk, const CVerticalEventChunk& event)
        : chunk(chunk), event(event), voices(TimeVoices(*event.GetMeasure())),
          keepsTimes(!event.GetMeasure()->HasDurationError() &&
                     std::any_of(voices.begin(), voices.end(), [&](const TimedVoice& timed) {
                         return timed.chunk->GetVoice() != chunk.GetVoice() && !IsHiddenRest(*timed.chunk);
                     }))
    {}

    bool KeepsTimes() const { return keepsTimes; }

    /// Its own if it can, because there it stays in its tuplet. Returns -1 when there is room in none.
    int FindVoice() const
    {
        const CDurationChunk* there = event.GetVoiceChunk(chunk.GetVoice());
        // A hidden rest gives up its place only within the same tuplet, or the chunk would change
        // its length by moving. Where times are kept the lengths must match too, so that the voice
        // still adds up.
        const bool takesPlace = there != nullptr && IsHiddenRest(*there) && there->GetTuplet(0) == chunk.GetTuplet(0) &&
                                (!keepsTimes || there->GetLength(true) == chunk.GetLength(true));
        // With times to keep, an empty place in its own voice does not count as room; only a
        // matching hidden rest does.
        const bool fitsOwn = takesPlace || (there == nullptr && !keepsTimes);
        if (fitsOwn && IsQuiet(chunk.GetVoice()))
            return chunk.GetVoice();
        for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
            if (voice != chunk.GetVoice() && event.IsVoiceFree(voice) && IsQuiet(voice))
                return voice;
        }
        // Overlapping something else would upset a measure that adds up, so the caller is told to
        // leave the chunk where it is.
        if (keepsTimes)
            return CDurationChunk::NoVoice;
        return fitsOwn ? chunk.GetVoice() : event.FirstFreeVoice();
    }

private:
    bool IsQuiet(int voice) const
    {
        // Measured from where the chunk would start after the move. With a start of 200 and a
        // length of 100, nothing else in the voice may overlap 200 to 300.
        const int32_t start = event.GetTime() - event.GetTimeShift();
        return std::none_of(voices.begin(), voices.end(), [&](const TimedVoice& timed) {
            // The chunk itself is leaving its old time, and what stands in this voice at the event
            // is judged by FindVoice, so neither counts as a disturbance.
            const bool isOther = timed.chunk != &chunk && timed.chunk != event.GetVoiceChunk(voice);
            return isOther && timed.chunk->GetVoice() == voice && timed.Overlaps(start, start + chunk.GetLength(true));
        });
    }

    const CDurationChunk& chunk;
    const CVerticalEventChunk& event;
    const std::vector<TimedVoice> voices;
    const bool keepsTimes;
};

} // namespace

CVerticalEventChunk& InsertVerticalEvent(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    // The id is drawn before the operation runs, because it is the only way to tell the new event
    // from others at the same position afterwards.
    const int32_t id = transaction.NextObjectId();
    // Clamped before both uses, so that the search below looks where the event was really put.
    position = std::clamp(position, 0, MeasureWidth);
    transaction.Run<COpMeasureChunkIns>(ChunkPlace{ScoreIdPath::To(measure), tags::VerticalEvent, id, position, 0});
    return static_cast<CVerticalEventChunk&>(*measure.FindChunkNear(position, id));
}

void CVerticalEventChunk::SetGraceWithUndo(CEditTransaction& transaction, Grace kind)
{
    transaction.Run<COpVeGrace>(*this, kind);
}

bool CVerticalEventChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    // The level lasts until the method returns, so all that the base class does falls under this
    // one undo text.
    const EditLevel level(transaction, undo::DeleteVerticalEvent);
    return CMeasureChunk::DeleteWithUndo(transaction);
}

// Its place

int32_t CVerticalEventChunk::CheckPosition(int32_t wanted) const
{
    // Events joined by an arpeggio stand at one position, so each partner has to accept exactly
    // the same place. If one would stop short, the answer is the present position; no compromise
    // is sought.
    const int32_t allowed = CheckOwnPosition(wanted);
    for (const CVerticalEventChunk* partner : CollectArpeggioPartners()) {
        if (partner->CheckOwnPosition(allowed) != allowed)
            return GetPosition();
    }
    return allowed;
}

std::vector<CVerticalEventChunk*> CVerticalEventChunk::CollectArpeggioPartners() const
{
    std::vector<CVerticalEventChunk*> partners;
    if (arpeggio == nullptr)
        return partners;
    for (const CArpeggioChunk* member : arpeggio->GetChain()) {
        if (member != arpeggio.get())
            partners.push_back(member->GetVerticalEvent());
    }
    return partners;
}

int32_t CVerticalEventChunk::CheckOwnPosition(int32_t wanted) const
{
    const CMeasure& measure = *GetMeasure();
    // Widths are worked out in 64 bits, because the product with the accidentals could exceed 32
    // before it is divided.
    const int64_t head = std::min(measure.GetLayoutClearance(), MeasureWidth);
    const auto gapBefore = [&](const CVerticalEventChunk* event) {
        const int64_t accidentals = event == nullptr ? 0 : event->GetLeftExtra() * head / HeadQuarters;
        // A head and a quarter, plus room for accidentals. With a head of 40 that is 50; a left
        // extra equal to HeadQuarters adds another 40 and makes 90. The minimum of 1 keeps two
        // events from sharing a position when the clearance is 0.
        return static_cast<int32_t>(std::max<int64_t>(head + head / 4, 1) + accidentals);
    };
    const CVerticalEventChunk* previous = PrevVerticalEvent(true, false);
    const CVerticalEventChunk* next = NextVerticalEvent(true, false);
    const int32_t present = GetPosition();
    // A gap belongs to the event on its right, whose accidentals reach into it: this event's own
    // towards the previous one, the next one's on the other side.
    const int32_t lowest = previous == nullptr ? 1 : previous->GetPosition() + gapBefore(this);
    const int32_t highest = next == nullptr ? MeasureWidth : next->GetPosition() - gapBefore(next);
    // Too narrow for both gaps, so the event stays rather than being pushed against one neighbour.
    if (highest < lowest)
        return present;

    // A clef that opens the measure stands outside of its positions.
    const auto isInside = [](const CMeasureChunk* clef) { return clef != nullptr && clef->GetPosition() != 0; };
    // Limits are applied only in the direction of the move. A request for the present position is
    // returned as it is, even where the neighbours stand closer than the gaps ask.
    int32_t allowed = std::max(wanted, 1);
    if (allowed > present) {
        allowed = std::min(allowed, highest);
        if (const CMeasureChunk* clef = measure.FindNextChunkByTag(this, tags::Clef); isInside(clef))
            allowed = std::min(allowed, std::max(present, clef->GetPosition() - gapBefore(next)));
    }
    else if (allowed < present) {
        allowed = std::max(allowed, lowest);
        if (const CMeasureChunk* clef = measure.FindPrevChunkByTag(this, tags::Clef); isInside(clef))
            allowed = std::max(allowed, std::min(present, clef->GetPosition() + gapBefore(this)));
    }
    return allowed;
}

bool CVerticalEventChunk::SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition)
{
    // Partners are moved directly and not through this method, which would call back along the
    // chain without end. Room is not checked here beyond the bounds of the measure; that is the
    // task of CheckPosition.
    for (CVerticalEventChunk* partner : CollectArpeggioPartners())
        partner->MoveWithMarkers(transaction, newPosition);
    return MoveWithMarkers(transaction, newPosition);
}

bool CVerticalEventChunk::MoveWithMarkers(CEditTransaction& transaction, int32_t newPosition)
{
    // Without the pause a spanner would let go of the event as soon as its first marker has passed it.
    const ScoreUpdates::Pause pause(&GetMeasure()->GetScore());
    newPosition = std::clamp(newPosition, 0, MeasureWidth);
    // Starts are set one unit before the event and ends one after it, so for a position of 500
    // they go to 499 and 501, and the event stays inside its spanners.
    MoveSpannerEndsBefore(transaction, newPosition - 1, false, false);
    MoveSpannerEndsAfter(transaction, newPosition + 1, false, false);
    // Compared only after the markers have moved. NudgeSpannerEnds relies on this: it passes the
    // present position to put the markers right without moving the event.
    return newPosition == GetPosition() || CMeasureChunk::SetPositionWithUndo(transaction, newPosition);
}

void CVerticalEventChunk::NudgeSpannerEnds(CEditTransaction& transaction)
{
    MoveWithMarkers(transaction, GetPosition());
}

void CVerticalEventChunk::MoveSpannerEndsBefore(CEditTransaction& transaction, int32_t target, bool anyMeasure,
                                                bool keepEarlier)
{
    for (CDurationChunk* chunk : CollectVoices())
        chunk->MoveSpannerStarts(transaction, target, anyMeasure, keepEarlier);
}

void CVerticalEventChunk::MoveSpannerEndsAfter(CEditTransaction& transaction, int32_t target, bool anyMeasure,
                                               bool keepLater)
{
    for (CDurationChunk* chunk : CollectVoices())
        chunk->MoveSpannerEnds(transaction, target, anyMeasure, keepLater);
}

// Voices

void CVerticalEventChunk::AssignVoices(CEditTransaction& transaction, VoiceChoice choice)
{
    // The order is worked out in full before anything changes, then applied in one go.
    ReorderVoicesWithUndo(transaction, VoiceAssigner::AssignVoices(*this, choice));
}

void CVerticalEventChunk::ReorderVoicesWithUndo(CEditTransaction& transaction, const VoiceOrder& order)
{
    if (order != UnchangedVoiceOrder) {
        struct Follower
        {
            CLongChunkData* spanner;
            const CDurationChunk* chunk;
            std::vector<CDurationChunk*> covered; ///< before anything has moved
        };
        // Gathered before the voices change, because Follows looks at what a spanner covers, and
        // the operation may alter that.
        std::vector<Follower> followers;
        for (const CDurationChunk* chunk : CollectVoices()) {
            for (CLongChunkData* spanner : chunk->GetSpanners()) {
                if (Follows(*spanner, *chunk))
                    followers.push_back(
                        {spanner, chunk,
                         spanner->tag == tags::Tuplet ? spanner->GetCovered() : std::vector<CDurationChunk*>()});
            }
        }
        transaction.Run<COpVeReorderVoices>(*this, order);
        for (const auto& [spanner, chunk, covered] : followers) {
            // The spanner still has its old voice here while its chunk has the new one, and the
            // difference tells where to go. If the chunks of voices 0 and 1 trade places, a slur
            // that begins at the first goes from 0 to 1.
            const int former = spanner->GetVoice();
            const int voice = chunk->GetVoice();
            if (voice == former)
                continue;
            // The other members go first, while the tuplet itself is still in its former voice.
            if (spanner->tag == tags::Tuplet)
                BringTupletAlong(transaction, covered, former, voice);
            spanner->ChangeVoice(transaction, voice);
        }
    }

    // Done even for an unchanged order, so that a beam whose voice differs from that of its stem
    // here is still brought into line.
    for (const CStemChunk* stem : CollectStems()) {
        const int voice = stem->GetVoice();
        if (!stem->HasBeam() || stem->GetBeam()->GetVoice() == voice)
            continue;
        // Walks over a copy, so that changes to the beam's own list during the loop cannot disturb
        // it. The stems in other events of the group take the voice too.
        for (const CDurationChunk* beamed : std::vector(stem->GetBeam()->GetStems())) {
            if (beamed->GetVoice() != voice)
                transaction.Run<COpDurationChunkVoice>(*beamed, voice);
        }
    }
}

void CVerticalEventChunk::FollowVoiceChange(CEditTransaction& transaction, int voice)
{
    for (CDurationChunk* chunk : CollectVoices()) {
        // The chunk now in this voice is bound to it. Any other whose permanent voice differs from
        // where it stands loses that binding, while those that agree keep theirs.
        if (chunk->GetVoice() == voice)
            chunk->ChangePermanentVoice(transaction, voice);
        else if (chunk->GetPermanentVoice() != chunk->GetVoice())
            chunk->ChangePermanentVoice(transaction, CDurationChunk::NoVoice);
    }
}

void CVerticalEventChunk::SeparateVoices(CEditTransaction& transaction)
{
    // Only the first two selected chunks are exchanged; further ones keep their order.
    const std::vector<CDurationChunk*> chunks = CollectSelectedVoices();
    if (chunks.size() < 2)
        return;
    CDurationChunk& first = *chunks[0];
    CDurationChunk& second = *chunks[1];
    std::pair<int, int> orders = {first.GetLayoutOrder(), second.GetLayoutOrder()};
    // Orders that are equal, or both below FirstChosenOrder, do not say who stands where, so the
    // present shifts decide. The left chunk is given the lower order here, and the exchange below
    // then sends it to the right.
    if (orders.first == orders.second || std::max(orders.first, orders.second) < FirstChosenOrder) {
        const bool firstIsLeft = first.GetShift() <= second.GetShift();
        orders = {FirstChosenOrder + (firstIsLeft ? 0 : 1), FirstChosenOrder + (firstIsLeft ? 1 : 0)};
    }
    first.SetLayoutParamWithUndo(transaction, orders.second);
    second.SetLayoutParamWithUndo(transaction, orders.first);
}

/// The new events share the third of the way to each neighbour that lies next to this one.
void CVerticalEventChunk::SplitVoices(CEditTransaction& transaction)
{
    const ScoreUpdates::Pause pause(&GetMeasure()->GetScore());
    const CVerticalEventChunk* previous = PrevVerticalEvent(true, false);
    const CVerticalEventChunk* next = NextVerticalEvent(true, false);
    // Both ends are fixed before any voice leaves. With neighbours at 100 and 1000 and this event
    // at 400, left is 300 and right is 600.
    const int32_t left = ((previous == nullptr ? 0 : previous->GetPosition()) + 2 * GetPosition()) / 3;
    const int32_t right = ((next == nullptr ? MeasureWidth : next->GetPosition()) + 2 * GetPosition()) / 3;

    std::vector<CDurationChunk*> chunks = CollectVoices();
    // Voices spread out in the order in which they are laid out side by side; those of equal order
    // keep the sequence of their voices.
    std::stable_sort(chunks.begin(), chunks.end(), [](const CDurationChunk* a, const CDurationChunk* b) {
        return a->GetLayoutOrder() < b->GetLayoutOrder();
    });
    const int count = static_cast<int>(chunks.size());
    for (int i = 0; i < count; ++i) {
        if (!chunks[i]->IsSelected())
            continue;
        // Unselected chunks count in the spacing though they stay. Of two voices between 300 and
        // 600 the first goes to 300 and the second to 450; right itself is not reached.
        MoveToOwnEvent(transaction, *chunks[i], left + (right - left) * i / count);
    }
}

CVerticalEventChunk& CVerticalEventChunk::MoveToOwnEvent(CEditTransaction& transaction, CDurationChunk& voice,
                                                         int32_t place)
{
    CVerticalEventChunk& own = InsertVerticalEvent(transaction, *GetMeasure(), place);
    // The new event takes over the grace kind before the voice arrives, so that the voice does not
    // come to stand in an ordinary event.
    if (IsGrace())
        own.SetGraceWithUndo(transaction, graceKind);
    voice.MoveToVerticalEventWithUndo(transaction, own);
    // Both events are nudged after the move, since each sets only the markers of the voices it
    // holds at that moment.
    own.NudgeSpannerEnds(transaction);
    NudgeSpannerEnds(transaction);
    return own;
}

bool CVerticalEventChunk::CanMergeWith(const CVerticalEventChunk& other) const
{
    const std::vector<CDurationChunk*> chunks = CollectVoices();
    // Asks for room for all voices at once, and for no beam that would have two stems in one
    // event. MergeVoicesInto does not need this answer, as it checks each chunk for itself.
    return CountVoices() + other.CountVoices() <= VoiceCount &&
           std::none_of(chunks.begin(), chunks.end(), [&](auto* chunk) { return SharesBeamWith(*chunk, other); });
}

void CVerticalEventChunk::MergeVoicesInto(CEditTransaction& transaction, CVerticalEventChunk& other)
{
    for (CDurationChunk* chunk : CollectVoices()) {
        // Asked anew for each chunk, because every arrival may use up a voice. What finds no room
        // stays in this event.
        if (other.FirstFreeVoice() < 0 || SharesBeamWith(*chunk, other))
            continue;
        auto* frets = dynamic_cast<CTabulatureStemChunk*>(chunk);
        auto* otherFrets = dynamic_cast<CTabulatureStemChunk*>(other.GetVoiceChunk(chunk->GetVoice()));
        if (frets != nullptr && otherFrets != nullptr) {
            // A tablature makes one chord of both. Notes whose strings are taken stay where they are.
            otherFrets->MergeFrom(transaction, *frets);
            // The old chord goes only if all its notes found a string; otherwise it remains with
            // the rest of them.
            if (!frets->IsNonEmpty())
                frets->DeleteWithUndo(transaction);
            continue;
        }
        chunk->MoveToVerticalEventWithUndo(transaction, other);
    }
}

void CVerticalEventChunk::MoveSelectedVoicesTo(CEditTransaction& transaction, CVerticalEventChunk& other)
{
    const bool isRight = !GetMeasure()->HasDurationError();
    std::vector<CDurationChunk*> leaving = CollectVoices();
    // In a measure that does not add up, unselected hidden rests need not stay, and go along if
    // nothing else remains. In one that does, any unselected chunk stays behind.
    const auto staysBehind = [&](const CDurationChunk* chunk) {
        return !chunk->IsSelected() && (isRight || !IsHiddenRest(*chunk));
    };
    if (std::any_of(leaving.begin(), leaving.end(), staysBehind))
        leaving = CollectSelectedVoices();
    for (CDurationChunk* chunk : leaving) {
        chunk->Deselect();
        // Hidden rests make way, and go where they only waited for what is joined now.
        CDurationChunk* there = other.GetVoiceChunk(chunk->GetVoice());
        if (there != nullptr && IsHiddenRest(*chunk)) {
            chunk->DeleteWithUndo(transaction);
            continue;
        }
        if (SharesBeamWith(*chunk, other))
            continue;
        // Built anew in each round, since the chunk moved before has changed the times of the
        // measure.
        const JoiningChunk joining(*chunk, other);
        const int voice = joining.FindVoice();
        // Ends the whole move and not just this round: chunks that have already joined stay
        // joined, and the lyrics are not passed on.
        if (voice < 0)
            return;
        // FindVoice returns the chunk's own voice over an occupied place only if a hidden rest
        // stands there, so no visible music is deleted.
        if (there != nullptr && voice == chunk->GetVoice())
            there->DeleteWithUndo(transaction);
        int order = FirstJoinedOrder;
        // One more than the highest order present puts the newcomer after all others. With others
        // at FirstJoinedOrder and two above it, it gets three above.
        for (const CDurationChunk* present : other.CollectVoices())
            order = std::max(order, present->GetLayoutOrder() + 1);
        chunk->SetLayoutParamWithUndo(transaction, order);
        // Remembered before the operation, which gives the chunk its new voice; the rest below has
        // to fill the old one.
        const int former = chunk->GetVoice();
        transaction.Run<COpDurationChunkChangeVe>(*chunk, other, voice);
        // A hidden rest of the same duration and dots holds the place the chunk has left, so the
        // old voice still adds up. The voice it joined then gets its own pauses filled.
        if (joining.KeepsTimes()) {
            CRestChunk& rest = *InsertRest(transaction, *this, former, chunk->GetDurationCode());
            rest.ChangeDots(transaction, chunk->GetDots(), false);
            rest.HideWithUndo(transaction, true);
            FillPausesOfVoice(transaction, *GetMeasure(), voice);
        }
        PointStemsApart(transaction, other);
    }
    // Words move only when nothing but hidden rests is left here to sing them. A syllable that the
    // other event's text does not accept stays in this one.
    for (int verse = 0; HasOnlyHiddenRests(*this) && verse < static_cast<int>(GetLyrics().size()); ++verse) {
        if (LyricSyllable syllable = other.GetLyric(verse); syllable.Append(GetLyric(verse))) {
            other.SetLyricWithUndo(transaction, verse, syllable);
            SetLyricWithUndo(transaction, verse, {});
        }
    }
}

void CVerticalEventChunk::DeleteEmptyVoices(CEditTransaction& transaction)
{
    // The loop runs over a list of its own, so deleting a chunk does not upset it.
    for (CDurationChunk* chunk : CollectVoices()) {
        if (!chunk->IsNonEmpty())
            chunk->DeleteWithUndo(transaction);
    }
}

// What it passes on to its voices

void CVerticalEventChunk::TransposeSelected(CEditTransaction& transaction, int steps, int staves)
{
    for (CDurationChunk* chunk : CollectSelectedVoices())
        chunk->TransposeWithUndo(transaction, steps, staves);
}

void CVerticalEventChunk::ToggleSelectedHalfBeams(CEditTransaction& transaction)
{
    // Stems are turned one by one, each from its own state, so a mixed selection stays mixed.
    for (CStemChunk* stem : SelectedStems(*this))
        stem->ToggleHalfBeamDirection(transaction);
}

void CVerticalEventChunk::ToggleSelectedArticulation(CEditTransaction& transaction, ArticulationKind kind, bool above)
{
    for (CStemChunk* stem : SelectedStems(*this))
        stem->ApplyArticulationCommand(transaction, kind, above);
}

void CVerticalEventChunk::ResetSelectedArticulations(CEditTransaction& transaction)
{
    for (CStemChunk* stem : SelectedStems(*this)) {
        // Slurs count as part of the articulation here: those of the stem are deleted along with
        // the return to the settings.
        stem->ChangeStemArticulations(transaction, StemArticulations::FromSettings());
        for (CLongChunkData* slur : stem->GetSpanners(tags::Slur))
            slur->DeleteWithUndo(transaction);
    }
}

void CVerticalEventChunk::SetHeadKindOfMatching(CEditTransaction& transaction, const CNoteChunk* model, uint8_t kind)
{
    // Goes through all stems, selected or not; the model note decides which heads change.
    for (CStemChunk* stem : CollectStems())
        stem->SetHeadKindOfMatching(transaction, model, kind);
}

void CVerticalEventChunk::SetSelectedHeadKind(CEditTransaction& transaction, uint8_t kind)
{
    // Here the selection decides and not a model, so none is given.
    for (CStemChunk* stem : SelectedStems(*this))
        stem->SetHeadKindOfMatching(transaction, nullptr, kind);
}

void CVerticalEventChunk::RelinkTies(CEditTransaction& transaction)
{
    for (CStemChunk* stem : CollectStems())
        stem->RelinkTies(transaction);
}

void CVerticalEventChunk::SetVelocity(CEditTransaction& transaction, int32_t velocity)
{
    // Applies to every note of the event regardless of selection, unlike the commands above that
    // go by selected stems.
    for (CNoteBaseChunk* note : CollectNotes())
        note->SetVelocityWithUndo(transaction, velocity);
}

void CVerticalEventChunk::SetRelativeVelocity(CEditTransaction& transaction, int32_t played)
{
    for (CNoteBaseChunk* note : CollectNotes())
        note->SetRelativeVelocityWithUndo(transaction, played);
}

} // namespace vx
