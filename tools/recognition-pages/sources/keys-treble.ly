% All fifteen keys in the treble clef.
#(set-global-staff-size 17)
\include "common.ily"
\score { \new Staff << { \clef treble \tune 71 6 6 60 } \everyKey >> }
