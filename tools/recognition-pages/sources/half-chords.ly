% Half notes above each other in small print: the right sides of their heads form a stroke
#(set-global-staff-size 16)
\include "common.ily"
\paper { indent = 0 }
\score { \new Staff { \clef bass \key es \major
  <bes, d g>2. <d, f, as, c>4 <g, bes, d f>2 <bes, d f> <c es g bes>2. r4 <as, c es>2 <bes, d f as> \break
  \clef treble <g' bes' d''>2 <bes' d'' f''> <as' c'' es'' g''>2. r4 <d' f' as'>2 <es' g' bes' d''> <f' as' c''>2. r4 } }
