// The hit items of a measure, with the signatures at the two ends of a line.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/AnnouncedSignatures.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

// Signatures

/// An ossia that begins at the left edge of its bar shows clef and key there, as a line does, unless another one leads
/// up to it.
static bool OpensOssia(const CMeasure& measure)
{
    // For staves that aren't ossias the answer ends here, so in the methods below the place in the
    // line alone decides for them.
    if (!measure.GetStaff().IsOssia())
        return false;
    // A null bar counts as one without an ossia. In the first bar of a staff, only the start
    // marker decides.
    const auto anyOssia = [](const CMeasure* bar, auto condition) {
        return bar != nullptr &&
               std::any_of(bar->GetPieces().begin(), bar->GetPieces().end(), [&](const CLongChunk* piece) {
                   return piece->GetData().tag == tags::Ossia && condition(*piece);
               });
    };
    // The ossia has to start in this very bar and at position 0. One that goes on from an earlier
    // bar isn't at its first piece here, and opens nothing.
    return anyOssia(&measure,
                    [](const CLongChunk& piece) {
                        return piece.IsFirstPiece() && piece.GetData().GetStartMarker()->GetPosition() == 0;
                    }) &&
           !anyOssia(measure.GetPrevSystemMeasure(), [](const CLongChunk& piece) {
               // An ossia leads up to this bar if it has further pieces, or if its last one ends
               // at the right edge of the bar before.
               return !piece.IsLastPiece() ||
                      piece.GetData().GetEndMarker()->GetPosition() >= COssiaChunkData::RightEdge;
           });
}

// A clef that belongs to this bar is shown whatever the setting says. ShowClefs only decides about
// one that is carried over from an earlier bar.
bool CMeasure::ShowsClefAtLineStart() const
{
    return startClef != nullptr &&
           (startClef->GetMeasure() == this ||
            bar->GetPart().GetProperties().GetPageInt(setting::ShowClefs) != setting::ClefsInFirstLineOnly);
}

// A clef at the start of a bar only has to stand before the signatures where a key or time
// signature begins there. Elsewhere this gives null, and AddHandleRects leaves the clef at its own
// place among the other signs.
CClefChunk* CMeasure::FindClefBeforeSignatures() const
{
    return BeginsKeySignature() || bar->BeginsTimeSignature() ? FindClefAtStart() : nullptr;
}

// Returns the room for the clef before the signatures, zero where none is shown. It has to ask the
// same questions as AddSignatureItems and AddHandleRects, or the room and the clef wouldn't match.
// Within a line, three quarters of a unit are added: 12 for a unit of 16.
int32_t CMeasure::GetStartClefWidth(int32_t unit, bool atLineStart) const
{
    atLineStart |= OpensOssia(*this);
    const bool shown = atLineStart ? ShowsClefAtLineStart() : FindClefBeforeSignatures() != nullptr;
    return shown ? CClefChunk::GetWidth(unit, !atLineStart) + (atLineStart ? 0 : unit * 3 / 4) : 0;
}

// At the start of a line or an ossia any key in force needs room, within a line only one that
// begins in this bar. AddSignatureItems shows it on the same condition.
int32_t CMeasure::GetKeySignatureWidth(int32_t unit, bool atLineStart) const
{
    atLineStart |= OpensOssia(*this);
    const bool shown = keySignature != nullptr && (atLineStart || BeginsKeySignature());
    return shown ? keySignature->GetWidth(unit, atLineStart) : 0;
}

// Items

static void KeepInLine(const CMeasureChunk& mark, const StaffLine& line, int32_t barX)
{
    // Left, right and anchor move by the same amount, so the item keeps its width and its anchor
    // stays at the same spot in it. The right edge is taken from the start of the bar, as
    // FindExcess gets it. A sign without an item is left alone.
    HitItem* item = mark.FindHandleItem(&line);
    const int32_t excess = item == nullptr ? 0 : FindExcess(mark, item->right - barX);
    if (excess == 0)
        return;
    for (int32_t* x : {&item->left, &item->right, &item->anchor})
        *x -= excess;
}

void CMeasure::AddHandleRects(HitItemList& items, const LinePlace& place)
{
    drawnX = place.x;
    AddSignatureItems(items, place);

    const uint32_t flags = place.firstInLine || OpensOssia(*this) ? uint32_t{HitItem::InFirstMeasure} : 0;
    const CClefChunk* clefBefore = FindClefBeforeSignatures();
    for (const auto& chunk : chunks) {
        // A clef before signatures goes to the pad of the column instead of its own place, so its
        // linear x is taken off beforehand. With a pad of 8 and a linear x of 30, it is handed
        // place.x - 22.
        const int32_t x = chunk.get() == clefBefore ? place.x + place.column.pad - clefBefore->GetLinearX() : place.x;
        if (!items.Shows(*chunk))
            continue;
        chunk->AddHandleRects(items, x, place.unit, flags);
        // This has to follow AddHandleRects, as it shifts the item that was made there.
        KeepInLine(*chunk, items.GetStaffLine(), place.x);
    }
    for (CLongChunk* piece : GetPieces()) {
        if (items.Shows(*piece))
            piece->AddHandleRects(items, place.x, place.unit, flags);
    }

    if (place.lastInLine)
        AddCourtesyItems(items, place);
}

// The x of each sign comes from the column, not from the width of the sign before it: the clef at
// pad, the key at clefEnd, the metre at keyEnd. So a staff without a key still has its metre at
// keyEnd.
void CMeasure::AddSignatureItems(HitItemList& items, const LinePlace& place)
{
    const SystemColumn& column = place.column;
    const bool opensStaff = place.firstInLine || OpensOssia(*this);
    const uint32_t flags = opensStaff ? uint32_t{HitItem::AtLineStart} : 0;
    if (opensStaff && ShowsClefAtLineStart() && items.Shows(*startClef)) {
        // A clef of an earlier bar is marked as repeated, which tells its item from that of a clef
        // that belongs here.
        const bool standsHere = startClef->GetMeasure() == this;
        startClef->AddHandleRects(items, place.x + column.pad, place.unit,
                                  standsHere ? flags : flags | HitItem::RepeatedClef);
    }
    if (keySignature != nullptr && (opensStaff || BeginsKeySignature()) && items.Shows(*keySignature))
        keySignature->AddHandleRects(items, place.x + column.clefEnd, place.unit, flags, startClef);
    // Unlike clef and key, the metre isn't repeated at the start of a line: it needs a bar that
    // begins it.
    if (bar->BeginsTimeSignature() && items.Shows(*GetTimeSignature()))
        GetTimeSignature()->AddHandleRects(items, place.x + column.keyEnd, place.unit);
}

// These signs are measured back from the end of the line: with lineEnd at 1000 and courtesyTime at
// 40, the metre stands at 960. The clef also has its own linear x taken off. The key gets endClef,
// where the one at the start of a line gets startClef.
void CMeasure::AddCourtesyItems(HitItemList& items, const LinePlace& place)
{
    const int32_t lineEnd = place.x + GetSystemWidth();
    CClefChunk* clef = FindAnnouncedClef(*this);
    if (clef != nullptr && items.Shows(*clef))
        clef->AddHandleRects(items, lineEnd - place.column.contentEnd - clef->GetLinearX(), place.unit,
                             HitItem::RepeatedClef);
    CTimeSignatureChunk* metre = FindAnnouncedMetre(*bar);
    if (metre != nullptr && items.Shows(*metre))
        metre->AddHandleRects(items, lineEnd - place.column.courtesyTime, place.unit);
    CKeySignatureChunk* key = FindAnnouncedKey(*this);
    if (key != nullptr && items.Shows(*key))
        key->AddHandleRects(items, lineEnd - place.column.courtesyKeyEnd, place.unit, 0, endClef);
}

void CMeasure::AddVerticalEventHandles(HitItemList& lyricItems, const LinePlace& place)
{
    // The item is one unit of x wide and stands half a head to the right of the event: 9 for a
    // unit of 16. A head counts as 9/8 of a staff space in the layout, too.
    const int32_t halfHead = place.unit * 9 / 16;
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        const int32_t x = place.x + event->GetLinearX() + halfHead;
        lyricItems.Add(*event, x, HeightAt(-16), x + 1, HeightAt(-11), x, HitItem::Lyric);
    }
}

void CMeasure::AddBarlineItems(HitItemList& barlineItems, HitItemList& items, const LinePlace& place)
{
    // Each item reaches a whole unit to the right, but to the left only as far as the caller says.
    // From -1 to 9 it goes one step beyond five lines on either side.
    const auto add = [&](CBarlineChunk& barline, int32_t x, int32_t reachLeft, uint32_t flags) {
        barlineItems.Add(barline, x - reachLeft, HeightAt(-1), x + place.unit, HeightAt(9), x,
                         flags | HitItem::Barline);
    };

    // An invisible barline keeps its endings and jumps, which are played all the same.
    CBarlineChunk& start = *bar->GetStartBarline();
    if (place.firstInLine && (items.Shows(start) || bar->IsUnderEnding())) {
        add(start, place.x, place.unit / 4, HitItem::FirstBarline); // a click on the line itself may land left of it
        // The same barline gets a second item behind the signatures, since the repeat sign stands
        // there and not at the edge of the line.
        if (start.OpensRepeat())
            add(start, place.x + place.column.timeEnd, place.unit, HitItem::StartRepeat);
    }

    CBarlineChunk& end = *bar->GetEndBarline();
    // The barline stands before the courtesy signatures, so their width is taken off the end of
    // the bar.
    const int32_t endX = place.x + GetSystemWidth() - place.column.courtesyEnd;
    if (items.Shows(end) || end.GetStartingEndings() != 0 || end.ClosesEnding())
        add(end, endX, place.unit, place.lastInLine ? uint32_t{HitItem::LastBarline} : 0);
    // Jumps belong to the whole bar and not to one staff, so they are added once, with the top
    // staff.
    if (place.onTopStaff) {
        if (place.firstInLine)
            start.AddJumpDisplayItems(items, place.x, place.unit, true, false);
        end.AddJumpDisplayItems(items, endX, place.unit, false, place.lastInLine);
    }
}

} // namespace vx
