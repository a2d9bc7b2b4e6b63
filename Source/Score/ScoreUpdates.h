#pragma once

#include <cstddef>
#include <vector>

namespace vx {

class CMeasure;
class CScore;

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
        ScoreUpdates* updates;
    };
    bool IsPaused() const { return pauses > 0; }

    // Only measures call these, and only during a pause. Add returns what Forget wants to have back.
    size_t Add(CMeasure& measure);
    void Forget(size_t place) { waiting[place] = nullptr; }

private:
    void Run();

    int pauses = 0;
    std::vector<CMeasure*> waiting; ///< null for those that were deleted since
};

} // namespace vx
