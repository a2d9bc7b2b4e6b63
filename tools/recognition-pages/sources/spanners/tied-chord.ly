% Four ties at one chord.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { c4 d <f, a c f>2~ | <f a c f>4 g a2 | <e g b d>2~ <e g b d>4 c } \layout { indent = 0 ragged-right = ##f } }
