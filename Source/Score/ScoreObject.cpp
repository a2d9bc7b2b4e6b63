#include "Score/ScoreObject.h"

#include <utility>

namespace vx {

void CScoreObject::SetLink(size_t row, int32_t linkedId)
{
    if (row == OwnerLink)
        ownerId = linkedId;
    else if (linkedId != 0)
        SetLinks(row, {linkedId});
}

void CScoreObject::SetLinks(size_t row, std::vector<int32_t> ids)
{
    if (links.size() <= row)
        links.resize(row + 1);
    links[row] = std::move(ids);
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
    static const std::vector<int32_t> none;
    return row < links.size() ? links[row] : none;
}

} // namespace vx
