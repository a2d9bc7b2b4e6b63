#include "Recognition/neural/RankMemory.h"

#include "Framework/Platform/Log.h"
#include "Recognition/neural/ImageOperations.h"

namespace vx::trevakin {

constexpr int kMostQuestions = 20000;
constexpr int kSmall = 8; // pixels

std::vector<RankedSymbol> RankMemory::Rank(const XYWHRect& rect)
{
    const bool small = rect.width <= kSmall && rect.height <= kSmall;
    Ranking& ranking = small ? byPicture[{rect.width, CropImage(page, rect).pixels}]
                             : byPlace[{rect.x, rect.y, rect.width, rect.height}];
    if (ranking.empty())
        Ask(rect, ranking);
    return ranking;
}

void RankMemory::Ask(const XYWHRect& rect, Ranking& ranking)
{
    ComplexSymbolData request{rect, Ranking(length)};
    if (++questions <= kMostQuestions)
        net.Rank(page, request);
    else if (questions == kMostQuestions + 1)
        VX_LOG(Warning) << "a text area holds too much dirt to be read to its end";
    ranking = std::move(request.ranking);
}

} // namespace vx::trevakin
