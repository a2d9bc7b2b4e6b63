% More grace notes than full ones in a line, and none with a slash.
\include "common.ily"
\score { \new Staff { \key es \major \time 3/4
  g'4 as'4 f'4 | es'4. f'8 bes'4 | g'4 as' bes' | c''4 bes' as' \break
  \grace d''8 g'2 as'4 | \grace { g'16 as' } g'2 \grace { bes'16 c'' } bes'4 | \grace c''8 g'2. \bar "|." } }
