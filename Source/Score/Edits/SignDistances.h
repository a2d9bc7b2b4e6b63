#pragma once

#include <cstdint>
#include <map>

namespace vx {

class CEditTransaction;
class CStaff;

/// Heights count in staff spaces. When an edit gives a staff wider or narrower ones, or more lines, what stands beside
/// it would come to the staves around, or onto its lines. This leaves it as far from them on the paper as it was:
///
///     const SignDistances signs(staff);
///     ...                                // the edit
///     signs.Keep(transaction, staff);    // It paginates the part.
class SignDistances
{
public:
    explicit SignDistances(const CStaff& staff);
    void Keep(CEditTransaction& transaction, const CStaff& staff) const;

private:
    struct Distance
    {
        int32_t fromLines; ///< in layout units, from the outer line to the sign; below 0 for a sign on the staff
        bool isBelow;
    };
    std::map<int32_t, Distance> distances; ///< by the ids of the signs
};

} // namespace vx
