% Notes above their frets, with a repeat sign at the start of a line and two endings.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
music = \relative c' { e4 g b g | c2 b | a4 b c a \break \repeat volta 2 { g2 e4 g } \alternative { { a2 b } { c2 b4 a } } g1 \bar "|." }
\score { \new StaffGroup << \new Staff \music \new TabStaff \transpose c c, \music >> \layout { indent = 0 } }
