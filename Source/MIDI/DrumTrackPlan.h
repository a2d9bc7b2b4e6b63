#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// A drum pattern and the measures in which it plays, counted from 0. Without a name it is silence.
struct CDrumData
{
    static constexpr int32_t ToTheEnd = 0x7FFFFFFF;

    CString name;
    int32_t firstMeasure = 0;
    int32_t lastMeasure = ToTheEnd;

    bool IsSilence() const { return name.IsEmpty(); }
};

/// What a score's automatic drum track plays. A value.
///
/// Once something was read or changed, the entries cover all measures, one after the other; where no pattern plays,
/// there is an entry of silence.
class DrumTrackPlan
{
public:
    const std::vector<CDrumData>& GetEntries() const { return entries; }
    const CDrumData* FindEntryForBar(int32_t bar) const;

    /// The pattern plays from the measure on until the next pattern begins; silence, until anything begins.
    void AddPattern(const CString& name, int32_t firstMeasure);
    void Clear();

    void ReadFromEnf(CEnfInStream& stream);
    void WriteToEnf(CEnfOutStream& stream) const; ///< only the patterns; silence is what is left

private:
    void Normalize(bool patternsCoverSilence);
    void FillGaps();

    std::vector<CDrumData> entries;
};

} // namespace vx
