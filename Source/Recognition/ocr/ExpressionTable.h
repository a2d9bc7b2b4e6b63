#pragma once

namespace vx {

class CString;

/// A word or a phrase that the score has an element for.
struct ExpressionRow
{
    enum Kind
    {
        Dynamic,
        Crescendo,
        TempoChange,
        Tempo,
        Jump,
        Trill,
        OctaveLine,
    };

    const char* text;
    Kind kind;
    int value; ///< the kind that the element has of itself
    bool exactCase = false;
    const char* shown = ""; ///< empty: the word that its element shows anyway
};

/// Overlooks the marks of unread glyphs, and then also punctuation; at last, a text may also be a misread one. Null for
/// any other text.
const ExpressionRow* LookupExpression(const CString& text, bool mayBeMisread = true);

} // namespace vx
