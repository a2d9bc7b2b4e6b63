% Accidentals and several flags before full notes.
\include "common.ily"
\score { \new Staff { \key g \major \time 3/4
  \grace cis''8 d''4 \grace f'8 g'2 | \acciaccatura bes'8 a'4 \acciaccatura <gis' gis''>8 a'4 b' |
  \grace { cis''16 d'' } e''4 \grace { f'16 g' } a'2 | \grace { b'32 c'' d'' } c''4 \grace <a' e''>16 g'4 \grace es''16 d''4 \bar "|." } }
