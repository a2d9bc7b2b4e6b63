#pragma once

#include "Recognition/ocr/OcrResults.h"
#include "Recognition/ocr/OcrTexts.h"

#include <cmath>

namespace vx {

/// Neighbouring words of a line.
struct Phrase
{
    void Add(const SymbolResult& word)
    {
        const char* const separator = text.IsEmpty() ? "" : " ";
        text += separator + word.Recognized;
        marked += separator + word.WithSureMarks();
        box.UnionWith(word.rect);
        if (const double height = HeightInCapitals(std::string_view(word.Recognized)); height > 0) {
            heightOfWords += word.rect.Height();
            heightInCapitals += height;
        }
        italicLetters += word.iItalic;
    }
    bool IsItalic() const { return 2 * italicLetters > CountLetters(text); }
    /// Returns the size of its type, in pixels, or the given one when it has no letters that tell.
    int FontHeightOr(int height) const
    {
        return heightInCapitals > 0 ? int(std::lround(2 * heightOfWords / heightInCapitals)) : height;
    }

    CString text;
    CString marked; ///< with marks behind the letters that are sure
    CRect box;
    int italicLetters = 0;
    int heightOfWords = 0;       ///< the sum of those whose letters tell the size of their type
    double heightInCapitals = 0; ///< the same sum, by the height of capitals
    int lastGap = 0;             ///< between its last two words
};

} // namespace vx
