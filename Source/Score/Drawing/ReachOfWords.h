#pragma once

#include <cstdint>
#include <utility>

namespace vx {

class HitItem;

/// Returns from which x to which on its staff line the words of a sign stand, such as "dim. molto"; the same twice for
/// a sign without any, and for short marks. Only that of texts is exact.
std::pair<int32_t, int32_t> FindReachOfWords(const HitItem& item);

} // namespace vx
