/*
 * Reports missing features, on standard error or to the user in a message box; the environment
 * variable silences only the former.
 */
#include "Framework/WinApi/NotImplemented.h"

#include "Framework/WinApi/MessageBox.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace vx {

void WarnNotImplemented(const char* text, const char* source, int line)
{
    const char* setting = std::getenv("VX_NOT_IMPLEMENTED");
    // getenv gives null for an unset variable, and a string_view must not be built from null.
    const std::string_view wish = setting == nullptr ? "" : setting;
    if (wish == "ignore" || wish == "ignore_assert")
        return;
    if (text != nullptr)
        std::fprintf(stderr, "NOT_IMPLEMENTED_WARN: %s at %s:%d\n", text, source, line);
    else
        std::fprintf(stderr, "NOT_IMPLEMENTED_WARN: %s:%d\n", source, line);
}

void ShowNotImplementedWarning() { ShowMessageBox(nullptr, "Not implemented yet. ", "", box::Warning); }

} // namespace vx
