#pragma once

#include "Recognition/neural/LearnedNet.h"

#include <map>
#include <tuple>

namespace vx::trevakin {

/// Asks a network about rectangles of a page, and remembers the answers: joining the pieces of a text asks the same
/// again and again, and specks of dust look alike.
///
/// A dirty page may hold a million specks. After more questions than a page full of print needs there are no answers.
class RankMemory
{
public:
    /// The rankings get this length.
    RankMemory(const LearnedNet& net, const Image& page, int length) : net(net), page(page), length(length) {}

    std::vector<RankedSymbol> Rank(const XYWHRect& rect);

private:
    using Ranking = std::vector<RankedSymbol>;

    const LearnedNet& net;
    const Image& page;
    const int length;
    int questions = 0;
    std::map<std::tuple<int, int, int, int>, Ranking> byPlace;
    std::map<std::pair<int, std::vector<std::uint8_t>>, Ranking> byPicture; // small ones: their width and their pixels
};

} // namespace vx::trevakin
