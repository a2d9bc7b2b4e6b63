% A tie in two halves.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { c4 d e f | g2 d~ \break d4 c b a | g2 a } \layout { indent = 0 ragged-right = ##f } }
