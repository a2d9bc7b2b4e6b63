% A coda that the sharp of the key reaches into, and a jump at the end of a bar that begins a word in the next one.
\include "common.ily"
#(set-global-staff-size 18)

jump = #(define-music-function (text) (markup?) #{ <>_\markup \italic #text #})
\score { \new Staff \relative c'' { \key g \major
  g4 a b c | \jump "leggiero" d8 c b a g4 \jump "Fine" b | \jump "marcato" g4 a b c | \jump "leggiero" d1 | \break
  \mark \markup \musicglyph "scripts.coda" ges4 b d8 c b a | g2. \jump "D.C. al Fine" b4 | \break
} }
