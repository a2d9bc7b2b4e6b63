#pragma once

#include <QStringList>

namespace vx {

/// The names of the synthesiser's own 128 sounds, by program. They stay in the language of the first call.
const QStringList& MelodicProgramNames();

} // namespace vx
