#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMeasureChunk;

/// Chord names and other signs may stand over a bar that waits for its notes. They keep their beats while these are
/// written one after the other, though each makes room for the next.
class SignsBeforeNotes
{
public:
    explicit SignsBeforeNotes(CMeasure& measure);

    /// Call it when the bar has been spaced.
    void PutBack(CEditTransaction& transaction) const;

private:
    struct Sign
    {
        int32_t id;
        int32_t time;
    };

    int32_t FindTimeBehindNotes(const CMeasureChunk& sign) const;
    int32_t PositionOf(int32_t time) const;

    CMeasure& measure;
    std::vector<Sign> signs;
};

} // namespace vx
