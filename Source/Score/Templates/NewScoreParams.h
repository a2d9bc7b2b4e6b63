#pragma once

#include "Framework/Core/String.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <cstdint>

namespace vx {

/// What the user chose for a new score or a new part. A value.
struct NewScoreParams
{
    NewScoreParams(); ///< The title begins as "Untitled".
    void InitStaffArrays();

    CString strTitle;
    CString strComposer;
    int32_t nSystemType = 0; ///< The index of a SystemTemplate. The values below shape the last one.
    bool bInsertClefs = true;
    CString strPartName;
    bool bTitle = true; ///< Whether the part's first page shows the title.
    bool bComposer = true;
    bool isDrumPattern = false; ///< A score for drums without a title.

    // Distances in tenths of a point
    int32_t nLineSpacing = 18;
    int32_t nStaffSpacing = 72;
    int32_t nSystemSpacing = 120;

    int32_t nStavesPerSystem = 1;
    int32_t nSystems = 1;
    int32_t nMeasuresPerSystem = 1;

    int32_t nTempoBaseNote = duration::Quarter; ///< A duration code.
    int32_t nTempoDots = 0;
    int32_t nTempo = 120;

    // Each staff has a clef and a key: the number of sharps, or the negative number of flats.
    std::array<int32_t, 64> nClef;
    std::array<int32_t, 64> nKey;
};

} // namespace vx
