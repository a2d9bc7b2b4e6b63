#pragma once

#include "Resources/ResourceTables.h"

namespace vx {

/// The texts that documents and their templates share.
namespace texts {
constexpr TextId Untitled = 61443;
constexpr TextId CannotOpen = 61697;
} // namespace texts

} // namespace vx
