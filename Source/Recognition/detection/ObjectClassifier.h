#pragma once

#include "Recognition/marks/SymbolAnalyser.h"
#include "Recognition/notes/WholeNoteFinder.h"
#include "Recognition/rests/ShapeAnalyzer.h"

namespace vx {

/// Finds the dynamics and pedal marks between the staves, before the stems are looked for.
void ClassifyPageObjects(CLocMgrSet& set);

/// Cuts the page that the set shows into glyphs and offers each to a chain of recognisers. What they accept goes into
/// the set's managers. One classifier makes one run.
class CObjectClassifier
{
public:
    /// For the dynamics and pedal marks of the unerased page.
    explicit CObjectClassifier(CLocMgrSet& set) : set(set), symbolAnalyser(set), wholeNoteFinder(set) {}
    /// For the rests, whole notes, arpeggios, measure repeats, trills and digits of the erased page.
    CObjectClassifier(CLocMgrSet& set, StemlessNoteCollector& collector) : CObjectClassifier(set)
    {
        wholeNotes = &collector;
    }

    void Classify();
    std::vector<XYWHRect> ExportCandidates() const; ///< those that no recogniser took

private:
    struct Candidate
    {
        CRect rect;
        bool consumed = false;
    };

    /// What takes long to tell of a rectangle, and changes nothing.
    struct Measured
    {
        FoundRest rest;
        int headsWithoutWholeNote = -1; ///< it holds none as long as the finder has learned from so many heads
    };

    int NearestStaff(const CRect& rect) const;
    Measured Measure(const CRect& rect) const;
    bool ClassifyCandidate(CRect& rect, const Measured& measured);
    FoundRest MeasureRest(const CRect& rect) const;
    bool TakeRest(FoundRest rest, int staff);
    int KindByPrintedLines(const FoundRest& rest, int staff) const;
    bool TakeWholeNotes(CRect& rect, int staff);
    bool IsRestOfChord(const CRect& candidate, const CRect& found) const;
    bool TakeArpeggio(CRect rect, int staff);
    bool TakeMeasureRepeat(const CRect& rect, int staff);
    std::vector<const Candidate*> NeighboursBehind(size_t index, int largestPair) const;
    void PairPass();
    void DetectWholeNotes();
    void AskNetworks();

    template <class Test>
    void ConsumeIf(Test takes);
    void RemoveConsumed();
    void JoinHalvesOfChords();

    CLocMgrSet& set;
    StemlessNoteCollector* wholeNotes = nullptr;
    SymbolAnalyser symbolAnalyser;
    WholeNoteFinder wholeNoteFinder;
    std::vector<Candidate> candidates;
};

} // namespace vx
