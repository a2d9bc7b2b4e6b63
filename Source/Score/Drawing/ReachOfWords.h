#pragma once

#include <cstdint>

namespace vx {

class HitItem;
class ScoreDrawContext;

/// Returns whether the words of a sign, such as "dim. molto", cover this x of their staff line, which must be the
/// current one. Short marks count as no words.
bool HasWordsAt(ScoreDrawContext& context, const HitItem& item, int32_t x);

} // namespace vx
