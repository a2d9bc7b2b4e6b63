#pragma once

/// How words, single marks, texts and lyrics look. Everything is drawn in the context's present colour on its current
/// staff line; x is in layout units from the x origin, heights are those of ScoreUnits.h.
namespace vx {

class CString;
class ScoreDrawContext;
struct TextData;

void DrawDynamicMark(ScoreDrawContext& context, int x, int height, int kind);
void DrawDynamicText(ScoreDrawContext& context, int x, int height, const CString& text);
void DrawExpressionText(ScoreDrawContext& context, int x, int height, const CString& text);
// The size is that of the notes, unless a tempo is larger; see FindSizeOfTempo.
void DrawTempoWord(ScoreDrawContext& context, int x, int height, int kind, double size = 1);
void DrawTempoText(ScoreDrawContext& context, int x, int height, const CString& text, double size = 1);
void DrawMetronomeMark(ScoreDrawContext& context, int x, int height, int durationCode, int dots, int beatsPerMinute,
                       double size = 1);
void DrawRubatoMark(ScoreDrawContext& context, int x, int height, int perMille);
void DrawBreathMark(ScoreDrawContext& context, int x, int height);
void DrawPedalMark(ScoreDrawContext& context, int x, int height, int kind);
void DrawProgramChangeMark(ScoreDrawContext& context, int x, int height);
void DrawTextData(ScoreDrawContext& context, int x, int height, const TextData& text); ///< by its top left corner

// Lyrics have the colour of their style. The verse counts down from the height; eighths of a verse's height raise it.
void DrawLyricSyllable(ScoreDrawContext& context, int x, int height, int verse, int eighths, const CString& text);
/// Fills the way from x1 to x2 with copies of a text. Snapped ones lie on one grid with those of other syllables.
void DrawLyricExtender(ScoreDrawContext& context, int x1, int x2, int height, int verse, int eighths,
                       const CString& text, bool snap);

} // namespace vx
