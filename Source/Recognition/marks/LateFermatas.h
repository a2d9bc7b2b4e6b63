#pragma once

namespace vx {

class CLocMgrSet;

/// Finds the fermatas that stand between two notes: where one voice goes on, they hold what still sounds or rests in
/// the others. Those above or below a note are known with it.
void FindLateFermatas(CLocMgrSet& page);

} // namespace vx
