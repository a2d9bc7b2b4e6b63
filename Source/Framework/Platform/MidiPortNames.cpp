#include "Framework/Platform/MidiPortNames.h"

#include <regex>

namespace vx {

std::string ShortenPortName(const std::string& name)
{
    static const std::regex changing(R"( [0-9]+:[0-9]+$| \([0-9]+(:[0-9]+)?\))");
    static const std::regex repeated(R"(^(.+):(?=\1))"); // the device, which most ports are named after
    return std::regex_replace(std::regex_replace(name, changing, ""), repeated, "");
}

} // namespace vx
