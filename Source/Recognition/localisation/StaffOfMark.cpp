// To which staff a dynamic, a hairpin or a word belongs that stands between two of them.

#include "Recognition/localisation/StaffOfMark.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

constexpr int MuchNearer = 4;          // times: then even a mark on the unusual side belongs to that staff
constexpr int NearerToNextLine = 2;    // times: the same for one who plays alone, where the systems stand close
constexpr int ReachOfMark = 10;        // spaces, to a note that it may be for
constexpr int FarthestAboveSinger = 4; // spaces
constexpr double TallestAccent = 1.75; // spaces
constexpr int FarthestBow = 6;         // spaces above its note
constexpr double ClearlyNearer = 1.35; // times: the same for words, many of which do stand above their staff
constexpr int FarthestVerse = 9;       // spaces below its staff; farther down are other verses, or the foot of the page

int DistanceToLines(const StaffLocData& staff, CPoint point)
{
    const StaffSegment lines = staff.context.LinesAt(point.x);
    return std::max(lines.OuterTop() - point.y, point.y - lines.OuterBottom());
}

/// Notes that stand out of their staff push the mark away, so they count as a part of it.
int DistanceToMusic(const StaffLocData& staff, const CRect& mark)
{
    const CPoint centre = mark.Center();
    int least = DistanceToLines(staff, centre);
    for (const CLocStem& stem : staff.stems)
        if (!stem.notes.IsEmpty() && OverlapsHorizontally(stem.notesRect, mark))
            least = std::min(least, std::max(stem.boundRect.top - centre.y, centre.y - stem.boundRect.bottom));
    return least;
}

int DistanceToRows(const CRect& box, int y) { return std::max(box.top - y, y - box.bottom); }

/// Nobody gets louder in a rest.
bool IsOnlyFor(const StaffLocData& player, const StaffLocData& other, const CRect& mark)
{
    CRect around = mark;
    around.Grow(ReachOfMark * player.context.Space(), 0);
    const auto plays = [&](const StaffLocData& staff) {
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            return !stem.notes.IsEmpty() && OverlapsHorizontally(stem.notesRect, around);
        });
    };
    return plays(player) && !plays(other);
}

/// Both are the same staff when the mark lies on it, or when there is no other on its side.
std::pair<StaffLocData*, StaffLocData*> StavesAround(const CLocMgrSet& page, const CRect& mark)
{
    const CPoint centre = mark.Center();
    StaffLocData *above = nullptr, *below = nullptr;
    for (const auto& staff : page.EachStaff()) {
        const StaffRecord& record = *staff->context.record;
        const bool isOutside = centre.x < record.xStart || centre.x > record.xEnd;
        if ((record.ossiaStaff && isOutside) || page.Staves().IsBeside(record, centre.x))
            continue;
        const StaffSegment lines = staff->context.LinesAt(centre.x);
        if (lines.OuterTop() <= centre.y)
            above = staff.get();
        if (lines.OuterBottom() >= centre.y && below == nullptr)
            below = staff.get();
    }
    if (above == nullptr && below == nullptr)
        above = page.NearestStaff(mark);
    return {above != nullptr ? above : below, below != nullptr ? below : above};
}

/// Whether such a line stands below the staff, before the next one begins.
template <class Test>
bool HasWordsBelow(const CLocMgrSet& page, const StaffLocData& staff, Test test)
{
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        const CPoint centre = BoundsOfLine(line).Center();
        const int distance = centre.y - staff.context.LinesAt(centre.x).OuterBottom();
        if (distance <= 0 || distance > FarthestVerse * staff.context.Space() ||
            centre.x < staff.context.record->xStart || // the name of an instrument
            page.Staves().IsBeside(*staff.context.record, centre.x))
            return false;
        const auto next = page.NeighboursAt(staff.staffIndex, 1, centre.x);
        return (next.IsEmpty() || centre.y < next[0]->context.LinesAt(centre.x).OuterTop()) && test(line);
    });
}

bool IsSung(const CLocMgrSet& page, const StaffLocData& staff) { return HasWordsBelow(page, staff, ReadsLikeVerse); }

/// A long note may have the only syllable of its line. That it is sung is known by the words of the other singers.
bool HasSyllableInChoir(const CLocMgrSet& page, const StaffLocData& staff)
{
    const auto isOfNote = [&](const SymbolResult& word) {
        return CountLetters(word.Recognized) > 1 &&
               std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
                   return !stem.notes.IsEmpty() && OverlapsHorizontally(stem.notesRect, word.rect);
               });
    };
    const StaffRange system = page.SystemOfStaff(staff.staffIndex);
    return HasWordsBelow(page, staff,
                         [&](const LineResult& line) {
                             return MayHoldSyllables(line) && std::any_of(line.begin(), line.end(), isOfNote);
                         }) &&
           std::any_of(page.EachStaff().begin(), page.EachStaff().end(),
                       [&](const auto& other) { return system.Contains(other->staffIndex) && IsSung(page, *other); });
}

/// Whether sung words stand between it and the staff above it.
bool HasVerseAbove(const CLocMgrSet& page, const CRect& mark, const StaffLocData& staff)
{
    const int x = mark.Center().x;
    return std::any_of(page.TextLines().begin(), page.TextLines().end(), [&](const LineResult& line) {
        const CRect box = BoundsOfLine(line);
        return box.bottom <= mark.Center().y && box.top >= staff.context.LinesAt(x).OuterBottom() &&
               ReadsLikeVerse(line);
    });
}

/// Who neither sing nor have two staves.
bool ArePlayersOfSystem(const CLocMgrSet& page, const StaffLocData& above, const StaffLocData& below)
{
    const bool areOfPiano = (above.context.record->marginShapeLinks | below.context.record->marginShapeLinks) != 0;
    return page.SystemOfStaff(above.staffIndex).Contains(below.staffIndex) && !areOfPiano && !IsSung(page, above) &&
           !IsSung(page, below);
}

/// Endings and the names of chords stand above their staff, and push its words away.
int DistanceToSignsAbove(const CLocMgrSet& page, const StaffLocData& staff, const CRect& word)
{
    int least = INT_MAX;
    const auto add = [&](const CRect& sign) { least = std::min(least, DistanceToRows(sign, word.Center().y)); };
    for (const CEnding& ending : page.longSymbols.Endings())
        if (ending.staff == staff.staffIndex && OverlapsHorizontally(ending.rect, word))
            add(ending.rect);
    for (const LineResult& line : page.TextLines())
        if (ReadsLikeChords(line) && StavesAround(page, BoundsOfLine(line)).second == &staff)
            for (const SymbolResult& name : line)
                if (!RectsOverlap(name.rect, word))
                    add(name.rect);
    return least;
}

/// That of a dynamic or a hairpin that stands right above, below or before the words, as in "p dolce"; -1 without any.
int StaffOfDynamicAt(const CLocMgrSet& page, const CRect& words)
{
    const int room = page.NearestStaff(words)->context.Space();
    const CRect around(words.left - room, words.top - room, words.right, words.bottom + room);
    const auto isBeside = [&](const CRect& mark) {
        return RectsOverlap(mark, around) && mark.Center().x < words.right;
    };
    for (const CDynamicSymbol* const kind : page.dynamics.all)
        for (int i = 0; i < kind->GetCount(); ++i)
            if (isBeside(kind->GetAt(i).rect))
                return kind->GetAt(i).staff;
    for (const CArcheInfo& arc : page.longSymbols.Arcs())
        if (arc.IsHairpin() && isBeside(arc.innerRect))
            return arc.staff;
    return -1;
}

/// Slurs push words away, too. A hairpin has to ask before all of them are known.
StaffLocData* NearerWithSlurs(const CLocMgrSet& page, const CRect& words)
{
    const auto distanceTo = [&](const StaffLocData& staff) {
        int least = DistanceToMusic(staff, words);
        for (const CArcheInfo& arc : page.longSymbols.Arcs())
            if (!arc.IsHairpin() && arc.staff == staff.staffIndex && OverlapsHorizontally(arc.innerRect, words))
                least = std::min(least, DistanceToRows(arc.innerRect, words.Center().y));
        return least;
    };
    const auto [above, below] = StavesAround(page, words);
    return std::min(distanceTo(*below), DistanceToSignsAbove(page, *below, words)) < distanceTo(*above) ? below : above;
}

} // namespace

StaffLocData* StaffOfWord(const CLocMgrSet& page, const CRect& word)
{
    const auto [above, below] = StavesAround(page, word);
    const int toBelow = std::min(DistanceToMusic(*below, word), DistanceToSignsAbove(page, *below, word));
    return toBelow < DistanceToMusic(*above, word) ? below : above;
}

StaffLocData* StaffOfText(const CLocMgrSet& page, const CRect& words)
{
    const auto [above, below] = StavesAround(page, words);
    if (page.SystemOfStaff(above->staffIndex).Contains(below->staffIndex))
        return StaffOfWord(page, words);
    int toVerse = INT_MAX; // which pushes them down
    for (const LineResult& line : page.TextLines())
        if (const CRect verse = BoundsOfLine(line); verse.bottom <= words.Center().y &&
                                                    verse.top >= above->context.LinesAt(words.left).OuterBottom() &&
                                                    OverlapsHorizontally(verse, words) && ReadsLikeVerse(line))
            toVerse = std::min(toVerse, words.Center().y - verse.bottom);
    const int toBelow = std::min(DistanceToMusic(*below, words), DistanceToSignsAbove(page, *below, words));
    return ClearlyNearer * toVerse < toBelow ? above : StaffOfWord(page, words);
}

StaffLocData* StaffOfDynamic(const CLocMgrSet& page, const CRect& mark)
{
    const auto [above, below] = StavesAround(page, mark);
    // Between two systems, the hands of a piano may have theirs above their staff.
    const StaffRange system = page.SystemOfStaff(above->staffIndex);
    const bool isBesidePiano = (above->context.record->marginShapeLinks | below->context.record->marginShapeLinks) != 0;
    const bool isOfPlayer = system.Contains(below->staffIndex) || !isBesidePiano;
    const bool isBelowSung = above != below && (IsSung(page, *below) || HasSyllableInChoir(page, *below));
    // Singers have theirs above the staff, where the words are out of the way.
    // Far above them, it belongs to the low notes of the system before.
    if (isBelowSung && !IsSung(page, *above) && !system.Contains(below->staffIndex) &&
        DistanceToMusic(*below, mark) > FarthestAboveSinger * below->context.Space())
        return StaffOfWord(page, mark);
    if (isBelowSung && (!IsSung(page, *above) || HasVerseAbove(page, mark, *above)))
        return MuchNearer * DistanceToLines(*above, mark.Center()) < DistanceToMusic(*below, mark) ? above : below;
    if (system.Contains(below->staffIndex) && HasVerseAbove(page, mark, *above))
        return IsOnlyFor(*above, *below, mark) ? above : below;
    if (!isOfPlayer || isBelowSung || IsSung(page, *above))
        return StaffOfWord(page, mark);
    const bool isBelowHand = above->context.record->marginShapeLinks != 0;
    if (system.Contains(below->staffIndex) && !isBelowHand && IsOnlyFor(*below, *above, mark))
        return below;
    // High notes below it, or a slur, say nothing: it was printed with its own line.
    const int nearer = system.Count() > 1 ? MuchNearer : NearerToNextLine;
    return nearer * DistanceToLines(*below, mark.Center()) < DistanceToMusic(*above, mark) ? below : above;
}

StaffLocData* StaffOfDynamicWord(const CLocMgrSet& page, const CRect& words)
{
    const auto [above, below] = StavesAround(page, words);
    const bool areWithinSystem = page.SystemOfStaff(above->staffIndex).Contains(below->staffIndex);
    return !areWithinSystem || ArePlayersOfSystem(page, *above, *below) ? StaffOfDirection(page, words)
                                                                        : StaffOfDynamic(page, words);
}

StaffLocData* StaffOfDirection(const CLocMgrSet& page, const CRect& words)
{
    if (const int staff = StaffOfDynamicAt(page, words); staff >= 0)
        return &page.StaffData(staff);
    const auto [above, below] = StavesAround(page, words);
    if (!page.SystemOfStaff(above->staffIndex).Contains(below->staffIndex))
        return NearerWithSlurs(page, words);
    const bool isBelowHand = above->context.record->marginShapeLinks != 0;
    if (!isBelowHand && IsOnlyFor(*below, *above, words))
        return below;
    if (!isBelowHand && IsSung(page, *above) && IsOnlyFor(*above, *below, words)) // The verse has pushed them down.
        return above;
    if (!ArePlayersOfSystem(page, *above, *below))
        return StaffOfWord(page, words);
    return ClearlyNearer * DistanceToLines(*below, words.Center()) < DistanceToMusic(*above, words) ? below : above;
}

StaffLocData* StaffOfTempo(const CLocMgrSet& page, const CRect& words)
{
    const auto [above, below] = StavesAround(page, words);
    const bool areWithinSystem = page.SystemOfStaff(above->staffIndex).Contains(below->staffIndex);
    const bool areOfEnd = MuchNearer * DistanceToMusic(*above, words) < DistanceToMusic(*below, words);
    return areWithinSystem || areOfEnd ? StaffOfWord(page, words) : below;
}

StaffLocData* StaffOfTechnique(const CLocMgrSet& page, const CRect& words)
{
    const auto [above, below] = StavesAround(page, words);
    if (!ArePlayersOfSystem(page, *above, *below))
        return StaffOfWord(page, words);
    return 2 * DistanceToMusic(*above, words) < DistanceToMusic(*below, words) ? above : below;
}

StaffLocData* StaffOfTrill(const CLocMgrSet& page, const CRect& mark)
{
    const auto [above, below] = StavesAround(page, mark);
    return MuchNearer * DistanceToMusic(*above, mark) < DistanceToMusic(*below, mark) ? above : below;
}

void DropAccentsOnBows(CLocMgrSet& page)
{
    const auto heightOf = [](const CLocStem& stem) {
        return stem.stemless ? stem.notesRect : BoundsOf(stem.notesRect, stem.stemRect);
    };
    const auto standsOn = [&](const CRect& mark, const CLocStem& note, int most) {
        const CRect box = heightOf(note);
        return !note.notes.IsEmpty() && std::abs(mark.Center().x - note.notesRect.Center().x) <= mark.Width() / 2 &&
               box.top >= mark.bottom && box.top - mark.bottom < most;
    };
    for (const auto& staff : page.EachStaff())
        for (CLocStem& stem : staff->stems) {
            const CRect& accent = stem.markRects[MarkIndex(NoteMark::StrongAccentBelow)];
            const int s = staff->context.Space(); // accents are smaller than bows
            const int most =
                accent.Height() >= TallestAccent * s ? FarthestBow * s : accent.top - heightOf(stem).bottom;
            const auto isBowOf = [&](const auto& other) {
                return other->staffIndex > staff->staffIndex &&
                       std::any_of(other->stems.begin(), other->stems.end(),
                                   [&](const CLocStem& below) { return standsOn(accent, below, most); });
            };
            if (stem.marks & NoteMark::StrongAccentBelow &&
                std::any_of(page.EachStaff().begin(), page.EachStaff().end(), isBowOf))
                stem.marks &= ~NoteMark::StrongAccentBelow, stem.UpdateBoundRect();
        }
}

void GiveDynamicsToStaves(CLocMgrSet& page)
{
    for (CDynamicSymbol* const kind : page.dynamics.all)
        for (int i = 0; i < kind->GetCount(); ++i)
            kind->GetAt(i).staff = StaffOfDynamic(page, kind->GetAt(i).rect)->staffIndex;
}

} // namespace vx
