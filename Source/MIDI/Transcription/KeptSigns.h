#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMeasureChunk;

/// Dynamics, the ends of hairpins and all other signs of a measure have a place among its notes, not a time. This keeps
/// them at the times at which they are played, while the notes around them come and go.
class KeptSigns
{
public:
    explicit KeptSigns(CMeasure& measure);

    /// Call it when the new notes have their positions.
    void PutBack(CEditTransaction& transaction) const;

private:
    struct Place
    {
        double time;         ///< In duration units.
        int32_t nearestNote; ///< The time of the note or rest next to it.
        bool isBehindNote;
        bool isAtHead; ///< It counts from that note, and not from the next one.
    };
    struct Sign
    {
        int32_t id;
        Place place;
        std::optional<int32_t> beat; ///< All that is known of the time over a rest.
    };

    static std::vector<const CMeasureChunk*> CollectSigns(const CMeasure& measure);
    Place FindPlace(const CMeasureChunk& sign) const;
    int32_t PositionOf(double time, const CMeasureChunk& sign) const;

    CMeasure& measure;
    std::vector<Sign> signs;
};

} // namespace vx
