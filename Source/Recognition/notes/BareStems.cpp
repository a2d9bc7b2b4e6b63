// Stems that have got no head. In broken print a gap parts them from it, or it is too worn for the tests of shape.

#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteSlots.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/StemLocalisation.h"

namespace vx {

namespace {

// In spaces
constexpr int ShortestStem = 2;
// With a space of 12 pixels, the middle of a head may lie from 8 pixels inside the end of the stem
// to 21 pixels beyond it.
constexpr double InnermostHead = 2 / 3., OutermostHead = 7 / 4.; // from the end of the stem
constexpr float SureMargin = 0.9f;
constexpr int SameHeadOverlap = 250; // per mille

// Looks through all staves, because a stem between two of them may be listed with the other one.
// Heads given to bare stems earlier in the same pass count as well, so two stems cannot get the
// same head.
bool BelongsToAnotherStem(const CRect& head, const CLocMgrSet& page)
{
    for (int staff = 0; staff < page.StaffCount(); ++staff)
        for (const CLocStem& stem : page.StaffData(staff).stems)
            for (const CLocNote& note : stem.notes)
                if (OverlapOfSmaller(head, note.headRect) > SameHeadOverlap)
                    return true;
    return false;
}

/// The darkest place at an end of the stem, or a little beyond it, in which both networks for heads see one.
std::optional<CLocNote> FindHeadAtEnd(const CLocStem& stem, const StaffLocData& staff)
{
    const int space = staff.context.Space();
    const trevakin::Trevakin& engine = *staff.owner.engine;
    // The cheap test of length comes first, so that short strokes never reach the network.
    if (stem.stemRect.Height() < ShortestStem * space ||
        engine.RecognizeStemMiddle(SquareAround(stem.stemRect, 3 * space)).code != trevakin::SymbolCode::StemMiddle)
        return std::nullopt;

    // Slots are made along a longer copy, since the head may lie beyond a gap. The stem itself
    // keeps its length, against which the distances below are measured.
    CLocStem stretched = CLocStem::At(stem.stemRect);
    stretched.stemRect.Grow(0, 3 * space / 2);
    staff.context.ClampToPage(stretched.stemRect);
    stretched.ends = stem.ends;
    MakeNoteSlots(stretched, staff.context);

    std::optional<CLocNote> best;
    int mostInk = 0;
    for (const NoteSlot& slot : stretched.noteSlots) {
        // A slot right of the stem belongs to its top, one on the left to its bottom. Positive
        // values lie outside the stem, negative ones inside it.
        const int y = slot.rect.Center().y,
                  beyond = slot.rightOfStem ? stem.stemRect.top - y : y - stem.stemRect.bottom;
        const int ink = staff.owner.Image().BlackPerMille(RectToXYWH(slot.rect));
        if (beyond < -InnermostHead * space || beyond > OutermostHead * space || ink <= mostInk)
            continue;
        // The window is one space wide and begins at the side of the slot that faces the stem.
        const int left = slot.rightOfStem ? slot.rect.left : slot.rect.right - space;
        const XYWHRect window = NetSquare({left, slot.rect.top, left + space, slot.rect.bottom}, space);
        const auto isHead = [](const trevakin::SymbolData& answer) {
            return answer.code != trevakin::SymbolCode::OtherSymbol && answer.margin >= SureMargin;
        };
        const trevakin::SymbolData answer = engine.RecognizeNotehead(window);
        if (!isHead(answer) || !isHead(engine.RecognizeSolidNotehead(window)))
            continue;
        // Only an accepted head raises the mark, so a darker blot that the networks refuse does
        // not hide a lighter head. The first network alone decides whether it is filled.
        best = CLocNote::In(slot, answer.code == trevakin::SymbolCode::FilledNotehead);
        mostInk = ink;
    }
    return best;
}

} // namespace

void LocaliseBareStems(const CLocMgrSet& page)
{
    for (int index = 0; index < page.StaffCount(); ++index) {
        StaffLocData& staff = page.StaffData(index);
        for (CLocStem& stem : staff.stems) {
            page.StopIfCancelled();
            const std::optional<CLocNote> head = stem.notes.IsEmpty() ? FindHeadAtEnd(stem, staff) : std::nullopt;
            if (!head || BelongsToAnotherStem(head->headRect, page))
                continue;
            const int y = head->headRect.Center().y;
            // The stem must reach the middle of its head before it is completed. Its bottom is
            // exclusive, hence the added one.
            stem.stemRect.top = std::min(stem.stemRect.top, y);
            stem.stemRect.bottom = std::max(stem.stemRect.bottom, y + 1);
            CompleteWithHead(stem, *head, staff);
        }
    }
}

} // namespace vx
