% Octave lines above and below a piano system, between its staves, and over the end of a line.
#(set-global-staff-size 20)
\include "common.ily"
\score { \new PianoStaff <<
  \new Staff \relative c''' { c4 d \ottava #1 e' f | g f e d \ottava #0 | c, d e f | g1 \break
    \set Staff.ottavationMarkups = #ottavation-ordinals
    c,4 d e f | \ottava #1 g' f e d | c d \ottava #0 e, f | \ottava #1 g' f e d \break
    c d e f \ottava #0 | g,1 | c,1 | c1 \bar "|." }
  \new Staff \relative c { \clef bass c4 d e f | c1 | \ottava #-1 c,,4 d e f | g f \ottava #0 e' d
    c'1 | c1 | c1 | c1 | c1 | \ottava #1 c'4 d e f \ottava #0 | c,1 | c1 } >> }
