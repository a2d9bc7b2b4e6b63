#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

namespace vx {

class CPart;
class StaffSign;

/// The layout keeps the signs of a staff clear of its notes. Here those between two staves also give way to the notes
/// of the second one that an edit brings nearer.
class LooseSigns
{
public:
    explicit LooseSigns(const CPart& part); ///< The part must be paginated, also for the next one.
    /// New signs also keep clear of those that the user has moved.
    void GiveWay(const CPart& part, bool placesNewSigns) const;
    bool Have(int32_t id) const { return signs.count(id) != 0; }

private:
    struct Before
    {
        std::set<int32_t> marksBetween; ///< the ids of those between the sign and its staff
        int32_t reach;                  ///< of the notes and these marks, towards it
        int32_t gapToNextStaff;         ///< to the notes of that
        int32_t height;
        int32_t symbolUnder = 0; ///< the id of the chord symbol above which this one stands
        int32_t heightOverSymbol = 0;
    };

    static void GiveWay(StaffSign& sign, const Before& before);
    void KeepNamesLevel(const CPart& part, std::vector<StaffSign>& ofStaff) const;

    std::map<int32_t, Before> signs; ///< by their ids
};

} // namespace vx
