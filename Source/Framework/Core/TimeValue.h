#pragma once

#include <cstdint>

class QDateTime;

namespace vx {

/// A moment, in seconds since 1970, universal time.
struct TimeValue
{
    int64_t seconds = 0;

    /// 0 for an invalid time and for years before 1900.
    static TimeValue FromQDateTime(const QDateTime& time);
    static TimeValue Now();

    TimeValue Minus(int64_t span) const { return {seconds - span}; }
    bool IsBefore(TimeValue other) const { return seconds < other.seconds; }
    bool IsNotAfter(TimeValue other) const { return seconds <= other.seconds; }

    // On the user's calendar: 0 when the moment is beyond it
    int Day() const;
    int Month() const; ///< 1 to 12
    int Year() const;
};

} // namespace vx
