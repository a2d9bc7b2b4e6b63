#pragma once

#include <cstdint>
#include <ctime>

class QDateTime;

namespace vx {

/// A date and time split into its fields, as they stand on a calendar and a clock.
struct CalendarTime
{
    uint16_t year;
    uint16_t month;     // 1 to 12
    uint16_t dayOfWeek; // 0 is Sunday
    uint16_t day;
    uint16_t hour;
    uint16_t minute;
    uint16_t second;
    uint16_t millisecond;
};

// Seconds since 1970, universal time. Texts and broken-down times last until the thread's next call of the
// same function; a null time gives null.
char* _ctime64(const int64_t* time);
std::tm* _gmtime64(const int64_t* time);
std::tm* _localtime64(const int64_t* time);
int64_t _mktime64(std::tm* time); // reads local time and normalises the fields
int64_t _time64(int64_t* time);   // now; also stored where a place is given

// Times of files. False when either pointer is null.
bool FileTimeToLocal(const QDateTime* fileTime, QDateTime* localTime);
bool FileTimeToCalendarTime(const QDateTime* fileTime, CalendarTime* fields);

// A clock that never jumps, in milliseconds. The first counts from its own first call, the second from a fixed
// point of its own. Any thread may ask.
int64_t GetElapsedMilliseconds();
int64_t GetMillisecondTime();

void SleepMilliseconds(uint32_t milliseconds);

} // namespace vx
