/*
 * Sorts the glyphs on the erased page into symbols. FindLooseSymbols shows that page through the
 * set and lets one search run its passes: halves of chords are joined, glyphs are tried alone and
 * then in pairs, and at last the whole note detector and the networks look at the rest. Measure
 * does the slow part beforehand without changing anything, and Take then decides in the order of
 * the list, because a symbol that was found alters what later glyphs are tested against. The
 * passes share the list and its taken marks, and what is left at the end is returned.
 */
#include "Recognition/detection/LooseSymbols.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/detection/LooseGlyphs.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/marks/MeasureRepeatDetector.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/notes/WholeNoteDetector.h"
#include "Recognition/notes/WholeNoteFinder.h"
#include "Recognition/rests/ShapeAnalyzer.h"

#include <map>

namespace vx {

namespace {

constexpr double WidestArpeggio = 1.4;                // spaces; the whole notes of a close chord wave, too
constexpr double LowestChord = 1.7, WidestHalf = 1.6; // spaces, of whole notes above each other, with a ledger line
constexpr double LeastFoundHeight = 0.7;              // of a chord of whole notes
constexpr int PartOfWholeNotePerMille = 400;          // of the smaller one

/// Players mostly repeat a bar together. Then the sign stands in one column on their staves.
bool RepeatsElsewhere(const CLocMgrSet& set, const CRect& sign, int staff)
{
    // Only staves of the same system count, and the two signs must overlap horizontally.
    const StaffRange system = set.SystemOfStaff(staff);
    for (int i = 0; i < set.measureRepeats.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& other = set.measureRepeats.GetAt(i);
            system.Contains(other.staff) && other.rect.left < sign.right && other.rect.right > sign.left)
            return true;
    return false;
}

/// Whole notes were found in a glyph, but there may be another one of their chord in it.
bool IsRestOfChord(const CRect& glyph, const CRect& found)
{
    CRect common;
    // Of a glyph 50 high, heads that cover 30 are too little, as 30 is less than 35, so the glyph
    // stays in the list for another try. A symbol that kept the glyph's own rectangle covers it
    // wholly and never leaves a rest.
    return !common.Intersect(glyph, found) || common.Height() < LeastFoundHeight * glyph.Height();
}

/// One makes one run, while the set shows the erased page.
class LooseSymbolSearch
{
public:
    LooseSymbolSearch(CLocMgrSet& set, StemlessNoteCollector& wholeNotes)
        : set(set), wholeNotes(wholeNotes), wholeNoteFinder(set), glyphs(set, true)
    {}

    std::vector<XYWHRect> FindAll();

private:
    /// What takes long to tell of a rectangle, and changes nothing.
    struct Measured
    {
        // Empty when the shape alone did not tell a rest.
        FoundRest rest;
        int headsWithoutWholeNote = -1; ///< it holds none as long as the finder has learned from so many heads
    };

    void JoinHalvesOfChords();
    void TrySingly();
    void TryPairs();
    void DetectWholeNotes();
    void AskNetworks();

    Measured Measure(const CRect& rect) const;
    bool Take(CRect& rect, const Measured& measured);
    std::optional<int> TopOfHeadBelow(const CRect& glyph, int staff) const;
    bool TouchesHeadAbove(const CRect& rest, int staff) const;
    bool TakeRest(FoundRest rest, int staff);
    bool TakeWholeNotes(CRect& rect, int staff);
    bool TakeArpeggio(CRect rect, int staff);
    bool TakeMeasureRepeat(const CRect& rect, int staff);
    int KindByPrintedLines(const FoundRest& rest, int staff) const;

    CLocMgrSet& set;
    StemlessNoteCollector& wholeNotes;
    WholeNoteFinder wholeNoteFinder;
    LooseGlyphs glyphs;
};

std::vector<XYWHRect> LooseSymbolSearch::FindAll()
{
    // The order matters: joining comes before the arpeggio test can mistake a half, and pairs are
    // built only from glyphs that nobody knew alone.
    JoinHalvesOfChords();
    TrySingly();
    TryPairs();
    DetectWholeNotes();
    AskNetworks();
    glyphs.RemoveTaken();
    std::vector<XYWHRect> others;
    for (const LooseGlyphs::Glyph& glyph : glyphs.all)
        others.push_back({glyph.rect.left, glyph.rect.top, glyph.rect.Width() + 1, glyph.rect.Height() + 1});
    return others;
}

/// Through the holes of whole notes above each other goes a light column, and each half would wave like an arpeggio.
void LooseSymbolSearch::JoinHalvesOfChords()
{
    for (LooseGlyphs::Glyph& left : glyphs.all) {
        // With a space of 20, a half is at least 34 high and at most 32 wide, the gap is at most
        // 10, and the tops and the bottoms differ by at most 5 each.
        const int space = set.NearestStaff(left.rect)->context.Space();
        const auto isOtherHalf = [&](const LooseGlyphs::Glyph& right) {
            const int gap = right.rect.left - left.rect.right;
            return !right.isTaken && gap >= 0 && 2 * gap <= space && right.rect.Width() <= WidestHalf * space &&
                   4 * std::abs(right.rect.top - left.rect.top) <= space &&
                   4 * std::abs(right.rect.bottom - left.rect.bottom) <= space;
        };
        if (left.isTaken || left.rect.Height() < LowestChord * space || left.rect.Width() > WidestHalf * space)
            continue;
        const auto right = std::find_if(glyphs.all.begin(), glyphs.all.end(), isOtherHalf);
        if (right == glyphs.all.end())
            continue;
        // The left glyph grows in place and the right one is only marked, since erasing it here
        // would break the running loop.
        left.rect = BoundsOf(left.rect, right->rect);
        right->isTaken = true;
    }
    glyphs.RemoveTaken();
}

void LooseSymbolSearch::TrySingly()
{
    // The results have the same indices as the list, so nothing may be removed from it until the
    // loop below is done.
    const std::vector<Measured> measured =
        ShareResults(int(glyphs.all.size()), [&](int i) { return Measure(glyphs.all[i].rect); });
    // Taking runs one after the other, because a rest may also take a later glyph as its loose
    // flag, which is then skipped here. The copy of the rectangle shrinks to the heads when whole
    // notes are found, and the comparison with the full glyph shows whether some of the chord is
    // still missing.
    for (size_t i = 0; i < glyphs.all.size(); ++i)
        if (CRect symbol = glyphs.all[i].rect; !glyphs.all[i].isTaken)
            glyphs.all[i].isTaken = Take(symbol, measured[i]) && !IsRestOfChord(glyphs.all[i].rect, symbol);
    glyphs.RemoveTaken();
}

/// Tries two neighbours as one glyph.
void LooseSymbolSearch::TryPairs()
{
    // Measuring takes long and changes nothing, so it is done before, for all pairs side by side.
    std::vector<std::map<const LooseGlyphs::Glyph*, Measured>> measured(glyphs.all.size());
    // Each task fills only the map of its own index, so the tasks do not get in each other's way.
    // The keys are pointers into the list, which stays unchanged in size until the end of the
    // pass.
    ShareWork(int(glyphs.all.size()), [&](int i) {
        for (const LooseGlyphs::Glyph* partner : glyphs.PartnersOf(i))
            measured[i][partner] = Measure(BoundsOf(glyphs.all[i].rect, partner->rect));
    });
    for (size_t i = 0; i < glyphs.all.size(); ++i) {
        set.StopIfCancelled();
        // The partners are asked for again, because glyphs may have been taken since the
        // measuring.
        for (const LooseGlyphs::Glyph* partner : glyphs.PartnersOf(i)) {
            if (glyphs.all[i].isTaken || partner->isTaken)
                continue;
            const CRect both = BoundsOf(glyphs.all[i].rect, partner->rect);
            // A pair can be unmeasured: a glyph with 33 partners got none before, but once two of
            // them are taken the other 31 are offered. Such a pair is measured now.
            const auto known = measured[i].find(partner);
            // After a success the glyphs inside the symbol are taken. One that lies only inside
            // the common box is taken too, unless the symbol covers less than 0.7 of its height
            // and another note of the chord may be in it.
            if (CRect symbol = both; Take(symbol, known == measured[i].end() ? Measure(both) : known->second))
                glyphs.TakeIf([&](const CRect& rect) {
                    return Encloses(symbol, rect) || (Encloses(both, rect) && !IsRestOfChord(rect, symbol));
                });
        }
    }
    glyphs.RemoveTaken();
}

LooseSymbolSearch::Measured LooseSymbolSearch::Measure(const CRect& rect) const
{
    if (rect.IsEmpty())
        return {};
    const int staff = set.NearestStaff(rect)->staffIndex;
    CShapeAnalyzer analyzer(set.StaffData(staff).context, rect);
    Measured measured;
    // Where a head may hide the foot, the rest is first looked for without it, and the usual test
    // follows only if that fails.
    if (const std::optional<int> head = TopOfHeadBelow(rect, staff))
        measured.rest = analyzer.RestWithoutFoot(*head);
    if (!measured.rest)
        measured.rest = analyzer.ClassifyRest();
    // A network is asked about whole notes, and where it matters in which order, it is to be asked only once.
    if (!measured.rest && IsWorkShared()) {
        // The search works on a copy, so the shared finder stays as it is while other threads read
        // it. Only a failure is noted, with the number of heads learned so far; a success is left
        // for Take to repeat with the real finder.
        WholeNoteFinder finder = wholeNoteFinder;
        if (finder.FindInCandidate(rect, staff).IsEmpty())
            measured.headsWithoutWholeNote = finder.HeadsLearned();
    }
    return measured;
}

/// The rectangle may become that of the symbol.
bool LooseSymbolSearch::Take(CRect& rect, const Measured& measured)
{
    set.StopIfCancelled();
    if (rect.IsEmpty())
        return false;
    const int staff = set.NearestStaff(rect)->staffIndex;
    // A failure noted at 5 heads holds while the finder still has 5, and the slow search is
    // skipped. At 6 it could end differently and is made again.
    const bool mayHoldWholeNotes = measured.headsWithoutWholeNote != wholeNoteFinder.HeadsLearned();
    // The first test that succeeds ends the chain, so a glyph becomes one kind of symbol.
    // TakeWholeNotes changes the rectangle only when it succeeds, so the tests after it still see
    // the whole glyph.
    return TakeRest(measured.rest, staff) || (mayHoldWholeNotes && TakeWholeNotes(rect, staff)) ||
           TakeArpeggio(rect, staff) || TakeMeasureRepeat(rect, staff);
}

/// That of the other voice, which hides the foot of a rest.
std::optional<int> LooseSymbolSearch::TopOfHeadBelow(const CRect& glyph, int staff) const
{
    // The head may end the glyph a little early or overlap it: with a space of 20, its top may lie
    // up to 10 pixels above or below the glyph's bottom.
    const int reach = set.StaffData(staff).context.Space() / 2;
    for (const CLocStem& stem : set.StaffData(staff).stems)
        for (const CLocNote& note : stem.notes)
            if (OverlapsHorizontally(note.headRect, glyph) && std::abs(note.headRect.top - glyph.bottom) <= reach)
                return note.headRect.top;
    return {};
}

/// That of the other voice, which hides the top of a rest.
bool LooseSymbolSearch::TouchesHeadAbove(const CRect& rest, int staff) const
{
    const std::vector<CLocStem>& stems = set.StaffData(staff).stems;
    const int reach = set.StaffData(staff).context.Space() / 2;
    return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return OverlapsHorizontally(note.headRect, rest) && std::abs(note.headRect.bottom - rest.top) <= reach;
        });
    });
}

bool LooseSymbolSearch::TakeRest(FoundRest rest, int staff)
{
    if (!rest)
        return false;
    const StaveParams& context = set.StaffData(staff).context;
    // The head may cover the uppermost part, so the rest looks like a longer one than it is. An
    // eighth that curls at the bottom is really a quarter; otherwise a stem that goes on above the
    // knobs stands for one more flag. The upper limit keeps the kind in its range.
    if (rest.kind >= RestKind::Eighth && TouchesHeadAbove(rest.rect, staff)) {
        const CShapeAnalyzer lowerPart(context, rest.rect);
        if (rest.kind == RestKind::Eighth && lowerPart.CurlsAtBottom())
            rest.kind = RestKind::Quarter;
        else if (rest.kind < RestKind::HundredTwentyEighth && lowerPart.RisesAboveKnobs())
            ++rest.kind;
    }

    // Its upper flags may have come loose.
    while (rest.kind >= RestKind::Eighth) {
        // For a lower part 40 high and 20 wide, a flag must end less than 20 pixels above it and
        // may stick out by 10 on either side.
        const CRect lower = rest.rect;
        const auto flag = std::find_if(glyphs.all.begin(), glyphs.all.end(), [&](const LooseGlyphs::Glyph& other) {
            return !other.isTaken && other.rect.bottom <= lower.top &&
                   lower.top - other.rect.bottom < lower.Height() / 2 &&
                   other.rect.left >= lower.left - lower.Width() / 2 &&
                   other.rect.right <= lower.right + lower.Width() / 2;
        });
        if (flag == glyphs.all.end())
            break;
        // The enlarged box must still be a rest as a whole, otherwise the glyph above is something
        // else and stays free. Each round takes one more glyph, so the loop comes to an end.
        const FoundRest taller = CShapeAnalyzer(context, BoundsOf(lower, flag->rect)).ClassifyRest();
        if (!taller)
            break;
        rest = taller;
        flag->isTaken = true;
    }
    set.rests.AddRest(staff, rest.rect, KindByPrintedLines(rest, staff));
    return true;
}

/// The block of a whole rest hangs from a line, that of a half rest sits on one. A thick one nearly reaches the other
/// line, too, and only the printed page shows the paper between them.
int LooseSymbolSearch::KindByPrintedLines(const FoundRest& rest, int staff) const
{
    const StaveParams& context = set.StaffData(staff).context;
    const CPoint middle = rest.rect.Center();
    const StaffSegment lines = context.LinesAt(middle.x);
    // The lines help only with a whole or half rest whose middle lies between the lines with index
    // 1 and 2 of a five-line staff. In other places the kind from the shape stands.
    if (rest.kind > RestKind::Half || lines.lineCount != 5 || middle.y <= lines.lineY[1] || middle.y >= lines.lineY[2])
        return rest.kind;
    int hanging = 0, sitting = 0, nearerAbove = 0; // columns
    for (int x = rest.rect.left; x < rest.rect.right; ++x)
        if (const Run run = set.UnerasedImage().ColumnRunAt(x, middle.y); run.black) {
            // With lines at 100 and 120, a run that starts at 100 and ends at 112 hangs, and one
            // from 109 to 121 sits. Each column also votes for the line it is nearer to, here 0
            // against 8 and 9 against -1.
            const int above = run.start - lines.lineY[1], below = lines.lineY[2] - run.end;
            hanging += above <= 0, sitting += below < 0;
            nearerAbove += (above < below) - (below < above);
        }
    // Touching a line counts first, and the distances decide only if as many columns hang as sit.
    // If that is a draw as well, the kind stays.
    const int lead = hanging != sitting ? hanging - sitting : nearerAbove;
    return lead == 0 ? rest.kind : lead > 0 ? int(RestKind::Whole) : int(RestKind::Half);
}

/// The rectangle becomes that of their heads.
bool LooseSymbolSearch::TakeWholeNotes(CRect& rect, int staff)
{
    const StemlessHeads heads = wholeNoteFinder.FindInCandidate(rect, staff);
    if (heads.Count() == 0)
        return false;
    try {
        wholeNotes.AddHeads(staff, heads);
    }
    catch (const CLocExc&) { // the chord is full
    }
    // The glyph counts as known even if the chord had no room for the heads, so no later test
    // makes something else of it.
    rect = heads[0].rect;
    for (const StemlessHead& head : heads)
        rect.UnionWith(head.rect);
    return true;
}

bool LooseSymbolSearch::TakeArpeggio(CRect rect, int staff)
{
    const StaveParams& context = set.StaffData(staff).context;
    // At the start of a staff that has not five lines, a glyph is held to be part of the clef and
    // is no arpeggio.
    const bool isTabClef =
        context.LineCount() != 5 && rect.left < context.record->xStart + sizes::TabClefReach * context.Space();
    // The glyph must wave, be narrow enough (28 pixels with a space of 20), stand where no
    // arpeggio is known yet, and not be merely the side of some heads.
    if (isTabClef || !DetectArpeggio(set.Image(), rect, context.height / 4) ||
        rect.Width() > WidestArpeggio * context.Space() || set.arpeggios.StandAt(rect) ||
        IsSideOfHeads(set, rect, staff))
        return false;
    set.arpeggios.Add(rect, staff);
    return true;
}

bool LooseSymbolSearch::TakeMeasureRepeat(const CRect& rect, int staff)
{
    const StaveParams& context = set.StaffData(staff).context;
    CMeasureRepeatDetector detector(context, rect);
    if (!detector.Detect())
        return false;
    const XYWHRect box = RectToXYWH(detector.Box());
    // The network gets a square as high as the staff, centred on the sign: with an outer height of
    // 80 the side is 81 and the square begins 40 pixels left of the centre.
    const int side = context.LinesAt(box.CentreX()).OuterHeight() + 1;
    const XYWHRect square{box.CentreX() - side / 2, box.CentreY() - side / 2, side, side};
    // A square that leaves the page is refused before the network is asked. Without the network's
    // consent, the sign needs both a detector that is sure and another repeat in the same column
    // of the system.
    if (!set.IsInsidePage(square) ||
        (set.engine->RecognizeSimileMark(square).code != trevakin::SymbolCode::MeasureRepeat &&
         (detector.IsDoubtful() || !RepeatsElsewhere(set, detector.Box(), staff))))
        return false;
    // A sign that is known already is not entered twice, but the glyph still counts as taken.
    if (!set.measureRepeats.Overlaps(box))
        set.measureRepeats.Add(staff, detector.Box(), detector.IsDoubtful());
    return true;
}

void LooseSymbolSearch::DetectWholeNotes()
{
    // The parts of the stems and heads outside the staff come back on a copy, so the page that the
    // other steps use stays erased. The runs must be rebuilt after the last restored rectangle,
    // because the detector reads those.
    CPageEraser withLedgerLines = set.eraser.CopyWithoutRuns();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems)
            for (const CRect& rect : RectsOutsideStaff(stem, set.StaffData(staff).context))
                withLedgerLines.RestoreRect(rect);
    withLedgerLines.RebuildRuns();

    std::vector<XYWHRect> boxes;
    // The box is clipped where it lies in the list, through the reference that emplace_back
    // returns.
    for (const LooseGlyphs::Glyph& glyph : glyphs.all)
        set.ClipToPage(boxes.emplace_back(RectToXYWH(glyph.rect)));
    const std::vector<WholeNoteHit> hits = WholeNoteDetector(set).Detect(boxes, withLedgerLines.Runs());
    GroupWholeNotes(hits, wholeNotes);
    // One hit can take several glyphs. If the smaller of the two areas has 200 pixels, 80 common
    // ones are enough.
    for (const WholeNoteHit& hit : hits)
        glyphs.TakeIf([&](const CRect& rect) {
            return OverlapOfSmaller(rect, RectFromXYWH(hit.box)) >= PartOfWholeNotePerMille;
        });
}

/// Rests, trills and digits that only a network can tell. It sees them among their neighbours, as they were printed.
void LooseSymbolSearch::AskNetworks()
{
    // The set shows the printed page as long as this object lives, that is, to the end of the
    // method, and so set.Image() below means that page.
    const CLocMgrSet::ShownPage unerased(set, set.UnerasedImage());
    std::vector<FoundRest> rests(glyphs.all.size());
    // The tasks write only their own entry; the rests are entered afterwards in the order of the
    // list, so the result does not depend on which thread is done first.
    ShareWork(int(glyphs.all.size()), [&](int i) {
        const CRect& rect = glyphs.all[i].rect;
        if (!glyphs.all[i].isTaken)
            rests[i] = CShapeAnalyzer(set.NearestStaff(rect)->context, rect).RestByNetwork(set);
    });
    for (size_t i = 0; i < rests.size(); ++i)
        if (const FoundRest& rest = rests[i]) {
            const int staff = set.NearestStaff(glyphs.all[i].rect)->staffIndex;
            set.rests.AddRest(staff, rest.rect, KindByPrintedLines(rest, staff), rest.code);
            glyphs.all[i].isTaken = true;
        }

    // This comes after the rests were marked: a taken glyph yields an empty rectangle, which the
    // loop below passes over.
    const TrillTest test(set);
    const std::vector<XYWHRect> trills = ShareResults(int(glyphs.all.size()), [&](int i) {
        return glyphs.all[i].isTaken ? XYWHRect() : test.Run(RectToXYWH(set.Image().Clipped(glyphs.all[i].rect)));
    });
    // A trill that overlaps a known one is not added, and its glyph stays free for the digit test.
    for (size_t i = 0; i < trills.size(); ++i)
        if (const XYWHRect& trill = trills[i]; !trill.IsEmpty() && !set.trills.Overlaps(trill)) {
            set.trills.AddRect(StaffOfTrill(set, RectFromXYWH(trill))->staffIndex, test.WithWave(trill));
            glyphs.all[i].isTaken = true;
        }

    // TryAdd enters the digit while it tests, so the glyph is taken exactly when the digit was
    // accepted.
    if (set.options.text)
        glyphs.TakeIf([&](const CRect& rect) {
            return set.singleDigits.TryAdd(RectToXYWH(rect), set.NearestStaff(rect)->staffIndex);
        });
}

} // namespace

std::vector<XYWHRect> FindLooseSymbols(CLocMgrSet& set)
{
    StemlessNoteCollector wholeNotes(set);
    std::vector<XYWHRect> others;
    // The search asks for the nearest staff of each glyph and uses the answer unchecked, so it
    // must not run without staves.
    if (set.StaffCount() > 0) {
        // The erased page is shown only within this block.
        const CLocMgrSet::ShownPage erased(set, set.eraser.Runs());
        others = LooseSymbolSearch(set, wholeNotes).FindAll();
    }
    // The collector is finished on a page without staves, too, and after the search has handed
    // over its last heads.
    wholeNotes.Finish();
    return others;
}

} // namespace vx
