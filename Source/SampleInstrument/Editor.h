#pragma once

#include <cstdint>
#include <memory>

struct _XDisplay;

namespace sample_instrument {

/// The instrument's panel, as a child of the host's window: its name, a meter and the bypass switch.
class Editor
{
public:
    static constexpr int Width = 320;
    static constexpr int Height = 120;

    explicit Editor(uintptr_t parentWindow); ///< stays empty when there is no display

    bool TakeClick(); ///< whether the user has clicked the switch since the last call
    void Show(const char* name, float level, bool bypassed);

private:
    std::unique_ptr<_XDisplay, int (*)(_XDisplay*)> display; ///< its windows go with it
    unsigned long window = 0;
    unsigned long picture = 0;
};

} // namespace sample_instrument
