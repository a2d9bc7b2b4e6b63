#pragma once

#include <cstdint>
#include <memory>

namespace vx {

class CDC;
class CETextStyleMgr;
struct CRect;
class InkFont;
struct tagETextStyle;
struct TextData;

/// Measures and draws a text in the font of its style, line below line, in the device context's text colour. It is
/// made for one task: the device context and the text must outlive it.
///
/// The scale is that of ScoreDrawContext: at 100 all lengths are layout units.
class CTextDataDrawer
{
public:
    static constexpr double InLayoutUnits = 100; ///< the scale that gives lengths on paper

    /// Centred lines lie on both sides of the anchor; others begin at it.
    CTextDataDrawer(CDC& dc, const TextData& text, const CETextStyleMgr& styles, double scale, bool centred = false);
    /// Only measures.
    CTextDataDrawer(const TextData& text, const CETextStyleMgr& styles, double scale);

    static int GetLinePitch(const tagETextStyle& style, double scale); ///< also the height of its font
    int GetLinePitch() const { return pitch; }
    int GetHeight() const;
    int MeasurePrefix(int line, int characters) const;
    int GetLineWidth(int line) const;
    int GetMaxLineWidth() const;

    void Draw(int x, int top); ///< with the frame of its style

    // For the editor
    struct Place
    {
        int column = 0;
        int line = 0;
    };
    /// The place under a point that counts from the top left corner. It may lie outside the text: column -1 to its
    /// left.
    Place HitTest(int x, int y) const;
    void DrawCaret(int x, int top, Place place);
    void DrawSelection(int x, int top, Place start, Place end); ///< with the device context's pen and brush

private:
    void DrawFrame(int x, int top);
    CRect GetBand(int top, int line, int left, int right) const;

    CDC* dc = nullptr;
    const TextData& text;
    double scale;
    bool centred = false;
    uint32_t frame;
    int pitch;
    std::shared_ptr<const InkFont> font;
};

} // namespace vx
