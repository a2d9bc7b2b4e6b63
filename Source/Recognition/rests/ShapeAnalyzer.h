#pragma once

#include "Recognition/localisation/StaveParams.h"
#include "Recognition/rests/LocMgrRest.h"

#include <initializer_list>
#include <optional>

namespace vx {

struct FoundRest
{
    explicit operator bool() const { return kind != RestKind::None; }

    int kind = RestKind::None;
    CRect rect;
    int code = 0; ///< the SymbolCode, when a network has found it
};

/// Tells whether one glyph on a staff is a rest: by measuring its shape, or by asking the network.
class CShapeAnalyzer
{
public:
    CShapeAnalyzer(const StaveParams& staff, const CRect& candidate);

    FoundRest ClassifyRest();
    FoundRest RestByNetwork(const CLocMgrSet& set) const; // RestsByNetwork.cpp
    /// As does a quarter rest, also where its top is hidden. That of an eighth ends in its stroke.
    bool CurlsAtBottom() const; // FlaggedRests.cpp
    /// Whether its stroke goes on above its first knob, to one that is hidden.
    bool RisesAboveKnobs() const; // FlaggedRests.cpp

    /// One with flags whose stroke runs into something else, such as a head, at that row: its knobs tell.
    FoundRest RestWithoutFoot(int bottom) const; // RestsOfManyFlags.cpp

private:
    /// A measurement that counts, the more the nearer it is to the centre, while it lies between the limits.
    struct Feature
    {
        double value, low, high, centre;
    };
    static double SumOf(std::initializer_list<Feature> features);

    // What the tests share (ShapeAnalyzer.cpp)
    int Pixels(double spaces) const { return int(spaces * s); }
    double Spaces(int pixels) const { return double(pixels) / s; }
    bool IsNearLine(int y) const;
    bool IsOnLine(int y) const; // FlaggedRests.cpp
    bool IsWhiteColumn(int x, int top, int bottom) const;
    void FitVertical(CRect& box, Span columns) const;
    void WidenByBands(CRect& box) const;
    void TrimEmptyEdgeColumns(CRect& box) const;
    bool HasIrregularColumns(const CRect& box) const;
    double LineFreeFraction(const CRect& box) const;
    double ColumnFillFraction(const CRect& box) const;
    double WidthRatio(const CRect& box) const;
    double HeightRatio(const CRect& box, int spaces) const { return box.Height() / (spaces * s * 0.85); }

    // BlockAndQuarterRests.cpp
    struct Hooks;
    std::optional<Span> TakeOffLines(CRect& box) const;
    int TestWholeHalfRest(CRect box) const; ///< the RestKind
    bool BendsToLine(const CRect& box, bool hangs) const;
    bool IsHalfOfWholeNotes(const CRect& box) const;
    bool TestQuarterRest(CRect& box) const;
    double QuarterRestScore(const CRect& box) const;
    double MeasureStraightStretch(const CRect& box) const;
    Hooks MeasureHooks(const CRect& box) const;

    // FlaggedRests.cpp
    struct Stroke;
    struct Flag;
    bool TestEighthRest(CRect& box);
    bool TestSixteenthRest(CRect& box) const;
    bool TestThirtySecondRest(CRect& box) const;
    CRect WithoutLineAtBottom(CRect box) const;
    Stroke TraceStroke(const CRect& box) const;
    Stroke StrokeFrom(const CRect& box, Run run) const;
    int ExtendStrokeToFlag(const CRect& box, const CRect& stroke) const;
    Flag MeasureEighthFlag(const CRect& box) const;
    Flag MeasureFirstFlag(const CRect& box, int restKind) const;
    Flag MeasureLowerFlag(const CRect& box, int spacesDown, const Flag& above, int restKind) const;
    Flag FlagIn(const CRect& rect) const;
    void SkipLightColumns(CRect& band) const;
    void FindRightEdgeOfFlag(CRect& flag) const;
    void DeepenThinBand(CRect& band) const;

    // RestsOfManyFlags.cpp
    int TestRestOfManyFlags(const CRect& box) const; ///< the RestKind
    std::vector<double> FindKnobs(const CRect& box) const;

    // RestsByNetwork.cpp
    XYWHRect ExtendBarRight(XYWHRect box) const;
    int KindOfBar(const XYWHRect& box) const;
    int LineGapMeasure(const XYWHRect& box, bool above) const;

    const CRunLengthImage& image;
    const StaveParams& staff;
    const CRect candidate;
    const int s, lineThickness;
    const int staffHeight;    ///< of five lines, with their thickness
    const StaffSegment lines; ///< at the middle of the candidate
    CRect lowestFlag;         ///< once the test for the eighth rest has measured it
};

} // namespace vx
