#pragma once

#include <cstdint>

namespace vx {

/// The beats a minute of the tempo words from "Lento" to "Prestissimo", until the user chooses others.
constexpr int32_t TempoWordBeats[] = {60, 70, 80, 90, 120, 110, 180, 210};

} // namespace vx
