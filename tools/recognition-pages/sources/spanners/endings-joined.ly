% The lines of both endings meet over a plain barline.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a7landscape")
\score { \new Staff \relative c'' { c1 | d \set Score.repeatCommands = #'((volta "1.")) e | f \set Score.repeatCommands = #'((volta #f) (volta "2.")) g | a \set Score.repeatCommands = #'((volta #f)) b } \layout { indent = 0 ragged-right = ##f } }
