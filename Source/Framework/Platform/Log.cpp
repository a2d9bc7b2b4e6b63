/*
 * Builds each log line in an object of its own and writes it out whole when that object is
 * destroyed. The constructor puts time, severity and source position in front, and the destructor
 * writes to stderr and to the file that SetLogFile has opened, if there is one. The threads share
 * one target, whose mutex is held for the writing and for a change of file, so lines do not mix.
 */
#include "Framework/Platform/Log.h"

#include <cstdio>
#include <cstring>
#include <ctime>
#include <mutex>

namespace vx {

namespace {

struct LogTarget
{
    std::mutex mutex;
    FILE* file = nullptr;
};

// Never destroyed: objects that die at exit still log.
LogTarget& Target()
{
    static auto* target = new LogTarget;
    return *target;
}

const char* SeverityName(LogSeverity severity)
{
    switch (severity) {
    case LogSeverity::Warning:
        return "WARNING";
    case LogSeverity::Error:
        return "ERROR";
    default:
        return "INFO";
    }
}

} // namespace

bool SetLogFile(const std::string& path)
{
    LogTarget& target = Target();
    const std::lock_guard lock(target.mutex);
    if (target.file != nullptr)
        std::fclose(target.file);
    // The old file is closed by now: if this one cannot be opened, lines go to stderr only.
    target.file = path.empty() ? nullptr : std::fopen(path.c_str(), "ae");
    return path.empty() || target.file != nullptr;
}

LogLine::LogLine(LogSeverity severity, const char* file, int line) : severity(severity)
{
    const char* slash = std::strrchr(file, '/');
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char time[32];
    std::strftime(time, sizeof time, "%Y-%m-%d %H:%M:%S", &local);
    text << '[' << time << ' ' << SeverityName(severity) << ' ' << (slash != nullptr ? slash + 1 : file) << ':' << line
         << "] ";
}

LogLine::~LogLine()
{
    text << '\n';
    const std::string line = text.str();
    LogTarget& target = Target();
    const std::lock_guard lock(target.mutex);
    std::fputs(line.c_str(), stderr);
    if (target.file != nullptr) {
        std::fputs(line.c_str(), target.file);
        // Flushed line by line, so that a crash does not lose what was logged before it.
        std::fflush(target.file);
    }
}

} // namespace vx
