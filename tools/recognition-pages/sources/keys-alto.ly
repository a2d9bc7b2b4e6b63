% All fifteen keys in the alto clef.
#(set-global-staff-size 15)
\include "common.ily"
\score { \new Staff << { \clef alto \tune 73 0 6 60 } \everyKey >> }
