// A stem between two staves is given to both, because its heads are found from the lines of a staff. Afterwards one of
// them keeps it, and stems that claim the same ink are reconciled.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/DotDetection.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemConflicts.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemPasses.h"

namespace vx {

namespace {

constexpr int SameHeadOverlap = 750; // per mille, of the heads that two staves have found at one place

constexpr int WidestBreak = 2; // rows between the ends of a broken stem

/// Where a worn or skewed scan has moved a part of a stem sideways, each staff has found the piece nearer to it.
bool ContinuesBelow(const CRect& upper, const CRect& lower)
{
    return upper.top < lower.top && upper.bottom < lower.bottom && lower.top <= upper.bottom + WidestBreak &&
           std::abs(lower.left - upper.left) <= 1 && std::abs(lower.right - upper.right) <= 1;
}

void JoinBrokenStems(StaffLocData& upper, StaffLocData& lower)
{
    for (CLocStem& above : upper.stems)
        for (CLocStem& below : lower.stems)
            if (!above.shared && !below.shared && ContinuesBelow(above.stemRect, below.stemRect)) {
                CRect whole = above.stemRect;
                whole.UnionWith(below.stemRect);
                above.stemRect = above.boundRect = below.stemRect = below.boundRect = whole;
                above.shared = below.shared = true;
            }
}

bool ReachesUp(const CRect& stem, const StaveParams& own, const StaveParams& upper)
{
    const int gapTop = upper.LinesAt(stem.left).Bottom(), gapBottom = own.LinesAt(stem.left).Top();
    return stem.top < (gapTop + gapBottom + 1) / 2 &&
           (stem.bottom < gapBottom + own.height / 2 || stem.top < gapTop + upper.height / 2);
}

bool ReachesDown(const CRect& stem, const StaveParams& own, const StaveParams& lower)
{
    const int gapTop = own.LinesAt(stem.left).Bottom(), gapBottom = lower.LinesAt(stem.left).Top();
    return stem.bottom > gapTop + ((gapBottom - gapTop) * 3 + 5) / 10 &&
           (stem.top > gapTop - own.height / 2 || stem.bottom > gapBottom - lower.height / 2);
}

int DistanceFrom(const StaffSegment& lines, const CRect& head)
{
    const int y = head.Center().y;
    return std::max({lines.Top() - y, y - lines.Bottom(), 0});
}

/// Between the two staves of a pianist, a head belongs to the nearer one.
bool BelongsTo(const StaveParams& staff, const StaveParams& other, const CRect& head, int timesNearer = 1)
{
    const int x = head.Center().x;
    return staff.LineCount() == 5 && other.LineCount() == 5 && // and not notes above tablature
           timesNearer * DistanceFrom(staff.LinesAt(x), head) < DistanceFrom(other.LinesAt(x), head);
}

/// The heads of a stem that belong to the neighbouring staff are taken from the copy there, which has measured them
/// against the right lines. A stem without a head elsewhere stays as it is.
void CrossStaffPositions(CLocStem& stem, const CLocStem& copy, const StaveParams& own, const StaveParams& neighbour,
                         int staffShift)
{
    stem.shared = false;
    const StaffSegment lines = neighbour.LinesAt(stem.stemRect.left);
    const auto isOnNeighbour = [&](const CLocNote& note) {
        return DistanceFrom(lines, note.headRect) <= 3 * neighbour.Space() / 4 ||
               BelongsTo(neighbour, own, note.headRect);
    };
    if (std::all_of(stem.notes.begin(), stem.notes.end(), isOnNeighbour))
        return;
    stem.notes.RemoveIf(isOnNeighbour);
    for (CLocNote note : copy.notes)
        if (isOnNeighbour(note)) {
            note.staffShift = staffShift;
            stem.notes.Add(note);
        }
    stem.UpdateBoundRect();
}

/// Whether each ledger line is printed that a staff would need for the heads of a stem.
bool HasAllLedgerLines(const CLocStem& stem, const StaffLocData& staff)
{
    return std::all_of(stem.notes.begin(), stem.notes.end(),
                       [&](const CLocNote& note) { return HasLedgerLinesTo(note.headRect, staff.context); });
}

enum class Keeper
{
    Undecided,
    Upper,
    Lower
};

bool HasHeadOn(const CLocStem& stem, const StaffLocData& staff)
{
    return std::any_of(stem.notes.begin(), stem.notes.end(),
                       [&](const CLocNote& note) { return staff.OverlapsStaff(RectToXYWH(note.headRect)); });
}

/// From the staff to the ledger lines of a stem that hangs on it, or to its heads when they need none.
int DistanceOf(const CLocStem& stem, const StaffLocData& staff)
{
    return staff.DistanceToStaff(RectToXYWH(stem.ledgerRect.IsEmpty() ? stem.notesRect : stem.ledgerRect));
}

Keeper LowerIf(bool condition) { return condition ? Keeper::Lower : Keeper::Upper; }

/// Two neighbouring staves.
class StaffPair
{
public:
    StaffPair(StaffLocData& upper, StaffLocData& lower) : set(upper.owner), upper(upper), lower(lower) {}

    /// A rest may cover a head so that only the farther staff knows it, whose lines lead to it from another side.
    void GiveHeadsToNearerStaff()
    {
        for (CLocStem& above : upper.stems)
            for (CLocStem& below : lower.stems)
                if (above.shared && below.shared && above.stemRect == below.stemRect &&
                    above.notes.IsEmpty() != below.notes.IsEmpty())
                    above.notes.IsEmpty() ? GiveHeads(below, lower, above, upper)
                                          : GiveHeads(above, upper, below, lower);
    }

    /// Stems in which both staves have found the same number of heads.
    void SettleEqualCopies()
    {
        for (int j = upper.StemCount() - 1; j >= 0; --j)
            for (int k = 0; k < lower.StemCount(); ++k)
                if (const Keeper keeper = ChooseSharedStemKeeper(upper.stems[j], lower.stems[k]);
                    keeper != Keeper::Undecided) {
                    keeper == Keeper::Upper ? set.RemoveStemRecord(lower.staffIndex, k)
                                            : set.RemoveStemRecord(upper.staffIndex, j);
                    break;
                }
    }

    void SettleOtherCopies()
    {
        for (int k = lower.StemCount() - 1; k >= 0; --k) {
            CLocStem& below = lower.stems[k];
            const auto above = std::find_if(upper.stems.begin(), upper.stems.end(), [&](const CLocStem& stem) {
                return below.shared && stem.shared && RectsOverlap(stem.stemRect, below.stemRect);
            });
            if (above == upper.stems.end())
                continue;
            if (KeeperOf(*above, below) == Keeper::Lower) {
                CrossStaffPositions(below, *above, lower.context, upper.context, -1);
                set.RemoveStemRecord(upper.staffIndex, int(above - upper.stems.begin()));
            }
            else {
                CrossStaffPositions(*above, below, upper.context, lower.context, +1);
                set.RemoveStemRecord(lower.staffIndex, k);
            }
        }
    }

    void SettleCollisions()
    {
        for (int k = lower.StemCount() - 1; k >= 0; --k)
            for (int j = upper.StemCount() - 1; j >= 0; --j) {
                CLocStem &above = upper.stems[j], &below = lower.stems[k];
                if (!RectsOverlap(above.boundRect, below.boundRect))
                    continue;
                const CLocStem* loser = AccidentalCutsStem(below, above, lower.context);
                const bool touch = RectsOverlap(above.notesRect, below.notesRect) ||
                                   RectsOverlap(above.notesRect, below.stemRect) ||
                                   RectsOverlap(above.stemRect, below.notesRect);
                // The upper staff may have read the top of a chord that stands on the lower one.
                const bool isOfLower = HasHeadOn(below, lower) && !HasHeadOn(above, upper);
                if (loser == &above || (!loser && touch && isOfLower)) {
                    set.RemoveStemRecord(upper.staffIndex, j);
                }
                else if (loser || touch) {
                    set.RemoveStemRecord(lower.staffIndex, k);
                    break;
                }
            }
    }

private:
    static void GiveHeads(CLocStem& from, const StaffLocData& farther, CLocStem& to, StaffLocData& nearer)
    {
        const auto isNearer = [&](const CLocNote& note) {
            return DistanceFrom(nearer.context.LinesAt(note.headRect.Center().x), note.headRect) <=
                       nearer.context.Space() &&
                   BelongsTo(nearer.context, farther.context, note.headRect);
        };
        if (!std::all_of(from.notes.begin(), from.notes.end(), isNearer))
            return;
        for (const CLocNote& note : from.notes) {
            NoteSlot slot{note.headRect, !note.leftOfStem, StaffPositionOf(nearer.context, note.headRect)};
            CompleteWithHead(to, CLocNote::In(slot, note.filled), nearer);
        }
        if (!to.notes.IsEmpty())
            from.notes.Clear();
    }

    /// One with heads on a staff may have others at the ledger lines of the neighbour.
    bool IsChordOfBoth(const CLocStem& above, const CLocStem& below) const
    {
        constexpr int TimesNearer = 2;
        const auto hasHeadNear = [](const CLocStem& stem, const StaffLocData& staff, const StaffLocData& other) {
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                return BelongsTo(staff.context, other.context, note.headRect, TimesNearer);
            });
        };
        const bool isOnUpper = HasHeadOn(above, upper), isOnLower = HasHeadOn(below, lower);
        return (isOnUpper && isOnLower) || (isOnUpper && hasHeadNear(below, lower, upper)) ||
               (isOnLower && hasHeadNear(above, upper, lower));
    }

    Keeper ChooseSharedStemKeeper(const CLocStem& above, const CLocStem& below) const
    {
        const int count = above.notes.Count();
        if (!above.shared || !below.shared || above.stemRect != below.stemRect || count != below.notes.Count())
            return Keeper::Undecided;
        if (IsChordOfBoth(above, below))
            return Keeper::Undecided;
        if (HasHeadOn(above, upper) || HasHeadOn(below, lower))
            return LowerIf(HasHeadOn(below, lower));

        for (const Keeper keeper : {KeeperWithLedgerLines(above, below), KeeperOfBeam(above, below)})
            if (keeper != Keeper::Undecided)
                return keeper;

        // A staff that takes the lines of the other one for ledger lines does not own the stem.
        const XYWHRect ledgersOfUpper = RectToXYWH(above.ledgerRect), ledgersOfLower = RectToXYWH(below.ledgerRect);
        if (!ledgersOfUpper.IsEmpty() && !ledgersOfLower.IsEmpty() &&
            lower.OverlapsStaff(ledgersOfUpper) != upper.OverlapsStaff(ledgersOfLower))
            return LowerIf(lower.OverlapsStaff(ledgersOfUpper));

        // Far from both, the ledger lines of the owner begin beside it.
        const int x = above.stemRect.Center().x;
        const int upperEnd = upper.context.LinesAt(x).Bottom() + 3 * upper.context.Space() / 2,
                  lowerEnd = lower.context.LinesAt(x).Top() - 3 * lower.context.Space() / 2;
        if (above.ledgerCount > 0 && below.ledgerCount > 0 && above.notesRect.Center().y > upperEnd &&
            below.notesRect.Center().y < lowerEnd) {
            const bool beginAtUpper = above.ledgerRect.top<upperEnd, beginAtLower = below.ledgerRect.bottom> lowerEnd;
            if (beginAtUpper != beginAtLower)
                return LowerIf(beginAtLower);
        }

        const int middle = set.StaffGapY(upper.staffIndex, above.stemRect.left);
        int headsBelow = 0;
        for (int i = 0; i < count; ++i) {
            if (OverlapOfSmaller(above.notes[i].headRect, below.notes[i].headRect) < SameHeadOverlap)
                return LowerIf(DistanceOf(below, lower) < DistanceOf(above, upper));
            headsBelow += above.notes[i].headRect.Center().y > middle;
        }
        return LowerIf(2 * headsBelow >= count);
    }

    /// Between the staves only the owner has printed all ledger lines up to the heads.
    Keeper KeeperWithLedgerLines(const CLocStem& above, const CLocStem& below) const
    {
        const bool isOfUpper = HasAllLedgerLines(above, upper), isOfLower = HasAllLedgerLines(below, lower);
        return isOfUpper == isOfLower ? Keeper::Undecided : LowerIf(isOfLower);
    }

    /// The one staff on which the other stems on its side of the beam have their heads.
    Keeper KeeperOfBeam(const CLocStem& above, const CLocStem& below) const
    {
        const auto isCopy = [&](const CLocBeamPage::Stem& stem) {
            const CLocStem* const record = &set.StemRecordOf(stem.staff, stem.index);
            return record == &above || record == &below;
        };
        bool isOnUpper = false, isOnLower = false;
        for (const CLocBeamPage& beam : set.beams.Beams()) {
            const auto own = std::find_if(beam.stems.begin(), beam.stems.end(), isCopy);
            for (const CLocBeamPage::Stem& other : beam.stems)
                if (own != beam.stems.end() && other.side == own->side) {
                    isOnUpper |= HasHeadOn(set.StemRecordOf(other.staff, other.index), upper);
                    isOnLower |= HasHeadOn(set.StemRecordOf(other.staff, other.index), lower);
                }
        }
        return isOnUpper == isOnLower ? Keeper::Undecided : LowerIf(isOnLower);
    }

    Keeper KeeperOf(const CLocStem& above, const CLocStem& below) const
    {
        if (!HasHeadOn(above, upper) && !HasHeadOn(below, lower))
            for (const Keeper keeper : {KeeperWithLedgerLines(above, below), KeeperOfBeam(above, below)})
                if (keeper != Keeper::Undecided)
                    return keeper;
        const int x = below.boundRect.Center().x;
        const int gapTop = upper.context.LinesAt(x).Bottom(), gapBottom = lower.context.LinesAt(x).Top();
        const int intoUpper = gapTop - below.boundRect.top, intoLower = below.boundRect.bottom - gapBottom;
        if (intoUpper > 0 || intoLower > 0)
            return LowerIf(intoUpper < intoLower);

        const int gap = gapBottom - gapTop, middle = (gapTop + gapBottom + 1) / 2, heads = below.notesRect.Center().y;
        if (heads < gapTop + gap / 4 || heads >= gapBottom - gap / 4)
            return LowerIf(heads >= middle);
        if (above.ledgerCount == 0 || below.ledgerCount == 0)
            return LowerIf(above.ledgerCount == 0 && (below.ledgerCount > 0 || heads > middle));
        return KeeperByLedgerLines(above, below, {gapTop, gapBottom});
    }

    /// Both staves have found ledger lines; those of the owner begin at it.
    Keeper KeeperByLedgerLines(const CLocStem& above, const CLocStem& below, Interval gap) const
    {
        const CRect &ofUpper = above.ledgerRect, &ofLower = below.ledgerRect;
        const int height = lower.context.height, middle = (gap.first + gap.last + 1) / 2,
                  heads = below.notesRect.Center().y;
        const int fromUpper = ofUpper.top - gap.first, fromLower = gap.last - ofLower.bottom;
        const std::pair<bool, Keeper> rules[] = {
            {std::max(ofUpper.bottom, ofLower.bottom) < gap.last - height / 2, Keeper::Upper},
            {std::min(ofUpper.top, ofLower.top) > gap.first + height / 2, Keeper::Lower},
            {fromUpper - height / 4 >= fromLower, Keeper::Lower},
            {fromLower - height / 4 >= fromUpper, Keeper::Upper},
            {below.stemRect.bottom < middle, Keeper::Upper},
            {below.stemRect.top > middle, Keeper::Lower},
            {ofUpper.bottom + height / 8 < ofLower.bottom && heads > middle, Keeper::Lower},
            {ofUpper.top < ofLower.top - height / 8 && heads < middle, Keeper::Upper},
        };
        for (const auto& [applies, keeper] : rules)
            if (applies)
                return keeper;
        if (below.ledgerCount == 1)
            return LowerIf(above.ledgerCount == 1 &&
                           below.notesRect.top - gap.first >= gap.last - below.notesRect.bottom);
        return LowerIf(above.ledgerCount == 1 ||
                       ofLower.Height() / (below.ledgerCount - 1) < ofUpper.Height() / (above.ledgerCount - 1));
    }

    CLocMgrSet& set;
    StaffLocData &upper, &lower;
};

bool LiesOnNote(const CRect& stroke, const CLocMgrSet& set)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems)
            for (const CLocNote& note : stem.notes)
                if (RectsOverlap(stroke, note.headRect) || RectsOverlap(stroke, note.accRect))
                    return true;
    return false;
}

void RemoveNotelessStems(StaffLocData& staff)
{
    CLocMgrSet& set = staff.owner;
    for (int index = staff.StemCount() - 1; index >= 0; --index)
        if (const CLocStem& stem = staff.stems[index]; stem.notes.IsEmpty()) {
            if (!LiesOnNote(stem.stemRect, set))
                set.barlines.AddCandidate(RectToXYWH(stem.stemRect));
            set.RemoveStemRecord(staff.staffIndex, index);
        }
}

/// One that lies on that of another voice is only believed where its heads have no stem of their own on the other side.
void DropStemOnOther(CLocStem& stem, const CLocStem& longer, const StaffLocData& staff)
{
    const auto hasHead = [](const CLocStem& other, const CLocNote& note) {
        return std::any_of(other.notes.begin(), other.notes.end(), [&](const CLocNote& head) {
            return head.position == note.position && MostlyOverlaps(head.headRect, note.headRect);
        });
    };
    const auto hasAllHeads = [&](const CLocStem& other) {
        return &other != &stem && &other != &longer && other.pointsDown != stem.pointsDown &&
               std::all_of(stem.notes.begin(), stem.notes.end(),
                           [&](const CLocNote& note) { return hasHead(other, note); });
    };
    if (!stem.HasBeams() && RectsOverlap(stem.stemRect, longer.stemRect) &&
        std::any_of(staff.stems.begin(), staff.stems.end(), hasAllHeads))
        stem.stemRect.top = stem.notesRect.top, stem.stemRect.bottom = stem.notesRect.bottom;
}

/// Of the stems of two voices that touch, only one may have a beam: then no flags were looked for.
void SplitStemRecords(StaffLocData& staff)
{
    const auto findMissedFlags = [&](CLocStem& stem) {
        if (stem.filledHeads && stem.flags == 0 && !stem.HasBeams())
            FindFlags(stem, staff), stem.UpdateBoundRect();
    };
    for (int index = staff.StemCount() - 1; index >= 0 && staff.StemCount() < StaffLocData::MostStems; --index)
        if (NeedsSplit(staff.stems[index], staff.context)) {
            staff.InsertStemAt(index + 1, SplitStem(staff.stems[index], staff.context));
            staff.owner.beams.RenumberAfterInsert(staff.staffIndex, index + 1, true);
            DropStemOnOther(staff.stems[index], staff.stems[index + 1], staff);
            DropStemOnOther(staff.stems[index + 1], staff.stems[index], staff);
            findMissedFlags(staff.stems[index]);
            findMissedFlags(staff.stems[index + 1]);
        }
}

bool HasHead(const CLocStem& stem, const CLocNote& head)
{
    return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
        return note.position == head.position && note.leftOfStem == head.leftOfStem;
    });
}

bool HasAllOf(const CLocStem& all, const CLocStem& some)
{
    return std::all_of(some.notes.begin(), some.notes.end(), [&](const CLocNote& head) { return HasHead(all, head); });
}

bool Touch(const CLocStem& a, const CLocStem& b)
{
    CRect reach = a.stemRect;
    reach.Grow(WidestBreak, WidestBreak);
    return RectsOverlap(reach, b.stemRect);
}

/// A stroke that was found in two pieces, and has grown to its whole length from both, has its heads twice.
const CLocStem* FindTwin(const CLocStem& right, const CLocStem& left)
{
    if (right.stemRect != left.stemRect)
        return nullptr;
    return HasAllOf(right, left) ? &left : HasAllOf(left, right) ? &right : nullptr;
}

/// So has one that was found once more beside itself, perhaps together with a stem of the other voice that touches it.
const CLocStem* FindTwinBeside(const CLocStem& a, const CLocStem& b, const StaffLocData& staff)
{
    if (a.pointsDown != b.pointsDown || !Touch(a, b))
        return nullptr;
    if (HasAllOf(a, b) && HasAllOf(b, a))
        return a.stemRect.Height() < b.stemRect.Height() ? &a : &b;
    if (!HasAllOf(a, b) && !HasAllOf(b, a))
        return nullptr;
    const CLocStem &larger = HasAllOf(a, b) ? a : b, &smaller = &larger == &a ? b : a;
    const auto isOfOtherVoice = [&](const CLocNote& head) {
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& other) {
            return other.pointsDown != larger.pointsDown && Touch(other, larger) && HasHead(other, head);
        });
    };
    const bool holdsBothVoices = std::all_of(larger.notes.begin(), larger.notes.end(), [&](const CLocNote& head) {
        return HasHead(smaller, head) || isOfOtherVoice(head);
    });
    if (holdsBothVoices)
        return &larger;
    const auto freeEnd = [](const CLocStem& stem) {
        return stem.pointsDown ? stem.stemRect.bottom : stem.stemRect.top;
    };
    return std::abs(freeEnd(larger) - freeEnd(smaller)) <= WidestBreak ? &smaller : nullptr;
}

/// The dots behind the heads of a chord stand above each other, and where a tie joins them they look like a stem.
bool ConsistsOfDotsOf(const CLocStem& stroke, const CLocStem& stem)
{
    CRect dots;
    int count = 0;
    for (const CLocNote& note : stem.notes)
        if (note.dots > 0 && RectsOverlap(note.dotsRect, stroke.stemRect))
            dots.UnionWith(note.dotsRect), ++count;
    return count > 1 && dots.Height() > 2 * stroke.stemRect.Height() / 3;
}

const CLocStem* LoserOf(CLocStem& right, CLocStem& left, const StaffLocData& staff)
{
    if (const CLocStem* const twin = FindTwin(right, left))
        return twin;
    if (const CLocStem* const twin = FindTwinBeside(right, left, staff))
        return twin;
    if (ConsistsOfDotsOf(right, left))
        return &right;
    for (const auto settle : {AccidentalCutsStem, FlagCoversHeads, ResolveStemPair})
        if (const CLocStem* loser = settle(right, left, staff.context))
            return loser;
    RemoveOverlappedAccidentals(right, left, staff.context);
    return nullptr;
}

void MergeOverlappingRecords(StaffLocData& staff)
{
    for (int r = 0; r < staff.StemCount(); ++r)
        for (int s = r + 1; s < staff.StemCount(); ++s) {
            CLocStem &right = staff.stems[r], &left = staff.stems[s];
            if (left.boundRect.right < right.boundRect.left - staff.context.height)
                break;
            if (const CLocStem* loser =
                    RectsOverlap(right.boundRect, left.boundRect) ? LoserOf(right, left, staff) : nullptr) {
                const bool rightGoes = loser == &right;
                if (right.stemRect == left.stemRect) // the neighbour has a copy of the stroke, whoever has found it
                    right.shared = left.shared = right.shared || left.shared;
                staff.owner.RemoveStemRecord(staff.staffIndex, rightGoes ? r : s);
                s = rightGoes ? r : s - 1;
            }
        }
}

/// Of a second, the head on a line has its dot in the space above, and not beside the other one.
bool IsDotOfNextStep(const CLocNote& note, const CLocNote& dotted)
{
    return dotted.position % 2 == 0 && note.position == dotted.position - 1 && note.dots > 0 &&
           RectsOverlap(note.dotsRect, dotted.dotsRect) && dotted.dotsRect.Center().y > dotted.headRect.Center().y;
}

/// Whether what looks like the dot of a note is a part of a later one: the rim of its hollow head, or its own dot,
/// where the two stand close together.
bool IsDotOfLaterNote(const CLocStem& later, const CLocNote& note, const CLocStem& stem, const CLocNote& dotted)
{
    // Heads side by side whose stems point away from each other may also be one chord of two voices.
    const bool maySoundTogether = !stem.pointsDown && later.pointsDown;
    const int gap = note.headRect.left - dotted.headRect.right;
    return (!note.filled && note.headRect.Contains(dotted.dotsRect.Center())) ||
           (5 * gap > (maySoundTogether ? 2 : 1) * dotted.headRect.Width() && note.dots > 0 &&
            RectsOverlap(note.dotsRect, dotted.dotsRect));
}

void LookForDotAbove(CLocNote& note, const StaffLocData& staff)
{
    const int s = staff.context.Space();
    const CRect& head = note.headRect;
    const XYWHRect dot = FindDotInWindow(staff.owner, staff.context,
                                         {head.right, head.Center().y - s, note.dotsRect.right + s / 4 - head.right, s},
                                         nullptr, 0, true);
    note.dots = dot.IsEmpty() ? 0 : 1;
    note.dotsRect = RectFromXYWH(dot);
}

/// The bar of a sharp, between its strokes, looks like the dot of the note before it, too.
void DropDotsOnLaterNotes(StaffLocData& staff)
{
    for (const CLocStem& owner : staff.stems)
        for (const CLocNote& note : owner.notes)
            for (CLocStem& stem : staff.stems)
                for (CLocNote& dotted : stem.notes)
                    if (dotted.dots == 1 && &owner != &stem && IsDotOfNextStep(note, dotted))
                        LookForDotAbove(dotted, staff);
                    else if (dotted.dots == 1 &&
                             ((note.HasAccidental() && note.accRect.Contains(dotted.dotsRect.Center())) ||
                              (&owner != &stem && IsDotOfLaterNote(owner, note, stem, dotted))))
                        dotted.dots = 0, dotted.dotsRect = {};
}

void DropRejectedRecords(CLocMgrSet& set)
{
    std::vector<std::vector<int>> rejected(set.StaffCount()); // from the last one
    ShareWork(set.StaffCount(), [&](int staff) {
        for (int index = set.StaffData(staff).StemCount() - 1; index >= 0; --index)
            if (CheckStem(set.StemRecordOf(staff, index), set.StaffData(staff)))
                rejected[staff].push_back(index);
    });
    for (int index = 0; index < set.StaffCount(); ++index) {
        for (const int stem : rejected[index])
            set.RemoveStemRecord(index, stem);
        StaffLocData& staff = set.StaffData(index);
        for (CLocStem& stem : staff.stems) // the marks are known only now
            for (const CLocStem& other : staff.stems)
                if (stem.marks != 0)
                    ClearLineMarks(stem, other.ledgerRect, staff.context);
    }
}

} // namespace

void ShareStemsWithNeighbours(CLocMgrSet& set)
{
    for (int staff = 0; staff + 1 < set.StaffCount(); ++staff)
        JoinBrokenStems(set.StaffData(staff), set.StaffData(staff + 1));
    for (const auto& staff : set.EachStaff())
        for (CLocStem& stem : staff->stems) {
            if (stem.shared)
                continue;
            for (const int direction : {-1, +1})
                for (StaffLocData* other : set.NeighboursAt(staff->staffIndex, direction, stem.stemRect.left))
                    if ((direction < 0 ? ReachesUp : ReachesDown)(stem.stemRect, staff->context, other->context))
                        other->InsertSharedStem(stem);
        }
}

void ResolveSharedStems(CLocMgrSet& set)
{
    const auto forEachStaff = [&](void (*step)(StaffLocData&)) {
        for (const auto& staff : set.EachStaff())
            step(*staff);
    };
    const auto forEachPair = [&](void (StaffPair::*step)()) {
        for (const auto& own : set.EachStaff()) { // an ossia meets both neighbours only in its own middle
            const StaffRecord& record = *own->context.record;
            const int x = (record.xStart + record.xEnd) / 2;
            for (StaffLocData* upper : set.NeighboursAt(own->staffIndex, -1, x))
                (StaffPair(*upper, *own).*step)();
            for (StaffLocData* lower : set.NeighboursAt(own->staffIndex, +1, x))
                if (record.ossiaStaff)
                    (StaffPair(*own, *lower).*step)();
        }
    };
    forEachPair(&StaffPair::GiveHeadsToNearerStaff);
    forEachStaff(RemoveNotelessStems);
    forEachPair(&StaffPair::SettleEqualCopies);
    forEachStaff(SplitStemRecords);
    forEachStaff(MergeOverlappingRecords);
    forEachPair(&StaffPair::SettleOtherCopies);
    forEachPair(&StaffPair::SettleCollisions);
    forEachStaff(DropDotsOnLaterNotes);
    DropRejectedRecords(set);
}

} // namespace vx
