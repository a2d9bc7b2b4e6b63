#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CSystem;

/// Before bars are deleted, in their order: the tempo that begins in them, with its words and its number, holds for the
/// music that follows. The next bar takes it over, unless that has its own or begins another movement.
void HandOverTempo(CEditTransaction& transaction, const std::vector<CSystem*>& going);

} // namespace vx
