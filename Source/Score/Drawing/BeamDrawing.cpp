// The hit item, the handles and the looks of a beam's pieces.

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VoicePlacement.h"
#include "Score/Chunks/Spanners/BeamChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TablatureRhythm.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"

namespace vx {

namespace {

// AddDisplayItems stores these in the handles, and DragTo reads them back from handle.kind.
enum BeamHandle : int32_t
{
    StartHandle,
    EndHandle
};

// Beams on tablature keep a fixed distance from the outer lines, on the side of the stems, and
// take no pitches.
int32_t HeightBesideTablature(const CMeasure& measure, bool below)
{
    const Extent lines = ExtentOfLines(measure);
    return below ? lines.bottom - BeamOfTablature : lines.top + BeamOfTablature;
}

} // namespace

void CBeamChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    AddBand(items, x, unit, flags, HeightAt(12), HeightAt(14));
}

void CBeamChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    const CBeamChunkData& beam = GetBeam();
    // On tablature the height follows from the staff, so there is no end to drag.
    if (beam.IsOnTablature())
        return;
    // A beam may be cut into pieces; only the outer ones hold its ends, and a lone piece gets both
    // handles.
    if (IsFirstPiece())
        handles.Add(item.left, beam.GetStartPitch(), PaintItem::Vertically, *this, StartHandle);
    if (IsLastPiece())
        handles.Add(item.right, beam.GetEndPitch(), PaintItem::Vertically, *this, EndHandle);
}

// Only the height counts. The other end stays, so dragging one changes the slant that Draw takes
// from the two pitches.
void CBeamChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    if (handle.kind == StartHandle)
        GetBeam().SetStartPitchWithUndo(transaction, height);
    else
        GetBeam().SetEndPitchWithUndo(transaction, height);
}

/// A head that two voices share is hidden in one of them, and so is its stem. But a beam never ends in mid-air.
void CBeamChunk::DrawSharedStems(ScoreDrawContext& context, int32_t barX) const
{
    // Stems in other bars are left to the beam's pieces there. Those painted here count as
    // quarters, since the beam takes the place of flags.
    for (const CDurationChunk* chunk : GetBeam().GetStems()) {
        const auto* stem = dynamic_cast<const CStemChunk*>(chunk);
        if (stem != nullptr && stem->GetMeasure() == GetMeasure() && FindPrintedTwin(*stem) != nullptr)
            DrawStem(context, barX + stem->GetX(), duration::Quarter, stem->GetBottomNotePosition(),
                     stem->GetTopNotePosition(), stem->GetStemLength(), stem->GetGraceKind(), 0);
    }
}

void CBeamChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const CBeamChunkData& beam = GetBeam();
    const CMeasure& measure = *GetMeasure();
    const bool onTablature = beam.IsOnTablature();
    if (onTablature && !ShowsTablatureRhythm(context, drawFlags))
        return;

    DrawnBeam line;
    line.left = item.left - GetExtent().lengthBefore;
    line.width = beam.GetTotalLength();
    line.belowNotes = beam.IsStemDown();
    line.height = onTablature ? HeightBesideTablature(measure, line.belowNotes) : beam.GetStartPitch();
    line.rise = onTablature ? 0 : beam.GetEndPitch() - beam.GetStartPitch();

    const bool small = onTablature || beam.IsGrace();
    const int32_t hookLength = HeadWidth(item.GetStaffSpace(), small);
    // The x of the bar itself: segments count from it, so it is taken off before GetSegments and
    // added to what comes back. 0 means that the bar opens the line.
    const int32_t barX = item.left - GetExtent().startX;
    const int32_t leftEdge = barX == 0 ? measure.GetContentLeft() : 0; // behind the signatures that open the line

    const ChunkColour colour(context, drawFlags, GetVoice());
    // Only the clipping and the number of beams change between segments; the line stays that of
    // the whole beam, so height and slant run on across the cuts.
    for (const Segment& segment : GetSegments(leftEdge, item.right - barX, hookLength)) {
        line.clipLeft = barX + segment.from;
        line.clipRight = barX + segment.to;
        DrawBeams(context, segment.levels, line, small);
    }
    DrawSharedStems(context, barX);
}

} // namespace vx
