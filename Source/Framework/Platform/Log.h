#pragma once

#include <sstream>
#include <string>

namespace vx {

enum class LogSeverity
{
    Info,
    Warning,
    Error
};

/// Sends log lines also to this file (appended); an empty name closes it. False when it cannot be opened.
bool SetLogFile(const std::string& path);

/// One log line: collects what is streamed into it and writes it when it goes. May be used on any thread.
class LogLine
{
public:
    LogLine(LogSeverity severity, const char* file, int line);
    ~LogLine();
    LogLine(const LogLine&) = delete;
    LogLine& operator=(const LogLine&) = delete;

    template <class T>
    LogLine& operator<<(const T& value)
    {
        text << value;
        return *this;
    }

private:
    LogSeverity severity;
    std::ostringstream text;
};

} // namespace vx

#define VX_LOG(severity) ::vx::LogLine(::vx::LogSeverity::severity, __FILE__, __LINE__)
