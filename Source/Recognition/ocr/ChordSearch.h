#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"

#include <vector>

namespace vx {

/// Some neighbouring glyphs in the name of a chord, and one of the things that they may be.
struct ChordPart
{
    CRect box;
    size_t end; ///< the glyph behind it
    CString text;
    double price; ///< to believe it; 0 for what nobody doubts
    bool isSure = false;
};

constexpr double PriceOfDoubt = 0.1;    ///< of what only one reader has seen
constexpr double PriceOfNoPart = 0.5;   ///< nothing that costs as much is believed
constexpr const char* UnreadPart = "*"; ///< then DoubtfulWords.cpp asks another reader of the page

/// The cheapest parts that make the name of a chord; for each glyph it is given what may begin there, the cheapest
/// first. What another chord has in their place stays unread when that costs no more. Parts that make no name are the
/// cheapest ones, but a sign behind the root that may be a sharp as well as a flat stays unread. If it is one of two
/// chords, their names are added to the rivals. A last 3 that is in no name is left out: a triplet's number may stand
/// close behind one.
std::vector<ChordPart> FindPartsOfName(const std::vector<std::vector<ChordPart>>& partsAt,
                                       std::vector<CString>* rivals = nullptr);

} // namespace vx
