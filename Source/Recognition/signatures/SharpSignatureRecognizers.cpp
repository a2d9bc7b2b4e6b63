/*
 * Finds the sharps of a key signature, for treble and bass clefs with probes tuned to each
 * position and for C clefs with plain ones. The lists stand in the order of the sharps, so the
 * number found so far is the index of the next. FindFirstPair looks for the first two, which
 * ConfirmPair accepts only if the bands that CheckPairBands picks for the clef are clear, and
 * ExtendSignature then adds one after another until one fails.
 */
#include "Recognition/signatures/KeySignatureRecognizer.h"

namespace vx {

namespace {

constexpr int ClearSpace = 600; // per mille
constexpr int StrokeWidth = KeyStrokeMeter::StrokeWidth;

constexpr AccidentalProbe Least(int space, int limit) { return {space, true, limit}; }
constexpr AccidentalProbe Most(int space, int limit) { return {space, false, limit}; }

std::vector<ProbeList> TrebleSharpProbes()
{
    // The first number of each list is the step of its sharp, counted downwards from the top line:
    // F at 0, C at 3, G at -1 and so on. The order must stay, as the lists are taken by index.
    return {
        {0, {Most(-3, 600), Least(-1, 750), Least(1, 750), Most(3, 900), Most(5, 300)}},
        {3, {Most(-1, 400), Least(1, 400), Least(3, 700), Least(5, 400), Most(7, 400)}},
        {-1, {Least(-3, 300), Least(-1, 600), Least(1, 500), Most(3, 500), Most(5, 400), Most(7, 400)}},
        {2, {Most(-1, 600), Least(1, 700), Least(3, 700), Most(5, 900), Most(7, 400)}},
        {5, {Most(-1, 300), Most(1, 600), Least(3, 450), Least(5, 600), Least(7, 450), Most(9, 400)}},
        {1, {Least(-1, 400), Least(1, 600), Least(3, 400), Most(5, 400), Most(7, 400)}},
        {4, {Most(-1, 400), Most(1, 900), Least(3, 500), Least(5, 500), Most(7, 900)}},
    };
}

std::vector<ProbeList> BassSharpProbes()
{
    // Each step is two more than in the treble list, as the same sharps stand one line lower in
    // the bass clef.
    return {
        {2, {Most(-1, 400), Least(1, 750), Least(3, 750), Most(5, 900), Most(7, 400)}},
        {5, {Most(-1, 300), Most(1, 400), Least(3, 500), Least(5, 750), Least(7, 500), Most(9, 300)}},
        {1, {Least(-1, 300), Least(1, 700), Least(3, 400), Most(5, 400), Most(7, 350)}},
        {4, {Most(-1, 400), Most(1, 900), Least(3, 700), Least(5, 700), Most(7, 900)}},
        ProbeList::BuildStrokeProbes(7),
        ProbeList::BuildStrokeProbes(3),
        ProbeList::BuildStrokeProbes(6),
    };
}

std::vector<ProbeList> PlainProbes(const KeySteps& steps)
{
    std::vector<ProbeList> lists;
    for (const int step : steps)
        lists.push_back(ProbeList::BuildStrokeProbes(step));
    return lists;
}

Span ColumnsOf(const KeyStrokeMeter::StrokePair& pair, int margin)
{
    // right is the column where the right stroke begins, so its width is added. The margin narrows
    // the span on both sides, which keeps out ink of a neighbour.
    return {pair.left + margin, pair.right + StrokeWidth - margin};
}

} // namespace

std::optional<KeySignatureCandidate> SharpSignatureRecognizer::FindFirstPair(int x) const
{
    // The distance allowed between the left strokes of the two sharps: 15 to 30 for s = 20.
    const int nearest = (3 * s + 2) / 4, farthest = (3 * s + 1) / 2;
    const auto sharpAt = [&](int left, int step) { return StrokePair{left, meter.FindRightStroke(left, step), step}; };
    for (std::optional<int> stroke; (stroke = meter.ScanForStroke({x, meter.swept.end}, lists[0])); x = *stroke + 2) {
        const int first = meter.CentreStrokeColumn(*stroke, lists[0].step);
        const std::optional<int> next = meter.ScanForStroke({first + 2, first + 2 * s}, lists[1]);
        // Without a second stroke the distance becomes 0, which the next check refuses.
        const int second = next ? meter.CentreStrokeColumn(*next, lists[1].step) : first;
        if (second - first < nearest || second - first > farthest)
            continue;
        if (auto candidate = ConfirmPair(sharpAt(first, lists[0].step), sharpAt(second, lists[1].step)))
            return candidate;
        // Goes on behind the second stroke of a refused pair. The maximum keeps the search from
        // stepping back, as centring may have moved the columns.
        stroke = std::max(*stroke, second);
    }
    return std::nullopt;
}

std::optional<KeySignatureCandidate> SharpSignatureRecognizer::ConfirmPair(const StrokePair& first,
                                                                           const StrokePair& second) const
{
    // CheckPairBands is where the clefs differ, as the spaces that the two sharps leave empty
    // depend on their steps.
    if (!meter.StrokesBalanced(first) || !meter.StrokesBalanced(second) || !CheckPairBands(first, second))
        return std::nullopt;
    KeySignatureCandidate candidate{KeyAccidental::Sharp, {}};
    // The box is stored before it is tested. If one is empty the whole candidate is given up, so a
    // caller never gets a single sharp.
    for (const StrokePair& sharp : {first, second})
        if (candidate.accidentals.emplace_back(meter.Confirm(KeyAccidental::Sharp, sharp)).IsEmpty())
            return std::nullopt;
    return candidate;
}

/// Each further sharp follows at about the distance of those before it.
void SharpSignatureRecognizer::ExtendSignature(KeySignatureCandidate& candidate) const
{
    std::vector<XYWHRect>& sharps = candidate.accidentals;
    // Needs the first two sharps. With s = 20 the margin is 7, and if they span 100 to 140, the
    // reach is 26 and the third is sought from 135 to 161.
    const int margin = (s + 1) / 3, reach = sharps[1].Right() - sharps[0].x - 2 * margin;
    while (sharps.size() < lists.size()) {
        const ProbeList& list = lists[sharps.size()];
        const Span columns{sharps.back().Right() - margin + 2, sharps.back().Right() - margin + 2 + reach};
        const std::optional<int> stroke = meter.ScanForStroke(columns, list);
        // Without a stroke, left becomes the end of the window and fails the check below, which
        // also refuses a column that centring has moved out of the window.
        const int left = stroke ? meter.CentreStrokeColumn(*stroke, list.step) : columns.end;
        if (left < columns.first || left >= columns.end)
            return;
        const XYWHRect box =
            meter.Confirm(KeyAccidental::Sharp, {left, meter.FindRightStroke(left, list.step), list.step});
        // There are at least two sharps, so this never divides by zero.
        const int meanDistance = (sharps.back().x - sharps[0].x) / (candidate.Count() - 1);
        // With a mean distance of 22, a sharp that begins 33 or more behind the last one no longer
        // belongs to the signature.
        if (box.IsEmpty() || box.x - sharps.back().x >= (3 * meanDistance + 1) / 2)
            return;
        sharps.push_back(box);
    }
}

TrebleSharpSignatureRecognizer::TrebleSharpSignatureRecognizer(const KeyStrokeMeter& meter)
    : SharpSignatureRecognizer(meter, TrebleSharpProbes())
{}

bool TrebleSharpSignatureRecognizer::CheckPairBands(const StrokePair& first, const StrokePair& second) const
{
    // Sharps at steps 0 and 3 leave the lowest space of the staff free, so one band across both is
    // enough.
    return meter.BandIsClear({first.left, second.right + StrokeWidth}, 7, ClearSpace);
}

BassSharpSignatureRecognizer::BassSharpSignatureRecognizer(const KeyStrokeMeter& meter)
    : SharpSignatureRecognizer(meter, BassSharpProbes())
{}

bool BassSharpSignatureRecognizer::CheckPairBands(const StrokePair& first, const StrokePair& second) const
{
    // The second sharp, at step 5, reaches into the lowest space, so that must be clear only below
    // the first. The second has to leave the top space free, with a stricter limit and without its
    // outermost columns, which lie close to the first.
    return meter.BandIsClear(ColumnsOf(first, 0), 7, ClearSpace) && meter.BandIsClear(ColumnsOf(second, 2), 1, 500);
}

CClefSharpSignatureRecognizer::CClefSharpSignatureRecognizer(const KeyStrokeMeter& meter, const KeyPositions& clef)
    : SharpSignatureRecognizer(meter, PlainProbes(clef.sharps))
{}

std::optional<KeySignatureCandidate> CClefSharpSignatureRecognizer::FindFirstPair(int x) const
{
    // As with the naturals, stroke must move forward on every call, or the loop would not end.
    for (int stroke = 0; x < meter.swept.end; x = stroke + 1) {
        const auto first = meter.FindStrokePair({x, meter.swept.end}, lists[0], lists[0], &stroke);
        if (!first)
            continue;
        const int behind = first->right + StrokeWidth;
        // With s = 20, the second sharp must be found within 30 columns behind the right stroke of
        // the first.
        const auto second = meter.FindStrokePair({behind, behind + (3 * s + 1) / 2}, lists[1], lists[1]);
        // The plain probes do not tell the clefs apart well enough, so the ink has to fit these
        // steps better than the neighbouring ones.
        if (!second || !SharpPairCentred(*first, *second))
            continue;
        if (auto candidate = ConfirmPair(*first, *second))
            return candidate;
    }
    return std::nullopt;
}

void CClefSharpSignatureRecognizer::ExtendSignature(KeySignatureCandidate& candidate) const
{
    std::vector<XYWHRect>& sharps = candidate.accidentals;
    while (sharps.size() < lists.size()) {
        const ProbeList& list = lists[sharps.size()];
        // Begins before the right edge of the last sharp, as the boxes of neighbours may overlap:
        // with s = 20 and an edge at 140, from 131 to 151. This window alone limits the distance.
        const int from = sharps.back().Right() - (2 * s + 2) / 5 - 1;
        const auto pair = meter.FindStrokePair({from, from + s}, list, list);
        const XYWHRect box = pair ? meter.Confirm(KeyAccidental::Sharp, *pair) : XYWHRect();
        if (box.IsEmpty())
            return;
        sharps.push_back(box);
    }
}

bool CClefSharpSignatureRecognizer::CheckPairBands(const StrokePair& first, const StrokePair& second) const
{
    const bool isTenor = first.step == TenorKeys.sharps[0];
    const auto isClear = [&](const StrokePair& sharp, const StrokePair& other) {
        // The higher sharp, the one with the smaller step, must leave the lowest space free. The
        // lower one must leave free the top space in the tenor clef, and otherwise the space above
        // the staff.
        const int space = sharp.step < other.step ? 7 : isTenor ? 1 : -1;
        return meter.BandIsClear(ColumnsOf(sharp, isTenor ? 2 : 0), space, ClearSpace);
    };
    return isClear(first, second) && isClear(second, first);
}

/// The four strokes hold no more ink a step higher or lower, where those of another clef would stand.
bool CClefSharpSignatureRecognizer::SharpPairCentred(const StrokePair& first, const StrokePair& second) const
{
    // The strokes are summed over both sharps, so a faint one can be made up for by the others.
    const auto inkShiftedBy = [&](int steps) {
        int sum = 0;
        for (const StrokePair& sharp : {first, second})
            sum +=
                meter.InkOfStroke(sharp.left, sharp.step + steps) + meter.InkOfStroke(sharp.right, sharp.step + steps);
        return sum;
    };
    // A tie passes, so only more ink at a neighbouring step speaks against the pair.
    return inkShiftedBy(0) >= std::max(inkShiftedBy(-1), inkShiftedBy(+1));
}

} // namespace vx
