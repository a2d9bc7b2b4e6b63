% The first ending is for three times, and the last one has no hook at its end.
#(set-global-staff-size 20)
\include "spanners.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { c1 \bar ".|:" d \set Score.repeatCommands = #'((volta "1.-3.")) e
  \set Score.repeatCommands = #'((volta #f) (volta "4.") end-repeat) f \set Score.repeatCommands = #'((volta #f)) g | a \bar "|." }
