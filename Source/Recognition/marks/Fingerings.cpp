/*
 * Turns digits that stand alone into fingerings and settles which of them clash with other signs.
 * AddFingerings fills set.fingerings from set.singleDigits and skips digits that another sign
 * already accounts for. The other passes share that list: some take entries out of it, others use
 * what is left in it to remove tuplets, augmentation dots or rests. So the list has to be filled
 * before any of them runs, and a finger still in it can cost a note its dot or a voice its rest.
 */
#include "Recognition/marks/Fingerings.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/FingersInUse.h"

#include <cmath>

namespace vx {

namespace {

// Of the digit of a fingering, in spaces. The 6 of a sextuplet is larger, the 2 of "a 2" smaller.
constexpr double ShortestFinger = 0.95, TallestFinger = 1.3;
constexpr double FarthestFromHead = 0.5, FarthestFromStem = 2.6, FarthestFromStaff = 1;

/// Close above or below the note, or the staff around it, in the middle of its head.
bool StandsLikeFingering(const CRect& digit, const CLocStem& stem, const StaveParams& staff)
{
    const double space = staff.Space();
    const StaffSegment lines = staff.LinesAt(digit.Center().x);
    // The larger difference is the vertical gap, whichever side the digit is on, and it is
    // negative where the two overlap in height. A stem from 100 to 160 and a digit from 70 to 90
    // give max(-90, 10) = 10.
    const int toNote = std::max(digit.top - stem.boundRect.bottom, stem.boundRect.top - digit.bottom);
    const int toStaff = std::max(digit.top - lines.Bottom(), lines.Top() - digit.bottom);
    // A negative gap to the note still counts as close, but one to the staff does not: a digit
    // between the lines has to be near the note itself. With a space of 20, the limits are 52 to
    // the note and 20 to the staff.
    const bool isClose = toNote <= FarthestFromStem * space || (toStaff >= 0 && toStaff <= FarthestFromStaff * space);
    return digit.Height() >= ShortestFinger * space && digit.Height() <= TallestFinger * space &&
           std::abs(digit.Center().x - stem.notesRect.Center().x) <= FarthestFromHead * space && isClose;
}

} // namespace

void AddFingerings(CLocMgrSet& set)
{
    if (set.options.suppressFingerings)
        return;
    const auto belongsToDiagram = [&](const CRect& digit) { // its fingers stand right below its strings
        // The box is moved up by its own height, so a digit from 100 to 120 asks about 80 to 100,
        // directly above it.
        CRect above = digit.Moved({0, -digit.Height()});
        return set.GuitarSymbolAt(above) && digit.top >= above.bottom;
    };
    const auto isOfEnding = [&](const CRect& digit) {
        const std::vector<CEnding>& endings = set.longSymbols.Endings();
        return std::any_of(endings.begin(), endings.end(),
                           [&](const CEnding& ending) { return RectsOverlap(ending.numbersRect, digit); });
    };
    const auto isInTitle = [&](const CRect& digit) { // the letter of "Waltz in A Minor"
        return std::any_of(set.TextLines().begin(), set.TextLines().end(), [&](const LineResult& line) {
            const auto isThere = [&](const SymbolResult& word) { return RectsOverlap(word.rect, digit); };
            return std::any_of(line.begin(), line.end(), isThere) && IsLineOfTitle(set, line, true);
        });
    };
    for (const SingleDigitList::Digit& digit : set.singleDigits.Digits()) {
        const CRect rect = RectFromXYWH(digit.box);
        if (belongsToDiagram(rect) || isOfEnding(rect) || StandsInBracket(set, rect) || isInTitle(rect) ||
            LiesInSungWord(set, rect.Center()) || set.longPedals.HasHookAt(rect))
            continue;
        const CTuplet* const tuplet = set.longSymbols.FindUsableTupletAt(rect);
        const bool isNoFinger = tuplet != nullptr && tuplet->number > LargestFinger; // as a 6 that looks like a 5
        // A digit over a beam is added even where its tuplet is sure, since DropFingeringsOnArcs
        // decides about it later. With any other kind of tuplet it is added only while that tuplet
        // is not sure.
        if (!isNoFinger && (!tuplet || tuplet->kind == CTuplet::OverBeam || !set.longSymbols.HasSureTupletAt(rect)))
            set.fingerings.Add(StaffOfWord(set, rect)->staffIndex, rect, digit.value);
    }
}

/// A tuplet has one number for its beam. Where there are several, they are fingers.
void DropFingeringsOnArcs(CLocMgrSet& set)
{
    // Measures to the centres of the heads on all staves, not to the stems. Without any note the
    // result stays (-1, -1).
    const auto nearestStem = [&](CPoint point) {
        std::pair<int, int> nearest(-1, -1); // its staff and its index
        double least = HUGE_VAL;
        for (const auto& staff : set.EachStaff())
            for (int index = 0; index < staff->StemCount(); ++index)
                for (const CLocNote& note : staff->stems[index].notes)
                    if (const CPoint head = note.headRect.Center();
                        std::hypot(head.x - point.x, head.y - point.y) < least)
                        nearest = {staff->staffIndex, index}, least = std::hypot(head.x - point.x, head.y - point.y);
        return nearest;
    };
    // Runs parallel to set.fingerings by index, so nothing may be removed from that list until the
    // loop over the beams is done.
    std::vector<std::pair<int, int>> stems;
    for (int i = 0; i < set.fingerings.GetCount(); ++i)
        stems.push_back(nearestStem(set.fingerings.GetAt(i).rect.Center()));

    for (const CLocBeamPage& beam : set.beams.Beams()) {
        std::vector<CRect> digits;
        for (int i = 0; i < set.fingerings.GetCount(); ++i)
            if (beam.HasStem(stems[i].first, stems[i].second))
                digits.push_back(set.fingerings.GetAt(i).rect);
        // A 3 and a 2 at the same beam both lose their beam group tuplet, while a single 3 keeps
        // its own.
        if (digits.size() >= 2)
            for (const CRect& digit : digits)
                set.longSymbols.RemoveBeamGroupTupletAt(digit);
    }
    // Has to follow the loop above, or tuplets that are about to be removed could still claim
    // their digits.
    set.fingerings.RemoveIf( // A doubtful number stays in both until its measure tells which one it is.
        [&](const CLocMgr::TLocMgrData& finger) { return set.longSymbols.HasSureTupletAt(finger.rect); });
    set.fingerings.DropOtherDigits([&](const CRect& digit) {
        // Over the stem of a low note, the head of a neighbour may be nearer.
        return std::any_of(set.EachStaff().begin(), set.EachStaff().end(), [&](const auto& staff) {
            // One fitting stem on any staff is enough.
            return std::any_of(staff->stems.begin(), staff->stems.end(), [&](const CLocStem& stem) {
                return !stem.notes.IsEmpty() && StandsLikeFingering(digit, stem, staff->context);
            });
        });
    });
}

void DropFingeringsOnTabNumbers(CLocMgrSet& set)
{
    set.fingerings.RemoveIf([&](const CLocMgr::TLocMgrData& finger) { return set.tabNumbers.IsNumber(finger.rect); });
}

void DropDotsInFingerings(CLocMgrSet& set)
{
    const auto liesInFinger = [&](const CRect& dot) {
        // The finger must be at least one and a half times as high as the dot: a dot of 8 needs a
        // finger of 12.
        for (int i = 0; i < set.fingerings.GetCount(); ++i)
            if (const CRect& finger = set.fingerings.GetAt(i).rect;
                2 * finger.Height() >= 3 * dot.Height() && MostlyOverlaps(dot, finger))
                return true;
        return false;
    };
    for (const auto& staff : set.EachStaff())
        for (CLocStem& stem : staff->stems) {
            bool hasDropped = false;
            // Only a single dot can be a mistaken finger here; notes with two dots are left alone.
            for (CLocNote& note : stem.notes)
                if (note.dots == 1 && liesInFinger(note.dotsRect))
                    note.dots = 0, note.dotsRect = {}, hasDropped = true;
            // The stem keeps its dots as long as one note of the chord still has some.
            if (hasDropped &&
                std::all_of(stem.notes.begin(), stem.notes.end(), [](const CLocNote& note) { return note.dots == 0; }))
                stem.dots = 0;
        }
}

void DropRestsOnFingerings(CLocMgrSet& set)
{
    set.rests.RemoveIf([&](const CLocMgr::TLocMgrData& rest) {
        for (int i = 0; i < set.fingerings.GetCount(); ++i)
            if (const CRect& finger = set.fingerings.GetAt(i).rect;
                finger.Contains(rest.rect.Center()) && MostlyOverlaps(finger, rest.rect))
                return true;
        return false;
    });
}

} // namespace vx
