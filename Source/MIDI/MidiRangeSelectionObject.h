#pragma once

#include "MIDI/MidiObject.h"

#include <functional>

namespace vx {

/// A container of events in which the user can select a range of time: the model, a part, a track or a measure.
///
/// The operations reach all events below the container. With withContainers they also change the flags of this
/// container and of those below it.
class CMidiRangeSelectionObject : public CMidiObject
{
public:
    static constexpr int32_t OpenBound = -1;
    static constexpr uint32_t AllChannels = 0xFFFFFFFF;

    using CMidiObject::CMidiObject;

    // A measure counts its range from its own start, the others from the start of the music.
    int32_t GetRangeStart() const { return rangeStart; }
    int32_t GetRangeEnd() const { return rangeEnd; }

    /// Selects the containers and events from start to end, both included; a negative bound is open. A channel event is
    /// only selected when the mask has the bit of its channel or voice. A start behind the end of the container selects
    /// all of it.
    virtual void SelectRange(int32_t start, int32_t end, uint32_t channelMask) = 0;

    void MarkAll(bool withContainers);
    void UnmarkAll(bool withContainers);
    void SelectAll(bool withContainers);
    void DeselectAll(bool withContainers);
    void SetSavedSelectionAll(bool on, bool withContainers);
    void SaveSelectionAll(bool withContainers);

    bool HasSelection(); ///< it is selected, or anything in it is

protected:
    using ContainerVisitor = std::function<void(CMidiRangeSelectionObject&)>;
    using ObjectVisitor = std::function<void(CMidiObject&)>;

    virtual void VisitContainers(const ContainerVisitor&) {} ///< those directly below it
    virtual void VisitEvents(const ObjectVisitor&) {}        ///< those directly in it

    /// Selects the container itself and keeps the range, or an open one when the start is not before the limit.
    void StoreRange(int32_t start, int32_t end, int32_t limit);

private:
    void VisitAll(bool withContainers, const ObjectVisitor& visit);
    void ClearRanges();

    int32_t rangeStart = OpenBound;
    int32_t rangeEnd = OpenBound;
};

} // namespace vx
