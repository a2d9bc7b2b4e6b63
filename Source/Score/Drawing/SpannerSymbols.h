#pragma once

#include "Framework/Core/Geometry.h"

#include <array>
#include <vector>

/// How the symbols look that reach from one place to another. Everything is drawn in the context's present colour on
/// its current staff line; x is in layout units from the x origin, heights are those of ScoreUnits.h.
namespace vx {

class CString;
class ScoreDrawContext;
class StaffLine;

/// Each piece of a spanner draws the whole shape, from start to end, but only its own stretch of it shows.
struct SpannerStretch
{
    int start = 0;
    int clipLeft = 0;
    int clipRight = 0;
    int end = 0;
};

/// A slur or a tie: its ends with the two control points between them, each an x and a height.
void DrawArc(ScoreDrawContext& context, const std::array<CPoint, 4>& points, int clipLeft, int clipRight);
/// Returns the heights at which slurs and ties pass this x of the staff line.
std::vector<int> FindArcsAt(const StaffLine& line, int x);
/// The heights are those of the open end.
void DrawHairpin(ScoreDrawContext& context, const SpannerStretch& stretch, bool crescendo, int height1, int height2);
void DrawGlissando(ScoreDrawContext& context, const SpannerStretch& stretch, int startHeight, int endHeight);
void DrawTrill(ScoreDrawContext& context, const SpannerStretch& stretch, bool withSign, int height, int accidental);

struct TupletLooks
{
    int bracketStyle = 0; ///< 0 and 1 a bracket, 2 a curve, others neither
    bool small = false;
    bool numberInside = false;
};
void DrawTuplet(ScoreDrawContext& context, const SpannerStretch& stretch, int startHeight, int endHeight,
                const CString& number, const TupletLooks& looks);

/// With a notch at each step; those count from clipLeft.
void DrawPedalLine(ScoreDrawContext& context, const SpannerStretch& stretch, int lineHeight, int topHeight,
                   const std::vector<int>& steps);
/// Rises from the line at its start to the top at its end.
void DrawPedalBracket(ScoreDrawContext& context, const SpannerStretch& stretch, int lineHeight, int topHeight);

/// Left of x. The arrow head stands at the lower end.
void DrawArpeggio(ScoreDrawContext& context, int x, const StaffLine* topStaff, int topHeight,
                  const StaffLine* bottomStaff, int bottomHeight, bool arrow);

/// A word that a dashed line may follow, in the colour of hidden things. Only the first piece writes the word.
struct SpannerWord
{
    int x = 0;
    int height = 0;
    int flags = 0; ///< DrawFlags
    bool withLine = false;
    SpannerStretch stretch;
};
void DrawTempoChangeWord(ScoreDrawContext& context, const SpannerWord& word, int kind);
void DrawTempoChangeText(ScoreDrawContext& context, const SpannerWord& word, const CString& text);
CString GetCrescendoWord(bool crescendo);
void DrawCrescendoText(ScoreDrawContext& context, const SpannerWord& word, const CString& text);

void DrawOctaveLine(ScoreDrawContext& context, const SpannerStretch& stretch, bool withWord, bool above, int height);

} // namespace vx
