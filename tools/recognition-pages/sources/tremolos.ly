% Two half notes with beams between them are played in turns, in the time of one. So are whole notes and quarters with
% strokes that touch neither.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
{ \time 4/4 \repeat tremolo 4 { c''16 g'' } e''2 | \repeat tremolo 8 { f'32 a' } \repeat tremolo 4 { e''16 c'' } | \time 3/4
  \repeat tremolo 6 { c''16 e'' } | \time 4/4 \repeat tremolo 8 { c''16 e'' } |
  \repeat tremolo 2 { g'16 e' } \repeat tremolo 4 { c''32 e'' } c''2 \bar "|." }
