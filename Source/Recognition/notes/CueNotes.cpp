/*
 * Finds heads, rests and whole notes that are printed smaller than the others, in bars that have
 * no full heads. The bars are judged first, by the ink of their heads against that of the full
 * heads of the page and by the shape of single notes. Small heads are then given to stems, by
 * shape or else by the networks, and later small rests and whole notes are taken out of the glyphs
 * that are left over. Both steps judge the bars anew, so the second one sees the heads that the
 * first has found.
 */
#include "Recognition/notes/CueNotes.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/SmallNotes.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemlessNoteCollector.h"
#include "Recognition/signatures/AccidentalSpotter.h"

namespace vx {

namespace {

constexpr double LeastFullFilled = 0.82, LeastFullHollow = 0.5; // of the ink of a full filled head
constexpr double SmallSizes[] = {0.7, 0.63};                    // of a full head
constexpr double SmallRestSizes[] = {0.6, 0.67};                // of the usual window
constexpr double SmallestRest = 0.9, HighestSmallHead = 1;      // in spaces
constexpr int ShortestStem = 2;                                 // of such heads
constexpr double FarthestHead = 0.75;                           // spaces from the end of its stem
constexpr int LeastInk = 350;                                   // per mille of its square
constexpr float SureMargin = 0.9f;
constexpr double LeastCertainty = 0.5, Unmistakable = 0.9; // of a small head
constexpr double LeastSideOfWholeNote = 0.5;               // black
constexpr int HighestStepOfWholeNote = 6;                  // beyond the outer lines

// Rounded to whole pixels: a space of 20 gives 14.
int SmallSpace(const StaffLocData& staff) { return int(SmallSizes[0] * staff.context.Space() + 0.5); }

/// Of the filled heads of a page, in square spaces. Even a page with many small notes has some full ones.
double InkOfFullHeads(const CLocMgrSet& page)
{
    std::vector<double> inks;
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        for (const CLocStem& stem : staff.stems)
            for (const CLocNote& note : stem.notes)
                if (note.filled)
                    inks.push_back(double(page.Image().BlackCount(note.headRect)) /
                                   (staff.context.Space() * staff.context.Space()));
    }
    std::sort(inks.begin(), inks.end());
    // Four fifths of the way up the sorted list: of ten heads, the ninth. So small heads may be in
    // the majority without lowering the measure, and a few blots do not raise it. Without filled
    // heads it is 0, and then no head counts as small by its ink.
    return inks.empty() ? 0 : inks[inks.size() * 4 / 5];
}

/// A filled or a hollow one, if the networks are sure. They know a small head when they see it as large as others.
std::optional<bool> IsFilledHead(const CRect& head, const StaffLocData& staff)
{
    const trevakin::Trevakin& engine = *staff.owner.engine;
    // A smaller window makes a small head fill it as a full one fills the usual window. The first
    // size at which both networks agree and are sure decides.
    for (const double size : SmallSizes) {
        const XYWHRect window = NetSquare(head, int(size * staff.context.Space() + 0.5));
        const trevakin::SymbolData first = engine.RecognizeNotehead(window),
                                   second = engine.RecognizeSolidNotehead(window);
        if (first.code != trevakin::SymbolCode::OtherSymbol && first.code == second.code &&
            std::min(first.margin, second.margin) >= SureMargin)
            return first.code == trevakin::SymbolCode::FilledNotehead;
    }
    return std::nullopt;
}

// Used for stems at which the test of shape has found nothing. Of the slots near the right end of
// the stem, it takes the darkest that the networks confirm.
std::optional<CLocNote> FindSmallHead(const CLocStem& stem, const StaffLocData& staff)
{
    const int side = SmallSpace(staff);
    std::optional<CLocNote> best;
    // Starting from the least ink makes one comparison serve both as threshold and as contest.
    int mostInk = LeastInk;
    for (const NoteSlot& slot : stem.noteSlots) {
        const int y = slot.rect.Center().y, end = slot.rightOfStem ? stem.stemRect.top : stem.stemRect.bottom;
        const int left = slot.rightOfStem ? stem.stemRect.right : stem.stemRect.left - side;
        // Only the height is taken from the slot. The square is that of a small head and touches
        // the side of the stem.
        const CRect head(CPoint(left, y - side / 2), CSize(side, side));
        const int ink = staff.owner.Image().BlackPerMille(RectToXYWH(head));
        if (std::abs(y - end) <= FarthestHead * staff.context.Space() && ink > mostInk)
            if (const std::optional<bool> isFilled = IsFilledHead(head, staff)) {
                best = CLocNote::In({head, slot.rightOfStem, slot.position}, *isFilled);
                mostInk = ink;
            }
    }
    return best;
}

// The minimum length is measured in small spaces: with a space of 20, 28 pixels are enough. Beams
// prove a stem without the network, which is otherwise asked at the small scale first and then at
// the full one.
bool IsStem(const CLocStem& stem, const StaffLocData& staff)
{
    const auto isStemMiddle = [&](int space) {
        return staff.owner.engine->RecognizeStemMiddle(SquareAround(stem.stemRect, 3 * space)).code ==
               trevakin::SymbolCode::StemMiddle;
    };
    return stem.stemRect.Height() >= ShortestStem * SmallSpace(staff) &&
           (stem.HasBeams() || isStemMiddle(SmallSpace(staff)) || isStemMiddle(staff.context.Space()));
}

/// The filled one at either end of its stem, by its shape.
std::optional<SmallNote> FindSmallNoteAt(const CLocStem& stem, const StaffLocData& staff, const HeadSizes& sizes)
{
    std::optional<SmallNote> best;
    for (const CLocStem::End end : {CLocStem::Lower, CLocStem::Upper})
        if (const auto head = FindHeadPatch(stem.stemRect, end, staff.context); head && sizes.IsSmall(*head)) {
            const SmallNote note{stem.stemRect, head->rect, CertaintyOfSmallHead(*head, staff), end == CLocStem::Upper};
            // The first find has to reach the least certainty, a second one that of the first. On
            // a tie the upper end wins, because it is tried last.
            if (note.certainty >= (best ? best->certainty : LeastCertainty))
                best = note;
        }
    return best;
}

/// Whether what was taken for a full head is a small one. At the other end of the stem, it may be the stroke of a
/// tremolo.
bool IsSmallNote(const CLocStem& stem, const StaffLocData& staff, const HeadSizes& sizes)
{
    // Chords are left to the test of ink, and hollow heads have no filled patch to compare.
    if (stem.notes.Count() != 1 || IsPlainlyHollow(stem.notes[0], staff))
        return false;
    const std::optional<SmallNote> small = FindSmallNoteAt(stem, staff, sizes);
    // A small patch at the other end does not touch the known head, and so does not make it small.
    return small && RectsOverlap(small->head, stem.notes[0].headRect);
}

/// Whether the networks see one somewhere between two columns. Those are looked for later, on the erased page.
bool HasWholeNote(const Span& columns, const StaffLocData& staff)
{
    // Tries a grid of places. Two checks of ink, where the left and the right side of the ring
    // should be, come before the network, which would be too slow for every place.
    const CRunLengthImage& image = staff.owner.Image();
    const int space = staff.context.Space();
    const auto isSide = [&](int left, int y) {
        const CRect side(left, y - space / 4, left + space / 3, y + space / 4);
        return image.BlackCount(side) >= LeastSideOfWholeNote * side.Width() * side.Height();
    };
    const auto isHere = [&](int x, int y) {
        const XYWHRect window = NetSquare({x, y, x + 1, y + 1}, space);
        // With a space of 24, the sides span 10 to 18 pixels to the left and to the right of the
        // middle.
        if (!isSide(x - 3 * space / 4, y) || !isSide(x + 3 * space / 4 - space / 3, y) ||
            !staff.owner.IsInsidePage(window))
            return false;
        const trevakin::SymbolData answer = staff.owner.engine->RecognizeWholeNote(window);
        return answer.code == trevakin::SymbolCode::WholeNote && answer.margin >= SureMargin;
    };
    // Columns within a space of either end are left out, where barlines stand. The step is at
    // least one pixel, or the loop would not end with tiny spaces.
    for (int x = columns.first + space; x < columns.end - space; x += std::max(space / 4, 1)) {
        const StaffSegment lines = staff.context.LinesAt(x);
        for (int step = -HighestStepOfWholeNote; step <= 2 * lines.lineCount + HighestStepOfWholeNote; ++step)
            if (isHere(x, StaffStepY(lines, step)))
                return true;
    }
    return false;
}

/// Also finds what belongs to it, which is small, too.
void CompleteSmallNote(CLocStem& stem, const SmallNote& small, StaffLocData& staff)
{
    // A head that was found before is replaced, not joined, as it was the small one taken for a
    // full one.
    const CLocNote head = CLocNote::In({small.head, small.pointsDown, PositionOf(small, staff.context)}, true);
    stem.notes.Clear();
    CompleteWithHead(stem, head, staff);
    // Completing may leave the stem without a head, and the lines below need the first one.
    if (stem.notes.IsEmpty())
        return;
    const SpottedAccidental accidental = FindSmallAccidental(small, staff);
    stem.notes[0].accidental = accidental.code;
    stem.notes[0].accRect = accidental.rect;
    // Beams already give the duration, so flags are looked for only without them.
    if (!stem.HasBeams())
        stem.flags = CountFlags(small, staff);
    stem.UpdateBoundRect();
}

int KindOfSmallRest(const CRect& glyph, const StaffLocData& staff)
{
    // One sure answer is enough here, and the first size that gives one decides.
    for (const double size : SmallRestSizes) {
        const XYWHRect window = SquareAround(glyph, int(size * (staff.context.height + 1)));
        const trevakin::SymbolData answer =
            staff.owner.IsInsidePage(window) ? staff.owner.engine->RecognizeRest(window) : trevakin::SymbolData();
        if (answer.code >= trevakin::SymbolCode::QuarterRest && answer.code <= trevakin::SymbolCode::ThirtySecondRest &&
            answer.margin >= SureMargin)
            return answer.code - trevakin::SymbolCode::QuarterRest + RestKind::Quarter;
    }
    return RestKind::None;
}

bool IsSmallWholeNote(const CRect& glyph, const StaffLocData& staff)
{
    // Stricter than for rests: the network must be sure at both sizes, and a window that leaves
    // the page counts as a refusal.
    return std::all_of(std::begin(SmallSizes), std::end(SmallSizes), [&](double size) {
        const XYWHRect window = NetSquare(glyph, int(size * staff.context.Space() + 0.5));
        if (!staff.owner.IsInsidePage(window))
            return false;
        const trevakin::SymbolData answer = staff.owner.engine->RecognizeWholeNote(window);
        return answer.code == trevakin::SymbolCode::WholeNote && answer.margin >= SureMargin;
    });
}

} // namespace

// The ink of full heads is set before the body runs, which needs it for every staff. A bar with
// any full head is not stored at all; one without heads is stored, but holds no cues.
CueBars::CueBars(const CLocMgrSet& page) : fullInk(InkOfFullHeads(page))
{
    const HeadSizes sizes(page);
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        const double usual = FullInk(staff);
        const auto isSmall = [&](const CLocNote& note) {
            // If a full head has 300 black pixels, a filled one is small below 246 and a hollow
            // one below 150.
            return page.Image().BlackCount(note.headRect) < (note.filled ? LeastFullFilled : LeastFullHollow) * usual;
        };
        for (const Span& columns : staff.Bars()) {
            Bar bar{index, columns};
            bool onlySmall = true;
            // A stem belongs to the bar in which its left edge lies. The end is exclusive, so a
            // stem on the border is not counted twice.
            for (const CLocStem& stem : staff.stems)
                if (stem.stemRect.left >= columns.first && stem.stemRect.left < columns.end && !stem.notes.IsEmpty()) {
                    // Ink is judged first for all heads of the stem; the slower test of shape is
                    // made only if that fails, and neither once a full head has turned up.
                    onlySmall = onlySmall && (std::all_of(stem.notes.begin(), stem.notes.end(), isSmall) ||
                                              IsSmallNote(stem, staff, sizes));
                    bar.holdsCues = true;
                }
            // The search for whole notes comes last, as it is the most costly, and is skipped for
            // bars that are out already.
            bar.holdsCues = bar.holdsCues && onlySmall && !HasWholeNote(columns, staff);
            if (onlySmall)
                bars.push_back(bar);
        }
    }
}

// Turns the measure of the page into pixels of this staff.
double CueBars::FullInk(const StaffLocData& staff) const
{
    return fullInk * staff.context.Space() * staff.context.Space();
}

// The pointer leads into the own list of bars, and is valid as long as this object is.
const CueBars::Bar* CueBars::BarAt(const StaffLocData& staff, int x) const
{
    const auto bar = std::find_if(bars.begin(), bars.end(), [&](const Bar& bar) {
        return bar.staff == staff.staffIndex && x >= bar.columns.first && x < bar.columns.end;
    });
    return bar == bars.end() ? nullptr : &*bar;
}

bool CueBars::HasOnlySmallHeads(const StaffLocData& staff, int x) const { return BarAt(staff, x) != nullptr; }

bool CueBars::Hold(const StaffLocData& staff, int x) const
{
    const Bar* bar = BarAt(staff, x);
    return bar != nullptr && bar->holdsCues;
}

namespace {

/// Small stems are so short that the search for strokes has passed over some.
void InsertMissedStems(CLocMgrSet& page, const CueBars& cues, const HeadSizes& sizes)
{
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        for (const XYWHRect& candidate : staff.candidateRects) {
            const CRect stroke = RectFromXYWH(candidate);
            const auto isKnown = [&](const CLocStem& stem) { return MostlyOverlaps(stem.stemRect, stroke); };
            // Only bars that surely have small heads are searched; an empty bar offers no evidence
            // for them.
            if (!cues.Hold(staff, stroke.left) || std::any_of(staff.stems.begin(), staff.stems.end(), isKnown))
                continue;
            const CLocStem stem = CLocStem::At(stroke);
            const std::optional<SmallNote> note = FindSmallNoteAt(stem, staff, sizes);
            // The stroke has failed the usual search, so its head must be nearly certain. The stem
            // goes in without it; the head is given to it afterwards, like those of the other
            // stems.
            if (note && note->certainty >= Unmistakable)
                page.InsertStemRecord(index, stem);
        }
    }
}

} // namespace

// The bars and sizes are taken before stems are added, and stems are added before the staves are
// shared out among threads, since that changes the lists the threads walk through. After that,
// each thread changes the stems of its own staff.
void FindCueHeads(CLocMgrSet& page)
{
    const CueBars cues(page);
    const HeadSizes sizes(page);
    InsertMissedStems(page, cues, sizes);
    ShareWork(page.StaffCount(), [&](int index) {
        StaffLocData& staff = page.StaffData(index);
        for (CLocStem& stem : staff.stems) {
            // Chords, bars with full heads and single hollow heads keep what they have.
            if (stem.notes.Count() > 1 || !cues.HasOnlySmallHeads(staff, stem.stemRect.left) ||
                (stem.notes.Count() == 1 && IsPlainlyHollow(stem.notes[0], staff)))
                continue;
            if (const std::optional<SmallNote> small = FindSmallNoteAt(stem, staff, sizes)) {
                // The strokes of a quarter rest can pass for a stem with a small head. A stem that
                // already has a head is not doubted in this way.
                if (stem.notes.IsEmpty() && IsQuarterRest(small->Box(), staff))
                    continue;
                // For a bare stem, a head that is not unmistakable needs a stem that is confirmed
                // by itself.
                if (!stem.notes.IsEmpty() || small->certainty >= Unmistakable || IsStem(stem, staff))
                    CompleteSmallNote(stem, *small, staff);
            }
            else if (stem.notes.IsEmpty())
                if (const std::optional<CLocNote> head = FindSmallHead(stem, staff); head && IsStem(stem, staff))
                    CompleteWithHead(stem, *head, staff);
        }
    });
}

void FindCueRests(CLocMgrSet& page, std::vector<XYWHRect>& unexplained)
{
    const CueBars cues(page);
    StemlessNoteCollector wholeNotes(page);
    // Not a mere test: it also records the rest or the note it finds. That works because the
    // removal below asks once for each glyph.
    const auto isTaken = [&](const XYWHRect& glyph) {
        const CRect rect = RectFromXYWH(glyph);
        const StaffLocData& staff = *page.NearestStaff(rect);
        const double space = staff.context.Space();
        // The longer side counts, so that flat glyphs such as whole notes pass as well as upright
        // rests.
        if (!staff.OverlapsStaff(glyph) || !cues.HasOnlySmallHeads(staff, rect.Center().x) ||
            std::max(glyph.width, glyph.height) < SmallestRest * space)
            return false;
        if (const int kind = KindOfSmallRest(rect, staff); kind != RestKind::None) {
            page.rests.AddRest(staff.staffIndex, rect, kind);
            return true;
        }
        // Height is checked before the network: a whole note is no taller than a space.
        if (glyph.height > HighestSmallHead * space || !IsSmallWholeNote(rect, staff))
            return false;
        StemlessHeads heads;
        heads.Add({rect, StaffPositionOf(staff.context, rect)});
        wholeNotes.AddHeads(staff.staffIndex, heads);
        return true;
    };
    // Without staves there is no nearest one, and the test would follow a null pointer.
    if (page.StaffCount() > 0)
        unexplained.erase(std::remove_if(unexplained.begin(), unexplained.end(), isTaken), unexplained.end());
    // Only after the last glyph, when all whole notes have been collected.
    wholeNotes.Finish();
}

} // namespace vx
