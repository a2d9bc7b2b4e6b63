% Marks that stand below the staff of one player, close above that of the next, who rests.
#(set-global-staff-size 17)
\include "common.ily"
\paper { ragged-last-bottom = ##t }

flute = \relative c'' { g1\ppp | e\fff | c\pppp | e\ffff | a2\sf g\sfz | e\fp g | c,4\< d e f\! | g\> f e d\! | c2\pp e | c1 | \break }
\score {
  \new StaffGroup \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 10.5) (stretchability . 0)) }
  << \new Staff \flute \new Staff { \repeat unfold 10 r1 } \new Staff \flute \new Staff { \clef bass c1 \repeat unfold 8 r1 c1 } >>
}
