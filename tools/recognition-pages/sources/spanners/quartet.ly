% Four small staves with barlines through all of them.
#(set-global-staff-size 16)
\include "spanners.ily"
\score { \new StaffGroup << \new Staff << \phrases 8 9 0 4 6 { \lines 1 6 \endings 2 3 1 \lines 1 6 \endings 2 1 2 } >>
  \new Staff \phrases 9 5 0 4 6 \new Staff { \clef alto \phrases 10 0 0 4 6 } \new Staff { \clef bass \phrases 11 -6 0 4 6 } >> }
