#pragma once

#include <cstdint>
#include <map>
#include <set>

namespace vx {

class CPart;
class SignsAtHeads;

/// The layout places no texts, and no lines of a ritardando or an octave: those that an edit brings notes to move on.
/// Dynamics it keeps clear of the notes of their own staff. Here they also give way to those of the next one, and so
/// does all else between two staves.
class LooseSigns
{
public:
    /// Both need a part that is paginated.
    LooseSigns(const CPart& part, const SignsAtHeads& atHeads);
    void GiveWay(const CPart& part) const;

private:
    struct Before
    {
        std::set<int32_t> marksBetween; ///< the ids of those between the sign and its staff
        int32_t reach;                  ///< of the notes and these marks, towards it
        int32_t gapToNextStaff;         ///< to the notes of that
    };

    std::map<int32_t, Before> signs; ///< by their ids
};

} // namespace vx
