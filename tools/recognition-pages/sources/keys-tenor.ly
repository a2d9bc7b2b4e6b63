% All fifteen keys in the tenor clef.
#(set-global-staff-size 16)
\include "common.ily"
\score { \new Staff << { \clef tenor \tune 74 -2 6 60 } \everyKey >> }
