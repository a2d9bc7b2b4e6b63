#pragma once

#include "Recognition/localisation/StaffLocData.h"
#include "Recognition/signatures/KeyPositions.h"

#include <optional>

namespace vx {

// The sweep for key signatures: each recogniser runs along a whole staff, and finds every row of two or more
// accidentals of its kind that stand as they would under its clef. It needs the upright strokes of the stem scan.

struct KeySignatureCandidate
{
    XYWHRect CandidateBounds() const;
    int Count() const { return int(accidentals.size()); }

    KeyAccidental kind = KeyAccidental::Sharp;
    std::vector<XYWHRect> accidentals;
};
using KeySignatureCandidates = std::vector<KeySignatureCandidate>;

/// What the columns of a space must hold.
struct AccidentalProbe
{
    int space; ///< its step, from -3 to 9
    bool atLeast;
    int limit; ///< per mille
};

/// What a column holds in which a stroke of an accidental at that step stands.
struct ProbeList
{
    enum class Except
    {
        Nothing,
        Above,
        Below
    };
    /// Ink at the step, and none two spaces away and farther, except where a neighbour may stand.
    static ProbeList BuildStrokeProbes(int step, Except except = Except::Nothing);

    int step = 0;
    std::vector<AccidentalProbe> probes;
};

/// The measurements on one staff of five lines that all recognisers share.
class KeyStrokeMeter
{
public:
    static constexpr int StrokeWidth = 2; ///< strokes are measured in windows of so many columns

    /// The first columns of the two strokes of a sharp or a natural.
    struct StrokePair
    {
        int left = 0, right = 0, step = 0;
    };

    explicit KeyStrokeMeter(const StaffLocData& staff);

    int Y(int x, int step) const { return StaffStepY(staff.context.LinesAt(x), step); }
    int Ink(int x, int top, int bottom, int width = StrokeWidth) const;
    int InkOfStroke(int x, int step) const { return Ink(x, Y(x, step - 3), Y(x, step + 3) + 1); }

    std::optional<int> ScanForStroke(Span columns, const ProbeList& list) const;
    int CentreStrokeColumn(int x, int step) const;
    int FindRightStroke(int x, int step) const;
    std::optional<StrokePair> FindStrokePair(Span columns, const ProbeList& left, const ProbeList& right,
                                             int* firstStroke = nullptr) const;
    bool StrokesBalanced(const StrokePair& pair) const;
    bool BandIsClear(Span columns, int space, int limit) const;
    /// The box that the network has seen as such an accidental; empty when it has seen something else.
    XYWHRect Confirm(KeyAccidental kind, const StrokePair& pair) const;
    bool IsSeenAs(KeyAccidental kind, const XYWHRect& box) const;

    const StaffLocData& staff;
    const int s;
    const Span swept; ///< the columns of the staff, without its ends

private:
    int SpaceInk(int space, int x) const;

    std::vector<Profile> spaces; ///< the black per mille of each from -3 to 9, by column
};

class KeySignatureRecognizer
{
public:
    explicit KeySignatureRecognizer(const KeyStrokeMeter& meter) : meter(meter), s(meter.s) {}
    virtual ~KeySignatureRecognizer() = default;

    KeySignatureCandidates RecognizeStaff() const;

protected:
    /// The next two accidentals, from a column on.
    virtual std::optional<KeySignatureCandidate> FindFirstPair(int x) const = 0;
    virtual void ExtendSignature(KeySignatureCandidate& candidate) const = 0;

    const KeyStrokeMeter& meter;
    const int s;
};

// Sharps (SharpSignatureRecognizers.cpp)

/// For the treble and the bass clef, whose sharps have probes of their own.
class SharpSignatureRecognizer : public KeySignatureRecognizer
{
protected:
    using StrokePair = KeyStrokeMeter::StrokePair;

    SharpSignatureRecognizer(const KeyStrokeMeter& meter, std::vector<ProbeList> lists)
        : KeySignatureRecognizer(meter), lists(std::move(lists))
    {}

    std::optional<KeySignatureCandidate> FindFirstPair(int x) const override;
    void ExtendSignature(KeySignatureCandidate& candidate) const override;
    /// Whether the spaces are empty that the first two sharps leave free.
    virtual bool CheckPairBands(const StrokePair& first, const StrokePair& second) const = 0;
    std::optional<KeySignatureCandidate> ConfirmPair(const StrokePair& first, const StrokePair& second) const;

    const std::vector<ProbeList> lists; ///< one for each sharp
};

class TrebleSharpSignatureRecognizer : public SharpSignatureRecognizer
{
public:
    explicit TrebleSharpSignatureRecognizer(const KeyStrokeMeter& meter);

private:
    bool CheckPairBands(const StrokePair& first, const StrokePair& second) const override;
};

class BassSharpSignatureRecognizer : public SharpSignatureRecognizer
{
public:
    explicit BassSharpSignatureRecognizer(const KeyStrokeMeter& meter);

private:
    bool CheckPairBands(const StrokePair& first, const StrokePair& second) const override;
};

class CClefSharpSignatureRecognizer : public SharpSignatureRecognizer
{
public:
    CClefSharpSignatureRecognizer(const KeyStrokeMeter& meter, const KeyPositions& clef); ///< tenor, alto or soprano

private:
    std::optional<KeySignatureCandidate> FindFirstPair(int x) const override;
    void ExtendSignature(KeySignatureCandidate& candidate) const override;
    bool CheckPairBands(const StrokePair& first, const StrokePair& second) const override;
    bool SharpPairCentred(const StrokePair& first, const StrokePair& second) const;
};

/// Finds its flats among the upright strokes of the staff (FlatSignatureRecognizer.cpp).
class FlatSignatureRecognizer : public KeySignatureRecognizer
{
public:
    struct Probes;
    /// One for each clef under which strokes alone tell the flats.
    static std::vector<FlatSignatureRecognizer> ForAllClefs(const KeyStrokeMeter& meter);

private:
    FlatSignatureRecognizer(const KeyStrokeMeter& meter, const Probes& probes);
    std::optional<KeySignatureCandidate> FindFirstPair(int x) const override;
    void ExtendSignature(KeySignatureCandidate& candidate) const override;
    std::vector<XYWHRect> FindFlatCandidates(Span columns, int index, const XYWHRect& previous) const;
    XYWHRect ConfirmFlat(int index, const XYWHRect& stroke) const;
    bool FlatBowlCheck(int step, const XYWHRect& trial, const XYWHRect& stroke) const;
    bool HasLowerStrokeInside(const XYWHRect& trial, const XYWHRect& stroke) const;

    const KeySteps& steps;
    const Probes& probes;
};

/// Finds the naturals that cancel a key signature (NaturalSignatureRecognizer.cpp).
class NaturalSignatureRecognizer : public KeySignatureRecognizer
{
public:
    NaturalSignatureRecognizer(const KeyStrokeMeter& meter, const KeySteps& cancelled)
        : KeySignatureRecognizer(meter), steps(cancelled)
    {}

private:
    std::optional<KeySignatureCandidate> FindFirstPair(int x) const override;
    void ExtendSignature(KeySignatureCandidate& candidate) const override;
    int CentredStrokes(const KeyStrokeMeter::StrokePair& natural) const;

    const KeySteps& steps;
};

/// Runs all recognisers. Of candidates that overlap, only the longest is returned.
KeySignatureCandidates SweepKeySignatures(const StaffLocData& staff);

} // namespace vx
