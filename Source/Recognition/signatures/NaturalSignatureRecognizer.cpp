/*
 * Finds the naturals that cancel a key, as pairs of upright strokes at the steps where the
 * accidentals of that key stand. FindFirstPair needs two neighbouring naturals that the meter
 * confirms, and ExtendSignature then adds further ones to that candidate until one is missing.
 * Steps grow downwards, and which of two neighbours is higher decides where their strokes may
 * overlap.
 */
#include "Recognition/signatures/KeySignatureRecognizer.h"

namespace vx {

namespace {

using Except = ProbeList::Except;

constexpr int LeastCentredStrokes = 3; // of the four of the first pair
constexpr int CentringColumns = 3;

} // namespace

std::optional<KeySignatureCandidate> NaturalSignatureRecognizer::FindFirstPair(int x) const
{
    // The strokes that face each other are probed less strictly, since ink of the other natural
    // may stand above the first one's right stroke or below the second one's left.
    const ProbeList firstLeft = ProbeList::BuildStrokeProbes(steps[0]),
                    firstRight = ProbeList::BuildStrokeProbes(steps[0], Except::Above),
                    secondLeft = ProbeList::BuildStrokeProbes(steps[1], Except::Below),
                    secondRight = ProbeList::BuildStrokeProbes(steps[1]);
    const bool goesDown = steps[0] < steps[1];
    // The search goes on one column behind stroke, so FindStrokePair has to move it forward even
    // when it finds no pair.
    for (int stroke = 0; x < meter.swept.end; x = stroke + 1) {
        const auto first = meter.FindStrokePair({x, meter.swept.end}, firstLeft, firstRight, &stroke);
        if (!first)
            continue;
        // A higher one may stand partly above the first.
        const int behind = first->right + KeyStrokeMeter::StrokeWidth;
        // With s = 20, a higher natural may begin from 4 behind the first one's left stroke, a
        // lower one only behind its right stroke. Both windows end 13 behind the right stroke's
        // column.
        const Span columns{goesDown ? behind : first->left + (s + 2) / 5, first->right + (2 * s + 1) / 3};
        const auto second = meter.FindStrokePair(columns, secondLeft, secondRight);
        if (!second || (goesDown && second->left < behind) ||
            CentredStrokes(*first) + CentredStrokes(*second) < LeastCentredStrokes)
            continue;
        const XYWHRect firstBox = meter.Confirm(KeyAccidental::Natural, *first);
        if (const XYWHRect secondBox = firstBox.IsEmpty() ? firstBox : meter.Confirm(KeyAccidental::Natural, *second);
            !secondBox.IsEmpty())
            return KeySignatureCandidate{KeyAccidental::Natural, {firstBox, secondBox}};
    }
    return std::nullopt;
}

void NaturalSignatureRecognizer::ExtendSignature(KeySignatureCandidate& candidate) const
{
    for (int i = candidate.Count(); i < MostKeyAccidentals; ++i) {
        const bool nextIsHigher = i + 1 < MostKeyAccidentals && steps[i + 1] < steps[i];
        // With s = 20, the next left stroke is sought from 15 to 35 behind the left edge of the
        // last natural.
        const int from = candidate.accidentals.back().x + (s + 1) / 3 + (2 * s + 2) / 5;
        const auto pair = meter.FindStrokePair(
            {from, from + s},
            ProbeList::BuildStrokeProbes(steps[i], steps[i] < steps[i - 1] ? Except::Below : Except::Nothing),
            ProbeList::BuildStrokeProbes(steps[i], nextIsHigher ? Except::Above : Except::Nothing));
        const XYWHRect box = pair ? meter.Confirm(KeyAccidental::Natural, *pair) : XYWHRect();
        // Stops at the first gap, so the naturals found are always the first ones of the order.
        if (box.IsEmpty())
            return;
        candidate.accidentals.push_back(box);
    }
}

/// How many of its two strokes hold no more ink a step higher or lower.
int NaturalSignatureRecognizer::CentredStrokes(const KeyStrokeMeter::StrokePair& natural) const
{
    const auto y = [&](int step) { return meter.Y((natural.left + natural.right) / 2, step); };
    // The left stroke of a natural reaches higher and the right one lower, so each is measured
    // over its own rows. For step 4 the left one runs from between steps 0 and 1 to step 6.
    const auto left = [&](int step) {
        return meter.Ink(natural.left, (y(step - 4) + y(step - 3)) / 2, y(step + 2) + 1, CentringColumns);
    };
    const auto right = [&](int step) {
        return meter.Ink(natural.right, y(step - 2), (y(step + 4) + y(step + 3) + 1) / 2, CentringColumns);
    };
    const auto isCentred = [step = natural.step](auto inkAt) {
        // Equal ink counts as centred.
        return inkAt(step) >= std::max(inkAt(step - 1), inkAt(step + 1));
    };
    return isCentred(left) + isCentred(right);
}

} // namespace vx
