% Short slurs under a long one.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { c4\( d( e) f | g( f) e d\) | c1 } \layout { indent = 0 ragged-right = ##f } }
