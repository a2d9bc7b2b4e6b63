#include "Resources/ResourceTables.h"

namespace vx {

// No picture is built in yet. The picture tables will bring this function: then this file goes.
const char* FindResourcePath(ResourcePathTable, uint32_t) { return nullptr; }

} // namespace vx
