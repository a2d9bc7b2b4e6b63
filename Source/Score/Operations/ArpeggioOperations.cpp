#include "Score/Operations/ArpeggioOperations.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"

namespace vx {

bool COpArpeggioConnect::Execute()
{
    auto* upper = upperPath.Find<CArpeggioChunk>(*score);
    auto* lower = lowerPath.Find<CArpeggioChunk>(*score);
    if (upper == nullptr || lower == nullptr)
        return false;
    const bool possible =
        connect ? upper->GetLower() == nullptr && lower->GetUpper() == nullptr : upper->GetLower() == lower;
    if (!possible)
        return false;
    upper->LinkTo(connect ? lower : nullptr);
    upperPath.TellChanged(*score);
    lowerPath.TellChanged(*score);
    return true;
}

std::unique_ptr<CAtomOperation> COpArpeggioConnect::CreateInverse() const
{
    return std::make_unique<COpArpeggioConnect>(upperPath, lowerPath, !connect);
}

} // namespace vx
