/*
 * Chords, rests and single notes move to another voice here, and chords are divided between two
 * voices, while what stays and what comes keeps its time. VoiceChange plans this for one measure
 * in its constructor, without changing anything, and carries it out in Run; its users ask
 * IsPossible in between. Where MoveTogether finds no way for a chord or rest, VoiceExchange may
 * let two voices swap a stretch. The public functions choose among these, send small notes and
 * tablature on a simpler way, and wrap their edits in an EditLevel.
 */
#include "Score/Edits/VoiceChange.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/BeamsByHand.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <map>
#include <unordered_set>
#include <utility>

namespace vx {

namespace {

// A stretch of time in duration units, from start up to but not including end. Tuplets give
// rounded times, so the comparisons allow for TupletRounding.
struct Span
{
    int32_t start;
    int32_t end;

    static Span Of(const CDurationChunk& chunk)
    {
        // All spans leave out the time shift of their event, so they can be compared with each
        // other.
        const int32_t start = chunk.GetStartTime() - chunk.GetVerticalEvent()->GetTimeShift();
        return {start, start + chunk.GetLength(true)};
    }
    bool Overlaps(const Span& other) const
    {
        // Spans that only touch do not overlap: for 0 to 480 and 480 to 960, 480 + TupletRounding
        // < 480 is false. An overlap no longer than the tolerance does not count either.
        return start + TupletRounding < other.end && other.start + TupletRounding < end;
    }
    bool Equals(const Span& other) const
    {
        return std::abs(start - other.start) <= TupletRounding && std::abs(end - other.end) <= TupletRounding;
    }
};

bool IsGrace(const CDurationChunk& chunk) { return chunk.GetGraceKind() != CVerticalEventChunk::NoGrace; }

// The chunks of a voice in the order of the events. Those of small notes are left out, so the
// spans made from this list are those of chunks that fill the bar.
std::vector<CDurationChunk*> CollectVoice(const CMeasure& measure, int voice)
{
    std::vector<CDurationChunk*> chunks;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (!event->IsGrace() && event->GetVoiceChunk(voice) != nullptr)
            chunks.push_back(event->GetVoiceChunk(voice));
    }
    return chunks;
}

/// All that goes to another voice with these of one voice. Those under their beams need not.
std::vector<CDurationChunk*> CollectJoined(std::vector<CDurationChunk*> joined, bool withBeams)
{
    std::unordered_set<const CDurationChunk*> seen(joined.begin(), joined.end());
    // There must be at least one chunk, and its voice limits the search: stems of another voice
    // under the same beam stay out.
    const auto add = [&, voice = joined.front()->GetVoice()](CDurationChunk* other) {
        if (other != nullptr && other->GetVoice() == voice && seen.insert(other).second)
            joined.push_back(other);
    };
    // The list grows while it is walked: a chord found by a tie brings its own beam, partner and
    // ties in turn. An index is used because push_back may move the elements. The set ends
    // circles, such as two tied chords that find each other.
    for (size_t i = 0; i < joined.size(); ++i) {
        const CDurationChunk& one = *joined[i];
        if (withBeams && one.HasBeam())
            std::for_each(one.GetBeam()->GetStems().begin(), one.GetBeam()->GetStems().end(), add);
        add(one.GetPartner());
        add(one.GetTiedStem(false));
        add(one.GetTiedStem(true));
    }
    return joined;
}

/// Its beam goes on without it.
void TakeOutOfBeam(CEditTransaction& transaction, CDurationChunk& stem)
{
    CBeamChunkData* beam = stem.HasBeam() ? stem.GetBeam() : nullptr;
    if (beam == nullptr)
        return;
    beam->DeassociateWithUndo(transaction, stem);
    // What is left of the beam is fitted anew, or deleted once it no longer counts as valid.
    if (beam->IsValid())
        beam->FitToStems(transaction);
    else
        beam->DeleteWithUndo(transaction);
}

/// Returns the chord beside this one, in the other voice, and makes it when there is none.
CStemChunk& ProvideChordBeside(CEditTransaction& transaction, const CStemChunk& chord, int voice)
{
    CStemChunk& beside = *GetOrInsertStem(transaction, *chord.GetVerticalEvent(), voice, chord.GetDurationCode());
    // Dots are set only on a chord that has no notes yet; one that the voice already had keeps its
    // own.
    if (beside.GetFirstNote() == nullptr && chord.GetDots() > 0)
        beside.ChangeDots(transaction, chord.GetDots(), false);
    return beside;
}

/// One measure in which chords, rests or a single note leave a voice for another.
class VoiceChange
{
public:
    /// Only looks, so that nothing has changed when another measure turns out to stand in the way. The leaving ones may
    /// also be chords that only some of their notes leave.
    VoiceChange(CMeasure& measure, const std::vector<CDurationChunk*>& leaving, int from, int to,
                bool notesStay = false)
        : measure(measure), leaving(leaving), from(from), to(to), chordsStay(notesStay), staysInUse(notesStay)
    {
        // At first this holds just what leaves, so the next loop asks which chunks of the new
        // voice are in its way. Those that stay are added in a second pass.
        for (const CDurationChunk* chunk : leaving)
            taken.push_back(Span::Of(*chunk));
        const std::vector<CDurationChunk*> present = CollectVoice(measure, to);
        // An example with quarters of 480: the second of four chords leaves voice 0, while voice 1
        // has a whole rest from 0 to 1920. The rest overlaps 480 to 960 and goes. The other three
        // chords are mirrored as rests in voice 1, and with them the taken spans cover 0 to 1920
        // without a gap.
        for (CDurationChunk* chunk : present) {
            if (IsFree(Span::Of(*chunk)) || ChangesPlaces(*chunk))
                continue;
            // A chord in the way makes the change impossible, as its notes would be lost. A rest
            // may be deleted.
            isPossible &= !chunk->HoldsNotes();
            going.push_back(chunk);
        }
        for (CDurationChunk* chunk : present) {
            if (!Contains(going, chunk))
                taken.push_back(Span::Of(*chunk));
        }
        for (CDurationChunk* chunk : CollectVoice(measure, from)) {
            // Whatever stays behind keeps the old voice in use, so that it needs rests where
            // something leaves.
            staysInUse |= !Contains(leaving, chunk);
            const CDurationChunk* there = chunk->GetVerticalEvent()->GetVoiceChunk(to);
            const bool hasPlace = there == nullptr || Contains(going, there);
            // Each mirrored chunk takes its span at once, so the next ones are tested against it.
            // Its event must also have room in the new voice, now or when the rest there has gone.
            if (!Contains(leaving, chunk) && hasPlace && IsFree(Span::Of(*chunk))) {
                mirrored.push_back(chunk);
                taken.push_back(Span::Of(*chunk));
            }
        }
        staysInUse |= !present.empty();
        // IsFilled walks the spans by their starts and needs them in this order.
        std::sort(taken.begin(), taken.end(), [](const Span& a, const Span& b) { return a.start < b.start; });
        for (const CDurationChunk* rest : going) {
            // A rest may go only when what comes covers all its time; otherwise the new voice
            // would have a hole.
            isPossible &= IsFilled(Span::Of(*rest));
            if (!rest->IsHidden())
                shownRests.push_back(Span::Of(*rest));
        }
        // This comes last because CollectTuplets looks at the mirrored chunks as well as at the
        // leaving ones.
        isPossible = isPossible && TupletsFit(present);
    }

    bool IsPossible() const { return isPossible; }

    void Run(CEditTransaction& transaction) const
    {
        Run(transaction, [&](CDurationChunk& chunk) { transaction.Run<COpDurationChunkVoice>(chunk, to); });
    }

    /// The function brings what leaves a chord or rest to the new voice.
    template <class Move>
    void Run(CEditTransaction& transaction, Move move) const
    {
        // Both lists are collected while the chunks are still in the old voice, since they compare
        // voices and look at what tuplets and slurs cover.
        const std::vector<NeededTuplet> tuplets = CollectTuplets();
        const std::vector<CLongChunkData*> followers = CollectFollowers();
        // The rests go first, to free the places in the events that the mirrored rests and the
        // leaving chunks then take.
        for (CDurationChunk* rest : going)
            rest->DeleteWithUndo(transaction);
        for (const CDurationChunk* chunk : mirrored)
            InsertRestFor(transaction, Value::Of(*chunk), to);
        for (CDurationChunk* chunk : leaving) {
            // Noted before the move, which may delete the chunk, as with a chord that gives away
            // its only note.
            const Value value = Value::Of(*chunk);
            move(*chunk);
            // The old voice is not free where some notes of the chord have stayed, or where a
            // chunk of the new voice has changed places with this one.
            if (staysInUse && !value.event->IsGrace() && value.event->IsVoiceFree(from))
                InsertRestFor(transaction, value, from);
        }
        for (const NeededTuplet& needed : tuplets) {
            // A tuplet is copied as long as either voice has anything else. Only when everything
            // leaves for an empty voice does the tuplet itself go over.
            if (staysInUse)
                CopyTuplet(transaction, needed, to);
            else
                needed.tuplet->ChangeVoice(transaction, to);
        }
        for (CLongChunkData* spanner : followers)
            spanner->ChangeVoice(transaction, to);

        // No later edit may sort the voices anew, because the times hang on them.
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            // This fixes the voices of all chunks in the measure, not only of those that have
            // moved.
            for (CDurationChunk* chunk : event->CollectVoices())
                chunk->ChangePermanentVoice(transaction, chunk->GetVoice());
        }
        // Events are deleted at the very end, since the values above point to them and rests are
        // still put into them.
        measure.DeleteEmptyVerticalEvents(transaction);
    }

private:
    struct Value
    {
        CVerticalEventChunk* event;
        Span span;
        int32_t durationCode;
        int32_t dots;

        static Value Of(const CDurationChunk& chunk)
        {
            // Two half notes of a tremolo last one half together, so a rest in place of one of
            // them has to be a quarter, one duration code further.
            const int32_t halved = chunk.IsTremoloPart() ? 1 : 0; // Its two chords share the value that each shows.
            return {chunk.GetVerticalEvent(), Span::Of(chunk), chunk.GetDurationCode() + halved, chunk.GetDots()};
        }
    };

    static bool Contains(const std::vector<CDurationChunk*>& chunks, const CDurationChunk* one)
    {
        return std::find(chunks.begin(), chunks.end(), one) != chunks.end();
    }

    bool IsFree(const Span& span) const
    {
        return std::none_of(taken.begin(), taken.end(), [&](const Span& own) { return own.Overlaps(span); });
    }

    // A chunk of the new voice at the same event and of the same length is not in the way, even if
    // it holds notes. A whole chord trades voices with it; a single note is added to the chord
    // that is there.
    bool ChangesPlaces(const CDurationChunk& chunk) const
    {
        return std::any_of(leaving.begin(), leaving.end(), [&](const CDurationChunk* own) {
            return own->GetVerticalEvent() == chunk.GetVerticalEvent() && Span::Of(*own).Equals(Span::Of(chunk));
        });
    }

    bool IsFilled(const Span& gap) const
    {
        // This moves on from the start of the gap as long as a span begins there or before. For a
        // gap of 0 to 960, spans of 0 to 480 and 480 to 960 bring it to 960. Had the second begun
        // more than TupletRounding after 480, it would stay at 480 and the gap would count as
        // open.
        int32_t reached = gap.start;
        for (const Span& span : taken) {
            if (span.start <= reached + TupletRounding)
                reached = std::max(reached, span.end);
        }
        return reached + TupletRounding >= gap.end;
    }

    /// Rests that have made way for it stay visible.
    void InsertRestFor(CEditTransaction& transaction, const Value& value, int voice) const
    {
        CRestChunk& rest = *InsertRest(transaction, *value.event, voice, value.durationCode);
        if (value.dots != 0)
            rest.SetParamWithUndo(transaction, CDurationChunk::Dots, value.dots);
        // When quarter rests replace a whole rest that was visible, they overlap its span and are
        // shown. Where no visible rest has gone, the new ones only hold the time and are hidden.
        if (std::none_of(shownRests.begin(), shownRests.end(),
                         [&](const Span& shown) { return shown.Overlaps(value.span); }))
            rest.HideWithUndo(transaction, true);
    }

    /// A tuplet of the old voice, and from where to where the new one needs it.
    struct NeededTuplet
    {
        CTupletChunkData* tuplet;
        // Positions in the measure, not times like those of a Span.
        int32_t start;
        int32_t end;
    };

    /// Those that the new voice lacks for what comes there.
    std::vector<NeededTuplet> CollectTuplets() const
    {
        std::vector<CTupletChunkData*> own;
        std::vector<const CTupletChunkData*> present;
        for (const CLongChunk* piece : measure.GetPieces()) {
            auto* tuplet = dynamic_cast<CTupletChunkData*>(&piece->GetData());
            // A tuplet of the old voice is listed at its first piece, so that one with several
            // pieces is not taken twice.
            if (tuplet != nullptr && tuplet->GetVoice() == from && piece->IsFirstPiece())
                own.push_back(tuplet);
            else if (tuplet != nullptr && tuplet->GetVoice() == to)
                present.push_back(tuplet);
        }
        // A chunk needs the tuplet when it comes to the new voice, itself or as a mirrored rest,
        // and no tuplet of that voice lies over it yet.
        const auto isNeededFor = [&](const CDurationChunk* one) {
            const auto coversIt = [&](const CTupletChunkData* other) {
                return other->GetStartMarker()->GetPosition() < one->GetPosition() &&
                       one->GetPosition() < other->GetEndMarker()->GetPosition();
            };
            return (Contains(leaving, one) || Contains(mirrored, one)) &&
                   std::none_of(present.begin(), present.end(), coversIt);
        };
        std::vector<NeededTuplet> needed;
        for (CTupletChunkData* tuplet : own) {
            const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
            const auto first = std::find_if(members.begin(), members.end(), isNeededFor);
            if (first == members.end())
                continue;
            const auto last = std::find_if(members.rbegin(), members.rend(), isNeededFor);
            // Only the part from the first to the last such member is needed. Of members at 10, 20
            // and 30, with 20 alone leaving, the new tuplet reaches from 19 to 21. If 10 leaves as
            // well, it begins at the old start marker and still ends at 21.
            needed.push_back(
                {tuplet,
                 first == members.begin() ? tuplet->GetStartMarker()->GetPosition() : (*first)->GetPosition() - 1,
                 last == members.rbegin() ? tuplet->GetEndMarker()->GetPosition() : (*last)->GetPosition() + 1});
        }
        return needed;
    }

    /// The trills and slurs that are about nothing but what leaves. Those of chords that stay, too, stay with them.
    std::vector<CLongChunkData*> CollectFollowers() const
    {
        std::vector<CLongChunkData*> followers;
        for (const CDurationChunk* chunk : chordsStay ? std::vector<CDurationChunk*>() : leaving) {
            for (CLongChunkData* spanner : chunk->GetSpanners()) {
                const std::vector<CDurationChunk*>& covered = spanner->GetCovered();
                // Asking for the first covered chord takes each spanner once. Tuplets are left to
                // CollectTuplets.
                if (spanner->tag != tags::Tuplet && spanner->GetVoice() == from && covered.front() == chunk &&
                    std::all_of(covered.begin(), covered.end(),
                                [&](const auto* one) { return Contains(leaving, one); }))
                    followers.push_back(spanner);
            }
        }
        return followers;
    }

    static double ShareOf(const CTupletChunkData& tuplet)
    {
        // For a triplet, three in the time of two, this gives 2/3.
        return static_cast<double>(tuplet.GetNormalCount()) / tuplet.GetActualCount();
    }

    /// Returns whether all that stands in the new voice afterwards keeps its length. A tuplet acts on whatever its
    /// voice has between its ends.
    bool TupletsFit(const std::vector<CDurationChunk*>& present) const
    {
        // These are the tuplets that will act in the new voice: first those that are about to
        // come, then those it already has.
        std::vector<NeededTuplet> there = CollectTuplets();
        for (const CLongChunk* piece : measure.GetPieces()) {
            auto* tuplet = dynamic_cast<CTupletChunkData*>(&piece->GetData());
            if (tuplet != nullptr && tuplet->GetVoice() == to)
                there.push_back(
                    {tuplet, tuplet->GetStartMarker()->GetPosition(), tuplet->GetEndMarker()->GetPosition()});
        }
        const auto keepsLength = [&](const CDurationChunk* chunk) {
            constexpr double Rounding = 1e-6;
            double before = 1;
            for (size_t i = 0; const CTupletChunkData* tuplet = chunk->GetTuplet(i); ++i)
                before *= ShareOf(*tuplet);
            double after = 1;
            // Nested tuplets multiply. A quarter outside any tuplet has 1 before; if it came to
            // stand between the ends of a triplet, it would have 2/3 after, and the change is
            // refused.
            for (const NeededTuplet& one : there)
                after *= one.start < chunk->GetPosition() && chunk->GetPosition() < one.end ? ShareOf(*one.tuplet) : 1;
            return std::abs(after - before) < Rounding;
        };
        return std::all_of(leaving.begin(), leaving.end(), keepsLength) &&
               std::all_of(mirrored.begin(), mirrored.end(), keepsLength) &&
               std::all_of(present.begin(), present.end(), [&](const CDurationChunk* chunk) {
                   return Contains(going, chunk) || ChangesPlaces(*chunk) || keepsLength(chunk);
               });
    }

    /// The number stays visible where the notes are. What the new voice has besides keeps its length.
    static void CopyTuplet(CEditTransaction& transaction, const NeededTuplet& needed, int voice)
    {
        CTupletChunkData& tuplet = *needed.tuplet;
        CTupletChunkData& copy = tuplet.CopyToVoice(transaction, voice);
        // The copy begins with the ends of the old tuplet and is cut down to the stretch that is
        // needed.
        for (const auto& [marker, position] :
             {std::pair(copy.GetStartMarker(), needed.start), std::pair(copy.GetEndMarker(), needed.end)}) {
            if (marker->GetPosition() != position)
                marker->MoveToMeasure(transaction, *marker->GetMeasure(), position);
        }
        // Run gets here after the chunks have moved, so what the old tuplet covers now is what has
        // stayed or been filled in. If notes are among it the copy is hidden, otherwise the old
        // one, so that the number is not seen twice.
        const std::vector<CDurationChunk*>& left = tuplet.GetCovered();
        const bool hasNotes = std::any_of(left.begin(), left.end(), [](const auto* one) { return one->HoldsNotes(); });
        (hasNotes ? copy : tuplet).HideWithUndo(transaction, true);
    }

    CMeasure& measure;
    // A copy, because callers also pass a temporary list that ends with the constructor call.
    const std::vector<CDurationChunk*> leaving;
    const int from;
    const int to;
    const bool chordsStay; ///< Only some of their notes leave.
    // The constructor can only turn this to false. Run does not look at it, so callers have to ask
    // IsPossible first.
    bool isPossible = true;
    bool staysInUse;                       ///< One of the two voices has more than what leaves.
    std::vector<Span> taken;               ///< Of the new voice, when all is done.
    std::vector<CDurationChunk*> going;    ///< Rests of the new voice that are in the way.
    std::vector<Span> shownRests;          ///< Those of them that can be seen.
    std::vector<CDurationChunk*> mirrored; ///< Of the old voice, for which rests lead up to what comes.
};

/// For chords and rests of one voice and staff. What leaves its beam leaves the others under it behind.
bool MoveTogether(CEditTransaction& transaction, const std::vector<CDurationChunk*>& chunks, int voice,
                  bool leavesBeam = false)
{
    // Noted first, because the chunks change their voice below. The list must not be empty.
    const int from = chunks.front()->GetVoice();
    std::map<int, std::vector<CDurationChunk*>> leaving; // by their bars
    for (CDurationChunk* one : CollectJoined(chunks, !leavesBeam))
        leaving[one->GetMeasure()->GetIndex()].push_back(one);
    // All bars are planned before one is changed. When this returns false the score is as it was,
    // and callers can try another way.
    std::vector<VoiceChange> changes;
    for (const auto& [bar, ofBar] : leaving)
        changes.emplace_back(*ofBar.front()->GetMeasure(), ofBar, from, voice);
    if (!std::all_of(changes.begin(), changes.end(), [](const VoiceChange& change) { return change.IsPossible(); }))
        return false;
    // Beams are touched only when all bars have agreed. Tied chords that come along leave their
    // beams, too.
    for (const auto& [bar, ofBar] : leaving) {
        for (CDurationChunk* one : leavesBeam ? ofBar : std::vector<CDurationChunk*>())
            TakeOutOfBeam(transaction, *one);
    }
    std::vector<CMeasure*> measures;
    for (const auto& [bar, ofBar] : leaving)
        measures.push_back(ofBar.front()->GetMeasure());
    for (const VoiceChange& change : changes)
        change.Run(transaction);
    for (CMeasure* measure : measures)
        DropIdleVoice(transaction, *measure, from);
    return true;
}

/// Two voices that change places from where a chord or rest begins in one of them to where both have ended together.
class VoiceExchange
{
public:
    VoiceExchange(CDurationChunk& chunk, int voice) : voices{chunk.GetVoice(), voice}
    {
        // The list grows while the loop walks it, until nothing new is found. A quarter from 480
        // to 960 brings a half from 0 to 960 in the other voice, and that brings the quarter from
        // 0 to 480. Both voices then reach from 0 to 960 and can change places.
        Add(&chunk);
        for (size_t i = 0; i < members.size(); ++i)
            AddCompanyOf(*members[i]);
    }

    /// Their notes keep their times when the voices begin and end together in each measure.
    bool IsPossible() const
    {
        std::map<const CMeasure*, std::array<Span, 2>> stretches;
        for (const CDurationChunk* member : members) {
            const Span span = Span::Of(*member);
            // A voice without a member in this measure keeps Nothing, which matches no real
            // stretch, so the exchange is refused.
            auto& stretch = stretches.try_emplace(member->GetMeasure(), std::array{Nothing, Nothing}).first->second;
            Span& ofVoice = stretch[member->GetVoice() == voices[0] ? 0 : 1];
            ofVoice = {std::min(ofVoice.start, span.start), std::max(ofVoice.end, span.end)};
        }
        return std::all_of(stretches.begin(), stretches.end(),
                           [](const auto& ofMeasure) { return ofMeasure.second[0].Equals(ofMeasure.second[1]); });
    }

    void Run(CEditTransaction& transaction) const
    {
        // The new voices are noted for all members before one moves, since they are derived from
        // voices that the moves change.
        std::vector<std::pair<CLongChunkData*, int>> followers;
        std::vector<std::pair<CDurationChunk*, int>> moves;
        for (CDurationChunk* member : members) {
            moves.emplace_back(member, Other(member->GetVoice()));
            for (CLongChunkData* spanner : member->GetSpanners()) {
                const std::vector<CDurationChunk*>& covered = spanner->GetCovered();
                // Tuplets come along here as well, unlike in VoiceChange, because AddCompanyOf has
                // gathered their members.
                if (covered.front() == member && spanner->GetVoice() == member->GetVoice() &&
                    std::all_of(covered.begin(), covered.end(), [&](auto* one) { return IsMember(one); }))
                    followers.emplace_back(spanner, Other(member->GetVoice()));
            }
        }
        for (const auto& [member, voice] : moves) {
            if (member->GetVoice() != voice) // One beside it may have changed places with it already.
                transaction.Run<COpDurationChunkVoice>(*member, voice);
        }
        for (const auto& [spanner, voice] : followers)
            spanner->ChangeVoice(transaction, voice);
        for (const auto& [member, voice] : moves)
            member->ChangePermanentVoice(transaction, voice);
    }

private:
    // A start value for min and max: the first span of a voice replaces both ends.
    static constexpr Span Nothing = {INT32_MAX, INT32_MIN};

    int Other(int voice) const { return voices[voice == voices[0] ? 1 : 0]; }
    bool IsMember(const CDurationChunk* chunk) const { return seen.count(chunk) != 0; }

    void Add(CDurationChunk* chunk)
    {
        // Only the two voices take part, and small notes stay out. The set keeps doubles away,
        // which also lets the loop in the constructor come to an end.
        const bool isOfThem = chunk != nullptr && std::count(voices.begin(), voices.end(), chunk->GetVoice()) != 0;
        if (isOfThem && chunk->GetGraceKind() == CVerticalEventChunk::NoGrace && seen.insert(chunk).second)
            members.push_back(chunk);
    }

    /// What is joined to it, and what sounds with it in the other voice.
    void AddCompanyOf(const CDurationChunk& chunk)
    {
        if (chunk.HasBeam()) {
            for (CDurationChunk* stem : chunk.GetBeam()->GetStems())
                Add(stem);
        }
        for (CDurationChunk* joined : {chunk.GetPartner(), chunk.GetTiedStem(false), chunk.GetTiedStem(true)})
            Add(joined);
        for (const CLongChunkData* tuplet : chunk.GetSpanners(tags::Tuplet)) {
            for (CDurationChunk* member : tuplet->GetCovered())
                Add(member);
        }
        // An overlap in part is enough to bring in the whole chunk, as it cannot be cut in two.
        for (CDurationChunk* other : CollectVoice(*chunk.GetMeasure(), Other(chunk.GetVoice()))) {
            if (Span::Of(*other).Overlaps(Span::Of(chunk)))
                Add(other);
        }
    }

    const std::array<int, 2> voices;
    std::vector<CDurationChunk*> members;
    std::unordered_set<const CDurationChunk*> seen;
};

/// Chords and rests that are moved one after the other. A rest goes when a note that comes later needs its place.
class Survivors
{
public:
    explicit Survivors(const std::vector<CDurationChunk*>& chunks)
    {
        // A pointer could outlive its rest, which an earlier move may delete. The measure and the
        // id are enough to look for it again, in whatever voice it stands by then.
        for (CDurationChunk* chunk : chunks)
            places.push_back({chunk->GetMeasure(), chunk->GetId()});
    }

    size_t GetCount() const { return places.size(); }
    CDurationChunk* Find(size_t index) const ///< Returns null for one that has gone.
    {
        const auto& [measure, id] = places[index];
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (chunk->GetId() == id)
                    return chunk;
            }
        }
        return nullptr;
    }

private:
    std::vector<std::pair<const CMeasure*, int32_t>> places;
};

} // namespace

bool MoveToVoiceWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, int voice)
{
    // The chunk's own voice gives false as well, so the function for many chunks passes over those
    // that are already there before it calls this one.
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount || voice == chunk.GetVoice())
        return false;
    const EditLevel level(transaction, undo::ChangeVoice);
    const bool isGrace = IsGrace(chunk);
    if (isGrace || chunk.GetMeasure()->GetStaff().IsTablature()) {
        // A chord that is tied to small notes takes them along, and needs its time in the other voice.
        const std::vector<CDurationChunk*> joined = CollectJoined({&chunk}, true);
        // CollectJoined stays within one voice, so the chord found here still has to move and
        // passes the check above. As it is no small note itself, the call does not repeat a second
        // time.
        const auto main = std::find_if_not(joined.begin(), joined.end(), [](const auto* one) { return IsGrace(*one); });
        if (isGrace && main != joined.end())
            return MoveToVoiceWithUndo(transaction, **main, voice);
        // No rests fill the places here, unlike in a VoiceChange.
        chunk.ChangeVoice(transaction, voice);
        chunk.GetMeasure()->UpdateVoices(transaction);
        return true;
    }

    // If this fails it has changed nothing, so the exchange below starts from the same score. That
    // is the way left when notes of the other voice are in the way.
    if (MoveTogether(transaction, {&chunk}, voice))
        return true;
    const VoiceExchange exchange(chunk, voice);
    if (!exchange.IsPossible())
        return false;
    exchange.Run(transaction);
    return true;
}

bool MoveToVoiceWithUndo(CEditTransaction& transaction, const std::vector<CDurationChunk*>& chunks, int voice)
{
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount)
        return false;
    const EditLevel level(transaction, undo::ChangeVoice);
    std::map<std::pair<int, int>, std::vector<CDurationChunk*>> groups; // by their staves and voices
    // These go after the groups. Some may have been taken along by a tied chord by then, and
    // moveEach passes over what has already arrived.
    std::vector<CDurationChunk*> single;
    for (CDurationChunk* chunk : chunks) {
        if (chunk->GetVoice() == voice)
            continue;
        if (IsGrace(*chunk) || chunk->GetMeasure()->GetStaff().IsTablature())
            single.push_back(chunk);
        else
            groups[{chunk->GetMeasure()->GetStaffIndex(), chunk->GetVoice()}].push_back(chunk);
    }
    bool movesAll = true;
    const auto moveEach = [&](const Survivors& members) {
        for (size_t i = 0; i < members.GetCount(); ++i) {
            CDurationChunk* chunk = members.Find(i);
            // The right side is evaluated each time, so one failure does not keep the others from
            // moving. A chunk that has gone or is already in the voice counts as moved.
            movesAll &=
                chunk == nullptr || chunk->GetVoice() == voice || MoveToVoiceWithUndo(transaction, *chunk, voice);
        }
    };
    // Stored before the groups move, because their moves may delete some of these.
    const Survivors left(single);
    for (const auto& [place, group] : groups) {
        const Survivors members(group);
        // A group that cannot go as a whole is tried chunk by chunk, where each may also change
        // places with the other voice.
        if (!MoveTogether(transaction, group, voice))
            moveEach(members);
    }
    moveEach(left);
    return movesAll;
}

bool MoveToVoiceWithUndo(CEditTransaction& transaction, CNoteChunk& note, int voice)
{
    CStemChunk& chord = *note.GetStem();
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount || voice == chord.GetVoice())
        return false;
    const CDurationChunk* there = chord.GetVerticalEvent()->GetVoiceChunk(voice);
    const bool isAlone = chord.GetFirstNote() == chord.GetLastNote();
    if (note.IsGrace())
        return MoveToVoiceWithUndo(transaction, chord, voice);
    // A lone note that meets no notes in the other voice takes its chord and what is tied to it
    // along. It leaves its beam behind and looks for one in the new voice.
    if (isAlone && (there == nullptr || !there->HoldsNotes())) {
        const EditLevel level(transaction, undo::ChangeVoice);
        if (!MoveTogether(transaction, {&chord}, voice, true))
            return false;
        JoinBeamOfBeat(transaction, chord);
        return true;
    }

    // Here the note leaves others behind or joins a chord that is already there. Only this measure
    // is planned, and tied chords are not taken along. Slurs may follow only when the note was
    // alone, since its chord then goes entirely.
    const VoiceChange change(*chord.GetMeasure(), {&chord}, chord.GetVoice(), voice, !isAlone);
    if (!change.IsPossible())
        return false;
    const EditLevel level(transaction, undo::ChangeVoice);
    change.Run(transaction, [&](CDurationChunk&) {
        // Run has noted the value of the chord before this, so the chord may be deleted once it is
        // empty. Run then puts a rest in its place if the old voice is still in use.
        note.ChangeStemWithUndo(transaction, ProvideChordBeside(transaction, chord, voice));
        if (chord.GetFirstNote() == nullptr)
            chord.DeleteWithUndo(transaction);
    });
    return true;
}

namespace {

/// The chords that share a beam are neighbours there, and so are their lower halves.
class BeamsOfHalves
{
public:
    void Add(const CStemChunk& chord, CStemChunk& lower) { halves.emplace_back(&chord, &lower); }
    void Make(CEditTransaction& transaction) const
    {
        std::vector<CDurationChunk*> joined;
        // Each run of neighbours gets one beam. If A, B and D are divided under a beam of A, B, C
        // and D, the halves of A and B are joined, because C lies between B and D. The half of D
        // is left alone and gets no beam. Halves have to be added in the order of the stems.
        for (auto half = halves.begin(); half != halves.end(); ++half) {
            const auto& [chord, lower] = *half;
            if (chord->HasBeam() && !lower->HasBeam())
                joined.push_back(lower);
            const auto next = std::next(half);
            if (next != halves.end() && chord->HasBeam() && AreNeighbours(*chord, *next->first))
                continue;
            if (joined.size() > 1) {
                CBeamChunkData& beam = CreateBeam(transaction, joined.front()->GetMeasure()->GetStaff());
                for (CDurationChunk* stem : joined)
                    beam.AssociateWithUndo(transaction, *stem);
                beam.FitToStems(transaction);
            }
            joined.clear();
        }
    }

private:
    static bool AreNeighbours(const CStemChunk& chord, const CStemChunk& next)
    {
        // The chord must have a beam; Make asks for that first.
        const std::vector<CDurationChunk*>& stems = chord.GetBeam()->GetStems();
        const auto own = std::find(stems.begin(), stems.end(), &chord);
        return own != stems.end() && std::next(own) != stems.end() && *std::next(own) == &next;
    }

    std::vector<std::pair<const CStemChunk*, CStemChunk*>> halves;
};

/// Returns the same head in another voice of the event, if no tie begins at it.
CNoteChunk* FindFreeTwin(const CNoteChunk& note, int voice)
{
    // The cast gives null for a free place as well as for a rest.
    const auto* other = dynamic_cast<CStemChunk*>(note.GetVerticalEvent()->GetVoiceChunk(voice));
    CNoteChunk* twin = other == nullptr || voice == note.GetVoice() ? nullptr : other->FindNoteAt(note.GetPosition());
    return twin == nullptr || twin->GetOutgoingTie() != nullptr ? nullptr : twin;
}

/// Both voices get the only note of the chord. A tie goes on in the voice where it began, and in both from such a note.
void ShareNote(CEditTransaction& transaction, CStemChunk& chord, CStemChunk& lower)
{
    CNoteChunk& note = *chord.GetNotes().front();
    const CNoteChunk* source = note.GetPrevTiedNote();
    const bool comesFromLower = source != nullptr && source->GetVoice() == lower.GetVoice();
    // If the tie comes from the lower voice, the note itself goes there and keeps it, and the
    // upper chord gets the new note. Otherwise the note stays and the new one goes below.
    if (comesFromLower)
        note.ChangeStemWithUndo(transaction, lower);
    CNoteChunk& other = InsertNote(transaction, comesFromLower ? chord : lower, note.GetPosition());
    if (note.GetAccidental() != CNoteChunk::NoAccidental)
        other.SetAccidentalWithUndo(transaction, note.GetAccidental());
    if (note.GetHeadKind() != other.GetHeadKind())
        other.SetHeadKindWithUndo(transaction, note.GetHeadKind());
    if (note.GetStoredVelocity() != other.GetStoredVelocity())
        other.SetVelocityWithUndo(transaction, note.GetStoredVelocity());
    // If the tied note before stands in both voices, its twin is tied to the new note, so that
    // both voices hold on.
    CNoteChunk* twin = source == nullptr ? nullptr : FindFreeTwin(*source, other.GetVoice());
    if (twin != nullptr)
        twin->CreateTieTo(transaction, other, false, !comesFromLower);
}

/// Each voice shows how it is played, on its own side. An ornament belongs to the highest note, and one bowing is
/// enough.
void ShareMarks(CEditTransaction& transaction, CStemChunk& chord, CStemChunk& lower)
{
    const StemArticulations& marks = chord.GetArticulations();
    StemArticulations shared = marks.Turned(false);
    // These stay with the upper chord alone, which gets its full set of marks back at the end.
    shared.turn = shared.mordent = shared.invertedMordent = shared.bowing = 0;
    shared.upperAccidental = shared.lowerAccidental = 0;
    // With nothing left to share, the marks of the chord are not even turned.
    if (shared.tremoloStrokes == 0 && shared.sforzato == 0 && !shared.HasMarkBelow())
        return;
    lower.ChangeStemArticulations(transaction, shared);
    chord.ChangeStemArticulations(transaction, marks.Turned(true));
}

CStemChunk& MoveLowerHalf(CEditTransaction& transaction, CStemChunk& chord, int voice)
{
    // Two voices on a staff are told apart by their stems: up for the chord that stays, down for
    // its lower half.
    if (chord.IsStemDown())
        chord.FlipStem(transaction);
    CStemChunk& lower = ProvideChordBeside(transaction, chord, voice);
    if (!lower.IsStemDown())
        lower.FlipStem(transaction);
    if (chord.GetNotes().size() == 1)
        ShareNote(transaction, chord, lower);
    // Notes go over from the front, one by one, until the lower half has no fewer than the chord.
    // With four, 0 and 4 become 1 and 3, then 2 and 2. After ShareNote there is one in each, and
    // nothing more moves.
    while (lower.GetNotes().size() < chord.GetNotes().size()) {
        CNoteChunk& note = *chord.GetNotes().front();
        note.ChangeStemWithUndo(transaction, lower);
        const CNoteChunk* source = note.GetPrevTiedNote();
        // If the tied note before has a free twin in the lower voice, the tie is made anew from
        // there, so that it does not cross from one voice to the other.
        if (CNoteChunk* twin = source == nullptr ? nullptr : FindFreeTwin(*source, voice)) {
            source->GetOutgoingTie()->DeleteWithUndo(transaction);
            twin->CreateTieTo(transaction, note, false, true);
        }
    }
    ShareMarks(transaction, chord, lower);
    return lower;
}

/// Returns false when each voice has notes of its own there.
bool SplitTogether(CEditTransaction& transaction, const std::vector<CDurationChunk*>& chords)
{
    // Measure and voice are read from the first chord and have to hold for all of them.
    CMeasure& measure = *chords.front()->GetMeasure();
    const int from = chords.front()->GetVoice();
    // Rests do not count, as a VoiceChange can clear them away.
    const auto playsThere = [&](int voice) {
        const std::vector<CDurationChunk*> present = CollectVoice(measure, voice);
        return std::any_of(present.begin(), present.end(), [&](const CDurationChunk* other) {
            return other->HoldsNotes() && std::any_of(chords.begin(), chords.end(), [&](const CDurationChunk* chord) {
                       return Span::Of(*chord).Overlaps(Span::Of(*other));
                   });
        });
    };
    std::vector<int> voices;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        if (voice != from && !playsThere(voice))
            voices.push_back(voice);
    }
    // Voices that the measure already uses come first, and within both parts the order stays. With
    // 1, 2 and 3 to choose from and only 2 in use, they are tried as 2, 1, 3.
    std::stable_partition(voices.begin(), voices.end(), [&](int voice) { return measure.HasVoice(voice); });
    for (const int voice : voices) {
        // The old voice keeps a part of each chord, so it gets no rests in their places, and slurs
        // stay with it.
        const VoiceChange change(measure, chords, from, voice, true);
        if (!change.IsPossible())
            continue;
        BeamsOfHalves beams;
        change.Run(transaction, [&](CDurationChunk& chunk) {
            auto& chord = static_cast<CStemChunk&>(chunk);
            beams.Add(chord, MoveLowerHalf(transaction, chord, voice));
        });
        // The beams wait until all halves exist, since one beam may join several of them.
        beams.Make(transaction);
        return true;
    }
    return false;
}

bool SoundsWithOthers(const CStemChunk& chord)
{
    // The chord's own voice is searched, too; just the chord itself is passed over.
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        for (const CDurationChunk* other : CollectVoice(*chord.GetMeasure(), voice)) {
            if (other != &chord && other->HoldsNotes() && Span::Of(*other).Overlaps(Span::Of(chord)))
                return true;
        }
    }
    return false;
}

/// Whether a single note among chords that are divided is one of both voices. One that only one of them has held is
/// not: the other would strike it again.
bool IsForBothVoices(const CStemChunk& chord, const std::vector<CStemChunk*>& divided)
{
    if (chord.GetNotes().size() != 1 || chord.GetGraceKind() != CVerticalEventChunk::NoGrace || chord.IsTremoloPart() ||
        SoundsWithOthers(chord))
        return false;
    const CNoteChunk* source = chord.GetNotes().front()->GetPrevTiedNote();
    if (source == nullptr)
        return true;
    // If the note before is already held by a second voice, both can go on with it.
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        if (FindFreeTwin(*source, voice) != nullptr)
            return true;
    }
    // Otherwise the answer is that of the chord before. Of three tied single notes that are all
    // among the divided ones, the last asks the second and that asks the first, which has no tie
    // before it and says yes for all. A chord of two notes says no, as only one of its halves will
    // hold the tied note.
    const auto before = std::find(divided.begin(), divided.end(), source->GetStem());
    return before != divided.end() && IsForBothVoices(**before, divided);
}

} // namespace

bool IsDivisible(const CStemChunk& chord)
{
    // An empty chord would pass as even, since 0 % 2 is 0, and is ruled out first.
    return !chord.GetNotes().empty() && chord.GetNotes().size() % 2 == 0 && !chord.IsTremoloPart();
}

void SplitChordsWithUndo(CEditTransaction& transaction, const std::vector<CStemChunk*>& chords, bool sharesSingleNotes)
{
    std::vector<CDurationChunk*> divisible;
    // The choice is complete before anything changes, because IsForBothVoices looks at ties and
    // voices that a split alters.
    std::copy_if(chords.begin(), chords.end(), std::back_inserter(divisible), [&](const CStemChunk* chord) {
        return IsDivisible(*chord) || (sharesSingleNotes && IsForBothVoices(*chord, chords));
    });
    const EditLevel level(transaction, undo::SplitVoices);
    const auto isGrace = [](const CDurationChunk* chord) {
        return chord->GetGraceKind() != CVerticalEventChunk::NoGrace;
    };
    const auto main = std::stable_partition(divisible.begin(), divisible.end(), isGrace);
    // Small notes are not among the times that a VoiceChange plans, so each chord of them is split
    // directly into the first free voice of its event. Without a free voice it stays whole.
    for (auto grace = divisible.begin(); grace != main; ++grace) {
        const int voice = (*grace)->GetVerticalEvent()->FirstFreeVoice();
        if (voice >= 0)
            MoveLowerHalf(transaction, static_cast<CStemChunk&>(**grace), voice);
    }
    divisible.erase(divisible.begin(), main);
    // All are tried together first, so that the lower halves come into one voice and can share
    // beams. A failed try changes nothing; then each chord is split alone, and one that finds no
    // voice stays whole.
    if (divisible.empty() || SplitTogether(transaction, divisible))
        return;
    for (CDurationChunk* chord : divisible)
        SplitTogether(transaction, {chord});
}

} // namespace vx
