/*
 * Searches a whole staff for key signatures by their upright strokes, with the network to confirm
 * accidentals. KeyStrokeMeter measures the blackness of the spaces once, column by column, and the
 * recognisers of a sweep share it. RecognizeStaff drives a recogniser: FindFirstPair finds the
 * next two accidentals, ExtendSignature may add more, and the search resumes behind the last one.
 * SweepKeySignatures collects the results of the recognisers, and ReconcileCandidates settles
 * which of them stay where several claim the same place.
 */
#include "Recognition/signatures/KeySignatureRecognizer.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

namespace vx {

namespace {

// The meter also measures this many columns behind swept.end, because a probe at the last swept
// column reads up to three columns further.
constexpr int StaffEndColumns = 10;
constexpr int HighestSpace = -3, LowestSpace = 9;
constexpr int ProbeOffsets = 3;                    // a probe may pass so many columns further right
constexpr int CentringReach = 7, CentringStep = 3; // columns
constexpr int BalancedPerMille = 750;              // of the darker stroke
constexpr int SamePlacePerMille = 150;             // of the narrower candidate

// Sums how far the tops lie from their mean: 100, 104 and 108 give 4 + 0 + 4 = 8. Without
// accidentals the division is not reached.
int Unevenness(const KeySignatureCandidate& candidate)
{
    int sum = 0, deviations = 0;
    for (const XYWHRect& box : candidate.accidentals)
        sum += box.y;
    for (const XYWHRect& box : candidate.accidentals)
        deviations += std::abs(box.y - sum / candidate.Count());
    return deviations;
}

/// Keeps of the candidates at one place the longest; of equals the one that is less by some measure.
template <class Measure>
KeySignatureCandidates ReconcileCandidates(KeySignatureCandidates all, Measure measure)
{
    // The sort is stable, so between candidates equal in both respects the one found first wins.
    std::stable_sort(all.begin(), all.end(), [&](const auto& a, const auto& b) {
        return a.Count() != b.Count() ? a.Count() > b.Count() : measure(a) < measure(b);
    });
    KeySignatureCandidates kept;
    for (KeySignatureCandidate& candidate : all) {
        const auto isAtItsPlace = [bounds = candidate.CandidateBounds()](const KeySignatureCandidate& other) {
            const XYWHRect others = other.CandidateBounds();
            // With a narrower candidate of 40 columns, an overlap of 6 already makes it the same
            // place.
            return PerMille(HorizontalOverlap(bounds, others), std::min(bounds.width, others.width)) >=
                   SamePlacePerMille;
        };
        // The comparison is with the kept candidates alone. One that overlaps nothing but a
        // dropped candidate therefore stays.
        if (std::none_of(kept.begin(), kept.end(), isAtItsPlace))
            kept.push_back(std::move(candidate));
    }
    return kept;
}

} // namespace

KeySignatureCandidates SweepKeySignatures(const StaffLocData& staff)
{
    if (staff.context.LineCount() != 5)
        return {};
    // The recognisers hold a reference to the meter, so it has to outlive them.
    const KeyStrokeMeter meter(staff);
    const auto run = [](KeySignatureCandidates& into, const KeySignatureRecognizer& recognizer) {
        const KeySignatureCandidates found = recognizer.RecognizeStaff();
        into.insert(into.end(), found.begin(), found.end());
    };

    KeySignatureCandidates all;
    for (const KeyPositions* clef : {&TrebleKeys, &BassKeys, &TenorKeys, &AltoKeys})
        for (const KeySteps* cancelled : {&clef->sharps, &clef->flats})
            run(all, NaturalSignatureRecognizer(meter, *cancelled));
    // Several clefs can explain the same naturals, and the reading with the most even heights
    // wins. This has to happen before the sharps and flats join, as the last pass breaks ties by
    // the leftmost position instead.
    all = ReconcileCandidates(std::move(all), Unevenness);

    run(all, TrebleSharpSignatureRecognizer(meter));
    run(all, BassSharpSignatureRecognizer(meter));
    for (const KeyPositions* clef : {&TenorKeys, &AltoKeys, &SopranoKeys})
        run(all, CClefSharpSignatureRecognizer(meter, *clef));
    for (const FlatSignatureRecognizer& ofClef : FlatSignatureRecognizer::ForAllClefs(meter))
        run(all, ofClef);
    return ReconcileCandidates(std::move(all), [](const auto& candidate) { return candidate.CandidateBounds().x; });
}

XYWHRect KeySignatureCandidate::CandidateBounds() const
{
    CRect bounds;
    for (const XYWHRect& box : accidentals)
        bounds.UnionWith(RectFromXYWH(box));
    return RectToXYWH(bounds);
}

KeySignatureCandidates KeySignatureRecognizer::RecognizeStaff() const
{
    KeySignatureCandidates found;
    for (int x = meter.swept.first; std::optional<KeySignatureCandidate> candidate = FindFirstPair(x);) {
        ExtendSignature(*candidate);
        // Moves on by at least one column, so the loop ends even if the last box does not reach
        // beyond x.
        x = std::max(x + 1, candidate->accidentals.back().Right());
        found.push_back(std::move(*candidate));
    }
    return found;
}

ProbeList ProbeList::BuildStrokeProbes(int step, Except except)
{
    ProbeList list{step, {}};
    // Odd steps are spaces and are probed directly. An even step is a line, so the spaces on both
    // sides of it must hold ink.
    if (step % 2 != 0)
        list.probes = {{step, true, 750}};
    else
        list.probes = {{step - 1, true, 600}, {step + 1, true, 600}};
    for (int space = -1; space <= LowestSpace; space += 2)
        if (const int distance = std::abs(space - step);
            distance >= 4 && except != (space < step ? Except::Above : Except::Below))
            list.probes.push_back({space, false, distance == 4 ? 400 : 350});
    return list;
}

KeyStrokeMeter::KeyStrokeMeter(const StaffLocData& staff)
    : staff(staff), s(staff.context.Space()), swept{staff.context.record->xStart + StaffEndColumns,
                                                    staff.context.record->xEnd - StaffEndColumns},
      spaces((LowestSpace - HighestSpace) / 2 + 1)
{
    for (int x = swept.first; x < swept.end + StaffEndColumns; ++x) {
        // The lines are looked up anew for each column, so the spaces follow a staff that slants
        // or bends.
        const StaffSegment lines = staff.context.LinesAt(x);
        for (int i = 0, top = StaffStepY(lines, HighestSpace - 1); i < int(spaces.size()); ++i) {
            const int bottom = StaffStepY(lines, HighestSpace + 2 * i + 1);
            spaces[i].counts.push_back(staff.context.image->BlackPerMille({x, top, 1, bottom - top}));
            top = bottom;
        }
    }
}

int KeyStrokeMeter::SpaceInk(int space, int x) const
{
    // Takes odd steps from -3 to 9, so space 5 is entry 4. The result is the mean of two
    // neighbouring columns, the width of a stroke.
    const Profile& ink = spaces[(space - HighestSpace) / 2];
    return (ink[x - swept.first] + ink[x + 1 - swept.first]) / StrokeWidth;
}

int KeyStrokeMeter::Ink(int x, int top, int bottom, int width) const
{
    return staff.context.image->BlackCount(CRect(x, top, x + width, bottom));
}

std::optional<int> KeyStrokeMeter::ScanForStroke(Span columns, const ProbeList& list) const
{
    for (int x = columns.first; x < columns.end; ++x) {
        // Each probe votes for the first offset at which it passes. They need not agree, so a
        // slightly slanted stroke still passes.
        std::array<int, ProbeOffsets> votes{};
        const auto passes = [&](const AccidentalProbe& probe) {
            for (int offset = 0; offset < ProbeOffsets; ++offset)
                if (const int ink = SpaceInk(probe.space, x + offset);
                    probe.atLeast ? ink >= probe.limit : ink <= probe.limit)
                    return ++votes[offset], true;
            return false;
        };
        if (std::all_of(list.probes.begin(), list.probes.end(), passes)) {
            // Of offsets with equal votes the leftmost is taken.
            const int stroke = x + int(std::max_element(votes.begin(), votes.end()) - votes.begin());
            // The winning offset may lie past the end of the range, and then the scan finds
            // nothing.
            return stroke < columns.end ? std::optional(stroke) : std::nullopt;
        }
    }
    return std::nullopt;
}

/// Climbs to the darkest window nearby.
int KeyStrokeMeter::CentreStrokeColumn(int x, int step) const
{
    const int top = Y(x, step - 3), bottom = Y(x, step + 3) + 1;
    Profile ink;
    for (int column = x - CentringReach; column <= x + CentringReach; ++column)
        ink.counts.push_back(Ink(column, top, bottom));
    // Index 7 of the 15 windows is x itself. From there the peak moves up to three columns at a
    // time until it stays put, and so never leaves the 15.
    int peak = CentringReach;
    for (int before = -1; peak != before;) {
        before = peak;
        peak = ink.IndexOfMax({std::max(0, peak - CentringStep), std::min(ink.Size(), peak + CentringStep + 1)});
    }
    // Where several windows are equally dark, the middle of them is the stroke.
    const Span plateau = ink.Widened({peak, peak}, ink[peak]);
    return x - CentringReach + (plateau.first + plateau.end) / 2;
}

int KeyStrokeMeter::FindRightStroke(int x, int step) const
{
    // With a space of 20, columns x + 7 to x + 19 are compared. There is always an answer, even
    // over white paper, so the ink there still has to be judged.
    int darkest = x + (s + 1) / 3;
    const int top = Y(darkest, step - 3), bottom = Y(darkest, step + 3) + 1;
    for (int column = darkest + 1; column < x + s; ++column)
        if (Ink(column, top, bottom) > Ink(darkest, top, bottom))
            darkest = column;
    return darkest;
}

/// Also tells where the first stroke is when there is no second one; the end of the columns when there is none at all.
std::optional<KeyStrokeMeter::StrokePair> KeyStrokeMeter::FindStrokePair(Span columns, const ProbeList& left,
                                                                         const ProbeList& right, int* firstStroke) const
{
    const std::optional<int> first = ScanForStroke(columns, left);
    StrokePair pair{first ? CentreStrokeColumn(*first, left.step) : columns.end, 0, left.step};
    // Centring can move the stroke to the left. The larger value keeps a search that resumes here
    // from falling back before the column already found.
    if (firstStroke)
        *firstStroke = first ? std::max(*first, pair.left) : columns.end;
    const Span beside{pair.left + (2 * s + 2) / 5, pair.left + s};
    const std::optional<int> second = first ? ScanForStroke(beside, right) : std::nullopt;
    if (!second)
        return std::nullopt;
    pair.right = CentreStrokeColumn(*second, right.step);
    // Centring can also carry the second stroke out of its range, even back towards the first, so
    // the distance is tested again.
    return pair.right >= beside.first && pair.right < beside.end ? std::optional(pair) : std::nullopt;
}

bool KeyStrokeMeter::StrokesBalanced(const StrokePair& pair) const
{
    // Strokes with 30 and 40 black pixels give 750 and just pass.
    const auto [lighter, darker] = std::minmax({InkOfStroke(pair.left, pair.step), InkOfStroke(pair.right, pair.step)});
    return PerMille(lighter, darker) >= BalancedPerMille;
}

bool KeyStrokeMeter::BandIsClear(Span columns, int space, int limit) const
{
    for (int x = columns.first; x < columns.end; ++x)
        if (SpaceInk(space, x) > limit)
            return false;
    return true;
}

XYWHRect KeyStrokeMeter::Confirm(KeyAccidental kind, const StrokePair& pair) const
{
    // With a space of 20 the margin is 7, and strokes at 100 and 110 give a box from column 93 up
    // to, but not including, 118.
    const int margin = (s + 1) / 3, x = (pair.left + pair.right + 1) / 2;
    const int reach = kind == KeyAccidental::Natural ? 4 : 3; // a natural ends between the two steps
    const auto row = [&](int side) { return (Y(x, pair.step + side * 3) + Y(x, pair.step + side * reach)) / 2; };
    const XYWHRect box = RectToXYWH({pair.left - margin, row(-1), pair.right + StrokeWidth + margin - 1, row(+1) + 1});
    return IsSeenAs(kind, box) ? box : XYWHRect();
}

bool KeyStrokeMeter::IsSeenAs(KeyAccidental kind, const XYWHRect& box) const
{
    using namespace trevakin::SymbolCode;
    const int code = kind == KeyAccidental::Sharp ? Sharp : kind == KeyAccidental::Flat ? Flat : Natural;
    return staff.owner.engine->RecognizeMusicalSymbol(box)->code == code;
}

} // namespace vx
