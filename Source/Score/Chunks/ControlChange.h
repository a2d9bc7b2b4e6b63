#pragma once

#include "Score/Files/RecordTags.h"

#include <cstdint>
#include <initializer_list>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CSystem;

/// An element of a measure that moves MIDI controllers: a controller event, a pedal mark or the step of a pedal line.
class IControlChange
{
public:
    static constexpr int DamperController = 64;

    struct Event
    {
        int voice; ///< Of the staff that plays it, 0 to 3; -1 for none.
        int32_t controller;
        int32_t value;
        int32_t time; ///< In duration units from the start of the bar.
    };
    virtual std::vector<Event> GetControlEvents() const = 0; ///< In the order in which they are sent.

    /// Pedals keep their values, and ignore it.
    virtual void SetValueWithUndo(CEditTransaction&, int32_t /*value*/) {}
    /// Takes it, on its staff, to a time from the start of a bar.
    virtual void MoveToTime(CEditTransaction& transaction, CSystem& bar, int32_t time);

protected:
    static constexpr int32_t DamperUp = 0;
    static constexpr int32_t DamperDown = 127;

    virtual ~IControlChange() = default;
    /// Returns these values of the damper for each voice in turn.
    static std::vector<Event> MoveDamper(int32_t time, std::initializer_list<int32_t> values);
};

constexpr bool IsPedalTag(RecordTag tag) { return tag == tags::Pedal || tag == tags::PedalStep; }

/// Returns all that moves the controllers of a measure's staff: its own elements, and the pedals of the other staves
/// under the same brace, because those share one pedal.
std::vector<IControlChange*> CollectControlChanges(const CMeasure& measure);

/// Tells the MIDI model that a pedal of the measure has changed, for all staves that share it.
void TellStavesOfPedal(const CMeasure& measure);

} // namespace vx
