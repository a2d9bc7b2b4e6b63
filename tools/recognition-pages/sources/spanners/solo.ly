% One staff, with two endings in each line.
#(set-global-staff-size 19)
\include "spanners.ily"
\score { \new Staff << \phrases 1 6 0 9 6
  { \repeat unfold 3 { \endings 2 2 1 \endings 3 1 2 \endings 2 3 1 } } >> }
