// From a bare stroke to a stem with all that belongs to it.

#include "Recognition/notes/StemLocalisation.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/BeamBandTracer.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/FlagCounting.h"
#include "Recognition/notes/HeadPositions.h"
#include "Recognition/notes/NoteSlots.h"
#include "Recognition/notes/NoteheadFinder.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemStrokes.h"

namespace vx {

namespace {

// Traces the beams at both ends of a stem, finds its heads, and then the accidentals, dots and
// flags that depend on them. FindEndStrokes runs first, and its least runs go to FindEndBands,
// which may replace a segment. Later LocaliseStaffNotes takes the stems through FindStemNotes and
// CompleteStem; CompleteWithHead repeats only the second step after adding a head. What is learnt
// of beams and head widths gathers in staff.context, so later stems are judged with more knowledge
// than earlier ones. A stem whose search fails ends with an empty note list.
constexpr int MostInkBeyondBeam = 400; // per mille: more is a further line
constexpr int ShortestLoosePiece = 4;  // rows of something else that the end of a stem may have taken in
// Spaces by which a stem reaches beyond its heads
constexpr int ShortestFreeLength = 2;
constexpr double UsualFreeLength = 3.3, FlaggedFreeLength = 3;
constexpr CLocStem::End BothEnds[] = {CLocStem::Upper, CLocStem::Lower};

// Follows the beam to both sides of the stem from its end row and joins the halves. If that fails,
// it tries once more from behind a break in the outer third of the stem, and shortens the stem
// only when this second trace succeeds.
void TraceEnd(CLocStem& stem, CLocStem::End end, StaveParams& staff)
{
    CRect& rect = stem.stemRect;
    // The bottom of the rectangle is exclusive, so the last row of the stem is one above it.
    const int inwards = end == CLocStem::Upper ? 1 : -1, endY = end == CLocStem::Upper ? rect.top : rect.bottom - 1;
    const auto traceFrom = [&](int y) {
        const int limitY = y + inwards * 3 * rect.Height() / 4;
        const BeamLine left = TraceBeam({rect.left, y}, rect.left - 1, limitY, staff);
        return JoinBeamHalves(left, TraceBeam({rect.right - 1, y}, rect.right, limitY, staff));
    };
    BeamLine& segment = stem.segments[end] = traceFrom(endY);
    if (!segment.valid)
        if (const auto gap = FindWhiteGap(*staff.image, rect, endY, endY + inwards * rect.Height() / 3, true)) {
            // The first row of the stem on the inner side of the gap, which lies below it at the
            // upper end and above it at the lower one.
            const int y = inwards > 0 ? gap->last + 1 : gap->first - 1;
            // With a shift of 4 rows or fewer the second trace is not even started, and the
            // segment stays invalid.
            if (std::abs(y - endY) > ShortestLoosePiece && (segment = traceFrom(y)).valid)
                (inwards > 0 ? rect.top : rect.bottom) = inwards > 0 ? y : y + 1;
        }
    segment.Normalize();
}

// Keeps the current segment unless the traced one is clearly better; when only one of them is
// valid, that one wins.
const BeamLine& ChooseEndSegment(const CLocStem& stem, CLocStem::End end, const BeamLine& traced,
                                 const StaveParams& staff)
{
    const BeamLine& current = stem.segments[end];
    if (!current.valid || !traced.valid)
        return traced.valid ? traced : current;
    // Both are positive where the traced segment reaches further out than the current one.
    const int left = current.x1 - traced.x1, right = traced.x2 - current.x2;
    if (std::max(std::abs(left), std::abs(right)) <= stem.stemRect.Width())
        return current;
    // Only gains count here. With a space of 20, gains of 8 and 5 make 13 and leave the choice to
    // the ink below; 12 and 9 make 21 and settle it for the traced one.
    if (std::max(left, 0) + std::max(right, 0) >= staff.Space())
        return traced;
    thread_local Profile columns;
    // Shifts the band by one thickness away from the stem, to where a further beam line would lie.
    const int outwards = end == CLocStem::Upper ? -current.thickness : current.thickness;
    const int inkBeyond = staff.image->BandProfile(
        {current.x1, current.y1 + outwards, current.x2, current.y2 + outwards, current.thickness}, columns);
    return PerMille(inkBeyond, columns.Size() * current.thickness) > MostInkBeyondBeam ? traced : current;
}

/// A beam of other stems looks like a head where it crosses this one or ends beside it. The only head of a stem is not
/// doubted.
void RemoveHeadsOnBeams(CLocStem& stem, const CLocMgrSet& page)
{
    // Stems are told apart by their rectangles, so this holds only while the beam's stem indices
    // still match the staff's list.
    const auto isOwn = [&](const CLocBeamPage::Stem& other) {
        return page.StaffData(other.staff).stems[other.index].stemRect == stem.stemRect;
    };
    // That of another voice may lie in the beam, and is higher.
    const auto standsOut = [&](const CLocNote& note, int thickness) {
        // Measures the ink upright through the middle of the head. For a head 18 high on a beam 10
        // thick, the column must be at least 17 rows to stand out: 9 tenths of the head are 16.2,
        // and one and a half beams are 15.
        const CPoint middle = note.headRect.Center();
        const int height = page.Image().ColumnRunAt(middle.x, middle.y).Length();
        return 10 * height >= 9 * note.headRect.Height() && 2 * height >= 3 * thickness;
    };
    const auto isOnBeam = [&](const CLocNote& note) {
        const CPoint middle = note.headRect.Center();
        return std::any_of(page.beams.Beams().begin(), page.beams.Beams().end(), [&](const CLocBeamPage& beam) {
            const int depth = middle.y - beam.YAt(middle.x);
            return middle.x >= beam.x1 && middle.x <= beam.x2 && depth >= 0 && depth <= beam.thickness &&
                   !standsOut(note, beam.thickness) && beam.stems.Count() > 1 &&
                   std::none_of(beam.stems.begin(), beam.stems.end(), isOwn);
        });
    };
    // If all heads lie on beams none is removed, so this step cannot leave a stem bare.
    if (stem.notes.Count() > 1 && !std::all_of(stem.notes.begin(), stem.notes.end(), isOnBeam))
        stem.notes.RemoveIf(isOnBeam);
}

// Collects heads from the slots, the candidates and, except for a probe, the last search, then
// weeds them out. Returns whether any are left. The stem stays invalid until CompleteStem has
// finished.
bool FindStemNotes(CLocStem& stem, const StaffLocData& staff)
{
    staff.owner.StopIfCancelled();
    if (stem.stemRect.IsEmpty())
        throw CLocExc_BadRect(stem.stemRect);
    stem.valid = false;
    stem.notes.Clear();
    // SearchMissedHeads takes the median of the slot sizes and so needs at least one slot.
    if (MakeNoteSlots(stem, staff.context) == 0)
        return false;
    try {
        TakeSlotHeads(stem, staff);
        TakeCandidateHeads(stem, staff);
        stem.notes.RemoveIf([&](const CLocNote& head) { return IsStrokeAcrossStem(head, stem, staff.context); });
        if (!stem.probe)
            SearchMissedHeads(stem, staff);
    }
    catch (const CLocExc_NoEmptyNote&) { // the choice is among those that had room
    }
    // These run even when the list was full and the search broke off. The rectangle of the notes
    // and the direction come last, because they must describe the heads that were kept.
    RemoveHeadsOnBeams(stem, staff.owner);
    ChooseHeads(stem, staff.context);
    stem.UpdateNoteRects();
    stem.UpdateDirection();
    return !stem.notes.IsEmpty();
}

// When the stem goes on beyond its heads on one side only, that side is its free end and must
// agree with pointsDown. A stem from 100 to 170 with heads from 160 to 175 goes on above, so it is
// wrong if it points down. If it goes on at both sides or at neither, nothing can be said.
bool HasHeadsAtWrongEnd(const CLocStem& stem)
{
    const bool goesOnAbove = stem.stemRect.top < stem.notesRect.top;
    const bool goesOnBelow = stem.stemRect.bottom > stem.notesRect.bottom;
    return goesOnAbove != goesOnBelow && goesOnAbove == stem.pointsDown;
}

/// A stem that seems too long may have been followed across a gap into a word or a slur.
void CutFreeEnd(CLocStem& stem, const StaveParams& staff)
{
    const int outwards = stem.pointsDown ? 1 : -1, head = stem.pointsDown ? stem.notesRect.bottom : stem.notesRect.top;
    int& end = stem.pointsDown ? stem.stemRect.bottom : stem.stemRect.top;
    // With a space of 20, a stem that reaches up to 66 rows beyond its heads is left alone.
    if ((end - head) * outwards <= UsualFreeLength * staff.Space())
        return;
    // One more column on both sides keeps a stem that leans a little from looking broken.
    CRect wide = stem.stemRect;
    wide.Grow(1, 0);
    // Starts two spaces beyond the heads and goes outwards. The first blank row becomes the new
    // end, which also ends the loop.
    for (int y = head + outwards * ShortestFreeLength * staff.Space(); (end - y) * outwards > 0; y += outwards)
        if (staff.image->BlackCount(CRect(wide.left, y, wide.right, y + 1)) == 0)
            end = y;
}

void LearnHeadWidths(const CLocStem& stem, StaveParams& staff)
{
    // Short strokes teach nothing: the stem must have about three quarters of the staff height,
    // which is 60 rows for a staff of 80.
    if (stem.stemRect.Height() >= (3 * staff.height + 2) / 4)
        for (const CLocNote& note : stem.notes)
            (note.filled ? staff.filledHeadWidth : staff.hollowHeadWidth).Add(note.headRect.Width());
}

StemFlags FlagsOf(const CLocStem& stem, const StaffLocData& staff)
{
    return staff.owner.options.hymnalFonts ? CountStemFlagBands(stem.stemRect, !stem.pointsDown, staff.context)
                                           : CountStemFlags(stem.stemRect, !stem.pointsDown, staff);
}

/// A dotted barline has a dot in every space of the staff, and one of them stands where that of the last note before it
/// would. A chord has no more dots than heads, though a tie may pass through the next space.
void DropDotsOfBarline(CLocStem& stem, const StaveParams& staff)
{
    // Looks at the middle of the spaces between staff lines, in the column of the dot. The ink
    // there must be at least two thirds as thick as the dot is wide, and shorter than a space both
    // ways, which rules out a solid line.
    const auto isInEverySpace = [&](const CRect& dot) {
        const int x = dot.Center().x;
        const StaffSegment lines = staff.LinesAt(x);
        for (int i = 0; i + 1 < lines.lineCount; ++i) {
            const int y = (lines.lineY[i] + lines.lineY[i + 1]) / 2;
            const Run column = staff.image->ColumnRunAt(x, y), row = staff.image->RowRunAt(x, y);
            const auto [thinner, thicker] = std::minmax({column.Length(), row.Length()});
            if (!column.black || 3 * thinner < 2 * dot.Width() || thicker >= staff.Space())
                return false;
        }
        // Five lines have four spaces, so dots in all of them belong to a barline if the chord has
        // three heads or fewer; four heads may own four dots. With fewer than two lines the loop
        // checks nothing, and this test then fails.
        return lines.lineCount > stem.notes.Count() + 1;
    };
    for (CLocNote& note : stem.notes)
        if (note.dots > 0 && isInEverySpace(note.dotsRect))
            note.dots = 0, note.dotsRect = {};
}

/// Finds what belongs to its heads.
void CompleteStem(CLocStem& stem, StaffLocData& staff)
{
    // Returns before valid is set, so a stem that comes from FindStemNotes remains invalid.
    if (HasHeadsAtWrongEnd(stem))
        return stem.notes.Clear();
    SettleHeadPositions(stem, staff.context);
    LearnHeadWidths(stem, staff.context);
    AttachAccidentals(stem, staff);
    FindDots(stem, staff);
    FindSharedDots(stem, staff);
    FindHiddenDots(stem, staff);
    // Has to follow all three searches above, so that shared and hidden dots are checked as well.
    DropDotsOfBarline(stem, staff.context);
    // The cut must precede FindFlags, which looks for flags at the end of the stem rectangle.
    if (!stem.HasBeams() && (stem.LeftNotes() == 0 || stem.RightNotes() == 0))
        CutFreeEnd(stem, staff.context);
    // Hollow heads carry no flags, and a beam takes their place.
    if (stem.filledHeads && !stem.HasBeams()) {
        FindFlags(stem, staff);
        FindDotsAtFlag(stem, staff);
    }
    // Comes after the last change to the stem, its dots and its flags. An exception on the way
    // leaves valid as it was.
    stem.UpdateBoundRect();
    stem.valid = true;
}

} // namespace

void LocaliseStem(CLocStem& stem, StaffLocData& staff)
{
    try {
        if (!FindStemNotes(stem, staff))
            return stem.notes.Clear();
        CompleteStem(stem, staff);
    }
    catch (const CLocExc&) {
        stem.notes.Clear();
    }
}

// Counts the flags at the end of the stem. If there are none, it tries again on a shortened copy,
// and the stem itself takes the shorter length only if flags turn up there.
void FindFlags(CLocStem& stem, const StaffLocData& staff)
{
    StemFlags flags = FlagsOf(stem, staff);
    if (flags.count == 0) {
        // Where a word touches the stem, its flags are not at the end that was found.
        CLocStem cut = stem;
        const int length = int(FlaggedFreeLength * staff.context.Space());
        // From ledger lines it reaches to the middle of the staff, and a slur may cross it on its way.
        const StaffSegment lines = staff.context.LinesAt(stem.stemRect.Center().x);
        const int middle = (lines.Top() + lines.Bottom()) / 2;
        // With a space of 20, heads that end at 100, a staff middle at 140 and a stem end at 200,
        // the copy ends at 160. It never becomes longer than the stem.
        if (stem.pointsDown)
            cut.stemRect.bottom = std::min(stem.stemRect.bottom, std::max(stem.notesRect.bottom + length, middle));
        else
            cut.stemRect.top = std::max(stem.stemRect.top, std::min(stem.notesRect.top - length, middle));
        // A cut of half a space or less would show the counter nearly the same picture.
        if (stem.stemRect.Height() - cut.stemRect.Height() > staff.context.Space() / 2)
            if (flags = FlagsOf(cut, staff); flags.count > 0)
                stem.stemRect = cut.stemRect;
    }
    stem.flags = flags.count;
    stem.flagRect = flags.area;
    // The outer side of the flags is set to the end of the stem, wherever the counted area ended.
    if (flags.count > 0)
        (stem.pointsDown ? stem.flagRect.bottom : stem.flagRect.top) =
            stem.pointsDown ? stem.stemRect.bottom : stem.stemRect.top;
}

// The result runs parallel to staff.stems, so no stem may be added, removed or moved before its
// values have been used.
std::vector<int> FindEndStrokes(StaffLocData& staff)
{
    std::vector<int> leastRuns;
    for (CLocStem& stem : staff.stems) {
        staff.owner.StopIfCancelled();
        for (const CLocStem::End end : BothEnds)
            TraceEnd(stem, end, staff.context);
        // Taken after both ends of this stem, so it includes what they have taught the staff.
        leastRuns.push_back(staff.context.MinBeamRun());
    }
    return leastRuns;
}

void FindEndBands(CLocStem& stem, const StaveParams& staff, int leastRun)
{
    // Must be settled before the loop, which fills in segments. If just one end has a beam, the
    // other is left empty whatever the band tracer finds there.
    const bool hasNone = !stem.segments[CLocStem::Upper].valid && !stem.segments[CLocStem::Lower].valid;
    const std::array<BeamLine, 2> traced = BeamBandTracer(stem.stemRect, staff, leastRun).TraceBothEnds();
    for (const CLocStem::End end : BothEnds)
        if (hasNone || stem.segments[end].valid)
            stem.segments[end] = ChooseEndSegment(stem, end, traced[end], staff);
}

void CountBeamLines(CLocStem& stem, const StaveParams& staff)
{
    for (const CLocStem::End end : BothEnds)
        CountInnerBeamLines(stem, end, staff);
}

// Takes the upper of the two middle values for an even count: 2, 2, 3, 4 gives 3. A staff without
// stems keeps the width it had.
void UpdateMedianStemWidth(StaffLocData& staff)
{
    std::vector<int> widths;
    for (const CLocStem& stem : staff.stems)
        widths.push_back(stem.stemRect.Width());
    std::sort(widths.begin(), widths.end());
    if (!widths.empty())
        staff.context.stemWidth = widths[widths.size() / 2];
}

void LocaliseStaffNotes(StaffLocData& staff)
{
    // Runs through all stems before LocaliseStem begins to add their head widths to the context.
    for (CLocStem& stem : staff.stems)
        FindProfileCandidates(stem, staff.context);
    for (CLocStem& stem : staff.stems)
        LocaliseStem(stem, staff);
}

void LocaliseRoundHalfNotes(const CLocMgrSet& page)
{
    constexpr size_t LeastRings = 5, LeastForWornOnes = 10;
    // Holds references into the stem lists, which must not grow or shrink until the rings have
    // been added.
    struct RingedStem
    {
        CLocStem& stem;
        StaffLocData& staff;
        CLocNote ring;
    };
    // Only reads the stems, so the staves can be searched in parallel. Each staff has its own
    // list, and joining them in order keeps the result the same whichever thread finishes first.
    const auto findRings = [&](bool mayBeWorn) {
        std::vector<std::vector<RingedStem>> onStaves(page.StaffCount());
        ShareWork(page.StaffCount(), [&](int index) {
            StaffLocData& staff = page.StaffData(index);
            for (CLocStem& stem : staff.stems)
                if (const std::optional<CLocNote> ring = FindRingAtEnd(stem, staff, mayBeWorn))
                    onStaves[index].push_back({stem, staff, *ring});
        });
        std::vector<RingedStem> ringed;
        for (const std::vector<RingedStem>& onStaff : onStaves)
            std::copy(onStaff.begin(), onStaff.end(), std::back_inserter(ringed));
        return ringed;
    };
    const std::vector<RingedStem> rings = findRings(false);
    if (rings.size() < LeastRings)
        return;
    // Four rings change nothing, seven are taken as they are, and with twelve the page is searched
    // again with worn outlines allowed; that second result replaces the first.
    for (const auto& [stem, staff, ring] : rings.size() >= LeastForWornOnes ? findRings(true) : rings)
        CompleteWithHead(stem, ring, staff);
}

void CompleteWithHead(CLocStem& stem, const CLocNote& head, StaffLocData& staff)
{
    try {
        // CompleteStem looks for accidentals and dots anew, so the old ones must go first.
        for (CLocNote& note : stem.notes)
            note.ClearAccidental(), note.dots = 0, note.dotsRect = {};
        stem.AddNote(head);
        stem.UpdateNoteRects();
        stem.UpdateDirection();
        // The new head decides for the whole stem, and with it whether CompleteStem looks for
        // flags.
        stem.filledHeads = head.filled;
        CompleteStem(stem, staff);
    }
    catch (const CLocExc&) {
        stem.notes.Clear();
    }
}

// Sets probe first, because FindStemNotes then leaves out the last search. Exceptions are not
// caught here: an empty stem rectangle reaches the caller as CLocExc_BadRect.
void ProbeStem(CLocStem& stem, const StaffLocData& staff)
{
    stem.probe = true;
    CountBeamLines(stem, staff.context);
    if (!FindStemNotes(stem, staff) || HasHeadsAtWrongEnd(stem))
        stem.notes.Clear();
}

// Both end rows are left out of the search. White rows count only after ink has been seen, and a
// gap only once ink follows it, so one that runs on to toY is not reported.
std::optional<Interval> FindWhiteGap(const CRunLengthImage& image, const CRect& stem, int fromY, int toY,
                                     bool mustBeClean)
{
    constexpr int LeastRows = 2; // A single one is a flaw in the print.
    const int step = fromY < toY ? 1 : -1, middle = (stem.left + stem.right + 1) / 2;
    const auto isWhite = [&](const Run& run) { return !run.black && run.end >= stem.right; };
    // For columns 10 to 13 the middle is 12: a row passes if its ink from the left edge is column
    // 10 alone, or if columns 10 to 12 are white.
    const auto isMostlyWhite = [&](const Run& run) { return run.black ? run.end < middle : run.end > middle; };
    const auto findGap = [&](const auto& isGap) -> std::optional<Interval> {
        int rows = 0;
        bool hasSeenInk = false;
        for (int y = fromY + step; (toY - y) * step > 0; y += step) {
            if (isGap(image.RowRunAt(stem.left, y))) {
                rows += hasSeenInk ? 1 : 0;
                continue;
            }
            // If rows 104 to 106 are white and 107 has ink, this gives 104 to 106; going upwards
            // the bounds are swapped, so that the first is still the upper row.
            if (rows >= LeastRows)
                return step > 0 ? Interval{y - rows, y - 1} : Interval{y + 1, y + rows};
            rows = 0;
            hasSeenInk = true;
        }
        return std::nullopt;
    };
    const std::optional<Interval> gap = findGap(isWhite);
    // The looser test gets its turn only when the whole way holds no clean gap.
    return gap || mustBeClean ? gap : findGap(isMostlyWhite);
}

} // namespace vx
