% A natural and the whole note behind it look like the C of a time signature. A metre of one bar, with a duplet.
#(set-global-staff-size 23.3)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
\relative c'' { \key e \major \time 4/4 c4 d e fis | c1 | d1 | \time 6/8 \tuplet 2/3 { c8 d } e4. \bar "|." }
