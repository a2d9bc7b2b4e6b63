#include "Recognition/notes/StemConflicts.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/ocr/LineKinds.h"

#include <bitset>
#include <climits>

namespace vx {

namespace {

using HeadSet = std::bitset<CLocStem::MostNotes>;

int ShortestFullStem(const StaveParams& staff) { return (3 * staff.height + 2) / 4; }
int OneSpace(const StaveParams& staff) { return (staff.height + 2) / 4; }
int LengthAbove(const CLocStem& stem) { return stem.notesRect.top - stem.stemRect.top; }
int LengthBelow(const CLocStem& stem) { return stem.stemRect.bottom - stem.notesRect.bottom; }
bool IsOnFittingSide(const CLocNote& note, const CLocStem& stem) { return note.leftOfStem != stem.pointsDown; }

/// Returns whether any went.
template <class Test>
bool RemoveHeadsIf(CLocStem& stem, Test test)
{
    const bool changed = stem.notes.RemoveIf(test);
    if (changed)
        stem.UpdateBoundRect();
    return changed;
}

bool RemoveHeads(CLocStem& stem, HeadSet heads)
{
    for (int i = stem.notes.Count() - 1; i >= 0; --i)
        if (heads[i])
            stem.RemoveNoteAt(i);
    stem.UpdateBoundRect();
    return heads.any();
}

/// The first head stands on the fitting side, and only the neighbour of another head on the other one. Old print may
/// have either of both there.
bool RemoveMisplacedHeads(CLocStem& stem, HeadSet suspects = HeadSet().set())
{
    auto order = stem.OrderedNotes();
    if (!stem.pointsDown)
        std::reverse(order.begin(), order.end());
    HeadSet misplaced;
    const CLocNote* last = nullptr;
    for (int i = 0; i < order.Count(); ++i) {
        const CLocNote& note = stem.notes[order[i]];
        const auto distanceTo = [&](const CLocNote* other) {
            return other && other->staffShift == note.staffShift ? std::abs(note.position - other->position) : INT_MAX;
        };
        const CLocNote* next = last && i + 1 < order.Count() ? &stem.notes[order[i + 1]] : nullptr;
        const int distance = distanceTo(last);
        misplaced[order[i]] = distance == 0   ? !note.IsUnisonWith(*last)
                              : distance == 1 ? note.leftOfStem == last->leftOfStem
                                              : !IsOnFittingSide(note, stem) &&
                                                    (distanceTo(next) != 1 || next->leftOfStem == note.leftOfStem);
        if (!misplaced[order[i]])
            last = &note;
    }
    if (!RemoveHeads(stem, misplaced & suspects))
        return false;
    stem.UpdateDirection();
    return true;
}

bool HasHeadsAtFreeEnd(const CLocStem& stem, const StaveParams& staff)
{
    const int freeLength = stem.pointsDown ? LengthBelow(stem) : LengthAbove(stem);
    const int otherLength = stem.pointsDown ? LengthAbove(stem) : LengthBelow(stem);
    return (stem.stemRect.Height() < ShortestFullStem(staff) && freeLength < otherLength) ||
           (stem.notes.Count() == 1 && freeLength < OneSpace(staff));
}

void RemoveHeadsInFlag(CLocStem& stem)
{
    for (int i = stem.notes.Count() - 1; i >= 0 && stem.notes.Count() > 1; --i) {
        const CRect& head = stem.notes[i].headRect;
        const int fromEnd = stem.pointsDown ? stem.stemRect.bottom - head.bottom : head.top - stem.stemRect.top;
        if (CRect both;
            both.Intersect(head, stem.flagRect) && 2 * both.Height() > head.Height() && 2 * fromEnd < 3 * head.Height())
            stem.RemoveNoteAt(i);
    }
    stem.UpdateBoundRect();
}

/// An accidental that touches the stem of its note looks like the head of a second there.
void RemoveHeadsInAccidentals(CLocStem& stem)
{
    const std::vector<CLocNote> all(stem.notes.begin(), stem.notes.end());
    RemoveHeadsIf(stem, [&](const CLocNote& note) {
        return std::any_of(all.begin(), all.end(), [&](const CLocNote& other) {
            return other.position != note.position && other.HasAccidental() &&
                   other.accRect.Contains(note.headRect.Center()) && MostlyOverlaps(other.accRect, note.headRect);
        });
    });
}

void ClipStemToRange(CLocStem& stem, int top, int bottom)
{
    CRect& rect = stem.stemRect;
    rect.top = std::max(rect.top, top);
    rect.bottom = std::min(rect.bottom, bottom);
    RemoveHeadsIf(stem, [&](const CLocNote& note) {
        const CRect& head = note.headRect;
        return std::min(head.bottom, rect.bottom) - std::max(head.top, rect.top) <= (head.Height() + 3) / 6;
    });
}

/// Two stems whose heads overlap.
class StemPair
{
public:
    StemPair(CLocStem& a, CLocStem& b, const StaveParams& staff) : a(a), b(b), staff(staff) {}

    const CLocStem* Resolve()
    {
        if (IsRimOfHeads(a, b))
            return &a;
        if (IsRimOfHeads(b, a))
            return &b;
        if (RunsThroughHead(a, b))
            return &a;
        if (RunsThroughHead(b, a))
            return &b;
        if (IsSideOfHeads(a, b))
            return TakeHeads(b, a);
        if (IsSideOfHeads(b, a))
            return TakeHeads(a, b);
        if (a.pointsDown != b.pointsDown) {
            if (HaveSameHeads())
                DivideByFill();
            RemoveOddHeads(a, b), RemoveOddHeads(b, a);
            AddHeadsBetween(a, b), AddHeadsBetween(b, a);
        }
        if (!SettleMisplacedHeads())
            return StemWithoutHeads();
        int lead = StemSupport(a, b) - StemSupport(b, a);
        if (a.pointsDown == b.pointsDown) {
            if (lead == 0) // The strokes of an accidental before a displaced head are short.
                lead = IsFullStem(a) - IsFullStem(b);
            return GiveWay(lead > 0 || (lead == 0 && a.pointsDown == (a.stemRect.left < b.stemRect.left)) ? b : a);
        }
        if (lead != 0) {
            lead > 0 ? RemoveHeads(b, involvedOfB) : RemoveHeads(a, involvedOfA);
            return StemWithoutHeads();
        }
        if (a.notes.Count() == 1 && b.notes.Count() == 1 && !HaveSharedHeads())
            return a.stemRect.Height() < b.stemRect.Height() ? &a : &b;
        while (HaveSharedHeads() && CutOverlap())
            if (!SettleMisplacedHeads())
                return StemWithoutHeads();
        if (HaveSharedHeads() && a.notes.Count() + b.notes.Count() > 2)
            DivideSharedHeads();
        return StemWithoutHeads();
    }

private:
    /// A stem goes on beyond its heads. Where that of half notes touches a full head of the other voice, the stroke on
    /// their other side has only the half notes.
    bool IsRimOfHeads(const CLocStem& stroke, const CLocStem& stem) const
    {
        const int margin = OneSpace(staff) / 4;
        const auto isOfStem = [&](const CLocNote& head) {
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& other) {
                return other.position == head.position && other.filled == head.filled;
            });
        };
        return !stroke.HasBeams() && stroke.flags == 0 && stroke.notes.Count() > 1 &&
               stroke.notes.Count() < stem.notes.Count() && LengthAbove(stroke) <= margin &&
               LengthBelow(stroke) <= margin && std::max(LengthAbove(stem), LengthBelow(stem)) > OneSpace(staff) &&
               std::all_of(stroke.notes.begin(), stroke.notes.end(), isOfStem);
    }

    /// A stem touches heads at their sides. The flag of the other voice may go right through one, and then on beside
    /// the next.
    static bool RunsThroughHead(const CLocStem& stroke, const CLocStem& stem)
    {
        const CRect& line = stroke.stemRect;
        return !stroke.HasBeams() && stroke.flags == 0 && stem.notes.Count() > stroke.notes.Count() &&
               std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   const CRect& head = note.headRect;
                   return 4 * std::abs(line.Center().x - head.Center().x) < head.Width() && line.top < head.top &&
                          line.bottom > head.bottom && !stroke.HasPosition(note.position);
               });
    }

    static bool IsInOneLine(const CLocStem& stem, const CLocStem& other)
    {
        return other.stemRect.left <= stem.stemRect.right && stem.stemRect.left <= other.stemRect.right;
    }

    /// The sides of heads above each other form a stroke that ends with them, or in the flag below them. The stem on
    /// their other side goes on.
    bool IsSideOfHeads(const CLocStem& stroke, const CLocStem& stem) const
    {
        if (stroke.filledHeads != stem.filledHeads || stroke.HasBeams())
            return false;
        const int space = OneSpace(staff);
        CRect heads = stem.notesRect;
        heads.UnionWith(stroke.notesRect);
        const bool endsInFlag =
            stem.pointsDown && stem.flags > 0 && RectsOverlap(stem.flagRect, stroke.stemRect) && stroke.flags == 0;
        CRect reach = heads;
        // It may also be a piece of the stem itself, which was followed on along the heads of another voice.
        if (IsInOneLine(stem, stroke))
            reach.UnionWith(stem.stemRect);
        return stroke.stemRect.top >= reach.top - space / 4 &&
               (endsInFlag || stroke.stemRect.bottom <= reach.bottom + space / 4) &&
               std::max(heads.top - stem.stemRect.top, stem.stemRect.bottom - heads.bottom) > space;
    }

    /// The stem takes what it leads to, or what its own piece does. What is left to the stroke are heads of another
    /// voice, beside which it stands as well. Returns the stroke when there are none.
    const CLocStem* TakeHeads(CLocStem& stem, CLocStem& stroke) const
    {
        CRect reach = stem.stemRect;
        if (IsInOneLine(stem, stroke))
            reach.UnionWith(stroke.stemRect);
        reach.Grow(0, OneSpace(staff) / 2);
        for (CLocNote head : stroke.notes)
            if (const int y = head.headRect.Center().y; !stem.HasPosition(head.position) &&
                                                        head.filled == stem.filledHeads && y > reach.top &&
                                                        y < reach.bottom) {
                head.leftOfStem = head.headRect.Center().x < stem.stemRect.Center().x;
                stem.notes.Add(head); // unless the chord is full
            }
        stem.UpdateBoundRect();
        stroke.RemoveNotesByFill(!stem.filledHeads);
        UpdateFill(stroke);
        return stroke.notes.IsEmpty() ? &stroke : nullptr;
    }

    /// Half notes have no flag, whatever it was that looked like one.
    static void UpdateFill(CLocStem& stem)
    {
        stem.filledHeads = stem.FilledNotes() > 0;
        if (!stem.filledHeads)
            stem.flags = 0, stem.flagRect = {};
        stem.UpdateBoundRect();
    }

    bool HaveSameHeads() const
    {
        return a.notes.Count() == b.notes.Count() &&
               std::all_of(a.notes.begin(), a.notes.end(), [&](const CLocNote& head) {
                   return std::any_of(b.notes.begin(), b.notes.end(), [&](const CLocNote& other) {
                       return other.position == head.position && other.filled == head.filled;
                   });
               });
    }

    /// Both have been followed through the heads of full and of half notes. The highest one is of the upper voice.
    void DivideByFill()
    {
        CLocStem &up = a.pointsDown ? b : a, &down = a.pointsDown ? a : b;
        const int filled = up.FilledNotes();
        if (filled == 0 || filled == up.notes.Count())
            return;
        const bool isUpperFilled = up.notes[up.OrderedNotes()[0]].filled;
        up.RemoveNotesByFill(isUpperFilled), down.RemoveNotesByFill(!isUpperFilled);
        UpdateFill(up), UpdateFill(down);
    }

    /// Where the heads of two voices touch, one stem may have been followed through those of the other. They are
    /// filled, and its own are hollow, or the other way round.
    static void RemoveOddHeads(CLocStem& stem, const CLocStem& other)
    {
        const int otherFilled = other.FilledNotes();
        const bool isOtherAlike = otherFilled == 0 || otherFilled == other.notes.Count();
        HeadSet odd;
        int alike = 0;
        for (int i = 0; i < stem.notes.Count(); ++i) {
            const CLocNote& note = stem.notes[i];
            const auto isSame = [&](const CLocNote& head) {
                return head.position == note.position && head.filled == note.filled;
            };
            const int ofItsKind = note.filled ? stem.FilledNotes() : stem.notes.Count() - stem.FilledNotes();
            odd[i] = (ofItsKind == 1 || isOtherAlike) && ofItsKind < stem.notes.Count() &&
                     std::any_of(other.notes.begin(), other.notes.end(), isSame);
            alike = odd[i] ? ofItsKind : alike;
        }
        if (alike > 0 && int(odd.count()) == alike) {
            RemoveHeads(stem, odd);
            UpdateFill(stem);
        }
    }

    /// Both stems touch the heads of two voices in one column, but one of them may not have been seen from this stem.
    void AddHeadsBetween(CLocStem& stem, const CLocStem& other) const
    {
        const auto isOfOther = [&](const CLocNote& note) { return other.HasPosition(note.position); };
        if (stem.filledHeads != other.filledHeads || !std::all_of(stem.notes.begin(), stem.notes.end(), isOfOther))
            return;
        const int x = stem.stemRect.Center().x, reach = OneSpace(staff) / 4;
        for (CLocNote head : other.notes)
            if (const int side = head.leftOfStem ? head.headRect.left : head.headRect.right,
                y = head.headRect.Center().y;
                !stem.HasPosition(head.position) && std::abs(side - x) <= reach && y >= stem.stemRect.top &&
                y <= stem.stemRect.bottom) {
                head.leftOfStem = !head.leftOfStem;
                stem.notes.Add(head);
            }
        stem.UpdateBoundRect();
    }

    bool HaveSharedHeads() const { return sharedPositions.first <= sharedPositions.last; }
    const CLocStem* StemWithoutHeads() const { return a.notes.IsEmpty() ? &a : b.notes.IsEmpty() ? &b : nullptr; }

    /// The chord that holds both heads of a second knows whose accidental it is. From a stem that has only one of them,
    /// it looks like that one's, or the bracket around it like another accidental.
    bool IsAccidentalOfNeighbour(const CLocNote& head, const CLocStem& chord) const
    {
        const int closest = 9 * OneSpace(staff) / 10; // between the middles of two that stand side by side
        return head.HasAccidental() && std::any_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& other) {
                   return std::abs(other.position - head.position) == 1 && other.HasAccidental() &&
                          std::abs(other.accRect.Center().x - head.accRect.Center().x) < closest;
               });
    }

    /// Finds the heads that meet one of the other stem. Those that are the same share their accidental and dot.
    bool SharedHeads()
    {
        involvedOfA = involvedOfB = {};
        sharedPositions = {INT_MAX, INT_MIN};
        for (int i = 0; i < a.notes.Count(); ++i)
            for (int j = 0; j < b.notes.Count(); ++j) {
                CLocNote &own = a.notes[i], &other = b.notes[j];
                if (CRect both; !both.Intersect(own.headRect, other.headRect) ||
                                both.Width() < own.headRect.Width() / 5 || both.Height() < own.headRect.Height() / 6)
                    continue;
                involvedOfA[i] = involvedOfB[j] = true;
                if (own.position != other.position)
                    continue;
                sharedPositions = {std::min(sharedPositions.first, own.position),
                                   std::max(sharedPositions.last, own.position)};
                if (own.filled == other.filled && own.dots + other.dots == 1)
                    own.dotsRect.UnionWith(other.dotsRect), other.dotsRect = own.dotsRect, own.dots = other.dots = 1;
                if (IsAccidentalOfNeighbour(own, b))
                    own.ClearAccidental();
                if (IsAccidentalOfNeighbour(other, a))
                    other.ClearAccidental();
                const CLocNote marked = own.HasAccidental() ? own : other;
                for (CLocNote* note : {&own, &other})
                    if (!note->HasAccidental())
                        note->accidental = marked.accidental, note->accRect = marked.accRect;
            }
        return involvedOfA.any();
    }

    /// Returns whether the stems still meet afterwards.
    bool SettleMisplacedHeads()
    {
        while (SharedHeads()) {
            const bool changedA = RemoveMisplacedHeads(a, involvedOfA), changedB = RemoveMisplacedHeads(b, involvedOfB);
            if (!changedA && !changedB)
                return true;
        }
        return false;
    }

    /// A point for heads at one end on the side that suits it, and one for a fair length.
    int StemSupport(const CLocStem& stem, const CLocStem& other) const
    {
        const int space = OneSpace(staff), leftLead = stem.LeftNotes() - stem.RightNotes();
        const bool hangsDown = LengthAbove(stem) < space && LengthBelow(stem) > space && leftLead <= 0;
        const bool standsUp = LengthBelow(stem) < space && leftLead >= 0;
        const bool runsIntoFlag = !stem.pointsDown && other.pointsDown && other.flags > 0 &&
                                  RectsOverlap(other.flagRect, stem.stemRect) && LengthBelow(stem) > space;
        return (hangsDown || standsUp || runsIntoFlag) + (stem.stemRect.Height() > (4 * staff.height + 6) / 7);
    }

    bool IsFullStem(const CLocStem& stem) const { return stem.stemRect.Height() >= ShortestFullStem(staff); }

    static const CLocStem* GiveWay(CLocStem& stem)
    {
        const bool changed = RemoveHeadsIf(stem, [&](const CLocNote& note) { return !IsOnFittingSide(note, stem); });
        return !changed || stem.notes.IsEmpty() ? &stem : nullptr;
    }

    /// A stem that has been traced across a gap into the heads of the other one ends at the gap.
    bool CutOverlap()
    {
        CLocStem &up = a.pointsDown ? b : a, &down = a.pointsDown ? a : b;
        const CRect upper = up.stemRect, lower = down.stemRect;
        if (lower.top >= upper.bottom)
            return false;
        // A stem that leans has half an empty row, too, but that is no gap beyond its outermost head.
        const int space = OneSpace(staff);
        const auto findGap = [&](const CRect& stem, int from, int to, int head) {
            const auto clean = FindWhiteGap(*staff.image, stem, from, to, true);
            return clean ? clean : FindWhiteGap(*staff.image, stem, from, head, false);
        };
        const int highest = up.notesRect.top + space / 2, lowest = down.notesRect.bottom - space / 2;
        if (const auto gap = findGap(upper, upper.bottom, lower.top - space, std::max(lower.top - space, highest)))
            ClipStemToRange(up, upper.top, gap->first);
        if (const auto gap = findGap(lower, lower.top, upper.bottom + space, std::min(upper.bottom + space, lowest)))
            ClipStemToRange(down, gap->last, lower.bottom);
        return up.stemRect != upper || down.stemRect != lower;
    }

    static bool Reaches(const CLocStem& stem, const CLocNote& head)
    {
        return stem.stemRect.top < head.headRect.bottom && stem.stemRect.bottom > head.headRect.top;
    }

    /// One stem keeps only the shared head at which it begins, and the other has the rest, as far as it reaches.
    void DivideSharedHeads()
    {
        const bool bKeeps = (b.pointsDown && a.notes.Count() > 1) || b.notes.Count() == 1;
        CLocStem &keeper = bKeeps ? b : a, &other = bKeeps ? a : b;
        const int position = FirstHeadOf(keeper);
        RemoveHeadsIf(other, [&](const CLocNote& note) { return !Reaches(other, note); });
        HeadSet lost = bKeeps ? involvedOfB : involvedOfA;
        for (int i = 0; i < keeper.notes.Count(); ++i)
            lost[i] = lost[i] && keeper.notes[i].position != position && Reaches(other, keeper.notes[i]);
        RemoveHeads(keeper, lost);
        if (other.notes.Count() > 1 && !GoesOnTo(position, other) && !HasSecondBeside(position, other) &&
            !LeadsTo(position, other))
            RemoveHeadsIf(other, [&](const CLocNote& note) { return note.position == position; });
    }

    /// The sides of heads that touch look like a stem that goes on. So of those, it is the one next to the free end,
    /// and one farther from it only where the stem leads to that over paper.
    int FirstHeadOf(const CLocStem& keeper) const
    {
        const int direction = keeper.pointsDown ? 1 : -1;
        int position = keeper.pointsDown ? sharedPositions.first : sharedPositions.last;
        const auto distanceTo = [&](const CLocNote& note) { return direction * (note.position - position); };
        for (;;) {
            int next = MiddlePosition; // farther than any
            for (const CLocStem* stem : {&a, &b})
                for (const CLocNote& note : stem->notes)
                    if (const int distance = distanceTo(note); distance > 0)
                        next = std::min(next, distance);
            const int farther = position + direction * next;
            if (next < LeastDistance || farther < sharedPositions.first || farther > sharedPositions.last ||
                !keeper.HasPosition(farther))
                return position;
            position += direction * next;
        }
    }

    /// A stem ends with its heads. Where that of a chord goes on over paper to the last head, and that is one of the
    /// other voice, both share it. Two single heads must be farther apart: worn print joins them.
    static bool GoesOnTo(int position, const CLocStem& stem)
    {
        constexpr int LeastDistanceOfTwo = 6;
        const int least = stem.notes.Count() > 2 ? LeastDistance : LeastDistanceOfTwo;
        const auto isBeyond = [&](const CLocNote& note) {
            return stem.pointsDown ? note.position > position : note.position < position;
        };
        return std::none_of(stem.notes.begin(), stem.notes.end(), isBeyond) &&
               std::all_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   return note.position == position || std::abs(note.position - position) >= least;
               });
    }

    /// It is also sure where the stem can be seen alone between its last two heads: the outlines of two that stand a
    /// third apart draw back from it. Where worn print has joined them, they are wider.
    bool LeadsTo(int position, const CLocStem& stem) const
    {
        const CLocNote *last = nullptr, *next = nullptr;
        for (const CLocNote& note : stem.notes)
            if (note.position == position)
                last = &note;
            else if (!next || std::abs(note.position - position) < std::abs(next->position - position))
                next = &note;
        const bool hasFoundOtherVoice = sharedPositions.first < sharedPositions.last;
        if (hasFoundOtherVoice || !last || !next || next->leftOfStem != last->leftOfStem ||
            (next->position < position) != stem.pointsDown ||
            std::abs(next->headRect.left - last->headRect.left) > OneSpace(staff) / 6)
            return false;
        const auto [upper, lower] = std::minmax({last->headRect.Center().y, next->headRect.Center().y});
        int bareRows = 0;
        for (int y = std::max(upper, stem.stemRect.top); y < std::min(lower, stem.stemRect.bottom); ++y)
            if (const Run run = staff.image->RowRunAt(stem.stemRect.Center().x, y); run.black)
                bareRows += run.Length() <= stem.stemRect.Width() + 2;
        return 6 * bareRows >= OneSpace(staff);
    }

    /// A head stands on the wrong side of its stem only because its neighbour has the right one. So where the other
    /// voice has that neighbour, too, both share it.
    static bool HasSecondBeside(int position, const CLocStem& stem)
    {
        const auto isPushedAside = [&](const CLocNote& note) {
            return !IsOnFittingSide(note, stem) && std::abs(note.position - position) == 1 &&
                   std::none_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& other) {
                       return other.position != position && std::abs(other.position - note.position) == 1;
                   });
        };
        return std::any_of(stem.notes.begin(), stem.notes.end(), isPushedAside);
    }

    static constexpr int LeastDistance = 3; // steps, over which a stem can be seen; closer heads touch

    CLocStem &a, &b;
    const StaveParams& staff;
    HeadSet involvedOfA, involvedOfB;
    Interval sharedPositions;
};

/// The row between the heads of the two voices of a stem.
int SplitRow(const CLocStem& stem, const StaveParams& staff)
{
    FixedList<int, CLocStem::MostNotes> rows;
    const auto order = stem.OrderedNotes();
    int closest = 1;
    for (int i = 0; i < order.Count(); ++i) {
        rows.Add(stem.notes[order[i]].headRect.Center().y);
        if (i > 0 && stem.notes[order[i]].position == stem.notes[order[i - 1]].position)
            return (rows[i - 1] + rows[i] + 1) / 2;
        if (i > 1 && rows[i] - rows[i - 1] < rows[closest] - rows[closest - 1])
            closest = i;
    }
    if (const auto gap = FindWhiteGap(*staff.image, stem.stemRect, stem.notesRect.top, stem.notesRect.bottom, true))
        return std::max(rows[0] + 1, std::min((gap->first + gap->last) / 2, rows[rows.Count() - 1] - 1));
    return (rows[closest - 1] + rows[closest] + 1) / 2;
}

/// Moves the lower end of a stem, with the heads that pass the test, into a stem of its own.
template <class Test>
CLocStem SplitOff(CLocStem& upper, Test isOfLowerVoice)
{
    CLocStem lower = CLocStem::At(upper.stemRect);
    lower.valid = lower.pointsDown = true;
    lower.shared = upper.shared;
    lower.ledgerCount = upper.ledgerCount, lower.ledgerRect = upper.ledgerRect;
    std::swap(lower.ends[CLocStem::Lower], upper.ends[CLocStem::Lower]);
    std::swap(lower.segments[CLocStem::Lower], upper.segments[CLocStem::Lower]);
    if (upper.pointsDown)
        std::swap(lower.flags, upper.flags), std::swap(lower.flagRect, upper.flagRect);
    upper.pointsDown = false;
    for (const CLocNote& note : upper.notes)
        if (isOfLowerVoice(note))
            lower.notes.Add(note);
    upper.notes.RemoveIf(isOfLowerVoice);
    upper.UpdateNoteRects();
    lower.UpdateNoteRects();
    return lower;
}

CLocStem SplitStemByFill(CLocStem& stem)
{
    int count[2][2] = {}; // by fill and side
    int bottom[2] = {}, heights = 0;
    for (const CLocNote& note : stem.notes) {
        ++count[note.filled][!note.leftOfStem];
        bottom[note.filled] = std::max(bottom[note.filled], note.headRect.bottom);
        heights += note.headRect.Height();
    }
    const int *hollow = count[0], *filled = count[1], halfHead = heights / stem.notes.Count() / 2;
    const bool hollowGoDown = filled[StemEnd::Right] == 0 ||
                              (filled[StemEnd::Left] > 0 && hollow[StemEnd::Left] == 0) ||
                              (filled[StemEnd::Left] > 0 && hollow[StemEnd::Right] > 0 && bottom[1] < bottom[0]);
    CLocStem lower = SplitOff(stem, [&](const CLocNote& note) { return note.filled != hollowGoDown; });
    stem.stemRect.bottom = stem.notesRect.bottom - halfHead;
    lower.stemRect.top = lower.notesRect.top + halfHead;
    return lower;
}

CLocStem SplitStemAtRow(CLocStem& stem, int row)
{
    const CLocStem whole = stem;
    CLocStem lower = SplitOff(stem, [&](const CLocNote& note) {
        const auto isTwin = [&](const CLocNote& other) {
            return other.position == note.position && other.leftOfStem != note.leftOfStem;
        };
        return std::any_of(whole.notes.begin(), whole.notes.end(), isTwin) ? !note.leftOfStem
                                                                           : note.headRect.Center().y > row;
    });
    stem.stemRect.bottom = row;
    lower.stemRect.top = row + 1;
    return lower;
}

/// The heads of half notes may be wider than those of quarters. Then the stem of the lower voice stands a little
/// further to the right than that of the upper one, which it touches.
bool StepsAside(const CLocStem& stem, const CLocNote& upper, const CLocNote& lower, const CRunLengthImage& image)
{
    constexpr double LeastStep = 1.5, MostLean = 0.5; // pixels
    const int widest = 2 * stem.stemRect.Width() + 4;
    const auto middleOf = [&](int top, int bottom) -> std::optional<double> {
        double sum = 0;
        int rows = 0;
        for (int y = top; y < bottom; ++y)
            if (const Run run = image.BlackRunFrom(stem.stemRect.left, y);
                run.black && run.start < stem.stemRect.right && run.Length() <= widest)
                sum += (run.start + run.end) / 2., ++rows;
        return 2 * rows >= std::max(bottom - top, 4) ? std::optional(sum / rows) : std::nullopt;
    };
    const auto uprightAt = [&](int top, int bottom) -> std::optional<double> {
        const auto first = middleOf(top, (top + bottom) / 2), second = middleOf((top + bottom) / 2, bottom);
        return first && second && std::abs(*first - *second) <= MostLean ? std::optional((*first + *second) / 2)
                                                                         : std::nullopt;
    };
    const auto above = uprightAt(stem.stemRect.top + 2, stem.notesRect.top - 2),
               between = uprightAt(upper.headRect.bottom + 2, lower.headRect.top - 2);
    return above && between && *between - *above >= LeastStep;
}

/// A stem that has its full length ends there. What follows behind a gap is the next voice, even if it has a stem in
/// the same line. Returns the rows between them.
std::optional<Interval> GapBehindFullStem(const CLocStem& stem, const CLocNote& upper, const CLocNote& lower,
                                          const StaveParams& staff)
{
    constexpr double FullLength = 2.5, LeastGap = 0.3; // spaces, beyond a head and of paper
    const int from = upper.headRect.bottom, to = lower.headRect.top, space = staff.Space();
    if (to - from < FullLength * space)
        return std::nullopt;
    const auto gap = FindWhiteGap(*staff.image, stem.stemRect, from, lower.headRect.Center().y, true);
    if (!gap || gap->last - gap->first < LeastGap * space)
        return std::nullopt;
    return (stem.pointsDown ? gap->first - from : to - gap->last) >= FullLength * space ? gap : std::nullopt;
}

/// Filled and hollow heads are no chord. The stem of the upper ones ended so closely above the others, or even at them,
/// that it was followed on through theirs. Returns the rows between the two voices.
std::optional<Interval> GapBetweenVoices(const CLocStem& stem, const StaveParams& staff)
{
    constexpr int ShortestStem = 5, Octave = 7; // steps
    constexpr int MostInkOfHollowHead = 600;    // per mille of its box
    const auto order = stem.OrderedNotes();
    for (int i = 1; i < order.Count(); ++i) {
        const CLocNote &upper = stem.notes[order[i - 1]], &lower = stem.notes[order[i]];
        const auto isOfItsVoice = [&](const CLocNote& note) {
            return note.filled == (note.headRect.top <= upper.headRect.top ? upper : lower).filled;
        };
        if (const auto gap = GapBehindFullStem(stem, upper, lower, staff))
            return gap;
        if (upper.filled == lower.filled || !std::all_of(stem.notes.begin(), stem.notes.end(), isOfItsVoice))
            continue;
        const int from = upper.headRect.bottom, to = lower.headRect.top;
        if (const auto paper = FindWhiteGap(*staff.image, stem.stemRect, from, to, true))
            return paper;
        if (StepsAside(stem, upper, lower, *staff.image))
            return Interval{from, from};
        // Octaves are chords, of which worn print may have hollowed one head. But no half note has a beam.
        const int distance = upper.position - lower.position;
        const bool isPlain =
            stem.HasBeams() &&
            staff.image->BlackPerMille(RectToXYWH((upper.filled ? lower : upper).headRect)) <= MostInkOfHollowHead;
        return distance >= ShortestStem && (distance != Octave || isPlain) ? std::optional(Interval{to, to})
                                                                           : std::nullopt;
    }
    return std::nullopt;
}

CLocStem SplitStemAtGap(CLocStem& stem, Interval gap, const StaveParams& staff)
{
    const CRect whole = stem.stemRect;
    const int left = stem.LeftNotes(), right = stem.RightNotes(), usual = 7 * staff.Space() / 2;
    CLocStem lower = SplitOff(stem, [&](const CLocNote& note) { return note.headRect.Center().y > gap.first; });
    stem.stemRect.bottom = gap.first;
    lower.stemRect.top = gap.last + 1;
    // Where both stems point the same way, the shorter one lies on that of the beamed notes.
    if (right == 0 && stem.HasBeams() && IsTooShort(lower, staff))
        lower.stemRect.top = std::max(whole.top, lower.notesRect.Center().y - usual);
    else if (left == 0 && lower.HasBeams() && IsTooShort(stem, staff))
        stem.stemRect.bottom = std::min(whole.bottom, stem.notesRect.Center().y + usual);
    stem.UpdateDirection();
    lower.UpdateDirection();
    return lower;
}

/// Whether the middle of each head is as full or as open as clean print has it.
bool LeaveNoDoubtOfFill(const CLocStem& stem, const StaveParams& staff)
{
    constexpr int LeastOfFull = 980, MostOfHollow = 500; // per mille
    const int side = 2 * staff.Space() / 5 + 1;
    return std::all_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
        const int ink = staff.image->BlackPerMille(
            RectToXYWH(CRect(note.headRect.Center() - CPoint(side / 2, side / 2), CSize(side, side))));
        return note.filled ? ink >= LeastOfFull : ink <= MostOfHollow;
    });
}

/// The heads of a chord are all hollow or all filled. Where two half notes touch, one of them may look filled. Only two
/// voices that share a stem have both on it, and then their ink leaves no doubt.
void SettleFill(CLocStem& stem, const StaveParams& staff)
{
    constexpr int LeastFilledInk = 750; // per mille of the box; a hollow head has about 500
    constexpr int LeastDistance = 3;    // steps, between heads that do not touch
    const int filled = stem.FilledNotes();
    if (filled == 0 || filled == stem.notes.Count() ||
        (!stem.HasBeams() && stem.flags == 0 && LeaveNoDoubtOfFill(stem, staff)))
        return;
    const bool mostAreHollow = 2 * filled < stem.notes.Count();
    const auto touchesAnother = [&](const CLocNote& note) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& other) {
            return &other != &note && std::abs(other.position - note.position) < LeastDistance;
        });
    };
    for (CLocNote& note : stem.notes)
        note.filled = (!mostAreHollow || (note.filled && !touchesAnother(note))) &&
                      staff.image->BlackPerMille(RectToXYWH(note.headRect)) >= LeastFilledInk;
}

/// The strokes of two letters, one below the other, look like the stem of the "o" beside them.
bool JoinsTwoVerses(const CLocStem& stem, const StaffLocData& data)
{
    const CRect& stroke = stem.stemRect;
    const int inset = data.context.Space() / 4;
    const auto verseAt = [&](int y) -> const LineResult* {
        const auto holdsPoint = [&](const SymbolResult& word) { return word.rect.Contains({stroke.Center().x, y}); };
        for (const LineResult& line : data.owner.TextLines())
            if (std::any_of(line.begin(), line.end(), holdsPoint) && ReadsLikeVerse(line))
                return &line;
        return nullptr;
    };
    const LineResult *const upper = verseAt(stroke.top + inset), *const lower = verseAt(stroke.bottom - inset);
    return upper != nullptr && lower != nullptr && upper != lower;
}

/// Beside the C of "C#", the strokes of the sharp look like a stem. That of a note below or above it reaches to the
/// staff.
bool IsOfChordName(const CLocStem& stem, const StaffLocData& data)
{
    return LiesInChordName(data.owner, BoundsOf(stem.stemRect, stem.notesRect));
}

} // namespace

bool IsTooShort(const CLocStem& stem, const StaveParams& staff)
{
    return stem.stemRect.Height() <= ((stem.HasBeams() ? 3 : 4) * staff.height + 4) / 8;
}

bool CheckStem(CLocStem& stem, const StaffLocData& data)
{
    const StaveParams& staff = data.context;
    RemoveHeadsInAccidentals(stem);
    stem.UpdateDirection();
    RemoveMisplacedHeads(stem);
    SettleFill(stem, staff);
    stem.filledHeads = stem.FilledNotes() > 0;
    if (stem.HasBeams() || stem.flags > 0) // whose loop looks like a hollow head
        stem.RemoveNotesByFill(stem.filledHeads);
    if (stem.notes.IsEmpty() || HasHeadsAtFreeEnd(stem, staff) || IsTooShort(stem, staff) ||
        JoinsTwoVerses(stem, data) || IsOfChordName(stem, data))
        return true;
    if (stem.filledHeads && stem.flags > 0)
        RemoveHeadsInFlag(stem);
    stem.UpdateDots();
    if (stem.pointsDown)
        stem.stemRect.top = std::max(stem.stemRect.top, stem.notesRect.top);
    else
        stem.stemRect.bottom = std::min(stem.stemRect.bottom, stem.notesRect.bottom);
    FindMarks(stem, data);
    ClearLineMarks(stem, stem.ledgerRect, staff);
    stem.UpdateBoundRect();
    return false;
}

const CLocStem* AccidentalCutsStem(CLocStem& a, CLocStem& b, const StaveParams& staff)
{
    if (a.stemRect.left < b.stemRect.right && b.stemRect.left < a.stemRect.right)
        return nullptr;
    CLocStem &left = a.stemRect.left < b.stemRect.left ? a : b, &right = &left == &a ? b : a;
    for (const CLocNote& owner : right.notes) {
        const CRect& accidental = owner.accRect;
        if (!owner.HasAccidental() || !RectsOverlap(accidental, left.stemRect))
            continue;
        if (left.stemRect.top < accidental.top)
            ClipStemToRange(left, 0, accidental.top);
        else
            ClipStemToRange(left, accidental.bottom, INT_MAX);
        RemoveHeadsIf(left, [&](const CLocNote& note) {
            CRect both;
            both.Intersect(note.headRect, accidental);
            return std::min(both.Width(), both.Height()) >= (staff.height + 4) / 8;
        });
        if (left.stemRect.Height() < ShortestFullStem(staff) || left.notes.IsEmpty())
            return &left;
    }
    return nullptr;
}

const CLocStem* FlagCoversHeads(CLocStem& a, CLocStem& b, const StaveParams& staff)
{
    for (CLocStem* other : {&b, &a}) {
        const CLocStem& flagged = other == &a ? b : a;
        if (flagged.flags == 0 || !RectsOverlap(flagged.stemRect, other->notesRect))
            continue;
        const int distance = other->stemRect.left - flagged.stemRect.left;
        if (flagged.pointsDown == other->pointsDown && distance > 0 && distance < staff.height / 3 &&
            other->RightNotes() == 0)
            return other;
        RemoveHeadsIf(*other, [&](const CLocNote& note) {
            return !note.filled && RectsOverlap(note.headRect, flagged.flagRect);
        });
        if (other->notes.IsEmpty())
            return other;
    }
    return nullptr;
}

const CLocStem* ResolveStemPair(CLocStem& a, CLocStem& b, const StaveParams& staff)
{
    return RectsOverlap(a.notesRect, b.notesRect) ? StemPair(a, b, staff).Resolve() : nullptr;
}

bool NeedsSplit(const CLocStem& stem, const StaveParams& staff)
{
    const bool hasTwoBeams = stem.ends[CLocStem::Upper].HasBeams() && stem.ends[CLocStem::Lower].HasBeams();
    const bool hasHeadsInMiddle = stem.LeftNotes() > 0 && stem.RightNotes() > 0 &&
                                  std::min(LengthAbove(stem), LengthBelow(stem)) >= 3 * staff.height / 8;
    return stem.notes.Count() >= 2 && (hasTwoBeams || hasHeadsInMiddle || GapBetweenVoices(stem, staff));
}

CLocStem SplitStem(CLocStem& stem, const StaveParams& staff)
{
    const bool isMixed = stem.FilledNotes() > 0 && stem.FilledNotes() < stem.notes.Count();
    const std::optional<Interval> gap = GapBetweenVoices(stem, staff);
    CLocStem lower = gap       ? SplitStemAtGap(stem, *gap, staff)
                     : isMixed ? SplitStemByFill(stem)
                               : SplitStemAtRow(stem, SplitRow(stem, staff));
    for (CLocStem* part : {&stem, &lower}) {
        part->filledHeads = part->FilledNotes() > 0;
        part->UpdateBoundRect();
    }
    return lower;
}

} // namespace vx
