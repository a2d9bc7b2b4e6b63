/*
 * Converts wall-clock and file times and offers a steady clock in milliseconds. The C conversions
 * write into buffers that each thread has for itself, so threads do not overwrite each other's
 * results. Both millisecond functions read SteadyMilliseconds, which a change of the system time
 * does not move.
 */
#include "Framework/WinApi/Time.h"

#include <QDateTime>

#include <chrono>
#include <thread>

namespace vx {

char* _ctime64(const int64_t* time)
{
    thread_local char text[64];
    if (time == nullptr)
        return nullptr;
    const std::time_t seconds = *time;
    // The text ends in a line break, as ctime_r writes it.
    return ctime_r(&seconds, text);
}

std::tm* _gmtime64(const int64_t* time)
{
    // Separate from the buffer in _localtime64, so a thread can hold both results at once.
    thread_local std::tm fields;
    if (time == nullptr)
        return nullptr;
    const std::time_t seconds = *time;
    return gmtime_r(&seconds, &fields);
}

std::tm* _localtime64(const int64_t* time)
{
    thread_local std::tm fields;
    if (time == nullptr)
        return nullptr;
    const std::time_t seconds = *time;
    return localtime_r(&seconds, &fields);
}

int64_t _mktime64(std::tm* time) { return std::mktime(time); }

int64_t _time64(int64_t* time)
{
    const int64_t now = std::time(nullptr);
    if (time != nullptr)
        *time = now;
    return now;
}

bool FileTimeToLocal(const QDateTime* fileTime, QDateTime* localTime)
{
    if (fileTime == nullptr || localTime == nullptr)
        return false;
    *localTime = fileTime->toLocalTime();
    return true;
}

bool FileTimeToCalendarTime(const QDateTime* fileTime, CalendarTime* fields)
{
    if (fileTime == nullptr || fields == nullptr)
        return false;
    // The fields are taken in the time zone the QDateTime has; for local fields, call
    // FileTimeToLocal first.
    const QDate date = fileTime->date();
    const QTime time = fileTime->time();
    fields->year = static_cast<uint16_t>(date.year());
    fields->month = static_cast<uint16_t>(date.month());
    // Qt numbers the days from Monday as 1 to Sunday as 7; the remainder turns 7 into 0 and leaves
    // the others.
    fields->dayOfWeek = static_cast<uint16_t>(date.dayOfWeek() % 7);
    fields->day = static_cast<uint16_t>(date.day());
    fields->hour = static_cast<uint16_t>(time.hour());
    fields->minute = static_cast<uint16_t>(time.minute());
    fields->second = static_cast<uint16_t>(time.second());
    fields->millisecond = static_cast<uint16_t>(time.msec());
    return true;
}

static int64_t SteadyMilliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

int64_t GetElapsedMilliseconds()
{
    // Set once, by the first call, even when several threads arrive together. It is read before
    // the second reading below, so the difference is never negative.
    static const int64_t origin = SteadyMilliseconds();
    return SteadyMilliseconds() - origin;
}

int64_t GetMillisecondTime() { return SteadyMilliseconds(); }

void SleepMilliseconds(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

} // namespace vx
