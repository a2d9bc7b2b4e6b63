% Chords on two staves, and the hairpins of the upper one between them.
#(set-global-staff-size 19)
\include "spanners.ily"
\score { \new PianoStaff << \new Staff << \phrases 2 7 3 5 6 { \lines 2 6 \endings 2 2 1 \lines 1 6 \endings 2 3 1 } >>
  \new Staff { \clef bass \phrases 3 -5 3 5 6 } >> }
