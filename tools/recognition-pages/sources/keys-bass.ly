% All fifteen keys in the bass clef.
#(set-global-staff-size 18)
\include "common.ily"
\score { \new Staff << { \clef bass \tune 72 -6 6 60 } \everyKey >> }
