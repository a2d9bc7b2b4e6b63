% Slurs on the side of the beams.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { f,8^( g a g) d'_( e f d) | e,16^( f g a) b4 c2 } \layout { indent = 0 ragged-right = ##f } }
