#pragma once

#include <climits>
#include <vector>

namespace vx {

class CMidiMeasure;
class CMidiPart;
class CMidiSystem;

/// Derives the changed measures of a MIDI part from its score, during one flush. It does nothing for a free part.
///
/// Events that are there already are kept and given their values anew, so that selection and playback keep their hold
/// on them. Derived events have the ids of their elements. Free events are left alone.
class PartDeriver
{
public:
    explicit PartDeriver(CMidiPart& part);

    /// It may register further measures whose sound depends on this one.
    void Derive(CMidiMeasure& measure);
    /// Does what needs all measures derived: the start times of the bars, ties and tempos.
    void Finish(const std::vector<CMidiMeasure*>& derived);

private:
    void ApplyBarSettings(CMidiSystem& system);

    CMidiPart& part;
    std::vector<bool> barIsSet;
    int firstMovedBar = INT_MAX;
};

} // namespace vx
