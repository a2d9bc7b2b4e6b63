% Repeat signs with wings
\include "common.ily"
\paper { indent = 0 }
\score { \new Staff { \key es \major \partial 4 bes'8 c'' \bar "[|:" es''2. d''8 c'' bes'4 g' as' bes' c''2 d'' \bar ":|]" \break
  es''4 g' f' bes' \bar "[|:" as'2. g'4 f'2 d' es'1 \bar ":|]" } }
