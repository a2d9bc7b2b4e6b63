// Finds the rests and whole notes on the erased page, and then settles whose the ink is that two recognisers claim.

#include "Recognition/localisation/SymbolConflicts.h"

#include "Recognition/detection/LooseSymbols.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/LooseTremolos.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemStrokes.h"

#include <climits>

namespace vx {

namespace {

using namespace NoteMark;

/// One sign between the voices of a staff, as the upper and as the lower one sees it. Only these stand close to their
/// head, so that the nearer one is the owner.
constexpr std::pair<std::uint32_t, std::uint32_t> MarksBetweenVoices[] = {
    {StaccatoBelow, StaccatoAbove},
    {TenutoBelow, TenutoAbove},
};

const CRect& RectOfMark(const CLocStem& stem, std::uint32_t mark) { return stem.markRects[MarkIndex(mark)]; }

int SquaredDistance(const CRect& a, const CRect& b)
{
    const int dx = RectToXYWH(a).CentreX() - RectToXYWH(b).CentreX(),
              dy = RectToXYWH(a).CentreY() - RectToXYWH(b).CentreY();
    return dx * dx + dy * dy;
}

int SquaredDistanceToHeads(const CRect& rect, const CLocStem& stem)
{
    int nearest = INT_MAX;
    for (const CLocNote& note : stem.notes)
        nearest = std::min(nearest, SquaredDistance(rect, note.headRect));
    return nearest;
}

/// The lower of two voices has its staccato below. When its head stands beside that of the upper voice, a second lower,
/// the dot above it, or between both, lengthens the upper one, however near it is.
bool IsBesideUpperVoice(const CLocStem& lower, const CLocStem& upper, const CRect& dot)
{
    return lower.marks & StaccatoAbove && lower.pointsDown && !upper.pointsDown && !upper.stemless &&
           upper.notesRect.left < lower.notesRect.left && upper.notesRect.top < lower.notesRect.top &&
           (lower.notesRect.left - upper.notesRect.right < upper.notesRect.Width() / 2 ||
            dot.right <= lower.notesRect.left) &&
           lower.notesRect.top < upper.notesRect.bottom;
}

/// A dot that is the staccato of one stem and lengthens a head of another belongs to the nearer head. With the first of
/// two dots falls the second.
void SettleDot(CLocStem& staccatoStem, const CRect dot, CLocStem& other)
{
    const int nearest = SquaredDistanceToHeads(dot, staccatoStem);
    for (CLocNote& note : other.notes) {
        if (note.dots == 0 || !RectsOverlap(note.dotsRect, dot))
            continue;
        CRect first = note.dotsRect;
        first.right = std::min(first.right, first.left + first.Height());
        if (note.dots == 1 &&
            (SquaredDistance(note.headRect, note.dotsRect) < nearest || IsBesideUpperVoice(staccatoStem, other, dot)))
            staccatoStem.marks &= ~(StaccatoAbove | StaccatoBelow);
        else if (note.dots == 1)
            RemoveOverlappedDots(other, dot);
        else if (&other != &staccatoStem) {
            note.dots = RectsOverlap(first, dot) ? 0 : 1;
            note.dotsRect = note.dots == 0 ? CRect() : first;
            other.UpdateDots();
        }
    }
}

void SettleSharedMark(std::vector<CLocStem>& stems, size_t index, std::uint32_t mark)
{
    const auto distance = [mark](const CLocStem& stem) {
        const CRect& rect = RectOfMark(stem, mark);
        return mark & AllBelow ? rect.bottom - stem.notesRect.bottom : stem.notesRect.top - rect.top;
    };
    CLocStem& stem = stems[index];
    for (size_t i = index + 1; i < stems.size() && OverlapsHorizontally(stems[i].boundRect, stem.boundRect); ++i)
        if (CLocStem& other = stems[i];
            stem.marks & other.marks & mark && RectsOverlap(RectOfMark(stem, mark), RectOfMark(other, mark)))
            (distance(stem) > distance(other) ? stem : other).marks &= ~mark;
}

void SettleMarksBetweenVoices(CLocStem& upper, std::vector<CLocStem>& stems)
{
    for (const auto& [upperMark, lowerMark] : MarksBetweenVoices)
        for (CLocStem& lower : stems) {
            const CRect& rect = RectOfMark(upper, upperMark);
            if (!(upper.marks & upperMark && lower.marks & lowerMark) || &lower == &upper ||
                !RectsOverlap(rect, RectOfMark(lower, lowerMark)))
                continue;
            if (SquaredDistanceToHeads(rect, upper) < SquaredDistanceToHeads(rect, lower))
                lower.marks &= ~lowerMark;
            else
                upper.marks &= ~upperMark;
        }
}

/// The paper between a mark and the note with its stem.
int GapTo(const CRect& mark, const CLocStem& stem)
{
    const CRect note = BoundsOf(stem.notesRect, stem.stemRect);
    return std::max({0, mark.top - note.bottom, note.top - mark.bottom});
}

void SettleMarkBetweenStaves(CLocStem& upper, std::uint32_t upperMark, StaffLocData& below, std::uint32_t lowerMark)
{
    const CRect& rect = RectOfMark(upper, upperMark);
    for (CLocStem& lower : below.stems) {
        if (!(upper.marks & upperMark && lower.marks & lowerMark) || !RectsMeet(RectOfMark(lower, lowerMark), rect) ||
            std::abs(lower.boundRect.Center().x - rect.Center().x) >= below.context.filledHeadWidth.Mean())
            continue;
        // No note has the same mark above and below, though its stem may reach down to that of the other hand.
        const bool hasItAbove = upper.marks & lowerMark;
        // The dot of a portato stands between its line and its note.
        const bool isTenuto = upperMark == TenutoBelow, hasUpperDot = isTenuto && upper.marks & StaccatoBelow,
                   hasLowerDot = isTenuto && lower.marks & StaccatoAbove;
        if (hasItAbove || (hasUpperDot != hasLowerDot ? hasLowerDot : GapTo(rect, upper) >= GapTo(rect, lower)))
            upper.marks &= ~upperMark;
        else
            lower.marks &= ~lowerMark;
    }
}

/// The open head of another voice, over or under a whole note, looks like a stroke there.
StemStrokes TremoloOf(const CLocMgrSet& set, int staff, const CLocStem& note)
{
    const std::vector<CLocStem>& stems = set.StaffData(staff).stems;
    const StemStrokes strokes = FindStemStrokes(set.UnerasedImage(), set.StaffData(staff).context, note);
    const bool isHead =
        note.stemless && std::any_of(stems.begin(), stems.end(), [&](const CLocStem& other) {
            return &other != &note && !other.notes.IsEmpty() && RectsOverlap(other.notesRect, strokes.rect);
        });
    return isHead ? StemStrokes() : strokes;
}

/// With its stem erased, the stroke of a tremolo looks like a whole or half rest, and several look like a shorter one.
/// Beside a stem in tight print, a short rest may be a real one.
void DropTremoloRests(CLocMgrSet& set)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (CLocStem& stem : set.StaffData(staff).stems) {
            const StemStrokes strokes = TremoloOf(set, staff, stem);
            stem.tremoloStrokes = strokes.count, stem.tremoloRect = strokes.rect;
            for (std::uint32_t mark = 1; mark < AfterLast; mark <<= 1)
                if (stem.stemless && strokes.count > 0 && RectsOverlap(RectOfMark(stem, mark), strokes.rect))
                    stem.marks &= ~mark;
            if (strokes.count > 0)
                set.rests.RemoveIf(
                    [&](const CLocMgr::TLocMgrData& rest) { return RectsOverlap(rest.rect, strokes.rect); });
        }
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const LooseTremolo& tremolo : FindLooseTremolos(set.UnerasedImage(), set.StaffData(staff)))
            set.rests.RemoveIf([&](const CLocMgr::TLocMgrData& rest) { return RectsOverlap(rest.rect, tremolo.rect); });
    set.rests.RemoveIf([&](const CLocMgr::TLocMgrData& rest) {
        const auto crossesIt = [&](const CLocStem& stem) {
            CRect core = rest.rect;
            core.Grow(rest.value < RestKind::Quarter ? 0 : -core.Width() / 4, 0);
            return !stem.stemless && RectsOverlap(stem.stemRect, core) && stem.stemRect.top < core.top &&
                   stem.stemRect.bottom > core.bottom;
        };
        const std::vector<CLocStem>& stems = set.StaffData(rest.staff).stems;
        return std::any_of(stems.begin(), stems.end(), crossesIt);
    });
}

/// A chord of whole notes has something of the sign that repeats a bar.
void DropRepeatsOnWholeNotes(CLocMgrSet& set)
{
    set.measureRepeats.RemoveIf([&](const CLocMgr::TLocMgrData& repeat) {
        const std::vector<CLocStem>& stems = set.StaffData(repeat.staff).stems;
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            return stem.stemless && RectsOverlap(stem.notesRect, repeat.rect);
        });
    });
}

/// The dots of a repeat sign are not those of the note before it.
void DropDotsOfRepeats(CLocMgrSet& set)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CRect& dots : set.barlines.DotsBeforeRepeats(staff))
            for (CLocStem& stem : set.StaffData(staff).stems)
                RemoveOverlappedDots(stem, dots);
}

/// The stems of two flats above each other are as high as a barline.
std::vector<Rect16> AccidentalsOfStemlessNotes(const CLocMgrSet& set)
{
    std::vector<Rect16> accidentals;
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& chord : set.StaffData(staff).stems)
            for (const CLocNote& note : chord.notes)
                if (chord.stemless && note.HasAccidental())
                    accidentals.push_back(note.accRect);
    return accidentals;
}

/// The knob or a corner of a rest looks like the dot of the note before it.
void DropDotsOnRests(CLocMgrSet& set)
{
    for (int i = 0; i < set.rests.GetCount(); ++i) {
        const CLocMgr::TLocMgrData& rest = set.rests.GetAt(i);
        if (rest.value < RestKind::Quarter)
            continue;
        StaffLocData& staff = set.StaffData(rest.staff);
        for (CLocStem& stem : staff.stems)
            if (const int gap = rest.rect.left - stem.notesRect.right; gap > 0 && gap <= staff.context.height * 3 / 4)
                RemoveOverlappedDots(stem, rest.rect);
    }
}

void ResolveDotMarks(CLocMgrSet& set)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (CLocStem& stem : set.StaffData(staff).stems) {
            if (!(stem.marks & (StaccatoAbove | StaccatoBelow)))
                continue;
            const CRect dot = RectOfMark(stem, stem.marks & StaccatoAbove ? StaccatoAbove : StaccatoBelow);
            for (int near = std::max(staff - 1, 0); near <= std::min(staff + 1, set.StaffCount() - 1); ++near)
                for (CLocStem& other : set.StaffData(near).stems)
                    SettleDot(stem, dot, other);
        }
}

void CheckKeySignaturesAgainstNotes(CLocMgrSet& set)
{
    set.keySignatures.RemoveIf([&](const CLocMgr::TLocMgrData& record) {
        const auto& key = static_cast<const CLocMgrKeySign::KeySignatureEntry&>(record);
        for (CLocStem& stem : set.StaffData(key.staff).stems)
            if (stem.boundRect.left < key.rect.right && key.rect.right <= stem.boundRect.right &&
                ResolveKeySignatureAccidentals(stem, key.rect, set.keySignatures.IsOfNoNote(key)))
                return true;
        return false;
    });
}

bool MeetsEighthRest(const CLocMgrSet& set, const CRect& rect)
{
    for (int i = 0; i < set.rests.GetCount(); ++i)
        if (set.rests.GetAt(i).value == RestKind::Eighth && RectsMeet(set.rests.GetAt(i).rect, rect))
            return true;
    return false;
}

/// The knob of a 2 or a 3, the foot of a 1 or a 2
bool LiesInDigit(const CLocMgrSet& set, const CRect& rect)
{
    const auto& digits = set.singleDigits.Digits();
    return std::any_of(digits.begin(), digits.end(), [&](const SingleDigitList::Digit& digit) {
        return RectFromXYWH(digit.box).Contains(rect.Center());
    });
}

/// Its rim and its sides are a bar with two legs.
bool LiesInHollowHead(const CLocMgrSet& set, const CRect& rect)
{
    for (const auto& staff : set.EachStaff())
        for (const CLocStem& stem : staff->stems)
            if (!stem.filledHeads && stem.notesRect.Contains(rect.Center()))
                return true;
    return false;
}

/// Whether a mark is a part of another symbol.
bool BelongsToOther(const CLocMgrSet& set, std::uint32_t mark, CRect rect)
{
    switch (mark) {
    case DownBow:
        return set.GuitarSymbolAt(rect) || set.BeamAt(rect, 0) || LiesInHollowHead(set, rect);
    case FermataAbove:
        return set.GuitarSymbolAt(rect);
    case UpBow:
        return MeetsEighthRest(set, rect);
    case StrongAccentBelow:
        return MeetsEighthRest(set, rect) || set.HasDynamicOrPedalAt(rect);
    case StaccatoAbove:
    case StaccatoBelow:
    case TenutoAbove:
    case TenutoBelow:
        return LiesInDigit(set, rect);
    default:
        return false;
    }
}

/// Takes back the marks that are a part of another symbol, or that a nearer stem has too.
void CleanMarks(CLocMgrSet& set)
{
    for (const auto& staff : set.EachStaff())
        for (size_t i = 0; i < staff->stems.size(); ++i) {
            CLocStem& stem = staff->stems[i];
            for (std::uint32_t mark = 1; mark < AfterLast; mark <<= 1)
                if (stem.marks & mark && BelongsToOther(set, mark, RectOfMark(stem, mark)))
                    stem.marks &= ~mark;
            SettleMarksBetweenVoices(stem, staff->stems);
            for (std::uint32_t mark = 1; mark < AfterLast; mark <<= 1)
                if (stem.marks & mark)
                    SettleSharedMark(staff->stems, i, mark);
        }
}

} // namespace

std::vector<XYWHRect> ResolveSymbolConflicts(CLocMgrSet& set)
{
    std::vector<XYWHRect> unexplained = FindLooseSymbols(set);
    set.barlines.RemoveBarlinesOn(AccidentalsOfStemlessNotes(set));

    DropTremoloRests(set);
    DropRepeatsOnWholeNotes(set);
    DropDotsOnRests(set);
    DropDotsOfRepeats(set);
    ResolveDotMarks(set);
    set.keySignatures.RemoveNotesUnderKeySignatures();
    CheckKeySignaturesAgainstNotes(set);
    CleanMarks(set);
    for (int staff = 0; staff + 1 < set.StaffCount(); ++staff)
        for (CLocStem& stem : set.StaffData(staff).stems)
            for (const Likeness& like : Likenesses)
                if (stem.marks & like.mark && like.fromBelow != None)
                    SettleMarkBetweenStaves(stem, like.mark, set.StaffData(staff + 1), like.fromBelow);
    return unexplained;
}

} // namespace vx
