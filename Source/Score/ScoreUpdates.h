#pragma once

#include "Score/Operations/ScoreAtomOperation.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

namespace vx {

class CLongChunkData;
class CMeasure;
class CScore;
class CSystemManager;

/// Keeps up to date what follows from the contents of measures and is not stored: the pieces of spanners and the chunks
/// that they cover, times, the marks of bars that do not add up, and where stems meet beams.
/// Each score has one. Measures report to it through CMeasure::ContentsChanged.
class ScoreUpdates
{
public:
    /// While one lives, changes are only noted; the end of the last one brings each changed measure up to date, once.
    /// For loading, undoing, pasting and whatever else changes much. Times and pieces are stale meanwhile.
    class Pause
    {
    public:
        explicit Pause(CScore* score); ///< Without a score it does nothing.
        ~Pause();
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

    private:
        CScore* score;
    };
    bool IsPaused() const { return pauses > 0; }

    /// Brings up to date what waits when that is much, although the pause goes on. A long undo calls it between its
    /// steps, when the score is whole: in the end its first notes would have to be fetched from memory again.
    void CatchUp();

    /// A tie or a glissando that passes over more, or less, than before the step of the user that is open.
    struct Stretched
    {
        ScoreIdPath path;
        int countBefore; ///< of what it passed over
    };
    using StretchedById = std::map<int32_t, Stretched>;
    void NoteStretched(const CLongChunkData& spanner, int countBefore);
    StretchedById TakeStretched() { return std::exchange(stretched, {}); }

    // Only measures call these, and only during a pause. Add returns what Forget wants to have back.
    size_t Add(CMeasure& measure);
    void Forget(size_t place) { waiting[place] = nullptr; }

private:
    using FirstToNumber = std::map<CSystemManager*, int>; ///< All later bars follow, so each part is numbered once.
    FirstToNumber Run();
    void Finish(const CScore& score);

    int pauses = 0;
    bool numbersAreOld = false;     ///< of the bars; CatchUp leaves them to the end of the pause
    std::vector<CMeasure*> waiting; ///< null for those that were deleted since
    StretchedById stretched;
};

} // namespace vx
