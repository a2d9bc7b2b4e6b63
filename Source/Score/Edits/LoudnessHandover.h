#pragma once

#include "Framework/Core/String.h"
#include "Score/Operations/ScoreAtomOperation.h"

#include <cstdint>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CScore;

/// A dynamic also holds for the music behind its measure. Where measures with dynamics come or go, that music stays as
/// loud as it was, and its players see why:
///
///     const LoudnessBehind loudness({&next}); // the measures behind those that come or go
///     ...                                     // the edit
///     loudness.Restore(transaction);
class LoudnessBehind
{
public:
    explicit LoudnessBehind(const std::vector<const CMeasure*>& measures);
    void Restore(CEditTransaction& transaction) const { Restore(transaction, false); }
    /// The same for a hand that has only heard its dynamics, because the other one showed them.
    void RestoreAndShow(CEditTransaction& transaction) const { Restore(transaction, true); }

private:
    struct Dynamic
    {
        int32_t volume;
        int32_t volumeBeforeAccent; ///< where the music goes on with one
        int32_t kind;               ///< of the sign that shows it
        CString text;
        int32_t height;
        bool isHidden;
    };
    static Dynamic Describe(const CMeasure& measure);
    void Restore(CEditTransaction& transaction, bool showsHidden) const;

    CScore* score = nullptr;
    std::vector<std::pair<ScoreIdPath, Dynamic>> dynamics; ///< that hold where each of the measures begins
};

} // namespace vx
