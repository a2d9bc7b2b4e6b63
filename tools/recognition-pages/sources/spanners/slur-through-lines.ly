% Slurs that cross a barline and the lines of the staff.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { c4 d b( c | d g) a,( g | f d) g2 } \layout { indent = 0 ragged-right = ##f } }
