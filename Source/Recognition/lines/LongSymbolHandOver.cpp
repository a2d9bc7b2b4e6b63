// Long symbols on their way into the score, which has its notes and rests by then.

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"

namespace vx {

void CLongSymbolRecognizer::HandOverAll(CScoreBuilder& builder, int cursor)
{
    // A tie is made wherever the notes allow one. What is left then are slurs.
    for (CArcheInfo& arc : arcs)
        if (!IsToBeSkipped(arc))
            arc.HandOver(builder, cursor, false, RivalsOf(arc));
    for (CArcheInfo& arc : arcs)
        if (!arc.handled && !MeetsLongPedal(arc.innerRect) && !IsToBeSkipped(arc))
            arc.HandOver(builder, cursor, MayBeSlur(arc), RivalsOf(arc));

    for (const CTuplet::Kind kind : {CTuplet::Bracket, CTuplet::OverBeam, CTuplet::WithSlur, CTuplet::Bare})
        for (size_t i = 0; i < tuplets.size(); ++i)
            if (tuplets[i].kind == kind && IsUsableTuplet(i))
                tuplets[i].Emit(builder, cursor, IsDoubtfulTuplet(i));

    for (const CEnding& ending : endings)
        if (CRect rect = ending.rect; builder.SetCursorToStaff(cursor, ending.staff) && !set.GuitarSymbolAt(rect))
            builder.MarkEnding(cursor, ending.rect, ending.hasStartHook, ending.hasEndHook, ending.numbers);
}

bool CLongSymbolRecognizer::MeetsLongPedal(CRect rect) const { return set.longPedals.HasIntersecting(rect); }

// Arcs

bool CLongSymbolRecognizer::IsToBeSkipped(const CArcheInfo& arc) const
{
    if (IsInTuplet(arc.innerRect))
        return true;
    if (!arc.IsHairpin())
        return set.IsClaimedByNoteOrRest(arc.start, arc.end);
    CRect rect = arc.innerRect; // a thick nut and the marks above it look like two lines that meet
    return IsDuplicateHairpin(arc) || LiesOnAccent(set, rect) || set.arpeggios.Touch(rect) || set.GuitarSymbolAt(rect);
}

/// Of two that cover each other the larger one is kept, and of equal ones the first.
bool CLongSymbolRecognizer::IsDuplicateHairpin(const CArcheInfo& hairpin) const
{
    const auto area = [](const CArcheInfo& arc) { return arc.innerRect.Width() * arc.innerRect.Height(); };
    return std::any_of(arcs.begin(), arcs.end(), [&](const CArcheInfo& other) {
        const bool outweighs = area(other) > area(hairpin) || (area(other) == area(hairpin) && &other < &hairpin);
        return other.kind == hairpin.kind && outweighs &&
               2 * RectIntersectionArea(other.innerRect, hairpin.innerRect) >= area(other);
    });
}

/// A tiny arc, and one among the ties of a chord, is a tie whose notes were not found.
bool CLongSymbolRecognizer::MayBeSlur(const CArcheInfo& arc) const
{
    if (arc.alongLine || arc.innerRect.Width() <= set.Staves()[arc.staff].space)
        return false;
    bool above = false, below = false;
    for (const CArcheInfo& tie : arcs)
        if (tie.kind == CArcheInfo::Tie && tie.staff == arc.staff &&
            OverlapsHorizontally(tie.innerRect, arc.innerRect)) {
            above |= tie.apexRect.top < arc.apexRect.top;
            below |= tie.apexRect.bottom > arc.apexRect.bottom;
        }
    return !(above && below);
}

std::vector<const RecogArc*> CLongSymbolRecognizer::RivalsOf(const CArcheInfo& arc) const
{
    std::vector<const RecogArc*> rivals;
    for (const CArcheInfo& other : arcs)
        if (&other != &arc && other.staff == arc.staff && !other.IsHairpin() &&
            2 * HorizontalOverlap(RectToXYWH(other.innerRect), RectToXYWH(arc.innerRect)) >= arc.innerRect.Width())
            rivals.push_back(&other);
    return rivals;
}

// Tuplets

/// A bracket counts for more than a beam, a beam for more than a slur or nothing, and of the same kind the first that
/// was found.
bool CLongSymbolRecognizer::IsDuplicateTuplet(size_t index) const
{
    const CTuplet& own = tuplets[index];
    for (size_t i = 0; i < tuplets.size(); ++i) {
        const CTuplet& other = tuplets[i];
        const bool outweighs = other.kind == own.kind ? i < index : other.kind < own.kind;
        if (outweighs && other.HasBothParts() && other.staff == own.staff && other.side == own.side &&
            (other.numberRect.IsEmpty() || own.numberRect.IsEmpty() ? RectsOverlap(other.total, own.total)
                                                                    : RectsOverlap(other.numberRect, own.numberRect)))
            return true;
    }
    return false;
}

bool CLongSymbolRecognizer::IsUsableTuplet(size_t index) const
{
    const CTuplet& tuplet = tuplets[index];
    const bool isOfOctaveLine = tuplet.number == 8 && set.octaveLines.Overlaps(RectToXYWH(tuplet.numberRect));
    const bool isOfPedalLine = tuplet.kind == CTuplet::Bracket && MeetsLongPedal(tuplet.total);
    return tuplet.HasBothParts() && tuplet.kind != CTuplet::Unknown && !isOfOctaveLine && !isOfPedalLine &&
           !IsDuplicateTuplet(index);
}

/// Its number may be a finger. Without a bracket, a number between two staves may also belong to the notes of the
/// other.
bool CLongSymbolRecognizer::IsDoubtfulTuplet(size_t index) const
{
    const CTuplet& own = tuplets[index];
    if (own.kind == CTuplet::Bare || MayBeFinger(set.Image(), {own.number, own.numberRect}))
        return true;
    return own.kind != CTuplet::Bracket && std::any_of(tuplets.begin(), tuplets.end(), [&](const CTuplet& other) {
               return other.staff != own.staff && other.HasBothParts() &&
                      RectsOverlap(other.numberRect, own.numberRect);
           });
}

const CTuplet* CLongSymbolRecognizer::FindUsableTupletAt(const CRect& digit) const
{
    for (size_t i = 0; i < tuplets.size(); ++i)
        if (tuplets[i].NumberCovers(digit) && IsUsableTuplet(i))
            return &tuplets[i];
    return nullptr;
}

bool CLongSymbolRecognizer::HasSureTupletAt(const CRect& digit) const
{
    const CTuplet* const tuplet = FindUsableTupletAt(digit);
    return tuplet != nullptr && !IsDoubtfulTuplet(size_t(tuplet - tuplets.data()));
}

void CLongSymbolRecognizer::RemoveBeamGroupTupletAt(const CRect& digit)
{
    if (const CTuplet* tuplet = FindUsableTupletAt(digit);
        tuplet != nullptr && tuplet->kind == CTuplet::OverBeam &&
        MayBeFinger(set.Image(), {tuplet->number, tuplet->numberRect}))
        tuplets.erase(tuplets.begin() + (tuplet - tuplets.data()));
}

} // namespace vx
