% Nearly all numbers of the bass stand on its highest string, which they leave in pieces.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
bass = { \time 4/4 e,4 g, a, c | d f g a | a,2 d | e,4 g, a, b, | c d e f | g a b c' | g1 | d4 d d d \bar "|." }
\score { << \new Staff { \clef "bass_8" \bass } \new TabStaff \with { stringTunings = #bass-tuning } { \clef moderntab \bass } >> }
