#pragma once

namespace vx {

/// The name that windows and other programs show. The settings and the data folder also go by it.
constexpr const char* ProductTitle = "Vexmora 64 Folio Edition";

} // namespace vx
