% An upper voice is tied while the lower one is slurred.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { << { g'2~ g | f2~ f } \\ { c4( b a g) | b4^( a) g2 } >> } \layout { indent = 0 ragged-right = ##f } }
