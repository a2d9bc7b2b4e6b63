/*
 * Fills in one CLocStem at a time: the finders look at the page image beside and around the heads
 * and write codes, dot counts and boxes into the notes, or bits and boxes into the marks of the
 * stem. FindDots sets the dot count of each head anew, even to zero, so the other dot finders have
 * to come after it. Those only fill heads that still have zero dots, and hand what they find to
 * GiveDotToNearestHead, which chooses the head. FindMarks likewise starts its marks from nothing.
 * The later functions work on these results and take back what turns out to belong to a line,
 * another stem, another symbol or a key signature.
 */
#include "Recognition/notes/StemAttachments.h"

#include "Recognition/detection/ConvexBlob.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/MordentTracer.h"
#include "Recognition/notes/AccidentalFinder.h"
#include "Recognition/notes/DotDetection.h"

#include <climits>

namespace vx {

namespace {

constexpr int MostDots = 3;
constexpr int HighestInnerSpace = 133, BottomLine = 128; // positions: beyond them no line keeps a dot in its space

int HeadWidthOf(const CLocStem& stem, const StaveParams& staff)
{
    return (stem.filledHeads ? staff.filledHeadWidth : staff.hollowHeadWidth).Mean();
}

/// The dot of a head on a line stands in the space above or below it.
CRect DotBand(const CLocNote& note, int left, int width)
{
    // Even positions are lines: the band reaches a full head height up and down from the middle,
    // which covers both spaces. In a space it is as high as the head, and grows by half a height
    // only outwards: at 137 upwards, at 127 downwards, at 130 or 131 not by this rule.
    const CRect& head = note.headRect;
    const int height = head.Height();
    if (note.position % 2 == 0)
        return {left, head.Center().y - height, left + width, head.Center().y + height};
    return {left, head.top - (note.position > HighestInnerSpace ? height / 2 : 0), left + width,
            head.bottom + (note.position < BottomLine ? height / 2 : 0)};
}

/// Follows the ink of a blob up and down, across lines: the knob of a rest, a flat or a flag goes on for a space.
bool IsPartOfTallSymbol(const CRect& blob, const StaveParams& staff)
{
    // Both directions share this count and its cap of two spaces, so a long stroke upwards can be
    // enough by itself. The middle row and the first empty row count in each direction, which
    // makes a dot of 8 rows come to 11. With a space of 20, more than 30 rows are a tall symbol.
    int rows = 0;
    for (const int step : {-1, +1}) {
        Span ink{blob.left, blob.right};
        for (int y = blob.Center().y, lineRows = 0; !ink.IsEmpty() && rows <= 2 * staff.Space(); y += step, ++rows) {
            Span next{INT_MAX, 0};
            staff.image->ForEachBlackRunOfRow(y, ink.first - 1, ink.end + 1, [&](const Run& run) {
                next = {std::min(next.first, run.start), std::max(next.end, run.end)};
            });
            // A row with more than two spaces of connected ink is taken for a staff line.
            lineRows = !next.IsEmpty() && next.Length() > 2 * staff.Space() ? lineRows + 1 : 0;
            // On a line the span keeps the width it had before, so that the search goes on behind
            // the line below the blob itself and not along the whole line.
            if (next.IsEmpty() || lineRows == 0)
                ink = next;
        }
    }
    return rows > 3 * staff.Space() / 2;
}

/// Two dots that have run into each other: a blob twice as wide as it is high, with a waist.
std::optional<CRect> FindTouchingDots(const StaffLocData& staff, const CRect& band, int leastSize, int largestSize)
{
    const CRunLengthImage& image = staff.owner.Image();
    // For a height of 8 the width must be from 14 to 20. The middle column must have a white
    // pixel, and the square at each end must pass as a dot by itself.
    const auto arePair = [&](const CRect& pair) {
        const int height = pair.Height(), middle = pair.Center().x;
        return height >= leastSize && height <= largestSize && 4 * pair.Width() >= 7 * height &&
               2 * pair.Width() <= 5 * height && image.ColumnBlackCount(middle, pair.top, pair.bottom) < height &&
               IsDotAt(staff.owner, {pair.left, pair.top, height, height}, staff.context.height) &&
               IsDotAt(staff.owner, {pair.right - height, pair.top, height, height}, staff.context.height);
    };
    std::optional<CRect> found;
    // Steps of half the least size cannot miss a blob of that size, and the maximum with 1 keeps
    // the loop moving when the size is tiny. A run cannot end the row early, so the code for each
    // run also asks whether a pair has been found.
    for (int y = band.top; y < band.bottom && !found; y += std::max(1, leastSize / 2))
        image.ForEachBlackRunOfRow(y, band.left, band.right, [&](const Run& run) {
            CRect box(run.start, y, run.end - 1, y); // right and bottom belong to it
            for (CRect before; !found && box != before;)
                if (before = box; !image.GrowBoxLimited(box, 3 * largestSize))
                    return;
            // From here on right and bottom are exclusive, as the widths and columns in arePair
            // expect.
            box.Grow(0, 0, 1, 1);
            if (arePair(box))
                found = box;
        });
    return found;
}

/// A dot stands behind its head. Where two voices meet in a second, it may be right above the head of the other one.
void GiveDotToNearestHead(CLocStem& stem, const CRect& dot, const StaffLocData& staff)
{
    if (staff.owner.arpeggios.Touch(dot)) // a wave of the next chord's
        return;
    // The square of the distance is enough, as it is only compared.
    const auto distance = [&](const CLocNote& note) {
        const int dx = note.headRect.Center().x - dot.Center().x, dy = note.headRect.Center().y - dot.Center().y;
        return dx * dx + dy * dy;
    };
    CLocNote* nearest = nullptr;
    for (CLocNote& note : stem.notes) {
        // A dot that overlaps one already given is the same dot. Nothing is changed then, even if
        // a nearer free head has been seen before.
        if (note.dots > 0 && RectsOverlap(note.dotsRect, dot))
            return;
        if (note.dots == 0 && note.headRect.right <= dot.Center().x &&
            (!nearest || distance(note) < distance(*nearest)))
            nearest = &note;
    }
    if (nearest)
        nearest->dots = 1, nearest->dotsRect = dot;
}

} // namespace

/// Where two voices meet, the heads of one may stand between those of the other and their accidentals.
int LeftOfOtherVoice(const CLocStem& stem, const StaffLocData& staff)
{
    // With a space of 20, a chord of the other direction counts if it begins left of this one and
    // ends less than 30 columns before it, or overlaps it. Its accidentals are included, and the
    // result is never right of this chord's own left edge.
    const int reach = 3 * staff.context.Space() / 2; // with room for a dot
    int left = stem.notesRect.left;
    for (const CLocStem& other : staff.stems)
        if (other.pointsDown != stem.pointsDown && other.notesRect.left < stem.notesRect.left &&
            other.notesRect.right > stem.notesRect.left - reach)
            left = std::min(left, other.notesAccRect.left);
    return left;
}

int AttachAccidentals(CLocStem& stem, const StaffLocData& staff, bool isSecondLook)
{
    // Entry i of the heads below belongs to the note order[i], not to note i. The results are
    // written back by the same order.
    const auto order = stem.OrderedNotes();
    AccidentalsOfHeads heads;
    // INT_MAX means that there are no columns to respect yet. Accidentals that are already known
    // move the limit left to the leftmost of them.
    int columnsLeft = isSecondLook ? LeftOfOtherVoice(stem, staff) : INT_MAX;
    for (const CLocNote& note : stem.notes)
        if (note.HasAccidental())
            columnsLeft = std::min(columnsLeft, note.accRect.left);
    for (const int index : order) {
        AccidentalOfHead head;
        head.columnsLeft = columnsLeft;
        head.head = stem.notes[index].headRect;
        head.position = stem.notes[index].position;
        head.known = stem.notes[index].accRect;
        // A head on the right of the stem is taken to begin at the stem, so that the stem between
        // them is not in the way of the search to its left.
        if (!stem.notes[index].leftOfStem)
            head.head.left = stem.stemRect.left;
        heads.Add(head);
    }
    FindAccidentals(staff.context, heads);
    // Without a network the finds of the image search stand as they are.
    if (staff.owner.engine != nullptr)
        CheckAccidentals(staff, heads, isSecondLook);
    int count = 0;
    for (int i = 0; i < heads.Count(); ++i) {
        CLocNote& note = stem.notes[order[i]];
        // An accidental from an earlier look is kept and not counted again.
        if (heads[i].code == AccidentalCode::None || note.HasAccidental())
            continue;
        note.accidental = heads[i].code;
        note.accRect = heads[i].rect;
        ++count;
    }
    // Of a unison, as in C and C sharp, the other head is the natural one.
    for (CLocNote& note : stem.notes)
        if (!note.HasAccidental() && std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& other) {
                // Only sharps and flats count here, so a natural given in this loop cannot lead to
                // another one. It gets a code but no box of its own, and is not part of the
                // returned count.
                return (other.accidental == AccidentalCode::Sharp || other.accidental == AccidentalCode::Flat) &&
                       note.IsUnisonWith(other);
            }))
            note.accidental = AccidentalCode::Natural;
    stem.UpdateNoteRects();
    return count;
}

DotRow FindDotRow(const StaffLocData& staff, CRect band, int reach, int leastSize, int largestSize)
{
    const CRunLengthImage& image = staff.owner.Image();
    DotRow row;
    for (; row.count < MostDots; ++row.count) {
        // The first blob that fails a test ends the row, and nothing behind it is looked at.
        const std::optional<CRect> dot = FindConvexBlob(image, image.Clipped(band), {leastSize, largestSize});
        if (!dot || IsPartOfTallSymbol(*dot, staff.context) || staff.owner.arpeggios.Touch(*dot) ||
            !IsDotAt(staff.owner, RectToXYWH(*dot), staff.context.height))
            break;
        row.rect.UnionWith(*dot);
        // The next dot is sought from one column behind this one, so that the same blob cannot be
        // found twice.
        band.left = dot->right + 1;
        band.right = band.left + reach;
    }
    // The band has not moved if no dot was found, so the pair is sought in the same place. It
    // counts as two dots, and no third one is sought behind it.
    if (row.count == 0)
        if (const std::optional<CRect> pair = FindTouchingDots(staff, image.Clipped(band), leastSize, largestSize))
            row = {2, *pair};
    return row;
}

void FindDots(CLocStem& stem, const StaffLocData& staff)
{
    const int width = HeadWidthOf(stem, staff.context), reach = 3 * width / 2;
    // Heads on lines would find the dot of the head before them again, as their bands share a
    // space. The limit is at first one space above the chord, and then the foot of the last dots
    // found.
    int upperLimit = stem.notesRect.top - staff.context.Space();
    for (const int index : stem.OrderedNotes()) {
        CLocNote& note = stem.notes[index];
        // Measured from the right edge of the whole chord, so that a head displaced by a second
        // does not lie in the band.
        CRect band = DotBand(note, stem.notesRect.right + width / 5, reach);
        if (note.position % 2 == 0)
            band.top = std::max(band.top, upperLimit);
        // For a head width of 20 the band begins 4 columns behind the chord and is 30 wide, and a
        // dot may measure from 4 to 13.
        const DotRow row = FindDotRow(staff, band, reach, width / 5, 3 * width / 5 + 1);
        note.dots = row.count;
        note.dotsRect = row.rect;
        if (row.count > 0)
            upperLimit = row.rect.bottom;
    }
}

void FindSharedDots(CLocStem& stem, const StaffLocData& staff)
{
    const int width = HeadWidthOf(stem, staff.context);
    for (const int index : stem.OrderedNotes()) {
        const CLocNote& note = stem.notes[index];
        // Starts behind this head and not behind the chord, as the dot may stand beside a head of
        // the other voice. For a width of 20 that is one column behind the head, and 35 columns
        // wide.
        CRect band = DotBand(note, note.headRect.right + width / 10 - 1, (7 * width + 2) / 4);
        if (note.position % 2 == 0) // Old print puts its dots lower or higher than the middle of the space.
            band.Grow(0, staff.context.Space() / 3);
        // Dots of all stems of the staff that touch the band, this one's included, are handed to
        // the search as known.
        FixedList<XYWHRect, 10> known;
        for (const CLocStem& other : staff.stems)
            for (const CLocNote& head : other.notes)
                if (head.dots > 0 && RectsOverlap(head.dotsRect, band))
                    known.Add(RectToXYWH(head.dotsRect));
        const XYWHRect dot =
            FindDotInWindow(staff.owner, staff.context, RectToXYWH(band), known.begin(), known.Count(), true);
        // The dot need not go to the head whose band it was found in.
        if (!dot.IsEmpty() && StandsFree(dot, staff.context) && !IsPartOfTallSymbol(RectFromXYWH(dot), staff.context))
            GiveDotToNearestHead(stem, RectFromXYWH(dot), staff);
    }
}

void FindHiddenDots(CLocStem& stem, const StaffLocData& staff)
{
    const int s = staff.context.Space();
    for (const int index : stem.OrderedNotes()) {
        const CLocNote& note = stem.notes[index];
        // With a space of 20, a head on a line is tried 10 rows above and 10 below its middle. In
        // a space both rows are the same. The dot count is asked again for each row, so a head
        // that got its dot at the first is not searched at the second.
        const int y = note.headRect.Center().y, toSpace = note.position % 2 == 0 ? s / 2 : 0;
        for (const int row : {y - toSpace, y + toSpace}) {
            const CRect dot =
                note.dots == 0 ? FindDotByNetwork(staff.owner, staff.context, {stem.notesRect.right, row}) : CRect();
            // Close to its head it may hang on a tie. Farther away, what hangs on something is the knob of a rest.
            if (!dot.IsEmpty() && (dot.left - stem.notesRect.right < s || !IsPartOfTallSymbol(dot, staff.context)))
                GiveDotToNearestHead(stem, dot, staff);
        }
    }
}

void FindDotsAtFlag(CLocStem& stem, const StaffLocData& staff)
{
    constexpr int Quarter = 4, LeastBlack = 700; // per mille of the box
    // Only a stem that points up, has no beam and has a duration code above that of a quarter can
    // have its flag come down beside the heads.
    if (stem.pointsDown || stem.HasBeams() || stem.DurationCode(CLocStem::Upper) <= Quarter)
        return;
    const CRunLengthImage& image = staff.owner.Image();
    // With a space of 20, the window begins 4 columns behind the chord and is 30 wide.
    const int s = staff.context.Space(), left = stem.notesRect.right + s / 5, right = left + 3 * s / 2;
    // The widest run near the row is taken for the diameter of the dot, and a square box is set
    // around it. Without any run the width is zero, which fails the first test for a knob.
    const auto findAt = [&](int middle) -> CRect {
        CRect widest;
        for (int y = middle - s / 4; y <= middle + s / 4; ++y)
            image.ForEachBlackRunOfRow(y, left, right, [&](const Run& run) {
                if (run.Length() > widest.Width())
                    widest = {run.start, y, run.end, y + 1};
            });
        const int width = widest.Width(), y = widest.top;
        const CRect dot(widest.left, y - width / 2, widest.right, y + width / 2 + 1);
        // Three quarters of the width above the middle is just outside a round dot, which ends at
        // half. Ink must be there, but on no more than three fifths of the width: the thin end of
        // the flag.
        const int above = y - 3 * width / 4; // there is only the flag
        const int neck = image.BlackCount(CRect(dot.left, above, dot.right, above + 1));
        // With a space of 20, the width must be from 7 to 13. A run that touches an edge of the
        // window may go on beyond it and is refused, and so is ink that reaches down more than one
        // width from the middle.
        const bool isKnob = width > s / 3 && 3 * width <= 2 * s && dot.left > left && dot.right < right && neck > 0 &&
                            5 * neck <= 3 * width && image.ColumnRunAt(dot.Center().x, y).end - y <= width;
        // A full disc covers about 785 per mille of its square, so the limit leaves some room for
        // rough print.
        return isKnob && image.BlackPerMille(RectToXYWH(dot)) >= LeastBlack ? dot : CRect();
    };
    for (const int index : stem.OrderedNotes()) {
        const CLocNote& note = stem.notes[index];
        // For a head on a line only the space above it is tried.
        const int toSpace = note.position % 2 == 0 ? s / 2 : 0;
        if (const CRect dot = note.dots == 0 ? findAt(note.headRect.Center().y - toSpace) : CRect(); !dot.IsEmpty())
            GiveDotToNearestHead(stem, dot, staff);
    }
}

/// A stem that ends close to a staccato dot or a tenuto has been followed into that.
CRect WithoutMarksAtEnds(CRect stem, const StaveParams& staff)
{
    // Walks inwards from each end over white gaps and black runs shorter than a space, until it
    // meets the long run of the stem itself. With a space of 20, a tenuto of 3 rows and a gap of 8
    // move the top down by 11.
    const int x = stem.Center().x, s = staff.Space();
    const auto runAt = [&](int y) { return staff.image->ColumnRunAt(x, y); };
    // Beyond the edge of the page all runs are empty, and lead nowhere.
    const auto isPassed = [&](const Run& run) { return run.Length() > 0 && (!run.black || run.Length() < s); };
    int top = stem.top, bottom = stem.bottom;
    while (top - stem.top <= s && isPassed(runAt(top)))
        top = runAt(top).end;
    while (stem.bottom - bottom <= s && isPassed(runAt(bottom - 1)))
        bottom = runAt(bottom - 1).start;
    // If the walk went farther than a space, it has not met a mark at the end but a broken stem,
    // and that end stays where it was.
    return {stem.left, top - stem.top <= s ? top : stem.top, stem.right,
            stem.bottom - bottom <= s ? bottom : stem.bottom};
}

/// A second widens its chord, but marks stand over the heads on the usual side: of whole notes, that is the left one.
Span ColumnsOfMarks(const CLocStem& stem)
{
    CRect usual;
    // With a stem, the usual side is left of it when it points up, and right of it when it points
    // down.
    for (const CLocNote& note : stem.notes)
        if (stem.stemless ? note.headRect.Center().x < stem.notesRect.Center().x : note.leftOfStem != stem.pointsDown)
            usual.UnionWith(note.headRect);
    // If no head stands on the usual side, the whole width of the chord serves.
    return usual.IsEmpty() ? Span{stem.notesRect.left, stem.notesRect.right} : Span{usual.left, usual.right};
}

bool FindMarks(CLocStem& stem, const StaffLocData& data)
{
    const StaveParams& staff = data.context;
    CRect region = WithoutMarksAtEnds(stem.stemRect, staff);
    region.UnionWith(stem.notesRect);
    // A chord up to one and a half heads wide has no displaced head, and needs no narrower region.
    if (2 * stem.notesRect.Width() > 3 * HeadWidthOf(stem, staff)) {
        const Span columns = ColumnsOfMarks(stem);
        region.left = columns.first, region.right = columns.end;
    }
    const auto isDynamicAt = [&](CRect rect) {
        const auto& dynamics = data.owner.dynamics.all;
        return std::any_of(dynamics.begin(), dynamics.end(), [&](auto* kind) { return kind->HasIntersecting(rect); });
    };
    // The assignment drops the marks of an earlier call. Fermatas come first because their dot
    // would pass for a staccato: when there is one, neither staccatos nor portatos are sought.
    const std::uint32_t fermatas = stem.marks = FindFermatas(staff, region, stem.markRects);
    for (const auto find : {FindBowingMarks, FindAccents, FindStrongAccents, FindTenutos})
        stem.marks |= find(staff, region, stem.markRects);
    if (fermatas == 0)
        stem.marks |= FindStaccato(staff, region, isDynamicAt, stem.markRects);
    // The stroke of a larger mark may have been found as a mark of its own. Where the two boxes
    // overlap, the larger one stays. This has to wait until all the finders above have run.
    for (const NoteMark::Likeness& like : NoteMark::Likenesses)
        if (like.stroke != NoteMark::None && stem.marks & like.mark &&
            RectsOverlap(stem.markRects[MarkIndex(like.mark)], stem.markRects[MarkIndex(like.stroke)]))
            stem.marks &= ~like.stroke;
    // A portato is sought only if no staccato was found, and the search is told which marks are
    // there already.
    if (fermatas == 0 && !(stem.marks & (NoteMark::StaccatoAbove | NoteMark::StaccatoBelow)))
        stem.marks |= FindPortatos(staff, region, stem.marks, stem.markRects);
    // Goes through the marks bit by bit, and drops those that look like letters when their middle
    // lies in a sung word.
    for (std::uint32_t mark = 1; mark < NoteMark::AfterLast; mark <<= 1)
        if (stem.marks & mark & NoteMark::AllLikeLetters &&
            LiesInSungWord(data.owner, stem.markRects[MarkIndex(mark)].Center()))
            stem.marks &= ~mark;

    // Comes after the test for letters, so a mordent is not subject to it. The search leads away
    // from the heads, down or up with the stem; without a stem it goes around the region.
    CMordentTracer tracer(staff);
    if (stem.stemless ? tracer.SearchAround(region)
                      : tracer.SearchFromStem(region, stem.stemRect, stem.pointsDown ? 1 : -1)) {
        stem.marks |= tracer.Mark();
        stem.markRects[MarkIndex(tracer.Mark())] = tracer.Box();
    }
    return stem.marks != 0;
}

bool MarksContainPoints(const CLocStem& stem, CPoint first, CPoint second)
{
    // The box is grown by half its size, so that ends just outside the sign still count. The bit
    // must be asked too, since a mark that is taken back leaves its box behind.
    for (const std::uint32_t mark : {NoteMark::FermataAbove, NoteMark::FermataBelow}) {
        CRect around = stem.markRects[MarkIndex(mark)];
        around.Grow(around.Width() / 2, around.Height() / 2);
        if (stem.marks & mark && around.Contains(first) && around.Contains(second))
            return true;
    }
    return false;
}

bool StaffMarksContainPoints(const StaffLocData& staff, CPoint first, CPoint second)
{
    // Both points must lie at the same fermata; one at each of two is not enough.
    return std::any_of(staff.stems.begin(), staff.stems.end(),
                       [&](const CLocStem& stem) { return MarksContainPoints(stem, first, second); });
}

bool ClearLineMarks(CLocStem& stem, CRect ledgerLines, const StaveParams& staff)
{
    // Must come before the growing, which would turn an empty box into a band.
    if (ledgerLines.IsEmpty())
        return false;
    const std::uint32_t before = stem.marks;
    // For a staff height of 80 this adds 8 rows, so that a tenuto found at the rim of a ledger
    // line is caught as well.
    ledgerLines.Grow(0, (staff.height + 5) / 10);
    for (const std::uint32_t mark : {NoteMark::TenutoAbove, NoteMark::TenutoBelow})
        if (RectsOverlap(stem.markRects[MarkIndex(mark)], ledgerLines))
            stem.marks &= ~mark;
    return stem.marks != before;
}

/// Where two voices meet, both may have found the same one. It stands on the row of its own head; that of a flat shows
/// at the foot of its stem, that of the others half-way between the ends of their strokes.
static int DistanceToAccidental(const CLocNote& note, const StaveParams& staff)
{
    constexpr double RowAboveFoot = 0.65, ShortestStem = 1.5, LongestStem = 3.2; // spaces
    const CRect& rect = note.accRect;
    const bool isFlat = note.accidental == AccidentalCode::Flat;
    Run stem;
    int top = INT_MAX, bottom = 0;
    // Looks for upright strokes through the middle row. Of a flat only the left half is searched,
    // where its stem is. With a space of 20, runs of 31 to 63 rows count, which leaves out the
    // short bits of a bowl and long note stems.
    for (int x = rect.left - staff.Space() / 8; x < (isFlat ? rect.Center().x : rect.right); ++x)
        if (const Run run = staff.image->ColumnRunAt(x, rect.Center().y);
            run.black && run.Length() > ShortestStem * staff.Space() && run.Length() < LongestStem * staff.Space()) {
            stem = run.Length() > stem.Length() ? run : stem;
            top = std::min(top, run.start), bottom = std::max(bottom, run.end);
        }
    // With a space of 20, the row of a flat is 13 above its foot. For strokes from 100 to 150 and
    // from 94 to 144, the row is (94 + 150) / 2 = 122, so that the offset of the two evens out.
    // Without a stroke the middle of the box serves.
    const int row = stem.Length() == 0 ? rect.Center().y
                    : isFlat           ? stem.end - int(RowAboveFoot * staff.Space())
                                       : (top + bottom) / 2;
    return std::abs(note.headRect.Center().y - row);
}

bool RemoveOverlappedAccidentals(CLocStem& stem, CLocStem& keeper, const StaveParams& staff)
{
    // Two stems on one head share its accidental.
    const auto areOneHead = [](const CLocNote& note, const CLocNote& other) {
        return note.position == other.position && MostlyOverlaps(note.headRect, other.headRect);
    };
    // Those of heads a fifth apart may stand over each other, with their ends side by side.
    const auto areOver = [](const CRect& one, const CRect& other) {
        // For heights of 50 and 40, middles that are 24 rows or more apart count as over each
        // other.
        return 5 * std::abs(one.Center().y - other.Center().y) >= 3 * std::min(one.Height(), other.Height());
    };
    bool changed = false;
    for (CLocNote& note : stem.notes)
        for (CLocNote& other : keeper.notes)
            if (CRect both; note.HasAccidental() && other.HasAccidental() && !areOneHead(note, other) &&
                            !areOver(note.accRect, other.accRect) && both.Intersect(note.accRect, other.accRect) &&
                            both.Width() >= staff.height / 8 && both.Height() >= staff.height / 4) {
                // The keeper loses its accidental only if both have the same code and its head is
                // clearly farther from it, by more than a fifth of a space. In a tie, or with
                // different codes, the stem loses its own.
                const bool isOfNote =
                    note.accidental == other.accidental &&
                    DistanceToAccidental(other, staff) > DistanceToAccidental(note, staff) + staff.Space() / 5;
                (isOfNote ? other : note).ClearAccidental();
                changed = true;
            }
    if (changed)
        stem.UpdateBoundRect(), keeper.UpdateBoundRect();
    return changed;
}

bool RemoveOverlappedDots(CLocStem& stem, const CRect& symbol)
{
    bool changed = false;
    for (CLocNote& note : stem.notes) {
        CRect& dots = note.dotsRect;
        CRect covered;
        if (note.dots == 0 || !covered.Intersect(dots, symbol))
            continue;
        changed = true;
        // A single dot goes at the slightest touch, and a row goes as a whole when more than three
        // quarters of its width are covered.
        if (note.dots == 1 || 4 * covered.Width() > 3 * dots.Width()) {
            note.dots = 0, dots = {};
            continue;
        }
        (covered.left > dots.left ? dots.right : dots.left) = covered.left > dots.left ? covered.left : covered.right;
        // What is left of the row is counted again by its width, with half a dot for each gap. For
        // dots of 8, a width of 8 gives (10 / 4 + 2) / 3 = 1 and a width of 20 gives (22 / 4 + 2)
        // / 3 = 2. The minimum keeps the count from growing.
        const int size = dots.Height();
        note.dots = std::min(note.dots, ((size / 4 + dots.Width()) / ((size + 1) / 2) + 2) / 3);
    }
    if (changed)
        stem.UpdateDots();
    return changed;
}

bool ResolveKeySignatureAccidentals(CLocStem& stem, const CRect& signature, bool isSure)
{
    const auto isInSignature = [&](const CLocNote& note) {
        return note.HasAccidental() && RectsOverlap(note.accRect, signature);
    };
    const auto isOfChord = [&](const CLocNote& note) {
        const CRect& accidental = note.accRect;
        const int width = note.headRect.Width();
        // Between it and its head may only stand the other accidentals of the chord, in columns that nearly touch.
        const auto isNextColumn = [&](const CLocNote& other) {
            // An accidental within the signature cannot vouch for another one, nor for itself. For
            // a head width of 18, the next column must begin less than 6 columns behind this one.
            return other.HasAccidental() && !isInSignature(other) && other.accRect.left > accidental.Center().x &&
                   other.accRect.left - accidental.right < width / 3;
        };
        return note.headRect.left - accidental.right < width ||
               std::any_of(stem.notes.begin(), stem.notes.end(), isNextColumn);
    };
    // One accidental that belongs to the chord is enough to leave all of them untouched. For a
    // sure signature and a single head the question is not asked, and the head loses its
    // accidental.
    if (!(isSure && stem.notes.Count() == 1) &&
        std::any_of(stem.notes.begin(), stem.notes.end(),
                    [&](const CLocNote& note) { return isInSignature(note) && isOfChord(note); }))
        return true;
    for (CLocNote& note : stem.notes)
        if (isInSignature(note))
            note.ClearAccidental();
    return false;
}

} // namespace vx
