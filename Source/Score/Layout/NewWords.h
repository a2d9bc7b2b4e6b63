#pragma once

#include "Score/Layout/SymbolSides.h"

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CPart;
class CTextChunk;

/// The words of music that is being laid out. They begin at their notes, but those that lead back or end the piece,
/// such as "M. D. C.", end with their bar.
class NewWords
{
public:
    explicit NewWords(const SymbolSides& sides) : sides(sides) {}

    /// Call it whenever the notes have their places, and before anything gets its height.
    void EndWithBars(CEditTransaction& transaction, const CPart& part);
    /// Call it before the notes are spaced anew: words follow them from where they belong.
    void PutBack(CEditTransaction& transaction);

private:
    struct Place
    {
        CTextChunk* words;
        CMeasure* measure;
        int32_t position;
    };

    const SymbolSides& sides;
    std::vector<Place> moved; ///< where they belong
};

} // namespace vx
