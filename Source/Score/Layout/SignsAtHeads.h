#pragma once

#include <cstdint>
#include <set>

namespace vx {

class CPart;

/// The marks and ties of a single voice stand at the heads of its notes, away from the stems. This remembers those that
/// do, and puts them there again when an edit has turned the stems. What the user has put elsewhere stays.
class SignsAtHeads
{
public:
    explicit SignsAtHeads(const CPart& part);

    bool HasTie(int32_t id) const { return ties.count(id) != 0; }
    void PutBack(const CPart& part) const; ///< This writes straight into the score.

private:
    std::set<int32_t> stems; ///< The ids of those whose marks stand there.
    std::set<int32_t> ties;
};

} // namespace vx
