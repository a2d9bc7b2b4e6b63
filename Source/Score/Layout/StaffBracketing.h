#pragma once

#include <array>
#include <cstdint>

namespace vx {

/// One way of joining neighbouring staves, as three bits of CStaff::GetBracketing.
struct BracketGroup
{
    int32_t member;
    int32_t starts = member << 1; ///< on the top staff of the group
    int32_t ends = member << 2;   ///< on its bottom staff
    int32_t all = member | starts | ends;
};

namespace bracketing {

constexpr BracketGroup Barlines = {0x1};
constexpr BracketGroup Bracket = {0x10};
constexpr BracketGroup Brace = {0x100};
constexpr std::array<BracketGroup, 3> Groups = {Barlines, Bracket, Brace};

} // namespace bracketing

} // namespace vx
