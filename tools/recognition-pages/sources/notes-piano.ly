% Everything that a stem can have: up to three beams, flags, dots, seconds, and marks on both sides.
#(set-global-staff-size 20)
\include "common.ily"
\score { << \new PianoStaff << \new Staff { \key d \major \richTune 61 7 3 15 } \new Staff { \clef bass \key d \major \richTune 62 -5 3 15 } >>
  \new Devnull { \lines 5 3 } >> }
