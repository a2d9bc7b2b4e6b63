#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// The room that signs take in print, in staff spaces. A bar that is wider had music, which was not read.
constexpr double ClefRoom = 3.5, AccidentalRoom = 1.2, TimeRoom = 3, SpareRoom = 2.5;
constexpr double RoomBehindLastKey = 1; // more, where a line ends with a new key: old print leaves some behind it

/// What the visible measures of a bar hold.
struct Contents
{
    explicit Contents(const CSystem& bar) : hasMusic(bar.GetMultiRestCount() > 1), hasTime(bar.BeginsTimeSignature())
    {
        for (const auto& measure : bar.GetMeasures()) {
            if (!measure->IsVisible())
                continue;
            space = std::max(space, measure->GetParam(CMeasure::LineSpacing));
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                (event->GetPosition() == 0 ? hasStrayNote : hasMusic) = true;
            hasClef |= measure->FindChunkByTag(tags::Clef) != nullptr;
            opensLine |= measure->FindClefAtStart() != nullptr;
            if (!measure->BeginsKeySignature())
                continue;
            const CKeySignatureChunk& key = *measure->GetKeySignature();
            hasKey = true;
            changesKey |= key.GetKeyValue() != (key.GetPrevious() == nullptr ? 0 : key.GetPrevious()->GetKeyValue());
            accidentals = std::max(accidentals, key.GetCount() + key.GetNaturalCount());
        }
    }

    /// With the signatures of the next bar, which a line announces at its end behind those that were read there.
    Contents Announcing(const Contents& next) const
    {
        Contents both = *this;
        both.hasTime |= next.hasTime;
        both.accidentals = std::max(accidentals, next.accidentals);
        return both;
    }

    bool CouldFill(const CSystem& bar, bool withClef, double moreRoom = 0) const
    {
        const double room = withClef * ClefRoom + accidentals * AccidentalRoom + hasTime * TimeRoom + SpareRoom;
        return bar.GetNominalWidth() <= (room + moreRoom) * space;
    }

    bool hasMusic, hasTime;
    bool hasStrayNote = false; ///< not behind the signatures, like that of a metronome mark
    bool hasClef = false, opensLine = false, hasKey = false, changesKey = false;
    int accidentals = 0;
    int32_t space = 1;
};

CBarlineChunk::Kind WithStartRepeat(CBarlineChunk::Kind kind)
{
    switch (kind) {
    case CBarlineChunk::Double:
        return CBarlineChunk::DoubleStartRepeat;
    case CBarlineChunk::Final:
        return CBarlineChunk::FinalStartRepeat;
    case CBarlineChunk::EndRepeat:
    case CBarlineChunk::EndAndStartRepeat:
        return CBarlineChunk::EndAndStartRepeat;
    default:
        return CBarlineChunk::StartRepeat;
    }
}

/// The two barlines of the bar become one, with all that either had.
void UniteBarlines(const CSystem& bar, CBarlineChunk& kept, CBarlineChunk& going)
{
    const CBarlineChunk::Kind first = bar.GetStartBarline()->GetKind();
    const CBarlineChunk::Kind kind = bar.GetEndBarline()->OpensRepeat() ? WithStartRepeat(first) : first;
    kept.MergeFrom(going);
    kept.SetParam(CBarlineChunk::KindParam, kind);
}

/// Signs hold from the bar's first note on, even if they stand behind its barline.
void MoveLastClefToStart(CEditTransaction& transaction, CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures())
        if (CMeasureChunk* clef = measure->FindLastChunkByTag(tags::Clef))
            clef->MoveToMeasure(transaction, *measure, 0);
}

bool StandsInSameLine(const CSystem& bar, const CSystem& next)
{
    const CMeasure *own = bar.GetFirstVisibleMeasure(), *other = next.GetFirstVisibleMeasure();
    if (own == nullptr || other == nullptr)
        return false;
    const RecogRect here = own->GetRecogRect(), there = other->GetRecogRect();
    return here.page == there.page && here.rect.left < there.rect.left && there.rect.top < here.rect.bottom;
}

void JoinWithNext(CEditTransaction& transaction, CSystem& bar)
{
    MoveLastClefToStart(transaction, bar);
    for (const auto& measure : bar.GetMeasures())
        measure->DeleteChunksByTag(transaction, tags::VerticalEvent);
    bar.GetNextSystem()->HandOverSignatures(transaction, bar);
    UniteBarlines(bar, *bar.GetStartBarline(), *bar.GetEndBarline());
    bar.GetEndBarline()->RemoveAndMergeBars(transaction, true);
}

/// Nothing follows that its signs could hold for.
void JoinLastWithPrevious(CEditTransaction& transaction, CSystem& bar)
{
    if (bar.BeginsTimeSignature())
        std::shared_ptr(bar.GetTimeSignature())->DeleteWithUndo(transaction);
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->BeginsKeySignature())
            std::shared_ptr(measure->GetKeySignature())->DeleteWithUndo(transaction);
        measure->DeleteChunksByTag(transaction, tags::Clef);
    }
    UniteBarlines(bar, *bar.GetEndBarline(), *bar.GetStartBarline());
    bar.GetStartBarline()->RemoveAndMergeBars(transaction, true);
}

/// The signs at the end of a line hold from the next bar on, whose key they announce.
void JoinWithPrevious(CEditTransaction& transaction, CSystem& bar)
{
    MoveLastClefToStart(transaction, bar);
    bar.HandOverSignatures(transaction, *bar.GetNextSystem());
    for (const auto& measure : bar.GetNextSystem()->GetMeasures())
        if (measure->BeginsKeySignature()) {
            CKeySignatureChunk& key = *measure->GetKeySignature();
            key.ChangeWithUndo(transaction, key.GetCount(), key.GetKind(), true);
        }
    for (const auto& measure : bar.GetMeasures())
        for (const RecordTag tag : {tags::Clef, tags::VerticalEvent})
            measure->DeleteChunksByTag(transaction, tag);
    UniteBarlines(bar, *bar.GetEndBarline(), *bar.GetStartBarline());
    bar.GetStartBarline()->RemoveAndMergeBars(transaction, true);
}

void JoinPartsOfBar(CEditTransaction& transaction, CSystem& first, CSystem& second)
{
    const int32_t width = first.GetNominalWidth() + second.GetNominalWidth();
    first.JoinWithUndo(transaction, second, false);
    first.ResizeWithUndo(transaction, width);
    second.DeleteWithStartBarline(transaction);
}

} // namespace

void MergeSignatureOnlyBars(CEditTransaction& transaction, CSystemManager& manager)
{
    for (int index = 0; index + 1 < manager.GetSystemCount(); ++index) {
        CSystem& bar = *manager.GetSystem(index);
        const CSystem* previous = bar.GetPrevSystem();
        const Contents own(bar);
        const bool hasMusic = own.hasMusic || (own.hasStrayNote && !own.CouldFill(bar, own.hasClef));
        if (hasMusic || bar.AnyMeasureRepeatsLast() || (previous != nullptr && previous->AnyMeasureRepeatsLast()))
            continue;

        if (own.opensLine || previous == nullptr) {
            if (bar.GetEndBarline()->GetKind() == CBarlineChunk::StartRepeat || own.CouldFill(bar, true))
                JoinWithNext(transaction, bar);
            continue;
        }
        // What announces a change may not have been read, or is not written into the score.
        const Contents next(*bar.GetNextSystem());
        const bool announces = next.changesKey || next.hasTime;
        const Contents signs = announces ? own.Announcing(next) : own;
        const bool endsLine = !StandsInSameLine(bar, *bar.GetNextSystem());
        if ((announces || own.hasKey || own.hasTime || own.hasClef) &&
            signs.CouldFill(bar, own.hasClef, endsLine && own.changesKey ? RoomBehindLastKey : 0)) {
            // Within a line the next bar begins at the first barline, and so has room for the signs beside its notes.
            if (!endsLine)
                JoinWithNext(transaction, bar);
            else
                JoinWithPrevious(transaction, bar);
            --index;
        }
    }

    // The last line may announce what follows on a page that is not there. Its metre is not written into the score, and
    // without a new key nothing is left to show. A key needs its bar, which stays open as it is printed.
    if (manager.GetSystemCount() < 2)
        return;
    CSystem& last = *manager.GetSystem(manager.GetSystemCount() - 1);
    Contents signs(last);
    const bool isEmpty = !signs.hasMusic && !signs.hasStrayNote && !signs.opensLine && !last.AnyMeasureRepeatsLast();
    const bool announces = signs.hasKey || signs.hasTime;
    signs.hasTime = true;
    if (!isEmpty || !announces || !signs.CouldFill(last, signs.hasClef))
        return;
    if (signs.changesKey)
        last.GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::None);
    else
        JoinLastWithPrevious(transaction, last);
}

void SettleDottedBarlines(CEditTransaction& transaction, CSystemManager& manager)
{
    for (int index = 0; index + 1 < manager.GetSystemCount(); ++index) {
        CSystem &bar = *manager.GetSystem(index), &next = *bar.GetNextSystem();
        if (bar.GetEndBarline()->GetKind() != CBarlineChunk::None)
            continue;
        const CTimeSignatureChunk* metre = bar.GetTimeSignature().get();
        const auto beginsKey = [](const auto& measure) { return measure->BeginsKeySignature(); };
        const bool makeUpOne = metre != nullptr && next.GetTimeSignature().get() == metre &&
                               bar.GetContentLength() + next.GetContentLength() <= metre->GetMeasureLength();
        if (makeUpOne && std::none_of(next.GetMeasures().begin(), next.GetMeasures().end(), beginsKey)) {
            const CBarlineChunk::Kind end = next.GetEndBarline()->GetKind();
            JoinPartsOfBar(transaction, bar, next);
            bar.GetEndBarline()->SetParam(CBarlineChunk::KindParam, end);
            manager.UpdateTiming();
            --index; // It may have more parts.
        }
        else {
            bar.GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Single);
        }
    }
}

} // namespace vx
