// Undoable edits of tuplets.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/SignTable.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkedSpannerOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

/// Returns the chunk that reaches furthest down, or up; the first of several.
const CDurationChunk& Outermost(const std::vector<CDurationChunk*>& chunks, bool below)
{
    // The result is dereferenced unchecked, so the list must not be empty. For the upper side the
    // comparison is turned round, which makes the greatest top the minimum.
    return **std::min_element(chunks.begin(), chunks.end(), [&](const CDurationChunk* a, const CDurationChunk* b) {
        return below ? a->GetBottom() < b->GetBottom() : a->GetTop() > b->GetTop();
    });
}

/// Moves the ends of a tuplet that covers something to where its beams begin and end.
class BeamFitter
{
public:
    BeamFitter(CEditTransaction& transaction, CTupletChunkData& tuplet) : transaction(transaction), tuplet(tuplet) {}

    void Run()
    {
        // Three chunks under a 3 are a complete group already, even if their beam goes on.
        const bool isPlainTriplet = Covered().size() == 3 && tuplet.GetText() == "3";
        if (!isPlainTriplet)
            WidenToItsBeam();
        // The start is fitted after the end and sees the group as that has left it, which matters
        // for the tests of how many chunks are covered.
        FitEnd(Last);
        FitEnd(First);
    }

private:
    enum End : bool
    {
        First,
        Last
    };

    const std::vector<CDurationChunk*>& Covered() const { return tuplet.GetCovered(); }
    static CDurationChunk& At(const std::vector<CDurationChunk*>& chunks, End end, size_t inwards = 0)
    {
        // Counts from the chosen end: of four chunks, Last with 1 inwards gives index 2. There
        // must be more chunks than steps inwards.
        return *chunks[end == First ? inwards : chunks.size() - 1 - inwards];
    }

    void MoveEndTo(End end, const CDurationChunk& chunk)
    {
        CLongChunkEnd& marker = *(end == First ? tuplet.GetStartMarker() : tuplet.GetEndMarker());
        // The marker goes one unit outside the chunk, so that this is still covered: for one at
        // 300, a start at 299 or an end at 301.
        marker.MoveToMeasure(transaction, *chunk.GetMeasure(), chunk.GetPosition() + (end == First ? -1 : 1));
        // The covered chunks are read again after each move and would be out of date without this.
        tuplet.RebuildPieces();
    }

    /// A tuplet that misses no more than one stem at each end of a beam means the whole beam.
    void WidenToItsBeam()
    {
        const CBeamChunkData* beam = At(Covered(), First).GetBeam();
        // Both ends must lie under the same beam, otherwise there is no single one to widen to.
        if (beam == nullptr || beam != At(Covered(), Last).GetBeam() || !beam->IsValid())
            return;
        const auto nearlyReaches = [&](End end) {
            const CDurationChunk* own = &At(Covered(), end);
            // Under a beam of six stems, a tuplet over the second to the fifth is widened to all
            // six. One over the third to the sixth misses two at its start and stays.
            return own == &At(beam->GetStems(), end) || own == &At(beam->GetStems(), end, 1);
        };
        if (nearlyReaches(First) && nearlyReaches(Last)) {
            MoveEndTo(First, At(beam->GetStems(), First));
            MoveEndTo(Last, At(beam->GetStems(), Last));
        }
    }

    /// An end that holds just one stem of a beam outside takes a beam of two whole, and lets go of a longer one.
    void FitEnd(End end)
    {
        if (Covered().size() < 2)
            return;
        const End other = end == First ? Last : First;
        const CDurationChunk& outermost = At(Covered(), end);
        const CBeamChunkData* beam = outermost.GetBeam();
        // For the last end this asks whether its chunk is the first stem of a beam that the start
        // does not share. Such a beam runs on outside the tuplet.
        if (beam == nullptr || beam == At(Covered(), other).GetBeam() || &outermost != &At(beam->GetStems(), other))
            return;
        // A longer beam loses its one stem to the outside. For a beam of two, the end moves out to
        // the second stem only while the tuplet covers two chunks; a larger group stays as it is.
        if (beam->GetStems().size() != 2)
            MoveEndTo(end, At(Covered(), end, 1));
        else if (Covered().size() < 3)
            MoveEndTo(end, At(beam->GetStems(), end));
    }

    CEditTransaction& transaction;
    CTupletChunkData& tuplet;
};

} // namespace

CTupletChunkData& CreateTuplet(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end)
{
    // The cast relies on the tag to make the new spanner a tuplet.
    return static_cast<CTupletChunkData&>(*CLongChunkData::CreateWithUndo(transaction, tags::Tuplet, 0, start, end));
}

bool CTupletChunkData::ChangeTupletData(CEditTransaction& transaction, int actual, int normal, const CString& newText)
{
    // Numbers that IsRatio refuses return false before any operation runs.
    return IsRatio(actual, normal) && transaction.Run<COpTupletSetData>(*this, std::tuple(actual, normal, newText));
}

bool CTupletChunkData::SetTupletRatioWithText(CEditTransaction& transaction, int actual, int normal)
{
    return ChangeTupletData(transaction, actual, normal, DefaultTupletText(actual, normal));
}

void CTupletChunkData::SetTupletParamWithUndo(CEditTransaction& transaction, Param end, int32_t height)
{
    transaction.Run<COpTupletParam>(*this, end, height);
}

void CTupletChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CLongChunkData::CopyAttributesWithUndo(transaction, source);
    const auto& model = static_cast<const CTupletChunkData&>(source);
    // Ratio and text are taken over together or, if the ratio is refused, not at all. The heights
    // follow in either case.
    ChangeTupletData(transaction, model.actualCount, model.normalCount, model.text);
    for (const Param end : {StartHeight, EndHeight})
        SetTupletParamWithUndo(transaction, end, model.heights[end]);
}

CTupletChunkData& CTupletChunkData::CopyToVoice(CEditTransaction& transaction, int newVoice) const
{
    const CLongChunkEnd& start = *GetStartMarker();
    const CLongChunkEnd& end = *GetEndMarker();
    CTupletChunkData& copy =
        CreateTuplet(transaction, {start.GetMeasure(), start.GetPosition()}, {end.GetMeasure(), end.GetPosition()});
    copy.CopyAttributesWithUndo(transaction, *this);
    // The voice comes last, so that nothing copied from this tuplet can replace it.
    copy.ChangeVoice(transaction, newVoice);
    return copy;
}

// Levels the bracket: both ends get the same height, beyond all that it covers on the given side,
// or on its present side if none is given. A tuplet that covers nothing keeps its heights.
void CTupletChunkData::PlaceBracket(CEditTransaction& transaction, std::optional<bool> onSide)
{
    RebuildPieces();
    if (GetCovered().empty())
        return;
    const CScoreDocument& document = GetStaff()->GetPart().GetScore()->GetDocument();
    const bool hasLine = document.GetPageInt(setting::TupletBracket) != setting::NoBracket;
    const bool below = onSide.value_or(IsBelow());
    // Beginning with the staff lines keeps the bracket outside the staff when the notes lie within
    // it.
    Extent taken = ExtentOfLines(*GetCovered().front()->GetMeasure());
    for (const CDurationChunk* chunk : GetCovered())
        taken.Unite(ExtentOf(*chunk));
    // Heights grow upwards. With chunks and lines from -40 to 60 and a gap of 10, the bracket goes
    // to -50 below or to 70 above.
    const int32_t height = taken.On(below) + (below ? -1 : 1) * GapOfTuplet(hasLine);
    for (const Param end : {StartHeight, EndHeight})
        SetTupletParamWithUndo(transaction, end, height);
}

// The order matters: the voice is settled first, the covered chunks are then found anew for it,
// the ends are fitted to the beams of these, and the bracket is placed last, over the final group.
void CTupletChunkData::FitToBeams(CEditTransaction& transaction)
{
    RebuildPieces();
    if (GetCovered().empty())
        return;
    ChangeVoice(transaction, Outermost(GetCovered(), IsBelow()).GetVoice());
    RebuildPieces();
    BeamFitter(transaction, *this).Run();
    PlaceBracket(transaction);
}

void CStaff::RefreshTrillsAndTuplets(CEditTransaction& transaction)
{
    // The tag decides which cast is valid; spanners of other kinds are passed over.
    for (const auto& spanner : spanners) {
        if (spanner->tag == tags::Trill)
            static_cast<CTrillChunkData&>(*spanner).SnapToNote(transaction);
        else if (spanner->tag == tags::Tuplet)
            static_cast<CTupletChunkData&>(*spanner).FitToBeams(transaction);
    }
}

} // namespace vx
