/*
 * Keeps the ids of linked objects in a list of rows that is searched from the front, with the
 * owner's id in a field of its own.
 */
#include "Score/ScoreObject.h"

#include <algorithm>
#include <utility>

namespace vx {

void CScoreObject::SetLink(size_t row, int32_t linkedId)
{
    // An id of 0 clears the owner, but adds nothing to another row, whose earlier ids stay.
    if (row == OwnerLink)
        ownerId = linkedId;
    else if (linkedId != 0)
        SetLinks(row, {linkedId});
}

void CScoreObject::SetLinks(size_t row, std::vector<int32_t> ids)
{
    links.emplace_front(row, std::move(ids)); // in front of what the row had
}

int32_t CScoreObject::GetLink(size_t row) const
{
    if (row == OwnerLink)
        return ownerId;
    const std::vector<int32_t>& ids = GetLinks(row);
    return ids.empty() ? 0 : ids.front();
}

const std::vector<int32_t>& CScoreObject::GetLinks(size_t row) const
{
    // Static, so that the reference returned for a missing row stays valid.
    static const std::vector<int32_t> none;
    const auto found = std::find_if(links.begin(), links.end(), [&](const auto& link) { return link.first == row; });
    return found == links.end() ? none : found->second;
}

} // namespace vx
