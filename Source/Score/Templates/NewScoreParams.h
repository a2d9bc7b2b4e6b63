#pragma once

#include "Framework/Core/String.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <cstdint>

namespace vx {

/// What the user chose for a new score or a new part. A value.
struct NewScoreParams
{
    NewScoreParams(); ///< "Untitled"
    void InitStaffArrays();

    CString strTitle;
    CString strComposer;
    int32_t nSystemType = 0; ///< a SystemTemplate; the last one is free to shape by what follows
    bool bInsertClefs = true;
    CString strPartName;
    bool bTitle = true; ///< shown on the part's first page
    bool bComposer = true;

    // Distances in tenths of a point
    int32_t nLineSpacing = 18;
    int32_t nStaffSpacing = 72;
    int32_t nSystemSpacing = 120;

    int32_t nStavesPerSystem = 1;
    int32_t nSystems = 1;
    int32_t nMeasuresPerSystem = 1;

    int32_t nTempoBaseNote = duration::Quarter; ///< duration code
    int32_t nTempoDots = 0;
    int32_t nTempo = 120;

    // Of each staff. Keys: sharps above 0, flats below
    std::array<int32_t, 64> nClef;
    std::array<int32_t, 64> nKey;
};

} // namespace vx
