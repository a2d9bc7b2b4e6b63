/*
 * Finds key signatures of flats by testing vertical strokes against a table of what the stem of
 * each flat covers under each clef. FindFirstPair looks for strokes that fit the first two flats,
 * and ExtendSignature then adds the later ones until one is missing, so it needs the pair to start
 * from. Both take strokes from FindFlatCandidates, which compares geometry only, and pass them to
 * ConfirmFlat, which asks the network. The strokes, the ink and the network are reached through
 * the shared meter. Steps count downwards, with lines on even steps and spaces on odd ones.
 */
#include "Recognition/signatures/KeySignatureRecognizer.h"

namespace vx {

namespace {

// A band from line to line with 17 rows needs 6 of them covered: 6 gives 352 per mille, 5 only
// 294.
constexpr int CoveredBandPerMille = 350;
constexpr int WindowShift = 3, WindowTrim = 4; // pixels

/// Asks whether the stem of a flat covers a step, or a good part of the band of a space around it.
struct FlatProbe
{
    // With isBand the probe spans the rows from step - 1 to step + 1, otherwise the single row of
    // the step. The flag covers holds the answer that is wanted, so a probe can also demand that
    // the stem stays away.
    int step;
    bool isBand, covers;
};
constexpr FlatProbe Band(int step) { return {step, true, true}; }
constexpr FlatProbe NoBand(int step) { return {step, true, false}; }
constexpr FlatProbe Line(int step) { return {step, false, true}; }
constexpr FlatProbe NoLine(int step) { return {step, false, false}; }

} // namespace

// What is expected under one clef, with flats indexed in the order in which a signature adds them.
struct FlatSignatureRecognizer::Probes
{
    struct OfFlat
    {
        std::vector<FlatProbe> body;
        std::vector<FlatProbe> context; ///< these hold only for a flat that does not touch the one before it
    };

    const KeyPositions& clef;
    OfFlat flats[MostKeyAccidentals];
};

namespace {

const FlatSignatureRecognizer::Probes FlatProbes[] = {
    {TrebleKeys,
     {
         {{NoBand(-1), Band(1), Band(3), Band(5), NoBand(7)}, {}},
         {{Band(-1), Band(1), NoBand(7)}, {NoLine(3), NoBand(5)}},
         {{NoLine(-1), NoLine(7)}, {}},
         {{Band(-1), NoBand(7)}, {NoBand(5)}},
         {{NoLine(-1), NoLine(9)}, {NoBand(1)}},
         {{NoLine(9)}, {NoLine(5)}},
         {{NoBand(1), NoLine(9)}, {}},
     }},
    {BassKeys,
     {
         {{NoBand(-1), NoLine(1), Band(3), Band(5), Band(7), NoBand(9)}, {}},
         {{NoLine(-2), Line(3)}, {NoLine(5), NoBand(7)}},
         {{NoLine(1), NoLine(9)}, {}},
         {{Band(1), NoBand(9)}, {NoBand(7)}},
         {{NoLine(1)}, {NoBand(3)}},
         {{NoLine(-1)}, {NoLine(7)}},
         {{Band(7), Band(9)}, {}},
     }},
    {TenorKeys,
     {
         {{NoLine(-2), Band(1), Band(3), NoLine(5)}, {}},
         {{Band(-1), Band(1), NoLine(5)}, {NoBand(3)}},
         {{Band(1), Band(3), Band(5), NoBand(7)}, {NoBand(-1)}},
         {{Band(-1), Band(1), NoBand(7)}, {NoBand(5)}},
         {{Band(3), Band(5), NoBand(9)}, {NoLine(1)}},
         {{Band(1), Band(3)}, {NoBand(5)}},
         {{Band(5), Band(7), NoBand(9)}, {}},
     }},
    {AltoKeys,
     {
         {{NoBand(-1), Band(3), Band(5), NoLine(7)}, {}},
         {{Band(-1), Band(1), Band(3), NoBand(7)}, {NoBand(5)}},
         {{NoBand(-1), Band(3), Band(5), Band(7), NoBand(9)}, {NoBand(1)}},
         {{NoBand(-3), Band(1), Band(3), NoBand(7)}, {NoLine(5)}},
         {{NoLine(1), Band(5), Band(7), NoLine(9)}, {NoLine(3)}},
         {{Band(1), Band(3), Band(5), NoBand(9)}, {NoBand(7)}},
         {{Band(5), Band(7), NoBand(9)}, {}},
     }},
    {SopranoKeys,
     {
         {{NoLine(-3), Band(-1), Band(1), Band(3), NoBand(5)}, {}},
         {{NoBand(-1), Band(3), Band(5), Band(7), NoBand(9)}, {NoLine(1)}},
         {{NoLine(-2), Band(1), Band(3), NoLine(8)}, {NoLine(6)}},
         {{NoLine(1), Band(5), Band(7), NoLine(9)}, {}},
         {{NoLine(-1), Band(3), Band(5)}, {}},
         {{Band(7), Band(9)}, {}},
         {{Band(7), Band(9)}, {}},
     }},
};

} // namespace

std::vector<FlatSignatureRecognizer> FlatSignatureRecognizer::ForAllClefs(const KeyStrokeMeter& meter)
{
    std::vector<FlatSignatureRecognizer> all;
    // Taken by reference, so each recognizer is built from the lasting table entry and not from a
    // copy that ends with the loop pass.
    for (const Probes& probes : FlatProbes)
        all.push_back({meter, probes});
    return all;
}

FlatSignatureRecognizer::FlatSignatureRecognizer(const KeyStrokeMeter& meter, const Probes& probes)
    : KeySignatureRecognizer(meter), steps(probes.clef.flats), probes(probes)
{}

// Gives nothing for a single flat: both strokes must fit their probes and both must be confirmed.
std::optional<KeySignatureCandidate> FlatSignatureRecognizer::FindFirstPair(int x) const
{
    for (const XYWHRect& first : FindFlatCandidates({x, meter.swept.end}, 0, {}))
        for (const XYWHRect& second : FindFlatCandidates({first.Right() + 1, first.Right() + 1 + 2 * s}, 1, first)) {
            // Confirmed only once a second stroke has turned up, which spares the network lone
            // strokes. If it fails, no other second stroke can help, and the search moves on to
            // the next first one.
            const XYWHRect firstFlat = ConfirmFlat(0, first);
            if (firstFlat.IsEmpty())
                break;
            if (const XYWHRect secondFlat = ConfirmFlat(1, second); !secondFlat.IsEmpty())
                return KeySignatureCandidate{KeyAccidental::Flat, {firstFlat, secondFlat}};
        }
    return std::nullopt;
}

/// Every other flat stands at nearly the same height.
void FlatSignatureRecognizer::ExtendSignature(KeySignatureCandidate& candidate) const
{
    std::vector<XYWHRect>& flats = candidate.accidentals;
    // The test against Count() ends the loop as soon as a pass has added no flat, so there are no
    // gaps in the signature.
    for (int index = 2; index == candidate.Count() && index < MostKeyAccidentals; ++index)
        for (const XYWHRect& stroke :
             FindFlatCandidates({flats.back().x + WindowShift, flats.back().x + 2 * s}, index, flats.back()))
            if (const XYWHRect flat =
                    VerticalOverlap(stroke, flats[index - 2]) > 0 ? ConfirmFlat(index, stroke) : XYWHRect();
                !flat.IsEmpty()) {
                flats.push_back(flat);
                break;
            }
}

/// The strokes between two columns that may be the stem of that flat, from left to right.
std::vector<XYWHRect> FlatSignatureRecognizer::FindFlatCandidates(Span columns, int index,
                                                                  const XYWHRect& previous) const
{
    std::vector<XYWHRect> found;
    const std::vector<XYWHRect>& strokes = meter.staff.candidateRects;
    // Read backwards, because the list has to run from right to left; the first stroke at or
    // beyond the end stops the search.
    for (auto stroke = strokes.rbegin(); stroke != strokes.rend() && stroke->x < columns.end; ++stroke) {
        const auto isMet = [&](const FlatProbe& probe) {
            const int top = meter.Y(stroke->CentreX(), probe.step - probe.isBand),
                      height = meter.Y(stroke->CentreX(), probe.step + probe.isBand) + 1 - top;
            // For a line the height is 1, so the share is 0 or 1000 and the threshold becomes a
            // plain yes or no.
            return probe.covers ==
                   (PerMille(VerticalOverlap(*stroke, {0, top, 1, height}), height) > CoveredBandPerMille);
        };
        const auto& [body, context] = probes.flats[index];
        // A confirmed window is s + 1 wide, so a stroke touches it up to the first column to its
        // right.
        const bool touchesPrevious = !previous.IsEmpty() && stroke->x <= previous.x + s + 1;
        if (stroke->x > columns.first && std::all_of(body.begin(), body.end(), isMet) &&
            (touchesPrevious || std::all_of(context.begin(), context.end(), isMet)))
            found.push_back(*stroke);
    }
    return found;
}

/// The window in which the network has seen a flat; empty when it has seen none.
XYWHRect FlatSignatureRecognizer::ConfirmFlat(int index, const XYWHRect& stroke) const
{
    // For step 4 the window runs from step 0 to WindowTrim pixels above step 6. A flat in a space
    // gets a second, shorter window that ends just below the line under it.
    const int step = steps[index], x = stroke.CentreX(), top = meter.Y(x, step - 4);
    const int bottoms[] = {meter.Y(x, step + 2) - WindowTrim, meter.Y(x, step + 1) + 1};
    for (int i = 0; i < (step % 2 != 0 ? 2 : 1); ++i)
        for (const int left : {stroke.x, stroke.x - WindowShift})
            if (const XYWHRect trial{left, top, s + 1, bottoms[i] - top};
                FlatBowlCheck(step, trial, stroke) && !(index % 2 == 0 && HasLowerStrokeInside(trial, stroke)) &&
                meter.IsSeenAs(KeyAccidental::Flat, trial))
                return trial;
    return {};
}

/// A flat on a line has the upper part of its bowl above that line.
bool FlatSignatureRecognizer::FlatBowlCheck(int step, const XYWHRect& trial, const XYWHRect& stroke) const
{
    // One column right of the stem is enough. With s = 16 it needs an ink of 10 between line - 11
    // and the line.
    const int line = meter.Y(trial.CentreX(), step);
    for (int x = std::max(trial.x + (trial.width + 1) / 3, stroke.Right() + 1); x < trial.Right() - 1; ++x)
        if (meter.Ink(x, line - (2 * s + 1) / 3, line) >= 2 * ((s + 1) / 3))
            return true;
    // A flat in a space passes whatever its columns hold, so only one on a line can fail.
    return step % 2 != 0;
}

/// Such as the second stroke of a natural.
bool FlatSignatureRecognizer::HasLowerStrokeInside(const XYWHRect& trial, const XYWHRect& stroke) const
{
    const std::vector<XYWHRect>& strokes = meter.staff.candidateRects;
    return std::any_of(strokes.begin(), strokes.end(), [&](const XYWHRect& other) {
        // The strict comparison of x leaves out the stem itself, and touching a part of the window
        // is enough.
        return other.x > stroke.x && RectIntersectionArea(other, trial) > 0 && other.Bottom() > trial.Bottom();
    });
}

} // namespace vx
