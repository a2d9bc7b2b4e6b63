// What the passes ask about the text of the page.

#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

const std::vector<LineResult>& CLocMgrSet::TextLines() const
{
    static const std::vector<LineResult> none;
    return textEngine != nullptr ? textEngine->LineResults() : none;
}

CTextOcr& CLocMgrSet::ShortReader() const
{
    if (shortReader == nullptr)
        shortReader = CreateTextOcr(engine);
    shortReader->ClearResults();
    return *shortReader;
}

} // namespace vx
