/*
 * Keeps the rankings of rectangles and asks the network only about new ones, up to a fixed number.
 */
#include "Recognition/neural/RankMemory.h"

#include "Framework/Platform/Log.h"
#include "Recognition/neural/ImageOperations.h"

namespace vx::trevakin {

constexpr int MostQuestions = 20000;
constexpr int Small = 8; // pixels

std::vector<RankedSymbol> RankMemory::Rank(const XYWHRect& rect)
{
    // From then on known rectangles get a blank ranking too.
    if (questions >= MostQuestions)
        return Ranking(length);
    const bool small = rect.width <= Small && rect.height <= Small;
    // Small pieces that look alike share one answer wherever they lie. The width tells apart
    // shapes with equal bytes.
    Ranking& ranking = small ? byPicture[{rect.width, CropImage(page, rect).pixels}]
                             : byPlace[{rect.x, rect.y, rect.width, rect.height}];
    if (ranking.empty()) {
        ComplexSymbolData request{rect, Ranking(length)};
        net.Rank(page, request);
        ranking = std::move(request.ranking);
        if (++questions == MostQuestions)
            VX_LOG(Warning) << "a text area holds too much dirt to be read to its end";
    }
    return ranking;
}

} // namespace vx::trevakin
