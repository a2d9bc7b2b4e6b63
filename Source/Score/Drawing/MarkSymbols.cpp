/*
 * Draws dynamics, tempo words, metronome marks, pedal and breath signs, text blocks and lyrics at
 * an x in layout units and a given height. A drawing function first asks the context for fonts of
 * a fitting size and draws nothing if that fails. It then converts the place to device pixels and
 * hands it to the context or to a CTextDataDrawer made for that one call. The fonts have to be
 * chosen first, because the drawing and measuring that follow use them.
 */
#include "Score/Drawing/MarkSymbols.h"

#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

/// Words have one size in the whole score, which suits most staves. Those of a tempo may be larger.
bool UseFontsOfTempo(ScoreDrawContext& context, double size)
{
    // Rounded to whole pixels: a line spacing of 10 and a size of 1.25 ask for 13. Sizes up to 1
    // pass 0 instead, so 0.5 is treated just like 1.
    const int larger = static_cast<int>(std::lround(context.GetLineSpacing() * size));
    return context.UseStaffFonts(context.GetLineSpacing(), size > 1 ? larger : 0);
}

/// Metronome marks and rubato values are smaller than the notes.
bool UseSmallerFonts(ScoreDrawContext& context, double size = 1)
{
    // The size is rounded before the division, which then drops the fraction: a spacing of 10
    // gives 30 / 4 = 7 pixels.
    return context.UseStaffFonts(3 * static_cast<int>(std::lround(context.GetLineSpacing() * size)) / 4);
}

/// Hands the place of a mark, in device pixels, to one of the font set's functions.
template <class... Parameters, class... Arguments>
void PutMark(ScoreDrawContext& context, int x, int height, void (ScoreFontSet::*put)(double, double, Parameters...),
             const Arguments&... arguments)
{
    // Parameters and Arguments are deduced apart, so an argument may still convert to the type
    // that the font function takes.
    if (context.UseStaffFonts())
        (context.*put)(context.DeviceX(x), context.InkYOfHeight(height), arguments...);
}

CTextDataDrawer MakeDrawer(ScoreDrawContext& context, const TextData& text, bool centred)
{
    // The DC is dereferenced without a test, so callers come here only after UseStaffFonts has
    // succeeded.
    return CTextDataDrawer(*context.GetDC(), text, context.GetTextStyles(), context.GetScale(), centred);
}

void DrawLyric(ScoreDrawContext& context, int deviceX, int top, const TextData& text, bool centred)
{
    const uint32_t colour = context.GetTextStyles().GetStyle(CETextStyleMgr::LyricStyle).colour;
    // Pushed for this text alone; the pop below gives later marks their former colour again.
    context.PushTextColour(context.IsBlackAndWhite() ? 0 : colour);
    MakeDrawer(context, text, centred).Draw(deviceX, top);
    context.PopTextColours();
}

} // namespace

void DrawDynamicMark(ScoreDrawContext& context, int x, int height, int kind)
{
    PutMark(context, x, height, &ScoreFontSet::PutDynamicLetters, kind);
}

void DrawDynamicText(ScoreDrawContext& context, int x, int height, const CString& text)
{
    PutMark(context, x, height, &ScoreFontSet::PutDynamicText, text);
}

void DrawExpressionText(ScoreDrawContext& context, int x, int height, const CString& text)
{
    PutMark(context, x, height, &ScoreFontSet::PutExpressionText, text);
}

void DrawTempoWord(ScoreDrawContext& context, int x, int height, int kind, double size)
{
    if (UseFontsOfTempo(context, size))
        context.PutTempoWord(context.DeviceX(x), context.InkYOfHeight(height), kind);
}

void DrawTempoText(ScoreDrawContext& context, int x, int height, const CString& text, double size)
{
    if (UseFontsOfTempo(context, size))
        context.PutTempoText(context.DeviceX(x), context.InkYOfHeight(height), text);
}

void DrawMetronomeMark(ScoreDrawContext& context, int x, int height, int durationCode, int dots, int beatsPerMinute,
                       double size)
{
    if (UseSmallerFonts(context, size))
        context.PutMetronomeMark(context.DeviceX(x), context.DeviceYOfFinePosition(height), durationCode, dots,
                                 beatsPerMinute);
}

void DrawRubatoMark(ScoreDrawContext& context, int x, int height, int perMille)
{
    if (!UseSmallerFonts(context))
        return;
    CString text;
    // The number is shown as it comes: 1050 reads "R=1050‰".
    text.Format("R=%i‰", perMille);
    context.PutText(context.DeviceX(x), context.InkYOfHeight(height), ScoreFont::OctaveDigit, text);
}

void DrawBreathMark(ScoreDrawContext& context, int x, int height)
{
    PutMark(context, x, height, &ScoreFontSet::PutBreathMark);
}

void DrawPedalMark(ScoreDrawContext& context, int x, int height, int kind)
{
    PutMark(context, x, height, &ScoreFontSet::PutPedalGlyph, kind);
}

void DrawProgramChangeMark(ScoreDrawContext& context, int x, int height)
{
    // The comparison is the flag that selects the form of the glyph: true from HeightAt(4) upward.
    PutMark(context, x, height, &ScoreFontSet::PutProgramChangeGlyph, CompleteHeight(height) >= HeightAt(4));
}

void DrawTextData(ScoreDrawContext& context, int x, int height, const TextData& text)
{
    if (context.UseStaffFonts())
        MakeDrawer(context, text, false).Draw(context.DeviceX(x), context.DeviceYOfFinePosition(height));
}

// Lyrics

void DrawLyricSyllable(ScoreDrawContext& context, int x, int height, int verse, int eighths, const CString& text)
{
    // A syllable is centred on x, unlike the text of DrawTextData, which begins there.
    if (context.UseStaffFonts())
        DrawLyric(context, context.DeviceX(x), context.LyricLineY(height, verse, eighths),
                  TextData(text, CETextStyleMgr::LyricStyle), true);
}

void DrawLyricExtender(ScoreDrawContext& context, int x1, int x2, int height, int verse, int eighths,
                       const CString& text, bool snap)
{
    if (!context.UseStaffFonts())
        return;
    const TextData once(text, CETextStyleMgr::LyricStyle);
    const int width = MakeDrawer(context, once, false).GetMaxLineWidth();
    // A text without width would make the remainders and the division below divide by zero.
    if (width <= 0)
        return;
    int from = context.DeviceX(x1);
    int to = context.DeviceX(x2);
    if (snap) {
        // Both ends move inward to multiples of the width. With a width of 8, 21 becomes 24 and 50
        // becomes 48, which leaves room for three copies. A start already on the grid moves on by
        // a whole width, from 24 to 32.
        from += width - from % width;
        to -= to % width;
    }
    // It ends before x2, unless that is too near for a single one.
    const int copies = std::max((to - from) / width, 1);
    // Snapping may put the end before the start: 21 and 23 become 24 and 16, and nothing is drawn.
    // The copies form one string, so no gaps from rounding arise between them.
    if (to >= from)
        DrawLyric(context, from, context.LyricLineY(height, verse, eighths),
                  TextData(text.ToQString().repeated(copies), CETextStyleMgr::LyricStyle), false);
}

} // namespace vx
