% Metronome marks, most with a dotted note: its dot stands apart from the head.
\include "common.ily"
#(set-global-staff-size 20)

\score { \new Staff \relative c' { \key f \major \time 6/8
  \tempo 4. = 52 d4. f | \tempo 2. = 42 a8 bes c d4. | \tempo 4 = 126 c a | \break
  \tempo "Andante" 4. = 108 f' d | \tempo 8. = 66 c a | \tempo 2. = 58 f2. | \break
} }
