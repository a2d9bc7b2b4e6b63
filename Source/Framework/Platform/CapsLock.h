#pragma once

namespace vx {

/// False where the system does not tell, as without an X server.
bool IsCapsLockOn();

} // namespace vx
