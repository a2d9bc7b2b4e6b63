/*
 * Makes moments from Qt times or the clock and splits them into local calendar fields, with 0
 * where no fields can be had.
 */
#include "Framework/Core/TimeValue.h"

#include "Framework/WinApi/Time.h"

#include <QDateTime>

namespace vx {

TimeValue TimeValue::FromQDateTime(const QDateTime& time)
{
    // The year is tested in local time, so a moment near New Year depends on the zone.
    return {time.isValid() && time.toLocalTime().date().year() >= 1900 ? time.toSecsSinceEpoch() : 0};
}

TimeValue TimeValue::Now() { return {_time64(nullptr)}; }

int TimeValue::Day() const
{
    const std::tm* fields = _localtime64(&seconds);
    return fields != nullptr ? fields->tm_mday : 0;
}

int TimeValue::Month() const
{
    const std::tm* fields = _localtime64(&seconds);
    return fields != nullptr ? fields->tm_mon + 1 : 0;
}

int TimeValue::Year() const
{
    const std::tm* fields = _localtime64(&seconds);
    return fields != nullptr ? fields->tm_year + 1900 : 0;
}

} // namespace vx
