#pragma once

#include "Resources/ResourceTables.h"

#include <cstdint>

namespace vx {

/// The event list's columns, from left to right. An event has the first GetParamCount() of them: a new one stands
/// before Data1, even if only notes have it.
namespace param {
enum Column : int
{
    Status,
    Channel, ///< the voice, on a track of a score
    Time,
    Duration,
    Pitch,
    Data1, ///< this and the next four mean something else for each kind of event
    Data2,
    Data3,
    Data4,
    Data5,
    Count
};
} // namespace param

/// What an event says about one of its values; CMidiParam shows and edits the value by it.
struct MidiParamInfo
{
    enum Form
    {
        None,        ///< the event has no such value
        BoundNumber, ///< from min to max
        Velocity,
        Channel,
        Time,
        Duration,
        Pitch,
        Instrument,
        Key,
        Tonality,
        Numerator,
        Denominator,
        Bytes,
        Text
    };

    Form form = None;
    TextId undoText = 0;
    TextId title = 0; ///< 0 for the usual title of the column
    int32_t min = 0;
    int32_t max = 0;
};

} // namespace vx
