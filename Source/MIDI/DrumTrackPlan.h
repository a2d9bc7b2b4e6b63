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
};

/// What a score's automatic drum track plays. Once something was read or changed, its entries cover all measures, one
/// after the other. A value.
class DrumTrackPlan
{
public:
    const std::vector<CDrumData>& GetEntries() const { return entries; }

    void ReadFromEnf(CEnfInStream& stream);
    void WriteToEnf(CEnfOutStream& stream) const; ///< only the patterns; silence is what is left

private:
    std::vector<CDrumData> entries;
};

} // namespace vx
