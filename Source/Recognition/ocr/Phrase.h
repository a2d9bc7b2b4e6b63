#pragma once

#include "Recognition/ocr/OcrResults.h"
#include "Recognition/ocr/OcrTexts.h"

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
        italicLetters += word.iItalic;
    }
    bool IsItalic() const { return 2 * italicLetters > CountLetters(text); }

    CString text;
    CString marked; ///< with marks behind the letters that are sure
    CRect box;
    int italicLetters = 0;
    int lastGap = 0; ///< between its last two words
};

} // namespace vx
