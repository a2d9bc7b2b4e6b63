// What has been located at a place of the page already.

#include "Recognition/localisation/LocMgrSet.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Score/Chords/GuchLibrary.h"

namespace vx {

// A glyph counts as explained once a single known symbol covers a tenth of it. The managers are
// asked first, then the arcs by their apex, then the stems of each staff with what hangs on them.
// The share is taken of the glyph and not of the known symbol: of a glyph of 600 pixels, 60 are
// enough. Parts that lie under different symbols are not added up.
bool CLocMgrSet::IsExplained(const CRect& glyph) const
{
    constexpr int LeastPart = 100; // per mille
    const XYWHRect box = RectToXYWH(glyph);
    const auto covers = [&](const CRect& rect) {
        return PerMille(RectIntersectionArea(rect, glyph), box.Area()) >= LeastPart;
    };
    const auto isOfStem = [&](const CLocStem& stem) {
        // The bits of marks say which entries of markRects hold something, so a rectangle is
        // looked at when its bit is set.
        for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
            if (stem.marks >> mark & 1 && covers(stem.markRects[mark]))
                return true;
        return covers(stem.flagRect) || (stem.tremoloStrokes > 0 && covers(stem.tremoloRect)) ||
               std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   return covers(note.headRect) || covers(note.accRect) || covers(note.dotsRect);
               });
    };
    return std::any_of(managers.begin(), managers.end(),
                       [&](const CLocMgr* kind) { return kind->IsCovered(box, LeastPart); }) ||
           std::any_of(longSymbols.Arcs().begin(), longSymbols.Arcs().end(),
                       [&](const CArcheInfo& arc) { return covers(arc.apexRect); }) ||
           std::any_of(staffData.begin(), staffData.end(), [&](const auto& staff) {
               return std::any_of(staff->stems.begin(), staff->stems.end(), isOfStem);
           });
}

bool CLocMgrSet::GuitarSymbolAt(CRect& rect) const
{
    for (int i = 0; i < guitarBoxes.GetCount(); ++i) {
        // The margin serves the comparison alone. A box with its top at 120 and a height of 60 is
        // met from 110 on, but the caller gets back the box as it was stored.
        CRect withMarks = guitarBoxes.GetAt(i).rect; // those of open and muted strings stand above the box
        withMarks.top -= withMarks.Height() / 6;
        if (RectsMeet(withMarks, rect)) {
            rect = guitarBoxes.GetAt(i).rect;
            return true;
        }
    }
    return false;
}

bool CLocMgrSet::FindGuitarChordAt(const CRect& word, const CString& text, CScoreBuilder& builder)
{
    constexpr double HighestBottom = 0.6, HighestTop = 1.3; // of the word, in heights of the diagram above it
    for (int i = 0; i < guitarChords.GetCount(); ++i) {
        CLocMgrGuitarChord::Record& chord = guitarChords.ChordAt(i);
        const CRect& grid = chord.rect;
        // With a grid from 100 to 150, the word has to end below 70 and begin between 35 and 150,
        // both exclusive, and it must share some columns with the grid.
        if (word.top >= grid.bottom || word.bottom <= grid.top - HighestBottom * grid.Height() ||
            word.top <= grid.top - HighestTop * grid.Height() || word.left >= grid.right || word.right <= grid.left)
            continue;
        // A shape that the library does not know keeps the name that is printed above it.
        CGuitarChunkData named = chord.diagram;
        builder.NoteKindOfChord(text);
        if (FindLibraryChordByName(chord.diagram, builder.GuitarChordLibrary().GetChords(), text.ToStdString()))
            return true;
        // The suffix is interpreted into a copy, so a name that cannot be read leaves the diagram
        // as it was. Either way the word belongs to this diagram, and the search ends with true.
        if (word.bottom <= grid.top && InterpretChordSuffix(text, named))
            chord.diagram = named;
        return true;
    }
    return false;
}

void CLocMgrSet::AddGuitarSymbol(int staff, const CRect& rect)
{
    constexpr int Tolerance = 4, Margin = 3; // pixels
    // Known boxes were stored with the margin on their right and bottom. The same rectangle found
    // again therefore differs by 3 there, which has to stay within the tolerance.
    for (int i = 0; i < guitarBoxes.GetCount(); ++i)
        if (const CRect& known = guitarBoxes.GetAt(i).rect;
            std::max({std::abs(known.left - rect.left), std::abs(known.top - rect.top),
                      std::abs(known.right - rect.right), std::abs(known.bottom - rect.bottom)}) <= Tolerance)
            return;
    guitarBoxes.AddRect(staff, {rect.left, rect.top, rect.right + Margin, rect.bottom + Margin});
}

bool CLocMgrSet::HasDynamicOrPedalAt(CRect& rect) const { return IsDynamicOrPedalText(rect, 0); }

bool CLocMgrSet::IsDynamicOrPedalText(CRect& rect, int letters) const
{
    const auto isThere = [&](const CSymbol* mark) {
        // The number of letters is a lower bound for the mark, and HasDynamicOrPedalAt passes 0 to
        // ask without one.
        return mark != &dynamics.fp && letters <= mark->Letters() && mark->HasIntersecting(rect);
    };
    return isThere(&pedalPed) || isThere(&pedalStar) || std::any_of(dynamics.all.begin(), dynamics.all.end(), isThere);
}

bool CLocMgrSet::IsClaimedByNoteOrRest(CPoint first, CPoint second) const
{
    // Both points go to the same staff in one call, so a hit of one point on one staff and of the
    // other on the next is not put together here.
    const auto claims = [&](const auto& staff) { return StaffMarksContainPoints(*staff, first, second); };
    return std::any_of(staffData.begin(), staffData.end(), claims) || rests.ContainsPoints(first, second);
}

} // namespace vx
