#include "Score/Edits/VoiceChange.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

constexpr int32_t Rounding = 64; // duration units; so much may the lengths in tuplets be wrong

struct Span
{
    int32_t start;
    int32_t end;

    static Span Of(const CDurationChunk& chunk)
    {
        const int32_t start = chunk.GetStartTime() - chunk.GetVerticalEvent()->GetTimeShift();
        return {start, start + chunk.GetLength(true)};
    }
    bool Overlaps(const Span& other) const { return start + Rounding < other.end && other.start + Rounding < end; }
    bool Equals(const Span& other) const
    {
        return std::abs(start - other.start) <= Rounding && std::abs(end - other.end) <= Rounding;
    }
};

std::vector<CDurationChunk*> CollectVoice(const CMeasure& measure, int voice)
{
    std::vector<CDurationChunk*> chunks;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (!event->IsGrace() && event->GetVoiceChunk(voice) != nullptr)
            chunks.push_back(event->GetVoiceChunk(voice));
    }
    return chunks;
}

/// All that goes to another voice with the chunk.
std::vector<CDurationChunk*> CollectJoined(CDurationChunk& chunk)
{
    std::vector<CDurationChunk*> joined = {&chunk};
    const auto add = [&](CDurationChunk* other) {
        const bool isNew = std::find(joined.begin(), joined.end(), other) == joined.end();
        if (other != nullptr && other->GetVoice() == chunk.GetVoice() && isNew)
            joined.push_back(other);
    };
    for (size_t i = 0; i < joined.size(); ++i) {
        const CDurationChunk& one = *joined[i];
        if (one.HasBeam())
            std::for_each(one.GetBeam()->GetStems().begin(), one.GetBeam()->GetStems().end(), add);
        add(one.GetTiedStem(false));
        add(one.GetTiedStem(true));
    }
    return joined;
}

/// One measure in which chords, rests or a single note leave a voice for another.
class VoiceChange
{
public:
    /// Only looks, so that nothing has changed when another measure turns out to stand in the way. The leaving ones may
    /// also be the chord that a note is to leave.
    VoiceChange(CMeasure& measure, const std::vector<CDurationChunk*>& leaving, int from, int to)
        : measure(measure), leaving(leaving), from(from), to(to)
    {
        for (const CDurationChunk* chunk : leaving)
            taken.push_back(Span::Of(*chunk));
        const std::vector<CDurationChunk*> present = CollectVoice(measure, to);
        for (CDurationChunk* chunk : present) {
            if (IsFree(Span::Of(*chunk)) || ChangesPlaces(*chunk))
                continue;
            isPossible &= !chunk->HoldsNotes();
            going.push_back(chunk);
        }
        for (CDurationChunk* chunk : present) {
            if (!Contains(going, chunk))
                taken.push_back(Span::Of(*chunk));
        }
        for (CDurationChunk* chunk : CollectVoice(measure, from)) {
            staysInUse |= !Contains(leaving, chunk);
            const CDurationChunk* there = chunk->GetVerticalEvent()->GetVoiceChunk(to);
            const bool hasPlace = there == nullptr || Contains(going, there);
            if (!Contains(leaving, chunk) && hasPlace && IsFree(Span::Of(*chunk))) {
                mirrored.push_back(chunk);
                taken.push_back(Span::Of(*chunk));
            }
        }
        staysInUse |= !present.empty();
        std::sort(taken.begin(), taken.end(), [](const Span& a, const Span& b) { return a.start < b.start; });
        for (const CDurationChunk* rest : going) {
            isPossible &= IsFilled(Span::Of(*rest));
            if (!rest->IsHidden())
                shownRests.push_back(Span::Of(*rest));
        }
    }

    bool IsPossible() const { return isPossible; }

    void Run(CEditTransaction& transaction, CNoteChunk* head = nullptr) const
    {
        const std::vector<CTupletChunkData*> tuplets = CollectTuplets();
        for (CDurationChunk* rest : going)
            rest->DeleteWithUndo(transaction);
        for (const CDurationChunk* chunk : mirrored)
            InsertRestFor(transaction, Value::Of(*chunk), to);
        for (CDurationChunk* chunk : leaving) {
            const Value value = Value::Of(*chunk);
            if (head != nullptr)
                MoveHead(transaction, *head);
            else
                transaction.Run<COpDurationChunkVoice>(*chunk, to);
            if (staysInUse && value.event->IsVoiceFree(from))
                InsertRestFor(transaction, value, from);
        }
        for (CTupletChunkData* tuplet : tuplets) {
            if (staysInUse)
                CopyTuplet(transaction, *tuplet);
            else
                tuplet->ChangeVoice(transaction, to);
        }

        // No later edit may sort the voices anew, because the times hang on them.
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices())
                chunk->ChangePermanentVoice(transaction, chunk->GetVoice());
        }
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
            return {chunk.GetVerticalEvent(), Span::Of(chunk), chunk.GetDurationCode(), chunk.GetDots()};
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

    bool ChangesPlaces(const CDurationChunk& chunk) const
    {
        return std::any_of(leaving.begin(), leaving.end(), [&](const CDurationChunk* own) {
            return own->GetVerticalEvent() == chunk.GetVerticalEvent() && Span::Of(*own).Equals(Span::Of(chunk));
        });
    }

    bool IsFilled(const Span& gap) const
    {
        int32_t reached = gap.start;
        for (const Span& span : taken) {
            if (span.start <= reached + Rounding)
                reached = std::max(reached, span.end);
        }
        return reached + Rounding >= gap.end;
    }

    /// Rests that have made way for it stay visible.
    void InsertRestFor(CEditTransaction& transaction, const Value& value, int voice) const
    {
        CRestChunk& rest = *InsertRest(transaction, *value.event, voice, value.durationCode);
        if (value.dots != 0)
            rest.SetParamWithUndo(transaction, CDurationChunk::Dots, value.dots);
        if (std::none_of(shownRests.begin(), shownRests.end(),
                         [&](const Span& shown) { return shown.Overlaps(value.span); }))
            rest.HideWithUndo(transaction, true);
    }

    void MoveHead(CEditTransaction& transaction, CNoteChunk& head) const
    {
        CStemChunk& chord = *head.GetStem();
        CStemChunk& target = *GetOrInsertStem(transaction, *chord.GetVerticalEvent(), to, chord.GetDurationCode());
        if (target.GetFirstNote() == nullptr && chord.GetDots() > 0)
            target.ChangeDots(transaction, chord.GetDots(), false);
        head.ChangeStemWithUndo(transaction, target);
        if (chord.GetFirstNote() == nullptr)
            chord.DeleteWithUndo(transaction);
    }

    /// Those of the old voice that the new one lacks for what comes there.
    std::vector<CTupletChunkData*> CollectTuplets() const
    {
        std::vector<CTupletChunkData*> tuplets;
        std::vector<const CTupletChunkData*> present;
        for (const CLongChunk* piece : measure.GetPieces()) {
            auto* tuplet = dynamic_cast<CTupletChunkData*>(&piece->GetData());
            if (tuplet != nullptr && tuplet->GetVoice() == from && piece->IsFirstPiece())
                tuplets.push_back(tuplet);
            else if (tuplet != nullptr && tuplet->GetVoice() == to)
                present.push_back(tuplet);
        }
        const auto isCovered = [&](const CTupletChunkData* tuplet) {
            return std::any_of(present.begin(), present.end(), [&](const CTupletChunkData* other) {
                return other->GetStartMarker()->GetPosition() < tuplet->GetEndMarker()->GetPosition() &&
                       tuplet->GetStartMarker()->GetPosition() < other->GetEndMarker()->GetPosition();
            });
        };
        const auto isNeeded = [&](const CTupletChunkData* tuplet) {
            const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
            return std::any_of(members.begin(), members.end(), [&](const CDurationChunk* one) {
                return Contains(leaving, one) || Contains(mirrored, one);
            });
        };
        tuplets.erase(std::remove_if(tuplets.begin(), tuplets.end(),
                                     [&](const auto* tuplet) { return isCovered(tuplet) || !isNeeded(tuplet); }),
                      tuplets.end());
        return tuplets;
    }

    /// The number stays visible where the notes are.
    void CopyTuplet(CEditTransaction& transaction, CTupletChunkData& tuplet) const
    {
        CTupletChunkData& copy = tuplet.CopyToVoice(transaction, to);
        const std::vector<CDurationChunk*>& left = tuplet.GetCovered();
        const bool hasNotes = std::any_of(left.begin(), left.end(), [](const auto* one) { return one->HoldsNotes(); });
        (hasNotes ? copy : tuplet).HideWithUndo(transaction, true);
    }

    CMeasure& measure;
    const std::vector<CDurationChunk*> leaving;
    const int from;
    const int to;
    bool isPossible = true;
    bool staysInUse = false;               ///< One of the two voices has more than what leaves.
    std::vector<Span> taken;               ///< Of the new voice, when all is done.
    std::vector<CDurationChunk*> going;    ///< Rests of the new voice that are in the way.
    std::vector<Span> shownRests;          ///< Those of them that can be seen.
    std::vector<CDurationChunk*> mirrored; ///< Of the old voice, for which rests lead up to what comes.
};

} // namespace

bool MoveToVoiceWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, int voice)
{
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount || voice == chunk.GetVoice())
        return false;
    const EditLevel level(transaction, undo::ChangeVoice);
    if (chunk.GetGraceKind() != CVerticalEventChunk::NoGrace || chunk.GetMeasure()->GetStaff().IsTablature()) {
        chunk.ChangeVoice(transaction, voice);
        chunk.GetMeasure()->UpdateVoices(transaction);
        return true;
    }

    std::map<int, std::vector<CDurationChunk*>> leaving; // by their bars
    for (CDurationChunk* one : CollectJoined(chunk))
        leaving[one->GetMeasure()->GetIndex()].push_back(one);
    std::vector<VoiceChange> changes;
    for (const auto& [bar, chunks] : leaving)
        changes.emplace_back(*chunks.front()->GetMeasure(), chunks, chunk.GetVoice(), voice);
    if (!std::all_of(changes.begin(), changes.end(), [](const VoiceChange& change) { return change.IsPossible(); }))
        return false;
    for (const VoiceChange& change : changes)
        change.Run(transaction);
    return true;
}

bool MoveToVoiceWithUndo(CEditTransaction& transaction, CNoteChunk& note, int voice)
{
    CStemChunk& chord = *note.GetStem();
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount || voice == chord.GetVoice())
        return false;
    const CDurationChunk* there = chord.GetVerticalEvent()->GetVoiceChunk(voice);
    const bool isAlone = chord.GetFirstNote() == chord.GetLastNote();
    if (note.IsGrace() || (isAlone && (there == nullptr || !there->HoldsNotes())))
        return MoveToVoiceWithUndo(transaction, chord, voice);

    const VoiceChange change(*chord.GetMeasure(), {&chord}, chord.GetVoice(), voice);
    if (!change.IsPossible())
        return false;
    const EditLevel level(transaction, undo::ChangeVoice);
    change.Run(transaction, &note);
    return true;
}

} // namespace vx
