#pragma once

#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/StemArticulations.h"

#include <vector>

namespace vx {

/// As they are stored, to be compared.
inline std::vector<uint8_t> BytesOf(const StemArticulations& marks)
{
    CEnfOutStream stream;
    marks.Write(stream);
    return stream.GetBytes();
}

/// All kinds that there are: a number behind the last one adds nothing to a chord. A test that goes through them finds
/// the place that was forgotten when a kind was added.
inline std::vector<ArticulationKind> CollectMarkKinds()
{
    std::vector<ArticulationKind> kinds;
    const StemArticulations none;
    for (int kind = 1; BytesOf(none.With(ArticulationKind(kind), true)) != BytesOf(none); ++kind)
        kinds.push_back(ArticulationKind(kind));
    return kinds;
}

} // namespace vx
