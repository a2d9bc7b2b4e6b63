#include "Recognition/notes/NoteSlots.h"

#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

constexpr int LooseHeadDistance = 3; // columns between a head and a thin stem
constexpr double EqualScores = 0.001;

/// The lines on that side of the stem which has more ledger lines.
LinesBeside LinesAlong(const CLocStem& stem, Interval rows, int headWidth, const StaveParams& staff)
{
    const int x = (stem.stemRect.left + stem.stemRect.right + 1) / 2;
    const int outer = (5 * headWidth + 2) / 4, inner = (headWidth + 2) / 4;
    const std::array beams{BeamedStemPart(stem, CLocStem::Upper), BeamedStemPart(stem, CLocStem::Lower)};
    const StaffSegment lines = staff.LinesAt(x);
    const LinesBeside left =
        FindLinesBeside({x - outer + 1, rows.first, x + inner - 2, rows.last}, lines, staff, beams);
    const LinesBeside right = FindLinesBeside({x - inner, rows.first, x + outer, rows.last}, lines, staff, beams);
    if (left.ledgerCount != right.ledgerCount)
        return left.ledgerCount > right.ledgerCount ? left : right;
    // A tie that begins beside the stem looks like a ledger line, but doesn't reach it.
    const auto reachesStem = [&](const LinesBeside& side, int column) {
        const auto hasInk = [&](int y) { return staff.image->BlackCount(CRect(column, y - 1, column + 2, y + 2)) > 0; };
        return side.ledgerCount == 0 || (hasInk(side.extent.top) && hasInk(side.extent.bottom - 1));
    };
    const bool leftReaches = reachesStem(left, stem.stemRect.left - 3);
    if (leftReaches != reachesStem(right, stem.stemRect.right + 1))
        return leftReaches ? left : right;
    return left.rows.Count() <= right.rows.Count() ? left : right;
}

/// No head lies beyond the middle of the innermost beam line.
Interval RowsClearOfBeams(const CLocStem& stem, Interval rows)
{
    const StemEnd &upper = stem.ends[CLocStem::Upper], &lower = stem.ends[CLocStem::Lower];
    for (const StemEnd::Side side : {StemEnd::Left, StemEnd::Right}) {
        if (upper.beams[side] > 0)
            rows.first = std::max(rows.first, upper.lastBeamY[side] - upper.beamThickness / 2);
        if (lower.beams[side] > 0)
            rows.last = std::min(rows.last, lower.lastBeamY[side] - lower.beamThickness / 2);
    }
    return rows;
}

/// The positions of the heads on one side of a stem. Old engravers set ledger lines and the heads beyond them farther
/// from the staff than the spaces say, so what is drawn behind the stem decides: there a ledger line goes on.
class SlotPositions
{
public:
    SlotPositions(const CRect& stem, bool rightOfStem, const LinesBeside& lines, const StaveParams& staff)
        : stem(stem), rightOfStem(rightOfStem), lines(lines), staff(staff), own(staff.LinesAt(stem.Center().x))
    {}

    /// Where nothing is drawn in the row of a line, and the last line before it is, the head stands loosely above or
    /// below that one.
    int InRow(int index) const
    {
        const int inner = index + Inwards(lines.rows[index]), position = PositionOf(index);
        const bool isLoose = !IsDrawn(index) && inner >= 0 && inner < lines.rows.Count() && IsDrawn(inner);
        return isLoose ? (position + PositionOf(inner)) / 2 : position;
    }

    /// In a row above that of a line, which may be one more than there are. What is drawn there instead of the next
    /// line towards the staff is a distant first ledger line.
    int InSpaceAbove(int index, int row) const
    {
        const int inner = row < own.Top() ? index : index - 1;
        const bool isOnLine = inner >= 0 && inner < lines.rows.Count() && IsFirstLedgerLine(inner) && !IsDrawn(inner) &&
                              GoesOnBehindStem(row, staff.Space() / 6);
        return isOnLine ? PositionOf(inner) : PositionOf(index) + 1;
    }

private:
    int PositionOf(int index) const { return lines.topPosition - 2 * index; }
    int Inwards(int row) const { return row < own.Top() ? 1 : -1; }

    bool IsFirstLedgerLine(int index) const
    {
        const int row = lines.rows[index], inner = index + Inwards(row);
        return (row < own.Top() || row > own.Bottom()) && inner >= 0 && inner < lines.rows.Count() &&
               lines.rows[inner] >= own.Top() && lines.rows[inner] <= own.Bottom();
    }

    bool IsDrawn(int index) const
    {
        const int row = lines.rows[index];
        const bool isSeen = lines.ledgerCount > 0 && row >= std::min(lines.extent.top, own.Top()) &&
                            row < std::max(lines.extent.bottom, own.Bottom());
        return isSeen || (row >= own.Top() && row <= own.Bottom()) || GoesOnBehindStem(row, staff.Space() / 3);
    }

    /// Something thicker there may hide a line.
    bool GoesOnBehindStem(int row, int reach) const
    {
        const auto hasInk = [&](int x) {
            return staff.image->BlackCount(CRect(x, row - reach, x + 1, row + reach + 1)) > 0;
        };
        return rightOfStem ? hasInk(stem.left - 2) || hasInk(stem.left - 3)
                           : hasInk(stem.right + 1) || hasInk(stem.right + 2);
    }

    const CRect stem;
    const bool rightOfStem;
    const LinesBeside& lines;
    const StaveParams& staff;
    const StaffSegment own;
};

void AddSlots(CLocStem& stem, bool rightOfStem, int width, const LinesBeside& lines, Interval rows,
              const StaveParams& staff)
{
    const int left = rightOfStem ? stem.stemRect.right : stem.stemRect.left - width;
    const auto add = [&](int centre, int height, int position) {
        const CRect rect(CPoint(left, centre - height / 2), CSize(width, height));
        if (centre < rows.last - height / 4 && rect.top >= 0 && rect.bottom < staff.image->Height())
            stem.noteSlots.Add({staff.image->Clipped(rect), rightOfStem, position});
    };
    const StaffSegment own = staff.LinesAt(stem.stemRect.Center().x);
    int gap = own.lineCount > 1 ? (own.Height() + 2) / (own.lineCount - 1) : staff.Space();
    int height = own.lineCount > 1 ? gap - 2 : gap;

    const SlotPositions positions(stem.stemRect, rightOfStem, lines, staff);
    const int count = lines.rows.Count();
    const int first = int(std::lower_bound(lines.rows.begin(), lines.rows.end(), rows.first) - lines.rows.begin());
    for (int i = first; i < count; ++i) {
        const int line = lines.rows[i];
        if (i == first && line - rows.first > 3 * gap / 4) {
            const int gapAbove = i > 0 ? line - lines.rows[i - 1] : gap;
            add(line - gapAbove / 2, i > 0 ? std::min(gapAbove - 2, staff.Space()) : height,
                positions.InSpaceAbove(i, line - gapAbove / 2));
        }
        const bool isOnRim = line - rows.first <= gap / 4;
        if (i + 1 < count && (i > first || isOnRim)) {
            gap = lines.rows[i + 1] - line;
            height = std::min((7 * gap + 4) / 8, staff.Space());
        }
        if (!isOnRim)
            add(line, height, positions.InRow(i));
        add(line + gap / 2, height, positions.InSpaceAbove(i + 1, line + gap / 2));
    }
}

/// Of two heads at one position at an end of the stem, only the one on the side that suits that end stays.
void RemoveDoubledHeads(CLocStem& stem)
{
    for (int k = 0; k < stem.notes.Count(); ++k)
        for (int l = k + 1; l < stem.notes.Count(); ++l) {
            const CLocNote &first = stem.notes[k], &second = stem.notes[l];
            if (first.position != second.position || first.leftOfStem == second.leftOfStem ||
                (first.filled == second.filled && stem.notes.Count() != 2) || first.IsUnisonWith(second))
                continue;
            const bool isNearTop = first.headRect.top - stem.stemRect.top <= first.headRect.Height();
            const bool isNearBottom = stem.stemRect.bottom - first.headRect.bottom <= first.headRect.Height();
            if (isNearTop || isNearBottom) {
                stem.RemoveNoteAt(isNearTop == first.leftOfStem ? k : l);
                --l;
            }
        }
}

/// Where two hollow heads a third apart touch, the ink between them looks like a filled head.
bool HasFilledHeadBetweenHollowOnes(const CLocStem& stem)
{
    for (int i = 0; i + 2 < stem.notes.Count(); ++i) {
        const CLocNote &a = stem.notes[i], &b = stem.notes[i + 1], &c = stem.notes[i + 2];
        if (!a.filled && b.filled && !c.filled && a.leftOfStem == b.leftOfStem && b.leftOfStem == c.leftOfStem &&
            a.position == b.position + 1 && b.position == c.position + 1)
            return true;
    }
    return false;
}

void KeepBestHeads(CLocStem& stem, const StaveParams& staff)
{
    const bool mostAreFilled = 2 * stem.FilledNotes() >= stem.notes.Count();
    const StaffSegment lines = staff.LinesAt(stem.stemRect.Center().x);
    const int middle = (lines.Top() + lines.Bottom()) / 2;
    const auto isWorse = [&](const CLocNote& a, const CLocNote& b) {
        if (std::abs(a.score - b.score) > EqualScores)
            return a.score < b.score;
        if (a.filled != b.filled)
            return b.filled == mostAreFilled;
        if (a.position == b.position && a.leftOfStem == b.leftOfStem) // there are two slots for it, the outer one last
            return std::abs(a.headRect.Center().y - middle) > std::abs(b.headRect.Center().y - middle);
        return a.filled && (stem.pointsDown ? b.position < a.position : b.position > a.position);
    };
    // A chord has no stem on both sides, so two voices share a head from which it leads up and down.
    const auto mayBeTwoStems = [&](const CRect& head) {
        return stem.stemRect.Height() >= (7 * staff.height + 2) / 4 ||
               std::min(head.top - stem.stemRect.top, stem.stemRect.bottom - head.bottom) >= 3 * staff.height / 8;
    };
    auto open = stem.notes;
    stem.notes.Clear();
    while (!open.IsEmpty()) {
        CLocNote* best = std::max_element(open.begin(), open.end(), isWorse);
        const auto excludesIt = [&](const CLocNote& taken) {
            const int distance = std::abs(taken.position - best->position);
            const int rows = std::abs(taken.headRect.Center().y - best->headRect.Center().y);
            return taken.leftOfStem == best->leftOfStem
                       ? distance < 2 || 4 * rows < 3 * staff.Space()
                       : distance == 0 && !mayBeTwoStems(best->headRect) && !taken.IsUnisonWith(*best);
        };
        if (std::none_of(stem.notes.begin(), stem.notes.end(), excludesIt))
            stem.notes.Add(*best);
        open.Erase(best, best + 1);
    }
    std::sort(stem.notes.begin(), stem.notes.end(), [](const CLocNote& a, const CLocNote& b) {
        return a.leftOfStem != b.leftOfStem ? a.leftOfStem : a.position > b.position;
    });
}

/// Beam lines that a staff line has fused look like a head. A stem's only head is not doubted.
void RemoveHeadsAtBeams(CLocStem& stem, const StaveParams& staff)
{
    for (const CLocStem::End end : {CLocStem::Upper, CLocStem::Lower}) {
        CRect beams = BeamedStemPart(stem, end);
        if (beams.IsEmpty())
            continue;
        beams.Grow(0, staff.Space() / 2);
        const auto isAtBeams = [&](const CLocNote& note) {
            return beams.Contains({beams.left, note.headRect.Center().y});
        };
        if (!std::all_of(stem.notes.begin(), stem.notes.end(), isAtBeams))
            stem.notes.RemoveIf(isAtBeams);
    }
}

/// The loop of a flag at the foot of a stem looks like a hollow head.
void RemoveFlagLoop(CLocStem& stem)
{
    const auto order = stem.OrderedNotes();
    if (order.Count() < 2)
        return;
    const CLocNote &highest = stem.notes[order[0]], &lowest = stem.notes[order[order.Count() - 1]];
    if (highest.filled && !highest.leftOfStem && !lowest.filled && !lowest.leftOfStem &&
        stem.stemRect.bottom - lowest.headRect.bottom <
            std::min(stem.stemRect.Height() / 2, 2 * lowest.headRect.Height()))
        stem.RemoveNoteAt(order[order.Count() - 1]);
}

} // namespace

int MakeNoteSlots(CLocStem& stem, const StaveParams& staff)
{
    if (!stem.noteSlots.IsEmpty())
        return stem.noteSlots.Count();
    const int width = 9 * staff.filledHeadWidth.Mean() / 8, halfSpace = (staff.height + 4) / 8;
    const Interval rows{std::max(0, stem.stemRect.top - halfSpace),
                        std::min(staff.image->Height() - 1, stem.stemRect.bottom + halfSpace)};
    const LinesBeside lines = LinesAlong(stem, rows, width, staff);
    stem.ledgerRect = lines.extent;
    stem.ledgerCount = lines.ledgerCount;
    for (const bool rightOfStem : {false, true})
        AddSlots(stem, rightOfStem, width, lines, RowsClearOfBeams(stem, rows), staff);
    return stem.noteSlots.Count();
}

void TakeSlotHeads(CLocStem& stem, const StaffLocData& staff)
{
    for (NoteSlot slot : stem.noteSlots) {
        std::optional<CLocNote> head = FindNoteheadBesideStem(slot, staff, !stem.probe);
        if (!head && staff.owner.thinStemPage) {
            slot.rect.Offset(slot.rightOfStem ? LooseHeadDistance : -LooseHeadDistance, 0);
            head = FindNoteheadBesideStem(slot, staff, !stem.probe);
        }
        if (head)
            stem.AddNote(*head);
    }
}

void ChooseHeads(CLocStem& stem, const StaveParams& staff)
{
    RemoveHeadsAtBeams(stem, staff);
    for (CLocNote& note : stem.notes)
        note.filled = note.filled ? stem.HasBeams() || !HasHalvedHole(note.headRect, *staff.image)
                                  : HasOnlyNicks(note.headRect, *staff.image);
    stem.UpdateNoteRects();
    stem.UpdateDirection();
    RemoveDoubledHeads(stem);
    if (2 * stem.FilledNotes() <= stem.notes.Count() && HasFilledHeadBetweenHollowOnes(stem))
        stem.RemoveNotesByFill(false);
    KeepBestHeads(stem, staff);
    stem.filledHeads = stem.FilledNotes() > 0;
    RemoveFlagLoop(stem);
}

} // namespace vx
