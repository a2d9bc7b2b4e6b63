/*
 * Cuts a text at a delimiter and joins pieces again; a delimiter at the very end yields no empty
 * piece, so "a,b," comes back from the round trip as "a,b".
 */
#include "Framework/Core/SplitString.h"

#include <sstream>

namespace vx {

std::vector<std::string> SplitString(const std::string& text, char delimiter)
{
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    for (std::string piece; std::getline(stream, piece, delimiter);)
        pieces.push_back(piece);
    return pieces;
}

std::string JoinWithSeparator(const std::vector<std::string>& pieces, char separator)
{
    std::string text;
    for (size_t index = 0; index < pieces.size(); ++index)
        text += index == 0 ? pieces[index] : separator + pieces[index];
    return text;
}

} // namespace vx
