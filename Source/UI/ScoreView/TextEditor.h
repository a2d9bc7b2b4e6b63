#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/TextDataDrawer.h"

#include <QTimer>

#include <functional>
#include <utility>

namespace vx {

/// Lets the user type a text where it stands on the page: with a caret, a selection, the mouse and the clipboard.
///
/// It changes only its own copy. The view hands it keys and clicks, draws it last in each painting, and in the end
/// takes the text into the score. Points are the device pixels that the view draws in.
class CTextEditor
{
public:
    using Place = CTextDataDrawer::Place;

    /// The anchor is the top left corner of the text, or the middle of the top edge of a lyric. The styles must outlive
    /// the editor. It calls the function with each area that has to be painted anew.
    CTextEditor(const TextData& text, CPoint anchor, const CETextStyleMgr& styles, double scale,
                std::function<void(const CRect&)> repaint);
    ~CTextEditor(); ///< Has its area repainted.
    CTextEditor(const CTextEditor&) = delete;
    CTextEditor& operator=(const CTextEditor&) = delete;

    const TextData& GetText() const { return text; }
    bool IsModified() const { return modified; }
    void SetStyle(int styleIndex);                  ///< Also after the styles themselves have changed.
    void MoveTo(CPoint newAnchor, double newScale); ///< After the view was zoomed or laid out anew.
    const CRect& GetBox() const { return box; }

    Place GetCaret() const { return caret; }
    void SetCaret(Place place) { MoveCaret(Clamped(place), false); }
    bool IsCaretAtStart() const;
    bool IsCaretAtEnd() const;
    bool HasSelection() const;
    CString GetSelectedText() const; ///< With a line feed between its lines.

    // The keyboard
    void OnKey(uint32_t virtualKey, bool shift); ///< Keys that neither move nor edit change nothing.
    bool InsertChar(char32_t character);         ///< Returns false for control characters.
    void SelectAll();
    void Cut();
    void Copy() const;
    void Paste();

    // The mouse
    /// Returns false, and does nothing, outside the box. Without a new selection the present one is extended.
    bool MouseDown(CPoint point, bool startSelection);
    void MouseMove(CPoint point, bool buttonHeld);

    void Draw(CDC& dc, bool withCaret) const;

private:
    int LengthOf(int line) const { return int(text.GetLine(line).size()); }
    int LastLine() const { return int(text.lines.size()) - 1; }
    Place Clamped(Place place) const;
    Place Before(Place place) const;
    Place After(Place place) const;
    Place PlaceAt(CPoint point) const;
    std::pair<Place, Place> GetSelection() const; ///< The earlier end first.

    void MoveCaret(Place place, bool extendSelection);
    void Type(const std::u32string& characters); ///< In the place of the selection.
    void DeleteSelectionOr(Place otherEnd);
    void Refresh();

    TextData text;
    CPoint anchor;
    const CETextStyleMgr& styles;
    double scale;
    std::function<void(const CRect&)> repaint;

    CRect box;
    CRect painted;
    Place caret;
    Place selectionStart; ///< The selection reaches from here to the caret.
    bool modified = false;
    bool caretShows = true;
    QTimer blinkTimer;
};

} // namespace vx
