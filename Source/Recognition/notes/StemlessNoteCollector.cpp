#include "Recognition/notes/StemlessNoteCollector.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemConflicts.h"
#include "Recognition/notes/StemLocalisation.h"

#include <utility>

namespace vx {

namespace {

constexpr int SameHeadOverlap = 700;      // per mille
constexpr double LeastStemBeyondHead = 2; // spaces
constexpr double LeastOfFilledHead = 0.9; // of its width: whole notes are wider
constexpr double StrokeOfBreve = 0.6;     // spaces: so near to its head
constexpr double BeyondBreve = 0.7;       // spaces that its strokes are longer

// In spaces
constexpr double LongestEndOfLedgerLine = 3.5; // beside a head
constexpr double FarthestLedgerLine = 1.6;     // from the staff: the first one

/// A head that was found in a space and also on the line next to it is the one in the space.
void RemoveDuplicateHeads(CLocStem& chord)
{
    const auto all = chord.notes;
    chord.notes.RemoveIf([&](const CLocNote& note) {
        return note.position % 2 == 0 && std::any_of(all.begin(), all.end(), [&](const CLocNote& other) {
                   return std::abs(other.position - note.position) == 1 &&
                          4 * std::abs(other.headRect.left - note.headRect.left) < note.headRect.Width();
               });
    });
    chord.UpdateNoteRects();
    chord.stemRect = chord.boundRect = chord.notesRect;
}

/// Whether a line goes on for so many columns to its left or right. A tie that begins beside its end is another stroke.
bool GoesOn(const CRect& line, int outwards, int columns, const CRunLengthImage& page)
{
    constexpr int Slope = 2; // rows
    Span rows{line.top, line.bottom};
    int x = outwards < 0 ? line.left - 1 : line.right;
    for (const int end = std::clamp(x + outwards * columns, -1, page.Width()); x != end; x += outwards) {
        Run ink = page.ColumnRunAt(x, rows.first);
        if (!ink.black && ink.end < rows.end)
            ink = page.ColumnRunAt(x, ink.end);
        if (!ink.black)
            return false;
        rows = {std::max(ink.start, line.top - Slope), std::min(ink.end, line.bottom + Slope)};
    }
    return true;
}

/// Whether a line under a head goes on beside it, unlike a ledger line, which at most another head shares.
bool IsOfHairpin(const CRect& line, const StaveParams& staff)
{
    const int reach = int(LongestEndOfLedgerLine * staff.Space());
    const bool isThin = 2 * line.Height() <= staff.Space(); // not the heads of a chord that have run together
    return isThin && (GoesOn(line, -1, reach, *staff.image) || GoesOn(line, +1, reach, *staff.image));
}

/// The "o" of a word looks like a whole note, but no lines lead from it to the staff. Nor do they from a whole note of
/// the next staff, whose own lines end before this one.
bool HasAllLedgerLines(const StemlessHead& head, const StaveParams& staff)
{
    const StaffSegment own = staff.LinesAt(head.rect.Center().x);
    const bool isAbove = head.position > MiddlePosition;
    const int wanted = (std::abs(head.position - MiddlePosition) - (own.lineCount - 1)) / 2;
    const int top = isAbove ? head.rect.top : own.Bottom() + staff.Space() / 2;
    const int bottom = isAbove ? own.Top() - staff.Space() / 2 : head.rect.bottom;
    const Profile rows = staff.image->Rows({head.rect.left, top, head.rect.right, bottom});
    const std::vector<Span> lines = rows.StretchesAtLeast(head.rect.Width() * 17 / 20);
    bool hasLineAtStaff = false, hasHairpinAtStaff = false;
    for (const Span& line : lines) {
        const CRect rect(head.rect.left, top + line.first, head.rect.right, top + line.end);
        if ((isAbove ? own.Top() - rect.bottom : rect.top - own.Bottom()) <= FarthestLedgerLine * staff.Space())
            (IsOfHairpin(rect, staff) ? hasHairpinAtStaff : hasLineAtStaff) = true;
    }
    const auto isInPlace = [&](int number) { // from the staff
        const int y = StaffStepY(own, isAbove ? -2 * number : 2 * (own.lineCount - 1 + number));
        return std::any_of(lines.begin(), lines.end(), [&](const Span& line) {
            return std::abs(top + (line.first + line.end) / 2 - y) <= (0.4 + 0.05 * number) * staff.Space();
        });
    };
    for (int number = 1; number <= wanted; ++number)
        if (!isInPlace(number))
            return false;
    return int(lines.size()) >= wanted && (wanted <= 0 || hasLineAtStaff || !hasHairpinAtStaff);
}

/// A ledger line sticks out on both sides of its head. The bar of an "e" does not, nor does a hyphen touch it.
bool HasLineOnBothSides(const StemlessHead& head, const StaveParams& staff, const CRunLengthImage& page)
{
    const int distance = std::abs(head.position - MiddlePosition) - (staff.LineCount() - 1);
    if (distance < 2)
        return false;
    const int reach = std::max(2, staff.Space() / 5), thickest = 2 * staff.LineSum() / staff.LineCount() + 1;
    const bool isAbove = head.position > MiddlePosition;
    const int y = distance % 2 == 0 ? head.rect.Center().y : isAbove ? head.rect.bottom : head.rect.top;
    const auto hasLineAt = [&](int row, int x) {
        const Run run = page.ColumnRunAt(x, row);
        return run.black && run.Length() <= thickest;
    };
    for (int row = y - reach; row <= y + reach; ++row)
        if (hasLineAt(row, head.rect.left - reach) && hasLineAt(row, head.rect.right + reach - 1) &&
            page.RowRunAt(head.rect.left, row).start <= head.rect.left - reach &&
            page.RowRunAt(head.rect.right - 1, row).end >= head.rect.right + reach)
            return true;
    return false;
}

/// The arch of a 2 or a 3 on a line of the staff has a hole as whole notes do.
bool IsArchOfDigit(const StemlessHead& head, const StaveParams& staff, const CRunLengthImage& page)
{
    const CRect area(head.rect.left - staff.Space() / 4, head.rect.top, head.rect.right + staff.Space() / 4,
                     head.rect.bottom);
    const std::vector<Span> ink =
        page.Columns(area).StretchesAtLeast(2 * staff.LineSum() / std::max(staff.LineCount(), 1) + 1);
    return !ink.empty() && ink.back().end - ink.front().first < LeastOfFilledHead * staff.filledHeadWidth.Mean();
}

/// In old print a half note may be as round as a whole one. Its stem has been found, but not that this is its head.
std::optional<CLocStem> HalfNoteOf(const CLocStem& chord, StaffLocData& staff)
{
    const int space = staff.context.Space();
    const CRect& head = chord.notesRect;
    const auto isOfOtherNotes = [&](const XYWHRect& stroke) {
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            return !stem.stemless && RectsOverlap(stem.stemRect, RectFromXYWH(stroke));
        });
    };
    const auto isItsStem = [&](const XYWHRect& stroke) {
        const int above = head.top - stroke.y, below = stroke.Bottom() - head.bottom, x = stroke.CentreX();
        // A worn stem may have lost what touched its head. Outside the staff, a flat in a chord's name looks like that.
        const int gap = std::max(stroke.y - head.bottom, head.top - stroke.Bottom());
        return std::min(std::abs(x - head.left), std::abs(x - head.right)) <= space / 4 &&
               std::max(above, below) >= LeastStemBeyondHead * space && std::min(above, below) <= space / 2 &&
               (gap <= 0 || (gap <= space && staff.OverlapsStaff(stroke))) && !isOfOtherNotes(stroke);
    };
    const auto& strokes = staff.candidateRects;
    const auto stroke = std::find_if(strokes.begin(), strokes.end(), isItsStem);
    if (chord.notes.Count() != 1 || stroke == strokes.end())
        return std::nullopt;
    CLocStem stem = CLocStem::At(RectFromXYWH(*stroke));
    CLocNote note = chord.notes[0];
    note.leftOfStem = head.Center().y > stroke->CentreY();
    CompleteWithHead(stem, note, staff);
    return stem.notes.IsEmpty() || CheckStem(stem, staff) ? std::nullopt : std::optional(stem);
}

/// The length of a stroke beside the head that is as high as that; 0 when there is none. Between the two it is lighter.
int StrokeBeside(const CRect& head, int outwards, int space, const CRunLengthImage& page)
{
    const int edge = outwards < 0 ? head.left - 1 : head.right;
    bool isOutside = false;
    for (int i = 0; i < int(StrokeOfBreve * space); ++i) {
        const Run ink = page.ColumnRunAt(edge + i * outwards, head.Center().y);
        const int height = ink.black ? std::min(ink.end, head.bottom) - std::max(ink.start, head.top) : 0;
        if (isOutside && height >= head.Height() - space / 4)
            return ink.Length();
        isOutside |= 2 * height < head.Height();
    }
    return 0;
}

/// A breve is a whole note between two strokes, which those of a chord share: all its heads have them. One of them may
/// be the stem of a longa, which is written as a breve, too.
bool IsBreve(const CLocStem& chord, int space, const CRunLengthImage& page)
{
    const int longest = chord.notesRect.Height() + int(BeyondBreve * space);
    return std::all_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& note) {
        const int left = StrokeBeside(note.headRect, -1, space, page);
        const int right = StrokeBeside(note.headRect, +1, space, page);
        return left != 0 && right != 0 && std::min(left, right) <= longest;
    });
}

/// A diamond into which the stem of a chord goes on beyond its notes, as it does for a harmonic.
bool EndsStemOfChord(const CLocStem& chord, const StaffLocData& staff)
{
    const int space = staff.context.Space();
    const CRect& head = chord.notesRect;
    return chord.notes.Count() == 1 && std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
               const int x = stem.stemRect.Center().x, side = stem.pointsDown ? head.left : head.right;
               if (stem.stemless || stem.notes.IsEmpty() || std::abs(x - side) > space / 2)
                   return false;
               const Run ink = staff.context.image->ColumnRunAt(x, stem.stemRect.Center().y);
               return stem.pointsDown
                          ? head.bottom <= stem.notesRect.top && ink.start < head.bottom && ink.start > head.top
                          : head.top >= stem.notesRect.bottom && ink.end > head.top && ink.end < head.bottom;
           });
}

/// Where two voices meet, the accidental of a chord may stand before a whole note beside that, and nearly at its
/// height.
void LeaveAccidentalsToOtherVoice(CLocStem& chord, const StaffLocData& staff)
{
    for (CLocNote& note : chord.notes)
        for (const CLocStem& stem : staff.stems)
            for (const CLocNote& other : stem.notes) {
                const bool isFlat =
                    note.accidental == AccidentalCode::Flat || note.accidental == AccidentalCode::DoubleFlat;
                const int y = isFlat ? note.accRect.bottom - staff.context.Space() / 2 : note.accRect.Center().y;
                if (note.HasAccidental() && other.accidental == note.accidental &&
                    MostlyOverlaps(note.accRect, other.accRect) &&
                    std::abs(other.headRect.Center().y - y) < std::abs(note.headRect.Center().y - y))
                    note.ClearAccidental();
            }
    chord.UpdateNoteRects();
}

/// Before a whole note the strokes of a sharp or natural may have been taken for a short stem with a head.
void DropStemsInAccidentals(const CLocStem& chord, const StaffLocData& staff)
{
    const int margin = staff.context.Space() / 3;
    for (const CLocNote& note : chord.notes) {
        CRect accidental = note.accRect;
        accidental.Grow(margin, margin);
        for (int i = staff.StemCount() - 1; i >= 0 && note.HasAccidental(); --i)
            if (const CLocStem& stem = staff.stems[i];
                !stem.stemless && Encloses(accidental, BoundsOf(stem.stemRect, stem.notesRect)))
                staff.owner.RemoveStemRecord(staff.staffIndex, i);
    }
}

} // namespace

int LedgerLinesFor(const StemlessHead& head, const StaveParams& staff)
{
    const StaffSegment lines = staff.LinesAt(head.rect.Center().x);
    if (std::abs(head.position - MiddlePosition) < lines.lineCount)
        return 0;
    const int space = staff.Space();
    CRect area = head.rect;
    area.Grow(area.Width() / 10, 0);
    if (head.position > MiddlePosition)
        area.top += 3 * space / 10, area.bottom = lines.Top() - space / 2;
    else
        area.top = lines.Bottom() + space / 2, area.bottom -= 3 * space / 10;
    return FindLinesBeside(area, lines, staff).ledgerCount;
}

StemlessNoteCollector::StemlessNoteCollector(CLocMgrSet& set) : set(set), chords(set.StaffCount()) {}

void StemlessNoteCollector::AddHeads(int staff, const StemlessHeads& heads)
{
    if (heads.IsEmpty())
        return;
    std::vector<CLocStem>& known = chords.at(staff);
    const auto column = std::find_if(known.begin(), known.end(), [&](const CLocStem& chord) {
        return std::abs(chord.boundRect.Center().x - heads[0].rect.Center().x) < 2 * heads[0].rect.Width();
    });
    CLocStem& chord = column == known.end() ? known.emplace_back() : *column;
    for (const StemlessHead& head : heads) {
        // A bracket that touches its line looks like a ledger line more, by which the same head seems to lie lower.
        const auto isSame = [&](const CLocNote& note) {
            return OverlapOfSmaller(note.headRect, head.rect) >
                   (note.position == head.position ? SameHeadOverlap / 2 : SameHeadOverlap);
        };
        if (chord.notes.IsFull() || std::any_of(chord.notes.begin(), chord.notes.end(), isSame))
            continue;
        if (!HasAllLedgerLines(head, set.StaffData(staff).context) || IsLetter(head, staff) ||
            IsArchOfDigit(head, set.StaffData(staff).context, set.UnerasedImage()))
            continue;
        chord.AddStemlessNote(head.position, head.rect);
        if (const int count = LedgerLinesFor(head, set.StaffData(staff).context); count > 0) {
            chord.ledgerCount = std::max(chord.ledgerCount, count);
            chord.ledgerRect.UnionWith(head.rect);
        }
    }
}

/// Thick letters such as an "e" seem to have all the ledger lines that they need. Where no verse is read, such as above
/// a staff, a note with its fingers may pass for a word; but the next letter follows a letter closely. Behind the B of
/// a chord's name that is only the thin stroke of a flat, or a small sign further up.
bool StemlessNoteCollector::IsLetter(const StemlessHead& head, int staff) const
{
    const StaveParams& context = set.StaffData(staff).context;
    const StaffSegment lines = context.LinesAt(head.rect.Center().x);
    const CPoint middle = head.rect.Center();
    if ((middle.y >= lines.Top() && middle.y <= lines.Bottom()) ||
        HasLineOnBothSides(head, context, set.UnerasedImage()))
        return false;
    // Fingers stand above or below it.
    const int space = context.Space();
    CRect around = head.rect;
    around.Grow(space, 0);
    const auto hasInk = [&](int left, int right) {
        return set.UnerasedImage().BlackCount(
                   set.UnerasedImage().Clipped({left, head.rect.top, right, head.rect.bottom})) > 0;
    };
    return LiesInSungWord(set, middle) || LiesInChordName(set, head.rect) ||
           (LiesInWord(set, head.rect) &&
            (hasInk(around.left, around.left + space / 2) || hasInk(around.right - space / 2, around.right)));
}

void StemlessNoteCollector::Finish()
{
    for (int staff = 0; staff < int(chords.size()); ++staff)
        for (CLocStem& chord : std::exchange(chords[staff], {})) {
            if (chord.notes.IsEmpty())
                continue;
            RemoveDuplicateHeads(chord);
            if (set.timeSignatures.HasEntryInColumn(staff, chord.boundRect) ||
                EndsStemOfChord(chord, set.StaffData(staff)))
                continue;
            if (const std::optional<CLocStem> half = HalfNoteOf(chord, set.StaffData(staff)))
                chord = *half;
            else
                Complete(chord, set.StaffData(staff));
            DropStemsInAccidentals(chord, set.StaffData(staff));
            // The rim of a hollow head looks like the dot of a note that another voice has before it.
            for (CLocStem& stem : set.StaffData(staff).stems)
                for (const CLocNote& head : chord.notes)
                    RemoveOverlappedDots(stem, head.headRect);
            set.InsertStemRecord(staff, chord);
        }
}

void StemlessNoteCollector::Complete(CLocStem& chord, StaffLocData& staff)
{
    const int space = staff.context.Space(), margin = 3 * space / 10, reach = 6 * space / 5;
    const CRect heads = chord.notesRect;
    for (CLocNote& note : chord.notes)
        note.leftOfStem = note.headRect.left - heads.left < note.headRect.Width() / 2;
    chord.isBreve = IsBreve(chord, space, set.UnerasedImage());
    AttachAccidentals(chord, staff);
    LeaveAccidentalsToOtherVoice(chord, staff);
    FindMarks(chord, staff);
    ClearLineMarks(chord, chord.ledgerRect, staff.context);
    const DotRow dots = FindDotRow(staff, {heads.right + margin, heads.top - margin, heads.right + reach, heads.bottom},
                                   reach, space / 5, 7 * space / 10);
    for (CLocNote& note : chord.notes)
        note.dots = dots.count, note.dotsRect = dots.rect;
    chord.UpdateDots();
    chord.UpdateBoundRect();
}

} // namespace vx
