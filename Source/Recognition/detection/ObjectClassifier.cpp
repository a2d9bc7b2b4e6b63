/*
 * Turns the loose pieces of a page into symbols, in one of two ways. With a collector for whole
 * notes, the candidates are tested here for rests, whole notes, arpeggios and measure repeats,
 * first alone and then in pairs, before the detector and the networks get what is left. Without
 * it, the symbol analyser judges the single candidates and the pairs. Slow measuring is shared
 * between threads beforehand, and decisions follow in list order, since they change the set and
 * the consumed marks. Candidates that remain can be exported afterwards.
 */
#include "Recognition/detection/ObjectClassifier.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/marks/MeasureRepeatDetector.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/StemErasing.h"
#include "Recognition/notes/WholeNoteDetector.h"

#include <climits>
#include <map>

namespace vx {

namespace {

constexpr int LargestPair = 4;         // spaces
constexpr size_t MostNeighbours = 32;  // of a piece on any page of music; the grain of a photograph has hundreds
constexpr double WidestArpeggio = 1.4; // spaces; the whole notes of a close chord wave, too
constexpr double LowestChord = 1.7, WidestHalf = 1.3; // spaces, of whole notes above each other
constexpr double LeastFoundHeight = 0.7;              // of a chord of whole notes
constexpr int PartOfWholeNotePerMille = 400;          // of the smaller one

bool PairFits(const CRect& a, const CRect& b, int largest)
{
    const CRect both = BoundsOf(a, b);
    // If the common box equals one of the two, that one encloses the other and the pair would show
    // nothing new.
    return both.Width() <= largest && both.Height() <= largest && both != a && both != b;
}

/// Players mostly repeat a bar together. Then the sign stands in one column on their staves.
bool RepeatsElsewhere(const CLocMgrSet& set, const CRect& sign, int staff)
{
    const StaffRange system = set.SystemOfStaff(staff);
    for (int i = 0; i < set.measureRepeats.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& other = set.measureRepeats.GetAt(i);
            system.Contains(other.staff) && other.rect.left < sign.right && other.rect.right > sign.left)
            return true;
    return false;
}

} // namespace

void ClassifyPageObjects(CLocMgrSet& set) { CObjectClassifier(set).Classify(); }

template <class Test>
void CObjectClassifier::ConsumeIf(Test takes)
{
    // The test may change the set as it runs, so it is asked only about candidates that are still
    // free, one after the other.
    for (Candidate& candidate : candidates)
        if (!candidate.consumed && takes(candidate.rect))
            candidate.consumed = true;
}

void CObjectClassifier::RemoveConsumed()
{
    const auto isConsumed = [](const Candidate& candidate) { return candidate.consumed; };
    // Erasing moves the candidates, so it must wait until no loop, pointer or list of measurements
    // refers to their places.
    candidates.erase(std::remove_if(candidates.begin(), candidates.end(), isConsumed), candidates.end());
}

void CObjectClassifier::Classify()
{
    // The steps below rely on at least one staff: NearestStaff answers 0 even if there is none,
    // and PairPass divides by their number.
    if (set.StaffCount() == 0)
        return;
    for (const Rect16& rect : CollectCandidates(set.Image(), set.Staves(), wholeNotes != nullptr))
        candidates.push_back({rect});
    if (wholeNotes)
        JoinHalvesOfChords();
    // The measurements belong to the candidates by index, which is why the consumed ones stay in
    // the list until the loop below is over.
    const std::vector<Measured> measured =
        ShareResults(int(candidates.size()), [&](int i) { return Measure(candidates[i].rect); });
    // A candidate may have been consumed already as the flag of an earlier rest. The copy of the
    // rectangle may shrink to the heads that were found, and if these leave much of the height
    // uncovered, the candidate stays for the next pass.
    for (size_t i = 0; i < candidates.size(); ++i)
        if (CRect rect = candidates[i].rect; !candidates[i].consumed)
            candidates[i].consumed = ClassifyCandidate(rect, measured[i]) && !IsRestOfChord(candidates[i].rect, rect);
    RemoveConsumed();
    PairPass();
    RemoveConsumed();
    // The detector goes first, so the networks are not asked about the candidates in which it
    // found whole notes.
    if (wholeNotes) {
        DetectWholeNotes();
        AskNetworks();
        RemoveConsumed();
    }
}

/// Through the holes of whole notes above each other goes a light column, and each half would wave like an arpeggio.
void CObjectClassifier::JoinHalvesOfChords()
{
    for (Candidate& left : candidates) {
        // For a space of 20, a half is at least 34 high and at most 26 wide; the gap may be 10,
        // and the tops and the bottoms may differ by 5 each.
        const int space = set.StaffData(NearestStaff(left.rect)).context.Space();
        const auto isOtherHalf = [&](const Candidate& right) {
            const int gap = right.rect.left - left.rect.right;
            return !right.consumed && gap >= 0 && 2 * gap <= space && right.rect.Width() <= WidestHalf * space &&
                   4 * std::abs(right.rect.top - left.rect.top) <= space &&
                   4 * std::abs(right.rect.bottom - left.rect.bottom) <= space;
        };
        if (left.consumed || left.rect.Height() < LowestChord * space || left.rect.Width() > WidestHalf * space)
            continue;
        const auto right = std::find_if(candidates.begin(), candidates.end(), isOtherHalf);
        if (right == candidates.end())
            continue;
        // The joined chord takes the place of its left half, and the right half is only marked
        // while the loop is running.
        left.rect = BoundsOf(left.rect, right->rect);
        right->consumed = true;
    }
    RemoveConsumed();
}

std::vector<XYWHRect> CObjectClassifier::ExportCandidates() const
{
    // Consumed candidates are not left out here; Classify has removed them by the time it returns.
    std::vector<XYWHRect> boxes;
    for (const Candidate& candidate : candidates)
        boxes.push_back(
            {candidate.rect.left, candidate.rect.top, candidate.rect.Width() + 1, candidate.rect.Height() + 1});
    return boxes;
}

int CObjectClassifier::NearestStaff(const CRect& rect) const
{
    const CPoint point = rect.Center();
    const auto middleOf = [](const StaffSegment& lines) { return (lines.Top() + lines.Bottom()) / 2; };
    int nearest = 0;
    long long least = LLONG_MAX;
    for (int i = 0; i < set.StaffCount(); ++i) {
        const StaffSegment &first = set.Staves()[i].First(), &last = set.Staves()[i].Last();
        // The horizontal distance is 0 between the ends of the staff. With a staff from 100 to
        // 900, a point at 950 is 50 away.
        const long long dx = std::max({0, first.x - point.x, point.x - last.x});
        // Beside the staff, the height of the nearer end counts, and above or below it the mean of
        // both ends, which allows for a staff that slants.
        const long long dy = point.y - (point.x < first.x  ? middleOf(first)
                                        : point.x > last.x ? middleOf(last)
                                                           : (middleOf(first) + middleOf(last)) / 2);
        // Squares are compared, in long long so that large pages do not overflow. Of two staves at
        // the same distance the one with the lower index wins.
        if (dx * dx + dy * dy < least)
            nearest = i, least = dx * dx + dy * dy;
    }
    return nearest;
}

CObjectClassifier::Measured CObjectClassifier::Measure(const CRect& rect) const
{
    // Without the collector the measurements are not used, so none are made.
    if (!wholeNotes || rect.IsEmpty())
        return {};
    Measured measured{MeasureRest(rect)};
    // A network is asked about whole notes, and where it matters in which order, it is to be asked only once.
    if (!measured.rest && IsWorkShared()) {
        // The copy takes whatever the search learns, and the common finder stays untouched for the
        // other threads. If the copy finds heads, the mark stays at -1 and ClassifyCandidate
        // repeats the search with the real one.
        WholeNoteFinder finder = wholeNoteFinder;
        if (finder.FindInCandidate(rect, NearestStaff(rect)).IsEmpty())
            measured.headsWithoutWholeNote = finder.HeadsLearned();
    }
    return measured;
}

/// Whole notes were found, but there may be another one of their chord in the candidate.
bool CObjectClassifier::IsRestOfChord(const CRect& candidate, const CRect& found) const
{
    CRect common;
    // Found heads 30 high in a candidate of 50 are below the limit of 35, so a further note may be
    // there. Without the collector this is never assumed.
    return wholeNotes &&
           (!common.Intersect(candidate, found) || common.Height() < LeastFoundHeight * candidate.Height());
}

/// The rectangle may become that of the symbol.
bool CObjectClassifier::ClassifyCandidate(CRect& rect, const Measured& measured)
{
    set.StopIfCancelled();
    if (rect.IsEmpty())
        return false;
    const int staff = NearestStaff(rect);
    // Here the two ways part: the analyser decides alone, and the measurements are ignored.
    if (!wholeNotes)
        return symbolAnalyser.Analyse(rect, staff);
    // The failed search need not be repeated as long as the finder has learned from no further
    // heads since then.
    const bool mayHoldWholeNotes = measured.headsWithoutWholeNote != wholeNoteFinder.HeadsLearned();
    // The tests run from left to right until one succeeds. The rectangle is still that of the
    // whole candidate for the later ones, because TakeWholeNotes alters it only on success.
    return TakeRest(measured.rest, staff) || (mayHoldWholeNotes && TakeWholeNotes(rect, staff)) ||
           TakeArpeggio(rect, staff) || TakeMeasureRepeat(rect, staff);
}

FoundRest CObjectClassifier::MeasureRest(const CRect& rect) const
{
    // An empty rectangle gives no rest and is kept away from the analyzer.
    return rect.IsEmpty() ? FoundRest()
                          : CShapeAnalyzer(set.StaffData(NearestStaff(rect)).context, rect).ClassifyRest();
}

bool CObjectClassifier::TakeRest(FoundRest rest, int staff)
{
    if (!rest)
        return false;
    const StaveParams& context = set.StaffData(staff).context;

    // Its upper flags may have come loose.
    while (rest.kind >= RestKind::Eighth) {
        // Above a lower part 40 high and 20 wide, a flag has to end less than 20 pixels higher and
        // may stand out by 10 at each side.
        const CRect lower = rest.rect;
        const auto flag = std::find_if(candidates.begin(), candidates.end(), [&](const Candidate& other) {
            return !other.consumed && other.rect.bottom <= lower.top &&
                   lower.top - other.rect.bottom < lower.Height() / 2 &&
                   other.rect.left >= lower.left - lower.Width() / 2 &&
                   other.rect.right <= lower.right + lower.Width() / 2;
        });
        if (flag == candidates.end())
            break;
        // Both parts are judged as one shape. If they make no rest together, the one found before
        // stands and the piece above stays free. As each round consumes a candidate, the loop must
        // end.
        const FoundRest taller = CShapeAnalyzer(context, BoundsOf(lower, flag->rect)).ClassifyRest();
        if (!taller)
            break;
        rest = taller;
        flag->consumed = true;
    }
    set.rests.AddRest(staff, rest.rect, KindByPrintedLines(rest, staff));
    return true;
}

/// The block of a whole rest hangs from a line, that of a half rest sits on one. A thick one nearly reaches the other
/// line, too, and only the printed page shows the paper between them.
int CObjectClassifier::KindByPrintedLines(const FoundRest& rest, int staff) const
{
    const StaveParams& context = set.StaffData(staff).context;
    const CPoint middle = rest.rect.Center();
    const StaffSegment lines = context.LinesAt(middle.x);
    // Outside the gap between the lines with index 1 and 2, on staves without five lines and for
    // shorter rests, the lines tell nothing and the kind is kept.
    if (rest.kind > RestKind::Half || lines.lineCount != 5 || middle.y <= lines.lineY[1] || middle.y >= lines.lineY[2])
        return rest.kind;
    int hanging = 0, sitting = 0, nearerAbove = 0; // columns
    for (int x = rest.rect.left; x < rest.rect.right; ++x)
        if (const Run run = set.UnerasedImage().ColumnRunAt(x, middle.y); run.black) {
            // Take lines at 200 and 220: a run from 200 to 211 hangs, for its distance above is 0,
            // and one from 210 to 221 sits, for that below is -1. The last sum goes up for a run
            // nearer to the upper line and down for one nearer to the lower.
            const int above = run.start - lines.lineY[1], below = lines.lineY[2] - run.end;
            hanging += above <= 0, sitting += below < 0;
            nearerAbove += (above < below) - (below < above);
        }
    // A block that touches both lines in as many columns is told by the nearer line. If this is
    // even, too, the kind found from the shape remains.
    const int lead = hanging != sitting ? hanging - sitting : nearerAbove;
    return lead == 0 ? rest.kind : lead > 0 ? int(RestKind::Whole) : int(RestKind::Half);
}

/// The rectangle becomes that of their heads.
bool CObjectClassifier::TakeWholeNotes(CRect& rect, int staff)
{
    const StemlessHeads heads = wholeNoteFinder.FindInCandidate(rect, staff);
    if (heads.Count() == 0)
        return false;
    // A full chord must not end the whole run. The heads are then still treated as found, so the
    // candidate is not tried as another symbol.
    try {
        wholeNotes->AddHeads(staff, heads);
    }
    catch (const CLocExc&) { // the chord is full
    }
    // The caller compares this smaller rectangle with the candidate to see whether a part of the
    // chord is missing.
    rect = heads[0].rect;
    for (const StemlessHead& head : heads)
        rect.UnionWith(head.rect);
    return true;
}

bool CObjectClassifier::TakeArpeggio(CRect rect, int staff)
{
    const StaveParams& context = set.StaffData(staff).context;
    // A piece near the start of a staff without five lines counts as its clef, whatever its shape.
    const bool isTabClef =
        context.LineCount() != 5 && rect.left < context.record->xStart + sizes::TabClefReach * context.Space();
    // The width is limited to 1.4 spaces, 28 pixels for a space of 20. A piece where an arpeggio
    // stands already, or which is only the side of heads, is refused as well.
    if (isTabClef || !DetectArpeggio(set.Image(), rect, context.height / 4) ||
        rect.Width() > WidestArpeggio * context.Space() || set.arpeggios.StandAt(rect) ||
        IsSideOfHeads(set, rect, staff))
        return false;
    set.arpeggios.Add(rect, staff);
    return true;
}

bool CObjectClassifier::TakeMeasureRepeat(const CRect& rect, int staff)
{
    const StaveParams& context = set.StaffData(staff).context;
    CMeasureRepeatDetector detector(context, rect);
    if (!detector.Detect())
        return false;
    const XYWHRect box = RectToXYWH(detector.Box());
    // The network looks at a square around the centre of the sign that is as high as the staff,
    // for example 81 pixels for an outer height of 80.
    const int side = context.LinesAt(box.CentreX()).OuterHeight() + 1;
    const XYWHRect square{box.CentreX() - side / 2, box.CentreY() - side / 2, side, side};
    // The page limits are checked before the network is asked. If it sees no repeat, a sure
    // detector is still believed when a repeat is known in the same column of the system; a
    // doubtful one is not.
    if (!set.IsInsidePage(square) ||
        (set.engine->RecognizeSimileMark(square).code != trevakin::SymbolCode::MeasureRepeat &&
         (detector.IsDoubtful() || !RepeatsElsewhere(set, detector.Box(), staff))))
        return false;
    // An overlapping repeat is left as it is, and the candidate is consumed all the same.
    if (!set.measureRepeats.Overlaps(box))
        set.measureRepeats.Add(staff, detector.Box(), detector.IsDoubtful());
    return true;
}

std::vector<const CObjectClassifier::Candidate*> CObjectClassifier::NeighboursBehind(size_t index,
                                                                                     int largestPair) const
{
    std::vector<const Candidate*> neighbours;
    // Looking only behind the index visits each pair once, and a consumed first candidate has no
    // neighbours at all.
    for (size_t second = index + 1; second < candidates.size() && !candidates[index].consumed; ++second)
        if (!candidates[second].consumed && PairFits(candidates[index].rect, candidates[second].rect, largestPair))
            neighbours.push_back(&candidates[second]);
    return neighbours;
}

/// Tries two neighbours as one glyph.
void CObjectClassifier::PairPass()
{
    int spaceSum = 0;
    for (const StaffRecord& staff : set.Staves().staves)
        spaceSum += staff.space;
    // The mean is a whole number: spaces of 19 and 20 give 19, and a pair may then be 76 pixels
    // wide and high.
    const int largest = LargestPair * (spaceSum / set.StaffCount());
    // Measuring takes long and changes nothing, so it is done before, for all pairs side by side.
    std::vector<std::map<const Candidate*, Measured>> measured(candidates.size());
    // Without the collector there are 0 tasks and the maps stay empty. Otherwise each task writes
    // only to the map of its own index.
    ShareWork(wholeNotes ? int(candidates.size()) : 0, [&](int i) {
        const std::vector<const Candidate*> neighbours = NeighboursBehind(i, largest);
        for (const Candidate* second :
             neighbours.size() > MostNeighbours ? std::vector<const Candidate*>() : neighbours)
            measured[i][second] = Measure(BoundsOf(candidates[i].rect, second->rect));
    });
    for (size_t i = 0; i < candidates.size(); ++i) {
        set.StopIfCancelled();
        // Being a reference, this shows at once when the candidate is consumed by one of its own
        // pairs, and the remaining neighbours are skipped.
        const Candidate& first = candidates[i];
        const std::vector<const Candidate*> neighbours = NeighboursBehind(i, largest);
        // The limit is tested again on the present neighbours. There may have been 33 before and
        // 31 now, and then the pairs come without a measurement, which is made below when needed.
        if (neighbours.size() > MostNeighbours)
            continue;
        for (const Candidate* second : neighbours) {
            if (first.consumed || second->consumed)
                continue;
            const CRect both = BoundsOf(first.rect, second->rect);
            const auto known = measured[i].find(second);
            // Success consumes the pieces within the symbol, not just the two of the pair. Pieces
            // that lie only in the common box go as well if the symbol covers at least 0.7 of
            // their height.
            if (CRect symbol = both;
                ClassifyCandidate(symbol, known == measured[i].end() ? Measure(both) : known->second))
                ConsumeIf([&](const CRect& rect) {
                    return Encloses(symbol, rect) || (Encloses(both, rect) && !IsRestOfChord(rect, symbol));
                });
        }
    }
}

void CObjectClassifier::DetectWholeNotes()
{
    // Ink near the stems outside the staff is restored on a copy, so the set's erased page is not
    // touched. Only after RebuildRuns do the runs for the detector contain it.
    CPageEraser withLedgerLines = set.eraser.CopyWithoutRuns();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems)
            for (const CRect& rect : RectsOutsideStaff(stem, set.StaffData(staff).context))
                withLedgerLines.RestoreRect(rect);
    withLedgerLines.RebuildRuns();

    std::vector<XYWHRect> boxes;
    for (const Candidate& candidate : candidates)
        set.ClipToPage(boxes.emplace_back(RectToXYWH(candidate.rect)));
    // The detector gets the clipped boxes, and its hits are first grouped into the collector and
    // then used to mark the candidates.
    const std::vector<WholeNoteHit> hits = WholeNoteDetector(set).Detect(boxes, withLedgerLines.Runs());
    GroupWholeNotes(hits, *wholeNotes);
    for (const WholeNoteHit& hit : hits)
        ConsumeIf([&](const CRect& rect) {
            // With 200 pixels in the smaller rectangle, 80 common ones reach the limit of 400 per
            // mille.
            return OverlapOfSmaller(rect, RectFromXYWH(hit.box)) >= PartOfWholeNotePerMille;
        });
}

/// Rests, trills and digits that only a network can tell. It sees them among their neighbours, as they were printed.
void CObjectClassifier::AskNetworks()
{
    // To the end of the method the set shows the printed page, and the trill test below clips to
    // that image.
    const CLocMgrSet::ShownPage unerased(set, set.UnerasedImage());
    std::vector<FoundRest> rests(candidates.size());
    // The network runs in parallel, but the rests are added in the loop after it, so their order
    // is that of the list.
    ShareWork(int(candidates.size()), [&](int i) {
        const CRect& rect = candidates[i].rect;
        if (!candidates[i].consumed)
            rests[i] = CShapeAnalyzer(set.StaffData(NearestStaff(rect)).context, rect).RestByNetwork(set);
    });
    for (size_t i = 0; i < rests.size(); ++i)
        if (const FoundRest& rest = rests[i]) {
            const int staff = NearestStaff(candidates[i].rect);
            set.rests.AddRest(staff, rest.rect, KindByPrintedLines(rest, staff), rest.code);
            candidates[i].consumed = true;
        }

    const TrillTest test(set);
    // Candidates that became rests just before give an empty rectangle and are not tested.
    const std::vector<XYWHRect> trills = ShareResults(int(candidates.size()), [&](int i) {
        return candidates[i].consumed ? XYWHRect() : test.Run(RectToXYWH(set.Image().Clipped(candidates[i].rect)));
    });
    // The check for overlaps also covers trills added earlier in this loop, so two pieces of one
    // trill enter it once.
    for (size_t i = 0; i < trills.size(); ++i)
        if (const XYWHRect& trill = trills[i]; !trill.IsEmpty() && !set.trills.Overlaps(trill)) {
            set.trills.AddRect(StaffOfTrill(set, RectFromXYWH(trill))->staffIndex, test.WithWave(trill));
            candidates[i].consumed = true;
        }

    // Digits come last and only when text is wanted, and the test itself adds the digit that it
    // accepts.
    if (set.options.text)
        ConsumeIf([&](const CRect& rect) { return set.singleDigits.TryAdd(RectToXYWH(rect), NearestStaff(rect)); });
}

} // namespace vx
