#pragma once

#include "Resources/ResourceTables.h"

#include <cstdint>

namespace vx {

/// The event list's columns, from left to right. An event has the first GetParamCount(), so shared ones stand first.
namespace param {
constexpr int Status = 0;
constexpr int Channel = 1; ///< the voice, on a track of a score
constexpr int Time = 2;
constexpr int Duration = 3;
constexpr int Pitch = 4;
constexpr int Data1 = 5; ///< this and the next four mean something else for each kind of event
constexpr int Data2 = 6;
constexpr int Data3 = 7;
constexpr int Data4 = 8;
constexpr int Data5 = 9;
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
