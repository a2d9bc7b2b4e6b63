/*
 * Compares the length of a voice with its measure after an edit, and removes, restores or widens
 * tuplets where that makes it fit. A short-lived helper times the voice of the edited chord or
 * rest and sorts its tuplets when it is made, so a new one is needed after a change. Removal is
 * tried first; if nothing is taken out, a tuplet may be brought back, and then the edited one may
 * be joined to a neighbour that has lost notes. Removed tuplets are listed in the document's undo
 * history, which the second step reads.
 */
#include "Score/Edits/InvisibleTuplets.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreUpdates.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

using GoneTuplet = CUndoHistory::GoneTuplet;
using Tuplets = std::vector<CTupletChunkData*>;

// Times under a tuplet are divided by its ratio and may not come out even, so lengths that differ
// by no more than TupletRounding count as the same.
bool AreEqual(int64_t a, int64_t b) { return std::abs(a - b) <= TupletRounding; }

template <class List, class Item>
bool Contains(const List& all, const Item* one)
{
    return std::find(all.begin(), all.end(), one) != all.end();
}

int64_t WrittenLength(const CDurationChunk& chunk) { return DurationLength(chunk.GetDurationCode(), chunk.GetDots()); }

/// Whether it has three eighths, or three of another value, when it is a triplet. Three quarters are no four dotted
/// eighths.
bool IsWhole(const CTupletChunkData& tuplet)
{
    int64_t written = 0;
    int mostDots = 0;
    for (const CDurationChunk* member : tuplet.GetCovered()) {
        written += WrittenLength(*member);
        mostDots = std::max(mostDots, std::min(int(member->GetDots()), 1));
    }
    // Looks for one value that gives the written sum when taken GetActualCount() times. A quarter
    // and an eighth under a triplet make three eighths, so it is whole; two eighths left of three
    // make a quarter, and no value is a third of that.
    for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
        for (int dots = 0; dots <= mostDots; ++dots) {
            if (AreEqual(written, int64_t{DurationLength(code, dots)} * tuplet.GetActualCount()))
                return true;
        }
    }
    return false;
}

/// The voice of a chord or rest in its measure, with the invisible tuplets that hold for it alone.
class VoiceUnderTuplets
{
public:
    explicit VoiceUnderTuplets(const CDurationChunk& edited) : edited(edited), measure(*edited.GetMeasure())
    {
        // Later steps rely on this order of time: they take the end of the last entry as the end
        // of the voice.
        for (const TimedVoice& timed : TimeVoices(measure)) {
            if (timed.chunk->GetVoice() == edited.GetVoice())
                voice.push_back(timed);
        }
        for (const TimedVoice& timed : voice) {
            CTupletChunkData* tuplet = timed.chunk->GetTuplet(0);
            if (tuplet == nullptr || !IsOnlyOfVoice(*tuplet))
                continue;
            Tuplets& known = tuplet->IsHidden() ? tuplets : shownTuplets;
            if (!Contains(known, tuplet))
                known.push_back(tuplet);
        }
    }

    bool TakeOutNeedless(CEditTransaction& transaction) const
    {
        Tuplets doubtful;
        for (CTupletChunkData* tuplet : tuplets) {
            // The tuplet of the edited one is doubtful even when it is whole. Another must have
            // lost notes, with plain ones standing in their place.
            if (tuplet == edited.GetTuplet(0) || (!IsWhole(*tuplet) && MayReplaceLostNotesOf(*tuplet)))
                doubtful.push_back(tuplet);
        }
        std::vector<Tuplets> choices;
        for (CTupletChunkData* tuplet : doubtful)
            choices.push_back({tuplet});
        // Single tuplets are tried before all of them together, so one goes alone where that is
        // enough. With nothing doubtful this adds an empty choice, which FillsWithout refuses.
        choices.push_back(doubtful);
        const auto needless =
            std::find_if(choices.begin(), choices.end(), [&](const Tuplets& choice) { return FillsWithout(choice); });
        if (needless == choices.end())
            return false;
        const ScoreUpdates::Pause pause(measure.FindScore());
        for (CTupletChunkData* tuplet : *needless)
            TakeOut(transaction, *tuplet);
        return true;
    }

    void BringBack(CEditTransaction& transaction) const
    {
        // How far the voice runs past the measure. A voice that fits or is still too short is left
        // as it is.
        const int64_t surplus = int64_t{voice.back().end} - measure.GetMeasureLength();
        if (surplus <= TupletRounding)
            return;
        // The latest comes first: another may have stood in its place before.
        for (auto gone = GetGone().rbegin(); gone != GetGone().rend(); ++gone) {
            if (gone->measureId != measure.GetId() || gone->voice != edited.GetVoice())
                continue;
            const std::vector<const CDurationChunk*> notes = FindNotesFor(*gone, nullptr, surplus);
            if (Contains(notes, &edited))
                return Create(transaction, *gone, notes);
        }
        for (CTupletChunkData* tuplet : tuplets) {
            if (IsWhole(*tuplet) || tuplet == edited.GetTuplet(0))
                continue;
            // Describe and FindNotesFor read the members, so both come before the deletion. The
            // return after it matters as well, since the list still names the deleted tuplet.
            const GoneTuplet left = Describe(*tuplet);
            const std::vector<const CDurationChunk*> notes = FindNotesFor(left, tuplet, surplus);
            if (notes.empty())
                continue;
            tuplet->DeleteWithUndo(transaction);
            return Create(transaction, left, notes);
        }
    }

    /// Notes are often deleted here and there and written again afterwards, so the measure may still be too short.
    void JoinWhatIsLeft(CEditTransaction& transaction) const
    {
        for (CTupletChunkData* tuplet : tuplets) {
            if (edited.GetTuplet(0) != nullptr || IsWhole(*tuplet) || !HasRoomFor(*tuplet))
                continue;
            std::vector<const CDurationChunk*> notes(tuplet->GetCovered().begin(), tuplet->GetCovered().end());
            const bool isBefore = edited.GetPosition() < notes.front()->GetPosition();
            notes.insert(isBefore ? notes.begin() : notes.end(), &edited);
            const GoneTuplet left = Describe(*tuplet);
            tuplet->DeleteWithUndo(transaction);
            return Create(transaction, left, notes);
        }
        for (const CTupletChunkData* tuplet : shownTuplets) {
            if (edited.GetTuplet(0) != nullptr || IsWhole(*tuplet) || !HasRoomFor(*tuplet))
                continue;
            const bool isBefore = edited.GetPosition() < tuplet->GetCovered().front()->GetPosition();
            CLongChunkEnd& end = isBefore ? *tuplet->GetStartMarker() : *tuplet->GetEndMarker();
            return end.MoveToPosition(transaction, edited.GetPosition() + (isBefore ? -1 : 1), measure, measure);
        }
    }

    void Remember(const CTupletChunkData& tuplet) const
    {
        const GoneTuplet gone = Describe(tuplet);
        // An equal entry moves to the end instead of being kept twice, which gives the order of
        // age that BringBack reads from the back.
        GetGone().erase(std::remove(GetGone().begin(), GetGone().end(), gone), GetGone().end());
        GetGone().push_back(gone);
    }

private:
    bool IsOnlyOfVoice(const CTupletChunkData& tuplet) const
    {
        const std::vector<CDurationChunk*>& members = tuplet.GetCovered();
        return std::all_of(members.begin(), members.end(), [&](const CDurationChunk* member) {
            return member->GetMeasure() == &measure && member->GetVoice() == edited.GetVoice() &&
                   member->GetTuplet(1) == nullptr;
        });
    }

    using Place = std::vector<TimedVoice>::const_iterator;

    /// The new or changed one and those between it and a tuplet that it does not stand in.
    std::pair<Place, Place> FindWay(const CTupletChunkData& tuplet) const
    {
        const auto isThisOne = [&](const TimedVoice& one) { return one.chunk == &edited; };
        const auto isMember = [&](const TimedVoice& one) { return one.chunk->GetTuplet(0) == &tuplet; };
        const auto place = std::find_if(voice.begin(), voice.end(), isThisOne);
        const auto first = std::find_if(voice.begin(), voice.end(), isMember);
        // The base of the reverse iterator is the place after the last member. The way is
        // therefore from the edited one up to the first member, or from behind the last member
        // through the edited one. It has no meaning when the edited one is under the tuplet
        // itself; callers rule that out before they read the range.
        const auto last = std::find_if(voice.rbegin(), voice.rend(), isMember).base();
        return place < first ? std::pair(place, first) : std::pair(last, place + 1);
    }

    static bool IsPlain(const TimedVoice& one) { return one.chunk->GetTuplet(0) == nullptr; }

    /// Whether the new or changed one stands beside what is left of it, or follows others that do, and all of them are
    /// plain and no longer than it was.
    bool MayReplaceLostNotesOf(const CTupletChunkData& tuplet) const
    {
        const auto [from, to] = FindWay(tuplet);
        int64_t length = 0;
        for (auto one = from; one < to; ++one)
            length += WrittenLength(*one->chunk);
        // The longest member stands for the value that the tuplet counts in. With one eighth left
        // of a triplet in the time of two, the plain notes may last two eighths, which is the time
        // of the whole triplet.
        return std::all_of(from, to, IsPlain) && length <= GetLongest(tuplet) * tuplet.GetNormalCount();
    }

    /// Whether the new one stands right beside it, as one of its lost notes did.
    bool HasRoomFor(const CTupletChunkData& tuplet) const
    {
        const auto [from, to] = FindWay(tuplet);
        int64_t length = WrittenLength(edited);
        // What the edited one loses under the tuplet: a third of its length in a triplet of three
        // in the time of two.
        const int64_t shorter = length - length * tuplet.GetNormalCount() / tuplet.GetActualCount();
        for (const CDurationChunk* member : tuplet.GetCovered())
            length += WrittenLength(*member);
        // A way of one means that the edited one touches the tuplet. Two eighths left of a triplet
        // accept a third eighth but not a quarter, as the sum may be at most three times the
        // longest. The voice may end early, but not late.
        return to - from == 1 && length <= GetLongest(tuplet) * tuplet.GetActualCount() + TupletRounding &&
               voice.back().end - shorter <= measure.GetMeasureLength() + TupletRounding;
    }

    static int64_t GetLongest(const CTupletChunkData& tuplet)
    {
        int64_t longest = 0;
        for (const CDurationChunk* member : tuplet.GetCovered())
            longest = std::max(longest, WrittenLength(*member));
        return longest;
    }

    /// Whether the voice fills the measure when these are gone, and the hidden rests under them.
    bool FillsWithout(const Tuplets& choice) const
    {
        // Swaps the time of a member under its tuplet for its written length, or for nothing if it
        // is a hidden rest. Two eighths and a hidden eighth rest under a triplet take a quarter;
        // without tuplet and rest, the two plain eighths take a quarter as well, so the end stays
        // where it was.
        int64_t end = voice.back().end;
        for (const TimedVoice& timed : voice) {
            if (!Contains(choice, timed.chunk->GetTuplet(0)))
                continue;
            end -= timed.end - timed.start;
            end += IsHiddenRest(*timed.chunk) ? 0 : WrittenLength(*timed.chunk);
        }
        return !choice.empty() && AreEqual(end, measure.GetMeasureLength()) &&
               std::all_of(choice.begin(), choice.end(), MayLoseItsRests);
    }

    /// Not beside notes of other voices that have the same rhythm.
    static bool MayLoseItsRests(const CTupletChunkData* tuplet)
    {
        const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
        const auto isAlone = [](const CDurationChunk* member) {
            return member->GetVerticalEvent()->CountVoices() == 1;
        };
        // TakeOut deletes the whole event of a hidden rest, so no other voice may share it. The
        // first member may share its event unless it is such a rest, because it begins at the same
        // time with or without the tuplet.
        return std::none_of(members.begin(), members.end(), [](const auto* member) { return IsHiddenRest(*member); }) ||
               (!IsHiddenRest(*members.front()) && std::all_of(members.begin() + 1, members.end(), isAlone));
    }

    void TakeOut(CEditTransaction& transaction, CTupletChunkData& tuplet) const
    {
        // Recorded while the members can still be read. They are copied next, as the loop runs
        // after the tuplet is deleted.
        Remember(tuplet);
        const std::vector<CDurationChunk*> members = tuplet.GetCovered();
        tuplet.DeleteWithUndo(transaction);
        for (CDurationChunk* member : members) {
            if (!IsHiddenRest(*member))
                continue;
            CVerticalEventChunk& event = *member->GetVerticalEvent();
            member->DeleteWithUndo(transaction);
            event.DeleteWithUndo(transaction);
        }
    }

    // Those that are gone

    std::vector<GoneTuplet>& GetGone() const { return measure.GetScore().GetDocument().GetHistory().goneTuplets; }

    /// What was written before it in place of its first notes belongs to it.
    GoneTuplet Describe(const CTupletChunkData& tuplet) const
    {
        auto first = std::find_if(voice.begin(), voice.end(),
                                  [&](const TimedVoice& one) { return Contains(tuplet.GetCovered(), one.chunk); });
        const auto [from, to] = FindWay(tuplet);
        // Holds when the edited one comes before the tuplet with nothing but plain notes up to it.
        // The start is then its own, so that FindNotesFor begins there.
        if (from < first && std::all_of(from, to, IsPlain))
            first = from;
        return {measure.GetId(), edited.GetVoice(), first == voice.end() ? 0 : first->start, tuplet.GetActualCount(),
                tuplet.GetNormalCount()};
    }

    /// Finds the chords and rests from its time on that last too long by so much without it. Some may be under what is
    /// left of it.
    std::vector<const CDurationChunk*> FindNotesFor(const GoneTuplet& tuplet, const CTupletChunkData* left,
                                                    int64_t surplus) const
    {
        std::vector<const CDurationChunk*> notes;
        int64_t length = 0;
        size_t missing = left == nullptr ? 0 : left->GetCovered().size();
        for (const TimedVoice& timed : voice) {
            if (timed.start < tuplet.start - TupletRounding)
                continue;
            const CTupletChunkData* own = timed.chunk->GetTuplet(0);
            // Another tuplet in the way ends the search, as does a first note that does not begin
            // at the remembered start. When left is null, any tuplet is in the way.
            if ((own != nullptr && own != left) || (notes.empty() && timed.start > tuplet.start + TupletRounding))
                return {};
            notes.push_back(timed.chunk);
            length += WrittenLength(*timed.chunk);
            if (own != nullptr) {
                // The surplus was measured with this tuplet in force. Once it is deleted its
                // members take their written length, so the overrun grows by the difference.
                surplus += WrittenLength(*timed.chunk) - (timed.end - timed.start);
                --missing;
            }
            // All members that are left must be among the notes, and the tuplet must save just the
            // surplus. Three eighths in the time of two save one eighth, so they match a voice
            // that is an eighth too long.
            if (missing == 0 && AreEqual(length - length * tuplet.normal / tuplet.actual, surplus))
                return notes;
        }
        return {};
    }

    void Create(CEditTransaction& transaction, const GoneTuplet& gone,
                const std::vector<const CDurationChunk*>& notes) const
    {
        // Needs at least one note. The ends go one position outside the first and last, so that
        // both notes lie between them.
        CTupletChunkData& tuplet = CreateTuplet(transaction, {&measure, notes.front()->GetPosition() - 1},
                                                {&measure, notes.back()->GetPosition() + 1});
        tuplet.SetTupletRatioWithText(transaction, gone.actual, gone.normal);
        tuplet.ChangeVoice(transaction, gone.voice);
        tuplet.PlaceBracket(transaction);
        tuplet.HideWithUndo(transaction, true);
    }

    const CDurationChunk& edited;
    CMeasure& measure;
    std::vector<TimedVoice> voice;
    Tuplets tuplets;
    Tuplets shownTuplets;
};

bool MayChange(const CDurationChunk& edited)
{
    return edited.GetMeasure()->GetSystem().FollowsMetre() && edited.GetGraceKind() == CVerticalEventChunk::NoGrace;
}

} // namespace

bool TakeOutNeedlessTuplets(CEditTransaction& transaction, const CDurationChunk& edited)
{
    return MayChange(edited) && VoiceUnderTuplets(edited).TakeOutNeedless(transaction);
}

void BringBackNeededTuplet(CEditTransaction& transaction, const CDurationChunk& edited)
{
    if (MayChange(edited))
        VoiceUnderTuplets(edited).BringBack(transaction);
}

void FitInvisibleTuplets(CEditTransaction& transaction, const CDurationChunk& edited)
{
    if (TakeOutNeedlessTuplets(transaction, edited))
        return;
    BringBackNeededTuplet(transaction, edited);
    if (MayChange(edited))
        VoiceUnderTuplets(edited).JoinWhatIsLeft(transaction);
}

void RememberInvisibleTuplet(const CTupletChunkData& tuplet)
{
    const std::vector<CDurationChunk*>& members = tuplet.GetCovered();
    const auto takesTime = [](const CDurationChunk* member) { return !member->GetVerticalEvent()->IsGrace(); };
    const auto first = std::find_if(members.begin(), members.end(), takesTime);
    // Neither a shown tuplet nor one over grace notes alone is remembered. The member found here
    // supplies the measure and voice for the entry.
    if (first != members.end() && tuplet.IsHidden())
        VoiceUnderTuplets(**first).Remember(tuplet);
}

} // namespace vx
