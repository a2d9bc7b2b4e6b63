/*
 * Turns a recognised stem into the rectangles of ink it accounts for. The stroke and its heads are
 * the common base, to which one list adds flag and accidentals, while the other keeps just what
 * sticks out of the staff. The page eraser takes the first list for each stem, then tremolo
 * strokes, dots and marks.
 */
#include "Recognition/notes/StemErasing.h"

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

namespace {

/// A little higher than the head, but not across a staff line.
CRect AroundHead(CRect head, const StaveParams& staff)
{
    const int reach = staff.Space() / 4;
    const StaffSegment lines = staff.LinesAt(head.Center().x);
    head.Grow(0, head.Height() / 4);
    for (int i = 0; i < lines.lineCount; ++i) {
        const int y = lines.lineY[i];
        // With a space of 20, a head at 100 to 120 between two lines grows to 95 to 125, and both
        // edges come back to the lines. A line through its middle is out of reach and moves
        // neither.
        if (y > head.top && y <= head.top + reach)
            head.top = y;
        if (y < head.bottom && y >= head.bottom - reach)
            head.bottom = y;
    }
    return head;
}

std::vector<CRect> StemAndHeads(const CLocStem& stem, const StaveParams& staff)
{
    std::vector<CRect> rects;
    if (!stem.stemless)
        rects.emplace_back(stem.stemRect).Grow(std::max(2, stem.stemRect.Width()), staff.Space() / 4);
    for (const CLocNote& note : stem.notes)
        rects.push_back(AroundHead(note.headRect, staff));
    return rects;
}

} // namespace

std::vector<CRect> RectsToErase(const CLocStem& stem, const StaveParams& staff)
{
    std::vector<CRect> rects = StemAndHeads(stem, staff);
    if (stem.flags > 0)
        rects.push_back(stem.flagRect);
    for (const CLocNote& note : stem.notes)
        if (note.HasAccidental())
            rects.push_back(note.accRect);
    return rects;
}

std::vector<CRect> RectsOutsideStaff(const CLocStem& stem, const StaveParams& staff)
{
    std::vector<CRect> parts;
    for (const CRect& rect : StemAndHeads(stem, staff)) {
        const StaffSegment lines = staff.LinesAt(rect.Center().x);
        // In a staff from 100 to 180, a rect from 90 to 120 gives 90 to 100 and an upside-down 180
        // to 120, so the result of ClipRect decides what is kept.
        for (CRect part : {CRect(rect.left, rect.top, rect.right, std::min(rect.bottom, lines.Top())),
                           CRect(rect.left, std::max(rect.top, lines.Bottom()), rect.right, rect.bottom)})
            if (staff.image->ClipRect(part))
                parts.push_back(part);
    }
    return parts;
}

void EraseNotesWithMarks(const StaffLocData& staff, CPageEraser& page)
{
    const int s = staff.context.Space();
    for (const CLocStem& stem : staff.stems) {
        for (const CRect& rect : RectsToErase(stem, staff.context))
            page.EraseRect(rect);
        if (stem.tremoloStrokes > 0) {
            // Without a stem, the strokes are sought around the whole chord, two spaces further up
            // and down.
            CRect strokes = stem.stemless ? stem.boundRect : stem.stemRect;
            strokes.Grow(s, stem.stemless ? 2 * s : 0);
            page.EraseRect(strokes);
        }
        if (stem.dots > 0)
            for (const CLocNote& note : stem.notes)
                page.EraseRect(note.dotsRect);
        // Bit n of the marks goes with markRects[n], so marks of 5 erase rects 0 and 2.
        for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
            if (stem.marks >> mark & 1)
                page.EraseRect(stem.markRects[mark]);
    }
}

} // namespace vx
