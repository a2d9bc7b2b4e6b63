// The letters of "D.C." are small, slanted and soon worn, so that nobody is sure of either. But hardly anything else
// looks most like a D, a point, a C or an S of its height, and another point.

#include "Recognition/ocr/JumpInitials.h"

#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace vx {

namespace {

constexpr float LeastLikely = 0.02F; // of the best candidate for a letter
constexpr std::string_view Initials[] = {"D", ".", "CSsc", "."};

// In heights of the D
constexpr double MostUneven = 0.2;
constexpr double HighestPoint = 0.35;
constexpr double WidestGap = 1;

/// What the networks take the symbol for, if anything.
char BestCharacter(const trevakin::ComplexSymbolData& symbol)
{
    const bool isLikely = !symbol.ranking.empty() && symbol.ranking.front().probability >= LeastLikely;
    const CString text = isLikely ? NeuralClassText(symbol.ranking.front().code) : CString();
    return text.IsEmpty() ? '\0' : text[0];
}

/// The symbols that make the initials with the first one; fewer when it doesn't begin any.
NeuralSymbols FindInitials(const NeuralSymbols& seen, size_t first)
{
    const CRect capital = RectFromXYWH(*seen[first]);
    const int height = capital.Height();
    NeuralSymbols found;
    for (size_t i = first; i < seen.size() && found.size() < std::size(Initials); ++i) {
        const CRect box = RectFromXYWH(*seen[i]), last = found.empty() ? capital : RectFromXYWH(*found.back());
        if (box.left - last.right > WidestGap * height)
            break;
        const std::string_view expected = Initials[found.size()];
        const bool isOfItsHeight = expected == "." ? box.Height() <= HighestPoint * height
                                                   : std::abs(box.Height() - height) <= MostUneven * height;
        if (isOfItsHeight && std::abs(box.bottom - capital.bottom) <= MostUneven * height &&
            (found.empty() || box.left > last.Center().x) && expected.find(BestCharacter(*seen[i])) != expected.npos)
            found.push_back(seen[i]);
    }
    return found;
}

/// In the place of whatever we have read there.
void PutCharacter(SymbolList& symbols, const CRect& box, char character)
{
    const auto isThere = [&](const SymbolResult& symbol) { return box.Contains(symbol.rect.Center()); };
    const auto old = std::find_if(symbols.begin(), symbols.end(), isThere);
    SymbolResult read = old != symbols.end() ? *old : SymbolResult();
    read.rect = box, read.Recognized = CString(character, 1), read.Group = SymbolGroup::Recognized, read.isSure = true;
    read.Alternative.Clear(), read.Guess.Clear();
    symbols.erase(std::remove_if(symbols.begin(), symbols.end(), isThere), symbols.end());
    symbols.insert(std::find_if(symbols.begin(), symbols.end(),
                                [&](const SymbolResult& other) { return other.rect.left > box.left; }),
                   read);
}

} // namespace

void ReadJumpInitials(SymbolList& symbols, const NeuralSymbols& seen)
{
    for (size_t i = 0; i < seen.size(); ++i)
        if (const NeuralSymbols found = FindInitials(seen, i); found.size() == std::size(Initials))
            for (const auto& symbol : found)
                PutCharacter(symbols, RectFromXYWH(*symbol), char(std::toupper(BestCharacter(*symbol))));
}

} // namespace vx
